#pragma once

// Game messages in the form in which the client reads them: whatever follows a number begins at a multiple of 4.

#include "core/PackFields.h"
#include "standin/udp/Wire.h"

namespace standin {

template <class... Fields>
Bytes Said(uint32_t message, const Fields&... fields) {
    const auto pack = [&](PackCursor& cursor) {
        const auto packOne = [&]<class T>(const T& field) {
            if constexpr (std::is_same_v<T, bool>) {
                uint32_t word = field;
                return PackUInt32(cursor, word);
            } else {
                const bool isPacked = PackField(cursor, const_cast<T&>(field));  // changes nothing
                if constexpr (pack_fields::Number<T>) cursor.Align();
                return isPacked;
            }
        };
        (void)(packOne(message) && (packOne(fields) && ...));
    };
    PackCursor measure;
    pack(measure);
    Bytes bytes(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    pack(cursor);
    return bytes;
}

}  // namespace standin
