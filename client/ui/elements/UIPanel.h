#pragma once

// Pages behind tabs. The tabs are children of the panel; each has a page, which it shows while it is open, and of all
// pages one is open at a time.

#include "client/ui/UIElement.h"

class UIPanel final : public UIElement {
public:
    using UIElement::UIElement;
    ~UIPanel() override;

    void SetPlaced() override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
};

// A tab.
class UIPanelPage final : public UIElement {
public:
    using UIElement::UIElement;

    void SetPlaced() override;
    bool SetState(uint32_t newState) override;
    void SetMouseOverTop(bool on, bool& isHandled) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    bool Activate() override;
    bool Deactivate() override;
    bool IsForClicks() const override { return GetStateId() != ui_state::Ghosted; }
    bool OnActionPress(uint32_t action) override;

private:
    void Change(uint32_t from, uint32_t to) {
        if (GetStateId() == from) SetState(to);
    }

    UILink<> content;  // beside it in the panel, which it goes with
};
