#pragma once

// Dialogs: windows made from a template, with the keyboard in their charge.
//
// A dialog procedure sees every message first. It answers whether it handled the message; the message's result is then
// what it set with Window::SetDialogResult. The colour messages, CompareItem and InitDialog answer directly. Tab, the
// arrows, Enter, Esc and Alt with a marked letter work in every dialog whose loop calls IsDialogMessage, as modal ones
// do.

#include <cstdint>
#include <string>
#include <vector>

#include "platform/win/MessageLoop.h"
#include "platform/win/Resources.h"
#include "platform/win/Window.h"

namespace platform {

namespace dialog_style {
constexpr uint32_t SetFont = 0x40;
constexpr uint32_t ModalFrame = 0x80;
constexpr uint32_t SetForeground = 0x200;
constexpr uint32_t Control = 0x400;  // a page of another dialog: its controls are part of that dialog's Tab order
constexpr uint32_t Center = 0x800;
}  // namespace dialog_style

struct ControlTemplate {
    std::string className{};
    int32_t id = -1;
    uint32_t style = 0;  // style::Child is added
    PixelRect place{};   // dialog units
    std::u16string text{};
    uint32_t exStyle = 0;
};

// Measures are in dialog units: a quarter of the font's average width, an eighth of its height.
struct DialogTemplate {
    uint32_t style = 0;
    uint32_t exStyle = 0;
    PixelRect place{};
    std::u16string title{};
    std::vector<ControlTemplate> controls{};
    std::string className{};  // empty: DialogClass
    std::string face{};       // with dialog_style::SetFont; empty: the system's own
    double points = 9;
};

namespace dialog_message {
constexpr uint32_t GetDefaultId = 0x0400;  // low word the id, high word 0x534B when there is one
constexpr uint32_t SetDefaultId = 0x0401;
}  // namespace dialog_message

constexpr const char* DialogClass = "#32770";
// Window extra bytes that a class needs for its windows to be dialogs.
constexpr size_t DialogExtraBytes = 30;
// The procedure of dialog classes. It asks the dialog's own procedure and does the rest by DefaultDialogProc.
intptr_t DialogClassProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);
intptr_t DefaultDialogProc(Window window, uint32_t message, uintptr_t wParam, intptr_t lParam);

// Messages: those of the window's making, SetFont, each control with its font, InitDialog, then those of showing.
Window CreateDialog(const DialogTemplate& source, Window parent, DialogProc proc, intptr_t parameter = 0);
// Runs the dialog with its owner disabled, and answers what EndDialog told; -1 when it could not be made.
intptr_t RunDialog(const DialogTemplate& source, Window owner, DialogProc proc, intptr_t parameter = 0);
bool EndDialog(Window dialog, intptr_t result);

// Whether the message was a key of the dialog's own, or was for the dialog: it is dispatched then.
bool IsDialogMessage(Window dialog, const Message& message);
Window NextTabItem(Window dialog, Window control, bool previous = false);
Window NextGroupItem(Window dialog, Window control, bool previous = false);
PixelRect MapDialogRect(Window dialog, const PixelRect& units);

}  // namespace platform
