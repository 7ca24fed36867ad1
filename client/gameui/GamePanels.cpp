#include "client/gameui/GamePanels.h"

#include "client/gameui/play/ItemSelectionPanel.h"
#include "client/gameui/play/RadarPanel.h"
#include "client/gameui/play/SelectionOverlay.h"
#include "client/gameui/play/StatusbarPanel.h"
#include "client/gameui/play/ToolbarPanel.h"
#include "core/ids/Actions.h"

namespace {

// Those that the toolbar's buttons open.
constexpr std::array<PanelRow, 0> ToolbarPanels{};

std::unique_ptr<UIPanelController> MakeToolbar(UIController& parent, UIElement*) {
    return std::make_unique<ToolbarPanel>(parent, ToolbarPanels);
}

// Those that stand over the land by themselves. The last one made is the first that goes.
constexpr PanelRow ScreenPanels[] = {
    {MakePanel<SelectionOverlay>},   {MakePanel<RadarPanel>, action::RADAR},
    {MakePanel<ItemSelectionPanel>}, {MakePanel<StatusbarPanel>, action::STATUS_BAR},
    {MakeToolbar, action::TOOLBAR},
};

}  // namespace

const PanelTable gamePanels{ScreenPanels, ToolbarPanels};
