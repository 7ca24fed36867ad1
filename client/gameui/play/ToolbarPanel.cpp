/*
 * Builds the panels from a table of rows, opens and closes them by key, and arranges the windows
 * around the strip. A key reaches OnMessage, and Toggle shows or hides the panel; the show state
 * of its field then comes back through OnElementMessage, where OnShownOrHidden closes rivals and
 * renews the hints. Whatever may shift windows only sets wantsPlaces, and the next frame notice
 * runs PlaceSides once for all of it. PlaceSides decides whether both sides share one place, and
 * PlaceTalk fits the chat windows around them. Help pages and the plugin manager go through
 * HelpComponent, and do nothing without it.
 */
#include "client/gameui/play/ToolbarPanel.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/KeyName.h"
#include "client/gameui/common/Player.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TradeCalls.h"
#include "client/outside/HelpComponent.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UITexts.h"
#include "core/ids/Layouts.h"
#include "core/ids/PlayTexts.h"

namespace {

constexpr UIName Bar("ToolbarField"), LeftSide("LeftSidePanel"), RightSide("RightSidePanel");
constexpr uint32_t Talk[] = {UIName("ChatWindow1"), UIName("ChatWindow2")}, Shortcuts = UIName("ShortcutField");
constexpr int32_t Gap = 8;  // between windows
constexpr uint32_t DismountButton = UIName("DismountButton"), ConsignmentsButton = UIName("ConsignmentsButton"),
                   RightWing = UIName("RightWingField"), LeftWing = UIName("LeftWingField"),
                   Dismount = UIName("dismount"), Consignments = UIName("consignments"), Alert = UIName("alert"),
                   PrecludeHeight = UIName("precludeheight");

// Buttons of any window that open a page of the help. They are hidden where there is none.
constexpr struct {
    uint32_t button;
    const char* page;
} HelpButtons[] = {
    {UIName("SkillHelpButton"), "ID_Help_Skill"},
    {UIName("InventoryHelpButton"), "ID_Help_Inventory"},
    {UIName("OptionsHelpButton"), "ID_Help_Option"},
    {UIName("SocialHelpButton"), "ID_Help_Social"},
    {UIName("QuestHelpButton"), "ID_Help_Quest"},
    {UIName("NavigationHelpButton"), "ID_Help_Navigation"},
    {UIName("OverviewMapHelpButton"), "ID_Help_OverviewMap"},
    {UIName("ExaminationHelpButton"), "ID_Help_Examine"},
    {UIName("ShopHelpButton"), "ID_Help_Shop"},
    {UIName("CatalogHelpButton"), "ID_Help_ShopCatalog"},
    {UIName("NewSaleHelpButton"), "ID_Help_ShopConsignment"},
    {UIName("ConsignmentHelpButton"), "ID_Help_ShopConsignment"},
    {UIName("BookHelpButton"), "ID_Help_Book"},
};

// A button that comes and goes, and the part of the strip that makes room for it. Null where one of them is missing.
UIElement* ShowWing(UIElement* bar, uint32_t button, uint32_t wing, uint32_t state, bool on) {
    // Both are looked up before either is changed, so that a layout without one of them leaves the
    // other as it is.
    UIElement* const shown = bar ? bar->FindDescendantById(button) : nullptr;
    UIElement* const room = bar ? bar->FindDescendantById(wing) : nullptr;
    if (!shown || !room) return nullptr;
    shown->SetVisible(on);
    room->SetState(on ? state : ui_state::Stateless);
    return shown;
}

void TellWhatHelpLacks() {
    StringInfo text;
    text.Set(StringHash("ID_MirewellHelp_MissingXML4"), string_table::Interface);
    // The message goes out through the player's own events; without a player nothing is said.
    if (WeenieObject* const player = PlayerWeenie())
        player->Events().Fire(game_event::MessageShown, *player, text, false);
}

// Short names have room on the button, so that one learns them without asking.
void ShowKey(UIElement& button, uint32_t action, StringInfo& hint) {
    constexpr uint32_t Sign = UIName("tool_key"), Longest = 2;
    const wpstring key = KeyNameOf(action);
    // A key called "F1" is written on the button, "F10" is too long. The text is set in either
    // case, so that an old sign vanishes when the key changes or is taken away.
    if (UIElement* const sign = button.FindDescendantById(Sign))
        sign->SetText(LiteralText(key.Length() <= Longest ? key : wpstring()));
    if (key.IsEmpty()) return;
    StringInfo withKey = InterfaceText("ID_Toolbar_TT_WithKey");
    // The finished hint becomes a variable of the longer one. The caller must therefore have
    // filled in its own variables before, and set the tooltip after.
    withKey.SetVariableStringInfo(StringHash("hint"), hint);
    withKey.SetVariableLiteral(StringHash("key"), key);
    hint = withKey;
}

// Null when the player has put it where he wants it.
UIElement* FindUnmoved(uint32_t name) {
    // Compares the window's present location with the saved one; a difference means that it was
    // moved by somebody other than PlaceUnmoved. Null also when there is no such window or its
    // location can't be had.
    UIElement* const window = UIManager::Get()->FindElement(name);
    FourFloatRecord place;
    return window && window->SaveLocation(place) && place.edges == window->GetSavedLocation().edges ? window : nullptr;
}

// It counts as unmoved from then on, too.
void PlaceUnmoved(UIElement& window, const platform::PixelRect& to) {
    // Leaves early when nothing would change, so that LayoutChanged is not told on each pass. The
    // height needs no comparison here, as PlaceTalk alters only the corner and the width.
    if (window.GetScreenPlace() == to.Corner() && window.GetWidth() == to.Width()) return;
    FourFloatRecord place;
    window.MoveTo(to.left, to.top);
    window.SetSize(to.Width(), to.Height());
    // Read after the move and the new size, since FindUnmoved compares these very edges the next
    // time. Without it the window would look as if the player had moved it.
    if (window.SaveLocation(place)) window.SetSavedLocation(place);
    GameEventRegistry::Tell(game_event::LayoutChanged);
}

// At a page, or at its index.
void SetHelpOpen(bool on, uint32_t page = 0) {
    HelpComponent* const help = HelpComponent::Get();
    if (!help) return;
    // A topic that fails to open is reported only if the XML library is missing; other failures
    // pass in silence.
    if (!on) {
        help->TerminateHelpPlugin();
    } else if (!help->ShowTopic(page, string_table::Help) && help->IsXmlLibraryMissing()) {
        TellWhatHelpLacks();
    }
}

void SetPluginManagerOpen(bool on) {
    HelpComponent* const help = HelpComponent::Get();
    if (!help) return;
    // The same pattern as SetHelpOpen, for the window of the plugins.
    if (!on) {
        help->TerminatePluginManager();
    } else if (!help->RunPluginManager() && help->IsXmlLibraryMissing()) {
        TellWhatHelpLacks();
    }
}

bool IsHelpOpen() {
    return HelpComponent::Get() && HelpComponent::Get()->HasHelpPlugin();
}

}  // namespace

ToolbarPanel::ToolbarPanel(UIController& parent, std::span<const PanelRow> panelRows)
    : UIPanelController(parent),
      bar(FindElement(layout::Toolbar, Bar)),
      leftSide(FindElement(layout::Toolbar, LeftSide)),
      rightSide(FindElement(layout::Toolbar, RightSide)),
      wasHelpOpen(IsHelpOpen()) {
    // The panels come first, because ShowHints and PlaceSides below ask each of them whether it is
    // shown.
    for (const PanelRow& row : panelRows) {
        // Entry keeps a reference to the row, so the table behind panelRows must outlive this
        // panel.
        entries.push_back({row, row.make(*this, bar)});
        if (row.field) ListenToElement(row.field, ui_message::SetShowState);
    }
    ShowHints();
    PlaceSides();
    // Both wings start hidden and appear when the player's events say so. Without a player these
    // are not registered, and the wings stay away.
    ShowWing(bar, DismountButton, RightWing, Dismount, false);
    ShowWing(bar, ConsignmentsButton, LeftWing, Consignments, false);
    ListenToMessage(ui_notice::ActionPressed);
    ListenToMessage(ui_notice::Frame);
    ListenToElement(Shortcuts, ui_message::LocationChanged);
    ListenToElement(DismountButton, ui_message::MouseRelease);
    ListenToElement(ConsignmentsButton, ui_message::MouseRelease);
    for (const auto& each : HelpButtons) {
        ListenToElement(each.button, ui_message::MouseReleaseOn);
        // These buttons belong to other windows. Their show state is heard so that they can be
        // hidden again where there are no pages.
        ListenToElement(each.button, ui_message::SetShowState);
    }
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::MountChanged, *this);
        player->Events().Register(game_event::ConsignmentsAllowed, *this);
    }
    // Comes last, as it tells the others the height of the strip and applies wasHelpOpen, which
    // was read before, so that a help that is already open stays open.
    SetActive(true);
}

ToolbarPanel::~ToolbarPanel() {
    // The panels go one by one, the last made first, and before the bar is destroyed that they
    // were given when they were made.
    while (!entries.empty())
        entries.pop_back();
    DestroyElement(bar);
    DestroyElement(leftSide);
    DestroyElement(rightSide);
    SetHelpOpen(false);
}

void ToolbarPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    const bool isShown = IsShown();
    if (bar) bar->SetVisible(isShown);
    // Zero while the strip is hidden, which gives the others the bottom of the screen back.
    const int32_t height = bar && isShown ? bar->GetIntProperty(PrecludeHeight) : 0;
    GameEventRegistry::Tell(game_event::BottomInsetChanged, static_cast<uint32_t>(height));
    // Must be read before the next line closes the help; it is what reopens the help when the
    // strip is shown again.
    if (!isShown) wasHelpOpen = IsHelpOpen();
    SetHelpOpen(isShown && wasHelpOpen);
}

// The screen has another size, or the player's windows are where he left them.
void ToolbarPanel::Refresh() {
    UIPanelController::Refresh();
    PlaceSides();
}

void ToolbarPanel::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::Frame) {
        // The flag is cleared before the work, so that a wish that arises while windows are being
        // placed holds for the next frame and is not lost. Many wishes within one frame cost one
        // pass.
        if (std::exchange(wantsPlaces, false)) PlaceSides();
        return;
    }
    // Keys do nothing while the strip is hidden, whereas the frame above still places windows.
    if (!IsShown()) return;
    switch (data) {
        case action::CLICK_RIGHT: return Toggle(action::EXAMINATION);
        case action::HELP: return SetHelpOpen(!IsHelpOpen());
        case action::HELP_PLUGINS:
            return SetPluginManagerOpen(!HelpComponent::Get() || !HelpComponent::Get()->HasPluginManager());
        // Every other action ends up here; Toggle ignores those that no row names.
        default: Toggle(static_cast<uint32_t>(data));
    }
}

void ToolbarPanel::Toggle(uint32_t action) {
    // Zero in a row means that no key opens it, so it must not match an action of zero. The first
    // row that fits wins.
    const auto found = std::ranges::find_if(
        entries, [action](const Entry& each) { return each.panel && each.row.action && each.row.action == action; });
    if (found != entries.end()) found->panel->SetActive(!found->panel->IsShown());
}

void ToolbarPanel::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    // Only marked here and done on the next frame. The message then runs on below and matches none
    // of the buttons.
    if (elementId == Shortcuts) wantsPlaces = true;  // once the player's own places are known
    if (message == ui_message::SetShowState) {
        wantsPlaces = true;  // the talk stands beside what is open
        const bool isHelp =
            std::ranges::any_of(HelpButtons, [&](const auto& each) { return each.button == elementId; });
        // A show state from anything but a help button comes from the field of a panel.
        if (!isHelp) return OnShownOrHidden(elementId);
        const bool hasPages = HelpComponent::Get() && HelpComponent::Get()->HasPages();
        // Hidden only upon being shown, that is with data set; otherwise hiding it would call for
        // hiding it once more.
        if (data && !hasPages) sender->SetVisible(false);
        return;
    }
    if (elementId == DismountButton) weenie_call::Dismount(PlayerWeenie());
    if (elementId == ConsignmentsButton) weenie_call::OpenConsignments(PlayerWeenie());
    for (const auto& each : HelpButtons) {
        if (elementId == each.button) SetHelpOpen(true, StringHash(each.page));
    }
}

// Works from what is shown now, not from what the message said: a field that has just been hidden
// fails the test of IsShown and closes nobody. Hence closing the others can't lead back to closing
// the opened one. Panels of no group neither close others nor are closed. A left and a right panel
// may be open together, unless hasOneSide makes one group of both.
void ToolbarPanel::OnShownOrHidden(uint32_t field) {
    for (const Entry& opened : entries) {
        if (opened.row.field != field || opened.row.group == PanelGroup::None || !opened.panel->IsShown()) continue;
        for (const Entry& other : entries) {
            const bool isInItsPlace =
                hasOneSide ? other.row.group != PanelGroup::None : other.row.group == opened.row.group;
            if (&other != &opened && isInItsPlace) other.panel->SetActive(false);
        }
    }
    ShowHints();
}

// Each side knows how much of the screen above it belongs to others.
void ToolbarPanel::PlaceSides() {
    // Starts from the layout's places, not from the present ones, so that repeated passes don't
    // drift.
    if (!leftSide || !rightSide) return;
    const int32_t highest = leftSide->GetIntProperty(PrecludeHeight);
    platform::Point left = leftSide->LayoutPlace().Corner(), right = rightSide->LayoutPlace().Corner();
    // Y grows downwards. If the layout puts the right side at 150 while the upper 200 are taken,
    // it has no room there and moves to the left side's place. Must be set before PlaceTalk, which
    // reads it.
    hasOneSide = right.y < rightSide->GetIntProperty(PrecludeHeight);
    // The left side rises until it ends a gap above the talk, but never beyond highest. With the
    // talk at 700 and a height of 500 it goes to 700 - 8 - 500 = 192, if its usual place is lower
    // than that.
    left.y = std::max(std::min(left.y, PlaceTalk(left.x, right.x) - Gap - leftSide->GetHeight()), highest);
    leftSide->MoveTo(left.x, left.y);
    if (hasOneSide) right = left;
    rightSide->MoveTo(right.x, right.y);
    if (!hasOneSide) return;
    // Panels of both sides may have been open when the two places became one. The first in the
    // table stays, and OnShownOrHidden closes the rest.
    const auto open = std::ranges::find_if(
        entries, [](const Entry& each) { return each.row.group != PanelGroup::None && each.panel->IsShown(); });
    if (open != entries.end()) OnShownOrHidden(open->row.field);
}

// What people say is read above the shortcuts, however many rows these have; on a screen that has no room for it below
// an open window of the left side, beside that, and no wider than another one leaves it. Whoever put it elsewhere finds
// it there. Answers how far down a window of the left side may reach.
int32_t ToolbarPanel::PlaceTalk(int32_t left, int32_t right) const {
    // Up to 15 pixels of overlap with the left side are let pass before the talk has to move
    // beside it.
    constexpr int32_t Little = 16;
    const UIElement* const shortcuts = UIManager::Get()->FindElement(Shortcuts);
    // Where a left window ends once it has been pushed up as far as it may go.
    const int32_t highestBottom = leftSide->GetIntProperty(PrecludeHeight) + leftSide->GetHeight();
    const bool isLeftOpen = IsOpen(PanelGroup::Left), isRightOpen = IsOpen(PanelGroup::Right);
    const int32_t beside = left + leftSide->GetWidth() + Gap;
    // No limit, if no chat window stands below the left side.
    int32_t end = std::numeric_limits<int32_t>::max();
    bool isTaken = false;  // by the first one, unless the player has put that elsewhere
    for (const uint32_t name : Talk) {
        UIElement* const window = FindUnmoved(name);
        if (!window) continue;
        // Measured from the layout each time, so that a window returns to its usual place and
        // width once nothing is open beside it.
        const platform::PixelRect usual = window->LayoutPlace();
        platform::Point place = usual.Corner();
        platform::Size size = usual.Extent();
        if (shortcuts) {
            const int32_t lowest = shortcuts->GetScreenPlace().y - size.height;
            // A gap above the shortcuts if possible; the gap shrinks before the talk rises above
            // highestBottom, and only the shortcuts push it further. Take highestBottom as 600 and
            // a talk 150 high: shortcuts at 760 give 602, at 755 they give 600 with a gap of 5,
            // and at 700 they give 550, which is too high to stand below the left side.
            place.y = std::min(std::max(std::min(place.y, lowest - Gap), highestBottom), lowest);
        }
        if (place.y + Little > highestBottom) {
            end = std::min(end, place.y);
        } else if (isLeftOpen || (isRightOpen && hasOneSide)) {
            // The place beside the open window goes to the first one that gets here; a later one
            // is put at the left edge.
            place.x = std::exchange(isTaken, true) ? left : std::max(place.x, beside);
            // Ends a gap before the right side: with that at 800 and the talk at 408, at most 384
            // wide. Where both sides share one place there is nothing on the right to heed.
            if (isRightOpen && !hasOneSide) size.width = std::min(size.width, right - Gap - place.x);
        }
        PlaceUnmoved(*window, platform::PixelRect::Of(place, size));
    }
    return end;
}

bool ToolbarPanel::IsOpen(PanelGroup side) const {
    return std::ranges::any_of(entries,
                               [side](const Entry& each) { return each.row.group == side && each.panel->IsShown(); });
}

void ToolbarPanel::ShowHints() {
    for (const Entry& each : entries) {
        UIElement* const button = each.row.button ? UIManager::Get()->FindElement(each.row.button) : nullptr;
        if (!button) continue;
        StringInfo hint = InterfaceText(each.row.tooltip);
        const bool isOpen = each.panel->IsShown();
        // Names what the next press would do, so an open panel gets the word for hiding. Hence the
        // hints must be renewed whenever a panel opens or closes.
        hint.SetVariableStringInfo(StringHash("value"),
                                   InterfaceText(isOpen ? "ID_Toolbar_TT_Hide" : "ID_Toolbar_TT_Show"));
        ShowKey(*button, each.row.action, hint);
        button->SetTooltipText(hint);
    }
}

void ToolbarPanel::OnMountChanged(WeenieObject&, bool isMounted) {
    ShowWing(bar, DismountButton, RightWing, Dismount, isMounted);
}

void ToolbarPanel::OnConsignmentsAllowed(WeenieObject&, bool areAllowed) {
    const UIElement* const button = ShowWing(bar, ConsignmentsButton, LeftWing, Consignments, areAllowed);
    // The sound is named by a property of the button itself; without the button or the property it
    // stays silent.
    const DataID alert = button ? button->GetDataIdProperty(Alert) : 0;
    if (areAllowed && alert && SoundSystem::Get()) (void)SoundSystem::Get()->PlaySound({.id = alert});
}
