#pragma once

// Shows a picture at a place of the screen, pixel for pixel, or turned, or in another size.

#include "client/render/frame/DynamicTexture.h"
#include "client/render/frame/OverlayList.h"
#include "core/math/Matrix4.h"
#include "platform/win/Geometry.h"

class TexturedQuad final : public Drawable {
public:
    TexturedQuad() { SetMaterial(0); }
    TexturedQuad(OverlayList& in, float z) : Drawable(in, z) { SetMaterial(0); }

    void Draw(RenderFrame& frame) override;
    bool HitTest(const ClipPoint& point) const override {
        platform::Point place;
        return HitTestClip(point, place);
    }
    // Where in the picture the point lies.
    bool HitTestClip(const ClipPoint& point, platform::Point& place) const;
    bool HitTestPixel(int32_t x, int32_t y) const;

    // Whose place and size on the screen become those of the picture.
    void SetTexture(DynamicTexture* newTexture);
    DynamicTexture* GetTexture() const { return texture; }
    // The picture, too.
    [[nodiscard]] bool Resize(uint32_t width, uint32_t height);
    // What cannot be had is replaced by the usual one, which shows the picture as it is; so is 0.
    void SetMaterial(DataID id);

    // In pixels.
    void SetScreenRect(int32_t newX, int32_t newY, uint32_t width, uint32_t height);
    void SetPosition(int32_t newX, int32_t newY) { SetScreenRect(newX, newY, screenWidth, screenHeight); }
    int32_t X() const { return x; }
    int32_t Y() const { return y; }
    uint32_t ScreenWidth() const { return screenWidth; }
    uint32_t ScreenHeight() const { return screenHeight; }
    // Degrees about the three axes, through the middle.
    void SetRotation(int32_t a, int32_t b, int32_t c);
    // Of the picture's space, half a unit to each side of the middle, into the screen's.
    void SetMatrix(const Matrix4& newMatrix);

    // These change the quad's own material, never one that others share.
    void SetColor(float r, float g, float b);
    void SetAlpha(float alpha);
    float GetAlpha() const { return color.a; }
    // Smooth where picture and screen have different sizes.
    void SetFiltering(bool on);

private:
    void Place();

    DynamicTexture* texture = nullptr;
    RefHandle<Material> material;
    bool isOwnMaterial = true;
    RGBAColor color;
    int32_t x = 0, y = 0;
    uint32_t screenWidth = 0, screenHeight = 0;
    platform::Size placedIn;  // the size of the screen then
    Matrix4 matrix, inverse, rotation;
};

// What takes a quad from its own space to a rectangle of pixels.
Matrix4 SetQuadFromPixels(int32_t x, int32_t y, uint32_t width, uint32_t height);
