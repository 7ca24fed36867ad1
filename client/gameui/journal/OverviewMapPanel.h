#pragma once

// A large map of one part of the land, in a window of its own. The window is made when it is opened, and goes when it
// is shut.

#include "client/ui/UIController.h"

class OverviewMapPanel final : public UIPanelController {
public:
    explicit OverviewMapPanel(UIController& parent);
    ~OverviewMapPanel() override;

    // A part by the state that title and map have for it.
    void ShowPart(uint32_t part);
    void SetActive(bool on) override;
    void Refresh() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    UIElement* window = nullptr;
    UIElement* title = nullptr;
    UIElement* map = nullptr;
};
