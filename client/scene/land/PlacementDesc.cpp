/*
 * Works out scale, offset, heading and height for one thing at one place, and judges whether it
 * may stand there. Chance is drawn from the place and a seed, so the same arguments give the same
 * result. Place looks for the ground under the origin of the frame it is given, so an offset from
 * OffsetPosition has to be in the frame by then. The packing at the end goes back and forth
 * between SceneEntry and PlacementDesc, as each can hold the other.
 */
#include "client/scene/land/PlacementDesc.h"

#include <algorithm>

#include "client/scene/land/LandRandom.h"

namespace {

// What a placement asks of chance, by the numbers that are added to its seed.
enum Question : uint32_t { First = 5332593, Second = 233338567, Third = 400586831 };
// Turned and OffsetX are equal, so with the same seed the heading and the offset along x share one
// draw. A changed number moves or turns what is placed.
enum OffsetQuestion : uint32_t { Turned = 684745773, OffsetX = 684745773, OffsetY = 103472719, OffsetZ = 7459693 };

// Lowest and Highest give the ends of a range in place of chance. Highest is a full 1, which
// LandRandom stays just below.
float Drawn(uint32_t x, uint32_t y, uint32_t seed, PlacementDesc::Draw draw) {
    switch (draw) {
        case PlacementDesc::Draw::Lowest: return 0;
        case PlacementDesc::Draw::Highest: return 1;
        default: return LandRandom(x, y, seed, 1);
    }
}

float Between(float low, float high, float fraction) {
    return low + fraction * (high - low);
}

// Which of the numbers drawn goes to which axis; none for modes that take none.
constexpr uint8_t AxisDraws[][3] = {{1, 2, 3}, {1, 1, 2}, {1, 2, 1}, {1, 2, 2}, {1, 1, 1}, {1, 2, 0}, {1, 1, 0}};

}  // namespace

// Only the widest axis counts. A radius of 2 with the scale (1, 3, 4) gives 6, or 8 when
// radiusUsesZ is set.
float PlacementDesc::PlacementRadius(const Vector& scale) const {
    if (!radiusFollowsScale) return radius;
    const float widest = std::max(scale.x, scale.y);
    return radius * (radiusUsesZ ? std::max(widest, scale.z) : widest);
}

float PlacementDesc::FootprintRadius(const Vector& scale) const {
    return footprintRadius * (footprintFollowsScale ? std::max(scale.x, scale.y) : 1);
}

bool PlacementDesc::HeadingRange(float heading, float& low, float& high) const {
    // A window of 180 to either side takes in every heading: there is no range to give, and low
    // and high are left alone.
    if (headingWindow >= 180) return false;
    low = heading - headingWindow;
    // Heading 10 with a window of 30 gives low 340 and high 40, so low above high means that the
    // range goes through 0. For a heading from 0 to below 360 one correction is enough, as the
    // window is below 180.
    if (low < 0) low += 360;
    high = heading + headingWindow;
    if (high >= 360) high -= 360;
    return true;
}

bool PlacementDesc::ApplyScale(uint32_t x, uint32_t y, Vector& scale, uint32_t seed) const {
    if (!inheritScale) scale = {1, 1, 1};
    // With equal bounds there is nothing to draw, and these two modes take scaleMin alone.
    if (scaleMin.IsEqual(scaleMax) || scaleMode == ScaleMode::WholeToSurface || scaleMode == ScaleMode::AlongSlope) {
        scale = scale.ScaledBy(scaleMin);
        return true;
    }
    const auto mode = static_cast<uint32_t>(scaleMode);
    if (mode >= std::size(AxisDraws)) return false;
    // Place 0 only fills the gap, since a 0 in AxisDraws leaves that axis as it is. The row {1, 1,
    // 2} gives x and y the same draw, which keeps the base in proportion, and z another. A draw of
    // 0.25 between 1 and 3 multiplies by 1.5.
    const float drawn[] = {0, LandRandom(x, y, seed + First, 1), LandRandom(x, y, seed + Second, 1),
                           LandRandom(x, y, seed + Third, 1)};
    for (int axis = 0; axis < 3; axis++) {
        const uint8_t draw = AxisDraws[mode][axis];
        if (draw) scale[axis] *= Between(scaleMin[axis], scaleMax[axis], drawn[draw]);
    }
    return true;
}

void PlacementDesc::OffsetPosition(uint32_t x, uint32_t y, uint32_t seed, Frame& frame, const Vector& scale,
                                   Draw draw) const {
    Vector offset{Between(offsetMin.x, offsetMax.x, Drawn(x, y, seed + OffsetX, draw)),
                  Between(offsetMin.y, offsetMax.y, Drawn(x, y, seed + OffsetY, draw)), 0};
    // Only Keep takes its z here. In the other modes Place sets the height anew and adds the z
    // offset itself.
    if (heightMode == HeightMode::Keep) offset.z = Between(offsetMin.z, offsetMax.z, Drawn(x, y, seed + OffsetZ, draw));
    if (offsetFollowsScale) offset = offset.ScaledBy(scale);
    // A local offset is turned along with the frame; otherwise it goes along the axes of the
    // world.
    frame.origin = localOffset ? frame.LocalToGlobal(offset) : frame.origin + offset;
}

void PlacementDesc::Turn(const Plane& ground, float drawn, Frame& frame) const {
    float heading = Between(headingMin, headingMax, drawn);
    // The normal leans downhill, so the half turn makes the drawn heading count from uphill.
    if (headingFromSlope) heading += Heading::FromOffset(ground.normal.Horizontal()).GetDegrees() + 180;
    Quaternion turn;
    // Positive angles about z turn counter-clockwise seen from above; the minus makes a growing
    // heading turn clockwise.
    turn.SetAxisAngle({0, 0, 1}, -Heading(heading).GetRadians());
    if (alignToGround) {
        ground.GetFrame(frame);
        frame.SetRotation(Quaternion::Multiply(frame.GetRotation(), turn));
    } else if (composeRotation && !headingFromSlope) {
        // The turn is added to the rotation that the frame brought along. A heading taken from the
        // slope is already complete, so it replaces that rotation below.
        frame.SetRotation(Quaternion::Multiply(frame.GetRotation(), turn));
    } else {
        frame.SetRotation(turn);
    }
}

bool PlacementDesc::Fit(const Plane& ground, float groundHeight, const float* waterHeight, Vector& scale) const {
    switch (scaleMode) {
        case ScaleMode::ToSurface:
        case ScaleMode::ToSurfaceXY:
        case ScaleMode::WholeToSurface: {
            if (!waterHeight || *waterHeight - groundHeight <= Tolerance) return false;
            // Water 6 above the ground with a divisor of 2 gives 3. WholeToSurface puts this on
            // all axes, the other two modes only on z.
            const float fitting = (*waterHeight - groundHeight) / fitDivisor;
            scale = scaleMode == ScaleMode::WholeToSurface ? Vector{fitting, fitting, fitting}
                                                           : Vector{scale.x, scale.y, fitting};
            return true;
        }
        case ScaleMode::AlongSlope:
        case ScaleMode::WholeAlongSlope: {
            constexpr float Upright = 0.9998f;
            const Vector& normal = ground.normal;
            // Near a vertical wall the root below goes to 0. This bound keeps the factors to about
            // 50.
            if (std::fabs(normal.x) >= Upright || std::fabs(normal.y) >= Upright) return false;
            // Makes up for the length that a slope loses when seen from above: a normal.x of 0.6
            // gives 1 / 0.8 = 1.25.
            scale.x = 1 / std::sqrt(1 - normal.x * normal.x);
            scale.y = 1 / std::sqrt(1 - normal.y * normal.y);
            if (scaleMode == ScaleMode::WholeAlongSlope) scale.z = (scale.x + scale.y) / 2;
            return true;
        }
        default: return true;
    }
}

bool PlacementDesc::IsHeightAllowed(float height, float groundHeight, const float* waterHeight) const {
    // Under water the ground ranges are not asked: the depth must suit, and then the height
    // against the water's surface.
    if (waterHeight && *waterHeight - groundHeight > Tolerance) {
        if (!waterDepth.Accepts(*waterHeight - groundHeight)) return false;
        const float above = height - *waterHeight;
        // A height a little below the surface, within Tolerance, still counts as above. The minus
        // hands over the distance below as a positive number.
        return above >= -Tolerance ? aboveWater.Accepts(above) : belowWater.Accepts(-above);
    }
    const float above = height - groundHeight;
    return above >= -Tolerance ? aboveGround.Accepts(above) : belowGround.Accepts(-above);
}

bool PlacementDesc::Place(uint32_t x, uint32_t y, uint32_t seed, Draw draw, const Plane& ground, const Plane* water,
                          Frame& frame, const Vector& scale, Vector& newScale) const {
    // One draw serves both the heading and the z offset further down.
    const float drawn = Drawn(x, y, seed + Turned, draw);
    Turn(ground, drawn, frame);

    const auto heightOn = [&frame](const Plane& plane) {
        Vector point = frame.origin;
        plane.SolveZ(point);
        return point.z;
    };
    const float groundHeight = heightOn(ground);
    const float waterLevel = water ? heightOn(*water) : 0;
    const float* const waterHeight = water ? &waterLevel : nullptr;
    // A reference into the frame: the caller's frame has been turned, and perhaps raised, even
    // when the answer is false.
    float& height = frame.origin.z;
    switch (heightMode) {
        case HeightMode::Ground: height = groundHeight; break;
        case HeightMode::Water:
            if (!water) return false;
            height = waterLevel;
            break;
        case HeightMode::Keep: break;
        // The other modes start from 0, so the z offset alone gives the height.
        default: height = 0;
    }
    if (heightMode != HeightMode::Keep)
        height += Between(offsetMin.z, offsetMax.z, drawn) * (offsetFollowsScale ? scale.z : 1);
    // Fit writes only the axes that its mode decides, so newScale must already hold the rest. The
    // height is judged only when the scale fits.
    return Fit(ground, groundHeight, waterHeight, newScale) && IsHeightAllowed(height, groundHeight, waterHeight);
}

// --- packing ---

bool SceneEntry::Serialize(PackCursor& cursor) {
    // Counts how deep placements are nested within each other, for each thread by itself. At
    // MostLevels a further placement is refused, so deeply nested data cannot use up the stack.
    static thread_local uint32_t level = 0;
    if (!PackField(cursor, kind)) return false;
    if (kind == Kind::Object || kind == Kind::Scene) return PackField(cursor, id);
    if (kind != Kind::Placement || level == MostLevels) return false;
    if (cursor.IsUnPacking()) placement.assign(1, {});
    if (placement.empty()) return false;
    level++;
    // The result is kept until the level is lowered again, so a failure does not leave the count
    // too high.
    const bool isGood = placement[0].Serialize(cursor);
    level--;
    return isGood;
}

void SceneEntry::CollectDependencies(QualifiedDataIDSet& out) const {
    out.Add(id);
    for (const PlacementDesc& each : placement)
        each.CollectDependencies(out);
}

void PlacementDesc::CollectDependencies(QualifiedDataIDSet& out) const {
    for (const SceneEntry& child : children)
        child.CollectDependencies(out);
}

bool PlacementDesc::Serialize(PackCursor& cursor) {
    // The order here is the packed form itself: a field moved in this list would make stored data
    // read wrongly. The first group that fails ends the reading, and the children come last.
    return PackFields(cursor, offsetMin, offsetMax, headingMin, headingMax, frequency, scaleMin, scaleMax, fitDivisor,
                      slopeMax, slopeMin, alignToGround, headingFromSlope) &&
           PackFields(cursor, aboveGround.min, aboveGround.max, aboveWater.min, aboveWater.max, belowWater.min,
                      belowWater.max, waterDepth.min, waterDepth.max, belowGround.min, belowGround.max) &&
           PackFields(cursor, radius, footprintRadius, footprintFollowsScale, footprintNormalMax, footprintNormalMin,
                      headingWindow, childLimit, valueC, offsetFollowsScale, inheritScale, localOffset, composeRotation,
                      radiusFollowsScale, allowRoads, radiusUsesZ, wordB, flagA) &&
           PackFields(cursor, heightMode, scaleMode, aboveGround.mode, aboveWater.mode, belowWater.mode,
                      waterDepth.mode, belowGround.mode, children);
}
