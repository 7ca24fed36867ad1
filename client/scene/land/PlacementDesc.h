#pragma once

// How something comes to stand at a place of the land: how often, how far off, how turned, how large, how high, and on
// what ground. All is drawn from the place (LandRandom): who asks again gets the same answer.

#include <vector>

#include "client/data/DataObject.h"
#include "core/math/Plane.h"
#include "core/math/Position.h"

struct PlacementDesc;

// What stands in a scene or a placement: an object, a placement of more, or a scene of its own.
struct SceneEntry {
    enum class Kind : uint32_t { None = 0, Object = 1, Placement = 2, Scene = 3 };

    // Placements stand in one another, and no deeper than this.
    static constexpr uint32_t MostLevels = 32;

    Kind kind = Kind::None;
    DataID id = 0;                         // of an object or a scene
    std::vector<PlacementDesc> placement;  // one, where the kind says so

    void CollectDependencies(QualifiedDataIDSet& out) const;
    bool Serialize(PackCursor& cursor);
};

// A rule for a distance.
struct HeightRule {
    enum class Mode : uint32_t { Never = 0, AtLeast = 1, Between = 2 };

    Mode mode = Mode::AtLeast;
    float min = -Tolerance;
    float max = Tolerance;

    bool Accepts(float distance) const {
        switch (mode) {
            case Mode::Never: return false;
            case Mode::AtLeast: return distance >= min;
            case Mode::Between: return min <= distance && distance <= max;
        }
        return true;
    }
};

struct PlacementDesc {
    enum class HeightMode : uint32_t { Ground = 0, Water = 1, Zero = 2, Keep = 9 };
    // What each axis takes: the first, second or third number that was drawn; or how the size follows the place.
    enum class ScaleMode : uint32_t {
        ByAxis = 0,       // 1 2 3
        AxesXY = 1,       // 1 1 2
        AxesXZ = 2,       // 1 2 1
        AxesYZ = 3,       // 1 2 2
        Whole = 4,        // 1 1 1
        ToSurface = 5,    // 1 2, and z up to the water
        ToSurfaceXY = 6,  // 1 1, and z up to the water
        WholeToSurface = 7,
        AlongSlope = 8,
        WholeAlongSlope = 9,
    };
    // Which numbers are drawn: those of the place, or for those who ask for the limits always the lowest or the
    // highest.
    enum class Draw { Random, Lowest, Highest };

    Vector offsetMin;
    Vector offsetMax;
    HeightMode heightMode = HeightMode::Ground;
    float headingMin = 0;  // degrees
    float headingMax = 0;
    float frequency = 1;  // the chance that there is something at all
    Vector scaleMin{1, 1, 1};
    Vector scaleMax{1, 1, 1};
    ScaleMode scaleMode = ScaleMode::Whole;
    float fitDivisor = 1;  // the object's height, where its size follows the water
    uint32_t offsetFollowsScale = 1;
    uint32_t inheritScale = 1;
    uint32_t composeRotation = 1;  // turns on from the frame at hand
    uint32_t localOffset = 1;
    uint32_t flagA = 0;       // nothing heeds it, nor wordB and valueC
    uint32_t allowRoads = 0;  // and things in the way
    float slopeMax = 1;       // of the ground: its normal's z
    float slopeMin = 0;
    uint32_t alignToGround = 0;
    uint32_t headingFromSlope = 0;
    HeightRule aboveGround;
    HeightRule aboveWater;
    HeightRule belowWater{.mode = HeightRule::Mode::Never};
    HeightRule waterDepth;
    HeightRule belowGround{.mode = HeightRule::Mode::Between};
    float radius = 0.1f;  // of the room that it takes
    uint32_t radiusFollowsScale = 1;
    uint32_t radiusUsesZ = 0;
    float footprintRadius = 0;  // of the ground that has to be good for it; 0: any
    float footprintNormalMax = 0;
    float footprintNormalMin = 90;
    uint32_t footprintFollowsScale = 1;
    float headingWindow = 360;
    uint32_t childLimit = 0;  // 0: none
    uint32_t wordB = 0;
    float valueC = 1;
    std::vector<SceneEntry> children;

    float PlacementRadius(const Vector& scale) const;
    float FootprintRadius(const Vector& scale) const;
    bool SlopeAllowed(const Plane& ground) const { return slopeMin <= ground.normal.z && ground.normal.z <= slopeMax; }
    // The headings around this one that the ground may have; false when all may.
    bool HeadingRange(float heading, float& low, float& high) const;

    // At global vertex coordinates. False when nothing can stand there.
    bool ApplyScale(uint32_t x, uint32_t y, Vector& scale, uint32_t seed) const;
    // `scale` is that before ApplyScale.
    void OffsetPosition(uint32_t x, uint32_t y, uint32_t seed, Frame& frame, const Vector& scale, Draw draw) const;
    // Turns and lifts what was brought to its place; `newScale` may still change. Null: there is no water.
    bool Place(uint32_t x, uint32_t y, uint32_t seed, Draw draw, const Plane& ground, const Plane* water, Frame& frame,
               const Vector& scale, Vector& newScale) const;

    void CollectDependencies(QualifiedDataIDSet& out) const;
    bool Serialize(PackCursor& cursor);

private:
    void Turn(const Plane& ground, float drawn, Frame& frame) const;
    bool Fit(const Plane& ground, float groundHeight, const float* waterHeight, Vector& scale) const;
    bool IsHeightAllowed(float height, float groundHeight, const float* waterHeight) const;
};
