#pragma once

// Records of which only those members travel that say something. A word in front tells by its bits which ones do, and
// behind it they stand in an order of their own, which is seldom that of the bits. A record lists its members once, in
// that order, with the names that texts call them by:
//
//     template <class Each>
//     static void Members(Each each) {
//         each("speed", 0x4, &Request::speed);
//         each("effect", 0x2, &Request::effect);
//         each("effect_color", 0x2, &Request::effectColor, Accompanies());
//     }
//
// Members with the same bit travel together when one of them differs from what an absent one stands for. One that
// merely accompanies others has no say in that, and a test of another kind may stand in the same place.
//
// Members that travel in any case stand among them with the bit Always. Records may have no others, and no word in
// front; they are listed for the sake of the names.

#include "core/PackFields.h"

inline constexpr uint64_t Always = ~uint64_t{0};

// Texts, lists and tables say something when they are not empty, geometry when it differs by more than its tolerance.
struct Differs {
    template <class T>
    bool operator()(const T& value, const T& absent) const {
        if constexpr (requires { value.IsEmpty(); }) {
            return !value.IsEmpty();
        } else if constexpr (pack_fields::Vector<T> || pack_fields::Map<T>) {
            return !value.empty();
        } else if constexpr (requires { value.IsEqual(absent); }) {
            return !value.IsEqual(absent);
        } else {
            return !(value == absent);  // what is no number differs, too
        }
    }
};
struct Accompanies {
    template <class T>
    bool operator()(const T&, const T&) const {
        return false;
    }
};

// The bits of the members that differ from those of `absent`. One straight piece of code, for it runs whenever
// something is packed.
template <class Record>
[[gnu::flatten]] uint64_t PresentBits(const Record& record, const Record& absent) {
    uint64_t bits = 0;
    Record::Members([&]<class Test = Differs>(const char*, uint64_t bit, auto member, Test says = {}) {
        if (bit != Always && says(record.*member, absent.*member)) bits |= bit;
    });
    return bits;
}

// The members that `bits` tell of. When unpacking, the others stay as they are.
template <class Record>
bool PackMembers(PackCursor& cursor, Record& record, uint64_t bits = 0) {
    bool isWhole = true;
    Record::Members([&](const char*, uint64_t bit, auto member, auto...) {
        if (bit == Always || (bits & bit)) isWhole = isWhole && PackField(cursor, record.*member);
    });
    return isWhole;
}

// The word in front, and the members that it tells of.
template <class Word, class Record>
bool PackPresent(PackCursor& cursor, Record& record, const Record& absent) {
    Word bits = 0;
    if (!cursor.IsUnPacking()) bits = static_cast<Word>(PresentBits(record, absent));
    return PackField(cursor, bits) && PackMembers(cursor, record, bits);
}
