#pragma once

// What events do to the picture for a while. Effects of all events add up, each by how much there is of it at the
// moment, and end by themselves.

#include <vector>

#include "client/scene/camera/CameraSettings.h"
#include "core/InstanceID.h"
#include "core/math/Vector.h"

class ICameraSubject;

class CameraEffectStack {
public:
    enum class Kind { FieldOfView, Color, Blur, Shake, Distance };
    struct Sums {
        float fieldOfView = 0;  // degrees
        RGBAColor color{0, 0, 0, 0};
        float blur = 0;
        float shake = 0;
        float distance = 0;  // metres
    };

    CameraEffectStack();

    // Those that the settings tell of.
    void Add(const CameraSettings& settings, InstanceID source, float scale);
    void Add(Kind kind, const CameraSettings& settings, InstanceID source, float scale);
    void Clear() {
        effects.clear();
        sums = {};
    }
    size_t Count() const { return effects.size(); }

    void Update(float seconds);
    const Sums& GetSums() const { return sums; }
    // How far the eye is thrown out of its place. It is less the farther away the source is.
    Vector GetShakeOffset(const ICameraSubject& target) const;

private:
    struct Effect {
        Kind kind;
        InstanceID source;
        float amplitude, fadeIn, fadeOut, duration;
        RGBAColor color;
        float elapsed = 0;

        // How much of it there is, from 0 to 1.
        float Weight() const;
    };

    std::vector<Effect> effects;
    Sums sums;
    float phases[3];  // of the shaking, an axis each
};
