#pragma once

// A picture that the processor draws and the device shows. Only what was drawn since the last time goes to the device.

#include "client/render/Texture.h"
#include "client/render/geometry/VertexBuffer.h"

class DynamicTexture {
public:
    static constexpr uint32_t LargestSide = 1024;

    // False without a device, and for sizes of 0 or beyond the largest.
    [[nodiscard]] bool Create(uint32_t newWidth, uint32_t newHeight, bool wantsAlpha);
    // A smaller one keeps its room. When it cannot be had, everything stays as it was.
    [[nodiscard]] bool Resize(uint32_t newWidth, uint32_t newHeight);
    void Release();
    // Brings the device's picture up to date; false when there is none.
    [[nodiscard]] bool Update();

    // To draw on. Null before it is created.
    Surface* Picture() { return picture.Get(); }
    // The part that is in use.
    SurfaceRect Rect() {
        return {*picture, platform::PixelRect{0, 0, static_cast<int32_t>(width), static_cast<int32_t>(height)}};
    }
    uint32_t Width() const { return width; }
    uint32_t Height() const { return height; }
    bool HasAlpha() const { return hasAlpha; }
    const RefHandle<Texture>& OnDevice() const { return texture; }
    // The part in use on a quad; null when that is all of it, as on any other quad.
    VertexBuffer* OwnQuad() { return quad.Count() ? &quad : nullptr; }

    // Pixels that went to the device, of all pictures, since the program began.
    static uint64_t UploadedPixels() { return uploadedPixels; }

private:
    bool FillOwnQuad();

    static inline uint64_t uploadedPixels = 0;

    uint32_t width = 0, height = 0;
    bool hasAlpha = false;
    RefHandle<Surface> picture;
    RefHandle<Texture> texture;
    VertexBuffer quad;
};
