#pragma once

// A track with a thumb to drag, the child element "widget". Its position is a number between 0 and 1, and goes with the
// thumb's size in properties; whoever is scrolled writes them and listens for the messages of ui_scroll
// (client/ui/elements/UIScrollControls.h).
//
// Children named "left_fill", "right_fill", "top_fill" and "bottom_fill" colour the track on both sides of the thumb.

#include "client/ui/elements/UIScrollControls.h"
#include "client/ui/elements/UISmoothMove.h"

class UIScrollBar final : public UIElement {
public:
    using UIElement::UIElement;

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void SetSize(int32_t width, int32_t height) override;
    bool SetState(uint32_t newState) override;
    bool SetIdProperty(uint32_t name, uint32_t value) override;
    bool SetIntProperty(uint32_t name, int32_t value) override;
    bool SetFloatProperty(uint32_t name, float value) override;
    bool SetBoolProperty(uint32_t name, bool value) override;

private:
    static constexpr int Sides = 4;  // left, right, up, down

    UIElement* Thumb() const;
    UIAxis Axis() const { return isHorizontal ? UIAxis::Horizontal : UIAxis::Vertical; }
    float Position(UIAxis axis) const { return GetFloatProperty(ui_scroll::Position[static_cast<int>(axis)]); }
    // Of one axis, in pixels.
    int32_t Length() const { return isHorizontal ? GetWidth() : GetHeight(); }
    int32_t Along(platform::Point place) const { return isHorizontal ? place.x : place.y; }
    int32_t TrackLength(const UIElement& thumb) const;

    void Arrange();
    void ArrangeFills(const UIElement& thumb);
    void UpdateVisibility();

    void SetPosition(int32_t pixel, int32_t track);
    void StepBetweenStops(bool isForward);
    void SendFromTop(uint32_t message);
    void TurnWheel(bool isForward);
    bool Page(bool isFirst);
    void DragTo(platform::Point cursor);
    void BeginDrag(UIElement& thumb);
    void GoToGoal();
    void StepToGoal();
    void StopMove();

    uint32_t buttons[Sides] = {};  // ids
    bool isHorizontal = false;
    bool isHidden = false;  // because it is disabled
    bool isDragging = false;
    bool isPaging[Sides] = {};
    platform::Point grip;  // from the thumb's corner
    double nextPageTime = 0;
    UISmoothMove move;
};
