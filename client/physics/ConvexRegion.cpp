/*
 * Cuts convex regions, kept as bare lists of face outlines, in two. Split sends each face through
 * SplitFace, collects the corners that lie on the plane, and has OutlineOf put them in order as
 * the cap that closes both halves. One tolerance serves throughout, for corners on the plane and
 * for corners that count as the same. The outlines of a box do not all run the same way around as
 * seen from outside, so their order tells nothing about facing.
 */
#include "client/physics/ConvexRegion.h"

namespace {

// Points that came out of cuts agree about as well as this.
constexpr float Same = 0.0005f;

// The corners of a cut, in an order that goes around them.
ConvexRegion::Face OutlineOf(std::vector<Vector> points, const Vector& normal) {
    Vector middle;
    for (const Vector& point : points)
        middle += point / static_cast<float>(points.size());
    // The cross product fails with an axis nearly parallel to the normal, so x takes over from z
    // where the normal is steep.
    const Vector right = (std::fabs(normal.z) < 0.9f ? normal.Cross({0, 0, 1}) : normal.Cross({1, 0, 0})).Normalized();
    const Vector forward = normal.Cross(right);
    const auto angle = [&](const Vector& point) {
        return std::atan2(forward.Dot(point - middle), right.Dot(point - middle));
    };
    std::sort(points.begin(), points.end(), [&](const Vector& a, const Vector& b) { return angle(a) < angle(b); });
    const auto isSame = [](const Vector& a, const Vector& b) { return (a - b).LengthSquared() < Same * Same; };
    // Faces that share a corner each bring it; sorting has put such copies side by side.
    points.erase(std::unique(points.begin(), points.end(), isSame), points.end());
    return points;
}

}  // namespace

// The outputs must not be `face` itself, for they are cleared first. A face that lies in the plane
// goes to neither side.
void SplitFace(const std::vector<Vector>& face, const Plane& plane, std::vector<Vector>& front,
               std::vector<Vector>& behind) {
    front.clear();
    behind.clear();
    bool isInFront = false, isBehind = false;
    for (size_t i = 0; i < face.size(); i++) {
        const Vector& a = face[i];
        const Vector& b = face[(i + 1) % face.size()];
        const float atA = plane.Distance(a), atB = plane.Distance(b);
        if (atA >= -Same) front.push_back(a);
        if (atA <= Same) behind.push_back(a);
        isInFront |= atA > Same;
        isBehind |= atA < -Same;
        if ((atA > Same && atB < -Same) || (atA < -Same && atB > Same)) {
            // With distances 3 and -1 the crossing lies at 3/4 of the way. The ends are on
            // opposite sides, both beyond the tolerance, so the divisor cannot be zero.
            const Vector crossing = a + (b - a) * (atA / (atA - atB));
            front.push_back(crossing);
            behind.push_back(crossing);
        }
    }
    if (!isInFront) front.clear();
    if (!isBehind) behind.clear();
}

ConvexRegion::ConvexRegion(const BBox& box) {
    const auto corner = [&](int x, int y, int z) {
        return Vector{(x ? box.max : box.min).x, (y ? box.max : box.min).y, (z ? box.max : box.min).z};
    };
    for (int side = 0; side < 2; side++) {
        faces.push_back({corner(side, 0, 0), corner(side, 1, 0), corner(side, 1, 1), corner(side, 0, 1)});
        faces.push_back({corner(0, side, 0), corner(1, side, 0), corner(1, side, 1), corner(0, side, 1)});
        faces.push_back({corner(0, 0, side), corner(1, 0, side), corner(1, 1, side), corner(0, 1, side)});
    }
}

Vector ConvexRegion::Center() const {
    Vector sum;
    float count = 0;
    for (const Face& face : faces) {
        for (const Vector& point : face) {
            sum += point;
            count++;
        }
    }
    // A corner counts once for each face that it is on; an empty region gives zero.
    return count > 0 ? sum / count : sum;
}

float ConvexRegion::DepthBehind(const Plane& plane) const {
    // Corners at distances 2 and -3 give a depth of 3. If all are in front and the nearest is at
    // 2, it is -2; an empty region stays at -FLT_MAX.
    float depth = -FLT_MAX;
    for (const Face& face : faces) {
        for (const Vector& point : face)
            depth = std::max(depth, -plane.Distance(point));
    }
    return depth;
}

ConvexRegion ConvexRegion::Split(const Plane& plane) {
    ConvexRegion rest;
    std::vector<Face> kept;
    std::vector<Vector> cut;
    Face front, behind;
    for (const Face& face : faces) {
        SplitFace(face, plane, front, behind);
        // Points on the plane stand in both lists of a face that is cut, so one list is enough.
        for (const Vector& point : front.empty() ? behind : front) {
            if (std::fabs(plane.Distance(point)) <= Same) cut.push_back(point);
        }
        if (!front.empty()) kept.push_back(front);
        if (!behind.empty()) rest.faces.push_back(behind);
    }
    const Face cap = OutlineOf(std::move(cut), plane.normal);
    // Fewer than three corners enclose nothing, and with one side empty there are no two halves to
    // close.
    if (cap.size() >= 3 && !kept.empty() && !rest.faces.empty()) {
        kept.push_back(cap);
        rest.faces.push_back(cap);
    }
    faces = std::move(kept);
    return rest;
}
