/*
 * Holds a picture in two states: as stored in the data, perhaps compressed, and as pixels ready
 * for use. Serialize() reads the stored form, and FinishLoad() has Decode() turn it into pixels if
 * there is a device, whose formats help to decide the target. Decode() writes straight into this
 * surface when the format already fits, or through a temporary one that is then converted or made
 * into a normal map. Decoding, copying and saving reach the pixels through SurfaceRect locks, and
 * a surface takes one lock at a time.
 */
#include "client/render/Surface.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "client/render/RenderDevice.h"
#include "platform/File.h"
#include "platform/ImageFile.h"

using platform::PixelCode;

namespace {

// The application's own pictures take the display's format.
constexpr uint32_t DisplayFormatMark = 0x8000000E;
// Larger pictures are refused; no device could show them.
constexpr uint32_t MaxSide = 16384;

DataObject* NewSurface(uint32_t type) {
    const RenderDevice* device = RenderDevice::Get();
    // Without a device, loading still works: the object is a plain surface in ordinary memory.
    if (!device) return new Surface(type);
    return device->CreateRenderSurface(type).Detach();
}

const DataClass surfaceClass(data_type::Surface, [] { return NewSurface(data_type::Surface); });
const DataClass localSurfaceClass(data_type::LocalSurface, [] { return NewSurface(data_type::LocalSurface); });

platform::PixelView ViewOf(const SurfaceRect& rect, PixelCode code) {
    return {code, rect.Width(), rect.Height(), rect.Pitch(), reinterpret_cast<std::byte*>(rect.Row(0))};
}

}  // namespace

void Surface::SetSize(uint32_t newWidth, uint32_t newHeight, const PixelFormat& newFormat) {
    width = newWidth;
    height = newHeight;
    format = newFormat;
}

bool Surface::Create(uint32_t newWidth, uint32_t newHeight, uint32_t formatCode, bool allocate) {
    PixelFormat newFormat;
    // All checks come before the first change, so a refused call leaves the old picture whole.
    if (newWidth == 0 || newHeight == 0 || newWidth > MaxSide || newHeight > MaxSide ||
        !newFormat.SetFormat(formatCode) || newFormat.bits == 0) {
        return false;
    }
    SetSize(newWidth, newHeight, newFormat);
    isLocked = false;
    dirtyRegion.reset();
    pixels.clear();
    if (allocate) pixels.resize(platform::PixelBytes(*platform::FindPixelLayout(format.Code()), width, height));
    return true;
}

void Surface::Reset() {
    stored = {};
    pixels = {};
    SetSize(0, 0, {});
    isLocked = false;
    dirtyRegion.reset();
}

// --- the stored picture ---------------------------------------------------------------------------------------------

bool Surface::Serialize(PackCursor& cursor) {
    uint32_t code = stored.format.code, size = static_cast<uint32_t>(stored.data.size());
    if (!DataObject::Serialize(cursor) || !PackUInt32(cursor, stored.width) || !PackUInt32(cursor, stored.height) ||
        !PackUInt32(cursor, code) || !PackCount(cursor, size, 1)) {
        return false;
    }
    if (cursor.IsUnPacking()) {
        if (!stored.format.SetFormat(code)) return false;
        const bool isExact = stored.format.ByteSize(stored.width, stored.height) == size;
        const platform::PixelLayout* layout = platform::FindPixelLayout(stored.format.Code());
        // Compressed pictures smaller than a block may still fill a whole one.
        const bool isWhole =
            layout && layout->IsCompressed() && platform::PixelBytes(*layout, stored.width, stored.height) == size;
        // The size must fit the picture unless the data is an image file, whose length says
        // nothing of its sides.
        if (!(stored.format.flags & PixelFormat::IsFile) && !isExact && !isWhole) return false;
        stored.data.resize(size);
    }
    return cursor.Copy(stored.data.data(), stored.data.size());
}

bool Surface::FinishLoad() {
    // Without a device the stored form is kept and loading counts as done; with one, a picture
    // that cannot be decoded fails the load.
    return !RenderDevice::Get() || Decode();
}

uint32_t Surface::TargetCode(const PixelFormat& imageFormat) const {
    const DeviceFormats& formats = RenderDevice::Get()->Formats();
    if (imageFormat.flags & PixelFormat::IsCompressed || !formats.convertsPictures) return imageFormat.code;
    const bool hasColor = imageFormat.flags & PixelFormat::HasColor,
               hasAlpha = imageFormat.flags & PixelFormat::HasAlpha;
    PixelCode code = imageFormat.Code();
    // The mark goes first and overrides what the picture's own color and alpha would choose.
    if (extraHeaderWord == DisplayFormatMark) {
        code = formats.display;
    } else if (hasColor) {
        code = hasAlpha ? formats.alpha : formats.opaque;
    } else if (hasAlpha) {
        code = formats.alphaOnly;
    }
    return code == PixelCode::Unknown ? imageFormat.code : static_cast<uint32_t>(code);
}

bool Surface::DecodeInto(Surface& target, const PixelFormat& imageFormat) const {
    if (!target.Create(stored.width, stored.height, imageFormat.code, true)) return false;
    SurfaceRect whole(target);
    if (!whole.Lock(false)) return false;
    bool isGood = true;
    if (stored.format.code == PixelFormat::JpegCode) {
        const platform::PictureView view{target.width, target.height, 3, whole.Pitch(),
                                         reinterpret_cast<std::byte*>(whole.Row(0))};
        isGood = platform::DecodeJpeg(std::as_bytes(std::span(stored.data)), view);
    } else {
        const platform::PixelLayout& layout = *platform::FindPixelLayout(imageFormat.Code());
        const size_t row = platform::PixelRowBytes(layout, stored.width);
        for (size_t y = 0; y < platform::PixelRowCount(layout, stored.height); y++) {
            // What is left cannot go below zero: with 10 bytes and rows of 4, row 1 has 6 left and
            // copies 4, row 2 has 2 and copies 2.
            const size_t left = stored.data.size() - std::min(stored.data.size(), y * row);
            std::memcpy(whole.Row(static_cast<uint32_t>(y)), stored.data.data() + y * row, std::min(row, left));
        }
    }
    whole.Unlock();
    return isGood;
}

bool Surface::Decode() {
    RenderDevice* device = RenderDevice::Get();
    if (stored.data.empty() || !device) return false;
    PixelFormat imageFormat = stored.format;
    if (stored.format.code == PixelFormat::JpegCode) {
        platform::JpegHeader header;
        if (!platform::ReadJpegHeader(std::as_bytes(std::span(stored.data)), header) || header.channels != 3)
            return false;
        // The file's own header wins over the stored size, for DecodeInto() makes its target from
        // stored.width and stored.height.
        stored.width = header.width;
        stored.height = header.height;
        imageFormat = PixelFormat(PixelCode::R8G8B8);
    }
    // Heights are read from three plain bytes a pixel, so other formats are decoded as ordinary
    // pictures even when marked as normal maps.
    const bool makesNormals = isNormalMap && imageFormat.Code() == PixelCode::R8G8B8;
    const uint32_t code = makesNormals ? static_cast<uint32_t>(PixelCode::A8R8G8B8) : TargetCode(imageFormat);
    bool isGood;
    if (code == imageFormat.code) {
        isGood = DecodeInto(*this, imageFormat);
    } else {
        Surface image;
        isGood = DecodeInto(image, imageFormat) && Create(image.width, image.height, code, true) &&
                 (makesNormals ? MakeNormalMap(image) : CopyFrom(image));
    }
    // Kept after a failure; once gone, another Decode() returns false.
    if (isGood) stored.data = {};
    return isGood;
}

// --- locks and what was drawn ---------------------------------------------------------------------------------------

bool Surface::Lock(const platform::PixelRect& rect, uint32_t, size_t& pitch, uint8_t*& bits) {
    const bool isWhole = rect == platform::PixelRect{0, 0, static_cast<int32_t>(width), static_cast<int32_t>(height)};
    // Part of a compressed picture cannot be locked, because pixels inside a block have no address
    // of their own.
    if (isLocked || pixels.empty() || (format.flags & PixelFormat::IsCompressed && !isWhole)) return false;
    pitch = platform::PixelRowBytes(*platform::FindPixelLayout(format.Code()), width);
    // With 24 bits a pixel, left at 10 gives 240 bits, thus 30 bytes into the row.
    bits = pixels.data() + pitch * static_cast<size_t>(rect.top) +
           size_t{format.bits} * static_cast<size_t>(rect.left) / 8;
    isLocked = true;
    return true;
}

void Surface::Unlock(bool markDirty) {
    if (!isLocked) return;
    isLocked = false;
    if (markDirty) AddDirt({0, 0, static_cast<int32_t>(width), static_cast<int32_t>(height)});
}

void Surface::AddDirt(const platform::PixelRect& rect) {
    if (dirtyRegion) dirtyRegion->Add(rect);
}

platform::Region Surface::TakeDirt() {
    // An empty region takes the place of the old one, so tracking goes on.
    return dirtyRegion ? std::exchange(*dirtyRegion, platform::Region()) : platform::Region();
}

// --- whole pictures -------------------------------------------------------------------------------------------------

bool Surface::CopyFrom(Surface& source) {
    // Source and target are both locked below, and a surface refuses a second lock, so copying
    // onto itself cannot work.
    if (&source == this || !width || !source.width) return false;
    SurfaceRect from(source), to(*this);
    if (!from.Lock(true)) return false;
    const bool isGood =
        to.Lock(false) && platform::ConvertPixels(ViewOf(from, source.format.Code()), ViewOf(to, format.Code()));
    to.Unlock();
    from.Unlock();
    return isGood;
}

bool Surface::MakeNormalMap(Surface& heights) {
    constexpr float scale = 4.0f;
    SurfaceRect from(heights), to(*this);
    // The lock stands last, so that a refused picture is left unlocked.
    if (format.Code() != PixelCode::A8R8G8B8 || heights.format.Code() != PixelCode::R8G8B8 || heights.width != width ||
        heights.height != height || !from.Lock(true)) {
        return false;
    }
    const bool isGood = to.Lock(false);
    const auto heightAt = [&](uint32_t x, uint32_t y) {  // beyond the edge the picture begins anew
        // The modulo wraps around: in a picture 256 wide, the right neighbour of x 255 is x 0.
        // Heights run from 0 to 4, white being 765 / 765 * 4.
        const uint8_t* pixel = from.Row(y % height) + size_t{x % width} * 3;
        return static_cast<float>(pixel[0] + pixel[1] + pixel[2]) / (3 * 255.0f) * scale;
    };
    // Maps -1 to 1, 0 to 128 and 1 to 255, so a flat spot packs to 128, 128, 255.
    const auto pack = [](float part) { return static_cast<uint32_t>(part * 127 + 128) & 0xFF; };
    for (uint32_t y = 0; isGood && y < height; y++) {
        for (uint32_t x = 0; x < width; x++) {
            const float own = heightAt(x, y), dx = heightAt(x + 1, y) - own, dy = heightAt(x, y + 1) - own;
            // The normal is (-dx, -dy, 1) brought to length one. With dx 1 and dy 0 the length is
            // about 1.41, and the parts pack to 38, 128 and 217.
            const float length = std::sqrt(dx * dx + dy * dy + 1);
            const uint32_t pixel = (static_cast<uint32_t>(own * 255) & 0xFF) << 24 | pack(-dx / length) << 16 |
                                   pack(-dy / length) << 8 | pack(1 / length);
            std::memcpy(to.Row(y) + size_t{x} * 4, &pixel, 4);
        }
    }
    to.Unlock();
    from.Unlock();
    return isGood;
}

bool Surface::SaveJpeg(const PString& path) {
    constexpr int quality = 90;
    if (format.Code() != PixelCode::R8G8B8) {
        Surface plain;
        // Runs through itself once at most, because plain has the format that is asked for above.
        return plain.Create(width, height, static_cast<uint32_t>(PixelCode::R8G8B8), true) && plain.CopyFrom(*this) &&
               plain.SaveJpeg(path);
    }
    SurfaceRect whole(*this);
    if (!whole.Lock(true)) return false;
    std::string file;
    const platform::PictureView view{width, height, 3, whole.Pitch(), reinterpret_cast<std::byte*>(whole.Row(0))};
    const bool isGood = platform::EncodeJpeg(view, quality, file);
    whole.Unlock();
    // Nothing is written when encoding failed, so a file already there stays as it was.
    return isGood && platform::WriteWholeFile(path.Text(), file);
}
