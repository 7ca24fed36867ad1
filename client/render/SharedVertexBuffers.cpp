/*
 * Hands out one dynamic buffer for each vertex format and makes it on first demand. EndFrame()
 * compares what the frame wanted with what the buffer holds, enlarges it where needed and starts
 * the next frame on all.
 */
#include "client/render/SharedVertexBuffers.h"

#include <algorithm>

DeviceVertexBuffer* SharedVertexBuffers::Find(uint32_t vertexFormat, uint32_t vertices) {
    constexpr uint32_t least = 8192;
    const auto found = std::find_if(buffers.begin(), buffers.end(),
                                    [vertexFormat](const Entry& entry) { return entry.format == vertexFormat; });
    if (found != buffers.end()) return found->buffer.get();
    auto made = std::make_unique<DeviceVertexBuffer>();
    if (!made->Init(std::max(vertices, least), vertexFormat, true)) return nullptr;
    return buffers.emplace_back(vertexFormat, std::move(made)).buffer.get();
}

void SharedVertexBuffers::EndFrame() {
    constexpr uint32_t smallestStep = 4096;
    for (const Entry& entry : buffers) {
        DeviceVertexBuffer& buffer = *entry.buffer;
        const uint32_t capacity = buffer.Capacity(), peak = std::min(buffer.Demand(), DeviceVertexBuffer::MostVertices);
        if (capacity >= peak) continue;
        // Past this point peak exceeds capacity, so nothing wraps. With 8192 held and 10000
        // wanted, 2712 is under the smallest step and the size becomes 14096.
        const uint32_t larger = peak + std::max(peak + (peak - capacity) / 2 - capacity, smallestStep);
        (void)buffer.ReleaseDeviceObject();
        if (!buffer.Init(std::min(larger, DeviceVertexBuffer::MostVertices), entry.format, true)) break;
    }
    for (const Entry& entry : buffers)
        entry.buffer->BeginFrame();
}
