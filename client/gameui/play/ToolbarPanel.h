#pragma once

// The strip of buttons, and the panels that they open. Each panel hears its own button; here they are opened by keys,
// at most one of each side stays open, and a button's hint tells what it would do.
//
// On a low screen a window of the right side would lie over the radar. There it stands on the left, where one is open
// at a time, and the talk stands beside it.

#include <memory>
#include <vector>

#include "client/events/GameEventListener.h"
#include "client/gameui/common/PanelTable.h"

class ToolbarPanel final : public UIPanelController, private GameEventListener {
public:
    ToolbarPanel(UIController& parent, std::span<const PanelRow> panelRows);
    ~ToolbarPanel() override;

    void SetActive(bool on) override;
    void Refresh() override;

private:
    struct Entry {
        const PanelRow& row;
        std::unique_ptr<UIPanelController> panel;
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnMountChanged(WeenieObject& source, bool isMounted) override;
    void OnConsignmentsAllowed(WeenieObject& source, bool areAllowed) override;

    void Toggle(uint32_t action);
    void OnShownOrHidden(uint32_t field);
    void PlaceSides();
    int32_t PlaceTalk(int32_t left, int32_t right) const;
    bool IsOpen(PanelGroup side) const;
    void ShowHints();

    UIElement* bar = nullptr;
    UIElement* leftSide = nullptr;
    UIElement* rightSide = nullptr;
    std::vector<Entry> entries;
    bool hasOneSide = false;
    bool wantsPlaces = false;  // for the sides, and what is said
    bool wasHelpOpen = false;
};
