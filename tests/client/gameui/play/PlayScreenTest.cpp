// The play screen itself: how the player comes and goes, what he is asked, and what keys and clicks mean.

#include "client/gameui/play/TargetCycle.h"
#include "client/gameui/play/ToolbarPanel.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/ui/UITexts.h"
#include "core/ids/BoolProperties.h"
#include "core/ids/IntProperties.h"
#include "tests/client/gameui/play/PlayTest.h"

namespace {

class PlayScreenTest : public PlayTest {
protected:
    UIScreen& Screen() { return *Screens().GetCurrentScreen(); }
    template <class... Arguments>
    static void TellPlayer(const GameEvent<WeenieObject&, Arguments...>& event,
                           std::type_identity_t<Arguments>... told) {
        PlayerWeenie()->Events().Fire(event, *PlayerWeenie(), told...);
    }
    template <class... Arguments>
    static void Tell(const GameEvent<Arguments...>& event, std::type_identity_t<Arguments>... told) {
        GameEventRegistry::Get()->Fire(event, told...);
    }
};

TEST_F(PlayScreenTest, NothingHidesTheInterfaceWhileTheDeadAreAsked) {
    Strike(action::INTERFACE);
    EXPECT_FALSE(IsSeen("ToolbarField"));
    Strike(action::INTERFACE);
    EXPECT_TRUE(IsSeen("ToolbarField"));

    TellPlayer(game_event::DeathChanged, true);
    EXPECT_TRUE(IsSeen("ResurrectField"));
    EXPECT_FALSE(IsSeen("ToolbarField"));
    Strike(action::INTERFACE);
    EXPECT_FALSE(IsSeen("ToolbarField"));

    // Somebody would raise him. He does not want that, and is dead as before.
    TellPlayer(game_event::ResurrectionOffered, LiteralText(u"Käthe"));
    EXPECT_FALSE(IsSeen("ResurrectField"));
    Tell(game_event::PopupAnswered, 12345, true);
    EXPECT_TRUE(IsSeen("ConfirmationField"));
    PressButton("NoButton");
    RunFrame();
    EXPECT_TRUE(IsSeen("ResurrectField"));

    PressButton("ResurrectButton");
    RunFrame();
    EXPECT_FALSE(IsSeen("ResurrectField"));
    TellPlayer(game_event::DeathChanged, false);
    EXPECT_TRUE(IsSeen("ToolbarField"));
}

TEST_F(PlayScreenTest, MessagesAndQuestionsGoWithTheWorld) {
    for (int i = 0; i < 2; i++) {
        TellPlayer(game_event::MessageShown, LiteralText(u"It snows."), false);
        TellPlayer(game_event::ConfirmationAsked, InstanceID{7}, InstanceID{8}, 9, LiteralText(u"Really?"));
        EXPECT_EQ(TextOf("QuestionText"), "Really?");
        Strike(action::INTERFACE);
        EXPECT_TRUE(Screen().IsShown());
        Tell(game_event::LogOutWanted);
        Tell(game_event::LogOutWanted);
        RunFrame();
        EXPECT_FALSE(IsSeen("QuestionText"));
        RunFrame();
        EXPECT_FALSE(UIManager::Get()->FindElement(UIName("ToolbarField")));

        Screens().RequestScreen(UIName("credits"));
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

// --- the toolbar ----------------------------------------------------------------------------------------------------

class SideWindow final : public UIPanelController {
public:
    SideWindow(UIController& parent, UIName name)
        : UIPanelController(parent), field(UIManager::Get()->FindElement(name)) {
        SetActive(false);
    }
    void SetActive(bool on) override {
        UIPanelController::SetActive(on);
        field->SetVisible(IsShown());
    }

private:
    UILink<> field;
};
constexpr UIName Skills("SkillField"), Quests("QuestField"), Options("OptionField");

template <const UIName& name>
std::unique_ptr<UIPanelController> MakeWindow(UIController& parent, UIElement*) {
    return std::make_unique<SideWindow>(parent, name);
}

TEST_F(PlayScreenTest, OneWindowIsOpenOnEachSide) {
    constexpr const char* Hint = "ID_Toolbar_TT_Skill";
    static constexpr PanelRow rows[] = {
        {MakeWindow<Skills>, action::SKILLS, UIName("SkillButton"), Skills, Hint, PanelGroup::Left},
        {MakeWindow<Quests>, action::QUESTS, UIName("QuestButton"), Quests, Hint, PanelGroup::Left},
        {MakeWindow<Options>, action::OPTIONS, UIName("OptionButton"), Options, Hint, PanelGroup::Right},
    };
    const PanelTable table{{}, rows};
    struct Alone final : UIScreen {
        using UIScreen::UIScreen;
    };
    Screens().RegisterScreen(UIName("alone"), [this] { return std::make_unique<Alone>(Screens()); });
    Screens().RequestScreen(UIName("alone"));
    RunFrame();
    RunFrame();
    ToolbarPanel toolbar(Screen(), table.toolbar);
    const auto press = [this](uint32_t action) {
        UIManager::Get()->BroadcastMessage(ui_notice::ActionPressed, action);
    };
    const auto hint = [] { return Find("SkillButton").GetTooltipText().ToString().ToNarrow(); };

    const PString closed = hint();
    press(action::SKILLS);
    press(action::OPTIONS);
    EXPECT_TRUE(IsSeen("SkillField"));
    EXPECT_TRUE(IsSeen("OptionField"));
    EXPECT_NE(hint(), closed);
    press(action::QUESTS);
    EXPECT_FALSE(IsSeen("SkillField"));
    EXPECT_TRUE(IsSeen("QuestField"));
    EXPECT_TRUE(IsSeen("OptionField"));
    EXPECT_EQ(hint(), closed) << "it was closed by another one";
    toolbar.SetActive(false);
    press(action::SKILLS);
    EXPECT_FALSE(IsSeen("SkillField"));
}

// --- a story --------------------------------------------------------------------------------------------------------

gmSceneInfoList TwoPictures() {
    gmSceneInfo scene;
    scene.playable = 1;
    gmKeyframe frame;
    frame.duration = 2;
    frame.SetSubtitle(LiteralText(u"first"));
    scene.AddKeyframe(frame);
    frame.Reset();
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
    EXPECT_FALSE(World().IsEnabled());
    EXPECT_EQ(told(), "first");
    Pass(2);
    EXPECT_EQ(told(), "second");
    Pass(5.5);
    EXPECT_EQ(told(), "nothing");
    EXPECT_TRUE(World().IsEnabled());

    TellPlayer(game_event::ScenesShown, TwoPictures());
    Pass(1);
    Strike(action::CANCEL);
    EXPECT_EQ(told(), "nothing");

    // One that the server has him see goes on until the server ends it.
    Tell(game_event::StoryToggled, true, TwoPictures());
    Pass(1);
    Strike(action::CANCEL);
    EXPECT_EQ(told(), "first");
    Tell(game_event::StoryToggled, false, gmSceneInfoList());
    RunFrame();
    EXPECT_EQ(told(), "nothing");
    EXPECT_TRUE(World().IsEnabled());
}

}  // namespace
