/*
 * Gives a container field an accept or reject look while something is dragged over it, and puts
 * the earlier state back when the cursor leaves or the drop comes.
 */
#include "client/ui/elements/UIField.h"

#include "client/ui/UIElementType.h"
#include "client/ui/UIManager.h"

static const UIElementType field("field", NewElement<UIField>);

void UIField::SetMouseOverTop(bool on, bool& isHandled) {
    UIElement::SetMouseOverTop(on, isHandled);
    if (!on) return EndRollover();
    UIElement* const dragged = UIManager::Get()->GetDragged();
    if (!dragged || !GetProperty(ui_property::Container) || !GetProperty(ui_property::DragRollover)) return;
    const bool isWelcome = !GetProperty(ui_property::DisallowDragIn) && WouldAccept(*dragged);
    const uint32_t look = isWelcome ? ui_state::DragAccept : ui_state::DragReject;
    if (GetStateId() == look) return;
    // Saved at the first change only; going from accept to reject must not save a drag look as the
    // earlier state.
    if (!std::exchange(isRollover, true)) stateBefore = GetStateId();
    SetState(look);
}

void UIField::EndRollover() {
    if (std::exchange(isRollover, false)) SetState(stateBefore);
}

bool UIField::AcceptDrop(UIElement* dragged) {
    EndRollover();
    return UIElement::AcceptDrop(dragged);
}
