/*
 * Lists the worlds and, once there are any, the player's characters on a second tab, and turns the
 * selection into a request for a game server. Commit is passed twice: the first time it applies
 * the selection, asks the service and refuses; the GameServer event then requests Next again, and
 * the second time the host and ticket are there. In between, isEntering keeps refreshed lists from
 * changing the page. ShownList decides which of the two lists counts everywhere else.
 */
#include "launcher/app/pages/LPSelect.h"

#include "launcher/app/agent/WorldCategories.h"
#include "launcher/app/pages/Dialogs.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Shortcut.h"
#include "platform/win/MessageBox.h"
#include "platform/win/Theme.h"

namespace launcher {

namespace {

constexpr uintptr_t RefreshTimer = 29009;
constexpr uint32_t RefreshPause = 60'000;

}  // namespace

LPSelect::LPSelect(TWin* parent, LauncherHost& host)
    : LPhase(parent, host, select_page::Dialog),
      tabs(this, select_page::Tabs),
      worlds(this, select_page::Worlds),
      shortcut(this, select_page::Shortcut) {}

void LPSelect::OnSetup() {
    LPhase::OnSetup();
    const int32_t gap = platform::theme::Scaled(10);
    const platform::PixelRect button = shortcut.Hwnd().PlaceRect();
    const platform::Window hint = hwnd.Item(select_page::Hint);
    hint.SetText(Text(ChooseAWorld));
    tabs.InsertTab(0, Text(WorldsTab));
    tabs.SetBounds({0, hint.PlaceRect().bottom + gap, button.right, button.top - gap});
    // The list is a sibling of the tab control and not its child, so it must be on top or the tab
    // page would cover it.
    worlds.SetBounds(tabs.PageRect().Inset(platform::theme::Scaled(5)), platform::OrderTop, 0);
}

bool LPSelect::LoadProperties(LAgent& agent) {
    // Both stay off until a message reports a selection, see OnAppMessage.
    DisableNext();
    shortcut.DisableWin();
    hwnd.SetTimer(RefreshTimer, RefreshPause);
    // One of the two lists is enough to fill the page at once; only when both are empty is the
    // service asked.
    if (agent.worlds.empty() && agent.characters.empty()) return agent.RequestWorldList(host.Strings().SornProduct());
    FillLists(agent);
    return true;
}

// Who has chosen one is on his way, and reads so.
void LPSelect::OnWorldsChanged(LAgent& agent) {
    if (!isEntering) FillLists(agent);
}

// Whoever came by a shortcut wants to go on at once.
void LPSelect::FillLists(LAgent& agent) {
    FillWorlds(agent);
    FillCharacters(agent);
    // Comes after both lists are filled, because FillCharacters may switch the tab and with it the
    // list whose selection is tested here.
    if (agent.IsSet(property::SkipSelect) && ShownList().SelectedRow() != TListView::NoRow) RequestNext();
    // Once: the next list must not start a game that the player only looks at.
    agent.ClearProperty(property::SkipSelect);
}

void LPSelect::FillWorlds(LAgent& agent) {
    const LValue* const continent = agent.GetProperty(property::LXFauxDataCenter);
    const int64_t chosen = continent ? continent->GetInt64() : 0;
    // The four hints are taken by counting up from FirstWorldHint, so their ids must stay next to
    // each other.
    const std::u16string hints[4] = {Text(FirstWorldHint), Text(TextId(FirstWorldHint + 1)),
                                     Text(TextId(FirstWorldHint + 2)), Text(TextId(FirstWorldHint + 3))};
    // A copy, since the decoration can leave fewer worlds and the agent's list must stay whole for
    // the next filling.
    std::vector<LWorldCandidate> found = agent.worlds;
    // The clamp keeps the cast within the range used here: a stored 7 becomes 2, and without the
    // property it is 0.
    DecorateWorlds(found, static_cast<Continent>(std::clamp<int64_t>(chosen, 0, 2)), hints);
    // Tells no worlds at all from worlds that exist, but not for the chosen continent.
    const TextId hint = agent.worlds.empty() ? NoWorlds : found.empty() ? NoWorldsThere : ChooseAWorld;
    hwnd.Item(select_page::Hint).SetText(Text(hint));
    worlds.Fill(std::move(found));
    // The agent's world is used only if the list has no selection after filling, so it does not
    // override one that is there.
    if (!worlds.Selected() && agent.GetProperty(property::World)) worlds.SelectByName(agent.GetText(property::World));
}

void LPSelect::FillCharacters(LAgent& agent) {
    // The tab is first made when a character exists. From then on it stays, and a later empty list
    // is still filled in.
    if (!characters && agent.characters.empty()) return;
    if (!characters) {
        characters = std::make_unique<LCharacterList>(this, select_page::Characters);
        characters->Create();
        characters->SetBounds(worlds.Hwnd().PlaceRect(), platform::OrderTop, 0);
        tabs.InsertTab(CharactersPlace, Text(CharactersTab));
    }
    characters->Fill(agent.characters);
    const bool isKnown = !characters->Selected() && agent.GetProperty(property::Character) &&
                         characters->SelectByWorldAndCharacter(agent.GetText(property::World),
                                                               agent.GetText(property::Character)) != TListView::NoRow;
    // The tab is switched only when the character was just found from the agent's properties. With
    // a selection already in the list, a refresh does not pull the player away from the tab being
    // looked at.
    if (isKnown) tabs.Select(CharactersPlace);
    ShowList();
}

LCandidateList& LPSelect::ShownList() {
    if (ShowsCharacters()) return *characters;
    return worlds;
}

void LPSelect::ShowList() {
    if (!characters) return;
    ShowsCharacters() ? worlds.HideWin() : characters->HideWin();
    ShownList().ShowWin();
    // The two lists have separate selections, so the newly shown one must report its own for Next
    // and the shortcut button to match it.
    ShownList().TellSelection();
}

bool LPSelect::OnNotifyDefault(uintptr_t id, platform::NotifyHeader& header, intptr_t&) {
    const bool isOther = id == select_page::Tabs && header.code == platform::tab_control::SelectionChanged;
    if (isOther) ShowList();
    return isOther;
}

void LPSelect::Show() {
    ShowWin();
    ShownList().Hwnd().Focus();
}

bool LPSelect::Hide() {
    hwnd.KillTimer(RefreshTimer);
    HideWin();
    return true;
}

// The answer comes as an event, and asks for this again.
bool LPSelect::Commit(LAgent& agent) {
    // Holds on the second pass, when the service has answered; before that the page asks and
    // returns false.
    if (agent.GetProperty(property::Host) && agent.GetProperty(property::Ticket)) return true;
    if (ShownList().ApplySelection(agent)) {
        isEntering = true;
        tabs.DisableWin();
        ShownList().DisableWin();
        const std::u16string world = agent.GetText(property::World);
        // The world is read from the agent only after ApplySelection, so that the request names
        // the current choice. The lists, the tabs and Next are then disabled to keep that choice
        // from changing while the answer is awaited.
        agent.RequestGameServer(host.Strings().SornProduct(), world);
        hwnd.Item(select_page::Hint).SetText(TextOf(App().Module(), EnteringWorld, world));
        DisableNext();
    } else {
        ShowInfo(ShowsCharacters() ? SelectACharacterFirst : SelectAWorld);
    }
    return false;
}

void LPSelect::SaveProperties(LAgent& agent) {
    ShownList().ApplySelection(agent);
}

bool LPSelect::HandleEvent(const LEvent& event) {
    if (event.category != LEvent::GameServer) return LPhase::HandleEvent(event);
    RequestNext();
    return true;
}

bool LPSelect::OnTimer(uintptr_t id) {
    // The refresh is left to the parent; without one, Tell returns false and the tick counts as
    // not handled.
    return id == RefreshTimer && Tell(launcher_message::RefreshWorlds);
}

bool LPSelect::OnAppMessage(TWinMessage& record) {
    switch (record.message) {
        case launcher_message::DisableNext: DisableNext(); return true;
        case launcher_message::EnableNext: EnableNext(); return true;
        case launcher_message::Next: RequestNext(); return true;
        case list_message::HasSelection: shortcut.EnableWin(); return true;
        case list_message::HasNone: shortcut.DisableWin(); return true;
        default: return false;
    }
}

bool LPSelect::OnCommand(int32_t id) {
    if (id != select_page::Shortcut) return false;
    namespace box = platform::message_box;
    const auto answer = platform::ShowMessageBox(Text(ShortcutQuestion), Text(InfoCaption),
                                                 box::OkCancel | box::IconInformation, hwnd.TopLevel());
    if (answer == platform::BoxAnswer::Ok) CreateShortcut();
    return true;
}

// It starts this launcher with the account and what is selected. The password is never part of it.
void LPSelect::CreateShortcut() {
    const platform::Shortcut selected = ShownList().DescribeShortcut();
    // An empty name stands for no selection.
    if (selected.name.empty()) return ShowFailure(ShowsCharacters() ? SelectACharacterFirst : SelectAWorldFirst);
    constexpr const char* Icon = "./launcher.png";
    // Written only if it is not there yet, and a failed write does not stop the shortcut from
    // being made.
    if (!platform::FileExists(Icon)) static_cast<void>(platform::WriteWholeFile(Icon, LauncherIconFile()));
    platform::Shortcut made{.name = platform::ToUtf8(Text(ProductTitle)) + selected.name,
                            .program = platform::ProgramPath(),
                            .arguments = {},
                            .icon = platform::FullPath(Icon)};
    // The order is the launcher's own arguments, then those of the selection, then the SkipSelect
    // switch, which makes FillLists go on at once when the shortcut is used.
    static_cast<void>(CommandLineParser::Split(platform::ToUtf8(host.Strings().ShortcutArguments()), made.arguments));
    made.arguments.insert(made.arguments.end(), selected.arguments.begin(), selected.arguments.end());
    made.arguments.push_back({'-', property::SkipSelect.letter});
    if (!platform::CreateShortcut(made)) ShowFailure(ShortcutNotMade);
}

}  // namespace launcher
