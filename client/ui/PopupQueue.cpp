/*
 * Keeps popups in line and shows the one in front. A Popup begins as a mere record, and gets its
 * elements when ShowFirst reaches it. A button, Escape or the end of the time leads to Answer,
 * which tells the answer as a game event and then has the queue dismiss the popup, so that the
 * next one is shown. Popups are panels below their owner, and an owner that goes dismisses them
 * through OnParentGone.
 */
#include "client/ui/PopupQueue.h"

#include <algorithm>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/ui/UIController.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"
#include "platform/Clock.h"

namespace {

constexpr UIName Confirmation("ConfirmationField"), Question("QuestionText"), Text("TextField");
constexpr uint32_t Yes = UIName("YesButton"), No = UIName("NoButton"), MouseReleaseOn = UIName("mouse_release_on");
constexpr int64_t SecondsToAnswer = 15;

// A button that a kind lacks has name 0 and a null tell. The order counts: Escape takes the first
// button of a Message, and the second of other kinds.
struct PopupLook {
    PopupKind kind;
    UIName field, text;
    // Its buttons, and what they tell.
    struct Button {
        uint32_t name;
        void (*tell)(uint32_t sequence);
    } buttons[2] = {};
};

void SayYes(uint32_t sequence) {
    GameEventRegistry::Tell(game_event::PopupAnswered, sequence, true);
}
void SayNo(uint32_t sequence) {
    GameEventRegistry::Tell(game_event::PopupAnswered, sequence, false);
}

constexpr PopupLook Looks[] = {
    {PopupKind::Confirmation, Confirmation, Question, {{Yes, SayYes}, {No, SayNo}}},
    {PopupKind::Wait, UIName("WaitField"), Text},
    {PopupKind::Resurrect,
     UIName("ResurrectField"),
     Text,
     {{UIName("ResurrectButton"),
       [](uint32_t sequence) { GameEventRegistry::Tell(game_event::ResurrectPressed, sequence); }}}},
    {PopupKind::Message,
     UIName("MessageField"),
     Text,
     {{UIName("OkButton"), [](uint32_t sequence) { GameEventRegistry::Tell(game_event::OkPressed, sequence); }}}},
    {PopupKind::TimedConfirmation, Confirmation, Question, {{Yes, SayYes}, {No, SayNo}}},
};

}  // namespace

// A child of its owner from the moment when that asked for it, and so it hears when he goes.
class Popup final : public UIPanelController {
public:
    Popup(PopupQueue& ofQueue, UIController& owner, const StringInfo& shownText, const PopupLook& popupLook,
          uint32_t number)
        : UIPanelController(owner), sequence(number), queue(ofQueue), text(shownText), look(popupLook) {}
    // Runs before the base class leaves the parent, which is still needed to destroy the elements.
    ~Popup() override { Hide(); }

    // False when it cannot be seen.
    [[nodiscard]] bool Show();
    void Hide();

    const uint32_t sequence;

private:
    void ShowText();
    void Answer(void (*tell)(uint32_t sequence));
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnMessage(uint32_t message, uintptr_t data) override;
    // The queue deletes this object here, so nothing may follow the call.
    void OnParentGone() override { queue.DismissPopup(sequence); }

    PopupQueue& queue;
    StringInfo text;
    const PopupLook& look;
    UILink<> window;
    int64_t updateTime = 0, deadline = 0;  // calendar seconds; 0 where nobody waits
    double showTime = 0;
};

bool Popup::Show() {
    if (window) return true;
    window = FindElement(layout::Popups, look.field);
    if (!window) return false;
    for (const PopupLook::Button& each : look.buttons)
        ListenToElement(each.name, MouseReleaseOn);
    ListenToMessage(ui_notice::ActionPressed);
    showTime = GameClock::GameTime();
    if (look.kind == PopupKind::TimedConfirmation) {
        updateTime = platform::CalendarSeconds();
        // Set anew at each showing, so a question that was replaced for a while has its full 15
        // seconds again when it comes back.
        deadline = updateTime + SecondsToAnswer;
        ListenToMessage(ui_notice::Frame);
    }
    ShowText();
    return true;
}

void Popup::Hide() {
    StopListeningToElements();
    StopListeningToMessages();
    UIElement* shown = std::exchange(window, {});
    DestroyElement(shown);
}

void Popup::ShowText() {
    UIElement* const paper = window->NeedDescendant(look.text);
    if (!paper) return;
    if (deadline) text.SetVariableInt(StringHash("time"), static_cast<int32_t>(deadline - updateTime));
    paper->SetText(text);
}

// Whoever hears the answer may end the popup, and this object with it.
void Popup::Answer(void (*tell)(uint32_t sequence)) {
    PopupQueue& itsQueue = queue;
    const uint32_t number = sequence;
    tell(number);
    // Uses the copies alone, as this object may be gone. If a listener has dismissed the popup
    // already, the number is not found and nothing happens.
    itsQueue.DismissPopup(number);
}

void Popup::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t, uintptr_t) {
    // Ids are not unique: both kinds of confirmation have the same buttons, so the sender has to
    // stand in this popup's window.
    if (!window || sender->GetTopAncestor() != window) return;
    const auto pressed = std::ranges::find(look.buttons, elementId, &PopupLook::Button::name);
    if (pressed != std::end(look.buttons)) Answer(pressed->tell);
}

void Popup::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::ActionPressed) {
        // Escape means no, or that a message is read; but not the one that has brought it.
        const bool isMeant =
            data == action::CANCEL && window && GameClock::GameTime() > showTime && !UIManager::Get()->IsTalking();
        // Wait and Resurrect have no second button; their tell is null here, and Escape does
        // nothing.
        const auto tell = look.buttons[look.kind == PopupKind::Message ? 0 : 1].tell;
        if (isMeant && tell) Answer(tell);
        return;
    }
    const int64_t now = platform::CalendarSeconds();
    // Whole seconds, so the text changes at most once in each, however many frames there are.
    if (!window || updateTime >= now) return;
    updateTime = now;
    // Shown at second 100, the deadline is 115: the text says 0 during 115, and no is answered at
    // 116.
    if (deadline < now) return Answer(SayNo);
    ShowText();
}

PopupQueue::PopupQueue() = default;
PopupQueue::~PopupQueue() = default;

uint32_t PopupQueue::ShowPopup(UIController& owner, const StringInfo& text, PopupKind kind, bool replaces) {
    const uint32_t sequence = ++lastSequence;
    const auto look = std::ranges::find(Looks, kind, &PopupLook::kind);
    // An unknown kind still gets a number, but IsOpen says false for it and no answer comes.
    if (look == std::end(Looks)) return sequence;
    auto popup = std::make_unique<Popup>(*this, owner, text, *look, sequence);
    // Hidden but kept, it moves to the second place.
    if (replaces && !popups.empty()) popups.front()->Hide();
    popups.insert(replaces ? popups.begin() : popups.end(), std::move(popup));
    GameEventRegistry::Tell(game_event::PopupsChanged, false);
    ShowFirst();
    return sequence;
}

void PopupQueue::DismissPopup(uint32_t sequence) {
    const auto found = std::ranges::find(popups, sequence, [](const auto& each) { return each->sequence; });
    if (found == popups.end()) return;
    const bool wasSeen = found == popups.begin();
    // Keeps the popup alive to the end of this method while the queue no longer lists it, so a
    // listener that dismisses it again finds nothing.
    const std::unique_ptr<Popup> gone = std::move(*found);
    popups.erase(found);
    gone->Hide();
    GameEventRegistry::Tell(game_event::PopupsChanged, true);
    if (wasSeen) ShowFirst();
}

bool PopupQueue::IsOpen(uint32_t sequence) const {
    return std::ranges::find(popups, sequence, [](const auto& each) { return each->sequence; }) != popups.end();
}

// One that cannot be seen would keep the others waiting for ever.
void PopupQueue::ShowFirst() {
    while (!popups.empty() && !popups.front()->Show()) {
        popups.pop_front();
        GameEventRegistry::Tell(game_event::PopupsChanged, true);
    }
}
