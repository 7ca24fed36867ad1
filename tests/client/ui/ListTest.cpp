// Lists, menus, trees and meters: elements that arrange others.

#include <gmock/gmock.h>

#include "client/ui/elements/UIMenu.h"
#include "client/ui/elements/UIMeter.h"
#include "client/ui/elements/UIText.h"
#include "client/ui/elements/UITree.h"
#include "core/ids/Actions.h"
#include "tests/client/ui/Interface.h"

using testing::ElementsAre;

namespace {

class ListTest : public InterfaceTest {
protected:
    using Places = std::vector<std::pair<int32_t, int32_t>>;

    void SetUp() override {
        InterfaceTest::SetUp();
        // The item is a top level element without anchors, so that a list may place it and
        // MakeItem may give it any size. It has to be in the layout before ShowList stores it.
        UIElementDesc& item = Add("item", "field", {0, 0, 30, 16});
        item.left = item.top = item.right = item.bottom = UIAnchor::None;
        for (const char* each : {"normal", "chosen"})
            State(item, UIName(each));
        item.initialState = UIName("normal");
    }

    // At (100, 100) on the screen.
    UIListBox& ShowList(const char* type, int32_t width, int32_t height,
                        std::initializer_list<const char*> properties) {
        // The list starts at the window's corner, so an item at (x, y) in the list is met by the
        // mouse at (100 + x, 100 + y). The tests below reckon with this.
        UIElementDesc& window = Add("window", "field", {100, 100, 400, 400});
        UIElementDesc& description = AddChild(window, "list", type, {0, 0, width, height});
        for (const char* each : properties)
            Set(description, UIName(each), Kind::Bool);
        Set(description, ui_list::ItemNormalState, Kind::Id, UIName("normal"));
        Set(description, ui_list::ItemSelectedState, Kind::Id, UIName("chosen"));
        Show("window");
        return *Find("list").AsListBox();
    }
    // Works only after a Show, because the item is made from the stored layout. Until it is added
    // to a list or a tree the item has no parent.
    UIElement* MakeItem(int32_t width = 30, int32_t height = 16) {
        UIElement* const item = manager->CreateLayout(LayoutId, UIName("item"));
        item->SetPlaced();
        item->SetSize(width, height);
        return item;
    }
    // Adds the items without laying them out one by one. EndBatch places them together, so places
    // are not to be read before it.
    void Fill(UIListBox& list, int count) {
        for (int i = 0; i < count; i++)
            list.AddItemNoLayout(MakeItem());
        list.EndBatch();
    }
    static Places PlacesIn(const UIListBox& list) {
        Places places;
        for (int32_t i = 0; i < list.Count(); i++)
            places.emplace_back(list.GetItem(i)->GetX(), list.GetItem(i)->GetY());
        return places;
    }
};

// Items are 30 by 16. With two columns, three items need two rows and are filled in downwards, so
// the third stands at (30, 0). Set to horizontal, the list fills a row first and the second and
// third change places.
TEST_F(ListTest, LaysItemsOutInCells) {
    UIListBox& list = ShowList("listbox", 100, 64, {});
    EXPECT_EQ(list.RowOf(0), -1);
    list.SetIntProperty(UIName("max_columns"), 2);
    Fill(list, 3);
    EXPECT_EQ(PlacesIn(list), (Places{{0, 0}, {0, 16}, {30, 0}}));
    list.SetBoolProperty(UIName("horizontal"), true);
    list.LayOutItems();
    EXPECT_EQ(PlacesIn(list), (Places{{0, 0}, {30, 0}, {0, 16}}));
    EXPECT_EQ(list.ItemIndexAt({135, 105}), 1);
    EXPECT_EQ(list.ItemIndexAt({105, 120}), 2);
    // The point is (35, 20) in the list, which is the second column and the second row. That would
    // be index 3, and there are just three items.
    EXPECT_EQ(list.ItemIndexAt({135, 120}), -1) << "a cell without an item";
    // The largest integer stands for no limit. All items then share one row, and reckoning with
    // the number of columns must not overflow.
    list.SetIntProperty(UIName("max_columns"), 0x7FFFFFFF);
    EXPECT_EQ(PlacesIn(list), (Places{{0, 0}, {30, 0}, {60, 0}}));
}

TEST_F(ListTest, CellsMayHaveSeveralSizes) {
    UIListBox& list = ShowList("listboxmsize", 100, 40, {"horizontal"});
    list.SetIntProperty(UIName("max_columns"), 2);
    for (const auto& [width, height] : {std::pair{20, 10}, {30, 25}, {50, 12}, {10, 8}, {5, 30}})
        list.AddItem(MakeItem(width, height));
    // A column is as wide as its widest item and a row as high as its highest. The first column
    // holds widths of 20, 50 and 5, so the second begins at 50. The rows are 25, 12 and 30 high
    // and begin at 0, 25 and 37.
    EXPECT_EQ(PlacesIn(list), (Places{{0, 0}, {50, 0}, {0, 25}, {50, 25}, {0, 37}}));
    EXPECT_EQ(list.ItemIndexAt({155, 130}), 3);
    // The rows add up to 67 and the list shows 40, so the view can go down by 27 at most. The last
    // item moves from 37 to 10, and ScrollToEnd must arrive at the same place.
    list.EnsureVisible(4, true);
    EXPECT_EQ(list.GetItem(4)->GetY(), 10) << "its end is the list's end";
    list.ScrollToEnd();
    EXPECT_EQ(list.GetItem(4)->GetY(), 10);
}

TEST_F(ListTest, ScrollsByWholeItemsOrSmoothly) {
    UIListBox& list = ShowList("listbox", 30, 64, {});
    Fill(list, 20);
    Listen("list", {"new_view"});
    // Index 1 is the vertical direction. Without smooth movement 37 is cut down to whole items: 37
    // / 16 gives row 2, so the view stands at 32.
    list.SetIntProperty(ui_list::View[1], 37);
    EXPECT_EQ(list.GetTopRow(), 2);
    EXPECT_EQ(list.GetItem(2)->GetY(), 0);
    list.ScrollToEnd();
    // Twenty items are 320 high and 64 are in view, so the end is at 256 and the last item, at
    // 304, appears at 48.
    EXPECT_EQ(list.GetItem(19)->GetY(), 48) << "the end of a list is not behind it";
    EXPECT_EQ(TakeLog().size(), 2u);
    // The first item is deleted each time, since the others move up to fill its place. Five items
    // leave a height of 80, and the view returns from 256 to 80 - 64 = 16.
    for (int i = 0; i < 15; i++)
        list.DeleteItem(list.GetItem(0));
    EXPECT_EQ(list.GetItem(4)->GetY(), 48) << "the view goes back when nothing is left there";

    Fill(list, 15);
    list.ResetView();
    list.SetBoolProperty(UIName("smooth_movement"), true);
    list.SetIntProperty(ui_list::GoalView[1], 100);
    Pass(125);
    // Half of the way after 125 ms means 250 ms for the whole. Smooth movement may also stop
    // within an item, as 50 is no multiple of 16.
    EXPECT_EQ(list.GetItem(0)->GetY(), -50);
    // From 50 there are 150 pixels left for 125 ms. After 62 ms the view is near 50 + 150 x 62 /
    // 125, about 124, and 64 ms later the time is over and it stands at 200.
    list.SetIntProperty(ui_list::GoalView[1], 200);  // on the way: goes on from here, in half the time
    Pass(62);
    EXPECT_NEAR(list.GetItem(0)->GetY(), -125, 2);
    Pass(64);
    EXPECT_EQ(list.GetItem(0)->GetY(), -200);
}

TEST_F(ListTest, SelectsByMouseAndKeys) {
    UIListBox& list = ShowList("listbox", 30, 48, {"click_select", "drag_select", "selected_item_state_change"});
    Fill(list, 5);
    Listen("list", {"new_selection"});
    Click(110, 120);
    EXPECT_EQ(list.GetSelectedIndex(), 1);
    EXPECT_EQ(list.GetItem(1)->GetStateId(), UIName("chosen"));
    EXPECT_EQ(list.GetItem(1)->GetY(), 16) << "a state's own place is not the item's";
    // The press at y 105 selects the first item and the move to 140, with the button held, the
    // third. Together with the click before, this makes the three messages counted below. After
    // the release, moving the mouse must select nothing.
    MoveMouse(110, 105);
    Press();
    MoveMouse(110, 140);
    Pass(10);
    MoveMouse(110, 141);
    EXPECT_EQ(list.GetSelectedIndex(), 2);
    EXPECT_EQ(list.GetItem(1)->GetStateId(), UIName("normal"));
    Release();
    MoveMouse(110, 105);
    Pass(10);
    MoveMouse(110, 106);
    EXPECT_EQ(list.GetSelectedIndex(), 2);
    EXPECT_EQ(TakeLog().size(), 3u);

    // From index 2 the key goes to 3 and 4 and then wraps round to 0. UP wraps back to 4, and the
    // view follows by 32, so that the last item stands at 64 - 32 = 32.
    for (const int32_t expected : {3, 4, 0}) {
        EXPECT_TRUE(list.OnActionPress(action::DOWN));
        EXPECT_EQ(list.GetSelectedIndex(), expected);
    }
    list.OnActionPress(action::UP);
    EXPECT_EQ(list.GetSelectedIndex(), 4);
    EXPECT_EQ(list.GetItem(4)->GetY(), 32) << "the chosen one is in view";
    // An id that no item has clears the selection and does not keep the old one.
    list.SelectById(UIName("nobody"), false);
    EXPECT_EQ(list.GetSelectedIndex(), -1);
}

// Whoever destroys an item, the list forgets it.
TEST_F(ListTest, ItemsMayGoAtAnyTime) {
    UIListBox& list = ShowList("listbox", 30, 48, {});
    Fill(list, 4);
    list.SelectIndex(1, false);
    // The item is destroyed through the manager and not through the list. After the next update
    // the list must have dropped it from its items and its selection and closed the gap.
    manager->DestroyElement(list.GetItem(1));
    Pass(10);
    EXPECT_EQ(list.Count(), 3);
    EXPECT_EQ(list.GetSelectedItem(), nullptr);
    EXPECT_EQ(PlacesIn(list), (Places{{0, 0}, {0, 16}, {0, 32}}));
    list.AddItemNoLayout(MakeItem());
    // The item is selected between AddItemNoLayout and EndBatch. Selecting and scrolling must bear
    // an item that has not been laid out.
    list.SelectIndex(3, false);  // has no place yet
    list.SetIntProperty(ui_list::View[1], 16);
    list.EndBatch();
    // Removing hands the item back alive and without a parent, so it can be put in again. An item
    // that is already in the list is refused by AddItem.
    UIElement* const removed = list.RemoveItemAt(0);
    EXPECT_EQ(removed->GetParent(), nullptr);
    EXPECT_FALSE(list.AddItem(list.GetItem(0)));
    EXPECT_TRUE(list.InsertItemBefore(removed, list.GetItem(1)));
    EXPECT_EQ(list.IndexOf(removed), 1);
    list.Flush();
    Pass(10);
    EXPECT_EQ(list.Count(), 0);
    EXPECT_EQ(list.GetItem(0), nullptr);
}

TEST_F(ListTest, AScrollBarPagesStopsAndIsWorkedByButtons) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 300});
    UIElementDesc& bar = AddChild(window, "bar", "scrollbar", {0, 0, 20, 100});
    Set(bar, ui_scroll::DownButton, Kind::Id, UIName("down"));
    AddChild(bar, "widget", "field", {0, 0, 20, 21});
    Set(AddChild(window, "down", "button", {0, 100, 20, 120}), UIName("hot_button"), Kind::Bool);
    Show("window");
    UIElement& shown = Find("bar");
    const auto position = [&] { return shown.GetFloatProperty(ui_scroll::Position[1]); };
    Listen("bar", {"vertical_page_increment", "vertical_line_increment"});

    MoveMouse(110, 190);
    Press();
    // The pointer is at 90 in the bar, below the thumb that covers 0 to 21, so the press asks for
    // pages. In 550 ms the messages come at 0, 300, 400 and 500, which makes four.
    for (int i = 0; i < 55; i++)
        Pass(10);  // the first at once, one after 0.3 s, then one every 0.1 s
    Release();
    EXPECT_THAT(TakeLog(), ElementsAre("bar vertical_page_increment ...", "bar vertical_page_increment ...",
                                       "bar vertical_page_increment ...", "bar vertical_page_increment ..."));
    Click(110, 210);
    EXPECT_THAT(TakeLog(), ElementsAre("bar vertical_line_increment ..."));

    shown.SetBoolProperty(UIName("stop_locations"), true);
    shown.SetIntProperty(UIName("num_stop_locations"), 5);
    shown.SetBoolProperty(UIName("move_to_touched_position"), true);
    MoveMouse(110, 158);
    // The thumb is 21 high and can travel 79 of the bar's 100. Its middle at 58 means (58 - 10.5)
    // / 79, about 0.6. Five stops lie 0.25 apart, and the nearest is 0.5, which puts the thumb at
    // 39.5, cut to 39.
    Press();  // the thumb's middle there means 0.6
    MoveMouse(110, 158);
    EXPECT_FLOAT_EQ(position(), 0.5f) << "it stays when the mouse does";
    EXPECT_EQ(Find("widget").GetY(), 39);
    Release();
    // One turn of the wheel goes to the next stop. With buttons_interact set, a click on the down
    // button also moves the bar itself, by one more stop to the end.
    Press(action::WHEEL_DOWN);
    EXPECT_FLOAT_EQ(position(), 0.75f);
    shown.SetBoolProperty(UIName("buttons_interact"), true);
    Click(110, 210);
    EXPECT_FLOAT_EQ(position(), 1);
}

TEST_F(ListTest, AMenuOpensAndTellsTheChoice) {
    UIElementDesc& entry = Add("entry", "text", {0, 0, 80, 16});
    entry.left = entry.top = entry.right = entry.bottom = UIAnchor::None;
    UIElementDesc& popup = Add("choices", "field", {0, 0, 100, 40});
    UIElementDesc& list = AddChild(popup, "list", "listbox", {10, 4, 90, 36});
    list.right = list.bottom = UIAnchor::SameEdge;
    list.left = list.top = UIAnchor::OtherEdge;
    list.left = list.top = UIAnchor::None;
    Set(list, UIName("click_select"), Kind::Bool);
    UIElementDesc& window = Add("window", "field", {100, 100, 400, 300});
    UIElementDesc& menu = AddChild(window, "menu", "menu", {50, 50, 130, 70});
    Set(menu, UIName("popup"), Kind::Id, UIName("choices"));
    Set(menu, UIName("listbox"), Kind::Id, UIName("list"));
    Set(menu, UIName("text_item"), Kind::Id, UIName("entry"));
    Set(menu, UIName("selection_display"), Kind::Id, UIName("display"));
    for (const char* each : {"closed", "open", "rollover", "ghosted"})
        State(menu, UIName(each));
    AddChild(menu, "display", "text", {0, 0, 80, 20});
    Show("window");
    UIMenu& shown = static_cast<UIMenu&>(Find("menu"));
    StringInfo text;
    for (const char16_t* each : {u"low", u"high", u"best"}) {
        text.SetLiteral(each);
        // The count taken before adding is the index behind the last entry, so the entries keep
        // the order of the array.
        ASSERT_TRUE(shown.AddTextItem(text, shown.GetItemCount()));
    }
    EXPECT_EQ(shown.GetSelectedIndex(), -1);
    shown.SelectIndex(2);
    // Three entries need 48 pixels and the list in the closed popup has 32, so showing the third
    // has to scroll the first out of sight.
    EXPECT_LT(Find("list").AsListBox()->GetItem(0)->GetY(), 0) << "the list follows what is selected";
    Listen("menu", {"opened", "closed", "new_selection"});

    Click(160, 160);
    EXPECT_EQ(shown.GetStateId(), ui_state::Open);
    // The popup grows to the three entries and its margins, 48 + 8 = 56. It starts at 69, one
    // pixel above the menu's lower edge, and at 50 - 10 = 40, so that the list in it lines up with
    // the menu.
    EXPECT_EQ(Find("choices").Area(), (platform::PixelRect{40, 69, 140, 125}));
    EXPECT_EQ(Find("list").AsListBox()->GetItem(0)->GetY(), 0) << "there is room for all entries";
    // The point is 22 pixels down in the list, which is the second entry. Choosing it also closes
    // the menu, and the selection is told before the closing.
    Click(160, 195);
    EXPECT_EQ(Find("display").AsText()->GetText(), u"high");
    EXPECT_FALSE(shown.IsOpen());
    EXPECT_THAT(TakeLog(), ElementsAre("menu opened", "menu new_selection ...", "menu closed"));

    Click(160, 160);
    Click(380, 280);
    EXPECT_FALSE(shown.IsOpen()) << "a click elsewhere closes it";
    // The menu now ends at 170 in a window 200 high, so 56 pixels do not fit below it. The popup
    // opens upwards and ends at the menu's top.
    shown.MoveTo(50, 150);
    Click(160, 260);
    EXPECT_EQ(Find("choices").GetY(), 150 - 56) << "there is room above alone";
    Click(380, 120);
    shown.MoveTo(50, 50);
    Click(160, 160);
    // The menu is ghosted while it is open. This must close it, and the next click must not open
    // it again.
    shown.SetBoolProperty(ui_property::Ghosted, true);
    Click(160, 160);
    EXPECT_FALSE(shown.IsOpen());
    EXPECT_EQ(shown.GetStateId(), ui_state::Ghosted);

    shown.SetBoolProperty(ui_property::Ghosted, false);
    Click(160, 160);
    manager->DestroyElement(&Find("choices"));
    Pass(10);
    // Two clicks, because the first alone could merely close a menu that still took itself for
    // open.
    Click(160, 160);
    Click(160, 160);
    EXPECT_FALSE(shown.IsOpen()) << "there is nothing more to open";
}

TEST_F(ListTest, TwoWindowsOfOneLayoutScrollAlone) {
    UIElementDesc& window = Add("window", "field", {0, 0, 200, 100});
    UIElementDesc& list = AddChild(window, "list", "listbox", {0, 0, 100, 32});
    Set(list, ui_scroll::VerticalBar, Kind::Id, UIName("bar"));
    Set(list, ui_scroll::DownButton, Kind::Id, UIName("down"));
    AddChild(window, "bar", "scrollbar", {110, 0, 120, 100});
    AddChild(window, "down", "button", {130, 0, 140, 10});
    // Both windows are made from one layout, so each id below exists twice. That is why the test
    // asks each window for its descendant instead of using Find.
    UIElement* const windows[] = {&Show("window"), screen->CreateLayoutElement(LayoutId, UIName("window"))};
    for (UIElement* const each : windows)
        Fill(*each->NeedDescendant(UIName("list"))->AsListBox(), 6);
    // One step comes from the scroll bar and one from the button, so the second list moves by two
    // rows. Six rows with two in view leave four to scroll, and 2 / 4 is the 0.5 expected of its
    // bar. The first window must stay at 0.
    windows[1]->NeedDescendant(UIName("bar"))->SendMessage(ui_scroll::LineSteps[1][1]);
    windows[1]->NeedDescendant(UIName("down"))->SendMessage(ui_message::HotClick);
    for (const int i : {0, 1}) {
        EXPECT_EQ(windows[i]->NeedDescendant(UIName("list"))->AsListBox()->GetTopRow(), 2 * i);
        EXPECT_EQ(windows[i]->NeedDescendant(UIName("bar"))->GetFloatProperty(ui_scroll::Position[1]), 0.5f * i);
    }
}

TEST_F(ListTest, AMeterMovesItsFills) {
    UIElementDesc& meter = Add("meter", "meter", {100, 100, 200, 110});
    for (const char* each : {"left_fill", "right_fill"}) {
        UIElementDesc& fill = AddChild(meter, each, "field", {0, 0, 100, 10});
        for (const char* state : {"a", "b", "c"})
            State(fill, UIName(state));
    }
    UIMeter& shown = static_cast<UIMeter&>(Show("meter"));
    UIElement &left = Find("left_fill"), &right = Find("right_fill");
    shown.SetFloatProperty(ui_meter::Position, 0.25f);
    EXPECT_EQ(left.Area(), (platform::PixelRect{0, 0, 25, 10}));
    EXPECT_EQ(right.Area(), (platform::PixelRect{25, 0, 100, 10}));

    // A state is entered once the position has passed its threshold. At 0.4 this gives a and at
    // 0.8 it gives b. At the end the position is 1, which is not past 1, so b stays.
    shown.AddStateThreshold(UIName("a"), 0.3f);
    shown.AddStateThreshold(UIName("b"), 0.6f);
    shown.AddStateThreshold(UIName("c"), 1);
    shown.SetBoolProperty(ui_meter::SmoothMovement, true);
    shown.SetFloatProperty(ui_meter::Position, 0);
    shown.SetFloatProperty(ui_meter::GoalPosition, 1);
    // The way from 0 to 1 takes 250 ms, so 100 ms make 0.4 and a fill 40 pixels wide.
    Pass(100);
    EXPECT_EQ(left.Area(), (platform::PixelRect{0, 0, 40, 10}));
    EXPECT_EQ(left.GetStateId(), UIName("a"));
    Pass(100);
    EXPECT_EQ(left.GetStateId(), UIName("b"));
    Pass(100);
    EXPECT_EQ(left.GetStateId(), UIName("b"));
    EXPECT_EQ(left.GetWidth(), 100);
    shown.SetFloatProperty(ui_meter::SmoothMovementDuration, 0);
    shown.SetFloatProperty(ui_meter::GoalPosition, 0.5f);
    EXPECT_EQ(left.GetWidth(), 50) << "no time means at once";
    // With MoveFill the fill keeps its width of 100 and is pushed along instead: at 0.25 it begins
    // at 25 - 100 = -75.
    shown.SetBoolProperty(ui_meter::MoveFill, true);
    shown.SetFloatProperty(ui_meter::Position, 0.25f);
    EXPECT_EQ(left.GetX(), -75);
}

TEST_F(ListTest, ATreePlacesAndLinksItsNodes) {
    UIElementDesc& window = Add("window", "field", {100, 100, 400, 400});
    UIElementDesc& description = AddChild(window, "tree", "tree", {0, 0, 200, 200});
    Set(description, UIName("grid"), Kind::Bool);
    Set(description, UIName("node_width"), Kind::Int, 32);
    Set(description, UIName("node_height"), Kind::Int, 32);
    // A property holds 32 bits, so the float goes in as its bit pattern and not as the number 1.
    Set(description, UIName("line_color_red"), Kind::Float, std::bit_cast<uint32_t>(1.0f));
    Show("window");
    UITree& tree = static_cast<UITree&>(Find("tree"));
    UIElement *const root = MakeItem(32, 32), *const child = MakeItem(32, 32);
    EXPECT_TRUE(tree.AddNode(root, 1, 0));
    // The child names its parent by column and row, here (1, 0). This is set before AddNode and is
    // what the line between the two is drawn from.
    child->SetIntProperty(UIName("parent1x"), 1);
    child->SetIntProperty(UIName("parent1y"), 0);
    EXPECT_TRUE(tree.AddNode(child, 1, 2));
    // Rows count upwards from the bottom of the tree. Row 0 stands at 200 - 32 = 168 and row 2 at
    // 200 - 3 x 32 = 104, and column 1 begins at 32.
    EXPECT_EQ(root->Area().Corner(), (platform::Point{32, 168}));
    EXPECT_EQ(child->Area().Corner(), (platform::Point{32, 104}));
    // Adding to a taken place still returns true, but the node that was there first keeps it.
    EXPECT_TRUE(tree.AddNode(MakeItem(), 1, 2));
    EXPECT_EQ(tree.GetElementAt(1, 2), child) << "the place is taken";
    Pass(10);
    RGBAColor color;
    // The point lies in the middle of the column, between the child's lower edge at 136 and the
    // root's top at 168, so no node covers the line there. The update before it is when the
    // picture is drawn.
    EXPECT_TRUE(SurfaceRect(*tree.GetRootLayer()->Picture()).GetPixel(48, 150, color));
    EXPECT_EQ(color.ToARGB(), 0xFFFF0000) << "a line from the node to its child";

    // Row 9 would begin at 200 - 10 x 32 = -120, above the top of the tree. Going to the end must
    // nevertheless leave the root on the bottom row.
    EXPECT_TRUE(tree.AddNode(MakeItem(32, 32), 0, 9));
    tree.ScrollToEnd();
    EXPECT_EQ(root->GetY(), 168);
    Listen("tree", {"new_selection"});
    Click(140, 280);
    EXPECT_EQ(tree.GetSelectedNode(), root);
    EXPECT_THAT(TakeLog(), ElementsAre("tree new_selection ..."));
    // As with a list, a node may be destroyed from outside. After the next update it must be
    // neither selected nor found at its place.
    manager->DestroyElement(root);
    Pass(10);
    EXPECT_EQ(tree.GetSelectedNode(), nullptr);
    EXPECT_FALSE(tree.HasElementAt(1, 0));
    tree.Clear();
    Pass(10);
    EXPECT_TRUE(tree.GetChildren().empty());
}

}  // namespace
