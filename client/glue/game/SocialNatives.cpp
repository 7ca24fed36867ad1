// What scripts tell the interface of fellowships, allegiances and friends.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/Adaptors.h"
#include "client/qualities/records/InterfaceRecords.h"

namespace {

using namespace record_native;

// --- fellowship ------------------------------------------------------------------------------------------------------

constexpr auto FellowWords = &FellowAdaptor::words;
constexpr NativeMethod FellowMethods[] = {
    {1, "SetName", Setter<&FellowAdaptor::name>},
    {2, "SetLevel", SetWord<FellowWords, FellowAdaptor::Level>},
    {3, "SetHealth", SetWord<FellowWords, FellowAdaptor::Health>},
    {4, "SetMostHealth", SetWord<FellowWords, FellowAdaptor::MostHealth>},
    {5, "SetVigor", SetWord<FellowWords, FellowAdaptor::Vigor>},
    {6, "SetMostVigor", SetWord<FellowWords, FellowAdaptor::MostVigor>},
    {7, "SetCell", SetWord<FellowWords, FellowAdaptor::Cell>},
    {8, "SetHealthLoss", SetWord<FellowWords, FellowAdaptor::HealthLoss>},
    {9, "SetVigorLoss", SetWord<FellowWords, FellowAdaptor::VigorLoss>},
};
const GlueType<FellowAdaptor> fellow(147, "FellowAdaptor");
const NativesOf<FellowAdaptor> fellowNatives(FellowMethods);

constexpr auto FellowshipWords = &FellowshipAdaptor::words;
constexpr NativeMethod FellowshipMethods[] = {
    {1, "AddFellow", Member<&FellowshipAdaptor::AddFellow>},
    {2, "SetName", Setter<&FellowshipAdaptor::name>},
    {3, "SetLeader", Setter<&FellowshipAdaptor::object>},
    {4, "SetSharesExperience", SetWord<FellowshipWords, FellowshipAdaptor::SharesExperience>},
    {5, "SetLooting", SetWord<FellowshipWords, FellowshipAdaptor::Looting>},
};
const GlueType<FellowshipAdaptor> fellowship(148, "FellowshipAdaptor");
const NativesOf<FellowshipAdaptor> fellowshipNatives(FellowshipMethods);

// --- allegiance ------------------------------------------------------------------------------------------------------

constexpr auto MemberWords = &AllegianceDataAdaptor::words;
constexpr NativeMethod MemberMethods[] = {
    {1, "SetObject", Setter<&AllegianceDataAdaptor::object>},
    {2, "SetName", Setter<&AllegianceDataAdaptor::firstText>},
    {3, "SetTitle", Setter<&AllegianceDataAdaptor::secondText>},
    // The first two words are one number.
    {4, "SetExperience", Plain<[](AllegianceDataAdaptor& member, uint64_t experience) {
         member.words[0] = static_cast<uint32_t>(experience);
         member.words[1] = static_cast<uint32_t>(experience >> 32);
     }>},
    {5, "SetRace", SetWord<MemberWords, AllegianceDataAdaptor::Race>},
    {6, "SetSex", SetWord<MemberWords, AllegianceDataAdaptor::Sex>},
    {7, "SetLevel", SetWord<MemberWords, AllegianceDataAdaptor::Level>},
    {8, "SetSwitch", Plain<[](AllegianceDataAdaptor& member, uint8_t on) { member.words[5] = on; }>},
    {9, "SetField4", SetWord<MemberWords, 6>},
    {10, "SetField5", Plain<[](AllegianceDataAdaptor& member, uint32_t value) { member.word8.value = value; }>},
};
const GlueType<AllegianceDataAdaptor> member(130, "AllegianceDataAdaptor");
const NativesOf<AllegianceDataAdaptor> memberNatives(MemberMethods);

template <size_t index>
constexpr NativeFunction SetMember =
    Plain<[](AllegianceProfileAdaptor& allegiance, const AllegianceDataAdaptor& record, uint8_t isOnline) {
        allegiance.entries[index] = record;
        allegiance.entryFlags.value[index] = isOnline;
    }>;

constexpr NativeMethod AllegianceMethods[] = {
    {1, "SetMember", SetMember<0>},
    {2, "SetPatron", SetMember<1>},
    {3, "SetMonarch", SetMember<2>},
    {4, "AddVassal",
     Plain<[](AllegianceProfileAdaptor& allegiance, const AllegianceDataAdaptor& record, uint8_t isOnline) {
         allegiance.listFlags.push_back(isOnline);
         allegiance.list.Append(record);
         return true;
     }>},
    {5, "SetSize", Setter<&AllegianceProfileAdaptor::word4>},
    {6, "SetName", Setter<&AllegianceProfileAdaptor::firstText>},
    {7, "SetMessage", Setter<&AllegianceProfileAdaptor::secondText>},
    {8, "SetField2", Setter<&AllegianceProfileAdaptor::word5>},
    {9, "AddId", Member<&AllegianceProfileAdaptor::AddId>},
};
const GlueType<AllegianceProfileAdaptor> allegiance(131, "AllegianceProfileAdaptor");
const NativesOf<AllegianceProfileAdaptor> allegianceNatives(AllegianceMethods);

// --- friends ---------------------------------------------------------------------------------------------------------

template <auto get>
constexpr NativeFunction GetText =
    Plain<[](const BraskenUserStatus& status, OrnReferred<wpstring> out) { return (status.*get)(*out); }>;

constexpr NativeMethod StatusMethods[] = {
    {1, "GetName", GetText<&BraskenUserStatus::GetName>},
    {2, "GetSecondText", GetText<&BraskenUserStatus::GetSecondText>},
    {3, "GetPresence",
     Plain<[](const BraskenUserStatus& status, OrnVariable<uint32_t> out) { return out.Set(status.presence), true; }>},
};
const GlueType<BraskenUserStatus> userStatus(175, "BraskenUserStatus");
const NativesOf<BraskenUserStatus> statusNatives(StatusMethods);

}  // namespace
