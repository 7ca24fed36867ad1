#pragma once

// An id map: keys to the ids of data objects, and keys to names. There are two tables of each; what the first does not
// know is looked up in the second.

#include "client/data/DataObject.h"
#include "core/HashTable.h"

class DIDMapper : public DataObject {
public:
    static constexpr uint32_t Type = data_type::DIDMapper;
    // A request of this kind wants nothing of the second table.
    static constexpr uint32_t FirstTableRequest = 0x4000000B;

    using IDTable = PackableHashTable<uint32_t, DataID>;
    using NameTable = PackableHashTable<uint32_t, PString>;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;

    // 0 for an unknown key.
    DataID MapID(uint32_t key) const;
    bool IDToName(uint32_t key, PString& name) const;
    // Without regard to case.
    bool NameToID(const PString& name, uint32_t& key) const;

    // The first tables are what lists are made of.
    const IDTable& IDs() const { return ids; }
    const NameTable& Names() const { return names; }
    IDTable& IDs() { return ids; }
    NameTable& Names() { return names; }

private:
    IDTable ids{16};
    NameTable names{16};
    IDTable moreIds{16};
    NameTable moreNames{16};
};
