#pragma once

// Makes behaviour of actions. The action map says what each is for; what is held stands in a list, one entry for each
// key, button or axis, and movement reads that list every frame.
//
// Entries last as their class says: while the input is held, until it is pressed again, or until the next Update. So in
// a frame, movement reads first, then comes Update, and then the devices.
//
// The modifiers that are held at the press choose what an input does, and its release ends just that. Where the cursor
// is belongs to nobody's hand: it is passed on, 0 too, and never held.

#include <memory>
#include <span>
#include <vector>

#include "client/input/ActionMap.h"
#include "client/input/ActionReceivers.h"
#include "client/input/InputListener.h"

struct HeldInput {
    uint32_t action;
    float value;  // a whole number of 16 bits
    uint32_t device;
    uint32_t inputCode;
    ActionClass actionClass;
    ActionHandler handler{};  // without a kind when it does nothing
};

class InputActionDispatcher final : public InputListener {
public:
    // False without an action map in the data files. There is one dispatcher at a time.
    static bool Create(std::unique_ptr<MovementReceiver> movement);
    static void Destroy();
    // Null before Create and after Destroy.
    static InputActionDispatcher* Get() { return instance.get(); }

    ~InputActionDispatcher() override;

    // The interface is made later than the dispatcher.
    void SetInterface(InterfaceReceiver* receiver) { interface = receiver; }
    void SetControlledObject(uint64_t instanceId) {
        if (movement) movement->SetControlledObject(instanceId);
    }

    // Once a frame.
    void Update();

    std::span<const HeldInput> HeldInputs() const { return held; }
    bool IsInputHeld(uint32_t action) const;
    // What an action does under the held modifiers; null when nothing.
    const ActionHandler* LookUpAction(uint32_t action) const;
    void DropLatchedAction();

    uint32_t GetModifierState() const;
    bool HasModifier1() const;
    bool HasModifier2() const { return GetModifierState() & 2; }
    bool HasModifier4() const { return GetModifierState() & 4; }

    bool GetActionNames(uint32_t action, wpstring& first, wpstring& second) const {
        return actionMap->GetActionNames(action, first, second);
    }
    // The names have another language now.
    void ReloadActionMap() { actionMap->Reload(); }

    // Also for those who play an action of their own: its code is then the action itself.
    void OnInput(uint32_t action, float value, uint32_t time, uint32_t inputCode, uint32_t device) override;
    void OnMouseDelta(int32_t x, int32_t y) override;
    void OnInputStateChange(platform::Window activeWindow, uint32_t state) override {
        ReleaseHeld(activeWindow, state);
    }
    // Lets go of what is held when the keys begin to mean something else.
    void ReleaseHeld(platform::Window activeWindow, uint32_t state);

private:
    InputActionDispatcher(RefHandle<ActionMap> map, std::unique_ptr<MovementReceiver> movementReceiver);

    std::vector<HeldInput>::iterator Find(uint32_t device, uint32_t inputCode);
    ActionHandler HandlerOf(uint32_t action) const;
    void OnActionPress(const HeldInput& input);
    void OnActionRelease(const HeldInput& input);

    static inline std::unique_ptr<InputActionDispatcher> instance;

    const RefHandle<ActionMap> actionMap;
    std::unique_ptr<MovementReceiver> movement;
    InterfaceReceiver* interface = nullptr;
    std::vector<HeldInput> held;  // in the order of their pressing
};
