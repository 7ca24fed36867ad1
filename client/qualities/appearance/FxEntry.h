#pragma once

// An effect, and what takes its place under certain keys. Effects are kept in arrays, and those under keys again.

#include "client/qualities/appearance/FxDesc.h"
#include "core/DynArray.h"

struct FxEntry {
    FxDesc description;
    FlatTable<uint32_t, FxDesc> variants{32};

    const FxDesc& VariantFor(uint32_t key) const {
        const FxDesc* const variant = variants.Find(key);
        return variant ? *variant : description;
    }
    void CollectDataIds(QualifiedDataIDSet& out) const {
        description.CollectDataIds(out);
        for (const auto& variant : variants)
            variant.value.CollectDataIds(out);
    }
    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("plays", Always, &FxEntry::description);
        each("variants", Always, &FxEntry::variants);
    }
};

using FxEntryArray = DynArray<FxEntry>;

class FxEntryTable : public FlatTable<uint32_t, FxEntryArray> {
public:
    using FlatTable::FlatTable;

    // Animations depend on nothing here.
    void CollectDataIds(uint32_t requestKind, QualifiedDataIDSet& out) const {
        if (requestKind == data_type::AnimData) return;
        for (const auto& node : *this) {
            for (const FxEntry& entry : node.value)
                entry.CollectDataIds(out);
        }
    }
};

// Effects that belong together; they live where they were found.
using FxEntryPointers = DynArray<const FxEntry*>;
