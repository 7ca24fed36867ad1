#pragma once

// Bytes in memory and a place in them, for code that reads a buffer whoever made it. Owns nothing.

#include <cstdint>
#include <span>

class MemoryReader {
public:
    MemoryReader() = default;
    MemoryReader(const MemoryReader&) = delete;
    MemoryReader& operator=(const MemoryReader&) = delete;

    void SetBuffer(std::span<const uint8_t> buffer) {
        bytes = buffer;
        cursor = buffer.data();
    }

    std::span<const uint8_t> Bytes() const { return bytes; }
    // From the cursor to the end.
    std::span<const uint8_t> Rest() const { return bytes.subspan(static_cast<size_t>(cursor - bytes.data())); }

    const uint8_t* cursor = nullptr;  // within the bytes, or just behind them

private:
    std::span<const uint8_t> bytes;
};
