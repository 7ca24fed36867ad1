/*
 * Ties a rectangle of the screen to what the overlay shows there: a textured quad, a scene or an
 * empty rectangle, made by the constructor according to the kind. Changed parts are reported
 * through UILayer::Invalidate, which gathers them in `dirty`; UILayer::Redraw, called by the
 * manager, clears those parts and has the roots draw them again. Depth and visibility go through
 * the manager, which keeps the order among layers.
 */
#include "client/ui/UILayer.h"

#include <algorithm>

#include "client/ui/UIManager.h"

using platform::PixelRect;

namespace {

uint32_t PictureSide(int32_t wanted) {
    return static_cast<uint32_t>(std::clamp(wanted, 1, static_cast<int32_t>(DynamicTexture::LargestSide)));
}

// The picture's pixels are not those of the screen: it is stretched, or turned by less than a quarter.
bool IsResampled(const DynamicTexture& texture, const PixelRect& area, const int32_t (&angles)[3]) {
    const PixelRect own{0, 0, static_cast<int32_t>(texture.Width()), static_cast<int32_t>(texture.Height())};
    return own.Extent() != area.Extent() || std::ranges::any_of(angles, [](int32_t each) { return each % 90 != 0; });
}

}  // namespace

UILayer::UILayer(UIManager& owner, Kind kind, const PixelRect& rect, float layerDepth)
    : manager(owner), depth(layerDepth) {
    if (kind == Kind::Scene) scene = std::make_unique<SceneView>(manager.Scenes());
    if (kind == Kind::Empty) empty = std::make_unique<ScreenRect>();
    if (kind == Kind::Picture) {
        quad = std::make_unique<TexturedQuad>();
        (void)texture.Create(PictureSide(rect.Width()), PictureSide(rect.Height()), true);
        quad->SetTexture(&texture);
    }
    SetRect(rect);
}

UILayer::~UILayer() {
    // The roots may outlive the layer, and RemoveTopLevel checks this pointer before it uses it.
    for (UIElement* root : roots)
        root->layer = nullptr;
    manager.RemoveLayer(*this);
}

Drawable& UILayer::Shown() const {
    if (quad) return *quad;
    if (scene) return *scene;
    return *empty;
}

void UILayer::SetRect(const PixelRect& rect, bool keepsPicture) {
    const bool isResized = rect.Extent() != area.Extent();
    area = rect;
    const auto width = static_cast<uint32_t>(std::max(rect.Width(), 0)),
               height = static_cast<uint32_t>(std::max(rect.Height(), 0));
    if (scene) scene->SetRect(rect.left, rect.top, width, height);
    if (empty) empty->SetRect(rect.left, rect.top, width, height);
    if (!quad) return;
    // A resize that keeps the picture, or that the texture refuses, leaves the old pixels to be
    // stretched over the new rectangle.
    if (isResized && !keepsPicture && texture.Resize(PictureSide(rect.Width()), PictureSide(rect.Height())))
        Invalidate({0, 0, rect.Width(), rect.Height()});
    quad->SetScreenRect(rect.left, rect.top, width, height);
    quad->SetFiltering(IsResampled(texture, area, angles));
}

void UILayer::SetVisible(bool on) {
    if (on == isVisible) return;
    isVisible = on;
    if (on) {
        // The whole depth is added again, since adding this layer alone would lose its place among
        // its equals.
        manager.Restack(depth);
    } else {
        (void)manager.Stage().overlay.Remove(Shown());
    }
}

void UILayer::SetDepth(float newDepth) {
    if (newDepth == depth) return;
    depth = newDepth;
    // The manager's list is sorted by depth, so the layer has to be put in anew.
    manager.RemoveLayer(*this);
    manager.InsertLayer(*this);
}

void UILayer::SetAlpha(float alpha) {
    if (quad) quad->SetAlpha(alpha);
}

void UILayer::SetRotation(const int32_t (&newAngles)[3]) {
    std::ranges::copy(newAngles, angles);
    if (!quad) return;
    quad->SetRotation(angles[0], angles[1], angles[2]);
    quad->SetFiltering(IsResampled(texture, area, angles));
}

void UILayer::Invalidate(const PixelRect& rect) {
    if (!quad) return;
    const PixelRect part =
        Intersect(rect, PixelRect{0, 0, static_cast<int32_t>(texture.Width()), static_cast<int32_t>(texture.Height())});
    const auto holds = [&part](const PixelRect& each) { return Intersect(each, part) == part; };
    if (!part.IsEmpty() && std::ranges::none_of(dirty.Parts(), holds)) dirty.Add(part);
}

void UILayer::Redraw() {
    if (dirty.IsEmpty()) return;
    // Emptied before drawing, so what an element invalidates while it draws waits for the next
    // call.
    const platform::Region parts = std::exchange(dirty, {});
    Surface* const picture = Picture();
    if (!picture) return;
    for (const PixelRect& part : parts.Parts())
        SurfaceRect(*picture, part).Fill({0, 0, 0, 0});
    // The roots stand front first, as the mouse asks them, so they are drawn from the end to leave
    // the front one on top.
    for (size_t i = roots.size(); i-- > 0;)
        roots[i]->Draw(parts.Parts(), *picture);
}
