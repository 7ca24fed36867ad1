/*
 * Holds the variants of a scene and an optional placement, and picks a variant by weight. The
 * variants are searched in their order, so that order is part of the data's meaning.
 */
#include "client/scene/land/ScnData.h"

#include <algorithm>

#include "core/PackFields.h"

static const DataClass scnData(ScnData::Type, NewDataObject<ScnData>);

// At 0.5 the weight is exactly the middle one. With middles of 200 and 500, a weight of 199 gives
// the first variant, 200 the second and 500 none. A middle that is not above an earlier one is
// never reached.
const SceneVariant* ScnData::ChooseVariant(float weight) const {
    const auto found =
        std::ranges::find_if(variants, [weight](const SceneVariant& each) { return each.WeightAt(0.5f) > weight; });
    return found == variants.end() ? nullptr : &*found;
}

bool SceneVariant::Serialize(PackCursor& cursor) {
    return PackFields(cursor, weights, entries);
}

bool ScnData::Serialize(PackCursor& cursor) {
    uint32_t hasPlacement = placement.has_value();
    if (!PackField(cursor, word) || !DataObject::Serialize(cursor) || !PackFields(cursor, secondWord, hasPlacement))
        return false;
    // The placement has to exist before it can be read into. A fresh one also drops what the old
    // one held.
    if (cursor.IsUnPacking()) placement = hasPlacement ? std::optional(PlacementDesc()) : std::nullopt;
    return (!placement || placement->Serialize(cursor)) && PackField(cursor, variants);
}

void ScnData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const SceneVariant& variant : variants) {
        for (const SceneEntry& entry : variant.entries)
            entry.CollectDependencies(out);
    }
    if (placement) placement->CollectDependencies(out);
}

bool ScnData::CopyTo(DataObject& target) const {
    // The target has to be a ScnData; the cast does not check it.
    auto& copy = static_cast<ScnData&>(target);
    copy.word = word;
    copy.secondWord = secondWord;
    copy.placement = placement;
    copy.variants = variants;
    return true;
}

void ScnData::Reset() {
    word = secondWord = 0;
    placement.reset();
    variants.clear();
}
