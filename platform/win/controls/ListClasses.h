#pragma once

// One function for each file of list controls.

#include "platform/win/Control.h"

namespace platform {

WindowClass HeaderClass();
WindowClass ListViewClass();
WindowClass TabControlClass();

// Between a list view and its header.
namespace header {
constexpr uint32_t SetScroll = 0x12F0;  // first: how far the titles are moved to the left
constexpr uint32_t SetMarked = 0x12F1;  // first: the title that the keyboard has reached, -1 none
}  // namespace header

}  // namespace platform
