/*
 * Draws glyphs with FreeType and measures texts by them. A FontObject gets its file from
 * FindFontFile and its Typeface from a table shared by all fonts; other characters get a writer
 * when they are first asked for. Width, MovePen and BreakLine all rest on FontObject::Find. The
 * constructor and Find take FontLock, which cannot be taken twice by one thread, so code that
 * holds it must not call them; OpenTypeface and the Typeface methods rely on it being held.
 */
#include "platform/win/FontObject.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cmath>
#include <cstdio>
#include <map>
#include <mutex>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "platform/win/Display.h"
#include "platform/win/FontFile.h"

namespace platform {

namespace {

constexpr int32_t UsualLetters = 13;  // height in pixels at scale 1
constexpr int32_t LargestLetters = 1000;
constexpr int32_t TabWidths = 8;  // average widths between two tab stops

// One lock for all of FreeType and all glyphs: texts are short and threads that draw are few.
std::mutex& FontLock() {
    // Never deleted, so it still works while other static objects are being destroyed.
    static std::mutex* const mutex = new std::mutex;
    return *mutex;
}

FT_Library Library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

// FreeType counts in 64ths of a pixel. Adding 32 rounds to the nearest: 95 gives 1, 96 gives 2.
constexpr int32_t WholePixels(FT_Pos fixed) {
    return static_cast<int32_t>((fixed + 32) >> 6);
}

}  // namespace

// `face` is null if the file could not be opened; IsOpen has to be asked before Has or Metrics.
class Typeface {
public:
    Typeface(const FontFile& file, int32_t letters, bool slant) : slant(slant) {
        if (FT_New_Face(Library(), file.path.c_str(), file.index, &face) != 0) {
            face = nullptr;
            return;
        }
        FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(letters));
    }

    bool IsOpen() const { return face != nullptr; }
    bool Has(char32_t character) const { return FT_Get_Char_Index(face, character) != 0; }

    // Draws a character on first use. A glyph that could not be drawn stays in the map as it is
    // and isn't tried again. References stay valid as the map grows, since an unordered_map
    // doesn't move its elements.
    const Glyph& Find(char32_t character) {
        const auto [place, isNew] = glyphs.try_emplace(character);
        if (isNew) Draw(character, place->second);
        return place->second;
    }

    // How high the letters must be asked for so that a line has this height.
    int32_t LettersFor(int32_t lineHeight) const {
        if (!face || face->ascender == face->descender) return lineHeight;
        // The descender is negative, so the difference is the full height. With 1000 units per em,
        // ascender 900 and descender -300, a line of 24 pixels needs letters of 24 * 1000 / 1200 =
        // 20.
        return static_cast<int32_t>(
            std::lround(double(lineHeight) * face->units_per_EM / (face->ascender - face->descender)));
    }

    FontMetrics Metrics() {
        FontMetrics metrics;
        const FT_Size_Metrics& size = face->size->metrics;
        // Rounded up, so that no part of a pixel is cut off: 833 / 64 is a little over 13 and
        // gives 14.
        metrics.ascent = static_cast<int32_t>((size.ascender + 63) >> 6);
        metrics.descent = static_cast<int32_t>((-size.descender + 63) >> 6);
        metrics.height = metrics.ascent + metrics.descent;
        metrics.externalLeading = std::max(0, WholePixels(size.height) - metrics.height);
        metrics.maxWidth = WholePixels(size.max_advance);
        constexpr std::u32string_view Letters = U"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
        for (const char32_t letter : Letters)
            metrics.averageWidth += Find(letter).advance;
        // 52 letters divided by 26 give twice the average, and the rest rounds it: a sum of 390
        // gives 15, then 8 for an average of 7.5.
        metrics.averageWidth = (metrics.averageWidth / 26 + 1) / 2;
        return metrics;
    }

private:
    // Leaves `out` empty if loading fails. If only the drawing fails, the advance is kept and the
    // pen still moves.
    void Draw(char32_t character, Glyph& out) {
        if (!face || FT_Load_Char(face, character, FT_LOAD_DEFAULT) != 0) return;
        out.advance = WholePixels(face->glyph->advance.x);
        if (slant) {
            // In units of 1/65536, so 0x3600 moves a point to the right by about 0.21 of its
            // height. It has to happen before the outline is rendered.
            FT_Matrix matrix{0x10000, 0x3600, 0, 0x10000};
            FT_Outline_Transform(&face->glyph->outline, &matrix);
        }
        if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) != 0) return;
        const FT_Bitmap& bitmap = face->glyph->bitmap;
        // FreeType counts the top upwards from the base line, the offset here goes downwards.
        out.offset = {face->glyph->bitmap_left, -face->glyph->bitmap_top};
        out.size = {static_cast<int32_t>(bitmap.width), static_cast<int32_t>(bitmap.rows)};
        out.cover.reserve(size_t{bitmap.width} * bitmap.rows);
        for (unsigned y = 0; y < bitmap.rows; ++y) {
            // Rows may be padded or stored bottom up, so each is found by `pitch`, which can be
            // negative, and only `width` bytes are taken.
            const uint8_t* const row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
            out.cover.insert(out.cover.end(), row, row + bitmap.width);
        }
    }

    FT_Face face = nullptr;
    const bool slant;
    std::unordered_map<char32_t, Glyph> glyphs;
};

namespace {

// Null when the file cannot be read.
Typeface* OpenTypeface(const FontFile& file, const FontSpec& spec, int32_t letters) {
    static auto* const all = new std::map<std::tuple<std::string, int32_t, int32_t, bool>, std::unique_ptr<Typeface>>;
    // An italic file is slanted already. As one file can serve both ways, `slant` is part of the
    // key.
    const bool slant = spec.italic && file.isUpright;
    auto& typeface = (*all)[{file.path, file.index, letters, slant}];
    // A file that failed to open keeps its entry too, so it is not tried again. Entries are never
    // removed, which lets fonts hold plain pointers.
    if (!typeface) typeface = std::make_unique<Typeface>(file, letters, slant);
    return typeface->IsOpen() ? typeface.get() : nullptr;
}

// Of letters that nobody can see.
FontMetrics MetricsWithoutFont(int32_t letters) {
    // Letters of 13 give 3 below the base line, 16 in all, and a width of 6. The lower bound keeps
    // sizes from becoming 0.
    const int32_t descent = std::max(1, letters / 4);
    const int32_t width = std::max(1, letters / 2);
    return {letters + descent, letters, descent, 0, width, width};
}

// Once: a window without letters does not say why.
void TellThatNoFontIsThere() {
    static bool isTold = false;
    if (!std::exchange(isTold, true)) std::fputs("No font is installed, so windows stay without letters.\n", stderr);
}

}  // namespace

FontObject::FontObject(FontSpec wanted) : DrawObject(DrawKind::Font), spec(std::move(wanted)) {
    // Whoever names a size needs no display.
    const double scale = spec.height == 0 ? GetDisplayMetrics().scale : 1;
    const std::lock_guard lock(FontLock());
    FontFile file;
    const bool hasFile = FindFontFile(spec, 0, file);
    // A negative height is that of the letters, a positive one that of the line, and 0 asks for
    // the usual size: at scale 1.5 that is 19.5, rounded to 20.
    letters = spec.height < 0 ? -spec.height : static_cast<int32_t>(std::lround(UsualLetters * scale));
    if (spec.height > 0) {
        // Opened at the usual size just to read the font's proportions, which do not depend on the
        // size.
        const Typeface* const measured = hasFile ? OpenTypeface(file, spec, UsualLetters) : nullptr;
        letters = measured ? measured->LettersFor(spec.height) : spec.height;
    }
    letters = std::clamp(letters, 1, LargestLetters);
    Typeface* const own = hasFile ? OpenTypeface(file, spec, letters) : nullptr;
    own ? typefaces.push_back(own) : TellThatNoFontIsThere();
    metrics = own ? own->Metrics() : MetricsWithoutFont(letters);
    // Gives texts a width even when there is no font to write them.
    blank.advance = metrics.averageWidth;
}

const Glyph& FontObject::Find(char32_t character) const {
    if (!CanWrite()) return blank;
    const std::lock_guard lock(FontLock());
    if (typefaces.front()->Has(character)) return typefaces.front()->Find(character);
    // Remembers the writer for each character. FindWriter leaves this map alone, so `writer` stays
    // valid during the call.
    const auto [writer, isNew] = otherWriters.try_emplace(character);
    if (isNew) writer->second = FindWriter(character);
    return writer->second->Find(character);
}

// What no font has is shown as its own font shows such characters.
Typeface* FontObject::FindWriter(char32_t character) const {
    // Typefaces that are open already come first, which saves a search through the installed
    // fonts.
    for (Typeface* const typeface : typefaces) {
        if (typeface->Has(character)) return typeface;
    }
    FontFile file;
    Typeface* const found = FindFontFile(spec, character, file) ? OpenTypeface(file, spec, letters) : nullptr;
    // Find keeps this answer too, so a character that no font has is searched for once per font.
    if (!found) return typefaces.front();
    typefaces.push_back(found);
    return found;
}

// A tab counts here as a glyph like others; only MovePen knows tab stops.
int32_t FontObject::Width(std::u16string_view text) const {
    int32_t width = 0;
    while (!text.empty())
        width += Find(TakeCharacter(text)).advance;
    return width;
}

// The text must not be empty. D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600. After a
// lone half the next unit stays in the text and is read by itself.
char32_t TakeCharacter(std::u16string_view& text) {
    const char32_t unit = text.front();
    text.remove_prefix(1);
    if (unit < 0xD800 || unit > 0xDFFF) return unit;
    if (unit > 0xDBFF || text.empty() || text.front() < 0xDC00 || text.front() > 0xDFFF) return 0xFFFD;
    const char32_t low = text.front();
    text.remove_prefix(1);
    return 0x10000 + ((unit - 0xD800) << 10) + (low - 0xDC00);
}

int32_t MovePen(const FontObject& font, int32_t x, char32_t character, std::span<const int32_t> tabs) {
    if (character != U'\t') return x + font.Find(character).advance;
    // Takes the first stop beyond `x`, so `tabs` has to be in ascending order.
    for (const int32_t tab : tabs) {
        if (tab > x) return tab;
    }
    const int32_t step = std::max(1, font.metrics.averageWidth * TabWidths);
    // Moves on even from a stop: with a step of 48, both 48 and 50 lead to 96.
    return (x / step + 1) * step;
}

// With characters 10 wide and a width of 40, "ab cd" breaks after 3 units, the blank included, and
// "abcde" after 4. Blanks themselves never cause a break and may reach beyond the width.
size_t BreakLine(const FontObject& font, std::u16string_view text, int32_t width) {
    int32_t used = 0;
    size_t lastBlank = 0;
    for (std::u16string_view rest = text; !rest.empty();) {
        const size_t at = text.size() - rest.size();
        const char32_t character = TakeCharacter(rest);
        used = MovePen(font, used, character);
        if (character == U' ') {
            lastBlank = at + 1;
        } else if (used > width && at > 0) {
            return lastBlank > 0 ? lastBlank : at;
        }
    }
    return text.size();
}

DrawHandle CreateFont(const FontSpec& spec) {
    return AddObject(std::make_shared<FontObject>(spec));
}

// Leaves `out` untouched if there is no such font.
bool DescribeFont(DrawHandle font, FontSpec& out) {
    const auto object = FindObject<FontObject>(font);
    if (object) out = object->spec;
    return object != nullptr;
}

int32_t FontHeight(double points) {
    // Negative, so that it counts as the height of the letters: 12 points at scale 1 are 12 * 96 /
    // 72 = 16, returned as -16.
    return -static_cast<int32_t>(std::lround(points * GetDisplayMetrics().scale * 96 / 72));
}

FontSpec GetSystemFont(SystemFont font) {
    FontSpec spec;
    spec.height = -static_cast<int32_t>(std::lround(UsualLetters * GetDisplayMetrics().scale));
    if (font == SystemFont::Caption) spec.weight = 700;
    return spec;
}

}  // namespace platform
