#pragma once

// The kinds of things that are said. A line belongs to one of them, by its bit; windows show some, and options tell how
// each looks.

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/PString.h"

struct ChatChannel {
    uint32_t bit;
    const char* label;      // the token of its name, for people
    const char* command;    // of the words with which one speaks there, after a slash; null for those where nobody does
    bool isHidden = false;  // from the options
};

namespace chat_channel {

constexpr uint32_t Error = 0x1, Standard = 0x8, Say = 0x10, Entry = 0x40000, Trade = 0x100000,
                   DevotedWindows = 0x800000;

inline constexpr ChatChannel All[] = {
    {Error, "ID_Option_ChatErrorMessages", nullptr},
    {0x2, "ID_Option_ChatCombatMessages", nullptr},
    {0x4, "ID_Option_ChatAdminMessages", nullptr, true},
    {Standard, "ID_Option_ChatStandardMessages", nullptr},
    {Say, "ID_Option_ChatSayMessages", nullptr},
    {0x20, "ID_Option_ChatTellMessages", nullptr},
    {0x40, "ID_Option_ChatEmoteMessages", nullptr},
    {0x80, "ID_Option_ChatLogMessages", nullptr},
    {0x10000, "ID_Option_ChatFellowshipMessages", "ID_FellowshipChat"},
    {0x20000, "ID_Option_ChatAllegianceMessages", "ID_AllegianceChat"},
    {0x400000, "ID_Option_ChatFactionChannelMessages", "ID_FactionChat"},
    {0x1000000, "ID_Option_ChatPKChannelMessages", nullptr},
    {0x80000, "ID_Option_ChatGeneralChannelMessages", "ID_GeneralChannelChat"},
    {Trade, "ID_Option_ChatTradeChannelMessages", "ID_TradeChannelChat"},
    {0x200000, "ID_Option_ChatRegionChannelMessages", "ID_RegionChannelChat"},
    {0x100, "ID_Option_ChatBroadcastMessages", nullptr},
    {DevotedWindows, "ID_Option_DevotedChatWindows", nullptr},
    {Entry, "ID_Option_ChatEntryMessages", nullptr},
};

}  // namespace chat_channel

// The pieces of a text that stand between delimiters. Those without characters do not count.
std::vector<wpstring> AddTokenizedEntries(const wpstring& text, std::u16string_view delimiters);
// Commands and channels have several words: this is the first one of such a text. Empty when there is none.
wpstring FirstWordOf(const char* token);
