#pragma once

// The indices by which triangles share their vertices: 16 or 32 bits each, in memory and, where there is a graphics
// device, there too. The device gets them counted from the smallest one, so that 16 bits reach any window of a long
// vertex buffer.

#include <memory>
#include <vector>

#include "client/render/DeviceResource.h"
#include "core/PackObj.h"
#include "platform/graphics/GraphicsBuffer.h"

class IndexBuffer final : public DeviceResource, public PackObj {
public:
    IndexBuffer() = default;
    ~IndexBuffer() override { CountBytes(0); }

    // The bytes of all of them on the device.
    static uint64_t TotalBytes() { return totalBytes; }

    // An array of zeros in place of what was there. One that is static is changed rarely. Without the range, the device
    // gets the indices as they are.
    void Init(uint32_t count, uint32_t bytesPerIndex = 2, bool wantsStatic = true, bool wantsRange = true);
    void Clear() { Init(0); }
    void CopyFrom(const IndexBuffer& other);
    std::unique_ptr<IndexBuffer> Clone() const;

    // Of `Index`, uint16_t or uint32_t, as many bytes as each has; null for the other one.
    template <class Index>
    Index* LockIndices() {
        return sizeof(Index) == indexSize ? reinterpret_cast<Index*>(indices.data()) : nullptr;
    }
    void UnlockIndices() { isDirty = isRangeDirty = true; }
    void SetIndex(uint32_t place, uint32_t value);
    uint32_t Index(uint32_t place) const;

    // Those in use; what lies behind them is room.
    uint32_t Count() const { return count; }
    [[nodiscard]] bool SetCount(uint32_t newCount);
    uint32_t Capacity() const { return static_cast<uint32_t>(indices.size() / indexSize); }
    uint32_t IndexSize() const { return indexSize; }
    // Of those in use. Without any, both are 0.
    uint32_t MinIndex() { return ComputeRange(), minIndex; }
    uint32_t MaxIndex() { return ComputeRange(), maxIndex; }
    // What the indices on the device are counted from.
    uint32_t Base() { return tracksRange ? MinIndex() : 0; }

    // Always with 16 bits each; 32 are packed when they fit.
    bool Serialize(PackCursor& cursor) override;

    // Null when it cannot be had.
    platform::GraphicsBuffer* GetDeviceBuffer();
    bool ReleaseDeviceObject() override;
    bool Restore() override { return IsReleased() && Make(); }

private:
    void ComputeRange();
    bool Make();
    bool Upload();
    void CountBytes(uint64_t bytes);

    static inline uint64_t totalBytes = 0;

    std::vector<uint8_t> indices;
    uint32_t indexSize = 2;
    uint32_t count = 0;
    bool isStatic = true;
    bool tracksRange = true;
    bool isDirty = false;
    bool isRangeDirty = false;
    uint32_t minIndex = 0, maxIndex = 0;
    std::unique_ptr<platform::GraphicsBuffer> buffer;
    uint64_t countedBytes = 0;
};
