#include "core/math/BBox.h"

#include "core/math/Cylinder.h"
#include "core/math/SightQuery.h"
#include "core/math/VertexListPolygon.h"

void BBox::FromCylinders(std::span<const Cylinder> cylinders) {
    if (!cylinders.data()) return;
    Reset();
    for (const Cylinder& cylinder : cylinders)
        cylinder.GetBox().AddTo(*this);
}

void BBox::FromSpheres(std::span<const Sphere> spheres) {
    if (!spheres.data()) return;
    Reset();
    for (const auto& [center, radius] : spheres) {
        const Vector reach{radius, radius, radius};
        BBox{center - reach, center + reach}.AddTo(*this);
    }
}

void BBox::SetFromTransformedBox(const BBox& box, const Position& from, const Position& to) {
    Vector corners[8];
    box.GetCorners(corners);
    const bool isEmpty = box.IsEmpty();
    Reset();
    if (isEmpty) return;
    for (const Vector& corner : corners)
        AddPoint(to.LocalToGlobal(from, corner));
}

void BBox::Scale(const Vector& factors) {
    if (IsEmpty()) return;
    const Vector center = GetCenter();
    min = center + (min - center).ScaledBy(factors);
    max = center + (max - center).ScaledBy(factors);
}

float BBox::GetRadius() const {
    const Vector half = GetHalfSize();
    return std::max({std::fabs(half.x), std::fabs(half.y), std::fabs(half.z)});
}

void BBox::GetCorners(Vector (&corners)[8]) const {
    for (int i = 0; i < 8; i++)
        corners[i] = GetCorner(i);
}

Plane BBox::GetFacePlane(int index) const {
    static constexpr Plane Faces[] = {{{-1, 0, 0}}, {{1, 0, 0}}, {{0, -1, 0}}, {{0, 1, 0}}, {{0, 0, 1}}, {{0, 0, -1}}};
    Plane face = Faces[index];
    face.d = -face.normal.Dot(index == 1 || index == 3 || index == 4 ? max : min);
    return face;
}

bool BBox::ContainsPoint(const Vector& point) const {
    return min.x <= point.x && point.x <= max.x && min.y <= point.y && point.y <= max.y && min.z <= point.z &&
           point.z <= max.z;
}

Vector BBox::ClampPoint(const Vector& point) const {
    const auto clamp = [](float value, float low, float high) { return std::max(low, std::min(value, high)); };
    return {clamp(point.x, min.x, max.x), clamp(point.y, min.y, max.y), clamp(point.z, min.z, max.z)};
}

bool BBox::Overlaps(const BBox& other, float tolerance) const {
    if (IsEmpty() || other.IsEmpty()) return false;
    const Vector reach = GetHalfSize(), otherReach = other.GetHalfSize();
    const Vector apart = GetCenter() - other.GetCenter();
    for (int axis = 0; axis < 3; axis++) {
        if (reach[axis] + otherReach[axis] < std::fabs(apart[axis]) + tolerance) return false;
    }
    return true;
}

bool BBox::IntersectsSphere(const Sphere& sphere) const {
    return !IsEmpty() && sphere.radius * sphere.radius >= (sphere.center - ClampPoint(sphere.center)).LengthSquared();
}

bool BBox::IntersectsCylinder(const Cylinder& cylinder) const {
    const float halfHeight = cylinder.height * 0.5f;
    if (IsEmpty() ||
        std::fabs(halfHeight) + GetHalfSize().z < std::fabs(GetCenter().z - (cylinder.base.z + halfHeight))) {
        return false;
    }
    const Vector aside = cylinder.base - ClampPoint(cylinder.base);
    return cylinder.radius * cylinder.radius >= aside.HorizontalLengthSquared();
}

bool BBox::PlaneSection(const Plane& plane, VertexListPolygon& polygon) const {
    if (!plane.IsValid() || IsEmpty()) return false;
    polygon.vertices.Clear();

    // The box's outline as it is seen along the axis that the plane faces most, laid on the plane...
    const Vector steep{std::fabs(plane.normal.x), std::fabs(plane.normal.y), std::fabs(plane.normal.z)};
    const int axis = steep.x >= steep.y && steep.x >= steep.z ? 0 : steep.y > steep.z ? 1 : 2;
    if (steep[axis] < Tolerance) return false;
    const int across = (axis + 1) % 3, along = (axis + 2) % 3;
    VertexListPolygon quad, above;
    for (int i = 0; i < 4; i++) {
        const int corner = plane.normal[axis] > 0 ? i : 3 - i;
        Vector vertex;
        vertex[across] = (corner == 1 || corner == 2 ? max : min)[across];
        vertex[along] = (corner >= 2 ? max : min)[along];
        vertex[axis] = -(plane.normal[across] * vertex[across] + plane.normal[along] * vertex[along] + plane.d) /
                       plane.normal[axis];
        if (!quad.vertices.Add(vertex)) return false;
    }
    // ... and cut off above and below the box.
    Plane floor, ceiling;
    floor.normal[axis] = 1;
    floor.d = -min[axis];
    ceiling.normal[axis] = -1;
    ceiling.d = max[axis];
    // A section that lies in a face belongs to the box.
    const auto keepFront = [](const Plane& face, const VertexListPolygon& whole, VertexListPolygon& front) {
        if (whole.AllOnPlane(face, Tolerance)) {
            return !whole.IsSmallerThan(Tolerance) && front.vertices.Assign(whole.vertices);
        }
        VertexListPolygon back;
        Ray cut;
        return face.SplitPolygon(whole, front, back, cut, 0) && front.Count() >= 3;
    };
    return keepFront(floor, quad, above) && keepFront(ceiling, above, polygon);
}

// Edges and faces are seen when all their corners are. Corners are named as in GetCorner.
void BBox::AddSightRays(const SightQuery& query) const {
    if (IsEmpty()) return;
    const Position& eye = query.viewer;
    const auto addRay = [&](const Vector& point) { (void)query.rays.Add(eye.RayTo(query.target, point)); };
    if (query.level <= 1) return addRay(GetCenter());

    const Vector viewer = query.target.LocalToLocal(eye, Vector::Zero);
    const Vector outside = viewer - ClampPoint(viewer);
    if (outside.IsNearZero()) {
        (void)query.rays.Add(eye.RayTo(eye, Vector::Zero));
        return;
    }

    Vector corners[8];
    GetCorners(corners);
    bool isSeen[8];
    for (int i = 0; i < 8; i++) {
        const auto faces = [&](float beyond, bool isMax) { return isMax ? beyond > Tolerance : beyond < -Tolerance; };
        isSeen[i] = faces(outside.x, i & 1) || faces(outside.y, i & 4) || faces(outside.z, i & 2);
    }
    addRay(GetCenter());
    for (const int corner : {0, 2, 4, 6, 1, 3, 5, 7}) {
        if (isSeen[corner]) addRay(corners[corner]);
    }
    if (query.level == 2) return;

    // Along z, y and x.
    static constexpr uint8_t Edges[12][2] = {{0, 2}, {4, 6}, {1, 3}, {5, 7}, {0, 4}, {2, 6},
                                             {1, 5}, {3, 7}, {0, 1}, {2, 3}, {4, 5}, {6, 7}};
    for (const auto& [a, b] : Edges) {
        if (isSeen[a] && isSeen[b]) addRay((corners[a] + corners[b]) * 0.5f);
    }
    // Opposite corners of -x, x, -y, y, -z, z, and then the other two.
    static constexpr uint8_t Faces[6][4] = {{0, 6, 2, 4}, {1, 7, 3, 5}, {0, 3, 1, 2},
                                            {4, 7, 5, 6}, {0, 5, 1, 4}, {2, 7, 3, 6}};
    for (const auto& [a, b, c, d] : Faces) {
        if (isSeen[a] && isSeen[b] && isSeen[c] && isSeen[d]) addRay((corners[a] + corners[b]) * 0.5f);
    }
}
