// The play screen itself: how the player comes and goes, what he is asked, and what keys and clicks mean.

#include "client/gameui/play/NetStatusIndicator.h"
#include "client/gameui/play/ToolbarPanel.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/render/RenderDevice.h"
#include "client/render/SurfaceRect.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UITexts.h"
#include "core/document/PFileParser.h"
#include "tests/client/gameui/play/PlayTest.h"
#include "tools/show/gluemessages/MessageFields.h"
#include "tools/show/qualities/Delivery.h"

namespace {

class PlayScreenTest : public PlayTest {
protected:
    UIScreen& Screen() { return *Screens().GetCurrentScreen(); }
    // The type_identity_t keeps the told values out of the deduction, so the event alone fixes the
    // types. A plain 12345 or true is then converted to what the event carries instead of making
    // the call ambiguous.
    template <class... Arguments>
    static void Tell(const GameEvent<Arguments...>& event, std::type_identity_t<Arguments>... told) {
        GameEventRegistry::Get()->Fire(event, told...);
    }
    // The corner comes from the place on the screen and only the size from Area(), so that
    // elements with different parents can be compared.
    static platform::PixelRect PlaceOf(const char* element) {
        return platform::PixelRect::Of(Find(element).GetScreenPlace(), Find(element).Area().Extent());
    }
    // Making the device anew gives the window its new size, and the frame after it lets the
    // interface lay itself out. The ASSERT leaves only this helper when it fails, not the test
    // that called it.
    void ChangeScreen(int width, int height) {
        WindowSettings window{.width = static_cast<uint32_t>(width), .height = static_cast<uint32_t>(height)};
        DeviceSettings settings;
        ASSERT_TRUE(RenderDevice::Recreate(window, settings));
        RunFrame();
    }
};

// Whoever calls a field of a message otherwise reads here that the sample of all messages does not.
TEST_F(PlayScreenTest, TheSampleKnowsTheFieldsOfMessages) {
    const RecordText text([](std::string_view name) { return FindDataIDByName(PString(name)); });
    const GlueMessageTable table;
    PFileNode document;
    ASSERT_TRUE(PFileParser().ParseFile(document, "sample/messages/evening.txt"));
    for (const RefHandle<PFileNode>& each : document.Children()) {
        uint32_t id = 0;
        // The text that is written is thrown away. What counts is the document, which is judged
        // after all its messages have been gone through; entries whose name is not a number are
        // passed over.
        if (each->GetUInt(id)) (void)WriteMessage(*table.Find(id), text, *each);
    }
    EXPECT_TRUE(IsSound(document));
}

// Whoever types goes on with it, or the rest would work the game's keys.
TEST_F(PlayScreenTest, WhoCallsForHelpMayFinishWhenSomebodyHelpsHimUp) {
    Strike(action::CHAT);
    // The element itself is remembered, so that another entry that took the keys in its place
    // would be noticed too.
    const UIElement* const entry = UIManager::Get()->GetActiveElement();
    ASSERT_TRUE(entry);
    // He dies first and is helped up then; neither may take the keys from his line.
    for (const bool isDead : {true, false}) {
        TellPlayer(game_event::DeathChanged, isDead);
        RunFrame();
        EXPECT_EQ(UIManager::Get()->GetActiveElement(), entry) << isDead;
    }
}

TEST_F(PlayScreenTest, NothingHidesTheInterfaceWhileTheDeadAreAsked) {
    Strike(action::INTERFACE);
    EXPECT_FALSE(IsSeen("ToolbarField"));
    UIManager::Get()->RelayoutAll();  // the window may get another size meanwhile
    Strike(action::INTERFACE);
    EXPECT_TRUE(IsSeen("ToolbarField"));
    EXPECT_TRUE(IsSeen("RadarField"));

    TellPlayer(game_event::DeathChanged, true);
    EXPECT_TRUE(IsSeen("ResurrectField"));
    EXPECT_FALSE(IsSeen("ToolbarField"));
    EXPECT_TRUE(IsSeen("ChatWindow1")) << "he can call for help";
    // The key that hides and shows the interface must not bring the toolbar back while he is dead.
    Strike(action::INTERFACE);
    EXPECT_FALSE(IsSeen("ToolbarField"));

    // Somebody wants to help him up. He does not want that, and is dead as before.
    TellPlayer(game_event::ResurrectionOffered, LiteralText(u"Anna"));
    EXPECT_THAT(TextOf("QuestionText"), testing::StartsWith("Anna wants to help you up"));
    EXPECT_FALSE(IsSeen("ResurrectField"));
    // An answer that belongs to another question leaves this one open.
    Tell(game_event::PopupAnswered, 12345, true);
    EXPECT_TRUE(IsSeen("ConfirmationField"));
    PressButton("NoButton");
    RunFrame();
    // The offer had only taken the place of the first question, so a no brings that one back.
    EXPECT_TRUE(IsSeen("ResurrectField"));

    // His choice closes the question at once, but the toolbar waits until he is told that he is no
    // longer dead.
    PressButton("ResurrectButton");
    RunFrame();
    EXPECT_FALSE(IsSeen("ResurrectField"));
    TellPlayer(game_event::DeathChanged, false);
    EXPECT_TRUE(IsSeen("ToolbarField"));
}

// The server may make the player's object anew. His windows go on with that one.
TEST_F(PlayScreenTest, WindowsStayWithThePlayerWhoIsMadeAnew) {
    // The message names the id the player has already, with an instance_stamp of 2. What follows
    // it is meant for the new object, so a window that held on to the old one would miss it.
    SayText(R"(
        0x10058
        [
          id [ 1 ]
          visual [ parent [ newcomer_woman.vd ] ]
          physics [ instance_stamp [ 2 ] position [ "0x110F002E [118 130 44.6] 1 0 0 0" ] ]
          weenie [ class [ traveller.qualities ] ]
        ]
        0x10068 [ qualities [ int [ Health [ 100 ] Harm [ 22 ] ] ] ]
        wait [ 1 ]
        0x10069 [ property [ 17 ] value [ 60 ] ])");
    Pass(1);
    // The expected 0.4 is (100 - 60) / 100. A meter that stopped at the first Harm of 22 would
    // show 0.78.
    EXPECT_FLOAT_EQ(Find("HealthMeter").GetFloatProperty(UIName("position")), 0.4f);
    TellPlayer(game_event::DeathChanged, true);
    EXPECT_TRUE(IsSeen("ResurrectField"));
}

TEST_F(PlayScreenTest, WhoIsToldTheSameAgainReadsItOnce) {
    // It reads the text before it presses the button, since the button brings up the next message
    // or closes the field.
    const auto read = [this] {
        const std::string text =
            Find("MessageField").FindDescendantById(UIName("TextField"))->AsText()->GetText().ToNarrow().Text();
        PressButton("OkButton");
        RunFrame();
        return text;
    };
    // Four are told but only two differ. The third repeats one that is not its neighbour, so it is
    // not enough to compare with the last one told.
    for (const char16_t* const each : {u"It snows.", u"It rains.", u"It snows.", u"It snows."})
        TellPlayer(game_event::MessageShown, LiteralText(each), true);
    RunFrame();
    EXPECT_EQ(read(), "It snows.");
    EXPECT_EQ(read(), "It rains.");
    EXPECT_FALSE(IsSeen("MessageField"));
}

TEST_F(PlayScreenTest, MessagesAndQuestionsGoWithTheWorld) {
    // The second round finds out whether anything of the first world is left over that disturbs
    // the next one.
    for (int i = 0; i < 2; i++) {
        TellPlayer(game_event::MessageShown, LiteralText(u"It snows."), false);
        TellPlayer(game_event::ConfirmationAsked, InstanceID{7}, InstanceID{8}, 9, LiteralText(u"Really?"));
        EXPECT_EQ(TextOf("QuestionText"), "Really?");
        Strike(action::INTERFACE);
        EXPECT_TRUE(Screen().IsShown());
        Tell(game_event::LogOutWanted);
        // Leaving may be wanted twice before the first wish is carried out; the second must not do
        // any harm.
        Tell(game_event::LogOutWanted);
        // The question is gone after one frame, the screen's own elements after another.
        RunFrame();
        EXPECT_FALSE(IsSeen("QuestionText"));
        RunFrame();
        EXPECT_FALSE(UIManager::Get()->FindElement(UIName("ToolbarField")));

        Screens().RequestScreen(UIName("credits"));
        // A screen that is asked for needs two frames before its elements have taken the place of
        // the old ones.
        RunFrame();
        RunFrame();
        for (const char* const each : {"MessageField", "WaitField", "ItemSelectionField", "MouseLookCursorField"})
            EXPECT_FALSE(UIManager::Get()->FindElement(UIName(each))) << each;
        // Nobody hears any of it.
        Tell(game_event::WorldEntered);
        Tell(game_event::PopupsChanged, true);
        Tell(game_event::LayoutChanged);
        Strike(action::INTERFACE);
        ASSERT_TRUE(Enter());
        ASSERT_TRUE(PlayerWeenie());
        EXPECT_TRUE(IsSeen("ToolbarField"));
    }
}

TEST_F(PlayScreenTest, QuestionsDoNotInterruptWhoTalks) {
    const auto isTalking = [] { return UIManager::Get()->GetActiveElement()->GetId() == UIName("ChatEntry"); };
    Strike(action::CHAT);
    ASSERT_TRUE(isTalking());
    TellPlayer(game_event::ConfirmationAsked, InstanceID{7}, InstanceID{8}, 9, LiteralText(u"Really?"));
    Pass(0.1);
    EXPECT_TRUE(isTalking());
    // While he types, the key to accept ends his line and is not taken as an answer. Only the next
    // key goes to the question, and it takes him out of the talk.
    Strike(action::ACCEPT);
    EXPECT_TRUE(IsSeen("ConfirmationField")) << "that ended his line";
    Strike(action::RIGHT);
    EXPECT_FALSE(isTalking());
    Strike(action::CHAT);
    EXPECT_TRUE(isTalking()) << "he can talk about it first";
}

// It works with the stage itself, because the ScriptHost has to go after Open and before Enter.
class WithoutRules : public testing::Test, protected PlayStage {};

TEST_F(WithoutRules, ThePlayerIsToldWhyNothingAnswers) {
    // This is set before Open, which needs to know by then where its data lies.
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    ASSERT_TRUE(Open({1024, 768}, language::English, 1));
    // No popup may be there yet, or the last line could not tell that entering brought it.
    EXPECT_TRUE(Screens().Popups().IsEmpty());
    ScriptHost::Destroy();
    ASSERT_TRUE(Enter());
    EXPECT_FALSE(Screens().Popups().IsEmpty());
}

// The key ends the uppermost thing first: an open question, then the windows together with the
// selection, and only when nothing of these is left does it ask whether he wants to leave.
TEST_F(PlayScreenTest, EscapeEndsOneThingAfterTheOther) {
    Strike(action::SELECT_NEAREST_BEING);
    const InstanceID selected = weenie_call::Selected(PlayerWeenie());
    EXPECT_NE(selected, InstanceID::Null);
    Strike(action::SKILLS);
    EXPECT_TRUE(IsSeen("SkillField"));
    TellPlayer(game_event::ConfirmationAsked, InstanceID{7}, InstanceID{8}, 9, LiteralText(u"Really?"));
    Pass(0.1);
    Strike(action::CANCEL);
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    EXPECT_TRUE(IsSeen("SkillField")) << "that was an answer";
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), selected);
    // One strike closes the window and drops the selection, but does not yet ask about leaving.
    Strike(action::CANCEL);
    EXPECT_FALSE(IsSeen("SkillField"));
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), InstanceID::Null);
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    Strike(action::CANCEL);
    EXPECT_TRUE(IsSeen("ConfirmationField"));
    // The same key takes the question back again, so that striking it over and over does not throw
    // him out of the game.
    Strike(action::CANCEL);
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    Strike(action::CANCEL);
    PressButton("YesButton");
    // The first frame acts on the answer; by the end of the second the play screen's elements are
    // gone.
    RunFrame();
    RunFrame();
    EXPECT_FALSE(UIManager::Get()->FindElement(UIName("ToolbarField"))) << "he has left";
    EXPECT_TRUE(World().IsSceneEffectActive()) << "and sees how he travels";
    Screens().RequestScreen(UIName("characterselection"));
    RunFrame();
    RunFrame();
    EXPECT_FALSE(IsSeen("Viewport")) << "nobody stands there on the way";
    // The journey ends by itself. The limit only makes a journey without an end fail the test
    // instead of holding it up for good.
    constexpr int LongestJourney = 10000;  // frames
    for (int i = 0; i < LongestJourney && World().IsSceneEffectActive(); i++)
        RunFrame(false);
    RunFrame();
    EXPECT_TRUE(IsSeen("Viewport"));
}

// --- the toolbar ----------------------------------------------------------------------------------------------------

class SideWindow final : public UIPanelController {
public:
    SideWindow(UIController& parent, UIName name)
        : UIPanelController(parent), field(UIManager::Get()->FindElement(name)) {
        // A window starts closed, whatever state its field had in the layout.
        SetActive(false);
    }
    void SetActive(bool on) override {
        UIPanelController::SetActive(on);
        // The field follows IsShown() and not the wish in "on", so a window that is switched on
        // below something that is not shown stays out of sight.
        field->SetVisible(IsShown());
    }

private:
    UILink<> field;
};
// They have to live outside of any function: MakeWindow takes them by reference as template
// arguments, which needs objects with static storage.
constexpr UIName Skills("SkillField"), Quests("QuestField"), Options("OptionField");

// Each name makes a plain function of its own, so a row of the constant table can hold it without
// any captured state.
template <const UIName& name>
std::unique_ptr<UIPanelController> MakeWindow(UIController& parent, UIElement*) {
    return std::make_unique<SideWindow>(parent, name);
}

TEST_F(PlayScreenTest, OneWindowIsOpenOnEachSide) {
    constexpr const char* Hint = "ID_Toolbar_TT_Skill";
    // Skills and Quests share the left side and so shut each other; Options is alone on the right
    // and stays open beside either.
    static constexpr PanelRow rows[] = {
        {MakeWindow<Skills>, action::SKILLS, UIName("SkillButton"), Skills, Hint, PanelGroup::Left},
        {MakeWindow<Quests>, action::QUESTS, UIName("QuestButton"), Quests, Hint, PanelGroup::Left},
        {MakeWindow<Options>, action::OPTIONS, UIName("OptionButton"), Options, Hint, PanelGroup::Right},
    };
    const PanelTable table{{}, rows};
    // This screen brings no panels of its own, so that the keys below reach only the toolbar that
    // the test makes.
    struct Alone final : UIScreen {
        using UIScreen::UIScreen;
    };
    Screens().RegisterScreen(UIName("alone"), [this] { return std::make_unique<Alone>(Screens()); });
    Screens().RequestScreen(UIName("alone"));
    RunFrame();
    RunFrame();
    ToolbarPanel toolbar(Screen(), table.toolbar);
    // The notice goes out directly, without a key, to whoever listens.
    const auto press = [](uint32_t action) { UIManager::Get()->BroadcastMessage(ui_notice::ActionPressed, action); };
    const auto hint = [] { return Find("SkillButton").GetTooltipText().ToString().ToNarrow(); };

    const PString closed = hint();
    press(action::SKILLS);
    press(action::OPTIONS);
    EXPECT_TRUE(IsSeen("SkillField"));
    EXPECT_TRUE(IsSeen("OptionField"));
    // The hint of a button depends on whether its window is open, and so it also has to change
    // when another window closes that one.
    EXPECT_NE(hint(), closed);
    press(action::QUESTS);
    EXPECT_FALSE(IsSeen("SkillField"));
    EXPECT_TRUE(IsSeen("QuestField"));
    EXPECT_TRUE(IsSeen("OptionField"));
    EXPECT_EQ(hint(), closed) << "it was closed by another one";
    // A toolbar that is switched off no longer opens windows.
    toolbar.SetActive(false);
    press(action::SKILLS);
    EXPECT_FALSE(IsSeen("SkillField"));
}

TEST_F(PlayScreenTest, WindowsStayWhereThePlayerPutThem) {
    UIElement& talk = Find("ChatWindow1");
    Strike(action::NAVIGATION);
    RunFrame();
    const platform::PixelRect usual = PlaceOf("ChatWindow1"), radar = PlaceOf("RadarField"),
                              mark = PlaceOf("PlayerMarker");
    ChangeScreen(1000, 740);
    // The window is lower by 768 - 740 = 28, and the talk moves up by just that. Its left edge
    // stays, since it keeps to the lower left corner.
    EXPECT_EQ(talk.GetScreenPlace(), (platform::Point{usual.left, usual.top - 28}));
    ChangeScreen(1024, 768);
    EXPECT_EQ(PlaceOf("ChatWindow1"), usual);
    EXPECT_EQ(PlaceOf("RadarField"), radar);
    EXPECT_EQ(PlaceOf("PlayerMarker"), mark);

    // As if he came back another day, at another screen.
    UISaveLocations kept;
    // What is kept was stored at 1024 by 768 and is given back at 800 by 600. A window the player
    // has not moved takes its usual place for the new size, not the old pixels.
    ASSERT_TRUE(Screen().StoreElementLocations(kept));
    ChangeScreen(800, 600);
    const platform::PixelRect usualThere = PlaceOf("ChatWindow1");
    ASSERT_TRUE(Screen().RestoreElementLocations(kept));
    EXPECT_EQ(PlaceOf("ChatWindow1"), usualThere);
    ChangeScreen(1024, 768);

    talk.MoveTo(500, 300);
    talk.SetSize(400, 200);
    const platform::PixelRect wanted = PlaceOf("ChatWindow1");
    // The sizes shrink twice and then return to the first one, so his own place has to survive
    // being squeezed.
    for (const auto& [width, height] : {std::pair(900, 700), std::pair(800, 600), std::pair(1024, 768)})
        ChangeScreen(width, height);
    // Places are whole pixels, so a little may be lost at each change of size; three pixels on
    // each side are allowed for that.
    const platform::PixelRect now = PlaceOf("ChatWindow1");
    for (const auto side : {&platform::PixelRect::left, &platform::PixelRect::top, &platform::PixelRect::right,
                            &platform::PixelRect::bottom})
        EXPECT_NEAR(now.*side, wanted.*side, 3);
}

TEST_F(PlayScreenTest, WindowsLeaveTheBarsTheRadarAndTheTalkInSight) {
    const auto place = PlaceOf;
    const auto meet = [&](const char* one, const char* other) {
        return !Intersect(place(one), place(other)).IsEmpty();
    };
    for (const auto& [width, height] : {std::pair(800, 600), std::pair(1000, 720), std::pair(1024, 768)}) {
        ChangeScreen(width, height);
        // It starts empty for each size, because the window before it was measured in another
        // layout.
        const char* before = nullptr;
        for (const auto& [action, field] :
             {std::pair(action::SKILLS, "SkillField"), std::pair(action::NAVIGATION, "NavigationField"),
              std::pair(action::INVENTORY, "InventoryField"), std::pair(action::OPTIONS, "OptionField")}) {
            Strike(action);
            ASSERT_TRUE(IsSeen(field)) << field;
            for (const char* const other : {"HealthField", "VigorField", "RadarField", "ToolbarField", "ChatWindow1"})
                EXPECT_FALSE(meet(field, other)) << field << " covers " << other;
            // The window before may have been closed by this one or may stand beside it. Only one
            // that is still seen and overlaps is wrong.
            EXPECT_FALSE(before && IsSeen(before) && meet(before, field)) << before << " would lie below " << field;
            before = field;
        }
    }
    // The last size is the largest, so this also shows that the talk returns to the left after it
    // had to give way in the smaller ones.
    EXPECT_EQ(place("ChatWindow1").left, 8) << "there is room below the windows again";
}

TEST_F(PlayScreenTest, TheTalkGivesWayToMoreShortcuts) {
    // Both places are taken with a single row of shortcuts; all that follows is measured against
    // them.
    const platform::PixelRect bar = PlaceOf("ShortcutField"), talk = PlaceOf("ChatWindow1");
    // The option alone moves nothing: the player's listeners are told, and two frames let the bar
    // and then what depends on it settle.
    const auto show = [this](uint32_t rows) {
        weenie_call::SetShortcutRows(PlayerWeenie(), rows);
        TellPlayer(game_event::OptionsChanged);
        RunFrame();
        RunFrame();
    };
    show(2);
    // A second row makes the bar 40 higher at its top while its foot stays, and the talk rises by
    // the same 40.
    EXPECT_EQ(PlaceOf("ShortcutField"), (platform::PixelRect{bar.left, bar.top - 40, bar.right, bar.bottom}));
    EXPECT_EQ(PlaceOf("ChatWindow1"), talk - platform::Point(0, 40));
    show(4);
    // With four rows the talk still keeps its left edge as long as no side window is open.
    EXPECT_EQ(PlaceOf("ChatWindow1").left, talk.left) << "not before the player's own figure";
    for (const uint32_t each : {action::SKILLS, action::OPTIONS}) {
        Strike(each);
        RunFrame();
        // With the left window open the talk has to stand to the right of its panel instead.
        EXPECT_GE(PlaceOf("ChatWindow1").left, PlaceOf("LeftSidePanel").right) << "there is no room below it";
    }
    EXPECT_LE(PlaceOf("ChatWindow1").right, PlaceOf("RightSidePanel").left);
    Strike(action::SKILLS);
    Strike(action::OPTIONS);
    show(1);
    // With the windows shut and one row again it is back at the very same pixels, so giving way
    // does not count as a place that the player chose.
    EXPECT_EQ(PlaceOf("ChatWindow1"), talk);

    UIElement& first = Find("ChatWindow1");
    // He makes the first one 8 higher by hand. The second one must keep clear of that height and
    // not of the usual one.
    first.SetSize(first.GetWidth(), first.GetHeight() + 8);
    show(4);
    Strike(action::SKILLS);
    RunFrame();
    EXPECT_TRUE(Intersect(PlaceOf("ChatWindow1"), PlaceOf("ChatWindow2")).IsEmpty())
        << "he has made the first one larger";
    Strike(action::SKILLS);
    // From here on the place is his own, and even five rows do not push the talk away from it.
    first.MoveTo(100, 580);
    show(5);
    EXPECT_EQ(PlaceOf("ChatWindow1").Corner(), platform::Point(100, 580)) << "he wants it there";
}

// --- a story --------------------------------------------------------------------------------------------------------

gmSceneInfoList TwoPictures() {
    gmSceneInfo scene;
    scene.playable = 1;
    gmKeyframe frame;
    frame.duration = 2;
    frame.SetSubtitle(LiteralText(u"first"));
    scene.AddKeyframe(frame);
    // The frame is used again for the second picture; without Reset it would bring along whatever
    // the first one had set.
    frame.Reset();
    // This picture names no duration, yet it does not stay for good. It begins after 2 seconds,
    // and the test below finds it gone after 1 + 2 + 5.5 = 8.5.
    frame.duration = gmKeyframe::NoDuration;
    frame.SetSubtitle(LiteralText(u"second"));
    scene.AddKeyframe(frame);
    gmSceneInfoList scenes;
    scenes.Append(scene);
    return scenes;
}

TEST_F(PlayScreenTest, AStoryIsToldUntilItsEndOrHeHasEnough) {
    const auto told = [] {
        const UIElement* const field = UIManager::Get()->FindElement(UIName("StoryField1"));
        return field
                   ? std::string(field->FindDescendantById(UIName("TextField"))->AsText()->GetText().ToNarrow().Text())
                   : "nothing";
    };
    TellPlayer(game_event::ScenesShown, TwoPictures());
    Pass(1);
    // While the pictures are shown the world is switched off, and it has to come back by itself at
    // the end.
    EXPECT_FALSE(World().IsEnabled());
    EXPECT_EQ(told(), "first");
    Pass(2);
    EXPECT_EQ(told(), "second");
    Pass(5.5);
    EXPECT_EQ(told(), "nothing");
    EXPECT_TRUE(World().IsEnabled());

    Strike(action::SKILLS);
    TellPlayer(game_event::ScenesShown, TwoPictures());
    Pass(1);
    // The key is used up by the story: the window that was open before is still open after it.
    Strike(action::CANCEL);
    EXPECT_EQ(told(), "nothing");
    EXPECT_TRUE(IsSeen("SkillField"));

    // One that the server has him see goes on until the server ends it.
    Tell(game_event::StoryToggled, true, TwoPictures());
    Pass(1);
    // Here the same key does nothing, because the story was switched on by StoryToggled and waits
    // for the same event to end it.
    Strike(action::CANCEL);
    EXPECT_EQ(told(), "first");
    // The list is empty, since ending a story needs no pictures.
    Tell(game_event::StoryToggled, false, gmSceneInfoList());
    RunFrame();
    EXPECT_EQ(told(), "nothing");
    EXPECT_TRUE(World().IsEnabled());

    // Or until he has come to the end of his way.
    Tell(game_event::StoryToggled, true, TwoPictures());
    Pass(1);
    EXPECT_EQ(told(), "first");
    // Being moved does not end the story yet; it goes on until the land at the new place is ready,
    // which is told next.
    Tell(game_event::PlayerRelocated);
    Pass(1);
    EXPECT_EQ(told(), "first");
    Tell(game_event::LandReady);
    Pass(3);
    EXPECT_EQ(told(), "nothing");
    EXPECT_TRUE(World().IsEnabled());
}

// It comes before the land that is heard by it, and goes after it.
struct Ears {
    Ears() {
        // The variable has to be set before Init, which opens the sound. The file's name is ready
        // by then, since members are made before this body runs.
        platform::WriteEnvironment("PLATFORM_SOUND", file.c_str());
        EXPECT_TRUE(sound.Init());
    }
    ~Ears() {
        // Beside the sound file there is a second one with .txt added to the whole name; both are
        // removed.
        for (const char* const ending : {"", ".txt"})
            (void)platform::DeleteFile(file + ending);
    }

    // The number of the process keeps tests that run side by side from writing into the same file.
    const std::string file =
        platform::Format("%s/heard-%u.wav", platform::TemporaryFolder().c_str(), platform::CurrentProcessId());
    SoundSystem sound;
};

class HeardStory : protected Ears, public PlayTest {
protected:
    // What sounds at the end of that time.
    std::string Listen(int seconds) {
        // Time goes in quarters of a second, so Listen(2) makes 8 steps, and the sound is carried
        // along after each. One long step would leave no updates in between.
        for (int step = 0; step < 4 * seconds; step++) {
            Pass(0.25);
            sound.Update(World().GetViewPosition(), {});
        }
        std::string all;
        constexpr uint32_t MostHandles = 100;
        // Handles from 1 to 99 are looked at. A test that starts more voices than that would need
        // a higher bound.
        for (uint32_t handle = 1; handle < MostHandles; handle++) {
            const SoundVoice* const voice = sound.FindVoice(handle);
            const std::string told = voice ? voice->Describe().Text() : "";
            // Only a description that ends in a loudness counts as something that sounds; other
            // voices are left out.
            if (told.ends_with("dB")) all += told + '\n';
        }
        return all;
    }
};

TEST_F(HeardStory, IsHeardAloneUntilItEnds) {
    using testing::AllOf, testing::HasSubstr, testing::Not;
    // The engine starts only now, when the world that is to be heard already stands.
    ASSERT_TRUE(sound.StartEngine());
    EXPECT_THAT(Listen(2), HasSubstr("village.mif"));
    gmKeyframe frame;
    frame.duration = 3;
    frame.SetAudioTrackByName(u"lantern.mif");
    frame.SetVoiceTrackByName(u"bell.sif");
    gmSceneInfo scene;
    scene.playable = 1;
    scene.AddKeyframe(frame);
    gmSceneInfoList scenes;
    scenes.Append(scene);
    TellPlayer(game_event::ScenesShown, scenes);
    // After 2 of the picture's 3 seconds both of its tracks sound, and the village is silent.
    EXPECT_THAT(Listen(2), AllOf(HasSubstr("lantern.mif"), HasSubstr("bell.sif"), Not(HasSubstr("village.mif"))));
    // Another 5 seconds lead well past the end of the picture, so the land's own music must be
    // back.
    EXPECT_THAT(Listen(5), AllOf(HasSubstr("village.mif"), Not(HasSubstr("lantern.mif"))));
}

// --- whom he selects ------------------------------------------------------------------------------------------------

std::string Somebody(uint32_t id, int ahead, const char* kind = "guard") {
    return platform::Format(
        "0x10058 [ id [ 0x%X ] visual [ parent [ %s.vd ] ] physics [ instance_stamp [ 1 ] position [ "
        "\"0x110F002E [118 %d 44.6] 0 0 0 1\" ] ] weenie [ class [ %s.qualities ] ] ]\n",
        id, kind, 130 + ahead, kind);
}

TEST_F(PlayScreenTest, KeysGoThroughAllWhoAreNear) {
    // The larger of the two equally far ids is told first, so that the order found below cannot
    // come from the order of arrival.
    SayText(Somebody(0x5002, 4) + Somebody(0x5001, 4) + Somebody(0x5003, 12));
    Pass(0.2);
    const auto press = [this](uint32_t action) {
        Strike(action);
        return static_cast<uint64_t>(weenie_call::Selected(PlayerWeenie()));
    };
    constexpr uint64_t Guard = 0x100000007, Hen = 0x100000009;
    // One key for the nearest and four for the next give the five who are there, from near to far.
    std::vector<uint64_t> there{press(action::SELECT_NEAREST_BEING)};
    for (int i = 0; i < 4; i++)
        there.push_back(press(action::SELECT_NEXT_BEING));
    EXPECT_THAT(there, testing::ElementsAre(0x5001, 0x5002, Guard, Hen, 0x5003))
        << "of two equally far the smaller id first";
    // After the farthest one it begins again with the nearest.
    EXPECT_EQ(press(action::SELECT_NEXT_BEING), 0x5001u);
    std::vector<uint64_t> back;
    // From the nearest the first step back leads round to the farthest, and the fifth ends where
    // it began.
    for (int i = 0; i < 5; i++)
        back.push_back(press(action::SELECT_PREVIOUS_BEING));
    EXPECT_THAT(back, testing::ElementsAre(0x5003, Hen, Guard, 0x5002, 0x5001));
    EXPECT_EQ(press(action::CANCEL), 0u);
    // With nobody selected the way back begins at the farthest.
    EXPECT_EQ(press(action::SELECT_PREVIOUS_BEING), 0x5003u);

    SayText("0x100C2 [ header [ id [ 0x5003 ] instance_stamp [ 1 ] ] ]");
    Pass(0.5);
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), InstanceID::Null) << "he has gone";

    // Another foe takes the place of one who goes.
    SayText(Somebody(0x6001, 2, "crawler") + Somebody(0x6002, 9, "crawler"));
    Pass(0.2);
    EXPECT_EQ(press(action::SELECT_NEAREST_ENEMY), 0x6001u);
    SayText("0x100C2 [ header [ id [ 0x6001 ] instance_stamp [ 1 ] ] ]");
    Pass(0.5);
    // The nearest foe has gone, and the one who stood farther off is selected without any key.
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), InstanceID{0x6002});
}

// He may take another thing in hand before he has put the first one back.
TEST_F(PlayScreenTest, TheUsualCursorComesBackWhenHisHandIsEmpty) {
    const auto cursor = [] { return Find("ItemSelectionField").GetCursor(); };
    const UICursorImage usual = cursor();
    // It is told twice that he has something in hand. If the second time remembered the present
    // cursor as the usual one, the last line would get back the wrong one.
    for (int i = 0; i < 2; i++) {
        TellPlayer(game_event::UsageCursorChanged, true);
        EXPECT_NE(cursor(), usual);
    }
    // A single word that his hand is empty is enough, however often the other was told.
    TellPlayer(game_event::UsageCursorChanged, false);
    EXPECT_EQ(cursor(), usual);
}

// --- the connection -------------------------------------------------------------------------------------------------

TEST_F(PlayScreenTest, TheConnectionsGraphGrowsByDoublings) {
    // Below 8 the graph stays at nothing; 8 gives one pixel, and each doubling one more. 24 lies
    // halfway between 16 and 32 and so gives 2.5. The last rate is far too large and stops at 8,
    // half of the surface's 16.
    constexpr uint32_t Rates[] = {7, 8, 16, 24, 1'000'000'000};
    const RefHandle<Surface> surface = RenderDevice::CreateSurface();
    ASSERT_TRUE(surface->Create(5, 16, static_cast<uint32_t>(platform::PixelCode::A8R8G8B8), true));
    SurfaceRect picture(*surface);
    NetGraph graph;
    // The width is also the number of entries that are kept. Six are added, so the empty first one
    // leaves and each rate gets its own column.
    graph.SetWidth(5);
    graph.Add({});  // the oldest one leaves
    for (const uint32_t each : Rates)
        graph.Add({0, each});
    // The ground is black and only the last colour has green in it, so the green in a column
    // measures the rates alone.
    graph.Draw(picture, {{0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1}});
    std::vector<float> heights;
    for (int32_t x = 0; x < 5; x++) {
        heights.push_back(0);
        for (int32_t y = 0; y < 16; y++) {
            RGBAColor color;
            ASSERT_TRUE(picture.GetPixel(x, y, color));
            // Adding up the green counts a pixel that is half covered as 0.5, which is how a
            // height of 2.5 can be read from whole pixels.
            heights.back() += color.g;
        }
    }
    EXPECT_THAT(heights, testing::Pointwise(testing::FloatNear(0.01f), {0.0f, 1.0f, 2.0f, 2.5f, 8.0f}));
}

}  // namespace
