#pragma once

// The controls that dialogs are made of: their classes, styles, messages and the notices that they send to their parent
// with message::Command. Every control paints inside its own window procedure, which may be replaced, and asks its
// parent for colours at each paint.
//
// Text in messages is `const char16_t*` with an ending zero.

#include <cstdint>

#include "platform/win/Window.h"

namespace platform {

// What an owner-drawn button, static text or list item asks its parent to draw.
struct DrawItemInfo {
    uint32_t controlType;  // control_type
    int32_t controlId;
    int32_t itemId;
    uint32_t action;  // 1 all, 2 the selection changed, 4 the focus changed
    uint32_t state;   // item_state
    Window control;
    Canvas* canvas;
    PixelRect rect;
    uintptr_t itemData;
};

struct MeasureItemInfo {
    uint32_t controlType;
    int32_t controlId;
    int32_t itemId;
    int32_t itemWidth;
    int32_t itemHeight;
    uintptr_t itemData;
};

struct DeleteItemInfo {
    uint32_t controlType;
    int32_t controlId;
    int32_t itemId;
    Window control;
    uintptr_t itemData;
};

struct NotifyHeader {
    Window from;
    uintptr_t id;
    int32_t code;
};

struct HelpInfo {
    int32_t controlId;
    Window control;
    uint32_t contextId;
    Point mouse;
};

namespace control_type {
constexpr uint32_t ComboBox = 3;
constexpr uint32_t Button = 4;
constexpr uint32_t Static = 5;
}  // namespace control_type

namespace item_state {
constexpr uint32_t Selected = 0x1;
constexpr uint32_t Disabled = 0x4;
constexpr uint32_t Checked = 0x8;
constexpr uint32_t Focus = 0x10;
constexpr uint32_t ComboField = 0x1000;  // drawn in the closed field, not in the list
}  // namespace item_state

enum class ImageKind : uint8_t { Bitmap = 0, Icon = 1 };

namespace button {
constexpr const char* Class = "Button";

enum Kind : uint32_t {  // the lowest bits of the style
    Push = 0x0,
    DefaultPush = 0x1,
    CheckBox = 0x2,
    AutoCheckBox = 0x3,
    Radio = 0x4,
    ThreeState = 0x5,
    AutoThreeState = 0x6,
    GroupBox = 0x7,
    User = 0x8,
    AutoRadio = 0x9,
    OwnerDraw = 0xB,
};
constexpr uint32_t KindMask = 0x1F;
constexpr uint32_t ShowIcon = 0x40;
constexpr uint32_t ShowBitmap = 0x80;
constexpr uint32_t PushLike = 0x1000;
constexpr uint32_t MultiLine = 0x2000;

constexpr uint32_t GetCheck = 0x00F0;
constexpr uint32_t SetCheck = 0x00F1;
constexpr uint32_t GetState = 0x00F2;
constexpr uint32_t SetState = 0x00F3;  // first: whether it looks pressed
constexpr uint32_t SetKind = 0x00F4;   // first: a Kind; second: whether to redraw
constexpr uint32_t Click = 0x00F5;
constexpr uint32_t GetImage = 0x00F6;
constexpr uint32_t SetImage = 0x00F7;  // first: ImageKind; second: the object's number; answers the earlier one

constexpr uint32_t Clicked = 0;  // notice
}  // namespace button

namespace static_text {
constexpr const char* Class = "Static";

enum Kind : uint32_t {
    Left = 0x0,
    Center = 0x1,
    Right = 0x2,
    Icon = 0x3,
    BlackRect = 0x4,
    GrayRect = 0x5,
    WhiteRect = 0x6,
    BlackFrame = 0x7,
    GrayFrame = 0x8,
    WhiteFrame = 0x9,
    Simple = 0xB,
    LeftNoWrap = 0xC,
    OwnerDraw = 0xD,
    Bitmap = 0xE,
    EtchedHorizontal = 0x10,
    EtchedVertical = 0x11,
    EtchedFrame = 0x12,
};
constexpr uint32_t KindMask = 0x1F;
constexpr uint32_t NoPrefix = 0x80;
constexpr uint32_t Notify = 0x100;  // tells clicks
constexpr uint32_t CenterImage = 0x200;

constexpr uint32_t SetIcon = 0x0170;
constexpr uint32_t GetIcon = 0x0171;
constexpr uint32_t SetImage = 0x0172;  // as button::SetImage
constexpr uint32_t GetImage = 0x0173;
}  // namespace static_text

namespace edit {
constexpr const char* Class = "Edit";

constexpr uint32_t Center = 0x1;
constexpr uint32_t Right = 0x2;
constexpr uint32_t MultiLine = 0x4;
constexpr uint32_t UpperCase = 0x8;
constexpr uint32_t LowerCase = 0x10;
constexpr uint32_t Password = 0x20;
constexpr uint32_t AutoVScroll = 0x40;
constexpr uint32_t AutoHScroll = 0x80;
constexpr uint32_t NoHideSelection = 0x100;
constexpr uint32_t ReadOnly = 0x800;
constexpr uint32_t WantReturn = 0x1000;
constexpr uint32_t Number = 0x2000;

constexpr uint32_t GetSelection =
    0x00B0;  // first, second: uint32_t* start and end, or null; answers both in 16 bits each
constexpr uint32_t SetSelection = 0x00B1;  // first: start; second: end; 0 and -1 all, -1 none
constexpr uint32_t Scroll = 0x00B5;        // first: ScrollCode of a line or page
constexpr uint32_t LineScroll = 0x00B6;    // second: lines
constexpr uint32_t ScrollCaret = 0x00B7;
constexpr uint32_t GetModified = 0x00B8;
constexpr uint32_t SetModified = 0x00B9;
constexpr uint32_t LineCount = 0x00BA;
constexpr uint32_t LineIndex = 0x00BB;         // first: the line, -1 for that of the caret; answers its first character
constexpr uint32_t LineLength = 0x00C1;        // first: a character in the line
constexpr uint32_t ReplaceSelection = 0x00C2;  // first: whether it can be undone; second: text
constexpr uint32_t LimitText = 0x00C5;
constexpr uint32_t CanUndo = 0x00C6;
constexpr uint32_t Undo = 0x00C7;
constexpr uint32_t LineFromChar = 0x00C9;
constexpr uint32_t SetPasswordChar = 0x00CC;
constexpr uint32_t EmptyUndo = 0x00CD;
constexpr uint32_t FirstVisibleLine = 0x00CE;
constexpr uint32_t SetReadOnly = 0x00CF;
constexpr uint32_t GetLimit = 0x00D5;

enum Notice : uint16_t { GotFocus = 0x100, LostFocus = 0x200, Changed = 0x300, Updating = 0x400, Full = 0x501 };
}  // namespace edit

namespace combo_box {
constexpr const char* Class = "ComboBox";

constexpr uint32_t DropDownList = 0x3;
constexpr uint32_t OwnerDrawFixed = 0x10;
constexpr uint32_t OwnerDrawVariable = 0x20;
constexpr uint32_t Sort = 0x100;
constexpr uint32_t HasStrings = 0x200;

constexpr uint32_t AddString = 0x0143;
constexpr uint32_t DeleteString = 0x0144;
constexpr uint32_t GetCount = 0x0146;
constexpr uint32_t GetSelected = 0x0147;
constexpr uint32_t GetItemText = 0x0148;  // second: char16_t* with room for the text and its zero
constexpr uint32_t GetItemTextLength = 0x0149;
constexpr uint32_t InsertString = 0x014A;  // first: where, -1 at the end
constexpr uint32_t Reset = 0x014B;
constexpr uint32_t FindString = 0x014C;  // first: the item before the first looked at, or -1; second: a beginning
constexpr uint32_t SelectString = 0x014D;
constexpr uint32_t SetSelected = 0x014E;
constexpr uint32_t ShowList = 0x014F;
constexpr uint32_t GetItemData = 0x0150;
constexpr uint32_t SetItemData = 0x0151;
constexpr uint32_t SetItemHeight = 0x0153;  // first: item, -1 the closed field
constexpr uint32_t GetItemHeight = 0x0154;
constexpr uint32_t IsListShown = 0x0157;
constexpr uint32_t FindStringExact = 0x0158;

enum Notice : uint16_t {
    SelectionChanged = 1,
    GotFocus = 3,
    LostFocus = 4,
    ListOpened = 7,
    ListClosed = 8,
    SelectionDone = 9,
    SelectionCancelled = 10,
};
}  // namespace combo_box

namespace scroll_bar {
constexpr const char* Class = "ScrollBar";
constexpr uint32_t Vertical = 0x1;
}  // namespace scroll_bar

namespace progress_bar {
constexpr const char* Class = "msctls_progress32";

constexpr uint32_t SetRange = 0x0401;  // second: low and high, 16 bits each
constexpr uint32_t SetPosition = 0x0402;
constexpr uint32_t Advance = 0x0403;
constexpr uint32_t SetStep = 0x0404;
constexpr uint32_t Step = 0x0405;
constexpr uint32_t SetRange32 = 0x0406;
constexpr uint32_t GetPosition = 0x0408;
}  // namespace progress_bar

}  // namespace platform
