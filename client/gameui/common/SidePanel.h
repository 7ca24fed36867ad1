#pragma once

// A window that a button of the toolbar opens and shuts. Its element stands in one of the toolbar's sides
// (toolbar.elements); the window is seen while that is, and whoever derives from it fills it.

#include "client/ui/UIController.h"

class SidePanel : public UIPanelController {
public:
    struct Names {
        UIName field;         // the window's element
        uint32_t open, shut;  // buttons: the toolbar's, and the window's own
        uint32_t openedBy = ui_message::MouseReleaseOn;
    };

    // It begins shut.
    SidePanel(UIController& parent, const Names& ofParts);

    void SetActive(bool on) override;

protected:
    // Null when no layout has it.
    UIElement* Field() const { return field; }
    // Null, and told by the log, when the window lacks it.
    UIElement* Need(UIName name) const { return field ? field->NeedDescendant(name) : nullptr; }
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

private:
    const Names names;
    UILink<> field;
};
