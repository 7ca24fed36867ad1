#pragma once

// The road of everything that is sent, stored or loaded as bytes: one routine for each record lists its fields through
// the primitives below, and serves three modes: it measures, writes or reads.
//
// The cursor knows its place in the whole that it began with, because texts are padded to a multiple of 4 from there.
// So a part that was packed in line is read with the cursor of the whole, and what its sender packed in a buffer of its
// own gets a cursor of its own.
//
// Packing never fails. Once a value does not fit, nothing more is written, but counting goes on: a negative Remaining()
// afterwards is what was missing. Unpacking fails at the first value whose bytes are not there; callers stop then.
//
// Numbers are little-endian.

#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

#include "core/PString.h"

static_assert(std::endian::native == std::endian::little, "packed numbers are copied as they stand in memory");

enum class PackMode : uint8_t { Size = 0, Pack = 1, UnPack = 2 };

class PackCursor {
public:
    PackCursor() = default;  // measures
    static PackCursor ToPack(std::span<uint8_t> room) { return {PackMode::Pack, room.data(), room.size()}; }
    static PackCursor ToUnPack(std::span<const uint8_t> bytes) {
        return {PackMode::UnPack, const_cast<uint8_t*>(bytes.data()), bytes.size()};
    }

    PackMode Mode() const { return mode; }
    bool IsUnPacking() const { return mode == PackMode::UnPack; }
    // Bytes since the beginning: the packed size, once everything went through.
    int64_t Position() const { return position; }
    // Bytes left. When measuring, the measured size below zero.
    int64_t Remaining() const { return size - position; }
    // Where the next byte is read. Only for looking ahead while unpacking.
    const uint8_t* Next() const { return bytes + position; }

    // Moves `count` bytes between the record and the buffer.
    bool Copy(void* value, size_t count) {
        const int64_t end = position + static_cast<int64_t>(count);
        if (end <= size) [[likely]] {
            if (count == 0) return true;  // there may be no buffer at all
            if (mode == PackMode::UnPack) {
                std::memcpy(value, bytes + position, count);
            } else {
                std::memcpy(bytes + position, value, count);
            }
        } else if (mode == PackMode::UnPack) {
            return false;
        }
        position = end;
        return true;
    }

    // Goes on to the next multiple of 4: with zeros when packing, never past the end when unpacking.
    void Align() {
        const int64_t padding = -position & 3;
        if (mode == PackMode::UnPack) {
            position += std::min(padding, Remaining());
        } else {
            uint32_t zeros = 0;
            Copy(&zeros, static_cast<size_t>(padding));
        }
    }

private:
    PackCursor(PackMode packMode, uint8_t* start, size_t length)
        : bytes(start), size(static_cast<int64_t>(length)), mode(packMode) {}

    uint8_t* bytes = nullptr;
    int64_t size = 0;
    int64_t position = 0;
    PackMode mode = PackMode::Size;
};

// Fixed sizes. A flag or enumeration is packed as the number type that the record's own description names.
template <class T>
requires(std::is_trivially_copyable_v<T> && !std::same_as<T, bool>)
bool PackRaw(PackCursor& cursor, T& value) {
    return cursor.Copy(&value, sizeof(T));
}
inline bool PackUInt8(PackCursor& cursor, uint8_t& value) {
    return PackRaw(cursor, value);
}
template <class T>
requires(sizeof(T) == 2) bool PackUInt16(PackCursor& cursor, T& value) {
    return PackRaw(cursor, value);
}
template <class T>
requires(sizeof(T) == 4) bool PackUInt32(PackCursor& cursor, T& value) {
    return PackRaw(cursor, value);
}
// Also any record of two words, the low word first.
template <class T>
requires(sizeof(T) == 8) bool PackUInt64(PackCursor& cursor, T& value) {
    return PackRaw(cursor, value);
}
// Four words.
template <class T>
requires(sizeof(T) == 16) bool PackQuad(PackCursor& cursor, T& value) {
    return PackRaw(cursor, value);
}
// A boolean that stands in a whole word.
inline bool PackBool32(PackCursor& cursor, bool& value) {
    uint32_t word = value;
    if (!PackUInt32(cursor, word)) return false;
    value = word != 0;
    return true;
}

// The count in front of an array or list. Reading one fails when the bytes left cannot hold that many elements of at
// least `smallestElement` bytes, so it is safe to reserve room for it.
bool PackCount(PackCursor& cursor, uint32_t& count, uint32_t smallestElement);

// Texts: a 16-bit length, or 0xFFFF and a 32-bit one; the characters, scrambled; zeros up to a multiple of 4.
bool PackString(PackCursor& cursor, PString& text);
bool PackWideString(PackCursor& cursor, wpstring& text);

// Every byte's halves swapped, then the words XORed with ScrambleWords; a last piece of a word is only swapped.
void ScrambleText(void* text, size_t bytes);
void UnscrambleText(void* text, size_t bytes);
