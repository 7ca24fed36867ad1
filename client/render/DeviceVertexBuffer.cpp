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
    if (!isDynamic) return false;
    demand += std::min(count, UINT32_MAX - demand);
    if (!Use() || count > capacity) return false;
    if (count > capacity - cursor) {
        cursor = 0;
        generation++;
    }
    if (!Copy(cursor, count, vertices, cursor ? platform::LockNoOverwrite : platform::LockDiscard)) return false;
    start = cursor;
    cursor += count;
    return true;
}

bool DeviceVertexBuffer::WriteAt(uint32_t first, uint32_t count, const void* vertices) {
    if (isDynamic || !Use() || first > capacity || count > capacity - first) return false;
    return Copy(first, count, vertices, 0);
}

bool DeviceVertexBuffer::Copy(uint32_t first, uint32_t count, const void* vertices, uint32_t flags) {
    const size_t bytes = size_t{count} * layout.stride;
    void* room;
    if (!buffer || count == 0 ||
        buffer->Lock(size_t{first} * layout.stride, bytes, flags, room) != GraphicsResult::Ok) {
        return false;
    }
    std::memcpy(room, vertices, bytes);
    (void)buffer->Unlock();
    return true;
}
