// Runs the data maker as people do.

#include "client/data/file/DatFile.h"
#include "tests/platform/Sandbox.h"

namespace {

class DataMakers : public Sandbox {
protected:
    // The exit code.
    static int Run(const std::vector<std::string>& arguments) {
        int code = -1;
        return platform::StartProgram("datamaker", arguments, true, &code) ? code : -1;
    }
    int Make() const { return Run({"make", In("sources"), root}); }

    uint32_t OwnerOf(const std::string& name) const {
        DatFile file;
        DatFileOpenDesc desc;
        desc.name = In(name).c_str();
        desc.flags = DatReadOnly;
        return file.Open(desc) ? file.GetOwnerWord() : 0;
    }
};

TEST_F(DataMakers, MakesAndTakesApart) {
    WriteFile("sources/main/datafile.txt", "type [ 1 ] version [ 3 ] owner [ second.raw ]");
    WriteFile("sources/main/deep/0a000001-first.raw", "one");
    WriteFile("sources/main/0a000002-second.raw", std::string(5000, 'x'));
    WriteFile("sources/other/0a000001-third.RAW", "three");
    ASSERT_EQ(Make(), 0);
    EXPECT_EQ(OwnerOf("main.dat"), 0x0A000002u);
    EXPECT_EQ(Run({"check", In("main.dat")}), 0);
    EXPECT_EQ(Run({"list", In("other.dat")}), 0);
    EXPECT_EQ(Run({"take", In("main.dat"), "0a000002", In("taken")}), 0);
    EXPECT_EQ(Contents("taken"), std::string(5000, 'x'));
    EXPECT_EQ(Run({"take", In("main.dat"), "0a000003", In("taken")}), 1);
    EXPECT_EQ(Run({"check", In("taken")}), 1);
    EXPECT_EQ(Run({"check"}), 2);
}

TEST_F(DataMakers, LeavesTheOldFileWhenASourceIsWrong) {
    WriteFile("sources/main/0a000001-first.raw", "one");
    ASSERT_EQ(Make(), 0);
    const std::string old = Contents("main.dat");
    const struct {
        const char *name, *text;
    } wrong[] = {{"first.raw", ""},
                 {"0a000002-second.raw", ""},
                 {"0a000002-second.unheardof", "x"},
                 {"0a000001-second.raw", "x"},
                 {"0a000002-first.raw", "x"},
                 {"datafile.txt", "colour [ 3 ]"},
                 {"datafile.txt", "owner [ nobody.raw ]"},
                 {"datafile.txt", "owner [ first.raw ] ]"},
                 {"datafile.txt", "type [ 3 ]"},  // filters are no texts
                 {"0a000002-languages.emp", "members [ English [ 1 ] ]"},
                 {"23000001-languages.emp", "base"}};
    for (const auto& [name, text] : wrong) {
        const std::string path = std::string("sources/main/") + name;
        WriteFile(path, text);
        EXPECT_EQ(Make(), 1) << name << ": " << text;
        EXPECT_TRUE(Contents("main.dat") == old) << name << ": " << text;
        ASSERT_TRUE(platform::DeleteFile(In(path)));
    }
}

}  // namespace
