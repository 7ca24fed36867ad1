/*
 * Links an object into the cells that it touches and takes it out again; a set of cells that
 * equals the linked one leaves the entries alone.
 */
#include "client/scene/world/DrawEntryList.h"

#include <algorithm>

#include "client/scene/world/CellBase.h"

// Most steps of who moves end where they began.
bool DrawEntryList::IsLinkedTo(const CellArray& cells) const {
    if (entries.empty() || entries.size() != cells.pairs.Count()) return false;
    for (uint32_t i = 0; i < cells.pairs.Count(); i++) {
        // A cell that was not loaded counts as a difference, so the next Link tries it again.
        if (!entries[i].cell || entries[i].cell != cells.pairs[i].data) return false;
    }
    return true;
}

void DrawEntryList::Link(IWorldObject& object, const CellArray& cells) {
    if (IsLinkedTo(cells)) return;
    Clear();
    // The list gets its full length first: growing it later would move entries whose addresses
    // cells already hold.
    entries.resize(cells.pairs.Count());
    for (uint32_t i = 0; i < cells.pairs.Count(); i++) {
        entries[i].object = &object;
        if (CollisionCell* const cell = cells.pairs[i].data) static_cast<CellBase*>(cell)->AddObject(entries[i]);
    }
}

void DrawEntryList::Clear() {
    for (DrawEntry& entry : entries) {
        if (entry.cell) entry.cell->RemoveObject(entry);
    }
    entries.clear();
}

bool DrawEntryList::IsWhole() const {
    return !entries.empty() &&
           std::ranges::all_of(entries, [](const DrawEntry& entry) { return entry.cell != nullptr; });
}
