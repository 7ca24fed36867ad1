// What scripts tell the interface of fellowships, allegiances and friends.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/Adaptors.h"
#include "client/qualities/records/InterfaceRecords.h"

namespace {

using namespace record_native;

// --- fellowship ------------------------------------------------------------------------------------------------------

constexpr NativeMethod FellowMethods[] = {
    {1, "SetName", Setter<&FellowAdaptor::name>},           {2, "SetLevel", Setter<&FellowAdaptor::level>},
    {3, "SetHealth", Setter<&FellowAdaptor::health>},       {4, "SetMostHealth", Setter<&FellowAdaptor::mostHealth>},
    {5, "SetVigor", Setter<&FellowAdaptor::vigor>},         {6, "SetMostVigor", Setter<&FellowAdaptor::mostVigor>},
    {7, "SetCell", Setter<&FellowAdaptor::cell>},           {8, "SetHealthLoss", Setter<&FellowAdaptor::healthLoss>},
    {9, "SetVigorLoss", Setter<&FellowAdaptor::vigorLoss>},
};
// Nothing in this file uses the object by name: its constructor does the work, which ties the C++
// type to number 147 and its name.
const GlueType<FellowAdaptor> fellow(147, "FellowAdaptor");
// The table is constexpr, so it is ready before this constructor runs. The rows point at fields of
// FellowAdaptor, which therefore has to be the template argument here too.
const NativesOf<FellowAdaptor> fellowNatives(FellowMethods);

// Only a new fellow goes through a method of the adaptor; the other four rows write straight into
// one field each, with no step in between that could check the value.
constexpr NativeMethod FellowshipMethods[] = {
    {1, "AddFellow", Member<&FellowshipAdaptor::AddFellow>},
    {2, "SetName", Setter<&FellowshipAdaptor::name>},
    {3, "SetLeader", Setter<&FellowshipAdaptor::leader>},
    {4, "SetSharesExperience", Setter<&FellowshipAdaptor::sharesExperience>},
    {5, "SetLooting", Setter<&FellowshipAdaptor::looting>},
};
// Objects of one file are constructed from top to bottom, so the type stands here before its
// natives below.
const GlueType<FellowshipAdaptor> fellowship(148, "FellowshipAdaptor");
const NativesOf<FellowshipAdaptor> fellowshipNatives(FellowshipMethods);

// --- allegiance ------------------------------------------------------------------------------------------------------

constexpr NativeMethod MemberMethods[] = {
    {1, "SetObject", Setter<&AllegianceDataAdaptor::object>},
    {2, "SetName", Setter<&AllegianceDataAdaptor::name>},
    {3, "SetTitle", Setter<&AllegianceDataAdaptor::title>},
    {4, "SetExperience", Setter<&AllegianceDataAdaptor::experience>},
    {5, "SetRace", Setter<&AllegianceDataAdaptor::race>},
    {6, "SetSex", Setter<&AllegianceDataAdaptor::sex>},
    {7, "SetLevel", Setter<&AllegianceDataAdaptor::level>},
    {8, "SetSwitch", Plain<[](AllegianceDataAdaptor& member, uint8_t on) { member.isOn = on; }>},
    {9, "SetField4", Setter<&AllegianceDataAdaptor::field4>},
    {10, "SetField5", Plain<[](AllegianceDataAdaptor& member, uint32_t value) { member.field5.value = value; }>},
};
// Rows 8 and 10 are lambdas because a setter takes a pointer to one member: row 10 writes value
// inside field5, which no such pointer can name, and row 8 takes its switch as a byte.
const GlueType<AllegianceDataAdaptor> member(130, "AllegianceDataAdaptor");
const NativesOf<AllegianceDataAdaptor> memberNatives(MemberMethods);

// The place is a template argument, so each row of the table gets a function of its own that needs
// no captured state. SetPatron is SetMember<1>, for example, and fills entries[1] and
// entryFlags.value[1]. The index is not checked here, so a further row needs room in both arrays.
template <size_t index>
constexpr NativeFunction SetMember =
    Plain<[](AllegianceProfileAdaptor& allegiance, const AllegianceDataAdaptor& record, uint8_t isOnline) {
        // Replaces what stood at this place; a second call for the same place leaves no trace of
        // the first.
        allegiance.entries[index] = record;
        // The flag belongs to the record at the same index, so the two are written together.
        allegiance.entryFlags.value[index] = isOnline;
    }>;

// The first three rows fill fixed places and may be called in any order, while AddVassal makes its
// lists longer with each call.
constexpr NativeMethod AllegianceMethods[] = {
    {1, "SetMember", SetMember<0>},
    {2, "SetPatron", SetMember<1>},
    {3, "SetMonarch", SetMember<2>},
    {4, "AddVassal",
     Plain<[](AllegianceProfileAdaptor& allegiance, const AllegianceDataAdaptor& record, uint8_t isOnline) {
         // Flags and records lie in two lists that match by position: the third vassal has
         // listFlags[2]. Whatever adds to one must add to the other.
         allegiance.listFlags.push_back(isOnline);
         allegiance.list.Append(record);
         // There is no path that refuses a vassal, so the answer is the same for each call.
         return true;
     }>},
    {5, "SetSize", Setter<&AllegianceProfileAdaptor::size>},
    {6, "SetName", Setter<&AllegianceProfileAdaptor::name>},
    {7, "SetMessage", Setter<&AllegianceProfileAdaptor::message>},
    {8, "SetField2", Setter<&AllegianceProfileAdaptor::field2>},
    {9, "AddId", Member<&AllegianceProfileAdaptor::AddId>},
};
const GlueType<AllegianceProfileAdaptor> allegiance(131, "AllegianceProfileAdaptor");
const NativesOf<AllegianceProfileAdaptor> allegianceNatives(AllegianceMethods);

// --- friends ---------------------------------------------------------------------------------------------------------

template <auto get>
constexpr NativeFunction GetText =
    Plain<[](const BraskenUserStatus& status, OrnReferred<wpstring> out) { return (status.*get)(*out); }>;

// These rows only read. The two texts answer whatever their getter returns, while GetPresence sets
// the script's variable first and then answers true, as the comma operator goes from left to
// right.
constexpr NativeMethod StatusMethods[] = {
    {1, "GetName", GetText<&BraskenUserStatus::GetName>},
    {2, "GetSecondText", GetText<&BraskenUserStatus::GetSecondText>},
    {3, "GetPresence",
     Plain<[](const BraskenUserStatus& status, OrnVariable<uint32_t> out) { return out.Set(status.presence), true; }>},
};
const GlueType<BraskenUserStatus> userStatus(175, "BraskenUserStatus");
const NativesOf<BraskenUserStatus> statusNatives(StatusMethods);

}  // namespace
