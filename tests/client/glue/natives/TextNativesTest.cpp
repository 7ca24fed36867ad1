// Files and documents of scripts.

#include "tests/client/glue/Scripts.h"
#include "tests/platform/Sandbox.h"

namespace {

using TextFiles = Sandbox;

// The scripts run in order and share two files, so a row may rest on what earlier ones wrote. The
// first row writes three times but makes four lines, because the line feed within a\nb splits it
// and the one at the end of c\n adds no empty line. The second row finds them: 1 * 10 + 4 + 100 =
// 114.
TEST_F(TextFiles, AreWrittenAndReadBack) {
    const std::string path = root + "/log.txt", foreign = root + "/foreign.txt";
    ASSERT_TRUE(platform::WriteWholeFile(foreign, "old\r\nlines"));
    const std::string name = "\"" + path + "\"", other = "\"" + foreign + "\"";
    // The start of several scripts, cut off inside of the call, so that each row can go on with
    // its own file name.
    const std::string read = "RArray lines = new RArray; wpstring first; bool isRead = TextFiles.ReadLines(";
    ExpectAnswers({
        {"TextFiles.WriteLine(" + name + ", \"a\\nb\"); TextFiles.WriteLine(" + name +
             ", \"\"); return TextFiles.WriteLine(" + name + ", \"c\\n\") as int;",
         1},
        {read + name +
             ", ref lines); first = lines.At(1) as wpstring; return isRead as int * 10 + lines.Count() + (first == "
             "\"b\") as int * 100;",
         114},
        {"return TextFiles.Close(" + name + ") as int;", 0},
        {"return TextFiles.WriteLine(" + other + ", \"new\") as int;", 0},
        {"TextFiles.Open(" + other + ", true, false); return TextFiles.WriteLine(" + other + ", \"new\") as int;", 0},
        {read + other + ", ref lines); return isRead as int * 10 + lines.Count();", 12},
        {read + "\"" + root + "/none.txt\", ref lines); return isRead as int * 10 + lines.Count();", 0},
        {"return TextFiles.WriteStampedLine(" + name + ", \"d\") as int + (TextFiles.Close(" + name + ") as int);", 2},
    });
    std::string bytes;
    ASSERT_TRUE(platform::ReadWholeFile(path, bytes));
    // The length has to be given, since the text holds zero bytes and would end at the first one.
    // It covers the mark FF FE and then two bytes for each character, with a line feed written as
    // \r\n: 2 + 2 + 4 + 2 + 4 + 4 + 2 + 4 = 24.
    EXPECT_TRUE(
        bytes.starts_with(std::string("\xFF\xFE"
                                      "a\0\r\0\n\0b\0\r\0\n\0\r\0\n\0c\0\r\0\n\0<\0",
                                      24)));
    // The stamp in front changes with each run, so only its closing bracket and what follows are
    // compared.
    EXPECT_TRUE(bytes.ends_with(std::string(">\0 \0 \0d\0\r\0\n\0", 12)));
    ASSERT_TRUE(platform::ReadWholeFile(foreign, bytes));
    // The refused writes and the Open above must leave the foreign file as it was, byte for byte.
    EXPECT_EQ(bytes, "old\r\nlines");
}

// The rows show that values convert when read and that a node refuses to become its own
// descendant. A node set to the text 12 gives the number 12, so 100 + 12 = 112. In the third row
// the child stays of kind 0 after it was told to append its own root, and appending null does
// nothing.
TEST(Documents, AreBuiltAndReadByScripts) {
    ExpectAnswers({
        {"PFileNode root = new PFileNode; PFileNode door = root.AddChild(); door.SetString(\"12\"); int value; "
         "bool isRead = door.GetInt(ref value); return isRead as int * 100 + value;",
         112},
        {"PFileNode root = new PFileNode; PFileNode door = root.AddChild(); root.SetString(\"a\"); door.SetInt(5); "
         "int value; bool isRead = root.GetChildInt(ref value); "
         "return isRead as int * 10 + value + (root.GetChild(1) == null) as int * 100 + root.GetKind() * 1000;",
         1115},
        {"PFileNode root = new PFileNode; PFileNode child = root.AddChild(); child.AppendChild(root); "
         "root.AppendChild(null); return child.GetKind();",
         0},
        {"PFileNode root = new PFileNode; root.SetString(\"door\"); root.AddChild().SetString(\"oak\"); "
         "PFileNode all = new PFileNode; all.AppendChild(root); wpstring text; PFileParser parser = new PFileParser; "
         "parser.WriteToString(all, ref text); return (text.Find(\"door [ oak ]\") >= 0) as int;",
         1},
    });
}

}  // namespace
