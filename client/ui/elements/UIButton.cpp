/*
 * Turns mouse input and the ACCEPT key into a button's look, its toggling and the messages it
 * sends. The handlers set isPressed, isHeldByKey and isRepeating before they call UpdateState,
 * which derives the look from these flags, the properties and the hover state. Press starts the
 * clicks of a hot button, and the Frame message keeps them going through Repeat until a release or
 * Deactivate ends them. SetState and SetBoolProperty together keep Highlighted in step with the
 * highlight states.
 */
#include "client/ui/elements/UIButton.h"

#include <algorithm>

#include "client/ui/UIElementType.h"
#include "core/GameClock.h"
#include "core/ids/Actions.h"

namespace {

const UIElementType button("button", NewElement<UIButton>);

constexpr uint32_t NormalPressed = UIName("normal_pressed"), NormalRollover = UIName("normal_rollover"),
                   Highlight = UIName("highlight"), HighlightPressed = UIName("highlight_pressed"),
                   HighlightRollover = UIName("highlight_rollover");
constexpr uint32_t BroadcastWhenGhosted = UIName("broadcast_when_ghosted"), Highlighted = UIName("highlighted"),
                   ShowsRollover = UIName("rollover"), BooleanButton = UIName("boolean_button"),
                   RadioButton = UIName("radio_button"), HotButton = UIName("hot_button"),
                   HotClickFirstInterval = UIName("hot_click_first_interval"),
                   HotClickInterval = UIName("hot_click_interval");
constexpr uint32_t MouseReleaseOn = UIName("mouse_release_on"), MouseReleaseOff = UIName("mouse_release_off"),
                   HighlightStateChange = UIName("highlight_state_change");

// A quick second click comes as an action of its own and has to press and toggle like the first.
constexpr bool IsClick(uint32_t action) {
    return action == action::CLICK_LEFT || action == action::DOUBLE_CLICK_LEFT;
}

}  // namespace

// --- looks ----------------------------------------------------------------------------------------------------------

void UIButton::UpdateState() {
    const bool isOn = GetProperty(Highlighted);
    uint32_t wanted = isOn ? Highlight : ui_state::Normal;
    // The order of the cases is their rank: ghosted beats the rest, and a radio button that is
    // down keeps its look whatever the mouse does.
    if (IsGhosted()) {
        wanted = ui_state::Ghosted;
    } else if (GetProperty(RadioButton) && GetStateId() == NormalPressed) {
        return;
    } else if (IsMouseOverTop() || IsActive()) {
        if (isPressed) {
            wanted = isOn ? HighlightPressed : NormalPressed;
        } else if (GetProperty(ShowsRollover)) {
            wanted = isOn ? HighlightRollover : NormalRollover;
        }
    }
    if (wanted != GetStateId()) SetState(wanted);
}

bool UIButton::SetState(uint32_t newState) {
    const bool isOn = newState == Highlight || newState == HighlightRollover || newState == HighlightPressed;
    // This runs UpdateState, which may pick a rollover or pressed look; the base call below comes
    // last, so the state that was asked for wins. The nested SetState finds Highlighted set and
    // goes no deeper.
    if (isOn && !GetProperty(Highlighted)) SetBoolProperty(Highlighted, true);
    return UIElement::SetState(newState);
}

bool UIButton::SetBoolProperty(uint32_t name, bool value) {
    if (!UIElement::SetBoolProperty(name, value)) return false;
    // Ghosted is already set, so a key press that is cut short here sends its release only with
    // BroadcastWhenGhosted.
    if (name == ui_property::Ghosted && IsActive()) Deactivate();
    if (name == ui_property::Ghosted || name == Highlighted || name == ShowsRollover) UpdateState();
    if (name == Highlighted) SendMessage(HighlightStateChange, value);
    return true;
}

void UIButton::SetMouseOverTop(bool on, bool& isHandled) {
    UIElement::SetMouseOverTop(on, isHandled);
    UpdateState();
}

// --- pressing -------------------------------------------------------------------------------------------------------

bool UIButton::IsSilent() const {
    return IsGhosted() && !GetProperty(BroadcastWhenGhosted);
}

void UIButton::Press(uint32_t action) {
    SendMessage(ui_message::MousePress, action);
    // Action 0, the keyboard, counts as a click here; the wheel and other mouse buttons start no
    // repetition.
    if (!GetProperty(HotButton) || (action && !IsClick(action))) return;
    SendMessage(ui_message::HotClick, action);
    isRepeating = true;
    // With the default times, a press at 10.0 clicks at 10.0, 10.3, 10.4 and so on.
    nextRepeat = GameClock::GameTime() + static_cast<double>(GetFloatProperty(HotClickFirstInterval, 0.3f));
}

void UIButton::Release(uint32_t action, bool isOn) {
    SendMessage(isOn ? MouseReleaseOn : MouseReleaseOff, action);
}

void UIButton::Toggle() {
    if (GetProperty(BooleanButton)) SetBoolProperty(Highlighted, !GetProperty(Highlighted));
}

void UIButton::OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMousePress(x, y, action, isHandled);
    if (IsMoving() || IsResizing()) return;
    // The wheel is for the list around it.
    if (!GetProperty(ui_property::MouseEventPassthrough) && !ui_action::IsWheel(action)) isHandled = true;
    if (IsClick(action)) {
        // Set before UpdateState, which chooses the pressed look by it.
        isPressed = true;
        UpdateState();
    }
    if (!IsSilent()) Press(action);
}

void UIButton::OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) {
    UIElement::OnMouseRelease(x, y, action, isHandled);
    if (!GetProperty(ui_property::MouseEventPassthrough)) isHandled = true;
    if (IsClick(action)) {
        isPressed = isRepeating = false;
        // Letting go elsewhere cancels the click, unless the button is active. Here the highlight
        // message goes out before the release message; with the key it is the other way round.
        if ((IsMouseOverTop() || IsActive()) && !IsGhosted()) Toggle();
        UpdateState();
    }
    if (!IsSilent()) Release(action, IsMouseOverTop());
}

void UIButton::Repeat() {
    const double now = GameClock::GameTime();
    if (IsSilent() || (!IsMouseOverTop() && !isHeldByKey)) {
        // While the mouse is away the due time moves along with the clock, so coming back brings
        // no burst of missed clicks. The maximum keeps what is left of a longer wait.
        nextRepeat = std::max(nextRepeat, now);
    } else if (now >= nextRepeat) {
        SendMessage(ui_message::HotClick);
        // Added to the due time and not to the present one, so the rate holds when frames come
        // late.
        nextRepeat += static_cast<double>(GetFloatProperty(HotClickInterval, 0.1f));
    }
}

void UIButton::OnMessage(uint32_t message, uintptr_t data) {
    UIElement::OnMessage(message, data);
    if (message == ui_notice::Frame && isRepeating) Repeat();
}

// --- the keyboard ---------------------------------------------------------------------------------------------------

bool UIButton::IsActivatable() const {
    return !IsGhosted() && UIElement::IsActivatable();
}

bool UIButton::Activate() {
    if (!UIElement::Activate()) return false;
    UpdateState();
    return true;
}

// The key's release will go to another element.
bool UIButton::Deactivate() {
    const bool isDone = UIElement::Deactivate();
    // With the flag cleared, a later key release does nothing here. The press ends without Toggle,
    // so leaving the button cancels it.
    if (std::exchange(isHeldByKey, false)) {
        isPressed = isRepeating = false;
        if (!IsSilent()) Release(0, false);
    }
    UpdateState();
    return isDone;
}

bool UIButton::OnActionPress(uint32_t action) {
    if (action != action::ACCEPT) return false;
    isPressed = isHeldByKey = true;
    Press(0);
    UpdateState();
    return true;
}

bool UIButton::OnActionRelease(uint32_t action) {
    if (action != action::ACCEPT) return false;
    if (!std::exchange(isHeldByKey, false)) return true;  // it was pressed on another element
    Release(0, IsActive());
    isPressed = isRepeating = false;
    Toggle();
    UpdateState();
    return true;
}
