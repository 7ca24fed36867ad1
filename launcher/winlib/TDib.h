#pragma once

// An image whose pixels the program can read and write, with a colour table of its own for up to 8 bits a pixel.
//
// Rows are stored from the bottom up, each padded to four bytes.

#include "launcher/winlib/TDC.h"
#include "launcher/winlib/TGdiObject.h"

namespace launcher {

class TFile;

// How many bits a pixel takes to tell so many colours apart.
uint16_t BitsForColors(uint64_t count);

class TDib {
public:
    TDib() = default;
    TDib(TDib&&) = default;
    TDib& operator=(TDib&&) = default;
    virtual ~TDib() = default;

    // All pixels are zero; the colour table is the palette's. False, and empty, for what cannot be.
    bool Create(int32_t width, int32_t height, uint16_t bits);
    // From the program's resources: a bitmap, or an image of any kind that has a decoder. False when there is none or
    // it is damaged; when there is none, what was loaded before stays.
    bool LoadResource(const platform::ResourceName& name, const platform::Resources& module);
    // From a stream. `tag` names the decoder; see TImageDecoder.h.
    bool Load(TFile& stream, uint32_t tag);

    virtual void Clear();
    // The screen needs no palette, so images keep their own colours.
    virtual void UsePaletteIndices(bool /*indices*/, bool /*keep*/) {}
    // With `remap` each pixel gets the entry that comes nearest to its colour; else just the colours change.
    virtual void SetPalette(const TGdiObject& newPalette, bool remap);

    explicit operator bool() const { return section != nullptr; }
    int32_t Width() const { return Extent().width; }
    int32_t Height() const { return Extent().height; }
    platform::Size Extent() const { return section ? section->Extent() : platform::Size{}; }
    uint16_t Bits() const { return section ? platform::BitmapDepth(section->Handle()) : uint16_t{0}; }
    size_t Stride() const { return (size_t{static_cast<uint32_t>(Width())} * Bits() + 31) / 32 * 4; }
    platform::DrawHandle Bitmap() const { return section ? section->Handle() : platform::DrawHandle{}; }
    std::span<std::byte> Pixels() { return platform::BitmapBits(Bitmap()); }
    // Counted from the top; null outside. For less than 8 bits it is the byte in which the pixel is.
    std::byte* PixelAddress(int32_t x, int32_t y);
    // After pixels were written.
    void Changed() { platform::BitmapChanged(Bitmap()); }
    std::vector<platform::Color> Colors() const { return platform::BitmapColors(Bitmap()); }
    void SetColors(std::span<const platform::Color> colors) { platform::SetBitmapColors(Bitmap(), 0, colors); }

    // Nothing is drawn when the corner lies outside the image, and no more than the image has.
    void Draw(TDC& dc, platform::Point at, platform::Size size, platform::Point from,
              platform::Blit how = platform::Blit::Copy) const;
    void StretchDraw(TDC& dc, const platform::PixelRect& target, const platform::PixelRect& from,
                     platform::Blit how = platform::Blit::Copy) const;

private:
    std::unique_ptr<TBitmap> section;
    TGdiObject palette{platform::Stock(platform::StockObject::DefaultPalette)};
};

}  // namespace launcher
