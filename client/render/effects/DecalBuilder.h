#pragma once

// Cuts the piece out of the ground that a box covers. So a mark follows whatever shape there is.

#include <span>

#include "client/render/effects/MarkedGround.h"

struct DecalVertex {
    Vector place, normal;
    float u, v;
};

struct DecalBox {
    Vector center;
    Vector normal, direction;  // of length 1, at right angles
    Vector size;               // along the direction, across it, along the normal
};

namespace decal_builder {

// Three vertices for each triangle. What faces away from the normal gets no mark.
std::vector<DecalVertex> Project(const DecalBox& box, std::span<const GroundTriangle> ground);

}  // namespace decal_builder
