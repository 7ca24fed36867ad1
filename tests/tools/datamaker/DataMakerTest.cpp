// Runs the data maker as people do.

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/names/DataIDNameDirectory.h"
#include "client/data/names/PerfMonitorTable.h"
#include "client/data/names/TabooTable.h"
#include "tests/platform/Sandbox.h"

namespace {

// Runs the datamaker program as a child process on source trees written into the sandbox, and
// judges it by its exit code and the dat files it leaves in the root. Make turns each folder under
// sources into a dat file of the same name, and Run also passes the check, list and take commands.
// The last test reads the result back through the client's own classes, which shows that names,
// ids and tables from the texts arrive where the client looks for them.
class DataMakers : public Sandbox {
protected:
    // The exit code.
    static int Run(const std::vector<std::string>& arguments) {
        // -1 means that the program did not start, so it cannot be mistaken for the 0, 1 or 2 the
        // tests expect.
        int code = -1;
        return platform::StartProgram("datamaker", arguments, true, &code) ? code : -1;
    }
    int Make() const { return Run({"make", In("sources"), root}); }

    // Gives 0 when the file cannot be opened, which no test expects as an owner.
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
    // This folder has no datafile.txt and still has to give an other.dat. Capitals in the ending
    // must not make it an unknown kind, which would fail the whole run.
    WriteFile("sources/other/0a000003-third.RAW", "three");
    ASSERT_EQ(Make(), 0);
    // The owner is given by name; the id comes from the number before the dash in
    // 0a000002-second.raw.
    EXPECT_EQ(OwnerOf("main.dat"), 0x0A000002u);
    EXPECT_EQ(Run({"check", In("main.dat")}), 0);
    EXPECT_EQ(Run({"list", In("other.dat")}), 0);
    EXPECT_EQ(Run({"take", In("main.dat"), "0a000002", In("taken")}), 0);
    EXPECT_EQ(Contents("taken"), std::string(5000, 'x'));
    // That id went into other.dat, so main.dat does not have it.
    EXPECT_EQ(Run({"take", In("main.dat"), "0a000003", In("taken")}), 1);
    // The taken file is 5000 times x and no dat file. Such failures give 1, while a missing
    // argument gives 2.
    EXPECT_EQ(Run({"check", In("taken")}), 1);
    EXPECT_EQ(Run({"check"}), 2);
}

TEST_F(DataMakers, LeavesTheOldFileWhenASourceIsWrong) {
    WriteFile("sources/main/0a000001-first.raw", "one");
    ASSERT_EQ(Make(), 0);
    const std::string old = Contents("main.dat");
    // Each case adds one file beside the good first.raw. Some clash with it by name or by id,
    // others have an unknown ending or a text that cannot be used.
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
        // Compared inside EXPECT_TRUE, so that a failure prints the case and not the bytes of two
        // files.
        EXPECT_TRUE(Contents("main.dat") == old) << name << ": " << text;
        // A file left behind would make the next cases fail for the wrong reason, so the test
        // stops here.
        ASSERT_TRUE(platform::DeleteFile(In(path)));
    }
}

// From texts to what the game finds by name.
TEST_F(DataMakers, MakesNamesAndTables) {
    SetVariable("PROJECT_DAT", root);
    WriteFile("sources/main/datafile.txt", "type [ 1 ] version [ 3 ] owner [ root.imp ]");
    WriteFile("sources/main/root.imp", "ids [ 0x40000001 [ groups.imp ] 0x40000002 [ tables.imp ] ]");
    WriteFile("sources/main/groups.imp", "ids [ 0x4000004B [ counters.emp ] ]");
    WriteFile("sources/main/tables.imp", "ids [ 0x40000005 [ words.taboo ] ]");
    WriteFile("sources/main/words.taboo", "7 [ \"*RÜPEL*\" ]");
    WriteFile("sources/main/things.emp", "ENUMS [ Frames Losses ]");
    // Builds on things.emp, so game.prf can use both Frames and Gains.
    WriteFile("sources/main/counters.emp", "BASE_EMP [ things.emp ] ENUMS [ Gains ]");
    WriteFile("sources/main/game.prf",
              "SEQUENTIAL ENUMS [ Seen [ DATA [ Frames \"Pictures\" ] ] Got [ DATA [ Gains ] ] ]");
    ASSERT_EQ(Make(), 0);
    const std::string numbered = Contents("sources/main/things.emp"), names = Contents("sources/names.txt");
    EXPECT_NE(numbered.find("QUILLON GENERATED MAPPINGS"), numbered.npos);
    // The first run writes into the sources: numbers into things.emp and ids into names.txt. A
    // second run must find nothing to change there.
    ASSERT_EQ(Make(), 0);
    EXPECT_EQ(Contents("sources/main/things.emp"), numbered);
    EXPECT_EQ(Contents("sources/names.txt"), names);

    {
        // The inner block closes the database before the maker runs again on the same main.dat.
        ClientDatabase database;
        ASSERT_TRUE(database.OpenDatFiles("main.dat", true));
        const auto directory = FetchData<DataIDNameDirectory>(0x0E000003);
        ASSERT_TRUE(directory);
        const auto counters = FetchData<PerfMonitorTable>(directory->names.FindDataID("game.prf"));
        ASSERT_TRUE(counters && counters->counters.size() == 2);
        EXPECT_EQ(counters->counters[0].id, 0x80000001u);
        EXPECT_EQ(counters->counters[0].help, "Pictures");
        EXPECT_EQ(counters->counters[1].id, 0x81000001u);
        EXPECT_EQ(counters->counters[1].kind, 1u);
        const auto words = TabooTable::Fetch();
        wpstring found;
        ASSERT_TRUE(words);
        // The pattern is in capitals with a star at both ends, and still has to match a word in
        // mixed case at the end of a sentence.
        EXPECT_EQ(words->FindTabooWord(u"Ein Rüpel", 7, TabooTable::Part::Everything, found), TabooResult::Refused);

        DIDNameService service;
        ASSERT_TRUE(service.Read(In("READONLY_DIDName.dat").c_str()));
        EXPECT_EQ(FindDataIDByName("counters.emp"), directory->names.FindDataID("counters.emp"));
    }
    // Neither emp file has the name Nothing, so the table cannot be made.
    WriteFile("sources/main/game.prf", "ENUMS [ Seen [ DATA [ Nothing ] ] ]");
    EXPECT_EQ(Make(), 1);
}

}  // namespace
