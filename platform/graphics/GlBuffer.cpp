/*
 * Makes vertex and index buffers in video memory, and maps a part of one for the caller between
 * Lock and Unlock, one part at a time.
 */
#include "platform/graphics/GlBuffer.h"

namespace platform {

std::unique_ptr<GlBuffer> GlBuffer::Create(Kind kind, size_t size, VideoMemory& memory) {
    if (size > memory.Free()) return nullptr;
    std::unique_ptr<GlBuffer> buffer(new GlBuffer(kind, size));
    GLuint name;
    gl.CreateBuffers(1, &name);
    gl.NamedBufferData(name, static_cast<GLsizeiptr>(size), nullptr, GL_DYNAMIC_DRAW);
    buffer->Enter(memory, name, size);
    return buffer;
}

GraphicsResult GlBuffer::Lock(size_t offset, size_t size, uint32_t flags, void*& out) {
    if (IsLost()) return GraphicsResult::DeviceLost;
    // Subtracting avoids the overflow that offset + size could have. In 100 bytes, offset 60
    // allows up to 40, and size 0 means all 40.
    if (isLocked || offset >= bytes || size > bytes - offset) return GraphicsResult::InvalidCall;
    if (size == 0) size = bytes - offset;
    GLbitfield access = GL_MAP_WRITE_BIT;
    if (flags & LockReadOnly) access = GL_MAP_READ_BIT;
    if (flags & LockDiscard) access |= GL_MAP_INVALIDATE_BUFFER_BIT;
    if (flags & LockNoOverwrite) access |= GL_MAP_UNSYNCHRONIZED_BIT;
    out = gl.MapNamedBufferRange(name, static_cast<GLintptr>(offset), static_cast<GLsizeiptr>(size), access);
    isLocked = out != nullptr;
    return isLocked ? GraphicsResult::Ok : GraphicsResult::InvalidCall;
}

GraphicsResult GlBuffer::Unlock() {
    if (!isLocked) return GraphicsResult::InvalidCall;
    // The lock ends even when the buffer is lost, and then there is no name left to unmap.
    isLocked = false;
    if (IsLost()) return GraphicsResult::DeviceLost;
    gl.UnmapNamedBuffer(name);
    return GraphicsResult::Ok;
}

}  // namespace platform
