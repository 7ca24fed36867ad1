#pragma once

// A number for each vertex of a land, which lies on a plane measured in metres. Rows go east, as in land blocks.

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "tools/datamaker/kinds/land/LandLine.h"

struct LandGrid {
    struct Vertex {
        int32_t x, y;
        bool Touches(const Vertex& other) const { return std::abs(x - other.x) <= 1 && std::abs(y - other.y) <= 1; }
        bool operator==(const Vertex&) const = default;
    };

    int32_t columns = 0;  // vertices to the north
    int32_t rows = 0;
    float spacing = 0;
    LandPoint corner;  // where the first vertex lies

    size_t Index(int32_t x, int32_t y) const {
        return static_cast<size_t>(x) * static_cast<size_t>(columns) + static_cast<size_t>(y);
    }
    Vertex VertexOf(size_t index) const {
        const auto column = static_cast<size_t>(columns);
        return {static_cast<int32_t>(index / column), static_cast<int32_t>(index % column)};
    }
    size_t Size() const { return static_cast<size_t>(rows) * static_cast<size_t>(columns); }
    bool Has(int32_t x, int32_t y) const { return 0 <= x && x < rows && 0 <= y && y < columns; }
    LandPoint PlaceOf(int32_t x, int32_t y) const {
        return {corner.x + static_cast<float>(x) * spacing, corner.y + static_cast<float>(y) * spacing};
    }
    // The nearest vertex, wherever the point lies.
    int32_t RowOf(float x) const { return Nearest(x - corner.x, rows); }
    int32_t ColumnOf(float y) const { return Nearest(y - corner.y, columns); }

private:
    int32_t Nearest(float metres, int32_t count) const {
        return std::clamp(static_cast<int32_t>(metres / spacing + 0.5f), 0, count - 1);
    }
};

struct LandField {
    LandGrid grid;
    std::vector<float> values;

    explicit LandField(const LandGrid& over, float value = 0) : grid(over), values(over.Size(), value) {}

    float& At(int32_t x, int32_t y) { return values[grid.Index(x, y)]; }
    float At(int32_t x, int32_t y) const { return values[grid.Index(x, y)]; }
    // The edge goes on beyond itself.
    float Clamped(int32_t x, int32_t y) const {
        return At(std::clamp(x, 0, grid.rows - 1), std::clamp(y, 0, grid.columns - 1));
    }
    // Between the vertices, by the four around.
    float Between(float x, float y) const;
    // The squared sine of the slope, as far as the four neighbours tell.
    float SlopeAt(int32_t x, int32_t y) const;
    // Each vertex becomes the mean of those up to `reach` away on either side.
    LandField Blurred(int32_t reach) const;
};
