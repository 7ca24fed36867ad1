#pragma once

#include "online/OrvelleArchive.h"

namespace online {

// A text in its long form: the length takes 32 bits, where texts usually have a compact one.
template <class Char>
void SerializeLongText(OrvelleArchive& archive, BasicPSString<Char>& text) {
    auto length = static_cast<uint32_t>(text.Length());
    archive.Fields(length);
    if (archive.HasFailed()) return;
    if (archive.IsWriting()) {
        std::byte* const place = archive.Take(length * sizeof(Char));
        if (place) std::memcpy(place, text.CString(), length * sizeof(Char));
        return;
    }
    if (length > archive.Remaining() / sizeof(Char)) return archive.Fail();
    Char* const characters = text.Reserve(length);
    if (!characters) return archive.Fail();
    std::memcpy(characters, archive.Take(length * sizeof(Char)), length * sizeof(Char));
}

}  // namespace online
