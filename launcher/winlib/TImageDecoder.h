#pragma once

// Readers of image files, by four letters. The registry has those for bitmaps and JPEG from the start.

#include <span>
#include <vector>

#include "launcher/winlib/TDib.h"

namespace launcher {

namespace image_tag {
constexpr uint32_t Make(const char (&letters)[5]) {
    uint32_t tag = 0;
    for (int i = 0; i < 4; ++i)
        tag |= uint32_t{static_cast<uint8_t>(letters[i])} << (8 * i);
    return tag;
}
constexpr uint32_t None = Make("NONE");  // the decoder that knows the file best
constexpr uint32_t Bitmap = Make("BMP ");
constexpr uint32_t ResourceBitmap = Make("BMPR");  // without a file header
constexpr uint32_t Jpeg = Make("JPEG");
}  // namespace image_tag

class TImageDecoder {
public:
    virtual ~TImageDecoder() = default;
    // How sure it is, from 0 to 1, that a file with this beginning is for it.
    virtual double Score(std::span<const std::byte> first) const = 0;
    // `first` was read from the stream already. On false the image may hold a part.
    [[nodiscard]] virtual bool Decode(std::span<const std::byte> first, TFile& stream, TDib& out) const = 0;
};

class TImageDecoderRegistry {
public:
    static TImageDecoderRegistry& Get();

    // False when the tag is taken.
    bool Register(uint32_t tag, std::unique_ptr<TImageDecoder> decoder);
    [[nodiscard]] bool Decode(TFile& stream, uint32_t tag, TDib& out) const;

private:
    TImageDecoderRegistry();

    struct Entry {
        uint32_t tag;
        std::unique_ptr<TImageDecoder> decoder;
    };
    std::vector<Entry> entries;
};

// One function for each file of decoders.
std::unique_ptr<TImageDecoder> MakeBitmapDecoder();
std::unique_ptr<TImageDecoder> MakeResourceBitmapDecoder();
std::unique_ptr<TImageDecoder> MakeJpegDecoder();

// The bytes read before and all that follow; `most` bounds them.
std::vector<std::byte> ReadAll(std::span<const std::byte> first, TFile& stream, size_t most = size_t{1} << 28);

}  // namespace launcher
