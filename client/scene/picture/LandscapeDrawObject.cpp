/*
 * Joins the grid of land blocks to the vertices that draw it, to the light of the hour and to the
 * shadows. What changes the centre, the reach or the options ends in OnCenterChanged, which
 * rebuilds the vertices and marks them dirty; the next UpdateLighting lights them and asks for new
 * shadows, which PrepareShadows draws bit by bit. `lightStamp` rises whenever the light on the
 * ground has changed. The other methods answer questions about ground, water and light from this
 * state.
 */
#include "client/scene/picture/LandscapeDrawObject.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/land/RgnData.h"
#include "core/GameClock.h"
#include "core/config/Chosen.h"

// --- its life -------------------------------------------------------------------------------------------------------

void LandscapeDrawObject::Rebuild() {
    // The grid goes first, because Restart reads its radii and its centre.
    LandscapeGrid::Rebuild();
    Restart();
    environment.Refresh();
}

LandShade LandscapeDrawObject::MakeShade() {
    LandShade shade;
    // This stays null when the device cannot have the picture. Shadows and clouds do not depend on
    // each other: without a cloud texture the shade still carries the shadows.
    if (hasShadows) shade.shadows = shadows.Picture();
    const auto surfaces = hasCloudShadows ? FetchData<SfdData>(GetRegionSurfaceId()) : RefHandle<SfdData>();
    if (!surfaces || !surfaces->detailTexture) return shade;
    shade.clouds = GetTextureObject(surfaces->detailTexture);
    shade.cloudScale = surfaces->detailScale;
    shade.driftU = surfaces->detailScrollU;
    shade.driftV = surfaces->detailScrollV;
    return shade;
}

void LandscapeDrawObject::Restart() {
    // `isReady` must be set before OnCenterChanged, which does nothing without it. Where there is
    // no centre yet, the vertices wait for one.
    isReady = renderer.Init(Radius(), DrawRadius(), MakeShade(), fineRadius);
    if (Center()) OnCenterChanged(Center());
}

void LandscapeDrawObject::FollowOptions() {
    constexpr int32_t BlocksAChoice = 2, Farthest = 8;
    const auto wanted = static_cast<int32_t>(ChoiceOf(OptionNamed("LandscapeDrawDistance"))) * BlocksAChoice;
    // The option decides only how far the land is fine: choice 3 gives 3 * 2 = 6 blocks. The land
    // itself is drawn to 8. SetDrawRadius restarts by itself with the new `fineRadius`, hence the
    // else.
    const bool isFiner = std::exchange(fineRadius, wanted) != wanted;
    if (DrawRadius() != Farthest) {
        SetDrawRadius(Farthest);
    } else if (isFiner && isReady) {
        Restart();
    }
    const bool wantsShadows = IsChosen(OptionNamed("LandscapeStaticObjectShadows"));
    const bool wantsClouds = IsChosen(OptionNamed("LandscapeCloudShadows"));
    if (wantsShadows == hasShadows && wantsClouds == hasCloudShadows) return;
    hasShadows = wantsShadows;
    hasCloudShadows = wantsClouds;
    // The renderer gets its shade only in Init, so another choice needs a restart. Before the land
    // is ready the choices are just kept for the first one.
    if (isReady) Restart();
}

void LandscapeDrawObject::Shutdown() {
    LandscapeGrid::Shutdown();
    renderer.Release();
    isReady = false;
}

void LandscapeDrawObject::Clear() {
    LandscapeGrid::Clear();
    viewer = Position();
}

void LandscapeDrawObject::FlushBlocks() {
    LandscapeGrid::FlushBlocks();
    // The centre is the same as before, but the vertices must be made again from the blocks that
    // come now.
    if (Center()) OnCenterChanged(Center());
}

void LandscapeDrawObject::SetDrawRadius(int32_t blocks) {
    if (blocks == DrawRadius()) return;
    LandscapeGrid::SetDrawRadius(blocks);
    if (isReady) Restart();
}

void LandscapeDrawObject::OnCenterChanged(uint32_t cellId) {
    if (!isReady) return;
    // The vertices come first, since Follow lays the shown shadows over them. They get their light
    // in the next UpdateLighting, for which they are marked.
    renderer.Rebuild(cellId);
    if (hasShadows) shadows.Follow(renderer, cellId);
    isDirty = true;
}

// --- edits ----------------------------------------------------------------------------------------------------------

bool LandscapeDrawObject::EditVertex(uint32_t cellId, int32_t x, int32_t y, LandEdit kind, uint32_t value) {
    if (!LandscapeGrid::EditVertex(cellId, x, y, kind, value)) return false;
    // Only a height moves a vertex at once; other kinds are left to the grid here. The edit counts
    // as done even if the renderer did not take it.
    if (kind == LandEdit::Height) (void)renderer.UpdateVertex(cellId, x, y);
    return true;
}

void LandscapeDrawObject::ApplyPendingEdits(LandEdit kind) {
    LandscapeGrid::ApplyPendingEdits(kind);
    if (kind != LandEdit::C && Center()) OnCenterChanged(Center());
}

// --- the viewer -----------------------------------------------------------------------------------------------------

// His block may come later than he, and its water may change.
void LandscapeDrawObject::SetViewer(const Position& eye) {
    const LandCell* const cell = FindCell(eye.cellId);
    // `water` means something only while `hasWater` is true, so whoever reads it must ask for that
    // first.
    hasWater = cell && cell->GetWaterPlane(water);
    environment.SetViewerCell(eye, hasWater ? &water : nullptr);
    viewer = eye;
}

bool LandscapeDrawObject::UpdateLighting() {
    constexpr double Unnoticed = 0.0005;  // seconds of a frame
    // Work for later is done in each frame, within half a millisecond, even when the light has not
    // changed.
    renderer.PrepareAhead(GameClock::Now() + Unnoticed);
    (void)environment.Update(viewer);
    if (!isDirty) return false;
    isDirty = false;
    renderer.SetSunPlace(BetweenSunPlaces(environment.Sun()));
    renderer.ApplyLighting(environment.Sun(), environment.Light().sunColor, environment.GetAmbient());
    // The shadows fall by the sun that was just set, so the shown picture is out of date.
    shadows.Restart();
    lightStamp++;
    return true;
}

// The light that comes from everywhere.
RGBAColor LandscapeDrawObject::LeftInShadow() const {
    // The rays point down, so -z tells how squarely they meet flat ground; a sun below the horizon
    // counts as 0. With 0.3 from everywhere and a sun of 0.6 at z = -0.5, about 0.3 / (0.3 + 0.3)
    // = 0.5 is left. Tolerance prevents a division by zero in full darkness.
    const float facing = std::max(0.0f, -environment.Sun().z);
    const RGBAColor& sun = environment.Light().sunColor;
    RGBAColor left = environment.GetAmbient();
    for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
        left.*channel /= left.*channel + facing * sun.*channel + Tolerance;
    left.a = 1;
    return left;
}

bool LandscapeDrawObject::PrepareShadows(RenderFrame& frame) {
    if (!hasShadows || !isReady) return false;
    size_t count = 0;
    for (const LandscapeBlock* const block : Window())
        count += block && block->IsPrepared() ? block->ObjectCount() : 0;
    // Blocks are prepared one by one, and things come and go with them; another count than last
    // time asks for a new picture.
    if (std::exchange(thingCount, count) != count) shadows.Restart();
    const bool isNew = shadows.Update(frame, renderer, *this, environment.Sun(), LeftInShadow());
    if (isNew) lightStamp++;
    return isNew;
}

void LandscapeDrawObject::KeepOffWater(Position& eye, float distance) const {
    const LandCell* const cell = FindCell(eye.cellId);
    Plane surface;
    if (!cell || !cell->GetWaterPlane(surface)) return;
    const float height = surface.Distance(eye.frame.origin);
    // The eye is pushed away on the side where it is: with a distance of 0.5 and a height of -0.2,
    // z changes by -0.5 + 0.2 = -0.3, and over level water it then lies 0.5 below.
    if (std::fabs(height) < distance) eye.frame.origin.z += std::copysign(distance, height) - height;
}

bool LandscapeDrawObject::IsViewerUnderwater() const {
    constexpr float Little = 0.0002f;
    // The small margin keeps an eye that lies right at the surface above water.
    return hasWater && water.Distance(viewer.frame.origin) < -Little;
}

std::vector<float> LandscapeDrawObject::FindWatersBelow(float height) const {
    return IsViewerUnderwater() ? std::vector<float>() : renderer.FindWaterLevels(viewer, height);
}

// --- the picture ----------------------------------------------------------------------------------------------------

void LandscapeDrawObject::UpdateVisibility(const ViewedFrom& view) {
    for (LandscapeBlock* const block : Window()) {
        if (block) block->UpdateVisibility(view);
    }
}

void LandscapeDrawObject::CollectDrawables(DrawList& list, const ViewedFrom& view) {
    for (LandscapeBlock* const block : Window()) {
        if (block) block->CollectDrawables(list, view, true, true);
    }
}

bool LandscapeDrawObject::GetTerrainQuad(const Position& place, LandBlockRenderer::Quad& out) const {
    const auto& [x, y, z] = place.frame.origin;
    return renderer.GetQuad(place.cellId, renderer.SquareOf(x), renderer.SquareOf(y), out);
}

float LandscapeDrawObject::GetLightAt(const Position& place, bool withThings) const {
    float light = 1;
    // Where the renderer knows no light for the place, it counts as fully lit. Otherwise both
    // shares are multiplied: 0.8 from the ground and 0.5 under a tree give 0.4.
    if (!renderer.GetLightAt(place, light)) return 1;
    return withThings && hasShadows ? light * shadows.GetLightAt(renderer.GetShadowPlace(place)) : light;
}

void LandscapeDrawObject::CollectTriangles(const Position& place, float radius,
                                           std::vector<GroundTriangle>& out) const {
    const int32_t squares = LandDefs::BlockVertexIntervals();
    const Vector& centre = place.frame.origin;
    // The renderer's corners are measured from the centre's block; this brings them into the block
    // of `place`.
    const Vector offset = LandDefs::BlockOffset(place.cellId, Center());
    const int32_t east = renderer.SquareOf(centre.x + radius), north = renderer.SquareOf(centre.y + radius);
    // Takes all squares that a box of this radius touches, so some triangles may lie farther off
    // than the radius. They are added to `out`, which is not emptied.
    for (int32_t x = renderer.SquareOf(centre.x - radius); x <= east; x++) {
        for (int32_t y = renderer.SquareOf(centre.y - radius); y <= north; y++) {
            // Rounds down, also below zero. If a block had 8 squares, -1 and -8 would lie one
            // block back and -9 two; square -1 is then -1 + 8 = 7 in that block.
            const auto blocksAway = [squares](int32_t at) { return at < 0 ? (at + 1) / squares - 1 : at / squares; };
            const uint32_t block = LandDefs::LandBlockIdAtOffset(place.cellId, blocksAway(x), blocksAway(y));
            LandBlockRenderer::Quad quad;
            if (!block || !renderer.GetQuad(block, x - blocksAway(x) * squares, y - blocksAway(y) * squares, quad))
                continue;
            for (size_t i = 0; i < std::size(quad.indices); i += 3) {
                GroundTriangle& triangle = out.emplace_back();
                for (size_t corner = 0; corner < 3; corner++)
                    triangle.corners[corner] = quad.corners[quad.indices[i + corner]].position + offset;
            }
        }
    }
}
