#include "launcher/winlib/TImageDecoder.h"

#include <algorithm>

#include "launcher/winlib/TFile.h"

namespace launcher {

TImageDecoderRegistry& TImageDecoderRegistry::Get() {
    static TImageDecoderRegistry registry;
    return registry;
}

TImageDecoderRegistry::TImageDecoderRegistry() {
    Register(image_tag::Bitmap, MakeBitmapDecoder());
    Register(image_tag::ResourceBitmap, MakeResourceBitmapDecoder());
    Register(image_tag::Jpeg, MakeJpegDecoder());
}

bool TImageDecoderRegistry::Register(uint32_t tag, std::unique_ptr<TImageDecoder> decoder) {
    const bool isTaken =
        std::any_of(entries.begin(), entries.end(), [&](const Entry& entry) { return entry.tag == tag; });
    if (!isTaken) entries.push_back({tag, std::move(decoder)});
    return !isTaken;
}

bool TImageDecoderRegistry::Decode(TFile& stream, uint32_t tag, TDib& out) const {
    std::byte first[3];
    size_t count = 0;
    const TImageDecoder* best = nullptr;
    double bestScore = 0;
    if (tag == image_tag::None) count = stream.Read(first, sizeof first);
    for (const Entry& entry : entries) {
        const double score = tag == image_tag::None ? entry.decoder->Score({first, count}) : entry.tag == tag;
        if (score <= bestScore) continue;
        best = entry.decoder.get();
        bestScore = score;
    }
    return best && best->Decode({first, count}, stream, out);
}

std::vector<std::byte> ReadAll(std::span<const std::byte> first, TFile& stream, size_t most) {
    std::vector<std::byte> bytes(first.begin(), first.end());
    constexpr size_t Piece = 1 << 16;
    const int64_t rest = stream.Size() - stream.Tell();
    if (rest > 0) bytes.reserve(std::min(most, bytes.size() + static_cast<size_t>(rest) + Piece));
    while (bytes.size() < most) {
        const size_t before = bytes.size();
        bytes.resize(before + Piece);
        const size_t got = stream.Read(bytes.data() + before, Piece);
        bytes.resize(before + got);
        if (got < Piece) break;
    }
    return bytes;
}

}  // namespace launcher
