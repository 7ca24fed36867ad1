#pragma once

// Reading and writing datagrams, their sums and their keys. The servers share none of this with the client, so that a
// fault of one shows as soon as it talks to the other.

#include <array>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <vector>

namespace standin {

using Bytes = std::vector<uint8_t>;

// Little-endian numbers, one behind the other. What is not there reads as 0, and fails the reader.
class Reader {
public:
    explicit Reader(std::span<const uint8_t> bytes) : rest(bytes) {}

    template <class T>
    T Take() {
        T value{};
        const std::span<const uint8_t> bytes = TakeBytes(sizeof(T));
        if (bytes.size() == sizeof(T)) std::memcpy(&value, bytes.data(), sizeof(T));
        return value;
    }
    std::span<const uint8_t> TakeBytes(size_t count) {
        if (count > rest.size()) {
            hasFailed = true;
            rest = {};
            return {};
        }
        const auto taken = rest.first(count);
        rest = rest.subspan(count);
        return taken;
    }
    uint32_t TakeCompact();  // one, two or four bytes

    size_t Left() const { return rest.size(); }
    const uint8_t* Place() const { return rest.data(); }
    void Fail() { hasFailed = true; }
    bool HasFailed() const { return hasFailed; }

private:
    std::span<const uint8_t> rest;
    bool hasFailed = false;
};

class Writer {
public:
    template <class T>
    Writer& Put(T value) {
        const auto* const from = reinterpret_cast<const uint8_t*>(&value);
        bytes.insert(bytes.end(), from, from + sizeof(value));
        return *this;
    }
    Writer& PutBytes(std::span<const uint8_t> more) {
        bytes.insert(bytes.end(), more.begin(), more.end());
        return *this;
    }
    Writer& PutCompact(uint32_t value);

    Bytes bytes;
};

// The length times 65536, then all words; the last one to three bytes stand at the top of one.
uint32_t Sum(std::span<const uint8_t> bytes);

// Bob Jenkins's ISAAC, seeded as both ends agreed. Words are kept, so that each packet's can be looked up.
class KeyBook {
public:
    explicit KeyBook(uint32_t seed);
    uint32_t Word(size_t index);

private:
    void Generate();

    std::array<uint32_t, 256> memory{};
    uint32_t a, b, c;
    std::vector<uint32_t> words;
};

}  // namespace standin
