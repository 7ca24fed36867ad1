/*
 * Builds a font from a table of dot patterns. Each entry becomes a box in one long row of boxes,
 * its dots enlarged to squares of pixels in a coverage map that starts out empty. The finished
 * boxes and map are then moved into a new Font.
 */
#include "client/render/StandInFont.h"

#include <iterator>

namespace {

constexpr uint32_t Columns = 5, Rows = 7;
constexpr uint32_t Scale = 2;  // pixels for each dot, both ways

// From the space on. Seven bits for each column of dots, from the left; the lowest bit is the top.
constexpr uint64_t Letters[] = {
    0x000000000, 0x00017C000, 0x000E00380, 0x14FE53F94, 0x1255FD524, 0x62C8209A3, 0x5045564B6, 0x00000C280, 0x008288E00,
    0x00388A080, 0x085471508, 0x0810F8408, 0x0000C2800, 0x081020408, 0x000183000, 0x020820820, 0x3E8B268BE, 0x0081FE100,
    0x4693470C2, 0x3197160A1, 0x10FE48A18, 0x398B162A7, 0x30932653C, 0x030A27881, 0x3693264B6, 0x1E5326486, 0x0000D9B00,
    0x0000DAB00, 0x008288A08, 0x142850A14, 0x08288A080, 0x061344082, 0x3E83E64B2, 0x7E22448FE, 0x3693264FF, 0x2283060BE,
    0x1C45060FF, 0x4193264FF, 0x0112244FF, 0x7A93260BE, 0x7F102047F, 0x0083FE080, 0x017F06020, 0x41445047F, 0x40810207F,
    0x7F043017F, 0x7F202027F, 0x3E83060BE, 0x0612244FF, 0x5E43460BE, 0x4652644FF, 0x3193264C6, 0x0103FC081, 0x3F810203F,
    0x1F410101F, 0x3F80E203F, 0x632820A63, 0x0711C0407, 0x438B268E1, 0x008307F80, 0x202020202, 0x00FF06080, 0x040404104,
    0x408102040, 0x000808080, 0x78A952A20, 0x38891247F, 0x208912238, 0x7F9112238, 0x18A952A38, 0x020227F08, 0x3EA54A90C,
    0x78081047F, 0x0081F6200, 0x007B12020, 0x0088A087F, 0x0081FE080, 0x78086027C, 0x78081047C, 0x388912238, 0x082850A7C,
    0x7C3050A08, 0x08081047C, 0x20A952A48, 0x208111F84, 0x7C410203C, 0x1C410101C, 0x3C80C203C, 0x445041444, 0x3CA14280C,
    0x449953244, 0x0082D8400, 0x0001FC000, 0x0010DA080, 0x082020410,
};

}  // namespace

RefHandle<Font> MakeStandInFont() {
    // A box has a free column of dots at its right and a free row above and below: 12 by 18
    // pixels.
    constexpr uint32_t boxWidth = (Columns + 1) * Scale, height = (Rows + 2) * Scale;
    constexpr uint32_t width = boxWidth * static_cast<uint32_t>(std::size(Letters));
    std::vector<Glyph> boxes;
    std::vector<uint8_t> coverage(size_t{width} * height);
    for (const uint64_t& letter : Letters) {
        // The index comes from the entry's address, so the loop must run by reference and not by
        // copy.
        const auto index = static_cast<uint32_t>(&letter - Letters);
        boxes.push_back({.width = boxWidth, .code = static_cast<uint16_t>(' ' + index), .bitmapX = index * boxWidth});
        for (uint32_t y = 0; y < Rows * Scale; y++) {
            for (uint32_t x = 0; x < Columns * Scale; x++) {
                // Pixel x 3, y 5 falls on column 1, row 2, thus bit 1 * 7 + 2 = 9. The highest bit
                // asked for is 34, more than 32 bits would hold.
                const bool isInk = letter >> (x / Scale * Rows + y / Scale) & 1;
                // Adding Scale to y leaves the top row of dots free.
                coverage[size_t{y + Scale} * width + boxes.back().bitmapX + x] = isInk ? 255 : 0;
            }
        }
    }
    RefHandle<Font> font = MakeRef<Font>();
    font->SetGlyphs(std::move(boxes), height, std::move(coverage));
    return font;
}
