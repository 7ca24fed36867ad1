// What scripts ask of the data files: names of values and of data objects, and named places. And they send mail.

#include "client/data/DataNames.h"
#include "client/data/EnumNames.h"
#include "client/data/FetchData.h"
#include "client/glue/containers/ScriptHash.h"
#include "client/glue/containers/ScriptList.h"
#include "client/glue/records/PlacesTable.h"
#include "platform/CodePage.h"
#include "platform/Mail.h"

namespace {

// Answers what scripts ask about names, data IDs, the database and named places, and sends their
// mail. Most methods need no object and take a StaticReceiver. A name from a script is narrowed
// before it is looked up, and a name found is widened on its way back; where a method answers with
// a bool, that tells whether the out argument was filled. The place methods don't read the table
// they are called on but fetch it through FetchPlaces, and so must cope with its being missing.
constexpr NativeFunction GetName =
    Plain<[](StaticReceiver, uint32_t group, uint32_t value) { return EnumValueName(group, value); }>;

// The lookup comes in as a function pointer, so that enum groups and mappers share one way of
// answering. The meaning of where depends on it: a group for one, a mapper for the other.
bool NameToValue(bool (*ask)(uint32_t, const PString&, uint32_t&), uint32_t where, const wpstring& name,
                 const OrnVariable<uint32_t>& out) {
    uint32_t value = 0;
    const bool isKnown = ask(where, name.ToNarrow(), value);
    // For an unknown name the 0 in value isn't handed over as if it were a result; Claim takes the
    // place of Set. The script has to go by the answer.
    isKnown ? out.Set(value) : out.Claim();
    return isKnown;
}

// ValueToName and GetName look up the same thing but fail differently: the first answers false and
// leaves out alone, the second returns just a name and has no separate answer.
constexpr NativeMethod EnumMethods[] = {
    {1, "ValueToName", Plain<[](StaticReceiver, uint32_t group, uint32_t value, OrnReferred<wpstring> out) {
         PString name;
         const bool isKnown = EnumValueToName(group, value, name);
         if (isKnown) *out = name.ToWide();
         return isKnown;
     }>},
    {2, "GetName", GetName},
    {3, "NameToValue", Plain<[](StaticReceiver, uint32_t group, const wpstring& name, OrnVariable<uint32_t> out) {
         return NameToValue(EnumNameToValue, group, name, out);
     }>},
    {4, "GetNameNarrow", GetName},
    {5, "NameToValueInMapper",
     Plain<[](StaticReceiver, uint32_t mapper, const wpstring& name, OrnVariable<uint32_t> out) {
         return NameToValue(MapperNameToValue, mapper, name, out);
     }>},
    {6, "GetCount", Plain<[](StaticReceiver, uint32_t group) { return OrnCount{EnumCount(group)}; }>},
    {7, "GetValues", Plain<[](OrnContext& context, StaticReceiver, uint32_t group) {
         // The entries are plain numbers, so no object is made for each of them and no pass is
         // taken, unlike in GetNames.
         AList values(context.Machine().Objects());
         for (const uint32_t value : EnumListValues(group))
             values.Append(value);
         return values;
     }>},
    {8, "GetNames", Plain<[](OrnContext& context, StaticReceiver, uint32_t group) {
         // Every name becomes an object of its own while only the local list knows of it. The pass
         // is declared first and so destroyed last, after the list and after the return value is
         // made.
         const OrnObjectTable::Pass keepsNames(context.Machine().Objects());
         RList names(context.Machine().Objects());
         for (const wpstring& name : EnumListNames(group))
             names.Append(NativeCall::NewObject(context.Machine(), name));
         return OrnObjectOf<RList>{NativeCall::NewObject(context.Machine(), names)};
     }>},
};

// Two script classes offer this same function, DataIDNames and DatabaseInfo, so a change here
// reaches both.
constexpr NativeFunction MapId = Plain<[](StaticReceiver, uint32_t key, uint32_t map) { return MapDataID(key, map); }>;

constexpr NativeMethod NameMethods[] = {
    {1, "MapDataID", MapId},
    {2, "FindDataIDByName",
     Plain<[](StaticReceiver, const wpstring& name) { return FindDataIDByName(name.ToNarrow()); }>},
    {3, "FindDataIDByNameIn", Plain<[](StaticReceiver, const wpstring& name, uint32_t type) {
         return FindDataIDByNameOfType(name.ToNarrow(), type);
     }>},
    {4, "GetDataIDName", Plain<[](StaticReceiver, uint32_t id) { return GetDataIDName(id).ToWide(); }>},
};

constexpr NativeMethod DatabaseMethods[] = {
    {1, "MapDataID", MapId},
    {2, "IsRuntime", Plain<[](StaticReceiver) { return DatabaseIsRuntime(); }>},
    {3, "GetWord1", Plain<[](StaticReceiver) { return uint32_t{DatabaseIsDatFile()}; }>},
    {4, "GetWord2", Plain<[](StaticReceiver) { return uint32_t{DatabaseSecondFlag()}; }>},
};

// Mail is turned into UTF-8, while the names looked up in this file go through ToNarrow.
std::string MailText(const wpstring& text) {
    return platform::ToUtf8(text.AsView());
}

constexpr NativeMethod MailMethods[] = {
    {1, "Send",
     Plain<[](StaticReceiver, const wpstring& to, const wpstring& subject, const wpstring& body,
              OrnReferred<wpstring> error) {
         std::string reason;
         const bool isSent = platform::SendMail({MailText(to), MailText(subject), MailText(body)}, reason);
         // The reason is read only after a failure. On success error keeps what it held, so a
         // script must look at the answer before the text.
         if (!isSent) *error = wpstring(platform::Widen(reason).c_str());
         return isSent;
     }>},
};

// The table is fetched by the first ID of its data type. The handle can be empty, and each caller
// checks it.
RefHandle<PlacesTable> FetchPlaces() {
    return FetchData<PlacesTable>(GetDataTypeInfo(PlacesTable::Type).first);
}
// Places are known by their names in small letters.
bool FindPlace(wpstring name, Position& out) {
    // The place found below lies inside the table, so this handle must live until it has been
    // copied out.
    const auto table = FetchPlaces();
    // The name was passed by value, so lowering it doesn't change the script's own string. "Town"
    // and "TOWN" both look up "town".
    name.ToLower();
    // A missing table and an unknown name look the same to the caller: null here, false as the
    // answer.
    const Position* const place = table ? table->places.Find(name) : nullptr;
    if (place) out = *place;
    return place != nullptr;
}

constexpr NativeMethod PlaceMethods[] = {
    {1, "GetPlace",
     Plain<[](const PlacesTable&, const wpstring& name, OrnReferred<Position> out) { return FindPlace(name, *out); }>},
    {2, "GetPlaceText", Plain<[](const PlacesTable&, const wpstring& name, OrnReferred<wpstring> out) {
         Position place;
         if (!FindPlace(name, place)) return false;
         *out = place.ToString();
         return true;
     }>},
    {3, "ListText", Plain<[](const PlacesTable&) {
         const auto table = FetchPlaces();
         return table ? table->ListText() : wpstring(u"Couldn't get places list.\n");
     }>},
    {4, "GetAll", Plain<[](OrnContext& context, const PlacesTable&, OrnReferred<ScriptHash<ObjectKey, OrnObject>> out) {
         const auto table = FetchPlaces();
         // Left before out is cleared, so a script whose fetch fails keeps what its hash held.
         if (!table) return int32_t{0};
         // Keeps watch over the loop, where a key is made before its value and before either is in
         // the hash.
         const OrnObjectTable::Pass keepsPairs(context.Machine().Objects());
         out->Clear();
         for (const auto& each : table->places) {
             const OrnObject name = NativeCall::NewObject(context.Machine(), each.key);
             out->Insert(name, NativeCall::NewObject(context.Machine(), each.value));
         }
         // Both returns must have the same type for the lambda to compile, so 1 and 0 are spelled
         // as int32_t.
         return int32_t{1};
     }>},
};

// These four classes have only methods without an object, so there is no C++ class to know them
// by, and their number and name are given by hand. PlacesTable has a class and is registered by
// it.
const NativeType EnumNames(35, "EnumNames", EnumMethods);
const NativeType DataIDNames(39, "DataIDNames", NameMethods);
const NativeType DatabaseInfo(6848, "DatabaseInfo", DatabaseMethods);
const NativeType MailSender(33, "MailSender", MailMethods);
const NativesOf<PlacesTable> places(PlaceMethods);

}  // namespace
