// Screens that follow one another, their panels, and the popups over them.

#include <gmock/gmock.h>

#include "client/events/GameEventRegistry.h"
#include "client/scene/WorldView.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UIScreenManager.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"
#include "core/ids/Maps.h"
#include "tests/client/ui/Interface.h"

using testing::ElementsAre;

namespace {

// The tests run a UIScreenManager frame by frame and compare what happened with an expected order.
// Screens write their calls into one log, popup answers reach the fixture as game events and go
// into the same log, and Seen() names the popup field that is visible. A requested screen is made
// only in a later Frame(), so a test asks first, lets frames pass and then looks.
constexpr UIName Inn("inn"), Road("road");

class ScreensTest : public InterfaceTest, protected GameEventListener {
protected:
    // Writes down its life.
    struct LoggedScreen : UIScreen {
        LoggedScreen(ScreensTest& ofTest, const char* screenName)
            : UIScreen(*ofTest.screens), test(ofTest), name(screenName) {
            Write("made");
        }
        ~LoggedScreen() override { Write("gone"); }
        void SetActive(bool on) override { Write(on ? "on" : "off"); }
        void SetArgument(const wpstring& text) override { Write(std::string("hears ") + text.ToNarrow().Text()); }
        void OnContextChanged() override { Write("has characters"); }

        void Write(const std::string& what) { test.log.push_back(name + " " + what); }

        ScreensTest& test;
        const std::string name;
    };

    void SetUp() override {
        InterfaceTest::SetUp();
        UIElementDesc& question = Add("ConfirmationField", "field", {100, 100, 400, 300});
        AddChild(question, "QuestionText", "text", {0, 0, 200, 20});
        AddChild(question, "YesButton", "button", {0, 50, 50, 70});
        AddChild(question, "NoButton", "button", {60, 50, 110, 70});
        for (const char* each : {"WaitField", "MessageField", "ResurrectField"})
            Add(each, "field", {100, 100, 400, 300});
        Store();
        database.Map(layout::Popups, id_map::Layouts, LayoutId);

        // What the base fixture built makes way before the new screen manager is made. From here
        // on the tests reach elements through UIManager::Get().
        screen.reset();
        manager.reset();
        screens = std::make_unique<UIScreenManager>(world, UIStage{overlay, cursor, models});
        // The name is captured by value, since the factory runs long after the loop has ended; it
        // points to a literal, which lives as long as the program.
        for (const char* each : {"inn", "road"})
            screens->RegisterScreen(UIName(each), [=, this] { return std::make_unique<LoggedScreen>(*this, each); });
        events.Register(game_event::PopupAnswered, *this);
    }
    void TearDown() override {
        // The screens still write to the log and stand on the base fixture's stage as they end, so
        // they go before it does.
        screens.reset();
        InterfaceTest::TearDown();
    }

    void Frame(uint32_t milliseconds = 10) {
        time.Pass(milliseconds);
        GameClock::Update();
        UIManager::Get()->Update();
    }
    // The first visible name in this order wins: a WaitField open behind a ConfirmationField would
    // not be reported.
    static const char* Seen() {
        for (const char* each : {"ConfirmationField", "WaitField", "MessageField", "ResurrectField"}) {
            const UIElement* const found = UIManager::Get()->FindElement(UIName(each));
            if (found && found->IsVisible()) return each;
        }
        return "";
    }
    // Sends the button's release message directly, without the mouse, so where the buttons lie
    // does not matter.
    static void Answer(const char* button) {
        UIElement* const pressed = UIManager::Get()->FindElement(UIName(button));
        platform::Require(pressed, "nobody asks");
        UIManager::Get()->SendElementMessage(UIName(button), pressed, UIName("mouse_release_on"), 0);
    }
    // With endsPopupItself the queue is called back while it is still telling of the answer, and
    // must neither tell it twice nor lose the popup behind it.
    void OnPopupAnswered(uint32_t popup, bool isYes) override {
        log.push_back(std::to_string(popup) + (isYes ? " yes" : " no"));
        if (endsPopupItself) screens->Popups().DismissPopup(popup);
    }

    GameEventRegistry events;
    WorldView world;
    std::unique_ptr<UIScreenManager> screens;
    bool endsPopupItself = false;
};

TEST_F(ScreensTest, OneScreenFollowsTheOther) {
    screens->RequestScreen(UIName("nowhere"));
    Frame();
    screens->RequestScreen(Inn, u"a letter");
    screens->RequestScreen(Road);
    // A name keeps its first factory: if this one were taken, there would be no "road made".
    screens->RegisterScreen(Road, [] { return nullptr; });
    EXPECT_THAT(TakeLog(), ElementsAre()) << "only with the next frame";
    Frame();
    EXPECT_THAT(TakeLog(), ElementsAre("road made", "road on"));

    events.Fire(game_event::CharacterSet, CharacterSet());
    screens->RequestScreen(Inn, u"a letter");
    EXPECT_EQ(screens->GetPendingScreenId(), Inn);
    // The old screen is gone before the new one is made, and the letter is handed over before the
    // screen is switched on.
    Frame();
    Frame();
    EXPECT_THAT(TakeLog(), ElementsAre("road has characters", "road off", "road gone", "inn made", "inn hears a letter",
                                       "inn on"));
    EXPECT_TRUE(screens->GetCurrentScreen()->GetScreenContext()->HasCharacterSet()) << "that stays for those who come";
}

// A handler that asks for the next screen goes on in the old one.
TEST_F(ScreensTest, AScreenAsksForTheNextWhileItIsTold) {
    struct Impatient final : LoggedScreen {
        explicit Impatient(ScreensTest& ofTest) : LoggedScreen(ofTest, "door") { ListenToMessage(ui_notice::Frame); }
        void OnMessage(uint32_t, uintptr_t) override {
            // Write uses members of this screen after the request, so an exchange made at once
            // would leave it working on a dead object.
            GetScreenManager()->RequestScreen(Inn);
            Write("still there");
        }
    };
    screens->RegisterScreen(UIName("door"), [this] { return std::make_unique<Impatient>(*this); });
    screens->RequestScreen(UIName("door"));
    Frame();
    Frame();
    Frame();
    EXPECT_THAT(TakeLog(),
                ElementsAre("door made", "door on", "door still there", "door off", "door gone", "inn made", "inn on"));
}

TEST_F(ScreensTest, PanelsFollowTheirParents) {
    auto parent = std::make_unique<UIScreen>(*screens);
    auto first = std::make_unique<UIPanelController>(*parent);
    // The cast picks the constructor that takes a parent; a plain second would ask for a copy of
    // it. So inner hangs two steps below the screen.
    UIPanelController second(*parent), third(*parent), inner(static_cast<UIController&>(second));
    // The indices are 0, 1 and 2; a child that is already there gives its old index back instead
    // of a 3.
    EXPECT_EQ(parent->AddChild(third), 2) << "nobody is there twice";
    first.reset();
    // When first goes, third moves from 2 to 0, ahead of second: children do not keep their order
    // when one leaves.
    EXPECT_EQ(parent->IndexOfChild(third), 0);

    UIElement* made = inner.FindElement(layout::Popups, UIName("WaitField"));
    ASSERT_TRUE(made);
    EXPECT_THAT(parent->GetElements(), ElementsAre(made)) << "all elements are the screen's";
    parent->SetActive(false);
    // IsActive tells a panel's own switch, while IsShown also depends on those above it, so inner
    // is not shown under a screen that is off.
    EXPECT_TRUE(second.IsActive());
    EXPECT_FALSE(inner.IsShown());
    parent.reset();
    EXPECT_FALSE(inner.FindElement(layout::Popups, UIName("WaitField"))) << "a panel outlives its screen";
    EXPECT_FALSE(inner.GetScreenManager());
}

TEST_F(ScreensTest, PopupsWaitForOneAnother) {
    PopupQueue& popups = screens->Popups();
    UIScreen owner(*screens);
    const uint32_t first = popups.ShowPopup(owner, {}, PopupKind::Confirmation);
    const uint32_t second = popups.ShowPopup(owner, {}, PopupKind::Wait);
    const uint32_t third = popups.ShowPopup(owner, {}, PopupKind::Confirmation);
    EXPECT_STREQ(Seen(), "ConfirmationField");
    // Popups are numbered from 1, so 0 names none and the first must stay open.
    popups.DismissPopup(0);
    endsPopupItself = true;
    Answer("YesButton");
    Frame();
    EXPECT_THAT(TakeLog(), ElementsAre(std::to_string(first) + " yes"));
    EXPECT_STREQ(Seen(), "WaitField");

    // One that cannot wait; then what it displaced comes back.
    const uint32_t urgent = popups.ShowPopup(owner, {}, PopupKind::Confirmation, true);
    EXPECT_STREQ(Seen(), "ConfirmationField");
    Answer("NoButton");
    Frame();
    EXPECT_THAT(TakeLog(), ElementsAre(std::to_string(urgent) + " no"));
    EXPECT_STREQ(Seen(), "WaitField");
    // This one is dismissed while it still waits. If it stayed in the queue, its ConfirmationField
    // would open once second is gone.
    popups.DismissPopup(third);
    popups.DismissPopup(second);
    Frame();
    EXPECT_STREQ(Seen(), "");
}

TEST_F(ScreensTest, PopupsGoWithTheirOwners) {
    PopupQueue& popups = screens->Popups();
    UIScreen stays(*screens);
    {
        UIScreen goes(*screens);
        popups.ShowPopup(goes, {}, PopupKind::Confirmation);
        popups.ShowPopup(goes, {}, PopupKind::Confirmation);
        popups.ShowPopup(stays, {}, PopupKind::Wait);
        popups.ShowPopup(goes, {}, PopupKind::Confirmation);
        // Numbers 1, 2, 4 and 5 belong to goes, whether displaced, waiting or on show. They leave
        // at the end of the block, and number 3 remains.
        popups.ShowPopup(goes, {}, PopupKind::Confirmation, true);
    }
    Frame();
    EXPECT_STREQ(Seen(), "WaitField");
    popups.DismissPopup(3);
    Frame();
    EXPECT_STREQ(Seen(), "");
    // An unknown kind must not hold a place in the queue: the next popup is seen without a frame
    // between.
    popups.ShowPopup(stays, {}, PopupKind{77});
    popups.ShowPopup(stays, {}, PopupKind::Wait);
    EXPECT_STREQ(Seen(), "WaitField") << "what nobody knows keeps nobody waiting";
}

TEST_F(ScreensTest, EscapeEndsWhatIsReadButWakesNobody) {
    UIScreen owner(*screens);
    // Message closes on cancel, Resurrect stays. It has to come last, since an open ResurrectField
    // would keep the next popup waiting.
    for (const auto& [kind, left] : {std::pair(PopupKind::Message, ""), {PopupKind::Resurrect, "ResurrectField"}}) {
        screens->Popups().ShowPopup(owner, {}, kind);
        Frame();
        Frame();
        UIManager::Get()->BroadcastMessage(ui_notice::ActionPressed, action::CANCEL);
        Frame();
        EXPECT_STREQ(Seen(), left);
    }
}

TEST_F(ScreensTest, AQuestionAnswersItselfInTime) {
    UIScreen owner(*screens);
    const uint32_t asked = screens->Popups().ShowPopup(owner, {}, PopupKind::TimedConfirmation);
    // Fifteen steps of the calendar leave the question open, the sixteenth closes it as a no, with
    // no button pressed and no call to DismissPopup.
    for (int second = 0; second < 15; second++) {
        time.calendar++;
        Frame();
    }
    EXPECT_STREQ(Seen(), "ConfirmationField");
    time.calendar++;
    Frame();
    Frame();
    EXPECT_STREQ(Seen(), "");
    EXPECT_THAT(TakeLog(), ElementsAre(std::to_string(asked) + " no"));
}

TEST_F(ScreensTest, HaveMusicForThoseWhoWantIt) {
    Preferences::Create();
    const auto choose = [](const OptionRow& option, const char* value) {
        EXPECT_TRUE(Preferences::GetInstance()->FindOption(option.key)->SetValueFromText(value));
    };
    auto sound = std::make_unique<SoundSystem>();
    choose(OptionNamed("DisableSound"), "1");  // no device is needed
    EXPECT_TRUE(sound->Init());
    for (const char* const isUnwanted : {"0", "1"}) {
        choose(OptionNamed("DisableMusic"), isUnwanted);
        screens->GetScreenContext().PlayMusic(0x2C000001);
        // The option is a negative: "0" leaves music on, so it is not over even without a device;
        // "1" forbids it, and it counts as over at once.
        EXPECT_EQ(screens->GetScreenContext().IsMusicOver(), *isUnwanted == '1');
    }
    sound.reset();
    Preferences::Destroy();
}

}  // namespace
