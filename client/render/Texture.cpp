/*
 * Keeps a texture as a list of surface IDs and, while it is in use, as one image made from them.
 * Loading goes from Serialize to FinishLoad, which drops the largest levels, and on to PostLoad,
 * which fetches the rest and builds the image by way of a copy in memory. The description in
 * `what` outlives the image, so Restore can make it again after ReleaseDeviceObject. Create2D and
 * CreateCube make textures without stored levels, and CountBytes keeps the total of bytes in step.
 */
#include "client/render/Texture.h"

#include <algorithm>

#include "client/data/Database.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderSurface.h"
#include "core/PackFields.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"

using platform::GraphicsResult;
using platform::ImageDescription;

namespace {

// Objects that are asked for with this kind come without their largest pictures, which follow by themselves.
constexpr uint32_t WithoutLargestLevels = 0x4000000C;

const DataClass textureClass(Texture::Type, NewDataObject<Texture>);
// The same class serves a second data type, which the object must be told so that it answers with
// the right one.
const DataClass localTextureClass(data_type::LocalTexture,
                                  [] { return static_cast<DataObject*>(new Texture(data_type::LocalTexture)); });

// The format that a picture takes on the device.
uint32_t UploadCode(const PixelFormat& format) {
    // Needs a render device, which PostLoad has made sure of.
    const DeviceFormats& formats = RenderDevice::Get()->Formats();
    if (format.flags & PixelFormat::IsCompressed || !formats.convertsPictures) return format.code;
    const bool hasColor = format.flags & PixelFormat::HasColor, hasAlpha = format.flags & PixelFormat::HasAlpha;
    // A format with neither colour nor alpha has no counterpart among the device's formats and
    // stays as it is.
    if (!hasColor && !hasAlpha) return format.code;
    return static_cast<uint32_t>(!hasAlpha ? formats.opaque : hasColor ? formats.alpha : formats.alphaOnly);
}

// How many of the largest levels the user does without.
size_t LevelsToDrop() {
    constexpr size_t drops[] = {4, 3, 2, 1, 1};
    const uint32_t detail = ChoiceOption(OptionNamed("TextureDetail")).GetValue();
    // Details 0 to 3 drop 4, 3, 2 and 1 levels. Detail 4 drops one unless the database has high
    // resolution, and anything above drops none.
    if (detail >= std::size(drops)) return 0;
    const bool isBest = detail == std::size(drops) - 1;
    return isBest && GetDatabase() && GetDatabase()->HasHighResolution() ? 0 : drops[detail];
}

}  // namespace

RefHandle<Texture> GetTextureObject(DataID textureId) {
    const uint32_t type = TypeOfDataID(textureId);
    // The cast below rests on this test, as both types are registered with Texture.
    if (type != Texture::Type && type != data_type::LocalTexture) return {};
    return RefHandle<Texture>::Adopt(static_cast<Texture*>(GetDataObject(QualifiedDataID(textureId, type)).Detach()));
}

// --- the stored texture ---------------------------------------------------------------------------------------------

bool Texture::Serialize(PackCursor& cursor) {
    // Newly read levels are the full list again, so FinishLoad must be free to shorten it once
    // more.
    if (cursor.IsUnPacking()) isReduced = false;
    return DataObject::Serialize(cursor) && PackFields(cursor, levelSource, levels);
}

void Texture::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    for (size_t i = 0; i < levels.size(); i++) {
        const uint32_t surfaceType = TypeOfDataID(levels[i]);
        // The first level is held back only if another remains to be shown meanwhile.
        const bool canWait = requestKind == WithoutLargestLevels && levels.size() > 1 && i == 0;
        if (levels[i] && !(canWait && surfaceType == data_type::Surface))
            out.Add(QualifiedDataID(levels[i], surfaceType));
    }
}

// Before any picture is fetched, so that those that are dropped are never read.
bool Texture::FinishLoad() {
    // The flag keeps a second call from dropping further levels off a list that is already
    // shortened.
    if (!DatabaseIsRuntime() || isReduced) return true;
    isReduced = true;
    if (!RenderDevice::Get()) return false;
    // At least one level stays: of 3 levels, a wish to drop 4 takes away min(4, 2) = 2. An empty
    // list gives 0.
    const size_t most = std::max(levels.size(), size_t{1}) - 1;
    levels.erase(levels.begin(), levels.begin() + static_cast<std::ptrdiff_t>(std::min(LevelsToDrop(), most)));
    return true;
}

bool Texture::PostLoad() {
    if (!DatabaseIsRuntime()) return true;
    if (!RenderDevice::Get() || levels.empty() || levelSource != LevelsAreStored) return false;
    std::vector<RefHandle<Surface>> surfaces;
    for (const DataID each : levels) {
        RefHandle<DataObject> surface = GetDataObject(QualifiedDataID(each, TypeOfDataID(each)));
        const bool isPicture =
            surface && (surface->GetType() == Surface::Type || surface->GetType() == data_type::LocalSurface);
        // One level that is missing or no picture fails the whole texture, and the cast below
        // relies on it.
        if (!isPicture) return false;
        surfaces.push_back(RefHandle<Surface>::Adopt(static_cast<Surface*>(surface.Detach())));
    }
    // Without graphics the load still succeeds, but there is no image yet.
    return !CurrentGraphics() || CreateFromLevels(surfaces);
}

bool Texture::CreateFromLevels(std::vector<RefHandle<Surface>>& surfaces) {
    const Surface& largest = *surfaces[0];
    // The largest picture decides format and size; CopyFrom converts and resamples the others to
    // fit their levels.
    const uint32_t code = UploadCode(largest.Format()), width = largest.Width(), height = largest.Height();
    const auto count = static_cast<uint32_t>(surfaces.size());
    Texture staging;
    // UpdateFrom takes only a source in memory, so the levels are put together there first.
    if (!staging.Create2D(width, height, count, code, InMemory)) return false;
    for (uint32_t i = 0; i < count; i++) {
        if (!staging.GetLevelSurface(i)->CopyFrom(*surfaces[i])) return false;
    }
    SetEvictable(true);  // for it can come again
    return Create2D(width, height, count, code, 0) && UpdateFrom(staging);
}

// Gives up only the image; the level IDs and the description stay for Restore.
void Texture::OnUnused() {
    if (!DatabaseIsRuntime()) return;
    (void)ReleaseDeviceObject();
}

void Texture::Reset() {
    image.reset();
    CountBytes(0);
    levelSource = LevelsAreStored;
    levels.clear();
    isReduced = false;
    // A width of zero tells Restore that there is nothing to make again.
    what = {.width = 0, .height = 0};
}

bool Texture::CopyTo(DataObject& target) const {
    auto& other = static_cast<Texture&>(target);
    other.levelSource = levelSource;
    other.levels = levels;
    other.isReduced = isReduced;
    other.what = what;
    other.image = image;
    return CopyState(other);
}

// --- on the device --------------------------------------------------------------------------------------------------

void Texture::CountBytes(uint64_t bytes) {
    // When the size shrinks, the unsigned difference wraps and the sum wraps back: a total of 1000
    // going from 300 to 100 becomes 800.
    totalBytes += bytes - countedBytes;
    countedBytes = bytes;
}

// Of a cube, one side counts.
uint64_t Texture::ImageBytes() const {
    const PixelFormat format(what.code);
    uint64_t bytes = 0;
    // Ends once both sides have shifted to zero, so a 4 by 4 image with 5 levels counts only 4, 2
    // and 1.
    for (uint32_t i = 0; i < what.levels && (what.width >> i || what.height >> i); i++)
        bytes += format.ByteSize(what.width >> i, what.height >> i);
    return bytes;
}

bool Texture::Create2D(uint32_t newWidth, uint32_t newHeight, uint32_t levelCount, uint32_t formatCode,
                       uint32_t flags) {
    return Create({.code = static_cast<platform::PixelCode>(formatCode),
                   .width = newWidth,
                   .height = newHeight,
                   .levels = levelCount},
                  flags);
}

bool Texture::CreateCube(uint32_t edgeLength, uint32_t levelCount, uint32_t formatCode, uint32_t flags) {
    return Create({.code = static_cast<platform::PixelCode>(formatCode),
                   .width = edgeLength,
                   .height = edgeLength,
                   .levels = levelCount,
                   .isCube = true},
                  flags);
}

bool Texture::Create(const ImageDescription& wanted, uint32_t flags) {
    // A render target lives on the device, so the two flags exclude each other.
    if (flags & RenderTarget && flags & InMemory) return false;
    what = wanted;
    if (flags & RenderTarget) what.use = ImageDescription::Use::RenderTarget;
    if (flags & InMemory) what.place = ImageDescription::Place::Memory;
    return CreateImage();
}

bool Texture::CreateImage() {
    platform::GraphicsDevice* const graphics = CurrentGraphics();
    if (!graphics) return false;
    // The old image goes first, so that its memory can serve the new one.
    image.reset();
    const uint64_t bytes = ImageBytes();
    GraphicsResult result;
    bool mayRetry = true;
    // Each shortage frees other resources and tries again. When nothing more can be freed, one
    // last attempt follows; any other error ends the loop at once.
    while ((result = graphics->CreateImage(what, image)) == GraphicsResult::OutOfVideoMemory && mayRetry)
        mayRetry = DeviceResourceList::FreeBytes(bytes);
    if (result != GraphicsResult::Ok) return false;
    CountBytes(bytes);
    MarkLive(static_cast<uint32_t>(std::min<uint64_t>(bytes, UINT32_MAX)));
    return true;
}

bool Texture::UpdateFrom(Texture& source) {
    platform::GraphicsImage *const from = source.GetImage(), *const to = GetImage();
    return from && to && from->IsInMemory() && !to->IsInMemory() &&
           from->Description().isCube == to->Description().isCube &&
           CurrentGraphics()->UpdateImage(*from, *to) == GraphicsResult::Ok;
}

RefHandle<Surface> Texture::GetLevelSurface(uint32_t level) {
    // GetImage comes first because the last test reads the image. A cube has no surfaces to give
    // here.
    if (!GetImage() || IsCube() || level >= image->Description().levels) return {};
    RefHandle<RenderSurface> surface = MakeRef<RenderSurface>();
    if (!surface->Attach(platform::GraphicsSurface(image, level))) return {};
    return RefHandle<Surface>::Adopt(surface.Detach());
}

bool Texture::ReleaseDeviceObject() {
    // False tells the caller that nothing was released.
    if (image && image->IsInMemory()) return false;  // survives its device
    image.reset();
    CountBytes(0);
    return true;
}

bool Texture::Restore() {
    if (!IsReleased()) return false;
    // A stored texture is loaded anew. Reload may succeed without making an image, hence the last
    // test.
    if (GetID() && Reload() && image) return true;
    // Otherwise an image of the same description is made, without its former contents.
    return what.width != 0 && CreateImage();
}
