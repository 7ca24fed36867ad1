/*
 * Checks how a text is cut into lines, measured, limited and laid out again after changes. The
 * tests insert characters with a style, call LayOut with a format and then read lines, heights and
 * offsets, so what they expect of lines belongs to the last LayOut. MakeTextFont gives plain
 * widths, so the sums can be done by hand. The last test makes random changes to one text and
 * compares it with a text built anew.
 */
#include <gtest/gtest.h>
#include <random>

#include "client/ui/elements/UITextDocument.h"
#include "tests/client/ui/TextFont.h"

namespace {

using Lines = std::vector<std::u16string>;

// Lines are offsets into the text. The blanks and the line feed at a line's end belong to that
// line.
Lines LinesOf(const UITextDocument& text) {
    Lines lines;
    for (const UITextLine& line : text.Lines())
        lines.emplace_back(text.GetText(line.start, line.end).AsView());
    return lines;
}

TEST(TextDocument, BreaksLines) {
    const UITextStyle style{MakeTextFont(12, u"\u65E5\u672C\u3002\uFF08\uFF09\u30FC\uD55C"), {}};
    const struct {
        std::u16string text;
        int32_t width;
        Lines lines;
    } cases[] = {
        {u"", 100, {u""}},
        {u"ab cd ef", 45, {u"ab cd ", u"ef"}},
        {u"ab cd ef", 44, {u"ab ", u"cd ", u"ef"}},
        {u"ab   cd  ", 20, {u"ab   ", u"cd  "}},
        {u"abcdefgh ij", 30, {u"abcdefgh ", u"ij"}},  // no word is cut
        {u"ab\ncd\n", 20, {u"ab\n", u"cd\n"}},
        {u"ab \ncd", 20, {u"ab \n", u"cd"}},
        {u"\n\na", 100, {u"\n", u"\n", u"a"}},
        {u"well-known", 60, {u"well-", u"known"}},
        {u"ab (cd)", 40, {u"ab ", u"(cd)"}},
        {u"-(a)", 15, {u"-", u"(a)"}},
        // Scripts without blanks break between any two characters, but a line neither begins with a mark that closes
        // nor ends with one that opens.
        {u"\u65E5\u672C\u65E5\u672C", 50, {u"\u65E5\u672C", u"\u65E5\u672C"}},
        {u"\u65E5\u672C\u3002\u65E5", 50, {u"\u65E5", u"\u672C\u3002", u"\u65E5"}},
        {u"\u65E5\uFF08\u672C\uFF09", 50, {u"\u65E5", u"\uFF08\u672C\uFF09"}},
        {u"\u65E5\u672C\u30FC", 50, {u"\u65E5", u"\u672C\u30FC"}},
        {u"ab\uD55Ccd", 25, {u"ab", u"\uD55C", u"cd"}},
    };
    for (const auto& each : cases) {
        UITextDocument text;
        text.Insert(0, each.text, style);
        text.LayOut({.width = each.width});
        EXPECT_EQ(LinesOf(text), each.lines) << testing::PrintToString(each.text) << " in " << each.width;
        // Nothing but the format changes here, and the old lines must go all the same. In one line
        // neither the width nor a line feed breaks.
        text.LayOut({.width = each.width, .isOneLine = true});
        EXPECT_EQ(LinesOf(text), Lines{each.text});
    }
}

TEST(TextDocument, MeasuresLinesOfSeveralFonts) {
    UITextDocument text;
    const UITextStyle low{MakeTextFont(10), {}}, high{MakeTextFont(30), {}};
    text.Insert(0, u"aa bb cc", low);
    // The text becomes "aa bXb cc". A line is as high as its highest font, so the three are 10, 30
    // and 10 pixels high.
    text.Insert(4, u"X", high);  // in the second line
    text.LayOut({.width = 30});
    ASSERT_EQ(LinesOf(text), (Lines{u"aa ", u"bXb ", u"cc"}));
    EXPECT_EQ(text.Lines()[0].height, 10);
    EXPECT_EQ(text.Lines()[1].height, 30);
    EXPECT_EQ(text.Width(), 30) << "without the blanks at the ends";
    EXPECT_EQ(text.Height(), 50);
    // Offset 2 is the blank that ends the first line, and 7 is the first c, where the third line
    // starts.
    EXPECT_EQ(text.LineOf(2), 0u);
    EXPECT_EQ(text.LineOf(7), 2u);
    EXPECT_EQ(text.OffsetInLine(4), 10);
    // The second line covers the heights 10 to 39. A height above or below the text gives the
    // first or the last line.
    EXPECT_EQ(text.LineAtHeight(-5), 0u);
    EXPECT_EQ(text.LineAtHeight(10), 1u);
    EXPECT_EQ(text.LineAtHeight(39), 1u);
    EXPECT_EQ(text.LineAtHeight(999), 2u);
}

// The caret needs a line to stand in: in an empty text, and behind a line feed that was just typed.
TEST(TextDocument, HasALineForTheCaret) {
    UITextDocument text;
    text.LayOut({.width = 100});
    EXPECT_EQ(text.Height(), 0);
    const UITextDocument::Format edited{.width = 100, .emptyLineHeight = 12};
    text.LayOut(edited);
    EXPECT_EQ(text.Height(), 12);
    text.Insert(0, u"ab\n", {MakeTextFont(12), {}});
    text.LayOut(edited);
    EXPECT_EQ(LinesOf(text), (Lines{u"ab\n", u""}));
    // Offset 3 is the end of the text, behind the line feed, and belongs to the empty line, which
    // adds its 12 pixels to the 12 of the letters.
    EXPECT_EQ(text.LineOf(3), 1u);
    EXPECT_EQ(text.Height(), 24);
}

TEST(TextDocument, KeepsItsLimit) {
    const UITextStyle style{MakeTextFont(10), {}};
    // With trims the front gives way: "xy" at 1 makes "axybc", two characters go, and the caret
    // ends at 1 + 2 - 2 = 1. Without it the added text is cut: "ab" has room for x alone. When
    // "xyz" goes in front of "abc", dropping three from the front would lose everything that was
    // added, so z stays and the old a goes.
    const struct {
        std::u16string old;
        uint32_t at;
        std::u16string added;
        bool trims;
        std::u16string text;
        uint32_t caret;
    } cases[] = {
        {u"", 0, u"abcd", true, u"bcd", 3},   {u"", 0, u"abcd", false, u"abc", 3},
        {u"abc", 3, u"d", true, u"bcd", 3},   {u"abc", 3, u"d", false, u"abc", 3},
        {u"abc", 1, u"xy", true, u"ybc", 1},  {u"ab", 1, u"xy", false, u"axb", 2},
        {u"abc", 0, u"xyz", true, u"zbc", 1}, {u"abc", 3, u"0123456789", true, u"789", 3},
        {u"ab", 0, u"wxyz", true, u"zab", 1},
    };
    for (const auto& each : cases) {
        UITextDocument text;
        text.SetLimit(3, each.trims);
        text.Insert(0, each.old, style);
        EXPECT_EQ(text.Insert(each.at, each.added, style), each.caret) << testing::PrintToString(each.added);
        EXPECT_EQ(text.GetText().AsView(), each.text);
    }
}

TEST(TextDocument, FindsWords) {
    UITextDocument text;
    // Words start at 0, 5 and 9, and the text ends at 12. The blanks and the line feed are skipped
    // along with the word before them.
    text.Insert(0, u"one  two\nsix", {MakeTextFont(10), {}});
    EXPECT_EQ(text.WordAfter(1), 5u);
    EXPECT_EQ(text.WordAfter(5), 9u);
    EXPECT_EQ(text.WordAfter(9), 12u);
    EXPECT_EQ(text.WordBefore(12), 9u);
    EXPECT_EQ(text.WordBefore(9), 5u);
    EXPECT_EQ(text.WordBefore(5), 0u);
    EXPECT_EQ(text.WordBefore(0), 0u);
}

// A layout takes over the lines that no change spoiled; it must be the one that a new text would have.
TEST(TextDocument, LaysOutChangesLikeNewTexts) {
    std::mt19937 random(7);
    const auto below = [&random](size_t end) { return static_cast<uint32_t>(random() % end); };
    const UITextStyle styles[] = {{MakeTextFont(10, u"\u65E5\u3002"), {}}, {MakeTextFont(17, u"\u65E5\u3002"), {}}};
    constexpr std::u16string_view Letters = u"abc   --\n(),\u65E5\u3002";
    for (const int32_t emptyLineHeight : {0, 9}) {
        UITextDocument text;
        text.SetLimit(300, true);
        std::u16string expected;
        // The style index of each character in expected, so both must change together.
        std::vector<int> fonts;
        for (int round = 0; round < 3000; round++) {
            const uint32_t at = below(expected.size() + 1);
            if (below(3) == 0) {
                const uint32_t end = std::min<uint32_t>(at + below(40), static_cast<uint32_t>(expected.size()));
                text.Erase(at, end);
                expected.erase(at, end - at);
                fonts.erase(fonts.begin() + at, fonts.begin() + end);
            } else {
                std::u16string added(below(12) + 1, u' ');
                for (char16_t& c : added)
                    c = Letters[below(Letters.size())];
                const int font = static_cast<int>(below(2));
                const uint32_t place = below(2) ? at : static_cast<uint32_t>(expected.size());
                text.Insert(place, added, styles[font]);
                expected.insert(place, added);
                fonts.insert(fonts.begin() + place, added.size(), font);
                // The text is over its limit by size - 300. If the insertion starts at or behind
                // that many characters, the loss lies wholly in front of it and can be worked out
                // here.
                if (expected.size() > 300 && place >= expected.size() - 300) {
                    fonts.erase(fonts.begin(), fonts.begin() + static_cast<long>(expected.size() - 300));
                    expected.erase(0, expected.size() - 300);
                } else if (expected.size() > 300) {
                    expected = text.GetText().AsView();  // another test tells what stays
                    fonts.clear();
                    for (uint32_t i = 0; i < text.Length(); i++)
                        fonts.push_back(text.StyleAt(i) == styles[1]);
                }
            }
            ASSERT_EQ(text.GetText().AsView(), expected);
            if (below(3) == 0) continue;  // several changes before one layout

            const UITextDocument::Format format{.width = 100, .emptyLineHeight = emptyLineHeight};
            text.LayOut(format);
            UITextDocument fresh;
            // One character at a time and with no layout before, so the new text has no lines to
            // take over.
            for (uint32_t i = 0; i < expected.size(); i++)
                fresh.Insert(i, {&expected[i], 1}, styles[fonts[i]]);
            fresh.LayOut(format);
            ASSERT_EQ(LinesOf(text), LinesOf(fresh)) << "round " << round;
            ASSERT_EQ(text.Height(), fresh.Height()) << "round " << round;
            ASSERT_EQ(text.Width(), fresh.Width()) << "round " << round;
        }
    }
}

}  // namespace
