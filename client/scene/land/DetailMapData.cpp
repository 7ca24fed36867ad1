/*
 * Loads the areas of the player's map and the notes on it, and finds the area at a place. The way
 * there has two steps: the map named by areaMap gives a byte for the block, and that byte is the
 * key of an entry. Both classes also report the ids they refer to.
 */
#include "client/scene/land/DetailMapData.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/scene/land/BmdData.h"
#include "core/PackFields.h"

static const DataClass detailMapData(DetailMapData::Type, NewDataObject<DetailMapData>);
static const DataClass mapNotesData(MapNotesData::Type, NewDataObject<MapNotesData>);

const DetailMapEntry* DetailMapData::FindEntry(uint32_t key) const {
    // The list is searched from its start and need not be sorted. The pointer goes into `entries`,
    // so it holds until that list changes.
    const auto found = std::ranges::find(entries, key, &DetailMapEntry::key);
    return found == entries.end() ? nullptr : &*found;
}

const DetailMapEntry* DetailMapData::EntryAt(int32_t x, int32_t y) const {
    const auto map = FetchData<BmdData>(areaMap);
    // A byte of 7 leads to the first entry with key 7. Beyond the map's edge ByteAt answers with
    // its first byte, so a place out there can still get an area. Without the map there is none.
    return map ? FindEntry(map->ByteAt(x, y)) : nullptr;
}

bool DetailMapEntry::Serialize(PackCursor& cursor) {
    return PackFields(cursor, key, picture, blockX, blockY, columns, rows, notes);
}

bool DetailMapData::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, areaMap, entries);
}

void DetailMapData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(areaMap);
    for (const DetailMapEntry& entry : entries) {
        out.Add(entry.picture);
        // The ids of the notes are reported here; what those refer to in turn is left to their own
        // objects.
        for (const DataID id : entry.notes)
            out.Add(id);
    }
}

void DetailMapData::Reset() {
    areaMap = 0;
    entries.clear();
}

bool MapNote::Serialize(PackCursor& cursor) {
    return PackFields(cursor, cellId, icon, text, textTable);
}

bool MapNotesData::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, reference, notes);
}

void MapNotesData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(reference);
    for (const MapNote& note : notes)
        out.Add(note.icon);
}

void MapNotesData::Reset() {
    reference = 0;
    notes.clear();
}
