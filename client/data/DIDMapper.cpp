/*
 * Reads two pairs of tables from a record and answers lookups by key or by name, the first table
 * of a pair before the second.
 */
#include "client/data/DIDMapper.h"

static const DataClass didMapper(DIDMapper::Type, NewDataObject<DIDMapper>);

bool DIDMapper::Serialize(PackCursor& cursor) {
    // The order of the fields is that of the record, so it cannot change without the data.
    return DataObject::Serialize(cursor) && PackFields(cursor, ids, names, moreIds, moreNames);
}

void DIDMapper::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    for (const auto& node : ids)
        out.Add(node.value);
    if (requestKind == FirstTableRequest) return;
    for (const auto& node : moreIds)
        out.Add(node.value);
}

void DIDMapper::Reset() {
    ids.Clear();
    names.Clear();
    moreIds.Clear();
    moreNames.Clear();
}

DataID DIDMapper::MapID(uint32_t key) const {
    const DataID* id = ids.Find(key);
    if (!id) id = moreIds.Find(key);
    // An id of 0 stored in a table looks the same to the caller as an unknown key.
    return id ? *id : 0;
}

bool DIDMapper::IDToName(uint32_t key, PString& name) const {
    return names.Lookup(key, name) || moreNames.Lookup(key, name);
}

bool DIDMapper::NameToID(const PString& name, uint32_t& key) const {
    // The tables are hashed by key, so a name is found by going through them; of equal names the
    // first one met wins.
    for (const NameTable* table : {&names, &moreNames}) {
        for (const auto& node : *table) {
            if (!node.value.EqualsCase(name, false)) continue;
            key = node.key;
            return true;
        }
    }
    return false;
}
