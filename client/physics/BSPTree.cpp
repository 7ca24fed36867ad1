/*
 * Keeps a binary space partition as flat arrays of nodes and leaves, reads and writes it, and
 * answers what rays, points and spheres meet in it. Serialize has to fill the tree before it can
 * answer anything. Queries walk down from the root, follow one side of each plane in a loop and
 * recurse only where both sides matter. Leaves refer to polygons that belong to the caller, so
 * those must stay in place as long as the tree is used.
 */
#include "client/physics/BSPTree.h"

#include "core/PackFields.h"

namespace {

// Used only at the two ends of the whole ray; elsewhere the general Tolerance applies.
constexpr float RayTolerance = 0.1f;

// A child that is not negative is an index into nodes. A leaf is stored as the complement of its
// index, so leaf 0 is -1 and leaf 1 is -2. NoChild is neither and has to be tested before a leaf
// is looked up.
bool IsNode(int32_t child) {
    return child >= 0;
}

bool IsFinite(const Vector& v, float last) {
    // One test serves all four numbers, since an infinity or a NaN among them makes the sum
    // infinite or NaN as well.
    return std::isfinite(v.x + v.y + v.z + last);
}

bool UnpackBounds(PackCursor& cursor, Sphere& bounds) {
    return bounds.Serialize(cursor) && IsFinite(bounds.center, bounds.radius);
}

}  // namespace

// The stream.

bool BSPTree::Serialize(PackCursor& cursor, Kind treeKind, const PolygonArray& owned) {
    if (!cursor.IsUnPacking()) {
        // An empty tree writes nothing at all. Reading, in contrast, takes a missing root for a
        // failure.
        if (!IsEmpty()) PackChild(cursor, root);
        return true;
    }
    Destroy();
    // Has to be set before UnpackChild, which depends on it for what a leaf tag means and whether
    // bounds follow.
    kind = treeKind;
    polygons = owned.Data();
    root = UnpackChild(cursor, owned, 1);
    if (!IsEmpty()) return true;
    // A failure deep in the stream leaves nodes and leaves behind that no root leads to, so all
    // are dropped.
    Destroy();
    return false;
}

int32_t BSPTree::UnpackChild(PackCursor& cursor, const PolygonArray& owned, int level) {
    BSPTag tag{};
    // The limit on depth keeps a damaged stream from recursing until the stack runs out. The root
    // is level 1.
    if (level > MostLevels || !PackUInt32(cursor, tag)) return BSPNode::NoChild;
    // Only a Surface tree has real leaves. In other kinds this tag is read below as a node with a
    // plane and no children.
    if (tag == BSPTag::Leaf && kind == Kind::Surface)
        return UnpackLeaf(cursor, owned) ? ~static_cast<int32_t>(leaves.size() - 1) : BSPNode::NoChild;

    const auto index = static_cast<int32_t>(nodes.size());
    const bool hasPositive = tag == BSPTag::PositiveOnly || tag == BSPTag::Both;
    const bool hasNegative = tag == BSPTag::NegativeOnly || tag == BSPTag::Both;
    if (!hasPositive && !hasNegative && tag != BSPTag::None && tag != BSPTag::Leaf) return BSPNode::NoChild;
    // Filled as a local copy, because reading the children grows nodes and could move its
    // elements. It is written to its reserved place only once it is complete.
    BSPNode node;
    node.tag = tag;
    if (!node.plane.Serialize(cursor) || !IsFinite(node.plane.normal, node.plane.d)) return BSPNode::NoChild;
    nodes.push_back(node);  // its place is taken before those of its children
    // The tag says that this child exists, so NoChild can only mean that reading it failed, and
    // the failure is passed all the way up.
    if (hasPositive && (node.positive = UnpackChild(cursor, owned, level + 1)) == BSPNode::NoChild)
        return node.positive;
    if (hasNegative && (node.negative = UnpackChild(cursor, owned, level + 1)) == BSPNode::NoChild)
        return node.negative;
    // The bounds come after both children in the stream, and PackChild writes them in the same
    // place.
    if (kind == Kind::Surface && !UnpackBounds(cursor, node.bounds)) return BSPNode::NoChild;
    nodes[static_cast<size_t>(index)] = node;
    return index;
}

bool BSPTree::UnpackLeaf(PackCursor& cursor, const PolygonArray& owned) {
    BSPLeaf leaf;
    if (!PackUInt32(cursor, leaf.word) || !UnpackBounds(cursor, leaf.bounds)) return false;
    if (!PackCount(cursor, leaf.count, sizeof(uint16_t))) return false;
    // All leaves share one array, each owning a run of it. With 10 indices already there and a
    // count of 3, this leaf owns 10 to 12.
    leaf.first = static_cast<uint32_t>(leafPolygons.size());
    for (uint32_t i = 0; i < leaf.count; i++) {
        uint16_t index = 0;
        // The queries use these indices without a check, so one that is out of range must be
        // refused here.
        if (!PackUInt16(cursor, index) || index >= owned.Count()) return false;
        leafPolygons.push_back(index);
    }
    cursor.Align();
    // Added only when complete: UnpackChild takes the last leaf for the one just read.
    leaves.push_back(leaf);
    return true;
}

void BSPTree::PackChild(PackCursor& cursor, int32_t child) {
    // Callers must not pass NoChild, which would be taken for a leaf here.
    if (!IsNode(child)) {
        BSPTag tag = BSPTag::Leaf;
        BSPLeaf& leaf = leaves[static_cast<size_t>(~child)];
        PackFields(cursor, tag, leaf.word, leaf.bounds, leaf.count);
        cursor.Copy(leafPolygons.data() + leaf.first, leaf.count * sizeof(uint16_t));
        cursor.Align();
        return;
    }
    BSPNode& node = nodes[static_cast<size_t>(child)];
    PackFields(cursor, node.tag, node.plane);
    // Children are not marked in the stream except by the node's tag, so the tag has to agree with
    // which of them exist.
    if (node.positive != BSPNode::NoChild) PackChild(cursor, node.positive);
    if (node.negative != BSPNode::NoChild) PackChild(cursor, node.negative);
    if (kind == Kind::Surface) PackField(cursor, node.bounds);
}

const Sphere& BSPTree::Bounds() const {
    static const Sphere nothing;
    if (IsEmpty()) return nothing;
    // Only Surface trees read bounds from the stream; in a Cell tree the nodes keep their default
    // ones.
    return IsNode(root) ? nodes[static_cast<size_t>(root)].bounds : leaves[static_cast<size_t>(~root)].bounds;
}

// Rays and points.

struct BSPTree::RayWalk {
    const Ray& ray;
    // The whole ray as one vector, so places along it are fractions from 0 to 1.
    Vector way;
    float fraction = 1;
    Vector normal;
};

bool BSPTree::RayTest(const Ray& ray, float& fraction, Vector& normal) const {
    RayWalk walk{ray, ray.direction * ray.length, 1, {}};
    // The bounds test is lent the caller's fraction, which is overwritten just below. After a miss
    // it is therefore 1, and the normal is the default one.
    const bool hit = !IsEmpty() && Bounds().IntersectRay(ray, fraction) && RayFraction(root, walk, 0, 1, nullptr);
    fraction = walk.fraction;
    normal = walk.normal;
    return hit;
}

// Follows a piece of the ray, of which the plane `entry` is the near end, to the nearest solid leaf.
bool BSPTree::RayFraction(int32_t child, RayWalk& walk, float start, float end, const Plane* entry) const {
    while (IsNode(child)) {
        const BSPNode& node = nodes[static_cast<size_t>(child)];
        const float distance = node.plane.Distance(walk.ray.origin);
        const float approach = node.plane.normal.Dot(walk.way);
        // Distances from the plane at both ends of the piece. With distance 2, approach -4 and the
        // piece from 0 to 1, they are 2 and -2, and the crossing computed below is 0.5.
        const float from = distance + approach * start, to = distance + approach * end;
        // A ray may begin or end a little beyond a surface. Where planes have cut it there is no such doubt, or it
        // would slip through solid things along the cuts.
        const float fromReach = start == 0 ? RayTolerance : Tolerance, toReach = end == 1 ? RayTolerance : Tolerance;
        const bool isInFront = from >= -fromReach && to >= -toReach;
        // Who begins close to a wall and goes into it still meets it, so behind is only what lies there whole.
        const bool isBehind = std::max(from, to) <= Tolerance;
        if (isInFront && node.positive != BSPNode::NoChild) {
            child = node.positive;
        } else if (isBehind || (isInFront && from <= fromReach && to <= toReach)) {
            // Also taken by a piece that lies along the plane within reach when there is no
            // positive child, so a ray that skims a wall still finds what is behind it.
            child = node.negative;
        } else if (isInFront) {
            return false;  // there is nothing on that side
        } else {
            // Here the two distances lie on different sides of the plane, so approach is not 0.
            // The clamp keeps rounding from moving the crossing outside the piece.
            const float crossing = std::clamp(-distance / approach, start, end);
            const bool startsInFront = from > 0;
            // The nearer part goes first, so the first solid leaf found is the nearest. It keeps
            // its old entry plane; the farther part, followed by the loop, is entered through this
            // node's plane.
            if (RayFraction(startsInFront ? node.positive : node.negative, walk, start, crossing, entry)) return true;
            child = startsInFront ? node.negative : node.positive;
            start = crossing;
            entry = &node.plane;
        }
    }
    // A leaf whose word is 0 is empty space.
    if (child == BSPNode::NoChild || leaves[static_cast<size_t>(~child)].word == 0) return false;
    walk.fraction = start;
    // The normal is turned against the ray. A ray that starts inside something solid has crossed
    // no plane, so the normal stays as it was and the fraction is 0.
    if (entry) walk.normal = entry->normal.Dot(walk.way) > 0 ? -entry->normal : entry->normal;
    return true;
}

bool BSPTree::ContainsPoint(const Vector& point) const {
    bool isInFront = false;
    int32_t child = root;
    while (IsNode(child)) {
        const BSPNode& node = nodes[static_cast<size_t>(child)];
        isInFront = node.plane.Distance(point) >= 0;
        child = isInFront ? node.positive : node.negative;
    }
    // A Cell tree has no solid leaves: a point is inside when the last plane has it in front and
    // nothing follows there. An empty tree contains no point.
    if (child == BSPNode::NoChild) return kind == Kind::Cell && isInFront;
    return leaves[static_cast<size_t>(~child)].word != 0;
}

bool BSPTree::GatherPlanes(DynArray<Plane>& planes) const {
    // Follows the positive children only, so the planes are those that have the same region in
    // front. An empty tree adds none and still succeeds.
    for (int32_t child = root; IsNode(child); child = nodes[static_cast<size_t>(child)].positive) {
        if (!planes.Add(nodes[static_cast<size_t>(child)].plane)) return false;
    }
    return true;
}

bool BSPTree::ClipRayInterval(const Ray& ray, float& start, float& end) const {
    // Each plane of the same chain works on the interval left by the one before. After false,
    // start and end may already have been changed.
    for (int32_t child = root; IsNode(child); child = nodes[static_cast<size_t>(child)].positive) {
        if (!nodes[static_cast<size_t>(child)].plane.ClipRaySpan(ray, start, end)) return false;
    }
    return true;
}

// Spheres. Whatever a sphere touches lies in a leaf that it reaches into, so one that straddles a plane is followed to
// both sides.

namespace {

// 1 or -1 when the sphere has nothing to do with the plane's other side.
int SideOf(const Plane& plane, const Sphere& sphere, float& distance) {
    distance = plane.Distance(sphere.center);
    // Made smaller by Tolerance, so a sphere that merely touches the plane counts as being on one
    // side and is not followed to both.
    const float reach = sphere.radius - Tolerance;
    return distance >= reach ? 1 : distance <= -reach ? -1 : 0;
}

}  // namespace

// Stops at the first polygon for which visit returns true. A visit that returns false sees them
// all, and may see one twice when several leaves list it.
template <class Visit>
bool BSPTree::AnyLeaf(int32_t child, const Sphere& sphere, Visit&& visit) const {
    while (IsNode(child)) {
        const BSPNode& node = nodes[static_cast<size_t>(child)];
        if (!node.bounds.IntersectsSphere(sphere)) return false;
        float distance;
        const int side = SideOf(node.plane, sphere, distance);
        if (side == 0 && AnyLeaf(node.positive, sphere, visit)) return true;
        // A straddling sphere has side 0 and has been down the positive side already, so this
        // leads it to the negative one.
        child = side > 0 ? node.positive : node.negative;
    }
    if (child == BSPNode::NoChild) return false;
    const BSPLeaf& leaf = leaves[static_cast<size_t>(~child)];
    for (uint32_t i = 0; i < leaf.count; i++) {
        if (visit(polygons[leafPolygons[leaf.first + i]])) return true;
    }
    return false;
}

bool BSPTree::FindHitPolygon(const Sphere& sphere, const Vector& movement, const Polygon*& touched) const {
    return AnyLeaf(root, sphere, [&](const Polygon& polygon) {
        const bool isFaced = polygon.HitByMovingSphere(sphere, movement, touched);
        // touched is this polygon when the sphere reaches it, even if it does not face the
        // movement. Only a centre behind the plane or an untouched polygon leaves the decision to
        // isFaced alone.
        if (touched != &polygon || polygon.plane.Distance(sphere.center) < 0) return isFaced;
        // Past its edge it is met by whoever comes nearer to the edge, whichever way it faces.
        return polygon.DirectionTo(sphere.center - movement).Dot(movement) < -Tolerance * movement.Length();
    });
}

bool BSPTree::SettleOnWalkable(Sphere& sphere, const Vector& movement, const Vector& up, float slopeLimit,
                               float& remaining, const Polygon*& polygon) const {
    // Kept apart because SettleSphere is also given remaining to change; every polygon is tried
    // with the same starting value.
    const float part = remaining;
    bool hasSettled = false;
    // What lies right below comes first: beside it, the rim of a slope would lift the body too high.
    for (const bool isBesides : {false, true}) {
        // The visit returns false so that all polygons are tried, and the last one that settles
        // the sphere is reported. AnyLeaf refers to this same sphere, so once moved, it is tested
        // at its new place.
        AnyLeaf(root, sphere, [&](const Polygon& each) {
            if (each.WalkableTouches(sphere, up, slopeLimit) &&
                (isBesides || each.SphereOverAlong({sphere.center, 0}, up)) &&
                each.SettleSphere(sphere, movement, part, remaining)) {
                polygon = &each;
                hasSettled = true;
            }
            return false;
        });
    }
    return hasSettled;
}

bool BSPTree::TouchesWalkable(const Sphere& sphere, const Vector& up, float slopeLimit) const {
    return AnyLeaf(root, sphere, [&](const Polygon& polygon) {
        return polygon.WalkableTouches(sphere, up, slopeLimit) && polygon.SphereOverAlongHalf(sphere, up);
    });
}

bool BSPTree::TouchesSolid(const Sphere& sphere, bool asksCenter) const {
    const Polygon* polygon;
    return FindTouchedPolygon(sphere, asksCenter, polygon);
}

// True with a null polygon means that the centre is in something solid though no polygon was
// touched.
bool BSPTree::FindTouchedPolygon(const Sphere& sphere, bool asksCenter, const Polygon*& polygon) const {
    polygon = nullptr;
    return FindTouchedPolygon(root, sphere, asksCenter, polygon);
}

bool BSPTree::FindTouchedPolygon(int32_t child, const Sphere& sphere, bool asksCenter, const Polygon*& polygon) const {
    // Remembers a solid centre while the search goes on, since a polygon on another side is the
    // better answer.
    bool isInSolid = false;
    while (IsNode(child)) {
        const BSPNode& node = nodes[static_cast<size_t>(child)];
        if (!node.bounds.IntersectsSphere(sphere)) return isInSolid;
        float distance;
        const int side = SideOf(node.plane, sphere, distance);
        const bool isInFront = distance >= 0;
        if (side == 0) {
            // The centre's own side first; on the other, it cannot be in anything.
            isInSolid |= FindTouchedPolygon(isInFront ? node.positive : node.negative, sphere, asksCenter, polygon);
            // Only a polygon ends the search. A true result without one merely says that the
            // centre is in something solid.
            if (polygon) return true;
            asksCenter = false;
            child = isInFront ? node.negative : node.positive;
        } else {
            child = isInFront ? node.positive : node.negative;
        }
    }
    if (child == BSPNode::NoChild) return isInSolid;
    const BSPLeaf& leaf = leaves[static_cast<size_t>(~child)];
    for (uint32_t i = 0; i < leaf.count; i++) {
        const Polygon& each = polygons[leafPolygons[leaf.first + i]];
        if (!each.SphereTouches(sphere)) continue;
        polygon = &each;
        return true;
    }
    // The centre counts as inside only if it led to this leaf, and the leaf is solid and lists at
    // least one polygon.
    return isInSolid || (asksCenter && leaf.word != 0 && leaf.count != 0);
}
