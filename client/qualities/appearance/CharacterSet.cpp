/*
 * Finds, reads and inserts characters by position, with a linear search by id that keeps an
 * insertion from doubling one.
 */
#include "client/qualities/appearance/CharacterSet.h"

#include <algorithm>

int32_t CharacterSet::FindEntry(InstanceID id) const {
    const auto found = std::ranges::find(entries, id, &CharacterEntry::id);
    return found == entries.end() ? -1 : static_cast<int32_t>(found - entries.begin());
}

const CharacterEntry* CharacterSet::GetEntry(uint32_t index) const {
    return index < entries.size() && entries[index].id != InstanceID::Null ? &entries[index] : nullptr;
}

uint32_t CharacterSet::WaitsForDeletion(uint32_t index) const {
    const CharacterEntry* const entry = GetEntry(index);
    // The limit must be above 0 before the cast, which would turn a negative one into a huge
    // number. With 5, index 4 is answered and index 5 gives 0.
    const bool isBeyond = slotLimit > 0 && index >= static_cast<uint32_t>(slotLimit);
    return entry && !isBeyond ? entry->waitsForDeletion : 0;
}

bool CharacterSet::InsertEntry(const CharacterEntry& entry, int32_t index) {
    if (HasEntry(entry.id)) return false;
    // An index equal to the size is allowed and appends.
    const bool isWithin = index >= 0 && static_cast<size_t>(index) <= entries.size();
    entries.insert(isWithin ? entries.begin() + index : entries.end(), entry);
    return true;
}
