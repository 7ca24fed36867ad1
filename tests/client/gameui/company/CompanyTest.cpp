// Fellows, friends and followers, as the game's scripts tell of them.

#include "client/events/GameEventRegistry.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/qualities/records/Adaptors.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "client/ui/elements/UIMenu.h"
#include "client/ui/elements/UIText.h"
#include "tests/client/gameui/play/OwnScripts.h"
#include "tests/client/gameui/play/PlayTest.h"
#include "tests/client/gameui/play/ScriptCallLog.h"

namespace {

// Fires events at the player and strikes keys, then reads back what the interface shows: names in
// lists, ghosted buttons, panels seen or hidden. The fixture's helpers build the records that go
// out with the events, and Texts and IsGhosted fetch the results. A derived fixture adds scripts
// whose player sends an event of its own in the middle of another one. Within a test the state is
// carried on from step to step, so many expectations hold only in the order in which they stand.
constexpr InstanceID Bo{0x20000000'00000002}, Cid{0x20000000'00000003}, Dan{0x20000000'00000004};

class CompanyTest : public PlayTest {
protected:
    // Health is the one number a test can choose. The most stays at 100, so a text made from both
    // reads "33 / 100" once the health is 33.
    static FellowAdaptor FellowOf(const char16_t* name, uint32_t health = 60) {
        FellowAdaptor fellow;
        fellow.name = LiteralText(name);
        fellow.level = 7;
        fellow.health = health;
        fellow.healthLoss = 20;
        fellow.mostHealth = 100;
        fellow.vigor = 40;
        fellow.mostVigor = 80;
        return fellow;
    }
    // The three are added in the same order whoever leads. A leader who stands first in a list has
    // therefore been put there because of the leader's ID, not because he was added first.
    static void Gather(InstanceID leader) {
        FellowshipAdaptor fellowship;
        fellowship.name = u"The Lamplighters";
        fellowship.leader = leader;
        fellowship.sharesExperience = 1;
        fellowship.looting = 2;
        fellowship.AddFellow(PlayerWeenie()->GetID(), FellowOf(u"Anna"));
        fellowship.AddFellow(Bo, FellowOf(u"Bo"));
        fellowship.AddFellow(Cid, FellowOf(u"Cid"));
        TellPlayer(game_event::FellowshipChanged, fellowship);
    }
    // Gives one text for each item, in the order of the list. An item that has no such part gives
    // "-" instead of being left out, so the indices stay those of the list box; headings among
    // friends show up this way. The list itself must exist, for its pointer is not checked.
    static std::vector<std::string> Texts(const char* list, const char* part) {
        std::vector<std::string> texts;
        const UIListBox& box = *Find(list).AsListBox();
        for (int32_t i = 0; i < box.Count(); i++) {
            UIElement* const text = box.GetItem(i)->FindDescendantById(UIName(part));
            texts.emplace_back(text ? text->AsText()->GetText().ToNarrow().Text() : "-");
        }
        return texts;
    }
    static bool IsGhosted(const char* button) { return Find(button).GetProperty(ui_property::Ghosted); }
};

using testing::ElementsAre;

TEST_F(CompanyTest, FellowsStandBehindTheirLeader) {
    EXPECT_EQ(dynamic_cast<UIMenu&>(Find("LootingMethodMenu")).GetSelectedIndex(), 1);
    EXPECT_FALSE(IsSeen("FellowMiniPanel"));
    Gather(Cid);
    EXPECT_TRUE(IsSeen("FellowMiniPanel"));
    // Cid leads here, so the player may not recruit. The same button is free further down, once
    // the player leads.
    EXPECT_TRUE(IsGhosted("FellowshipRecruitButton"));
    // The number is the place in the list and not part of the name. Cid was added last and still
    // gets 1.
    EXPECT_EQ(Texts("FellowshipListBox", "FellowTemplateNameText").at(0), "1 Cid");
    // Dan is selected before he joins, so his row is both the selected one and the leader's when
    // its state is read.
    weenie_call::Select(PlayerWeenie(), Dan);
    // Dan was not among the three that were gathered. A change for an unknown fellow adds him,
    // which makes four rows below.
    TellPlayer(game_event::FellowChanged, Dan, FellowOf(u"Dan"));
    TellPlayer(game_event::FellowshipLed, Dan);
    const UIElement& first = *Find("FellowshipListBox").AsListBox()->GetItem(0);
    EXPECT_EQ(first.FindDescendantById(UIName("FellowTemplateNameText"))->GetStateId(), UIName("leader"))
        << "he stands out as long as he is selected";
    const std::vector<std::string> names = Texts("FellowshipListBox", "FellowTemplateNameText");
    // Only the first two places are fixed: the new leader, then the one who led before him. Of
    // Anna and Bo just the numbers 3 and 4 are checked, so their order is left open.
    EXPECT_THAT(names, ElementsAre("1 Dan", "2 Cid", testing::StartsWith("3 "), testing::StartsWith("4 ")));
    EXPECT_EQ(Texts("FellowMiniPanelListBox", "FellowTemplateNameText"), names);
    // The rows behind Cid move up and are numbered anew: what was 3 and 4 becomes 2 and 3.
    TellPlayer(game_event::FellowLeft, Cid);
    EXPECT_THAT(Texts("FellowshipListBox", "FellowTemplateNameText"),
                ElementsAre("1 Dan", testing::StartsWith("2 "), testing::StartsWith("3 ")));
    TellPlayer(game_event::FellowHealthChanged, Dan, 33u, 0u);
    EXPECT_EQ(Texts("FellowshipListBox", "FellowTemplateHealthText").at(0), "33 / 100");
    TellPlayer(game_event::FellowshipLed, PlayerWeenie()->GetID());
    EXPECT_FALSE(IsGhosted("FellowshipRecruitButton"));

    // This hides the panel by the player's own choice. The fellowship that is gathered next must
    // not bring it back, though the first one did open it.
    PressButton("FellowshipMiniButton");
    Gather(Bo);
    EXPECT_FALSE(IsSeen("FellowMiniPanel")) << "who has hidden it wants no other one";
    TellPlayer(game_event::FellowshipEnded);
    // Index 1 is what the menu showed before there was a fellowship, and it shows it again after
    // the end.
    EXPECT_EQ(dynamic_cast<UIMenu&>(Find("LootingMethodMenu")).GetSelectedIndex(), 1);
}

TEST_F(CompanyTest, EnterFoundsAFellowship) {
    Strike(action::SOCIAL);
    Find("FellowshipTab").SetState(ui_state::Open);
    RunFrame();
    Find("NoFellowshipNameEntryText").Activate();
    Find("NoFellowshipNameEntryText").AsText()->SetTextString(u"The Lamplighters");
    // The name is typed and its entry active before the key is struck. Other calls may be logged
    // beside the expected one, hence Contains.
    ScriptCallLog log;
    Strike(action::ACCEPT);
    EXPECT_THAT(log.Take(), testing::Contains(testing::StartsWith("00a0")));
}

// Whoever asks how he wants to play hears that Bo has gone.
class RestlessCompanyTest : public CompanyTest {
    // Members are built before SetUp runs, so these scripts are there before the fixture's own
    // start. GetOptions lets its parent fill the copy first and only then sends the event. The
    // number in it is Bo's ID written out, and has to change together with the constant above.
    const OwnScripts scripts{R"(
        import characters; import hunter; import lamp; import lanthorp; import neighbours; import teachings;
        import player.commands;
        class Player : PlayerCommands = 0x30
        {
            void GetOptions(ref GameplayOptionsProfile copy)
            {
                super.GetOptions(ref copy);
                FellowshipEvents.FellowLeft(this, 0x2000000000000002);
            }
        })"};
};

TEST_F(RestlessCompanyTest, FellowsMayGoWhileTheyAreShown) {
    FellowshipAdaptor fellowship;
    // Bo is the only fellow, so an empty list proves that GetOptions was called while the change
    // was handled, and that his row did not outlive him.
    fellowship.AddFellow(Bo, FellowOf(u"Bo"));
    TellPlayer(game_event::FellowshipChanged, fellowship);
    EXPECT_THAT(Texts("FellowshipListBox", "FellowTemplateNameText"), testing::IsEmpty());
}

TEST_F(CompanyTest, TheLandBelowFellowsCanBeClicked) {
    // Looks 40 to the right of the panel's corner and the given distance below its top. It is true
    // only if the topmost element there belongs to the panel; no element at all counts as land.
    const auto isOverFellows = [](int32_t below) {
        const platform::Point place = Find("FellowMiniPanel").GetScreenPlace();
        UIElement* const top = UIManager::Get()->FindElementAt({place.x + 40, place.y + below});
        return top && top->GetTopAncestor() == &Find("FellowMiniPanel");
    };
    Find("FellowMiniPanel").SetVisible(true);  // as it was when he left the last time
    EXPECT_FALSE(isOverFellows(20));
    // The part that catches the mouse grows with the rows. With three fellows it reaches past 100
    // but not to 150, and with two, at the end of the test, it no longer reaches 100.
    Gather(Cid);
    EXPECT_TRUE(isOverFellows(20));
    EXPECT_TRUE(isOverFellows(100));
    EXPECT_FALSE(isOverFellows(150));
    // This is over the first row, and that is Cid's because he leads.
    Point(Find("FellowMiniPanel").GetScreenPlace() + platform::Point{40, 20});
    Strike(action::WHEEL_DOWN);
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), InstanceID::Null);
    Strike(action::CLICK_RIGHT);
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), Cid) << "any button selects";
    TellPlayer(game_event::FellowLeft, Bo);
    EXPECT_FALSE(isOverFellows(100));
}

TEST_F(CompanyTest, FriendsComeAndGo) {
    const auto friendOf = [](const char16_t* name, uint32_t presence) {
        BraskenUserStatus status;
        status.name = name;
        status.presence = presence;
        return status;
    };
    BraskenUserStatus smith = friendOf(u"cid", 1);
    smith.characterName = u"The Smith";
    // Bo comes first in the vector but last in the list: those who are present stand under the
    // first heading, the others under the second. Each heading has no FriendName and so reads "-".
    TellPlayer(game_event::FriendsListed, std::vector{friendOf(u"bo", 0), smith});
    const auto names = [] { return Texts("FriendsListBox", "FriendName"); };
    EXPECT_THAT(names(), ElementsAre("-", "The Smith (cid)", "-", "bo"));
    // He goes and comes back without a character name. The one from before must not be kept.
    for (const uint32_t presence : {0u, 1u})
        TellPlayer(game_event::FriendChanged, friendOf(u"cid", presence));
    EXPECT_THAT(names(), ElementsAre("-", "cid", "-", "bo")) << "he may play as another one now";
    TellPlayer(game_event::FriendChanged, friendOf(u"bo", 1 | BraskenUserStatus::AwayFromKeyboard));
    TellPlayer(game_event::FriendChanged, friendOf(u"somebody", 1));
    // Somebody who is away from the keyboard still counts as present, so bo moves up and the empty
    // second group loses its heading. A change for a name that is not listed adds no row, unlike
    // with fellows.
    EXPECT_THAT(names(), ElementsAre("-", "cid", "bo"));
    EXPECT_TRUE(IsGhosted("FriendsRemoveButton"));
    UIListBox& list = *Find("FriendsListBox").AsListBox();
    list.SelectIndex(0, true);
    EXPECT_TRUE(IsGhosted("FriendsRemoveButton")) << "a heading is no friend";
    list.SelectIndex(2, true);
    EXPECT_FALSE(IsGhosted("FriendsRemoveButton"));
    TellPlayer(game_event::FriendRemoved, wpstring(u"cid"));
    EXPECT_THAT(names(), ElementsAre("-", "bo"));

    // Whom he has chosen is not another one who plays under that name.
    BraskenUserStatus other = friendOf(u"bo", 1);
    other.characterName = u"cid";
    TellPlayer(game_event::FriendsListed, std::vector{other, friendOf(u"cid", 0)});
    // The rows are now heading, bo, heading, cid. Row 3 is the user cid, while bo plays a
    // character of that name in row 1.
    list.SelectIndex(3, true);
    TellPlayer(game_event::FriendChanged, friendOf(u"bo", 1));
    EXPECT_EQ(list.GetSelectedIndex(), 3);

    std::vector<BraskenUserStatus> many(40);
    for (size_t i = 0; i < many.size(); i++)
        many[i].name.Format(u"friend%u", static_cast<uint32_t>(i));
    TellPlayer(game_event::FriendsListed, many);
    list.SetIntProperty(ui_list::View[1], 160);
    // The friend moves to the other group, which changes the rows, yet the place to which the list
    // was scrolled has to stay.
    TellPlayer(game_event::FriendChanged, friendOf(u"friend7", 1));
    EXPECT_EQ(list.GetIntProperty(ui_list::View[1]), 160) << "he is reading";
}

// It has forgotten that he was busy.
TEST_F(CompanyTest, WhoIsBackAtThePresenceServiceIsHere) {
    auto& status = dynamic_cast<UIMenu&>(Find("StatusDropDownMenu"));
    status.SelectIndex(1);
    EXPECT_TRUE(weenie_call::ReAuthenticated(PlayerWeenie()));
    EXPECT_EQ(status.GetSelectedIndex(), 0);
}

TEST_F(CompanyTest, OneWalksTheTreeOfOaths) {
    EXPECT_TRUE(IsGhosted("BreakButton"));
    EXPECT_TRUE(IsGhosted("SwearButton"));
    TellPlayer(game_event::SelectionChanged, Bo);
    EXPECT_FALSE(IsGhosted("SwearButton"));

    const auto member = [](InstanceID id, const char16_t* name) {
        AllegianceDataAdaptor made;
        made.object = id;
        made.name = LiteralText(name);
        return made;
    };
    AllegianceProfileAdaptor allegiance;
    // None of these entries is the player, so there is a way up and a way home from whomever he
    // views.
    allegiance.entries = {member(Bo, u"Bo"), member(Cid, u"Cid"), member(Cid, u"Cid")};
    allegiance.list.Append(member(PlayerWeenie()->GetID(), u"Anna"));
    allegiance.listFlags = {1};
    TellPlayer(game_event::AllegianceChanged, allegiance);
    EXPECT_FALSE(IsGhosted("UpButton"));
    EXPECT_FALSE(IsGhosted("HomeButton"));
    EXPECT_EQ(Find("MemberListBox").AsListBox()->Count(), 3);

    allegiance.entries[AllegianceProfileAdaptor::Patron].name =
        LiteralText(u"Bertram the Miller's Eldest and Dearest Son");
    allegiance.name = LiteralText(u"House of Bertram the Miller's Son");
    allegiance.message = LiteralText(u"Light");
    TellPlayer(game_event::AllegianceChanged, allegiance);
    const UIListBox& rows = *Find("MemberListBox").AsListBox();
    const UIElement& row = *rows.GetItem(0);
    UIText& patron = *row.FindDescendantById(UIName("MemberMiscText"))->AsText();
    EXPECT_GT(patron.GetLineCount(), 1u);
    EXPECT_GE(patron.GetHeight(), patron.GetContentSize().height) << "a long name is seen whole";
    // The row has to grow along with the wrapped name, or the lower lines would reach out of it.
    EXPECT_GE(row.GetHeight(), patron.GetY() + patron.GetHeight());
    EXPECT_EQ(Find("AllegianceName").GetTooltipText().ToString(), allegiance.name.ToString());
    EXPECT_EQ(rows.GetItem(rows.Count() - 1)->AsText()->GetText(), wpstring(u"The word of the day: Light"));

    // Nobody is asked about an oath that another one has broken meanwhile.
    allegiance.entries[AllegianceProfileAdaptor::Patron] = member(PlayerWeenie()->GetID(), u"Anna");
    // The oath can vanish in two ways: someone is still viewed but has no patron, or nothing is
    // left at all. Each pass begins with the full allegiance again. The empty profile has to come
    // last, as the state checked after the loop rests on it.
    for (const bool isAlone : {false, true}) {
        TellPlayer(game_event::AllegianceChanged, allegiance);
        PressButton("BreakButton");
        EXPECT_TRUE(IsSeen("ConfirmationField"));
        AllegianceProfileAdaptor left;
        if (!isAlone) left.entries[AllegianceProfileAdaptor::Viewed] = member(Bo, u"Bo");
        TellPlayer(game_event::AllegianceChanged, left);
        RunFrame();
        EXPECT_FALSE(IsSeen("ConfirmationField")) << isAlone;
    }
    EXPECT_EQ(Find("AllegiancePage").GetStateId(), UIName("noallegiance"));
}

}  // namespace
