/*
 * Holds one character's gameplay options and moves them between memory, a packed stream and a text
 * document. Reset builds the defaults, which are also the base for packing: Serialize writes just
 * the members that differ from a fresh profile, and reading resets first so that omitted ones keep
 * their defaults. Upgrade then adds what an older version lacked and stamps the newest one. Save
 * and Load handle aliases and damage texts alone, as nodes under one title; Load works on top of
 * the present state without a reset.
 */
#include "client/qualities/records/GameplayOptionsProfile.h"

#include <cmath>

#include "core/document/PFileParser.h"
#include "platform/CodePage.h"

namespace {

constexpr uint32_t NewestVersion = 6;
// Bits of the members that stand before the version in the stream. They match the numbers given in
// Members, so a new member belongs in LaterMembers with a new version, not here.
constexpr uint64_t OldestMembers = 0x10FF;
constexpr struct {
    uint32_t version;
    uint64_t members;
} LaterMembers[] = {{1, 0x300}, {2, 0xC00}, {6, 0x2000}};

// Some chat channels.
constexpr uint32_t Broadcasts = 0x100;
constexpr uint32_t Fellowship = 0x10000;
constexpr uint32_t Allegiance = 0x20000;
constexpr uint32_t General = 0x80000;

struct ChannelColor {
    uint32_t channel;
    uint32_t color;
};
// Reset also takes from this list which channels get a font size entry.
constexpr ChannelColor UsualColors[] = {
    {0x1, 0},      {0x2, 1},     {0x4, 2},        {0x8, 3},        {0x10, 4},     {0x20, 5},
    {0x40, 6},     {0x80, 4},    {Fellowship, 7}, {Allegiance, 8}, {0x400000, 4}, {0x1000000, 4},
    {0x800000, 4}, {0x40000, 4}, {General, 4},    {0x100000, 4},   {0x200000, 4}, {Broadcasts, 9},
};

constexpr const char* Title = "GAMEPLAY OPTIONS";

// Aliases stand in a document in the process's code page, and where that has not all their letters, in UTF-8 behind its
// mark.
constexpr std::string_view Utf8Mark = "\xEF\xBB\xBF";

wpstring FromDocument(const PString& text) {
    const std::string_view view = text.AsView();
    return view.starts_with(Utf8Mark) ? wpstring(platform::FromUtf8(view.substr(Utf8Mark.size()))) : text.ToWide();
}

// Converts there and back to see whether the code page loses a letter. A narrow text that happens
// to begin with the mark also fails this comparison, since FromDocument would decode it as UTF-8,
// and so gets written in the marked form.
PString ToDocument(const wpstring& text) {
    const PString narrow = text.ToNarrow();
    return FromDocument(narrow) == text ? narrow : PString(std::string(Utf8Mark) + platform::ToUtf8(text.AsView()));
}

void AddFlag(PFileNode& section, const char* name, bool flag) {
    section.AddStringChild(name)->NewChild()->SetBool(flag);
}

}  // namespace

// Changing a default here changes the meaning of packed profiles, because a member equal to its
// default is left out of them. The version is not touched.
void GameplayOptionsProfile::Reset() {
    ClearAliases();
    shortcuts.Clear();
    shortcutPage = 0;
    shortcutRows = 1;
    damageTextRange = -1;
    saveLocations.Clear();
    radarKinds = 0;
    optionFlags = 0;
    for (Table* const table : {&channelFilters, &channelColors, &channelFontSizes, &windowChannels, &channelPopups})
        table->Clear();
    // Its values are floats, so it cannot join the loop over the other tables.
    windowOpacity.Clear();

    constexpr uint32_t filters[] = {0x0060017F, General, Fellowship, Allegiance};
    constexpr uint32_t devotions[] = {UsualChannel, General, Fellowship, Allegiance};
    // Windows count from 1 and the arrays from 0: window 2 gets General both as its filter and as
    // its own channel.
    for (uint32_t window = 1; window <= std::size(filters); window++) {
        SetFilterMask(window, filters[window - 1]);
        SetWindowChannel(window, devotions[window - 1]);
    }
    for (const ChannelColor& each : UsualColors) {
        SetChannelColor(each.channel, each.color);
        SetChannelFontSize(each.channel, 0);
    }
    for (const uint32_t channel : {Broadcasts, Allegiance, Fellowship})
        SetChannelPopup(channel, true);
}

bool GameplayOptionsProfile::SetFlag(bool on, uint32_t bits) {
    if (!on && bits == VersionMarker) return false;
    optionFlags = on ? optionFlags | bits : optionFlags & ~bits;
    return true;
}

wpstring GameplayOptionsProfile::ListAliases() const {
    wpstring text;
    for (const auto& alias : aliases)
        text.AppendFormat(u"alias [%s] == [%s]\n", alias.key, alias.value);
    return text;
}

// The old shortcuts are gone even when the answer is false. A count of 0x10000 is still accepted,
// 0x10001 is not.
bool GameplayOptionsProfile::ResetShortcuts(uint32_t count) {
    constexpr uint32_t MostShortcuts = 0x10000;
    shortcuts.Clear();
    return count <= MostShortcuts && shortcuts.SetCount(count);
}

bool GameplayOptionsProfile::GetShortcut(uint32_t index, ShortcutInfo& out) const {
    if (index >= shortcuts.Count()) return false;
    out = shortcuts[index];
    return true;
}

bool GameplayOptionsProfile::SetShortcut(uint32_t index, const ShortcutInfo& shortcut) {
    if (index >= shortcuts.Count()) return false;
    shortcuts[index] = shortcut;
    return true;
}

void GameplayOptionsProfile::SetChatTables(const ChatTables& tables) {
    channelFilters = tables.filters;
    channelFontSizes = tables.fontSizes;
    channelColors = tables.colors;
    windowChannels = tables.windowChannels;
    channelPopups = tables.popups;
}

GameplayOptionsProfile::ChatTables GameplayOptionsProfile::GetChatTables() const {
    // The order must be that of the fields in ChatTables. All five have the same type, so a
    // swapped pair would compile unnoticed.
    return {channelFilters, channelFontSizes, channelColors, windowChannels, channelPopups};
}

// A window without an entry counts as mask 0, so this creates one, whereas ClearFilterBits leaves
// such a window without.
void GameplayOptionsProfile::SetFilterBits(uint32_t window, uint32_t channels) {
    SetFilterMask(window, GetFilterMask(window) | channels);
}

void GameplayOptionsProfile::ClearFilterBits(uint32_t window, uint32_t channels) {
    if (uint32_t* const mask = channelFilters.Find(window)) *mask &= ~channels;
}

// A packed profile has its members in two groups with the version between them. Those of the oldest layout end before
// it.
bool GameplayOptionsProfile::Serialize(PackCursor& cursor) {
    static const GameplayOptionsProfile fresh;
    uint64_t present = 0;
    if (cursor.IsUnPacking()) {
        Reset();
    } else {
        // Must come before PresentBits: a fresh profile has no flags, so the marker makes the
        // flags differ and forces them into the stream, where a reader needs them to know that a
        // version follows.
        optionFlags |= VersionMarker;
        formatVersion = NewestVersion;
        present = PresentBits(*this, fresh);
    }
    if (!PackUInt64(cursor, present) || !PackMembers(cursor, *this, present & OldestMembers)) return false;

    // Reached only when reading. Without the marker the stream has no version and no later
    // members, so nothing more is taken from it. Upgrade starts from 2 to skip its step for
    // version 1, as General goes to window 2 here.
    if (!(optionFlags & VersionMarker)) {
        SetFilterBits(2, General);  // profiles of version 1 get it in window 1
        Upgrade(2);
        return true;
    }
    if (!PackUInt32(cursor, formatVersion)) return false;
    // Gathers what the writer's version could hold. Version 3 gives 0x300 | 0xC00 = 0xF00, so a
    // window channel bit (0x2000) is ignored there; version 6 adds it.
    uint64_t known = 0;
    for (const auto& later : LaterMembers)
        known |= formatVersion >= later.version ? later.members : 0;
    if (!PackMembers(cursor, *this, present & known)) return false;
    if (cursor.IsUnPacking()) Upgrade(formatVersion);
    return true;
}

// The steps add up: version 1 goes through all three, version 3 only through the last, and from 4
// on just the stamp remains. It runs after the members are read, to add to what came from the
// stream.
void GameplayOptionsProfile::Upgrade(uint32_t fromVersion) {
    if (fromVersion < 2) SetFilterBits(1, General);
    if (fromVersion < 3) SetChannelColor(Broadcasts, 9);
    if (fromVersion < 4) {
        SetFilterBits(1, Broadcasts);
        SetChannelPopup(Broadcasts, true);
    }
    optionFlags |= VersionMarker;
    formatVersion = NewestVersion;
}

ProfileResult GameplayOptionsProfile::Save(const wpstring& path) const {
    if (path.IsEmpty()) return ProfileResult::NoPath;
    PFileNode document;
    PFileNode* const top = document.AddStringChild(Title);

    PFileNode* const aliasSection = top->AddStringChild("Aliases");
    for (const auto& alias : aliases)
        aliasSection->AddStringChild(ToDocument(alias.key))->AddStringChild(ToDocument(alias.value));
    top->AddStringChild("Shortcuts");
    PFileNode* const damageText = top->AddStringChild("DamageText");
    AddFlag(*damageText, "All", HasFlag(AllDamageTexts));
    AddFlag(*damageText, "Other", HasFlag(OtherDamageTexts));
    // A range that is not finite is written as -1, the default.
    damageText->AddStringChild("Range")->NewChild()->SetFloat(std::isfinite(damageTextRange) ? damageTextRange : -1);
    for (const char* const empty : {"UISaveLocations", "FilterSettings", "AutoTarget"})
        top->AddStringChild(empty);
    return PFileParser().WriteFile(document, path.ToNarrow()) ? ProfileResult::Success : ProfileResult::NotWritten;
}

ProfileResult GameplayOptionsProfile::Load(const wpstring& path) {
    if (path.IsEmpty()) return ProfileResult::NoPath;
    PFileNode document;
    if (!PFileParser().ParseFile(document, path.ToNarrow())) return ProfileResult::BadDocument;
    const PFileNode* const top = document.GetChild(0);
    if (!top) return ProfileResult::NoNode;
    if (!top->ValueIs(Title)) return ProfileResult::BadDocument;

    for (const RefHandle<PFileNode>& section : top->Children()) {
        bool isRead = false;
        if (section->ValueIs("Aliases")) {
            isRead = LoadAliases(*section);
        } else if (section->ValueIs("DamageText")) {
            isRead = LoadDamageText(*section);
        } else {
            // These sections are accepted but their content is ignored. Any other name makes the
            // whole document bad.
            for (const char* const unread :
                 {"Shortcuts", "UISaveLocations", "FilterSettings", "AutoTarget", "ConfirmationSettings"})
                isRead |= section->ValueIs(unread);
        }
        if (!isRead) return ProfileResult::BadDocument;
    }
    return ProfileResult::Success;
}

bool GameplayOptionsProfile::LoadAliases(const PFileNode& section) {
    for (const RefHandle<PFileNode>& alias : section.Children()) {
        // The node's own value is the alias, its first child the text. Both must have a value, or
        // loading stops.
        PFileNode* const text = alias->GetChild(0);
        if (!text || !text->HasValue() || !alias->HasValue()) return false;
        SetAlias(FromDocument(alias->GetString()), FromDocument(text->GetString()));
    }
    return true;
}

bool GameplayOptionsProfile::LoadDamageText(const PFileNode& section) {
    for (const RefHandle<PFileNode>& setting : section.Children()) {
        // Mirrors AddFlag: the setting's name is the node, its value the first child.
        PFileNode* const value = setting->GetChild(0);
        if (!value) return false;
        if (setting->ValueIs("Range")) {
            if (!value->GetFloat(damageTextRange)) return false;
            continue;
        }
        const bool isAll = setting->ValueIs("All");
        bool isOn = false;
        if (!(isAll || setting->ValueIs("Other")) || !value->GetBool(isOn)) return false;
        SetFlag(isOn, isAll ? AllDamageTexts : OtherDamageTexts);
    }
    return true;
}
