#pragma once

// The properties of a game object, by kind and number.
//
// An object has a set of its own, the LOCAL one, and shares with all objects of its sort the set that the data have for
// them, its BASE. Whoever asks is answered by the first that knows: the set's description, its table, the BASE, and so
// on down. Whoever changes something changes the LOCAL set alone.
//
// Tables are made when something is stored in them, and keep their bucket count.

#include <memory>

#include "client/data/DataObject.h"
#include "client/qualities/gmWeenieDesc.h"

template <PropertyKind kind>
struct StatSlot {
    std::unique_ptr<StatHashTable<kind>> table;
};
struct NoStatSlot {};
#define KIND(name, ...) , StatSlot<PropertyKind::name>
struct StatSlots : NoStatSlot PROPERTY_KINDS(KIND) {};
#undef KIND

class Qualities : public DataObject {
public:
    static constexpr uint32_t Type = data_type::Qualities;

    // The id is that of the BASE, which is not loaded yet.
    explicit Qualities(DataID id = 0) { SetID(id); }

    // InqInt, SetInt, RemoveInt, and the same for each kind of the list in PropertyKinds.h.
#define KIND(name, number, Value, ...)                \
    bool Inq##name(uint32_t id, Value& out) const {   \
        return Inq<PropertyKind::name>(id, out);      \
    }                                                 \
    void Set##name(uint32_t id, const Value& value) { \
        Set<PropertyKind::name>(id, value);           \
    }                                                 \
    bool Remove##name(uint32_t id, Value& old) {      \
        return Remove<PropertyKind::name>(id, old);   \
    }                                                 \
    bool Remove##name(uint32_t id) {                  \
        Value old{};                                  \
        return Remove<PropertyKind::name>(id, old);   \
    }
    PROPERTY_KINDS(KIND)
#undef KIND
    // And for numbers, AdjustInt and AdjustIntClamped.
#define KIND(name, Value)                                                                                   \
    bool Adjust##name(uint32_t id, Value delta, Value& now, Value& old) {                                   \
        return Adjust<PropertyKind::name>(id, delta, nullptr, now, old);                                    \
    }                                                                                                       \
    bool Adjust##name##Clamped(uint32_t id, Value delta, Value least, Value most, Value& now, Value& old) { \
        const Range<Value> range{least, most};                                                              \
        return Adjust<PropertyKind::name>(id, delta, &range, now, old);                                     \
    }
    KIND(Int, int32_t)
    KIND(LongInt, int64_t)
    KIND(Float, float)
#undef KIND

    // False, with `out` unchanged, when no level has the property.
    template <PropertyKind kind>
    bool Inq(uint32_t id, PropertyValue<kind>& out) const;
    // The same of this set alone.
    template <PropertyKind kind>
    bool InqLocal(uint32_t id, PropertyValue<kind>& out) const;
    template <PropertyKind kind>
    void Set(uint32_t id, const PropertyValue<kind>& value);
    // What sums are kept within.
    template <class Value>
    struct Range {
        Value least, most;

        // What is left of a sum; one that has wrapped around is known by the old value.
        Value Clamp(Value old, Value delta, Value sum) const;
    };
    // For kinds that are signed numbers. False when there is nothing to add to.
    template <PropertyKind kind>
    bool Adjust(uint32_t id, PropertyValue<kind> delta, const Range<PropertyValue<kind>>* range,
                PropertyValue<kind>& now, PropertyValue<kind>& old);
    // Of this set; what the BASE has shows again.
    template <PropertyKind kind>
    bool Remove(uint32_t id, PropertyValue<kind>& old);

    // Empty when there is none.
    bool InqStringWide(uint32_t id, wpstring& out) const;
    // Property 8, which most things have.
    bool GetBool8() const;

    // The BASE that the id names. False without one.
    bool LoadBase();
    void SetBase(RefHandle<Qualities> newBase) {
        base = std::move(newBase);
    }
    const Qualities* Base() const {
        return base.Get();
    }

    void CreateWeenieDesc() {
        description = std::make_unique<gmWeenieDesc>();
    }
    // None takes it away.
    void SetWeenieDesc(const gmWeenieDesc* newDescription);
    const gmWeenieDesc* WeenieDesc() const {
        return description.get();
    }
    bool CopyWeenieDescTo(gmWeenieDesc& out) const;
    void DumpWeenieDesc(PString& text) const;
    // Whether the property has its place in descriptions.
    template <PropertyKind kind>
    static bool IsDescProperty(uint32_t id) {
        return id <= UINT16_MAX && gmWeenieDesc::IsField<kind>(id);
    }

    // Null when this set has none.
    template <PropertyKind kind>
    const StatHashTable<kind>* GetTable() const {
        return slots.StatSlot<kind>::table.get();
    }
    // Tables that are here keep their bucket count, new ones have the other's.
    void CopyTables(const Qualities& other);
    // With the BASE that belongs to it.
    void Assign(const Qualities& other);

    uint32_t ComputeFlags() const;
    uint32_t GetType() const override {
        return Type;
    }
    // The BASE stays.
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;

private:
    static constexpr uint32_t HasDescription = 0x1;

    template <PropertyKind kind>
    std::unique_ptr<StatHashTable<kind>>& Table() {
        return slots.StatSlot<kind>::table;
    }
    template <PropertyKind kind>
    StatHashTable<kind>& NeedTable();

    RefHandle<Qualities> base;
    std::unique_ptr<gmWeenieDesc> description;
    StatSlots slots;
};

template <PropertyKind kind>
bool Qualities::InqLocal(uint32_t id, PropertyValue<kind>& out) const {
    if (description && description->Inq<kind>(id, out)) return true;
    const StatHashTable<kind>* const table = GetTable<kind>();
    return table && table->Lookup(id, out);
}

template <PropertyKind kind>
bool Qualities::Inq(uint32_t id, PropertyValue<kind>& out) const {
    for (const Qualities* level = this; level; level = level->Base()) {
        if (level->InqLocal<kind>(id, out)) return true;
    }
    return false;
}

template <PropertyKind kind>
StatHashTable<kind>& Qualities::NeedTable() {
    auto& table = Table<kind>();
    if (!table) table = std::make_unique<StatHashTable<kind>>(PropertyKindInfo<kind>::Size);
    return *table;
}

template <PropertyKind kind>
void Qualities::Set(uint32_t id, const PropertyValue<kind>& value) {
    if (!IsDescProperty<kind>(id)) return NeedTable<kind>().Set(id, value);
    if (!description) CreateWeenieDesc();
    description->Set<kind>(id, value);
}

template <PropertyKind kind>
bool Qualities::Remove(uint32_t id, PropertyValue<kind>& old) {
    if (description && description->Remove<kind>(id, old)) return true;
    const auto& table = Table<kind>();
    return table && table->Take(id, old);
}
