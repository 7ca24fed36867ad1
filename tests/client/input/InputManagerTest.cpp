// From the player's hand to actions and characters.

#include "platform/input/PlayedController.h"
#include "tests/client/input/InputStage.h"

namespace {

using platform::Point;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using enum platform::InputEvent::Kind;

// A press takes its action from the layer loaded last, then from older ones; a layer loaded with a
// modifier counts only while that is held.
TEST_F(InputStage, LayersAreAskedFromTheNewest) {
    PutKeyMap(MainKeys, {{"DIKEYBOARD_A", action::Forward}, {"DIKEYBOARD_B", action::Jump}});
    PutKeyMap(ShiftKeys, {{"DIKEYBOARD_A", action::Wave}});
    PutKeyMap(ControlKeys, {{"DIKEYBOARD_A", action::Bow}});
    ASSERT_TRUE(manager.LoadKeyMapData(MainKeys, 0));
    ASSERT_TRUE(manager.LoadKeyMapData(ShiftKeys, input_code::LeftShift));
    ASSERT_TRUE(manager.LoadKeyMapData(ControlKeys, input_code::LeftControl));
    // DataStage enters no data id for this key, so the load must fail.
    EXPECT_FALSE(manager.LoadKeyMapData(0x41000009, 0));

    // Right Shift also opens a layer loaded for LeftShift. It is let go before A, yet the release
    // still belongs to Wave and not to Forward, and the repeat adds no second press.
    Key("DIKEYBOARD_RSHIFT", true);
    Key("DIKEYBOARD_A", true);
    Key("DIKEYBOARD_A", true, true);
    Key("DIKEYBOARD_RSHIFT", false);
    Key("DIKEYBOARD_A", false);
    Frame();
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Wave, 1), Pair(action::Wave, 0)))
        << "the press chose the action";
    EXPECT_THAT(heard.captured, Pair(InputCodeByName("DIKEYBOARD_A"), input_code::LeftShift));
    EXPECT_EQ(heard.capturedName, wpstring(u"A"));

    heard = {};
    Key("DIKEYBOARD_LCONTROL", true);
    Key("DIKEYBOARD_LSHIFT", true);
    Key("DIKEYBOARD_A", true);
    // Both upper layers are open here. A is in both and gives Bow, from the newer one; B is in
    // neither and falls through to Jump in MainKeys.
    Key("DIKEYBOARD_B", true);
    Frame();
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Bow, 1), Pair(action::Jump, 1)));

    DynArray<KeyBinding> bindings;
    EXPECT_EQ(manager.GetBindings(action::Wave, bindings), 1u);
    EXPECT_EQ(bindings[0], (KeyBinding{InputCodeByName("DIKEYBOARD_A"), input_code::LeftShift}));
    manager.PopToDefaultKeyMap();
    EXPECT_EQ(manager.GetBindings(action::Wave, bindings), 0u);
    EXPECT_EQ(manager.GetBindings(action::Click, bindings), 1u);
}

TEST_F(InputStage, ASecondClickIsOneOfShortPause) {
    const auto click = [this](bool down, Point point = {150, 100}) {
        Submit(MouseButton, point, {}, down);
        Frame();
    };
    for (const bool down : {true, false, true, false, true})
        click(down);
    // The window's left edge is at 100, so 150 on the screen is 50 in the window. SetUp left the
    // cursor at 0, so the first click reports a move too.
    EXPECT_THAT(heard.actions, testing::Contains(Pair(action::CursorX, 50)));
    // The cursor actions have the two lowest ids, so this drops just them. The third press in a
    // row is a double click again, not a new single one.
    std::erase_if(heard.actions, [](const auto& each) { return each.first <= action::CursorY; });
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Click, 1), Pair(action::Click, 0), Pair(action::DoubleClick, 1),
                                           Pair(action::DoubleClick, 0), Pair(action::DoubleClick, 1)));
    // Ends the fifth press first. The next one comes just as soon but 50 further right, which
    // makes it a single click.
    click(false);
    heard = {};
    click(true, {200, 100});
    EXPECT_THAT(heard.actions, testing::Contains(Pair(action::Click, 1))) << "at another place";
}

TEST_F(InputStage, TheWheelTurnsInNotches) {
    // Windows counts 120 to a notch, so -240 gives -2. The pointer moves as well, hence Contains.
    Submit(MouseWheel, {150, 100}, {}, false, -240);
    Frame();
    EXPECT_THAT(heard.actions, testing::Contains(Pair(action::ScrollDown, -2)));
    heard = {};
    // A fine wheel sends parts of a notch. They must be summed: three times -40 make -120, one
    // action of -1. The pointer rests, so nothing else is heard.
    for (int i = 0; i < 3; i++)
        Submit(MouseWheel, {150, 100}, {}, false, -40);
    Frame();
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::ScrollDown, -1)));
}

TEST_F(InputStage, TheCursorComesBackFromMouseLook) {
    Submit(MouseMove, {150, 100});
    Frame();
    heard = {};
    // While mouse look is on, the cursor is reported in the middle of the 400 by 300 picture, at
    // 200, 150.
    manager.SetMouseLook(true);
    EXPECT_FALSE(isCursorShown);
    EXPECT_EQ(manager.GetCursorX(), 200);
    EXPECT_EQ(manager.GetCursorY(), 150);
    // A frame without motion still reports a way of 0, 0, the first one expected below.
    Frame();
    // The motions of a frame are added up: 20 + 5 and 30 + 0 give 25, 30. The points make no
    // cursor actions.
    Submit(MouseMove, {170, 130}, {20, 30});
    Submit(MouseMove, {175, 130}, {5, 0});
    Frame();
    EXPECT_THAT(heard.actions, IsEmpty());
    EXPECT_THAT(heard.ways, ElementsAre(Point{}, Point{25, 30}));

    // The system cursor is back at 150, 100 before any frame. With the window's corner at 100, 50,
    // the next frame reports 50, 50 although the mouse has not moved.
    manager.SetMouseLook(false);
    EXPECT_TRUE(isCursorShown);
    EXPECT_EQ(platform::CursorPosition(), (Point{150, 100}));
    Frame();
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::CursorX, 50), Pair(action::CursorY, 50)))
        << "the interface is told where it is again";
    EXPECT_THAT(heard.states, ElementsAre(Pair(true, input_state::NoTextFocus | input_state::MouseLook),
                                          Pair(true, input_state::NoTextFocus)));
}

TEST_F(InputStage, AQuickClickEndsMouseLook) {
    struct Looker : InputListener {
        explicit Looker(DirectInputManager& inputManager) : manager(inputManager) {}
        void OnInput(uint32_t action, float value, uint32_t, uint32_t, uint32_t) override {
            // Switches the mode from inside the manager's own call, between two events of one
            // frame.
            if (action == action::Click) manager.SetMouseLook(value != 0);
        }
        DirectInputManager& manager;
    } looker(manager);
    manager.AddListener(looker, input_interest::Actions);
    // Press and release wait for the same frame. If the release got lost once the press had
    // changed the mode, mouse look would stay on with no button down.
    Submit(MouseButton, {150, 100}, {}, true);
    Submit(MouseButton, {150, 100}, {}, false);
    Frame();
    EXPECT_FALSE(manager.IsMouseLook());
    // The listener lives on the test's stack, while the manager goes on until TearDown.
    manager.RemoveListener(looker, input_interest::Actions);
}

TEST_F(InputStage, AnotherProgramTakesTheKeys) {
    PutKeyMap(MainKeys, {{"DIKEYBOARD_A", action::Forward}});
    PutKeyMap(ShiftKeys, {{"DIKEYBOARD_A", action::Wave}});
    ASSERT_TRUE(manager.LoadKeyMapData(MainKeys, 0));
    ASSERT_TRUE(manager.LoadKeyMapData(ShiftKeys, input_code::LeftShift));
    // Shift gets no release in this test; TearDown submits it.
    Key("DIKEYBOARD_LSHIFT", true);
    Key("DIKEYBOARD_A", true);
    Frame();
    heard = {};

    // With down left false, this event takes the focus away. The empty window given to Activate is
    // heard as a state whose window does not exist.
    Submit(Focus, {});
    platform::Settle();
    manager.Activate({});
    Key("DIKEYBOARD_A", true);
    Frame();
    EXPECT_THAT(heard.states, ElementsAre(Pair(false, input_state::NoTextFocus)));
    EXPECT_THAT(heard.actions, IsEmpty());

    window.Activate();
    manager.Activate(window);
    // If Shift still counted as held from before, this press would give Wave.
    Key("DIKEYBOARD_A", true);
    Key("DIKEYBOARD_A", false);
    Frame();
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Forward, 1), Pair(action::Forward, 0)))
        << "Shift was let go elsewhere";
}

TEST_F(InputStage, AxesOfControllersGoFromOneToOne) {
    platform::PlayedController wheel(platform::DeviceKind::Driving), pedals(platform::DeviceKind::Supplemental);
    // SetUp has already started the manager with the mouse bindings. PutKeyMap changes just the
    // stored record, so the caches are flushed before Initialize reads DefaultKeys anew.
    manager.Shutdown();
    PutKeyMap(DefaultKeys, {{"DIAXIS_ANY_X_1", action::Turn}, {"DIBUTTON_ANY_1", action::Jump}});
    database.FlushCaches();
    ASSERT_TRUE(manager.Initialize(window));
    wheel.SetAxis(0, -1);
    wheel.SetButton(1, true);
    Frame();
    // The end of the axis, -1, is heard as it is, but 0.56 is expected as 0.5.
    wheel.SetAxis(0, 0.56);
    Frame();
    // The player lets go of nothing, so unplugging itself has to bring the axis to 0 and release
    // the button.
    wheel.Unplug();
    Frame();
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Turn, -1), Pair(action::Jump, 1), Pair(action::Turn, 0.5),
                                           Pair(action::Turn, 0), Pair(action::Jump, 0)));
    EXPECT_FALSE(manager.GetInputName(input_code::ControllerAxis).IsEmpty());

    heard = {};
    wheel.Plug();
    Frame();
    // The binding is for any controller, so both feed Turn. Each reports its own change: two
    // actions of 1 in one frame, then two of 0.
    for (const double place : {1, 0}) {
        wheel.SetAxis(0, place);
        pedals.SetAxis(0, place);
        Frame();
    }
    EXPECT_THAT(heard.actions,
                ElementsAre(Pair(action::Turn, 1), Pair(action::Turn, 1), Pair(action::Turn, 0), Pair(action::Turn, 0)))
        << "the same axis of another controller";
}

// Text

class TextStage : public InputStage {
protected:
    void SetUp() override {
        InputStage::SetUp();
        PutKeyMap(MainKeys, {{"DIKEYBOARD_RETURN", action::Accept},
                             {"DIKEYBOARD_LEFT", action::CaretLeft},
                             {"DIKEYBOARD_RSHIFT", action::Select},
                             {"DIKEYBOARD_W", action::Forward}});
        ASSERT_TRUE(manager.LoadKeyMapData(MainKeys, 0));
    }
    // Presses W for every character, so the text can come only from the Text event, and a key that
    // acts instead of writing shows up as Forward. Each char16_t gets a frame of its own.
    void Type(std::u16string_view text) {
        for (const char16_t character : text) {
            Key(platform::key::ScanCode('W'), true);
            Text(platform::InputEvent::Kind::Text, {&character, 1});
            Key(platform::key::ScanCode('W'), false);
            Frame();
        }
    }
    // As the program does.
    void PumpMessages() {
        platform::Message each;
        while (platform::PeekMessage(each)) {
            // A message the manager is done with is neither translated into a character nor
            // dispatched to WindowProc.
            if (manager.IsDoneWith(each)) continue;
            platform::TranslateMessage(each);
            platform::DispatchMessage(each);
        }
    }
};

TEST_F(TextStage, KeysWriteInsteadOfActing) {
    Key("DIKEYBOARD_W", true);
    Frame();
    Key("DIKEYBOARD_A", true);  // opens the text entry: it is no part of the text
    Text(platform::InputEvent::Kind::Text, u"a");
    // Taking the focus ends Forward at once, without another frame and with W still down.
    manager.SetTextFocus(this);
    EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Forward, 1), Pair(action::Forward, 0)));
    Key("DIKEYBOARD_W", false);
    Key("DIKEYBOARD_A", false);
    Frame();
    heard = {};

    Type(u"wé");
    EXPECT_EQ(heard.text, u"wé");
    EXPECT_THAT(heard.actions, IsEmpty());
    EXPECT_THAT(heard.keys, ElementsAre('W', 'W'));

    // Outside of text, Shift with Left would now choose Zoom. In text the arrow must stay
    // CaretLeft while Shift is heard as Select.
    PutKeyMap(ShiftKeys, {{"DIKEYBOARD_LEFT", action::Zoom}});
    ASSERT_TRUE(manager.LoadKeyMapData(ShiftKeys, input_code::LeftShift));
    Key("DIKEYBOARD_RSHIFT", true);
    // A held caret key acts again with each repeat, so CaretLeft is heard twice with 1 and once
    // with 0.
    for (const bool repeat : {false, true})
        Key("DIKEYBOARD_LEFT", true, repeat);
    Frame();
    Key("DIKEYBOARD_LEFT", false);
    Key("DIKEYBOARD_RSHIFT", false);
    Frame();
    EXPECT_THAT(heard.actions,
                ElementsAre(Pair(action::Select, 1), Pair(action::CaretLeft, 1), Pair(action::CaretLeft, 1),
                            Pair(action::CaretLeft, 0), Pair(action::Select, 0)));
}

TEST_F(TextStage, AKeyIsKnownByItsPlace) {
    manager.SetTextFocus(this);
    // Builds the event by hand, because Key derives the virtual key from the scan code and here
    // the two must disagree.
    const auto codeOf = [this](uint32_t letter, const char* place) {
        platform::InputEvent event;
        event.kind = platform::InputEvent::Kind::Key;
        event.key = letter;
        event.scanCode = static_cast<uint8_t>(InputCodeByName(place));
        event.down = true;
        platform::SubmitInput(event);
        platform::Settle();
        return InputNameByCode(heard.captured.first);
    };
    EXPECT_EQ(codeOf('A', "DIKEYBOARD_Q"), "DIKEYBOARD_Q") << "a French keyboard";
    // For a letter the place decides, but here the virtual key does: the place of the number pad's
    // 4 counts as the arrow when the key says Left.
    EXPECT_EQ(codeOf(platform::key::Left, "DIKEYBOARD_NUMPAD4"), "DIKEYBOARD_LEFT");
    EXPECT_EQ(codeOf(platform::key::Return, "DIKEYBOARD_NUMPADENTER"), "DIKEYBOARD_RETURN");
}

// Opens a text entry and closes it with the same key.
struct Chat : InputListener {
    explicit Chat(DirectInputManager& inputManager) : manager(inputManager) {
        manager.AddListener(*this, input_interest::Actions);
    }
    ~Chat() override { manager.RemoveListener(*this, input_interest::Actions); }
    void OnInput(uint32_t action, float value, uint32_t, uint32_t, uint32_t) override {
        // Only the press counts; the release would close again what the press has opened.
        if (action == action::Accept && value != 0) manager.SetTextFocus(manager.GetTextFocus() ? nullptr : this);
    }
    DirectInputManager& manager;
};

TEST_F(TextStage, TheKeyOfATextEntryIsPressedAndLetGoOnce) {
    Chat chat(manager);
    for (const bool isQuick : {false, true}) {  // quick: up again before the window hears of it
        // Accept toggles the focus, so each pair starts and ends without it and the quick round
        // begins like the slow one.
        for (const bool opens : {true, false}) {
            heard = {};
            Key("DIKEYBOARD_RETURN", true);
            if (!isQuick) Frame();
            if (!isQuick) Key("DIKEYBOARD_RETURN", true, true);
            Key("DIKEYBOARD_RETURN", false);
            Frame();
            // One more frame lets a late duplicate show up, as both the device and the window tell
            // of the key.
            Frame();
            EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Accept, 1), Pair(action::Accept, 0)))
                << isQuick << opens;
            EXPECT_EQ(manager.GetTextFocus() != nullptr, opens);
        }
    }
}

// While a picture takes long, all of it comes at once. The window or the device may be the first to tell.
TEST_F(TextStage, WhatIsTypedBehindTheKeyOfATextEntryIsWritten) {
    Chat chat(manager);
    for (const bool isWindowFirst : {true, false}) {
        heard = {};
        for (const auto& [key, text] :
             {std::pair("DIKEYBOARD_W", u"w"), {"DIKEYBOARD_RETURN", u""}, {"DIKEYBOARD_7", u"/"}}) {
            // Everything is submitted before anything is read. The w comes before the entry is
            // open and must not be written; the slash behind Enter must.
            Key(key, true);
            Text(platform::InputEvent::Kind::Text, text);
            Key(key, false);
        }
        // Lets the window's messages arrive before Poll. Otherwise Frame polls first.
        if (isWindowFirst) PumpMessages();
        Frame();
        EXPECT_EQ(heard.text, u"/") << isWindowFirst;
        manager.SetTextFocus(nullptr);
    }
}

// However long it is held, the first press writes nothing.
TEST_F(TextStage, ALetterThatOpensATextEntryIsWrittenInItToo) {
    PutKeyMap(ShiftKeys, {{"DIKEYBOARD_T", action::Accept}});
    // Modifier 0 opens this layer without Shift, despite the name of its key.
    ASSERT_TRUE(manager.LoadKeyMapData(ShiftKeys, 0));
    Chat chat(manager);
    // The first round opens the entry and writes neither press nor repeat. In the second it is
    // open already, so both are written. The text is not cleared between them, which works because
    // the first leaves it empty.
    for (const std::u16string_view written : {u"", u"tt"}) {
        for (const bool isRepeated : {false, true}) {
            Key("DIKEYBOARD_T", true, isRepeated);
            Text(platform::InputEvent::Kind::Text, u"t");
            PumpMessages();
            manager.Poll();
        }
        Key("DIKEYBOARD_T", false);
        PumpMessages();
        EXPECT_EQ(heard.text, written);
    }
    // Had T acted as Accept in the second round, Chat would have closed the entry.
    EXPECT_TRUE(manager.GetTextFocus());
    manager.SetTextFocus(nullptr);
}

TEST_F(TextStage, EnterWithAltIsForTheWindow) {
    for (const bool isDown : {true, false}) {
        // Alt goes down before Enter, so Accept, which MainKeys binds to Enter, must not be heard.
        Key("DIKEYBOARD_LMENU", isDown);
        Key("DIKEYBOARD_RETURN", isDown);
        Frame();
    }
    EXPECT_TRUE(heard.actions.empty());
}

// Whatever happens between a press and its release, nobody goes on running.
TEST_F(TextStage, EveryPressIsLetGo) {
    const auto hold = [this](bool down) {
        Key("DIKEYBOARD_W", down);
        Frame();
    };
    const auto expectWalk = [this](const char* why) {
        EXPECT_THAT(heard.actions, ElementsAre(Pair(action::Forward, 1), Pair(action::Forward, 0))) << why;
        heard = {};
    };

    hold(true);
    // No map binds W any more when it comes up. The release must follow what the press chose, not
    // a new lookup.
    manager.PopToDefaultKeyMap();
    hold(false);
    expectWalk("the key maps have changed");
    ASSERT_TRUE(manager.LoadKeyMapData(MainKeys, 0));

    hold(true);
    isHelpActive = true;
    hold(false);
    isHelpActive = false;
    expectWalk("the help window has opened");

    manager.SetTextFocus(this);
    // This pair is typed and starts no action. No trace of it may swallow the release of the walk
    // that follows.
    Key("DIKEYBOARD_W", true);
    Key("DIKEYBOARD_W", false);
    platform::Settle();  // the window hears of both before the next frame
    Frame();
    manager.SetTextFocus(nullptr);
    hold(true);
    Key("DIKEYBOARD_W", false);
    platform::Settle();
    Frame();
    expectWalk("it was quickly typed before");

    PutKeyMap(ShiftKeys, {{"DIKEYBOARD_W", action::Wave}});
    ASSERT_TRUE(manager.LoadKeyMapData(ShiftKeys, input_code::LeftShift));
    Key("DIKEYBOARD_LSHIFT", true);
    Frame();
    // The focus comes and goes between two frames. If the later release of Shift were missed, W
    // would give Wave.
    manager.SetTextFocus(this);
    manager.SetTextFocus(nullptr);
    Key("DIKEYBOARD_LSHIFT", false);
    hold(true);
    hold(false);
    expectWalk("Shift was held while a text entry came and went");
}

TEST_F(TextStage, CharactersOfAllLayoutsArrive) {
    manager.SetTextFocus(this);
    // The emoji is a surrogate pair, so Type sends its halves as two events and both must arrive
    // in order.
    constexpr std::u16string_view texts[] = {u"Ünlü@€{", u"Привет", u"ああ漢字", u"한글", u"zażółć", u"ქარი😀"};
    for (const std::u16string_view text : texts) {
        heard = {};
        Type(text);
        EXPECT_EQ(heard.text, text) << platform::ToUtf8(text);
    }
}

// A text entry as it reacts to what is typed.
struct Entry : InputListener {
    // True means that a character was put in. Backspace, 8, erases before the caret and then
    // returns false, as control characters do. The room includes the brackets.
    bool OnTextInput(char16_t character, uint16_t virtualKey) override {
        if (virtualKey == platform::key::Right) caret++;
        if (virtualKey == platform::key::Left) caret--;
        if (character == 8 && caret > 0) text.erase(--caret, 1);
        if (character < ' ' || text.size() == room) return false;
        text.insert(caret++, 1, character);
        return true;
    }
    std::u16string text = u"<>";
    size_t caret = 1;
    size_t room = 100;
};

TEST_F(InputStage, AnInputMethodComposesInTheText) {
    Entry entry;
    ImeSupport::Install(window, true);
    manager.AddListener(entry, input_interest::Text);
    manager.SetTextFocus(&entry);
    const auto compose = [&](std::u16string_view text, int32_t cursor) {
        Text(Composition, text, cursor);
        Frame();
        return platform::ToUtf8(entry.text) + " " + std::to_string(entry.caret);
    };
    // The caret starts at 1, behind the bracket, so a cursor of 2 puts it at 3. Each composition
    // replaces the one before.
    EXPECT_EQ(compose(u"かん", 2), "<かん> 3");
    EXPECT_EQ(compose(u"かんじ", 1), "<かんじ> 2");
    EXPECT_EQ(ImeSupport::GetComposed().length - ImeSupport::GetComposed().cursor, 2) << "behind the caret";
    EXPECT_EQ(compose(u"漢字", 2), "<漢字> 3");
    // This makes the characters final. Without it, an empty composition takes them back, as with
    // the next one.
    Text(platform::InputEvent::Kind::Text, u"漢字");
    EXPECT_EQ(compose(u"", 0), "<漢字> 3") << "finished";
    EXPECT_EQ(compose(u"ぶ", 1), "<漢字ぶ> 4");
    EXPECT_EQ(compose(u"", 0), "<漢字> 3") << "given up";

    entry.room = 5;
    // Four of five places are taken, so one character fits and two are refused. Giving up must
    // erase that one alone; three erasures would eat the old text too.
    EXPECT_EQ(compose(u"한글말", 3), "<漢字한> 4") << "no room";
    EXPECT_EQ(compose(u"", 0), "<漢字> 3") << "and nothing of the old text is lost";

    ImeSupport::Install(window, false);
    Text(Composition, u"ぶ", 1);
    Text(platform::InputEvent::Kind::Text, u"文");
    EXPECT_EQ(compose(u"", 0), "<漢字文> 4") << "without support the finished text arrives";
    manager.RemoveListener(entry, input_interest::Text);
}

TEST_F(InputStage, ALostReleaseOfAModifierIsMadeGood) {
    using namespace platform;
    ImeSupport::Install(window, true);
    // Goes straight to the window, so it hears of an Alt press whose release never comes. The
    // number holds a count of 1, scan code 0x38 and the bit for Alt.
    window.Send(message::SysKeyDown, key::Alt, 0x20380001);
    window.Send(message::KeyUp, 'A');
    Message posted;
    ASSERT_TRUE(PeekMessage(posted));
    EXPECT_EQ(posted.message, message::KeyUp);
    EXPECT_EQ(posted.wParam, key::Alt);
    // The same count and scan code, with the two top bits of a release and without the bit for
    // Alt.
    EXPECT_EQ(posted.lParam, 0xC0380001);
    DispatchMessage(posted);
    // Alt has been released by the dispatched message, so another key posts nothing more.
    window.Send(message::KeyUp, 'B');
    EXPECT_FALSE(PeekMessage(posted));
    ImeSupport::Install(window, false);
}

TEST_F(InputStage, KeysOfTheInputMethodAreDropped) {
    ImeSupport::Install(window, true);
    const auto drops = [this](uint32_t key) {
        // The virtual key is just key::Process, so the real key must be found by its scan code,
        // from bit 16 up.
        const auto keyData = static_cast<intptr_t>(platform::key::ScanCode(key)) << 16;
        return ImePreFilter({window, platform::message::KeyDown, platform::key::Process, keyData, 0, {}});
    };
    EXPECT_FALSE(drops(platform::key::Space));
    Key("DIKEYBOARD_LCONTROL", true);
    // Ctrl has to count as held before the filter is asked again. Space is then dropped, while A
    // still passes.
    platform::Settle();
    EXPECT_TRUE(drops(platform::key::Space));
    EXPECT_FALSE(drops('A'));
    ImeSupport::Install(window, false);
}

}  // namespace
