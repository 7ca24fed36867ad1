#pragma once

// The panels of the play screen, each of which is one row of a table (client/gameui/GamePanels.cpp). Screen and toolbar
// get the rows handed in, and make their panels from them, so that no panel's room needs to know another's.

#include <memory>
#include <span>

#include "client/ui/UIController.h"

// Of each group one panel is open at a time.
enum class PanelGroup : uint8_t { None, Left, Right };

struct PanelRow {
    // The host is the toolbar's element for panels that put something into it, else null.
    std::unique_ptr<UIPanelController> (*make)(UIController& parent, UIElement* host);
    uint32_t action = 0;  // that shows and hides it
    // Of a panel that a button opens. The panel is seen while its field is.
    uint32_t button = 0, field = 0;
    const char* tooltip = nullptr;
    PanelGroup group = PanelGroup::None;
    uint32_t closeButton = 0;  // Escape presses it, too
};

template <class Panel>
std::unique_ptr<UIPanelController> MakePanel(UIController& parent, UIElement* host) {
    if constexpr (std::is_constructible_v<Panel, UIController&, UIElement*>) {
        return std::make_unique<Panel>(parent, host);
    } else {
        return std::make_unique<Panel>(parent);
    }
}

struct PanelTable {
    std::span<const PanelRow> screen;   // in the order of their making
    std::span<const PanelRow> toolbar;  // those that belong to it
};
