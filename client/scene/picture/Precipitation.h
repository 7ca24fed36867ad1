#pragma once

// Rain: drops that fall around the viewer, each on a place of its own, with the wind. Where it lands it splashes, and
// on water it leaves a ring. What stands above a place keeps it dry: a drop ends on the roof.
//
// A drop that has landed falls again, there or near by, and always around the viewer.

#include <vector>

#include "client/qualities/motion/LOSParameters.h"
#include "client/render/IndexBuffer.h"
#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"

class LandscapeDrawObject;
class RenderFrame;
class WaterEffects;

class Precipitation {
public:
    static constexpr uint32_t MostDrops = 2500;

    // The way on which it falls.
    static Vector WayIn(const Vector& wind) { return (wind + Vector{0, 0, -9.8f}).Normalized(); }

    // So much of the drops fall, from 0 to 1, since the last call. `viewer` is the eye.
    void Update(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind, float intensity,
                WaterEffects& effects);
    // Drops are as bright as the air around them, and a little more.
    void Draw(RenderFrame& frame, const RGBAColor& air);

    uint32_t Count() const { return count; }
    // The height at which the place is hit from above, seen from its own block; water counts. False where no land is.
    bool FindLanding(const LandscapeDrawObject& land, Position& place, bool& isWater);

private:
    struct Drop {
        Position ground;
        Vector direction;
        float above = 0;  // metres that are left of its way
        bool isOnWater = false;
        bool isThere = false;
    };

    bool Prepare();
    [[nodiscard]] bool Place(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind, Drop& drop);
    uint32_t WriteStreaks(const Position& eye, const RGBAColor& air);

    std::vector<Drop> drops;
    uint32_t count = 0;
    double updateTime = 0;
    LOSParameters sight;

    RefHandle<MaterialInstance> material;
    VertexBuffer vertices;
    IndexBuffer quads;
};
