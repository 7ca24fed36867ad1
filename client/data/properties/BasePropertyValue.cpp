/*
 * Holds, compares, packs and prints a value whose type is the variant's current alternative. The
 * constructor chooses that alternative, and assigning or reading stays within it, so a value must
 * be made with the right type before its bytes are read. The operations visit the variant and pick
 * an overload by the held type; templates take the types that have no overload of their own. The
 * package namer is one pointer shared by all values.
 */
#include "client/data/properties/BasePropertyValue.h"

#include "client/data/DataNames.h"
#include "client/data/EnumNames.h"
#include "client/data/properties/PropertyDescriptorTable.h"
#include "core/document/PFileParser.h"

namespace {

// Null until SetPackageNamer is called, so it must be checked before each use.
PackageNamer packageNamer = nullptr;

// What a value holds, packed.
bool SerializeHeld(PackCursor&, std::monostate&) {
    return true;
}
bool SerializeHeld(PackCursor& cursor, bool& value) {
    return PackBool32(cursor, value);
}
bool SerializeHeld(PackCursor& cursor, TextValue& value) {
    return value.text.Serialize(cursor);
}
// Colours are stored as quaternions too, so these need not be rotations.
bool SerializeHeld(PackCursor& cursor, Quaternion& value) {
    return PackQuad(cursor, value);
}
// Takes the types without an overload above. On an equal match C++ prefers the plain functions, so
// a type that needs special packing gets one of those.
template <class T>
bool SerializeHeld(PackCursor& cursor, T& value) {
    return PackField(cursor, value);
}

// Compares number by number: (1, 0, 0, 0) and (-1, 0, 0, 0) differ here although they are the same
// rotation. Colours need this, since their channels must match one by one.
bool AreEqual(const Quaternion& a, const Quaternion& b) {
    return NearlyEqual(a.w, b.w) && NearlyEqual(a.x, b.x) && NearlyEqual(a.y, b.y) && NearlyEqual(a.z, b.z);
}
// The token's name counts here but is not packed, so a text that has one does not equal a fresh
// value read from its bytes.
bool AreEqual(const TextValue& a, const TextValue& b) {
    return a.tokenName == b.tokenName && a.text == b.text;
}
template <class T>
bool AreEqual(const T& a, const T& b) {
    // A type with an IsEqual of its own is compared by it. Plain numbers have none, so a float
    // must match exactly.
    if constexpr (requires { a.IsEqual(b); }) {
        return a.IsEqual(b);
    } else {
        return a == b;
    }
}

bool IsHeldSet(const PString& value) {
    return !value.IsEmpty();
}
bool IsHeldSet(const Position& value) {
    return value.IsValid();
}
bool IsHeldSet(const TextValue& value) {
    return value.text.GetTable() != 0 && !value.tokenName.IsEmpty();
}
template <class T>
bool IsHeldSet(const T& value) {
    if constexpr (std::is_enum_v<T>) {
        // None differs by type: package 0 counts as set because None is 0xFFFFFFFF there, while 0
        // is unset for enums and data ids.
        return value != T::None;
    } else {
        // Numbers, truth values and vectors count as set even at zero; nothing held does not.
        return !std::is_same_v<T, std::monostate>;
    }
}

// What a value holds, as people read it.
struct TextMaker {
    const PropertyDescriptor& descriptor;
    PString& out;

    template <class... Arguments>
    bool Print(const char* format, const Arguments&... arguments) {
        out.Format(format, arguments...);
        return true;
    }
    bool operator()(std::monostate) { return false; }
    bool operator()(bool value) { return Print(value ? "True" : "False"); }
    bool operator()(int32_t value) { return Print("%d", value); }
    bool operator()(int64_t value) { return Print("%I64d", value); }
    // Three significant digits, not three decimals: 0.12345 gives "0.123" and 1234.5 gives
    // "1.23e+03".
    bool operator()(float value) { return Print("%.3g", value); }
    bool operator()(const Vector& value) { return Print("%.3f %.3f %.3f", value.x, value.y, value.z); }
    bool operator()(const Quaternion& value) {
        return Print("%.3f %.3f %.3f %.3f", value.w, value.x, value.y, value.z);
    }
    bool operator()(const PString& value) { return out = value, true; }
    bool operator()(const Position& value) { return out = value.ToString().ToNarrow(), true; }
    bool operator()(const Waveform& value) {
        PFileNode root;
        value.WriteText(root);
        PFileParser().WriteToString(root, out);
        out.Trim(" \n");
        return true;
    }
    bool operator()(EnumValue value) {
        // The parameter means a mapper for enums and a data type for ids, so the descriptor's type
        // is checked before it is used.
        return descriptor.type == PropertyType::Enum &&
               MapperValueToName(descriptor.parameter, static_cast<uint32_t>(value), out);
    }
    bool operator()(DataIDValue value) {
        // Stands before the check of the descriptor, so an unset id has a text under any
        // descriptor.
        if (value == DataIDValue::None) return Print("<file unset>");
        if (descriptor.type != PropertyType::DataID) return false;
        out = GetDataIDNameOfType(static_cast<DataID>(value), descriptor.parameter);
        return !out.IsEmpty();
    }
    bool operator()(PackageID value) {
        const bool isNamed = value != PackageID::None && packageNamer && packageNamer(value, out);
        // The placeholder is written for a package without a name too, but the answer is true for
        // None alone. The text is therefore overwritten even when this fails.
        return isNamed || (Print("<PackageID unset>") && value == PackageID::None);
    }
    bool operator()(const TextValue& value) {
        PString table;
        // Missing parts get placeholders instead of failing: with neither, the text is "<string
        // table unset>:<token unset>".
        if (!value.text.GetTableName(table)) table = "<string table unset>";
        return Print("%s:%s", table, value.tokenName.IsEmpty() ? PString("<token unset>") : value.tokenName);
    }
};

}  // namespace

// The exact type of each initial value selects the alternative, hence int32_t{0} beside
// int64_t{0}. A number that is no enumerator, such as 0x4000000C, matches no case and leaves the
// value empty.
BasePropertyValue::BasePropertyValue(PropertyType type) {
    switch (type) {
        case PropertyType::None: break;
        case PropertyType::Bool: value = false; break;
        case PropertyType::Int: value = int32_t{0}; break;
        case PropertyType::Float: value = 0.0f; break;
        case PropertyType::Vector: value = Vector(); break;
        case PropertyType::Quaternion: value = Quaternion(); break;
        case PropertyType::String: value = PString(); break;
        case PropertyType::Enum: value = EnumValue::None; break;
        case PropertyType::DataID: value = DataIDValue::None; break;
        case PropertyType::Waveform: value = Waveform(); break;
        case PropertyType::Text: value = TextValue(); break;
        case PropertyType::PackageID: value = PackageID::None; break;
        case PropertyType::Int64: value = int64_t{0}; break;
        case PropertyType::Position: value = Position(); break;
    }
}

PropertyType BasePropertyValue::GetType() const {
    using enum PropertyType;
    // Must follow the order of the variant's alternatives, not the enum's numbers: Int64 is
    // 0x4000000D but stands at index 12. The assertion below compares the lengths, not the order.
    constexpr PropertyType types[] = {None, Bool,   Int,      Float, Vector,    Quaternion, String,
                                      Enum, DataID, Waveform, Text,  PackageID, Int64,      Position};
    static_assert(std::size(types) == std::variant_size_v<Value>);
    return types[value.index()];
}

bool BasePropertyValue::AssignFrom(const BasePropertyValue& other) {
    // Assigning another alternative to the variant would change the type, so it is refused here.
    // Two empty values count as the same type.
    const bool isSameType = value.index() == other.value.index();
    if (isSameType) value = other.value;
    return isSameType;
}

bool BasePropertyValue::Equals(const BasePropertyValue& other) const {
    return std::visit(
        [&other](const auto& own) {
            // Null when the other value holds another type, which makes the two unequal without
            // any conversion.
            const auto* const others = std::get_if<std::decay_t<decltype(own)>>(&other.value);
            return others && AreEqual(own, *others);
        },
        value);
}

bool BasePropertyValue::IsSet() const {
    return std::visit([](const auto& held) { return IsHeldSet(held); }, value);
}

bool BasePropertyValue::Serialize(PackCursor& cursor) {
    return std::visit([&cursor](auto& held) { return SerializeHeld(cursor, held); }, value);
}

bool BasePropertyValue::ToText(const PropertyDescriptor& descriptor, PString& out) const {
    return std::visit(TextMaker{descriptor, out}, value);
}

void BasePropertyValue::CollectDataIDs(QualifiedDataIDSet& out) const {
    // A data id is handed over even when it is None. Types other than these two add nothing.
    if (const auto* id = std::get_if<DataIDValue>(&value)) out.Add(static_cast<DataID>(*id));
    if (const auto* text = std::get_if<TextValue>(&value)) text->text.CollectDataIDs(out);
}

// Setting null takes the names away again.
void SetPackageNamer(PackageNamer namer) {
    packageNamer = namer;
}
