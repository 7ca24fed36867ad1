#pragma once

// What the records of land and sky share in the way they are packed.

#include "core/PackFields.h"
#include "core/math/RGBAColor.h"

// A colour that takes one word, so that its channels lie between 0 and 1.
struct PackedColor : RGBAColor {
    PackedColor() = default;
    PackedColor(const RGBAColor& color) : RGBAColor(color) {}

    bool Serialize(PackCursor& cursor) { return SerializeARGB(cursor); }
};

// The older types may end early: a number that is not there any more keeps its value, and a list stays empty.
template <class T>
void PackIfThere(PackCursor& cursor, T& number) {
    if (!cursor.IsUnPacking() || cursor.Remaining() >= int64_t{sizeof(T)}) PackField(cursor, number);
}
inline void PackIfThere(PackCursor& cursor, PackedColor& color) {
    if (!cursor.IsUnPacking() || cursor.Remaining() >= 4) color.Serialize(cursor);
}
template <class First, class Second, class... Others>
void PackIfThere(PackCursor& cursor, First& first, Second& second, Others&... others) {
    PackIfThere(cursor, first);
    PackIfThere(cursor, second, others...);
}
template <class List>
[[nodiscard]] bool PackListIfThere(PackCursor& cursor, List& list) {
    if (!cursor.IsUnPacking() || cursor.Remaining() >= 4) return PackField(cursor, list);
    list = List();
    return true;
}
