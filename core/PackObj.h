#pragma once

// The base of every record that goes to bytes and back. A class lists its fields once, in Serialize:
//
//     bool Serialize(PackCursor& cursor) override { return PackUInt32(cursor, id) && PackString(cursor, name); }

#include "core/PackCursor.h"

class PackObj {
public:
    virtual ~PackObj() = default;

    // False at the first field that cannot be read; the object may then be filled in part.
    virtual bool Serialize(PackCursor& cursor) = 0;

    uint32_t GetPackSize() const {
        PackCursor cursor;
        const_cast<PackObj*>(this)->Serialize(cursor);  // measuring changes nothing
        return static_cast<uint32_t>(cursor.Position());
    }
    // The bytes written, or, when the room is too small, the bytes that were needed.
    uint32_t Pack(std::span<uint8_t> room) const {
        PackCursor cursor = PackCursor::ToPack(room);
        const_cast<PackObj*>(this)->Serialize(cursor);
        return static_cast<uint32_t>(cursor.Position());
    }
    bool UnPack(std::span<const uint8_t> bytes) {
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        return Serialize(cursor);
    }
};

inline bool PackObject(PackCursor& cursor, PackObj& object) {
    return object.Serialize(cursor);
}
