#pragma once

// Numbers by keys, by which game objects are chosen.

#include "client/data/DataObject.h"
#include "core/HashTable.h"

class WeenieFilterTable : public DataObject {
public:
    static constexpr uint32_t Type = data_type::WeenieFilterTable;

    PackableHashTable<uint32_t, uint32_t> filters{128};

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override { return DataObject::Serialize(cursor) && filters.Serialize(cursor); }
};
