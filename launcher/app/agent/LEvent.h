#pragma once

// What happens while a page is current, as the page is told of it.

#include "launcher/app/agent/LValue.h"

namespace launcher {

struct LEvent {
    enum Category : uint8_t { Files = 1, DataFiles = 2, PatchServer = 3, GameServer = 4, Navigation = 5 };

    Category category;
    uint32_t code;
    LValue value{};
};

// Codes of Files and DataFiles
namespace patch_event {
constexpr uint32_t Began = 1;     // value: how many bytes are to come
constexpr uint32_t Progress = 2;  // value: percent
constexpr uint32_t Ended = 3;     // also when there was nothing to do
constexpr uint32_t Failed = 4;    // value: the result
}  // namespace patch_event

// Codes of PatchServer, which come in this order, and of GameServer
namespace server_event {
constexpr uint32_t UserName = 1;
constexpr uint32_t Ticket = 3;
constexpr uint32_t Address = 4;  // "host:port"
constexpr uint32_t SubscriptionName = 6;
constexpr uint32_t GameTicket = 1;
}  // namespace server_event

// Codes of Navigation
namespace navigation {
constexpr uint32_t Go = 1;  // begin what the page is for; value: how the log-in ended, when that is told
constexpr uint32_t Support = 2;
constexpr uint32_t Next = 3;
constexpr uint32_t Quit = 4;
}  // namespace navigation

}  // namespace launcher
