#pragma once

// A record's fields in a row:
//
//     bool Serialize(PackCursor& cursor) { return PackFields(cursor, id, name, parts); }
//
// How a field is packed follows from its type:
//
//     numbers, enumerations       as they stand in memory. Not bool: PackBool32 and PackUInt8 say how wide it is.
//     texts                       PackString, PackWideString
//     records                     by their Serialize
//     pairs, arrays               their members in a row
//     vectors, DynArray, List     a 32-bit count, then the elements
//     maps                        a 32-bit count, then key and value of each, in the order of the keys
//
// Reading replaces what was there. A count is compared with the bytes that are left, and memory is taken as elements
// are read, so a short buffer cannot ask for a long list.

#include <array>
#include <map>
#include <utility>

#include "core/PackCursor.h"

// What becomes of a map whose bytes hold a key twice.
enum class RepeatedKeys : uint8_t { Refused, FirstCounts };

namespace pack_fields {

template <class T>
concept Number = (std::is_arithmetic_v<T> && !std::same_as<T, bool>) || std::is_enum_v<T>;
template <class T>
concept Record = requires(T& record, PackCursor& cursor) {
    { record.Serialize(cursor) } -> std::same_as<bool>;
};
template <class T>
concept Pair = requires(T& pair) {
    pair.second;
    pair.first;
};
template <class T>
concept Map = requires(T& map) {
    typename T::mapped_type;
    map.try_emplace(map.end(), std::declval<typename T::key_type>(), std::declval<typename T::mapped_type>());
};
template <class T>
concept Vector = requires(T& list) {
    list.emplace_back();
};
template <class T>
concept DynArray = requires(T& list) {
    list.SetCount(1u);
};
template <class T>
concept LinkedList = requires(T& list) {
    list.Append(*list.begin());
};
template <class T>
concept FixedArray = std::is_bounded_array_v<T> || requires {
    std::tuple_size<T>::value;
};

template <class T>
struct Element {
    using Type = std::remove_cvref_t<decltype(*std::begin(std::declval<T&>()))>;
};

// The least that a field takes when it is packed. Records are not asked; each has a byte at the least.
template <class T>
constexpr uint32_t SmallestSize() {
    if constexpr (Number<T>) {
        return sizeof(T);
    } else if constexpr (Record<T>) {
        return 1;
    } else if constexpr (Pair<T>) {
        return SmallestSize<std::remove_cv_t<decltype(T::first)>>() + SmallestSize<decltype(T::second)>();
    } else if constexpr (FixedArray<T>) {
        return sizeof(T) / sizeof(typename Element<T>::Type) * SmallestSize<typename Element<T>::Type>();
    } else {
        return 4;  // texts and counts
    }
}

}  // namespace pack_fields

template <class T>
bool PackField(PackCursor& cursor, T& field);

template <class... Fields>
bool PackFields(PackCursor& cursor, Fields&... fields) {
    return (PackField(cursor, fields) && ...);
}

// The elements of a list whose count stands elsewhere.
template <class List>
bool PackElements(PackCursor& cursor, List& list, uint32_t count) {
    using Value = typename pack_fields::Element<List>::Type;
    constexpr bool IsOnePiece = pack_fields::Number<Value> && pack_fields::Vector<List>;
    if (!cursor.IsUnPacking()) {
        if constexpr (IsOnePiece) return cursor.Copy(list.data(), count * sizeof(Value));
        for (Value& value : list) {
            if (!PackField(cursor, value)) return false;
        }
        return true;
    }

    list = List();
    if constexpr (IsOnePiece) {
        if (int64_t{count} * int64_t{sizeof(Value)} > cursor.Remaining()) return false;
        list.resize(count);
        return cursor.Copy(list.data(), count * sizeof(Value));
    }
    if constexpr (requires { list.reserve(1); }) list.reserve(std::min(count, 16u));  // most lists are short
    for (uint32_t i = 0; i < count; i++) {
        if constexpr (pack_fields::Vector<List>) {
            if (PackField(cursor, list.emplace_back())) continue;
            list.pop_back();
            return false;
        } else {
            Value value{};
            if (!PackField(cursor, value)) return false;
            if constexpr (pack_fields::DynArray<List>) {
                if (!list.Add(std::move(value))) return false;
            } else {
                list.Append(std::move(value));
            }
        }
    }
    return true;
}

template <class List>
bool PackList(PackCursor& cursor, List& list) {
    uint32_t count = 0;
    if constexpr (pack_fields::Vector<List>) {
        count = static_cast<uint32_t>(list.size());
    } else {
        count = list.Count();
    }
    return PackCount(cursor, count, pack_fields::SmallestSize<typename pack_fields::Element<List>::Type>()) &&
           PackElements(cursor, list, count);
}

template <class Map>
bool PackMap(PackCursor& cursor, Map& map, RepeatedKeys repeated = RepeatedKeys::Refused) {
    using Key = typename Map::key_type;
    using Value = typename Map::mapped_type;
    auto count = static_cast<uint32_t>(map.size());
    if (!PackCount(cursor, count, pack_fields::SmallestSize<Key>() + pack_fields::SmallestSize<Value>())) return false;
    if (!cursor.IsUnPacking()) {
        for (auto& [key, value] : map) {
            if (!PackFields(cursor, const_cast<Key&>(key), value)) return false;  // packing changes nothing
        }
        return true;
    }

    map.clear();
    for (; count > 0; count--) {
        Key key{};
        Value value{};
        if (!PackFields(cursor, key, value)) return false;
        const size_t before = map.size();
        map.try_emplace(map.end(), std::move(key), std::move(value));  // keys come in their order
        if (map.size() == before && repeated == RepeatedKeys::Refused) return false;
    }
    return true;
}

template <class T>
bool PackField(PackCursor& cursor, T& field) {
    static_assert(!std::same_as<T, bool>, "say how wide it is: PackBool32, or PackUInt8 with a number");
    if constexpr (pack_fields::Number<T>) {
        return cursor.Copy(&field, sizeof(field));
    } else if constexpr (std::same_as<T, PString>) {
        return PackString(cursor, field);
    } else if constexpr (std::same_as<T, wpstring>) {
        return PackWideString(cursor, field);
    } else if constexpr (pack_fields::Record<T>) {
        return field.Serialize(cursor);
    } else if constexpr (pack_fields::Pair<T>) {
        return PackFields(cursor, field.first, field.second);
    } else if constexpr (pack_fields::FixedArray<T>) {
        for (auto& member : field) {
            if (!PackField(cursor, member)) return false;
        }
        return true;
    } else if constexpr (pack_fields::Map<T>) {
        return PackMap(cursor, field);
    } else {
        return PackList(cursor, field);
    }
}
