/*
 * Looks up and inserts the entries of a pair list, refusing an id that is already there; lookups
 * that fail give -1, null or 0.
 */
#include "client/qualities/ObjectRecords.h"

#include <algorithm>

int32_t PairListRecord::FindEntry(InstanceID id) const {
    const auto found = std::ranges::find(entries, id, &ObjectVisualEntry::id);
    return found == entries.end() ? -1 : static_cast<int32_t>(found - entries.begin());
}

const ObjectVisualEntry* PairListRecord::GetEntry(uint32_t index) const {
    return index < entries.size() && entries[index].id != InstanceID::Null ? &entries[index] : nullptr;
}

uint32_t PairListRecord::GetWord(uint32_t index) const {
    const ObjectVisualEntry* const entry = GetEntry(index);
    // A limit that is 0 or less when taken as signed bounds nothing; 3 lets indices 0 to 2
    // through.
    const bool isBeyond = static_cast<int32_t>(limit) > 0 && index >= limit;
    return entry && !isBeyond ? entry->word : 0;
}

bool PairListRecord::InsertEntry(const ObjectVisualEntry& entry, int32_t index) {
    if (HasEntry(entry.id)) return false;
    // Any other index, such as -1, appends.
    const bool isWithin = index >= 0 && static_cast<size_t>(index) <= entries.size();
    entries.insert(isWithin ? entries.begin() + index : entries.end(), entry);
    return true;
}
