/*
 * Keeps the layers of an icon in a list sorted by id, with one entry to an id. Add, Merge,
 * AppendAll and MergeAll all come down to Put, which finds the place and then inserts, replaces or
 * merges. Equals relies on that order when it compares two lists side by side.
 */
#include "client/qualities/appearance/IconDesc.h"

void TintedKey::Merge(const TintedKey& other) {
    if (other.data) data = other.data;
    // DefaultColor counts as nothing said, so a merge cannot turn a red layer back to it.
    if (!other.color.IsEqual(DefaultColor)) color = other.color;
}

bool IconDesc::Put(const TintedKey& key, bool isMerged) {
    auto* node = keys.First();
    while (node && node->value.id < key.id)
        node = node->next;
    // The walk stops at the first id not below the new one: with 2 and 5 there, 3 goes before 5.
    if (!node || node->value.id != key.id) {
        keys.InsertBefore(node, key);
    } else if (isMerged) {
        node->value.Merge(key);
    } else {
        node->value = key;
    }
    return true;
}

bool IconDesc::AppendAll(const IconDesc& other) {
    for (const TintedKey& key : other)
        Add(key);
    return true;
}

bool IconDesc::MergeAll(const IconDesc& other) {
    for (const TintedKey& key : other)
        Merge(key);
    return true;
}

const TintedKey* IconDesc::Find(const TintedKey& wanted) const {
    for (const TintedKey& key : keys) {
        if (key.IsEqual(wanted)) return &key;
    }
    return nullptr;
}

bool IconDesc::Equals(const IconDesc& other) const {
    if (Count() != other.Count()) return false;
    auto theirs = other.begin();
    for (const TintedKey& key : keys) {
        if (!key.IsEqual(*theirs)) return false;
        ++theirs;
    }
    return true;
}

bool IconDesc::HasOnlyValidKeys() const {
    // Stays false for an empty description, which is therefore not valid.
    bool hasData = false;
    for (const TintedKey& key : keys) {
        if (key.id == 0 || key.color.IsEqual(TintedKey::NoColor)) return false;
        hasData |= key.data != 0;
    }
    return hasData;
}

void IconDesc::CollectDataIDs(QualifiedDataIDSet& out) const {
    for (const TintedKey& key : keys)
        out.Add(key.data);
}

bool IconDesc::Serialize(PackCursor& cursor) {
    return PackField(cursor, keys);
}
