#pragma once

// How the records of this folder list their members (core/PresentMembers.h). All are listed, whether they travel or
// not, so that texts fill them and dumps name them. The bit of a member says when it does:
//
//     Always               in any case
//     Never                it is only held here
//     ForKinds(2, 13)      when the record is of one of these kinds, which it has read or written before

#include "client/data/text/StringInfo.h"
#include "core/PresentMembers.h"

inline constexpr uint64_t Never = 0;

// Kinds are numbered from here, and texts and scripts know them by their whole numbers.
inline constexpr uint32_t FirstKind = 0x40000000;

constexpr uint64_t KindBit(uint32_t kind) {
    return kind - FirstKind < 63 ? uint64_t{1} << (kind - FirstKind) : 0;
}
template <class... Numbers>
constexpr uint64_t ForKinds(Numbers... numbers) {
    return (KindBit(FirstKind + numbers) | ...);
}

// False at the first member whose bytes are not there. Members that do not travel stay as they are.
template <class Record>
bool PackRecord(PackCursor& cursor, Record& record) {
    bool isWhole = true;
    Record::Members([&](const char*, uint64_t bit, auto member, auto...) {
        uint64_t kind = 0;
        if constexpr (requires { record.kind; }) kind = KindBit(record.kind);
        if (!isWhole || !(bit == Always || (bit & kind))) return;
        auto& value = record.*member;
        if constexpr (std::same_as<std::remove_reference_t<decltype(value)>, StringInfo>) {
            if (cursor.IsUnPacking()) value.Clear();  // reading would keep its variables
        }
        isWhole = PackField(cursor, value);
    });
    return isWhole;
}

// A member that never leaves its record: it does not travel, a copy begins with a fresh one, and who is assigned
// another's values keeps his own.
//
// Lists of such records are of the type List: a vector moves its elements, and copies others over them.
template <class T>
struct Uncopied {
    T value{};

    Uncopied() = default;
    Uncopied(const Uncopied&) {}
    Uncopied& operator=(const Uncopied&) { return *this; }
    bool Serialize(PackCursor&) { return true; }

    template <class Each>
    static void Members(Each each) {
        each("value", Never, &Uncopied::value);
    }
};
