#pragma once

// Vertices in the memory of the graphics device.
//
// A dynamic buffer is a ring: writes follow one another, and one that does not fit behind the last begins at the front
// again. Each such turn, and each new making, raises the generation; who remembers where his vertices lie remembers the
// generation with them.

#include <memory>

#include "client/render/DeviceResource.h"
#include "core/math/VertexLayout.h"
#include "platform/graphics/GraphicsBuffer.h"

class DeviceVertexBuffer final : public DeviceResource {
public:
    static constexpr uint32_t MostVertices = 65535;

    DeviceVertexBuffer() = default;
    ~DeviceVertexBuffer() override { CountBytes(0); }

    // The bytes of all of them.
    static uint64_t TotalBytes() { return totalBytes; }

    [[nodiscard]] bool Init(uint32_t vertices, uint32_t vertexFormat, bool dynamic);
    bool ReleaseDeviceObject() override;
    bool Restore() override { return IsReleased() && Make(); }

    // Room for vertices in a dynamic buffer, to be filled from front to back and never read, and where they stand. Null
    // when there are more than fit, or no buffer.
    [[nodiscard]] uint8_t* BeginWrite(uint32_t count, uint32_t& start);
    // In a static buffer, at a place of their own. A new generation has lost them all.
    [[nodiscard]] uint8_t* BeginWriteAt(uint32_t first, uint32_t count);
    void EndWrite() { (void)buffer->Unlock(); }
    // The same with vertices that are there already.
    [[nodiscard]] bool Write(uint32_t count, const void* vertices, uint32_t& start) {
        return Fill(BeginWrite(count, start), count, vertices);
    }
    [[nodiscard]] bool WriteAt(uint32_t first, uint32_t count, const void* vertices) {
        return Fill(BeginWriteAt(first, count), count, vertices);
    }
    // Null when it cannot be had.
    platform::GraphicsBuffer* GetBuffer() { return Use() ? buffer.get() : nullptr; }

    uint32_t Capacity() const { return capacity; }
    uint32_t Format() const { return layout.format; }
    uint32_t Stride() const { return layout.stride; }
    uint32_t Generation() const { return generation; }
    // Vertices that were to be written since the last frame began.
    uint32_t Demand() const { return demand; }
    void BeginFrame() { demand = 0; }

private:
    bool Make();
    uint8_t* Lock(uint32_t first, uint32_t count, uint32_t flags);
    bool Fill(uint8_t* room, uint32_t count, const void* vertices);
    void CountBytes(uint64_t bytes);

    static inline uint64_t totalBytes = 0;

    std::unique_ptr<platform::GraphicsBuffer> buffer;
    uint32_t capacity = 0;
    VertexLayout layout;
    bool isDynamic = false;
    uint32_t cursor = 0;  // the next free vertex
    uint32_t generation = 0;
    uint32_t demand = 0;
    uint64_t countedBytes = 0;
};
