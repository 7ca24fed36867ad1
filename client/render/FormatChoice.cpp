#include "client/render/FormatChoice.h"

#include <algorithm>

#include "platform/win/Display.h"

using platform::GraphicsAdapter;
using platform::PixelCode;

namespace {

constexpr uint16_t WindowTooLargeMessage = 108;
constexpr uint16_t PaletteDesktopMessage = 124;
constexpr uint16_t NoFormatMessage = 128;
constexpr uint16_t NoCompressionMessage = 129;

struct DisplayPair {
    uint32_t colorDepth;
    PixelCode display, backBuffer;
};
constexpr DisplayPair DisplayPairs[] = {
    {16, PixelCode::R5G6B5, PixelCode::R5G6B5},     {16, PixelCode::X1R5G5B5, PixelCode::X1R5G5B5},
    {24, PixelCode::R8G8B8, PixelCode::R8G8B8},     {32, PixelCode::X8R8G8B8, PixelCode::A8R8G8B8},
    {32, PixelCode::X8R8G8B8, PixelCode::X8R8G8B8},
};

constexpr PixelCode DeepDepths[] = {PixelCode::D24X8, PixelCode::D24X4S4};
constexpr PixelCode FlatDepths[] = {PixelCode::D16Lockable, PixelCode::D16, PixelCode::D15S1};

constexpr PixelCode OpaqueList[] = {PixelCode::R8G8B8,   PixelCode::X8R8G8B8, PixelCode::A8R8G8B8,
                                    PixelCode::R5G6B5,   PixelCode::X1R5G5B5, PixelCode::A1R5G5B5,
                                    PixelCode::A4R4G4B4, PixelCode::X4R4G4B4, PixelCode::A8R3G3B2};
constexpr PixelCode AlphaList[] = {PixelCode::A8R8G8B8, PixelCode::A4R4G4B4, PixelCode::A8R3G3B2,
                                   PixelCode::A1R5G5B5, PixelCode::R8G8B8,   PixelCode::X8R8G8B8,
                                   PixelCode::R5G6B5,   PixelCode::X1R5G5B5, PixelCode::X4R4G4B4};
constexpr PixelCode AlphaOnlyList[] = {PixelCode::A8, PixelCode::A8R8G8B8, PixelCode::A8R3G3B2, PixelCode::A4R4G4B4,
                                       PixelCode::A1R5G5B5};
constexpr PixelCode CompressedCodes[] = {PixelCode::Dxt1, PixelCode::Dxt2, PixelCode::Dxt3, PixelCode::Dxt4,
                                         PixelCode::Dxt5};

// The first of a list that is drawn with and that the adapter takes; Unknown when there is none.
template <class Accepts>
PixelCode FirstOf(std::span<const PixelCode> list, uint32_t mostBits, Accepts&& accepts) {
    for (const PixelCode code : list) {
        const PixelFormat format(code);
        if (format.code && format.bits <= mostBits && accepts(code)) return code;
    }
    return PixelCode::Unknown;
}

// An opaque format gives way to the alpha format when the two differ in nothing but the alpha.
void Unify(PixelCode& opaque, PixelCode alpha) {
    const PixelFormat a(opaque), b(alpha);
    if (a.bits == b.bits && std::equal(a.bitCounts, a.bitCounts + 3, b.bitCounts)) opaque = alpha;
}

}  // namespace

bool FormatChoice::Make(const GraphicsAdapter& adapter, const WindowSettings& window, const DeviceSettings& settings,
                        Refusal& refusal) {
    refusal = {};
    if (!ChooseDisplay(adapter, window, refusal)) return false;
    refusal = {NoFormatMessage};
    if (!ChooseDepth(adapter, settings.wantsStencil)) return false;
    if (!std::all_of(std::begin(CompressedCodes), std::end(CompressedCodes),
                     [&](PixelCode code) { return adapter.CanTexture(code); })) {
        refusal = {NoCompressionMessage};
        return false;
    }
    if (!ChooseTextures(adapter)) return false;
    hasMultisampling = adapter.maxSamples >= 2;
    if (!window.isFullScreen && (adapter.desktop.width < window.width || adapter.desktop.height < window.height)) {
        refusal = {WindowTooLargeMessage, window.width, window.height};
        return false;
    }
    FillPresent(adapter, window);
    refusal = {};
    return true;
}

bool FormatChoice::ChooseDisplay(const GraphicsAdapter& adapter, const WindowSettings& window, Refusal& refusal) {
    uint32_t depth = window.colorDepth;
    if (window.isFullScreen) {
        if (depth != 16 && depth != 24 && depth != 32) return false;
    } else {
        const PixelFormat desktop(adapter.desktop.code);
        depth = desktop.bits;
        if (depth < 16) {
            refusal = {PaletteDesktopMessage};
            return false;
        }
    }
    for (const DisplayPair& pair : DisplayPairs) {
        const PixelCode display = window.isFullScreen ? pair.display : adapter.desktop.code;
        if (pair.colorDepth != depth || !adapter.CanShow(display, pair.backBuffer)) continue;
        bool hasMode = !window.isFullScreen;
        for (const platform::DisplayMode& mode : adapter.modes) {
            if (mode.code != display || mode.width != window.width || mode.height != window.height) continue;
            hasMode = true;
            highestRefresh = std::max(highestRefresh, mode.refreshRate);
        }
        if (!hasMode) continue;
        formats.display = display;
        formats.backBuffer = pair.backBuffer;
        return true;
    }
    refusal = {NoFormatMessage};
    return false;
}

bool FormatChoice::ChooseDepth(const GraphicsAdapter& adapter, bool wantsStencil) {
    std::vector<PixelCode> order;
    if (PixelFormat(formats.display).bits > 16) {
        order = {wantsStencil ? PixelCode::D24S8 : PixelCode::D32, wantsStencil ? PixelCode::D32 : PixelCode::D24S8};
        order.insert(order.end(), std::begin(DeepDepths), std::end(DeepDepths));
    } else {
        order.assign(std::begin(FlatDepths), std::end(FlatDepths));
    }
    formats.depth = FirstOf(order, 32, [&](PixelCode code) { return adapter.CanDepth(code); });
    hasStencil = wantsStencil && formats.depth == PixelCode::D24S8;
    return formats.depth != PixelCode::Unknown;
}

bool FormatChoice::ChooseTextures(const GraphicsAdapter& adapter) {
    const auto canTexture = [&](PixelCode code) { return adapter.CanTexture(code); };
    hasRenderTextures =
        FirstOf(OpaqueList, 32, [&](PixelCode code) { return adapter.CanTarget(code); }) != PixelCode::Unknown;
    if (hasRenderTextures) formats.renderTexture = formats.backBuffer;
    formats.opaque = FirstOf(OpaqueList, 32, canTexture);
    formats.alpha = FirstOf(AlphaList, 32, canTexture);
    formats.alphaOnly = FirstOf(AlphaOnlyList, 32, canTexture);
    if (formats.opaque == PixelCode::Unknown || formats.alpha == PixelCode::Unknown ||
        formats.alphaOnly == PixelCode::Unknown) {
        return false;
    }
    const auto or16 = [&](std::span<const PixelCode> list, PixelCode full) {
        const PixelCode found = FirstOf(list, 16, canTexture);
        return found == PixelCode::Unknown ? full : found;
    };
    formats.opaque16 = or16(OpaqueList, formats.opaque);
    formats.alpha16 = or16(AlphaList, formats.alpha);
    formats.alphaOnly16 = or16(AlphaOnlyList, formats.alphaOnly);
    Unify(formats.opaque, formats.alpha);
    Unify(formats.opaque16, formats.alpha16);
    return true;
}

void FormatChoice::FillPresent(const GraphicsAdapter& adapter, const WindowSettings& window) {
    present.window = window.window ? platform::SdlWindow(window.window) : nullptr;
    present.width = window.width;
    present.height = window.height;
    present.backBuffer = formats.backBuffer;
    present.depth = formats.depth;
    present.samples = window.isMultisampled && hasMultisampling ? 2 : 1;
    const bool waits = window.isFullScreen && (window.waitsForDisplay || !adapter.caps.canPresentAtOnce);
    present.interval = waits ? std::min(1u, adapter.caps.maxPresentInterval) : 0;
}
