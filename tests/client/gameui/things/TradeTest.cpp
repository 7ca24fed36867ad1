// Two who trade, somebody who is given something, and a book: the windows hear what the server says, and ask the
// player's script.

#include <map>
#include <regex>

#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "core/ids/Actions.h"
#include "core/ids/IntProperties.h"
#include "tests/client/gameui/play/OwnScripts.h"
#include "tests/client/gameui/play/PlayTest.h"
#include "tests/client/gameui/play/ScriptCallLog.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// These ids have something in both halves of their 64 bits, so a test notices when one half is
// lost on the way to the script.
constexpr InstanceID Bo{0x20000000'00000002}, Cid{0x20000000'00000003};
constexpr uint64_t Flasks = 101, Lamp = 102, Spear = 103;

// On the screen.
constexpr platform::Point Guard{580, 345}, Land{900, 500};

// The tests of trading and giving let the server speak, move things with the mouse, and compare
// Asked with the calls they expect. After SetUp the first pack has seven flasks in row 0 and a
// lamp in row 1. The spear exists but lies in none of the packs, so it can serve as something the
// partner offers. Asked empties the log, so its result covers just the steps since it was last
// called.
class TradeTest : public PlayTest {
protected:
    void SetUp() override {
        PlayTest::SetUp();
        Make(Flasks, "oil", "int [ Count [ 7 ] ]");
        Make(Lamp, "lantern", "");
        Make(Spear, "spear", "");
        SayText(
            R"(0x10066 [ function [ 0x007F0050 ] arguments [ said [ ids [ 101 102 ] ids [ ] ids [ ] ids [ ] ] 0x0301 ] ])");
        Strike(action::INVENTORY);
        log.emplace();
    }

    void Make(uint64_t id, const char* thing, const char* properties) {
        PString text;
        text.Format("0x10058 [ id [ %llu ] weenie [ class [ %s.qualities ] %s ] ]", static_cast<unsigned long long>(id),
                    thing, properties);
        SayText(text.Text());
    }
    static InstanceID Self() { return PlayerWeenie()->GetID(); }
    void Trade() {
        // He himself stands first, as the one who asks, so there is no question to answer. With Bo
        // first, as in OneQuestionIsAboutOnePlayer, he is the one who is asked.
        TellPlayer(game_event::TradeAsked, Self(), Bo, wpstring(u"Bo"));
        TellPlayer(game_event::TradeOpened);
        RunFrame();
    }

    // Nobody looks meanwhile.
    void Wait(int seconds) {
        constexpr int FramesASecond = 20;
        for (int i = 0; i < seconds * FramesASecond; i++)
            RunFrame(false);
    }

    // What the windows have asked the player's script to do since the last time.
    std::vector<std::string> Asked() {
        // Calls whose number is not in this table are left out, so a window may call other
        // functions without upsetting a test that lists the wishes.
        static const std::map<std::string, std::string> names{
            {"00b8", "AcceptTrade"}, {"00b9", "EndTrade"},     {"00ba", "AcceptOffers"}, {"00bb", "DeclineOffers"},
            {"00bc", "OfferItem"},   {"00bd", "WithdrawItem"}, {"000c", "MoveItem"},     {"0017", "MoveMoney"}};
        static const std::regex slot("(\\d+):0x([0-9a-f]+)");
        std::vector<std::string> wishes;
        for (const std::string& slots : log->Take()) {
            const auto name = names.find(slots.substr(0, slots.find('(')));
            if (name == names.end()) continue;
            // The last argument lies at the front, and of a long number its lower half.
            std::string said;
            // A long argument fills two slots, lower half first, both marked 132. low keeps the
            // first one, and isUpper tells that its partner is due.
            uint64_t low = 0;
            bool isUpper = false;
            for (std::sregex_iterator one(slots.begin(), slots.end(), slot), end; one != end; ++one) {
                const bool isLong = (*one)[1] == "132";
                const uint64_t value = std::stoull((*one)[2], nullptr, 16);
                // exchange returns the old isUpper and turns it over: false at the lower half,
                // which is stored, true at the upper one, which is joined to it. For 0x100000007
                // the slots 0x7 and 0x1 give 1 << 32 | 7 = 4294967303. Other slots do not disturb
                // isUpper, because isLong is tested first.
                if (isLong && !std::exchange(isUpper, !isUpper)) {
                    low = value;
                } else {
                    // Puts the argument before those already read, as they come from last to
                    // first: " 1" becomes " 102 1".
                    said = " " + std::to_string(isLong ? value << 32 | low : value) + said;
                }
            }
            wishes.push_back(name->second + said);
        }
        return wishes;
    }

    static UIListBox& List(const char* name) { return *Find(name).AsListBox(); }
    static UIElement& IconIn(UIElement& place) { return *place.FindDescendantById(UIName("ItemIcon")); }
    static platform::Point MiddleOf(const UIElement& element) {
        const platform::Point corner = element.GetScreenPlace();
        return {corner.x + element.GetWidth() / 2, corner.y + element.GetHeight() / 2};
    }
    // Frames are run between the steps, so the UI meets press, movement and release one after the
    // other and not just the final state of the mouse.
    void Drag(platform::Point from, platform::Point to) {
        Point(from);
        RunFrame();
        Press(action::CLICK_LEFT);
        RunFrame();
        Point(to);
        RunFrame();
        RunFrame();
        Release(action::CLICK_LEFT);
        RunFrame();
    }
    // Of the first pack.
    platform::Point PlaceOf(int32_t row) {
        UIElement* const list = Find("PackMainContainer").FindDescendantById(UIName("ContainerListBox"));
        return MiddleOf(*list->AsListBox()->GetItem(row));
    }

    std::optional<ScriptCallLog> log;
};

TEST_F(TradeTest, OneQuestionIsAboutOnePlayer) {
    TellPlayer(game_event::TradeAsked, Bo, Self(), wpstring(u"Bo"));
    RunFrame();
    ASSERT_TRUE(IsSeen("ConfirmationField"));
    // Cid asks while the question about Bo is open. This must neither replace Bo nor wait its
    // turn: Yes goes to Bo, and no question is seen afterwards.
    TellPlayer(game_event::TradeAsked, Cid, Self(), wpstring(u"Cid"));
    PressButton("YesButton");
    RunFrame();
    EXPECT_FALSE(IsSeen("ConfirmationField")) << "there is no second one";
    EXPECT_THAT(Asked(), ElementsAre("AcceptTrade " + std::to_string(static_cast<uint64_t>(Bo))));
    TellPlayer(game_event::TradeOpened);
    TellPlayer(game_event::TradeAsked, Cid, Self(), wpstring(u"Cid"));
    RunFrame();
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    EXPECT_EQ(TextOf("PartnerLabel"), "Bo");

    // He has ended it, which she reads for a while, or until she has.
    TellPlayer(game_event::TradeEnded, Bo, 0u);
    EXPECT_EQ(TextOf("EndedText"), "The trade with Bo is over.");
    PressButton("SecureTradeCloseButton");
    EXPECT_FALSE(IsSeen("SecureTradeField"));
    EXPECT_THAT(Asked(), IsEmpty());
    Trade();
    TellPlayer(game_event::TradeEnded, Bo, 0u);
    Wait(3);
    EXPECT_TRUE(IsSeen("SecureTradeField"));
    Wait(2);
    EXPECT_FALSE(IsSeen("SecureTradeField"));

    // Whoever begins another one meanwhile is not disturbed by the end of the first.
    Trade();
    TellPlayer(game_event::TradeEnded, Bo, 0u);
    TellPlayer(game_event::TradeAsked, Self(), Cid, wpstring(u"Cid"));
    // The time after which Bo's notice would have closed the window runs out during the trade with
    // Cid; the window must stay, and its trade can still be cancelled.
    Wait(5);
    EXPECT_TRUE(IsSeen("SecureTradeCancelButton"));
    PressButton("SecureTradeCancelButton");
    // When he has ended it himself there is no notice to read, so the window goes at once.
    TellPlayer(game_event::TradeEnded, Self(), 0u);
    EXPECT_FALSE(IsSeen("SecureTradeField"));
    EXPECT_THAT(Asked(), ElementsAre("EndTrade"));
}

TEST_F(TradeTest, ThingsAreDraggedIntoItAndOut) {
    Trade();
    Drag(PlaceOf(1), MiddleOf(List("TradeListBoxSelf")));
    EXPECT_THAT(Asked(), ElementsAre("OfferItem 102 1"));
    // Dropped on the other side's list it is still his own offer; as there are seven flasks, the
    // amount is asked first.
    Drag(PlaceOf(0), MiddleOf(List("TradeListBoxOther")));
    EXPECT_THAT(Asked(), IsEmpty());
    Find("AmountEntry").AsText()->SetTextString(u"5");
    PressButton("StackOkButton");
    EXPECT_THAT(Asked(), ElementsAre("OfferItem 101 5"));

    // What has come is shown once, and only what is her own can be taken out.
    TellPlayer(game_event::TradeItemAdded, Self(), InstanceID{Lamp}, 1u);
    TellPlayer(game_event::TradeItemAdded, Self(), InstanceID{Lamp}, 1u);
    TellPlayer(game_event::TradeItemAdded, Bo, InstanceID{Spear}, 1u);
    RunFrame();
    EXPECT_EQ(List("TradeListBoxSelf").Count(), 1);
    // The spear is Bo's, so dragging it out asks for nothing, and the lamp alone shows up in the
    // wishes.
    Drag(MiddleOf(*List("TradeListBoxOther").GetItem(0)), Land);
    Drag(MiddleOf(*List("TradeListBoxSelf").GetItem(0)), PlaceOf(0));
    EXPECT_THAT(Asked(), ElementsAre("WithdrawItem 102"));
    TellPlayer(game_event::TradeItemRemoved, Self(), InstanceID{Lamp});
    EXPECT_EQ(List("TradeListBoxSelf").Count(), 0);

    PressButton("AcceptTradeButton");
    EXPECT_TRUE(Find("AcceptTradeButton").GetProperty(ui_property::Ghosted));
    TellPlayer(game_event::TradeAccepted, InstanceID::Null);
    EXPECT_FALSE(Find("AcceptTradeButton").GetProperty(ui_property::Ghosted));
    PressButton("DeclineTradeButton");
    EXPECT_THAT(Asked(), ElementsAre("AcceptOffers", "DeclineOffers"));

    // How many she means is asked for this partner alone; and one may go while something is dragged.
    Drag(PlaceOf(0), MiddleOf(List("TradeListBoxSelf")));
    ASSERT_TRUE(IsSeen("StackableField"));
    TellPlayer(game_event::TradeEnded, Bo, 0u);
    EXPECT_FALSE(IsSeen("StackableField"));
    Trade();
    TellPlayer(game_event::TradeItemAdded, Self(), InstanceID{Lamp}, 1u);
    RunFrame();
    Point(MiddleOf(*List("TradeListBoxSelf").GetItem(0)));
    RunFrame();
    // The trade ends while the lamp from its list is still held by the mouse. The release after
    // that must ask for nothing, not even to withdraw it.
    Press(action::CLICK_LEFT);
    Point(Land);
    RunFrame();
    TellPlayer(game_event::TradeEnded, Self(), 0u);
    RunFrame();
    Release(action::CLICK_LEFT);
    RunFrame();
    EXPECT_THAT(Asked(), IsEmpty());
}

TEST_F(TradeTest, CoinsAreDraggedIntoItToo) {
    PlayerWeenie()->GetQualities().SetInt(int_property::Money, 20);
    TellPlayer(game_event::MoneyChanged, 20u);
    Trade();
    Drag(MiddleOf(Find("CoinsField")), MiddleOf(List("TradeListBoxSelf")));
    ASSERT_TRUE(IsSeen("StackableField"));
    Find("AmountEntry").AsText()->SetTextString(u"5");
    PressButton("StackOkButton");
    EXPECT_THAT(Asked(), ElementsAre("MoveMoney 5 0 " + std::to_string(static_cast<uint64_t>(Bo))));
}

TEST_F(TradeTest, WhatIsDroppedOnSomebodyIsGivenToHim) {
    const std::string guard = std::to_string(0x100000007);
    Drag(PlaceOf(1), Guard);
    Pass(0.2);
    EXPECT_THAT(Asked(), ElementsAre("MoveItem 102 1 1 " + guard + " 0 1"));
    Drag(PlaceOf(0), Guard);
    Pass(0.2);
    Point(Land);  // he stays the one who is meant
    RunFrame();
    Find("AmountEntry").AsText()->SetTextString(u"3");
    PressButton("StackOkButton");
    EXPECT_THAT(Asked(), ElementsAre("MoveItem 101 1 0 " + guard + " 0 3"));
}

TEST_F(TradeTest, BooksAreLaidOutOnce) {
    const auto open = [](const std::u16string& text, bool hasPages = true) {
        TellPlayer(game_event::BookOpened, hasPages, uint32_t{UIName("bound")}, LiteralText(u"A Book"),
                   LiteralText(wpstring(text)), 0u);
    };
    const auto lines = [](int count) {
        std::u16string text;
        for (int i = 0; i < count; i++)
            text += u"line\n";
        return text;
    };
    const auto header = [] { return TextOf("BookClientAreaTextHeader"); };
    // The header text has one line for each finished page and a dot at the end. In the last case
    // 29 lines take three pages, Four stands on the fourth, and its 14 lines run on to the fifth:
    // five line ends for five pages. Text that no BR ends gets no line there, yet the book still
    // counts one page.
    struct {
        std::u16string text;
        const char* pages;
        const char* headers;
    } const cases[] = {
        {u"nobody ends it", "1 of 1", "."},
        {u"dropped <H>One </H>\n words <BR> rest", "1 of 1", "One\n."},
        {lines(14) + u"<BR><H>Two</H>words<BR>", "1 of 2", "\nTwo\n."},
        {lines(29) + u"<BR><H>Four</H>" + lines(14) + u"<BR>", "1 of 5", "\n\n\nFour\n\n."},
    };
    for (const auto& each : cases) {
        open(each.text);
        EXPECT_EQ(TextOf("PageNumberText"), each.pages);
        EXPECT_EQ(header(), each.headers);
    }
    UIText& body = *Find("BookClientAreaText").AsText();
    UIText& head = *Find("BookClientAreaTextHeader").AsText();
    for (int i = 0; i < 3; i++)
        PressButton("BookSliderRight");
    EXPECT_EQ(TextOf("PageNumberText"), "4 of 5");
    // Body and header scroll together, but by their own heights: on page 4 each has gone down
    // three of them.
    EXPECT_EQ(body.GetScrollY(), 3 * body.GetHeight());
    EXPECT_EQ(head.GetScrollY(), 3 * head.GetHeight()) << "it stands over its page";
    Click(MiddleOf(body), action::CLICK_LEFT);
    EXPECT_EQ(TextOf("PageNumberText"), "5 of 5");
    EXPECT_EQ(body.GetScrollY(), 4 * body.GetHeight());
    PressButton("BookSliderRight");
    EXPECT_EQ(TextOf("PageNumberText"), "5 of 5");
    // A click on the page turns it as the button does, but on the last page it closes the book,
    // where the button changes nothing.
    Click(MiddleOf(body), action::CLICK_LEFT);
    EXPECT_FALSE(IsSeen("Book")) << "it was the last page";

    std::u16string endless = u"<H>" + std::u16string(3000, u'W') + u"</H>";
    for (int i = 0; i < 2000; i++)
        endless += u"x<BR>";
    open(endless);
    EXPECT_EQ(TextOf("PageNumberText"), "1 of 1,000");
    EXPECT_THAT(header(), testing::StartsWith("WWW"));
    // find returns a huge number when it finds nothing, so this also fails if the line is not
    // broken at all.
    EXPECT_LT(header().find(" \n"), 60u) << "its first line is cut";
    open(u"A sign<BR>", false);
    EXPECT_FALSE(IsSeen("BookBottom"));
    PressButton("BookCloseButton");
    EXPECT_FALSE(IsSeen("Book"));
}

TEST_F(TradeTest, WhatIsDraggedGoesBackWithItsWindow) {
    const auto take = [this](platform::Point from) {
        Point(from);
        RunFrame();
        Press(action::CLICK_LEFT);
        RunFrame();
        Point(Land);
        RunFrame();
        RunFrame();
        EXPECT_TRUE(UIManager::Get()->GetDragged());
    };
    take(PlaceOf(1));
    Strike(action::CANCEL);
    RunFrame();
    EXPECT_FALSE(UIManager::Get()->GetDragged()) << "nothing falls to the ground";
    Release(action::CLICK_LEFT);

    Strike(action::INVENTORY);
    // The lamp is put on the shortcut bar first, so the second drag begins there and not in the
    // pack.
    const platform::Point field = MiddleOf(*List("ShortcutListBox").GetItem(2));
    Drag(PlaceOf(1), field);
    take(field);
    Screens().RequestScreen(UIName("credits"));
    for (int i = 0; i < 3; i++)
        RunFrame();
    EXPECT_FALSE(UIManager::Get()->GetDragged());
    Release(action::CLICK_LEFT);
}

// Whoever asks a lamp for its name loses it.
class ShyLampTest : public TradeTest {
    // As a member this is built with the fixture, before SetUp runs and makes the lamp. Asked for
    // its name, the lamp first reports itself gone from the pack and the trade emptied, and gives
    // the name after that. So the windows lose rows in the middle of filling them.
    const OwnScripts scripts{R"(
        import characters; import hunter; import lanthorp; import neighbours; import player.player; import teachings;
        class Lamp : Ware = 0x20
        {
            StringInfo NameOfAmount(uint amount)
            {
                Weenie player = FindWeenie(ObjectMaintainer.GetPlayerID()) as Weenie;
                InventoryEvents.InventoryChanged(player, player.GetID(), 0x40000003, GetID(), 0);
                TradeEvents.TradeEmptied(player);
                return super.NameOfAmount(amount);
            }
        })"};
};

TEST_F(ShyLampTest, ThingsMayGoWhenTheyAreAskedForTheirNames) {
    const UIListBox& pack = *Find("PackMainContainer").FindDescendantById(UIName("ContainerListBox"))->AsListBox();
    const int32_t places = pack.Count();
    WeenieObject& lamp = *ObjectMaintainer::Get()->GetWeenieObject(InstanceID{Lamp});
    for (int i = 0; i < 3; i++) {
        // The change makes the window ask for the name again, which takes the lamp out; the list
        // told afterwards brings it back for the next round.
        lamp.Events().Fire(game_event::ItemChanged, lamp);
        RunFrame();
        SayText(
            R"(0x10066 [ function [ 0x007F0050 ] arguments [ said [ ids [ 102 101 ] ids [ ] ids [ ] ids [ ] ] 0x0301 ] ])");
    }
    EXPECT_EQ(pack.Count(), places);
    Trade();
    for (const uint64_t offered : {Lamp, Flasks})
        TellPlayer(game_event::TradeItemAdded, Self(), InstanceID{offered}, 1u);
    // Adding the lamp asks for its name, which empties the list; the flasks come after it and
    // stay. Taking them out below leaves 0, so the one entry was theirs.
    EXPECT_EQ(List("TradeListBoxSelf").Count(), 1);
    TellPlayer(game_event::TradeItemRemoved, Self(), InstanceID{Flasks});
    EXPECT_EQ(List("TradeListBoxSelf").Count(), 0);
}

}  // namespace
