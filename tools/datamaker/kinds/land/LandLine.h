#pragma once

// A line over the land: a coast, a river, a shore. A closed one has an inside.

#include <vector>

struct LandPoint {
    float x = 0;
    float y = 0;
};

class LandLine {
public:
    struct Near {
        float distance;  // above 0 to the left of the line, or inside
        float place;     // the point before, and the part of the way to the next
    };

    std::vector<LandPoint> points;
    bool isClosed = false;

    // Only for lines with a point.
    Near Find(LandPoint to) const;
    bool Contains(LandPoint point) const;
};
