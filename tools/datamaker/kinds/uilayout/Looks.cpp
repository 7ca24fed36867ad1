// Pictures of the interface from one text (LAYOUTS.md). Those that have a size of their own are stored here, as
// "interface.looks/cross"; the others are drawn for the elements that need them (Layout.cpp).

#include "tools/datamaker/kinds/uilayout/Looks.h"

#include <cstdio>
#include <cstring>

#include "core/document/PFileParser.h"
#include "platform/File.h"
#include "platform/ImageFile.h"
#include "tools/datamaker/Command.h"

// The pixels go over as whole 32-bit words, so the bytes stand in the machine's own order: on a
// little-endian one blue comes first and alpha last, as A8R8G8B8 is laid out in memory.
void FillSurface(const LookCanvas& picture, Surface& surface) {
    const std::vector<uint32_t> pixels = picture.ToPixels();
    std::vector<uint8_t> bytes(pixels.size() * 4);
    std::memcpy(bytes.data(), pixels.data(), bytes.size());
    surface.SetStored(picture.Width(), picture.Height(), static_cast<uint32_t>(platform::PixelCode::A8R8G8B8),
                      std::move(bytes));
}

std::shared_ptr<const LookPainter> FindLooks(DataMaker& maker, const std::string& source) {
    // The painter shares the document it is made from, so the parsed text lives as long as the
    // painter. Without a readable source the result is null, and callers must check for it.
    return maker.WorkOut<LookPainter>(source, [&]() -> std::shared_ptr<const LookPainter> {
        const auto document = std::make_shared<PFileNode>();
        return maker.ReadDocument(source, *document) ? std::make_shared<LookPainter>(document) : nullptr;
    });
}

namespace {

// In the order in which they stand, each with all of its states.
template <class Visit>
void ForEachPicture(const LookPainter& looks, Visit visit) {
    for (const std::string& name : looks.Names()) {
        std::vector<std::string> states = looks.StatesOf(name);
        // A look with one picture for all states is still visited, once and with an empty state.
        // One with two states is visited twice, and not without a state.
        if (states.empty()) states.emplace_back();
        for (const std::string& state : states)
            visit(name, state);
    }
}

const SourceKind kind({".looks"}, [](DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    if (!document) return false;
    // The painter wants a shared pointer, but the document belongs to the maker. The empty deleter
    // keeps it from being freed here, so this painter must not outlive the call.
    const LookPainter looks(std::shared_ptr<PFileNode>(document, [](PFileNode*) {}));
    bool isGood = true;
    ForEachPicture(looks, [&](const std::string& name, const std::string& state) {
        uint32_t width, height;
        // Not a failure: a look without a size has no one picture to store.
        if (!looks.SizeOf(name, width, height)) return;
        Surface surface;
        FillSurface(looks.Draw(name, state, width, height), surface);
        // `&=` does not stop at a failure, so the remaining pictures are still stored and only the
        // result tells. State "hot" of a look "button" becomes the part "button-hot".
        isGood &= maker.StorePart(state.empty() ? name : name + "-" + state, surface) != 0;
    });
    return isGood;
});

// --- for those who write looks --------------------------------------------------------------------------------------

constexpr uint32_t SheetWidth = 1000, Gap = 12, AnyWidth = 120, AnyHeight = 32;

// On a ground like that of the land.
void Lay(const LookCanvas& picture, uint32_t left, uint32_t top, platform::Picture& sheet) {
    const std::vector<uint32_t> pixels = picture.ToPixels();
    for (uint32_t y = 0; y < picture.Height(); y++) {
        for (uint32_t x = 0; x < picture.Width(); x++) {
            const uint32_t pixel = pixels[size_t{y} * picture.Width() + x], alpha = pixel >> 24;
            // The sheet has three bytes to a pixel and no alpha. It must already be filled, since
            // what lies there is blended with the picture.
            std::byte* const to = &sheet.bits[(size_t{top + y} * sheet.width + left + x) * 3];
            for (int i = 0; i < 3; i++) {
                // Channel 0 is the lowest byte of the pixel. With 200 over 84 at alpha 128 the
                // result is (200 * 128 + 84 * 127) / 255 = 142.
                const uint32_t under = std::to_integer<uint32_t>(to[i]), over = pixel >> 8 * i & 0xFF;
                to[i] = static_cast<std::byte>((over * alpha + under * (255 - alpha)) / 255);
            }
        }
    }
}

bool DrawLooks(const Arguments& arguments) {
    auto document = std::make_shared<PFileNode>();
    if (!PFileParser().ParseFile(*document, arguments[1].c_str())) return TellReports(*document), false;
    const LookPainter looks(document);
    std::vector<LookCanvas> pictures;
    ForEachPicture(looks, [&](const std::string& name, const std::string& state) {
        // For looks that take any size; this counts on SizeOf leaving both values alone when it
        // returns false.
        uint32_t width = AnyWidth, height = AnyHeight;
        (void)looks.SizeOf(name, width, height);
        pictures.push_back(looks.Draw(name, state, width, height));
    });
    struct Place {
        uint32_t x, y;
    };
    std::vector<Place> places;
    uint32_t x = Gap, y = Gap, rowHeight = 0;
    for (const LookCanvas& each : pictures) {
        // Room is kept for the gap on the right as well. Pictures 120 wide start at 12, 144, 276
        // and so on up to 804; the eighth would start at 936 and opens a new row.
        if (x + each.Width() + Gap > SheetWidth) {
            y += std::exchange(rowHeight, 0) + Gap;
            x = Gap;
        }
        places.push_back({x, y});
        x += each.Width() + Gap;
        rowHeight = std::max(rowHeight, each.Height());
    }
    // The last row has not been added to `y` yet, so its height is added here.
    platform::Picture sheet{SheetWidth, y + rowHeight + Gap, 3, {}};
    constexpr std::byte Ground[] = {std::byte{0x54}, std::byte{0x78}, std::byte{0x70}};
    for (size_t i = 0; i < size_t{sheet.width} * sheet.height * 3; i++)
        sheet.bits.push_back(Ground[i % 3]);
    for (size_t i = 0; i < pictures.size(); i++)
        Lay(pictures[i], places[i].x, places[i].y, sheet);
    std::string file;
    // Asked after the drawing, because the painter reports into the same document. The file is
    // written only when this and the encoding succeed.
    return TellReports(*document) && platform::EncodePng(sheet.View(), file) &&
           platform::WriteWholeFile(arguments[0], file);
}

const Command looks("looks", "PICTURE SOURCE", "draws the looks of the interface side by side as a PNG", 2, DrawLooks);

}  // namespace
