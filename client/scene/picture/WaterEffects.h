#pragma once

// What water throws up and stirs: drops that burst on the ground and on things in the rain, bubbles that rise from
// whoever is in the water, and rings on it around all that stands there.
//
// Their particles lie all around the viewer. So three systems that go with him have them all.

#include <array>
#include <vector>

#include "client/render/effects/ParticleSystem.h"
#include "client/render/meshes/ShadowShape.h"
#include "client/scene/world/DrawList.h"

class LandscapeGrid;

class WaterEffects {
public:
    enum Kind { Splashes, Bubbles, Rings, KindCount };

    // Once a frame, before anything is added and before the particles are drawn.
    void Begin(const RenderFrame& frame);
    void Add(Kind kind, const Position& place) {
        if (systems[kind]) systems[kind]->EmitAt(place);
    }
    // What the things add that are seen outdoors. It rains so hard, from 0 to 1, and falls along that way.
    void AddThings(const RenderFrame& frame, const LandscapeGrid& land, const std::vector<DrawItem>& things, float rain,
                   const Vector& fall);
    void Clear() { systems = {}; }
    uint32_t Count(Kind kind) const { return systems[kind] ? systems[kind]->LiveParticles() : 0; }

private:
    struct Surroundings;
    void AddEdge(const OutlineEdge& edge, const Surroundings& around);

    std::array<RefHandle<ParticleSystem>, KindCount> systems;
    double updateTime = 0;
    float passed = 0;  // seconds, since the last frame
    std::vector<OutlineEdge> outline;
};
