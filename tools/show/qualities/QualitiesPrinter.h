#pragma once

// Writes properties in the form that tools/datamaker/kinds/qualities/QualitiesText.h reads: by their kinds and names.

#include "client/data/EnumNames.h"
#include "client/qualities/Qualities.h"
#include "tools/show/qualities/RecordPrinter.h"

// Those of this set alone, without its BASE: visit.operator()<kind>(id, value).
template <class Visit>
void ForEachOwnProperty(const Qualities& qualities, Visit&& visit) {
    constexpr uint32_t DescribedIds = 1024;  // those of a description are below
    ForEachPropertyKind([&]<PropertyKind kind>() {
        PropertyValue<kind> value{};
        for (uint32_t id = 0; id < DescribedIds; id++) {
            if (qualities.WeenieDesc() && qualities.WeenieDesc()->Inq<kind>(id, value)) {
                visit.template operator()<kind>(id, value);
            }
        }
        if (const auto* const table = qualities.GetTable<kind>()) {
            for (const auto& each : *table)
                visit.template operator()<kind>(each.key, each.value);
        }
    });
}

inline void PrintProperties(PFileNode& block, const Qualities& qualities) {
    ForEachOwnProperty(qualities, [&]<PropertyKind kind>(uint32_t id, const PropertyValue<kind>& value) {
        PString property;
        if (!EnumValueToName(NamesOf(kind), id, property)) property.Format("%u", id);
        PFileNode* properties = block.FindChild(PropertyKindInfo<kind>::Word);
        if (!properties) properties = block.AddStringChild(PropertyKindInfo<kind>::Word);
        RecordPrinter::AddField(*properties, property, value);
    });
}
