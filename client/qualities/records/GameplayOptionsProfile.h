#pragma once

// How one character is played: aliases of chat commands, shortcuts, where windows stand, and which chat window shows
// what, in which colour and size. The game's scripts decide when it is kept and where; panels read copies of it.
//
// There are two forms. The packed one has everything that differs from a fresh profile; its version tells which members
// its writer knew, and what an older one lacks gets the values that were introduced with them. The text document has
// only aliases and the texts of damage, for people to edit.

#include "client/data/UISaveLocations.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "core/DynArray.h"
#include "core/FlatTable.h"

class PFileNode;

using ShortcutList = DynArray<ShortcutInfo>;

// Scripts know these numbers.
enum class ProfileResult : uint32_t {
    Success = 0,
    BadDocument = 50000,
    NotWritten = 50002,
    NoPath = 50003,
    NoNode = 50004,
};

class GameplayOptionsProfile : public PackObj {
public:
    using Table = FlatTable<uint32_t, uint32_t>;
    using AliasTable = FlatTable<wpstring, wpstring>;

    enum Flag : uint32_t {
        AllDamageTexts = 0x4,
        OtherDamageTexts = 0x8,
        NoFellowshipNotices = 0x8000,
        VersionMarker = 0x80000000,  // a packed profile tells its version
    };
    static constexpr uint32_t UsualChannel = 0x10;

    GameplayOptionsProfile() { Reset(); }

    uint32_t shortcutPage = 0;
    float damageTextRange = -1;
    uint32_t radarKinds = 0;  // that it shows

    // The version stays.
    void Reset();
    uint32_t FormatVersion() const { return formatVersion; }

    // Whether one of the flags is set. The marker cannot be cleared alone, which is answered by false.
    bool HasFlag(uint32_t bits) const { return optionFlags & bits; }
    bool SetFlag(bool on, uint32_t bits);
    uint32_t GetFlags() const { return optionFlags; }
    // The marker stays.
    void SetFlags(uint32_t flags) { optionFlags = flags | (optionFlags & VersionMarker); }
    uint32_t GetOptionWord() const { return shortcutRows; }
    void SetOptionWord(uint32_t word) { shortcutRows = word; }

    // All that look for something answer false, and change nothing, when it is not there.

    void SetAlias(const wpstring& key, const wpstring& text) { aliases.Set(key, text); }
    bool GetAlias(const wpstring& key, wpstring& text) const { return aliases.Lookup(key, text); }
    bool RemoveAlias(const wpstring& key) { return aliases.Erase(key); }
    void ClearAliases() { aliases.Clear(); }
    void CopyAliasesFrom(const AliasTable& table) { aliases = table; }
    void CopyAliasesTo(AliasTable& table) const { table = aliases; }
    wpstring ListAliases() const;

    // So many empty ones. False when there is no memory for them, or nobody could want that many.
    bool ResetShortcuts(uint32_t count);
    bool GetShortcut(uint32_t index, ShortcutInfo& out) const;
    bool SetShortcut(uint32_t index, const ShortcutInfo& shortcut);
    void SetShortcuts(const ShortcutList& list) { shortcuts = list; }
    void GetShortcuts(ShortcutList& list) const { list = shortcuts; }

    void SetSaveLocations(const UISaveLocations& locations) { saveLocations = locations; }
    void GetSaveLocations(UISaveLocations& locations) const { locations = saveLocations; }

    // Chat windows have numbers from 1 on, and channels a bit each. A filter is the channels that a window shows.
    void SetFilterBits(uint32_t window, uint32_t channels);
    void ClearFilterBits(uint32_t window, uint32_t channels);
    void SetFilterMask(uint32_t window, uint32_t channels) { channelFilters.Set(window, channels); }
    uint32_t GetFilterMask(uint32_t window) const { return ValueOf(channelFilters, window); }
    // The one channel that a window is devoted to.
    void SetWindowChannel(uint32_t window, uint32_t channel) { windowChannels.Set(window, channel); }
    uint32_t GetKeyedValue16(uint32_t window) const { return ValueOf(windowChannels, window, UsualChannel); }
    void SetChannelFontSize(uint32_t channel, uint32_t size) { channelFontSizes.Set(channel, size); }
    uint32_t GetChannelFontSize(uint32_t channel) const { return ValueOf(channelFontSizes, channel); }
    void SetChannelColor(uint32_t channel, uint32_t color) { channelColors.Set(channel, color); }
    uint32_t GetChannelColor(uint32_t channel) const { return ValueOf(channelColors, channel); }
    // Whether its lines bring the window up.
    void SetChannelPopup(uint32_t channel, bool popsUp) { channelPopups.Set(channel, popsUp); }
    bool GetChannelPopup(uint32_t channel) const { return ValueOf(channelPopups, channel) != 0; }
    void SetWindowOpacity(uint32_t window, float opacity) { windowOpacity.Set(window, opacity); }
    bool GetWindowOpacity(uint32_t window, float& opacity) const { return windowOpacity.Lookup(window, opacity); }

    // All of one kind at once.
    struct ChatTables {
        Table filters{32}, fontSizes{32}, colors{32}, windowChannels{32}, popups{32};
    };
    void SetChatTables(const ChatTables& tables);
    ChatTables GetChatTables() const;
    using OpacityTable = FlatTable<uint32_t, float>;
    void SetWindowOpacities(const OpacityTable& table) { windowOpacity = table; }
    const OpacityTable& GetWindowOpacities() const { return windowOpacity; }

    ProfileResult Save(const wpstring& path) const;
    // What was read before a failure stays.
    ProfileResult Load(const wpstring& path);

    template <class Each>
    static void Members(Each each);
    // Whatever is packed or measured gets the marker and the newest version first. Reading begins with a reset.
    bool Serialize(PackCursor& cursor) override;

private:
    static uint32_t ValueOf(const Table& table, uint32_t key, uint32_t absent = 0) {
        const uint32_t* const value = table.Find(key);
        return value ? *value : absent;
    }
    void Upgrade(uint32_t fromVersion);
    bool LoadAliases(const PFileNode& section);
    bool LoadDamageText(const PFileNode& section);

    AliasTable aliases{32};
    ShortcutList shortcuts;
    uint32_t shortcutRows = 1;
    UISaveLocations saveLocations;
    Table channelFilters{32};
    uint32_t optionFlags = 0;
    uint32_t formatVersion = 0;
    Table channelFontSizes{32};
    Table windowChannels{32};
    Table channelColors{32};
    Table channelPopups{32};
    OpacityTable windowOpacity{32};
};

template <class Each>
void GameplayOptionsProfile::Members(Each each) {
    using Profile = GameplayOptionsProfile;
    each("aliases", 0x1, &Profile::aliases);
    each("shortcuts", 0x2, &Profile::shortcuts);
    // Characters keep their options under these names.
    each("setting_a", 0x4, &Profile::shortcutPage);
    each("setting_b", 0x1000, &Profile::shortcutRows);
    each("damage_text_range", 0x8, &Profile::damageTextRange);
    each("save_locations", 0x10, &Profile::saveLocations);
    each("setting_mask", 0x20, &Profile::radarKinds);
    each("channel_filters", 0x40, &Profile::channelFilters);
    each("option_flags", 0x80, &Profile::optionFlags);
    each("format_version", Never, &Profile::formatVersion);  // stands here, but has no bit
    each("channel_colors", 0x100, &Profile::channelColors);
    each("channel_font_sizes", 0x200, &Profile::channelFontSizes);
    each("window_channels", 0x2000, &Profile::windowChannels);
    each("channel_popups", 0x400, &Profile::channelPopups);
    each("window_opacity", 0x800, &Profile::windowOpacity);
}
