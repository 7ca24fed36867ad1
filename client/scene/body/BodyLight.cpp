#include "client/scene/body/BodyLight.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/render/frame/RenderFrame.h"
#include "client/scene/world/LandCell.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"

// From 0 on the ground to 1 on a bridge.
static float ShareAboveShadows(const Position& place) {
    constexpr float From = 1, To = 2.5f;  // metres; who jumps is lower
    LandCell* const cell = GetOutdoorCell(place.cellId);
    const Polygon* const ground = cell ? cell->FindTriangleAt(place.frame.origin) : nullptr;
    return ground ? std::clamp((ground->plane.Distance(place.frame.origin) - From) / (To - From), 0.0f, 1.0f) : 0;
}

// What stands on the ground throws its own shadow there, so it is asked for the place before it. High things reach out
// of the shadows of others.
static float FindSunlight(const RenderFrame& frame, const BodyLight::Place& at) {
    constexpr float High = 4, Before = 2;
    const LandscapeGrid& land = *LoadedWorld::Get()->landscape;
    if (at.isDynamic) {
        return std::lerp(land.GetLightAt(at.position, true), land.GetLightAt(at.position, false),
                         ShareAboveShadows(at.position));
    }
    if (at.height > High) return land.GetLightAt(at.position, false);
    Position before = at.position;
    before.frame.origin -= frame.lights.Sun().direction.Horizontal().Normalized() * (at.reach + Before);
    return std::min(land.GetLightAt(at.position, false), before.AdjustToOutside() ? land.GetLightAt(before, true) : 1);
}

float BodyLight::SunlightIn(const RenderFrame& frame, const Place& at) const {
    const LoadedWorld* const world = LoadedWorld::Get();
    if (!at.isInWorld || !LandDefs::IsOutdoor(at.position.cellId) || !world || !world->landscape) return 1;
    const uint32_t now = world->landscape->LightStamp();
    if (std::exchange(stamp, now) != now || at.isDynamic) sunlight = FindSunlight(frame, at);
    return sunlight;
}

// Where something stands before the sun, things get less light. What moves has its own share of the sun then. All that
// stands has one sun, or the device would be told another one for each, and it is taken from the colours.
RGBAColor BodyLight::ColorIn(const RenderFrame& frame, const Place& at) const {
    constexpr float OfSun = 0.5f;  // falls on an upright thing
    RGBAColor out;
    if (at.isDynamic || SunlightIn(frame, at) == 1) return out;
    const RGBAColor& ambient = frame.lights.Ambient();
    const Light& sun = frame.lights.Sun();
    const float strength = sun.intensity.base * OfSun;
    for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b}) {
        const float lit = strength * sun.diffuse.*channel, shade = ambient.*channel + 0.01f;
        out.*channel = (shade + lit * sunlight) / (shade + lit);
    }
    return out;
}

void BodyLight::SetUpLights(RenderFrame& frame, const Place& at, float share) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    frame.lights.GatherLights(at.position, at.reach, lamps);
    frame.lights.SetupObjectLights(*device, frame.Viewer().cellId, at.position, at.reach, lamps, share);
}

void BodyLight::SetUp(RenderFrame& frame, const Place& at) {
    SetUpLights(frame, at, at.isDynamic ? SunlightIn(frame, at) : 1);
}

bool BodyLight::SetUpForShadow(RenderFrame& frame, const Place& at) {
    constexpr float InShade = 0.4f;
    if (LandDefs::IsOutdoor(at.position.cellId) && sunlight < InShade) return false;
    SetUpLights(frame, at, 1);
    return true;
}
