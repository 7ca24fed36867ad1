/*
 * Draws glare spots as additive quads along the line from the sun through the middle of the
 * picture, and fades them as the sun is covered or comes free. In Draw, Follow takes up the answer
 * of an earlier test and moves the intensity, then the spots are drawn, and Test may begin a new
 * look at the sun. A test draws a small quad at the sun's depth and samples the pixel there, so
 * its answer comes a frame later; query, queryFrame and isVisible carry it across.
 */
#include "client/render/frame/SunFlare.h"

#include <algorithm>
#include <cmath>

#include "client/render/frame/RenderFrame.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"

using platform::BlendFactor;

namespace {

bool IsWanted() {
    const Preferences* const preferences = Preferences::GetInstance();
    // Without preferences, or without this option among them, the spots are shown.
    const Option* const option = preferences ? preferences->FindOption(OptionNamed("LightSourceEffects").key) : nullptr;
    return !option || option->GetBoolValue();
}

}  // namespace

bool SunFlare::AddElement(float position, DataID texture, float size) {
    constexpr float little = 0.0002f;
    // Negative sizes fail here too, and the list stays as it was.
    if (size <= little || texture == 0) return false;
    elements.push_back({position, GetTextureObject(texture), size});
    return true;
}

// What the last test has found out: the alpha that it left, where nothing was in its way.
void SunFlare::Follow(RenderFrame& frame, bool isInView) {
    constexpr float testPassed = 0.9f;
    RGBAColor tested;
    if (query)
        isVisible = frame.IsCurrentFrame(queryFrame + 1) && frame.GetSample(query, tested) && tested.a > testPassed;
    // A sun outside the view counts as hidden at once, and stays so until a test passes again.
    isVisible &= isInView;
    const double now = GameClock::GameTime();
    // At a fadeRate of 4, a step of 0.05 seconds changes the intensity by 0.2, so a full fade
    // takes a quarter of a second. After a long pause the step is large, and the clamp stops it at
    // 0 or 1.
    const float change = static_cast<float>(now - drawTime) * fadeRate;
    drawTime = now;
    intensity = std::clamp(intensity + (isVisible ? change : -change), 0.0f, 1.0f);
    // An answer is used once; until the next test, isVisible keeps what it said.
    query = 0;
}

void SunFlare::Test(RenderFrame& frame, const ClipPoint& place, float depth) {
    constexpr float width = 0.02f, height = 0.015f;
    RenderDevice& device = *RenderDevice::Get();
    device.SetColorWriteEnable(8);
    frame.painter.DrawScreenQuad({place.x - width, place.y - height}, {place.x + width, place.y + height}, depth, {},
                                 {1, 1, 1, 1}, BlendFactor::One, BlendFactor::Zero, true);
    device.SetColorWriteEnable(7);
    query = frame.SampleViewport(place);
    queryFrame = frame.FrameNumber();
    // Follow has set drawTime in this same frame, as both run under the same condition on the
    // tiles.
    testTime = drawTime;
}

void SunFlare::Draw(RenderFrame& frame, const Vector& sun, bool atFarPlane, float brightness) {
    RenderDevice* const device = RenderDevice::Get();
    if (elements.empty() || !device || device->Capabilities().level == 0 || !IsWanted()) return;
    frame.SetWorldMatrixAsIs({});
    Vector place;
    const bool isInView = frame.ProjectPoint(sun, place);
    const float ownDepth = atFarPlane ? 0.9999f : place.z;
    // Without its depth, place.Length() below measures just the distance on the screen.
    if (atFarPlane) place.z = 0;
    // The spots lie on a line through the middle of the whole picture, and stay as they are while its tiles are taken.
    const FrameTile& tile = frame.Tile();
    const ClipPoint inWhole = tile.InWhole({place.x, place.y});
    place.x = inWhole.x;
    place.y = inWhole.y;
    // A picture taken in several tiles neither fades nor tests, so all its tiles show the same
    // intensity.
    if (tile.Count() == 1) Follow(frame, isInView);

    frame.SaveTransforms();
    frame.ResetTransforms();
    device->SetProjectionMatrix(tile.Enlarged());
    if (intensity * brightness > 0) {
        constexpr float fading = 0.70422536f, least = 0.2f;
        // A sun in the middle gives 1. At a distance of 0.71 near is about 0.5 and its square
        // 0.25; at 1 the square is about 0.09, and the least of 0.2 holds instead.
        const float near = std::max(1 - place.Length() * fading, 0.0f);
        const float alpha = std::clamp(intensity * brightness * std::max(near * near, least), 0.0f, 1.0f);
        for (const Element& each : elements) {
            if (!each.texture) continue;
            // For a sun at x = 0.6, position -1 gives 0.6, 0 the middle, and 0.5 gives -0.3.
            const float x = -each.position * place.x, y = -each.position * place.y;
            const float width = each.size / 2, height = each.size * device->ScreenAspect() / 2;
            frame.painter.DrawScreenQuad({x - width, y - height}, {x + width, y + height}, 0, each.texture,
                                         {1, 1, 1, alpha}, BlendFactor::SourceAlpha, BlendFactor::One, false);
        }
    }
    constexpr double Interval = 0.2;  // to look at a pixel, one has to wait until all is drawn
    // The test comes after the spots and at least 0.2 seconds after the last one: begun at 10.0,
    // the next waits for 10.2.
    if (isInView && tile.Count() == 1 && drawTime >= testTime + Interval) Test(frame, inWhole, ownDepth);
    frame.RestoreTransforms();
}
