/*
 * Answers, changes, copies and packs the properties of a game object, each kept either in the
 * description or in a table of its kind. Adjust works on the LOCAL table and turns to the BASE for
 * a starting value when that table has no entry. Assign copies id, description and tables, then
 * has LoadBase fetch the BASE for the new id. Serialize leads with a flags word from ComputeFlags,
 * which decides what follows it.
 */
#include "client/qualities/Qualities.h"

#include <type_traits>

#include "client/data/FetchData.h"
#include "core/PackFields.h"

static const DataClass qualities(Qualities::Type, NewDataObject<Qualities>);

template <class Value>
static Value Add(Value a, Value b) {
    // Signed overflow is undefined in C++, so integers are added as unsigned, where wrapping is
    // defined. Clamp relies on this to recognize a wrapped sum afterwards.
    if constexpr (std::is_integral_v<Value>) {
        using Unsigned = std::make_unsigned_t<Value>;
        return static_cast<Value>(static_cast<Unsigned>(a) + static_cast<Unsigned>(b));  // may wrap around
    } else {
        return a + b;
    }
}

template <class Value>
Value Qualities::Range<Value>::Clamp(Value old, Value delta, Value sum) const {
    // Wrapping must be detected before the range is applied. With int32_t, a range of 0 to
    // 2147483647, old 2147483600 and delta 100, the sum wraps to -2147483596; being less than old
    // it becomes most. The range check alone would have made it 0.
    if (delta < 0 && sum > old) sum = least;
    if (delta >= 0 && sum < old) sum = most;
    if (sum > most) sum = most;
    return sum < least ? least : sum;
}

// The description has no say here. What no level had becomes the bare delta, whatever the range.
template <PropertyKind kind>
bool Qualities::Adjust(uint32_t id, PropertyValue<kind> delta, const Range<PropertyValue<kind>>* range,
                       PropertyValue<kind>& now, PropertyValue<kind>& old) {
    using Value = PropertyValue<kind>;
    const auto adjusted = [&](Value value) {
        const Value sum = Add(value, delta);
        return range ? range->Clamp(value, delta, sum) : sum;
    };
    if (Value* const own = Table<kind>() ? Table<kind>()->Find(id) : nullptr) {
        old = *own;
        now = *own = adjusted(old);
        return true;
    }
    if (!base) return false;
    Value inherited = 0;
    // A BASE value is never changed: with 10 in the BASE and a delta of 5, old is 10, now is 15,
    // and 15 goes into the LOCAL table, where it hides the 10.
    now = base->Inq<kind>(id, inherited) ? adjusted(inherited) : delta;
    old = inherited;
    NeedTable<kind>().Set(id, now);
    return true;
}
// The header's AdjustInt and its like call a template whose body is here, so each numeric kind has
// to be instantiated here for other sources to link.
template bool Qualities::Adjust<PropertyKind::Int>(uint32_t, int32_t, const Range<int32_t>*, int32_t&, int32_t&);
template bool Qualities::Adjust<PropertyKind::LongInt>(uint32_t, int64_t, const Range<int64_t>*, int64_t&, int64_t&);
template bool Qualities::Adjust<PropertyKind::Float>(uint32_t, float, const Range<float>*, float&, float&);

bool Qualities::InqStringWide(uint32_t id, wpstring& out) const {
    PString text;
    const bool isFound = InqString(id, text);
    out = text.ToWide();
    return isFound;
}

bool Qualities::GetBool8() const {
    // Inq leaves the value alone when no level has the property, so the answer is then true.
    uint32_t value = 1;
    InqBool(8, value);
    return value != 0;
}

// The data's own set has the same id, and is its own BASE no more than anybody's.
bool Qualities::LoadBase() {
    base = GetID() ? FetchData<Qualities>(GetID()) : RefHandle<Qualities>();
    // Inq follows Base() until it is null; a set that was its own BASE would keep it looping over
    // any property not found.
    if (base.Get() == this) base.Release();
    return static_cast<bool>(base);
}

void Qualities::SetWeenieDesc(const gmWeenieDesc* newDescription) {
    description = newDescription ? std::make_unique<gmWeenieDesc>(*newDescription) : nullptr;
}

bool Qualities::CopyWeenieDescTo(gmWeenieDesc& out) const {
    if (description) out = *description;
    return true;
}

void Qualities::DumpWeenieDesc(PString& text) const {
    if (description) {
        description->Dump(text);
    } else {
        text.Append("No WeenieDesc");
    }
}

void Qualities::CopyTables(const Qualities& other) {
    if (this == &other) return;
    ForEachPropertyKind([&]<PropertyKind kind>() {
        auto& own = Table<kind>();
        const StatHashTable<kind>* const theirs = other.GetTable<kind>();
        if (!theirs) {
            own.reset();
        } else if (own) {
            own->Assign(*theirs);
        } else {
            own = std::make_unique<StatHashTable<kind>>(*theirs);
        }
    });
}

void Qualities::Assign(const Qualities& other) {
    if (this == &other) return;
    SetID(other.GetID());
    SetWeenieDesc(other.WeenieDesc());
    CopyTables(other);
    // Has to come after SetID, since LoadBase looks up the current id. A BASE given to the other
    // set by SetBase is not carried over.
    LoadBase();
}

// Tables without entries are not packed.
uint32_t Qualities::ComputeFlags() const {
    uint32_t flags = description ? HasDescription : 0;
    ForEachPropertyKind([&]<PropertyKind kind>() {
        const StatHashTable<kind>* const table = GetTable<kind>();
        if (table && !table->IsEmpty()) flags |= PropertyKindInfo<kind>::Flag;
    });
    return flags;
}

bool Qualities::Serialize(PackCursor& cursor) {
    uint32_t flags = ComputeFlags();
    if (!PackUInt32(cursor, flags) || !DataObject::Serialize(cursor)) return false;
    if (!(flags & HasDescription)) {
        description.reset();
    } else {
        if (!description) CreateWeenieDesc();
        if (!description->Serialize(cursor)) return false;
    }
    // ForEachPropertyKind cannot be left early from inside the lambda, so after a failure this
    // makes the remaining kinds do nothing.
    bool isWhole = true;
    ForEachPropertyKind([&]<PropertyKind kind>() {
        auto& table = Table<kind>();
        if (!isWhole) return;
        if (flags & PropertyKindInfo<kind>::Flag) {
            if (!table) table = std::make_unique<StatHashTable<kind>>();
            isWhole = table->Serialize(cursor);
        } else if (cursor.IsUnPacking()) {
            table.reset();
        }
    });
    return isWhole;
}

void Qualities::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    if (const auto* const ids = GetTable<PropertyKind::DID>()) {
        for (const auto& node : *ids)
            out.Add(node.value);
    }
    if (const auto* const texts = GetTable<PropertyKind::StringInfo>()) {
        for (const auto& node : *texts)
            node.value.CollectDataIDs(out);
    }
    if (description) description->CollectDependencies(out);
}
