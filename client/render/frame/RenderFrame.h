#pragma once

// A frame, from its beginning until it is shown, and what belongs to it: the camera, the lights, the question what is
// drawn somewhere, and everything that lies over the world.
//
//     frame.BeginFrame(RenderFrame::ClearAll);
//     frame.SetCamera(camera);
//     ... the world ...
//     if (!frame.EndFrame()) ... there is no display any more
//
// Whatever the device loses comes back by itself.

#include <functional>
#include <optional>

#include "client/render/RenderDevice.h"
#include "client/render/frame/Cursor.h"
#include "client/render/frame/DebugOverlay.h"
#include "client/render/frame/FrameRate.h"
#include "client/render/frame/FrameView.h"
#include "client/render/frame/PickQuery.h"
#include "client/render/frame/RippleTexture.h"
#include "client/render/frame/SceneLights.h"
#include "client/render/frame/ScreenPainter.h"
#include "client/render/frame/ShadowVolumes.h"

// How far away things are drawn in a picture: as far as each is to be seen, everywhere, only near the viewer, or less
// than half as far, which does for mirrors. For shadows they are drawn everywhere, but as roughly as from afar.
enum class ThingReach { Own, Unlimited, Near, Short, Shadows };

// What of them is drawn. Glass is all that one sees through: it comes after what lies behind it.
enum class ThingParts { All, AllButGlass, Glass };

class RenderFrame : public FrameView {
public:
    static constexpr uint32_t ClearAll =
        RenderDevice::ClearTarget | RenderDevice::ClearStencil | RenderDevice::ClearDepth;
    static constexpr uint32_t MostTiles = 10;  // in a row, and in a column

    RenderFrame();
    ~RenderFrame();

    // False without a device.
    [[nodiscard]] bool Init();
    // Again when they have changed.
    void ReadPreferences();
    // Draws between the overlay and the cursor.
    void SetInterface(std::function<void()> newInterface) { drawInterface = std::move(newInterface); }
    // Draws what scenes of the interface have of smoke, fire and the like.
    void SetParticles(std::function<void()> newParticles) { drawParticles = std::move(newParticles); }
    void DrawParticles() const {
        if (drawParticles) drawParticles();
    }

    // --- frames ---
    void SetClearColor(const RGBAColor& color) { clearColor = {color.r, color.g, color.b, 0}; }
    void BeginFrame(uint32_t clearFlags);
    // False when the display was lost and cannot be had again.
    [[nodiscard]] bool EndFrame();
    uint32_t FrameNumber() const { return frameNumber; }
    bool IsCurrentFrame(uint32_t number) const { return number == frameNumber; }
    double FramesPerSecond() const { return rate.PerSecond(); }

    // Draws into a texture instead, between frames or within one, which goes on afterwards with its whole viewport; the
    // camera is to be set again. Without a colour nothing is cleared. It is no tile of the picture, even when that is.
    [[nodiscard]] bool BeginTexture(Texture& target, Surface* depth, const RGBAColor* clear);
    // The same for a picture of shadows: what a light sees that shines along the frame's forward axis. `bounds` hold
    // what the shadows fall on, in the light's own axes; what stands far before or behind them is drawn, too. A new
    // picture is white, one that goes on keeps what it has.
    [[nodiscard]] bool BeginShadowTexturePass(Texture& target, Surface* depth, const Position& light,
                                              const BBox& bounds, bool isNew);
    void EndTexture();

    // Shows each picture over the one before, of which so much is seen still.
    void SetBlending(bool on) { blendsFrames = on; }
    void SetBlendStrength(float strength) { blendStrength = strength; }

    // Two numbers from which somebody counts, with the time at which he told them.
    struct TimeBase {
        uint32_t first = 0, second = 0;
        double time = 0;
    };
    void SetTimeBase(uint32_t first, uint32_t second);
    const TimeBase& GetTimeBase() const { return timeBase; }

    // --- over the picture ---
    // Without a texture it is the colour alone. In a picture that is taken in tiles, it covers all of them.
    bool DrawScreenTexture(RefHandle<Texture> texture, const RGBAColor& color, platform::BlendFactor source,
                           platform::BlendFactor destination);
    // Brightens the shadows by what the ambient light lacks.
    void DrawScreenTint();
    bool DrawLine(const Vector& from, const Vector& to, const RGBAColor& color, bool isDepthTested) {
        return painter.DrawLine(from, to, color, isDepthTested);
    }

    // --- pictures of the game ---
    // From the next frame on, one tile after the other; all together make one picture.
    [[nodiscard]] bool BeginCapture(uint32_t across, uint32_t down);
    bool IsCapturing() const { return captured.Get() != nullptr; }
    bool IsCaptureComplete() const { return captured && Tile().row >= Tile().down; }
    // Null when tiles are missing.
    RefHandle<Surface> EndCapture();
    uint32_t TilesAcross() const { return tilesAcross; }
    uint32_t TilesDown() const { return tilesDown; }

    // The colour of a pixel at the end of this frame: a handle for it, 0 outside of the back buffer. The alpha is what
    // the drawing of the world has left there.
    uint32_t SampleBackBuffer(uint32_t x, uint32_t y);
    // The pixel at a place of the viewport that is drawn into now.
    uint32_t SampleViewport(const ClipPoint& place);
    // Until the end of the next frame; false before, and for no handle.
    [[nodiscard]] bool GetSample(uint32_t handle, RGBAColor& out) const;

    ThingReach thingReach = ThingReach::Own;
    ThingParts thingParts = ThingParts::All;
    bool hasLeftGlass = false;  // undrawn, since somebody last took this back
    // Things only hide what lies behind them, without what burns on them. They are drawn afterwards.
    bool takesDepths = false;
    SceneLights lights;
    PickQuery pick;
    OverlayList overlay;
    ScreenPainter painter;
    Cursor cursor;
    DebugOverlay debugOverlay;
    ShadowVolumes shadows;
    RippleTexture ripples;

private:
    struct Sample {
        uint32_t x, y;
        RGBAColor color;
    };

    static void OnDeviceChange() { deviceChanges++; }
    void FollowDevice();
    bool PrepareBlending();
    // Answers what the world was drawn into; null for the back buffer itself.
    RefHandle<Texture> ShowBlended();
    void DrawOverWorld(RenderDevice& device);
    void ReadSamples(const RefHandle<Texture>& world);
    void TakeTile(RenderDevice& device);
    void BeginScene(RenderDevice& device);
    void FreeUnused(const RenderDevice& device);

    static inline uint32_t deviceChanges = 1;
    uint32_t seenChanges = 0;

    std::function<void()> drawInterface, drawParticles;
    RGBAColor clearColor{0, 0, 0, 0};
    uint32_t frameNumber = 0;
    FrameRate rate;
    double freeTime = 0;

    // The world is drawn into one of two textures, and shown with some of what the other one still has.
    bool blendsFrames = false;
    float blendStrength = 0;
    RefHandle<Texture> blendTextures[2];
    RefHandle<Surface> blendDepth;
    uint32_t blendTarget = 0;
    bool isBlending = false, hasEarlierPicture = false;
    bool isTextureWithinFrame = false;
    std::optional<float> keptAspect;  // these two, while a texture is drawn into
    FrameTile keptTile;
    TimeBase timeBase;

    uint32_t tilesAcross = 1, tilesDown = 1;
    RefHandle<Surface> captured;

    std::vector<Sample> wanted, samples;
};
