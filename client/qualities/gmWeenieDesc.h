#pragma once

// The 28 properties that nearly every game object has, each with a place of its own instead of one in a table. A mask
// tells which of them the object has.

#include <array>

#include "client/qualities/PropertyKinds.h"

class gmWeenieDesc : public PackObj {
public:
    static constexpr uint32_t NoHeaderWord1 = 0xFFFFFFFF;

    // Whether the property has a place here, be it given or not.
    template <PropertyKind kind>
    static bool IsField(uint32_t id) {
        return FindField(kind, id) != nullptr;
    }
    // All answer false, and change nothing, for a property without a place; the first and the last also for one that is
    // not given.
    template <PropertyKind kind>
    bool Inq(uint32_t id, PropertyValue<kind>& out) const;
    template <PropertyKind kind>
    bool Set(uint32_t id, const PropertyValue<kind>& value);
    template <PropertyKind kind>
    bool Remove(uint32_t id, PropertyValue<kind>& old);
    // Replaces the value of a number, whether it is given or not, and answers false in any case.
    template <PropertyKind kind>
    bool Adjust(uint32_t id, PropertyValue<kind> value, PropertyValue<kind>& now, PropertyValue<kind>& old);

    // Those that are given: visit(id, value).
    template <PropertyKind kind, class Visit>
    void ForEach(Visit&& visit) const {
        for (const Field& field : Fields) {
            PropertyValue<kind> value{};
            if (field.kind == kind && Inq<kind>(field.id, value)) visit(field.id, value);
        }
    }

    uint32_t GetHeaderWord1() const { return mask & HeaderWord1 ? headerWord1 : NoHeaderWord1; }
    uint32_t GetHeaderWord2() const { return mask & HeaderWord2 ? headerWord2 : 0; }
    void SetHeaderWord1(uint32_t word);
    void SetHeaderWord2(uint32_t word);
    uint32_t Mask() const { return mask; }

    void Reset() { *this = gmWeenieDesc(); }
    void Dump(PString& text) const;
    void CollectDependencies(QualifiedDataIDSet& out) const;
    // When reading, properties that the bytes lack keep their values, but are not given any more.
    bool Serialize(PackCursor& cursor) override;

private:
    enum MaskBit : uint32_t { HeaderWord1 = 0x1, BoolWord = 0x2, HeaderWord2 = 0x2000000 };
    struct Field {
        PropertyKind kind;
        uint32_t id;
        uint32_t bit;
        uint32_t place;  // among the values of the kind; of a bool, its bit in their word

        // The ints with the first numbers are masks of bits.
        bool IsMask() const { return kind == PropertyKind::Int && id < 10; }
    };
    static const Field Fields[28];

    static const Field* FindField(PropertyKind kind, uint32_t id);
    template <PropertyKind kind>
    auto& Values() {
        if constexpr (kind == PropertyKind::Int) return ints;
        if constexpr (kind == PropertyKind::Float) return floats;
        if constexpr (kind == PropertyKind::DID) return dids;
        if constexpr (kind == PropertyKind::IID) return iids;
        if constexpr (kind == PropertyKind::StringInfo) return texts;
    }
    template <PropertyKind kind>
    static constexpr bool HasPlaces =
        kind == PropertyKind::Int || kind == PropertyKind::Float || kind == PropertyKind::DID ||
        kind == PropertyKind::IID || kind == PropertyKind::StringInfo;
    template <size_t index>
    bool PackProperty(PackCursor& cursor);
    PString ValueText(const Field& field) const;

    uint32_t mask = 0;
    uint32_t headerWord1 = NoHeaderWord1;
    uint32_t headerWord2 = 0;
    uint32_t bools = 0;
    std::array<int32_t, 13> ints{1};  // the first of them is a count
    std::array<float, 1> floats{};
    std::array<DataID, 1> dids{};
    std::array<InstanceID, 7> iids{};
    std::array<StringInfo, 2> texts;
};

template <PropertyKind kind>
bool gmWeenieDesc::Inq(uint32_t id, PropertyValue<kind>& out) const {
    const Field* const field = FindField(kind, id);
    if (!field || !(mask & field->bit)) return false;
    if constexpr (kind == PropertyKind::Bool) out = bools >> field->place & 1;
    if constexpr (HasPlaces<kind>) out = const_cast<gmWeenieDesc*>(this)->Values<kind>()[field->place];
    return true;
}

template <PropertyKind kind>
bool gmWeenieDesc::Set(uint32_t id, const PropertyValue<kind>& value) {
    const Field* const field = FindField(kind, id);
    if (!field) return false;
    mask |= field->bit;
    if constexpr (kind == PropertyKind::Bool) {
        const uint32_t bit = 1u << field->place;
        bools = value ? bools | bit : bools & ~bit;
        if (value) mask |= BoolWord;
    }
    if constexpr (HasPlaces<kind>) Values<kind>()[field->place] = value;
    return true;
}

template <PropertyKind kind>
bool gmWeenieDesc::Remove(uint32_t id, PropertyValue<kind>& old) {
    if (!Inq<kind>(id, old)) return false;
    mask &= ~FindField(kind, id)->bit;
    return true;
}

template <PropertyKind kind>
bool gmWeenieDesc::Adjust(uint32_t id, PropertyValue<kind> value, PropertyValue<kind>& now, PropertyValue<kind>& old) {
    if constexpr (kind == PropertyKind::Int || kind == PropertyKind::Float) {
        const Field* const field = FindField(kind, id);
        if (!field || field->IsMask()) return false;
        old = std::exchange(Values<kind>()[field->place], value);
        now = value;
    }
    return false;
}
