#pragma once

// The messages that windows receive, and what travels with them. Numbers are published ones: programs, scripts and
// peers compare them. "first" and "second" are a message's two parameters.

#include <cstdint>

#include "platform/win/Geometry.h"

namespace platform {

namespace message {

// Life. The order in which a new window hears them is told at CreateWindow.
constexpr uint32_t None = 0x0000;
constexpr uint32_t Create = 0x0001;  // second: WindowSpec*; -1 gives the window up
constexpr uint32_t Destroy = 0x0002;
constexpr uint32_t Move = 0x0003;           // second: x and y of the client area, 16 bits each
constexpr uint32_t Size = 0x0005;           // first: SizeKind; second: width and height, 16 bits each
constexpr uint32_t Activate = 0x0006;       // first: ActivateKind, high word minimised; second: the other window
constexpr uint32_t SetFocus = 0x0007;       // first: the window that had the focus
constexpr uint32_t KillFocus = 0x0008;      // first: the window that gets it
constexpr uint32_t Enable = 0x000A;         // first: whether it is enabled now
constexpr uint32_t SetRedraw = 0x000B;      // first: whether changes show
constexpr uint32_t SetText = 0x000C;        // second: const char16_t*
constexpr uint32_t GetText = 0x000D;        // first: room in units; second: char16_t*; answers the length written
constexpr uint32_t GetTextLength = 0x000E;  // without the ending zero
constexpr uint32_t Paint = 0x000F;          // first: a Canvas* to paint on, or 0 for the window's own damage
constexpr uint32_t Close = 0x0010;
constexpr uint32_t QueryEndSession = 0x0011;
constexpr uint32_t Quit = 0x0012;  // first: the exit code; ends a message loop
constexpr uint32_t QueryOpen = 0x0013;
constexpr uint32_t EraseBackground = 0x0014;  // first: Canvas*; answers whether it was done
constexpr uint32_t SystemColorChange = 0x0015;
constexpr uint32_t EndSession = 0x0016;  // first: whether the session really ends
constexpr uint32_t ShowWindow = 0x0018;  // first: shown or hidden; second: 0 when the program asked for it
constexpr uint32_t SettingChange = 0x001A;
constexpr uint32_t ActivateApp = 0x001C;  // first: whether the program is in front now
constexpr uint32_t FontChange = 0x001D;
constexpr uint32_t TimeChange = 0x001E;
constexpr uint32_t CancelMode = 0x001F;
constexpr uint32_t SetCursor = 0x0020;  // first: the window; second: HitTest, high word the mouse message
constexpr uint32_t MouseActivate =
    0x0021;  // first: the top-level window; second: as SetCursor; answers MouseActivation
constexpr uint32_t GetMinMaxInfo = 0x0024;  // second: MinMaxInfo*
constexpr uint32_t NextDialogControl =
    0x0028;                               // first: a window, or 0 next, 1 previous; second: whether it is a window
constexpr uint32_t DrawItem = 0x002B;     // first: control id; second: DrawItemInfo*
constexpr uint32_t MeasureItem = 0x002C;  // first: control id; second: MeasureItemInfo*
constexpr uint32_t DeleteItem = 0x002D;   // first: control id; second: DeleteItemInfo*
constexpr uint32_t CompareItem = 0x0039;
constexpr uint32_t SetFont = 0x0030;  // first: the font's number; second: whether to redraw
constexpr uint32_t GetFont = 0x0031;
constexpr uint32_t WindowPosChanging = 0x0046;    // second: WindowPos*, which may be changed
constexpr uint32_t WindowPosChanged = 0x0047;     // second: const WindowPos*
constexpr uint32_t Notify = 0x004E;               // first: control id; second: NotifyHeader*
constexpr uint32_t InputLanguageChange = 0x0051;  // first: the code page; second: the language; see KeyboardLayout.h
constexpr uint32_t Help = 0x0053;                 // second: HelpInfo*
constexpr uint32_t UserChanged = 0x0054;
constexpr uint32_t StyleChanging = 0x007C;  // first: which style, StyleWord; second: StyleChange*, which may be changed
constexpr uint32_t StyleChanged = 0x007D;
constexpr uint32_t DisplayChange = 0x007E;  // first: bits a pixel; second: width and height
constexpr uint32_t GetIcon = 0x007F;
constexpr uint32_t SetIcon = 0x0080;        // first: 1 big, 0 small; second: the icon's number
constexpr uint32_t NcCreate = 0x0081;       // second: WindowSpec*; 0 gives the window up
constexpr uint32_t NcDestroy = 0x0082;      // the last message of all
constexpr uint32_t NcCalcSize = 0x0083;     // second: PixelRect*, the outer rectangle in, the client rectangle out
constexpr uint32_t NcHitTest = 0x0084;      // second: screen x and y, 16 bits each; answers HitTest
constexpr uint32_t NcPaint = 0x0085;        // first: Canvas* over the whole window
constexpr uint32_t GetDialogCode = 0x0087;  // second: the Message* in question or 0; answers DialogCode bits
constexpr uint32_t NcMouseMove = 0x00A0;
constexpr uint32_t NcMouseLast = 0x00A9;

// Buttons, scroll bars and edit fields have their own numbers in Controls.h.

// Keys. first: the key (Keys.h) or character; second: repeat count, scan code in bits 16 to 23, bit 24 extended, bit 29
// Alt held, bit 30 was down before, bit 31 released. AltGr is key::AltGr and counts neither as Alt nor as Control.
//
// Text arrives as it was written, whatever the keyboard's language: each Char brings one 16-bit unit, and a character
// beyond 0xFFFF comes as two, the high surrogate first. What an input method has finished is told by ImeComposition
// with composition_part::Result and stands in CurrentComposition, in 16 bits too; DefaultProc makes a Char of each of
// its units. Keys that write nothing have their control character: 8, 9, 13, 27, and 1 to 26 with Control held.
constexpr uint32_t KeyDown = 0x0100;
constexpr uint32_t KeyUp = 0x0101;
constexpr uint32_t Char = 0x0102;
constexpr uint32_t DeadChar = 0x0103;
constexpr uint32_t SysKeyDown = 0x0104;  // with Alt held
constexpr uint32_t SysKeyUp = 0x0105;
constexpr uint32_t SysChar = 0x0106;
constexpr uint32_t SysDeadChar = 0x0107;
constexpr uint32_t KeyLast = 0x0108;
constexpr uint32_t ImeStartComposition = 0x010D;
constexpr uint32_t ImeEndComposition = 0x010E;
constexpr uint32_t ImeComposition = 0x010F;  // second: CompositionPart bits; the texts are told by CurrentComposition
constexpr uint32_t InitDialog = 0x0110;      // first: the control that gets the focus; second: the caller's parameter
constexpr uint32_t Command = 0x0111;  // first: id, high word notice or 1 for an accelerator; second: the control or 0
constexpr uint32_t SysCommand = 0x0112;  // first: SystemCommand; second: screen x and y
constexpr uint32_t Timer = 0x0113;       // first: the timer's id
constexpr uint32_t HScroll = 0x0114;     // first: ScrollCode and ScrollPosition; second: the control or 0
constexpr uint32_t VScroll = 0x0115;
constexpr uint32_t InitMenu = 0x0116;
constexpr uint32_t MenuSelect = 0x011F;

// A control asks its parent for colours. first: Canvas*; second: the control; answers a brush's number.
constexpr uint32_t ColorMessageBox = 0x0132;
constexpr uint32_t ColorEdit = 0x0133;
constexpr uint32_t ColorListBox = 0x0134;
constexpr uint32_t ColorButton = 0x0135;
constexpr uint32_t ColorDialog = 0x0136;
constexpr uint32_t ColorScrollBar = 0x0137;
constexpr uint32_t ColorStatic = 0x0138;

// The mouse. first: MouseKey bits; second: x and y in the client area, 16 signed bits each.
constexpr uint32_t MouseMove = 0x0200;
constexpr uint32_t LeftDown = 0x0201;
constexpr uint32_t LeftUp = 0x0202;
constexpr uint32_t LeftDouble = 0x0203;
constexpr uint32_t RightDown = 0x0204;
constexpr uint32_t RightUp = 0x0205;
constexpr uint32_t RightDouble = 0x0206;
constexpr uint32_t MiddleDown = 0x0207;
constexpr uint32_t MiddleUp = 0x0208;
constexpr uint32_t MiddleDouble = 0x0209;
constexpr uint32_t MouseWheel =
    0x020A;  // first: high word 120 a notch, away from the user positive; second: on the screen
constexpr uint32_t ParentNotify = 0x0210;  // first: Create or Destroy, high word the id; second: the child
constexpr uint32_t EnterMenuLoop = 0x0211;
constexpr uint32_t ExitMenuLoop = 0x0212;
constexpr uint32_t Sizing = 0x0214;
constexpr uint32_t CaptureChanged = 0x0215;  // second: the window that has the capture now
constexpr uint32_t Moving = 0x0216;
constexpr uint32_t DeviceChange = 0x0219;
constexpr uint32_t EnterSizeMove = 0x0231;
constexpr uint32_t ExitSizeMove = 0x0232;
constexpr uint32_t ImeSetContext = 0x0281;
constexpr uint32_t ImeNotify = 0x0282;
constexpr uint32_t ImeControl = 0x0283;
constexpr uint32_t ImeCompositionFull = 0x0284;
constexpr uint32_t MouseHover = 0x02A1;
constexpr uint32_t MouseLeave = 0x02A3;

constexpr uint32_t Cut = 0x0300;
constexpr uint32_t Copy = 0x0301;
constexpr uint32_t Paste = 0x0302;
constexpr uint32_t Clear = 0x0303;
constexpr uint32_t Undo = 0x0304;
constexpr uint32_t QueryNewPalette = 0x030F;
constexpr uint32_t PaletteChanged = 0x0311;
constexpr uint32_t Print = 0x0317;  // first: Canvas* on which the window paints itself and its children

constexpr uint32_t User = 0x0400;        // to 0x7FFF: a window class's own
constexpr uint32_t App = 0x8000;         // to 0xBFFF: a program's own
constexpr uint32_t Registered = 0xC000;  // to 0xFFFF: agreed on by name, RegisterMessage

}  // namespace message

// Two 16-bit halves of a parameter.
constexpr uint16_t LowWord(uint64_t value) {
    return static_cast<uint16_t>(value);
}
constexpr uint16_t HighWord(uint64_t value) {
    return static_cast<uint16_t>(value >> 16);
}
constexpr uint32_t Words(int32_t low, int32_t high) {
    return static_cast<uint32_t>(low & 0xFFFF) | static_cast<uint32_t>(high & 0xFFFF) << 16;
}
// Of HScroll and VScroll: where the thumb is, above the low word, with all its 32 bits.
constexpr uintptr_t ScrollWords(uint8_t code, int32_t position) {
    return code | uintptr_t{static_cast<uint32_t>(position)} << 16;
}
constexpr int32_t ScrollPosition(uintptr_t first) {
    return static_cast<int32_t>(static_cast<uint32_t>(first >> 16));
}
constexpr Point PointIn(intptr_t parameter) {
    return {static_cast<int16_t>(LowWord(static_cast<uint64_t>(parameter))),
            static_cast<int16_t>(HighWord(static_cast<uint64_t>(parameter)))};
}

enum class SizeKind : uint8_t { Restored = 0, Minimized = 1, Maximized = 2 };
enum class ActivateKind : uint8_t { Inactive = 0, Active = 1, ByClick = 2 };
enum class MouseActivation : uint8_t { Activate = 1, ActivateAndEat = 2, No = 3, NoAndEat = 4 };
enum class HitTest : int16_t {
    Transparent = -1,
    Nowhere = 0,
    Client = 1,
    Caption = 2,
    HScroll = 6,
    VScroll = 7,
    Border = 18
};
enum class StyleWord : int8_t { Style = -16, Extended = -20 };
enum class ScrollCode : uint8_t {
    LineBack = 0,
    LineForth = 1,
    PageBack = 2,
    PageForth = 3,
    ThumbPosition = 4,  // the thumb was let go
    ThumbTrack = 5,     // the thumb is dragged
    Start = 6,
    End = 7,
    EndScroll = 8,
};

namespace mouse_key {
constexpr uint32_t Left = 0x1;
constexpr uint32_t Right = 0x2;
constexpr uint32_t Shift = 0x4;
constexpr uint32_t Control = 0x8;
constexpr uint32_t Middle = 0x10;
}  // namespace mouse_key

namespace dialog_code {
constexpr uint32_t WantArrows = 0x1;
constexpr uint32_t WantTab = 0x2;
constexpr uint32_t WantAllKeys = 0x4;
constexpr uint32_t HasSelection = 0x8;  // its text is selected when the focus comes by keyboard
constexpr uint32_t DefaultButton = 0x10;
constexpr uint32_t PushButton = 0x20;
constexpr uint32_t RadioButton = 0x40;
constexpr uint32_t WantChars = 0x80;
constexpr uint32_t Static = 0x100;
constexpr uint32_t Button = 0x2000;
}  // namespace dialog_code

namespace system_command {
constexpr uint32_t Minimize = 0xF020;
constexpr uint32_t Maximize = 0xF030;
constexpr uint32_t Close = 0xF060;
constexpr uint32_t Restore = 0xF120;
constexpr uint32_t ScreenSaver = 0xF140;
constexpr uint32_t MonitorPower = 0xF170;
}  // namespace system_command

struct MinMaxInfo {
    Size maxSize;
    Point maxPosition;
    Size minTrack;
    Size maxTrack;
};

struct StyleChange {
    uint32_t old;
    uint32_t now;
};

}  // namespace platform
