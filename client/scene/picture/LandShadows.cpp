/*
 * Draws the land's things as the sun sees them into `next`, over several frames, and copies the
 * whole picture into `shown`, which the ground's materials use. Restart only asks for a picture;
 * Update begins it, goes on with it and finishes it, with the view it began with kept in
 * `nextView`. Nothing is drawn before Picture has made the textures. After each finished picture a
 * smaller copy is read back, from which GetLightAt answers.
 */
#include "client/scene/picture/LandShadows.h"

#include <algorithm>
#include <array>
#include <utility>

#include "client/render/RenderDevice.h"
#include "core/GameClock.h"
#include "core/math/Scalar.h"

namespace {

constexpr RGBAColor White{1, 1, 1, 1};
constexpr double Unnoticed = 0.002;  // seconds of a frame

RefHandle<Texture> MakeTarget(const RenderDevice& device) {
    RefHandle<Texture> target = device.CreateTexture();
    const auto code = static_cast<uint32_t>(device.Formats().renderTexture);
    return target->Create2D(LandShadows::Side, LandShadows::Side, 1, code, Texture::RenderTarget)
               ? target
               : RefHandle<Texture>();
}

}  // namespace

const RefHandle<Texture>& LandShadows::Picture() {
    RenderDevice* const device = RenderDevice::Get();
    // `shown` is made last, and only when the other two exist, so the rest of the class need only
    // ask for `shown`. After a failure the next call tries again.
    if (shown || !device || !device->Capabilities().renderTextures) return shown;
    next = MakeTarget(*device);
    depth = device->CreateDepthSurface(Side, Side);
    if (next && depth) shown = MakeTarget(*device);
    MaterialLayer layer = MakeScreenLayer({}, false);
    layer.stages.clear();
    // Zero and One leave the colours as they are: the ground writes its depth and nothing else.
    layer.SetBlend(platform::BlendFactor::Zero, platform::BlendFactor::One);
    layer.depthCompare = platform::Compare::LessEqual;
    layer.writesDepth = 1;
    depthAlone.layers.assign(1, std::move(layer));
    isWanted = true;
    hasPicture = false;
    return shown;
}

void LandShadows::Follow(LandBlockRenderer& ground, uint32_t centreCell) {
    Restart();
    isDrawing = false;
    if (!shown || !shownView.cell) return;
    Frame sun = shownView.sun;
    // The picture stays as it is, but the land is now measured from another block, so the sun's
    // frame moves by the way between the two.
    sun.origin = LandDefs::BlockOffset(centreCell, shownView.cell);
    ground.PlaceShadows(sun, shownView.bounds);
}

bool LandShadows::Update(RenderFrame& frame, LandBlockRenderer& ground, const LandscapeGrid& land, const Vector& rays,
                         const RGBAColor& shade) {
    if (!shown || !land.Center()) return false;
    if (shown->IsReleased() || next->IsReleased() || depth->IsReleased()) {  // the device has lost them
        depth = RenderDevice::Get()->CreateDepthSurface(Side, Side);
        hasPicture = isDrawing = false;
        isWanted = true;
        light.clear();
        if (!depth) return false;
    }
    // Until the first picture is whole the land is laid over with white, which darkens nothing.
    if (!std::exchange(hasPicture, true) && frame.BeginTexture(*shown, depth.Get(), &White)) frame.EndTexture();
    if (!isDrawing) {
        // A Restart while a picture is being drawn does not break it off; the wish is kept, and
        // the next one begins when this one is shown.
        if (!std::exchange(isWanted, false)) return false;
        nextView.cell = land.Center() | LandDefs::LandBlockIndex;
        nextView.sun = Frame();
        nextView.sun.SetFacing(rays);
        nextView.bounds = ground.BoundsFrom(nextView.sun);
        if (nextView.bounds.IsEmpty()) return false;
        isDrawing = true;
        drawn = 0;
    }
    const Position sun(nextView.cell, nextView.sun);
    // The last argument is true for the first part alone, since later parts add to what the
    // earlier ones have drawn.
    if (!frame.BeginShadowTexturePass(*next, depth.Get(), sun, nextView.bounds, drawn == 0)) return false;
    const bool isWhole = DrawThings(frame, ground, land, shade);
    frame.EndTexture();
    if (!isWhole) return false;
    isDrawing = false;
    // It is copied rather than exchanged, because the land's materials hold this very texture. The
    // ground gets the new view only after that, so that picture and view belong together.
    if (!frame.BeginTexture(*shown, depth.Get(), &White)) return false;
    (void)frame.DrawScreenTexture(next, White, platform::BlendFactor::One, platform::BlendFactor::Zero);
    frame.EndTexture();
    shownView = nextView;
    ground.PlaceShadows(shownView.sun, shownView.bounds);
    ReadLight(shade);
    return true;
}

void LandShadows::ReadLight(const RGBAColor& shade) {
    light.clear();
    constexpr int White = 3 * UINT8_MAX, Unseen = 30;  // sums of the channels
    const int darkest = static_cast<int>((shade.r + shade.g + shade.b) * UINT8_MAX);
    const RefHandle<Surface> from = shown->GetLevelSurface(0);
    Surface copy;
    // With a shade so near to white the shares would be too coarse, and at white itself the
    // division below would be by zero. `light` then stays empty, which GetLightAt takes as full
    // sun.
    if (White - darkest < Unseen || !from ||
        !copy.Create(LightSide, LightSide, static_cast<uint32_t>(platform::PixelCode::X8R8G8B8), true) ||
        !copy.CopyFrom(*from))
        return;
    // Stretches the sums from `darkest` to white over 0 to 255. If the shade's channels add up to
    // 1, `darkest` is 255, and a sum of 510 gives 255 * 255 / 510 = 127.
    std::array<uint8_t, White + 1> shares;
    for (int sum = 0; sum <= White; sum++)
        shares[static_cast<size_t>(sum)] =
            static_cast<uint8_t>(std::max(sum - darkest, 0) * UINT8_MAX / (White - darkest));
    SurfaceRect whole(copy);
    if (!whole.Lock(true)) return;
    light.reserve(size_t{LightSide} * LightSide);
    for (uint32_t y = 0; y < LightSide; y++) {
        const uint8_t* pixel = whole.Row(y);
        for (uint32_t x = 0; x < LightSide; x++, pixel += 4)
            light.push_back(shares[size_t{pixel[0]} + pixel[1] + pixel[2]]);
    }
}

// The mean of some places around it, so that nobody flickers who walks under trees.
float LandShadows::GetLightAt(const GroundVertex::Coordinates& place) const {
    constexpr int32_t Around = 2, FarOut = 1 << 20;
    if (light.empty()) return 1;
    const int32_t x = WholePart(place.u * LightSide, -FarOut, FarOut),
                  y = WholePart(place.v * LightSide, -FarOut, FarOut);
    uint32_t sum = 0, count = 0;
    // Up to 5 by 5 places, fewer at the edges: at x = 0 only columns 0 to 2 count. Wholly outside
    // the picture there are none, and the sun is taken as full.
    for (int32_t i = std::max(x - Around, 0); i <= std::min<int32_t>(x + Around, LightSide - 1); i++) {
        for (int32_t j = std::max(y - Around, 0); j <= std::min<int32_t>(y + Around, LightSide - 1); j++, count++)
            sum += light[static_cast<size_t>(j) * LightSide + static_cast<size_t>(i)];
    }
    return count ? static_cast<float>(sum) / static_cast<float>(count * UINT8_MAX) : 1;
}

// All are seen through a fog of the shadow's colour that begins at once: so even leaves keep their holes.
bool LandShadows::DrawThings(RenderFrame& frame, LandBlockRenderer& ground, const LandscapeGrid& land,
                             const RGBAColor& shade) {
    constexpr float FogEnd = -1e6f;
    DrawList list;
    list.drawsEverything = true;
    const ViewedFrom view{frame.Frustum(), frame.Viewer(), UINT32_MAX};
    for (LandscapeBlock* const block : land.Window()) {
        if (block) block->CollectDrawables(list, view, true, false);
    }
    // The list is gathered anew in each frame, and `drawn` is an index into it. It goes on only
    // while the count is that of the first part.
    if (drawn == 0) {
        things = list.objects.size();
        ground.DrawNearGround(frame, depthAlone);
    } else if (things != list.objects.size()) {  // nobody knows which of them are drawn
        Restart();
        isDrawing = false;
        return false;
    }
    RenderDevice& device = *RenderDevice::Get();
    device.SetFog(true, shade, FogEnd - 1, FogEnd);
    frame.thingReach = ThingReach::Shadows;
    const double end = GameClock::Now() + Unnoticed;
    while (drawn < list.objects.size()) {
        list.objects[drawn++].object->UpdateInScene(frame, 1);
        // The clock is asked after every sixteenth thing, so each call gets some way even when
        // time is short.
        if (drawn % 16 == 0 && GameClock::Now() > end) break;
    }
    frame.thingReach = ThingReach::Own;
    device.SetFog(false, shade, 0, 1000);
    return drawn == list.objects.size();
}
