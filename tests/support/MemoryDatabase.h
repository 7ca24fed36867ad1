/*
 * Serves packed records out of a std::map in place of a file. Put packs an object into records,
 * PutRaw takes bytes as they are, and Database reads both back through the overrides below. Map
 * builds the id maps, with their root at FirstMap.
 */
#pragma once

// A resource database whose records lie in memory: tests put in what they need, and code finds it as it finds
// everything.

#include <map>
#include <vector>

#include "client/data/DIDMapper.h"
#include "client/data/Database.h"
#include "client/data/file/DatFile.h"

class MemoryDatabase : public Database {
public:
    MemoryDatabase() {
        CreateTypeCaches();
        SetRootMapID(FirstMap);
    }
    // Closed here, while the records and the overrides of this class still exist; the base
    // destructor could no longer reach them.
    ~MemoryDatabase() override { Close(); }

    void Put(DataID id, DataObject& object) {
        object.SetID(id);
        // Makes room of the right size first, into which Pack then writes in place.
        PutRaw(id, std::vector<uint8_t>(object.GetPackSize()));
        object.Pack(records[id]);
    }
    void PutRaw(DataID id, std::vector<uint8_t> bytes) {
        records[id] = std::move(bytes);
        // Otherwise an object cached from the old bytes could outlive them.
        FlushCaches(TypeOfDataID(id));
    }
    // The id map `map` leads from `key` to `id`.
    void Map(uint32_t key, uint32_t map, DataID id) {
        // All maps are packed anew, numbered from FirstMap + 1 in the order of their names. With
        // maps 3 and 7 at 0x28000001 and 0x28000002, a new map 5 takes the second place and 7
        // moves to 0x28000003.
        maps[map][key] = id;
        DIDMapper root;
        DataID next = FirstMap;
        for (const auto& [name, entries] : maps) {
            DIDMapper mapper;
            for (const auto& [entryKey, entryId] : entries)
                mapper.IDs().Insert(entryKey, entryId);
            root.IDs().Insert(name, ++next);
            Put(next, mapper);
        }
        Put(FirstMap, root);
    }

protected:
    bool HasInFile(const QualifiedDataID& id) override { return records.contains(id.id); }
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override {
        const auto found = records.find(id.id);
        if (found == records.end()) return false;
        out.length = static_cast<uint32_t>(found->second.size());
        out.data = std::make_unique<uint8_t[]>(out.length);
        std::copy(found->second.begin(), found->second.end(), out.data.get());
        return true;
    }
    bool WriteToFile(const QualifiedDataID&, uint64_t, std::span<const uint8_t>) override { return false; }
    bool RemoveFromFile(const QualifiedDataID&) override { return false; }

private:
    static constexpr DataID FirstMap = 0x28000000;

    std::map<DataID, std::vector<uint8_t>> records;
    std::map<uint32_t, std::map<uint32_t, DataID>> maps;
};
