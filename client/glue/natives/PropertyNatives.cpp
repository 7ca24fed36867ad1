// What scripts do with properties, with groups and collections of them, and with forms.

#include "client/data/properties/PropertyCollection.h"
#include "client/glue/natives/PropertyValues.h"
#include "client/glue/records/GlueRecords.h"
#include "client/qualities/motion/CollisionProfile.h"

namespace {

// Writes a name into a script's text; false, and nothing is written, when there is none.
template <class Named>
bool WriteName(const Named& named, bool (Named::*getName)(PString&) const, wpstring& out) {
    // Names are narrow in the client and wide in scripts, so the name goes into a local first and
    // is converted only once it is known to exist.
    PString name;
    if (!(named.*getName)(name)) return false;
    out = name.ToWide();
    return true;
}
// The member function is a template argument because the lambda has to work without captures.
template <class Named, bool (Named::*getName)(PString&) const>
constexpr NativeFunction GetNameOf =
    Plain<[](const Named& named, OrnReferred<wpstring> out) { return WriteName(named, getName, *out); }>;

// Held is the type looked for in the property, Number the one the script receives. They differ for
// enums, files and packages, which scripts see as plain 32-bit numbers.
template <class Held, class Number = Held>
constexpr NativeFunction PropertyGet =
    Plain<[](const BaseProperty& property, OrnVariable<Number> out) { return ReadValue<Held>(&property, out); }>;
// The cast matters where Held isn't the script's type: it makes the property receive an EnumValue
// or a DataIDValue instead of a bare number. The script gets the answer of Value().Set.
template <class Held, class Number = Held>
constexpr NativeFunction Set =
    Plain<[](BaseProperty& property, Number value) { return property.Value().Set(static_cast<Held>(value)); }>;
// The counterpart of PropertyGet for values that aren't numbers; the script's object is filled
// through its reference.
template <class T>
constexpr NativeFunction GetObject =
    Plain<[](const BaseProperty& property, OrnReferred<T> out) { return ReadObject(&property, *out); }>;
template <class T>
constexpr NativeFunction PropertySetObject =
    Plain<[](BaseProperty& property, const T& value) { return property.Value().Set(value); }>;

// Getters and setters come in pairs that must agree on the Held type. SetText and SetStringInfo
// have their own functions because the script's value must be turned into another type before it
// is stored.
constexpr NativeMethod PropertyMethods[] = {
    {1, "GetBool", PropertyGet<bool>},
    {2, "SetBool", Set<bool>},
    {3, "GetInt", PropertyGet<int32_t>},
    {4, "SetInt", Set<int32_t>},
    {5, "GetFloat", PropertyGet<float>},
    {6, "SetFloat", Set<float>},
    {7, "GetVector", GetObject<Vector>},
    {8, "SetVector", PropertySetObject<Vector>},
    {9, "GetText", GetObject<wpstring>},
    {10, "SetText",
     Plain<[](BaseProperty& property, const wpstring& text) { return property.Value().Set(text.ToNarrow()); }>},
    {11, "GetEnum", PropertyGet<EnumValue, uint32_t>},
    {12, "SetEnum", Set<EnumValue, uint32_t>},
    {13, "GetFile", PropertyGet<DataIDValue, uint32_t>},
    {14, "SetFile", Set<DataIDValue, uint32_t>},
    {15, "GetStringInfo", GetObject<StringInfo>},
    {16, "SetStringInfo", Plain<[](BaseProperty& property, const StringInfo& text) {
         // A text value has room for a plain text and a StringInfo. Here the StringInfo carries
         // the content and the other is left at its default.
         return property.Value().Set(TextValue{PString(), text});
     }>},
    {17, "GetPackageID", PropertyGet<PackageID, uint32_t>},
    {18, "SetPackageID", Set<PackageID, uint32_t>},
    {19, "GetName", Member<&BaseProperty::GetName>},
    {20, "GetType", Plain<[](const BaseProperty& property) { return static_cast<uint32_t>(property.GetType()); }>},
    {21, "GetNameText", GetNameOf<BaseProperty, &BaseProperty::GetNameText>},
    {22, "InitFromName", Member<&BaseProperty::InitFromName>},
    {23, "InitFromNameText",
     Plain<[](BaseProperty& property, const wpstring& name) { return property.InitFromNameText(name.ToNarrow()); }>},
    {24, "GetTypeText", GetNameOf<BaseProperty, &BaseProperty::GetTypeName>},
    {25, "GetGroup", Member<&BaseProperty::GetGroup>},
    {26, "IsDefault", Member<&BaseProperty::IsDefault>},
    // 0 for a property that nobody described.
    {27, "GetDescriptor", Plain<[](const BaseProperty& property) {
         // The table may not be there, so it is checked before it is searched. What the script
         // gets is the property's own name again, as a sign that a description exists, and not the
         // description itself.
         const auto table = PropertyDescriptorTable::Fetch();
         return table && table->Find(property.GetName()) ? property.GetName() : 0;
     }>},
    {28, "GetInt64", PropertyGet<int64_t>},
    {29, "SetInt64", Set<int64_t>},
    {30, "GetPosition", GetObject<Position>},
    {31, "SetPosition", PropertySetObject<Position>},
};

// A found property is copied out.
bool CopyOut(const BaseProperty* property, BaseProperty& out) {
    // With a null pointer the script's property keeps what it held. Since it is a copy, changing
    // it later has no effect on the group or collection it came from.
    if (property) out = *property;
    return property != nullptr;
}

// A group has two lists of the same type, its properties and its defaults. The pointer to member
// selects one, so First and Second share this code and can't drift apart.
template <PropertyList PropertyGroup::*list>
struct ListOf {
    static constexpr NativeFunction Add =
        Plain<[](PropertyGroup& group, const BaseProperty& property) { return (group.*list).Add(property); }>;
    static constexpr NativeFunction Has =
        Plain<[](const PropertyGroup& group, uint32_t name) { return (group.*list).Find(name) != nullptr; }>;
    static constexpr NativeFunction Find =
        Plain<[](const PropertyGroup& group, uint32_t name, OrnReferred<BaseProperty> out) {
            return CopyOut((group.*list).Find(name), *out);
        }>;
    static constexpr NativeFunction Count =
        Plain<[](const PropertyGroup& group) { return OrnCount{(group.*list).Count()}; }>;
    static constexpr NativeFunction GetAt =
        Plain<[](const PropertyGroup& group, OrnCount index, OrnReferred<BaseProperty> out) {
            // The index is compared before the address is taken, and one that is too large becomes
            // a null pointer, which CopyOut answers with false. With three properties, index 2 is
            // found and index 3 isn't.
            return CopyOut(index < (group.*list).Count() ? &(group.*list)[index] : nullptr, *out);
        }>;
};
using First = ListOf<&PropertyGroup::properties>;
using Second = ListOf<&PropertyGroup::defaults>;

// AddFirst and AddSecond pass on the answer of Add, while SetFirst and SetGroup report true
// whatever happened. Only the first list can be set or removed from; the defaults can just be
// added to.
constexpr NativeMethod GroupMethods[] = {
    {1, "SetGroup", Plain<[](PropertyGroup& group, uint32_t id) {
         // Only the id changes; the properties already in the group stay.
         group.id = id;
         return true;
     }>},
    {2, "AddFirst", First::Add},
    {3, "AddSecond", Second::Add},
    {4, "SetFirst", Plain<[](PropertyGroup& group, const BaseProperty& property) {
         group.properties.Set(property);
         return true;
     }>},
    {5, "RemoveFirst", Plain<[](PropertyGroup& group, uint32_t name) { return group.properties.Remove(name); }>},
    {6, "GetGroupText", GetNameOf<PropertyGroup, &PropertyGroup::GetName>},
    {7, "HasFirst", First::Has},
    {8, "HasSecond", Second::Has},
    {9, "FindFirst", First::Find},
    {10, "FindSecond", Second::Find},
    {11, "CountFirst", First::Count},
    {12, "CountSecond", Second::Count},
    {13, "GetFirstAt", First::GetAt},
    {14, "GetSecondAt", Second::GetAt},
};

// The same rule for whole groups: nothing is written without one, and the script gets a copy of
// both lists and the id.
bool CopyOut(const PropertyGroup* group, PropertyGroup& out) {
    if (group) out = *group;
    return group != nullptr;
}

// What scripts find here comes out as copies. To change a property in the collection they must
// hand it back through Set; editing the copy isn't enough.
constexpr NativeMethod CollectionMethods[] = {
    {1, "AddFirst", Member<&PropertyCollection::Add>},
    {2, "AddSecond", Member<&PropertyCollection::AddDefault>},
    {3, "Set", Plain<[](PropertyCollection& all, const BaseProperty& property) {
         // Set's own outcome, if it has one, isn't passed on: the script is told true in any case.
         all.Set(property);
         return true;
     }>},
    {4, "HasGroup", Plain<[](const PropertyCollection& all, uint32_t id) { return all.FindGroup(id) != nullptr; }>},
    {5, "HasProperty", Member<&PropertyCollection::Contains>},
    {6, "GetGroup", Plain<[](const PropertyCollection& all, uint32_t id, OrnReferred<PropertyGroup> out) {
         return CopyOut(all.FindGroup(id), *out);
     }>},
    {7, "Find", Plain<[](const PropertyCollection& all, uint32_t name, OrnReferred<BaseProperty> out) {
         return CopyOut(all.Find(name), *out);
     }>},
    {8, "FindByText", Plain<[](const PropertyCollection& all, const wpstring& name, OrnReferred<BaseProperty> out) {
         // The name is narrowed for the lookup, and the collection itself finds the property by
         // it.
         return CopyOut(all.FindByName(name.ToNarrow()), *out);
     }>},
    {9, "FindSecond", Plain<[](const PropertyCollection& all, uint32_t name, OrnReferred<BaseProperty> out) {
         return CopyOut(all.FindDefault(name), *out);
     }>},
    {10, "FindSecondByText",
     Plain<[](const PropertyCollection& all, const wpstring& name, OrnReferred<BaseProperty> out) {
         // The name is first turned into an id by the descriptor table, because the defaults are
         // searched by id. Without the table, or with a name it doesn't know, the answer is false.
         const auto table = PropertyDescriptorTable::Fetch();
         uint32_t id;
         // The order of the tests matters: id has no value until IdFromName succeeds, and the &&
         // keeps FindDefault from running before that.
         return table && table->IdFromName(name.ToNarrow(), id) && CopyOut(all.FindDefault(id), *out);
     }>},
    {11, "Count", Plain<[](const PropertyCollection& all) { return static_cast<OrnCount>(all.Groups().size()); }>},
    {12, "GetGroupAt", Plain<[](const PropertyCollection& all, OrnCount index, OrnReferred<PropertyGroup> out) {
         // An index past the end becomes null before the vector is read, and the script then gets
         // false and an unchanged group.
         return CopyOut(index < all.Groups().size() ? &all.Groups()[index] : nullptr, *out);
     }>},
};

// One question for each state, so scripts needn't know the numbers behind the enumeration.
template <CollideProperty::State state>
constexpr NativeFunction Is = Plain<[](const CollideProperty& watched) { return watched.state == state; }>;

// The three mode questions look at the same field, so at most one of them is true at a time.
constexpr NativeMethod WatchedMethods[] = {
    {1, "GetValue", Plain<[](const CollideProperty& watched) { return static_cast<int32_t>(watched.number); }>},
    {2, "GetProperty", Getter<&CollideProperty::property>},
    {3, "GetPropertyText", Plain<[](const CollideProperty& watched, OrnReferred<wpstring> out) {
         // ToText has the same shape as the functions that give names, so WriteName can serve here
         // too: the text is written only on success.
         return WriteName(watched.property, &BaseProperty::ToText, *out);
     }>},
    {4, "IsMode0", Is<CollideProperty::State::Ended>},
    {5, "IsMode1", Is<CollideProperty::State::Begun>},
    {6, "IsMode2", Is<CollideProperty::State::Accepted>},
};

constexpr NativeMethod DataIDMethods[] = {
    {1, "Add", Plain<[](QualifiedDataIDSet& ids, uint32_t id) {
         // The answer tells just whether the id was other than 0. An id that is already in the set
         // gives true as well.
         ids.Add(id);
         return id != 0;
     }>},
};

// Forms keep these entries as text, so a number is written out first and then stored under its id
// in the same way as SetText does.
template <class Number>
constexpr NativeFunction SetNumber = Plain<[](CDBForm& form, uint32_t id, Number value) {
    PString text;
    // The format has to match the size of the value: %I64d for 64-bit integers, %d for the 32-bit
    // ones and %f for both float and double, since a float is widened to double when passed this
    // way. %f writes six decimals, so 2.5 becomes 2.500000 and 0.0000001 becomes 0.000000.
    text.Format(std::is_integral_v<Number> ? sizeof(Number) == 8 ? "%I64d" : "%d" : "%f", value);
    form.SetText(id, text);
}>;
// Has a name because the table offers it under two numbers, 3 and 4.
constexpr NativeFunction SetText =
    Plain<[](CDBForm& form, uint32_t id, const wpstring& text) { form.SetText(id, text.ToNarrow()); }>;

// AddInt appends to the form's list of numbers and takes no id. SetInt and its relatives instead
// store text under an id.
constexpr NativeMethod FormMethods[] = {
    {1, "SetName", Plain<[](CDBForm& form, const wpstring& name) { form.name = name.ToNarrow(); }>},
    {2, "AddInt", Plain<[](CDBForm& form, int32_t value) { return form.numbers.Add(value); }>},
    {3, "SetText", SetText},
    {4, "SetText", SetText},
    {5, "SetInt", SetNumber<int32_t>},
    {6, "SetFloat", SetNumber<float>},
    {7, "SetDouble", SetNumber<double>},
    {8, "SetInt64", SetNumber<int64_t>},
};

// Building these objects is what hands the tables over; nothing else in the file refers to them. A
// new table needs such an object too, or its functions stay unused.
const NativesOf<BaseProperty> properties(PropertyMethods);
const NativesOf<PropertyGroup> groups(GroupMethods);
const NativesOf<PropertyCollection> collections(CollectionMethods);
const NativesOf<CollideProperty> watched(WatchedMethods);
const NativesOf<QualifiedDataIDSet> dataIds(DataIDMethods);
const NativesOf<CDBForm> forms(FormMethods);

}  // namespace
