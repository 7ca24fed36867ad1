/*
 * Runs particle systems from their first placement until their last particle is gone. Placing a
 * system notes where it stands and, once a frame, lets its emitters give birth and step; drawing
 * then builds its vertices once, shows them at each noted place and clears the list. Acquired
 * systems are listed as active for as long as they are held. Those played without a handle, or
 * released while particles still live, become orphans, which UpdateAll places, draws and finally
 * drops. All of them draw through one shared vertex buffer, which InitShared must make first.
 */
#include "client/render/effects/ParticleSystem.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/effects/EffectOptions.h"
#include "client/render/effects/ParticleAttractor.h"
#include "client/render/frame/RenderFrame.h"
#include "client/render/geometry/Quads.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"

// --- what all share -------------------------------------------------------------------------------------------------

bool ParticleSystem::InitShared(RenderFrame& frame) {
    // Set before the early return, so that a later frame object gets its callback too. It holds a
    // reference, so the frame must outlive it.
    frame.SetParticles([&frame] { DrawPlaced(frame); });
    if (shared) return true;
    auto made = std::make_unique<Shared>();
    if (!RenderDevice::Get() || !made->vertices.Init(MostVertices, ParticleVertex::Format, false)) return false;
    FillQuads(made->quads, MostVertices / 4);
    shared = std::move(made);
    return true;
}

void ParticleSystem::ShutdownAll() {
    // Systems that are still held stay in the active list. Without the shared vertices they draw
    // nothing, and their last release deletes them.
    orphans.clear();
    shared.reset();
}

RefHandle<ParticleSystem> ParticleSystem::Acquire(DataID descriptionId, bool reuses) {
    const auto isAlike = [&](const ParticleSystem* each) {
        return each->GetID() == descriptionId && each->IsReusable();
    };
    // A reusable system is stepped once a frame and drawn at each of its placements, so many
    // holders can share one.
    const auto found = reuses ? std::ranges::find_if(active, isAlike) : active.end();
    if (found != active.end()) return RefHandle<ParticleSystem>::Share(*found);
    RefHandle<ParticleEmitterDesc> description = FetchData<ParticleEmitterDesc>(descriptionId);
    if (!description) return {};
    RefHandle<ParticleSystem> system = MakeRef<ParticleSystem>(std::move(description));
    // The list owns nothing; Release takes the pointer out again before the system goes.
    active.push_back(system.Get());
    return system;
}

bool ParticleSystem::PlayAt(DataID descriptionId, const Position& at, const Vector& scale) {
    RefHandle<ParticleEmitterDesc> description = FetchData<ParticleEmitterDesc>(descriptionId);
    // The caller gets no handle to end it with, so a system without an end is refused.
    if (!shared || !description || description->GetDuration() < 0) return false;
    orphans.push_back({std::make_unique<ParticleSystem>(std::move(description)), {at, scale}});
    return true;
}

void ParticleSystem::DrawPlaced(RenderFrame& frame) {
    for (ParticleSystem* const each : active)
        each->DrawPlacements(frame);
}

void ParticleSystem::UpdateAll(RenderFrame& frame) {
    // What the frame's callback has already drawn is not drawn twice, since drawing clears the
    // placements.
    DrawPlaced(frame);
    std::erase_if(orphans, [&frame](const Orphan& each) {
        // Nobody else places an orphan, so it is placed again where it last stood. This also
        // advances it, and must come before the test for its end.
        each.system->Place(frame.FrameNumber(), each.last.place, each.last.scale);
        if (each.system->IsFinished()) return true;
        each.system->DrawPlacements(frame);
        return false;
    });
}

// --- its life -------------------------------------------------------------------------------------------------------

ParticleSystem::ParticleSystem(RefHandle<ParticleEmitterDesc> ofDescription)
    : description(std::move(ofDescription)), firstTime(GameClock::GameTime()) {
    // Emitters keep references into the description, which the handle held by this system keeps
    // loaded.
    emitters.reserve(description->emitters.size());
    for (const ParticleEmitterInfo& each : description->emitters)
        emitters.emplace_back(*description, each);
}

double ParticleSystem::Now() const {
    // Should the clock read less than when the system was made, time stands still instead of
    // running before its start.
    return std::max(GameClock::GameTime(), firstTime);
}

double ParticleSystem::EndOfBirths() const {
    // Pre-roll counts towards the lifetime: made at 100 with a pre-roll of 2 and a lifetime of 5,
    // it starts at 98 and bears until 103.
    return description->systemLifetime > 0 ? startTime + description->systemLifetime : HUGE_VAL;
}

bool ParticleSystem::IsReusable() const {
    // One that follows a frame has a single frame for its newborns and cannot serve several
    // holders at different places.
    return description->material && !description->followsFrame && isShared;
}

bool ParticleSystem::IsUnwanted() const {
    // The option governs only systems in which some emitter uses attractors.
    return std::ranges::any_of(emitters, &ParticleEmitter::UsesAttractors) &&
           !IsEffectWanted(OptionNamed("VolumetricFogEffects"));
}

int32_t ParticleSystem::Release() {
    if (--references > 0) return references;
    std::erase(active, this);
    // What is shown by the interface has no cell, and ends with it.
    const bool livesOn =
        shared && isStarted && last.place.cellId && !stopsWhenReleased && !IsReusable() && !IsFinished();
    if (livesOn) {
        // With no references left, Advance lets nothing more be born; the orphan only lives out
        // its particles.
        orphans.push_back({std::unique_ptr<ParticleSystem>(this), last});
    } else {
        delete this;
    }
    return 0;
}

bool ParticleSystem::IsFinished() {
    constexpr double longest = 10000;  // seconds that particles may still live
    const double now = Now();
    // While it is held, within its lifetime and with an emitter that is not done, it goes on even
    // if no particle is alive at the moment.
    const bool bears = references > 0 && now <= EndOfBirths() &&
                       !std::ranges::all_of(emitters, [now](const auto& each) { return each.IsDone(now); });
    if (bears) return false;
    // Marks the first time that births were found to be over. From then on it ends with its last
    // particle, or after the longest wait, whichever is sooner.
    if (finishMark < 0) finishMark = now;
    return liveParticles == 0 || now > finishMark + longest;
}

void ParticleSystem::Place(uint32_t frameNumber, const Position& at, const Vector& scale) {
    const bool isNewFrame = !isStarted || frameNumber != placedIn;
    // Calls within one frame add up to several placements, except for a system that follows a
    // frame: its last call replaces those before.
    if (isNewFrame || description->followsFrame) placements.clear();
    placedIn = frameNumber;
    last = {at, description->instanceScaling == ParticleEmitterDesc::ScalesInstances ? scale : Vector{1, 1, 1}};
    placements.push_back(last);
    if (!isStarted) {
        isStarted = true;
        // The first cell becomes the one that a following system is measured in. Later frames are
        // brought into it by the block offset, so its particles stay put when the system crosses
        // into another cell.
        homeCell = at.cellId;
        // Setting the start back by the pre-roll makes the first update bring forth what would
        // have been born by then.
        startTime = firstTime - description->preRoll;
        for (size_t i = 0; i < emitters.size(); i++)
            emitters[i].Start(startTime + description->emitters[i].startDelay);
    }
    if (description->followsFrame) {
        frame = at.frame;
        frame.origin += LandDefs::BlockOffset(homeCell, at.cellId);
        for (ParticleEmitter& each : emitters)
            each.SetPlacement(frame, last.scale.z);
    }
    // Only the first placement of a frame moves time on. It comes last, so that emitters are
    // started and stand at their new frame before they give birth.
    if (isNewFrame) Advance(frameNumber);
}

void ParticleSystem::EmitAt(const Position& place) {
    if (!isStarted || !description->followsFrame) return;
    for (ParticleEmitter& each : emitters) {
        each.Emit(Now(), last.place.GetOffset(place));
        // This may count particles twice, but drawing and the test for the end only ask whether
        // there are none.
        liveParticles += each.Count();  // if only until the next advance: they are drawn in this frame
    }
}

void ParticleSystem::FindPulls(uint32_t frameNumber) {
    pulls.clear();
    for (const ParticleAttractor* const each : ParticleAttractor::All()) {
        if (!each->IsActive(frameNumber)) continue;
        // Where all places of its particles are measured from.
        const Vector origin = description->followsFrame ? Vector() : last.place.frame.origin;
        // A following system measures from its home cell, the others from their last placement. An
        // attractor at 10 along an axis, with such a system at 4 in the same block, pulls towards
        // 6.
        const uint32_t cell = description->followsFrame ? homeCell : last.place.cellId;
        const Vector place = each->Place().frame.origin + LandDefs::BlockOffset(cell, each->Place().cellId);
        const ParticleAttractor::Settings& settings = each->GetSettings();
        pulls.push_back({place - origin, settings.strength, settings.reach, settings.whirl});
    }
}

void ParticleSystem::Advance(uint32_t frameNumber) {
    // An unwanted system stands still: neither births nor steps happen.
    if (IsUnwanted()) return;
    const double now = Now();
    if (std::ranges::any_of(emitters, &ParticleEmitter::UsesAttractors)) FindPulls(frameNumber);
    liveParticles = 0;
    for (ParticleEmitter& each : emitters) {
        // Births stop at the end of the lifetime, while the steps below run on to the present.
        // Births come first, so that newborns take part in this step.
        if (references > 0) each.Update(std::min(now, EndOfBirths()));
        each.StepParticles(now, pulls);
        liveParticles += each.Count();
    }
}

// --- drawing --------------------------------------------------------------------------------------------------------

ParticleSystem::VertexCounts ParticleSystem::BuildVertices(const ParticleView& view,
                                                           std::span<ParticleVertex> out) const {
    VertexCounts counts;
    // Quads are written before all triangles, whatever the order of the emitters, because
    // DrawPlacement expects two unbroken runs. With 40 quad vertices, triangles begin at vertex
    // 40. Emitters of mode 0 are left out.
    for (const uint32_t mode : {4u, 3u}) {
        for (const ParticleEmitter& each : emitters) {
            if (each.VertexMode() != mode) continue;
            const uint32_t built = each.BuildVertices(view, out.subspan(counts.quads + counts.triangles));
            (mode == 4 ? counts.quads : counts.triangles) += built;
        }
    }
    return counts;
}

void ParticleSystem::DrawPlacements(RenderFrame& picture) {
    const bool isSeen = shared && !placements.empty() && picture.IsCurrentFrame(placedIn) && liveParticles > 0 &&
                        description->material && description->material->Rebuild() && !IsUnwanted();
    // Placements are dropped even when nothing is drawn, so that they do not pile up or show in a
    // later frame.
    if (!isSeen) return placements.clear();
    const Frame& eye = picture.Viewer().frame;
    // A following system gets its scale here, in the vertices; the others get theirs from the
    // world matrix, so neither is scaled twice.
    const ParticleView view{.now = Now(),
                            .axes = {eye.GetRight(), eye.GetForward(), eye.GetUp()},
                            .origin = frame.origin,
                            .scale = description->followsFrame ? last.scale.z : 1};
    // Each system writes from the first vertex on, so its placements are drawn before another one
    // builds.
    auto* const room = reinterpret_cast<ParticleVertex*>(shared->vertices.LockVertices(0, MostVertices));
    const VertexCounts counts = BuildVertices(view, {room, MostVertices});
    shared->vertices.UnlockVertices(false);
    DrawCache caches[2];
    for (const Placement& each : placements)
        DrawPlacement(picture, each, counts, caches);
    placements.clear();
}

void ParticleSystem::DrawPlacement(RenderFrame& picture, const Placement& placement, const VertexCounts& counts,
                                   DrawCache (&caches)[2]) {
    constexpr float reach = 1;  // within which lamps light all of it
    const Position& place = placement.place;
    const float distance = picture.Viewer().Distance(place);
    const float fading = description->fadeEnd - description->fadeStart;
    if (distance > description->fadeEnd) return;
    float strength = 1;
    // With fading from 40 to 60, a distance of 50 leaves 1 - 10 / 20 = 0.5. A range of almost
    // nothing is not divided by: the system then stays at full strength up to its end.
    if (distance > description->fadeStart && fading > Tolerance)
        strength -= (distance - description->fadeStart) / fading;

    picture.lights.GatherLights(place, reach, lights);
    picture.lights.SetupObjectLights(*RenderDevice::Get(), picture.Viewer().cellId, place, reach, lights);
    Matrix4 world;
    if (!description->followsFrame) world.SetScale(placement.scale.x, placement.scale.y, placement.scale.z);
    // Vertices are measured from the origin of the system, so the matrix only has to move them to
    // this place within its own cell.
    world.SetRow(3, place.frame.origin);
    picture.SetOriginCell(place.cellId);
    picture.SetWorldMatrix(world);
    GeometryDraw draw{.material = *description->material->Drawn(), .color = {1, 1, 1, strength}};
    if (counts.quads) {
        draw.cache = &caches[0];
        // Four vertices make two triangles, so 40 vertices give 20 triangles and a highest index
        // of 39.
        draw.highestIndex = counts.quads - 1;
        (void)shared->vertices.DrawIndexedRange(shared->quads, 0, counts.quads / 2, draw);
    }
    if (counts.triangles) {
        draw.cache = &caches[1];
        (void)shared->vertices.DrawRange(counts.quads, counts.triangles / 3, draw);
    }
    // Whatever is drawn next expects the viewer's cell again. The early return above comes before
    // the cell is changed.
    picture.SetOriginCell(picture.Viewer().cellId);
}
