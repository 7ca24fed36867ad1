#include "client/render/Font.h"

#include <algorithm>
#include <set>

#include "client/data/Database.h"
#include "client/services/CrashReporter.h"

namespace {

constexpr uint32_t NoGlyph = 0xFFFFFFFF;

const DataClass fontClass(Font::Type, [] { return static_cast<DataObject*>(new Font); });
const DataClass localFontClass(Font::LocalType, [] { return static_cast<DataObject*>(new Font(Font::LocalType)); });

std::vector<RefHandle<Font>>& FontCache() {
    static std::vector<RefHandle<Font>> fonts;
    return fonts;
}

// Once for each: texts in it are asked for again and again.
void TellMissing(DataID fontId) {
    static std::set<DataID> told;
    if (told.insert(fontId).second)
        CrashReporter::DebugPrint("Font %08x is missing or damaged: nothing can be written in it", fontId);
}

}  // namespace

bool Font::Serialize(PackCursor& cursor) {
    static_assert(sizeof(Glyph) == 12);
    uint32_t count = static_cast<uint32_t>(glyphs.size());
    if (!DataObject::Serialize(cursor) || !PackUInt32(cursor, glyphHeight) || !PackUInt32(cursor, fixedAdvance) ||
        !PackUInt32(cursor, count) || !PackUInt32(cursor, fourthWord) || !PackUInt32(cursor, bitmapWidth) ||
        !PackUInt32(cursor, byteCoverage)) {
        return false;
    }
    if (cursor.IsUnPacking()) {
        const uint64_t pixels = uint64_t{bitmapWidth} * glyphHeight, bytes = byteCoverage ? pixels : pixels >> 3;
        const auto left = static_cast<uint64_t>(cursor.Remaining());
        if (count > left / sizeof(Glyph) || bytes > left - uint64_t{count} * sizeof(Glyph)) return false;
        glyphs.resize(count);
        bitmap.resize(bytes);
    }
    return cursor.Copy(glyphs.data(), glyphs.size() * sizeof(Glyph)) && cursor.Copy(bitmap.data(), bitmap.size());
}

// Finds the place of every character. A glyph whose box reaches out of the bitmap spoils the font.
bool Font::FinishLoad() {
    if (glyphs.empty()) return false;
    const auto [least, most] = std::minmax_element(glyphs.begin(), glyphs.end(),
                                                   [](const Glyph& a, const Glyph& b) { return a.code < b.code; });
    minCode = least->code;
    codeIndex.assign(size_t{most->code} - minCode + 1, NoGlyph);
    for (size_t i = 0; i < glyphs.size(); i++) {
        const Glyph& glyph = glyphs[i];
        if (glyph.bitmapX > bitmapWidth || glyph.width > bitmapWidth - glyph.bitmapX) return false;
        codeIndex[size_t{glyph.code} - minCode] = static_cast<uint32_t>(i);
    }
    const size_t row = byteCoverage ? bitmapWidth : bitmapWidth / 8;
    return (byteCoverage || bitmapWidth % 8 == 0) && row * glyphHeight <= bitmap.size();
}

void Font::Reset() {
    glyphHeight = fixedAdvance = fourthWord = byteCoverage = bitmapWidth = 0;
    glyphs.clear();
    bitmap.clear();
    codeIndex.clear();
}

void Font::SetGlyphs(std::vector<Glyph> boxes, uint32_t height, std::vector<uint8_t> coverage) {
    Reset();
    glyphs = std::move(boxes);
    bitmap = std::move(coverage);
    glyphHeight = height;
    bitmapWidth = static_cast<uint32_t>(bitmap.size() / height);
    byteCoverage = 1;
    for (const Glyph& glyph : glyphs)
        fixedAdvance = std::max(fixedAdvance, glyph.width);
}

const Glyph* Font::FindOwnGlyph(char16_t code) const {
    if (codeIndex.empty()) {
        const auto found =
            std::find_if(glyphs.begin(), glyphs.end(), [code](const Glyph& g) { return g.code == code; });
        return found == glyphs.end() ? nullptr : &*found;
    }
    const size_t place = size_t{code} - minCode;
    return code >= minCode && place < codeIndex.size() && codeIndex[place] != NoGlyph ? &glyphs[codeIndex[place]]
                                                                                      : nullptr;
}

const Glyph* Font::FindGlyph(char16_t code) const {
    const Glyph* own = FindOwnGlyph(code);
    return own ? own : FindOwnGlyph(u'?');
}

uint32_t Font::GlyphWidth(char16_t code) const {
    const Glyph* glyph = FindGlyph(code);
    return glyph ? glyph->width : 0;
}

uint32_t Font::TextWidth(std::u16string_view text) const {
    uint32_t widest = 0, line = 0;
    for (const char16_t code : text) {
        line = code == u'\n' ? 0 : line + GlyphWidth(code);
        widest = std::max(widest, line);
    }
    return widest;
}

bool Font::CanDisplay(std::u16string_view text) const {
    return codeIndex.empty() || std::all_of(text.begin(), text.end(), [this](char16_t code) {
               return code == u'\n' || FindOwnGlyph(code) != nullptr;
           });
}

RefHandle<Font> GetFontObject(DataID fontId) {
    const uint32_t type = TypeOfDataID(fontId);
    if (type != Font::Type && type != Font::LocalType) return {};
    RefHandle<Font> font =
        RefHandle<Font>::Adopt(static_cast<Font*>(GetDataObject(QualifiedDataID(fontId, type)).Detach()));
    if (!font) TellMissing(fontId);
    return font;
}

const Font* GetFont(DataID fontId) {
    std::vector<RefHandle<Font>>& fonts = FontCache();
    const auto found = std::find_if(fonts.begin(), fonts.end(),
                                    [fontId](const RefHandle<Font>& each) { return each->GetID() == fontId; });
    if (found != fonts.end()) return found->Get();
    RefHandle<Font> font = GetFontObject(fontId);
    if (!font) return nullptr;
    fonts.push_back(font);
    return font.Get();
}

void ReleaseFontCache() {
    FontCache().clear();
}
