/*
 * Runs one window of chat. Lines that arrive wait in a queue and are written into the log with the
 * next frame, while typed lines go to the player object as commands. The options decide which
 * channels pass, how each looks and to which one the window is devoted, and writing, labelling and
 * sending all read that state. The frame notice also does what was put off, such as opening a
 * window that was open before or leaving the entry after a cancel. Messages of the elements come
 * back by id and tell the owning panel which window is in use.
 */
#include "client/gameui/company/ChatWindow.h"

#include <algorithm>

#include "client/data/text/CommandLine.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/KeyName.h"
#include "client/gameui/common/Player.h"
#include "client/gameui/company/ChatPanel.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/input/InputActionDispatcher.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIScrollControls.h"
#include "client/ui/elements/UIText.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName Entry("ChatEntry"), Log("ChatLog"), OpacityBar("OpacitySliderBar"), Options("OptionsField"),
    OptionsButton("OptionsButton"), MoveBar("MoveBar"), MoveBarField("MoveBarField"), LogBar("ChatLogScrollbar"),
    Lock("ChatWindowLock");
// The first two are messages that the entry sends, TextLocked and FrontZ are properties, and the
// rest are states of elements.
constexpr uint32_t Activated = UIName("activated"), Deactivated = UIName("deactivated"),
                   TextLocked = UIName("text_locked"), Active = UIName("active"), Inactive = UIName("inactive"),
                   Changed = UIName("changed"), Unchanged = UIName("unchanged"), Locked = UIName("locked"),
                   Unlocked = UIName("unlocked"), FrontZ = UIName("zlevel_front");
constexpr std::u16string_view Blanks = u" \n\r\t\f";

// Gives null for a missing parent too, so the constructor can ask for parts even if the window was
// not found. Hence the tests for null in the methods below.
UIText* TextIn(UIElement* parent, UIName name) {
    UIElement* const found = parent ? parent->NeedDescendant(name) : nullptr;
    return found ? found->AsText() : nullptr;
}

}  // namespace

ChatWindow::ChatWindow(ChatPanel& ownerPanel, uint32_t ownNumber, UIName windowName, uint32_t toggleButton)
    : UIPanelController(static_cast<UIController&>(ownerPanel)),
      owner(ownerPanel),
      number(ownNumber),
      name(windowName),
      toggle(toggleButton),
      window(FindElement(layout::Status, windowName)) {
    entry = TextIn(window, Entry);
    log = TextIn(window, Log);
    // The button is sought in the whole interface, not below the window. A toggle of 0 means that
    // there is none.
    if (toggle) toggleElement = UIManager::Get()->FindElement(toggle);
    if (window) {
        opacityBar = window->NeedDescendant(OpacityBar);
        options = window->NeedDescendant(Options);
        moveBar = window->NeedDescendant(MoveBarField);
        lock = window->NeedDescendant(Lock);
    }
    if (options) options->SetVisible(false);

    using namespace ui_message;
    ListenToElement(name, LocationChanged);
    if (toggle) ListenToElement(toggle, MouseRelease);
    // These ids are the same in every chat window, so each window hears the parts of the others as
    // well. OnElementMessage sorts them out by the top ancestor of the sender.
    for (const uint32_t message : {Activated, Deactivated})
        ListenToElement(Entry, message);
    for (const uint32_t message : {MousePress, MouseRelease, ui_scroll::LineSteps[1][0], ui_scroll::LineSteps[1][1]})
        ListenToElement(LogBar, message);
    for (const uint32_t message : {ui_scroll::NewPosition, ui_scroll::WidgetRelease, MouseRelease})
        ListenToElement(OpacityBar, message);
    ListenToElement(OptionsButton, MouseReleaseOn);
    ListenToElement(MoveBar, MousePress);
    ListenToElement(Lock, MousePress);
    ListenToMessage(ui_notice::Frame);
    // Begins shut, with the button brought into line. FindWhetherOpen can ask for it to be opened
    // later.
    ChatWindow::SetActive(false);
}

void ChatWindow::SetActive(bool on) {
    // Must be read before the base class changes anything, because only a window that was hidden
    // until now gives up its entry. Calling this on a window already in view leaves the typing
    // alone.
    const bool wasShown = window && window->IsVisible();
    UIPanelController::SetActive(on);
    const bool isShown = IsShown();
    if (isShown && !wasShown) LeaveEntry();
    // Either state also removes the mark that Flush sets for unread lines.
    if (toggleElement) toggleElement->SetState(isShown ? ui_state::Open : Unchanged);
    if (window) window->SetVisible(isShown);
}

void ChatWindow::Refresh() {
    UIPanelController::Refresh();
    if (window) window->SetVisible(IsShown());
}

// --- what is said ---------------------------------------------------------------------------------------------------

void ChatWindow::Take(uint32_t channel, const StringInfo& text) {
    // Trimming goes in blocks, so that a flood does not move the whole queue for every line. When
    // 2000 lines wait, the oldest 1000 are dropped, and the new one makes 1001.
    constexpr size_t MostPending = 1000;
    if (!Shows(channel)) return;
    // Of a flood, what the log would forget at once is not written.
    if (pending.size() >= 2 * MostPending) pending.erase(pending.begin(), pending.end() - MostPending);
    pending.push_back({text, channel});
}

// The channel may hold several bits. The first entry of the table that is among them, is shown or
// devoted here and has a stored style decides. If there is none, the defaults of Style hold, which
// do not pop up.
ChatWindow::Style ChatWindow::StyleOf(uint32_t channel) const {
    for (const ChatChannel& each : chat_channel::All) {
        const bool isShown = each.bit & (channels | devotedChannel);
        const auto found = (each.bit & channel) && isShown ? styles.find(each.bit) : styles.end();
        if (found != styles.end()) return found->second;
    }
    return {};
}

// Without a log the lines stay in the queue.
void ChatWindow::Flush() {
    if (pending.empty() || !log) return;
    bool popsUp = false, isFirst = log->GetTextLength() == 0;
    for (const Line& each : pending) {
        const Style style = StyleOf(each.channel);
        popsUp |= style.popsUp;
        // The line break goes before a line, not after it, so the log never ends in an empty row.
        // Only the first line of an empty log goes without.
        if (!std::exchange(isFirst, false)) log->AppendTextString(u"\n");
        log->AppendStyledText(each.text, style.fontSize, style.color);
    }
    pending.clear();
    // A reader who holds the bar or has locked the window keeps his place while new lines are
    // added below.
    if (!isBarHeld && !isLocked) log->ScrollToBottom();
    if (popsUp && !IsActive()) SetActive(true);
    // Asked after the popup, so a window that has just opened is not marked as having something
    // unread.
    if (!IsShown() && toggleElement) toggleElement->SetState(Changed);
}

void ChatWindow::ApplySettings() {
    GameplayOptionsProfile profile;
    if (!weenie_call::GetOptions(PlayerWeenie(), profile)) return;
    const uint32_t channelBefore = std::exchange(devotedChannel, profile.GetKeyedValue16(number));
    for (const ChatChannel& each : chat_channel::All) {
        styles[each.bit] = {profile.GetChannelFontSize(each.bit), profile.GetChannelColor(each.bit),
                            profile.GetChannelPopup(each.bit)};
    }
    // A label does not count as use, but the player's own words do, even when he has left the
    // entry. A change of channel must not overwrite them.
    const bool isInUse = entry && !isLabelShown && (IsEntryFocused() || entry->GetTextLength() > 0);
    // The first call labels the entry in any case. Later calls do so only when the window was
    // devoted to another channel and nothing typed would be lost.
    if (!wasLabelEverShown || (devotedChannel != channelBefore && !isInUse)) {
        if (devotedChannel == chat_channel::Say) {
            const wpstring key = KeyNameOf(action::CHAT);
            StringInfo label = InterfaceText("ID_Chat_ChatEntry");
            label.SetVariableLiteral(StringHash("key"), key);
            ShowLabel(key.IsEmpty() ? LiteralText() : label);
        } else {
            ShowDevotedLabel();
        }
    }
    wasLabelEverShown = true;

    const uint32_t before = std::exchange(channels, profile.GetFilterMask(number) | chat_channel::Entry);
    // Nothing but Entry is left when the player has chosen no channel for this window. The
    // explanation is written once, when the mask becomes so. Standard is let in for that moment,
    // because Take would refuse the text without it, and Flush must run before the mask is put
    // back, since StyleOf reads it too.
    if (channels == chat_channel::Entry && channels != before) {
        channels |= chat_channel::Standard;
        Take(chat_channel::Standard, InterfaceText("ID_Chat_UsageMessage"));
        Flush();
        channels = chat_channel::Entry;
    }
    const Style style = StyleOf(OwnChannel());
    if (entry) entry->ApplyFontProperties(style.fontSize, style.color);
}

// --- the entry ------------------------------------------------------------------------------------------------------

// Of the words that he types.
uint32_t ChatWindow::OwnChannel() const {
    // Plain speech is drawn in the style of Entry, any devoted channel in its own.
    return devotedChannel == chat_channel::Say ? chat_channel::Entry : devotedChannel;
}

void ChatWindow::ShowLabel(const StringInfo& label) {
    if (!entry) return;
    const Style style = StyleOf(OwnChannel());
    entry->SetStyledText(label, style.fontSize, style.color);
    isLabelShown = true;
}

void ChatWindow::ShowDevotedLabel() {
    const auto channel = std::ranges::find(chat_channel::All, OwnChannel(), &ChatChannel::bit);
    if (channel == std::end(chat_channel::All)) return;
    StringInfo label = InterfaceText("ID_DevotedChatWindowLabel");
    label.SetVariableStringInfo(StringHash("CHANNEL"), InterfaceText(channel->label));
    ShowLabel(label);
}

void ChatWindow::SetEntryText(const wpstring& text) {
    if (!entry) return;
    // Entering comes before writing, because OnEntry clears a label, or selects what is there,
    // when the entry is activated. The new words should stand unselected with the caret behind
    // them.
    EnterEntry();
    const Style style = StyleOf(OwnChannel());
    entry->SetStyledText(text, style.fontSize, style.color);
    entry->MoveCaretToEnd();
    isLabelShown = false;
}

// True when the entry's topmost ancestor is the active one, so another element of the same window
// may hold the keys.
bool ChatWindow::HasKeys() const {
    return entry && UIManager::Get()->GetActiveTopAncestor() == entry->GetTopAncestor();
}

void ChatWindow::EnterEntry() {
    // A leave that still waits for the frame is called off here. Otherwise OnMessage would take
    // the keys away again right after this.
    if (std::exchange(isLeaveWanted, false) && entry) entry->SelectAll();  // as if he had left it
    if (IsShown() && entry) entry->Activate();
}

void ChatWindow::LeaveEntry() {
    isLeaveWanted = false;
    if (entry) entry->Deactivate();
}

void ChatWindow::SubmitOrEnter() {
    // After a cancel in the same frame the entry no longer counts as focused, so this enters it
    // again instead of sending the line.
    if (!IsEntryFocused()) return EnterEntry();
    SendLine();
    LeaveEntry();
}

void ChatWindow::SendLine() {
    // A label counts as an empty line. With nothing to send, or without a player, the entry is
    // left as it is.
    const wpstring text = entry && !isLabelShown ? entry->GetText() : wpstring();
    WeenieObject* const player = PlayerWeenie();
    if (text.IsEmpty() || !player) return;
    entry->Clear();
    // Forgets the walk through sent lines, so the next Recall starts from the newest.
    recalled.reset();
    if (player->SubmitCommandLine(Addressed(text)) == CommandResult::Unknown)
        player->ShowMessage(chat_channel::Error, InterfaceText("ID_Chat_UnknownCommand").ToString());
}

// In a window that is devoted to a channel, whatever is no command is said there.
wpstring ChatWindow::Addressed(const wpstring& line) const {
    // Needs a player, which SendLine has checked. If the command word of the channel is "x", then
    // "  hello " becomes "/x hello". Commands, and lines in a window whose channel has no command,
    // go out just as they were typed, blanks included.
    wpstring text = line;
    text.Trim(Blanks);
    const auto channel = std::ranges::find(chat_channel::All, devotedChannel, &ChatChannel::bit);
    wpstring expanded = text;  // his own commands may stand for others
    // The expanded copy serves only to see whether the line is a command. What is sent on is the
    // text before expansion.
    if (!PlayerWeenie()->ExpandMarkers(expanded)) return line;
    const bool isCommand = expanded.AsView().starts_with(u'/');
    if (isCommand || channel == std::end(chat_channel::All) || !channel->command) return line;
    const wpstring command = FirstWordOf(channel->command);
    if (command.IsEmpty()) return line;
    wpstring addressed;
    addressed.Format(u"/%s %s", command, text);
    return addressed;
}

void ChatWindow::StartCommand(uint32_t action) {
    const bool isCommand = action == action::CHAT_COMMAND;
    SetEntryText(InterfaceText(isCommand ? "ID_Chat_CommandPrefix" : "ID_Chat_AliasPrefix").ToString());
}

void ChatWindow::StartTell(const wpstring& listener) {
    StringInfo text = InterfaceText("ID_Chat_AssistedTell");
    text.SetVariableStringInfo(StringHash("prefix"), InterfaceText("ID_Chat_CommandPrefix"));
    text.SetVariableLiteral(StringHash("target"), listener);
    SetEntryText(text.ToString());
}

void ChatWindow::StartReply() {
    const wpstring command = FirstWordOf("ID_Reply");
    if (command.IsEmpty()) return;
    wpstring text;
    text.Format(u"/%s ", command);
    SetEntryText(text);
}

// Behind the newest line that he has sent stands what he was typing. Once he has written on, he begins with the newest.
void ChatWindow::Recall(bool isOlder) {
    CommandLine* const sent = CommandLine::Get();
    if (!sent) return;
    const wpstring shown = entry->GetText();
    wpstring text;
    // What stands in the entry differs from what was last recalled, or nothing was recalled yet,
    // so it is a new draft. It is kept, and the position in the sent lines is run to the newest
    // end. With "a" and "b" sent and "c" being typed, up, up, down, down shows b, a, b, c.
    if (recalled != shown) {
        unsent = shown;
        for (bool isThere = true; isThere;)
            isThere = sent->Newer(text);
    }
    // When there is no line in the wanted direction, the draft comes back.
    if (!(isOlder ? sent->Older(text) : sent->Newer(text))) text = unsent;
    recalled = text;
    if (text != shown) SetEntryText(text);
}

// --- keys -----------------------------------------------------------------------------------------------------------

bool ChatWindow::HandleAction(uint32_t action) {
    const InputActionDispatcher* const input = InputActionDispatcher::Get();
    const uint32_t modifiers = input ? input->GetModifierState() & 7 : 0;
    const bool isUp = action == action::UP;
    if (isUp || action == action::DOWN) {
        // Up and down belong to the window only while the entry itself is the active element.
        // Otherwise they are left for others to handle.
        if (!entry || UIManager::Get()->GetActiveElement() != entry) return false;
        if (modifiers == 0) {
            Recall(isUp);
        } else if (modifiers == 1 || modifiers == 2) {
            using namespace weenie_call;
            wpstring text;
            // Modifier 2 walks through the listeners and 1 through the speakers, up or down by the
            // key. Other combinations are swallowed without effect.
            const auto& next = modifiers == 2 ? isUp ? ListenerAbove : ListenerBelow
                               : isUp         ? SpeakerAbove
                                              : SpeakerBelow;
            if (next(PlayerWeenie(), text) && !text.IsEmpty()) StartTell(text);
        }
        return true;
    }
    if (!log) return false;
    if (modifiers == 2 && action == action::HOME) return log->ScrollToTop(), true;
    if (modifiers == 2 && action == action::END) return log->ScrollToBottom(), true;
    if (modifiers != 0) return false;
    switch (action) {
        case action::PAGE_UP: log->PageUp(); return true;
        case action::PAGE_DOWN: log->PageDown(); return true;
        // Only noted here and carried out by OnMessage with the next frame. IsEntryFocused is
        // already false until then.
        case action::CANCEL: isLeaveWanted = true; return true;
        default: return false;
    }
}

void ChatWindow::OnMessage(uint32_t, uintptr_t) {
    // Opening comes before Flush, so that lines written now find the window in view and do not
    // mark its button.
    if (std::exchange(wasOpen, false)) SetActive(true);
    Flush();
    if (isLeaveWanted) LeaveEntry();
}

// --- the mouse ------------------------------------------------------------------------------------------------------

void ChatWindow::SetActiveMarker(bool on) {
    if (moveBar) moveBar->SetState(on ? Active : Inactive);
}

void ChatWindow::SetZ(uint32_t z) {
    if (window) window->SetZ(z);
}

uint32_t ChatWindow::GetFrontZ() const {
    constexpr int32_t Usual = 320;  // behind the windows that one opens
    return static_cast<uint32_t>(window ? window->GetIntProperty(FrontZ, Usual) : Usual);
}

void ChatWindow::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) {
    // Has to stand before the test of the ancestor, which is meant for parts of this window.
    if (elementId == toggle) return SetActive(!IsActive());
    if (!window || sender->GetTopAncestor() != window) return;
    // The wheel holds no bar: nobody will let it go.
    if (message == ui_message::MousePress && ui_action::IsWheel(data)) return;
    if (IsEntryFocused()) owner.SetCurrentWindow(*this);
    if (elementId == name) {
        GameEventRegistry::Tell(game_event::LayoutChanged);
    } else if (elementId == MoveBar) {
        owner.MarkCurrent(*this);
        owner.Restack(*this);
    } else if (elementId == Lock) {
        OnLocked();
    } else if (elementId == Entry) {
        OnEntry(message);
    } else if (elementId == LogBar) {
        OnScrollBar(message);
    } else if (elementId == OpacityBar) {
        OnOpacity(message);
    } else if (elementId == OptionsButton && options) {
        options->SetVisible(!options->IsVisible());
    }
}

void ChatWindow::OnLocked() {
    isLocked = !isLocked;
    // The log is locked while either the lock or a held bar asks for it. Unlocking during a drag
    // therefore leaves it locked until the bar is let go, and OnScrollBar keeps the same rule from
    // the other side.
    if (log && (isLocked || !isBarHeld)) log->SetBoolProperty(TextLocked, isLocked);
    if (lock) lock->SetState(isLocked ? Locked : Unlocked);
}

void ChatWindow::OnEntry(uint32_t message) {
    if (message == Activated) {
        owner.Restack(*this);
        // The label goes as soon as the entry is activated. The player's own text is selected
        // instead, so typing replaces it.
        if (std::exchange(isLabelShown, false)) {
            entry->Clear();
        } else {
            entry->SelectAll();
        }
        owner.MarkCurrent(*this);
    } else if (entry->GetTextLength() == 0 && devotedChannel != chat_channel::Say) {
        ShowDevotedLabel();
    }
}

void ChatWindow::OnScrollBar(uint32_t message) {
    // Any of the other messages listened for, a line step included, counts as letting go.
    isBarHeld = message == ui_message::MousePress;
    if (log && (isBarHeld || !isLocked)) log->SetBoolProperty(TextLocked, isBarHeld);
}

void ChatWindow::OnOpacity(uint32_t message) {
    if (!opacityBar) return;
    const float opacity = opacityBar->GetFloatProperty(ui_scroll::Position[1]);
    ShowOpacity(opacity);
    // While the slider moves, the change is only shown. It is stored when the slider or the button
    // is released.
    if (message == ui_scroll::NewPosition) return;
    weenie_call::SetWindowOpacity(PlayerWeenie(), name, opacity);
    weenie_call::KeepWindows(PlayerWeenie());
}

// One that cannot be seen at all could not be found again.
void ChatWindow::ShowOpacity(float opacity) {
    constexpr float Least = 0.25f;
    UILayer* const layer = window ? window->GetRootLayer() : nullptr;
    if (layer) layer->SetAlpha(std::clamp(opacity, Least, 1.0f));
}

// Not at once: whatever opens now would be kept where its layout has it, before all stand where he left them.
void ChatWindow::FindWhetherOpen() {
    UISaveLocations places;
    FourFloatRecord place;
    // A stored place with a word other than 0 means that the window was open. Places are found by
    // layout and element id together.
    wasOpen = window && weenie_call::GetWindowPlaces(PlayerWeenie(), places) &&
              places.Get(static_cast<uint32_t>(window->GetLayout()->GetID()), window->GetId(), place) &&
              place.word != 0;
}

void ChatWindow::ApplyOpacity() {
    GameplayOptionsProfile profile;
    float opacity = 0;
    if (!weenie_call::GetOptions(PlayerWeenie(), profile) || !profile.GetWindowOpacity(name, opacity)) return;
    ShowOpacity(opacity);
    if (opacityBar) opacityBar->SetFloatProperty(ui_scroll::Position[1], opacity);
}
