#pragma once

// A vertex or index buffer.

#include <memory>

#include "platform/graphics/GraphicsBuffer.h"
#include "platform/graphics/VideoMemory.h"

namespace platform {

class GlBuffer final : public GraphicsBuffer, public VideoObject {
public:
    // Null when the memory has no room.
    static std::unique_ptr<GlBuffer> Create(Kind kind, size_t size, VideoMemory& memory);
    ~GlBuffer() override { Leave(); }

    bool IsLost() const override { return !IsAlive(); }
    GraphicsResult Lock(size_t offset, size_t size, uint32_t flags, void*& out) override;
    GraphicsResult Unlock() override;

private:
    using GraphicsBuffer::GraphicsBuffer;
    void DeleteName() override { gl.DeleteBuffers(1, &name); }

    bool isLocked = false;
};

}  // namespace platform
