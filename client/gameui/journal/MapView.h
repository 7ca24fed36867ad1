#pragma once

// Which part of the world a map shows, and where its cells lie on it. Cells go to the north and east, pixels down and
// to the right; a cell's mark lies in its middle.

#include <algorithm>

#include "core/math/LandDefs.h"
#include "platform/win/Geometry.h"

struct MapView {
    static constexpr int32_t NearCells = 128;  // of a side, when it shows a part from near by

    int32_t x = 0, y = 0;  // the south-western cell
    int32_t columns = 0, rows = 0;
    platform::Size size;  // in pixels

    // Around a cell, but within the world.
    static MapView Near(int32_t cellX, int32_t cellY, platform::Size size) {
        const auto corner = [](int32_t cell, int32_t worldSize) {
            return std::clamp(cell - NearCells / 2, 0, std::max(worldSize - NearCells, 0));
        };
        return {corner(cellX, LandDefs::GridWidth()), corner(cellY, LandDefs::GridHeight()), NearCells, NearCells,
                size};
    }

    // False for a cell that the map does not show.
    bool PixelOf(int32_t cellX, int32_t cellY, platform::Point& pixel) const {
        if (!HasCell(cellX, cellY)) return false;
        pixel.x = (2 * (cellX - x) + 1) * size.width / (2 * columns);
        pixel.y = size.height - (2 * (cellY - y) + 1) * size.height / (2 * rows);
        return true;
    }
    // False for a point beside the map.
    bool CellAt(const platform::Point& pixel, int32_t& cellX, int32_t& cellY) const {
        if (!platform::PixelRect::Of({}, size).Contains(pixel) || columns <= 0 || rows <= 0) return false;
        cellX = x + pixel.x * columns / size.width;
        cellY = y + (size.height - 1 - pixel.y) * rows / size.height;
        return true;
    }
    bool HasCell(int32_t cellX, int32_t cellY) const {
        return x <= cellX && cellX < x + columns && y <= cellY && cellY < y + rows;
    }
};
