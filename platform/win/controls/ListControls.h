#pragma once

// Lists with columns, the headers above them, and tabs. A program calls UseListControls before it makes the first one.
//
// They tell their parent what happens by message::Notify, whose second parameter leads to a NotifyHeader, or to the
// larger record that begins with one. Text in messages is `const char16_t*` with an ending zero.

#include "platform/win/Controls.h"

namespace platform {

void UseListControls();

// A row of column titles.
namespace header {
constexpr const char* Class = "SysHeader32";

constexpr uint32_t Buttons = 0x2;  // style: the titles can be clicked

// Of a title
constexpr uint32_t Right = 0x1;
constexpr uint32_t Center = 0x2;
constexpr uint32_t AlignMask = 0x3;
constexpr uint32_t SortedDown = 0x200;     // an arrow beside the text: the largest first
constexpr uint32_t SortedUp = 0x400;       // the smallest first
constexpr uint32_t ImageOnRight = 0x1000;  // the image stands behind the text

struct Item {
    static constexpr int32_t NoImage = -1;

    std::u16string text{};
    int32_t width = 0;
    uint32_t format = 0;
    int32_t image = NoImage;
};

constexpr uint32_t GetCount = 0x1200;
constexpr uint32_t Insert = 0x1201;       // first: where; second: const Item*; answers where
constexpr uint32_t Delete = 0x1202;       // first: which
constexpr uint32_t GetItem = 0x1203;      // first: which; second: Item*
constexpr uint32_t SetItem = 0x1204;      // first: which; second: const Item*
constexpr uint32_t GetLayout = 0x1205;    // second: PixelRect*, the room in, the header's own place at its top out
constexpr uint32_t GetItemRect = 0x1207;  // first: which; second: PixelRect*
constexpr uint32_t SetImages = 0x1208;    // second: an image list's number; answers the earlier one
constexpr uint32_t GetImages = 0x1209;

struct Notice : NotifyHeader {
    int32_t item;
};
constexpr int32_t Clicked = -302;
constexpr int32_t Resized = -307;
}  // namespace header

// Rows of cells. The rows keep their data, images and selection wherever sorting takes them: what belongs to a row is
// found by its data, never by its place.
namespace list_view {
constexpr const char* Class = "SysListView32";

constexpr uint32_t Report = 0x1;  // with columns and their titles; otherwise there is one column without a title
constexpr uint32_t SingleSelection = 0x4;
constexpr uint32_t ShowSelectionAlways = 0x8;
constexpr uint32_t SortAscending = 0x10;  // by the text of the first column, as rows are inserted
constexpr uint32_t SortDescending = 0x20;
constexpr uint32_t EditLabels = 0x200;
constexpr uint32_t OwnerDrawFixed = 0x400;  // the parent draws each row
constexpr uint32_t NoScroll = 0x2000;
constexpr uint32_t NoHeader = 0x4000;
constexpr uint32_t NoSortHeader = 0x8000;  // titles cannot be clicked

namespace extended {
constexpr uint32_t GridLines = 0x1;
constexpr uint32_t FullRowSelect = 0x20;
}  // namespace extended

enum State : uint32_t { Focused = 0x1, Selected = 0x2, StateMask = 0xF };

struct Item {
    enum Field : uint32_t { Text = 0x1, Image = 0x2, Data = 0x4, StateBits = 0x8 };

    uint32_t fields = 0;  // what is told, or asked for
    int32_t row = 0;
    int32_t column = 0;
    uint32_t state = 0;
    uint32_t stateMask = 0;          // which bits of `state` count
    const char16_t* text = nullptr;  // TextOnDemand: the parent has the texts of this row
    int32_t image = 0;
    uintptr_t data = 0;
};
inline const char16_t* const TextOnDemand = reinterpret_cast<const char16_t*>(UINTPTR_MAX);

// Below 0 when the first row comes before the second; told by their data.
using Comparison = int (*)(uintptr_t first, uintptr_t second, uintptr_t context);
struct SubItem {
    int32_t row;
    int32_t column;
    PixelRect rect;
};

constexpr int32_t NoRow = -1;

constexpr uint32_t GetBackColor = 0x1000;
constexpr uint32_t SetBackColor = 0x1001;  // second: the colour
constexpr uint32_t SetImages = 0x1003;     // first: 1 small ones, 2 those of states; second: the list's number
constexpr uint32_t GetCount = 0x1004;
constexpr uint32_t GetItem = 0x1005;     // second: Item*; a text stays valid until the row changes
constexpr uint32_t SetItem = 0x1006;     // second: const Item*
constexpr uint32_t InsertItem = 0x1007;  // second: const Item*; answers the row
constexpr uint32_t DeleteItem = 0x1008;  // first: the row
constexpr uint32_t DeleteAll = 0x1009;
constexpr uint32_t GetNext = 0x100C;        // first: the row before the first looked at, or -1; second: State bits
constexpr uint32_t FindData = 0x100D;       // first: as before; second: the data; answers the row
constexpr uint32_t GetItemRect = 0x100E;    // first: the row; second: PixelRect*
constexpr uint32_t HitTest = 0x1012;        // second: const Point*; answers the row
constexpr uint32_t EnsureVisible = 0x1013;  // first: the row
constexpr uint32_t RedrawItems = 0x1015;    // first, second: rows
constexpr uint32_t EditLabel = 0x1017;      // first: the row; answers the edit field's number
constexpr uint32_t GetEditControl = 0x1018;
constexpr uint32_t InsertColumn = 0x101B;  // first: where; second: const header::Item*
constexpr uint32_t DeleteColumn = 0x101C;
constexpr uint32_t GetColumnWidth = 0x101D;
constexpr uint32_t SetColumnWidth = 0x101E;  // first: the column; second: pixels
constexpr uint32_t GetHeader = 0x101F;
constexpr uint32_t GetTextColor = 0x1023;
constexpr uint32_t SetTextColor = 0x1024;
constexpr uint32_t GetTopRow = 0x1027;
constexpr uint32_t GetRowsPerPage = 0x1028;
constexpr uint32_t SetItemState = 0x102B;  // first: the row, -1 all; second: const Item* with state and mask
constexpr uint32_t GetItemState = 0x102C;  // first: the row; second: the mask
constexpr uint32_t Sort = 0x1030;          // first: the context; second: a Comparison
constexpr uint32_t GetSelectedCount = 0x1032;
constexpr uint32_t SetExtendedStyle = 0x1036;  // first: the mask, 0 all; second: bits of `extended`
constexpr uint32_t GetExtendedStyle = 0x1037;
constexpr uint32_t GetSubItemRect = 0x1038;  // second: SubItem*, its row and column in, its rectangle out

struct Notice : NotifyHeader {
    int32_t row;
    int32_t column;
    uint32_t newState;
    uint32_t oldState;
    uint32_t changed;  // Item::Field bits
    uintptr_t data;
};
struct TextNotice : NotifyHeader {
    Item item;  // asked for its text, or told the new one
};
constexpr int32_t ItemChanged = -101;      // Notice; one for each row whose state really changed
constexpr int32_t ItemDeleted = -103;      // Notice
constexpr int32_t LabelEditBegins = -105;  // TextNotice; answered with 1 when the label is not to be edited
constexpr int32_t LabelEdited = -106;      // TextNotice, without a text when it was given up; 1 takes the text over
constexpr int32_t ColumnClicked = -108;    // Notice
constexpr int32_t ItemActivated = -114;    // Notice; a double click, or Enter
constexpr int32_t TextWanted = -177;       // TextNotice
}  // namespace list_view

namespace tab_control {
constexpr const char* Class = "SysTabControl32";

struct Item {
    static constexpr int32_t NoImage = -1;

    std::u16string text{};
    int32_t image = NoImage;
    uintptr_t data = 0;  // with more than eight bytes of extra data: where they are, and they are copied
};
constexpr uint32_t UsualExtraBytes = 4;

constexpr uint32_t SetImages = 0x1303;  // second: the list's number
constexpr uint32_t GetCount = 0x1304;
constexpr uint32_t GetItem = 0x1305;     // first: which; second: Item*
constexpr uint32_t SetItem = 0x1306;     // first: which; second: const Item*
constexpr uint32_t InsertItem = 0x1307;  // first: where; second: const Item*
constexpr uint32_t DeleteItem = 0x1308;  // first: which
constexpr uint32_t DeleteAll = 0x1309;
constexpr uint32_t GetItemRect = 0x130A;  // first: which; second: PixelRect*
constexpr uint32_t GetSelected = 0x130B;
constexpr uint32_t SetSelected = 0x130C;    // tells the parent nothing; answers the earlier one
constexpr uint32_t SetExtraBytes = 0x130E;  // of an item's data; only while there are no items
constexpr uint32_t AdjustRect = 0x1328;     // first: 1 display area to window; second: PixelRect*

constexpr int32_t SelectionChanged = -551;
constexpr int32_t SelectionChanging = -552;  // answered with 1 when the tab is to stay
}  // namespace tab_control

}  // namespace platform
