/*
 * Runs the message queue of a thread that has windows. Posted messages, raw input and messages
 * sent from other threads gather in `arrivals` under its mutex, and each arrival wakes the thread
 * through the condition. `Next` hands out one message per call in a fixed order: sent ones are
 * answered first, then come posted ones and input, quitting, painting and at last timers. Window
 * procedures run with that mutex released, because they may post, send or look for messages
 * themselves. A thread that waits for an answer goes on answering others, so two threads that send
 * to each other do not block.
 */
#include "platform/win/WindowThread.h"

#include <algorithm>
#include <chrono>
#include <unordered_map>
#include <utility>

#include "platform/Clock.h"
#include "platform/Thread.h"
#include "platform/win/Screen.h"
#include "platform/win/ScriptPlayer.h"

namespace platform {

namespace {

constexpr uint32_t ScriptPause = 5;  // milliseconds between two looks at a script that waits

struct Threads {
    std::mutex mutex;
    std::vector<std::shared_ptr<WindowThread>> all;
};

// Made on first use and never freed, so a thread that ends while the process shuts down still
// finds a usable mutex and list.
Threads& AllThreads() {
    static Threads* const threads = new Threads;
    return *threads;
}

// The signed difference keeps this right when the 32-bit clock wraps: due 0xFFFFFFF0 and now 0x10
// differ by 32, so the time has come. It holds for times less than 2^31 milliseconds apart.
bool IsDue(uint32_t due, uint32_t now) {
    return static_cast<int32_t>(now - due) >= 0;
}

}  // namespace

const std::shared_ptr<WindowThread>& WindowThread::Shared() {
    struct Owner {
        std::shared_ptr<WindowThread> thread = std::make_shared<WindowThread>(CurrentThreadId());
        Owner() {
            const std::lock_guard lock(AllThreads().mutex);
            AllThreads().all.push_back(thread);
        }
        // The thread leaves the list first, so `All` no longer offers it. The inner block frees
        // the list's lock before `End`, which takes other locks. Others may still hold the object,
        // and for them `End` marks the queue as over.
        ~Owner() {
            {
                const std::lock_guard lock(AllThreads().mutex);
                std::erase(AllThreads().all, thread);
            }
            thread->End();
        }
    };
    thread_local const Owner owner;
    return owner.thread;
}

// Gives a copy, so callers can walk it without holding the lock while threads come and go.
std::vector<std::shared_ptr<WindowThread>> WindowThread::All() {
    const std::lock_guard lock(AllThreads().mutex);
    return AllThreads().all;
}

// Windows that are left are marked dead without a message to their procedures. This comes before
// the unanswered messages are settled, so `Answer` calls no procedure for them and their senders
// wake with result 0.
void WindowThread::End() {
    const auto forget = [](const auto& self, const WindowRef& window) -> void {
        window->isAlive = false;
        // Another holder may keep a child longer than its parent lives, and the plain pointer
        // would then lead nowhere.
        window->parent = nullptr;
        RemoveWindow(window->handle);
        for (const WindowRef& child : window->children)
            self(self, child);
        window->children.clear();
    };
    for (const WindowRef& window : topLevels) {
        forget(forget, window);
        Screen::Get().Remove(window->handle);
    }
    topLevels.clear();
    std::list<std::shared_ptr<SentMessage>> unanswered;
    {
        const std::lock_guard lock(arrivals.mutex);
        // Set under the same lock that empties the lists. `SendFromHere` checks it under that
        // lock, so no message can slip in afterwards and leave its sender waiting.
        arrivals.isOver = true;
        arrivals.posted.clear();
        unanswered.swap(arrivals.sent);
    }
    for (const auto& sent : unanswered)
        Answer(sent);
}

void WindowThread::Post(QueueEntry entry) {
    const std::lock_guard lock(arrivals.mutex);
    if (arrivals.isOver) return;
    arrivals.posted.push_back(std::move(entry));
    arrivals.condition.notify_all();
}

void WindowThread::PostFront(const Message& message) {
    const std::lock_guard lock(arrivals.mutex);
    arrivals.posted.push_front({message, nullptr});
}

void WindowThread::PostInput(const InputEvent& event) {
    const std::lock_guard lock(arrivals.mutex);
    if (arrivals.isOver) return;
    // A mouse that moves faster than the program looks is told once.
    if (event.kind == InputEvent::Kind::MouseMove && !arrivals.posted.empty()) {
        InputEvent* const last = arrivals.posted.back().input.get();
        if (last && last->kind == event.kind && last->window == event.window) {
            last->point = event.point;
            last->time = event.time;
            return;
        }
    }
    QueueEntry entry;
    entry.input = std::make_unique<InputEvent>(event);
    // A text counts as a key's only when the input before it was a press. After a press and two
    // texts, the first text is the key's and the second is not, because the first has cleared
    // `lastWasKey`.
    entry.input->isOfKey = event.kind == InputEvent::Kind::Text && arrivals.lastWasKey;
    arrivals.lastWasKey = event.kind == InputEvent::Kind::Key && event.down;
    arrivals.posted.push_back(std::move(entry));
    arrivals.condition.notify_all();
}

// Runs on the receiving thread. The result is written before `isDone` is set under the sender's
// mutex, so a sender that sees `isDone` also sees the result. A window that has died leaves the
// result at 0, but the sender is still woken.
void WindowThread::Answer(const std::shared_ptr<SentMessage>& sent) {
    if (sent->window->isAlive) {
        sent->result = CallProc(*sent->window, sent->message, sent->wParam, sent->lParam);
    }
    Arrivals& asker = sent->sender->arrivals;
    const std::lock_guard lock(asker.mutex);
    sent->isDone = true;
    asker.condition.notify_all();
}

void WindowThread::HandleSent() {
    std::unique_lock lock(arrivals.mutex);
    while (!arrivals.sent.empty()) {
        // Taken off the list before its procedure runs. The procedure may send and so come back
        // here, and must not find the same message again.
        const auto sent = std::move(arrivals.sent.front());
        arrivals.sent.pop_front();
        lock.unlock();
        Answer(sent);
        lock.lock();
    }
}

// Runs on the sender's thread, which has to be `sent->sender`, since `Answer` signals that
// thread's condition. False means that the target is over or the time ran out.
bool WindowThread::SendFromHere(const std::shared_ptr<SentMessage>& sent, uint32_t milliseconds) {
    Arrivals& target = sent->window->thread->arrivals;
    {
        const std::lock_guard lock(target.mutex);
        if (target.isOver) return false;
        target.sent.push_back(sent);
        target.condition.notify_all();
    }
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    // Incoming messages end the wait too. The other thread may need an answer from this one before
    // it can give its own.
    const auto isReady = [&] { return sent->isDone || !arrivals.sent.empty(); };
    std::unique_lock lock(arrivals.mutex);
    while (!sent->isDone) {
        if (milliseconds == Forever) {
            arrivals.condition.wait(lock, isReady);
        } else if (!arrivals.condition.wait_until(lock, end, isReady)) {
            break;
        }
        lock.unlock();
        HandleSent();
        lock.lock();
    }
    if (sent->isDone) return true;
    // The own mutex is released before the target's is taken. Two threads that gave up on each
    // other while holding both could block forever.
    lock.unlock();
    const std::lock_guard targetLock(target.mutex);
    // Withdraws the message if the target has not begun with it. One already taken off the list
    // still runs, and the shared pointer keeps it valid until then.
    std::erase(target.sent, sent);
    return false;
}

bool MessageFilter::Takes(const Message& message) const {
    return Takes(message.message) && (!only || message.window == only || only.Holds(message.window));
}

// Input is judged before translation, by whether the filter's range overlaps the messages it may
// become. A range of 5 to 9 overlaps 8 to 20, since 5 <= 20 and 9 >= 8. The window is not looked
// at here; `NextPosted` asks the filter again about the finished message.
bool MessageFilter::Takes(const InputEvent& event) const {
    using Kind = InputEvent::Kind;
    const auto overlaps = [&](uint32_t from, uint32_t to) { return first <= to && last >= from; };
    switch (event.kind) {
        case Kind::Key: return overlaps(message::KeyDown, message::SysKeyUp);
        case Kind::Text: return overlaps(message::Char, message::Char);
        case Kind::MouseMove:
        case Kind::MouseButton:
        case Kind::MouseWheel: return overlaps(message::MouseMove, message::MouseWheel);
        default: return first == 0;
    }
}

// Walks the queue from the oldest entry and leaves what the filter refuses in its place. Input is
// translated only when its turn comes, so it sees the state left by the messages before it.
bool WindowThread::NextPosted(Message& out, const MessageFilter& filter, bool remove) {
    std::unique_lock lock(arrivals.mutex);
    for (size_t i = 0; i < arrivals.posted.size();) {
        QueueEntry& entry = arrivals.posted[i];
        if (!(entry.input ? filter.Takes(*entry.input) : filter.Takes(entry.message))) {
            ++i;
            continue;
        }
        if (!entry.input) {
            out = entry.message;
            if (remove) arrivals.posted.erase(arrivals.posted.begin() + static_cast<ptrdiff_t>(i));
            return true;
        }
        const std::unique_ptr<InputEvent> input = std::move(entry.input);
        // The entry leaves the queue before the lock is released, so a nested look cannot
        // translate it twice. The lock has to go, because `HandleSent` takes the same mutex.
        arrivals.posted.erase(arrivals.posted.begin() + static_cast<ptrdiff_t>(i));
        lock.unlock();
        const bool isMessage = Translate(*input, out);
        HandleSent();
        lock.lock();
        if (isMessage) {
            const bool wanted = filter.Takes(out);
            if (wanted && remove) return true;
            // The queue may have shrunk while unlocked: with `i` at 3 and one entry left, the
            // message goes in at 1. It goes back in as a finished message, so the next look does
            // not translate it again. Input that gave no message leaves `i` as it is, for the next
            // entry has moved there.
            const size_t place = std::min(i, arrivals.posted.size());
            arrivals.posted.insert(arrivals.posted.begin() + static_cast<ptrdiff_t>(place), QueueEntry{out, nullptr});
            if (wanted) return true;
            i = place + 1;
        }
    }
    return false;
}

bool WindowThread::NextTimer(Message& out, const MessageFilter& filter) {
    if (timers.empty() || !filter.Takes(message::Timer)) return false;
    const uint32_t now = Ticks();
    WindowTimer* next = nullptr;
    for (WindowTimer& timer : timers) {
        // Of several timers that are due, the one waiting longest goes first; on a tie, the one
        // earlier in the list.
        const bool isFirst = !next || static_cast<int32_t>(timer.due - next->due) < 0;
        if (IsDue(timer.due, now) && isFirst) next = &timer;
    }
    if (!next) return false;
    // Adding the period keeps the rhythm, and ticks that were missed are skipped. With period 100
    // and due 1000, a look at 1030 gives 1100 next; a look at 1250 finds 1100 past as well and
    // gives 1350.
    next->due += next->period;
    if (IsDue(next->due, now)) next->due = now + next->period;
    out = {next->window, message::Timer, next->id, 0, now, messagePoint};
    return true;
}

bool WindowThread::Next(Message& out, const MessageFilter& filter, bool remove) {
    HandleSent();
    if (NextPosted(out, filter, remove)) {
        if (remove) {
            // Only a posted message that is really taken moves these on. Quit, paint and timer
            // messages carry the point of the last one taken.
            messagePoint = out.point;
            messageTime = out.time;
        }
        return true;
    }
    if (isQuitting && filter.Takes(message::Quit)) {
        if (remove) isQuitting = false;
        out = {{}, message::Quit, static_cast<uintptr_t>(exitCode), 0, Ticks(), messagePoint};
        return true;
    }
    if (mayHaveDamage && filter.Takes(message::Paint)) {
        if (const Window damaged = DamagedWindow(*this)) {
            out = {damaged, message::Paint, 0, 0, Ticks(), messagePoint};
            return true;
        }
    }
    // Reached when no message, quit or paint is left to hand out under this filter, so what
    // several windows painted is shown together.
    ShowPainted(*this);
    if (draggedWindow && IsDue(dragEnd, Ticks())) EndDrag();
    return NextTimer(out, filter);
}

void WindowThread::EndDrag() {
    // Cleared before the message is sent, so a message loop inside its handler does not end the
    // same drag again.
    if (const Window dragged = std::exchange(draggedWindow, Window{})) dragged.Send(message::ExitSizeMove);
}

// Gives 0 when something is already due and `Forever` when nothing is planned. At time 1000,
// timers due at 1040 and 1500 give 40.
uint32_t WindowThread::UntilTimer() const {
    const uint32_t now = Ticks();
    uint32_t wait = Forever;
    const auto consider = [&](uint32_t due) { wait = std::min(wait, IsDue(due, now) ? 0 : due - now); };
    for (const WindowTimer& timer : timers)
        consider(timer.due);
    if (draggedWindow) consider(dragEnd);
    return wait;
}

// May return early with nothing to hand out, so callers look again in a loop. The condition is
// checked before sleeping, so an arrival between the last look and this call is not missed.
void WindowThread::Wait(uint32_t milliseconds) {
    milliseconds = std::min(milliseconds, UntilTimer());
    if (IsScriptRunning()) milliseconds = std::min(milliseconds, ScriptPause);
    const auto hasNews = [&] { return !arrivals.posted.empty() || !arrivals.sent.empty(); };
    std::unique_lock lock(arrivals.mutex);
    if (milliseconds == Forever) {
        arrivals.condition.wait(lock, hasNews);
    } else {
        arrivals.condition.wait_for(lock, std::chrono::milliseconds(milliseconds), hasNews);
    }
}

// The calls of MessageLoop.h

bool GetMessage(Message& out) {
    WindowThread& thread = WindowThread::Current();
    // After a script step it looks again at once, and sleeps only when there was no step to play.
    while (!thread.Next(out, {}, true)) {
        if (!PlayScriptStep(thread)) thread.Wait(Forever);
    }
    return out.message != message::Quit;
}

bool PeekMessage(Message& out, bool remove, Window only, uint32_t first, uint32_t last) {
    WindowThread& thread = WindowThread::Current();
    const MessageFilter filter{only, first, last};
    if (thread.Next(out, filter, remove)) return true;
    // A script goes on only for a caller that would take anything; a narrow look must not set off
    // input that it then leaves lying.
    const bool takesAll = first == 0 && last == UINT32_MAX && !only;
    return takesAll && PlayScriptStep(thread) && thread.Next(out, filter, remove);
}

void WaitMessage(uint32_t milliseconds) {
    WindowThread::Current().Wait(milliseconds);
}

intptr_t DispatchMessage(const Message& message) {
    const WindowRef window = FindWindow(message.window);
    return window ? CallProc(*window, message.message, message.wParam, message.lParam) : 0;
}

void PostQuitMessage(int exitCode) {
    WindowThread& thread = WindowThread::Current();
    // Only a flag, not a queue entry, so messages already posted are handed out before the quit.
    thread.isQuitting = true;
    thread.exitCode = exitCode;
}

// True means that a thread with this number was found, which takes one that has used its
// `WindowThread` before. The message has no window.
bool PostThreadMessage(uint32_t threadId, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    for (const auto& thread : WindowThread::All()) {
        if (thread->id != threadId) continue;
        thread->Post({{{}, message, wParam, lParam, Ticks(), CursorPosition()}, nullptr});
        return true;
    }
    return false;
}

Point MessagePoint() {
    return WindowThread::Current().messagePoint;
}

uint32_t MessageTime() {
    return WindowThread::Current().messageTime;
}

uint32_t RegisterMessage(std::string_view name) {
    static std::mutex mutex;
    static std::unordered_map<std::string, uint32_t> numbers;
    const std::lock_guard lock(mutex);
    // Numbers follow the order of first use: the first name gets `Registered`, the second one
    // more, and a repeated name its old number. They stay unique because no name is ever removed.
    const auto next = message::Registered + static_cast<uint32_t>(numbers.size());
    return numbers.try_emplace(std::string(name), next).first->second;
}

bool TranslateAccelerator(Window window, std::span<const Accelerator> table, const Message& message) {
    const bool isKey = message.message == message::KeyDown || message.message == message::SysKeyDown;
    const bool isCharacter = message.message == message::Char || message.message == message::SysChar;
    if ((!isKey && !isCharacter) || (isKey && key::IsDown(key::AltGr))) return false;  // that key is only to write
    uint8_t held = 0;
    if (key::IsDown(key::Shift)) held |= Accelerator::Shift;
    if (key::IsDown(key::Control)) held |= Accelerator::Control;
    if (key::IsDown(key::Alt)) held |= Accelerator::Alt;
    for (const Accelerator& entry : table) {
        const bool isVirtual = entry.flags & Accelerator::Virtual;
        const uint8_t wanted = entry.flags & (Accelerator::Shift | Accelerator::Control | Accelerator::Alt);
        // A virtual entry needs exactly its modifiers, so one with Control alone does not fire
        // while Shift is held too. For a character only Alt is compared, since Shift and Control
        // have already shaped the character.
        const bool fits = isVirtual ? isKey && held == wanted
                                    : isCharacter && (held & Accelerator::Alt) == (wanted & Accelerator::Alt);
        if (!fits || entry.key != message.wParam) continue;
        window.Send(message::Command, Words(entry.command, 1));
        return true;
    }
    return false;
}

}  // namespace platform
