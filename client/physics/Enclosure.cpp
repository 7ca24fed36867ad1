/*
 * Tells whether a point lies inside what a set of polygons encloses, and which surface is nearest
 * to it along the axes. The constructor sorts the polygons into three grids, one looking along
 * each axis, so that Contains tries only those listed in the point's square. In each view it
 * follows a line through the point both ways and adds up exits and entries; two of the three views
 * must find the point inside. The grids hold indexes, so the polygons must keep their order.
 */
#include "client/physics/Enclosure.h"

namespace {

// An edge that two polygons share belongs to one of them.
bool IsSeenAt(const Polygon& polygon, int across, int up, const Vector& point) {
    // Each edge that passes the point's level on the far side of it flips the answer; an odd
    // number means inside.
    bool isInside = false;
    const uint32_t count = polygon.Count();
    for (uint32_t i = 0, j = count - 1; i < count; j = i++) {
        const Vector& a = polygon.GetVertex(i);
        const Vector& b = polygon.GetVertex(j);
        // A corner right at the level counts as below, so two edges that meet there agree about
        // it. Level edges drop out as well, which keeps the divisor from being zero.
        if ((a[up] > point[up]) == (b[up] > point[up])) continue;
        // The same sum from both sides of the edge.
        const Vector& low = a[up] < b[up] ? a : b;
        const Vector& high = a[up] < b[up] ? b : a;
        const double part = (static_cast<double>(point[up]) - low[up]) / (static_cast<double>(high[up]) - low[up]);
        // At level 1, an edge from (0, 0) to (4, 4) is at 1: a point at 0.5 flips, one at 1 does
        // not.
        isInside ^= point[across] < low[across] + part * (static_cast<double>(high[across]) - low[across]);
    }
    return isInside;
}

size_t SquareOf(float place, float first, float last, size_t count) {
    // With four squares from 0 to 10, 5 falls into square 2. The far end would give 4, hence the
    // limit of 3; bounds without width give square 0.
    const float part = last > first ? (place - first) / (last - first) : 0;
    return static_cast<size_t>(WholePart(part * static_cast<float>(count), 0, static_cast<int32_t>(count) - 1));
}

}  // namespace

Enclosure::Enclosure(const PolygonArray& surfaces) : polygons(surfaces) {
    for (const Polygon& polygon : polygons) {
        for (const Vector& corner : polygon.Corners())
            bounds.AddPoint(corner);
    }
    // About one square for each polygon: 100 of them make a grid of 11 by 11.
    const auto side = static_cast<size_t>(std::sqrt(static_cast<double>(polygons.Count()))) + 1;
    for (int axis = 0; axis < 3; axis++) {
        View& view = views[axis];
        view = {(axis + 1) % 3, (axis + 2) % 3, side, side, std::vector<std::vector<uint16_t>>(side * side)};
        for (uint32_t i = 0; i < polygons.Count(); i++) {
            BBox box;
            for (const Vector& corner : polygons[i].Corners())
                box.AddPoint(corner);
            size_t firstColumn, firstRow, lastColumn, lastRow;
            if (!IsOnGrid(view, box.min, firstColumn, firstRow) || !IsOnGrid(view, box.max, lastColumn, lastRow))
                continue;
            // The polygon is listed wherever its box reaches, even in squares that it misses;
            // IsSeenAt sorts that out later.
            for (size_t row = firstRow; row <= lastRow; row++) {
                for (size_t column = firstColumn; column <= lastColumn; column++)
                    view.squares[row * side + column].push_back(static_cast<uint16_t>(i));
            }
        }
    }
}

bool Enclosure::IsOnGrid(const View& view, const Vector& point, size_t& column, size_t& row) const {
    const auto isBetween = [&](int axis) { return bounds.min[axis] <= point[axis] && point[axis] <= bounds.max[axis]; };
    if (!isBetween(view.across) || !isBetween(view.up)) return false;
    column = SquareOf(point[view.across], bounds.min[view.across], bounds.max[view.across], view.columns);
    row = SquareOf(point[view.up], bounds.min[view.up], bounds.max[view.up], view.rows);
    return true;
}

// `nearest` is written whenever a surface is seen, whatever the answer, and stays as it was when
// none is.
bool Enclosure::Contains(const Vector& point, uint16_t& nearest) const {
    struct Crossing {
        float distance;
        int leaves;  // 1 for a surface that is left by its front, -1 for one that is entered
        bool operator<(const Crossing& other) const {
            // At the same distance exits come first, so an entry there cannot cancel one before it
            // is counted.
            return distance != other.distance ? distance < other.distance : leaves > other.leaves;
        }
    };
    std::vector<Crossing> ahead, behind;
    int votes = 0;
    float nearestDistance = FLT_MAX;
    for (int axis = 0; axis < 3; axis++) {
        const View& view = views[axis];
        size_t column, row;
        if (!IsOnGrid(view, point, column, row)) return false;
        ahead.clear();
        behind.clear();
        for (const uint16_t index : view.squares[row * view.columns + column]) {
            const Polygon& polygon = polygons[index];
            const float facing = polygon.plane.normal[axis];
            if (std::fabs(facing) < Tolerance || !IsSeenAt(polygon, view.across, view.up, point)) continue;
            // From height 1, a surface at 3 that faces up gives -(1 - 3) / 1 = 2: it is ahead and
            // left by its front. Surfaces nearly edge on were skipped, as their `facing` is too
            // small to divide by.
            const float distance = -polygon.plane.Distance(point) / facing;
            const bool isAhead = distance > 0;
            (isAhead ? ahead : behind).push_back({std::fabs(distance), isAhead == (facing > 0) ? 1 : -1});
            if (std::fabs(distance) >= nearestDistance) continue;
            nearestDistance = std::fabs(distance);
            nearest = index;
        }
        // Somewhere on its way, the line comes out of more than it went into.
        const auto comesOut = [](std::vector<Crossing>& way) {
            std::sort(way.begin(), way.end());
            int sum = 0;
            // The running sum decides, not the total: -1, 1, 1 reaches 1 and comes out, even if an
            // entry farther on takes it back to 0.
            return std::any_of(way.begin(), way.end(), [&](const Crossing& each) { return (sum += each.leaves) > 0; });
        };
        votes += comesOut(ahead) && comesOut(behind);
    }
    // A single view may be misled, by a gap in the surfaces for instance, so it can neither carry
    // nor prevent the answer.
    return votes >= 2;
}
