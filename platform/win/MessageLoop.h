#pragma once

// Each thread that has windows has one queue. What it hands out, in this order: messages sent by other threads are
// handled at once and never seen; posted messages and input in the order of their coming; message::Quit; message::Paint
// for each window with damage; timers.

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "platform/win/Window.h"

namespace platform {

struct Message {
    Window window;
    uint32_t message = 0;
    uintptr_t wParam = 0;
    intptr_t lParam = 0;
    uint32_t time = 0;
    Point point;  // the mouse on the screen
};

// Waits for the next message. False for message::Quit. While it waits the program uses no processor time.
bool GetMessage(Message& out);
// The next message if there is one; only of the window and its children, or with numbers from `first` to `last`, where
// asked.
bool PeekMessage(Message& out, bool remove = true, Window only = {}, uint32_t first = 0, uint32_t last = UINT32_MAX);
// Makes character messages of key messages.
bool TranslateMessage(const Message& message);
intptr_t DispatchMessage(const Message& message);
void PostQuitMessage(int exitCode);
bool PostThreadMessage(uint32_t threadId, uint32_t message, uintptr_t wParam = 0, intptr_t lParam = 0);
// Sleeps until there is a message, or the time is over. For loops that have other work.
void WaitMessage(uint32_t milliseconds = UINT32_MAX);
// The position and time of the last message handed out.
Point MessagePoint();
uint32_t MessageTime();

// A number that is the same for everybody who asks for the name.
uint32_t RegisterMessage(std::string_view name);

struct Accelerator {
    static constexpr uint8_t Virtual = 0x1;  // `key` names a key, not a character
    static constexpr uint8_t Shift = 0x4;
    static constexpr uint8_t Control = 0x8;
    static constexpr uint8_t Alt = 0x10;

    uint8_t flags;
    uint16_t key;
    uint16_t command;
};
// Sends message::Command with high word 1 when the message is a key of the table.
bool TranslateAccelerator(Window window, std::span<const Accelerator> table, const Message& message);

}  // namespace platform
