#pragma once

// Properties by their kinds and names. Names are those of the enumerations that client/qualities/PropertyKinds.h lists:
//
//     stringinfo [ Name [ village.stt:Guard ] ]
//     int [ Level [ 4 ] Weight [ 80 ] ]
//     bool [ CanTalk [ 1 ] ]

#include "client/qualities/Qualities.h"
#include "tools/datamaker/RecordText.h"

inline void ReadPropertyBlock(const RecordText& text, PFileNode& block, Qualities& qualities) {
    bool isKnown = false;
    ForEachPropertyKind([&]<PropertyKind kind>() {
        if (!block.ValueIs(PropertyKindInfo<kind>::Word)) return;
        isKnown = true;
        for (const RefHandle<PFileNode>& node : block.Children()) {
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
    if (!isKnown) block.ReportError("\"%s\" is no kind of properties", block.GetString());
}

inline void ReadProperties(const RecordText& text, const PFileNode& document, Qualities& qualities) {
    for (const RefHandle<PFileNode>& block : document.Children())
        ReadPropertyBlock(text, *block, qualities);
}

// What the server says of an object that appears: of which class it is, and the few properties that have a place in a
// description. All others are those of its class.
//
//     class [ guard.qualities ]  stringinfo [ Name [ village.stt:Guard ] ]
inline void ReadDescription(const RecordText& text, const PFileNode& document, gmWeenieDesc& description) {
    Qualities own;
    DataID classId = 0;
    for (const RefHandle<PFileNode>& block : document.Children()) {
        if (block->ValueIs("class")) {
            text.ReadBelow(*block, classId);
        } else {
            ReadPropertyBlock(text, *block, own);
        }
    }
    ForEachPropertyKind([&]<PropertyKind kind>() {
        const auto* const table = own.GetTable<kind>();
        if (table && !table->IsEmpty())
            document.ReportError("a description has no place for some %s of these; a class has",
                                 PropertyKindInfo<kind>::Word);
    });
    own.CopyWeenieDescTo(description);
    if (classId) description.SetHeaderWord1(classId & 0xFFFF);
}
