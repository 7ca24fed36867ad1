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
    worlds.SetBounds(tabs.PageRect().Inset(platform::theme::Scaled(5)), platform::OrderTop, 0);
}

bool LPSelect::LoadProperties(LAgent& agent) {
    DisableNext();
    shortcut.DisableWin();
    hwnd.SetTimer(RefreshTimer, RefreshPause);
    if (agent.worlds.empty()) return agent.RequestWorldList(host.Strings().SornProduct());
    FillLists(agent);
    return true;
}

// Whoever came by a shortcut wants to go on at once.
void LPSelect::OnWorldsChanged(LAgent& agent) {
    FillLists(agent);
}

void LPSelect::FillLists(LAgent& agent) {
    const LValue* const continent = agent.GetProperty(property::LXFauxDataCenter);
    const int64_t chosen = continent ? continent->GetInt64() : 0;
    const std::u16string hints[4] = {Text(FirstWorldHint), Text(TextId(FirstWorldHint + 1)),
                                     Text(TextId(FirstWorldHint + 2)), Text(TextId(FirstWorldHint + 3))};
    std::vector<LWorldCandidate> found = agent.worlds;
    DecorateWorlds(found, static_cast<Continent>(std::clamp<int64_t>(chosen, 0, 2)), hints);
    const TextId hint = agent.worlds.empty() ? NoWorlds : found.empty() ? NoWorldsThere : ChooseAWorld;
    hwnd.Item(select_page::Hint).SetText(Text(hint));
    worlds.Fill(std::move(found));
    if (!worlds.Selected() && agent.GetProperty(property::World)) worlds.SelectByName(agent.GetText(property::World));
    if (agent.IsSet(property::SkipSelect) && worlds.Selected()) RequestNext();
    // Once: the next list must not start a game that the player only looks at.
    agent.ClearProperty(property::SkipSelect);
}

void LPSelect::Show() {
    ShowWin();
    worlds.Hwnd().Focus();
}

bool LPSelect::Hide() {
    hwnd.KillTimer(RefreshTimer);
    HideWin();
    return true;
}

// The answer comes as an event, and asks for this again.
bool LPSelect::Commit(LAgent& agent) {
    if (agent.GetProperty(property::Host) && agent.GetProperty(property::Ticket)) return true;
    if (worlds.ApplySelection(agent)) {
        const std::u16string world = agent.GetText(property::World);
        agent.RequestGameServer(host.Strings().SornProduct(), world);
        hwnd.Item(select_page::Hint).SetText(TextOf(App().Module(), EnteringWorld, world));
        DisableNext();
    } else {
        ShowInfo(SelectAWorld);
    }
    return false;
}

void LPSelect::SaveProperties(LAgent& agent) {
    worlds.ApplySelection(agent);
}

bool LPSelect::HandleEvent(const LEvent& event) {
    if (event.category != LEvent::GameServer) return LPhase::HandleEvent(event);
    RequestNext();
    return true;
}

bool LPSelect::OnTimer(uintptr_t id) {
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

// It starts this launcher with the account and the world chosen. The password is never part of it.
void LPSelect::CreateShortcut() {
    const LWorldCandidate* const world = worlds.Selected();
    if (!world) return ShowFailure(SelectAWorldFirst);
    constexpr const char* Icon = "./launcher.png";
    if (!platform::FileExists(Icon)) static_cast<void>(platform::WriteWholeFile(Icon, LauncherIconFile()));
    const auto option = [](const LProperty& wanted) { return std::string{'-', wanted.letter}; };
    const std::string name = platform::ToUtf8(world->name);
    platform::Shortcut made{.name = platform::ToUtf8(Text(ProductTitle)) + " - " + name,
                            .program = platform::ProgramPath(),
                            .arguments = {},
                            .icon = platform::FullPath(Icon)};
    static_cast<void>(CommandLineParser::Split(platform::ToUtf8(host.Strings().ShortcutArguments()), made.arguments));
    for (const std::string& each : {option(property::World), name, option(property::SkipSelect)})
        made.arguments.push_back(each);
    if (!platform::CreateShortcut(made)) ShowFailure(ShortcutNotMade);
}

}  // namespace launcher
