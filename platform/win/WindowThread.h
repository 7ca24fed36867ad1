#pragma once

// What one thread with windows knows: its queue, its top-level windows, where focus and mouse are. The queue's part
// under `mutex` is written by every thread; all the rest belongs to the thread itself.

#include <array>
#include <condition_variable>
#include <deque>
#include <list>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/win/Input.h"
#include "platform/win/KeyboardLayout.h"
#include "platform/win/Keys.h"
#include "platform/win/MessageLoop.h"
#include "platform/win/WindowData.h"

namespace platform {

// A message on its way to another thread's window. The sender may have stopped waiting when it arrives.
struct SentMessage {
    WindowRef window;
    uint32_t message;
    uintptr_t wParam;
    intptr_t lParam;
    std::shared_ptr<WindowThread> sender;
    intptr_t result = 0;
    bool isDone = false;  // under the sender's mutex
};

struct QueueEntry {
    Message message;
    std::unique_ptr<InputEvent> input;  // becomes messages when its turn comes
};

struct WindowTimer {
    Window window;
    uintptr_t id;
    uint32_t period;
    uint32_t due;
};

struct MessageFilter {
    Window only;
    uint32_t first = 0;
    uint32_t last = UINT32_MAX;

    bool Takes(uint32_t message) const { return message >= first && message <= last; }
    bool Takes(const Message& message) const;
    bool Takes(const InputEvent& event) const;
};

class WindowThread {
public:
    // The calling thread's own, made on first use.
    static WindowThread& Current() { return *Shared(); }
    static const std::shared_ptr<WindowThread>& Shared();
    static std::vector<std::shared_ptr<WindowThread>> All();
    explicit WindowThread(uint32_t id) : id(id) {}

    void Post(QueueEntry entry);
    void PostInput(const InputEvent& event);
    void PostFront(const Message& message);  // before all that waits
    void PostCharacters(const WindowData& target, std::u16string_view text);
    // False when there is no answer in time.
    bool SendFromHere(const std::shared_ptr<SentMessage>& sent, uint32_t milliseconds);
    bool Next(Message& out, const MessageFilter& filter, bool remove);
    // Until something arrives, a timer is due, or the time is over.
    void Wait(uint32_t milliseconds);
    void HandleSent();
    void End();  // the thread is over

    const uint32_t id;

    std::vector<WindowRef> topLevels;  // from the topmost
    Window active;
    Window focus;
    Window capture;
    Window hovered;  // wants to know when the mouse leaves
    bool isForeground = true;
    bool mayHaveDamage = false;
    std::vector<WindowTimer> timers;
    Point messagePoint;
    uint32_t messageTime = 0;
    bool isQuitting = false;
    int exitCode = 0;
    Composition composition;
    KeyboardLayout layout = UsersKeyboardLayout();
    std::array<bool, 256> keys{};  // as of the message that is handled now

    // The desktop tells every step of a move or resize by the user, but not its end.
    Window draggedWindow;
    uint32_t dragEnd = 0;
    void EndDrag();

    // The last press, for double clicks.
    struct {
        Window window;
        Point point;
        uint32_t message = 0;
        uint32_t time = 0;
    } lastPress;
    // The text of a key is dropped when nobody translated the key.
    bool keyWasTranslated = true;

private:
    struct Arrivals {
        std::mutex mutex;
        std::condition_variable condition;
        std::deque<QueueEntry> posted;
        std::list<std::shared_ptr<SentMessage>> sent;
        bool isOver = false;
        bool lastWasKey = false;  // so a text that follows is that key's
    };

    bool NextPosted(Message& out, const MessageFilter& filter, bool remove);
    bool NextTimer(Message& out, const MessageFilter& filter);
    uint32_t UntilTimer() const;
    void Answer(const std::shared_ptr<SentMessage>& sent);

    // Makes messages of input; false when the window layer has used it up itself.
    bool Translate(const InputEvent& event, Message& out);
    bool TranslateMouse(const InputEvent& event, Message& out);
    bool TranslateKey(const InputEvent& event, Message& out);
    bool TranslateText(const InputEvent& event, Message& out);
    void FollowLayout(WindowData& target, std::u16string_view text);
    bool TranslateWindow(const InputEvent& event, Message& out);
    void EndSession();
    bool PressActivates(const WindowRef& target, HitTest hit, uint32_t message);
    void TellCursor(const WindowRef& target, HitTest hit, uint32_t message);
    void Hover(const WindowRef& target);

    Arrivals arrivals;
};

// Keys go to this thread's active window from now on.
void SetKeyTarget(const std::shared_ptr<WindowThread>& thread);

}  // namespace platform
