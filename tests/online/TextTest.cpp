/*
 * Tests the string class in both widths and the free functions that take texts apart. Strings
 * share their characters until one of them changes, so several tests compare addresses to tell
 * sharing and changes in place from copying. The rest feeds in values at the edges: empty and null
 * texts, sizes next to a power of two, unknown code pages and lists that end early.
 */
#include <gtest/gtest.h>

#include "online/PSString.h"
#include "online/TextTools.h"

using namespace online;

namespace {

TEST(PSStringTest, CopiesShareUntilOneChanges) {
    PSString text("patch");
    PSString copy = text;
    EXPECT_EQ(copy.CString(), text.CString());
    // The characters are shared at this point, so the change must first give copy its own.
    copy.Append("er");
    EXPECT_EQ(text, "patch");
    EXPECT_EQ(copy, "patcher");

    // Alone with its characters a text changes them in place, also by parts of itself.
    const char* place = copy.CString();
    // The appended view lies in the very buffer that is being changed.
    copy.Append(copy.GetView().substr(0, 5));
    EXPECT_EQ(copy, "patcherpatch");
    // Source and target overlap: the seven characters from position 5 move to the front.
    copy.Assign(copy.GetView().substr(5));
    EXPECT_EQ(copy, "erpatch");
    EXPECT_EQ(copy.CString(), place);
    copy.Append(copy);
    // Grows from 14 to 28 characters. With the final zero that no longer fits into 16, so a larger
    // buffer is needed while the source is still the old one.
    copy.Append(copy);
    EXPECT_EQ(copy, "erpatcherpatcherpatcherpatch");
}

TEST(PSStringTest, EmptyTextsAreOneText) {
    const PSString empty;
    const PSString others[] = {PSString(""), PSString(static_cast<const char*>(nullptr)),
                               PSString("x").Substring(1, 5)};
    for (const PSString& other : others)
        EXPECT_EQ(other.CString(), empty.CString());
    // Four texts use this buffer, yet its count stays 1: the common empty text is not counted.
    EXPECT_EQ(empty.GetBuffer().owners.Owners(), 1) << "all threads would write to that count";
    EXPECT_EQ(empty.GetBuffer().length, 1);
}

TEST(PSStringTest, CapacityIsAPowerOfTwo) {
    // The final zero needs room too: 15 + 1 just fits 16, while 16 + 1 takes 32. Less than 16 is
    // not handed out.
    for (const auto& [wanted, capacity] : {std::pair(0u, 16u), {15u, 16u}, {16u, 32u}, {100u, 128u}}) {
        PSString text;
        ASSERT_NE(text.Reserve(wanted), nullptr);
        EXPECT_EQ(text.GetBuffer().capacity, capacity) << wanted;
        EXPECT_EQ(text.Length(), wanted);
    }
    PSString text("kept");
    // A size that cannot be had gives null and loses the old text, so a caller must not count on
    // it afterwards.
    EXPECT_EQ(text.Reserve(size_t{1} << 40), nullptr);
    EXPECT_TRUE(text.IsEmpty());
}

TEST(PSStringTest, HashesDecideOnlyWhenBothAreKnown) {
    // The bytes count with their signs.
    for (const auto& [text, hash] : {std::pair("", 0), {"a", 0x61}, {"abc", 0x6783}, {"\xE9", 0x0FFFFF19}}) {
        // The values fit a hash that shifts by four bits per character: 0x61 * 16 + 0x62 = 0x672,
        // and 0x672 * 16 + 0x63 = 0x6783. The byte E9 counts as -23, or 0xFFFFFFE9, whose top four
        // bits are folded into the lower ones and cleared.
        EXPECT_EQ(HashOf(PSString(text)), hash) << text;
    }
    const PSString known("abc"), unknown("abc"), other("abd");
    HashOf(known);
    // Only one hash is known here, so the characters must be compared; a missing hash must not
    // pass for a difference.
    EXPECT_EQ(known, unknown);
    HashOf(other);
    EXPECT_FALSE(known == other);
}

TEST(PSStringTest, FormatsBothWidths) {
    PSString text = PSString::Format("%s:%d", PSString("host"), 80);
    text.AppendFormat("/%ls", PSWideString(u"path"));
    // The largest 32-bit value, which would come out as -1 if taken as signed.
    text.AppendNumber(4294967295);
    EXPECT_EQ(text, "host:80/path4294967295");
    EXPECT_EQ(PSWideString::Format(u"http://%ls:%d/%hs", PSWideString(u"host"), 80, "x"), u"http://host:80/x");
}

TEST(PSStringTest, ReplacesAndTrims) {
    PSString text("aXbXXc");
    const char* place = text.CString();
    EXPECT_EQ(text.ReplaceAll("Y", "-"), 0u);
    EXPECT_EQ(text.ReplaceAll("", "-"), 0u);
    // Without a match, or with an empty pattern, the text is not even moved.
    EXPECT_EQ(text.CString(), place);
    // The replacement contains the pattern, so the search has to go on behind what was inserted or
    // it would not end.
    EXPECT_EQ(text.ReplaceAll("X", "<X>"), 3u);
    EXPECT_EQ(text, "a<X>b<X><X>c");

    PSWideString padded(u" \t name \n");
    padded.Trim(true, false, u" \t\n");
    EXPECT_EQ(padded, u"name \n");
    padded.Trim(false, true, u" \t\n");
    EXPECT_EQ(padded, u"name");
    // All the characters are in the set, so trimming from both ends must stop once nothing is
    // left.
    padded.Trim(true, true, u"aemn");
    EXPECT_TRUE(padded.IsEmpty());
    EXPECT_EQ(PSString("0123").Substring(1, 2), "12");
    EXPECT_EQ(PSString("0123").Substring(2, 9), "23");
}

TEST(PSStringTest, ConvertsByCodePage) {
    const PSWideString wide(u"caf\u00E9 \u4E2D");
    // The default code page has a single byte for the accented letter and puts "?" for what it
    // lacks; 65001 is UTF-8. With an unknown page, characters beyond ASCII are written as
    // hexadecimal numbers.
    EXPECT_EQ(FromWide(wide), "caf\xE9 ?");
    EXPECT_EQ(FromWide(wide, 65001), "caf\xC3\xA9 \xE4\xB8\xAD");
    constexpr unsigned UnknownPage = 12345;
    EXPECT_EQ(FromWide(wide, UnknownPage), "caf<00e9> <4e2d>");
    EXPECT_EQ(ToWide("caf\xE9"), u"caf\u00E9");
    EXPECT_TRUE(FromWide(u"").IsEmpty());
}

TEST(TextToolsTest, PathsHaveParts) {
    const struct {
        const char *path, *file, *folder, *stem;
    } cases[] = {
        {"C:\\game\\client.exe", "client.exe", "C:\\game\\", "C:\\game\\client"},
        {"/opt/game-1.2/client", "client", "/opt/game-1.2/", "/opt/game-1.2/client"},
        {"log.old.txt", "log.old.txt", "", "log.old"},
        {"folder/", "", "folder/", "folder/"},
        {"c:client.exe", "client.exe", "c:", "c:client"},
        {"10:30.txt", "10:30.txt", "", "10:30"},
    };
    for (const auto& [path, file, folder, stem] : cases) {
        EXPECT_EQ(FileNamePart(std::string_view(path)), file);
        EXPECT_EQ(DirectoryPart(std::string_view(path)), folder);
        // The folder keeps its separator, so folder and file together give the path again. A dot
        // counts as an extension only in the last part, not in "game-1.2", and a colon ends a
        // drive only after a single letter, not in "10:30".
        EXPECT_EQ(StripExtension(path), stem);
    }
}

TEST(TextToolsTest, SplitsLists) {
    PSStringArray pieces;
    SplitAtChar("a,,b,", ',', pieces);
    // The length is given because the text contains zeros. An empty entry ends the list, so "rest"
    // is not read. Pieces are added to those already there: 4 + 2 + 1 = 7 in the end.
    SplitNulList(std::string_view("one\0two\0\0rest", 13), pieces);
    // The last entry needs no zero if the view ends there.
    SplitNulList(std::string_view("cut", 3), pieces);
    const char* expected[] = {"a", "", "b", "", "one", "two", "cut"};
    ASSERT_EQ(pieces.Count(), std::size(expected));
    for (uint32_t i = 0; i < pieces.Count(); i++)
        EXPECT_EQ(pieces[i], expected[i]);
}

TEST(TextToolsTest, HexGoesBothWays) {
    // White space between digits is skipped, and reading stops at the first other character. A
    // single digit left over, as in "123", gives no byte.
    const SmartBuffer bytes = HexToBuffer("00 ff\n7A\tb5 zz");
    EXPECT_EQ(HexText(bytes), "00FF7AB5");
    EXPECT_EQ(HexToBuffer("123").Size(), 1u);
    EXPECT_EQ(HexToBuffer("").Size(), 0u);
}

}  // namespace
