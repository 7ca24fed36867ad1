#pragma once

// What animations ask of those who play them: the visual object that they move, and the layer of motions whose turn it
// is. Both stand above this folder and fill these in.

#include "core/math/Plane.h"
#include "core/math/Position.h"

struct SliderState;

class AnimatedObject {
public:
    virtual ~AnimatedObject() = default;

    // MotionParamTable tells of these. 0 for what is not there.
    virtual float GetMotionParameter(uint32_t id) const = 0;
    virtual bool SetMotionParameter(uint32_t callbackId, uint32_t id, float value, float seconds) = 0;
    virtual SliderState* GetSliderState(uint32_t id) = 0;

    // Its scale in the world, with those that it hangs on, and that of its figure alone.
    virtual Vector GetObjectScale() const { return {1, 1, 1}; }
    virtual Vector GetReferenceVector() const { return {1, 1, 1}; }
    // How it moves, in its own axes: metres a second, and degrees a second about them.
    virtual Vector GetReportedVelocity() const { return {}; }
    virtual Vector GetOmega() const { return {}; }
    virtual Position GetPosition() const { return {}; }

    // What it stands on. The plane counts only with contact.
    virtual bool HasContact() const { return false; }
    virtual bool IsOnSlope() const { return false; }
    virtual Plane GetContactPlane() const { return {}; }
    virtual uint32_t GetTerrainKind() const { return 0; }
};

struct MotionContext {
    AnimatedObject& visualObject;
    uint32_t element = 0;
    uint32_t mode = 0;
    bool hasMotion1 = false;  // motion::Move plays
};
