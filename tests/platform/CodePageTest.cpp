/*
 * Converts text between numbered code pages and UTF-16 and checks sizes, replacements, errors and
 * use from several threads. Widen and Narrow return whole strings, while ToWide and ToNarrow fill
 * a caller's buffer, or measure when it is empty; the tests hold the two pairs against each other.
 * The default code page outlasts a call: tests that name no page count on 1252, so a test that
 * changes it must put it back.
 */
#include <gtest/gtest.h>
#include <thread>

#include "platform/CodePage.h"
#include "platform/Error.h"

using namespace platform;

namespace {

constexpr unsigned Pages[] = {437,  850,  874,  932,   936,   949,   950,   1250,  1251,  1252,  1253,  1254,  1255,
                              1256, 1257, 1258, 20127, 28591, 28605, 50220, 50225, 50227, 52936, 54936, 65000, 65001};

}  // namespace

// Each row has to hold in both directions, so its bytes must be the very ones Narrow picks. For
// 50220 that includes the escape back to ASCII after the last character.
TEST(CodePage, ConvertsBothWays) {
    const struct {
        unsigned page;
        std::string narrow;
        std::u16string wide;
    } cases[] = {
        {0, "caf\xE9 \x80 \x81\x9F", u"caf\u00E9 \u20AC \u0081\u0178"},
        {437, "\x9B", u"\u00A2"},
        {932, "a\x83\x5C", u"a\u30BD"},
        {936, "\xD6\xD0", u"\u4E2D"},
        {949, "\xB0\xA1 x", u"\uAC00 x"},
        {950, "\xA4\xA4", u"\u4E2D"},
        {1251, "\xCF\xF0", u"\u041F\u0440"},
        {28605, "\xA4", u"\u20AC"},
        {50220, "\x1B$B%=\x1B(B", u"\u30BD"},
        {52936, "a~~b~{VP~}", u"a~b\u4E2D"},
        {54936, "\x94\x39\xDA\x33", u"\U0001F4A9"},
        {65000, "+AOk-", u"\u00E9"},
        {65001, "\xC3\xA9\xE2\x82\xAC\xF0\x9F\x92\xA9", u"\u00E9\u20AC\U0001F4A9"},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(Widen(one.narrow, one.page), one.wide) << one.page;
        EXPECT_EQ(Narrow(one.wide, one.page), one.narrow) << one.page;
    }
}

TEST(CodePage, MeasuresWhatItWrites) {
    // The unpaired surrogate has no proper encoding, and ~ and + are themselves escape characters
    // in 52936 and 65000, so the measured size must count replacements and escapes too.
    const std::u16string wide = u"Text ~ + \u00E9\u0416\u4E2D\u20AC\U0001F4A9\xD800 end";
    std::string bytes = "ASCII first ";
    for (int byte = 1; byte < 256; byte++)
        bytes.push_back(static_cast<char>(byte));
    for (const unsigned page : Pages) {
        std::string narrow(ToNarrow(page, wide, {}), '\0');
        EXPECT_EQ(ToNarrow(page, wide, narrow), narrow.size()) << page;
        EXPECT_EQ(narrow, Narrow(wide, page));
        // One byte too few must fail as a whole: the result is 0, not the part that would have
        // fitted.
        EXPECT_EQ(ToNarrow(page, wide, {narrow.data(), narrow.size() - 1}), 0u);
        EXPECT_EQ(LastError(), Error::InsufficientBuffer);

        std::u16string back(ToWide(page, bytes, {}), u'\0');
        EXPECT_EQ(ToWide(page, bytes, back), back.size()) << page;
        EXPECT_EQ(back, Widen(bytes, page));
    }
    EXPECT_EQ(Widen(Narrow(Widen(bytes))), Widen(bytes));
    EXPECT_EQ(Narrow(Widen(bytes)), bytes);
}

TEST(CodePage, ReplacesWhatAPageLacks) {
    const struct {
        unsigned page;
        std::u16string wide;
        std::string narrow;
    } lacking[] = {
        {1252, u"a\u4E2D\U0001F4A9z", "a??z"}, {1252, u"\xD800x\xDC00", "?x?"},
        {949, u"\u00E9\uAC00", "?\xB0\xA1"},   {20127, u"\u00E9", "?"},
        {1251, u"\u0416\uFFFD", "\xC6?"},
    };
    for (const auto& one : lacking) {
        bool usedDefault = false;
        std::string narrow(one.narrow.size(), '\0');
        EXPECT_EQ(ToNarrow(one.page, one.wide, narrow, &usedDefault), narrow.size());
        EXPECT_EQ(narrow, one.narrow);
        EXPECT_TRUE(usedDefault);
    }
    // Starts as true, so the call has to clear the flag itself, even when it only measures.
    bool usedDefault = true;
    EXPECT_EQ(ToNarrow(1252, u"plain \u2019", {}, &usedDefault), 7u);
    EXPECT_FALSE(usedDefault);

    // The bytes are split before the letter a because a hex escape would swallow it as another
    // digit. In that row ED A0 80 gives three replacements, one a byte, but the cut-off F0 9F 92
    // only one.
    const struct {
        unsigned page;
        std::string narrow;
        std::u16string wide;
    } invalid[] = {
        {949, "a\xB0", u"a\uFFFD"},
        {65001,
         "\xC0\xAF"
         "a\xED\xA0\x80\xF0\x9F\x92",
         u"\uFFFD\uFFFDa\uFFFD\uFFFD\uFFFD\uFFFD"},
        {65001, "\xF5\xE2\x82", u"\uFFFD\uFFFD"},
    };
    for (const auto& one : invalid)
        EXPECT_EQ(Widen(one.narrow, one.page), one.wide);
    EXPECT_EQ(ToUtf8(u"\xD800"), "\xEF\xBF\xBD");
}

TEST(CodePage, TellsUnknownPages) {
    EXPECT_FALSE(IsCodePageKnown(12345));
    // Clears the error first, so that InvalidParameter can only come from the call below.
    SetLastError(Error::None);
    EXPECT_EQ(ToWide(12345, "text", {}), 0u);
    EXPECT_EQ(LastError(), Error::InvalidParameter);
    EXPECT_EQ(Narrow(u"text", 12345), "");
    for (const unsigned page : Pages)
        EXPECT_TRUE(IsCodePageKnown(page));
}

TEST(CodePage, FollowsTheProcessSetting) {
    EXPECT_FALSE(IsLeadByte(0, 0xB0));
    SetDefaultCodePage(949);
    EXPECT_TRUE(IsLeadByte(0, 0xB0));
    EXPECT_EQ(Widen("\xB0\xA1"), u"\uAC00");
    // An unknown page is ignored and 949 stays in force.
    SetDefaultCodePage(12345);
    EXPECT_EQ(DefaultCodePage(), 949u);
    SetDefaultCodePage(1252);
}

TEST(CodePage, ServesManyThreads) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++) {
        threads.emplace_back([] {
            for (const unsigned page : {1251u, 866u, 949u, 65000u}) {
                for (int round = 0; round < 50; round++)
                    EXPECT_EQ(Narrow(Widen("text +- ", page), page), "text +- ");
                EXPECT_EQ(Widen("\xC0\xAF", page).size(), Widen("\xC0\xAF", page).size());
            }
        });
    }
    // Destroying a thread that was not joined would end the whole program.
    for (std::thread& thread : threads)
        thread.join();
}
