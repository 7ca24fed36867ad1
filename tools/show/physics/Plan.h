#pragma once

// A plan of rooms as seen from above, with somebody's way through them. Higher ground is lighter; what hangs above the
// ground is drawn thin.

#include <string>

#include "tools/show/physics/Rooms.h"

class Plan {
public:
    explicit Plan(const Rooms& shownRooms);

    // Places are seen from the first room's block.
    void AddStep(const Vector& place, bool isOnGround) { way.push_back({place, isOnGround}); }
    void AddMark(const Vector& place) { marks.push_back(place); }
    [[nodiscard]] bool Write(const std::string& path) const;

private:
    struct Color {
        float red, green, blue;
    };
    struct Canvas;

    void DrawGround(Canvas& canvas) const;
    void DrawRooms(Canvas& canvas) const;

    const Rooms& rooms;
    uint32_t block;
    BBox bounds;
    struct Step {
        Vector place;
        bool isOnGround;
    };
    std::vector<Step> way;
    std::vector<Vector> marks;
};
