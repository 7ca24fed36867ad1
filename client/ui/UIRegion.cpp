/*
 * Finds where each rectangle of a tree stands, what of it can be seen, which ones the mouse meets
 * and what is drawn again. Places are found by walking up to the root, whose layer takes the
 * invalidated pieces; mouse calls and drawing walk down through the children. HitTest leaves the
 * hover flags, and DispatchPress goes by these and not by the point it is given, so a hover test
 * for the same point has to come first.
 */
#include "client/ui/UIRegion.h"

#include <algorithm>

#include "client/ui/UIElement.h"

using platform::PixelRect;
using platform::Point;

UIElement& UIRegion::Self() {
    return static_cast<UIElement&>(*this);
}

// --- the tree -------------------------------------------------------------------------------------------------------

UIElement* UIRegion::GetTopAncestor() {
    return parent ? parent->GetTopAncestor() : &Self();
}

UILayer* UIRegion::GetRootLayer() const {
    return parent ? parent->GetRootLayer() : layer;
}

bool UIRegion::IsVisibleInTree() const {
    return isVisible && (!parent || parent->IsVisibleInTree());
}

// The new one goes before the first sibling whose z is not smaller, so among equals the newest
// lies in front: 5 put into 1, 5, 9 comes second. LastZ skips the search and goes to the very end.
void UIRegion::InsertByZ(std::vector<UIElement*>& siblings, UIElement& element) {
    const auto place = element.z == LastZ ? siblings.end() : std::ranges::find_if(siblings, [&](const UIElement* each) {
        return each->z >= element.z;
    });
    siblings.insert(place, &element);
}

// --- places ---------------------------------------------------------------------------------------------------------

Point UIRegion::GetRootRelativePlace() const {
    // The root's own corner counts too, so the result is in the layer's pixels: a root at 10, 5
    // and its child at 3, 4 give 13, 9.
    return parent ? parent->GetRootRelativePlace() + area.Corner() : area.Corner();
}

Point UIRegion::GetScreenPlace() const {
    const UILayer* const root = GetRootLayer();
    return GetRootRelativePlace() + (root ? root->Area().Corner() : Point{});
}

PixelRect UIRegion::GetVisibleLayerRect() const {
    if (parent) return Intersect(parent->GetVisibleLayerRect(), GetLayerRect());
    if (!layer) return {};
    // A picture that is shown smaller than it is, is drawn whole.
    if (const Surface* const picture = layer->Picture())
        return Intersect(area, {0, 0, static_cast<int32_t>(picture->Width()), static_cast<int32_t>(picture->Height())});
    return Intersect(area, PixelRect::Of({}, layer->Area().Extent()));
}

PixelRect UIRegion::GetVisibleScreenRect() const {
    const UILayer* const root = GetRootLayer();
    return root ? GetVisibleLayerRect() + root->Area().Corner() : PixelRect{};
}

void UIRegion::Invalidate() {
    if (UILayer* const root = GetRootLayer(); root && IsVisibleInTree()) root->Invalidate(GetVisibleLayerRect());
}

void UIRegion::InvalidateRect(const PixelRect& piece) {
    UILayer* const root = GetRootLayer();
    if (root && IsVisibleInTree()) root->Invalidate(Intersect(GetVisibleLayerRect(), piece + GetRootRelativePlace()));
}

void UIRegion::SetVisible(bool on) {
    const bool hasChanged = on != isVisible;
    // Invalidate does nothing for a hidden region, so hiding marks the place before the flag
    // changes, and showing marks it after.
    if (hasChanged && !on) Invalidate();
    isVisible = on;
    // They may be seen now, or not any more.
    const std::vector<UIElement*> told = children;
    // Each child gets the flag it already has: its own state stays, but an override learns that an
    // ancestor has changed.
    for (size_t i = told.size(); i-- > 0;)
        told[i]->SetVisible(told[i]->isVisible);
    if (hasChanged && on) Invalidate();
}

void UIRegion::SetArea(const PixelRect& newArea) {
    if (newArea == area) return;
    // Marks the old place; without this the picture would stay where the region was.
    Invalidate();
    area = newArea;
    Invalidate();
}

void UIRegion::MoveTo(int32_t x, int32_t y) {
    SetArea(PixelRect::Of({x, y}, area.Extent()));
}

void UIRegion::SetSize(int32_t width, int32_t height) {
    SetArea(PixelRect::Of(area.Corner(), {width, height}));
}

void UIRegion::ReleaseImage() {
    if (image) Invalidate();
    image = {};
}

// --- the mouse ------------------------------------------------------------------------------------------------------
//
// Children may come and go while they are told, so they are walked through by number.

void UIRegion::HitTest(Point point, bool isInside, Hit& hit) {
    // Children of a region that was missed are still walked, with isInside false, so that those
    // the mouse has left clear their flags.
    const bool isHit = isInside && isVisible && area.Contains(point);
    const Point inner = point - area.Corner();
    for (size_t i = 0; i < children.size(); i++)
        children[i]->HitTest(inner, isHit, hit);

    if (isHit && !hit.tooltipOwner && AreTooltipsOn()) hit.tooltipOwner = &Self();
    // The children were asked before, so a top that is already set lies in front of this one.
    const bool isOver = isHit && IsMouseVisible(), isTop = isOver && !hit.top;
    if (isTop) hit.top = &Self();
    if (isOver && !hit.isStopped) OnMouseMove(inner.x, inner.y, hit.isStopped);
    if (isOver != isMouseOver) SetMouseOver(isOver, hit.isStopped);
    if (isTop != isMouseOverTop) SetMouseOverTop(isTop, hit.isStopped);
}

UIElement* UIRegion::FindAt(Point point) {
    if (!isVisible || !area.Contains(point)) return nullptr;
    for (UIElement* const child : children) {
        if (UIElement* const found = child->FindAt(point - area.Corner())) return found;
    }
    // On null the caller goes on to the siblings behind, and then to the parent.
    return IsMouseVisible() ? &Self() : nullptr;
}

void UIRegion::DispatchPress(Point point, uint32_t action, bool& isHandled) {
    const Point inner = point - area.Corner();
    for (size_t i = 0; i < children.size(); i++)
        children[i]->DispatchPress(inner, action, isHandled);

    // An action still held from before is not pressed twice: with the mouse here the new press is
    // passed over, and with the mouse elsewhere it ends the old one with a release.
    const bool isPressed = std::ranges::find(pressed, action) != pressed.end();
    if (isPressed && !ui_action::IsWheel(action)) {
        // Its release was lost.
        if (isMouseOver) return;
        pressed.Remove(action);
        if (!isHandled) OnMouseRelease(inner.x, inner.y, action, isHandled);
    } else if (isMouseOver && !isHandled) {
        // The wheel is not written down, so each turn of it is a new press and DispatchRelease
        // finds nothing to end.
        if (!ui_action::IsWheel(action)) pressed.push_back(action);
        OnMousePress(inner.x, inner.y, action, isHandled);
    }
}

void UIRegion::DispatchRelease(Point point, uint32_t action, bool& isHandled) {
    const Point inner = point - area.Corner();
    for (size_t i = 0; i < children.size(); i++)
        children[i]->DispatchRelease(inner, action, isHandled);

    // A release goes to whoever got the press, even when the mouse has moved off it. The press is
    // forgotten also when the release is already handled.
    if (std::ranges::find(pressed, action) == pressed.end()) return;
    pressed.Remove(action);
    if (!isHandled) OnMouseRelease(inner.x, inner.y, action, isHandled);
}

// --- drawing --------------------------------------------------------------------------------------------------------

void UIRegion::Draw(const std::vector<PixelRect>& pieces, Surface& picture) {
    if (!isVisible) return;
    const PixelRect visible = GetVisibleLayerRect();
    std::vector<PixelRect> own;
    for (const PixelRect& piece : pieces) {
        if (const PixelRect part = Intersect(piece, visible); !part.IsEmpty()) own.push_back(part);
    }
    if (own.empty()) return;
    OnDrawStart();
    const PixelRect whole = GetLayerRect();
    for (const PixelRect& piece : own) {
        const UIDrawPart part{picture, piece, whole.Corner()};
        DrawContent(part);
        image.Draw(picture, whole, piece, imagePlacing);
        DrawOverlay(part);
    }
    for (size_t i = children.size(); i-- > 0;) {
        // Drawing a child may shorten the list, so the number is checked again.
        if (i < children.size()) children[i]->Draw(own, picture);
    }
    OnDrawDone();
}
