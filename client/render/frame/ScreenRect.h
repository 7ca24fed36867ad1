/*
 * Gives drawables a rectangle in pixels, kept in one private field and changed through the
 * setters; the hit test and the derived classes' Draw methods read it.
 */
#pragma once

// Rectangles of the screen: one that only takes clicks, one that shows its outline, and one that shows a scene.

#include "client/render/frame/OverlayList.h"
#include "client/render/frame/UIScene.h"
#include "core/math/RGBAColor.h"
#include "platform/win/Geometry.h"

class ScreenRect : public Drawable {
public:
    using Drawable::Drawable;

    void Draw(RenderFrame&) override {}
    bool HitTest(const ClipPoint& point) const override;
    bool ContainsPixel(int32_t x, int32_t y) const {
        // Left and top belong to the rectangle, right and bottom do not, so neighbours that share
        // an edge do not both take a click.
        return rect.left <= x && x < rect.right && rect.top <= y && y < rect.bottom;
    }

    void SetRect(int32_t x, int32_t y, uint32_t width, uint32_t height) {
        rect = {x, y, x + static_cast<int32_t>(width), y + static_cast<int32_t>(height)};
    }
    // Width and height are read from the old rectangle before the new one is assigned, so the size
    // stays.
    void SetPosition(int32_t x, int32_t y) { rect = {x, y, x + rect.Width(), y + rect.Height()}; }
    void SetSize(uint32_t width, uint32_t height) { SetRect(rect.left, rect.top, width, height); }
    const platform::PixelRect& Rect() const { return rect; }

private:
    platform::PixelRect rect;
};

class OutlineRect final : public ScreenRect {
public:
    using ScreenRect::ScreenRect;
    void Draw(RenderFrame& frame) override;

    RGBAColor color;
};

class SceneView final : public ScreenRect {
public:
    explicit SceneView(UISceneCache& sceneCache) : scenes(sceneCache) {}
    SceneView(UISceneCache& sceneCache, OverlayList& in, float z) : ScreenRect(in, z), scenes(sceneCache) {}
    void Draw(RenderFrame& frame) override;

    DataID sceneId = 0;
    uint32_t cameraId = 0;

private:
    // Not owned: the cache must outlive the view.
    UISceneCache& scenes;
};
