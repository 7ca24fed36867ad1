/*
 * Turns key notices, wheel messages and popup events into what the camera, the input manager and
 * the mouse-look cursor do. Keys set two wishes, mouse look and first person, and Apply is the one
 * place that carries them out. Arrow keys bypass that and go to the input dispatcher as movement.
 * The number of popups overrides mouse look without clearing the wish, so the view turns again
 * once the last popup has gone.
 */
#include "client/gameui/play/MouseLookCursorPanel.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/play/OverlayNames.h"
#include "client/input/DirectInputManager.h"
#include "client/input/InputActionDispatcher.h"
#include "client/scene/camera/CameraManager.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName CursorField("MouseLookCursorField");
constexpr uint32_t Land = UIName("ItemSelectionField");

// Arrows move him, as long as no text wants them.
struct Arrow {
    uint32_t key, movement;
};
constexpr Arrow Arrows[] = {
    {action::LEFT, action::TURN_LEFT},
    {action::RIGHT, action::TURN_RIGHT},
    {action::UP, action::MOVE_FORWARD},
    {action::DOWN, action::MOVE_BACKWARD},
};

}  // namespace

MouseLookCursorPanel::MouseLookCursorPanel(UIController& parent)
    : UIPanelController(parent), cursor(FindElement(layout::Popups, CursorField)) {
    GameEventRegistry::Listen(*this, game_event::PopupsChanged);
    for (const uint32_t each : {Land, uint32_t{overlay_name::NamePlate}})
        ListenToElement(each, ui_message::MousePressTop);
    ListenToMessage(ui_notice::ActionPressed);
    ListenToMessage(ui_notice::ActionReleased);
    Apply();
}

MouseLookCursorPanel::~MouseLookCursorPanel() {
    // Clearing the wish first lets Apply switch free look and the input manager back. It has to
    // run before the cursor element is destroyed, because Apply still touches that.
    isMouseLook = false;
    Apply();
    DestroyElement(cursor);
}

void MouseLookCursorPanel::OnMessage(uint32_t message, uintptr_t data) {
    const bool isPressed = message == ui_notice::ActionPressed;
    const auto arrow = std::ranges::find(Arrows, data, &Arrow::key);
    if (arrow != std::end(Arrows)) {
        InputActionDispatcher* const input = InputActionDispatcher::Get();
        const UIElement* const active = UIManager::Get()->GetActiveElement();
        // Only a press is held back while a text is active. A release still passes, so a movement
        // begun before the typing is also ended.
        const bool isTyping = isPressed && active && const_cast<UIElement*>(active)->AsText();
        if (input && !isTyping) input->OnInput(arrow->movement, isPressed, 0, arrow->movement, 0);
    } else if (data == action::LOOK_AROUND) {
        // This key works as long as it is held, while MOUSE_LOOK below switches at each press.
        // Letting go here also ends a mouse look that was switched on there.
        isMouseLook = isPressed;
        Apply();
    } else if (isPressed && data == action::MOUSE_LOOK) {
        isMouseLook = !isMouseLook;
        Apply();
    } else if (isPressed && data == action::VIEW_FIRST_PERSON) {
        isFirstPerson = !isFirstPerson;
        Apply();
    }
}

void MouseLookCursorPanel::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t data) {
    CameraManager* const camera = CameraManager::Get();
    if (camera && data == action::WHEEL_UP) camera->ZoomIn();
    if (camera && data == action::WHEEL_DOWN) camera->ZoomOut();
}

void MouseLookCursorPanel::OnPopupsChanged(bool hasGone) {
    // The count stops at 0: a popup that goes without having been counted gives max(0 - 1, 0) = 0,
    // so the next one still counts as 1.
    popups = std::max(popups + (hasGone ? -1 : 1), 0);
    Apply();
}

void MouseLookCursorPanel::Apply() {
    const bool isOn = isMouseLook && popups == 0;
    if (CameraManager* const camera = CameraManager::Get()) {
        if (camera->IsFreeLook() != isOn) camera->SetFreeLook(isOn);  // which ends the view like a map
        camera->SetFirstPerson(isFirstPerson);
    }
    if (GetInputManager()) GetInputManager()->SetMouseLook(isOn);
    if (cursor) cursor->SetVisible(isOn);
}
