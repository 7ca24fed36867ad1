// Skins and lists of the window classes, on a dialog with controls that have no object of their own.

#include <gmock/gmock.h>

#include "launcher/winlib/TBitmapSkin.h"
#include "launcher/winlib/TDlg.h"
#include "launcher/winlib/TListView.h"
#include "launcher/winlib/TWinApp.h"
#include "tests/platform/win/Stage.h"

namespace launcher {
namespace {

using platform::Rgb;
namespace style = platform::style;

constexpr int32_t Text = 10, Check = 11, Group = 12, Field = 13, Worlds = 14;

// 2 x 2 pixels of the middle grey.
constexpr unsigned char Grey[] = {'B', 'M', 0, 0, 0,  0, 0,   0, 0, 0,   54, 0, 0, 0, 40,  0, 0, 0,   2, 0, 0, 0, 2, 0,
                                  0,   0,   1, 0, 24, 0, 0,   0, 0, 0,   0,  0, 0, 0, 0,   0, 0, 0,   0, 0, 0, 0, 0, 0,
                                  0,   0,   0, 0, 0,  0, 127, 0, 0, 127, 0,  0, 0, 0, 127, 0, 0, 127, 0, 0, 0, 0};

// Gives each test a dialog with a label, a check box, a group box and a field, made from
// resources. The tests call Create themselves, so that a skin can also be set up before the window
// exists.
class SkinTest : public testing::Test {
protected:
    static const platform::Resources& Module() {
        static platform::Resources resources;
        resources.AddBytes("BITMAP", 103, std::as_bytes(std::span(Grey)));
        namespace button = platform::button;
        constexpr uint32_t Shown = style::Visible;
        resources.AddDialog(
            1, {.style = style::Overlapped,
                .place = {0, 0, 200, 120},
                .controls = {{platform::static_text::Class, Text, Shown, {0, 0, 60, 10}, u"Text"},
                             {button::Class, Check, Shown | button::AutoCheckBox, {0, 12, 60, 22}, u"Check"},
                             {button::Class, Group, Shown | button::GroupBox, {0, 24, 60, 60}, u"Group"},
                             {platform::edit::Class, Field, Shown, {70, 0, 120, 12}}}});
        return resources;
    }
    SkinTest() : app(Module()), window(nullptr, platform::ResourceName(1)) {}
    // Works off the queue while app and window still exist; a ListViewTest has lost its list by
    // then.
    ~SkinTest() override { platform::Settle(); }

    platform::Color ColorAt(int32_t x, int32_t y) {
        platform::Settle();
        window.Hwnd().Update();
        return platform::Canvas(window.Hwnd()).GetPixel({x, y});
    }

    TWinApp app;
    TModelessDlg window;
};

TEST_F(SkinTest, PaintsBehindControlsAndFollowsTheColours) {
    using platform::SystemColor;
    const platform::Color before = platform::GetSystemColor(SystemColor::ButtonFace);
    TTintedBitmapSkin skin(window, 103);
    skin.SetLayout(TBitmapSkin::Layout::Tiled);
    ASSERT_TRUE(window.Create());
    window.ShowWin();
    // Two colours, as the second is set after the first has been painted: a tinted bitmap kept
    // from before would show here.
    for (const platform::Color face : {Rgb(200, 120, 80), Rgb(90, 130, 160)}) {
        platform::SetSystemColor(SystemColor::ButtonFace, face);
        for (const int32_t id : {0, Text, Check, Group}) {  // on the dialog itself, and within a control
            const platform::PixelRect rect =
                id ? window.Hwnd().Item(id).PlaceRect() : platform::PixelRect{300, 200, 302, 202};
            const platform::Color seen = ColorAt(rect.right - 2, rect.top + 1);
            // One colour channel at a time. The bitmap is a middle grey, which the tint has to
            // turn into the face colour to within 2.
            for (int shift = 0; shift < 24; shift += 8)
                EXPECT_NEAR(seen >> shift & 0xFF, face >> shift & 0xFF, 2) << id;
        }
        // The field keeps the window colour; the skin must not reach into it.
        const platform::PixelRect field = window.Hwnd().Item(Field).PlaceRect();
        EXPECT_EQ(ColorAt(field.right - 2, field.top + 1), platform::GetSystemColor(SystemColor::Window));
    }
    // The colour is shared beyond this test. The one ASSERT comes before the first change, so no
    // early return can leave it changed.
    platform::SetSystemColor(SystemColor::ButtonFace, before);
}

TEST_F(SkinTest, PutsBackWhatItReplaced) {
    ASSERT_TRUE(window.Create());
    const platform::Window group = window.Hwnd().Item(Group);
    const platform::WindowProc before = group.Proc();
    {
        TSkin skin;
        EXPECT_TRUE(skin.Attach(window));
        const platform::WindowProc ours = group.Proc();
        EXPECT_NE(ours, before);
        TSkin second;
        EXPECT_TRUE(second.Attach(window));
        // A second skin leaves the procedure of the group box as it is, and detaching it below
        // must not disturb the first.
        EXPECT_EQ(group.Proc(), ours);
        EXPECT_TRUE(second.Detach(window));
        EXPECT_FALSE(second.Detach(window));
        const struct {
            int32_t id;
            bool isClipped;
        } cases[] = {{Text, false}, {Check, false}, {Group, false}, {Field, true}};
        window.ShowWin();
        for (const auto& each : cases)
            EXPECT_EQ(skin.ShouldClip(window.Hwnd().Item(each.id)), each.isClipped) << each.id;
    }
    // skin was never detached by hand, so its destructor has to put the procedure back.
    EXPECT_EQ(group.Proc(), before);
}

class ListViewTest : public SkinTest {
protected:
    ListViewTest() : list(&window, Worlds) {}

    // Spells the rows' data as one string, so the data has to be characters.
    std::string Rows() const {
        std::string rows;
        for (int32_t row = 0; row < list.Count(); ++row)
            rows += static_cast<char>(list.DataOf(row));
        return rows;
    }
    TListView list;
};

TEST_F(ListViewTest, SortsByEachColumnAndKeepsTheChosenRow) {
    window.Create();
    window.ShowWin();
    list.SetBounds({0, 100, 300, 220});
    for (int32_t column = 0; column < 3; ++column)
        list.InsertColumn(column, u"Name", -40);
    const char16_t* const worlds[][3] = {{u"oak", u"b", u"3"}, {u"Ash", u"c", u"1"}, {u"\uC11C\uBC84", u"a", u"2"}};
    for (const auto& world : worlds) {
        // The digit of the third column is also the row's data, by which Rows and FindData know
        // it. No sort is on yet, so row stays right for both texts.
        const int32_t row = list.InsertItem(world[0], -1, 0, static_cast<uintptr_t>(world[2][0]));
        list.SetItemText(row, 1, world[1]);
        list.SetItemText(row, 2, world[2]);
    }
    EXPECT_EQ(Rows(), "312");
    ASSERT_TRUE(list.SelectRow(list.FindData('3')));
    // The order after the first click on a title, then after the second, which reverses it. By
    // name, Ash, oak and the Hangul name give 1, 3, 2.
    const char* const sorted[][2] = {{"132", "231"}, {"231", "132"}, {"123", "321"}};
    for (int32_t column = 0; column < 3; ++column) {
        platform::PixelRect title;
        list.Header().Send(platform::header::GetItemRect, static_cast<uintptr_t>(column),
                           reinterpret_cast<intptr_t>(&title));
        // The rectangle is in the header's coordinates, the click in the dialog's.
        const platform::Point at = list.Header().MapTo(window.Hwnd(), title).Corner() + platform::Point{12, 8};
        const std::string click = "click " + std::to_string(at.x) + " " + std::to_string(at.y);
        for (const char* expected : sorted[column]) {
            platform::Play(window.Hwnd(), click);
            EXPECT_EQ(Rows(), expected) << column;
            // The choice belongs to the row and moves with it.
            EXPECT_EQ(list.DataOf(list.SelectedRow()), '3');
        }
    }
    // Into the order that holds, which is that of the last column from the end
    EXPECT_EQ(list.SortColumn(), 2);
    list.SortBy(0, TListView::Order::Ascending);
    // Ash, Birch, oak: the place returned is the sorted one.
    EXPECT_EQ(list.InsertItem(u"Birch", -1, 0, 'b'), 1);
    list.SortBy(1, TListView::Order::Ascending);
    // Elm comes in with an empty second column, and the text z moves it behind a, b and c to the
    // last of five places. After that only the returned place is right.
    const int32_t place = list.SetItemText(list.InsertItem(u"Elm", -1, 0, 'e'), 1, u"z");
    EXPECT_EQ(place, 4);
    EXPECT_EQ(list.DataOf(place), 'e');
    list.DeleteAllItems();
    EXPECT_EQ(list.SelectedRow(), TListView::NoRow);
}

TEST_F(ListViewTest, FitsAColumnToItsTitle) {
    window.Create();
    list.InsertColumn(0, u"Name", -10);
    platform::Canvas measure;
    measure.Select(list.Hwnd().Font());
    // A negative width is the room to leave beside the title: -10 gives the title, three spaces
    // and 10 pixels, measured in the list's own font.
    const int32_t width = measure.TextExtent(u"Name   ").width + 10;
    EXPECT_EQ(list.Hwnd().Send(platform::list_view::GetColumnWidth, 0), width);
}

}  // namespace
}  // namespace launcher
