/*
 * Tests the shared, copy-on-write string in its narrow and wide forms, together with the string
 * hash and the string list. Copies of a string point to one buffer until one of them is changed,
 * so many tests look at who shares what, at the cached hash, and at arguments that point into the
 * string being changed. The conversions and the lowering of letters depend on a code page, whose
 * default is a setting of the whole process.
 */
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "core/List.h"
#include "core/PString.h"
#include "platform/CodePage.h"

namespace {

// Made before main, as the names of the whole client are: nothing may depend on the order of the files.
const PString globalName("ID_HelpListLabel");
// Within one file globals are made from top to bottom, so the name is ready here. Across files the
// order is open, so a PString must not need another file's global to be made first.
const PString globalCopy(globalName);
const wpstring globalEmpty;

TEST(PString, GlobalsAreReadyInAnyOrder) {
    EXPECT_EQ(globalCopy, "ID_HelpListLabel");
    EXPECT_TRUE(globalCopy.SharesBufferWith(globalName));
    EXPECT_TRUE(globalEmpty.IsEmpty());
}

TEST(PString, CapacityGrowsByTheRule) {
    const struct {
        uint32_t length, capacity;
    } cases[] = {{1, 3}, {2, 3}, {3, 5}, {4, 5}, {5, 9}, {8, 9}, {9, 17}, {1000, 1025}};
    // The capacity is the next power of two, at least 2, plus one: 5 goes to 8 and gives 9, 1000
    // goes to 1024 and gives 1025.
    for (const auto& [length, capacity] : cases) {
        PString text;
        text.Allocate(length);
        EXPECT_EQ(text.Capacity(), capacity) << length;
        EXPECT_EQ(text.Length(), length);
    }
}

TEST(PString, CopiesShareUntilOneIsChanged) {
    PString first("Lanthorp");
    PString second(first);
    EXPECT_TRUE(first.SharesBufferWith(second));
    // The append has to leave the shared buffer first, or the other string would change too.
    second.Append(" outpost", 8);
    EXPECT_EQ(first, "Lanthorp");
    EXPECT_EQ(second, "Lanthorp outpost");

    const char* const before = second.Text();  // room for 16 and one owner: the buffer stays
    second.MakeUnique()[0] = 'h';
    EXPECT_EQ(second.Text(), before);
    second.Clear();
    EXPECT_TRUE(second.IsEmpty());
}

TEST(PString, TakesPiecesOfItself) {
    // The source lies in the buffer that is being changed. The length goes through 9, 12, 15, 18
    // and 21; by the capacity rule 9 and 18 need a new buffer, and the old one must last until its
    // piece is copied.
    PString text("portal");
    for (int i = 0; i < 5; i++)
        text.Append(text.Text() + 1, 3);  // with and without room
    EXPECT_EQ(text, "portalortortortortort");
    text.AssignText(text.Text() + 18);
    EXPECT_EQ(text, "ort");
    // The arguments are read while the result is made, so it cannot be written straight over the
    // old text.
    text.Format("%s-%s", text, text.Text() + 1);
    EXPECT_EQ(text, "ort-rt");
    text.AppendString(text);
    EXPECT_EQ(text, "ort-rtort-rt");
}

TEST(PString, HashIsCachedAndForgottenOnChange) {
    PString text("abc");
    EXPECT_EQ(PString().Hash(), 0u);
    // Each step takes the hash times 16 plus the character: 0x61, then 0x672, then 0x6783. Asking
    // here also fills the cache, which the append below must drop.
    EXPECT_EQ(text.Hash(), 0x6783u);
    text.Append("\xFF", 1);
    // 0x67830 minus 1.
    EXPECT_EQ(text.Hash(), 0x6782Fu);  // the character counts as -1
    EXPECT_LT(PString("a name long enough to run over twenty-eight bits").Hash(), 1u << 28);
    EXPECT_EQ(wpstring(u"abc").Hash(), 0x6783u);
}

TEST(PString, CutsTrimsAndReplaces) {
    EXPECT_EQ(PString("abcdef").Mid(2, 100), "cdef");
    EXPECT_TRUE(PString("abcdef").Mid(6, 7).IsEmpty());
    // The second argument is an end position and not a length; as a length, 2 would give "de"
    // here.
    EXPECT_TRUE(PString("abcdef").Mid(3, 2).IsEmpty());
    EXPECT_EQ(PString("abcdef").Mid(0, 0xFFFFFFFF), "abcdef");

    const struct {
        const char *text, *from, *to, *result;
        uint32_t count;
    } replacements[] = {
        {"aaaa", "aa", "b", "bb", 2}, {"a,b,c", ",", "", "abc", 2},  {"ab", "b", "bbb", "abbb", 1},
        {"aaa", "aa", "", "a", 1},    {"none", "x", "y", "none", 0}, {"none", "", "y", "none", 0},
    };
    // Matches are taken from the left without overlap, and inserted text is not searched again, or
    // "b" to "bbb" would never end. An empty search text matches nothing.
    for (const auto& each : replacements) {
        PString text(each.text);
        EXPECT_EQ(text.Replace(each.from, each.to), each.count);
        EXPECT_EQ(text, each.result);
    }

    const struct {
        const char* text;
        bool front, back;
        const char* result;
    } trims[] = {{"  a b ", true, true, "a b"}, {"  a ", true, false, "a "}, {" a  ", false, true, " a"},
                 {"   ", true, true, ""},       {"   ", false, true, ""},    {"", true, true, ""}};
    for (const auto& each : trims) {
        PString text(each.text);
        text.Trim(" ", each.front, each.back);
        EXPECT_EQ(text, each.result);
    }
}

TEST(PString, ComparesByUnsignedUnits) {
    EXPECT_EQ(PString("Abc").CompareCase("abc", true), -1);
    EXPECT_EQ(PString("Abc").CompareCase("abc", false), 0);
    // 0xE9 is above 'z' only as an unsigned value; as a signed char it would be negative and sort
    // first.
    EXPECT_EQ(PString("a\xE9").CompareCase("az", true), 1);
    EXPECT_LT(PString("ab"), PString("abc"));
    EXPECT_GT(wpstring(u"\xE000"), wpstring(u"z"));
}

TEST(PString, LowersLettersAndNotHalvesOfCharacters) {
    PString text("\xC9T\xC9");
    text.ToLower();
    EXPECT_EQ(text, "\xE9t\xE9");
    platform::SetDefaultCodePage(949);
    // The literal is split because a hex escape swallows all hex digits that follow, and A and B
    // are such digits.
    text =
        "A\x81"
        "A\xB0\xA1"
        "B";  // the second A is half of a syllable
    text.ToLower();
    // The setting holds for the whole process, so it is put back before anything can leave the
    // test.
    platform::SetDefaultCodePage(1252);
    EXPECT_EQ(text,
              "a\x81"
              "A\xB0\xA1"
              "b");
}

TEST(PString, ConvertsBetweenWidths) {
    EXPECT_EQ(PString("caf\xE9").ToWide(1252), u"caf\u00E9");
    EXPECT_EQ(wpstring(u"caf\u00E9").ToNarrow(1252), "caf\xE9");
    // One character that the code page lacks changes how the others are written: the e with its
    // accent, kept as one byte above, becomes a hex number too. Code page 50220 puts a question
    // mark instead.
    EXPECT_EQ(wpstring(u"caf\u00E9 \uAC00").ToNarrow(1252), "caf<00e9> <ac00>");
    EXPECT_EQ(wpstring(u"\u65E5\u672C \u0E01").ToNarrow(50220), "\x1B$BF|K\\\x1B(B ?");
    EXPECT_EQ(wpstring(u"x").ToNarrow(4711).Length(), 1u);
    EXPECT_NE(PString("x").ToWide(4711).Find(u"codepage 4711!"), -1) << "the result tells what went wrong";
}

TEST(PString, AppendsNumbersAndFormats) {
    PString text("n=");
    // The smallest int has no positive counterpart in 32 bits, so turning its sign first would
    // overflow.
    text.AppendInt(INT32_MIN);
    text.AppendUInt(4294967295u);
    EXPECT_EQ(text, "n=-21474836484294967295");
    const PString longWord(std::string(1000, 'x').c_str());
    EXPECT_EQ(text.Format("%s!", longWord), 1001u);
    EXPECT_EQ(text.Mid(999, 2000), "x!");
}

TEST(PString, HandlesToOneTextLiveOnManyThreads) {
    const PString shared("a text that all threads copy, hash and change in copies of their own");
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++) {
        threads.emplace_back([&shared] {
            // The threads share one buffer, so the count of its owners and the cached hash are
            // touched from all of them at once. Changes must stay in the copies.
            for (int j = 0; j < 2000; j++) {
                PString copy(shared);
                copy.Hash();
                PString changed(copy);
                changed.AppendInt(j);
                copy = changed;
                PString().Append("", 0);  // all empty texts are one
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(shared.Length(), 68u);
}

TEST(StringHash, IsKnownToTheCompiler) {
    // Seven bits of each character are laid side by side from the top: 0x61 << 25 is 0xC2000000,
    // and 0x62 << 18 and 0x63 << 11 add up to 0xC38B1800 for "abc".
    static_assert(StringHash("a") == 0xC2000000);
    static_assert(StringHash("abc") == 0xC38B1800);
    static_assert(StringHash("") == 0 && StringHash(nullptr) == 0);
    static_assert(StringHash("ID_Graphics_Value_Low") == StringHashW(u"ID_Graphics_Value_Low"));
    EXPECT_EQ(StringHash("\xC1"), StringHash("A"));  // only seven bits count
}

TEST(StringList, KeepsItsOrder) {
    StringList list;
    EXPECT_FALSE(list.InsertAt(1, "x"));
    EXPECT_TRUE(list.InsertAt(0, "b"));
    EXPECT_TRUE(list.InsertAt(0, "a"));
    list.InsertBefore(list.Last(), "ab");
    list.Append("c");
    StringList copy(list);
    // The list is a, ab, b, c. The copy loses ab and then a, while the original must still count
    // four.
    EXPECT_TRUE(copy.Remove(copy.First()->next));
    PString first;
    EXPECT_TRUE(copy.PopFront(first));
    EXPECT_EQ(first, "a");
    EXPECT_EQ(copy.First()->value, "b");
    EXPECT_EQ(copy.Last()->previous->value, "b");
    EXPECT_EQ(list.Count(), 4u);
}

}  // namespace
