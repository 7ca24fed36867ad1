#pragma once

// What the presence service answers, told to the player's script. The first number of most is an error, or 0; a tag is
// the one that the script gave with its question.

#include "client/glue/calls/WeenieCall.h"
#include "client/qualities/records/InterfaceRecords.h"

namespace weenie_call {

inline const WeenieCall<void(uint32_t error, const wpstring& name)> FriendAdded{0x40};
inline const WeenieCall<void(uint32_t error, const wpstring& name)> FriendRemoved{0x41};
inline const WeenieCall<void(uint32_t error, uint32_t tag, const std::vector<BraskenUserStatus>& friends)>
    FriendsListed{0x42};
// Without a question.
inline const WeenieCall<void(const std::vector<BraskenUserStatus>& friends)> FriendsChanged{0x43};
inline const WeenieCall<void(const BraskenUserStatus& status)> FriendChanged{0x44};
inline const WeenieCall<void(uint32_t error, const wpstring& name)> IgnoredAdded{0x45};
inline const WeenieCall<void(uint32_t error, const wpstring& name)> IgnoredRemoved{0x46};
inline const WeenieCall<void(uint32_t error, uint32_t tag, const std::vector<wpstring>& names)> IgnoredListed{0x47};

// What others write, and what became of what he wrote.
inline const WeenieCall<void(InstanceID sender, const StringInfo& name, const StringInfo& text, uint32_t flags)>
    UserSpoke{0x3C};
inline const WeenieCall<void(const StringInfo& name, const wpstring& text, uint32_t room, uint32_t flags)> RoomSpoke{
    0x3F};
inline const WeenieCall<void(const wpstring& user, const wpstring& text, uint32_t error)> SentToUser{0x3D};
inline const WeenieCall<void(const wpstring& text, uint32_t room, uint32_t error)> SentToRoom{0x3E};
// He called for help.
inline const WeenieCall<void(uint32_t error, uint32_t number, const wpstring& user, const wpstring& text,
                             uint32_t first, uint32_t second)>
    HelpCalled{0x48};

}  // namespace weenie_call
