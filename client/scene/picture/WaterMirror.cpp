/*
 * Draws the world into square textures through callbacks, with a camera mirrored at the water
 * level for the reflection and the plain camera for the ground. Take and TakeFromBelow first
 * forget the last frame's pictures, then widen the part that is needed and let TakePicture do the
 * drawing. A picture that fails leaves its flag unset, and View then hands out an empty handle in
 * its place.
 */
#include "client/scene/picture/WaterMirror.h"

#include <algorithm>

#include "client/render/RenderDevice.h"

namespace {

// Waves bend what the water shows, the more the nearer it is.
WaterMirror::Part Widened(const WaterMirror::Part& part, float height) {
    // In clip units, of which the picture has two: 0.7 at one metre, 0.1 at seven. The lower bound
    // on the height keeps the division finite and gives 7, which is more than the whole picture.
    constexpr float OneMetreAway = 0.7f;
    const float more = OneMetreAway / std::max(height, 0.1f);
    return {{part.least.x - more, part.least.y - more}, {part.most.x + more, part.most.y + more}};
}

// Rows count downwards while clip y grows upwards, so y changes its sign and least and most change
// places. From -0.5 to 0.5 gives 128 to 385; the one added covers a pixel that is cut through, and
// never passes the edge.
platform::PixelRect PixelsOf(const WaterMirror::Part& part) {
    constexpr float Half = WaterMirror::Side / 2.0f;
    constexpr auto Side = static_cast<int32_t>(WaterMirror::Side);
    const auto pixel = [](float place) { return static_cast<int32_t>(std::clamp(place, -1.0f, 1.0f) * Half + Half); };
    return {pixel(part.least.x), pixel(-part.most.y), std::min(pixel(part.most.x) + 1, Side),
            std::min(pixel(-part.least.y) + 1, Side)};
}

}  // namespace

bool WaterMirror::Take(RenderFrame& frame, const CameraView& camera, float waterLevel, const Part& part,
                       const RGBAColor& horizon, const Draw& drawAbove, const Draw& drawBelow) {
    Forget();
    level = waterLevel;
    CameraView below = camera;
    Vector& eye = below.current.frame.origin;
    const float height = eye.z - level;
    // An eye at 12 over water at 10 goes to 8.
    eye.z -= 2 * height;
    const Vector ahead = camera.current.frame.GetForward(), up = camera.current.frame.GetUp();
    // A pure reflection would turn front faces into back faces. With up negated as well this is an
    // ordinary rotation, and the picture stands on its head instead. That is why the tile is
    // turned, and why y from -0.8 to 0.1 becomes -0.1 to 0.8.
    below.current.frame.SetAxes({-up.x, -up.y, up.z}, {ahead.x, ahead.y, -ahead.z});
    const FrameTile tile = frame.Tile();
    const Part wide = Widened(part, height);
    const Part turned{{wide.least.x, -wide.most.y}, {wide.most.x, -wide.least.y}};
    hasReflection = TakePicture(frame, tile.UpsideDown(), turned, reflection, below, horizon, drawAbove);
    // Far out there is water below which no ground is drawn. It is about as dark as the ground.
    constexpr float Dark = 0.35f;
    const RGBAColor depths{horizon.r * Dark, horizon.g * Dark, horizon.b * Dark, 1};
    if (drawBelow) hasGround = TakePicture(frame, tile, wide, ground, camera, depths, drawBelow);
    return hasReflection;
}

void WaterMirror::TakeFromBelow(RenderFrame& frame, const CameraView& camera, float waterLevel, const Part& part,
                                const RGBAColor& horizon, const Draw& drawAbove) {
    Forget();
    level = waterLevel;
    // The camera stays as it is here, and the margin is that of one metre, whatever the depth.
    hasGround = TakePicture(frame, frame.Tile(), Widened(part, 1), ground, camera, horizon, drawAbove);
}

// It has the shape of the screen, squeezed into a square. Of a picture in tiles it is the same part.
bool WaterMirror::TakePicture(RenderFrame& frame, const FrameTile& tile, const Part& part, RefHandle<Texture>& picture,
                              const CameraView& camera, const RGBAColor& horizon, const Draw& draw) {
    RenderDevice& device = *RenderDevice::Get();
    if (!device.Capabilities().renderTextures || device.GetBackBufferHeight() == 0) return false;
    // Both pictures use this one depth surface, one after the other.
    if (!depth || depth->IsReleased()) depth = device.CreateDepthSurface(Side, Side);
    if (!picture) {
        picture = device.CreateTexture();
        const auto code = static_cast<uint32_t>(device.Formats().renderTexture);
        if (!picture->Create2D(Side, Side, 1, code, Texture::RenderTarget)) picture = {};
    }
    if (!picture || !depth || !frame.BeginTexture(*picture, depth.Get(), &horizon)) return false;
    const bool isWhole = tile.Count() > 1;  // each tile has a cut of its own
    if (!isWhole) {
        constexpr platform::PixelRect whole{0, 0, Side, Side};
        const platform::PixelRect seen = PixelsOf(part);
        device.SetViewport(static_cast<uint32_t>(seen.left), static_cast<uint32_t>(seen.top),
                           static_cast<uint32_t>(seen.Width()), static_cast<uint32_t>(seen.Height()));
        frame.SetCut(CutOut(whole, seen));
    }
    frame.SetTile(tile);
    // The aspect is the screen's and not the square's. It divides by the height, so a height of
    // zero was turned away above.
    frame.SetAspect(static_cast<float>(device.GetBackBufferWidth()) / static_cast<float>(device.GetBackBufferHeight()));
    frame.SetCamera(camera);
    draw(camera);
    // The cut must not outlast this picture, or what is drawn next would be clipped by it.
    frame.SetCut({});
    frame.EndTexture();
    return true;
}
