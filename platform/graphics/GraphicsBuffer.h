#pragma once

// Vertices or indices in the memory of a graphics device, made by GraphicsDevice::CreateBuffer. A buffer is dead once
// its device is lost, reset or gone.

#include <cstddef>
#include <cstdint>

#include "platform/graphics/GraphicsStates.h"

namespace platform {

class GraphicsBuffer {
public:
    enum class Kind : uint8_t { Vertices, Indices16, Indices32 };

    virtual ~GraphicsBuffer() = default;
    GraphicsBuffer(const GraphicsBuffer&) = delete;
    GraphicsBuffer& operator=(const GraphicsBuffer&) = delete;

    Kind What() const { return kind; }
    size_t Bytes() const { return bytes; }
    virtual bool IsLost() const = 0;

    // Room to write `size` bytes at an offset; size 0 means everything behind it. What stood there need not be
    // readable.
    virtual GraphicsResult Lock(size_t offset, size_t size, uint32_t flags, void*& out) = 0;
    virtual GraphicsResult Unlock() = 0;

protected:
    GraphicsBuffer(Kind what, size_t size) : kind(what), bytes(size) {}

    Kind kind;
    size_t bytes;
};

}  // namespace platform
