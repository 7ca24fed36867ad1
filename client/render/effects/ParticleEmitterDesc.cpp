/*
 * Checks and loads the description of a particle system, fetches its material, and works out the
 * most seconds that a system made from it can run.
 */
#include "client/render/effects/ParticleEmitterDesc.h"

#include <algorithm>
#include <cmath>

#include "client/data/FetchData.h"
#include "client/render/RenderDriver.h"

static const DataClass particleEmitterDesc(ParticleEmitterDesc::Type, NewDataObject<ParticleEmitterDesc>);

bool ParticleEmitterDesc::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) &&
           PackFields(cursor, firstWord, instanceScaling, stepInterval, preRoll, systemLifetime, fadeStart, fadeEnd,
                      followsFrame, lastWord, emitters, materialId);
}

bool ParticleEmitterDesc::FinishLoad() {
    return emitters.size() <= MostEmitters &&
           std::ranges::all_of(emitters, [](const ParticleEmitterInfo& each) { return each.keys.size() <= MostKeys; });
}

bool ParticleEmitterDesc::PostLoad() {
    // Without a runtime database or a render driver, loading succeeds and leaves the material
    // unset.
    if (!DatabaseIsRuntime() || !RenderDriver::Get()) return true;
    material = FetchData<MaterialInstance>(materialId);
    return material.Get() != nullptr;
}

float ParticleEmitterDesc::GetDuration() const {
    if (systemLifetime > 0) return -1;
    float longest = 0;
    for (const ParticleEmitterInfo& each : emitters) {
        // Who is born by moving alone may wait for ever.
        const bool comesToTotal = each.totalParticles > 0 && each.emissionInterval > 0;
        if (!comesToTotal && IsNearZero(each.activeDuration)) return -1;
        // With 100 particles in all, 5 at a time and 0.1 seconds between, births take 0.1 * 100 /
        // 5 = 2 seconds. The 1u keeps 0 per emission from dividing by zero.
        const float births = each.emissionInterval * static_cast<float>(each.totalParticles) /
                             static_cast<float>(std::max(each.particlesPerEmission, 1u));
        const float variation = each.lifetime.kind == Waveform::Kind::None ? 0 : std::fabs(each.lifetime.amplitude);
        // Active for 3 seconds, births over 2, a lifetime of 1 give or take 0.5, and a delay of 1
        // make 3 + 1 + 0.5 + 1 = 5.5, less the pre-roll.
        longest = std::max(longest, std::max(each.activeDuration, births) + each.lifetime.base + variation +
                                        each.startDelay - preRoll);
    }
    return longest;
}
