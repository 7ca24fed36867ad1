#pragma once

// What scripts compute with. A value is one 32-bit word, or two for 64 bits, the low word in the lower slot; beside
// each word stands its tag. The collector knows handles by their tags alone, so whoever writes a word writes its tag.
//
// A word never holds a pointer. Objects are reached through handles, which are indices of the OrnObjectTable.

#include <bit>
#include <cstdint>
#include <type_traits>

// What an instruction, a native function or a whole run answers.
enum class OrnResult : uint32_t {
    Finished = 1,    // the outermost function has returned
    Continue = 2,    // on to the next instruction
    Suspend = 3,     // the context stays as it is until somebody resumes it
    Stop = 4,        // ended by an error
    Done = 5,        // as Finished
    DebugBreak = 6,  // the debugger asks for control
};

// Bits 0 to 3 are the kind, bit 7 marks one half of a 64-bit value.
namespace OrnTag {
inline constexpr uint8_t Handle = 1;
inline constexpr uint8_t Int = 2;
inline constexpr uint8_t Real = 3;
inline constexpr uint8_t Scalar = 4;  // what natives answer, whose type the script knows
inline constexpr uint8_t Wide = 0x80;
inline constexpr uint8_t Int64 = Wide | Int;
inline constexpr uint8_t Double = Wide | Real;
inline constexpr uint8_t Scalar64 = Wide | Scalar;
inline constexpr uint8_t MarkedDouble = 0x40 | Double;
inline constexpr uint8_t Unset = 0xCD;  // a slot that nothing was written to

template <class T>
inline constexpr uint8_t Of = std::is_floating_point_v<T> ? (sizeof(T) == 8 ? Double : Real)
                                                          : (sizeof(T) == 8 ? Int64 : Int);
}  // namespace OrnTag

using OrnHandle = int32_t;
inline constexpr OrnHandle NullHandle = -1;

// A word and its tag, read and written as one: a copy of a slot must never wait for two narrower writes.
class OrnSlot {
public:
    constexpr OrnSlot() = default;
    constexpr OrnSlot(uint32_t word, uint8_t tag) : both(word + (uint64_t{tag} << 32)) {}  // "|" would be slower code
    static constexpr OrnSlot OfHandle(OrnHandle handle) { return {static_cast<uint32_t>(handle), OrnTag::Handle}; }
    static constexpr OrnSlot Unset() { return {0xCDCDCDCD, OrnTag::Unset}; }

    constexpr uint32_t Word() const { return static_cast<uint32_t>(both); }
    constexpr uint8_t Tag() const { return static_cast<uint8_t>(both >> 32); }
    constexpr OrnHandle Handle() const { return static_cast<OrnHandle>(Word()); }
    constexpr bool HoldsHandle() const { return (Tag() & 15) == OrnTag::Handle; }
    constexpr bool operator==(const OrnSlot&) const = default;

private:
    uint64_t both = 0;
};

// How many slots a value of this type fills.
template <class T>
inline constexpr int SlotsOf = sizeof(T) / 4;

template <class T>
requires(sizeof(T) == 4 || sizeof(T) == 8) T ReadSlots(const OrnSlot* slots) {
    if constexpr (sizeof(T) == 4) {
        return std::bit_cast<T>(slots[0].Word());
    } else {
        return std::bit_cast<T>(slots[0].Word() | uint64_t{slots[1].Word()} << 32);
    }
}

template <class T>
requires(sizeof(T) == 4 || sizeof(T) == 8) void WriteSlots(OrnSlot* slots, T value, uint8_t tag = OrnTag::Of<T>) {
    if constexpr (sizeof(T) == 4) {
        slots[0] = {std::bit_cast<uint32_t>(value), tag};
    } else {
        const auto bits = std::bit_cast<uint64_t>(value);
        slots[0] = {static_cast<uint32_t>(bits), tag};
        slots[1] = {static_cast<uint32_t>(bits >> 32), tag};
    }
}
