#pragma once

// Marks on the ground of the world: soft shadows under things, the light that lamps throw on the ground at night, and
// whatever others leave there.

#include "client/render/effects/DecalManager.h"
#include "client/scene/world/DrawList.h"

class LandscapeDrawObject;

class SceneMarks final : private MarkedGround {
public:
    explicit SceneMarks(const LandscapeDrawObject& ofLand) : land(ofLand) {
        marks.SetGround(this);
        pools.SetGround(this);
    }

    DecalManager marks;

    // For one picture. Under those things of the list that are near; without `ofAll`, only under who moves: he would
    // float otherwise, also in the shade of a house.
    void AddBlobShadows(RenderFrame& frame, const std::vector<DrawItem>& things, bool ofAll);
    // For the lamps among the lights of the frame, before anything grows there: it would be lit twice at its foot. The
    // hour is a part of the day.
    void DrawLightPools(RenderFrame& frame, float hour);
    // How much of their light is seen then.
    static float ShareOfLamps(float hour);

private:
    void CollectTriangles(const Position& place, float radius, std::vector<GroundTriangle>& out) const override;

    const LandscapeDrawObject& land;
    DecalManager pools;
};
