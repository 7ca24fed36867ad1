// What players may not write.

#include <gtest/gtest.h>

#include "client/data/names/TabooTable.h"
#include "platform/Text.h"

namespace {

using Part = TabooTable::Part;

// Each case puts its pattern behind one that fits none of the texts, so the search has to go on
// past a miss. A hit reports the pattern and not the text that it was found in.
TEST(TabooTable, FindsWordsByItsOwnRules) {
    // The part tells what is left of the text before it is compared: b-a-d becomes bad when just
    // letters count. A star also takes nothing at all, so * fits a text of mere spaces. After a
    // mismatch the current letter is tried once more as the first one behind the star: *ab finds
    // aab that way, while *aab has given up two letters of aaab and misses.
    const struct {
        const char16_t *pattern, *text;
        Part part;
        bool fits;
    } cases[] = {
        {u"bad", u"bad", Part::Everything, true},
        {u"bad", u"so bad", Part::Everything, false},
        {u"*bad*", u"so BAD here", Part::Everything, true},
        {u"Bad", u"Bad", Part::Everything, false},  // patterns are written in lower case
        {u"bad", u"b-a-d", Part::Letters, true},
        {u"bad", u"b a\td", Part::AllButSpaces, true},
        {u"bad", u"b a d", Part::Everything, false},
        {u"*", u"  ", Part::AllButSpaces, true},
        {u"a*", u"  ", Part::AllButSpaces, false},
        {u"*ab", u"aab", Part::Everything, true},
        {u"*ab", u"xab", Part::Everything, true},
        {u"*aab", u"aaab", Part::Everything, false},  // the text is read once
        {u"a*c*e", u"abcde", Part::Everything, true},
        {u"a*c*e", u"abcdef", Part::Everything, false},
        {u"*b*", u"aaaa", Part::Everything, false},
    };
    for (const auto& each : cases) {
        TabooTable table;
        TabooTable::Patterns patterns;
        patterns.Append(u"never*this");
        patterns.Append(each.pattern);
        table.lists.Insert(7, patterns);
        wpstring found;
        const TabooResult result = table.FindTabooWord(each.text, 7, each.part, found);
        const PString shown = wpstring(each.pattern).ToNarrow();
        EXPECT_EQ(result, each.fits ? TabooResult::Refused : TabooResult::Fine) << shown.Text();
        EXPECT_EQ(found, wpstring(each.fits ? each.pattern : u"")) << shown.Text();
        // There is no list 8, and a missing list forbids nothing.
        EXPECT_EQ(table.FindTabooWord(each.text, 8, each.part, found), TabooResult::Fine);
    }
}

// The lenient check lets a space and a digit pass that the class refuses, but not a bracket. An
// empty text is refused either way.
TEST(TabooTable, ChecksCharacters) {
    struct Letters : CharacterClass {
        bool IsAllowed(char16_t c) const override { return platform::IsAlpha(c); }
    } letters;
    const auto isFine = [&](const char16_t* text, bool isLenient) {
        return TabooTable::CheckCharacters(text, isLenient, letters) == TabooResult::Fine;
    };
    EXPECT_TRUE(isFine(u"Eva", false) && isFine(u"Eva 2", true));
    EXPECT_FALSE(isFine(u"", false) || isFine(u"", true) || isFine(u"Eva 2", false) || isFine(u"Eva[", true));
}

// The result tells whether the text had to be altered, so a name that is already in order gives
// false. Runs of spaces and tabs shrink to one space, and a capital follows a space, an apostrophe
// or a hyphen.
TEST(TabooTable, WritesNamesAsNames) {
    wpstring name;
    EXPECT_TRUE(TabooTable::NormalizeName(u"  mAry \t ann ", name));
    EXPECT_EQ(name, wpstring(u"Mary Ann"));
    EXPECT_FALSE(TabooTable::NormalizeName(u"Mary Ann", name));
    EXPECT_TRUE(TabooTable::NormalizeName(u"o'hara-smith", name));
    EXPECT_EQ(name, wpstring(u"O'Hara-Smith"));
}

}  // namespace
