#pragma once

// What travels between the presence service and its library: posts to /presence. Each is the session's number, 0 for a
// new one, its own number and any number of notes; so is each answer. A note's kind is that of the event which the
// library makes of it, and a request has the kind of its answer. PresenceSeal.h tells what a listener sees of it.

#include <string>

#include "standin/udp/Wire.h"

namespace standin {

// Where the service lies, from the game's first port on.
constexpr uint16_t PresencePort = 9;

struct PresenceNote {
    struct Person {
        std::u16string name;
        uint32_t presence = 0;
        std::u16string text{};
    };

    enum Kind : uint32_t {
        Hello = 0x1300,  // the name: who comes; the block: a proof, or nothing. The answer's block: his ticket
        ListFriends = 0x4200,
        AddFriend = 0x4201,
        RemoveFriend = 0x4202,
        ListIgnored = 0x4203,
        AddIgnored = 0x4204,
        RemoveIgnored = 0x4205,
        SetFlags = 0x4208,
        SetLocation = 0x420A,
        Friends = 0x430C,
        Friend = 0x430D,
        RoomSays = 0x5316,
        UserSays = 0x5317,
        SendToRoom = 0x521C,
        SendToUser = 0x521D,
        ShowTicket = 0xF200,
        CallForHelp = 0x10200,
    };

    uint32_t kind = 0;
    uint32_t request = 0;  // which one it answers
    uint32_t result = 0;
    uint32_t number = 0;
    std::u16string name{};
    std::u16string text{};
    Bytes block{};
    std::vector<Person> people{};
};

struct PresencePost {
    uint64_t session = 0;
    std::vector<PresenceNote> notes{};
    uint32_t number = 0;  // of the session's posts: whoever sends one of them again is not heard

    std::string Write() const;
    // False for what is none.
    [[nodiscard]] bool Read(std::string_view body);
};

}  // namespace standin
