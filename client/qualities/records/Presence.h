#pragma once

// The service by which players know of each other: who is there, who are friends, what they write, and who calls for
// help. Scripts ask it for their player; its answers are told to his script later (PresenceReplies). As it stands here
// it is not there: all operations answer 0.

#include "client/qualities/records/InterfaceRecords.h"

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

// To whom the service's answers go, and what it tells unasked. The first number of most is an error, or 0; a tag is the
// one that was given with the question.
class PresenceReplies {
public:
    virtual ~PresenceReplies() = default;

    virtual void FriendAdded(uint32_t error, const wpstring& name) = 0;
    virtual void FriendRemoved(uint32_t error, const wpstring& name) = 0;
    virtual void FriendsListed(uint32_t error, uint32_t tag, const std::vector<BraskenUserStatus>& friends) = 0;
    virtual void FriendsChanged(const std::vector<BraskenUserStatus>& friends) = 0;
    virtual void FriendChanged(const BraskenUserStatus& status) = 0;
    virtual void IgnoredAdded(uint32_t error, const wpstring& name) = 0;
    virtual void IgnoredRemoved(uint32_t error, const wpstring& name) = 0;
    virtual void IgnoredListed(uint32_t error, uint32_t tag, const std::vector<wpstring>& names) = 0;

    // What others write, and what became of what he wrote.
    virtual void UserSpoke(const wpstring& user, const wpstring& text, const SpeakerNote& note) = 0;
    virtual void RoomSpoke(uint32_t room, const wpstring& user, const wpstring& text, const SpeakerNote& note) = 0;
    virtual void SentToUser(const wpstring& user, const wpstring& text, uint32_t error) = 0;
    virtual void SentToRoom(uint32_t room, const wpstring& text, uint32_t error) = 0;

    virtual void HelpCalled(uint32_t error, uint32_t number, const wpstring& user, const wpstring& text, uint32_t first,
                            uint32_t second) = 0;
};
