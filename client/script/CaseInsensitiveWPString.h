#pragma once

// A text that is the same key of a container however it is capitalized. It has no members of its own, so that native
// functions see it as the wpstring that it is.

#include "core/PackCursor.h"
#include "platform/Text.h"

struct CaseInsensitiveWPString : wpstring {
    // The hash of the text in lower case.
    uint32_t KeyHash() const {
        uint32_t hash = 0;
        for (const char16_t unit : AsView()) {
            hash = (hash << 4) + platform::ToLower(unit);
            if (const uint32_t high = hash & 0xF0000000) hash = (hash ^ high >> 24) & 0x0FFFFFFF;
        }
        return hash;
    }
    bool operator==(const CaseInsensitiveWPString& other) const { return EqualsCase(other, false); }
    bool Serialize(PackCursor& cursor) { return PackWideString(cursor, *this); }
};
