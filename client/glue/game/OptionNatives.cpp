// How the player wants to play: the profile that his script keeps.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/GameplayOptionsProfile.h"

namespace {

using namespace record_native;
using Profile = GameplayOptionsProfile;

// --- switches: one bit each ------------------------------------------------------------------------------------------

template <uint32_t bit>
constexpr NativeFunction Get = Plain<[](const Profile& profile) { return profile.HasFlag(bit); }>;
// The mask is part of the instantiated function, so the script passes only the bool. SetFlag takes
// the state first and the mask second; a bool converts to a number without complaint, so mind the
// order.
template <uint32_t bit>
constexpr NativeFunction Set = Plain<[](Profile& profile, bool on) { profile.SetFlag(on, bit); }>;
// What a new profile has on is kept the other way round.
template <uint32_t bit>
constexpr NativeFunction GetInverted = Plain<[](const Profile& profile) { return !profile.HasFlag(bit); }>;
// Turning the option on clears the bit. SetShowsPets with true calls SetFlag(false, 0x10000), and
// ShowsPets then finds the bit clear and answers true. A profile without the bit therefore shows
// pets. Getter and setter must both be the inverted kind, or a script would read back the opposite
// of what it set.
template <uint32_t bit>
constexpr NativeFunction SetInverted = Plain<[](Profile& profile, bool on) { profile.SetFlag(!on, bit); }>;

// This table, Methods and ChatMethods all belong to the one profile type and share one range of
// numbers, 1 to 82. No number is in two of them, and a new row needs one that is free in all
// three. GetSwitches and SetSwitches go straight to the profile's flags, past the inversion above:
// in that word a set 0x10000 means that pets are not shown.
constexpr NativeMethod SwitchMethods[] = {
    {15, "SetShowsShortcutNumbers", Set<0x1>},
    {16, "ShowsShortcutNumbers", Get<0x1>},
    {17, "SetShowsDamage", Set<Profile::AllDamageTexts>},
    {18, "ShowsDamage", Get<Profile::AllDamageTexts>},
    {19, "SetShowsDamageOfOthers", Set<Profile::OtherDamageTexts>},
    {20, "ShowsDamageOfOthers", Get<Profile::OtherDamageTexts>},
    {25, "SetShowsCoordinates", Set<0x10>},
    {26, "ShowsCoordinates", Get<0x10>},
    {35, "SetSelectsTargets", Set<0x20>},
    {36, "SelectsTargets", Get<0x20>},
    {37, "SetAcceptsAllegiance", Set<0x40>},
    {38, "AcceptsAllegiance", Get<0x40>},
    {39, "SetAcceptsFellowship", Set<0x80>},
    {40, "AcceptsFellowship", Get<0x80>},
    {41, "SetAcceptsTrade", Set<0x100>},
    {42, "AcceptsTrade", Get<0x100>},
    {58, "SetShowsNamePlates", Set<0x200>},
    {59, "ShowsNamePlates", Get<0x200>},
    {68, "SetMeltsAtOnce", Set<0x400>},
    {69, "MeltsAtOnce", Get<0x400>},
    {50, "SetAreShortcutsLocked", Set<0x800>},
    {51, "AreShortcutsLocked", Get<0x800>},
    {54, "SetScrollsShortcutsAtOnce", Set<0x1000>},
    {55, "ScrollsShortcutsAtOnce", Get<0x1000>},
    {52, "SetShowsDamageOfPlayers", Set<0x2000>},
    {53, "ShowsDamageOfPlayers", Get<0x2000>},
    {70, "SetShowsLatencyGraph", Set<0x4000>},
    {71, "ShowsLatencyGraph", Get<0x4000>},
    {72, "SetShowsFellowsOnMap", SetInverted<Profile::NoFellowshipNotices>},
    {73, "ShowsFellowsOnMap", GetInverted<Profile::NoFellowshipNotices>},
    {74, "SetShowsPets", SetInverted<0x10000>},
    {75, "ShowsPets", GetInverted<0x10000>},
    {76, "SetExaminesOnOnePage", Set<0x20000>},
    {77, "ExaminesOnOnePage", Get<0x20000>},
    {45, "GetSwitches", Member<&Profile::GetFlags>},
    {46, "SetSwitches", Member<&Profile::SetFlags>},
};

// --- numbers, aliases, shortcuts, windows ----------------------------------------------------------------------------

// A container of the script is filled anew.
template <class Collection>
bool Refill(OrnContext& context, const Collection& values,
            typename ScriptCollection<Collection>::Container& container) {
    // Writing may make script objects, such as one for each shortcut, before the container refers
    // to them. The Pass has to be a named local that lives until Write is done; as a temporary it
    // would be gone before the next line.
    const OrnObjectTable::Pass keepsWhatIsMade(context.Machine().Objects());
    ScriptCollection<Collection>::Write(context.Machine(), values, container);
    // True even for an empty collection. GetAliases and GetShortcuts hand it on as their answer to
    // the script.
    return true;
}
template <class Collection>
Collection ReadAll(const typename ScriptCollection<Collection>::Container& container) {
    // The values are gathered in a local collection first, so the profile is not touched until its
    // setter gets the finished whole.
    Collection values;
    // The test has to be made at compile time, because Collection(32) would not compile for a type
    // without such a constructor. It also accepts explicit constructors: a std::vector would pass
    // it and start with 32 elements ahead of those read, so check what the constructor means
    // before using ReadAll with a new collection.
    if constexpr (std::constructible_from<Collection, uint32_t>) values = Collection(32);
    ScriptCollection<Collection>::Read(container, values);
    return values;
}

using Words = HashOfTable<uint32_t, uint32_t>;
using Aliases = HashOfTable<wpstring, wpstring>;

// Fills the record that the script passes in. It gives no answer, unlike GetWindowPlaces, which
// makes the same call and answers true.
constexpr NativeFunction SaveWindows =
    Plain<[](const Profile& profile, OrnReferred<UISaveLocations> out) { profile.GetSaveLocations(*out); }>;

// Member serves where the profile's own method can be called as it stands; Plain is used where a
// script's reference must be opened with *out, a container converted or an answer added. The radar
// kinds are a set of bits: with 0x5 kept, adding 0x2 gives 0x7, and removing 0x4 from that leaves
// 0x3. SetRadarKinds replaces the whole set instead.
constexpr NativeMethod Methods[] = {
    {1, "SetAlias", Plain<[](Profile& profile, const wpstring& key, const wpstring& text) {
         // The answer is true whatever SetAlias itself returns.
         profile.SetAlias(key, text);
         return true;
     }>},
    {2, "GetAlias", Plain<[](const Profile& profile, const wpstring& key, OrnReferred<wpstring> out) {
         return profile.GetAlias(key, *out);
     }>},
    {3, "SetAliases", Plain<[](Profile& profile, const Aliases& aliases) {
         // ReadAll can't deduce the collection from its argument, so the table type is named here.
         profile.CopyAliasesFrom(ReadAll<Profile::AliasTable>(aliases));
     }>},
    {4, "GetAliases", Plain<[](OrnContext& context, const Profile& profile, OrnReferred<Aliases> out) {
         // The aliases take two steps, from the profile into this table and from there into the
         // script's hash, because CopyAliasesTo fills a native table and not a script container.
         Profile::AliasTable aliases;
         profile.CopyAliasesTo(aliases);
         return Refill(context, aliases, *out);
     }>},
    {5, "ClearAliases", Member<&Profile::ClearAliases>},
    {6, "RemoveAlias", Member<&Profile::RemoveAlias>},
    {7, "ListAliases", Member<&Profile::ListAliases>},

    {8, "SetShortcut", Member<&Profile::SetShortcut>},
    {9, "GetShortcut", Plain<[](const Profile& profile, uint32_t index, OrnReferred<ShortcutInfo> out) {
         return profile.GetShortcut(index, *out);
     }>},
    {10, "SetShortcuts",
     Plain<[](Profile& profile, const RArray& shortcuts) { profile.SetShortcuts(ReadAll<ShortcutList>(shortcuts)); }>},
    {11, "GetShortcuts", Plain<[](OrnContext& context, const Profile& profile, OrnReferred<RArray> out) {
         // Same two steps as for the aliases, with an array in place of the hash. Refill's own
         // Pass covers the shortcut objects made on the way.
         ShortcutList shortcuts;
         profile.GetShortcuts(shortcuts);
         return Refill(context, shortcuts, *out);
     }>},
    {12, "ResetShortcuts", Member<&Profile::ResetShortcuts>},

    {13, "SetShortcutPage", Setter<&Profile::shortcutPage>},
    {14, "GetShortcutPage", Getter<&Profile::shortcutPage>},
    {21, "SetDamageRange", Setter<&Profile::damageTextRange>},
    {22, "GetDamageRange", Getter<&Profile::damageTextRange>},
    {56, "SetShortcutRows", Member<&Profile::SetOptionWord>},
    {57, "GetShortcutRows", Member<&Profile::GetOptionWord>},
    {29, "SetRadarKinds", Setter<&Profile::radarKinds>},
    {30, "GetRadarKinds", Getter<&Profile::radarKinds>},
    {27, "AddRadarKinds", Plain<[](Profile& profile, uint32_t kinds) { profile.radarKinds |= kinds; }>},
    {28, "RemoveRadarKinds", Plain<[](Profile& profile, uint32_t kinds) { profile.radarKinds &= ~kinds; }>},

    {23, "SetWindowPlaces", Member<&Profile::SetSaveLocations>},
    {24, "GetWindowPlaces", Plain<[](const Profile& profile, OrnReferred<UISaveLocations> out) {
         // The comma drops what GetSaveLocations returns, if anything, and makes the answer true.
         return profile.GetSaveLocations(*out), true;
     }>},
    {49, "CopyWindowPlaces", SaveWindows},

    {43, "Save", Plain<[](const Profile& profile, const wpstring& path) { return profile.Save(path); }>},
    {44, "Load", Plain<[](Profile& profile, const wpstring& path) { return profile.Load(path); }>},
};

// --- chat ------------------------------------------------------------------------------------------------------------

// What takes a key and a value answers that it was kept.
template <auto set, class Value = uint32_t>
constexpr NativeFunction SetKeyed =
    Plain<[](Profile& profile, uint32_t key, Value value) { return (profile.*set)(key, value), true; }>;

// SetPopup and SetOpacity name their value type because it is not the default uint32_t; it decides
// how the script's argument is taken before the profile's method is called. A single opacity can
// be set here but is read only with the whole table, through GetOpacities.
constexpr NativeMethod ChatMethods[] = {
    {31, "AddFilterBits", SetKeyed<&Profile::SetFilterBits>},
    {32, "ClearFilterBits", SetKeyed<&Profile::ClearFilterBits>},
    {33, "SetFilter", SetKeyed<&Profile::SetFilterMask>},
    {34, "GetFilter", Member<&Profile::GetFilterMask>},
    {60, "SetFontSize", SetKeyed<&Profile::SetChannelFontSize>},
    {62, "GetFontSize", Member<&Profile::GetChannelFontSize>},
    {64, "SetWindowChannel", SetKeyed<&Profile::SetWindowChannel>},
    {65, "GetWindowChannel", Member<&Profile::GetKeyedValue16>},
    {61, "SetColor", SetKeyed<&Profile::SetChannelColor>},
    {63, "GetColor", Member<&Profile::GetChannelColor>},
    {82, "SetPopup", SetKeyed<&Profile::SetChannelPopup, bool>},
    {81, "GetPopup", Member<&Profile::GetChannelPopup>},
    {80, "SetOpacity", SetKeyed<&Profile::SetWindowOpacity, float>},

    {67, "SetChatTables",
     Plain<[](Profile& profile, const Words& filters, const Words& fontSizes, const Words& colors,
              const Words& windowChannels, const Words& popups) {
         using Table = Profile::Table;
         // The five tables are matched by position alone. They have the same type, so two in the
         // wrong order would compile and, for instance, store colours as font sizes. All five are
         // read before SetChatTables is called, so the profile goes from the old set to the new
         // one in a single step.
         profile.SetChatTables({ReadAll<Table>(filters), ReadAll<Table>(fontSizes), ReadAll<Table>(colors),
                                ReadAll<Table>(windowChannels), ReadAll<Table>(popups)});
     }>},
    {66, "GetChatTables",
     Plain<[](OrnContext& context, const Profile& profile, OrnReferred<Words> filters, OrnReferred<Words> fontSizes,
              OrnReferred<Words> colors, OrnReferred<Words> windowChannels, OrnReferred<Words> popups) {
         // One local set feeds all five refills, so they describe the same moment.
         const Profile::ChatTables tables = profile.GetChatTables();
         // The order is that of SetChatTables, so a script can pass the same five hashes back.
         // Each call holds its own Pass, and its answer is dropped: this native returns nothing.
         Refill(context, tables.filters, *filters);
         Refill(context, tables.fontSizes, *fontSizes);
         Refill(context, tables.colors, *colors);
         Refill(context, tables.windowChannels, *windowChannels);
         Refill(context, tables.popups, *popups);
     }>},
    {79, "SetOpacities", Plain<[](Profile& profile, const Words& opacities) {
         // Opacities have a table type of their own, though the script passes the same kind of
         // hash as for the chat tables.
         profile.SetWindowOpacities(ReadAll<Profile::OpacityTable>(opacities));
     }>},
    {78, "GetOpacities", Plain<[](OrnContext& context, const Profile& profile, OrnReferred<Words> out) {
         // If GetWindowOpacities returns a temporary, it lives until the end of this full
         // expression and so outlasts the refill.
         Refill(context, profile.GetWindowOpacities(), *out);
     }>},
};

// One type object serves the three tables registered below it, so all their methods are found on
// the same script type.
const GlueType<Profile> profileType(155, "GameplayOptionsProfile");
const NativesOf<Profile> switchNatives(SwitchMethods);
const NativesOf<Profile> profileNatives(Methods);
const NativesOf<Profile> chatNatives(ChatMethods);

}  // namespace
