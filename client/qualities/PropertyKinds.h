#pragma once

// The kinds of properties that game objects have. A property is known by its kind and a number. The one list below
// tells how each kind is held, packed and shown; everything else about kinds follows from it.

#include "client/data/text/StringInfo.h"
#include "core/HashTable.h"
#include "core/InstanceID.h"
#include "core/ids/Enumerations.h"
#include "core/math/Position.h"

// In the order in which their tables are packed: name, number; value; bit that tells of the table; size that a new
// table asks for; enumeration of the properties' names, and what dumps call the kind.
// clang-format off
#define PROPERTY_KINDS(KIND)                                                                   \
    KIND(Int,        4,  int32_t,      0x2,   64, enumeration::IntProperties,        "int")        \
    KIND(Bool,       1,  uint32_t,     0x4,   32, enumeration::BoolProperties,       "bool")       \
    KIND(Float,      3,  float,        0x8,   32, enumeration::FloatProperties,      "float")      \
    KIND(TS,         8,  double,       0x10,  32, enumeration::TimeProperties,       "ts")         \
    KIND(String,     7,  PString,      0x80,  16, enumeration::StringProperties,     "string")     \
    KIND(DID,        2,  DataID,       0x20,  32, enumeration::DataIdProperties,     "did")        \
    KIND(IID,        5,  InstanceID,   0x40,  32, enumeration::InstanceIdProperties, "iid")        \
    KIND(Position,   6,  ::Position,   0x100, 16, enumeration::PositionProperties,   "position")   \
    KIND(StringInfo, 10, ::StringInfo, 0x200, 16, enumeration::TextProperties,       "stringinfo") \
    KIND(Dword,      11, uint32_t,     0x400, 32, 0,                                 "dword")      \
    KIND(LongInt,    12, int64_t,      0x800, 16, enumeration::LongIntProperties,    "longint")
// clang-format on

enum class PropertyKind : uint32_t {
#define KIND(name, number, ...) name = number,
    PROPERTY_KINDS(KIND)
#undef KIND
};

template <PropertyKind kind>
struct PropertyKindInfo;
#define KIND(name, number, Type, flag, size, names, word) \
    template <>                                           \
    struct PropertyKindInfo<PropertyKind::name> {         \
        using Value = Type;                               \
        static constexpr uint32_t Flag = flag;            \
        static constexpr uint32_t Size = size;            \
        static constexpr uint32_t Names = names;          \
        static constexpr const char* Word = word;         \
    };
PROPERTY_KINDS(KIND)
#undef KIND

template <PropertyKind kind>
using PropertyValue = typename PropertyKindInfo<kind>::Value;

// The enumeration in which the properties of a kind have names.
constexpr uint32_t NamesOf(PropertyKind kind) {
    switch (kind) {
#define KIND(name, number, Type, flag, size, names, word) \
    case PropertyKind::name: return names;
        PROPERTY_KINDS(KIND)
#undef KIND
    }
    return 0;
}

// A property's values by its number.
template <PropertyKind kind>
using StatHashTable = PackableHashTable<uint32_t, PropertyValue<kind>>;

// Calls `visit.operator()<kind>()` for each, in their packed order.
template <class Visit>
void ForEachPropertyKind(Visit&& visit) {
#define KIND(name, ...) visit.template operator()<PropertyKind::name>();
    PROPERTY_KINDS(KIND)
#undef KIND
}
