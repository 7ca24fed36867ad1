/*
 * Exercises the text tools on small tables of inputs and expected results. A cursor works on a
 * text that the test owns, so edits through it change that text, and position and mark must follow
 * or be drawn back inside it. The last test runs narrow and wide number parsing on the same rows
 * and compares the value, errno and the place where reading stopped.
 */
#include <cerrno>
#include <gtest/gtest.h>
#include <limits>

#include "core/ParseInt64.h"
#include "core/StringCursor.h"
#include "core/TextHelpers.h"

namespace {

using std::string;

TEST(StringCursor, SearchesWithoutRegardToCase) {
    PString text("Hello World");
    // A hit puts position at its start and mark behind its end; a miss leaves mark alone and moves
    // position to the end it searched towards. An empty text is found on the spot. Searching
    // backwards, the whole match must lie before the start: "hello" is found from 5 but not from
    // 4. A start of 99 counts as the end, 11.
    const struct {
        const char* wanted;
        bool backwards;
        uint32_t start;
        bool found;
        uint32_t position, mark;
    } cases[] = {
        {"world", false, 0, true, 6, 11}, {"xyz", false, 0, false, 11, 0}, {"", true, 3, true, 3, 0},
        {"o", false, 5, true, 7, 8},      {"O", true, 99, true, 7, 8},     {"hello", true, 5, true, 0, 5},
        {"hello", true, 4, false, 0, 0},  {"xyz", true, 11, false, 0, 0},
    };
    for (const auto& each : cases) {
        StringCursor cursor(text);
        cursor.position = each.start;
        EXPECT_EQ(cursor.Find(each.wanted, each.backwards), each.found) << each.wanted << each.start;
        EXPECT_EQ(cursor.position, each.position) << each.wanted << each.start;
        EXPECT_EQ(cursor.mark, each.mark) << each.wanted << each.start;
    }

    StringCursor cursor(text);
    EXPECT_TRUE(cursor.FindAnyOf("aeiou"));
    EXPECT_EQ(cursor.position, 1u);
    EXPECT_TRUE(cursor.FindChar('e'));  // where it stands already
    // The 11 below proves that both calls ran: had the first one failed, && would have skipped the
    // search for z, which runs to the end.
    EXPECT_FALSE(cursor.FindChar('e', true) && cursor.FindChar('z'));
    EXPECT_EQ(cursor.position, 11u);
    EXPECT_TRUE(cursor.FindChar('H', true));
    EXPECT_FALSE(cursor.FindChar('z', true));
    EXPECT_EQ(cursor.position, 0u);
}

TEST(StringCursor, MovesWithinTheTextAndTakesItApart) {
    wpstring text(u"north.south");
    WideStringCursor cursor(text);
    EXPECT_TRUE(cursor.Move(5));
    cursor.mark = 6;
    wpstring before, inside, after;
    cursor.SplitAround(before, inside, after);
    EXPECT_TRUE(before == u"north" && inside == u"." && after == u"south");
    EXPECT_TRUE(cursor.Selection() == u".");
    // The second output is the text the cursor stands on, so from here on that text has six
    // characters and Move stops at 6.
    cursor.SplitAt(before, text);  // into the text itself
    EXPECT_TRUE(before == u"north" && text == u".south");

    EXPECT_FALSE(cursor.Move(5));
    EXPECT_EQ(cursor.position, 6u);
    EXPECT_FALSE(cursor.Move(-7));
    EXPECT_EQ(cursor.position, 0u);
    EXPECT_EQ(cursor.CharAt(5), u'h');
    EXPECT_EQ(cursor.CharAt(600), u'\0');
}

TEST(StringCursor, ChangesTheTextAndKeepsItsPlaces) {
    PString text("one three");
    StringCursor cursor(text);
    cursor.position = cursor.mark = 4;
    cursor.Insert("two ");
    EXPECT_EQ(text, "one two three");
    EXPECT_TRUE(cursor.position == 8 && cursor.mark == 8);

    cursor.mark = 4;
    cursor.ReplaceRange("2 and ");
    EXPECT_EQ(text, "one 2 and three");
    EXPECT_TRUE(cursor.position == 10 && cursor.mark == 4);

    cursor.EraseBefore();
    EXPECT_EQ(text, "three");
    EXPECT_TRUE(cursor.position == 0 && cursor.mark == 0);

    cursor.position = 99;  // behind the end, as if the text had shrunk
    cursor.mark = 98;
    // Both places are first drawn back to the end, 5, so the range is empty and the text is
    // appended to itself.
    cursor.ReplaceRange(text);
    EXPECT_EQ(text, "threethree");
    cursor.position = 2;
    cursor.Truncate();
    EXPECT_EQ(text, "th");
    EXPECT_EQ(cursor.mark, 2u);
}

TEST(TextHelpers, WildcardsMatchTheWholeText) {
    // A question mark stands for one character or none, so "ab?" matches "ab". "abcbc" needs the
    // star tried again: the first "bc" ends too early, the second ends with the text.
    const struct {
        const char *text, *pattern;
        bool matches;
    } cases[] = {
        {"Main.KEYMAP", "*.keymap", true},
        {"ab", "a?c", false},
        {"ab", "ab?", true},
        {"", "*", true},
        {"", "", true},
        {"a", "", false},
        {"", "?*?", true},
        {"abcbc", "a*bc", true},
        {"abcbd", "a*bc", false},
        {"aXbYc", "a*b*c", true},
        {"abc", "*?d", false},
        {"x*y", "x**y", true},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(WildcardMatch(each.text, each.pattern), each.matches) << each.text << " " << each.pattern;
    }
    // The b at the end can never match, so a matcher that tried every split between the forty
    // stars would practically not finish.
    string stars;
    for (int i = 0; i < 40; i++)
        stars += "*a";
    EXPECT_FALSE(WildcardMatch(string(2000, 'a').c_str(), (stars + "b").c_str()));  // at once, not in a lifetime
}

TEST(TextHelpers, CutAndCleanTexts) {
    StringList pieces;
    SplitString("a,,b,", ',', pieces);
    // An empty text adds no piece and the pieces already there stay; the comma at the end of the
    // first text adds none either.
    SplitString("", ',', pieces);
    ASSERT_EQ(pieces.Count(), 3u);
    EXPECT_TRUE(pieces.First()->value == "a" && pieces.First()->next->value == "" && pieces.Last()->value == "b");

    PString text("abcdefg");
    WrapFixedWidth(text, 3);
    EXPECT_EQ(text, "abc\ndef\ng\n");
    StripNewlines(text);
    EXPECT_EQ(text, "abcdefg");
    WrapFixedWidth(text, 0);
    EXPECT_EQ(text, "abcdefg");

    EXPECT_EQ(MakeIdentifier("3rd key-map_X"), "_3rd_key_map_X");
    // U+00E9 becomes the single byte 0xE9, not the two bytes of UTF-8.
    EXPECT_EQ(EnsureTrailingNewline(u"caf\u00E9"), "caf\xE9\n");
    EXPECT_EQ(EnsureTrailingNewline(u"\n"), "\n");
    const char16_t* const escaped = u"a\\,b,c";
    EXPECT_EQ(WideStrChrUnescaped(escaped, u',', u'\\'), escaped + 4);
    EXPECT_EQ(WideStrChrUnescaped(escaped, u'd', u'\\'), nullptr);
}

TEST(TextHelpers, HexGoesToBytesAndBack) {
    // An odd last digit makes a byte of its own. On a bad digit or a full buffer the bytes already
    // written stay, and length counts them.
    const struct {
        const char* text;
        bool isGood;
        string bytes;
    } cases[] = {
        {"0a0B1", true, "\x0A\x0B\x01"}, {"", true, ""}, {"01xy02", false, "\x01"}, {"0102030405", false, "\1\2\3\4"}};
    for (const auto& each : cases) {
        uint8_t bytes[4];
        uint32_t length = 99;
        EXPECT_EQ(HexToBytes(each.text, bytes, length), each.isGood) << each.text;
        EXPECT_EQ(string(bytes, bytes + length), each.bytes);
    }
    const uint8_t bytes[] = {0x00, 0x9F, 0xFA};
    PString text("old");
    BytesToHex(bytes, text);
    EXPECT_EQ(text, "009ffa");
}

TEST(ParseInt64, FollowsTheRulesOfBothWidths) {
    constexpr int64_t Least = std::numeric_limits<int64_t>::min(), Most = std::numeric_limits<int64_t>::max();
    // The unsigned column wraps negative input: 2^63 + 1 negated is 2^63 - 1 with no error, and
    // the last row is capped at UINT64_MAX, whose negation is 1. The length counts leading blanks
    // and digits read past an overflow, and is 0 where no number was read.
    const struct {
        const char* text;
        int base;
        int64_t asSigned;
        uint64_t asUnsigned;
        size_t length;
        int signedError, unsignedError;
    } cases[] = {
        {"0x1F", 0, 31, 31, 4, 0, 0},
        {"0x1F", 16, 31, 31, 4, 0, 0},
        {"0xg", 0, 0, 0, 1, 0, 0},
        {"017 ", 0, 15, 15, 3, 0, 0},
        {"  12abc", 10, 12, 12, 4, 0, 0},
        {"\t-Zz", 36, -1295, 0ull - 1295, 4, 0, 0},
        {"- 5", 10, 0, 0, 0, 0, 0},
        {"12", 1, 0, 0, 0, 0, 0},
        {"12", 37, 0, 0, 0, 0, 0},
        {"-9223372036854775808", 10, Least, 1ull << 63, 20, 0, 0},
        {"-9223372036854775809", 10, Least, (1ull << 63) - 1, 20, ERANGE, 0},
        {"18446744073709551615", 10, Most, UINT64_MAX, 20, ERANGE, 0},
        {"18446744073709551616", 10, Most, UINT64_MAX, 20, ERANGE, ERANGE},
        {"-99999999999999999999", 10, Least, 1, 21, ERANGE, ERANGE},
    };
    for (const auto& each : cases) {
        const wpstring wide = ToWideString(each.text);
        const char* end = nullptr;
        const char16_t* wideEnd = nullptr;
        // Cleared by hand so that an ERANGE from an earlier call is not taken for this one's.
        errno = 0;
        EXPECT_EQ(ParseInt64(each.text, &end, each.base), each.asSigned) << each.text;
        EXPECT_EQ(errno, each.signedError) << each.text;
        EXPECT_EQ(end, each.text + each.length) << each.text;
        errno = 0;
        EXPECT_EQ(ParseUInt64W(wide.Text(), &wideEnd, each.base), each.asUnsigned) << each.text;
        EXPECT_EQ(errno, each.unsignedError) << each.text;
        EXPECT_EQ(wideEnd, wide.Text() + each.length) << each.text;
        EXPECT_EQ(ParseUInt64(each.text, nullptr, each.base), each.asUnsigned);
        EXPECT_EQ(ParseInt64W(wide.Text(), nullptr, each.base), each.asSigned);
    }
}

}  // namespace
