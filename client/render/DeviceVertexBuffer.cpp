#include "client/render/DeviceVertexBuffer.h"

#include <algorithm>
#include <cstring>

#include "client/render/D3DRenderDevice.h"

using platform::GraphicsResult;

void DeviceVertexBuffer::CountBytes(uint64_t bytes) {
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
    D3DRenderDevice* device = RenderDevice::Get() ? RenderDevice::Get()->AsD3DDevice() : nullptr;
    const uint64_t bytes = uint64_t{capacity} * layout.stride;
    if (!device || !device->Graphics() || bytes == 0 || bytes > UINT32_MAX) return false;
    const auto create = [&] {
        return device->Graphics()->CreateBuffer(platform::GraphicsBuffer::Kind::Vertices, bytes, buffer);
    };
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

bool DeviceVertexBuffer::Write(uint32_t count, const void* vertices, uint32_t& start) {
    if (isDynamic) demand += std::min(count, UINT32_MAX - demand);
    if (!Use() || !buffer || count == 0 || count > capacity) return false;
    if (isDynamic && count > capacity - cursor) {
        cursor = 0;
        generation++;
    }
    const uint32_t flags = !isDynamic ? 0 : cursor ? platform::LockNoOverwrite : platform::LockDiscard;
    void* room;
    if (buffer->Lock(size_t{cursor} * layout.stride, size_t{count} * layout.stride, flags, room) !=
        GraphicsResult::Ok) {
        return false;
    }
    std::memcpy(room, vertices, size_t{count} * layout.stride);
    (void)buffer->Unlock();
    start = cursor;
    if (isDynamic) cursor += count;
    return true;
}
