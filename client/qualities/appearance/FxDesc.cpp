/*
 * Packs only those members of an effect that differ from a default one, picks ids by chance and
 * gathers the ids an effect refers to.
 */
#include "client/qualities/appearance/FxDesc.h"

#include "core/Random.h"

static const FxDesc absentFx;

uint64_t FxDesc::PresenceMask() const {
    return PresentBits(*this, absentFx);
}

DataID FxDesc::PickFrom(const IdList& list) {
    if (list.size() < 2) return list.empty() ? 0 : list[0];
    return list[static_cast<size_t>(RandomInt(0, static_cast<int32_t>(list.size()) - 1))];
}

void FxDesc::CollectDataIds(QualifiedDataIDSet& out) const {
    for (const IdList* list : {&particles, &listB, &sounds}) {
        for (const DataID id : *list)
            out.Add(id);
    }
    // A part that is switched off gives 0, so an id left in it does not count.
    for (const DataID id :
         {lookTable, materialModifier, material, camera, hasMark ? mark.material : 0, hasLight ? light.id : 0,
          hasThing ? thing.entity.sourceId : 0, hasStreak ? streak.material : 0})
        out.Add(id);
}

bool FxDesc::Serialize(PackCursor& cursor) {
    // Members at their defaults are not in the data, so without the reset they would keep old
    // values.
    if (cursor.IsUnPacking()) Reset();
    return PackPresent<uint64_t>(cursor, *this, absentFx);
}
