/*
 * Turns the settings of an event into timed effects, one for each kind that the settings switch
 * on, and works out what they add up to. Update does the work of a frame: it ages the effects,
 * drops those that are over and builds the sums anew, so a new effect shows in the sums after the
 * next Update. GetShakeOffset takes the summed shake only as a sign that there is something to do,
 * and then goes through the effects itself, since each shake weakens with the distance of its own
 * source.
 */
#include "client/scene/camera/CameraEffectStack.h"

#include <algorithm>

#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"
#include "core/Random.h"
#include "core/math/Noise.h"

CameraEffectStack::CameraEffectStack() {
    for (float& phase : phases)
        phase = RandomFloat(0, 10);
}

void CameraEffectStack::Add(const CameraSettings& settings, InstanceID source, float scale) {
    if (settings.shakes) Add(Kind::Shake, settings, source, scale);
    if (settings.colors) Add(Kind::Color, settings, source, scale);
    if (settings.changesFieldOfView) Add(Kind::FieldOfView, settings, source, scale);
    if (settings.blurs) Add(Kind::Blur, settings, source, scale);
    if (settings.changesDistance) Add(Kind::Distance, settings, source, scale);
}

void CameraEffectStack::Add(Kind kind, const CameraSettings& settings, InstanceID source, float scale) {
    const float amplitude = scale * settings.amplitude;
    // An infinite amplitude, or one that is no number, would spoil the sums for as long as the
    // effect lasts.
    if (!std::isfinite(amplitude)) return;
    effects.push_back({.kind = kind,
                       .source = source,
                       .amplitude = amplitude,
                       .fadeIn = settings.fadeInTime,
                       .fadeOut = settings.fadeOutTime,
                       .duration = settings.duration,
                       .color = settings.color});
}

// With a fade in of 1 second, a fade out of 2 and a duration of 5, it is 0.5 after half a second,
// 1 from second 1 to 3, and 0.5 again at 4. A fade in of 0 is passed over by the first test, so
// nothing is divided by it.
float CameraEffectStack::Effect::Weight() const {
    if (elapsed < fadeIn) return elapsed / fadeIn;
    if (elapsed < duration - fadeOut) return 1;
    return fadeOut > 0 ? (duration - elapsed) / fadeOut : 0;
}

void CameraEffectStack::Update(float seconds) {
    sums = {};
    for (Effect& each : effects)
        each.elapsed += seconds;
    // One whose duration is no number ends at once.
    std::erase_if(effects, [](const Effect& each) { return !(each.elapsed <= each.duration); });
    for (const Effect& each : effects) {
        const float share = each.Weight() * each.amplitude;
        switch (each.kind) {
            case Kind::FieldOfView: sums.fieldOfView += share; break;
            case Kind::Color:
                for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b, &RGBAColor::a})
                    sums.color.*channel += each.color.*channel * share;
                break;
            case Kind::Blur: sums.blur += share; break;
            case Kind::Shake: sums.shake += share; break;
            case Kind::Distance: sums.distance += share; break;
        }
    }
    sums.blur = std::min(sums.blur, 1.0f);
    sums.color.ClampHigh();
}

Vector CameraEffectStack::GetShakeOffset(const ICameraSubject& target) const {
    constexpr double ASecond = 60;  // steps through the noise
    const LoadedWorld* const world = LoadedWorld::Get();
    Vector offset;
    if (sums.shake == 0 || !world || !world->objects) return offset;
    for (const Effect& each : effects) {
        const ICameraSubject* const source =
            each.kind == Kind::Shake ? world->objects->GetWorldObject(each.source) : nullptr;
        if (!source) continue;
        // The axes share the time but start at different phases, so that they do not swing
        // together.
        const auto noise = [&](float phase) {
            return static_cast<float>(
                FractalNoise(static_cast<double>(each.elapsed) * ASecond + static_cast<double>(phase), 0.5, 2, 3));
        };
        // Within a metre the distance counts as 1, which avoids a division by zero and a shake
        // stronger than its amplitude.
        const float strength = each.Weight() * each.amplitude /
                               std::max(1.0f, source->GetWorldPosition().Distance(target.GetWorldPosition()));
        offset += Vector{noise(phases[0]), noise(phases[1]), 3 * noise(phases[2])} * strength;
    }
    return offset;
}
