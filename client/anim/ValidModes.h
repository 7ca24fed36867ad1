/*
 * Keeps a list of mode numbers, packed after the fields of the base object, and searches it from
 * the front in Allows. An empty list, as after Reset, allows no mode.
 */
#pragma once

// The modes that an object may take (core/ids/MotionStates.h).

#include <algorithm>
#include <vector>

#include "client/data/DataObject.h"
#include "core/PackFields.h"

class ValidModes final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ValidModes;

    std::vector<uint32_t> modes;

    bool Allows(uint32_t mode) const { return std::ranges::find(modes, mode) != modes.end(); }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override { return DataObject::Serialize(cursor) && PackFields(cursor, modes); }
    void Reset() override { modes.clear(); }
};
