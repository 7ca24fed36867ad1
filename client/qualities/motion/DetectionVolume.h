#pragma once

// A piece of space that knows what touches it: one shape, in the axes of its own position.

#include <variant>

#include "core/PackObj.h"
#include "core/math/Cone.h"
#include "core/math/Position.h"
#include "core/math/SphereSector.h"

class DetectionVolume : public PackObj {
public:
    // The place of each shape tells its kind.
    struct Point {};
    using Shape = std::variant<std::monostate, Ray, Point, Cone, Sphere, SphereSector, BBox, Cylinder>;

    Position position;

    // All begin anew at no position.
    void SetShape(const Shape& newShape);
    // In degrees. Radii and pitches may come in any order; what lies beyond the limits is taken to them.
    void SetArc(const Vector& center, float radius1, float radius2, float heading1, float heading2, float pitch1,
                float pitch2);
    void SetCylinder(const Vector& center, float radius, float above, float below);
    // How far it reaches to the north, south, east, west, up and down.
    void SetBox(float north, float south, float east, float west, float up, float down);
    uint32_t Kind() const { return static_cast<uint32_t>(shape.index()); }
    const Shape& GetShape() const { return shape; }

    // Seen from the block of the volume's position. False for what stands nowhere, and for lines and points.
    bool GetBounds(BBox& box) const;
    // Each is given in the axes of `place`. Only a scale that is the same along all axes counts.
    bool TestSphere(const Position& place, Sphere sphere, const Vector& scale = {1, 1, 1}) const;
    bool TestCylinder(const Position& place, const Cylinder& cylinder) const;
    bool TestSegment(const Position& place, const Ray& segment) const;

    // A point cannot be read.
    bool Serialize(PackCursor& cursor) override;

private:
    Shape shape;
};
