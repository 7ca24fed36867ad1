#pragma once

// What stops things, for a mesh or a room: a tree of planes that part space, down to leaves that hold polygons.
//
// There are two kinds. A Surface tree knows every polygon that a body can touch, in each leaf that it reaches into, and
// which leaves are solid. A Cell tree has planes alone and parts the inside of a room from the outside; those of a
// convex room are a chain, each in front of the one before.
//
// Nodes lie in one array, in the order in which they are packed. Polygons belong to the tree's owner, who keeps them in
// place as long as the tree is used. Everything here is in the tree's own axes; the answers to a moving body, at the
// end of the class, carry them to and fro.

#include <vector>

#include "client/physics/StepResult.h"
#include "core/math/Polygon.h"

class SpherePath;
class Transition;
struct ContactValues;

// How nodes are marked in packed trees: by the children that follow.
enum class BSPTag : uint32_t {
    PositiveOnly = 0x42502D2D,
    NegativeOnly = 0x422D2D4E,
    Both = 0x42502D4E,
    None = 0x4250464C,
    Leaf = 0x4C454146,
};

struct BSPNode {
    static constexpr int32_t NoChild = INT32_MIN;

    Plane plane;
    // An index among the nodes, or, below zero, the complement of one among the leaves.
    int32_t positive = NoChild;
    int32_t negative = NoChild;
    BSPTag tag = BSPTag::None;
    Sphere bounds;  // of all that lies below
};

struct BSPLeaf {
    uint32_t word = 0;   // solid when it is not 0; bodies notice that only where there are polygons too
    uint32_t first = 0;  // of its polygons
    uint32_t count = 0;
    Sphere bounds;
};

class BSPTree {
public:
    enum class Kind { Surface = 1, Cell = 2 };
    static constexpr int MostLevels = 1000;

    bool IsEmpty() const { return root == BSPNode::NoChild; }
    void Destroy() { *this = BSPTree(); }
    // The root with its tag, without a count before it. A packed tree that is damaged, or that names polygons which are
    // not there, is refused, and the tree is empty then.
    [[nodiscard]] bool Serialize(PackCursor& cursor, Kind treeKind, const PolygonArray& polygons);
    const Sphere& Bounds() const;
    uint32_t NodeCount() const { return static_cast<uint32_t>(nodes.size() + leaves.size()); }

    // The part of the ray's length before something solid, and the normal there: zero for a ray that begins inside. A
    // ray may begin or end up to 10 cm beyond a surface without meeting it.
    bool RayTest(const Ray& ray, float& fraction, Vector& normal) const;
    // In something solid; in the room of a Cell tree.
    bool ContainsPoint(const Vector& point) const;
    // The planes that bound a convex room.
    bool GatherPlanes(DynArray<Plane>& planes) const;
    // Cuts off what lies outside of a convex room; false when nothing is left. Both ends are parts of the ray's length.
    bool ClipRayInterval(const Ray& ray, float& start, float& end) const;

    // The first polygon that the sphere moves against. One that is merely touched is told in `touched` too.
    bool FindHitPolygon(const Sphere& sphere, const Vector& movement, const Polygon*& touched) const;
    // Whether the sphere touches a polygon, or, when that is asked, has its centre in something solid.
    bool TouchesSolid(const Sphere& sphere, bool asksCenter) const;
    // The same, with the polygon; it stays null when only the centre is in something.
    bool FindTouchedPolygon(const Sphere& sphere, bool asksCenter, const Polygon*& polygon) const;
    // Takes a sphere that came down too far back along its way, until it lies on everything walkable below it.
    bool SettleOnWalkable(Sphere& sphere, const Vector& movement, const Vector& up, float slopeLimit, float& remaining,
                          const Polygon*& polygon) const;
    bool TouchesWalkable(const Sphere& sphere, const Vector& up, float slopeLimit) const;

    // The answer to one step of a body, or to its placement. The tree stands where the path's local spheres were taken
    // to (SpherePath::UpdateGlobalSpheres).
    StepResult CollisionSphereTest(Transition& transition, const ContactValues& values) const;
    StepResult PushOutForPlacement(Transition& transition) const;

private:
    friend class TreeBuilder;

    int32_t UnpackChild(PackCursor& cursor, const PolygonArray& polygons, int level);
    bool UnpackLeaf(PackCursor& cursor, const PolygonArray& polygons);
    void PackChild(PackCursor& cursor, int32_t child);

    template <class Visit>
    bool AnyLeaf(int32_t child, const Sphere& sphere, Visit&& visit) const;
    bool FindTouchedPolygon(int32_t child, const Sphere& sphere, bool asksCenter, const Polygon*& polygon) const;
    struct RayWalk;
    bool RayFraction(int32_t child, RayWalk& walk, float start, float end, const Plane* entry) const;

    StepResult SettleAlong(Transition& transition, const Vector& movement, const ContactValues& values) const;
    StepResult SlideAgainstPolygon(Transition& transition, int sphere, const Polygon& polygon) const;
    bool BisectToContact(Sphere& sphere, const Vector& start, const Polygon*& polygon) const;

    Kind kind = Kind::Surface;
    int32_t root = BSPNode::NoChild;
    std::vector<BSPNode> nodes;
    std::vector<BSPLeaf> leaves;
    std::vector<uint16_t> leafPolygons;
    const Polygon* polygons = nullptr;
};
