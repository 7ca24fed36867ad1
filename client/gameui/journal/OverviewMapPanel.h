#pragma once

// A large map of one part of the land, in a window of its own, with the player and what the game marks for him. The
// window is made when it is opened, and goes when it is shut.

#include <vector>

#include "client/ui/UIController.h"

class OverviewMapPanel final : public UIPanelController {
public:
    struct Mark {
        uint32_t cell;
        DataID picture;
        StringInfo hint;
    };

    explicit OverviewMapPanel(UIController& parent);
    ~OverviewMapPanel() override;

    // A part by the state that title and map have for it.
    void ShowPart(uint32_t part);
    // In place of those before. One that lies elsewhere is not seen.
    void SetMarks(std::vector<Mark> newMarks);
    void SetActive(bool on) override;
    void Refresh() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void PlaceMarks();

    UIElement* window = nullptr;
    UIElement* title = nullptr;
    UIElement* map = nullptr;
    std::vector<Mark> marks;
    std::vector<UILink<>> signs;  // of the marks, as far as they are seen
};
