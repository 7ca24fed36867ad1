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

    // Copies vertices into a dynamic buffer, and tells where they stand. False when there are more than fit, or no
    // buffer.
    [[nodiscard]] bool Write(uint32_t count, const void* vertices, uint32_t& start);
    // Into a static buffer, at a place of their own. A new generation has lost them all.
    [[nodiscard]] bool WriteAt(uint32_t first, uint32_t count, const void* vertices);
    // Null when it cannot be had.
    platform::GraphicsBuffer* GetBuffer() { return Use() ? buffer.get() : nullptr; }

    uint32_t Capacity() const { return capacity; }
    uint32_t Stride() const { return layout.stride; }
    uint32_t Generation() const { return generation; }
    // Vertices that were to be written since the last frame began.
    uint32_t Demand() const { return demand; }
    void BeginFrame() { demand = 0; }

private:
    bool Make();
    bool Copy(uint32_t first, uint32_t count, const void* vertices, uint32_t flags);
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
