#pragma once

// The bits of a JPEG scan, and the codes that they are written in.
//
// The reader holds the next bits at the top of a word. Behind the data, or at a marker, it goes on with zeros and
// remembers that it made them up: so a stream that ends too soon is noticed, and never read beyond.

#include <array>
#include <cstdint>
#include <span>

namespace launcher {

class JpegBits {
public:
    // Enough for a code and the value that follows it.
    static constexpr int Filled = 32;

    explicit JpegBits(std::span<const uint8_t> scan) : next(scan.data()), end(scan.data() + scan.size()) {}

    void Fill() {
        if (count >= Filled) return;
        if (end - next >= 4) {
            const uint32_t four = uint32_t{next[0]} << 24 | uint32_t{next[1]} << 16 | uint32_t{next[2]} << 8 | next[3];
            const bool hasMarker = ((~four - 0x01010101) & four & 0x80808080) != 0;  // some byte is 0xFF
            if (!hasMarker) {
                word |= uint64_t{four} << (32 - count);
                count += 32;
                next += 4;
                return;
            }
        }
        while (count <= 56)
            FillByte();
    }
    uint32_t Peek(int bits) const { return static_cast<uint32_t>(word >> (64 - bits)); }  // 1 to 32
    void Skip(int bits) {
        word <<= bits;
        count -= bits;
    }
    uint32_t Take(int bits) {
        const uint32_t value = Peek(bits);
        Skip(bits);
        return value;
    }
    // Whether bits were taken that the stream does not have.
    bool HasRunDry() const { return madeUp > count; }
    // Goes on behind a restart marker; false when there is none.
    bool Restart();
    const uint8_t* Position() const { return next; }

private:
    void FillByte() {
        uint64_t byte = 0;
        const bool isStuffed = next < end && *next == 0xFF && end - next >= 2 && next[1] == 0;
        if (next < end && (*next != 0xFF || isStuffed)) {
            byte = *next;
            next += isStuffed ? 2 : 1;
        } else {
            madeUp += 8;
        }
        word |= byte << (56 - count);
        count += 8;
    }

    const uint8_t* next;
    const uint8_t* const end;
    uint64_t word = 0;
    int count = 0;
    int madeUp = 0;  // bits at the end of the word and behind it
};

inline bool JpegBits::Restart() {
    word = 0;
    count = madeUp = 0;
    while (end - next >= 2 && next[0] == 0xFF && next[1] == 0xFF)
        ++next;
    if (end - next < 2 || next[0] != 0xFF || next[1] < 0xD0 || next[1] > 0xD7) return false;
    next += 2;
    return true;
}

// What so many bits stand for; the lower half of them are numbers below 0.
constexpr int32_t JpegValue(uint32_t bits, int size) {
    const auto value = static_cast<int32_t>(bits);
    return value >> (size - 1) ? value : value - (1 << size) + 1;
}

// A table of codes of up to 16 bits. Short ones are found at once, longer ones by their length.
class JpegCodes {
public:
    // How many codes of each length there are, and what they stand for. False when there are more than can be.
    bool Build(std::span<const uint8_t, 16> counts, std::span<const uint8_t> newSymbols);
    bool IsSet() const { return isSet; }

    // Below 0 for no code. The reader was filled before.
    int Read(JpegBits& bits) const {
        const uint16_t entry = direct[bits.Peek(DirectBits)];
        if (entry != 0) {
            bits.Skip(entry >> 8);
            return entry & 0xFF;
        }
        return ReadLong(bits);
    }

    // A whole coefficient in a few bits, as most are: its value, the zeros before it, and its length. 0 for others.
    struct Coefficient {
        int8_t value;
        uint8_t zeros : 4, length : 4;
    };
    const Coefficient& Find(const JpegBits& bits) const { return coefficients[bits.Peek(DirectBits)]; }

private:
    static constexpr int DirectBits = 10;

    int ReadLong(JpegBits& bits) const;

    std::array<uint16_t, 1 << DirectBits> direct{};  // length and symbol; 0 where the code is longer
    std::array<Coefficient, 1 << DirectBits> coefficients{};
    std::array<uint8_t, 256> symbols{};
    std::array<uint32_t, 17> codeEnd{};  // behind the last code of a length, as the top of 16 bits
    std::array<int32_t, 17> symbolOf{};  // a code and this make the place of its symbol
    bool isSet = false;
};

}  // namespace launcher
