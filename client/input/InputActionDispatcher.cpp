#include "client/input/InputActionDispatcher.h"

#include <algorithm>

#include "client/data/Database.h"
#include "client/input/DirectInputManager.h"
#include "client/input/ImeSupport.h"
#include "client/input/InputActions.h"

namespace {

constexpr uint32_t Interests = input_interest::Actions | input_interest::MouseDelta | input_interest::State;

template <size_t Size>
bool IsOneOf(uint32_t action, const uint32_t (&actions)[Size]) {
    return std::find(std::begin(actions), std::end(actions), action) != std::end(actions);
}

}  // namespace

bool InputActionDispatcher::Create(std::unique_ptr<MovementReceiver> movement) {
    constexpr uint32_t GameActionMap = 0x40000002;
    constexpr uint32_t ActionMaps = 0x4000000D;
    if (instance) return true;
    RefHandle<ActionMap> map = FetchData<ActionMap>(MapDataID(GameActionMap, ActionMaps));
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
        const ActionHandler* const handler = actionMap->LookUp(input.action, 0);
        if (handler && handler->kind == HandlerKind::Modifier) state |= handler->parameter;
    }
    return state;
}

bool InputActionDispatcher::HasModifier1() const {
    return (GetModifierState() & 1) && !ImeSupport::IsComposing();
}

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
    const bool isRelease = value == 0;
    if (isRelease || actionClass == ActionClass::Toggle) {
        const auto pressed = Find(device, inputCode);
        const bool ends = pressed != held.end() && isRelease == (actionClass == ActionClass::Hold);
        if (ends) {
            held.erase(pressed);
            OnActionRelease(action);
        }
        if (ends || isRelease) return;
    } else if (IsOneOf(action, input_action::EndsLatched)) {
        DropLatchedAction();
    }

    const auto whole = static_cast<int16_t>(static_cast<int32_t>(value));
    const HeldInput input{action, static_cast<float>(whole), device, inputCode, actionClass};
    const auto earlier = Find(device, inputCode);
    if (earlier == held.end()) {
        held.push_back(input);
    } else {
        *earlier = input;
    }
    OnActionPress(action, whole);
}

void InputActionDispatcher::OnActionPress(uint32_t action, int16_t value) {
    const ActionHandler* const handler = LookUpAction(action);
    if (!handler) return;
    const auto [kind, parameter, scale] = *handler;  // a language change would take it away
    if (kind == HandlerKind::Interface && interface) interface->OnActionPress(parameter, value);
    if (!movement) return;
    switch (kind) {
        case HandlerKind::Motion:
            movement->OnMotionPress();
            if (IsOneOf(action, input_action::NotifiedMotions)) movement->NotifyMotionState();
            return;
        case HandlerKind::ObjectAction: return movement->StartAction(parameter);
        case HandlerKind::Camera: return movement->CameraActionStart(parameter, scale);
        default: return;
    }
}

void InputActionDispatcher::OnActionRelease(uint32_t action) {
    const ActionHandler* const handler = actionMap->LookUp(action, 0);
    if (!handler) return;
    const auto [kind, parameter, scale] = *handler;
    if (kind == HandlerKind::Interface && interface) interface->OnActionRelease(action);
    if (kind == HandlerKind::ObjectAction && movement) movement->StopAction(parameter);
    if (kind == HandlerKind::Camera && movement) movement->CameraActionStop(action);
}

void InputActionDispatcher::OnMouseDelta(int32_t x, int32_t y) {
    if (movement) movement->MouseLook(x, y);
}

void InputActionDispatcher::ReleaseHeld(platform::Window activeWindow, uint32_t state) {
    if (activeWindow && (state & input_state::NoTextFocus)) return;
    for (const HeldInput& input : std::vector(held)) {
        const ActionHandler* const handler = LookUpAction(input.action);
        if (!handler) continue;
        const bool staysInText = handler->kind == HandlerKind::Interface || handler->kind == HandlerKind::Modifier;
        if (!activeWindow || !staysInText) OnInput(input.action, 0, 0, input.inputCode, input.device);
    }
}
