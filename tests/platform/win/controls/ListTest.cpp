// Lists and tabs, worked as a user works them.

#include <gmock/gmock.h>

#include "platform/Text.h"
#include "platform/win/controls/ListControls.h"
#include "tests/platform/win/Stage.h"

namespace platform {
namespace {

using testing::ElementsAre;

constexpr int32_t List = 10, Tabs = 11;

// Filled by StageProc, which as a plain function has no access to the fixture.
std::vector<std::string> notices;
std::u16string edited;

// Turns notices into short texts that the tests compare. The return value only says whether a
// message was handled; the answer to a notice goes through SetDialogResult.
intptr_t StageProc(Window window, uint32_t message, uintptr_t, intptr_t lParam) {
    if (message == message::InitDialog) return 1;
    if (message != message::Notify) return 0;
    // Only the common header may be read until the sender is known, since the larger
    // list_view::Notice fits the list alone.
    if (reinterpret_cast<const NotifyHeader*>(lParam)->id == Tabs) {
        if (reinterpret_cast<const NotifyHeader*>(lParam)->code == tab_control::SelectionChanged)
            notices.push_back("tab");
        return 0;
    }
    const auto& notice = *reinterpret_cast<const list_view::Notice*>(lParam);
    const auto told = std::string(1, static_cast<char>(notice.data));  // rows are known by their data
    // The answer unless a case below sets another one.
    window.SetDialogResult(0);
    switch (notice.code) {
        case list_view::ItemChanged:
            // A change of selection arrives as one notice per row, and the new state tells whether
            // the row gained or lost it.
            notices.push_back(told + (notice.newState & list_view::Selected ? " chosen" : " left"));
            break;
        case list_view::ItemActivated: notices.push_back(told + " activated"); break;
        case list_view::ColumnClicked: notices.push_back("column " + std::to_string(notice.column)); break;
        case list_view::LabelEdited: {
            const auto& label = *reinterpret_cast<const list_view::TextNotice*>(lParam);
            // A null text means that the edit was given up.
            notices.push_back(label.item.text ? ToUtf8(label.item.text) : "given up");
            // Accepts the new label; EditsLabelsInPlace relies on this to find "Beech" in the
            // list.
            window.SetDialogResult(1);
            break;
        }
        default: break;
    }
    return 1;
}

class ListTest : public testing::Test {
protected:
    ListTest() {
        // Comes first, as the dialog below is built from these control classes.
        UseListControls();
        constexpr uint32_t Stop = style::Visible | style::TabStop;
        constexpr uint32_t ListStyle = list_view::Report | list_view::SingleSelection | list_view::EditLabels;
        dialog = CreateDialog({.style = style::Overlapped,
                               .place = {0, 0, 300, 160},
                               .title = u"Lists",
                               .controls = {{list_view::Class, List, Stop | ListStyle, {0, 0, 300, 80}},
                                            {tab_control::Class, Tabs, Stop, {0, 90, 300, 150}}}},
                              {}, StageProc);
        dialog.Show();
        list = dialog.Item(List);
        for (const char16_t* title : {u"World", u"Status"}) {
            const header::Item column{.text = title, .width = 150};
            // Position 99 lies past the end, so the column is appended: World becomes 0 and Status
            // 1.
            list.Send(list_view::InsertColumn, 99, reinterpret_cast<intptr_t>(&column));
        }
        // Cedar and Clover share their first letter, so they go by their second. The rows are B,
        // A, e and l in the notices.
        for (const char16_t* name : {u"Birch", u"Ash", u"Cedar", u"Clover"})
            Insert(name, name[0] == u'C' ? name[1] : name[0]);
        list.Focus();
        Settle(dialog);
        // Drops what building and focusing have caused, so a test sees only its own notices.
        notices.clear();
    }
    ~ListTest() override { dialog.Destroy(); }

    void Insert(const char16_t* name, uintptr_t data) const {
        using Item = list_view::Item;
        // The largest row number appends, which keeps the rows in the order they were inserted.
        const Item item{.fields = Item::Text | Item::Data, .row = INT32_MAX, .text = name, .data = data};
        list.Send(list_view::InsertItem, 0, reinterpret_cast<intptr_t>(&item));
    }
    std::string Names() const {
        std::string names;
        for (int32_t row = 0; row < list.Send(list_view::GetCount); ++row) {
            list_view::Item item{.fields = list_view::Item::Text, .row = row};
            // GetItem fills in the text, which is copied into names before the next call.
            list.Send(list_view::GetItem, 0, reinterpret_cast<intptr_t>(&item));
            names += ToUtf8(item.text) + " ";
        }
        return names;
    }

    Window dialog, list;
};

TEST_F(ListTest, TellsEachRowThatChanges) {
    // No row is chosen at first, so the first Down takes Birch instead of moving on to Ash.
    Play(dialog, "key Down; key Down; key Enter");
    EXPECT_THAT(notices, ElementsAre("B chosen", "B left", "A chosen", "A activated"));
    notices.clear();
    // Typing searches by a growing prefix: "c" finds Cedar, "cl" moves on to Clover, and "clo"
    // still fits it, so the last letter changes nothing.
    Play(dialog, "type \"clo\"");
    EXPECT_THAT(notices, ElementsAre("A left", "e chosen", "e left", "l chosen"));
    notices.clear();
    Play(dialog, "click 200 140");  // below the rows
    EXPECT_THAT(notices, ElementsAre("l left"));
    EXPECT_EQ(list.Send(list_view::GetSelectedCount), 0);
}

TEST_F(ListTest, KeepsTheChosenRowWhenSorted) {
    // Up from the first row enters the titles and leaves the row chosen, so it causes no notice.
    // Right then reaches column 1, and Space clicks it.
    Play(dialog, "key Down; key Up; key Right; key Space");  // up to the titles
    EXPECT_THAT(notices, ElementsAre("B chosen", "column 1"));
    // Captures nothing, so it converts to a plain function pointer that fits into lParam. The data
    // are letter codes, 65 for A up to 108 for l, so the subtraction cannot overflow.
    const list_view::Comparison byData = [](uintptr_t a, uintptr_t b, uintptr_t) {
        return static_cast<int>(a) - static_cast<int>(b);
    };
    list.Send(list_view::Sort, 0, reinterpret_cast<intptr_t>(byData));
    EXPECT_EQ(Names(), "Ash Birch Cedar Clover ");
    // Searching from -1 includes row 0. Birch moved from row 0 to 1 and is still the chosen one.
    EXPECT_EQ(list.Send(list_view::GetNext, static_cast<uintptr_t>(-1), list_view::Selected), 1);
    notices.clear();
    list.Send(list_view::DeleteItem, 1);
    // Deleting the chosen row reports that it was left, and no neighbor is chosen in its place.
    EXPECT_THAT(notices, ElementsAre("B left"));
    EXPECT_EQ(list.Send(list_view::GetSelectedCount), 0);
}

TEST_F(ListTest, EditsLabelsInPlace) {
    list.Send(list_view::EditLabel, 0);
    // The typed text replaces the old label as a whole instead of being added to it.
    Play(dialog, "type \"Beech\"; key Enter");
    list.Send(list_view::EditLabel, 1);
    Play(dialog, "type \"Oak\"; key Esc");
    EXPECT_THAT(notices, ElementsAre("Beech", "given up"));
    // Esc left Ash as it was. The focus must also return from the edit field to the list.
    EXPECT_EQ(Names(), "Beech Ash Cedar Clover ");
    EXPECT_EQ(FocusWindow(), list);
}

TEST_F(ListTest, ScrollsOnlyWhatDoesNotFit) {
    // Two columns of 150 and four rows fit, so neither bar is there.
    EXPECT_FALSE(list.Style() & (style::VScroll | style::HScroll));
    for (int i = 0; i < 50; ++i)
        Insert(u"Row", 'r');
    EXPECT_TRUE(list.Style() & style::VScroll);
    Play(dialog, "key End");
    const intptr_t page = list.Send(list_view::GetRowsPerPage);
    // With 4 + 50 rows, End puts the last one at the bottom of the page, so the top row is 54 less
    // a page.
    EXPECT_EQ(list.Send(list_view::GetTopRow), 54 - page);
    list.Send(list_view::DeleteAll);
    EXPECT_FALSE(list.Style() & style::VScroll);
    // The scroll position has to go back to 0 too, or it would point past the end of the empty
    // list.
    EXPECT_EQ(list.Send(list_view::GetTopRow), 0);
}

TEST_F(ListTest, ChangesTabsByMouseAndKeys) {
    const Window tabs = dialog.Item(Tabs);
    for (const char16_t* title : {u"One", u"Two", u"Three"}) {
        const tab_control::Item item{.text = title, .data = title[1]};
        tabs.Send(tab_control::InsertItem, 99, reinterpret_cast<intptr_t>(&item));
    }
    // The first tab inserted becomes the selected one by itself, and without a notice, as the
    // count below shows.
    EXPECT_EQ(tabs.Send(tab_control::GetSelected), 0);
    tabs.Focus();
    // Goes to tab 2, 1 and 0. The last Left finds no tab before the first and does not wrap round,
    // so only three notices come.
    Play(dialog, "key End; key Left; key Home; key Left");
    EXPECT_THAT(notices, ElementsAre("tab", "tab", "tab"));
    EXPECT_EQ(tabs.Send(tab_control::GetSelected), 0);
    PixelRect page = tabs.ClientRect();
    // With 0 the rectangle shrinks to the page below the tabs; with 1 it grows back. The two must
    // undo each other exactly.
    tabs.Send(tab_control::AdjustRect, 0, reinterpret_cast<intptr_t>(&page));
    EXPECT_GT(page.top, 10);
    tabs.Send(tab_control::AdjustRect, 1, reinterpret_cast<intptr_t>(&page));
    EXPECT_EQ(page, tabs.ClientRect());
}

}  // namespace
}  // namespace platform
