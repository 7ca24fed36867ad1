/*
 * Looks up motion values by state and narrower keys, and packs and copies the tables behind that.
 * The index gives each state a place in `records`.
 */
#include "client/qualities/motion/MIDesc.h"

#include <cmath>

static const DataClass miDesc(MIDesc::Type, NewDataObject<MIDesc>);

const MotionValues* MIDesc::Find(const MotionStateKey& state, uint32_t secondaryKey, uint32_t primaryKey,
                                 const uint32_t* nestedKey) const {
    const uint32_t* const place = index.Find(state);
    if (!place || *place >= records.size()) return nullptr;
    const MotionValuesRecord& record = records[*place];
    // A secondary match wins over a primary one, and the base values serve when neither key is
    // known.
    if (const MotionValues* const secondary = record.bySecondary.Find(secondaryKey)) return secondary;
    const MotionValuesEntry* const primary = record.byPrimary.Find(primaryKey);
    if (!primary) return &record.base;
    // A given nested key is final: its result is returned as found, without falling back to the
    // primary or base values.
    return nestedKey ? primary->nested.Find(*nestedKey) : &primary->values;
}

bool MIDesc::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, index, records, wadingDepth, swimmingDepth) &&
           std::isfinite(wadingDepth + swimmingDepth);
}

bool MIDesc::CopyTo(DataObject& target) const {
    // The cast is unchecked, so the target must be a MIDesc.
    auto& copy = static_cast<MIDesc&>(target);
    copy.index = index;
    copy.records = records;
    copy.wadingDepth = wadingDepth;
    copy.swimmingDepth = swimmingDepth;
    return true;
}
