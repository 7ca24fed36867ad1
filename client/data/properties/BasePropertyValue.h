#pragma once

// The value of a property: nothing, or one of thirteen types. Whoever asks for another type than it has gets nothing,
// and whoever sets another changes nothing: a type comes from the property's descriptor and stays.

#include <variant>

#include "client/data/text/StringInfo.h"
#include "core/math/Position.h"
#include "core/math/Waveform.h"

struct PropertyDescriptor;

// Numbers that are names of something.
enum class EnumValue : uint32_t { None = 0 };
enum class DataIDValue : DataID { None = 0 };
enum class PackageID : uint32_t { None = 0xFFFFFFFF };

// A text of the string tables. The token's name is known only to tools; it is not packed.
struct TextValue {
    PString tokenName;
    StringInfo text;
};

enum class PropertyType : uint32_t {
    None = 0,
    Bool = 0x40000001,
    Int = 0x40000002,
    Float = 0x40000003,
    Vector = 0x40000004,
    Quaternion = 0x40000005,
    String = 0x40000006,
    Enum = 0x40000007,
    DataID = 0x40000008,
    Waveform = 0x40000009,
    Text = 0x4000000A,
    PackageID = 0x4000000B,
    Int64 = 0x4000000D,
    Position = 0x4000000E,
};

class BasePropertyValue {
public:
    BasePropertyValue() = default;
    // Nothing for a type that has no values.
    explicit BasePropertyValue(PropertyType type);

    PropertyType GetType() const;
    bool HasValue() const { return value.index() != 0; }

    template <class T>
    bool Get(T& out) const {
        const T* const held = std::get_if<T>(&value);
        if (held) out = *held;
        return held != nullptr;
    }
    template <class T>
    bool Set(const T& newValue) {
        T* const held = std::get_if<T>(&value);
        if (held) *held = newValue;
        return held != nullptr;
    }
    // From a value of the same type.
    bool AssignFrom(const BasePropertyValue& other);
    // The same type and value, real numbers within the tolerance of all geometry.
    bool Equals(const BasePropertyValue& other) const;
    // Ids, texts and places can be there without saying anything.
    bool IsSet() const;

    // Reads a value of the type that this one has.
    bool Serialize(PackCursor& cursor);
    // For people. False when something has no name.
    bool ToText(const PropertyDescriptor& descriptor, PString& out) const;
    void CollectDataIDs(QualifiedDataIDSet& out) const;

private:
    // In the order of their types.
    using Value = std::variant<std::monostate, bool, int32_t, float, Vector, Quaternion, PString, EnumValue,
                               DataIDValue, Waveform, TextValue, PackageID, int64_t, Position>;

    Value value;
};

// The names of packages belong to a higher floor; until it sets this, no package has one.
using PackageNamer = bool (*)(PackageID id, PString& name);
void SetPackageNamer(PackageNamer namer);
