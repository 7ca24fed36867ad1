#pragma once

// Properties by their kinds and names. Names are those of the enumerations that client/qualities/PropertyKinds.h lists:
//
//     stringinfo [ Name [ village.stt:Guard ] ]
//     int [ Level [ 4 ] Weight [ 80 ] ]
//     bool [ CanTalk [ 1 ] ]

#include "client/qualities/Qualities.h"
#include "tools/datamaker/RecordText.h"

inline void ReadProperties(const RecordText& text, const PFileNode& document, Qualities& qualities) {
    for (const RefHandle<PFileNode>& block : document.Children()) {
        bool isKnown = false;
        ForEachPropertyKind([&]<PropertyKind kind>() {
            if (!block->ValueIs(PropertyKindInfo<kind>::Word)) return;
            isKnown = true;
            for (const RefHandle<PFileNode>& node : block->Children()) {
                uint32_t id = 0;
                if (!node->GetUInt(id) && !EnumNameToValue(NamesOf(kind), node->GetString(), id)) {
                    node->ReportError("no property of this kind is called \"%s\"", node->GetString());
                    continue;
                }
                PropertyValue<kind> value{};
                text.ReadBelow(*node, value);
                qualities.Set<kind>(id, value);
            }
        });
        if (!isKnown) block->ReportError("\"%s\" is no kind of properties", block->GetString());
    }
}
