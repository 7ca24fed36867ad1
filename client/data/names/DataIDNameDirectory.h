#pragma once

// The names of all data objects, as a data object: for what the game looks up by name, such as a script library.

#include "client/data/DataObject.h"
#include "client/data/names/DIDNameTable.h"

class DataIDNameDirectory : public DataObject {
public:
    static constexpr uint32_t Type = data_type::DataIDNameDirectory;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override { return DataObject::Serialize(cursor) && names.Serialize(cursor); }
    void Reset() override { names.Clear(); }

    DIDNameTable names;
};
