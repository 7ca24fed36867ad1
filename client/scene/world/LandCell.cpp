/*
 * Answers for one square of ground: which triangle lies under a point, what a moving body meets,
 * and what a ray hits. Points are measured from the middle of the cell, in the axes of its block,
 * and turned into squares to find the right pair of triangles. Movement tests one triangle under
 * the body, while rays go through the whole list and shorten the query's scale with each nearer
 * hit. Water, surfaces and the count of moving objects are left to the owning block, which may be
 * gone while the cell is still held.
 */
#include "client/scene/world/LandCell.h"

#include <algorithm>

#include "client/physics/Transition.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"

namespace {

// The ground faces up.
constexpr bool Winding = false;

// A square is cut from south-west to north-east, or from south-east to north-west.
bool IsInLower(const Polygon& lower, float east, float north, float slack) {
    // The ends of the lower triangle tell the cut. At east 0.7 and north 0.2, a cut to the
    // north-east gives 0.5, which is at least 0, and the other cut gives 0.9, which is at most 1:
    // lower both times.
    const bool isCutToNorthEast = lower.GetVertex(2).x > lower.GetVertex(0).x;
    return isCutToNorthEast ? east - north >= -slack : east + north <= 1 + slack;
}

// Which way the slope falls.
float HeadingOf(const Vector& normal) {
    return Heading::FromOffset(normal.Horizontal()).GetDegrees();
}

bool IsInRange(float heading, float from, float to) {
    // A range may run through north: from 350 to 10 takes in 355 and 5. Equal ends take in the
    // whole circle.
    return from < to ? from <= heading && heading <= to : heading >= from || heading <= to;
}

LandscapeGrid* Landscape() {
    return LoadedWorld::Get() ? LoadedWorld::Get()->landscape : nullptr;
}

}  // namespace

// --- the ground -----------------------------------------------------------------------------------------------------

// Counted in squares from the cell's south-west corner.
Vector LandCell::InSquares(const Vector& point) const {
    const float half = LandDefs::HalfCellLength();
    // The origin is the middle of the cell, so half a cell is added before dividing; the height is
    // of no use in the result.
    return (point - position.frame.origin + Vector{half, half, 0}) / LandDefs::VertexSpacing();
}

// Every point of a square lies in one of its triangles: nothing falls through between them.
const Polygon* LandCell::FindTriangleAt(const Vector& point) const {
    if (triangles.empty() || !ContainsPoint(point)) return nullptr;
    const int32_t side = LandDefs::CellVertexIntervals();
    const Vector place = InSquares(point);
    // ContainsPoint has checked the range already; the clamp keeps a rounded quotient at the edge
    // from reaching past the last square.
    const int32_t column = std::clamp(static_cast<int32_t>(place.x), 0, side - 1);
    const int32_t row = std::clamp(static_cast<int32_t>(place.y), 0, side - 1);
    // With two squares to a side, column 1 and row 0 start at index 4: two squares of the first
    // column come before, with two triangles each.
    const Polygon* const* const square = &triangles[static_cast<size_t>(2 * (column * side + row))];
    if (!square[0]) return nullptr;
    return square[IsInLower(*square[0], place.x - static_cast<float>(column), place.y - static_cast<float>(row), 0)
                      ? 0
                      : 1];
}

bool LandCell::Footprint::Accepts(const Polygon& triangle) const {
    const Vector& normal = triangle.plane.normal;
    const bool isInBand = normal.z < normalMax + Tolerance && normal.z > normalMin - Tolerance;
    // The slope is tested first, so a triangle in the band passes without a look at the circle
    // when no heading is asked. One outside the band passes only if the circle does not touch it.
    if ((isInBand && !checksHeading) || !triangle.CircleTouches2D(center, Winding, radius)) return true;
    return isInBand && IsInRange(HeadingOf(normal), headingFrom, headingTo);
}

bool LandCell::CheckTriangles(const Footprint& footprint) const {
    return std::ranges::all_of(
        triangles, [&footprint](const Polygon* triangle) { return !triangle || footprint.Accepts(*triangle); });
}

bool LandCell::ContainsPoint(const Vector& point) const {
    const Vector fromCenter = point - position.frame.origin;
    const float half = LandDefs::HalfCellLength();
    // West and south edges belong to the cell, east and north edges to the next one, so a point on
    // a shared edge is in one cell alone.
    return -half <= fromCenter.x && fromCenter.x < half && -half <= fromCenter.y && fromCenter.y < half;
}

bool LandCell::GetWaterPlane(Plane& out) const {
    const Plane* const water = owner ? owner->GetWaterPlane() : nullptr;
    // Without water, what the caller passed stays as it was.
    if (water) out = *water;
    return water != nullptr;
}

DataID LandCell::GetSurfaceAt(const Vector& point) const {
    return owner ? owner->SurfaceIdAt(point) : 0;
}

bool LandCell::GetBoundingPlanes(DynArray<Plane>& planes) const {
    planes.Clear();
    const Vector half{LandDefs::HalfCellLength(), LandDefs::HalfCellLength(), 0};
    const Vector low = position.frame.origin - half, high = position.frame.origin + half;
    // The normals point inwards: the distance of a point to the first plane is high.x less its x,
    // which is positive inside. Top and bottom stay open.
    return planes.Add({{-1, 0, 0}, high.x}) && planes.Add({{0, -1, 0}, high.y}) && planes.Add({{1, 0, 0}, -low.x}) &&
           planes.Add({{0, 1, 0}, -low.y});
}

// --- bodies ---------------------------------------------------------------------------------------------------------

StepResult LandCell::FindEnvCollisions(Transition& transition) {
    if (!owner || !owner->Land()) return StepResult::Ok;
    if (owner->Land()->mayBeEntered == 0) {
        // Land that may not be entered stops the body at its border, before any ground is looked
        // up.
        PushOut(transition);
        return StepResult::Adjusted;
    }
    const Position& check = transition.path.check;
    // The body may be measured from another block. The offset brings its point into this block's
    // axes, and the plane goes the other way below, so that the test runs in the body's own axes.
    const Vector offset = LandDefs::BlockOffset(GetCellId(), check.cellId);
    const Polygon* const ground = FindTriangleAt(check.frame.origin + offset);
    if (!ground) return StepResult::Ok;
    Plane plane = ground->plane;
    plane.d += plane.normal.Dot(offset);
    return transition.GroundPlaneTest(plane, 0, {});
}

// Takes the part of the step back that leads in, over the side on which it began.
void LandCell::PushOut(Transition& transition) const {
    const Vector start = position.GetOffset(transition.path.current);
    const Vector step = transition.path.current.GetOffset(transition.path.check);
    const float half = LandDefs::HalfCellLength();
    // South and north are asked before west, so a start beyond a corner counts as south or north.
    // What is left counts as east.
    const Vector side = start.y < -half   ? Vector{0, -1, 0}
                        : start.y > half  ? Vector{0, 1, 0}
                        : start.x < -half ? Vector{-1, 0, 0}
                                          : Vector{1, 0, 0};
    // From the south, a step of (1, 2) has -2 along the side; (0, -2) is added and (1, 0) remains,
    // so the body slides along the border.
    transition.path.AddOffsetToCheckPos(side * -side.Dot(step));
    transition.info.SetNormalizedDirection(side);
}

void LandCell::OnDynamicObject(IWorldObject& object, CellChange change) {
    if (!owner) return;
    change == CellChange::IsThere ? owner->AddMovingObject(object) : owner->RemoveMovingObject(object);
}

// --- looks ----------------------------------------------------------------------------------------------------------

bool LandCell::TraceTriangles(LOSParameters& query, float lowest, Doorway& doorway) {
    bool isHit = lowest <= maxHeight && TraceGround(query);
    // Objects are tested after a hit on the ground too, since one may stand before it; the
    // ground's hit has already shortened the scale.
    if (query.mode != LOSParameters::NoObjects) isHit |= TestObjects(query);
    for (const uint32_t id : connectedCells) {
        WorldCell* const room = query.followsPortals ? GetLoadedIndoorCell(id) : nullptr;
        if (!room) continue;
        // A room has to beat both the best doorway so far and the nearest hit.
        float fraction = std::min(doorway.fraction, query.scale);
        if (room->FindEntry(query.workingRay, GetCellId(), fraction)) doorway = {room, fraction};
    }
    return isHit;
}

// From above. Triangles are a little larger here than they are, so that nothing is seen through between them.
bool LandCell::TraceGround(LOSParameters& query) const {
    constexpr float Slack = 0.001f;
    const auto side = static_cast<size_t>(LandDefs::CellVertexIntervals());
    const Ray& ray = query.workingRay;
    bool isHit = false;
    for (size_t i = 0; i < triangles.size(); i++) {
        if (!triangles[i]) continue;
        const Plane& plane = triangles[i]->plane;
        // Approach is how much nearer the plane comes for each unit along the ray. A way of 3 at
        // an approach of 0.6 is met after 5 units; on a ray of 20 that is a scale of 0.25.
        const float approach = -plane.normal.Dot(ray.direction), way = plane.Distance(ray.origin);
        // Leaves out planes seen from behind or along their face, those that the origin is already
        // below, and those no nearer than the last hit.
        if (approach <= 0 || way < 0 || way >= approach * ray.length * query.scale) continue;
        const Vector place = InSquares(ray.PointAt(way / approach));
        // Two triangles make a square and squares run in columns: with two to a side, index 5 is
        // the second triangle of square 2, in column 1 and row 0.
        const float east = place.x - static_cast<float>(i / 2 / side),
                    north = place.y - static_cast<float>(i / 2 % side);
        if (std::min(east, north) < -Slack || std::max(east, north) > 1 + Slack) continue;
        const bool isLower = i % 2 == 0;
        // The slack changes its sign with the triangle, so both grow over the cut and a ray right
        // on it finds one of them.
        if (IsInLower(*triangles[i - i % 2], east, north, isLower ? Slack : -Slack) != isLower) continue;
        query.scale = way / approach / ray.length;
        query.hitNormal = plane.normal;
        isHit = true;
    }
    return isHit;
}

// The ray may lie in another block than the room that it came from.
CellBase* LandCell::TraceRay(LOSParameters& query) {
    // Moving the origin outside may change the working cell; the old id is kept for a ray that
    // turns out to lie beyond the world.
    const uint32_t from = query.workingCell;
    const bool isInWorld = Position::AdjustToOutside(query.workingCell, query.workingRay.origin);
    LandscapeBlock* const block = isInWorld && Landscape() ? Landscape()->FindBlock(query.workingCell) : nullptr;
    if (block) return block->CollidePathAcross(query);
    // With no block to look through, the ray ends where it starts and its result is unknown,
    // rather than a free view.
    query.scale = 0;
    query.EndIn(isInWorld ? query.workingCell : from, LOSParameters::Result::Unknown);
    return nullptr;
}

// --- the viewer -----------------------------------------------------------------------------------------------------

void LandCell::LoadNeighbours() {
    if (Landscape()) Landscape()->LoadIndoorCells();
}

void LandCell::ReleaseNeighbours() {
    if (Landscape()) Landscape()->ReleaseAllIndoorCells();
}

void LandCell::PrepareRelease() {
    CellBase::PrepareRelease();
    // The rooms are told anew by the block as it loads them again.
    connectedCells.clear();
}
