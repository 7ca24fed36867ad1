#pragma once

// The light in which one thing stands: the lamps around it, and how much of the sun comes there. Whoever has a body
// drawn keeps one, since bodies may be shared.

#include "client/render/frame/SceneLights.h"

class RenderFrame;

class BodyLight {
public:
    // Where the thing is, and how far it reaches from there.
    struct Place {
        const Position& position;
        float reach;
        float height;
        bool isDynamic;
        bool isInWorld;
    };

    // For what is drawn next.
    void SetUp(RenderFrame& frame, const Place& at);
    // The same for its shadow. False where the ground is dark already.
    bool SetUpForShadow(RenderFrame& frame, const Place& at);
    // What its materials make of lamps and the sun is multiplied with it.
    RGBAColor ColorIn(const RenderFrame& frame, const Place& at) const;

private:
    float SunlightIn(const RenderFrame& frame, const Place& at) const;
    void SetUpLights(RenderFrame& frame, const Place& at, float share);

    ObjectLights lamps;
    // Of what stands, that is asked for when the light has changed.
    mutable float sunlight = 1;
    mutable uint32_t stamp = 0;
};
