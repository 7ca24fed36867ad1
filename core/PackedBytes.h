#pragma once

// Fields in a row, as bytes of their own: to be sent, or to be kept.

#include <vector>

#include "core/PackFields.h"

template <class... Fields>
std::vector<uint8_t> PackToBytes(const Fields&... fields) {
    const auto pack = [&](PackCursor& cursor) {
        PackFields(cursor, const_cast<Fields&>(fields)...);
    };  // changes nothing
    PackCursor measure;
    pack(measure);
    std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    pack(cursor);
    return bytes;
}
