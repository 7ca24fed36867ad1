#pragma once

// A growing block of bytes that packs itself behind its length, without padding.

#include <cstdint>
#include <span>
#include <vector>

#include "core/PackObj.h"

class ByteBlob : public PackObj {
public:
    static constexpr uint32_t MostBytes = 0x0FFFFFFF;
    static constexpr size_t Step = 512;  // by multiples of which the capacity grows

    size_t Length() const { return bytes.size(); }
    size_t Capacity() const { return bytes.capacity(); }
    std::span<const uint8_t> Bytes() const { return bytes; }

    void Reserve(size_t wanted) {
        if (wanted > Capacity()) bytes.reserve(Capacity() + (wanted - Capacity() + Step - 1) / Step * Step);
    }
    void Append(const void* data, size_t length) {
        Reserve(Length() + length);
        const auto* const start = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), start, start + length);
    }
    void RemoveFront(size_t length) { bytes.erase(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(length)); }
    void Free() { bytes = {}; }

    bool Serialize(PackCursor& cursor) override {
        auto length = static_cast<uint32_t>(Length());
        if (!PackCount(cursor, length, 1) || length > MostBytes) return false;
        if (cursor.IsUnPacking()) bytes.resize(length);
        return cursor.Copy(bytes.data(), length);
    }

private:
    std::vector<uint8_t> bytes;
};
