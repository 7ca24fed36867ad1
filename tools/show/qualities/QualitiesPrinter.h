/*
 * Walks the properties that a set holds itself and adds them to a document block, grouped by kind.
 * The walk goes through the kinds in turn, first the weenie description's values and then the
 * set's own table, and hands each value on with its kind as a template argument. That lets the
 * printer choose the word and the value type of a kind at compile time.
 */
#pragma once

// Writes properties in the form that tools/datamaker/kinds/qualities/QualitiesText.h reads: by their kinds and names.

#include "client/data/EnumNames.h"
#include "client/qualities/Qualities.h"
#include "tools/show/qualities/RecordPrinter.h"

// Those of this set alone, without its BASE: visit.operator()<kind>(id, value).
template <class Visit>
void ForEachOwnProperty(const Qualities& qualities, Visit&& visit) {
    // Either source may be absent for a set, and is then passed over.
    ForEachPropertyKind([&]<PropertyKind kind>() {
        const auto tell = [&](uint32_t id, const auto& value) { visit.template operator()<kind>(id, value); };
        if (qualities.WeenieDesc()) qualities.WeenieDesc()->ForEach<kind>(tell);
        if (const auto* const table = qualities.GetTable<kind>()) {
            for (const auto& each : *table)
                tell(each.key, each.value);
        }
    });
}

inline void PrintProperties(PFileNode& block, const Qualities& qualities) {
    ForEachOwnProperty(qualities, [&]<PropertyKind kind>(uint32_t id, const PropertyValue<kind>& value) {
        PString property;
        // An id without a name is written as its decimal number, so the property is not lost.
        if (!EnumValueToName(NamesOf(kind), id, property)) property.Format("%u", id);
        // The block of a kind is made at its first property and found again for the next ones, so
        // a kind without properties leaves no empty block.
        PFileNode* properties = block.FindChild(PropertyKindInfo<kind>::Word);
        if (!properties) properties = block.AddStringChild(PropertyKindInfo<kind>::Word);
        RecordPrinter::AddField(*properties, property, value);
    });
}
