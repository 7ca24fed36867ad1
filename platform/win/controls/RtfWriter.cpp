#include <algorithm>

#include "platform/Format.h"
#include "platform/win/controls/Rtf.h"

namespace platform {

namespace {

constexpr int32_t UsualHalfPoints = 24;

// Everything behind ASCII goes by its number, so the file says the same in every code page.
void WriteUnit(std::string& file, char16_t unit) {
    switch (unit) {
        case u'\n': file += "\\par\n"; return;
        case u'\t': file += "\\tab "; return;
        case 0x2028: file += "\\line\n"; return;
        case u'\\':
        case u'{':
        case u'}': file += {'\\', static_cast<char>(unit)}; return;
        default: break;
    }
    if (unit >= u' ' && unit < 0x7F) {
        file += static_cast<char>(unit);
    } else {
        file += Format("\\u%d?", static_cast<int16_t>(unit));
    }
}

std::string DescribeLook(const CharacterLook& look, const std::vector<Color>& colors) {
    std::string words = Format("\\plain\\f%d\\fs%d", look.face, look.halfPoints ? look.halfPoints : UsualHalfPoints);
    if (look.bold) words += "\\b";
    if (look.italic) words += "\\i";
    if (look.underline) words += "\\ul";
    if (look.strikeOut) words += "\\strike";
    if (look.color != NoColor) {
        const auto place = std::find(colors.begin(), colors.end(), look.color) - colors.begin();
        words += Format("\\cf%d", static_cast<int32_t>(place) + 1);
    }
    return words + " ";
}

std::string DescribeParagraph(const ParagraphLook& look) {
    constexpr const char* Aligns[] = {"\\ql", "\\qr", "\\qc", "\\qj"};
    std::string words = std::string("\\pard") + Aligns[static_cast<size_t>(look.align)];
    const auto tell = [&](const char* word, int32_t value, int32_t usual = 0) {
        if (value != usual) words += Format("\\%s%d", word, value);
    };
    tell("li", look.left);
    tell("ri", look.right);
    tell("fi", look.first);
    tell("sb", look.before);
    tell("sa", look.after);
    tell("sl", look.spacing, 240);
    if (look.spacing != 240) words += "\\slmult1";
    for (const int32_t tab : look.tabs)
        tell("tx", tab);
    return words;
}

}  // namespace

std::string WriteRtf(const RichText& text) {
    std::vector<Color> colors;
    for (const CharacterLook& look : text.Looks()) {
        if (look.color != NoColor && std::find(colors.begin(), colors.end(), look.color) == colors.end())
            colors.push_back(look.color);
    }
    std::string file = "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl";
    for (size_t i = 0; i < text.Faces().size(); ++i)
        file += Format("{\\f%d %s;}", static_cast<int32_t>(i), text.Faces()[i]);
    file += "}{\\colortbl;";
    for (const Color color : colors)
        file += Format("\\red%d\\green%d\\blue%d;", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    file += "}\n";

    const std::u16string& units = text.Text();
    size_t run = 0, paragraph = 0;
    for (size_t at = 0; at <= units.size(); ++at) {
        if (paragraph < text.Paragraphs().size() && text.Paragraphs()[paragraph].start == at) {
            file += DescribeParagraph(text.ParagraphLooks()[text.Paragraphs()[paragraph++].look]) + " ";
        }
        if (run < text.Runs().size() && text.Runs()[run].start == at)
            file += DescribeLook(text.Looks()[text.Runs()[run++].look], colors);
        if (at < units.size()) WriteUnit(file, units[at]);
    }
    return file + "\\par}\n";  // ends the last paragraph, as every other
}

}  // namespace platform
