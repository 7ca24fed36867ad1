// Fonts as the data maker draws them, read as the client does.

#include "client/data/file/DatFile.h"
#include "client/render/Font.h"
#include "platform/win/FontObject.h"
#include "tests/platform/Sandbox.h"

namespace {

// Has the datamaker program build data files from a small font source, then reads the font record
// back through the client's own classes. Make writes the source and runs the tool, and it must
// have succeeded before Read, which opens the fonts.dat that came of it. The tests compare the
// drawn letters with the platform's typeface, or expect the tool to refuse the source.
class FontSourceTest : public Sandbox {
protected:
    bool Make(const std::string& document) const {
        WriteFile("sources/fonts/42000001-test.font", document);
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) && exitCode == 0;
    }
    bool Read(Font& font) const {
        DatFile file;
        DatFileOpenDesc desc;
        DatFileBuffer record;
        desc.name = In("fonts.dat").c_str();
        desc.flags = DatReadOnly;
        return file.Open(desc) && file.ReadFile(0x42000001, record) &&
               font.UnPack({record.data.get(), record.length}) && font.FinishLoad();
    }
};

// Accents reach above the typeface's lines, and "j" over its neighbour.
TEST_F(FontSourceTest, HasWholeLetters) {
    // Brackets after a code give the last one of a range: 0x69 [ 0x6B ] is i to k, so l at 0x6C is
    // just left out.
    ASSERT_TRUE(Make("family [ \"Liberation Serif\" ] size [ 29 ] characters [ 0xC0 [ 0xFF ] 0x3F 0x69 [ 0x6B ] ]"));
    Font font;
    ASSERT_TRUE(Read(font));
    EXPECT_TRUE(font.CanDisplay(u"?ijkÀÿ"));
    EXPECT_FALSE(font.CanDisplay(u"l"));
    const platform::FontObject typeface({.height = -29, .face = "Liberation Serif"});
    for (const char16_t code : std::u16string_view(u"?ijkÀÅÇÿ")) {
        const Glyph& glyph = *font.FindGlyph(code);
        // Sums do not depend on where a letter sits in its cell. One cut off at the top has too
        // little ink, one with a piece of its neighbour too much.
        uint32_t ink = 0, wanted = 0;
        for (uint32_t y = 0; y < font.GlyphHeight(); y++) {
            for (uint32_t x = 0; x < glyph.width; x++)
                ink += font.Coverage(glyph.bitmapX + x, y);
        }
        for (const uint8_t cover : typeface.Find(code).cover)
            wanted += cover;
        EXPECT_EQ(ink, wanted) << std::hex << static_cast<int>(code);
    }
}

TEST_F(FontSourceTest, RefusesWhatIsNoFont) {
    // The last three fail by a size of zero, a range that ends at 0x20 below its start 0x7E, and
    // no characters at all.
    for (const char* wrong : {"family [ Papyrus ] size [ 18 ] characters [ 0x20 ]",
                              "family [ \"Liberation Sans\" ] size [ 0 ] characters [ 0x20 ]",
                              "family [ \"Liberation Sans\" ] size [ 18 ] characters [ 0x7E [ 0x20 ] ]",
                              "family [ \"Liberation Sans\" ] size [ 18 ]"}) {
        EXPECT_FALSE(Make(wrong)) << wrong;
    }
}

}  // namespace
