/*
 * Checks case mapping, comparison, searching and character classes for 16-bit text, and partly for
 * bytes in the default code page. That page is shared by the whole process, so a test that changes
 * it affects the byte functions for whatever runs next.
 */
#include <gtest/gtest.h>
#include <string>

#include "platform/CodePage.h"
#include "platform/Text.h"

using namespace platform;

TEST(Text, ChangesCase) {
    // Each pair is checked in both directions, unit by unit, so both strings need the same length.
    // Units without case, such as @, [, the multiplication sign U+00D7 and Hangul, map to
    // themselves.
    const struct {
        std::u16string upper, lower;
    } cases[] = {
        {u"ABZ@[09", u"abz@[09"},
        {u"\u00C0\u00D6\u00D7\u00DE\u0178\u010C\u0141\u017D", u"\u00E0\u00F6\u00D7\u00FE\u00FF\u010D\u0142\u017E"},
        {u"\u0386\u038F\u0391\u03A9", u"\u03AC\u03CE\u03B1\u03C9"},
        {u"\u0401\u0410\u042F\u0490", u"\u0451\u0430\u044F\u0491"},
        {u"\uAC00\u4E00", u"\uAC00\u4E00"},
    };
    for (const auto& one : cases) {
        for (size_t i = 0; i < one.upper.size(); i++) {
            EXPECT_EQ(ToLower(one.upper[i]), one.lower[i]);
            EXPECT_EQ(ToUpper(one.lower[i]), one.upper[i]);
        }
        EXPECT_EQ(CompareNoCase(one.upper.c_str(), one.lower.c_str()), 0);
    }
    // Both widths agree on every letter of the Western page.
    for (int byte = 0; byte < 256; byte++) {
        const char c = static_cast<char>(byte);
        // Lowering then widening must equal widening then lowering: 0xC0 becomes U+00E0 either
        // way.
        EXPECT_EQ(Widen(std::string(1, ToLower(c))), std::u16string(1, ToLower(Widen(std::string(1, c))[0]))) << byte;
    }
}

TEST(Text, LeavesHalvesOfCharactersAlone) {
    // In page 949 the byte 0xC5 can be half of a two-byte character, so changing it alone would
    // corrupt text. In 1252 it is a whole letter with the lower case 0xE5.
    SetDefaultCodePage(949);
    EXPECT_EQ(ToLower('\xC5'), '\xC5');
    EXPECT_EQ(ToLower('K'), 'k');
    SetDefaultCodePage(1252);
    EXPECT_EQ(ToLower('\xC5'), '\xE5');
}

TEST(Text, ComparesAndFinds) {
    // The order goes by unit value: 0x61 comes before 0xFF21.
    EXPECT_LT(CompareText(u"a", u"\uFF21"), 0);
    EXPECT_GT(CompareText(u"ab", u"a"), 0);
    EXPECT_LT(CompareNoCase("Abc", "aBd"), 0);
    // As a signed char 0xE9 would be negative and sort before Z.
    EXPECT_GT(CompareNoCase("\xE9", "Z"), 0);
    const char16_t* text = u"one two";
    EXPECT_EQ(FindText(text, u"two"), text + 4);
    EXPECT_EQ(FindText(text, u""), text);
    EXPECT_EQ(FindText(text, u"three"), nullptr);
    // Searching for the terminator finds it, at index 7 after seven units.
    EXPECT_EQ(FindUnit(text, u'\0'), text + 7);
}

TEST(Text, KnowsClasses) {
    // No unit is in two classes, and the zero unit is in none. U+00D7 is punctuation although it
    // lies among letters.
    const struct {
        char16_t unit;
        bool space, digit, alpha, punctuation;
    } cases[] = {
        {u' ', true, false, false, false},   {0xA0, true, false, false, false},   {u'7', false, true, false, false},
        {u'q', false, false, true, false},   {0xDF, false, false, true, false},   {0xD7, false, false, false, true},
        {u'_', false, false, false, true},   {0x2014, false, false, false, true}, {0xAC00, false, false, true, false},
        {0x0416, false, false, true, false}, {0, false, false, false, false},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(IsSpace(one.unit), one.space) << int(one.unit);
        EXPECT_EQ(IsDigit(one.unit), one.digit) << int(one.unit);
        EXPECT_EQ(IsAlpha(one.unit), one.alpha) << int(one.unit);
        EXPECT_EQ(IsPunctuation(one.unit), one.punctuation) << int(one.unit);
    }
}
