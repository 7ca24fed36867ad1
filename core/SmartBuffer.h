#pragma once

// A view of a shared block of bytes. Whoever holds one keeps the block alive; views of parts cost nothing.

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class SmartBuffer {
public:
    SmartBuffer() = default;
    explicit SmartBuffer(std::vector<uint8_t> bytes)
        : block(std::make_shared<const std::vector<uint8_t>>(std::move(bytes))),
          size(static_cast<uint32_t>(block->size())) {}

    const uint8_t* GetData() const { return block ? block->data() + offset : nullptr; }
    uint32_t GetSize() const { return size; }
    std::span<const uint8_t> Bytes() const { return {GetData(), size}; }

    // The part that begins at `start`, cut at the end of this view.
    SmartBuffer Part(uint32_t start, uint32_t length) const {
        SmartBuffer part(*this);
        part.offset += std::min(start, size);
        part.size = std::min(length, size - std::min(start, size));
        return part;
    }

private:
    std::shared_ptr<const std::vector<uint8_t>> block;
    uint32_t offset = 0;
    uint32_t size = 0;
};
