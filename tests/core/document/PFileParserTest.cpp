/*
 * Checks PFileParser from text to tree and back, first on strings and then on files in a sandbox
 * folder. Shape flattens a tree with its comments into one line, so a table row can state a whole
 * result. The string tests cover lists, comments, messages and the writer's layout. The file tests
 * share a parser and a root through their fixture and cover includes, retries on a busy file, and
 * files kept open for rewriting.
 */
#include <gtest/gtest.h>

#include "core/Services.h"
#include "core/document/PFileParser.h"
#include "tests/core/FakeTime.h"
#include "tests/platform/Sandbox.h"

namespace {

// "value{comment}(children)", so that one text shows a whole tree.
std::string Shape(PFileNode& node) {
    PString comment = node.Comment();
    comment.Replace("\n", "|");
    std::string shape = node.GetString().Text();
    if (!comment.IsEmpty()) shape += std::string("{") + comment.Text() + "}";
    if (node.ChildCount() == 0) return shape;
    shape += "(";
    for (const auto& child : node.Children())
        shape += (child == node.Children()[0] ? "" : " ") + Shape(*child);
    return shape + ")";
}

// The root's value is only the source's name.
std::string ShapeOfDocument(PFileNode& root) {
    return Shape(root).substr(std::string_view("-string-").size());
}

// Both bracket styles mean the same, commas only separate, and a quote starts a new value even in
// the middle of a word. A list with no value before it, or after a value that already has one,
// belongs to a new node with an empty value. An unknown directive such as !other is kept as a
// plain value.
TEST(PFileParser, ReadsValuesAndLists) {
    const struct {
        const char *text, *shape;
    } cases[] = {
        {"", ""},
        {"a b c", "(a b c)"},
        {"a (b c)", "(a(b c))"},
        {"a, b", "(a b)"},
        {"\"x y\" z\"w\"", "(x y z w)"},
        {"( a )", "((a))"},
        {"a [ {b} ] (c)", "(a((b)) (c))"},
        {"say \"a \\\"word\\\", a\\\\b\" a\\ b", "(say a \"word\", a\\b a b)"},
        {"a !other [ b ] c", "(a !other(b) c)"},
    };
    for (const auto& [text, shape] : cases) {
        PFileNode root;
        EXPECT_TRUE(PFileParser().ParseString(root, text)) << text;
        EXPECT_EQ(ShapeOfDocument(root), shape) << text;
        EXPECT_EQ(root.Diagnostics()->errors, 0u) << text;
    }
}

// A comment goes to the next value, except that a blank line hands what stands at the top to the
// document. Before an opening bracket it belongs to the value that owns the list. Before a closing
// bracket it goes to the last child, or to the owner if the list is empty. At the end of the text
// it goes to the last node, here "a", or to the document if there is none.
TEST(PFileParser, GivesCommentsToTheirNodes) {
    const struct {
        const char *text, *shape;
    } cases[] = {
        {"# one\n#two\n\n# three\na", "{ one|two|}(a{ three|})"},
        {"#of a\na", "(a{of a|})"},
        {"\n#alone", "{alone|}"},
        {"a #of b\n b", "(a b{of b|})"},
        {"a #of a\n [ b ]", "(a{of a|}(b))"},
        {"a [ b\n#more of b\n\n#and more\n] c", "(a(b{more of b|and more|}) c)"},
        {"a [\n#nobody's but a's\n]\n#last", "(a{nobody's but a's|last|})"},
    };
    for (const auto& [text, shape] : cases) {
        PFileNode root;
        EXPECT_TRUE(PFileParser().ParseString(root, text)) << text;
        EXPECT_EQ(ShapeOfDocument(root), shape) << text;
    }
}

// A failed read keeps the nodes it had made, which is why the failing rows have a shape as well.
// An unterminated string ends with its line, and that and a trailing backslash are reported
// without failing the read. !error stops the read before b, whereas !warning lets it go on and
// even passes its own comment on to b.
TEST(PFileParser, TellsWhatIsWrongAndWhere) {
    // 3000 nested lists must end in a message and not in an exhausted stack. Their shape is not
    // compared.
    const std::string deep = std::string(3000, '[') + std::string(3000, ']');
    const struct {
        const char* text;
        bool isRead;
        const char *message, *shape;
    } cases[] = {
        {"a\nb ( c ]", false, "-string-(2): mismatched paren", "(a b(c))"},
        {"a\nb [ c", false, "-string-(2): mismatched paren", "(a b(c))"},
        {"a )", false, "-string-(1): unexpected close brace", "(a)"},
        {"a \"b c\nd", true, "-string-(1): unterminated string", "(a b c d)"},
        {"a b\\", true, "-string-(1): unexpected EOF after '\\'", "(a b)"},
        {"a !error [ \"do not use\" ] b", false, "-string-(1): do not use", "(a)"},
        {"a\n#kept\n!warning [ old ] b", true, "-string-(3): warning: old", "(a b{kept|})"},
        {"!include [ nowhere.txt ]", false, "-string-(1): Couldn't find !include file 'nowhere.txt'", ""},
        {deep.c_str(), false, "-string-(1): too many brackets within brackets", nullptr},
    };
    for (const auto& [text, isRead, message, shape] : cases) {
        PFileNode root;
        EXPECT_EQ(PFileParser().ParseString(root, text), isRead) << text;
        ASSERT_FALSE(root.Diagnostics()->messages.empty()) << text;
        EXPECT_EQ(root.Diagnostics()->messages[0], message);
        if (shape) {
            EXPECT_EQ(ShapeOfDocument(root), shape) << text;
        }
    }
    PFileNode root;
    // The length is given because a plain C string would end at the zero byte, and it is this byte
    // that must make the read fail.
    EXPECT_FALSE(PFileParser().ParseString(root, std::string_view("a\0b", 3)));
}

// Nodes at the top are separated by blank lines, and short lists stay on one line. A list is
// broken up if it is too long, nested too deep or has a comment inside, and a broken one gets
// blank lines around it among its siblings. \!include keeps its backslash, as it would otherwise
// be read as a directive, while !other does not need one.
TEST(PFileParser, WritesWhatItReadsAgain) {
    const std::string word(30, 'w');
    // On one line this node would take 98 characters, which is enough for the writer to give each
    // child its own line.
    const std::string longNode = "a [ " + word + " " + word + " " + word + " ]";
    const struct {
        std::string text, written;
    } cases[] = {
        {"a b(c d)", "\na\n\nb [ c d ]\n"},
        {"\"\" \"x y\" \"a\\\"b\" \\!include \\!other", "\n\"\"\n\n\"x y\"\n\na\\\"b\n\n\\!include\n\n!other\n"},
        {"#doc\n\n#of a\na\n#of b\nb", "\n#doc\n\n#of a\na\n\n#of b\nb\n"},
        {longNode + " b", "\na\n[\n  " + word + "\n  " + word + "\n  " + word + "\n]\n\nb\n"},
        {"a [ b [ c [ d ] ] e f ]", "\na\n[\n  b [ c [ d ] ]\n  e\n  f\n]\n"},
        {"a [ b #of b\n [ c ] d ]", "\na\n[\n\n  #of b\n  b [ c ]\n  d\n]\n"},
        {"r [ x " + longNode + " y ]",
         "\nr\n[\n  x\n\n  a\n  [\n    " + word + "\n    " + word + "\n    " + word + "\n  ]\n\n  y\n]\n"},
    };
    for (const auto& [text, written] : cases) {
        const PFileParser parser;
        PFileNode root, again;
        PString out;
        ASSERT_TRUE(PFileParser().ParseString(root, text.c_str()));
        parser.WriteToString(root, out);
        EXPECT_EQ(out, written.c_str());
        // The layout may differ from the first text, but reading it again must give the same
        // values and comments.
        ASSERT_TRUE(PFileParser().ParseString(again, out));
        EXPECT_EQ(Shape(again), Shape(root));
    }
}

class PFileParserFiles : public Sandbox {
protected:
    PString Path(const std::string& name) const { return PString(In(name)); }

    PFileParser parser;
    PFileNode root;
};

TEST_F(PFileParserFiles, IncludesStandInPlaceOfTheirDirective) {
    WriteFile("main.txt", "first\n#here\n!include [ part.txt known.txt ]\nlast");
    WriteFile("shared/part.txt", "#about parts\r\n\r\n#p\r\np [ \"a\\\r\nb\" ]\r\nq");
    WriteFile("elsewhere/k.txt", "k");
    struct : Services {
        PString FindSourceFile(const PString& name) const override { return name == "known.txt" ? path : PString(); }
        PString path;
    } services;
    services.path = Path("elsewhere/k.txt");
    // The installed pointer refers to a local object, so it has to be taken back before the test
    // ends. That is why the parse in between uses EXPECT, which does not return early.
    Services::Install(&services);
    parser.AddIncludeFolder(Path("shared"));
    EXPECT_TRUE(parser.ParseFile(root, Path("main.txt")));
    Services::Install(nullptr);

    // part.txt is found through the include folder and known.txt through the service. The comment
    // above the directive joins those at the top of part.txt on the first included node.
    EXPECT_EQ(Shape(root), In("main.txt") + "(first p{here|about parts|p|}(a\nb) q k last)");
    EXPECT_EQ(root.GetChild(1)->Line(), 4u);
    EXPECT_EQ(root.GetChild(4)->Line(), 4u);
    root.GetChild(2)->ReportError("no %s", "such thing");
    EXPECT_EQ(root.Diagnostics()->messages.back(), (In("shared/part.txt") + "(6): no such thing").c_str());

    // The directive now stays in the tree as a node with the two names as children, and is written
    // back without a backslash.
    parser.SetFollowIncludes(false);
    ASSERT_TRUE(parser.ParseFile(root, Path("main.txt")));
    PString written;
    parser.WriteToString(root, written);
    EXPECT_NE(written.Find("\n!include [ part.txt known.txt ]"), -1);
}

TEST_F(PFileParserFiles, ARingOfIncludesEnds) {
    WriteFile("a.txt", "a !include [ b.txt ]");
    WriteFile("b.txt", "b\n!include [ a.txt ]");
    EXPECT_FALSE(parser.ParseFile(root, Path("a.txt")));
    // The error is placed at the directive in b.txt that leads back to a.txt, and each file's own
    // nodes are read just once.
    EXPECT_EQ(root.Diagnostics()->messages[0], (In("b.txt") + "(2): Failed to parse include: " + In("a.txt")).c_str());
    EXPECT_EQ(Shape(root), In("a.txt") + "(a b)");
}

TEST_F(PFileParserFiles, AFailedSaveKeepsTheOldFile) {
    WriteFile("old.txt", "old");
    root.AddStringChild("new");
    const FakeTime time;
    const uint32_t start = platform::Ticks();
    parser.SetRetries(3, 0.5);
    EXPECT_FALSE(parser.WriteFile(root, Path("nowhere/new.txt")));
    // A missing folder does not appear by waiting, so this fails without a retry.
    EXPECT_EQ(platform::Ticks(), start) << "there is nothing to wait for";

    platform::File other;
    ASSERT_TRUE(other.Open(In("old.txt")));
    EXPECT_FALSE(parser.WriteFile(root, Path("old.txt")));
    // Three tries have two waits of 0.5 seconds between them, so the clock moves by 1000
    // milliseconds.
    EXPECT_EQ(platform::Ticks(), start + 1000);
    EXPECT_EQ(Contents("old.txt"), "old");
    other.Close();
    EXPECT_TRUE(parser.WriteFile(root, Path("old.txt")));
    EXPECT_EQ(Contents("old.txt"), "\nnew\n");
}

TEST_F(PFileParserFiles, AKeptFileIsRewrittenInPlace) {
    WriteFile("names.txt", "a [ long enough to be cut ]");
    PFileParser other;
    PFileNode unread;
    EXPECT_FALSE(parser.Rewrite(root));
    // With true the file stays open after the read, which keeps other parsers from reading or
    // writing it until Rewrite lets go.
    ASSERT_TRUE(parser.ParseFile(root, Path("names.txt"), true));
    EXPECT_FALSE(other.ParseFile(unread, Path("names.txt")));
    EXPECT_FALSE(other.WriteFile(unread, Path("names.txt")));
    root.RemoveChild(0);
    root.AddStringChild("b");
    EXPECT_TRUE(parser.Rewrite(root));
    // The new text is shorter than the old, so the rest of the old text has to be cut off.
    EXPECT_EQ(Contents("names.txt"), "\nb\n");
    EXPECT_TRUE(other.ParseFile(unread, Path("names.txt")));
    // The first Rewrite gave the file up, so there is nothing left to rewrite.
    EXPECT_FALSE(parser.Rewrite(root));

    ASSERT_TRUE(parser.ParseFile(root, Path("names.txt"), true));
    root.AddStringChild("more than the disk has room for");
    // When the new text does not fit, the old contents must still be there afterwards.
    EXPECT_FALSE(OnFullDisk(8, [&] { return parser.Rewrite(root); }));
    EXPECT_EQ(Contents("names.txt"), "\nb\n");
}

}  // namespace
