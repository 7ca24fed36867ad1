#include "core/math/LndData.h"

#include "core/Services.h"

bool LndData::Apply() const {
    const LandDefs::Land before = LandDefs::land;
    if (!LandDefs::SetGeometry(cellLength, blockCells, cellSubdivisions, rangeLow, rangeHigh, vertexMargin)) {
        LandDefs::land = before;  // some of the refused measures were taken
        return false;
    }
    // A layout or a height that is refused leaves what was there.
    (void)LandDefs::SetVertexLayout(vertexFieldWidths);
    (void)LandDefs::SetHeightTable(heightTable);
    return true;
}

bool LndData::SetCurrent(std::shared_ptr<LndData> description) {
    if (!description || !description->Apply()) return false;
    current = std::move(description);
    return true;
}

bool LndData::LoadCurrent(uint32_t dataId) {
    return dataId != 0 && SetCurrent(Services::Get().FindLandscape(dataId));
}

void LndData::SetGridDimensions(int32_t rows, int32_t columns) {
    if (!current) return;
    current->blocksY = rows;
    current->blocksX = columns;
    (void)LandDefs::SetWorldSize(rows, columns);
}
