#pragma once

// The bar of shortcuts, whose fields are counted from 0 through all its pages.

#include "client/glue/calls/WeenieCall.h"
#include "client/qualities/records/GameplayOptionsProfile.h"

namespace weenie_call {

inline const WeenieCall<bool(uint32_t field)> UseShortcut{0x07};
inline const WeenieCall<bool(ShortcutList& shortcuts)> GetShortcuts{0x70};
inline const WeenieCall<bool(uint32_t field, const ShortcutInfo& shortcut)> SetShortcut{0x6F};
inline const WeenieCall<bool(uint32_t field, StringInfo& tooltip, DataID& icon)> DescribeShortcut{0x6D};
inline const WeenieCall<uint32_t()> ShortcutPage{0x72};
inline const WeenieCall<void(uint32_t page)> SetShortcutPage{0x71};

}  // namespace weenie_call
