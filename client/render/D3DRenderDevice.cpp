/*
 * Brings the graphics device up and down and carries pictures to the window: it picks formats and
 * a way of working on vertices, wraps the window's buffers as surfaces, then clears, presents,
 * copies and captures, and makes the cursor. Init goes from caps to formats to device to level,
 * and a refusal after the base class has started ends in Shutdown. The parts share isLost:
 * Present, CaptureFrontBuffer and TestCooperativeLevel set it, and a successful Reset clears it
 * and sends the states anew. A frame runs from BeginScene through EndScene to Present.
 */
#include "client/render/D3DRenderDevice.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "client/render/DeviceResource.h"
#include "client/render/RenderDriver.h"
#include "client/render/RenderSurface.h"
#include "client/services/ResourceStrings.h"
#include "platform/Clock.h"
#include "platform/win/Display.h"

using platform::GraphicsResult;
using platform::VertexProcessing;

namespace {

constexpr uint16_t NoDeviceMessage = 105;
constexpr uint16_t NoMemoryMessage = 121;
constexpr uint16_t TooWeakMessage = 122;
constexpr uint16_t NoCapsMessage = 128;

}  // namespace

// Init returns through here once the base class is up, so that a half-made device is taken down
// again. A message number of 0 shuts down without telling the user; otherwise the two numbers of
// the refusal go into the text.
bool D3DRenderDevice::Refuse(const Refusal& refusal) {
    if (refusal.message) {
        wpstring first, second;
        first.AppendUInt(refusal.first);
        second.AppendUInt(refusal.second);
        ShowErrorMessage(refusal.message, first, second);
    }
    Shutdown();
    return false;
}

bool D3DRenderDevice::Init(const WindowSettings& window, const DeviceSettings& settings) {
    if (!RenderDevice::Init(window, settings)) return false;
    const std::vector<platform::GraphicsAdapter>& adapters = platform::GraphicsAdapters();
    if (adapter >= adapters.size()) return Refuse({NoCapsMessage});
    // Must come before the choice of formats is stored: ReadCaps empties all capabilities first,
    // which would wipe the stencil, multisampling and render texture flags set below.
    ReadCaps(adapters[adapter].caps);

    FormatChoice choice;
    Refusal refusal;
    if (!choice.Make(adapters[adapter], windowSettings, deviceSettings, refusal)) return Refuse(refusal);
    formats = choice.formats;
    presentSettings = choice.present;
    capabilities.stencil = choice.hasStencil;
    capabilities.multisampling = choice.hasMultisampling;
    capabilities.renderTextures = choice.hasRenderTextures;

    const GraphicsResult result = CreateGraphics(presentSettings);
    if (result != GraphicsResult::Ok) {
        return Refuse({result == GraphicsResult::OutOfVideoMemory ? NoMemoryMessage : NoDeviceMessage});
    }
    // Taken before textures and buffers are made on the new device, as IsTextureMemoryLow measures
    // later readings against it.
    initialMemory = graphics->FreeVideoMemory();
    const platform::DisplayMode& desktop = adapters[adapter].desktop;
    screenAspect = static_cast<float>(desktop.width) / static_cast<float>(std::max(desktop.height, 1u));
    // Only now, since CreateGraphics may have fallen back to software and cleared the shader flags
    // that the level depends on.
    ChooseLevel();
    if (capabilities.level == 0) return Refuse({TooWeakMessage});

    if (!WrapTargets()) return Refuse({NoDeviceMessage});
    if (windowSettings.window) {
        // The callback holds a bare pointer to this device, so Shutdown has to take it back before
        // the device goes.
        platform::SetPictureSource(windowSettings.window, [this](platform::Picture& out) { return TakePicture(out); });
    }
    SendInitialStates();
    LoadFogConstants();
    for (int i = 0; i < 4; i++) {  // every buffer of the window begins in the same grey
        Clear(ClearTarget | ClearStencil | ClearDepth, {0.2f, 0.2f, 0.2f, 1}, 1);
        Present();
        platform::Sleep(1);
    }
    return true;
}

void D3DRenderDevice::ReadCaps(const platform::GraphicsCaps& caps) {
    DeviceCapabilities& own = capabilities = {};
    own.maxTextureWidth = caps.maxTextureWidth;
    own.maxTextureHeight = caps.maxTextureHeight;
    own.maxTextures = caps.maxTextures;
    own.maxBlendStages = caps.maxBlendStages;
    own.maxLights = std::min(caps.maxLights, platform::MaxLights);
    own.maxClipPlanes = caps.maxClipPlanes;
    own.maxBlendMatrices = caps.maxBlendMatrices;
    own.hardwareTransform = caps.hasHardwareTransform;
    own.dotProduct3 = caps.hasDotProduct3;
    own.bumpEnvironment = caps.hasBumpEnvironment;
    own.colorWrite = caps.hasColorWrite;
    own.squareTexturesOnly = caps.hasSquareTexturesOnly;
    own.anyTextureSize = !caps.hasPowerOfTwoTexturesOnly;
    own.volumeTextures = caps.hasVolumeTextures;
    own.cubeTextures = caps.hasCubeTextures;
    own.multisampleStretch = caps.hasMultisampleStretch;
    // Mode 0 uses a colour cursor where the hardware has one and otherwise falls back to one with
    // hard edges. Mode 1 always gets the hard edges, and mode 2 has no cursor at all.
    own.hardwareCursor = deviceSettings.cursorMode == 0 && caps.hasColorCursor;
    own.cursor = own.hardwareCursor || deviceSettings.cursorMode != 2;

    const bool inSoftware = deviceSettings.wantsSoftwareVertexShaders;
    // The high byte of the version is the major number: 0x0101 >> 8 gives 1, while a version of 0
    // leaves shaders off. A user's refusal outweighs both the hardware and the wish for software.
    own.vertexShaders = !deviceSettings.refusesVertexShaders && (inSoftware || caps.vertexShaderVersion >> 8);
    own.hardwareVertexShaders = own.vertexShaders && !inSoftware;
    own.hardwareVertexProcessing = !own.vertexShaders || own.hardwareVertexShaders;
    own.pixelShaders = own.hardwareVertexShaders && own.hardwareVertexProcessing && caps.pixelShaderVersion >> 8;
    // Vertex shaders in hardware are used only together with pixel shaders. Without the latter
    // both flags fall, but hardwareVertexProcessing stays as it is, so fixed functions can still
    // run in hardware.
    if (!own.pixelShaders) {
        own.hardwareVertexShaders = false;
        own.vertexShaders &= inSoftware;
    }
}

// Tries the ways of working on vertices from the best down, each twice. Another program may hold the display for a
// moment, so a lost device is asked for again for ten seconds.
GraphicsResult D3DRenderDevice::CreateGraphics(const platform::PresentSettings& present) {
    constexpr int64_t patience = 10;
    const bool inHardware = capabilities.hardwareVertexProcessing;
    const std::pair<VertexProcessing, bool> kinds[] = {
        {VertexProcessing::PureHardware, inHardware && deviceSettings.allowsPureDevice},
        {VertexProcessing::Hardware, inHardware},
        {VertexProcessing::Software, true}};
    // The software entry is always wanted, so this value is replaced before the function returns.
    GraphicsResult result = GraphicsResult::InvalidCall;
    for (const auto& [kind, isWanted] : kinds) {
        // The patience counts anew for each attempt. With all three kinds wanted and the display
        // held throughout, that makes 3 x 2 x 10 seconds, about a minute, before the last result
        // is returned. Any failure other than a lost device moves on at once.
        for (int attempt = 0; isWanted && attempt < 2; attempt++) {
            const int64_t begin = platform::CalendarSeconds();
            while (true) {
                result = platform::CreateGraphicsDevice(adapter, kind, present, graphics);
                if (result != GraphicsResult::DeviceLost || platform::CalendarSeconds() - begin >= patience) break;
                platform::Sleep(200);
            }
            if (result != GraphicsResult::Ok) continue;
            // The flags were read from the hardware, which does not work on the vertices here.
            // They are cleared so that ChooseLevel and later callers do not count on it.
            if (kind == VertexProcessing::Software) {
                capabilities.hardwareTransform = capabilities.vertexShaders = capabilities.hardwareVertexShaders =
                    false;
                capabilities.pixelShaders = capabilities.hardwareVertexProcessing = false;
            }
            return result;
        }
    }
    return result;
}

// Level 0 cannot draw and makes Init refuse, 1 is the plain way, and 2 needs hardware shaders as
// well as four stages and four textures. A card with shaders and four stages but only two textures
// at once therefore gets 1.
void D3DRenderDevice::ChooseLevel() {
    const DeviceCapabilities& own = capabilities;
    const bool drawsAtAll = own.maxTextureWidth >= 1024 && own.maxTextureHeight >= 1024 && own.maxBlendStages >= 2 &&
                            own.maxTextures >= 2 && !own.squareTexturesOnly;
    const bool hasShaders = own.vertexShaders && own.hardwareVertexShaders && own.pixelShaders;
    const bool hasStages = own.maxBlendStages >= 4 && own.maxTextures >= 4;
    capabilities.level = !drawsAtAll ? 0 : hasShaders && hasStages ? 2 : 1;
}

// Runs after the device is created and again after each reset, since the buffers belong to the
// device as it then stands. The members change only when both surfaces could be attached, and
// drawing then goes to the window.
bool D3DRenderDevice::WrapTargets() {
    RefHandle<RenderSurface> color = MakeRef<RenderSurface>(), depth = MakeRef<RenderSurface>();
    if (!color->Attach(graphics->BackBuffer()) || !depth->Attach(graphics->DepthBuffer())) return false;
    backBuffer = renderTarget = RefHandle<Surface>::Share(color.Get());
    depthSurface = depthTarget = RefHandle<Surface>::Share(depth.Get());
    return true;
}

bool D3DRenderDevice::TakePicture(platform::Picture& out) {
    const RefHandle<Surface> shown = CaptureFrontBuffer();
    if (!shown) return false;
    SurfaceRect whole(*shown);
    if (!whole.Lock(true)) return false;
    // The size is widened before multiplying so that the product is not formed in 32 bits. The
    // rows of the result are packed, four bytes a pixel, while the source keeps the pitch of its
    // lock.
    out = {whole.Width(), whole.Height(), 4, std::vector<std::byte>(size_t{whole.Width()} * whole.Height() * 4)};
    // The captured surface was made as A8R8G8B8 but is read as X8R8G8B8, so that its alpha byte is
    // not taken for transparency.
    const platform::PixelView from{platform::PixelCode::X8R8G8B8, out.width, out.height, whole.Pitch(),
                                   reinterpret_cast<std::byte*>(whole.Row(0))};
    return platform::ConvertPixels(
        from, {platform::PixelCode::A8R8G8B8, out.width, out.height, size_t{out.width} * 4, out.bits.data()});
}

// Called from Refuse at different stages of Init and again by the destructor, so every step has to
// cope with what was never made. The picture source goes first because it calls back into this
// object, and the surfaces are let go before the device that they came from.
void D3DRenderDevice::Shutdown() {
    if (graphics && windowSettings.window) platform::SetPictureSource(windowSettings.window, {});
    RenderDevice::Shutdown();
    shownPicture = {};
    shownCopy = {};
    if (cursor) platform::DeleteObject(cursor);
    cursor = {};
    backBuffer = depthSurface = renderTarget = depthTarget = {};
    graphics.reset();
    ResetCachedState();
}

// True unless there is no device or it is lost. Finding it usable does not clear isLost: that is
// left to Reset, which also restores the states.
bool D3DRenderDevice::TestCooperativeLevel() {
    if (!graphics || graphics->TestLevel() != GraphicsResult::DeviceLost) return graphics != nullptr;
    isLost = true;
    return false;
}

// The new settings are kept only when all has worked, so a failed try leaves the old window
// settings in place. The targets are already gone by then, however, and stay empty until a later
// Reset succeeds. A refusal by the format choice is not shown to the user here, unlike in Init.
bool D3DRenderDevice::Reset(const WindowSettings& window) {
    FormatChoice choice;
    Refusal refusal;
    if (!graphics || !choice.Make(platform::GraphicsAdapters()[adapter], window, deviceSettings, refusal)) return false;
    // Our handles to the old buffers are dropped before the device is reset and gets new ones.
    backBuffer = depthSurface = renderTarget = depthTarget = {};
    if (graphics->Reset(choice.present) != GraphicsResult::Ok || !WrapTargets()) return false;
    windowSettings = window;
    presentSettings = choice.present;
    initialMemory = graphics->FreeVideoMemory();
    isLost = false;
    // What was remembered as sent no longer holds after a reset, so the cache is emptied before
    // the initial states go out.
    ResetCachedState();
    SendInitialStates();
    LoadFogConstants();
    return true;
}

RefHandle<Surface> D3DRenderDevice::CreateRenderSurface(uint32_t type) const {
    return RefHandle<Surface>::Adopt(new RenderSurface(type));
}

RefHandle<Surface> D3DRenderDevice::CaptureFrontBuffer() {
    RefHandle<RenderSurface> picture = MakeRef<RenderSurface>();
    if (!graphics || !picture->Create(windowSettings.width, windowSettings.height,
                                      static_cast<uint32_t>(platform::PixelCode::A8R8G8B8), true)) {
        return {};
    }
    const GraphicsResult result = graphics->ReadFrontBuffer(picture->GetDeviceSurface());
    if (result == GraphicsResult::DeviceLost) isLost = true;
    return result == GraphicsResult::Ok ? RefHandle<Surface>::Share(picture.Get()) : RefHandle<Surface>();
}

RefHandle<Surface> D3DRenderDevice::CreateDepthSurface(uint32_t width, uint32_t height) {
    if (!graphics) return {};
    const platform::ImageDescription what{
        .code = formats.depth, .width = width, .height = height, .use = platform::ImageDescription::Use::Depth};
    std::shared_ptr<platform::GraphicsImage> image;
    GraphicsResult result;
    // When video memory runs out, other resources are asked to give up as much as the surface
    // needs, at four bytes a pixel: 1024 x 1024 asks for 4 MiB. The loop ends when the image is
    // made, when nothing more can be freed or when another error comes.
    while ((result = graphics->CreateImage(what, image)) == GraphicsResult::OutOfVideoMemory &&
           DeviceResourceList::FreeBytes(uint64_t{width} * height * 4)) {
    }
    RefHandle<RenderSurface> surface = MakeRef<RenderSurface>();
    if (result != GraphicsResult::Ok || !surface->Attach(platform::GraphicsSurface(image))) return {};
    return RefHandle<Surface>::Share(surface.Get());
}

bool D3DRenderDevice::CopyRects(Surface& from, const platform::PixelRect* rects, uint32_t count, Surface& to,
                                const platform::Point* points) {
    RenderSurface *source = from.AsRenderSurface(), *target = to.AsRenderSurface();
    if (!graphics || !source || !target || from.Format().code != to.Format().code) return false;
    const platform::GraphicsSurface &fromDevice = source->GetDeviceSurface(), &toDevice = target->GetDeviceSurface();
    if (!fromDevice || !toDevice) return false;
    // A count of 0 still makes one round, with no rectangle, which copies the whole surface.
    // Without points each rectangle lands where it came from: one with its corner at 16, 8 goes to
    // 16, 8, and a whole surface to 0, 0. A failure stops the loop, but the rectangles before it
    // have been copied.
    for (uint32_t i = 0; i < std::max(count, 1u); i++) {
        const platform::PixelRect* rect = count ? &rects[i] : nullptr;
        const platform::Point at = points ? points[i] : rect ? rect->Corner() : platform::Point{};
        if (graphics->CopyPixels(fromDevice, rect, toDevice, at) != GraphicsResult::Ok) return false;
    }
    return true;
}

bool D3DRenderDevice::ShowPicture(Surface& picture, platform::Point at) {
    RenderSurface* const source = picture.AsRenderSurface();
    if (!graphics || !source || !graphics->BackBuffer()) return false;
    // The device copy is used again as long as the same picture is shown, the copy is not lost and
    // nothing in the picture has changed.
    const bool isSame = shownPicture.Get() == &picture && shownCopy && !shownCopy.Image()->IsLost();
    if (!isSame || !picture.TakeDirt().IsEmpty()) {
        const platform::ImageDescription what{
            .code = picture.Format().Code(), .width = picture.Width(), .height = picture.Height()};
        std::shared_ptr<platform::GraphicsImage> image;
        // Emptied before the new copy is made: the dirt may already have been taken above, so
        // after a failure only the missing copy tells the next call to start again.
        shownCopy = {};
        if (graphics->CreateImage(what, image) != GraphicsResult::Ok) return false;
        const platform::GraphicsSurface copy(image);
        if (graphics->CopyPixels(source->GetDeviceSurface(), nullptr, copy) != GraphicsResult::Ok) return false;
        shownPicture = RefHandle<Surface>::Share(&picture);
        shownCopy = copy;
        picture.CollectDirt();
    }
    return graphics->CopyPixels(shownCopy, nullptr, graphics->BackBuffer(), at) == GraphicsResult::Ok;
}

bool D3DRenderDevice::IsTextureMemoryLow() const {
    constexpr size_t little = 0xFFFFFF, scarce = 0x1FFFFFF;
    const size_t left = graphics ? graphics->FreeVideoMemory() : 0;
    // A card that began with less than 16 MiB always counts as low. Otherwise the limit is 32 MiB
    // or a quarter of the start, whichever is more: from 256 MiB, 60 left is low because a quarter
    // is 64. Without a device nothing is left, so the answer is true.
    return initialMemory <= little || left <= scarce || left < initialMemory / 4;
}

// --- frames ---------------------------------------------------------------------------------------------------------

void D3DRenderDevice::BeginScene() {
    if (!isInScene && graphics) (void)graphics->BeginScene();
    isInScene = true;
}

// Only the first call after BeginScene does anything. Textures, vertices and indices are unbound
// so that the device does not hold on to them between frames, and the shared buffers are told that
// the frame is over.
void D3DRenderDevice::EndScene() {
    if (!isInScene) return;
    isInScene = false;
    if (!graphics) return;
    (void)graphics->EndScene();
    for (uint32_t stage = 0; stage < platform::TextureStages; stage++)
        graphics->SetTexture(stage, nullptr);
    graphics->SetVertices(nullptr, 0);
    graphics->SetIndices(nullptr, 0);
    ClearLights();
    if (RenderDriver* driver = RenderDriver::Get()) driver->SharedBuffers().EndFrame();
}

void D3DRenderDevice::SetStreamSource(DeviceVertexBuffer* buffer) {
    if (graphics) graphics->SetVertices(buffer ? buffer->GetBuffer() : nullptr, buffer ? buffer->Stride() : 0);
}

void D3DRenderDevice::Present() {
    presentCount++;
    // The wish to skip holds for one call only. The count above goes up even for a skipped picture
    // or without a device, so it counts calls and not pictures shown.
    const bool isSkipped = std::exchange(skipsPresent, false);
    if (!graphics) return;
    // The whole picture in the whole window, whatever size that has. What a picture lacks it may lack because the
    // device is lost.
    if (isSkipped ? graphics->TestLevel() != GraphicsResult::Ok : graphics->Present() == GraphicsResult::DeviceLost)
        isLost = true;
}

void D3DRenderDevice::Clear(uint32_t flags, const RGBAColor& color, float depth) {
    // Clearing takes back an earlier SkipNextPresent, so the skip has to be asked for after the
    // last Clear before Present.
    skipsPresent = false;
    if (!graphics) return;
    const ViewportRect kept = viewport, target = TargetSize(renderTarget);
    // A clear reaches no further than the viewport, so the viewport is opened to the whole target
    // and put back afterwards.
    SetViewport(0, 0, target.width, target.height);
    const uint32_t what = (flags & ClearTarget ? platform::ClearColor : 0) |
                          (flags & ClearStencil && capabilities.stencil ? platform::ClearStencil : 0) |
                          (flags & ClearDepth ? platform::ClearDepth : 0);
    (void)graphics->Clear(what, (PackClamped(color) & 0xFFFFFF) | 0x7F000000, depth, 0);
    SetViewport(kept.x, kept.y, kept.width, kept.height);
}

// Null stands for the window's own buffer, so two nulls lead back to the window. The members
// change only after the device has accepted both surfaces, and the viewport then covers the whole
// new target, replacing any that the caller had set.
bool D3DRenderDevice::SetRenderTargets(Surface* color, Surface* depth) {
    RefHandle<Surface> newColor = color ? RefHandle<Surface>::Share(color) : backBuffer;
    RefHandle<Surface> newDepth = depth ? RefHandle<Surface>::Share(depth) : depthSurface;
    RenderSurface* colorSurface = newColor ? newColor->AsRenderSurface() : nullptr;
    RenderSurface* depthOfIt = newDepth ? newDepth->AsRenderSurface() : nullptr;
    if (!graphics || !colorSurface || !depthOfIt ||
        graphics->SetRenderTarget(colorSurface->GetDeviceSurface(), depthOfIt->GetDeviceSurface()) !=
            GraphicsResult::Ok) {
        return false;
    }
    renderTarget = newColor;
    depthTarget = newDepth;
    SetViewport(0, 0, renderTarget->Width(), renderTarget->Height());
    return true;
}

void D3DRenderDevice::SetViewport(uint32_t x, uint32_t y, uint32_t width, uint32_t height) {
    RenderDevice::SetViewport(x, y, width, height);
    if (graphics)
        graphics->SetViewport({viewport.x, viewport.y, viewport.width, viewport.height, nearestDepth, farthestDepth});
}

void D3DRenderDevice::SetDepthRange(float nearest, float farthest) {
    nearestDepth = nearest;
    farthestDepth = farthest;
    // The depth range travels with the viewport, so the same rectangle is sent again to carry it.
    SetViewport(viewport.x, viewport.y, viewport.width, viewport.height);
}

void D3DRenderDevice::SetBrightness(float brightness, bool) {
    if (graphics) graphics->SetGammaRamp(BrightnessRamp(brightness));
}

platform::GammaRamp D3DRenderDevice::BrightnessRamp(float brightness) {
    brightness = std::clamp(brightness, -0.2f, 1.0f);
    platform::GammaRamp ramp;
    for (int32_t i = 0; i < 256; i++) {
        // An entry is 255 * i, raised by twice the brightness. For i = 128 that is 32640 at 0,
        // 65280 at 0.5 and about 19584 at -0.2; at 1 it would be 97920 and is held at 65535.
        const int32_t value = 255 * i,
                      bright = value + static_cast<int32_t>(2 * brightness * static_cast<float>(value));
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = static_cast<uint16_t>(std::clamp(bright, 0, 65535));
    }
    return ramp;
}

// --- the cursor -----------------------------------------------------------------------------------------------------

bool D3DRenderDevice::SetCursorImage(uint32_t hotX, uint32_t hotY, Surface& image) {
    constexpr uint32_t side = 32, leastOpaque = 0x40;
    constexpr auto code = static_cast<uint32_t>(platform::PixelCode::A8R8G8B8);
    if (!capabilities.cursor || image.Format().code != code) return false;
    RefHandle<Surface> picture = CreateSurface();
    if (!picture->Create(side, side, code, true) || !picture->CopyFrom(image)) return false;
    SurfaceRect whole(*picture);
    if (!whole.Lock(true)) return false;

    const platform::DrawHandle bitmap = platform::CreateBitmap(platform::ImageFormat{{side, side}, 32, {}});
    const std::span<std::byte> rows = platform::BitmapBits(bitmap);
    if (rows.size() < side * side * 4) return false;
    for (uint32_t y = 0; y < side; y++) {
        for (uint32_t x = 0; x < side; x++) {
            uint32_t pixel;
            std::memcpy(&pixel, whole.Row(y) + x * 4, 4);
            // Without a colour cursor a pixel is either there or not: 0x50112233 becomes
            // 0xFF112233, while 0x3F112233 becomes 0.
            if (!capabilities.hardwareCursor) pixel = pixel >> 24 >= leastOpaque ? pixel | 0xFF000000 : 0;
            std::memcpy(&rows[((side - 1 - y) * side + x) * 4], &pixel, 4);  // rows are stored from the bottom
        }
    }
    platform::BitmapChanged(bitmap);
    const platform::DrawHandle made =
        platform::CreateCursor(bitmap, {static_cast<int32_t>(hotX), static_cast<int32_t>(hotY)});
    platform::DeleteObject(bitmap);
    if (!made) return false;
    // The new cursor is put up before the old one is deleted, so the one in use is never the one
    // destroyed.
    platform::SetCursor(made);
    if (cursor) platform::DeleteObject(cursor);
    cursor = made;
    return true;
}

bool D3DRenderDevice::ShowCursor(bool show) {
    if (!capabilities.cursor) return false;
    // Until an image has been set the system's arrow stands in; an empty handle hides the cursor.
    platform::SetCursor(show ? cursor ? cursor : platform::GetSystemCursor(platform::SystemCursor::Arrow)
                             : platform::DrawHandle());
    return true;
}
