/*
 * Hands out room in a vertex buffer of the device, as a ring for dynamic buffers and at given
 * places for the others. Init fixes size and layout, and Make creates the buffer from them. Room
 * is obtained through Lock, and a write has to be closed with EndWrite, which Fill does itself.
 */
#include "client/render/DeviceVertexBuffer.h"

#include <algorithm>
#include <cstring>

#include "client/render/RenderSurface.h"
#include "platform/graphics/GraphicsDevice.h"

using platform::GraphicsResult;

void DeviceVertexBuffer::CountBytes(uint64_t bytes) {
    // Just the difference goes into the total; from 4096 to 0 it wraps around as an unsigned
    // number and so takes 4096 off.
    totalBytes += bytes - countedBytes;
    countedBytes = bytes;
}

bool DeviceVertexBuffer::Init(uint32_t vertices, uint32_t vertexFormat, bool dynamic) {
    capacity = vertices;
    layout = VertexLayout::Decode(vertexFormat);
    isDynamic = dynamic;
    SetEvictable(true);
    return Make();
}

bool DeviceVertexBuffer::Make() {
    platform::GraphicsDevice* const graphics = CurrentGraphics();
    const uint64_t bytes = uint64_t{capacity} * layout.stride;
    if (!graphics || bytes == 0 || bytes > UINT32_MAX) return false;
    const auto create = [&] { return graphics->CreateBuffer(platform::GraphicsBuffer::Kind::Vertices, bytes, buffer); };
    GraphicsResult result = create();
    if (result == GraphicsResult::OutOfVideoMemory && DeviceResourceList::FreeBytes(bytes)) result = create();
    if (result != GraphicsResult::Ok) return false;
    cursor = 0;
    generation++;
    CountBytes(bytes);
    MarkLive(static_cast<uint32_t>(bytes));
    return true;
}

bool DeviceVertexBuffer::ReleaseDeviceObject() {
    buffer.reset();
    CountBytes(0);
    return true;
}

uint8_t* DeviceVertexBuffer::BeginWrite(uint32_t count, uint32_t& start) {
    if (!isDynamic) return nullptr;
    demand += std::min(count, UINT32_MAX - demand);
    if (!Use() || count > capacity) return nullptr;
    // With a capacity of 100 and the cursor at 80, 30 vertices do not fit: they start at 0, the
    // old contents are discarded, and the new generation shows that earlier positions no longer
    // hold. While they fit, LockNoOverwrite promises the device that vertices still being drawn
    // stay untouched.
    if (count > capacity - cursor) {
        cursor = 0;
        generation++;
    }
    uint8_t* const room = Lock(cursor, count, cursor ? platform::LockNoOverwrite : platform::LockDiscard);
    if (!room) return nullptr;
    start = cursor;
    cursor += count;
    return room;
}

uint8_t* DeviceVertexBuffer::BeginWriteAt(uint32_t first, uint32_t count) {
    // Subtracting avoids the overflow that first + count could run into.
    if (isDynamic || !Use() || first > capacity || count > capacity - first) return nullptr;
    // What is written as a whole need not wait until the old contents have been drawn.
    return Lock(first, count, count == capacity ? platform::LockDiscard : 0);
}

uint8_t* DeviceVertexBuffer::Lock(uint32_t first, uint32_t count, uint32_t flags) {
    const size_t bytes = size_t{count} * layout.stride;
    void* room = nullptr;
    if (!buffer || count == 0 ||
        buffer->Lock(size_t{first} * layout.stride, bytes, flags, room) != GraphicsResult::Ok) {
        return nullptr;
    }
    return static_cast<uint8_t*>(room);
}

bool DeviceVertexBuffer::Fill(uint8_t* room, uint32_t count, const void* vertices) {
    if (!room) return false;
    std::memcpy(room, vertices, size_t{count} * layout.stride);
    EndWrite();
    return true;
}
