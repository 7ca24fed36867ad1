#pragma once

// A button. It may stay down (a switch, or one of several), and may click again and again while it is held.

#include "client/ui/UIElement.h"

class UIButton : public UIElement {
public:
    using UIElement::UIElement;

    bool SetState(uint32_t newState) override;
    bool SetBoolProperty(uint32_t name, bool value) override;
    void SetMouseOverTop(bool on, bool& isHandled) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    bool IsActivatable() const override;
    bool Activate() override;
    bool Deactivate() override;
    bool IsForClicks() const override { return !IsGhosted(); }
    bool OnActionPress(uint32_t action) override;
    bool OnActionRelease(uint32_t action) override;
    void OnMessage(uint32_t message, uintptr_t data) override;

private:
    bool IsGhosted() const { return GetProperty(ui_property::Ghosted); }
    bool IsSilent() const;
    void UpdateState();
    // Action 0: the keyboard.
    void Press(uint32_t action);
    void Release(uint32_t action, bool isOn);
    void Toggle();
    void Repeat();

    bool isPressed = false;
    bool isRepeating = false;
    bool isHeldByKey = false;
    double nextRepeat = 0;
};
