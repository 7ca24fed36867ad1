#pragma once

// A rectangle of the screen that trees of elements are drawn into. Most have a picture, which the elements change only
// where something has changed; a viewport's shows a scene, over which nothing is drawn; and some only take clicks.
//
// Layers lie over each other by their depth, the smallest in front. A layer belongs to the element at the root of its
// tree (UIElement::GiveLayer); other trees, such as the list of an open menu, may be drawn into it as well.

#include <memory>

#include "client/render/frame/OverlayList.h"
#include "client/render/frame/ScreenRect.h"
#include "client/render/frame/TexturedQuad.h"

class UIElement;
class UIManager;

class UILayer {
public:
    enum class Kind : uint8_t { Picture, Scene, Empty };

    ~UILayer();
    UILayer(const UILayer&) = delete;
    UILayer& operator=(const UILayer&) = delete;

    // On the screen. A picture that cannot have the new size is stretched to it.
    void SetRect(const platform::PixelRect& rect, bool keepsPicture = false);
    void MoveTo(platform::Point place) { SetRect(platform::PixelRect::Of(place, area.Extent()), true); }
    const platform::PixelRect& Area() const { return area; }
    void SetVisible(bool on);
    void SetDepth(float newDepth);
    float Depth() const { return depth; }

    // These change how a picture is shown, and do nothing to other layers.
    void SetAlpha(float alpha);
    float Alpha() const { return quad ? quad->GetAlpha() : 1; }
    void SetRotation(const int32_t (&newAngles)[3]);
    const int32_t (&Angles() const)[3] { return angles; }

    // Null for those without.
    Surface* Picture() { return texture.Picture(); }
    SceneView* Scene() { return scene.get(); }

    // In the layer's own pixels. It is drawn once a frame.
    void Invalidate(const platform::PixelRect& rect);

private:
    friend class UIElement;
    friend class UIManager;

    UILayer(UIManager& owner, Kind kind, const platform::PixelRect& rect, float layerDepth);
    Drawable& Shown() const;
    void Redraw();

    UIManager& manager;
    platform::PixelRect area;
    float depth = 0;
    bool isVisible = false;
    bool takesMouse = true;
    int32_t angles[3] = {};
    std::vector<UIElement*> roots;  // of the trees that are drawn into it, by their z
    platform::Region dirty;

    DynamicTexture texture;
    std::unique_ptr<TexturedQuad> quad;
    std::unique_ptr<SceneView> scene;
    std::unique_ptr<ScreenRect> empty;
};
