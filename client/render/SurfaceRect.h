#pragma once

// A rectangle of a surface, cut to it. All drawing by the processor goes through one.
//
// Locks of one kind nest: reading in reading, writing in writing. Everything locks for itself, so callers lock only to
// keep a surface from being locked and unlocked over and over.

#include <cstdint>

#include "client/render/PixelFormat.h"
#include "core/PString.h"
#include "core/math/RGBAColor.h"
#include "platform/win/Geometry.h"

class Font;
class Surface;

class SurfaceRect {
public:
    static constexpr uint32_t FixedPitch = 0x1;  // texts: every character takes the same room
    static constexpr uint32_t ColorKey = 0x2;    // blits: leaves out black
    static constexpr uint32_t Convert = 0x4;     // blits: from format to format
    static constexpr uint32_t BlendAlpha = 0x10;
    static constexpr uint32_t ScaleAlpha = 0x20;  // blits: by the alpha scale

    explicit SurfaceRect(Surface& whole);
    SurfaceRect(Surface& on, const platform::PixelRect& wanted);
    // Both corners belong to it.
    SurfaceRect(Surface& on, int32_t left, int32_t top, int32_t right, int32_t bottom)
        : SurfaceRect(on, {left, top, right + 1, bottom + 1}) {}
    // A part of another, told from that one's corner. One that lies outside is empty: what is drawn there is cut off.
    SurfaceRect(const SurfaceRect& other, const platform::PixelRect& part);
    SurfaceRect(const SurfaceRect& other) : surface(other.surface), rect(other.rect), alphaScale(other.alphaScale) {}
    SurfaceRect& operator=(const SurfaceRect&) = delete;
    ~SurfaceRect();

    const platform::PixelRect& Area() const { return rect; }
    uint32_t Width() const { return static_cast<uint32_t>(rect.Width()); }
    uint32_t Height() const { return static_cast<uint32_t>(rect.Height()); }
    bool IsEmpty() const { return rect.IsEmpty(); }
    void SetAlphaScale(float scale) { alphaScale = scale; }

    // False inside a lock of the other kind, and while somebody else has the surface.
    [[nodiscard]] bool Lock(bool readOnly);
    bool Unlock();
    bool IsUnlocked() const { return lockCount == 0; }
    // While locked.
    uint8_t* Row(uint32_t y) const { return bits + y * pitch; }
    size_t Pitch() const { return pitch; }

    bool Fill(const RGBAColor& color);
    bool FillRect(const RGBAColor& color, const platform::PixelRect& part) {
        return SurfaceRect(*this, part).Fill(color);
    }
    // Resamples to this rectangle's size by taking the nearest pixel.
    bool Blit(SurfaceRect& source, uint32_t flags);
    // Each channel by the colour's.
    bool Modulate(const RGBAColor& color);
    bool DrawLine(const RGBAColor& color, int32_t x0, int32_t y0, int32_t x1, int32_t y1);
    // Keeps the bits of the mask and turns those of the colours over.
    bool SetMaskBits(const platform::PixelRect& part, uint32_t mask);
    [[nodiscard]] bool GetPixel(int32_t x, int32_t y, RGBAColor& out);

    // Answers how far the pen moves; false when neither the character nor a stand-in has a glyph.
    bool DrawGlyph(int32_t x, int32_t y, const Font& font, char16_t code, const RGBAColor& color, uint32_t flags,
                   int32_t& advance);
    bool DrawText(int32_t x, int32_t y, const Font& font, const wpstring& text, const RGBAColor& color, uint32_t flags);
    bool DrawText(int32_t x, int32_t y, uint32_t fontId, const wpstring& text, const RGBAColor& color, uint32_t flags);

private:
    struct BlitJob;
    void DrawGlyphPixels(int32_t x, int32_t y, const Font& font, uint32_t bitmapX, uint32_t glyphWidth,
                         const RGBAColor& color, bool blends);

    Surface* surface;
    platform::PixelRect rect;
    int32_t lockCount = 0;
    bool isWritable = false;
    uint8_t* bits = nullptr;
    size_t pitch = 0;
    float alphaScale = 1;
};
