// The player's map, his journal, what he knows, and what he looks at.

#include "client/gameui/journal/MapView.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/qualities/records/Adaptors.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/qualities/records/gmQuestInfo.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UITree.h"
#include "tests/client/gameui/play/OwnScripts.h"
#include "tests/client/gameui/play/PlayTest.h"

namespace {

// Plays the map, the journal, the examination window and the skill trees as a player would, and
// then reads back what can be seen. A test opens a panel with an action, presses elements by
// message or click, and tells the player of game events or script messages. It checks the outcome
// through visible elements, their texts, states and places. Copies of a template share one id, so
// the helpers gather them by walking a window. Elements found that way belong to the interface, so
// they are looked up again once something has changed.
class JournalTest : public PlayTest {
protected:
    static UIListBox& List(const char* name) { return *Find(name).AsListBox(); }
    // As a click does.
    static void Send(UIElement& element, const char* message, uintptr_t data = 0) {
        UIManager::Get()->SendElementMessage(element.GetId(), &element, UIName(message), data);
    }
    // Walks down from the window, parents before children. A hidden element is left out together
    // with what lies below it, so a visible child of a hidden parent does not count. The order is
    // that of the tree and not that of the screen, which is why tests that care about places sort
    // the result.
    static std::vector<UIElement*> SeenOf(const char* name, const char* window = "NavigationField") {
        std::vector<UIElement*> seen;
        // The function calls itself by name, so it needs a declared type; auto would not compile
        // here.
        const std::function<void(UIElement&)> look = [&](UIElement& element) {
            if (!element.IsVisible()) return;
            if (element.GetId() == UIName(name)) seen.push_back(&element);
            for (UIElement* const child : element.GetChildren())
                look(*child);
        };
        look(Find(window));
        return seen;
    }
};

// --- the map --------------------------------------------------------------------------------------------------------

using MapTest = JournalTest;

TEST_F(MapTest, ShowsWhatLiesInTheWorldAndNothingElse) {
    const platform::Size size{304, 304};
    const int32_t last = LandDefs::GridWidth() - 1;
    // The first and the last cell are taken as middles too, because there the view has to be
    // pushed back into the world and still hold the cell that was asked for.
    for (const int32_t middle : {0, 64, 136, last}) {
        const MapView view = MapView::Near(middle, middle, size);
        EXPECT_GE(view.x, 0);
        EXPECT_LE(view.x + view.columns - 1, last);
        EXPECT_TRUE(view.HasCell(middle, middle));
        // From cell to pixel and back must give the same cell at the left edge, 40 cells further
        // in and at the right edge.
        for (const int32_t cell : {view.x, view.x + 40, view.x + view.columns - 1}) {
            platform::Point pixel;
            int32_t x = 0, y = 0;
            ASSERT_TRUE(view.PixelOf(cell, view.y, pixel));
            ASSERT_TRUE(view.CellAt(pixel, x, y)) << pixel.x << " " << pixel.y;
            EXPECT_EQ(x, cell);
            EXPECT_EQ(y, view.y);
        }
        int32_t x, y;
        // Pixels run from 0 to 303, so 304 is the first one outside.
        EXPECT_FALSE(view.CellAt({304, 0}, x, y));
    }
}

TEST_F(MapTest, LaysFourSheetsSideBySide) {
    Strike(action::NAVIGATION);
    EXPECT_TRUE(IsSeen("MapField"));
    EXPECT_TRUE(SeenOf("MarkerTemplate").empty());
    // A click on the middle of the world.
    const platform::Point middle = Find("MapField").GetScreenPlace() + platform::Point{152, 152};
    Click(middle, action::CLICK_LEFT);
    RunFrame();
    EXPECT_FALSE(IsSeen("MapField"));
    std::vector<UIElement*> sheets = SeenOf("DetailMapTemplate");
    ASSERT_EQ(sheets.size(), 4u);
    // Sorting by Y and then by X gives north-west, north-east, south-west, south-east, however the
    // sheets are ordered in the tree. Index 0 and index 3 are therefore opposite corners.
    std::ranges::sort(sheets, {}, [](const UIElement* each) { return std::pair(each->GetY(), each->GetX()); });
    // They meet in one point, and leave no gap.
    const platform::PixelRect &northWest = sheets[0]->Area(), &southEast = sheets[3]->Area();
    for (const UIElement* const each : sheets)
        EXPECT_TRUE(each->GetImage()) << each->GetImage().Id();
    // The absolute difference treats a gap and an overlap alike; up to two pixels of either are
    // allowed.
    EXPECT_LE(std::abs(northWest.right - southEast.left), 2);
    EXPECT_LE(std::abs(northWest.bottom - southEast.top), 2);
    EXPECT_GE(SeenOf("MarkerTemplate").size(), 8u);

    Click(middle, action::CLICK_RIGHT);
    RunFrame();
    EXPECT_TRUE(IsSeen("MapField"));
    EXPECT_TRUE(SeenOf("MarkerTemplate").empty());

    // What the game marks is seen from afar, and leads there.
    const UIElement& self = Find("PlayerMarker");
    TellPlayer(game_event::MarkerAdded, 7, InstanceID{1}, PlayerWeenie()->GetWorldObject()->GetPosition().cellId,
               self.GetImage().Id(), LiteralText(u"Here"));
    ASSERT_EQ(SeenOf("MarkerTemplate").size(), 1u);
    // The vector is gone after this line, but the element is not, for the vector holds mere
    // pointers.
    const UIElement& mark = *SeenOf("MarkerTemplate").front();
    EXPECT_EQ(mark.GetWidth(), self.GetImage().Width()) << "nothing of its picture is cut off";
    Click(mark.GetScreenPlace() + platform::Point{mark.GetWidth() / 2, mark.GetHeight() / 2}, action::CLICK_LEFT);
    RunFrame();
    EXPECT_FALSE(IsSeen("MapField"));
}

TEST_F(MapTest, FollowsThePlayerAndKeepsFewMarkers) {
    Strike(action::NAVIGATION);
    const uint32_t here = PlayerWeenie()->GetWorldObject()->GetPosition().cellId;
    Send(Find("PlayerMarker"), "mouse_press_top", action::CLICK_LEFT);
    // The notes that the map shows by itself are the base for the counts below; what the test
    // marks comes on top.
    const size_t notes = SeenOf("MarkerTemplate").size();

    int32_t x, y;
    ASSERT_TRUE(LandDefs::GetGlobalCellXY(here, x, y));
    const auto mark = [&](uint64_t who, uint32_t kind, int32_t east) {
        TellPlayer(game_event::MarkerAdded, kind, InstanceID{who}, LandDefs::CellIdFromGlobalXY(x + east, y), 0,
                   LiteralText(u"Here"));
    };
    // The id follows from the offset: add(7, 3) speaks of 103. Two different offsets are thus two
    // different beings, and mark() with the same id moves one of them.
    const auto add = [&](uint32_t kind, int32_t east) { mark(static_cast<uint64_t>(100 + east), kind, east); };
    add(3, 5);  // the notes' own kind
    EXPECT_EQ(SeenOf("MarkerTemplate").size(), notes);
    // The offsets run from -20 to 24 in steps of 4, which makes twelve, and 21 then falls right
    // beside 20. Of these thirteen, ten are expected to be seen besides the notes.
    for (int32_t i = 0; i < 12; i++)
        add(7, 4 * i - 20);
    add(7, 21);  // beside another
    EXPECT_EQ(SeenOf("MarkerTemplate").size(), notes + 10);
    // Clearing goes by kind: what was marked with 7 disappears, and the notes stay.
    TellPlayer(game_event::MarkersCleared, 7);
    // Cells 2 and 3 touch, so one of the two gives way, while 0 lies two cells from 2 and is left
    // alone. Three are told and two are seen.
    for (const int32_t east : {0, 2, 3})
        add(7, east);
    EXPECT_EQ(SeenOf("MarkerTemplate").size(), notes + 2) << "the second would hide the first";
    // 103 is the one that stood at 3. At 1 it touches both 0 and 2, so neither of them may remain
    // beside it, and its old place must be empty as well.
    mark(103, 7, 1);
    EXPECT_EQ(SeenOf("MarkerTemplate").size(), notes + 1) << "he has gone there, and is no more where he was";
    TellPlayer(game_event::MarkersCleared, 7);
    EXPECT_EQ(SeenOf("MarkerTemplate").size(), notes);

    // The large map shows him where he stands (client/gameui/journal/OverviewMapPanel.h), and what is marked nearby.
    PressButton("Region1Button");
    const auto seen = [] { return SeenOf("MarkerTemplate", "OverviewMap"); };
    // The marks were cleared just before, so the one marker left here is the player himself.
    ASSERT_EQ(seen().size(), 1u);
    // Adding 9 moves the measured point from the corner of the marker into its picture, and 8
    // pixels either way are accepted.
    EXPECT_NEAR(seen()[0]->GetX() + 9, 283, 8);
    EXPECT_NEAR(seen()[0]->GetY() + 9, 184, 8);
    // One mark lies 4 cells to the east and the other 400. The count rises from 1 to 2, so the
    // distant one is left out.
    add(7, 4);
    add(7, 400);
    EXPECT_EQ(seen().size(), 2u);
    PressButton("OverviewMapCloseButton");

    UIElement& lock = Find("LockPositionButton");
    EXPECT_TRUE(IsSeen("NavigateLeftButton"));
    // The button is switched on by hand before it is pressed, so that the press finds it in that
    // state; the arrow must then be gone.
    lock.SetBoolProperty(ui_property::Highlighted, true);
    PressButton("LockPositionButton");
    EXPECT_FALSE(IsSeen("NavigateLeftButton"));
}

TEST_F(MapTest, WhatIsToldOfASignGoesWithIt) {
    Strike(action::NAVIGATION);
    Send(Find("PlayerMarker"), "mouse_press_top", action::CLICK_LEFT);
    const std::vector<UIElement*> notes = SeenOf("MarkerTemplate");
    int32_t x, y;
    ASSERT_TRUE(LandDefs::GetGlobalCellXY(PlayerWeenie()->GetWorldObject()->GetPosition().cellId, x, y));
    // The id is 1 in both calls, so the second call moves the sign and does not add another.
    const auto mark = [&](int32_t east) {
        TellPlayer(game_event::MarkerAdded, 7, InstanceID{1}, LandDefs::CellIdFromGlobalXY(x + east, y), 0,
                   LiteralText(u"Bo"));
    };
    mark(5);
    for (UIElement* const each : SeenOf("MarkerTemplate")) {
        // The new sign is the one whose address is not among the notes seen before. That works as
        // long as the notes keep their elements when a marker is added.
        if (std::ranges::find(notes, each) == notes.end()) Send(*each, "mouse_press_top", action::CLICK_LEFT);
    }
    const std::string before = TextOf("NoteText");
    EXPECT_THAT(before, testing::StartsWith("Bo"));
    // The sign stays chosen while it moves: its text still begins with the name but has changed,
    // without another click.
    mark(20);
    EXPECT_THAT(TextOf("NoteText"), testing::AllOf(testing::StartsWith("Bo"), testing::Ne(before)));
    // The sign is named by its kind and its id. With it goes the text, though nothing else was
    // chosen.
    TellPlayer(game_event::MarkerRemoved, 7, InstanceID{1});
    EXPECT_EQ(TextOf("NoteText"), "");
}

TEST_F(MapTest, ShowsWhereFellowsAreWhileHeWantsIt) {
    Strike(action::NAVIGATION);
    int32_t x, y;
    ASSERT_TRUE(LandDefs::GetGlobalCellXY(PlayerWeenie()->GetWorldObject()->GetPosition().cellId, x, y));
    // Sends the place of a fellow as a script message and returns how many markers are then seen.
    // The detailed map is not open here, so there are no notes to subtract.
    const auto tell = [&](const char* name, int id, int32_t east) {
        SayText(
            platform::Format("0x10066 [ function [ 0x007F0050 ] arguments [ said [ id [ %d ] name [ \"%s\" ] "
                             "1 9 9 9 9 %u ] 0x0603 ] ]",
                             id, name, LandDefs::CellIdFromGlobalXY(x + east, y)));
        return SeenOf("MarkerTemplate").size();
    };
    TellPlayer(game_event::FellowshipChanged, FellowshipAdaptor());
    EXPECT_EQ(tell("Bo", 2, 20), 1u);
    EXPECT_EQ(tell("Cy", 3, 40), 2u);
    // Bo comes with id 2 again, so his marker is moved and the count stays at 2.
    EXPECT_EQ(tell("Bo", 2, 30), 2u) << "he has only moved";
    // Switched off, the map shows 0 markers; switched on again, it shows both, though nobody has
    // told the places anew. They must therefore be kept while they are hidden.
    for (const bool isWanted : {false, true}) {
        weenie_call::SetShowsFellowsOnMap(PlayerWeenie(), isWanted);
        TellPlayer(game_event::OptionsChanged);
        EXPECT_EQ(SeenOf("MarkerTemplate").size(), isWanted ? 2u : 0u);
    }
    // This message carries just an id. Bo goes, and Cy is left.
    SayText("0x10066 [ function [ 0x007F0050 ] arguments [ said [ id [ 2 ] ] 0x0604 ] ]");
    EXPECT_EQ(SeenOf("MarkerTemplate").size(), 1u);
}

// --- the journal ----------------------------------------------------------------------------------------------------

gmQuestInfo Quest(uint32_t id, uint32_t status, double time, bool canBeCancelled = false) {
    gmQuestInfo quest;
    quest.questId = id;
    quest.status = status;
    quest.bestowalTime = time;
    quest.canBeCancelled = canBeCancelled;
    // The quests share one name, so the tests tell them apart by id alone.
    quest.name = LiteralText(u"Q");
    return quest;
}

TEST_F(JournalTest, QuestsStandInTheirOrderAndMoveWhenTheyAreOver) {
    enum : uint32_t { Changed = 0x40000001, Added = 0x40000003, Removed = 0x40000004 };
    // Reads the ids from top to bottom. Rows made from another template are passed over, so they
    // do not disturb the expected order.
    const auto ids = [](const char* list) {
        std::vector<int32_t> found;
        for (int32_t i = 0; i < List(list).Count(); i++) {
            const UIElement& item = *List(list).GetItem(i);
            if (item.GetId() == UIName("QuestTemplate")) found.push_back(item.GetIntProperty(UIName("QuestIDToken")));
        }
        return found;
    };
    // The latest comes first: times 10, 30, 20 and 20 give 2, 3, 4, 1. Quests 3 and 4 have the
    // same time and stay in the order in which they came.
    for (const auto& [id, time] : {std::pair(1u, 10.0), {2u, 30.0}, {3u, 20.0}, {4u, 20.0}})
        TellPlayer(game_event::QuestChanged, Added, Quest(id, gmQuestInfo::InProgress, time, id == 1));
    RunFrame();
    EXPECT_THAT(ids("UnderwayQuestListBox"), testing::ElementsAre(2, 3, 4, 1));
    // The journal is still closed, so its button points out the news; opening the journal takes
    // that back.
    EXPECT_EQ(Find("QuestButton").GetStateId(), UIName("changed"));

    Strike(action::QUESTS);
    EXPECT_EQ(Find("QuestButton").GetStateId(), UIName("unchanged"));
    TellPlayer(game_event::QuestChanged, Changed, Quest(3, gmQuestInfo::Completed, 20));
    RunFrame();
    EXPECT_THAT(ids("UnderwayQuestListBox"), testing::ElementsAre(2, 4, 1));
    EXPECT_THAT(ids("FinishedQuestListBox"), testing::ElementsAre(3));
    EXPECT_EQ(Find("QuestButton").GetStateId(), UIName("unchanged")) << "he sees it himself";
    TellPlayer(game_event::QuestChanged, Changed, Quest(3, gmQuestInfo::InProgress, 20));
    RunFrame();
    // Quest 3 returns with its old time of 20 but now stands behind 4, because among equal times
    // the one put in last comes last.
    EXPECT_THAT(ids("UnderwayQuestListBox"), testing::ElementsAre(2, 4, 3, 1));
    EXPECT_TRUE(ids("FinishedQuestListBox").empty());

    // The one that can be given up has a button for it while it is open.
    Send(*List("UnderwayQuestListBox").GetItem(List("UnderwayQuestListBox").Count() - 1), "mouse_release_on");
    RunFrame();
    // The row just chosen is the last one, quest 1: it is the oldest, and the one that was made
    // with canBeCancelled.
    PressButton("QuestCancelButton");
    EXPECT_TRUE(IsSeen("QuestionText"));
    // The quest is taken away while the question about it is still open. The answer then concerns
    // a quest that is no longer there, and the other three must stay as they are.
    TellPlayer(game_event::QuestChanged, Removed, Quest(1, 0, 0));
    PressButton("YesButton");
    RunFrame();
    EXPECT_THAT(ids("UnderwayQuestListBox"), testing::ElementsAre(2, 4, 3));
}

// --- examinations ---------------------------------------------------------------------------------------------------

TEST_F(JournalTest, ExaminationsFlowAsWordsDo) {
    weenie_call::SetExaminesOnOnePage(PlayerWeenie(), true);
    TellPlayer(game_event::OptionsChanged);
    GameEventRegistry::Get()->Fire(game_event::ExaminationWanted);
    ASSERT_TRUE(IsSeen("ExaminationListBox"));
    ExaminationProfile answer;
    // The parts share one element kind and section 0x1, so their places depend on their length and
    // on the break and the space between them.
    const uint32_t text = ExaminationProperty::UsualElement;
    answer.AddText(LiteralText(u"short"), text, 0x1);
    answer.AddInt(7, text, 0x1);
    answer.AddText(LiteralText(u"far too many words for what is left of this line, and of the next one"), text, 0x1);
    answer.AddBreak(0x1);
    answer.AddSpace(2, 0x1);
    answer.AddText(LiteralText(u"indented"), text, 0x1);
    // The parts carry 0x1 and the request asks for 0x10, yet four elements are expected below: on
    // a single page the mask hides nothing.
    answer.request.sectionMask = 0x10;  // nothing of what there is
    TellPlayer(game_event::ExaminationAnswered, answer);

    ASSERT_EQ(List("ExaminationListBox").Count(), 1);
    const UIElement& page = *List("ExaminationListBox").GetItem(0);
    std::vector<UIElement*> words = page.GetChildren();
    // Two texts, the number and the indented text make four. The break and the space move what
    // follows and have no element of their own.
    ASSERT_EQ(words.size(), 4u);
    std::ranges::sort(words, {}, [](const UIElement* each) { return std::pair(each->GetY(), each->GetX()); });
    EXPECT_EQ(words[0]->GetY(), words[1]->GetY());
    // The number begins exactly where "short" ends.
    EXPECT_EQ(words[0]->GetX() + words[0]->GetWidth(), words[1]->GetX());
    EXPECT_GT(words[2]->GetY(), words[1]->GetY());
    // The long text does not fit behind the number, so it starts a line of its own at the left
    // edge and wraps there.
    EXPECT_EQ(words[2]->GetX(), 0);
    EXPECT_GT(words[2]->GetHeight(), words[1]->GetHeight()) << "it goes on below";
    EXPECT_GE(words[3]->GetY(), words[2]->GetY() + words[2]->GetHeight());
    // AddSpace(2) leads to 32, which is 16 pixels a step.
    EXPECT_EQ(words[3]->GetX(), 32);
    // A lower page would cut off its last line.
    EXPECT_GE(page.GetHeight(), words[3]->GetY() + words[3]->GetHeight());
}

// --- skills ---------------------------------------------------------------------------------------------------------

class SkillTest : public JournalTest {
protected:
    void SetUp() override {
        JournalTest::SetUp();
        Strike(action::SKILLS);
    }
    // Null means that the tree now shown has no such node, so this serves as a test of presence
    // too. Ids with the top bit set are compared as negative numbers: 0x80000004 is -2147483644 as
    // int32_t, which is why the cast is needed.
    static UIElement* Node(uint32_t id) {
        for (UIElement* const icon : SeenOf("SkillNodeIcon", "SkillField")) {
            if (icon->GetIntProperty(UIName("Token_ShortcutData")) == static_cast<int32_t>(id)) return icon;
        }
        return nullptr;
    }
};

TEST_F(SkillTest, TheWayBackLeadsThroughTheTreesThatHeCameFrom) {
    constexpr uint32_t Sword = 1, Herbs = 8, Run = 9, Travel = 0x80000004, Back = 0x8000004B;
    EXPECT_TRUE(Node(Sword)) << "there is a tree from the beginning";
    EXPECT_FALSE(IsSeen("ExaminationField"));
    Send(Find("NoncombatButton"), "mouse_press");
    ASSERT_TRUE(Node(Travel));
    EXPECT_FALSE(Node(Sword));
    EXPECT_TRUE(IsSeen("skill_leads_on"));
    Send(*Node(Travel), "mouse_press_top", action::CLICK_LEFT);
    EXPECT_TRUE(Node(Run));
    // The node is dereferenced below, so the test has to stop here if it is missing.
    ASSERT_TRUE(Node(Back));
    EXPECT_TRUE(IsSeen("skill_leads_back"));
    Send(*Node(Back), "mouse_press_top", action::CLICK_LEFT);
    // Back leads to the noncombat tree, from which he set out, and not to the tree with the sword
    // that was open at the beginning.
    EXPECT_TRUE(Node(Herbs));
    EXPECT_TRUE(IsSeen("ExaminationField")) << "what he chooses is examined";
}

// Whose script leads on to something else whenever it is asked about a skill.
class RestlessTest : public SkillTest {
    // Being a member, the script is in place before SetUp opens the game. Both questions call
    // Lead, which asks for an examination of another subject: the first call gives 0x80000001, the
    // fifth 0x80000000, and then it starts over. isLeading ends the recursion when Examine itself
    // asks about a skill.
    const OwnScripts scripts{R"(
        import characters; import hunter; import lamp; import lanthorp; import neighbours; import teachings;
        import player.commands;
        class Player : PlayerCommands = 0x30
        {
            uint times;
            bool isLeading;
            void Lead()
            {
                if (isLeading) return;
                isLeading = true;
                times = times + 1;
                ExaminationRequest request = new ExaminationRequest;
                request.SetKind(0x40000004);
                request.SetSubject(0x80000000 + times % 5);
                Examine(request);
                isLeading = false;
            }
            bool IsTrained(uint skill) { Lead(); return super.IsTrained(skill); }
            uint CheckRaise(uint skill) { Lead(); return super.CheckRaise(skill); }
        })"};
};

TEST_F(RestlessTest, WhoeverIsAskedMayLeadOn) {
    constexpr uint32_t Sword = 1;
    SayText("0x10066 [ function [ 0x007F0050 ] arguments [ said [ 900 4 0 2  1 1  102 2 ] 0x0811 ] ]");
    // The noncombat tree comes twice, so that a tree already visited is entered again.
    for (const char* const category : {"NoncombatButton", "MeleeButton", "NoncombatButton", "MissileButton"}) {
        Send(Find(category), "mouse_press");
        Send(Find("SkillNodeIcon"), "mouse_press_top", action::CLICK_LEFT);
        TellPlayer(game_event::ExperienceChanged, 5, 5, 0);
        // Either side may be true or false, but they have to agree: the sword's node is in the
        // tree exactly when the chosen name is the sword's. Wherever the script leads, tree and
        // selection must go together.
        EXPECT_EQ(Node(Sword) != nullptr, TextOf("SelectedName").starts_with("With the blade")) << category;
    }
}

// --- both ---

TEST_F(SkillTest, MapAndTreesAreDrawnOnlyWhenTheyChange) {
    Strike(action::NAVIGATION);
    Send(Find("PlayerMarker"), "mouse_press_top", action::CLICK_LEFT);
    Pass(1);
    int drawn = 0;
    for (const char* const each : {"MapParentField", "SkillTree"})
        Find(each).SetBoolProperty(ui_property::NotifyOnDraw, true);
    // Setting the property may itself cause a drawing. This time passes before the observer is
    // there, so such a drawing is not counted.
    Pass(0.2);
    // The observer holds a reference to a local variable, so it has to be removed before the test
    // returns.
    UIManager::Get()->SetObserver(
        [&drawn](uint32_t, uint32_t message, uintptr_t) { drawn += message == ui_message::DrawDone; });
    Pass(1);
    EXPECT_EQ(drawn, 0);
    TellPlayer(game_event::MarkerAdded, 7, InstanceID{1}, PlayerWeenie()->GetWorldObject()->GetPosition().cellId, 0,
               LiteralText(u"Here"));
    RunFrame();
    // The new mark redraws the map once, and the skill tree not at all.
    EXPECT_EQ(drawn, 1);
    UIManager::Get()->SetObserver({});
}

TEST_F(JournalTest, ExaminationsOpenInTabsWhereHeLikesThat) {
    weenie_call::SetExaminesOnOnePage(PlayerWeenie(), false);
    TellPlayer(game_event::OptionsChanged);
    GameEventRegistry::Get()->Fire(game_event::ExaminationWanted);
    EXPECT_TRUE(IsSeen("ExaminationListBoxTabbed"));
    EXPECT_FALSE(IsSeen("ExaminationListBox"));
    ExaminationProfile answer;
    // Each section gets one number, and the number is the section's own bit.
    for (const uint32_t section : {0x1u, 0x8u, 0x20u})
        answer.AddInt(section, ExaminationProperty::UsualElement, section);
    // 0x29 is 0x1 + 0x8 + 0x20, the three sections filled above. The mask 0x203 has just 0x1 in
    // common with it.
    answer.sectionsSeen = 0x29;
    answer.request.sectionMask = 0x203;
    TellPlayer(game_event::ExaminationAnswered, answer);
    const auto state = [](const char* tab) { return Find(tab).GetStateId(); };
    EXPECT_EQ(state("GeneralTab"), UIName("active"));
    EXPECT_EQ(state("DetailsTab"), UIName("inactive"));
    EXPECT_EQ(state("EffectsTab"), UIName("disabled"));
    // The wish changes while an answer is open, and the tabs must go at once, without a new
    // examination.
    weenie_call::SetExaminesOnOnePage(PlayerWeenie(), true);
    TellPlayer(game_event::OptionsChanged);
    EXPECT_FALSE(IsSeen("GeneralTab"));
}

// --- the end --------------------------------------------------------------------------------------------------------

TEST_F(JournalTest, NobodyListensToAPlayerWhoHasGone) {
    // Both panels are opened first, so that they have a player to listen to before he leaves.
    Strike(action::QUESTS);
    Strike(action::NAVIGATION);
    TellPlayer(game_event::ObjectLeft, false);
    // The player object can still be told things after he has left. Neither event may reach the
    // panels, so the quest list stays empty.
    TellPlayer(game_event::QuestChanged, 0x40000003, Quest(9, gmQuestInfo::InProgress, 1));
    TellPlayer(game_event::MarkerAdded, 7, InstanceID{1}, PlayerWeenie()->GetWorldObject()->GetPosition().cellId, 0,
               LiteralText(u"Here"));
    RunFrame();
    EXPECT_EQ(List("UnderwayQuestListBox").Count(), 0);
}

}  // namespace
