// What is said, and how the player wants to have it: the windows for talk and the pages of options.

#include <set>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/company/ChatChannels.h"
#include "client/glue/GameScriptHost.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/scene/camera/CameraManager.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIMenu.h"
#include "client/ui/elements/UIText.h"
#include "core/config/BoolOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "tests/client/gameui/play/PlayTest.h"

namespace {

// Fires events, strikes keys and presses buttons, then compares what the talk windows and option
// pages show with what the player's options hold. Words go in through Hear and reach a log with
// the next frame, so a frame is run before a log is read. The option tests open a page, change an
// element and look at the value before and after it is applied, confirmed or refused. Listeners
// and services that live inside a test must be taken back before it ends. The last tests check
// command words in two languages and the splitting of a text into entries.
class TalkTest : public PlayTest {
protected:
    static void Hear(uint32_t channel, const wpstring& words) {
        PlayerWeenie()->Events().Fire(game_event::ChatArrived, *PlayerWeenie(), channel, LiteralText(words));
    }
    static UIText& TextIn(const char* window, const char* name) {
        return *UIManager::Get()->FindElement(UIName(window))->FindDescendantById(UIName(name))->AsText();
    }
    static std::string LogOf(const char* window) { return TextIn(window, "ChatLog").GetText().ToNarrow().Text(); }
    static std::string EntryOf(const char* window) { return TextIn(window, "ChatEntry").GetText().ToNarrow().Text(); }
};

TEST_F(TalkTest, EachWindowShowsItsChannels) {
    EXPECT_TRUE(IsSeen("ChatWindow1"));
    EXPECT_FALSE(IsSeen("ChatWindow2"));
    Hear(0x10, u"<b>one</b>");
    // The channel decides the window: 0x10 and 0x1 go to the first, 0x80000 to the second. The
    // second one collects its words while it stays closed.
    Hear(0x80000, u"two");
    Hear(0x1, u"three \n");
    EXPECT_EQ(LogOf("ChatWindow1"), "") << "words come with the next frame";
    RunFrame();
    // Entries are parted by one line break, and what they hold is kept as it came: the tags are
    // shown as letters, and the space and break at the end of the third remain.
    EXPECT_EQ(LogOf("ChatWindow1"), "<b>one</b>\nthree \n");
    EXPECT_EQ(LogOf("ChatWindow2"), "two");
    EXPECT_FALSE(IsSeen("ChatWindow2"));
    EXPECT_TRUE(IsSeen("SpewBoxMessage"));
    Hear(0x10000, u"come here");
    RunFrame();
    EXPECT_TRUE(IsSeen("ChatWindow3")) << "what fellows say opens its window";
    Pass(6);
    EXPECT_FALSE(IsSeen("SpewBoxMessage"));
}

TEST_F(TalkTest, TheWindowInUseStandsWhereItsLayoutSays) {
    Strike(action::CHAT_WINDOW_2);
    EXPECT_EQ(Find("ChatWindow2").GetIntProperty(UIName("zlevel_front")), 320);
    // The layout gives 320. Another number put in its place shows that the depth is read from the
    // property when the window comes into use, not taken from a constant.
    Find("ChatWindow2").SetIntProperty(UIName("zlevel_front"), 200);
    TextIn("ChatWindow2", "ChatEntry").Activate();
    EXPECT_EQ(Find("ChatWindow2").GetZ(), 200u);
    // A greater Z lies further back, so one more than 200 is just behind the window in use.
    EXPECT_EQ(Find("ChatWindow1").GetZ(), 201u) << "the others stand behind it";
}

TEST_F(TalkTest, WhoeverWritesInARoomSeesIt) {
    constexpr uint32_t General = 0x80000, Own = chat_channel::Entry;
    // The same channel without the added bit leaves the second window closed, as the first test
    // shows. With it the window opens, and the words still go to that window alone.
    Hear(General | Own, u"Anybody there?");
    RunFrame();
    EXPECT_TRUE(IsSeen("ChatWindow2"));
    EXPECT_EQ(LogOf("ChatWindow2"), "Anybody there?");
    for (const char* const other : {"ChatWindow1", "ChatWindow3"})
        EXPECT_EQ(LogOf(other), "") << other;
}

TEST_F(TalkTest, WhatWasOpenOpensAgain) {
    const UIElement& window = Find("ChatWindow2");
    UISaveLocations places;
    FourFloatRecord place;
    place.word = 1;
    // A place is found by the layout's ID and the window's ID together. Only the second window
    // gets one, so the third must stay closed.
    ASSERT_TRUE(places.Set(static_cast<uint32_t>(window.GetLayout()->GetID()), window.GetId(), place));
    weenie_call::SetWindowPlaces(PlayerWeenie(), places);
    // The event makes the windows look at their places, so these have to be set before it is
    // fired.
    PlayerWeenie()->Events().Fire(game_event::OptionsLoaded, *PlayerWeenie());
    RunFrame();
    EXPECT_TRUE(IsSeen("ChatWindow2"));
    EXPECT_FALSE(IsSeen("ChatWindow3"));
}

TEST_F(TalkTest, ALongEveningStaysBounded) {
    // Sixty thousand lines of 68 letters would come to about four million. The bound of 24000
    // leaves room for some 347 of them, each with its line break.
    for (int second = 0; second < 60; second++) {
        for (int i = 0; i < 1000; i++)
            Hear(0x10, u"Somebody says something of some length, as people do in the evening.");
        RunFrame(false);
    }
    EXPECT_LE(LogOf("ChatWindow1").size(), 24000u);
    Hear(0x10, u"the end");
    RunFrame(false);
    // What is cut goes from the front: the newest words are there whole, and on a line of their
    // own.
    EXPECT_TRUE(LogOf("ChatWindow1").ends_with("\nthe end"));
}

TEST_F(TalkTest, TheLabelOfAnEntryIsNeverSent) {
    Strike(action::CHAT_WINDOW_2);
    // The label is real text in the entry as long as nobody writes there. It goes when the entry
    // becomes active and returns when it is left, so reading the entry at the wrong moment would
    // take the label for words of the player.
    EXPECT_EQ(EntryOf("ChatWindow2"), "You write to: General");
    UIText& entry = TextIn("ChatWindow2", "ChatEntry");
    entry.Activate();
    EXPECT_EQ(EntryOf("ChatWindow2"), "");
    Strike(action::ACCEPT);
    EXPECT_EQ(EntryOf("ChatWindow2"), "You write to: General");
    // An empty entry sends nothing, or there would be an answer here as there is for "hello"
    // below.
    EXPECT_EQ(LogOf("ChatWindow1"), "");

    // Without a service there is an answer, too.
    entry.Activate();
    entry.SetTextString(u"hello");
    Strike(action::ACCEPT);
    RunFrame();
    // The words were typed in the second window, but the answer is written to the first. The entry
    // is emptied even though nothing could be sent.
    EXPECT_EQ(LogOf("ChatWindow1"), "The talk service is not there at present.");
    EXPECT_EQ(EntryOf("ChatWindow2"), "You write to: General");
}

TEST_F(TalkTest, KeysBeginCommands) {
    Strike(action::CHAT_COMMAND);
    EXPECT_EQ(EntryOf("ChatWindow1"), "/");
    // The key replaces the slash that already stands there; adding to it would give "//reply ".
    Strike(action::REPLY_KEY);
    EXPECT_EQ(EntryOf("ChatWindow1"), "/reply ");
    PlayerWeenie()->Events().Fire(game_event::TellBegun, *PlayerWeenie(), u"Eva");
    // The comma and the space end the name, so that the player can write his words right behind
    // them.
    EXPECT_EQ(EntryOf("ChatWindow1"), "/tell Eva, ");
    TextIn("ChatWindow1", "ChatEntry").SetTextString(u"/nonsense");
    Strike(action::ACCEPT);
    RunFrame();
    EXPECT_EQ(LogOf("ChatWindow1"), "There is no such command. /help lists all of them.");
}

// While a picture takes long, both keys come before the next one.
TEST_F(TalkTest, WhoeverLeavesTheEntryCanReturnAtOnce) {
    for (const uint32_t key : {action::CHAT, action::ACCEPT}) {
        TextIn("ChatWindow1", "ChatEntry").Activate();
        TextIn("ChatWindow1", "ChatEntry").SetTextString(u"hello");
        Press(action::CANCEL);
        // No frame is run between the two keys. The second must lead back into the entry with its
        // text untouched, even if it is ACCEPT, which would send the words of an active entry.
        Press(key);
        RunFrame();
        EXPECT_EQ(EntryOf("ChatWindow1"), "hello") << key;
        EXPECT_EQ(UIManager::Get()->GetActiveElement(), &TextIn("ChatWindow1", "ChatEntry")) << key;
    }
}

TEST_F(TalkTest, EscapeLeavesTheEntryAndNothingElse) {
    Strike(action::SKILLS);
    Strike(action::SELECT_NEAREST_BEING);
    const InstanceID selected = weenie_call::Selected(PlayerWeenie());
    // Without somebody selected, the comparison at the end would hold for nothing.
    EXPECT_NE(selected, InstanceID::Null);
    TextIn("ChatWindow1", "ChatEntry").Activate();
    TellPlayer(game_event::ConfirmationAsked, InstanceID{7}, InstanceID{8}, 9, LiteralText(u"Really?"));
    Pass(0.1);
    // The question came up while he was writing. The key takes him out of the entry and leaves the
    // question open, so one stroke does one thing.
    Strike(action::CANCEL);
    EXPECT_FALSE(TextIn("ChatWindow1", "ChatEntry").IsActive());
    EXPECT_TRUE(IsSeen("ConfirmationField"));
    // With the question out of the way, the second round checks that the same key spares the open
    // field and the selection.
    PressButton("YesButton");
    TextIn("ChatWindow1", "ChatEntry").Activate();
    Strike(action::CANCEL);
    EXPECT_TRUE(IsSeen("SkillField"));
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), selected);
}

TEST_F(TalkTest, WhatIsBeingTypedStandsBehindTheLinesThatWereSent) {
    // The result does not matter here; the lines are sent only to be found again with the arrow
    // keys.
    for (const char16_t* const line : {u"/one", u"/two"})
        (void)PlayerWeenie()->SubmitCommandLine(line);
    TextIn("ChatWindow1", "ChatEntry").Activate();
    TextIn("ChatWindow1", "ChatEntry").SetTextString(u"hel");
    std::string seen;
    // The text being typed is the last stop behind the newest line. DOWN stays on "hel", two UPs
    // go to "/two" and "/one", and the DOWNs come back over "/two" to "hel", where the last one
    // changes nothing.
    for (const uint32_t key : {action::DOWN, action::UP, action::UP, action::DOWN, action::DOWN, action::DOWN}) {
        Strike(key);
        seen += EntryOf("ChatWindow1") + " ";
    }
    EXPECT_EQ(seen, "hel /two /one /two hel hel ");

    // He may write on in what he has found, or elsewhere: nothing of it is lost either.
    Strike(action::UP);
    Strike(action::UP);
    // He stands on "/one" when he changes it. The changed text becomes the new last stop: UP leads
    // to "/two", the newest line sent, and DOWN back to "/one more". The sent "/one" is not
    // written over.
    TextIn("ChatWindow1", "ChatEntry").SetTextString(u"/one more");
    seen.clear();
    for (const uint32_t key : {action::UP, action::DOWN}) {
        Strike(key);
        seen += EntryOf("ChatWindow1") + " ";
    }
    EXPECT_EQ(seen, "/two /one more ");
}

TEST_F(TalkTest, OwnCommandsStandForWhatIsTypedOften) {
    WeenieObject& player = *PlayerWeenie();
    // The text is taken by value because ExpandMarkers changes it in place. It also returns true
    // if there was nothing to replace, as with ";inn" once that is removed.
    const auto expand = [&](wpstring text) {
        EXPECT_TRUE(player.ExpandMarkers(text));
        return std::string(text.ToNarrow().Text());
    };
    // The first line makes a command, the second has a name that is refused, and the third names
    // nothing and so lists what there is. All three count as done, because a refusal is told in
    // the log.
    for (const char16_t* const line : {u"/alias inn  Meet ;target at the \"inn", u"/alias in-n no", u"/alias ; "})
        EXPECT_EQ(player.SubmitCommandLine(line), CommandResult::Done);
    // The marker inside the command is kept when it is made and filled in only when it is used.
    // With nobody selected it becomes nothing, which leaves two spaces behind "Meet".
    EXPECT_EQ(expand(u"/tell Eva, ;inn"), "/tell Eva, Meet  at the \"inn") << "he has selected nobody";
    // A name without any text behind it takes the command away, and the semicolon before the name
    // may be written or not.
    EXPECT_EQ(player.SubmitCommandLine(u"/alias ;inn"), CommandResult::Done);
    EXPECT_EQ(expand(u";inn"), ";inn");
    RunFrame();
    EXPECT_EQ(LogOf("ChatWindow1"),
              ";inn stands for: Meet ;target at the \"inn\n"
              "Its name can have letters and digits alone.\n"
              ";inn stands for: Meet ;target at the \"inn\n"
              ";inn stands for nothing any more.");
}

TEST_F(TalkTest, OptionsHoldOnceTheyAreApplied) {
    Strike(action::OPTIONS);
    ASSERT_TRUE(IsSeen("OptionField"));
    Find("CharacterTab").SetState(ui_state::Open);
    RunFrame();
    ASSERT_TRUE(IsSeen("CharacterPage"));
    const auto isGhosted = [] { return Find("ApplyButton").GetProperty(ui_property::Ghosted); };
    EXPECT_TRUE(isGhosted());

    const auto rowsOf = [](UIElement& section) { return section.FindDescendantById(UIName("TreeList"))->AsListBox(); };
    for (const auto& [tab, list, hasHints] : {std::tuple("ClientTab", "ClientList", true),
                                              {"ChatTab", "ChatOptionsList", false},
                                              {"CharacterTab", "CharacterList", true}}) {
        Find(tab).SetState(ui_state::Open);
        for (int32_t i = 0; i < Find(list).AsListBox()->Count(); i++) {
            UIElement& section = *Find(list).AsListBox()->GetItem(i);
            UIElement* const header = section.FindDescendantById(UIName("TreeHeader"));
            // The message goes straight to the header, so a section can be opened even where the
            // mouse could not reach it.
            UIManager::Get()->SendElementMessage(header->GetId(), header, ui_message::MouseReleaseOn, 0);
            RunFrame();
            // Opening a section fills its elements with the present values. That must not count as
            // a change by the player, or he would be asked about it on leaving.
            EXPECT_TRUE(isGhosted()) << tab << " shows changes that nobody made, section " << i;
            for (int32_t row = 0; hasHints && row < rowsOf(section)->Count(); row++)
                EXPECT_TRUE(rowsOf(section)->GetItem(row)->GetProperty(ui_property::TooltipsOn)) << tab << i << row;
        }
    }

    UIElement* const row = rowsOf(*Find("CharacterList").AsListBox()->GetItem(0))->GetItem(0);
    ASSERT_TRUE(row) << "the section is open";
    UIElement* const box = row->FindDescendantById(UIName("CheckboxButton"));
    const auto selects = [] { return weenie_call::SelectsTargets(PlayerWeenie()); };
    const bool was = box->GetProperty(ui_property::Highlighted);
    box->SetBoolProperty(ui_property::Highlighted, !was);
    EXPECT_FALSE(isGhosted());
    EXPECT_EQ(selects(), was) << "it is only shown";
    PressButton("ApplyButton");
    EXPECT_EQ(selects(), !was);
    EXPECT_TRUE(isGhosted());

    // The radar's button switches an option, too, and the page reads them all.
    box->SetBoolProperty(ui_property::Highlighted, was);
    // The option holds !was by now, while the box shows was as a change not yet applied. Reading
    // all options again must not wipe out that change.
    TellPlayer(game_event::OptionSwitched);
    EXPECT_EQ(box->GetProperty(ui_property::Highlighted), was) << "he has not applied it yet";
    PressButton("DefaultButton");
    PressButton("RecallButton");
    PressButton("NoButton");
    EXPECT_FALSE(IsSeen("ConfirmationField")) << "one answer ends both questions";
    PressButton("RecallButton");
    // The question of the Recall button is still open when the page is closed. Both must end up as
    // one question, which a single No settles.
    Strike(action::OPTIONS);
    EXPECT_TRUE(IsSeen("ConfirmationField")) << "he is asked before it is lost";
    PressButton("NoButton");
    EXPECT_FALSE(IsSeen("ConfirmationField")) << "and only once";
    // The change that was not applied is dropped, and the box shows what was applied before.
    EXPECT_EQ(box->GetProperty(ui_property::Highlighted), !was);
}

TEST_F(TalkTest, TradeTalkIsUsuallySeen) {
    const auto seen = [] {
        GameplayOptionsProfile options;
        EXPECT_TRUE(weenie_call::GetOptions(PlayerWeenie(), options));
        return options.GetFilterMask(2);
    };
    const uint32_t atFirst = seen();
    EXPECT_TRUE(weenie_call::SetChannelFilter(PlayerWeenie(), 2, 0));
    Strike(action::OPTIONS);
    Find("ChatTab").SetState(ui_state::Open);
    RunFrame();
    PressButton("DefaultButton");
    PressButton("YesButton");
    // Yes is enough here: the usual values take hold without the Apply button. The filter was set
    // to 0 before, so it can only have come back through them.
    EXPECT_EQ(seen(), atFirst);
}

TEST_F(TalkTest, AnArrowMovesItsSliderByATenth) {
    Strike(action::OPTIONS);
    Find("CharacterTab").SetState(ui_state::Open);
    UIElement& section = *Find("CharacterList").AsListBox()->GetItem(0);
    UIElement* const header = section.FindDescendantById(UIName("TreeHeader"));
    UIManager::Get()->SendElementMessage(header->GetId(), header, ui_message::MouseReleaseOn, 0);
    // Click goes by the place on the screen, so the slider has to be scrolled into view first.
    Find("CharacterList").AsListBox()->ScrollToEnd();
    RunFrame();
    UIElement* const bar = section.FindDescendantById(UIName("SliderBar"));
    const auto moves = [&](const char* arrow) {
        const float before = bar->GetFloatProperty(UIName("x_position"));
        Click(section.FindDescendantById(UIName(arrow))->GetScreenPlace() + platform::Point{5, 5}, action::CLICK_LEFT);
        return bar->GetFloatProperty(UIName("x_position")) - before;
    };
    // Left comes first, so the bar must not start closer than a tenth to its left end. The step to
    // the right then brings it back.
    EXPECT_NEAR(moves("SliderLeft"), -0.1f, 0.001f);
    EXPECT_NEAR(moves("SliderRight"), 0.1f, 0.001f);
}

// He sees and hears what he is about to choose, and is back where he was when he does not.
TEST_F(TalkTest, TheGameFollowsASliderBeforeItIsApplied) {
    struct Follower final : PreferenceListener {
        void OnPreferencesChanged(const OptionList&) override {}
        // Keeps the last value that was announced, which can be one that has not been applied.
        void OnOptionAnnounced(const Option& option) override { followed = option.GetFloatValue(); }
        float followed = 0;
    } follower;
    const OptionRow& chosen = OptionNamed("TooltipDelay");
    ASSERT_TRUE(Preferences::GetInstance()->AddKeyListener(chosen.key, &follower));
    const float usual = Preferences::GetInstance()->FindOption(chosen.key)->GetFloatValue();
    const auto slide = [](int32_t section, int32_t row) {
        UIElement& opened = *Find("ClientList").AsListBox()->GetItem(section);
        UIElement* const header = opened.FindDescendantById(UIName("TreeHeader"));
        UIListBox* const rows = opened.FindDescendantById(UIName("TreeList"))->AsListBox();
        // Rows exist only while a section is open, and another release on an open one's header
        // could close it. So the header is used only if there are none yet.
        if (rows->Count() == 0)
            UIManager::Get()->SendElementMessage(header->GetId(), header, ui_message::MouseReleaseOn, 0);
        UIElement* const arrow = rows->GetItem(row)->FindDescendantById(UIName("SliderRight"));
        UIManager::Get()->SendElementMessage(arrow->GetId(), arrow, ui_message::MousePress, 0);
    };
    const auto away = [] { return CameraManager::Get()->Distance(); };
    const float before = away();
    Strike(action::OPTIONS);
    // Section and row are counted as they stand in the list: 2 and 1 lead to the camera's
    // distance, 7 and 1 to the option that the follower listens to. A section or row put in before
    // them moves these numbers.
    slide(2, 1);
    EXPECT_NEAR(away(), before + 1, 0.1f);
    slide(7, 1);
    EXPECT_NEAR(follower.followed, usual + 1, 0.01f);
    Strike(action::OPTIONS);
    PressButton("NoButton");
    // Refusing takes back both sliders at once, and exactly, not just to within the step's
    // tolerance.
    EXPECT_EQ(away(), before);
    EXPECT_EQ(follower.followed, usual);

    slide(7, 1);
    // Here nobody answers a question. Leaving for another screen has to take back the announced
    // value by itself.
    Screens().RequestScreen(UIName("credits"));
    RunFrame();
    EXPECT_EQ(follower.followed, usual) << "he has left the land";
    // The follower lives in this function, so the preferences must let go of it before it ends.
    Preferences::GetInstance()->RemoveKeyListener(chosen.key);
}

TEST_F(TalkTest, APictureThatIsNotSeenGoesBack) {
    struct Display final : PreferenceListener {
        void OnPreferencesChanged(const OptionList&) override {}
    } display;
    // The number of the process keeps runs at the same time from writing to one another's file.
    const std::string file =
        platform::Format("%s/seen-%u.ini", platform::TemporaryFolder().c_str(), platform::CurrentProcessId());
    ASSERT_TRUE(Preferences::GetInstance()->SetFilePath(file.c_str()));
    Strike(action::OPTIONS);
    BoolOption fullScreen{OptionNamed("FullScreen")};
    Preferences::GetInstance()->AddKeyListener(fullScreen.Key(), &display);
    const bool was = fullScreen.GetValue();
    UIElement& section = *Find("ClientList").AsListBox()->GetItem(0);
    // Expects the option to be at its first value when it is called, since it checks for the
    // opposite after applying. The second call relies on the No before it having put the value
    // back.
    const auto toggle = [&] {
        UIElement* const header = section.FindDescendantById(UIName("TreeHeader"));
        if (section.FindDescendantById(UIName("TreeList"))->AsListBox()->Count() == 0)
            UIManager::Get()->SendElementMessage(header->GetId(), header, ui_message::MouseReleaseOn, 0);
        UIElement* const box = section.FindDescendantById(UIName("CheckboxButton"));
        box->SetBoolProperty(ui_property::Highlighted, !box->GetProperty(ui_property::Highlighted));
        PressButton("ApplyButton");
        RunFrame();
        EXPECT_EQ(fullScreen.GetValue(), !was) << "it can be seen";
    };
    toggle();
    PressButton("NoButton");  // which it also says by itself
    EXPECT_EQ(fullScreen.GetValue(), was);
    toggle();
    PressButton("YesButton");
    EXPECT_EQ(fullScreen.GetValue(), !was);

    // Somebody changes it by a key: nothing is left to apply.
    fullScreen.SetValue(was);
    // The value has changed without the page. It must take over the new one, or its own old one
    // would look like a change waiting to be applied.
    Preferences::GetInstance()->AnnounceOption(fullScreen);
    EXPECT_TRUE(Find("ApplyButton").GetProperty(ui_property::Ghosted));
    Strike(action::OPTIONS);
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    Preferences::GetInstance()->RemoveKeyListener(fullScreen.Key());
    // That there is a file to delete shows that the confirmed value was written.
    EXPECT_TRUE(platform::DeleteFile(file)) << "what he has seen is kept";
}

TEST_F(TalkTest, HelpIsCalledWithAllThatItNeeds) {
    struct Keepers final : Presence {
        uint32_t CallForHelp(uint32_t number, const wpstring& user, const wpstring& text) override {
            told = platform::Format("%x %s: %s", number, user.ToNarrow().Text(), text.ToNarrow().Text());
            // The result is what the page goes by: false stands for a call that nobody took, and
            // the test switches it later.
            return isThere;
        }
        std::string told;
        bool isThere = false;
    } keepers;
    // The services are shared by the whole host and hold a bare pointer to this local object,
    // which is why it is set to null again further down.
    GameScriptHost::Services().presence = &keepers;
    Strike(action::OPTIONS);
    Find("AssistanceTab").SetState(ui_state::Open);
    RunFrame();
    EXPECT_TRUE(IsSeen("AssistancePage"));
    EXPECT_EQ(TextOf("CallTypeSelection"), "What is it about?");
    const auto isGhosted = [] { return Find("AssistanceSendButton").GetProperty(ui_property::Ghosted); };
    EXPECT_TRUE(isGhosted());
    dynamic_cast<UIMenu&>(Find("CallTypeMenu")).SelectIndex(8);
    EXPECT_FALSE(isGhosted());
    const auto send = [this] {
        PressButton("AssistanceSendButton");
        RunFrame();
        const bool hasFailed = IsSeen("MessageField");
        // The message has to be closed, so that the next attempt starts from a free page and does
        // not find the old message.
        if (hasFailed) PressButton("OkButton");
        return !hasFailed;
    };
    EXPECT_FALSE(send()) << "about whom?";
    Find("AbuserNameEntryText").AsText()->SetTextString(u"Bo");
    EXPECT_FALSE(send()) << "what has he done?";
    Find("AssistanceDescriptionEntryText").AsText()->SetTextString(u"he shouts");
    // Two attempts have failed so far, and neither has reached the service: name and description
    // are checked before the call.
    EXPECT_EQ(keepers.told, "");
    EXPECT_FALSE(send()) << "nobody hears";
    // This time the call was made with everything in it and still counts as failed, so the page
    // keeps the words for another attempt.
    EXPECT_EQ(keepers.told, "e000 Bo: he shouts");
    EXPECT_EQ(TextOf("AbuserNameEntryText"), "Bo") << "what he wrote is not lost";
    keepers.isThere = true;
    EXPECT_TRUE(send());
    EXPECT_EQ(TextOf("AssistanceDescriptionEntryText"), "");
    EXPECT_TRUE(isGhosted());
    GameScriptHost::Services().presence = nullptr;

    Find("AssistanceDescriptionEntryText").Activate();
    // The offer brings up its question but must not take the keys away from an entry in which
    // somebody is writing.
    TellPlayer(game_event::FellowshipOffered, InstanceID::Null, 0u, wpstring(u"The Lamplighters"));
    EXPECT_TRUE(IsSeen("ConfirmationField"));
    EXPECT_TRUE(Find("AssistanceDescriptionEntryText").IsActive()) << "he writes on";
}

// Whatever stands after a slash means one thing.
class CommandWordsTest : public PlayTest, public testing::WithParamInterface<uint32_t> {
protected:
    void SetUp() override {
        // The data folder has to be known before the game opens. This replaces the SetUp of the
        // parent, so that the game can be opened in the language of the parameter.
        platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
        ASSERT_TRUE(Open({1024, 768}, GetParam()));
    }
};

TEST_P(CommandWordsTest, NoTwoCommandsShareOne) {
    // One set serves all commands of a language, so a word fails the test whether another command
    // has it or the same one lists it twice. Each language begins with an empty set and may share
    // words with the other.
    std::set<std::string> known;
    for (const char* const command :
         {"ID_Say", "ID_Tell", "ID_Reply", "ID_Emote", "ID_FellowshipChat", "ID_AllegianceChat", "ID_FactionChat",
          "ID_GeneralChannelChat", "ID_TradeChannelChat", "ID_RegionChannelChat", "ID_FriendCommand",
          "ID_UnfriendCommand", "ID_FriendsCommand", "ID_IgnoreCommand", "ID_HeedCommand", "ID_AssistCommand",
          "ID_HelpCommand", "ID_AliasCommand"}) {
        const std::vector<wpstring> words = AddTokenizedEntries(InterfaceText(command).ToString(), u";:,");
        EXPECT_FALSE(words.empty()) << command;
        for (const wpstring& each : words)
            EXPECT_TRUE(known.insert(each.ToNarrow().Text()).second) << command << ": " << each.ToNarrow().Text();
    }
}
INSTANTIATE_TEST_SUITE_P(Languages, CommandWordsTest, testing::Values(language::English, language::German));

TEST(TokenizedEntries, AreWhatStandsBetween) {
    // Separators at the start, at the end or next to one another give no empty entries: five
    // pieces would lie between the four signs, and only the two with letters remain.
    EXPECT_EQ(AddTokenizedEntries(u";one;:two,", u";:,"), (std::vector<wpstring>{u"one", u"two"}));
    EXPECT_TRUE(AddTokenizedEntries(u"", u";").empty());
}

}  // namespace
