#pragma once

// Where marks lie: who knows the land and the rooms tells the decals what there is of them around a place.

#include <vector>

#include "core/math/Position.h"

struct GroundTriangle {
    Vector corners[3];  // counterclockwise as seen from the front
};

class MarkedGround {
public:
    virtual ~MarkedGround() = default;

    // Adds all triangles that reach into the sphere, measured from the block of the place: of the land, or of the room
    // when the place's cell is one.
    virtual void CollectTriangles(const Position& place, float radius, std::vector<GroundTriangle>& out) const = 0;
};
