#pragma once

// Named places of the world.

#include "client/data/DataObject.h"
#include "core/HashTable.h"
#include "core/math/Position.h"

class PlacesTable final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::PlacesTable;

    PackableHashTable<wpstring, Position> places{32};

    // One line for each: its name, and where it is.
    wpstring ListText() const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override { return DataObject::Serialize(cursor) && places.Serialize(cursor); }
    bool CopyTo(DataObject& target) const override;
    void Reset() override { places.Clear(); }
};
