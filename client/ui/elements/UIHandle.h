#pragma once

// Handles of windows: one moves its parent, the other one resizes it, as long as the mouse button is held on it.

#include "client/ui/UIElement.h"

class UIHandle : public UIElement {
public:
    explicit UIHandle(const UIElementDesc& description);

    bool SetState(uint32_t newState) override;
    bool SetBoolProperty(uint32_t name, bool value) override;
    void SetVisible(bool on) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;

protected:
    virtual void Begin(UIElement& window) = 0;
    virtual void End(UIElement& window) = 0;

private:
    bool IsHidden() const;
    void UpdateVisibility();

    bool isPressed = false;
};

class UIDragBar final : public UIHandle {
public:
    using UIHandle::UIHandle;

private:
    void Begin(UIElement& window) override { window.BeginMove(); }
    void End(UIElement& window) override { window.EndMove(); }
};

class UIResizeBar final : public UIHandle {
public:
    using UIHandle::UIHandle;

private:
    void Begin(UIElement& window) override { window.BeginResize(Edge()); }
    void End(UIElement& window) override { window.EndResize(); }
    // The one that its layout names.
    ResizeEdge Edge() const;
};
