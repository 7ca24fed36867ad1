/*
 * Checks reading and writing of INI files, both through an IniFile held in memory and through
 * functions that handle a single value of a file at once. Lookups ignore case, and writing must
 * leave lines it does not concern untouched. The last test lets several processes change one file
 * at the same time.
 */
#include <thread>

#include "platform/Error.h"
#include "platform/IniFile.h"
#include "tests/platform/Sandbox.h"

using namespace platform;

namespace {

class IniFileTest : public Sandbox {};

TEST_F(IniFileTest, ReadsWhatPeopleWrite) {
    IniFile file;
    // Of equal keys the first counts, so Width stays 1024 wide. The same goes for sections: Hidden
    // stands in a second [display] and is not found, though Sections lists both. One pair of
    // quotes is taken off and protects the blanks inside.
    file.Parse(
        "\xEF\xBB\xBF[Display]\r\n"
        "  Width =  1024 wide \r\n"
        "Title=\" Tovar = 2 \"\r\n"
        "; Height=1\r\n"
        "Quote='it's'\r\n"
        "Empty=\r\n"
        "width=7\r\n"
        "no entry\r\n"
        "=nothing\r\n"
        "[ Sound ] trailing\r\n"
        "Volume=-12\r\n"
        "[display]\r\n"
        "Hidden=1");
    const struct {
        const char *section, *key, *value;
    } cases[] = {
        {"display", "WIDTH", "1024 wide"}, {"Display", "title", " Tovar = 2 "}, {"Display", "Quote", "it's"},
        {"Display", "Empty", ""},          {"Display", "Height", "missing"},    {"Display", "Hidden", "missing"},
        {"Display", "", "missing"},        {"Sound", "Volume", "-12"},          {"None", "Volume", "missing"},
    };
    for (const auto& [section, key, value] : cases)
        EXPECT_EQ(file.Get(section, key, "missing"), value) << key;
    EXPECT_EQ(file.GetInt("Display", "Width", -1), 1024);
    // The default is for missing keys only; a value that is no number gives 0.
    EXPECT_EQ(file.GetInt("Display", "Title", -1), 0);
    EXPECT_EQ(file.GetInt("Sound", "Volume", -1), -12);
    EXPECT_EQ(file.GetInt("Sound", "Pitch", -1), -1);
    EXPECT_EQ(file.Keys("Sound"), std::vector<std::string>{"Volume"});
    EXPECT_EQ(file.Sections(), (std::vector<std::string>{"Display", "Sound", "display"}));
}

TEST_F(IniFileTest, WritingKeepsEveryOtherLine) {
    WriteFile("game.ini", "; mine\r\n[One]\r\nA = 1 ; once\r\n\r\n[Two]\r\nB=2");
    EXPECT_TRUE(WriteIniValue(In("game.ini"), "one", "a", "5"));
    EXPECT_TRUE(WriteIniValue(In("game.ini"), "One", "New", " kept blank"));
    // Line breaks in a value turn into spaces. Otherwise this one would open a section and add an
    // entry of its own.
    EXPECT_TRUE(WriteIniValue(In("game.ini"), "Three", "C", "3\n[One]\nA=6"));
    // The blanks around the equals sign stay, but the old value goes up to the end of its line,
    // with "; once". New lands before the blank line that closes its section, and B=2 gets the
    // line end it lacked.
    EXPECT_EQ(Contents("game.ini"),
              "; mine\r\n[One]\r\nA = 5\r\nNew=\" kept blank\"\r\n\r\n[Two]\r\nB=2\r\n[Three]\r\nC=3 [One] A=6\r\n");
    EXPECT_EQ(ReadIniValue(In("GAME.INI"), "One", "New"), " kept blank");
    EXPECT_EQ(ReadIniValue(In("game.ini"), "One", "New", "", 5), " kept");
    EXPECT_EQ(ReadIniValue(In("none.ini"), "One", "New", "missing"), "missing");
    EXPECT_EQ(ReadIniInt(In("none.ini"), "One", "A", -1), -1);

    IniFile file;
    EXPECT_FALSE(file.Load(root));
    ASSERT_TRUE(file.Load(In("game.ini")));
    // Reading strips one pair of quotes, so Set has to add a pair wherever the value's own quotes
    // or outer blanks would be lost.
    for (const char* value : {"\"said\"", "'", "''", " '5' ", "a \"b\""}) {
        file.Set("One", "A", value);
        EXPECT_EQ(file.Get("One", "A"), value);
    }
    file.Remove("TWO", "b");
    ASSERT_TRUE(file.Save(In("copy.ini")));
    EXPECT_EQ(Contents("copy.ini").find("B="), std::string::npos);
    EXPECT_FALSE(WriteIniValue(In("none/game.ini"), "One", "A", "1"));
    EXPECT_EQ(LastError(), Error::PathNotFound);
}

TEST_F(IniFileTest, ProgramsThatWriteAtOnceLoseNothing) {
    WriteFile("game.ini", "");
    std::filesystem::create_directory(In("elsewhere"));
    std::filesystem::create_symlink(In("game.ini"), In("elsewhere/link.ini"));
    int exitCodes[3] = {-1, -1, -1};
    {
        // Three names for one file, by another spelling and by a link, so a lock tied to the
        // written name would not keep the writers apart. Each thread fills its own slot, and the
        // end of the block joins them before the codes are read.
        const std::jthread writers[] = {
            std::jthread([&] {
                exitCodes[0] = RunPeer({"write-ini", In("game.ini"), "a"});
            }),
            std::jthread([&] {
                exitCodes[1] = RunPeer({"write-ini", In("GAME.ini"), "b"});
            }),
            std::jthread([&] {
                exitCodes[2] = RunPeer({"write-ini", In("elsewhere/link.ini"), "c"});
            }),
        };
    }
    for (const int exitCode : exitCodes)
        EXPECT_EQ(exitCode, 0);
    IniFile file;
    ASSERT_TRUE(file.Load(In("game.ini")));
    // A writer that saved a copy read before another's change would drop keys and leave fewer than
    // 60.
    EXPECT_EQ(file.Keys("Shared").size(), 60u);
}

}  // namespace
