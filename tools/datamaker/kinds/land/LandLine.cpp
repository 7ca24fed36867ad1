/*
 * Tells how far a point lies from a line, on which side, and whether it is inside. Find measures
 * against each piece, and leaves the side to Contains when the line is closed.
 */
#include "tools/datamaker/kinds/land/LandLine.h"

#include <algorithm>
#include <cmath>
#include <limits>

bool LandLine::Contains(LandPoint point) const {
    bool isInside = false;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
        const LandPoint &a = points[i], &b = points[before];
        // Counts the edges that cross the level of the point to its right; an odd number means
        // inside. Level edges fail the first test, so nothing is divided by 0.
        if ((a.y > point.y) != (b.y > point.y) && point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x)
            isInside = !isInside;
    }
    return isInside;
}

// At a bend two pieces are equally near; the one that the point lies beside more squarely tells the side.
LandLine::Near LandLine::Find(LandPoint to) const {
    Near nearest{0, 0};
    float shortest = std::numeric_limits<float>::max(), squarest = 0;
    // A closed line has one more piece, from the last point to the first. A single point counts as
    // one piece without length.
    const size_t pieces = isClosed ? points.size() : std::max<size_t>(points.size(), 2) - 1;
    for (size_t i = 0; i < pieces; i++) {
        const LandPoint &a = points[i], &b = points[(i + 1) % points.size()];
        const float dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
        const float x = to.x - a.x, y = to.y - a.y;
        const float part = length > 0 ? std::clamp((x * dx + y * dy) / (length * length), 0.0f, 1.0f) : 0;
        const float distance = std::hypot(x - part * dx, y - part * dy);
        const float side = length > 0 ? (dx * y - dy * x) / length : 1;
        const bool isSame = std::fabs(distance - shortest) < 0.001f;
        if (isSame ? std::fabs(side) <= squarest : distance > shortest) continue;
        shortest = distance;
        squarest = std::fabs(side);
        // A place of 2.25 is a quarter of the way from point 2 to point 3.
        nearest = {side < 0 ? -distance : distance, static_cast<float>(i) + part};
    }
    if (isClosed) nearest.distance = Contains(to) ? shortest : -shortest;
    return nearest;
}
