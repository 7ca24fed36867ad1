/*
 * Looks up, packs and prints a fixed set of properties by way of the Fields table, which ties the
 * kind and id of each to its bit in the mask and its place among the values. The mask alone tells
 * whether a property is given; a value may stay behind when its bit is cleared. Serialize
 * therefore packs the mask before all else and then follows Fields, so that reader and writer
 * agree on what comes next. Dump has an order of its own.
 */
#include "client/qualities/gmWeenieDesc.h"

#include <algorithm>
#include <cmath>

#include "client/data/EnumNames.h"
#include "core/PackFields.h"

using Kind = PropertyKind;

// In their packed order, which is also that of the kinds; bools are packed in one word before all others.
constexpr gmWeenieDesc::Field gmWeenieDesc::Fields[] = {
    {Kind::StringInfo, 256, 0x4, 0}, {Kind::StringInfo, 257, 0x8, 1}, {Kind::DID, 257, 0x10, 0},
    {Kind::IID, 258, 0x20, 0},       {Kind::IID, 261, 0x40, 1},       {Kind::IID, 452, 0x100, 2},
    {Kind::IID, 321, 0x200, 3},      {Kind::IID, 322, 0x20000000, 4}, {Kind::IID, 320, 0x40000000, 5},
    {Kind::IID, 505, 0x4000000, 6},  {Kind::Float, 298, 0x80, 0},     {Kind::Int, 262, 0x800, 0},
    {Kind::Int, 612, 0x1000, 1},     {Kind::Int, 2000, 0x2000, 2},    {Kind::Int, 550, 0x200000, 3},
    {Kind::Int, 551, 0x400000, 4},   {Kind::Int, 3, 0x8000, 5},       {Kind::Int, 4, 0x10000, 6},
    {Kind::Int, 7, 0x20000, 7},      {Kind::Int, 8, 0x40000, 8},      {Kind::Int, 5, 0x80000, 9},
    {Kind::Int, 6, 0x100000, 10},    {Kind::Int, 619, 0x8000000, 11}, {Kind::Int, 618, 0x10000000, 12},
    {Kind::Bool, 702, 0x400, 0},     {Kind::Bool, 624, 0x800000, 1},  {Kind::Bool, 10, 0x1000000, 2},
    {Kind::Bool, 279, 0x4000, 3},
};

const gmWeenieDesc::Field* gmWeenieDesc::FindField(PropertyKind kind, uint32_t id) {
    // Kind and id are both needed: 257 is a StringInfo and also a DID.
    const auto* const found =
        std::ranges::find_if(Fields, [&](const Field& field) { return field.id == id && field.kind == kind; });
    return found == std::end(Fields) ? nullptr : found;
}

void gmWeenieDesc::SetHeaderWord1(uint32_t word) {
    headerWord1 = word;
    // The word that means none clears the bit, so nothing is packed for it and the getter answers
    // NoHeaderWord1.
    mask = word == NoHeaderWord1 ? mask & ~HeaderWord1 : mask | HeaderWord1;
}

void gmWeenieDesc::SetHeaderWord2(uint32_t word) {
    headerWord2 = word;
    // Here zero means none, unlike in the first word, where zero is a value and is packed.
    mask = word == 0 ? mask & ~HeaderWord2 : mask | HeaderWord2;
}

template <size_t index>
bool gmWeenieDesc::PackProperty(PackCursor& cursor) {
    // The field must be known at compile time, because the kinds keep their values in arrays of
    // different types.
    constexpr Field field = Fields[index];
    if (!(mask & field.bit)) return true;
    // Bools skip this block and just answer true: Serialize has packed their common word already.
    if constexpr (HasPlaces<field.kind>) {
        auto& value = Values<field.kind>()[field.place];
        if constexpr (field.kind == Kind::StringInfo) {
            if (cursor.IsUnPacking()) value.Clear();  // reading would keep its variables
        }
        if constexpr (field.kind == Kind::Float) {
            return PackField(cursor, value) && (!cursor.IsUnPacking() || std::isfinite(value));  // it has a size
        }
        return PackField(cursor, value);
    }
    return true;
}

// A bool that is given but false travels without the word.
bool gmWeenieDesc::Serialize(PackCursor& cursor) {
    if (!PackUInt32(cursor, mask)) return false;
    // Without the word, every bool that is given must read as false, so older bits may not stay.
    // With only 702 set, to false, the mask is 0x400; set to true, it is 0x402 and the word is 1.
    if (cursor.IsUnPacking() && !(mask & BoolWord)) bools = 0;
    if ((mask & HeaderWord1) && !PackUInt32(cursor, headerWord1)) return false;
    if ((mask & HeaderWord2) && !PackUInt32(cursor, headerWord2)) return false;
    if ((mask & BoolWord) && !PackUInt32(cursor, bools)) return false;
    // The fold calls PackProperty in the order of Fields and ends at the first failure; what was
    // read before that stays.
    return [&]<size_t... index>(std::index_sequence<index...>) {
        return (PackProperty<index>(cursor) && ...);
    }
    (std::make_index_sequence<std::size(Fields)>());
}

void gmWeenieDesc::CollectDependencies(QualifiedDataIDSet& out) const {
    out.Add(dids[0]);
    for (const StringInfo& text : texts)
        text.CollectDataIDs(out);
}

PString gmWeenieDesc::ValueText(const Field& field) const {
    PString text;
    switch (field.kind) {
        case Kind::StringInfo: {
            wpstring shown;
            texts[field.place].RenderChecked(shown, false);
            return shown.ToNarrow();
        }
        case Kind::DID: text.Format("%08X", dids[field.place]); break;
        case Kind::IID: return ToString(iids[field.place]);
        case Kind::Float: text.Format("%08f", floats[field.place]); break;
        // The shift comes before the &: place 2 takes bit 0x4 of the word.
        case Kind::Bool: return bools >> field.place & 1 ? "true" : "false";
        default: text.Format(field.IsMask() ? "%08X" : "%lu", static_cast<uint32_t>(ints[field.place])); break;
    }
    return text;
}

void gmWeenieDesc::Dump(PString& text) const {
    constexpr struct {
        Kind kind;
        uint32_t id;
    } Order[] = {
        {Kind::StringInfo, 256}, {Kind::StringInfo, 257}, {Kind::DID, 257},  {Kind::IID, 258}, {Kind::IID, 261},
        {Kind::Float, 298},      {Kind::IID, 452},        {Kind::IID, 321},  {Kind::IID, 322}, {Kind::IID, 320},
        {Kind::IID, 505},        {Kind::Bool, 702},       {Kind::Int, 262},  {Kind::Int, 612}, {Kind::Int, 619},
        {Kind::Int, 618},        {Kind::Int, 2000},       {Kind::Int, 550},  {Kind::Int, 551}, {Kind::Int, 3},
        {Kind::Int, 4},          {Kind::Int, 7},          {Kind::Int, 8},    {Kind::Int, 5},   {Kind::Int, 6},
        {Kind::Bool, 624},       {Kind::Bool, 10},        {Kind::Bool, 279},
    };
    // This compares the counts only. A new field needs an entry in Order too, and its kind and id
    // must match one in Fields, since FindField answers null for others.
    static_assert(std::size(Order) == std::size(Fields));
    text.Append("gmWeenieDesc contains:\n");
    for (const auto& [kind, id] : Order) {
        const Field& field = *FindField(kind, id);
        if (!(mask & field.bit)) continue;
        PString name;
        EnumValueToName(NamesOf(kind), id, name);
        text.AppendFormat("%s(%lu): %s\n", name, id, ValueText(field));
    }
}
