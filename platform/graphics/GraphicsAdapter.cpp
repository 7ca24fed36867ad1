/*
 * Finds out what the machine can draw with, keeps the answer, and makes devices by it. The first
 * call of GraphicsAdapters opens a temporary context, asks OpenGL for names, limits and formats
 * and SDL for display modes, and stores the record in one variable of this file.
 * CreateGraphicsDevice reads the same record, so a list put in by SetGraphicsAdapters also decides
 * what it refuses. No lock guards the variable, so all of this belongs on one thread.
 */
#include "platform/graphics/GraphicsAdapter.h"

#include <SDL.h>
#include <algorithm>
#include <optional>

#include "platform/graphics/GlContext.h"
#include "platform/graphics/GlDevice.h"
#include "platform/graphics/GlFormat.h"
#include "platform/win/PictureDisplay.h"

namespace platform {

namespace {

// No value means not looked up yet. An empty list is a finished search that found nothing, and it
// is not repeated.
std::optional<std::vector<GraphicsAdapter>> knownAdapters;

bool Has(const std::vector<PixelCode>& codes, PixelCode code) {
    return std::find(codes.begin(), codes.end(), code) != codes.end();
}

std::string TextOf(GLenum name) {
    const GLubyte* text = gl.GetString(name);
    return text ? reinterpret_cast<const char*>(text) : "";
}

// A query that fails leaves 0. Negative answers are cut to 0 as well, since -1 would become
// 4294967295 in the cast.
uint32_t LimitOf(GLenum name) {
    GLint value = 0;
    gl.GetIntegerv(name, &value);
    return static_cast<uint32_t>(std::max(value, 0));
}

// GL_NONE and GL_FALSE are both 0, so one test serves questions that are answered with either. A
// query that sets nothing counts as no.
bool CanStore(GLenum format, GLenum question) {
    GLint answer = GL_NONE;
    gl.GetInternalformativ(GL_TEXTURE_2D, format, question, 1, &answer);
    return answer != GL_NONE;
}

GraphicsCaps FindCaps() {
    constexpr GLenum maxAnisotropyName = 0x84FF;
    // On the processor anisotropic filtering takes four times as long as all the rest of a frame, so it is not offered.
    GLfloat anisotropy = 1;
    if (!DrawsOnProcessor()) gl.GetFloatv(maxAnisotropyName, &anisotropy);
    // What is not set below keeps its default of zero or false, as volume textures and clip planes
    // do.
    GraphicsCaps caps;
    caps.maxTextureWidth = caps.maxTextureHeight = LimitOf(GL_MAX_TEXTURE_SIZE);
    caps.maxTextures = caps.maxBlendStages = TextureStages;
    caps.maxLights = MaxLights;
    // Without an answer from the driver the value stays 1, and hasMinifyAnisotropic is then false
    // too.
    caps.maxAnisotropy = std::max(1u, static_cast<uint32_t>(anisotropy));
    caps.vertexShaderVersion = caps.pixelShaderVersion = 0x0101;
    caps.maxPresentInterval = 4;
    caps.canPresentAtOnce = true;
    caps.hasHardwareTransform = true;
    caps.hasDotProduct3 = caps.hasBumpEnvironment = caps.hasColorWrite = true;
    caps.hasCubeTextures = true;
    caps.hasColorCursor = true;
    caps.hasMinifyAnisotropic = anisotropy > 1;
    caps.hasMipLinear = true;
    return caps;
}

// What a picture that fills the screen may measure. Without a desktop it has the size of the pictures of one.
void FindModes(GraphicsAdapter& adapter) {
    adapter.desktop = {1024, 768, PixelCode::X8R8G8B8, 0};
    // Video is started only if it is not running yet, and only then stopped at the end. Otherwise
    // this would shut down a display that the rest of the program is using.
    const bool isOurs = !SDL_WasInit(SDL_INIT_VIDEO) && SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
    SDL_DisplayMode mode;
    if (SDL_GetDesktopDisplayMode(0, &mode) == 0) {
        // Reads `mode` by reference, so it converts whichever mode SDL filled in last. More than
        // 16 bits a pixel count as X8R8G8B8, anything less as R5G6B5.
        const auto convert = [&mode] {
            return DisplayMode{static_cast<uint32_t>(mode.w), static_cast<uint32_t>(mode.h),
                               SDL_BITSPERPIXEL(mode.format) > 16 ? PixelCode::X8R8G8B8 : PixelCode::R5G6B5,
                               static_cast<uint32_t>(mode.refresh_rate)};
        };
        adapter.desktop = convert();
        // SDL returns an error for the index behind the last mode, which ends the loop.
        for (int i = 0; SDL_GetDisplayMode(0, i, &mode) == 0; i++)
            adapter.modes.push_back(convert());
    }
    // Comes after SDL's answer and so overrules it, but only in size: format and refresh rate
    // stay.
    if (const std::optional<Size> picture = PictureDisplay()) {
        adapter.desktop.width = static_cast<uint32_t>(picture->width);
        adapter.desktop.height = static_cast<uint32_t>(picture->height);
    }
    if (isOurs) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    // The display itself keeps its mode, and shows a picture of another size scaled: so the usual sizes are there on
    // every machine, and programs can begin with the second on the smallest screen.
    constexpr Size usual[] = {{800, 600}, {1024, 768}, {1280, 1024}, {1600, 1200}, {1920, 1080}};
    for (const Size& size : usual) {
        const DisplayMode wanted{static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height),
                                 adapter.desktop.code, adapter.desktop.refreshRate};
        // A desktop of 1366 by 768 gets 800 by 600 and 1024 by 768, while 1280 by 1024 is too high
        // for it. A desktop of 800 by 600 still gets 1024 by 768.
        const bool fits = (wanted.width <= adapter.desktop.width && wanted.height <= adapter.desktop.height) ||
                          size == Size{1024, 768};
        // The refresh rate is left out on purpose of the comparison: a size that SDL already
        // listed at another rate is not added again.
        const auto isSame = [&](const DisplayMode& other) {
            return other.width == wanted.width && other.height == wanted.height && other.code == wanted.code;
        };
        if (fits && std::ranges::none_of(adapter.modes, isSame)) adapter.modes.push_back(wanted);
    }
    if (adapter.modes.empty()) adapter.modes.push_back(adapter.desktop);
}

// Gives one adapter, or none when no context can be made. The context has to live through all the
// queries, and it goes away on return.
std::vector<GraphicsAdapter> FindAdapters() {
    GlContext context;
    if (!context.Create(nullptr)) return {};
    GraphicsAdapter adapter;
    adapter.description = TextOf(GL_RENDERER);
    adapter.driver = TextOf(GL_VENDOR);
    adapter.version = TextOf(GL_VERSION);
    adapter.caps = FindCaps();
    adapter.maxSamples = LimitOf(GL_MAX_SAMPLES);
    FindModes(adapter);
    for (const GlFormat& format : GlFormats()) {
        const PixelLayout& layout = *FindPixelLayout(format.code);
        // A format the driver cannot store appears in none of the three lists.
        if (!CanStore(format.stored, GL_INTERNALFORMAT_SUPPORTED)) continue;
        if (layout.IsDepth()) {
            adapter.depthCodes.push_back(format.code);
            continue;
        }
        adapter.textureCodes.push_back(format.code);
        // A8 lies in the red channel and passes for alpha only through its swizzle, which acts on
        // sampling and not on drawing. So it is offered as a texture but not as a target, like
        // V8U8 and the compressed formats.
        const bool isPlain = !layout.IsCompressed() && format.code != PixelCode::A8 && format.code != PixelCode::V8U8;
        if (isPlain && CanStore(format.stored, GL_COLOR_RENDERABLE)) adapter.targetCodes.push_back(format.code);
    }
    return {adapter};
}

}  // namespace

bool GraphicsAdapter::CanTexture(PixelCode code) const {
    return Has(textureCodes, code);
}
bool GraphicsAdapter::CanTarget(PixelCode code) const {
    return Has(targetCodes, code);
}
bool GraphicsAdapter::CanDepth(PixelCode code) const {
    return Has(depthCodes, code);
}

// Only the bits per pixel have to agree: an A8R8G8B8 back buffer goes with an X8R8G8B8 display,
// but not with R5G6B5. A code without a layout gives false.
bool GraphicsAdapter::CanShow(PixelCode display, PixelCode backBuffer) const {
    const PixelLayout *shown = FindPixelLayout(display), *drawn = FindPixelLayout(backBuffer);
    return shown && drawn && shown->bits == drawn->bits && CanTarget(backBuffer);
}

// The reference points into the stored list, so it must not be kept across SetGraphicsAdapters or
// ForgetGraphicsAdapters.
const std::vector<GraphicsAdapter>& GraphicsAdapters() {
    if (!knownAdapters) knownAdapters = FindAdapters();
    return *knownAdapters;
}

// When this comes before the first lookup, no search is made at all.
void SetGraphicsAdapters(std::vector<GraphicsAdapter> adapters) {
    knownAdapters = std::move(adapters);
}
void ForgetGraphicsAdapters() {
    knownAdapters.reset();
}

// `out` is set only on success. An index past the list, a refusal in the record and a failed Reset
// each return their result and leave it as it was.
GraphicsResult CreateGraphicsDevice(uint32_t adapter, VertexProcessing processing, const PresentSettings& settings,
                                    std::unique_ptr<GraphicsDevice>& out) {
    const std::vector<GraphicsAdapter>& adapters = GraphicsAdapters();
    if (adapter >= adapters.size()) return GraphicsResult::InvalidCall;
    // The enum's value is the index, so Software reads refusals[2].
    const GraphicsResult refusal = adapters[adapter].refusals[static_cast<size_t>(processing)];
    if (refusal != GraphicsResult::Ok) return refusal;
    // Owned here until Reset has succeeded, so a device that fails is destroyed on return.
    auto device = std::make_unique<GlDevice>(adapters[adapter].videoMemory);
    const GraphicsResult result = device->Reset(settings);
    if (result == GraphicsResult::Ok) out = std::move(device);
    return result;
}

}  // namespace platform
