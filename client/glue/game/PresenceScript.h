/*
 * Receives the answers and notices of the presence service and forwards them to the player's
 * script. It overrides the reply methods of PresenceReplies and has no fields, so one object can
 * serve for as long as needed, whichever player is there. Replies to a request carry an error
 * number; the list replies also carry a tag, which reaches the script unchanged.
 */
#pragma once

// Tells the player's script what the presence service has to say. Before there is a player, nobody is told.

#include "client/qualities/records/Presence.h"

class PresenceScript final : public PresenceReplies {
public:
    void FriendAdded(uint32_t error, const wpstring& name) override;
    void FriendRemoved(uint32_t error, const wpstring& name) override;
    void FriendsListed(uint32_t error, uint32_t tag, const std::vector<BraskenUserStatus>& friends) override;
    // Comes without error or tag, unlike FriendsListed, so a script can't match it to a request by
    // them.
    void FriendsChanged(const std::vector<BraskenUserStatus>& friends) override;
    void FriendChanged(const BraskenUserStatus& status) override;
    void IgnoredAdded(uint32_t error, const wpstring& name) override;
    void IgnoredRemoved(uint32_t error, const wpstring& name) override;
    void IgnoredListed(uint32_t error, uint32_t tag, const std::vector<wpstring>& names) override;
    void UserSpoke(const wpstring& user, const wpstring& text, const SpeakerNote& note) override;
    void RoomSpoke(uint32_t room, const wpstring& user, const wpstring& text, const SpeakerNote& note) override;
    void SentToUser(const wpstring& user, const wpstring& text, uint32_t error) override;
    void SentToRoom(uint32_t room, const wpstring& text, uint32_t error) override;
    void HelpCalled(uint32_t error, uint32_t number, const wpstring& user, const wpstring& text, uint32_t first,
                    uint32_t second) override;
};
