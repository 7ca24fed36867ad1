#pragma once

// While the mouse turns the view, and in the first person: both are switched by keys. The wheel over the land, and
// over a name that hangs there, brings the view nearer. Popups have the mouse's cursor come back until they are gone.

#include "client/events/GameEventListener.h"
#include "client/ui/UIController.h"

class MouseLookCursorPanel final : public UIPanelController, private GameEventListener {
public:
    explicit MouseLookCursorPanel(UIController& parent);
    ~MouseLookCursorPanel() override;

    // A popup is open, or a story is told.
    bool HasPopups() const { return popups > 0; }

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnPopupsChanged(bool hasGone) override;
    void Apply();

    UIElement* cursor = nullptr;
    int32_t popups = 0;  // that are open, or wait
    bool isMouseLook = false, isFirstPerson = false;
};
