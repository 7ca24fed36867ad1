/*
 * Runs a frame from clearing to presenting, and the passes that leave the back buffer for a while.
 * BeginFrame chooses the target, a blend texture or the back buffer; EndFrame brings a blended
 * world to the back buffer, lays the interface over it, reads the wanted pixels, presents and
 * takes a tile if a capture is under way. Aspect, tile and isBlending are shared by these steps:
 * BeginTexture sets the first two aside and EndTexture puts them back and returns to the frame's
 * target. Losses of the device are only counted when they happen and dealt with at the next
 * BeginFrame.
 */
#include "client/render/frame/RenderFrame.h"

#include <bit>
#include <cmath>
#include <utility>

#include "client/render/DeviceResource.h"
#include "client/render/RenderDevice.h"
#include "client/render/RenderSurface.h"
#include "client/services/CrashReporter.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "platform/graphics/GraphicsDevice.h"

using platform::BlendFactor;

namespace {

constexpr RGBAColor White{1, 1, 1, 1};

// As the device has it: it keeps an alpha, whether the format tells of it or not.
bool ReadPixel(Surface& picture, uint32_t x, uint32_t y, RGBAColor& out) {
    // A rectangle of one pixel, since right and bottom are exclusive: 10, 20 becomes 10, 20, 11,
    // 21.
    const auto left = static_cast<int32_t>(x), top = static_cast<int32_t>(y);
    SurfaceRect pixel(picture, platform::PixelRect{left, top, left + 1, top + 1});
    if (!pixel.Lock(true) || !pixel.GetPixel(0, 0, out)) return false;
    if (picture.Format().bits == 32) out.a = static_cast<float>(pixel.Row(0)[3]) / 255;
    return true;
}

}  // namespace

RenderFrame::RenderFrame() {
    // The callback only counts; FollowDevice compares the count later, when a frame begins. It
    // must be removed again in the destructor.
    RenderDevice::AddDeviceChangeCallback(OnDeviceChange);
}

RenderFrame::~RenderFrame() {
    RenderDevice::RemoveDeviceChangeCallback(OnDeviceChange);
}

bool RenderFrame::Init() {
    if (!RenderDevice::Get() || !painter.Init()) return false;
    ReadPreferences();
    ResetTransforms();
    SetCameraPosition({});
    return true;
}

void RenderFrame::ReadPreferences() {
    const PreferencesFile* const file = PreferencesFile::GetInstance();
    if (!file) return;
    debugOverlay.Show(file->ReadBool(OptionNamed("DebugOverlay")));
    blendsFrames = file->ReadBool(OptionNamed("FrameBlending"));
    // Kept from 1 to MostTiles, the range that BeginCapture accepts: 0 becomes 1, and 25 becomes
    // 10.
    tilesAcross = std::clamp(file->ReadUInt(OptionNamed("CaptureTilesAcross")), 1u, MostTiles);
    tilesDown = std::clamp(file->ReadUInt(OptionNamed("CaptureTilesDown")), 1u, MostTiles);
}

// A device that was just made knows neither the player's brightness nor the cursor.
void RenderFrame::FollowDevice() {
    // Takes over the new count and compares the old one with it, so several changes between two
    // frames are followed once. The counts start at 0 and 1, which makes the first frame come
    // through here, too.
    if (std::exchange(seenChanges, deviceChanges) == deviceChanges) return;
    // What the blend textures held before the change must not be mixed into the next picture.
    hasEarlierPicture = false;
    const Preferences* const preferences = Preferences::GetInstance();
    const Option* const brightness =
        preferences ? preferences->FindOption(OptionNamed("ScreenBrightness").key) : nullptr;
    if (brightness) RenderDevice::Get()->SetBrightness(brightness->GetFloatValue(), false);
    if (!cursor.Init()) CrashReporter::DebugPrint("There is no cursor");
}

// --- frames ---------------------------------------------------------------------------------------------------------

void RenderFrame::BeginScene(RenderDevice& device) {
    device.BeginScene();
    lights.ForgetDevice();
}

void RenderFrame::BeginFrame(uint32_t clearFlags) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    // Before PrepareBlending, as both may take back hasEarlierPicture, and ShowBlended goes by it
    // at the end of the frame.
    FollowDevice();
    isBlending = PrepareBlending();
    if (isBlending) {
        // Stretched over a square, and back again when it is shown.
        SetAspect(static_cast<float>(device->GetBackBufferWidth()) / static_cast<float>(device->GetBackBufferHeight()));
        // If the texture cannot be made the target, the frame goes straight to the back buffer,
        // and ShowBlended does nothing.
        isBlending = device->SetRenderTexture(blendTextures[blendTarget].Get(), blendDepth.Get());
    }
    if (!isBlending) (void)device->SetRenderTargets(nullptr, nullptr);
    device->Clear(clearFlags, clearColor, 1);
    // A second call within a scene clears again, but is no new frame: number, shadows and scene
    // stay.
    if (device->IsInScene()) return;
    frameNumber++;
    shadows.Clear();
    BeginScene(*device);
}

bool RenderFrame::EndFrame() {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return true;
    if (device->IsInScene()) {
        // The order matters. The world has to be in the back buffer before the interface goes over
        // it, so that the interface is not blended. Samples are read before Present, while the
        // back buffer still holds this picture, and the tile is taken after it, because TakeTile
        // reads the front buffer.
        const RefHandle<Texture> world = ShowBlended();
        // In a capture of several tiles the interface would be in each of them, so it is left out.
        if (Tile().Count() == 1) DrawOverWorld(*device);
        device->EndScene();
        ReadSamples(world);
        device->Present();
        TakeTile(*device);
    }
    rate.Tick(GameClock::Now());
    FreeUnused(*device);
    // While another program keeps the display, frames go on unseen.
    if (!device->IsLost() || !device->TestCooperativeLevel()) return true;
    CrashReporter::DebugPrint("The display was lost");
    return RenderDevice::RecoverLostDevice();
}

// What nobody has used for long goes when memory runs short.
void RenderFrame::FreeUnused(const RenderDevice& device) {
    constexpr double interval = 20, unused = 120;
    if (GameClock::Now() < freeTime + interval) return;
    // Set even when memory is not low, so the device is asked at most once in 20 seconds: after a
    // check at 100, the next is at 120 or later.
    freeTime = GameClock::Now();
    if (device.IsTextureMemoryLow()) DeviceResourceList::ReleaseUnused(unused);
}

void RenderFrame::DrawOverWorld(RenderDevice& device) {
    // The world may have used only a part of the back buffer. The interface gets the whole, and
    // the part is put back afterwards. What is drawn later lies on top, so the cursor comes last.
    const ViewportRect kept = device.Viewport();
    device.SetViewport(0, 0, device.GetBackBufferWidth(), device.GetBackBufferHeight());
    debugOverlay.Update(FramesPerSecond(), Viewer());
    SaveTransforms();
    overlay.Draw(*this);
    if (drawInterface) drawInterface();
    debugOverlay.Draw(*this);
    cursor.Draw(*this);
    RestoreTransforms();
    device.SetViewport(kept.x, kept.y, kept.width, kept.height);
}

bool RenderFrame::BeginTexture(Texture& target, Surface* depth, const RGBAColor* clear) {
    RenderDevice* const device = RenderDevice::Get();
    // Up to here nothing of the frame has changed. After false the caller must not call
    // EndTexture, which would put back values that were not kept by this call.
    if (!device || !device->SetRenderTexture(&target, depth)) return false;
    device->SetIntoTexture(true);
    if (clear) device->Clear(ClearAll, *clear, 1);
    // Within a frame the pass uses the scene that is open; between frames it opens its own, and
    // EndTexture closes just that. There is one set of kept values, so passes cannot be nested.
    isTextureWithinFrame = device->IsInScene();
    keptAspect = Aspect();
    keptTile = Tile();
    SetAspect({});
    SetTile({});
    if (!isTextureWithinFrame) BeginScene(*device);
    return true;
}

bool RenderFrame::BeginShadowTexturePass(Texture& target, Surface* depth, const Position& light, const BBox& bounds,
                                         bool isNew) {
    constexpr float beyond = 1000;
    if (!BeginTexture(target, depth, isNew ? &White : nullptr)) return false;
    CameraView camera;
    camera.isOrthographic = true;
    camera.current = light;
    SetCamera(camera);
    // The height becomes the depth here, so y and z change places. The depth is widened by 1000 at
    // both ends: heights from -50 to 30 give -1050 to 1030, and what stands outside the bounds
    // still throws its shadow in.
    SetOrthographicBox({bounds.min.x, bounds.min.z, bounds.min.y - beyond},
                       {bounds.max.x, bounds.max.z, bounds.max.y + beyond});
    return true;
}

void RenderFrame::EndTexture() {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    if (!isTextureWithinFrame) device->EndScene();
    device->SetIntoTexture(false);
    SetAspect(keptAspect);
    SetTile(keptTile);
    // Within a blended frame the world goes on in its texture, not in the back buffer. If that
    // fails, the rest of the frame is drawn without blending.
    if (isBlending) isBlending = device->SetRenderTexture(blendTextures[blendTarget].Get(), blendDepth.Get());
    if (!isBlending) (void)device->SetRenderTargets(nullptr, nullptr);
}

// --- blended frames -------------------------------------------------------------------------------------------------

bool RenderFrame::PrepareBlending() {
    constexpr uint32_t largest = 1024;
    RenderDevice* const device = RenderDevice::Get();
    // The greatest power of two that the longer side holds, at most 1024: 800 by 600 gives 512,
    // 1920 by 1080 gives 1024. The 1 keeps the result from being 0.
    const uint32_t side =
        std::min(std::bit_floor(std::max({device->GetBackBufferWidth(), device->GetBackBufferHeight(), 1u})), largest);
    // Tiles show different parts of the view, so one must not shine through the next. The textures
    // are let go here, and made anew when blending is possible again.
    if (!blendsFrames || !device->Capabilities().renderTextures || Tile().Count() > 1) {
        for (RefHandle<Texture>& each : blendTextures)
            each = {};
        blendDepth = {};
        hasEarlierPicture = false;
        return false;
    }
    for (RefHandle<Texture>& each : blendTextures) {
        if (each && each->Width() == side && !each->IsReleased()) continue;
        // If either texture is replaced, there is no earlier picture to mix in, so the next one is
        // shown alone.
        hasEarlierPicture = false;
        each = device->CreateTexture();
        const auto code = static_cast<uint32_t>(device->Formats().renderTexture);
        if (!each->Create2D(side, side, 1, code, Texture::RenderTarget)) {
            each = {};
            return false;
        }
    }
    if (!blendDepth || blendDepth->Width() != side || blendDepth->IsReleased())
        blendDepth = device->CreateDepthSurface(side, side);
    return blendDepth.Get() != nullptr;
}

RefHandle<Texture> RenderFrame::ShowBlended() {
    // Cleared before anything is drawn over the world, so that SampleViewport no longer reckons
    // with the square when the interface calls it.
    if (!std::exchange(isBlending, false)) return {};
    RenderDevice& device = *RenderDevice::Get();
    const RefHandle<Texture>&drawn = blendTextures[blendTarget], &earlier = blendTextures[1 - blendTarget];
    // The earlier picture is drawn into the new one, which is still the target. The mixture is
    // then the earlier picture of the next frame, so traces fade over several frames.
    if (hasEarlierPicture && blendStrength > 0) {
        (void)DrawScreenTexture(earlier, {1, 1, 1, blendStrength}, BlendFactor::SourceAlpha,
                                BlendFactor::InverseSourceAlpha);
    }
    SetAspect({});
    (void)device.SetRenderTargets(nullptr, nullptr);
    // The depths of the world are in blendDepth, not here. The colour needs no clearing, because
    // the picture is drawn over it with One and Zero.
    device.Clear(RenderDevice::ClearDepth | RenderDevice::ClearStencil, clearColor, 1);
    (void)DrawScreenTexture(drawn, White, BlendFactor::One, BlendFactor::Zero);
    // The references above were bound before this, so `drawn` still means the texture that was
    // just shown.
    blendTarget = 1 - blendTarget;
    hasEarlierPicture = true;
    return drawn;
}

void RenderFrame::SetTimeBase(uint32_t first, uint32_t second) {
    timeBase = {first, second, GameClock::Now()};
}

// --- over the picture -----------------------------------------------------------------------------------------------

bool RenderFrame::DrawScreenTexture(RefHandle<Texture> texture, const RGBAColor& color, BlendFactor source,
                                    BlendFactor destination) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return false;
    SaveTransforms();
    ResetTransforms();
    // A pixel's place is its centre: moved by half of one, the quad meets texels where it meets pixels.
    const ViewportRect& target = device->Viewport();
    Matrix4 toPixels;
    // Clip space is 2 wide, so half a pixel is 1 / width: for 800 by 600 the quad moves 0.00125 to
    // the left and about 0.00167 up.
    toPixels.SetTranslation(-1 / static_cast<float>(target.width), 1 / static_cast<float>(target.height), 0);
    device->SetProjectionMatrix(Tile().Enlarged() * toPixels);
    const bool isDrawn = painter.DrawScreenTexture(std::move(texture), color, source, destination);
    RestoreTransforms();
    return isDrawn;
}

void RenderFrame::DrawScreenTint() {
    // An ambient light of 0.2, 0.3, 0.4 adds 0.8, 0.7, 0.6, weighted by the source's alpha. A
    // white one adds nothing.
    const RGBAColor& ambient = lights.Ambient();
    (void)DrawScreenTexture({}, {1 - ambient.r, 1 - ambient.g, 1 - ambient.b, ambient.a}, BlendFactor::SourceAlpha,
                            BlendFactor::One);
}

// --- pictures of the game -------------------------------------------------------------------------------------------

bool RenderFrame::BeginCapture(uint32_t across, uint32_t down) {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device || across == 0 || down == 0 || across > MostTiles || down > MostTiles) return false;
    captured = RenderDevice::CreateSurface();
    // Room for the whole picture at once: 4 by 3 tiles of 800 by 600 need 3200 by 1800. The tile
    // is set only after this has worked, so a failure leaves the frames as they were.
    if (!captured->Create(device->GetBackBufferWidth() * across, device->GetBackBufferHeight() * down,
                          static_cast<uint32_t>(platform::PixelCode::R8G8B8), true)) {
        captured = {};
        return false;
    }
    SetTile({across, down, 0, 0});
    return true;
}

void RenderFrame::TakeTile(RenderDevice& device) {
    if (!captured || IsCaptureComplete()) return;
    FrameTile tile = Tile();
    const RefHandle<Surface> shown = device.CaptureFrontBuffer();
    if (device.IsLost()) return;  // the next frame shows this tile anew
    if (shown) {
        const auto width = static_cast<int32_t>(shown->Width()), height = static_cast<int32_t>(shown->Height());
        // Column 2, row 1 of tiles of 800 by 600 starts at 1600, 600.
        const auto left = static_cast<int32_t>(tile.column) * width, top = static_cast<int32_t>(tile.row) * height;
        SurfaceRect source(*shown), target(*captured, platform::PixelRect{left, top, left + width, top + height});
        (void)target.Blit(source, SurfaceRect::Convert);
    } else {
        CrashReporter::DebugPrint("A tile of the picture could not be taken");
    }
    // Row by row: with 3 across, column 2 of row 0 is followed by column 0 of row 1.
    // IsCaptureComplete sees the end by the row reaching `down`.
    if (++tile.column == tile.across) {
        tile.column = 0;
        tile.row++;
    }
    SetTile(tile);
}

RefHandle<Surface> RenderFrame::EndCapture() {
    // Asked first, since it depends on both the tile and the surface that are reset below.
    const bool isComplete = IsCaptureComplete();
    SetTile({});
    RefHandle<Surface> picture = std::exchange(captured, {});
    return isComplete ? picture : RefHandle<Surface>();
}

uint32_t RenderFrame::SampleBackBuffer(uint32_t x, uint32_t y) {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device || x >= device->GetBackBufferWidth() || y >= device->GetBackBufferHeight()) return 0;
    wanted.push_back({x, y, {}});
    // The place in the list counted from 1, which leaves 0 to mean that there is no sample.
    return static_cast<uint32_t>(wanted.size());
}

uint32_t RenderFrame::SampleViewport(const ClipPoint& place) {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return 0;
    const ViewportRect& view = device->Viewport();
    // Blended frames are drawn into a square first.
    const uint32_t square = isBlending ? blendTextures[blendTarget]->Width() : 0;
    const auto pixel = [square](float part, uint32_t start, uint32_t size, uint32_t shown) {
        // From -1 to 1 onto the viewport, then from the square to the back buffer: the middle of a
        // square of 1024 is 512, which is 400 in a back buffer 800 wide. The right edge gives 800,
        // which SampleBackBuffer refuses with 0.
        const float drawn = static_cast<float>(start) + (part + 1) / 2 * static_cast<float>(size);
        const float scale = square ? static_cast<float>(shown) / static_cast<float>(square) : 1;
        return static_cast<uint32_t>(std::lround(std::max(drawn * scale, 0.0f)));  // whose centre is nearest
    };
    // Clip y grows upwards and rows count downwards, hence the minus.
    return SampleBackBuffer(pixel(place.x, view.x, view.width, device->GetBackBufferWidth()),
                            pixel(-place.y, view.y, view.height, device->GetBackBufferHeight()));
}

void RenderFrame::ReadSamples(const RefHandle<Texture>& world) {
    // Done before the checks, so the samples of the frame before are gone even if nothing new was
    // wanted.
    samples = std::exchange(wanted, {});
    const RenderDevice* const device = RenderDevice::Get();
    const platform::GraphicsDevice* const graphics = CurrentGraphics();
    if (samples.empty() || !graphics) return;
    const RefHandle<RenderSurface> picture = MakeRef<RenderSurface>();
    if (!picture->Attach(graphics->BackBuffer())) return;
    const RefHandle<Surface> drawn = world ? world->GetLevelSurface(0) : RefHandle<Surface>();
    for (Sample& each : samples) {
        (void)ReadPixel(*picture, each.x, each.y, each.color);
        RGBAColor own;
        // The back buffer has the interface over it by now, so the alpha of a blended frame comes
        // from the world's own texture. Pixel 400 of 800 is texel 512 of 1024 there.
        if (drawn && ReadPixel(*drawn, each.x * drawn->Width() / device->GetBackBufferWidth(),
                               each.y * drawn->Height() / device->GetBackBufferHeight(), own)) {
            each.color.a = own.a;
        }
    }
}

bool RenderFrame::GetSample(uint32_t handle, RGBAColor& out) const {
    // With three samples, the handles 1 to 3 are good, and 3 reads the entry at index 2.
    if (handle == 0 || handle > samples.size()) return false;
    out = samples[handle - 1].color;
    return true;
}
