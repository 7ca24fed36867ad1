/*
 * Checks what windows are told, in which order, and what their calls answer. Windows made by the
 * fixture share the procedure Listen, which logs messages in the global heard, refuses one on
 * request and leaves the others to DefaultProc, apart from Paint. A test makes its windows, resets
 * heard once the messages it does not care about are through, acts, and compares the log. Sent
 * messages are logged before the call returns, while posted ones, paints and timers need a loop
 * such as Settle. The log has no lock, so the tests with a second thread must keep its uses apart.
 */
#include <future>
#include <gmock/gmock.h>
#include <thread>

#include "platform/Clock.h"
#include "tests/platform/win/Stage.h"

namespace platform {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Global because Listen is a plain function with no state of its own. Assigning {} also clears
// refused, so a test sets that after the reset.
struct Heard {
    std::vector<std::pair<int32_t, uint32_t>> messages;  // the window's id and the message
    uint32_t refused = 0;                                // this message gives the window up
    PixelRect painted;
    int paints = 0;
} heard;

// Logs first, so a refused message appears in the log too. Create is refused with -1 and NcCreate
// with 0, since 0 from Create means success.
intptr_t Listen(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    heard.messages.emplace_back(window.Id(), message);
    if (message == heard.refused) return message == message::Create ? -1 : 0;
    if (message == message::Paint) {
        // Taking a PaintCanvas settles the damage. If it stayed, a loop that empties the queue
        // would receive Paint again and again.
        heard.painted = PaintCanvas(window).Damage();
        ++heard.paints;
        return 0;
    }
    return DefaultProc(window, message, wParam, lParam);
}

class WindowTest : public testing::Test {
protected:
    void SetUp() override {
        heard = {};
        // Make asks for "listener" in lower case, so class names have to match regardless of case.
        RegisterClass({.name = "Listener", .proc = Listen});
    }
    void TearDown() override {
        // Destroying the top windows takes their children along. Settle then empties the queue, so
        // that nothing waiting reaches the next test.
        for (const Window window : TopLevelWindows())
            window.Destroy();
        Settle();
    }

    // Gives a child or a popup of 100 by 80 at (10, 10). The popup has no frame, so its client
    // area has the full size, which the damage rectangles below count on.
    static Window Make(int32_t id, Window parent = {}, uint32_t style = style::Visible) {
        const uint32_t kind = parent ? style::Child : style::Popup;
        return CreateWindow({.className = "listener",
                             .style = style | kind,
                             .x = 10,
                             .y = 10,
                             .width = 100,
                             .height = 80,
                             .parent = parent,
                             .id = id});
    }
    // What the window of an id heard, without what only asks.
    static std::vector<uint32_t> Of(int32_t id) {
        std::vector<uint32_t> numbers;
        for (const auto& [from, number] : heard.messages) {
            if (from == id && number != message::GetText && number != message::GetTextLength) numbers.push_back(number);
        }
        return numbers;
    }
};

TEST_F(WindowTest, TellsLifeInOrder) {
    const Window top = Make(1);
    // No loop has run yet: all of these are sent while CreateWindow is at work.
    EXPECT_THAT(Of(1), ElementsAre(message::NcCreate, message::NcCalcSize, message::Create, message::Size,
                                   message::Move, message::ShowWindow, message::Activate, message::SetFocus));
    heard.messages.clear();
    const Window child = Make(2, top);
    EXPECT_THAT(Of(1), ElementsAre(message::ParentNotify));
    EXPECT_EQ(Of(2).front(), message::NcCreate);

    // With the focus in the child, destruction also sends focus messages, so the test picks out
    // the two kinds it compares.
    child.Focus();
    heard.messages.clear();
    EXPECT_TRUE(top.Destroy());
    std::vector<std::pair<int32_t, uint32_t>> ends;
    for (const auto& entry : heard.messages) {
        if (entry.second == message::Destroy || entry.second == message::NcDestroy) ends.push_back(entry);
    }
    using Entry = std::pair<int32_t, uint32_t>;
    // Destroy goes from parent to child and NcDestroy from child to parent, so the parent is the
    // last to go.
    EXPECT_THAT(ends, ElementsAre(Entry{1, message::Destroy}, Entry{2, message::Destroy}, Entry{2, message::NcDestroy},
                                  Entry{1, message::NcDestroy}));
    // A handle that outlives its window stays harmless to use: the calls answer false.
    EXPECT_FALSE(child.Exists());
    EXPECT_FALSE(child.Post(message::User));
    EXPECT_FALSE(top.Destroy());
}

TEST_F(WindowTest, GivesUpARefusedWindow) {
    for (const uint32_t refused : {message::NcCreate, message::Create}) {
        heard = {};
        heard.refused = refused;
        // Both refusals make CreateWindow return an empty window, and nothing stays in the list of
        // top windows. NcDestroy still arrives last, so a procedure can release there what it set
        // up.
        EXPECT_FALSE(Make(1));
        EXPECT_THAT(TopLevelWindows(), IsEmpty());
        EXPECT_EQ(Of(1).back(), message::NcDestroy);
    }
}

TEST_F(WindowTest, AnswersTheEarlierState) {
    // Made without Visible, so the first Show finds it hidden. Show and Hide answer whether it was
    // visible before, but Enable answers whether it was disabled: the first Enable(false) gives
    // false, the second true.
    const Window top = Make(1, {}, 0);
    EXPECT_FALSE(top.Show());
    EXPECT_TRUE(top.Show());
    EXPECT_TRUE(top.Hide());
    EXPECT_FALSE(top.Hide());
    EXPECT_FALSE(top.Enable(false));
    EXPECT_TRUE(top.Enable(false));
    EXPECT_TRUE(top.Enable());
    EXPECT_FALSE(top.Enable());
}

TEST_F(WindowTest, GivesTheFocusBackWhenItIsNoLongerMinimized) {
    const Window top = Make(1), box = Make(2);
    top.Activate();
    heard = {};
    // Minimizing the active window passes activation to the box, the only other candidate.
    top.Show(ShowMode::Minimized);
    EXPECT_EQ(ActiveWindow(), box);
    box.Destroy();
    EXPECT_FALSE(ActiveWindow());  // one that cannot be seen does not become active by itself
    top.Show(ShowMode::Restore);
    EXPECT_EQ(FocusWindow(), top);
    // The first three come from minimizing and the last three from restoring. Destroying the box
    // in between tells this window nothing.
    EXPECT_THAT(Of(1), ElementsAre(message::Size, message::Activate, message::KillFocus, message::Size,
                                   message::Activate, message::SetFocus));
}

TEST_F(WindowTest, PaintsAllDamageAtOnce) {
    const Window top = Make(1, {}, style::Visible | style::ClipChildren);
    const Window child = Make(2, top);
    // Paints the damage of creation first, which would otherwise swallow the small rectangles
    // below.
    Settle();
    heard = {};
    top.Invalidate({0, 0, 10, 10});
    top.Invalidate({60, 50, 70, 60});
    // The update rectangle is the box around both areas, and one Paint covers them together.
    EXPECT_EQ(top.UpdateRect(), (PixelRect{0, 0, 70, 60}));
    Settle();
    EXPECT_EQ(heard.paints, 1);
    EXPECT_EQ(heard.painted, (PixelRect{0, 0, 70, 60}));
    child.Hide();
    // A hidden child collects no damage. Hiding it damages the parent instead: the child's area
    // from (10, 10) to (110, 90), cut to the client area of 100 by 80.
    child.Invalidate();
    EXPECT_TRUE(child.UpdateRect().IsEmpty());
    EXPECT_EQ(top.UpdateRect(), (PixelRect{10, 10, 100, 80}));  // what the child covered
    // Update paints before it returns, without a message loop.
    top.Update();
    EXPECT_EQ(heard.paints, 2);
}

// Time that moves only when a test adds to now or something sleeps. It installs itself for its
// lifetime and puts the earlier source back, so it has to outlast the calls that depend on it.
class SteppedClock : public TimeSource {
public:
    SteppedClock() : earlier(SetTimeSource(this)) {}
    ~SteppedClock() override { SetTimeSource(earlier); }
    uint32_t Ticks() override { return now; }
    uint64_t Counter() override { return now; }
    uint64_t CounterFrequency() override { return 1000; }
    void Sleep(uint32_t milliseconds) override { now += milliseconds; }
    int64_t CalendarSeconds() override { return 0; }

    // Declared before earlier, so it already has its value when the constructor hands this object
    // over. Adding 1000 wraps it to 984, so a timer must compare by unsigned difference.
    uint32_t now = 0xFFFFFFF0;  // wraps soon

private:
    TimeSource* earlier;
};

TEST_F(WindowTest, HandsOutPostedThenPaintThenTimersThatNeverPileUp) {
    SteppedClock clock;
    const Window top = Make(1);
    Settle();
    top.SetTimer(7, 10);
    // A hundred periods of 10 ms pass, yet only one Timer may come out.
    clock.now += 1000;
    // Asked for before the posted messages, yet handed out after them: the order goes by kind, not
    // by call.
    top.Invalidate();
    top.Post(message::User);
    PostQuitMessage(3);
    Message message;
    std::vector<uint32_t> order;
    while (PeekMessage(message)) {
        order.push_back(message.message);
        DispatchMessage(message);
    }
    EXPECT_THAT(order, ElementsAre(message::User, message::Quit, message::Paint, message::Timer));
    // The next period counts from when the last Timer was handed out: nothing after 9 ms, one
    // after 10.
    clock.now += 9;
    EXPECT_FALSE(PeekMessage(message));
    clock.now += 1;
    EXPECT_TRUE(PeekMessage(message));
    EXPECT_TRUE(top.KillTimer(7));
}

TEST_F(WindowTest, TakesMessagesFromOtherThreads) {
    const Window top = Make(1);
    Settle();
    heard = {};
    std::thread poster([&] {
        for (uint32_t i = 0; i < 100; ++i)
            top.Post(message::User + i);
        intptr_t result = 0;
        const char16_t text[] = u"from afar";
        // Waits until the window's thread has handled the message, so the local text stays valid
        // meanwhile.
        EXPECT_TRUE(top.SendWithin(60000, message::SetText, 0, reinterpret_cast<intptr_t>(text), &result));
        EXPECT_EQ(result, 1);
        top.Post(message::App);
    });
    Message message;
    // The loop has to run before the join, because the other thread waits for an answer that only
    // this thread can give. App ends it without being dispatched, and so is not logged.
    while (GetMessage(message) && message.message != message::App)
        DispatchMessage(message);
    poster.join();
    EXPECT_EQ(top.Text(), u"from afar");
    std::vector<uint32_t> posted = Of(1);
    // Drops system messages such as SetText. The 100 numbers left must rise, as messages posted by
    // one thread keep their order.
    std::erase_if(posted, [](uint32_t number) { return number < message::User; });
    ASSERT_EQ(posted.size(), 100u);
    EXPECT_TRUE(std::is_sorted(posted.begin(), posted.end()));
}

TEST_F(WindowTest, DoesNotWaitForeverForABusyThread) {
    std::promise<Window> made;
    std::promise<void> over;
    std::thread busy([&] {
        // The window belongs to the thread that makes it, and Listen logs there. The promise is
        // fulfilled only afterwards, so the main thread continues once that logging is over.
        made.set_value(Make(5));
        over.get_future().wait();
    });
    const Window other = made.get_future().get();
    // The other thread waits on a future and reads no messages, so the send gives up after 1 ms.
    EXPECT_FALSE(other.SendWithin(1, message::User));
    over.set_value();
    busy.join();
    EXPECT_FALSE(other.Exists());  // gone with its thread
    EXPECT_EQ(other.Send(message::User), 0);
}

TEST_F(WindowTest, RemovesOnlyTheKeysAskedFor) {
    const Window top = Make(1);
    top.Post(message::KeyDown, 'A');
    top.Post(message::User);
    top.Post(message::Char, 'a');
    Message message;
    int removed = 0;
    // The range from KeyDown to KeyLast includes Char, so both key messages come out past the User
    // message between them.
    while (PeekMessage(message, true, {}, message::KeyDown, message::KeyLast))
        ++removed;
    EXPECT_EQ(removed, 2);
    // Looks without removing, so the next call must find the same message. A Paint may be waiting
    // too, but posted messages come first.
    EXPECT_TRUE(PeekMessage(message, false));
    EXPECT_TRUE(PeekMessage(message));
    EXPECT_EQ(message.message, message::User);
}

TEST_F(WindowTest, TellsOnceThatTheMouseLeft) {
    const Window top = Make(1);
    const Window child = Make(2, top);
    // Puts the mouse on the child, asks once to be told, and counts the notices. The last move
    // away gives a wrong second notice the chance to show up.
    const auto timesTold = [&](const auto& leave) {
        Play({}, "move 2");
        child.TrackLeave();
        heard = {};
        leave();
        Play({}, "move 5 5");
        return std::count(heard.messages.begin(), heard.messages.end(),
                          std::pair<int32_t, uint32_t>{2, message::MouseLeave});
    };
    // Leaving uses the request up. Coming back does not renew it, so the final move away adds
    // nothing.
    EXPECT_EQ(timesTold([] { Play({}, "move 2; move 5 5; move 2"); }), 1);
    EXPECT_EQ(timesTold([&] { child.Enable(false); }), 1);
    // A disabled window gets no mouse input, so the next round needs it enabled again.
    child.Enable();
    EXPECT_EQ(timesTold([&] { child.Hide(); }), 1);
}

}  // namespace
}  // namespace platform
