/*
 * Holds a tree of plain records: the object has entries, an entry has a name and parts, and a part
 * has two lists of keyed ids. Each record packs itself, and the object gathers the ids from the
 * whole tree as dependencies.
 */
#pragma once

// Named environments of a region. They come with the data, and the client does nothing with them.

#include <vector>

#include "client/data/DataObject.h"

struct KeyedId {
    uint32_t key = 0;
    DataID id = 0;

    bool Serialize(PackCursor& cursor);
};

struct EnvironmentPart {
    uint32_t word = 0;
    DataID id = 0;
    // A new part starts with 1 here and in the count, not with 0; reading replaces both.
    float value = 1;
    uint32_t count = 1;
    std::vector<KeyedId> first;
    std::vector<KeyedId> second;

    bool Serialize(PackCursor& cursor);
};

struct EnvironmentEntry {
    uint32_t key = 0;
    PString name;
    std::vector<EnvironmentPart> parts;

    bool Serialize(PackCursor& cursor);
};

class EndData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::EndData;

    uint32_t word = 0;
    DataID reference = 0;
    std::vector<EnvironmentEntry> entries;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
