// What scripts ask of things that can be made into objects of the world, and of the links between them.

#include "client/data/DataNames.h"
#include "client/data/properties/EntityDesc.h"
#include "client/data/properties/EntityLinkDesc.h"
#include "client/glue/natives/PropertyValues.h"

namespace {

// Lets scripts read entity descriptions, the links between them and the words of link
// requirements. Plain fields are returned directly, with narrow texts widened. Properties are
// found by number in the owner's collection and read through ReadValue or ReadObject, whose bool
// tells whether the out argument holds the property. A few methods need no entity and look one up
// by ID or name, and a few change what they are called on.
template <PString EntityDesc::*text>
constexpr NativeFunction GetText = Plain<[](const EntityDesc& entity) { return (entity.*text).ToWide(); }>;

// Serves both GetBaseName and GetBaseTableName, so scripts get the same text from either. The out
// text is written only if there is a name.
constexpr NativeFunction GetSourceName = Plain<[](const EntityDesc& entity, OrnReferred<wpstring> out) {
    PString name;
    const bool hasName = entity.GetSourceName(name);
    if (hasName) *out = name.ToWide();
    return hasName;
}>;

// Held is the type under which the property is stored, Number the one the script receives. They
// are mostly the same, as in GetProperty<bool>, but an EnumValue, a DataIDValue or a PackageID
// goes out as a plain uint32_t.
template <class Held, class Number = Held>
constexpr NativeFunction GetProperty = Plain<[](const EntityDesc& entity, uint32_t name, OrnVariable<Number> out) {
    return ReadValue<Held>(entity.properties.Find(name), out);
}>;
// For values that are objects to a script, such as vectors and texts, and are written into one it
// supplies. The owner is a parameter because entities and links both carry properties.
template <class Owner, class T>
constexpr NativeFunction GetObjectProperty = Plain<[](const Owner& owner, uint32_t name, OrnReferred<T> out) {
    return ReadObject(owner.properties.Find(name), *out);
}>;

// GetValueA, B and C read kind, word and thirdWord, and GetValueB stands far from the others, at
// 27. GetBase reads sourceId, the ID behind the two methods for the base name only by way of
// GetSourceName.
constexpr NativeMethod EntityMethods[] = {
    {1, "GetID", Getter<&EntityDesc::instanceId>},
    {2, "GetValueA", Getter<&EntityDesc::kind>},
    {3, "GetBase", Getter<&EntityDesc::sourceId>},
    {4, "GetValueC", Getter<&EntityDesc::thirdWord>},
    {5, "GetFrame", Getter<&EntityDesc::frame>},
    {6, "GetVector", Getter<&EntityDesc::scale>},
    {7, "GetProperties", Getter<&EntityDesc::properties>},
    {8, "SetProperties", Plain<[](EntityDesc& entity, const PropertyCollection& properties) {
         // Replaces the whole collection; properties missing from the given one are gone
         // afterwards. The answer is true in every case.
         entity.properties = properties;
         return true;
     }>},
    {9, "GetText1", GetText<&EntityDesc::name>},
    {10, "GetID2", Getter<&EntityDesc::secondInstanceId>},
    {11, "GetText2", GetText<&EntityDesc::secondText>},
    {12, "GetBaseName", GetSourceName},
    {13, "GetBaseTableName", GetSourceName},
    {14, "NameOf", Plain<[](StaticReceiver, uint32_t id) { return GetDataIDName(id).ToWide(); }>},
    {15, "FindByName",
     Plain<[](StaticReceiver, const wpstring& name) { return EntityDesc::FindByName(name.ToNarrow()); }>},
    {16, "Load", Plain<[](StaticReceiver, uint32_t id, OrnReferred<EntityDesc> out) {
         // Fills the script's own description with a copy, and the answer tells whether that
         // worked.
         return EntityDesc::CopyFromEntity(id, *out);
     }>},
    {17, "LoadByName", Plain<[](StaticReceiver, const wpstring& name, OrnReferred<EntityDesc> out) {
         return EntityDesc::CopyFromNamed(name.ToNarrow(), *out);
     }>},
    {18, "ResolveBase", Member<&EntityDesc::ResolveSmallID>},
    {19, "GetBoolProperty", GetProperty<bool>},
    {20, "GetIntProperty", GetProperty<int32_t>},
    {21, "GetFloatProperty", GetProperty<float>},
    {22, "GetVectorProperty", GetObjectProperty<EntityDesc, Vector>},
    {23, "GetEnumProperty", GetProperty<EnumValue, uint32_t>},
    {24, "GetFileProperty", GetProperty<DataIDValue, uint32_t>},
    {25, "GetPackageIDProperty", GetProperty<PackageID, uint32_t>},
    {26, "GetTextProperty", GetObjectProperty<EntityDesc, wpstring>},
    {27, "GetValueB", Getter<&EntityDesc::word>},
    {28, "GetStringInfoProperty", GetObjectProperty<EntityDesc, StringInfo>},
};

// End A is the first end of the link and end B the second. GetValue reads a further number of the
// first end, and none is offered for the second.
constexpr NativeMethod LinkMethods[] = {
    {1, "GetText", Plain<[](const EntityLinkDesc& link) { return link.name.ToWide(); }>},
    {2, "GetTextProperty", GetObjectProperty<EntityLinkDesc, wpstring>},
    {3, "GetEndB", Plain<[](const EntityLinkDesc& link) { return link.second.id; }>},
    {4, "GetValue", Plain<[](const EntityLinkDesc& link) { return link.first.third; }>},
    {5, "GetEndA", Plain<[](const EntityLinkDesc& link) { return link.first.id; }>},
    {6, "GetOtherEnd", Member<&EntityLinkDesc::OtherEnd>},
    {7, "GetProperties", Getter<&EntityLinkDesc::properties>},
};

// The place is fixed when compiling, so a script can't ask for a word out of range. The table
// below uses places 0 to 4, so words must have at least five entries.
template <size_t place>
constexpr NativeFunction GetWord = Plain<[](const LinkRequirements& link) { return link.words[place]; }>;
// Writes one word and leaves the rest. Its place counts from 0 while the script names count from
// 1: SetWord1 is SetWord<0>.
template <size_t place>
constexpr NativeFunction SetWord = Plain<[](LinkRequirements& link, uint32_t word) { link.words[place] = word; }>;

// Which number reads or writes which word is a guess: each half of the numbers lacks its second.
constexpr NativeMethod RequirementMethods[] = {
    {1, "GetWord1", GetWord<0>},  {3, "GetWord2", GetWord<1>},  {4, "GetWord3", GetWord<2>},
    {5, "GetWord4", GetWord<3>},  {6, "GetWord5", GetWord<4>},  {7, "SetWord1", SetWord<0>},
    {9, "SetWord2", SetWord<1>},  {10, "SetWord3", SetWord<2>}, {11, "SetWord4", SetWord<3>},
    {12, "SetWord5", SetWord<4>},
};

const NativesOf<EntityDesc> entities(EntityMethods);
const NativesOf<EntityLinkDesc> links(LinkMethods);
const NativesOf<LinkRequirements> requirements(RequirementMethods);

}  // namespace
