// What scripts do with the looks of things, and ask of the tables by which settings change them.

#include "client/glue/containers/ScriptList.h"
#include "client/qualities/appearance/AppearanceTable.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "core/document/PFileNode.h"

namespace {

// These need no object: table and key come as arguments, and results that do not fit the return
// value go into variables of the caller.
constexpr NativeMethod TableMethods[] = {
    {1, "HasKey",
     Plain<[](StaticReceiver, uint32_t table, uint32_t key) { return AppearanceTableHasKey(table, key); }>},
    // The values from which on the key's levels apply.
    {2, "GetValues", Plain<[](StaticReceiver, uint32_t table, uint32_t key, OrnReferred<AList> out) {
         // Collected in a list of its own first, so that the script's list stays untouched when
         // the table or key yields nothing. On success its old content is replaced, not added to.
         ThresholdList thresholds;
         if (!AppearanceTableCollectThresholds(table, key, thresholds)) return false;
         out->Clear();
         for (const float each : thresholds)
             out->Append(each);
         return true;
     }>},
    {3, "GetValue", Plain<[](StaticReceiver, uint32_t table, uint32_t key, OrnVariable<uint32_t> out) {
         uint32_t value = 0;
         const bool isThere = AppearanceTableFindValue(table, key, value);
         // Without a value the variable is claimed instead of set. Scripts have to go by the
         // answer: a value of 0 that was found returns true.
         isThere ? out.Set(value) : out.Claim();
         return isThere;
     }>},
};

constexpr NativeMethod ApplicationMethods[] = {
    {1, "Count", Plain<[](const AppearanceApplications& entries) { return OrnCount{entries.Count()}; }>},
};

// The accessors are bound to the fields directly, so a set value is not checked against the key.
constexpr NativeMethod SettingMethods[] = {
    {1, "GetKey", Getter<&AppliedAppearanceKey::key>},
    {2, "SetKey", Setter<&AppliedAppearanceKey::key>},
    {3, "GetValue", Getter<&AppliedAppearanceKey::value>},
    {4, "SetValue", Setter<&AppliedAppearanceKey::value>},
    {5, "InitFromNode", Member<&AppliedAppearanceKey::FromText>},
};

constexpr NativeMethod IconMethods[] = {
    {1, "IsEmpty", Member<&IconDesc::IsEmpty>},
    {2, "HasOnlyValidKeys", Member<&IconDesc::HasOnlyValidKeys>},
};

// The names for scripts differ from those in C++: SetPartById runs SetPartEntry, SetPart runs
// SetPartEntryInherited, and ApplyAll runs SetPartEntries. LoadFromDataId works on the look passed
// as out and has no receiver.
constexpr NativeMethod VisualMethods[] = {
    {1, "Reset", Member<&VisualDesc::Clear>},
    {2, "IsEmpty", Member<&VisualDesc::IsEmpty>},
    {3, "SetPartById", Member<&VisualDesc::SetPartEntry>},
    {4, "SetPart", Member<&VisualDesc::SetPartEntryInherited>},
    {5, "Combine", Member<&VisualDesc::Combine>},
    {6, "AddEntries", Plain<[](VisualDesc& look, const VisualDesc& other) {
         // One branch is a temporary, so the whole expression is one, and MergeFrom gets a copy
         // that lives until the call ends. Thus a look can be merged with itself without being
         // read while it changes.
         return look.MergeFrom(&look == &other ? VisualDesc(other) : other);
     }>},
    {7, "ApplyIfNotEmpty", Member<&VisualDesc::ApplyOverrides>},
    {8, "GetScale", Getter<&VisualDesc::scale>},
    {9, "SetScale", Setter<&VisualDesc::scale>},
    {10, "GetPartInfo", Plain<[](const VisualDesc& look, uint32_t partId, OrnReferred<AppearanceApplications> out) {
         return look.GetPartEntries(partId, *out);
     }>},
    {11, "ApplyAll", Member<&VisualDesc::SetPartEntries>},
    {12, "CollectAppearanceKeys",
     Plain<[](const VisualDesc& look, OrnReferred<IconDesc> out) { return look.CollectAppearanceKeys(*out); }>},
    {13, "LoadFromDataId",
     Plain<[](StaticReceiver, uint32_t id, OrnReferred<VisualDesc> out) { return out->LoadFromDID(id); }>},
};

// Given its number and name by hand, as its methods are all static and there is no C++ type to
// derive them from. The four below are tied to the type their methods work on.
const NativeType tables(14, "AppearanceTableAdaptor", TableMethods);
const NativesOf<AppearanceApplications> applications(ApplicationMethods);
const NativesOf<AppliedAppearanceKey> settings(SettingMethods);
const NativesOf<IconDesc> icons(IconMethods);
const NativesOf<VisualDesc> looks(VisualMethods);

}  // namespace
