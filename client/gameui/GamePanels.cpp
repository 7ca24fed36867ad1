/*
 * Lists in constant tables which panels the play screen has, how each is made, and by which action
 * or button it opens or closes. The toolbar's table is used twice: ToolbarPanel gets it when it is
 * made, and gamePanels takes it beside the panels that stand by themselves. GameScreenManager
 * hands gamePanels to each PlayScreen it makes. In the second table the order of the rows matters,
 * since making and closing follow it.
 */
#include "client/gameui/GamePanels.h"

#include "client/gameui/company/ChatPanel.h"
#include "client/gameui/company/FellowMiniPanel.h"
#include "client/gameui/company/OptionPanel.h"
#include "client/gameui/company/SocialPanel.h"
#include "client/gameui/journal/ExaminationPanel.h"
#include "client/gameui/journal/NavigationPanel.h"
#include "client/gameui/journal/QuestPanel.h"
#include "client/gameui/journal/SkillPanel.h"
#include "client/gameui/play/ItemSelectionPanel.h"
#include "client/gameui/play/RadarPanel.h"
#include "client/gameui/play/SelectionOverlay.h"
#include "client/gameui/play/StatusbarPanel.h"
#include "client/gameui/play/ToolbarPanel.h"
#include "client/gameui/things/BookPanel.h"
#include "client/gameui/things/CatalogPanel.h"
#include "client/gameui/things/ConsignmentPanel.h"
#include "client/gameui/things/CraftPanel.h"
#include "client/gameui/things/ExternalContainerPanel.h"
#include "client/gameui/things/InventoryPanel.h"
#include "client/gameui/things/NewSalePanel.h"
#include "client/gameui/things/PetPanel.h"
#include "client/gameui/things/SecureTradePanel.h"
#include "client/gameui/things/ShopPanel.h"
#include "client/gameui/things/ShortcutPanel.h"
#include "client/gameui/things/StackSplitPanel.h"
#include "core/ids/Actions.h"

namespace {

// Those that the toolbar's buttons open.
constexpr PanelRow ToolbarPanels[] = {
    {MakePanel<ShortcutPanel>},
    {MakePanel<SkillPanel>, action::SKILLS, UIName("SkillButton"), UIName("SkillField"), "ID_Toolbar_TT_Skill",
     PanelGroup::Left},
    {MakePanel<InventoryPanel>, action::INVENTORY, UIName("InventoryButton"), UIName("InventoryField"),
     "ID_Toolbar_TT_Inventory", PanelGroup::Left},
    {MakePanel<QuestPanel>, action::QUESTS, UIName("QuestButton"), UIName("QuestField"), "ID_Toolbar_TT_Quest",
     PanelGroup::Left},
    {MakePanel<NavigationPanel>, action::NAVIGATION, UIName("NavigationButton"), UIName("NavigationField"),
     "ID_Toolbar_TT_Navigation", PanelGroup::Right, UIName("OverviewMapCloseButton")},
    {MakePanel<ExaminationPanel>, action::EXAMINATION, UIName("ExaminationButton"), UIName("ExaminationField"),
     "ID_Toolbar_TT_Examination", PanelGroup::Right},
    {MakePanel<OptionPanel>, action::OPTIONS, UIName("OptionButton"), UIName("OptionField"), "ID_Toolbar_TT_Option",
     PanelGroup::Right},
    {MakePanel<SocialPanel>, action::SOCIAL, UIName("SocialButton"), UIName("SocialField"), "ID_Toolbar_TT_Social",
     PanelGroup::Left},
};

// Has the form of a maker so that it can stand in a row, but is written out because ToolbarPanel
// also needs the rows of its buttons. The second parameter is there for that form alone.
std::unique_ptr<UIPanelController> MakeToolbar(UIController& parent, UIElement*) {
    return std::make_unique<ToolbarPanel>(parent, ToolbarPanels);
}

// Sets the one field by name, so that a row with neither action nor toolbar button need not fill
// in those as well. It works on a copy, and being constexpr it leaves the table a constant. For
// BookPanel the result is a row with just a maker and BookCloseButton.
constexpr PanelRow ClosedBy(PanelRow row, UIName button) {
    row.closeButton = button;
    return row;
}

// Those that stand over the land by themselves. The last one made is the first that goes, and the first that Escape
// closes.
constexpr PanelRow ScreenPanels[] = {
    {MakePanel<SelectionOverlay>},
    {MakePanel<RadarPanel>, action::RADAR},
    {MakePanel<ItemSelectionPanel>},
    {MakePanel<StatusbarPanel>, action::STATUS_BAR},
    {MakeToolbar, action::TOOLBAR},
    {MakePanel<FellowMiniPanel>},
    ClosedBy({MakePanel<ExternalContainerPanel>}, UIName("ExternalContainerCloseButton")),
    ClosedBy({MakePanel<CatalogPanel>}, UIName("CatalogCloseButton")),
    ClosedBy({MakePanel<ShopPanel>}, UIName("ShopCloseButton")),
    ClosedBy({MakePanel<ConsignmentPanel>}, UIName("ConsignmentCloseButton")),
    ClosedBy({MakePanel<NewSalePanel>}, UIName("NewSaleCloseButton")),
    ClosedBy({MakePanel<CraftPanel>}, UIName("IngredientCloseButton")),
    {MakePanel<PetPanel>},
    ClosedBy({MakePanel<SecureTradePanel>}, UIName("SecureTradeCloseButton")),
    ClosedBy({MakePanel<BookPanel>}, UIName("BookCloseButton")),
    {MakePanel<ChatPanel>},
    ClosedBy({MakePanel<StackSplitPanel>}, UIName("StackCancelButton")),
};

}  // namespace

// The extern declaration in the header gives this const object external linkage; without that
// include it would be local to this file and the linker would not find it. Both arrays are
// constants, hence ready before it is built.
const PanelTable gamePanels{ScreenPanels, ToolbarPanels};
