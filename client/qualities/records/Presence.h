#pragma once

// The service by which players know of each other: who is there, who are friends, what they write, and who calls for
// help. Scripts ask it for their player; its answers are told to his script later (client/glue/calls/PresenceCalls.h).
// As it stands here it is not there: all operations answer 0.

#include "core/PackFields.h"
#include "core/PackObj.h"

// Goes with a text to others: what its speaker is called in the game, and what his script says of the text.
class SpeakerNote : public PackObj {
public:
    uint32_t flags = 0;
    wpstring speaker;

    // A note of another version is read as an empty one.
    bool Serialize(PackCursor& cursor) override {
        constexpr uint16_t Version = 1;
        constexpr int64_t Least = 8;
        if (cursor.IsUnPacking() && cursor.Remaining() < Least) return false;
        uint16_t version = Version, unused = 0;
        if (!PackFields(cursor, version, unused)) return false;
        return version != Version || PackFields(cursor, flags, speaker);
    }
};

class Presence {
public:
    virtual ~Presence() = default;

    virtual uint32_t SendToUser(const wpstring& /*user*/, const wpstring& /*text*/, const SpeakerNote&) { return 0; }
    virtual uint32_t SendToRoom(uint32_t /*room*/, const wpstring& /*text*/, const SpeakerNote&) { return 0; }
    // How others see him.
    virtual uint32_t SetFlags(uint32_t /*flags*/) { return 0; }
    virtual uint32_t SetLocation(uint32_t /*number*/, const wpstring& /*text*/) { return 0; }

    virtual uint32_t AddFriend(const wpstring& /*name*/) { return 0; }
    virtual uint32_t RemoveFriend(const wpstring& /*name*/) { return 0; }
    virtual uint32_t AddIgnored(const wpstring& /*name*/) { return 0; }
    virtual uint32_t RemoveIgnored(const wpstring& /*name*/) { return 0; }
    // The lists come with this tag.
    virtual uint32_t ListFriends(uint32_t /*tag*/) { return 0; }
    virtual uint32_t ListIgnored(uint32_t /*tag*/) { return 0; }

    virtual uint32_t CallForHelp(uint32_t /*number*/, const wpstring& /*user*/, const wpstring& /*text*/) { return 0; }

    // Under which names he is known there.
    virtual wpstring GetAccount() const { return {}; }
    virtual wpstring GetDomain() const { return {}; }
};
