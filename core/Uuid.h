#pragma once

// A name that no two things in the world share, and a counter of its holder's changes. Its text form, in which it is
// also packed, is "00112233-4455-6677-8899-aabbccddeeff : 7".

#include <array>
#include <cstdint>

#include "core/PackObj.h"

class Uuid : public PackObj {
public:
    std::array<uint8_t, 16> guid{};  // the first three groups of the text are little-endian numbers here
    uint32_t count = 0;

    bool operator==(const Uuid& other) const { return guid == other.guid && count == other.count; }

    void Assign(const Uuid& other) { *this = other; }
    void Clear() { *this = Uuid(); }
    // A new name; the counter begins anew.
    [[nodiscard]] bool Generate();
    void Increment() { count++; }

    PString ToText() const;
    // Leaves the record as it is when the text has another form.
    [[nodiscard]] bool Parse(const PString& text);

    bool Serialize(PackCursor& cursor) override;
};
