#include "client/physics/TreeMaker.h"

#include "client/physics/ConvexRegion.h"
#include "client/physics/Enclosure.h"

namespace {

// How far behind an open surface space is solid. Others may come as near to it from behind.
constexpr float Backing = 0.02f;
// How far that reaches past the surface's edges: where a wall meets a floor, nothing passes between the two.
constexpr float Overlap = 0.005f;
// Polygons are told apart by planes along the axes until so few are left together, and then by their own.
constexpr size_t Few = 16;
constexpr size_t MostInLeaf = 8;
// No sound mesh gets near this; one that does is not parted any further.
constexpr int MostPartings = BSPTree::MostLevels / 2;
constexpr float OnPlane = 0.001f;
constexpr uint32_t MostInTree = 0xFFFF;  // leaves name them by 16 bits
// From here on, numbers are too coarse to tell the two sides of a surface apart.
constexpr float Farthest = 10000;

// The part of a polygon that lies in one region.
struct Fragment {
    uint16_t polygon;
    std::vector<Vector> points;
};
using Fragments = std::vector<Fragment>;

Plane AcrossAxis(int axis, float place) {
    Plane plane;
    plane.normal[axis] = 1;
    plane.d = -place;
    return plane;
}

}  // namespace

// Space is parted by planes until no polygon is left inside of a region. Each polygon has then become a piece of a
// plane, and is kept by the leaves behind it: whoever touches it reaches to both sides of that plane.
class TreeBuilder {
public:
    TreeBuilder(const PolygonArray& surfaces, BSPTree& target) : polygons(surfaces), tree(target) {
        tree.Destroy();
        tree.polygons = polygons.Data();
    }

    bool MakeSurfaces() {
        if (!CanBeNamedAndRead()) return false;
        Fragments all = AllFragments();
        if (all.empty()) return true;
        BBox box;
        for (const Fragment& fragment : all) {
            for (const Vector& point : fragment.points)
                box.AddPoint(point);
        }
        const Vector margin{1, 1, 1};
        const Enclosure solids(polygons);
        enclosure = &solids;
        tree.kind = BSPTree::Kind::Surface;
        tree.root = Part(ConvexRegion({box.min - margin, box.max + margin}), std::move(all), {}, 0);
        for (size_t i = 0; i < tree.nodes.size(); i++)
            tree.nodes[i].bounds = BoundsOf(nodePoints[i]);
        for (size_t i = 0; i < tree.leaves.size(); i++)
            tree.leaves[i].bounds = BoundsOf(leafPoints[i]);
        return IsReadable();
    }

    bool MakeCell() {
        if (!CanBeNamedAndRead()) return false;
        tree.kind = BSPTree::Kind::Cell;
        tree.root = PartCell(AllFragments());
        return IsReadable();
    }

private:
    using Range = std::pair<size_t, size_t>;  // of `points`

    bool CanBeNamedAndRead() const {
        return polygons.Count() <= MostInTree &&
               std::all_of(polygons.begin(), polygons.end(), [](const Polygon& polygon) {
                   return std::all_of(polygon.Corners().begin(), polygon.Corners().end(), [](const Vector& corner) {
                       return std::fabs(corner.x) < Farthest && std::fabs(corner.y) < Farthest &&
                              std::fabs(corner.z) < Farthest;
                   });
               });
    }
    bool IsReadable() const {
        if (LevelsBelow(tree.root) <= BSPTree::MostLevels) return true;
        tree.Destroy();
        return false;
    }
    int LevelsBelow(int32_t child) const {
        if (child < 0) return child != BSPNode::NoChild;
        const BSPNode& node = tree.nodes[static_cast<size_t>(child)];
        return 1 + std::max(LevelsBelow(node.positive), LevelsBelow(node.negative));
    }

    Fragments AllFragments() const {
        Fragments all;
        for (uint32_t i = 0; i < polygons.Count(); i++) {
            if (polygons[i].plane.normal != Vector::Zero)
                all.push_back({static_cast<uint16_t>(i), polygons[i].Corners()});
        }
        return all;
    }

    // Polygons that lie on the plane come into `onFront` or `onBack`, by the side that they face.
    struct Sides {
        Fragments front, back, onFront, onBack;
    };
    Sides Split(Fragments&& fragments, const Plane& plane, int splitter = -1) const {
        Sides sides;
        std::vector<Vector> front, behind;
        for (Fragment& fragment : fragments) {
            const bool isOn = fragment.polygon == splitter ||
                              std::all_of(fragment.points.begin(), fragment.points.end(), [&](const Vector& point) {
                                  return std::fabs(plane.Distance(point)) < OnPlane;
                              });
            if (isOn) {
                const bool facesFront = polygons[fragment.polygon].plane.normal.Dot(plane.normal) > 0;
                (facesFront ? sides.onFront : sides.onBack).push_back(std::move(fragment));
                continue;
            }
            SplitFace(fragment.points, plane, front, behind);
            if (front.size() >= 3) sides.front.push_back({fragment.polygon, front});
            if (behind.size() >= 3) sides.back.push_back({fragment.polygon, behind});
        }
        return sides;
    }

    size_t AddNode(const Plane& plane) {
        tree.nodes.emplace_back().plane = plane;
        nodePoints.emplace_back(points.size(), 0);
        return tree.nodes.size() - 1;
    }
    int32_t FinishNode(size_t node, int32_t positive, int32_t negative) {
        if (positive < 0 && negative < 0 && JoinLastLeaves()) {
            tree.nodes.pop_back();
            nodePoints.pop_back();
            return ~static_cast<int32_t>(tree.leaves.size() - 1);
        }
        tree.nodes[node].positive = positive;
        tree.nodes[node].negative = negative;
        tree.nodes[node].tag = BSPTag::Both;
        nodePoints[node].second = points.size();
        return static_cast<int32_t>(node);
    }

    // A plane is not needed between leaves that are alike.
    bool JoinLastLeaves() {
        BSPLeaf& leaf = tree.leaves[tree.leaves.size() - 2];
        if (leaf.word != tree.leaves.back().word) return false;
        const auto first = tree.leafPolygons.begin() + leaf.first;
        std::vector<uint16_t> both(first, tree.leafPolygons.end());
        std::sort(both.begin(), both.end());
        both.erase(std::unique(both.begin(), both.end()), both.end());
        if (both.size() > MostInLeaf) return false;
        tree.leafPolygons.resize(leaf.first);
        tree.leafPolygons.insert(tree.leafPolygons.end(), both.begin(), both.end());
        leaf.count = static_cast<uint32_t>(both.size());
        tree.leaves.pop_back();
        leafPoints[leafPoints.size() - 2].second = leafPoints.back().second;
        leafPoints.pop_back();
        return true;
    }

    int32_t AddLeaf(bool isSolid, const Fragments& backs, const ConvexRegion& region) {
        BSPLeaf leaf;
        leaf.word = isSolid;
        leaf.first = static_cast<uint32_t>(tree.leafPolygons.size());
        const size_t firstPoint = points.size();
        for (const Fragment& fragment : backs) {
            const auto first = tree.leafPolygons.begin() + leaf.first;
            if (std::find(first, tree.leafPolygons.end(), fragment.polygon) == tree.leafPolygons.end())
                tree.leafPolygons.push_back(fragment.polygon);
            points.insert(points.end(), fragment.points.begin(), fragment.points.end());
        }
        if (isSolid) {
            for (const ConvexRegion::Face& face : region.Faces())
                points.insert(points.end(), face.begin(), face.end());
        }
        leaf.count = static_cast<uint32_t>(tree.leafPolygons.size()) - leaf.first;
        tree.leaves.push_back(leaf);
        leafPoints.emplace_back(firstPoint, points.size());
        return ~static_cast<int32_t>(tree.leaves.size() - 1);
    }

    // `inside` lies within the region; `backs` are on its border and face away.
    int32_t Part(ConvexRegion region, Fragments inside, Fragments backs, int level) {
        if (level > MostPartings) {
            std::move(inside.begin(), inside.end(), std::back_inserter(backs));
            return AddLeaf(false, backs, region);
        }
        Plane plane;
        int splitter = -1;
        const bool isOpen = !inside.empty();
        if (inside.size() + backs.size() <= (isOpen ? Few : MostInLeaf) || !FindAxisPlane(inside, backs, plane)) {
            if (!isOpen) return Close(std::move(region), std::move(backs), level);
            splitter = FindSplitter(inside);
            plane = polygons[static_cast<uint32_t>(splitter)].plane;
        }
        const size_t node = AddNode(plane);
        ConvexRegion behind = region.Split(plane);
        Sides in = Split(std::move(inside), plane, splitter);
        Sides border = Split(std::move(backs), plane);
        // What lies on the plane is kept by the side that it turns its back on.
        for (Fragments* each : {&in.onBack, &border.onBack})
            std::move(each->begin(), each->end(), std::back_inserter(border.front));
        for (Fragments* each : {&in.onFront, &border.onFront})
            std::move(each->begin(), each->end(), std::back_inserter(border.back));
        const int32_t positive = Part(std::move(region), std::move(in.front), std::move(border.front), level + 1);
        const int32_t negative = Part(std::move(behind), std::move(in.back), std::move(border.back), level + 1);
        return FinishNode(node, positive, negative);
    }

    // A region without polygons inside.
    int32_t Close(ConvexRegion region, Fragments backs, int level) {
        uint16_t nearest = 0;
        if (!region.IsEmpty() && enclosure->Contains(region.Center(), nearest)) {
            // Solid leaves need a polygon to be noticed.
            if (backs.empty()) backs.push_back({nearest, {}});
            return AddLeaf(true, backs, region);
        }
        if (backs.empty()) return AddLeaf(false, backs, region);
        return BackUp(std::move(region), std::move(backs), level);
    }

    // Parts a thin solid piece behind the first polygon from the rest of the region.
    int32_t BackUp(ConvexRegion region, Fragments backs, int level) {
        const Fragment front = backs.front();
        const Vector& normal = polygons[front.polygon].plane.normal;
        std::vector<Plane> sides;
        for (size_t i = 0; i < front.points.size(); i++) {
            const Vector& a = front.points[i];
            const Vector edge = front.points[(i + 1) % front.points.size()] - a;
            if (edge.LengthSquared() < OnPlane * OnPlane) continue;
            const Vector inward = normal.Cross(edge).Normalized();
            sides.emplace_back().SetFromNormalAndPoint(inward, a - inward * Overlap);
        }
        sides.emplace_back().SetFromNormalAndPoint(normal, front.points[0] - normal * Backing);

        std::vector<size_t> open;  // nodes, each in front of the one before, and what lies behind their planes
        std::vector<std::pair<ConvexRegion, Fragments>> rests;
        for (const Plane& side : sides) {
            if (region.DepthBehind(side) < 0.01f) continue;
            open.push_back(AddNode(side));
            ConvexRegion rest = region.Split(side);
            Sides parts = Split(std::move(backs), side);
            backs = std::move(parts.front);
            rests.emplace_back(std::move(rest), std::move(parts.back));
        }
        if (backs.empty()) backs.push_back(front);
        int32_t child = AddLeaf(true, backs, region);
        while (!open.empty()) {
            const int32_t behind = Part(std::move(rests.back().first), {}, std::move(rests.back().second),
                                        level + static_cast<int>(open.size()));
            child = FinishNode(open.back(), child, behind);
            open.pop_back();
            rests.pop_back();
        }
        return child;
    }

    // Across one of the axes, where it parts many polygons best: the chance that a body or a ray meets a side grows
    // with its surface.
    bool FindAxisPlane(const Fragments& inside, const Fragments& backs, Plane& best) const {
        const size_t count = inside.size() + backs.size();
        std::vector<BBox> boxes;
        BBox all;
        for (const Fragments* list : {&inside, &backs}) {
            for (const Fragment& fragment : *list) {
                BBox& box = boxes.emplace_back();
                for (const Vector& point : fragment.points)
                    box.AddPoint(point);
                box.AddTo(all);
            }
        }
        const auto surface = [](const Vector& size) { return size.x * size.y + size.y * size.z + size.z * size.x; };
        float bestCost = static_cast<float>(count) * surface(all.max - all.min) * 0.95f;
        bool isFound = false;
        for (int axis = 0; axis < 3; axis++) {
            constexpr int Places = 12;
            for (int i = 1; i < Places; i++) {
                // At the border of a polygon, so that it is not cut.
                const BBox& at = boxes[boxes.size() * static_cast<size_t>(i) / Places];
                for (const float place : {at.min[axis], at.max[axis]}) {
                    if (place < all.min[axis] + OnPlane || place > all.max[axis] - OnPlane) continue;
                    size_t below = 0, above = 0;
                    for (const BBox& box : boxes) {
                        below += box.min[axis] < place + OnPlane;
                        above += box.max[axis] > place + OnPlane;
                    }
                    Vector low = all.max - all.min, high = low;
                    low[axis] = place - all.min[axis];
                    high[axis] = all.max[axis] - place;
                    const float cost =
                        static_cast<float>(below) * surface(low) + static_cast<float>(above) * surface(high);
                    if (cost >= bestCost || below == count || above == count) continue;
                    bestCost = cost;
                    best = AcrossAxis(axis, place);
                    isFound = true;
                }
            }
        }
        return isFound;
    }

    // The polygon whose plane cuts the fewest others.
    int FindSplitter(const Fragments& inside) const {
        int best = inside.front().polygon;
        size_t fewest = SIZE_MAX;
        for (const Fragment& candidate : inside) {
            const Plane& plane = polygons[candidate.polygon].plane;
            size_t cut = 0;
            for (const Fragment& other : inside) {
                bool isInFront = false, isBehind = false;
                for (const Vector& point : other.points) {
                    isInFront |= plane.Distance(point) > OnPlane;
                    isBehind |= plane.Distance(point) < -OnPlane;
                }
                cut += isInFront && isBehind;
            }
            if (cut >= fewest) continue;
            fewest = cut;
            best = candidate.polygon;
        }
        return best;
    }

    // In front of a last plane lies the room, behind it what is outside. Planes that have everything in front come
    // first: those of a convex room need no others.
    int32_t PartCell(Fragments shell) {
        if (shell.empty()) return BSPNode::NoChild;
        const auto behind = [&](const Fragment& candidate) {
            const Plane& plane = polygons[candidate.polygon].plane;
            return std::count_if(shell.begin(), shell.end(), [&](const Fragment& other) {
                return std::any_of(other.points.begin(), other.points.end(),
                                   [&](const Vector& point) { return plane.Distance(point) < -OnPlane; });
            });
        };
        const Fragment* splitter = &shell.front();
        auto fewest = behind(*splitter);
        for (const Fragment& candidate : shell) {
            const auto count = behind(candidate);
            if (count >= fewest) continue;
            fewest = count;
            splitter = &candidate;
        }
        const int polygon = splitter->polygon;
        const Plane& plane = polygons[static_cast<uint32_t>(polygon)].plane;
        const auto node = static_cast<int32_t>(tree.nodes.size());
        tree.nodes.emplace_back().plane = plane;
        Sides sides = Split(std::move(shell), plane, polygon);
        const int32_t positive = PartCell(std::move(sides.front));
        const int32_t negative = PartCell(std::move(sides.back));
        BSPNode& made = tree.nodes[static_cast<size_t>(node)];
        made.positive = positive;
        made.negative = negative;
        const bool hasPositive = positive != BSPNode::NoChild, hasNegative = negative != BSPNode::NoChild;
        made.tag = hasPositive ? (hasNegative ? BSPTag::Both : BSPTag::PositiveOnly)
                               : (hasNegative ? BSPTag::NegativeOnly : BSPTag::None);
        return node;
    }

    Sphere BoundsOf(const Range& range) const {
        BBox box;
        for (size_t i = range.first; i < range.second; i++)
            box.AddPoint(points[i]);
        if (box.IsEmpty()) return {};
        Sphere sphere{box.GetCenter(), 0};
        for (size_t i = range.first; i < range.second; i++)
            sphere.radius = std::max(sphere.radius, (points[i] - sphere.center).LengthSquared());
        sphere.radius = std::sqrt(sphere.radius) + Tolerance;
        return sphere;
    }

    const PolygonArray& polygons;
    BSPTree& tree;
    const Enclosure* enclosure = nullptr;
    // Of everything in the leaves, in their order, for the bounds of what lies above them.
    std::vector<Vector> points;
    std::vector<Range> nodePoints;
    std::vector<Range> leafPoints;
};

bool MakeSurfaceTree(const PolygonArray& polygons, BSPTree& tree) {
    return TreeBuilder(polygons, tree).MakeSurfaces();
}

bool MakeCellTree(const PolygonArray& shell, BSPTree& tree) {
    return TreeBuilder(shell, tree).MakeCell();
}
