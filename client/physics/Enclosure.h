#pragma once

// Tells which places a list of polygons encloses. A line that begins in an enclosed place comes out of a surface that
// it never went into, whichever way it runs. So solid things may overlap, stand in a room or have a small gap.

#include <vector>

#include "core/math/BBox.h"
#include "core/math/Polygon.h"

class Enclosure {
public:
    explicit Enclosure(const PolygonArray& surfaces);

    // With the polygon that is nearest along one of the lines.
    bool Contains(const Vector& point, uint16_t& nearest) const;

private:
    // The polygons as they are seen along an axis, in a grid.
    struct View {
        int across, up;  // the other axes
        size_t columns, rows;
        std::vector<std::vector<uint16_t>> squares;
    };
    bool IsOnGrid(const View& view, const Vector& point, size_t& column, size_t& row) const;

    const PolygonArray& polygons;
    BBox bounds;
    View views[3];
};
