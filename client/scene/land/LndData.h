#pragma once

// The landscape description: the measures of the world's grid and terrain. The one of the current region is current,
// and LandDefs holds its measures; they stay when it is taken away.

#include "client/data/DataObject.h"
#include "core/math/LandDefs.h"

class LndData : public DataObject, public LandMeasures {
public:
    static constexpr uint32_t Type = data_type::LndData;

    // The region's, not the description's own.
    int32_t blocksY = 0;
    int32_t blocksX = 0;

    int32_t BlockCount() const { return blocksX * blocksY; }
    int32_t GridWidth() const { return blocksX * static_cast<int32_t>(blockCells); }
    int32_t GridHeight() const { return blocksY * static_cast<int32_t>(blockCells); }

    static const RefHandle<LndData>& CurrentLandscapeDescription() { return current; }
    // False, and the one before stays, when there is no such description or its measures do not go together.
    [[nodiscard]] static bool SetCurrent(RefHandle<LndData> description);
    [[nodiscard]] static bool LoadCurrent(DataID id);
    static void ClearCurrent() { current.Release(); }
    // In blocks; nothing without a current description.
    static void SetGridDimensions(int32_t rows, int32_t columns);

    uint32_t GetType() const override { return Type; }
    // A short record leaves the rest as it is in a new description.
    bool Serialize(PackCursor& cursor) override;
    void Reset() override;

private:
    static inline RefHandle<LndData> current;
};
