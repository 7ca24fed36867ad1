// Two who trade, somebody who is given something, and a book: the windows hear what the server says, and ask the
// player's script.

#include <map>
#include <regex>

#include "client/services/ReportFile.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "core/ids/Actions.h"
#include "tests/client/gameui/play/PlayTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr InstanceID Bo{0x20000000'00000002}, Cid{0x20000000'00000003};
constexpr uint64_t Flasks = 101, Lamp = 102, Spear = 103;

// On the screen.
constexpr platform::Point Guard{580, 345}, Land{900, 500};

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
        ReportFile::SetPath(log.c_str());
        ScriptHost::Machine()->logsCalls = true;
    }
    void TearDown() override {
        ReportFile::SetPath("");
        (void)platform::DeleteFile(log);
        PlayTest::TearDown();
    }

    void Make(uint64_t id, const char* thing, const char* properties) {
        PString text;
        text.Format("0x10058 [ id [ %llu ] weenie [ class [ %s.qualities ] %s ] ]", static_cast<unsigned long long>(id),
                    thing, properties);
        SayText(text.Text());
    }
    template <class... Arguments, class... Given>
    static void Tell(const GameEvent<WeenieObject&, Arguments...>& event, const Given&... given) {
        PlayerWeenie()->Events().Fire(event, *PlayerWeenie(), given...);
    }
    static InstanceID Self() { return PlayerWeenie()->GetID(); }
    void Trade() {
        Tell(game_event::TradeAsked, Self(), Bo, wpstring(u"Bo"));
        Tell(game_event::TradeOpened);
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
        static const std::map<std::string, std::string> names{
            {"b8", "AcceptTrade"}, {"b9", "EndTrade"},     {"ba", "AcceptOffers"}, {"bb", "DeclineOffers"},
            {"bc", "OfferItem"},   {"bd", "WithdrawItem"}, {"0c", "MoveItem"},     {"17", "MoveMoney"}};
        static const std::regex call("0x00b400(..) of Player \\(([^)]*)\\)"), slot("(\\d+):0x([0-9a-f]+)");
        std::string text;
        (void)platform::ReadWholeFile(log, text);
        text.erase(0, read);
        read += text.size();
        std::vector<std::string> wishes;
        for (std::sregex_iterator each(text.begin(), text.end(), call), end; each != end; ++each) {
            const auto name = names.find((*each)[1]);
            if (name == names.end()) continue;
            // The last argument lies at the front, and of a long number its lower half.
            std::string said;
            uint64_t low = 0;
            bool isUpper = false;
            const std::string slots = (*each)[2];
            for (std::sregex_iterator one(slots.begin(), slots.end(), slot); one != end; ++one) {
                const bool isLong = (*one)[1] == "132";
                const uint64_t value = std::stoull((*one)[2], nullptr, 16);
                if (isLong && !std::exchange(isUpper, !isUpper)) {
                    low = value;
                } else {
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

    const std::string log =
        platform::Format("%s/trade-%u.log", platform::TemporaryFolder().c_str(), platform::CurrentProcessId());
    size_t read = 0;
};

TEST_F(TradeTest, OneQuestionIsAboutOnePlayer) {
    Tell(game_event::TradeAsked, Bo, Self(), wpstring(u"Bo"));
    RunFrame();
    ASSERT_TRUE(IsSeen("ConfirmationField"));
    Tell(game_event::TradeAsked, Cid, Self(), wpstring(u"Cid"));
    PressButton("YesButton");
    RunFrame();
    EXPECT_FALSE(IsSeen("ConfirmationField")) << "there is no second one";
    EXPECT_THAT(Asked(), ElementsAre("AcceptTrade " + std::to_string(static_cast<uint64_t>(Bo))));
    Tell(game_event::TradeOpened);
    Tell(game_event::TradeAsked, Cid, Self(), wpstring(u"Cid"));
    RunFrame();
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    EXPECT_EQ(TextOf("PartnerLabel"), "Bo");

    // He has ended it, which she reads for a while, or until she has.
    Tell(game_event::TradeEnded, Bo, 0u);
    EXPECT_EQ(TextOf("EndedText"), "The trade with Bo is over.");
    PressButton("SecureTradeCloseButton");
    EXPECT_FALSE(IsSeen("SecureTradeField"));
    EXPECT_THAT(Asked(), IsEmpty());
    Trade();
    Tell(game_event::TradeEnded, Bo, 0u);
    Wait(3);
    EXPECT_TRUE(IsSeen("SecureTradeField"));
    Wait(2);
    EXPECT_FALSE(IsSeen("SecureTradeField"));

    // Whoever begins another one meanwhile is not disturbed by the end of the first.
    Trade();
    Tell(game_event::TradeEnded, Bo, 0u);
    Tell(game_event::TradeAsked, Self(), Cid, wpstring(u"Cid"));
    Wait(5);
    EXPECT_TRUE(IsSeen("SecureTradeCancelButton"));
    PressButton("SecureTradeCancelButton");
    Tell(game_event::TradeEnded, Self(), 0u);
    EXPECT_FALSE(IsSeen("SecureTradeField"));
    EXPECT_THAT(Asked(), ElementsAre("EndTrade"));
}

TEST_F(TradeTest, ThingsAreDraggedIntoItAndOut) {
    Trade();
    Drag(PlaceOf(1), MiddleOf(List("TradeListBoxSelf")));
    EXPECT_THAT(Asked(), ElementsAre("OfferItem 102 1"));
    Drag(PlaceOf(0), MiddleOf(List("TradeListBoxOther")));
    EXPECT_THAT(Asked(), IsEmpty());
    Find("AmountEntry").AsText()->SetTextString(u"5");
    PressButton("StackOkButton");
    EXPECT_THAT(Asked(), ElementsAre("OfferItem 101 5"));

    // What has come is shown once, and only what is her own can be taken out.
    Tell(game_event::TradeItemAdded, Self(), InstanceID{Lamp}, 1u);
    Tell(game_event::TradeItemAdded, Self(), InstanceID{Lamp}, 1u);
    Tell(game_event::TradeItemAdded, Bo, InstanceID{Spear}, 1u);
    RunFrame();
    EXPECT_EQ(List("TradeListBoxSelf").Count(), 1);
    Drag(MiddleOf(*List("TradeListBoxOther").GetItem(0)), Land);
    Drag(MiddleOf(*List("TradeListBoxSelf").GetItem(0)), PlaceOf(0));
    EXPECT_THAT(Asked(), ElementsAre("WithdrawItem 102"));
    Tell(game_event::TradeItemRemoved, Self(), InstanceID{Lamp});
    EXPECT_EQ(List("TradeListBoxSelf").Count(), 0);

    PressButton("AcceptTradeButton");
    EXPECT_TRUE(Find("AcceptTradeButton").GetProperty(ui_property::Ghosted));
    Tell(game_event::TradeAccepted, InstanceID::Null);
    EXPECT_FALSE(Find("AcceptTradeButton").GetProperty(ui_property::Ghosted));
    PressButton("DeclineTradeButton");
    EXPECT_THAT(Asked(), ElementsAre("AcceptOffers", "DeclineOffers"));

    // How many she means is asked for this partner alone; and one may go while something is dragged.
    Drag(PlaceOf(0), MiddleOf(List("TradeListBoxSelf")));
    ASSERT_TRUE(IsSeen("StackableField"));
    Tell(game_event::TradeEnded, Bo, 0u);
    EXPECT_FALSE(IsSeen("StackableField"));
    Trade();
    Tell(game_event::TradeItemAdded, Self(), InstanceID{Lamp}, 1u);
    RunFrame();
    Point(MiddleOf(*List("TradeListBoxSelf").GetItem(0)));
    RunFrame();
    Press(action::CLICK_LEFT);
    Point(Land);
    RunFrame();
    Tell(game_event::TradeEnded, Self(), 0u);
    RunFrame();
    Release(action::CLICK_LEFT);
    RunFrame();
    EXPECT_THAT(Asked(), IsEmpty());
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
        Tell(game_event::BookOpened, hasPages, uint32_t{UIName("bound")}, LiteralText(u"A Book"),
             LiteralText(wpstring(text)), 0u);
    };
    const auto lines = [](int count) {
        std::u16string text;
        for (int i = 0; i < count; i++)
            text += u"line\n";
        return text;
    };
    const auto header = [] { return TextOf("BookClientAreaTextHeader"); };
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
    EXPECT_EQ(body.GetScrollY(), 3 * body.GetHeight());
    EXPECT_EQ(head.GetScrollY(), 3 * head.GetHeight()) << "it stands over its page";
    Click(MiddleOf(body), action::CLICK_LEFT);
    EXPECT_EQ(TextOf("PageNumberText"), "5 of 5");
    EXPECT_EQ(body.GetScrollY(), 4 * body.GetHeight());
    PressButton("BookSliderRight");
    EXPECT_EQ(TextOf("PageNumberText"), "5 of 5");
    Click(MiddleOf(body), action::CLICK_LEFT);
    EXPECT_FALSE(IsSeen("Book")) << "it was the last page";

    std::u16string endless = u"<H>" + std::u16string(3000, u'W') + u"</H>";
    for (int i = 0; i < 2000; i++)
        endless += u"x<BR>";
    open(endless);
    EXPECT_EQ(TextOf("PageNumberText"), "1 of 1,000");
    EXPECT_THAT(header(), testing::StartsWith("WWW"));
    EXPECT_LT(header().find(" \n"), 60u) << "its first line is cut";
    open(u"A sign<BR>", false);
    EXPECT_FALSE(IsSeen("BookBottom"));
    PressButton("BookCloseButton");
    EXPECT_FALSE(IsSeen("Book"));
}

}  // namespace
