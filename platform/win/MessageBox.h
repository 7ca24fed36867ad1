#pragma once

// Message boxes: a text, an icon and up to three buttons. They need no window and no running loop, and stand on any
// thread.

#include <cstdint>
#include <functional>
#include <string_view>

#include "platform/win/Window.h"

namespace platform {

namespace message_box {
constexpr uint32_t Ok = 0x0;
constexpr uint32_t OkCancel = 0x1;
constexpr uint32_t AbortRetryIgnore = 0x2;
constexpr uint32_t ButtonMask = 0xF;
constexpr uint32_t IconError = 0x10;
constexpr uint32_t IconQuestion = 0x20;
constexpr uint32_t IconWarning = 0x30;
constexpr uint32_t IconInformation = 0x40;
constexpr uint32_t IconMask = 0xF0;
constexpr uint32_t SecondButton = 0x100;  // is the default one
constexpr uint32_t ThirdButton = 0x200;
constexpr uint32_t SetForeground = 0x10000;
constexpr uint32_t TopMost = 0x40000;
}  // namespace message_box

enum class BoxAnswer : int32_t { None = 0, Ok = 1, Cancel = 2, Abort = 3, Retry = 4, Ignore = 5 };

// None when no box could be shown; the text then goes to the error output.
BoxAnswer ShowMessageBox(std::u16string_view text, std::u16string_view caption, uint32_t flags, Window owner = {});

// Answers boxes in place of the user, who then sees none; an answer of None shows the box after all. Answers the
// earlier one.
using BoxAnswerer = std::function<BoxAnswer(std::u16string_view text, std::u16string_view caption, uint32_t flags)>;
BoxAnswerer SetBoxAnswerer(BoxAnswerer answerer);

}  // namespace platform
