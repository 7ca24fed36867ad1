#pragma once

// What the player's map shows of a region: areas, each with a picture and with notes about its places. A map of the
// world tells which area a land block belongs to.

#include <vector>

#include "client/data/DataObject.h"

struct DetailMapEntry {
    uint32_t key = 0;  // the area
    DataID picture = 0;
    // In land blocks: the area's south-west corner, and its size.
    uint32_t blockX = 0;
    uint32_t blockY = 0;
    uint32_t columns = 0;
    uint32_t rows = 0;
    std::vector<DataID> notes;

    bool Serialize(PackCursor& cursor);
};

class DetailMapData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::DetailMapData;

    DataID areaMap = 0;
    std::vector<DetailMapEntry> entries;

    // The first with the key; null when there is none.
    const DetailMapEntry* FindEntry(uint32_t key) const;
    // By block coordinates.
    const DetailMapEntry* EntryAt(int32_t x, int32_t y) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};

struct MapNote {
    uint32_t cellId = 0;  // where
    DataID icon = 0;
    uint32_t text = 0;  // token
    uint32_t textTable = 0;

    bool Serialize(PackCursor& cursor);
};

class MapNotesData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::MapNotesData;

    DataID reference = 0;
    std::vector<MapNote> notes;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
