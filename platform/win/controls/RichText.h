#pragma once

// A text whose parts look different: runs of characters, and paragraphs. It knows nothing of pixels.
//
// Paragraphs are parted by line feeds; there is always one paragraph more than there are line feeds. Runs cover the
// whole text without gaps, and no two neighbours look the same.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/win/Drawing.h"

namespace platform {

struct CharacterLook {
    uint16_t face = 0;        // in RichText::Faces; 0 is the control's own font
    uint16_t halfPoints = 0;  // 0: the control's own size
    Color color = NoColor;    // NoColor: as the control writes
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;

    bool operator==(const CharacterLook&) const = default;
};

// Lengths in twips, of which an inch has 1440.
struct ParagraphLook {
    enum class Align : uint8_t { Left, Right, Center, Both };

    Align align = Align::Left;
    int32_t left = 0;
    int32_t right = 0;
    int32_t first = 0;  // of the first line, beyond `left`
    int32_t before = 0;
    int32_t after = 0;
    int32_t spacing = 240;  // 240 is the lines' own height
    std::vector<int32_t> tabs{};

    bool operator==(const ParagraphLook&) const = default;
};

struct TextRun {
    size_t start;
    uint32_t look;  // in RichText::Looks
    bool operator==(const TextRun&) const = default;
};

struct TextParagraph {
    size_t start;
    uint32_t look;  // in RichText::ParagraphLooks
    bool operator==(const TextParagraph&) const = default;
};

class RichText {
public:
    RichText() : RichText(std::u16string_view()) {}
    explicit RichText(std::u16string_view plain, const CharacterLook& look = {}, const ParagraphLook& paragraph = {});

    const std::u16string& Text() const { return text; }
    const std::vector<TextRun>& Runs() const { return runs; }
    const std::vector<TextParagraph>& Paragraphs() const { return paragraphs; }
    const std::vector<CharacterLook>& Looks() const { return looks; }
    const std::vector<ParagraphLook>& ParagraphLooks() const { return paragraphLooks; }
    const std::vector<std::string>& Faces() const { return faces; }

    uint16_t AddFace(const std::string& name);
    void Append(std::u16string_view part, const CharacterLook& look);
    // Of the paragraph that the text ends with.
    void LookLast(const ParagraphLook& look);

    size_t RunAt(size_t place) const;
    size_t ParagraphAt(size_t place) const;
    // Of what is written at a place: that of the character before it.
    const CharacterLook& LookAt(size_t place) const { return looks[runs[RunAt(place > 0 ? place - 1 : 0)].look]; }

    RichText Part(size_t from, size_t to) const;
    // Paragraphs that begin in `with` look as they do there.
    void Replace(size_t from, size_t to, const RichText& with);

    // Whether both read and look the same.
    bool operator==(const RichText& other) const;

private:
    std::u16string text;
    std::vector<TextRun> runs;
    std::vector<TextParagraph> paragraphs;
    std::vector<CharacterLook> looks;
    std::vector<ParagraphLook> paragraphLooks;
    std::vector<std::string> faces{""};
};

}  // namespace platform
