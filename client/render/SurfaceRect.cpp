/*
 * Draws with the processor into a rectangle of a surface: fills, blits, lines, single pixels and
 * text. The drawing methods hold a LockGuard while they work, which nests in a lock the caller
 * already has and lets go on any return. Under the lock, Row finds a line of pixels and a PixelPen
 * translates between A8R8G8B8 and the surface's format. Blit gathers both locked sides in a
 * BlitJob and chooses between copying blocks, copying pixels and blending. Compressed pictures
 * have no single pixels to address, so apart from a copy of the whole nothing is drawn into them.
 */
#include "client/render/SurfaceRect.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "client/render/Font.h"
#include "client/render/Surface.h"

using platform::Intersect;
using platform::PixelCode;
using platform::PixelRect;

namespace {

// The alpha byte of an A8R8G8B8 value, which Mix and the letters treat apart from the three
// colours.
constexpr uint32_t AlphaBits = 0xFF000000;

PixelRect WholeOf(const Surface& surface) {
    return {0, 0, static_cast<int32_t>(surface.Width()), static_cast<int32_t>(surface.Height())};
}

// Never empty: of a rectangle that lies outside the nearest pixel stays.
PixelRect CutTo(const Surface& surface, PixelRect rect) {
    // The far edges come first, since the near ones are then held at least one pixel before them.
    // On a surface 64 wide, 70 to 80 becomes 63 to 64, and -9 to -5 becomes 0 to 1.
    const PixelRect whole = WholeOf(surface);
    rect.right = std::max(std::min(rect.right, whole.right), 1);
    rect.bottom = std::max(std::min(rect.bottom, whole.bottom), 1);
    rect.left = std::clamp(rect.left, 0, rect.right - 1);
    rect.top = std::clamp(rect.top, 0, rect.bottom - 1);
    return rect;
}

// Reads and writes single pixels of one format as A8R8G8B8.
class PixelPen {
public:
    // The format must have a pixel layout, as the result of FindPixelLayout is dereferenced at
    // once. Compressed formats are turned away before a pen is made.
    explicit PixelPen(const PixelFormat& format)
        : own(*platform::FindPixelLayout(format.Code())),
          canonical(*platform::FindPixelLayout(PixelCode::A8R8G8B8)),
          bytes(format.bits / 8),
          isCanonical(own.code == canonical.code) {}

    uint32_t Pack(uint32_t color) const { return isCanonical ? color : platform::ConvertPixel(canonical, color, own); }
    uint32_t Raw(const uint8_t* at) const {
        // Zero first, because a 16-bit pixel fills only two of the four bytes and the rest must
        // not hold chance values.
        uint32_t pixel = 0;
        std::memcpy(&pixel, at, bytes);
        return pixel;
    }
    void PutRaw(uint8_t* at, uint32_t pixel) const { std::memcpy(at, &pixel, bytes); }
    uint32_t Read(const uint8_t* at) const {
        return isCanonical ? Raw(at) : platform::ConvertPixel(own, Raw(at), canonical);
    }
    void Write(uint8_t* at, uint32_t color) const { PutRaw(at, Pack(color)); }
    uint32_t Bytes() const { return bytes; }

private:
    const platform::PixelLayout& own;
    const platform::PixelLayout& canonical;
    uint32_t bytes;
    bool isCanonical;
};

// Moves each colour of `under` towards that of `over`; the alpha stays.
uint32_t Mix(uint32_t under, uint32_t over, int32_t share, int32_t whole) {
    uint32_t result = under & AlphaBits;
    for (int shift = 0; shift < 24; shift += 8) {
        // Signed, since the way may lead up or down: from 200 to 100 with a share of 128 in 256
        // gives 200 - 100 * 128 / 256 = 150, and from 100 to 200 gives 150 too.
        const auto from = static_cast<int32_t>(under >> shift & 0xFF), to = static_cast<int32_t>(over >> shift & 0xFF);
        result |= static_cast<uint32_t>(from - (from - to) * share / whole) << shift;
    }
    return result;
}

// For the time of one operation.
class LockGuard {
public:
    // Remembers whether the lock was granted. Undoing a refused one would take a level away from
    // the lock that stood in its way.
    LockGuard(SurfaceRect& locked, bool readOnly) : rect(locked), isHeld(locked.Lock(readOnly)) {}
    LockGuard(const LockGuard&) = delete;
    LockGuard& operator=(const LockGuard&) = delete;
    ~LockGuard() {
        if (isHeld) rect.Unlock();
    }
    explicit operator bool() const { return isHeld; }

private:
    SurfaceRect& rect;
    const bool isHeld;
};

}  // namespace

SurfaceRect::SurfaceRect(Surface& whole) : SurfaceRect(whole, WholeOf(whole)) {}

SurfaceRect::SurfaceRect(Surface& on, const PixelRect& wanted) : surface(&on), rect(CutTo(on, wanted)) {}

// The part is moved to the other's corner before it is cut: 5 to 20 within a rectangle from 10 to
// 20 becomes 15 to 20. Locks are not taken over; the new rectangle starts with a count of zero.
SurfaceRect::SurfaceRect(const SurfaceRect& other, const PixelRect& part)
    : surface(other.surface), rect(Intersect(part + other.rect.Corner(), other.rect)) {}

SurfaceRect::~SurfaceRect() {
    // Gives back every level that a caller left open, so that the surface does not stay locked
    // after the rectangle is gone.
    while (lockCount > 0)
        Unlock();
}

bool SurfaceRect::Lock(bool readOnly) {
    if (lockCount > 0) {
        // Equal values mean different kinds: a write lock is held and reading is asked for, or the
        // reverse.
        if (isWritable == readOnly) return false;
        lockCount++;
        return true;
    }
    // An empty rectangle counts as locked without asking the surface, and `bits` stays null. The
    // fields below change only after success, so a refused lock leaves the rectangle unlocked.
    if (!IsEmpty() && !surface->Lock(rect, readOnly ? Surface::LockReadOnly : 0, pitch, bits)) return false;
    isWritable = !readOnly;
    lockCount = 1;
    return true;
}

bool SurfaceRect::Unlock() {
    if (lockCount == 0) return false;
    // Each level of a write lock reports the whole rectangle, however little of it was written.
    // The surface's own Unlock below therefore gets false for marking.
    if (isWritable && !IsEmpty()) surface->AddDirt(rect);
    if (--lockCount > 0) return true;
    if (!IsEmpty()) surface->Unlock(false);
    bits = nullptr;
    pitch = 0;
    isWritable = false;
    return true;
}

// --- areas ----------------------------------------------------------------------------------------------------------

bool SurfaceRect::Fill(const RGBAColor& color) {
    const PixelFormat& format = surface->Format();
    if (format.flags & PixelFormat::IsCompressed) return false;
    const LockGuard lock(*this, false);
    if (!lock) return false;
    const PixelPen pen(format);
    // One row is prepared and then copied line by line, as the pitch may be larger than the bytes
    // of a row.
    const size_t rowBytes = size_t{Width()} * pen.Bytes();
    std::vector<uint8_t> row(rowBytes);  // formats of other depths are filled with zeros
    if (format.bits == 16 || format.bits == 32) {
        const uint32_t pixel = pen.Pack(PackClamped(color));
        for (size_t x = 0; x < rowBytes; x += pen.Bytes())
            pen.PutRaw(&row[x], pixel);
    }
    for (uint32_t y = 0; y < Height(); y++)
        std::memcpy(Row(y), row.data(), rowBytes);
    return true;
}

bool SurfaceRect::Modulate(const RGBAColor& color) {
    if (surface->Format().flags & PixelFormat::IsCompressed) return false;
    const LockGuard lock(*this, false);
    if (!lock) return false;
    // A channel has only 256 values, so each product is worked out once, however many pixels
    // follow. The order is that of the bytes in A8R8G8B8 from the lowest up, which lets byte i
    // look into table i.
    uint8_t tables[4][256];  // blue, green, red, alpha
    const float factors[4] = {color.b, color.g, color.r, color.a};
    for (int channel = 0; channel < 4; channel++) {
        for (int value = 0; value < 256; value++) {
            const float product = static_cast<float>(value) * factors[channel];
            // The small addition keeps a product that rounding left just below a whole number from
            // losing one in the cast. With 200, a factor of 0.5 gives 100, and 1.5 gives 300,
            // which is held at 255.
            tables[channel][value] = static_cast<uint8_t>(std::clamp(product + 0.001f, 0.0f, 255.0f));
        }
    }
    const PixelPen pen(surface->Format());
    for (uint32_t y = 0; y < Height(); y++) {
        uint8_t* at = Row(y);
        for (uint32_t x = 0; x < Width(); x++, at += pen.Bytes()) {
            const uint32_t pixel = pen.Read(at);
            uint32_t result = 0;
            for (int i = 0; i < 4; i++)
                result |= uint32_t{tables[i][pixel >> 8 * i & 0xFF]} << 8 * i;
            pen.Write(at, result);
        }
    }
    return true;
}

bool SurfaceRect::SetMaskBits(const PixelRect& part, uint32_t mask) {
    const PixelFormat& format = surface->Format();
    if (format.flags & PixelFormat::IsCompressed) return false;
    // The part locks the surface on its own and does not share this rectangle's count. As a
    // surface grants one lock at a time, this rectangle must not be locked here.
    SurfaceRect area(*this, part);
    const LockGuard lock(area, false);
    if (!lock) return false;
    const PixelPen pen(format);
    const uint32_t colors = format.masks[0] | format.masks[1] | format.masks[2];
    for (uint32_t y = 0; y < area.Height(); y++) {
        uint8_t* at = area.Row(y);
        for (uint32_t x = 0; x < area.Width(); x++, at += pen.Bytes()) {
            const uint32_t pixel = pen.Raw(at);
            // Works on raw bits, without conversion. With colours 0x00FFFFFF and mask 0xFF000000,
            // 0x80102030 becomes 0x80EFDFCF. Bits in neither are cleared, and bits in both come
            // out set.
            pen.PutRaw(at, (colors & ~pixel) | (pixel & mask));
        }
    }
    return true;
}

// --- blits ----------------------------------------------------------------------------------------------------------

// Both rectangles are locked while it lives.
struct SurfaceRect::BlitJob {
    // Only references, so a job must not outlive the call to Blit that made it. The alpha scale is
    // taken from `to`, not from `from`.
    SurfaceRect& from;
    SurfaceRect& to;
    const uint32_t flags;
    const PixelFormat& fromFormat;
    const PixelFormat& toFormat;

    platform::PixelView View(const SurfaceRect& rect, PixelCode code) const {
        // The code is the caller's choice, because CopyPixels may present the source's bits under
        // the target's format.
        return {code, rect.Width(), rect.Height(), rect.Pitch(), reinterpret_cast<std::byte*>(rect.Row(0))};
    }
    bool CopyBlocks() const;
    bool CopyPixels() const;
    bool BlendPixels() const;
    void ScaleAlphas() const;
};

// Blocks cannot be cut, stretched or mixed.
bool SurfaceRect::BlitJob::CopyBlocks() const {
    // Equal areas also mean equal sizes, as both begin at the surface's corner. Any other request
    // with a compressed side answers false and leaves the target as it was.
    const bool isWhole = from.Area() == WholeOf(*from.surface) && to.Area() == WholeOf(*to.surface);
    return isWhole && fromFormat.code == toFormat.code && from.Area() == to.Area() &&
           platform::ConvertPixels(View(from, fromFormat.Code()), View(to, toFormat.Code()));
}

// Without conversion the bits are taken as they are, if there are as many.
bool SurfaceRect::BlitJob::CopyPixels() const {
    // Different depths force a conversion even without the flag. Between two different 16-bit
    // formats without it, the source is viewed under the target's code, so its bits pass unchanged
    // and may mean other colours.
    const bool converts = flags & Convert || fromFormat.bits != toFormat.bits;
    const PixelCode code = converts ? fromFormat.Code() : toFormat.Code();
    if (!platform::ConvertPixels(View(from, code), View(to, toFormat.Code()))) return false;
    // Runs on the target after the copy, and only where the bits were taken over as they are.
    if (flags & ScaleAlpha && !converts) ScaleAlphas();
    return true;
}

void SurfaceRect::BlitJob::ScaleAlphas() const {
    const uint32_t mask = toFormat.masks[3], most = toFormat.maxima[3];
    // A format without alpha has nothing to scale.
    if (!mask) return;
    const PixelPen pen(toFormat);
    for (uint32_t y = 0; y < to.Height(); y++) {
        uint8_t* at = to.Row(y);
        for (uint32_t x = 0; x < to.Width(); x++, at += pen.Bytes()) {
            const uint32_t pixel = pen.Raw(at);
            // The alpha is brought down to its own range first, so the limit is the format's own
            // maximum. In eight bits, 200 scaled by 0.5 gives 100, and by 2 it stops at 255.
            const float alpha = static_cast<float>((pixel & mask) >> toFormat.shifts[3]) * to.alphaScale;
            const auto scaled = static_cast<uint32_t>(std::clamp(alpha, 0.0f, static_cast<float>(most)));
            pen.PutRaw(at, (pixel & ~mask) | scaled << toFormat.shifts[3]);
        }
    }
}

bool SurfaceRect::BlitJob::BlendPixels() const {
    const PixelPen source(fromFormat), target(toFormat);
    // The alpha is left out of the key test, so a black pixel is skipped whatever its alpha.
    const uint32_t keyBits = ~fromFormat.masks[3];
    for (uint32_t y = 0; y < to.Height(); y++) {
        const uint8_t* row = from.Row(static_cast<uint32_t>(uint64_t{y} * from.Height() / to.Height()));
        uint8_t* at = to.Row(y);
        for (uint32_t x = 0; x < to.Width(); x++, at += target.Bytes()) {
            // The division must come before the multiplication by the pixel size, or the address
            // could fall in the middle of a pixel.
            const uint8_t* pixel = row + uint64_t{x} * from.Width() / to.Width() * source.Bytes();
            if (flags & ColorKey && !(source.Raw(pixel) & keyBits)) continue;
            uint32_t color = source.Read(pixel);
            if (flags & BlendAlpha) {
                const auto alpha = static_cast<int32_t>(color >> 24);
                if (alpha == 0) continue;
                // Fully opaque pixels skip the mixing and are written with their own alpha. Mixed
                // ones keep the target's alpha, and 128 goes exactly half the way.
                if (alpha < 255) color = Mix(target.Read(at), color, alpha, 256);
            }
            target.Write(at, color);
        }
    }
    return true;
}

bool SurfaceRect::Blit(SurfaceRect& source, uint32_t flags) {
    // Nothing to draw is a success, and it also keeps the divisions by the target's size from
    // meeting zero.
    if (IsEmpty() || source.IsEmpty()) return true;
    const LockGuard sourceLock(source, true);
    if (!sourceLock) return false;
    // A rectangle cannot be blitted onto itself: it already holds the read lock from above, so the
    // write lock is refused.
    const LockGuard lock(*this, false);
    if (!lock) return false;
    const BlitJob job{source, *this, flags, source.surface->Format(), surface->Format()};
    if ((job.fromFormat.flags | job.toFormat.flags) & PixelFormat::IsCompressed) return job.CopyBlocks();
    // Blending converts each pixel by itself, so Convert makes no difference there, and ScaleAlpha
    // is not applied.
    return flags & (ColorKey | BlendAlpha) ? job.BlendPixels() : job.CopyPixels();
}

// --- lines and pixels -----------------------------------------------------------------------------------------------

bool SurfaceRect::DrawLine(const RGBAColor& color, int32_t x0, int32_t y0, int32_t x1, int32_t y1) {
    if (surface->Format().flags & PixelFormat::IsCompressed) return false;
    const LockGuard lock(*this, false);
    if (!lock) return false;
    const PixelPen pen(surface->Format());
    const uint32_t pixel = pen.Pack(PackClamped(color));

    // Goes along the longer way and only where that leads through the rectangle, however far away the ends lie.
    int64_t from[2] = {x0, y0}, to[2] = {x1, y1};
    // Stepping along the longer side gives one pixel per step and leaves no gaps on steep lines.
    const int along = std::abs(to[0] - from[0]) >= std::abs(to[1] - from[1]) ? 0 : 1, across = 1 - along;
    // Swaps both coordinates of the ends together, so the loop can count upwards.
    if (from[along] > to[along]) std::swap(from, to);
    const int64_t size[2] = {Width(), Height()};
    const auto length = static_cast<double>(to[along] - from[along]),
               rise = static_cast<double>(to[across] - from[across]);
    // Both ends are drawn. Only the steps are cut to the rectangle; the share is still measured
    // from the true start, so the slope does not change.
    for (int64_t i = std::max<int64_t>(from[along], 0); i <= std::min(to[along], size[along] - 1); i++) {
        // A line of length zero is a single point, and the test avoids dividing by zero.
        const double share = length > 0 ? static_cast<double>(i - from[along]) / length : 0;
        // From (0, 0) to (4, 2), step 1 gives 0.25 * 2 = 0.5, rounded to 1, and step 3 gives 1.5,
        // rounded to 2.
        const int64_t j = from[across] + std::llround(share * rise);
        if (j < 0 || j >= size[across]) continue;
        const int64_t x = along == 0 ? i : j, y = along == 0 ? j : i;
        pen.PutRaw(Row(static_cast<uint32_t>(y)) + static_cast<size_t>(x) * pen.Bytes(), pixel);
    }
    return true;
}

bool SurfaceRect::GetPixel(int32_t x, int32_t y, RGBAColor& out) {
    // The coordinates count from the rectangle's corner, not the surface's. On failure `out` is
    // left alone.
    const bool isInside = x >= 0 && y >= 0 && x < rect.Width() && y < rect.Height();
    if (!isInside || surface->Format().flags & PixelFormat::IsCompressed) return false;
    const LockGuard lock(*this, true);
    if (!lock) return false;
    const PixelPen pen(surface->Format());
    out.FromARGB(pen.Read(Row(static_cast<uint32_t>(y)) + static_cast<size_t>(x) * pen.Bytes()));
    return true;
}

// --- texts ----------------------------------------------------------------------------------------------------------

void SurfaceRect::DrawGlyphPixels(int32_t x, int32_t y, const Font& font, uint32_t bitmapX, uint32_t glyphWidth,
                                  const RGBAColor& color, bool blends) {
    // Cuts the glyph to the rectangle beforehand, so the loops need no test per pixel. The caller
    // must hold the write lock.
    const PixelRect visible =
        Intersect({x, y, x + static_cast<int32_t>(glyphWidth), y + static_cast<int32_t>(font.GlyphHeight())},
                  {0, 0, rect.Width(), rect.Height()});
    const PixelPen pen(surface->Format());
    const uint32_t argb = PackClamped(color), pixel = pen.Pack(argb);
    const auto opacity = static_cast<float>(argb >> 24);
    for (int32_t row = visible.top; row < visible.bottom; row++) {
        uint8_t* at = Row(static_cast<uint32_t>(row)) + static_cast<size_t>(visible.left) * pen.Bytes();
        for (int32_t column = visible.left; column < visible.right; column++, at += pen.Bytes()) {
            // Subtracting x and y leads back into the glyph even when its left or top was cut off;
            // bitmapX is where the glyph starts in the font's bitmap.
            const uint8_t covered =
                font.Coverage(bitmapX + static_cast<uint32_t>(column - x), static_cast<uint32_t>(row - y));
            if (covered == 0) continue;
            // Without blending, any coverage at all sets the full colour. Both cases write the
            // colour's own alpha.
            if (!blends || covered == 255) {
                pen.PutRaw(at, pixel);
                continue;
            }
            const uint32_t under = pen.Read(at);
            // What lies below a letter's edge becomes somewhat more opaque than the edge itself.
            const float alpha = static_cast<float>(under >> 24) + static_cast<float>(covered) / 255 * opacity * 1.25f;
            // Over an alpha of 0, a coverage of 102 with opacity 255 gives 0.4 * 255 * 1.25, which
            // is cut to 127.
            const auto newAlpha = static_cast<uint32_t>(std::min(alpha, 255.0f));
            // The colours move by the coverage alone; the opacity enters only through the new
            // alpha, which replaces the one Mix kept.
            pen.Write(at, (Mix(under, argb, covered, 255) & ~AlphaBits) | newAlpha << 24);
        }
    }
}

bool SurfaceRect::DrawGlyph(int32_t x, int32_t y, const Font& font, char16_t code, const RGBAColor& color,
                            uint32_t flags, int32_t& advance) {
    const Glyph* glyph = font.FindGlyph(code);
    if (!glyph || surface->Format().flags & PixelFormat::IsCompressed) return false;
    const LockGuard lock(*this, false);
    if (!lock) return false;
    DrawGlyphPixels(x, y, font, glyph->bitmapX, glyph->width, color, flags & BlendAlpha && font.HasCoverage());
    // Set only on success, so a caller must not count on it after false.
    advance = static_cast<int32_t>(flags & FixedPitch ? font.FixedAdvance() : glyph->width);
    return true;
}

bool SurfaceRect::DrawText(int32_t x, int32_t y, const Font& font, const wpstring& text, const RGBAColor& color,
                           uint32_t flags) {
    // Held around the whole text, so the lock in each DrawGlyph only raises the count.
    const LockGuard lock(*this, false);
    if (!lock) return false;
    for (const char16_t code : text.AsView()) {
        int32_t advance = 0;
        // A character without a glyph is left out and takes no room; the text goes on after it.
        if (DrawGlyph(x, y, font, code, color, flags, advance)) x += advance;
    }
    return true;
}

bool SurfaceRect::DrawText(int32_t x, int32_t y, uint32_t fontId, const wpstring& text, const RGBAColor& color,
                           uint32_t flags) {
    const Font* font = GetFont(fontId);
    return font && DrawText(x, y, *font, text, color, flags);
}
