/*
 * Lets a window be moved or resized by a bar inside it. An accepted left press calls Begin on the
 * parent and the matching release calls End; the two subclasses decide what these do. A handle
 * also hides itself while it is disabled and its properties ask for that, and checks this again
 * after a change of state or of those properties.
 */
#include "client/ui/elements/UIHandle.h"

#include "client/ui/UIElementType.h"
#include "core/ids/Actions.h"

namespace {

const UIElementType dragBar("dragbar", NewElement<UIDragBar>);
const UIElementType resizeBar("resizebar", NewElement<UIResizeBar>);

constexpr uint32_t BorderLeft = UIName("border_left"), BorderRight = UIName("border_right"),
                   BorderTop = UIName("border_top"), BorderBottom = UIName("border_bottom");

}  // namespace

UIHandle::UIHandle(const UIElementDesc& description) : UIElement(description) {
    // IsHidden and UpdateVisibility depend on this property; without it a disabled handle would
    // stay on the screen.
    UIElement::SetBoolProperty(ui_property::AllowUpdating, true);
}

bool UIHandle::SetState(uint32_t newState) {
    const bool isSet = UIElement::SetState(newState);
    UpdateVisibility();
    return isSet;
}

bool UIHandle::SetBoolProperty(uint32_t name, bool value) {
    if (!UIElement::SetBoolProperty(name, value)) return false;
    if (name == ui_property::Disabled || name == ui_property::HideWhenDisabled) UpdateVisibility();
    return true;
}

bool UIHandle::IsHidden() const {
    return GetProperty(ui_property::AllowUpdating) && GetProperty(ui_property::Disabled) &&
           GetProperty(ui_property::HideWhenDisabled);
}

// A new element is shown when it is made, whatever its layout says.
void UIHandle::SetVisible(bool on) {
    UIElement::SetVisible(on && !IsHidden());
}

void UIHandle::UpdateVisibility() {
    // Equal means wrong here: hidden but still seen, or not hidden and not seen.
    if (GetProperty(ui_property::AllowUpdating) && IsHidden() == IsVisibleInTree()) SetVisible(!IsHidden());
}

void UIHandle::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    const auto isBusy = [](const UIElement& each) { return each.IsMoving() || each.IsResizing(); };
    if (action != action::CLICK_LEFT || !IsMouseOver() || !GetParent() || isBusy(*this) || isBusy(*GetParent()) ||
        GetProperty(ui_property::Disabled)) {
        return;
    }
    if (!GetProperty(ui_property::MouseEventPassthrough)) isHandled = true;
    isPressed = true;
    Begin(*GetParent());
    SetState(ui_state::Pressed);
}

void UIHandle::OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMouseRelease(x, y, action, isHandled);
    // The release of another button leaves isPressed alone, and a release without an accepted
    // press ends nothing.
    if (action != action::CLICK_LEFT || !std::exchange(isPressed, false)) return;
    if (!GetProperty(ui_property::MouseEventPassthrough)) isHandled = true;
    SetState(ui_state::Normal);
    if (GetParent()) End(*GetParent());
}

UIElement::ResizeEdge UIResizeBar::Edge() const {
    using enum ResizeEdge;
    const bool isTop = GetProperty(BorderTop), isBottom = GetProperty(BorderBottom);
    // Right goes before left and top before bottom: border_right with border_bottom gives
    // BottomRight, and no border at all gives None.
    if (GetProperty(BorderRight)) return isTop ? TopRight : isBottom ? BottomRight : Right;
    if (GetProperty(BorderLeft)) return isTop ? TopLeft : isBottom ? BottomLeft : Left;
    return isTop ? Top : isBottom ? Bottom : None;
}
