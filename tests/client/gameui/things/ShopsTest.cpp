// The windows of shops: scripts tell what is for sale, the player says what he wants, and his script is asked.

#include "client/gameui/common/DraggedItem.h"
#include "client/qualities/records/Adaptors.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "core/document/PFileParser.h"
#include "tests/client/gameui/play/PlayTest.h"
#include "tests/client/gameui/play/ScriptCallLog.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

// These tests see the shop, catalog and consignment windows from both sides. A test plays the
// server by firing events, presses buttons and rows, and then reads from the log which script
// functions the windows called; a call is recognised by the four digits its entry begins with.
// Take hands over what was logged since the last time, so a test discards earlier calls right
// before the step it looks at.
class ShopsTest : public PlayTest {
protected:
    void SetUp() override {
        PlayTest::SetUp();
        log.emplace();
    }
    void TearDown() override {
        // Without this the log would live until the fixture is destroyed, which happens after
        // PlayTest::TearDown.
        log.reset();
        PlayTest::TearDown();
    }

    template <class... Arguments, class... Given>
    static void TellAll(const GameEvent<Arguments...>& event, const Given&... given) {
        GameEventRegistry::Get()->Fire(event, given...);
    }
    // The number is both the key of the sale and the id of its object, so StockChanged for
    // InstanceID{3} means the sale made with number 3. A stock of -1 stands for wares without end,
    // which the window calls plenty.
    static UIShopSale SaleOf(uint32_t number, int32_t stock, float cost = 3, SaleState state = SaleState::Open) {
        UIShopSale sale;
        sale.key = number;
        sale.object = InstanceID{number};
        sale.name = LiteralText(u"ware");
        sale.cost = cost;
        sale.stock = stock;
        sale.state = state;
        return sale;
    }
    // first and total say which part of how many wares this is, and need not fit the sales given:
    // a test of the page buttons can pass an empty list.
    static UIShop ShopOf(std::initializer_list<UIShopSale> sales, uint32_t first = 0, uint32_t total = 0) {
        UIShop shop;
        shop.name = LiteralText(u"The mill");
        shop.description = LiteralText(u"Wares");
        shop.sortLabel = LiteralText(u"Price");
        for (const UIShopSale& each : sales)
            shop.sales.Append(each);
        shop.firstSale = first;
        shop.saleCount = total;
        return shop;
    }
    static UIListBox& ListIn(const char* window) {
        // Shop and Consignment both call their list ItemList, so it is looked up below the window
        // and not by its name alone.
        return *Find(window).FindDescendantById(UIName("ItemList"))->AsListBox();
    }
    static std::vector<std::string> Column(const char* window, const char* part) {
        std::vector<std::string> texts;
        UIListBox& list = ListIn(window);
        // Goes over spare rows as well; their texts are empty, which is why three consignments
        // give four entries.
        for (int32_t i = 0; i < list.Count(); i++)
            texts.emplace_back(
                list.GetItem(i)->FindDescendantById(UIName(part))->AsText()->GetText().ToNarrow().Text());
        return texts;
    }
    static void PressRow(const char* window, int32_t row, uint32_t action = action::CLICK_LEFT) {
        UIManager::Get()->SendElementMessage(UIName("Sale"), ListIn(window).GetItem(row), ui_message::MousePress,
                                             action);
    }
    void JumpBy(double seconds) {
        GameClock::AdvanceTo(GameClock::GameTime() + seconds);
        RunFrame();
    }
    static bool IsGhosted(const char* button) { return Find(button).GetProperty(ui_property::Ghosted); }
    // Changes the text but strikes no key; a test that needs the window to notice typing sends
    // character_input itself.
    static void Type(const char* entry, const char16_t* words) { Find(entry).AsText()->SetTextString(words); }

    // Something in his pack, which the server has told of.
    void Make(uint64_t id, const char* thing, int32_t count) {
        PString text;
        text.Format("0x10058 [ id [ %llu ] weenie [ class [ %s.qualities ] int [ Count [ %d ] ] ] ]",
                    static_cast<unsigned long long>(id), thing, count);
        PFileNode message;
        ASSERT_TRUE(PFileParser().ParseString(message, text));
        ASSERT_TRUE(Say(message));
        RunFrame();
    }
    void Drop(uint64_t item, const char* window, const char* target) {
        // CoinsField merely carries the item here: a drop record points to an element, so the
        // item's data are written on that element first.
        UIElement& icon = Find("CoinsField");
        const DraggedItem dragged{.item = InstanceID{item}, .container = PlayerWeenie()->GetID()};
        dragged.WriteTo(icon);
        const UIDropRecord drop{&icon, true};
        Find(window)
            .FindDescendantById(UIName(target))
            ->SendMessage(ui_message::StopDragItem, reinterpret_cast<uintptr_t>(&drop));
    }

    std::optional<ScriptCallLog> log;
};

TEST_F(ShopsTest, LeafsThroughWares) {
    EXPECT_FALSE(UIManager::Get()->FindElement(UIName("Shop"))) << "nobody needs it yet";
    const auto pages = [] { return std::pair(!IsGhosted("ShopPrevButton"), !IsGhosted("ShopNextButton")); };
    // A page holds seven wares, so there is a next one when first + 7 is less than total: 0 + 7 <
    // 7 fails, 0 + 7 < 8 holds, 7 + 7 < 14 fails again. The last case has the greatest 32-bit
    // total, which must not be taken for a negative number.
    constexpr struct {
        uint32_t first, total;
        std::pair<bool, bool> pages;
    } Cases[] = {{0, 3, {false, false}},
                 {0, 7, {false, false}},
                 {0, 8, {false, true}},
                 {7, 14, {true, false}},
                 {1, 0xFFFFFFFF, {true, true}}};
    for (const auto& [first, total, expected] : Cases) {
        TellPlayer(game_event::ShopOpened, ShopOf({}, first, total));
        EXPECT_EQ(pages(), expected) << first << " of " << total;
    }

    TellPlayer(
        game_event::ShopOpened,
        ShopOf({SaleOf(1, -1, 2.5f), SaleOf(2, 0), SaleOf(3, 4), SaleOf(4, 1, 3, SaleState::Restricted)}, 7, 20));
    EXPECT_TRUE(IsSeen("Shop"));
    EXPECT_EQ(TextOf("ShopName"), "The mill");
    EXPECT_THAT(Column("Shop", "CostQuantity"), ElementsAre("2.50", "3", "3", "3"));
    EXPECT_THAT(Column("Shop", "StockQuantity"), ElementsAre("plenty", "none left", "4", "yours"));
    TellPlayer(game_event::StockChanged, InstanceID{3}, 0);
    EXPECT_EQ(Column("Shop", "StockQuantity").at(2), "none left");

    (void)log->Take();
    PressButton("ShopNextButton");
    EXPECT_THAT(log->Take(), Contains(StartsWith("00d9")));
    // While the answer is awaited neither button works, though a first of 7 out of 20 would allow
    // both.
    EXPECT_EQ(pages(), std::pair(false, false));
    TellPlayer(game_event::SalesPaged, 7u, 20u);
    EXPECT_EQ(pages(), std::pair(false, false)) << "one page a second";
    JumpBy(1.1);
    EXPECT_EQ(pages(), std::pair(true, true));

    Type("SortText", u"12");
    const auto say = [](const char* what) {
        UIManager::Get()->SendElementMessage(UIName("SortText"), &Find("SortText"), UIName(what), 0);
    };
    say("character_input");
    // Typing starts a wait of about three seconds: nothing is asked after 2.5, and after 3.1 in
    // all the request has gone out.
    JumpBy(2.5);
    EXPECT_THAT(log->Take(), Not(Contains(StartsWith("00db"))));
    JumpBy(0.6);
    EXPECT_THAT(log->Take(), Contains(StartsWith("00db")));
    JumpBy(1.1);
    // Leaving the entry does not wait that long: the request is out by the next frame.
    say("deactivated");
    RunFrame();
    EXPECT_THAT(log->Take(), Contains(StartsWith("00db")));

    PressButton("ShopCloseButton");
    EXPECT_FALSE(IsSeen("Shop"));
    // Closing hides the window; about two minutes later it is given up altogether.
    JumpBy(121);
    RunFrame();  // which deletes what was to go
    EXPECT_FALSE(UIManager::Get()->FindElement(UIName("Shop")));
}

TEST_F(ShopsTest, BuysWhatWasAsked) {
    TellPlayer(game_event::ShopOpened, ShopOf({SaleOf(1, 5), SaleOf(2, 0)}, 0, 2));
    EXPECT_TRUE(IsGhosted("PurchaseButton"));
    // Row 1 has a stock of 0. It can be chosen and its button pressed, but then a message takes
    // the place of the request.
    PressRow("Shop", 1);
    EXPECT_FALSE(IsGhosted("PurchaseButton"));
    (void)log->Take();
    PressButton("PurchaseButton");
    EXPECT_THAT(log->Take(), IsEmpty()) << "there is none left";
    RunFrame();
    PressButton("OkButton");
    PressRow("Shop", 0);
    PressButton("PurchaseButton");
    EXPECT_THAT(log->Take(), Contains(StartsWith("00d3")));
    RunFrame();
    PressButton("OkButton");  // he cannot pay

    // The selection outlives news, as long as the ware does.
    TellPlayer(game_event::SalesChanged, ShopOf({SaleOf(1, 4), SaleOf(2, 3)}, 0, 2));
    EXPECT_FALSE(IsGhosted("PurchaseButton"));
    // Ware 2 now lies in row 0, where the chosen ware 1 was. The button is ghosted because the
    // choice belongs to the ware and not to the row.
    TellPlayer(game_event::SalesChanged, ShopOf({SaleOf(2, 3)}, 0, 1));
    EXPECT_TRUE(IsGhosted("PurchaseButton"));

    // Only the question that is seen can be answered.
    TellPlayer(game_event::PurchaseAsked, wpstring(u"oil"), 2u, wpstring(u"coins"), 6u);
    RunFrame();
    ASSERT_TRUE(IsSeen("ConfirmationField"));
    (void)log->Take();
    // 999 is not the number of the question on the screen, so this answer must not count for it.
    TellAll(game_event::PopupAnswered, 999u, true);
    EXPECT_THAT(log->Take(), IsEmpty());
    PressButton("YesButton");
    EXPECT_THAT(log->Take(), Contains(StartsWith("00d1")));
    TellPlayer(game_event::PurchaseAsked, wpstring(u"oil"), 1u, wpstring(u"coins"), 3u);
    TellPlayer(game_event::CatalogClosed);
    RunFrame();
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    EXPECT_FALSE(IsSeen("Shop"));
}

TEST_F(ShopsTest, CatalogKeepsWhatIsChosen) {
    const auto store = [](uint32_t number, uint32_t sales) {
        UIShop shop = ShopOf({}, 0, sales);
        shop.id = number;
        return shop;
    };
    TellPlayer(game_event::CatalogOpened, LiteralText(u"Welcome"), std::vector{store(4, 0), store(5, 12)});
    EXPECT_TRUE(IsGhosted("EnterStoreButton"));
    const auto field = [](int32_t row) {
        return Find("StoreList").AsListBox()->GetItem(row)->FindDescendantById(UIName("SelectionField"));
    };
    const auto press = [&](int32_t row, uint32_t action) {
        UIManager::Get()->SendElementMessage(UIName("SelectionField"), field(row), ui_message::MousePress, action);
    };
    EXPECT_EQ(field(0)->FindDescendantById(UIName("StoreSize"))->AsText()->GetText(), wpstring());
    press(1, action::CLICK_LEFT);
    // Store 5 moves from row 1 to row 0 and its sales fall from 12 to 11; it stays chosen because
    // it is found again by its id.
    TellPlayer(game_event::CatalogOpened, LiteralText(u"Welcome"), std::vector{store(5, 11), store(4, 0)});
    EXPECT_EQ(field(0)->GetStateId(), UIName("selected"));
    (void)log->Take();
    PressButton("EnterStoreButton");
    press(1, action::DOUBLE_CLICK_LEFT);
    PressButton("ConsignmentButton");
    PressButton("CatalogCloseButton");
    EXPECT_THAT(log->Take(),
                ElementsAre(StartsWith("00d8"), StartsWith("00d8"), StartsWith("00d7"), StartsWith("00d5")));
    EXPECT_FALSE(IsSeen("Catalog"));
}

TEST_F(ShopsTest, OthersSellForHim) {
    Make(101, "oil", 7);
    Make(102, "oil", 1);
    Make(103, "iron", 4);
    UIShopSale oil = SaleOf(1, 3, 4);
    // The sale now stands for flasks 101, so dropping the same stack on its row counts as more of
    // it.
    oil.object = InstanceID{101};
    TellPlayer(game_event::ConsignmentsOpened,
               ShopOf({oil, SaleOf(2, 1, 9, SaleState::Expired), SaleOf(3, 1, 20, SaleState::Sold)}));
    // The state decides these texts and not the stock, which is above 0 for all three. The fourth
    // entry is a spare row.
    EXPECT_THAT(Column("Consignment", "StockQuantity"), ElementsAre("for sale", "not wanted", "sold", ""));
    EXPECT_TRUE(IsGhosted("ConsignmentNextButton") && IsGhosted("ConsignmentPrevButton"));
    PressRow("Consignment", 2);
    (void)log->Take();
    PressButton("CollectConsignmentButton");
    EXPECT_THAT(log->Take(), ElementsAre(StartsWith("00e0")));

    // What is dropped on nothing of its kind begins a sale.
    const auto drop = [&](uint64_t item) {
        // Drop sends a message but leaves the mouse alone. The list goes by the row under the
        // mouse, so that is put ten pixels into the first row, the sale of oil.
        Point(ListIn("Consignment").GetItem(0)->GetScreenPlace() + platform::Point{10, 10});
        RunFrame();
        Drop(item, "Consignment", "ItemList");
        return Find("StackableField").FindDescendantById(UIName("Label"))->AsText()->GetText();
    };
    EXPECT_EQ(drop(101), u"How many more?");
    // Iron is not what row 0 sells, so it is to become a new sale, and as there are 4 the amount
    // is asked first.
    EXPECT_EQ(drop(103), u"How many are for sale?");
    PressButton("StackCancelButton");
    Drop(102, "Consignment", "ItemList");
    ASSERT_TRUE(IsSeen("NewSaleField"));
    // True means that a message came up; its text was compared and it was closed. False means
    // there was none, and then expected is not looked at.
    const auto answer = [&](const char* expected) {
        PressButton("AddSaleButton");
        RunFrame();
        if (!IsSeen("MessageField")) return false;
        EXPECT_EQ(Find("MessageField").FindDescendantById(UIName("TextField"))->AsText()->GetText(),
                  PString(expected).ToWide());
        PressButton("OkButton");
        RunFrame();
        return true;
    };
    // No price, a price of nothing, and one above 4294967295, the greatest 32-bit number, are
    // refused with the same words.
    for (const char16_t* const price : {u"", u"0", u"99999999999"}) {
        Type("NewSalePrice", price);
        EXPECT_TRUE(answer("It needs a price: a number of coins."));
    }
    Type("NewSalePrice", u"5");
    EXPECT_FALSE(answer(""));
    ASSERT_TRUE(IsSeen("ConfirmationField"));

    // The question is about this ware, and no other one.
    (void)log->Take();
    // Another ware is laid down while the question about the old one is still open. That question
    // has to go, or a Yes would be given to something he was not asked about.
    Drop(101, "NewSaleField", "NewSale");
    ASSERT_TRUE(IsSeen("StackableField"));
    EXPECT_TRUE(Find("AmountEntry").IsActive()) << "he can type at once";
    Type("AmountEntry", u"3");
    PressButton("StackOkButton");
    RunFrame();
    EXPECT_FALSE(IsSeen("ConfirmationField"));
    Type("NewSalePrice", u"5");
    EXPECT_FALSE(answer(""));
    (void)log->Take();
    PressButton("YesButton");
    EXPECT_THAT(log->Take(), ElementsAre(StartsWith("00dd")));
    EXPECT_FALSE(IsSeen("NewSaleField"));
    PressButton("NewConsignmentButton");
    EXPECT_TRUE(answer("Nothing lies there that could be sold."));
    TellPlayer(game_event::ConsignmentsClosed);
    EXPECT_FALSE(IsSeen("NewSaleField") || IsSeen("Consignment"));
}

}  // namespace
