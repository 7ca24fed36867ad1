/*
 * Grows, fades and draws the ribbons behind moving things. Attach only notes the newest place;
 * Update turns it into cross sections and ages those that are there; Draw writes the ribbons into
 * one vertex buffer and then draws them one by one as strips. In a frame Attach has to come first,
 * then Update, then Draw, which passes over a ribbon that was not attached in that frame. Sections
 * are kept relative to the block of homeCell, so Draw makes that cell the origin for each ribbon.
 */
#include "client/render/effects/StreakSet.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/effects/EffectOptions.h"
#include "client/render/effects/ParticleEmitter.h"
#include "client/render/frame/RenderFrame.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"

Streak::Streak(const StreakDesc& ofDescription) : description(ofDescription), birth(GameClock::GameTime()) {
    if (description.materialId) material = FetchData<MaterialInstance>(description.materialId);
}

double Streak::LastsFor() const {
    constexpr double Little = 0.1;  // which is seen no more
    // With a fadeTime of 0.5 a piece is dropped after 0.6 seconds; its alpha has been 0 since 0.5.
    return description.fadeTime + Little;
}

void Streak::Attach(uint32_t frameNumber, const Position& position, float newWidth) {
    // Whoever comes back from elsewhere leaves no ribbon across the land.
    const bool beginsAnew =
        !place || GameClock::GameTime() - earlierTime > LastsFor() || (place->cellId == 0 && position.cellId != 0);
    if (beginsAnew) {
        sections.clear();
        // May change only together with the clearing of the sections, whose points are measured
        // from it.
        homeCell = position.cellId;
        // Otherwise Update would fill the gap from the old place with pieces.
        earlierPlace = {};
    }
    place = position;
    width = newWidth;
    attachedIn = frameNumber;
    hasMoved = true;
}

Streak::CrossSection Streak::SectionAt(const Position& at, double time) const {
    const Vector offset = LandDefs::BlockOffset(homeCell, at.cellId);
    return {time, at.frame.LocalToGlobal(description.left * width) + offset,
            at.frame.LocalToGlobal(description.right * width) + offset};
}

// The last piece ends where the frame is; once it is long enough, another one begins.
void Streak::Grow(const Position& at, double time) {
    // Happens at the start and when the rest has faded. The ribbon then begins with both ends in
    // one spot and its length at 0.
    if (sections.size() < 2) sections.assign(2, SectionAt(at, time));
    const CrossSection& before = sections[sections.size() - 2];
    CrossSection end = SectionAt(at, time);
    // The edge that moved farther counts, as a blade that turns about its hilt moves almost only
    // one of them.
    const float moved = std::max((end.left - before.left).Length(), (end.right - before.right).Length());
    end.length = before.length + moved;
    sections.back() = end;
    // The copy becomes the new moving end, and the one before it stays fixed. With a segmentLength
    // of 0.1, a move of 0.06 only shifts the end; once it is 0.12 away, it is fixed there.
    if (moved >= description.segmentLength ||
        (description.timeStep != 0 && time - before.time >= description.timeStep)) {
        sections.push_back(end);
    }
}

void Streak::Update(double now) {
    // The flag is cleared even when the ribbon no longer grows, so one Attach counts for one
    // Update at most. Fading below goes on either way.
    if (std::exchange(hasMoved, false) && IsGrowing(now)) {
        // A quick swing is a bow, however few frames see it.
        constexpr int mostPieces = 16;
        int pieces = 1;
        if (earlierPlace && LandDefs::SameBlock(earlierPlace->cellId, place->cellId)) {
            const CrossSection from = SectionAt(*earlierPlace, now), to = SectionAt(*place, now);
            const float way = std::max((to.left - from.left).Length(), (to.right - from.right).Length());
            // A way of 0.32 with a segmentLength of 0.1 gives 4 pieces. Tolerance keeps a
            // segmentLength of 0 from dividing by zero.
            pieces = 1 + WholePart(way / std::max(description.segmentLength, Tolerance), 0, mostPieces - 1);
        }
        for (int i = 1; i < pieces; i++) {
            const double part = static_cast<double>(i) / pieces;
            Position between = *place;
            between.Interpolate(*earlierPlace, *place, static_cast<float>(part));
            // The times are spread like the places, so that the pieces of one swing fade one after
            // another and not all at once.
            Grow(between, earlierTime + (now - earlierTime) * part);
        }
        Grow(*place, now);
        earlierPlace = place;
        earlierTime = now;
    }
    std::erase_if(sections, [&](CrossSection& each) {
        const double age = now - each.time;
        // Squared below, so it fades quickly at first: halfway through fadeTime alpha is 0.25.
        // Without a fadeTime a piece is seen only at the very time it was made.
        const double left = description.fadeTime > 0 ? std::max(0.0, 1 - age / description.fadeTime) : age <= 0;
        each.alpha = static_cast<float>(left * left);
        return age > LastsFor();
    });
}

uint32_t Streak::BuildVertices(std::span<ParticleVertex> out) const {
    // A strip needs two sections. A ribbon that does not fit as a whole is left out, not cut
    // short.
    if (sections.size() < 2 || 2 * sections.size() > out.size()) return 0;
    ParticleVertex* vertex = out.data();
    for (const CrossSection& each : sections) {
        RGBAColor color = description.color;
        color.a *= each.alpha;
        const uint32_t packed = PackClamped(color);
        // Follows the length of the ribbon and not its age, so the texture stays where it was laid
        // while the end moves on.
        const float u = each.length * description.textureRepeat;
        *vertex++ = {each.left, {0, 0, 1}, packed, u, 0};
        *vertex++ = {each.right, {0, 0, 1}, packed, u, 1};
    }
    return static_cast<uint32_t>(2 * sections.size());
}

StreakSet::StreakSet() {
    MaterialLayer& layer = glow.layers.emplace_back(MakeScreenLayer({}, false));
    // Adds its light to what is behind, weighted by alpha, so a faded piece adds nothing.
    layer.SetBlend(platform::BlendFactor::SourceAlpha, platform::BlendFactor::One);
    layer.depthCompare = platform::Compare::LessEqual;
    layer.stages[0].SetColor(platform::TextureOperation::SelectArgument1, platform::TextureArgument::Diffuse,
                             platform::TextureArgument::Diffuse);
    layer.stages[0].SetAlpha(platform::TextureOperation::SelectArgument1, platform::TextureArgument::Diffuse,
                             platform::TextureArgument::Diffuse);
}

// Destroys the streak, so the reference that AddStreak gave is dead afterwards.
bool StreakSet::RemoveStreak(const Streak* streak) {
    return std::erase_if(streaks, [streak](const auto& each) { return each.get() == streak; }) > 0;
}

void StreakSet::Update() {
    for (const std::unique_ptr<Streak>& each : streaks)
        each->Update(GameClock::GameTime());
}

void StreakSet::Draw(RenderFrame& frame) {
    if (streaks.empty() || !IsEffectWanted(OptionNamed("StreakEffects"))) return;
    if (vertices.Count() == 0 && !vertices.Init(MostVertices, ParticleVertex::Format, false)) return;
    auto* const room = reinterpret_cast<ParticleVertex*>(vertices.LockVertices(0, MostVertices));
    uint32_t used = 0;
    for (const std::unique_ptr<Streak>& each : streaks) {
        each->firstVertex = used;
        // A ribbon not attached in this frame gets 0 vertices and is skipped below, but keeps its
        // sections.
        each->vertexCount =
            frame.IsCurrentFrame(each->attachedIn) ? each->BuildVertices({room + used, MostVertices - used}) : 0;
        used += each->vertexCount;
    }
    vertices.UnlockVertices(false);
    for (const std::unique_ptr<Streak>& each : streaks) {
        // Also keeps the count of triangles, two less than that of the vertices, from wrapping
        // below zero.
        if (each->vertexCount == 0) continue;
        const bool hasOwn = each->material && each->material->Rebuild();
        frame.SetOriginCell(each->homeCell);
        frame.SetWorldMatrix({});
        (void)vertices.DrawRange(
            each->firstVertex, each->vertexCount - 2,
            {.material = hasOwn ? *each->material->Drawn() : glow, .type = platform::Primitive::TriangleStrip});
    }
    // Undoes the origins set in the loop, so that what is drawn next is measured from the viewer's
    // cell again.
    frame.SetOriginCell(frame.Viewer().cellId);
}
