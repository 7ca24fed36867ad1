#include "client/gameui/GamePanels.h"

namespace {

// Those that stand over the land by themselves. The last one made is the first that goes.
constexpr std::array<PanelRow, 0> ScreenPanels{};

// Those that the toolbar's buttons open.
constexpr std::array<PanelRow, 0> ToolbarPanels{};

}  // namespace

const PanelTable gamePanels{ScreenPanels, ToolbarPanels};
