/*
 * Drives keyboard, mouse and controller devices with made-up input and checks the buffered events
 * that they tell. Keys, mouse motion and focus changes enter through SubmitInput, a controller
 * through a played one, and the tests fetch the results with Read and the state with Poll. A
 * device has to be acquired before it listens, and again after it lost the focus or was unplugged.
 * Events are compared as pairs of offset and value.
 */
#include <gmock/gmock.h>
#include <thread>

#include "platform/input/InputDevice.h"
#include "platform/input/PlayedController.h"
#include "platform/win/Input.h"
#include "tests/platform/win/Stage.h"

namespace platform {

// Must stand in the namespace of DeviceEvent, outside the unnamed one: the matchers find it by the
// type of their argument, and that lookup would not see it in there.
static bool operator==(const DeviceEvent& event, const std::pair<uint32_t, int32_t>& wanted) {
    return event.offset == wanted.first && event.data == wanted.second;
}
// Found by the type of the event as well, so that a failed match prints offset and value instead
// of raw bytes.
static void PrintTo(const DeviceEvent& event, std::ostream* out) {
    *out << event.offset << " = " << event.data;
}

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Told = std::pair<uint32_t, int32_t>;

constexpr int32_t Down = DeviceEvent::Down;
constexpr uint8_t W = 0x11;
constexpr uint8_t LeftShift = 0x2A;

class InputDeviceTest : public testing::Test {
protected:
    void SetUp() override {
        RegisterClass({.name = "Game", .proc = DefaultProc});
        window =
            CreateWindow({.className = "Game", .style = style::Popup | style::Visible, .width = 400, .height = 300});
    }
    void TearDown() override {
        window.Destroy();
        Settle();
    }

    // Uses nothing of the fixture, so a test can call it from a second thread. It does not settle
    // either; the tests read the device straight afterwards.
    static void Key(uint8_t scanCode, bool down, bool repeat = false) {
        InputEvent event;
        event.kind = InputEvent::Kind::Key;
        event.scanCode = scanCode;
        event.down = down;
        event.repeat = repeat;
        SubmitInput(event);
    }
    // An empty window takes the focus away from the game, as if another program had it.
    static void Focus(Window to) {
        InputEvent event;
        event.kind = InputEvent::Kind::Focus;
        event.window = to;
        SubmitInput(event);
        Settle();
    }
    static std::vector<DeviceEvent> Read(InputDevice& device) {
        // One Read yields at most 128 events. They are copied out, as the span refers to this
        // local array.
        std::array<DeviceEvent, 128> room;
        const auto read = device.Read(room);
        return {read.begin(), read.end()};
    }

    Window window;
};

TEST_F(InputDeviceTest, KeysAreToldOnceAndOnlyWhenAcquired) {
    const auto keyboard = OpenKeyboard(window);
    EXPECT_EQ(keyboard->Poll(), DeviceStatus::NotAcquired);
    Key(W, true);
    ASSERT_TRUE(keyboard->Acquire());
    Key(W, false);  // it went down before anyone listened
    Key(LeftShift, true);
    Key(W, true);
    Key(W, true, true);
    Key(W, false);
    // The first release of W is missing because its press came before Acquire, and the repeated
    // press because the key was already down.
    EXPECT_THAT(Read(*keyboard), ElementsAre(Told{LeftShift, Down}, Told{W, Down}, Told{W, 0}));
    EXPECT_EQ(keyboard->ControlName(W), "W");
    EXPECT_EQ(keyboard->ControlName(0xFF), "");
    keyboard->Unacquire();
    Key(W, true);
    EXPECT_THAT(Read(*keyboard), IsEmpty());
}

// A held key gets a made-up release when the focus goes, so the game does not believe it is still
// pressed. Poll reports the loss after that event has been read, and the failed Acquire in between
// must not throw it away.
TEST_F(InputDeviceTest, LostFocusLetsGoOfWhatIsHeld) {
    const auto keyboard = OpenKeyboard(window);
    ASSERT_TRUE(keyboard->Acquire());
    Key(W, true);
    Focus({});
    EXPECT_FALSE(keyboard->Acquire());
    EXPECT_EQ(keyboard->Poll(), DeviceStatus::Ready) << "there is something left to read";
    EXPECT_THAT(Read(*keyboard), ElementsAre(Told{W, Down}, Told{W, 0}));
    EXPECT_EQ(keyboard->Poll(), DeviceStatus::Lost);
    Focus(window);
    EXPECT_TRUE(keyboard->Acquire());
    EXPECT_EQ(keyboard->Poll(), DeviceStatus::Ready);
}

TEST_F(InputDeviceTest, AFullBufferLosesNoRelease) {
    const auto keyboard = OpenKeyboard(window);
    ASSERT_TRUE(keyboard->Acquire());
    Key(LeftShift, true);
    for (int i = 0; i < 100; i++) {
        Key(W, true);
        Key(W, false);
    }
    Key(LeftShift, false);
    // Of 202 events 128 fit: the press of Shift, 63 pairs for W and one more press of W. Both keys
    // then count as held for the reader, so the next Read owes a release for each.
    EXPECT_EQ(Read(*keyboard).size(), 128u);
    EXPECT_THAT(Read(*keyboard), ElementsAre(Told{W, 0}, Told{LeftShift, 0}));
    EXPECT_THAT(Read(*keyboard), IsEmpty());
}

TEST_F(InputDeviceTest, KeysComeFromAnotherThread) {
    const auto keyboard = OpenKeyboard(window);
    ASSERT_TRUE(keyboard->Acquire());
    std::thread desktop([] {
        for (int i = 0; i < 2000; i++)
            Key(W, i % 2 == 0);
    });
    // The last value told. Since 0 and Down must alternate even when the buffer overflows, two
    // equal values in a row mean a lost press or release.
    int32_t state = 0;
    const auto follow = [&] {
        for (const DeviceEvent& event : Read(*keyboard)) {
            EXPECT_NE(event.data, state) << "every press has its release";
            state = event.data;
        }
    };
    for (int i = 0; i < 200; i++)
        follow();
    desktop.join();
    // After the thread has ended, one Read empties the buffer and another fetches a release that
    // is still owed. The last key event is a release, so the state ends at 0.
    for (int i = 0; i < 3; i++)
        follow();
    EXPECT_EQ(state, 0);
}

TEST_F(InputDeviceTest, TheMouseAddsUpItsWays) {
    const auto mouse = OpenMouse(window, MouseUse::Shared);
    ASSERT_TRUE(mouse->Acquire());
    // Button and down are filled in for each kind; just the button event makes use of them.
    const auto submit = [](InputEvent::Kind kind, Point motion, int32_t wheel = 0) {
        InputEvent event;
        event.kind = kind;
        event.motion = motion;
        event.wheel = wheel;
        event.button = 1;
        event.down = true;
        SubmitInput(event);
    };
    submit(InputEvent::Kind::MouseMove, {3, -2});
    submit(InputEvent::Kind::MouseMove, {4, 0});
    submit(InputEvent::Kind::MouseButton, {});
    submit(InputEvent::Kind::MouseMove, {0, 5});
    submit(InputEvent::Kind::MouseWheel, {}, -240);
    // Moves in a row are added up per axis: 3 + 4 = 7 and -2 + 0 = -2. The button closes that sum,
    // so the 5 comes as an event of its own behind it, and an axis that did not move tells
    // nothing.
    EXPECT_THAT(Read(*mouse), ElementsAre(Told{device_offset::X, 7}, Told{device_offset::Y, -2},
                                          Told{device_offset::MouseButton + 1, Down}, Told{device_offset::Y, 5},
                                          Told{device_offset::Wheel, -240}));
}

TEST_F(InputDeviceTest, AControllerIsUnpluggedAndComesBack) {
    PlayedController wheel(DeviceKind::Driving);
    std::vector<ControllerInfo> found;
    ASSERT_TRUE(ListControllers(found));
    // The machine may have controllers of its own, so the played one is picked out by its kind.
    const auto own =
        std::find_if(found.begin(), found.end(), [](const auto& each) { return each.kind == DeviceKind::Driving; });
    ASSERT_NE(own, found.end());
    const auto device = OpenController(*own, window);
    ASSERT_TRUE(device);
    EXPECT_EQ(device->Poll(), DeviceStatus::NotAcquired);
    ASSERT_TRUE(device->Acquire());

    wheel.SetAxis(0, -1);
    wheel.SetAxis(1, 0.09);
    wheel.SetButton(2, true);
    EXPECT_EQ(device->Poll(), DeviceStatus::Ready);
    // A full deflection of -1 is told as -16, while 0.09 on the second axis counts as rest and
    // yields no event.
    EXPECT_THAT(Read(*device),
                ElementsAre(Told{device_offset::X, -16}, Told{device_offset::ControllerButton + 2, Down}));

    wheel.Unplug();
    EXPECT_EQ(device->Poll(), DeviceStatus::Ready);
    // Pulling the plug brings the axis back to 0 and lets go of the button. As with a lost focus,
    // these events can be read before Poll tells the new state.
    EXPECT_THAT(Read(*device), ElementsAre(Told{device_offset::X, 0}, Told{device_offset::ControllerButton + 2, 0}));
    EXPECT_EQ(device->Poll(), DeviceStatus::Unplugged);
    EXPECT_FALSE(device->Acquire());

    wheel.Plug();
    EXPECT_NE(device->Poll(), DeviceStatus::Unplugged);
    // Plugging in does not resume the device. Acquire is needed again, and the held button was
    // released before, so pressing it counts as new.
    ASSERT_TRUE(device->Acquire());
    wheel.SetButton(2, true);
    EXPECT_EQ(device->Poll(), DeviceStatus::Ready);
    EXPECT_THAT(Read(*device), ElementsAre(Told{device_offset::ControllerButton + 2, Down}));
}

}  // namespace
}  // namespace platform
