/*
 * Owns the four chat windows, brings them what is said, and shows error texts for a few seconds in
 * a box of their own. Texts arrive as events from the objects the panel has registered with and
 * are offered to each window; errors also wait in pending until a frame notice lets UpdateSpew
 * turn them into lines. Key actions come in through OnMessage, which toggles windows and the entry
 * focus itself and sends the rest to the window that TargetWindow picks. That choice leans on
 * current, the window last marked.
 */
#include "client/gameui/company/ChatPanel.h"

#include <algorithm>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/KeyName.h"
#include "client/gameui/common/Player.h"
#include "client/objects/WeenieObject.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIText.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName SpewBox("SpewBox"), SpewBoxMessage("SpewBoxMessage");
constexpr uint32_t DecayTime = UIName("decay_time");
constexpr float UsualDecay = 5;  // seconds
constexpr size_t MostSpew = 8;   // what comes faster than one can read would cover the land

// The rows stand in the order in which the windows are made, and OnMessage relies on it: the
// action of row i toggles the window at place i. The first window has 0 in place of a button.
constexpr struct {
    UIName window;
    uint32_t button;
    uint32_t action;
} Windows[] = {
    {UIName("ChatWindow1"), 0, action::CHAT_WINDOW_1},
    {UIName("ChatWindow2"), UIName("ChatButtonToggle2"), action::CHAT_WINDOW_2},
    {UIName("ChatWindow3"), UIName("ChatButtonToggle3"), action::CHAT_WINDOW_3},
    {UIName("ChatWindow4"), UIName("ChatButtonToggle4"), action::CHAT_WINDOW_4},
};

}  // namespace

ChatPanel::ChatPanel(UIController& parent) : UIPanelController(parent) {
    UIElement* const box = FindElement(layout::Status, SpewBox);
    if (box) spewBox = box->AsListBox();
    ListenToMessage(ui_notice::Frame);
    ListenToMessage(ui_notice::ActionPressed);

    uint32_t number = 0;
    for (const auto& [name, button, action] : Windows)
        windows.push_back(std::make_unique<ChatWindow>(*this, ++number, name, button));
    windows.front()->SetActive(true);
    MarkCurrent(*windows.front());

    GameEventRegistry::Listen(*this, game_event::ObjectAppeared);
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().Register(game_event::TellBegun, *this);
        player->Events().Register(game_event::ChatSettingsChanged, *this);
        player->Events().Register(game_event::OptionsLoaded, *this);
        player->Events().Register(game_event::DeathChanged, *this);
        // Called directly, because the options may have been loaded before the panel began to
        // listen.
        OnOptionsLoaded(*player);
    }
    // Objects that are there already will not be announced again, so they are registered here;
    // OnObjectAppeared takes care of those that come later.
    if (ObjectMaintainer* const objects = ObjectMaintainer::Get())
        objects->ForEachEntry([this](const ObjectEntry& each) {
            if (each.GetWeenie()) Hear(*each.GetWeenie());
        });
    TellFirstSteps();
}

// By the keys that he has: whoever is new finds the rest on the buttons.
void ChatPanel::TellFirstSteps() {
    constexpr struct {
        const char* variable;
        uint32_t action;
    } Keys[] = {{"forward", action::MOVE_FORWARD}, {"left", action::TURN_LEFT}, {"back", action::MOVE_BACKWARD},
                {"right", action::TURN_RIGHT},     {"quests", action::QUESTS},  {"map", action::NAVIGATION}};
    StringInfo text = InterfaceText("ID_Chat_FirstSteps");
    for (const auto& [variable, action] : Keys) {
        const wpstring key = KeyNameOf(action);
        // One action without a key drops the whole hint, since its text would have a gap.
        if (key.IsEmpty()) return;
        text.SetVariableLiteral(StringHash(variable), key);
    }
    for (const auto& each : windows)
        each->Take(chat_channel::Standard, text);
}

ChatPanel::~ChatPanel() {
    // The windows were given this panel as their parent, so they are destroyed first, while all
    // its other members still exist.
    windows.clear();
}

void ChatPanel::SetActive(bool on) {
    const bool wasShown = IsShown();
    UIPanelController::SetActive(on);
    for (const auto& each : windows)
        each->Refresh();
    // OnMessage ignores frames while the panel is hidden, so lines may have outlived their time.
    // They are cleared as soon as the panel shows again, without waiting for the next frame.
    if (IsShown() && !wasShown) UpdateSpew();
}

// --- who speaks -----------------------------------------------------------------------------------------------------

void ChatPanel::Hear(WeenieObject& object) {
    object.Events().Register(game_event::ChatArrived, *this);
    object.Events().Register(game_event::ObjectLeft, *this);
}

void ChatPanel::OnObjectAppeared(InstanceID id) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (WeenieObject* const object = objects ? objects->GetWeenieObject(id) : nullptr) Hear(*object);
}

void ChatPanel::OnObjectLeft(WeenieObject& source, bool) {
    source.Events().UnregisterAll(*this);
}

void ChatPanel::OnChatArrived(WeenieObject&, uint32_t channels, const StringInfo& text) {
    if (channels & chat_channel::Error) {
        // When eight texts are waiting, the oldest gives way to the new one.
        if (pending.size() >= MostSpew) pending.erase(pending.begin());
        pending.push_back(text);
    }
    // The channels are a set of bits, and a difference here means that Entry was among them.
    // 0x40010 leaves 0x10 and opens a window for it, plain 0x10 opens nothing, and 0x40000 alone
    // leaves 0, so the windows are given the channels as they came.
    const uint32_t room = channels & ~chat_channel::Entry;
    if (room && room != channels) OpenRoom(room);
    for (const auto& each : windows)
        each->Take(room ? room : channels, text);
}

// Whoever writes there wants to read it, and what others answer.
void ChatPanel::OpenRoom(uint32_t channel) {
    const auto shows = [channel](const auto& each) { return each->Shows(channel); };
    const auto isOpen = [&](const auto& each) { return each->IsActive() && shows(each); };
    const auto first = std::ranges::find_if(windows, shows);
    // Nothing opens if an active window has the channel already, or if no window has it at all.
    // Otherwise the first one that has it is opened.
    if (first != windows.end() && std::ranges::none_of(windows, isOpen)) (*first)->SetActive(true);
}

void ChatPanel::OnTellBegun(WeenieObject&, const wpstring& name) {
    if (ChatWindow* const window = TargetWindow(true)) window->StartTell(name);
}

void ChatPanel::OnChatSettingsChanged(WeenieObject&) {
    for (const auto& each : windows)
        each->ApplySettings();
}

void ChatPanel::OnOptionsLoaded(WeenieObject& source) {
    OnChatSettingsChanged(source);
    for (const auto& each : windows) {
        each->ApplyOpacity();
        each->FindWhetherOpen();
    }
}

void ChatPanel::OnDeathChanged(WeenieObject&, bool isDead) {
    hasFallen = isDead;
    if (isDead) Refresh();  // whoever is up again sees all panels at once, and types on
}

// --- which window ---------------------------------------------------------------------------------------------------

void ChatPanel::MarkCurrent(ChatWindow& window) {
    current = &window;
    for (const auto& each : windows)
        each->SetActiveMarker(each.get() == &window);
}

// The front window gets the lowest number and the others count up from there in their usual order:
// if GetFrontZ gives 10, the others get 11, 12 and 13.
void ChatPanel::Restack(ChatWindow& front) {
    uint32_t z = front.GetFrontZ();
    front.SetZ(z);
    for (const auto& each : windows) {
        if (each.get() != &front) each->SetZ(++z);
    }
}

// The order of choice is a shown window whose entry has the focus, then current if it is shown,
// then the first shown one. Only when none is shown does mayShow count: with it current is opened,
// without it the result is null, which callers must expect.
ChatWindow* ChatPanel::TargetWindow(bool mayShow) {
    const auto find = [this](auto isIt) {
        const auto found =
            std::ranges::find_if(windows, [&](const auto& each) { return each->IsShown() && isIt(*each); });
        return found == windows.end() ? nullptr : found->get();
    };
    if (ChatWindow* const inUse = find([](const ChatWindow& each) { return each.IsEntryFocused(); })) return inUse;
    if (!current || current->IsShown()) return current;
    if (ChatWindow* const first = find([](const ChatWindow&) { return true; })) return first;
    if (!mayShow) return nullptr;
    current->SetActive(true);
    return current;
}

void ChatPanel::OnMessage(uint32_t message, uintptr_t data) {
    if (!IsShown()) return;
    if (message == ui_notice::Frame) return UpdateSpew();
    const auto action = static_cast<uint32_t>(data);
    if (action == action::CHAT) return ToggleEntryFocus();
    // Enter in another window's text is no word to anybody.
    const bool isTyping = std::ranges::any_of(windows, [](const auto& each) { return each->HasKeys(); });
    if (action == action::ACCEPT && UIManager::Get()->GetActiveElement() && !isTyping) return;
    for (size_t i = 0; i < windows.size(); i++) {
        if (action == Windows[i].action) return windows[i]->SetActive(!windows[i]->IsShown());
    }
    RouteAction(action);
}

void ChatPanel::RouteAction(uint32_t action) {
    // Only an action that begins or sends typed text may open a hidden window. Any other is
    // dropped when no window is shown.
    const bool isToType = action == action::ACCEPT || action == action::CHAT_COMMAND || action == action::CHAT_ALIAS ||
                          action == action::REPLY_KEY;
    ChatWindow* const window = TargetWindow(isToType);
    if (!window) return;
    switch (action) {
        case action::ACCEPT: return window->SubmitOrEnter();
        case action::CHAT_COMMAND:
        case action::CHAT_ALIAS: return window->StartCommand(action);
        case action::REPLY_KEY: return window->StartReply();
        default: (void)window->HandleAction(action);
    }
}

// If the entry of a shown window has the focus, it is left and nothing else happens. Otherwise the
// focus goes to current, which has to be shown before its entry can be entered.
void ChatPanel::ToggleEntryFocus() {
    for (const auto& each : windows) {
        if (each->IsShown() && each->IsEntryFocused()) return each->LeaveEntry();
    }
    if (!current) return;
    if (!current->IsShown()) current->SetActive(true);
    current->EnterEntry();
    MarkCurrent(*current);
}

// --- short messages -------------------------------------------------------------------------------------------------

void ChatPanel::UpdateSpew() {
    if (!spewBox) return;
    const double now = GameClock::GameTime();
    const size_t before = shown.size();
    std::erase_if(shown, [&](const Shown& each) {
        // A line stays while its element exists and its time is not over. If the element has gone
        // by other ways, only the record is dropped, as there is nothing to delete from the box.
        if (each.element && each.end > now) return false;
        if (each.element) spewBox->DeleteItem(each.element);
        return true;
    });
    bool hasChanged = shown.size() != before;
    for (const StringInfo& each : pending)
        hasChanged |= AddSpew(each, now);
    // On a quiet frame the box is not touched. If texts are waiting but no line could be made and
    // none ran out, they stay in pending and are tried again on the next frame.
    if (!hasChanged) return;
    pending.clear();
    // AddSpew puts its lines in without a layout, so the batch is ended once for all of them, and
    // only then can the box scroll to the true end.
    spewBox->EndBatch();
    spewBox->ScrollToEnd();
}

bool ChatPanel::AddSpew(const StringInfo& text, double now) {
    UIElement* const element = CreateElementFromLayout(layout::Status, SpewBoxMessage);
    UIText* const line = element ? element->AsText() : nullptr;
    if (!line) return false;
    wpstring words = text.ToString();
    words.Trim(u" \n\r\t\f", false, true);
    line->SetTextString(words);
    // The width has to be set before the layout, because it decides where the words wrap. Only
    // afterwards is the height of the content known, and the line is sized a second time to fit
    // it.
    line->SetSize(spewBox->GetWidth(), line->GetHeight());
    line->LayOutText();
    line->SetSize(spewBox->GetWidth(), line->GetContentSize().height);
    spewBox->AddItemNoLayout(line);
    // The layout can give the line a time of its own, with five seconds as the fallback: a line
    // added at 100 ends at 105 and goes on the first update at or after that.
    shown.push_back({line, now + static_cast<double>(line->GetFloatProperty(DecayTime, UsualDecay))});
    return true;
}
