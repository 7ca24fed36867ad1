/*
 * Lends out three reusable blocks, which grow on demand and never shrink, and falls back to the
 * heap when all are in use. Release tells the two kinds apart by address, so it needs the very
 * pointer that Acquire returned.
 */
#include "core/ScratchBuffer.h"

#include <memory>

namespace {

struct KeptBuffer {
    std::unique_ptr<uint8_t[]> bytes;
    size_t capacity = 0;
    bool isInUse = false;
};

KeptBuffer kept[3];

}  // namespace

uint8_t* ScratchBufferAcquire(size_t size, size_t& capacity) {
    constexpr size_t Step = 65536;
    for (KeptBuffer& buffer : kept) {
        if (buffer.isInUse) continue;
        // Rounds up to more than was asked: 65535 gives 65536, but 65536 gives 131072.
        const size_t wanted = (size / Step + 1) * Step;
        if (buffer.capacity < wanted) {
            buffer.bytes.reset();  // first, so that both need not be there at once
            buffer.bytes = std::make_unique_for_overwrite<uint8_t[]>(wanted);
            buffer.capacity = wanted;
        }
        buffer.isInUse = true;
        capacity = buffer.capacity;
        return buffer.bytes.get();
    }
    return new uint8_t[size];
}

void ScratchBufferRelease(uint8_t* buffer) {
    for (KeptBuffer& each : kept) {
        if (each.bytes.get() != buffer) continue;
        each.isInUse = false;
        return;
    }
    delete[] buffer;
}
