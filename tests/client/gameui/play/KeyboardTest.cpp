// The screen on which the player chooses keys, worked by keys alone.

#include "client/input/DirectInputManager.h"
#include "client/input/InputActionDispatcher.h"
#include "client/input/InputCodes.h"
#include "client/input/PlayerKeyMaps.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/ui/elements/UIListBox.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"
#include "tests/client/gameui/play/PlayTest.h"
#include "tests/platform/win/Stage.h"

namespace {

// Works the key screen through simulated key events and reads its message line and its list. The
// fixture brings its own window, input manager and action dispatcher, and is itself the host that
// the manager asks about the screen. A key goes in as a platform event, is fetched by polling, and
// takes effect while game time passes. Tests therefore look at the screen after Key has returned.
class KeyboardTest : public PlayTest, private InputHost {
protected:
    void SetUp() override {
        PlayTest::SetUp();
        platform::RegisterClass({.name = "Keys", .proc = platform::DefaultProc});
        window =
            platform::CreateWindow({.className = "Keys", .style = platform::style::Visible, .width = 9, .height = 9});
        ASSERT_TRUE(manager.Initialize(window));
        manager.Activate(window);
        // An earlier dispatcher has to go before this one is created. Connecting it to the
        // interface comes last, since it needs the new dispatcher.
        InputActionDispatcher::Destroy();
        ASSERT_TRUE(InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>()));
        InputActionDispatcher::Get()->SetInterface(UIManager::Get());
    }
    void TearDown() override {
        // Taken down in the opposite order: the manager was initialized with the window, so the
        // window goes last.
        InputActionDispatcher::Destroy();
        manager.Shutdown();
        window.Destroy();
    }
    // Names are turned into scan codes here; the other overload also accepts codes directly.
    void Key(const char* name, bool isDown) { Key(static_cast<uint8_t>(InputCodeByName(name)), isDown); }
    void Key(uint8_t scanCode, bool isDown) {
        platform::InputEvent event;
        event.kind = platform::InputEvent::Kind::Key;
        event.scanCode = scanCode;
        // The key is derived from the scan code, so the two cannot contradict each other.
        event.key = platform::key::FromScanCode(event.scanCode);
        event.down = isDown;
        platform::SubmitInput(event);
        manager.Poll();
        platform::Settle();
        // Pressing and releasing are two calls, so a full stroke takes 0.2 seconds of game time.
        Pass(0.1);
    }

    platform::Size GetBackBufferSize() const override { return {1024, 768}; }
    void ShowCursor(bool) override {}
    bool IsHelpActive() const override { return false; }

    platform::Window window;
    // Declared after the window, so it is destroyed before it.
    DirectInputManager manager{*this};
};

TEST_F(KeyboardTest, AnyKeyEndsTheTitleButNotTheOneThatEndedTheMovie) {
    const UIName title("intro");
    // Space is already down when the title appears. Its release belongs to the screen before and
    // must not end the title, whereas a fresh stroke does.
    Key("DIKEYBOARD_SPACE", true);
    Screens().RequestScreen(title);
    Pass(0.1);
    Key("DIKEYBOARD_SPACE", false);
    Pass(0.1);
    EXPECT_EQ(Screens().GetCurrentScreenId(), title);
    for (const bool isDown : {true, false})
        Key("DIKEYBOARD_F12", isDown);
    Pass(0.1);
    EXPECT_NE(Screens().GetCurrentScreenId(), title);
}

TEST_F(KeyboardTest, TheKeyThatChoosesIsNotTheNewOne) {
    Screens().RequestScreen(UIName("keyboard"));
    Pass(1);
    for (const bool isDown : {true, false})
        Key("DIKEYBOARD_DOWN", isDown);
    Key("DIKEYBOARD_RETURN", true);
    const std::string asked = TextOf("ErrorText");
    // Return is still held when the screen starts to ask for a key. Letting go must leave the
    // prompt as it was, and the G that follows becomes the new key.
    Key("DIKEYBOARD_RETURN", false);
    EXPECT_EQ(TextOf("ErrorText"), asked);
    for (const bool isDown : {true, false})
        Key("DIKEYBOARD_G", isDown);
    EXPECT_EQ(Find("list_box").AsListBox()->GetItem(1)->AsText()->GetText(), u"G");
}

TEST_F(KeyboardTest, AsksForAKeyAsLongAsOneIsChosen) {
    ASSERT_TRUE(LoadKeyMaps());
    Screens().RequestScreen(UIName("keyboard"));
    Pass(1);
    // Strikes a key and returns the message that stands there afterwards.
    const auto strike = [this](const char* key) {
        for (const bool isDown : {true, false})
            Key(key, isDown);
        return TextOf("ErrorText");
    };
    strike("DIKEYBOARD_DOWN");
    const std::string asked = strike("DIKEYBOARD_RETURN");
    // Up is refused with a different message, but the choice stays open, as the return of the
    // first prompt after S shows.
    EXPECT_NE(strike("DIKEYBOARD_UP"), asked) << "the game needs that one";
    EXPECT_EQ(strike("DIKEYBOARD_S"), asked) << "which means something else already";
    for (const char* const button : {"NoButton", "restore_button", "YesButton"}) {
        PressButton(button);
        Pass(0.5);
    }
    EXPECT_EQ(TextOf("ErrorText"), "") << "no key is chosen any more";
}

// Tab leads on in windows, too.
TEST_F(KeyboardTest, TheUsualKeyCanBeChosenAgain) {
    ASSERT_TRUE(LoadKeyMaps());
    Screens().RequestScreen(UIName("keyboard"));
    Pass(1);
    // G comes first, so that choosing Tab afterwards is a real change.
    for (const auto& [key, name] : {std::pair("DIKEYBOARD_G", u"G"), std::pair("DIKEYBOARD_TAB", u"Tab")}) {
        Find("list_box").AsListBox()->SelectIndex(1, true);
        for (const bool isDown : {true, false})
            Key(key, isDown);
        EXPECT_EQ(Find("list_box").AsListBox()->GetItem(1)->AsText()->GetText(), name);
    }
}

// Such a key would be lost as soon as the game reads its keys again.
TEST_F(KeyboardTest, TakesNoKeyThatCannotBeKept) {
    constexpr uint8_t Backspace = 0x0E, KeypadStar = 0x37, Menu = 0xDD;
    Screens().RequestScreen(UIName("keyboard"));
    Pass(1);
    // The row is chosen once for the three keys; a refusal is not followed by a new choice.
    Find("list_box").AsListBox()->SelectIndex(1, true);
    for (const uint8_t scanCode : {Backspace, KeypadStar, Menu}) {
        for (const bool isDown : {true, false})
            Key(scanCode, isDown);
        // Without int, the scan code would be printed as a character.
        EXPECT_EQ(TextOf("ErrorText"), "That key cannot be used here.") << int{scanCode};
    }
}

TEST_F(KeyboardTest, EscapeKeepsTheOldKeyAndThenLeaves) {
    const UIName keyboard("keyboard");
    Screens().RequestScreen(keyboard);
    Pass(1);
    // Down and Return begin a choice, and Escape ends that choice alone: the message goes and the
    // screen stays.
    for (const char* const key : {"DIKEYBOARD_DOWN", "DIKEYBOARD_RETURN", "DIKEYBOARD_ESCAPE"}) {
        Key(key, true);
        Key(key, false);
    }
    EXPECT_EQ(TextOf("ErrorText"), "");
    EXPECT_EQ(Screens().GetCurrentScreenId(), keyboard);
    // With no choice open, the same key leaves the screen, and pressing it is enough.
    Key("DIKEYBOARD_ESCAPE", true);
    Pass(1);
    EXPECT_NE(Screens().GetCurrentScreenId(), keyboard);
}

}  // namespace
