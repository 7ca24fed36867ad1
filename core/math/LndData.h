#pragma once

// The landscape description: the measures of the world's grid and terrain. The one of the current region is current,
// and LandDefs holds its measures; they stay when it is taken away.

#include <array>
#include <memory>

#include "core/math/LandDefs.h"

struct LndData {
    float cellLength = 24;
    uint32_t blockCells = 8;        // a side
    uint32_t cellSubdivisions = 2;  // terrain intervals a side
    float rangeLow = 300;
    float rangeHigh = 1000;
    float vertexMargin = 5;  // the road's width
    std::array<uint32_t, 6> vertexFieldWidths{6, 4, 4, 8, 2, 8};
    std::array<float, 256> heightTable{};

    // The region's, not the description's own.
    int32_t blocksY = 0;
    int32_t blocksX = 0;

    int32_t BlockCount() const { return blocksX * blocksY; }
    int32_t GridWidth() const { return blocksX * static_cast<int32_t>(blockCells); }
    int32_t GridHeight() const { return blocksY * static_cast<int32_t>(blockCells); }

    // Hands the measures to LandDefs; false, and nothing changes there, when they do not go together.
    [[nodiscard]] bool Apply() const;

    static const std::shared_ptr<LndData>& CurrentLandscapeDescription() { return current; }
    // False, and the one before stays, when there is no such description or it cannot be applied.
    static bool SetCurrent(std::shared_ptr<LndData> description);
    [[nodiscard]] static bool LoadCurrent(uint32_t dataId);
    static void ClearCurrent() { current.reset(); }
    // In blocks; nothing without a current description.
    static void SetGridDimensions(int32_t rows, int32_t columns);

private:
    static inline std::shared_ptr<LndData> current;
};
