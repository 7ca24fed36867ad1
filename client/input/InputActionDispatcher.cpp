/*
 * Takes inputs from the device manager and passes them on to movement and the interface. OnInput
 * seeks the input among those held, by device and code, settles whether it starts, repeats or
 * ends, and picks a handler through LookUpAction, which depends on the modifiers then in the list.
 * OnActionPress and OnActionRelease share the outcome out by the handler's kind. ReleaseHeld goes
 * the same way by feeding zeros into OnInput, whereas Update and DropLatchedAction erase entries
 * without telling a receiver.
 */
#include "client/input/InputActionDispatcher.h"

#include <algorithm>

#include "client/data/Database.h"
#include "client/input/DirectInputManager.h"
#include "client/input/ImeSupport.h"
#include "client/input/InputActions.h"
#include "core/ids/Maps.h"

namespace {

constexpr uint32_t Interests = input_interest::Actions | input_interest::MouseDelta | input_interest::State;

template <size_t Size>
bool IsOneOf(uint32_t action, const uint32_t (&actions)[Size]) {
    return std::find(std::begin(actions), std::end(actions), action) != std::end(actions);
}

}  // namespace

bool InputActionDispatcher::Create(std::unique_ptr<MovementReceiver> movement) {
    constexpr uint32_t GameActionMap = 0x40000002;
    // A second call succeeds but keeps the first dispatcher; the movement it was given goes with
    // the parameter.
    if (instance) return true;
    RefHandle<ActionMap> map = FetchData<ActionMap>(MapDataID(GameActionMap, id_map::ActionMaps));
    if (!map) return false;
    instance.reset(new InputActionDispatcher(std::move(map), std::move(movement)));
    return true;
}

void InputActionDispatcher::Destroy() {
    if (instance) instance->movement.reset();  // may still ask for the dispatcher
    instance.reset();
}

InputActionDispatcher::InputActionDispatcher(RefHandle<ActionMap> map,
                                             std::unique_ptr<MovementReceiver> movementReceiver)
    : actionMap(std::move(map)), movement(std::move(movementReceiver)) {
    if (DirectInputManager* const manager = GetInputManager()) manager->AddListener(*this, Interests);
}

InputActionDispatcher::~InputActionDispatcher() {
    if (DirectInputManager* const manager = GetInputManager()) manager->RemoveListener(*this, Interests);
}

void InputActionDispatcher::Update() {
    std::erase_if(held, [](const HeldInput& input) { return input.actionClass == ActionClass::OneFrame; });
}

bool InputActionDispatcher::IsInputHeld(uint32_t action) const {
    return std::any_of(held.begin(), held.end(), [=](const HeldInput& input) { return input.action == action; });
}

void InputActionDispatcher::DropLatchedAction() {
    std::erase_if(held, [](const HeldInput& input) { return input.action == input_action::Latched; });
}

uint32_t InputActionDispatcher::GetModifierState() const {
    uint32_t state = 0;
    for (const HeldInput& input : held) {
        // Looked up with state 0, as the state is only being gathered here. Parameters are bits: 1
        // and 4 held together give 5.
        const ActionHandler* const handler = actionMap->LookUp(input.action, 0);
        if (handler && handler->kind == HandlerKind::Modifier) state |= handler->parameter;
    }
    return state;
}

bool InputActionDispatcher::HasModifier1() const {
    return (GetModifierState() & 1) && !ImeSupport::IsComposing();
}

// Tries the full state, then the state without the weak bit, then none: 9 is looked up as 9, 1 and
// 0, but 3 only as 3 and 0, not as 1 or 2.
const ActionHandler* InputActionDispatcher::LookUpAction(uint32_t action) const {
    constexpr uint32_t WeakModifier = 8;  // counts only for actions that know it
    const uint32_t state = GetModifierState();
    const ActionHandler* handler = actionMap->LookUp(action, state);
    if (!handler && (state & WeakModifier)) handler = actionMap->LookUp(action, state & ~WeakModifier);
    return handler ? handler : actionMap->LookUp(action, 0);
}

std::vector<HeldInput>::iterator InputActionDispatcher::Find(uint32_t device, uint32_t inputCode) {
    return std::find_if(held.begin(), held.end(),
                        [=](const HeldInput& input) { return input.device == device && input.inputCode == inputCode; });
}

void InputActionDispatcher::OnInput(uint32_t action, float value, uint32_t, uint32_t inputCode, uint32_t device) {
    const ActionClass actionClass = actionMap->GetActionClass(action);
    if (actionClass == ActionClass::None) return;
    // Fractions are cut and only 16 bits stay: 2.7 becomes 2, and 40000 becomes -25536.
    const auto whole = static_cast<int16_t>(static_cast<int32_t>(value));
    HeldInput input{action, static_cast<float>(whole), device, inputCode, actionClass};
    if (input_action::IsOfCursor(action)) {
        input.handler = HandlerOf(action);
        return OnActionPress(input);
    }

    const bool isRelease = value == 0;
    if (isRelease || actionClass == ActionClass::Toggle) {
        const auto pressed = Find(device, inputCode);
        // Hold ends at the release, Toggle at the next press. The release of a Toggle or OneFrame
        // input ends nothing and is dropped below.
        const bool ends = pressed != held.end() && isRelease == (actionClass == ActionClass::Hold);
        if (ends) {
            // Copied, as erasing destroys the entry, and erased first so that a receiver no longer
            // finds it held.
            const HeldInput ended = *pressed;
            held.erase(pressed);
            OnActionRelease(ended);
        }
        if (ends || isRelease) return;
    } else if (IsOneOf(action, input_action::EndsLatched)) {
        DropLatchedAction();
    }

    const auto earlier = Find(device, inputCode);
    const bool isRepeated = earlier != held.end() && earlier->action == action;
    HeldInput& entry = earlier == held.end() ? held.emplace_back() : *earlier;
    // A repeat keeps the handler of the first press, so a modifier pressed since then does not
    // change what goes on.
    if (isRepeated) input.handler = entry.handler;
    entry = input;
    if (!isRepeated) entry.handler = input.handler = HandlerOf(action);  // a modifier counts for itself, too
    // Given the local copy, since entry would dangle if a receiver changed the list.
    OnActionPress(input);
}

ActionHandler InputActionDispatcher::HandlerOf(uint32_t action) const {
    const ActionHandler* const handler = LookUpAction(action);
    return handler ? *handler : ActionHandler{};
}

void InputActionDispatcher::OnActionPress(const HeldInput& input) {
    const auto& [kind, parameter, scale] = input.handler;
    if (kind == HandlerKind::Interface && interface) interface->OnActionPress(parameter, input.value);
    if (!movement) return;
    switch (kind) {
        case HandlerKind::Motion:
            movement->OnMotionPress();
            if (IsOneOf(input.action, input_action::NotifiedMotions)) movement->NotifyMotionState();
            return;
        case HandlerKind::ObjectAction: return movement->StartAction(parameter);
        case HandlerKind::Camera: return movement->CameraActionStart(parameter, scale);
        default: return;
    }
}

// Motion needs no call here, for its end shows in the held list. The interface and the camera are
// given the action, while StopAction gets the parameter.
void InputActionDispatcher::OnActionRelease(const HeldInput& input) {
    const HandlerKind kind = input.handler.kind;
    if (kind == HandlerKind::Interface && interface) interface->OnActionRelease(input.action);
    if (kind == HandlerKind::ObjectAction && movement) movement->StopAction(input.handler.parameter);
    if (kind == HandlerKind::Camera && movement) movement->CameraActionStop(input.action);
}

void InputActionDispatcher::OnMouseDelta(int32_t x, int32_t y) {
    if (movement) movement->MouseLook(x, y);
}

void InputActionDispatcher::ReleaseHeld(platform::Window activeWindow, uint32_t state) {
    if (activeWindow && (state & input_state::NoTextFocus)) return;
    // Goes over a copy, because OnInput erases from the list.
    for (const HeldInput& input : std::vector(held)) {
        const HandlerKind kind = input.handler.kind;
        if (kind == HandlerKind{}) continue;
        const bool staysInText = kind == HandlerKind::Interface || kind == HandlerKind::Modifier;
        // Value 0 ends Hold entries like a real release; Toggle and OneFrame entries stay. Without
        // an active window each kind of handler is let go, otherwise Interface and Modifier are
        // spared.
        if (!activeWindow || !staysInText) OnInput(input.action, 0, 0, input.inputCode, input.device);
    }
}
