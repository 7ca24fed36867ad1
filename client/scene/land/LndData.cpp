/*
 * Keeps the current landscape description and packs its measures. SetCurrent first offers the
 * measures to LandDefs and changes `current` only when they are accepted, so a refused description
 * replaces nothing.
 */
#include "client/scene/land/LndData.h"

#include "client/data/FetchData.h"
#include "client/scene/sky/PackedColor.h"

static const DataClass lndData(LndData::Type, NewDataObject<LndData>);

bool LndData::SetCurrent(RefHandle<LndData> description) {
    if (!description || !LandDefs::SetMeasures(*description)) return false;
    current = std::move(description);
    return true;
}

bool LndData::LoadCurrent(DataID id) {
    return id != 0 && SetCurrent(FetchData<LndData>(id));
}

void LndData::SetGridDimensions(int32_t rows, int32_t columns) {
    if (!current) return;
    // These two are not packed; they are set here, on the description and in LandDefs together.
    current->blocksY = rows;
    current->blocksX = columns;
    (void)LandDefs::SetWorldSize(rows, columns);
}

bool LndData::Serialize(PackCursor& cursor) {
    if (!DataObject::Serialize(cursor)) return false;
    PackIfThere(cursor, cellLength, blockCells, cellSubdivisions, rangeLow, rangeHigh, vertexMargin);
    for (uint32_t& width : vertexFieldWidths)
        PackIfThere(cursor, width);
    for (float& height : heightTable)
        PackIfThere(cursor, height);
    cursor.Align();
    return true;
}

void LndData::Reset() {
    // The cast confines this to the measures: blocksY and blocksX stay.
    static_cast<LandMeasures&>(*this) = {};
}
