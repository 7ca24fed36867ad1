/*
 * Shows the mouse cursor through the device where that is able to, and otherwise as a textured
 * quad with an image of its own. For the quad, Init must come first, since SetImageSurface and
 * SetPosition need the texture it creates.
 */
#include "client/render/frame/Cursor.h"

#include "client/render/RenderDevice.h"
#include "platform/win/Window.h"

namespace {

bool HasWindowCursor() {
    return RenderDevice::Get() && RenderDevice::Get()->Capabilities().cursor;
}

}  // namespace

bool Cursor::Init() {
    if (HasWindowCursor()) {
        isDrawn = false;
        return true;
    }
    if (texture.Picture()) {  // which outlives the device
        Show(isDrawn);
        return true;
    }
    hotX = hotY = 0;
    if (!texture.Create(LargestSide, LargestSide, true)) return false;
    quad.SetTexture(&texture);
    (void)texture.Rect().Fill({0, 0, 0, 0});
    // An arrow, until somebody has a better one.
    SurfaceRect arrow(texture.Rect());
    constexpr int32_t length = 16;
    for (int32_t y = 0; y < length; y++) {
        // The right edge moves out to 8 at row 11, falls back to 3 at row 12 and shrinks to 0. The
        // tip is at 0, 0, where the hot spot is.
        const int32_t width = y < 12 ? y : length - y;
        arrow.DrawLine({1, 1, 1, 1}, 0, y, width * 3 / 4, y);
        arrow.DrawLine({0, 0, 0, 1}, width * 3 / 4, y, width * 3 / 4, y);
        arrow.DrawLine({0, 0, 0, 1}, 0, y, 0, y);
    }
    Show(true);
    return true;
}

void Cursor::Shutdown() {
    isDrawn = false;
    // The quad lets go of the texture before it is released.
    quad.SetTexture(nullptr);
    texture.Release();
}

bool Cursor::SetImageSurface(uint32_t newHotX, uint32_t newHotY, Surface& image) {
    if (image.Width() > LargestSide || image.Height() > LargestSide || !RenderDevice::Get()) return false;
    if (HasWindowCursor()) {
        if (!RenderDevice::Get()->SetCursorImage(newHotX, newHotY, image)) return false;
    } else {
        if (!texture.Picture()) return false;
        (void)texture.Rect().Fill({0, 0, 0, 0});
        SurfaceRect source(image);
        // As large as the image, so a smaller one lies unscaled in the corner with clear pixels
        // around it.
        SurfaceRect target(*texture.Picture(), source.Area());
        if (!target.Blit(source, SurfaceRect::Convert)) return false;
    }
    // Set only once the image was taken, so a failure keeps the old hot spot.
    hotX = newHotX;
    hotY = newHotY;
    return true;
}

void Cursor::Show(bool on) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    isDrawn = on && !HasWindowCursor();
    if (HasWindowCursor()) {
        (void)device->ShowCursor(on);
    } else if (on) {
        platform::SetCursor({});  // two are one too many
    }
}

void Cursor::SetPosition(int32_t x, int32_t y) {
    // With a hot spot of 4, 2 and the mouse at 100, 50, the quad goes to 96, 48.
    if (texture.Picture()) quad.SetPosition(x - static_cast<int32_t>(hotX), y - static_cast<int32_t>(hotY));
}
