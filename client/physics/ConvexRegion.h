#pragma once

// A piece of space with flat faces, for makers of trees: it begins as a box and is cut by one plane after the other.

#include <vector>

#include "core/math/BBox.h"

class ConvexRegion {
public:
    using Face = std::vector<Vector>;

    explicit ConvexRegion(const BBox& box);

    const std::vector<Face>& Faces() const { return faces; }
    bool IsEmpty() const { return faces.empty(); }
    Vector Center() const;
    // How far it reaches behind a plane; below zero when it does not.
    float DepthBehind(const Plane& plane) const;
    // Keeps what is in front of the plane, and answers the rest.
    ConvexRegion Split(const Plane& plane);

private:
    ConvexRegion() = default;

    std::vector<Face> faces;
};

// The parts of a flat outline before and behind a plane; either may be empty.
void SplitFace(const std::vector<Vector>& face, const Plane& plane, std::vector<Vector>& front,
               std::vector<Vector>& behind);
