/*
 * Loads pictures from the data files, or mixes them from tinted layers, and copies them into the
 * surface of a layer. UIImage::Draw cuts the place down to what is visible, chooses the flags of
 * the blit from the mode and the formats, and then centres, stretches or tiles. Stretching goes
 * through UIImage::InSize, which keeps one scaled copy in `stretched`. Blending between two
 * surfaces of the interface's format is done by BlendOver; the other cases go to
 * SurfaceRect::Blit.
 */
#include "client/ui/UIImage.h"

#include "client/data/FetchData.h"
#include "client/render/RenderDevice.h"

using platform::Intersect;
using platform::PixelRect;

namespace {

constexpr uint32_t BlendMode = 1, BlendTilesMode = 2, ScaleAlphaMode = 3;

// Empty for ids of other types and for objects that are missing or not ready. The type check is
// what makes the cast hold, and Adopt takes over the reference that Detach gives up.
RefHandle<Surface> LoadUIImage(DataID id) {
    const uint32_t type = TypeOfDataID(id);
    if (type != data_type::Surface && type != data_type::LocalSurface) return {};
    RefHandle<DataObject> object = GetDataObject(QualifiedDataID(id, type));
    if (!object || !object->IsReady()) return {};
    return RefHandle<Surface>::Adopt(static_cast<Surface*>(object.Detach()));
}

// Nobody overlooks it.
RefHandle<Surface> MakePlaceholder() {
    // From 29 to 32 leaves a white strip three pixels wide along the right and lower edges, so the
    // squares form a grid when tiled.
    constexpr uint32_t Side = 32, Edge = 29;
    RefHandle<Surface> surface = RenderDevice::CreateSurface();
    if (!surface->Create(Side, Side, static_cast<uint32_t>(platform::PixelCode::A8R8G8B8), true)) return {};
    SurfaceRect whole(*surface);
    whole.Fill({0.3f, 0.3f, 0.4f, 1});
    whole.FillRect({1, 1, 1, 1}, {Edge, 0, Side, Side});
    whole.FillRect({1, 1, 1, 1}, {0, Edge, Side, Side});
    return surface;
}

// A picture of the data files in a colour.
RefHandle<Surface> Tinted(const TintedKey& layer) {
    const RefHandle<Surface> source = LoadUIImage(layer.data);
    RefHandle<Surface> made = RenderDevice::CreateSurface();
    if (!source || !made->Create(source->Width(), source->Height(), source->Format().code, true)) return {};
    SurfaceRect from(*source), to(*made);
    if (!to.Blit(from, 0) || !to.Modulate(layer.color)) return {};
    return made;
}

// Mixes one picture into another as it would be seen over it. What lies on nothing keeps its own alpha, where a plain
// blit would lose it; layers are transparent where no element is. False for other formats than those of the interface.
bool BlendOver(SurfaceRect& from, SurfaceRect& to) {
    if (!from.Lock(true) || !to.Lock(false)) return false;
    for (uint32_t y = 0; y < to.Height(); y++) {
        const auto* over = reinterpret_cast<const uint32_t*>(from.Row(y));
        auto* under = reinterpret_cast<uint32_t*>(to.Row(y));
        for (const uint32_t* const end = over + to.Width(); over != end; over++, under++) {
            const uint32_t alpha = *over >> 24, below = *under >> 24;
            if (alpha == 255 || (alpha && below == 0)) {
                *under = *over;
            } else if (alpha) {
                // `rest` is what still shows of the lower pixel. With alpha 128 over an opaque one
                // it is 255 * 127 / 255 = 127 and `whole` is 255; a channel of 200 over 100
                // becomes (200 * 128 + 100 * 127 + 127) / 255 = 150. `whole` is at least `alpha`,
                // so not zero here, and at most 255, so it fits the top byte.
                const uint32_t rest = below * (255 - alpha) / 255, whole = alpha + rest;
                uint32_t mixed = whole << 24;
                for (int shift = 0; shift < 24; shift += 8) {
                    const uint32_t sum = (*over >> shift & 0xFF) * alpha + (*under >> shift & 0xFF) * rest;
                    mixed |= (sum + whole / 2) / whole << shift;
                }
                *under = mixed;
            }
        }
    }
    return true;
}

bool IsOfInterface(const Surface& surface) {
    return surface.Format().Code() == platform::PixelCode::A8R8G8B8;
}

PixelRect WholeOf(const Surface& surface) {
    return {0, 0, static_cast<int32_t>(surface.Width()), static_cast<int32_t>(surface.Height())};
}

}  // namespace

// Id 0 means no picture and stays empty; an id that cannot be loaded keeps its number but gets the
// placeholder.
UIImage::UIImage(DataID imageId) : id(imageId), surface(imageId ? LoadUIImage(imageId) : RefHandle<Surface>()) {
    if (id && !surface) surface = MakePlaceholder();
}

UIImage::UIImage(const IconDesc& layers) {
    for (const TintedKey& layer : layers) {
        const RefHandle<Surface> next = Tinted(layer);
        // Later layers that cannot be had are skipped. The first can be mixed into because Tinted
        // made it anew.
        if (!surface) {
            if (!next) return;
            surface = next;
        } else if (next) {
            SurfaceRect from(*next), to(*surface);
            (void)to.Blit(from, SurfaceRect::BlendAlpha | SurfaceRect::Convert);
        }
    }
}

// Its picture in that size; the last one is kept, because elements are mostly drawn piece by piece. Null for sizes that
// no layer has, of which only a piece is ever seen.
const RefHandle<Surface>& UIImage::InSize(platform::Size size) const {
    constexpr int32_t Largest = 2048;
    static const RefHandle<Surface> none;
    if (platform::Size{Width(), Height()} == size) return surface;
    if (size.width > Largest || size.height > Largest) return none;
    if (stretched && WholeOf(*stretched).Extent() == size) return stretched;
    stretched = RenderDevice::CreateSurface();
    if (!stretched->Create(static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height),
                           surface->Format().code, true) ||
        !stretched->CopyFrom(*surface)) {
        stretched = {};
    }
    return stretched;
}

void UIImage::Draw(Surface& target, const PixelRect& place, const PixelRect& clip, const Placing& placing) const {
    const PixelRect visible = Intersect(Intersect(clip, place), WholeOf(target));
    if (!surface || Width() == 0 || Height() == 0 || visible.IsEmpty()) return;
    uint32_t flags = surface->Format().code == target.Format().code ? 0 : SurfaceRect::Convert;
    if (placing.mode == BlendMode || placing.mode == BlendTilesMode) flags |= SurfaceRect::BlendAlpha;
    if (placing.mode == ScaleAlphaMode) flags |= SurfaceRect::ScaleAlpha;
    const auto draw = [&](Surface& picture, platform::Point corner) {
        const PixelRect part = Intersect(WholeOf(picture) + corner, visible);
        if (part.IsEmpty()) return;
        SurfaceRect from(picture, part - corner), to(target, part);
        // Flags of exactly BlendAlpha also mean equal formats, as Convert would otherwise be set.
        if (flags == SurfaceRect::BlendAlpha && IsOfInterface(picture) && IsOfInterface(target)) {
            (void)BlendOver(from, to);
            return;
        }
        to.SetAlphaScale(placing.alpha);
        (void)to.Blit(from, flags);
    };

    if (placing.isCentered) {
        // A picture larger than its place starts at the corner and not before it; one 40 wide in a
        // place of 100 starts 30 in.
        const platform::Point inner{std::max((place.Width() - Width()) / 2, 0),
                                    std::max((place.Height() - Height()) / 2, 0)};
        draw(*surface, place.Corner() + inner);
    } else if (placing.isStretched) {
        if (const RefHandle<Surface>& picture = InSize(place.Extent())) return draw(*picture, place.Corner());
        // With a picture 64 wide in a place of 4096, the piece seen from 1024 to 2048 reads 16 to
        // 33. The one added keeps a narrow piece from reading nothing: 0 to 10 reads 0 to 1. `at`
        // has 64 bits so that the product does not overflow.
        const auto scaled = [](int64_t at, int32_t size, int32_t whole) {
            return static_cast<int32_t>(at * size / whole);
        };
        const PixelRect seen = visible - place.Corner();
        SurfaceRect from(
            *surface, PixelRect{scaled(seen.left, Width(), place.Width()), scaled(seen.top, Height(), place.Height()),
                                scaled(seen.right, Width(), place.Width()) + 1,
                                scaled(seen.bottom, Height(), place.Height()) + 1});
        SurfaceRect to(target, visible);
        (void)to.Blit(from, flags);
    } else {
        // Jumps to the tile that holds the first visible pixel, past the hidden ones: from 10 to
        // 75 in steps of 32 gives 10 + 2 * 32 = 74.
        const auto first = [](int32_t from, int32_t to, int32_t step) { return from + (to - from) / step * step; };
        for (int32_t y = first(place.top, visible.top, Height()); y < visible.bottom; y += Height()) {
            for (int32_t x = first(place.left, visible.left, Width()); x < visible.right; x += Width())
                draw(*surface, {x, y});
        }
    }
}
