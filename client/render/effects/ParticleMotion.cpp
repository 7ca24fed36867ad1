// How particles move on. Where they fly is told by their age alone, so it does not matter how often they are asked.

#include <algorithm>

#include "client/render/effects/ParticleEmitter.h"

using namespace particle_attribute;

// --- kinds of motion ------------------------------------------------------------------------------------------------

inline Vector ParticleEmitter::ThrownPlace(const ParticleLayout& at, const uint8_t* particle, const Stage& stage,
                                           float age) {
    // Counted from the start of the motion, not of the stage: a key that tells no motion begins a
    // new stage while the old flight goes on.
    const float time = age - stage.motionAge;
    // The pull stops growing at the end of the stage, even when asked for a later age.
    const float pull = stage.pull + stage.pullGrowth * (std::min(age, stage.end) - stage.begin);
    const float weight = at.Get<uint32_t>(particle, Pulls) & 1 ? pull : 0;
    // At a pull of 1, two seconds after starting at rest, the fall is 9.8 * 1 * 2 * 2 / 2 = 19.6
    // metres.
    return at.Get<Vector>(particle, StartPlace) + at.Get<Vector>(particle, Velocity) * time +
           Weight * (weight * time * time / 2);
}

// The slope of the above.
Vector ParticleEmitter::ThrownVelocity(const ParticleLayout& at, const uint8_t* particle, const Stage& stage,
                                       float age) {
    const float time = age - stage.motionAge;
    const float pull = stage.pull + stage.pullGrowth * (std::min(age, stage.end) - stage.begin);
    // The pull grows with time too, so the slope has a second part. With a pull that grows from 0
    // by 0.5 a second, after 2 seconds it is 1 * 2 + 0.5 * 4 / 2 = 3 times the weight.
    const float slope = pull * time + stage.pullGrowth * time * time / 2;
    return at.Get<Vector>(particle, Velocity) + Weight * (at.Get<uint32_t>(particle, Pulls) & 1 ? slope : 0);
}

Vector ParticleEmitter::PathPlace(const uint8_t* particle, const Stage& stage, float age) const {
    const uint32_t key = layout.Get<uint32_t>(particle, PathKey);
    // An index past the keys gives no way at all, and the particle stays where the motion started.
    const Vector way = key < info.keys.size() ? ValueAt(info.keys[key].path, age - stage.motionAge) : Vector();
    return layout.Get<Vector>(particle, StartPlace) + way * scale;
}

Vector ParticleEmitter::AttractedPlace(uint8_t* particle, float seconds, std::span<const ParticlePull> pulls) const {
    const Vector place = layout.Get<Vector>(particle, Place);
    // Places in a record are measured from the system's origin at birth, attractors in the axes of
    // the system. The sum brings both together; the result goes back without it.
    const Vector from = place + layout.Get<Vector>(particle, FrameOrigin);
    auto velocity = layout.Get<Vector>(particle, Velocity);
    for (const ParticlePull& pull : pulls) {
        const Vector way = pull.place - from;
        const float distance = way.Length();
        // Beyond its reach an attractor does nothing, and almost on top of it there is no
        // direction to divide out.
        if (distance >= pull.reach || distance < Tolerance) continue;
        // The second vector is the direction turned a quarter about the vertical, so whirl drives
        // particles round the attractor without lifting them.
        const Vector direction = way / distance, around{-direction.y, direction.x, 0};
        // The effect fades evenly to nothing at the reach: strength 10, reach 4, distance 1 and
        // 0.1 seconds add 10 * 0.75 * 0.1 = 0.75 to the velocity.
        velocity += (direction * pull.strength + around * pull.whirl) * ((1 - distance / pull.reach) * seconds);
    }
    // The velocity is carried from step to step in the record, so unlike thrown flight this motion
    // does depend on the length of the steps.
    layout.Set(particle, Velocity, velocity);
    return place + velocity * seconds;
}

// From point to point, and again from the first.
Vector ParticleEmitter::RoundPlace(uint8_t* particle, const Stage& stage, float way) const {
    const std::vector<Vector>& points = info.keys[stage.motionKey].points;
    if (points.empty()) return layout.Get<Vector>(particle, Place);
    const Vector start = layout.Get<Vector>(particle, StartPlace);
    auto state = layout.Get<ParticleKeyState>(particle, Keys);
    size_t next = layout.Get(particle, Point, NoPoint);
    // NoPoint, which ApplyKeys writes when a motion begins, lands here and becomes the first
    // point.
    if (next >= points.size()) next = 0;
    state.walked += way;
    Vector target = start + points[next] * scale;
    float length = (target - state.from).Length();
    // After a long pause it has gone round once at the most.
    for (size_t i = 0; i < points.size() && state.walked >= length; i++) {
        // What is left over counts towards the next leg. With legs of 2 and 3 metres and 4 walked,
        // 2 remain, and the particle stands at two thirds of the second leg.
        state.walked -= length;
        state.from = target;
        next = (next + 1) % points.size();
        target = start + points[next] * scale;
        length = (target - state.from).Length();
    }
    // The loop may stop with more walked than this leg is long; the rest is dropped, or the
    // particle would overshoot its target.
    state.walked = std::min(state.walked, length);
    layout.Set(particle, Keys, state);
    layout.Set(particle, Point, static_cast<uint16_t>(next));
    // A single point, once reached, gives a leg of no length, which must not be divided by.
    return length > 0 ? state.from + (target - state.from) * (state.walked / length) : target;
}

// --- steps ----------------------------------------------------------------------------------------------------------

// Each motion begins where the one before it ended, and as fast.
void ParticleEmitter::ApplyKeys(uint8_t* particle, float age) const {
    auto state = layout.Get<ParticleKeyState>(particle, Keys);
    // The stage after key k is stages[k + 1], so key -1 means the stage before all keys. One long
    // step may pass several keys, each handled in turn. The end of the last stage must lie beyond
    // any age reached here.
    while (stages[state.key + 1].end <= age) {
        const Stage& stage = stages[state.key + 1];
        const ParticleKeyframe& key = info.keys[++state.key];
        // The key counts as passed, but the motion keeps its start place and its age.
        if (!(key.tells & ParticleKeyframe::Motion)) continue;
        Vector place = layout.Get<Vector>(particle, Place);
        if (stage.motion == ParticleMotion::Thrown) {
            // Taken at the age of the key, not of the step, so a late step does not shift the
            // handover. The place comes first, because the next line overwrites the velocity that
            // it is reckoned from.
            place = ThrownPlace(layout, particle, stage, key.age);
            layout.Set(particle, Velocity, ThrownVelocity(layout, particle, stage, key.age));
        } else if (stage.motion == ParticleMotion::Path) {
            place = PathPlace(particle, stage, key.age);
        }
        layout.Set(particle, StartPlace, place);
        // A further key in this loop, or a motion that goes on from the last place, reads it from
        // here.
        layout.Set(particle, Place, place);
        layout.Set(particle, Pulls, key.pulls);
        layout.Set(particle, PathKey, static_cast<uint32_t>(state.key));
        layout.Set(particle, Point, NoPoint);
        state.from = place;
        state.walked = 0;
    }
    layout.Set(particle, Keys, state);
}

inline void ParticleEmitter::StepParticle(const ParticleLayout& at, uint8_t* particle, double now, float seconds,
                                          std::span<const ParticlePull> pulls) const {
    constexpr float longPause = 0.25f;  // nothing is seen on its way over such a time
    if (!at.Has(BirthTime)) return;     // such ones have nothing that changes
    const auto age = static_cast<float>(now - at.Get<double>(particle, BirthTime));
    const auto earlier = at.Get<Vector>(particle, Place);
    Vector place = earlier;
    // One born within the step moves only for the time it has lived: at an age of 0.03, a step of
    // 0.1 counts as 0.03.
    seconds = std::min(seconds, age);
    if (at.Has(Keys)) {
        // The key is the first member of ParticleKeyState, so reading an int32_t fetches it alone.
        const Stage* stage = &stages[at.Get<int32_t>(particle, Keys) + 1];
        if (stage->end <= age) [[unlikely]] {
            ApplyKeys(particle, age);
            stage = &stages[at.Get<int32_t>(particle, Keys) + 1];
        }
        switch (stage->motion) {
            // Read again rather than kept from above, since ApplyKeys may have moved it to where
            // the last motion ended.
            case ParticleMotion::None: place = at.Get<Vector>(particle, Place); break;
            case ParticleMotion::Thrown: place = ThrownPlace(at, particle, *stage, age); break;
            case ParticleMotion::Path: place = PathPlace(particle, *stage, age); break;
            case ParticleMotion::Attracted: place = AttractedPlace(particle, seconds, pulls); break;
            case ParticleMotion::Round: place = RoundPlace(particle, *stage, seconds); break;
            case ParticleMotion::RoundAtStartSpeed:
                place = RoundPlace(particle, *stage, seconds * at.Get<float>(particle, StartSpeed));
                break;
        }
        at.Set(particle, Place, place);
    }
    const bool isSeen = seconds <= longPause;
    // After a long pause both places are the same, so the particle is not drawn sliding over the
    // gap.
    at.Set(particle, EarlierPlace, isSeen ? earlier : place);
    if (at.Has(Tail)) {
        const Vector speed = seconds > 0 ? (place - earlier) / seconds : Vector();
        // The tail lies back along the mean speed of this step: 0.2 metres in 0.1 seconds is 2 a
        // second, and a tail of 0.5 seconds ends 1 metre behind.
        const Vector end = place - speed * at.Get<float>(particle, Tail);
        // The old end must be saved before the next line replaces it.
        at.Set(particle, EarlierTailPlace, isSeen ? at.Get<Vector>(particle, TailPlace) : end);
        at.Set(particle, TailPlace, end);
    }
    if (at.Has(Spin)) {
        // Reckoned from the start rotation and the whole age, so no error adds up over the steps.
        const Vector turned = at.Get<Vector>(particle, Spin) * age;
        at.Set(particle, Rotation, at.Get<Vector>(particle, StartRotation) + turned);
        at.Set(particle, WorldRotation, at.Get<Vector>(particle, StartWorldRotation) + turned);
    }
}

// As far as the others have come.
void ParticleEmitter::MoveNewborn(uint8_t* particle, double seconds) const {
    // Stepped to the time of the last step, not to the present, so that the next step treats it
    // like the others. No attractors act on it here.
    StepParticle(layout, particle, stepTime, static_cast<float>(seconds), {});
    // Nothing came before, so it is not drawn on its way from the birthplace.
    layout.Set(particle, EarlierPlace, layout.Get<Vector>(particle, Place));
    layout.Set(particle, EarlierTailPlace, layout.Get<Vector>(particle, TailPlace));
}

void ParticleEmitter::StepParticles(double now, std::span<const ParticlePull> pulls) {
    const double passed = now - stepTime;
    // The second test matters when the interval is 0: a repeated call at the same time would
    // otherwise make both step times equal.
    if (passed < system.stepInterval || passed <= 0) return;
    earlierStepTime = stepTime;
    stepTime = now;
    const ParticleLayout at = layout;  // which nothing that is written into records can change
    const uint32_t stride = at.Stride();
    for (uint32_t i = 0; i < count;) {
        uint8_t* const particle = &records[size_t{i} * stride];
        if (deaths[i] < now) {
            // The last particle takes this place, its death time together with its record. The
            // index stays, because the one moved in has yet to be tested and stepped.
            deaths[i] = deaths[--count];
            std::copy_n(&records[size_t{count} * stride], stride, particle);
            continue;
        }
        StepParticle(at, particle, now, static_cast<float>(passed), pulls);
        i++;
    }
}
