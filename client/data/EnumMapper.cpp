/*
 * Translates between the values and names of an enumeration, asking its own maps first and then
 * those of its bases. The record holds the members by value; the map by name is derived from it.
 * Bases take part only after PostLoad has fetched them.
 */
#include "client/data/EnumMapper.h"

#include "client/data/FetchData.h"
#include "core/PackFields.h"

// Makes the class known to DataClass::Find, without which CreateTypeCaches would make no cache for
// this type.
static const DataClass enumMapper(EnumMapper::Type, NewDataObject<EnumMapper>);

bool EnumMapper::Serialize(PackCursor& cursor) {
    if (!DataObject::Serialize(cursor) || !PackFields(cursor, baseMapperID) ||
        !PackMap(cursor, valueToName, RepeatedKeys::FirstCounts)) {
        return false;
    }
    if (!cursor.IsUnPacking()) return true;
    nameToValue.clear();
    // Values ascend, so a later one overwrites: with 3 "Red" and 7 "RED", the name "red" gives 7,
    // though both values keep their names.
    for (const auto& [value, name] : valueToName)
        nameToValue[name] = value;
    return true;
}

void EnumMapper::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(baseMapperID);
}

bool EnumMapper::PostLoad() {
    if (baseMapperID == 0 || base) return true;
    // The base fetches its own base in the same way. If one is missing, the failure passes up and
    // this mapper is not ready either.
    base = FetchReadyData<EnumMapper>(baseMapperID);
    return static_cast<bool>(base);
}

void EnumMapper::OnUnused() {
    // The members stay, and the next PostLoad fetches the base again.
    base.Release();
}

void EnumMapper::Reset() {
    base.Release();
    baseMapperID = 0;
    valueToName.clear();
    nameToValue.clear();
}

bool EnumMapper::AddValue(const PString& name, uint32_t value) {
    PString knownName;
    uint32_t knownValue = 0;
    if (NameToValue(name, knownValue) || ValueToName(value, knownName)) return false;
    valueToName.emplace(value, name);
    nameToValue.emplace(name, value);
    return true;
}

bool EnumMapper::ValueToName(uint32_t value, PString& name) const {
    for (const EnumMapper* mapper = this; mapper; mapper = mapper->base.Get()) {
        const auto found = mapper->valueToName.find(value);
        if (found != mapper->valueToName.end()) return name = found->second, true;
    }
    return false;
}

bool EnumMapper::NameToValue(const PString& name, uint32_t& value) const {
    // Hiding works by name here and by value in ValueToName: if the base calls 5 "Five" and this
    // mapper calls it "X", "Five" still gives 5.
    for (const EnumMapper* mapper = this; mapper; mapper = mapper->base.Get()) {
        const auto found = mapper->nameToValue.find(name);
        if (found != mapper->nameToValue.end()) return value = found->second, true;
    }
    return false;
}

uint32_t EnumMapper::FindValue(const PString& name) const {
    uint32_t value = 0;
    NameToValue(name, value);
    return value;
}

uint32_t EnumMapper::CountInChain() const {
    uint32_t count = 0;
    ForEach([&count](uint32_t, const PString&) { count++; });
    return count;
}
