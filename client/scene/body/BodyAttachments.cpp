/*
 * Keeps particle systems, lights, streaks and attractors on a body and moves them along with it
 * each frame. Update does the lights, the attractors and those particles for which FollowsFrame is
 * true; PlaceSeen does the other particles and the streaks, so the two share the particles without
 * placing one twice. Ids come from one counter for all bodies and kinds, and Remove can therefore
 * look through the kinds in turn. What has ended is dropped during these frame calls.
 */
#include "client/scene/body/BodyAttachments.h"

#include <algorithm>

#include "client/render/frame/RenderFrame.h"
#include "core/GameClock.h"

bool BodyAttachments::IsActive() const {
    return !lights.empty() || !attractors.empty() ||
           std::ranges::any_of(particles, [](const Particles& each) { return each.system->FollowsFrame(); });
}

uint32_t BodyAttachments::AttachParticles(DataID description, const Place& place, bool isShared) {
    RefHandle<ParticleSystem> system = ParticleSystem::Acquire(description, isShared);
    // The counter is raised before its value is used, so the first id is 1 and 0 is left to mean
    // failure.
    if (!system) return 0;
    system->SetShared(isShared);
    particles.push_back({++lastId, place, std::move(system)});
    return lastId;
}

bool BodyAttachments::Remove(uint32_t id) {
    if (std::erase_if(particles, [id](const Particles& each) { return each.id == id; })) return true;
    if (const auto light = std::ranges::find(lights, id, &AttachedLight::id); light != lights.end()) {
        const float fade = light->fadeTime;
        if (fade < Tolerance) return lights.erase(light), true;
        // It is at its end from now on, as far into it as it is bright.
        const double now = GameClock::GameTime();
        // The light is put into the last third of a new span of three fades, where IntensityAt
        // gives the brightness it has now. With a fade of 2 and half the light left, the duration
        // is 6 and the start 5 seconds ago: 1 - (5 - 4) / 2 is 0.5 again. UpdateLights drops it
        // when the span is over.
        const float left = IntensityAt(static_cast<float>(now - light->start), light->duration, fade);
        light->duration = 3 * fade;
        light->start = now - static_cast<double>((3 - left) * fade);
        return true;
    }
    const auto streak = std::ranges::find(streaks, id, &AttachedStreak::id);
    if (streak == streaks.end()) return false;
    (void)streak->owner->RemoveStreak(streak->streak);
    streaks.erase(streak);
    return true;
}

uint32_t BodyAttachments::AttachLight(const Light& light, const Vector& offset, float duration, float fadeTime) {
    lights.push_back({++lastId, MakeRef<Light>(light), offset, duration, fadeTime, GameClock::GameTime()});
    return lastId;
}

uint32_t BodyAttachments::AttachStreak(StreakSet& streaksOfScene, const StreakDesc& description) {
    streaks.push_back({++lastId, &streaksOfScene, &streaksOfScene.AddStreak(description)});
    return lastId;
}

void BodyAttachments::AttachAttractor(const ParticleAttractor::Settings& settings, const Position& place) {
    attractors.push_back(std::make_unique<ParticleAttractor>(place, settings));
}

void BodyAttachments::Clear() {
    // The streaks belong to their sets, so each is given back before its pointer is forgotten.
    for (const AttachedStreak& each : streaks)
        (void)each.owner->RemoveStreak(each.streak);
    streaks.clear();
    particles.clear();
    lights.clear();
    attractors.clear();
}

// --- every frame ----------------------------------------------------------------------------------------------------

float BodyAttachments::IntensityAt(float elapsed, float duration, float fadeTime) {
    if (duration <= 0 || fadeTime < Tolerance) return 1;
    // With a duration of 10 and a fade of 2 it rises until 2 and falls from 8, so it is at half at
    // 1 and at 9. A duration of no more than two fades leaves nothing between, and the light stays
    // full.
    const float in = std::min(fadeTime, duration), out = std::max(duration - fadeTime, in);
    if (in >= out) return 1;  // it has no time to fade
    if (elapsed < in) return std::max(elapsed / in, 0.0f);
    return elapsed < out ? 1 : std::max(1 - (elapsed - out) / (duration - out), 0.0f);
}

void BodyAttachments::UpdateLights(const Body& body, float share) {
    const double now = GameClock::GameTime();
    // A duration of 0 never runs out here.
    std::erase_if(lights, [now](const AttachedLight& each) {
        return each.duration > 0 && each.start + static_cast<double>(each.duration) <= now;
    });
    for (const AttachedLight& each : lights) {
        Light& light = *each.light;
        const auto elapsed = static_cast<float>(now - each.start);
        const float strength = share * IntensityAt(elapsed, each.duration, each.fadeTime);
        const Vector place = body.position.frame.LocalToGlobal(each.offset.ScaledBy(body.scale));
        // The light is marked as changed only when its cell, strength or place differs, but it is
        // added to the frame's lights every time.
        if (light.cellId != body.position.cellId || light.colorScale != strength || !light.position.IsEqual(place)) {
            light.kind = LightKind::Point;
            light.cellId = body.position.cellId;
            light.position = place;
            light.colorScale = strength;
            light.MarkChanged();
        }
        body.frame.lights.AddLight(each.light, false);
    }
}

void BodyAttachments::Update(const Body& body, float intensity) {
    UpdateLights(body, intensity);
    std::erase_if(attractors, [](const auto& each) { return each->HasEnded(); });
    for (const auto& each : attractors)
        each->MoveTo(body.position, body.frame.FrameNumber());
    PlaceParticles(body, true);
}

void BodyAttachments::PlaceSeen(const Body& body) {
    PlaceParticles(body, false);
    const float width = std::max({body.scale.x, body.scale.y, body.scale.z});
    for (const AttachedStreak& each : streaks)
        each.streak->Attach(body.frame.FrameNumber(), body.position, width);
}

void BodyAttachments::PlaceParticles(const Body& body, bool thatStayBehind) {
    for (size_t i = 0; i < particles.size();) {
        const Particles& each = particles[i];
        // The index goes on only past what stays; see the removal below.
        if (each.system->FollowsFrame() != thatStayBehind) {
            i++;
            continue;
        }
        AnimTransform place = each.place.offset;
        // NoPart becomes a huge number as size_t and fails this test, as does a part that the body
        // lacks; the offset then counts from the body itself.
        if (const auto part = static_cast<size_t>(each.place.part); part < body.parts.size())
            place = AnimTransform::Within(body.parts[part], place);
        Position at = body.position;
        at.frame.origin = body.position.frame.LocalToGlobal(place.origin.ScaledBy(body.scale));
        at.frame.SetRotation(each.place.positionOnly
                                 ? Quaternion()
                                 : Quaternion::Multiply(body.position.frame.GetRotation(), place.rotation));
        each.system->Place(body.frame.FrameNumber(), at, place.scale.ScaledBy(body.scale));
        if (each.system->IsFinished()) {
            // The last one takes the place of the finished one, and the index stays so that it
            // gets its turn too. The order of the particles is not kept.
            std::swap(particles[i], particles.back());
            particles.pop_back();
        } else {
            i++;
        }
    }
}
