#pragma once

// A surface on the graphics device: a plain picture that the device copies from and to, a level of a texture, a render
// target or a depth buffer.

#include "client/render/Surface.h"
#include "platform/graphics/GraphicsImage.h"

namespace platform {
class GraphicsDevice;
}

// Null while nothing can be drawn with.
platform::GraphicsDevice* CurrentGraphics();

class RenderSurface final : public Surface {
public:
    explicit RenderSurface(uint32_t dataType = Type) : Surface(dataType) {}
    ~RenderSurface() override { CountBytes(0); }

    // The bytes of all of them.
    static uint64_t TotalBytes() { return totalBytes; }

    RenderSurface* AsRenderSurface() override { return this; }
    bool Create(uint32_t newWidth, uint32_t newHeight, uint32_t formatCode, bool allocate) override;
    bool Lock(const platform::PixelRect& rect, uint32_t flags, size_t& pitch, uint8_t*& bits) override;
    void Unlock(bool markDirty) override;
    void Reset() override;

    // Takes an existing surface of the device. `owner` brings it back when it was released.
    [[nodiscard]] bool Attach(const platform::GraphicsSurface& surface, DeviceResource* owner = nullptr);
    // A new depth buffer of that size.
    [[nodiscard]] bool AttachDeviceSurface(uint32_t newWidth, uint32_t newHeight);
    // Empty when it cannot be had.
    const platform::GraphicsSurface& GetDeviceSurface();

    // Pictures in memory survive their device and stay. What the device itself draws into goes with it alone.
    bool ReleaseDeviceObject() override;
    bool Restore() override;

private:
    void CountBytes(uint64_t bytes);

    static inline uint64_t totalBytes = 0;

    platform::GraphicsSurface deviceSurface;
    DeviceResource* texture = nullptr;
    uint64_t countedBytes = 0;
    bool isWriting = false;
};
