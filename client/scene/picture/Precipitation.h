#pragma once

// Rain: drops that fall around the viewer, each on a place of its own, with the wind. Where it lands it splashes, and on
// water it leaves a ring. What stands above a place keeps it dry: a drop ends on the roof.
//
// A drop that has landed falls again near the viewer, wherever he is by then.

#include <array>
#include <vector>

#include "client/qualities/motion/LOSParameters.h"
#include "client/render/IndexBuffer.h"
#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"

class LandscapeDrawObject;
class RenderFrame;
struct ParticleVertex;

class Precipitation {
public:
    static constexpr uint32_t MostDrops = 2500, MostSplashes = 400;

    // So much of the drops fall, from 0 to 1, since the last call. `viewer` is the eye.
    void Update(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind, float intensity);
    // In the light that there is.
    void Draw(RenderFrame& frame, const RGBAColor& light);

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
    struct Splash {
        Position place;
        double time = -1;
        bool isOnWater = false;
    };
    enum Batch { Streaks, Drops, Rings, BatchCount };

    bool Prepare();
    bool Restart(const LandscapeDrawObject& land, const Position& viewer, const Vector& wind, Drop& drop);
    void AddSplash(const Position& viewer, const Drop& drop);
    uint32_t WriteStreaks(const Frame& eye, uint32_t cell, const RGBAColor& light, ParticleVertex* out) const;
    uint32_t WriteSplashes(const Frame& eye, uint32_t cell, const RGBAColor& light, bool onWater,
                           ParticleVertex* out) const;

    std::vector<Drop> drops;
    uint32_t count = 0;
    std::array<Splash, MostSplashes> splashes;
    size_t nextSplash = 0;
    double updateTime = 0;
    LOSParameters sight;

    std::array<RefHandle<MaterialInstance>, BatchCount> materials;
    VertexBuffer vertices;
    IndexBuffer quads;
};
