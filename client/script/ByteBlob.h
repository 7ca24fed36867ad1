#pragma once

// A growing block of bytes that packs itself behind its length, without padding. It never holds more than can be read
// again.

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "core/PackFields.h"
#include "core/PackObj.h"

class ByteBlob : public PackObj {
public:
    static constexpr uint32_t MostBytes = 0x0FFFFFFF;
    static constexpr size_t Step = 512;  // the capacity is a multiple of it, and at least doubles

    size_t Length() const { return bytes.size(); }
    size_t Capacity() const { return bytes.capacity(); }
    std::span<const uint8_t> Bytes() const { return bytes; }

    // False, and nothing changes, when that is too much.
    [[nodiscard]] bool Reserve(size_t wanted) {
        if (wanted > MostBytes) return false;
        if (wanted > Capacity()) bytes.reserve((std::max(wanted, 2 * Capacity()) + Step - 1) / Step * Step);
        return true;
    }
    [[nodiscard]] bool Append(const void* data, size_t length) {
        if (!Reserve(Length() + length)) return false;
        const auto* const start = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), start, start + length);
        return true;
    }
    void RemoveFront(size_t length) { bytes.erase(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(length)); }
    void Free() { bytes = {}; }

    bool Serialize(PackCursor& cursor) override { return PackField(cursor, bytes) && Length() <= MostBytes; }

private:
    std::vector<uint8_t> bytes;
};
