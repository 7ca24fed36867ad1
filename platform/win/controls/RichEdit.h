#pragma once

// A field of formatted text that is shown, selected, copied, written, and printed. A program calls UseRichEdit before
// it makes the first one. Styles, notices and most messages are those of edit fields; see Controls.h.
//
// Its vertical scroll bar counts pixels, and is there only while the text is longer than the field.

#include <cstddef>
#include <functional>

#include "platform/win/Controls.h"

namespace platform {

void UseRichEdit();

namespace rich_edit {
constexpr const char* Class = "RICHEDIT20A";
constexpr const char* OldClass = "RICHEDIT";

constexpr uint32_t DisplayBand = 0x0433;   // second: const PixelRect* in twips, a part of what was measured last
constexpr uint32_t LimitText = 0x0435;     // second: characters, 0 the usual many
constexpr uint32_t SetSelection = 0x0437;  // second: const TextRange*; an end below 0 is that of the text
constexpr uint32_t GetSelection = 0x0434;  // second: TextRange*
constexpr uint32_t GetLength = 0x045F;     // in the characters that ranges count: a line's end is one
constexpr uint32_t FormatRange = 0x0439;  // first: draws or only measures; second: PageRange*, or 0 to forget the pages
constexpr uint32_t SetBackColor = 0x0443;  // first: the system's; second: else this one
constexpr uint32_t StreamIn = 0x0449;      // first: Format bits; second: TextSource*; answers the characters read
constexpr uint32_t StreamOut = 0x044A;     // first: Format bits; second: TextSink*; answers the bytes written

enum Format : uint32_t {
    PlainText = 0x1,
    Rtf = 0x2,
    RtfWithoutObjects = 0x3,
    TextWithObjects = 0x4,
    FormatMask = 0xF,
    SelectionOnly = 0x8000,  // reads into the selection, or writes only that
};

struct TextRange {
    int32_t start = 0;
    int32_t end = 0;
};

// Answers how many bytes it gave or took; 0 at the end, below 0 when it failed.
struct TextSource {
    std::function<ptrdiff_t(std::span<std::byte> room)> read;
    bool hasFailed = false;  // told when the message returns
};
struct TextSink {
    std::function<ptrdiff_t(std::span<const std::byte> bytes)> write;
    bool hasFailed = false;
};

// A part of the text on a page. It answers the first character that found no room.
struct PageRange {
    Canvas* canvas = nullptr;
    double dotsPerInch = 96;
    PixelRect area{};  // twips, from the canvas's corner
    TextRange range{0, -1};
};
}  // namespace rich_edit

}  // namespace platform
