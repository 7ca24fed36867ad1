#pragma once

// The points p with normal * p + d = 0. The normal has length 1 and points to the front.

#include "core/math/Ray.h"

class Frame;
class Position;
class VertexListPolygon;

enum class PlaneSide { Front = 0, Behind = 1, On = 2 };

struct Plane {
    Vector normal;
    float d = 0;

    void SetFromNormalAndPoint(const Vector& unitNormal, const Vector& point) {
        normal = unitNormal;
        d = -normal.Dot(point);
    }
    // Stands upright on the line from a to b, which has the front on its left.
    void SetVerticalThrough(const Vector& a, const Vector& b);

    bool IsValid() const { return !std::isnan(d) && std::fabs(normal.LengthSquared() - 1) < 0.0004f; }
    float Distance(const Vector& point) const { return normal.Dot(point) + d; }
    // A sphere's centre and radius tell where the sphere is.
    PlaneSide WhichSide(const Vector& point, float tolerance = Tolerance) const {
        // Without a jump: points seldom come sorted by side.
        const float distance = Distance(point);
        const int notInFront = !(distance > tolerance);
        return static_cast<PlaneSide>(notInFront * 2 - (notInFront & (distance < -tolerance)));
    }

    // How far along its direction the ray meets the plane, whatever its length. False when it does not, or behind it.
    bool RayDistance(const Ray& ray, float& distance) const;
    bool IntersectRay(const Ray& ray, Vector& point) const;
    // `rest` is the part of the way from a to b that lies beyond the point.
    bool IntersectSegment(const Vector& a, const Vector& b, Vector& point, float& rest) const;
    // Only for points that lie on opposite sides by more than a centimetre.
    bool CrossingPoint(const Vector& a, const Vector& b, Vector& point) const;
    // Cuts what lies behind the plane off a span of the ray, given as parts of its length; false when nothing is left.
    bool ClipRaySpan(const Ray& ray, float& start, float& end) const;
    void SplitRay(const Ray& ray, bool& hasFront, bool& hasBack, Ray& front, Ray& back) const;
    // `front` and `back` are other polygons than the one that is split. `cut` runs where the plane goes through it.
    // With a weld length, edges of the parts that are shorter vanish. False when the polygon crosses the plane more
    // than twice.
    bool SplitPolygon(const VertexListPolygon& polygon, VertexListPolygon& front, VertexListPolygon& back, Ray& cut,
                      float weldLength) const;

    // Turns a frame so that the plane is its floor.
    void GetFrame(Frame& frame) const;
    // This becomes a plane given in the axes of `from`, as it is seen from the block of `to`.
    void Transform(const Plane& plane, const Position& from, const Position& to);
    // The plane for points whose coordinates were divided by these factors.
    void Scale(const Vector& factors);
    // Puts the point on the plane by its height. It stays where it is when the plane stands upright.
    void SolveZ(Vector& point) const;

    PString ToString() const;
    bool Serialize(PackCursor& cursor) { return PackQuad(cursor, *this); }
};
