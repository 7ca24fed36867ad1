// Names of data objects: their table, their file, and where their sources lie.

#include "client/data/names/DIDNameService.h"
#include "client/data/names/DataIDNameDirectory.h"
#include "tests/platform/Sandbox.h"

namespace {

using namespace std::chrono_literals;

constexpr uint32_t Emp = data_type::EnumMapper, Imp = data_type::DIDMapper;

// The result of AddName does not tell the whole story, so the calls are checked again through
// FindDataID and GetName. The name colors.emp keeps 0x23000010 although the call that offers
// 0x23000012 returns true, and sounds.emp is refused as the name of 0x23000010 yet leads to that
// id from then on.
TEST(DIDNameTable, NamesAndIdsKeepWhatTheyHadFirst) {
    DIDNameTable names;
    // Folder and letter case are dropped: this goes in as C:\data\Colors.EMP, comes out as
    // colors.emp, and is found as v2.0/COLORS.emp too.
    EXPECT_TRUE(names.AddName("C:\\data\\Colors.EMP", 0x23000010, Emp));
    // The ending does not fit the type that is given, so nothing is stored and the look-up below
    // yields 0.
    EXPECT_FALSE(names.AddName("colors.imp", 0x23000011, Emp));
    EXPECT_TRUE(names.AddName("colors.emp", 0x23000012, Emp));
    EXPECT_FALSE(names.AddName("sounds.emp", 0x23000010, Emp)) << "the id has another name";
    // This id is smaller than the one before, so the highest id has to stay at 0x23000010 instead
    // of following the last call.
    names.AddName("birds.emp", 0x23000002, Emp);
    EXPECT_EQ(names.FindDataID("v2.0/COLORS.emp"), 0x23000010u);
    EXPECT_EQ(names.FindDataID("sounds.emp"), 0x23000010u);
    EXPECT_EQ(names.FindDataID("colors.imp"), 0u);
    EXPECT_EQ(names.GetName(0x23000010, Emp), "colors.emp");
    EXPECT_TRUE(names.GetName(0x23000012, Emp).IsEmpty());
    EXPECT_EQ(names.GetMaxDataID(Emp), 0x23000010u);

    // A type without an ending takes what no other has.
    EXPECT_FALSE(names.AddName("smith.emp", 0x80000003, data_type::Qualities));
    // The refusal must leave no trace, because the next call adds the same name under its own
    // type.
    EXPECT_FALSE(names.AddName("smith.qualities", 0x23000020, Emp));
    EXPECT_TRUE(names.AddName("smith.qualities", 0x80000003, data_type::Qualities));
    EXPECT_EQ(names.GetName(0x80000003, data_type::Qualities), "smith.qualities");
}

TEST(DIDNameTable, IsADataObject) {
    DataIDNameDirectory directory, read;
    directory.names.RegisterType(Emp, "ENUM_MAPPER");
    directory.names.AddName("colors.emp", 0x23000010, Emp);
    directory.names.AddName("root.imp", 0x28000001, Imp);
    std::vector<uint8_t> bytes(directory.GetPackSize());
    directory.Pack(bytes);
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.names.FindDataID("root.imp"), 0x28000001u);
    EXPECT_EQ(read.names.Types().at(Emp).typeName, "ENUM_MAPPER");
    // A cut file is refused at each of these lengths. The last four lengths stay out of the loop,
    // so nothing is claimed here about a file that lacks just its final bytes.
    for (size_t length = 0; length < bytes.size() - 4; length++)
        EXPECT_FALSE(read.UnPack(std::span(bytes).first(length))) << length;
}

class NameFileTest : public Sandbox {
protected:
    // The current folder is noted before it is changed, since TearDown has to return to it.
    void SetUp() override {
        Sandbox::SetUp();
        folder = platform::CurrentFolder();
        ASSERT_TRUE(platform::SetCurrentFolder(root));  // where the log is written
    }
    // The root folders are set through a free function and would reach into the next test. The
    // process also has to leave root before the base class does its part.
    void TearDown() override {
        SetDataRootFolders("", "");
        ASSERT_TRUE(platform::SetCurrentFolder(folder));
        Sandbox::TearDown();
    }
    PString Path() const { return In("names").c_str(); }

    std::string folder;
};

// Each block ends the life of its service before the file is opened again, because an open file
// refuses even a reader. That the second block goes on with 0x23000002 shows that the first two
// ids came from the file.
TEST_F(NameFileTest, GivesIdsThatStay) {
    {
        DIDNameService names;
        ASSERT_TRUE(names.OpenForChanges(Path()));
        EXPECT_EQ(names.AssignDataID("colors.emp"), 0x23000000u);
        // Spaces and line ends around a name are cut off and its letters made small, so this is
        // birds.emp further down.
        EXPECT_EQ(names.AssignDataID(" Birds.emp\n"), 0x23000001u);
        EXPECT_EQ(names.AssignDataID("colors.emp"), 0x23000000u);
        // No type has this ending, so there is no range to take an id from.
        EXPECT_EQ(names.AssignDataID("colors.unheard"), 0u);
        EXPECT_EQ(names.AssignDataID("words.taboo"), 0x0EBADA55u);
        EXPECT_EQ(names.AssignDataID("more.taboo"), 0u) << "there is one id of this type";

        // Nobody else writes meanwhile; the game reads what there was.
        DIDNameTable table;
        EXPECT_FALSE(DIDNameFile(table).Open(Path()));
    }
    const std::string log = Contents("DIDName_WriteLog.txt");
    EXPECT_TRUE(log.starts_with("0x23000000: v1 ")) << log;
    // Three ids were given: to colors.emp, birds.emp and words.taboo. The repeated request and the
    // two refused ones write no line.
    EXPECT_EQ(std::ranges::count(log, '\n'), 3);
    {
        DIDNameService names;
        ASSERT_TRUE(names.OpenForChanges(Path()));
        EXPECT_EQ(names.AssignDataID("trees.emp"), 0x23000002u);
        EXPECT_TRUE(names.Verify());
    }
    DIDNameService names;
    ASSERT_TRUE(names.Read(Path()));
    EXPECT_EQ(GetDataIDName(0x23000002), "trees.emp");
    EXPECT_EQ(FindDataIDByName("\tBIRDS.emp "), 0x23000001u);
    EXPECT_EQ(FindDataIDByNameOfType("birds.emp", Imp), 0u);
    // A service that merely reads still hands out the next free id.
    EXPECT_EQ(names.AssignDataID("bees.emp"), 0x23000003u) << "for this run";
    EXPECT_TRUE(GetNamePath("birds.emp").IsEmpty());
}

// Each text has one thing wrong: another pack version, an id stamp that is no UUID, stamps without
// values, a type without a number, a name without an id, an entry that does not belong in its
// list, or a bracket too many. Both ways of opening must refuse it and leave its content as it
// was.
TEST_F(NameFileTest, LeavesFilesAloneThatItDoesNotUnderstand) {
    const std::string stamps = "PACK_VERSION_STAMP [ 7 1 ] ID_VERSION_STAMP [ \"%s : 3\" ]";
    const std::string uuid = "1b4e28ba-2fa1-41d2-883f-b9a761bde3fb";
    const std::string good = platform::Format(stamps.c_str(), uuid);
    const std::string texts[] = {"PACK_VERSION_STAMP [ 6 1 ] ID_VERSION_STAMP [ \"" + uuid + " : 3\" ]",
                                 platform::Format(stamps.c_str(), "who knows"),
                                 "PACK_VERSION_STAMP ID_VERSION_STAMP",
                                 good + " EMPS [ DB_TYPE ]",
                                 good + " EMPS [ DB_TYPE [ 0x40000028 ] LIST [ a.emp ] ]",
                                 good + " EMPS [ DB_TYPE [ 0x40000028 ] LIST [ a.emp [ 0x23000001 ] b.wav [ 2 ] ] ]",
                                 good + " ]"};
    for (const std::string& text : texts) {
        WriteFile("names", text);
        DIDNameService names;
        EXPECT_FALSE(names.Read(Path())) << text;
        EXPECT_FALSE(names.OpenForChanges(Path())) << text;
        EXPECT_EQ(Contents("names"), text);
    }
    // Reading must not create the file, whereas OpenForChanges starts a new one in the test above.
    EXPECT_EQ(DIDNameService().Read(In("nowhere").c_str()), false);
    EXPECT_FALSE(platform::FileExists(In("nowhere")));
}

// The two roots hold a file of the same name, colors.emp, and the one in the game's folder wins,
// even from a subfolder. The second half takes the file cache that the service left behind and
// checks it against the disk.
TEST_F(NameFileTest, FindsSources) {
    WriteFile("Game/emp/deep/Colors.emp", "");
    WriteFile("Game/emp/root.imp", "");
    WriteFile("engine/emp/birds.emp", "");
    WriteFile("engine/emp/colors.emp", "");
    WriteFile("build.ini", "[Settings]\nPROJECT_BASE=" + root + "\nPROJECT_VARIANT=Game\n");
    SetVariable("BUILD_INI", In("build.ini"));
    SetDataRootFolders(PString(In("game/")), PString(In("engine/")));
    const PString colors(In("Game/emp/deep/Colors.emp"));
    {
        DIDNameService names;
        EXPECT_TRUE(GetNamePath("colors.emp").IsEmpty()) << "the game looks for nothing";
        names.FindSourceFiles();
        EXPECT_EQ(GetNamePath("x:\\COLORS.emp"), colors);
        EXPECT_EQ(GetNamePath("birds.emp"), PString(In("engine/emp/birds.emp")));
        EXPECT_TRUE(GetNamePath("root.imp").IsEmpty()) << "it lies in another type's folder";
        WriteFile("engine/emp/bees.emp", "");
        EXPECT_EQ(GetNamePath("bees.emp"), PString(In("engine/emp/bees.emp"))) << "it is new";
        EXPECT_EQ(names.AssignDataID("nobody.emp"), 0u) << "new names need a source";
    }
    // What the cache knows is looked at before it is believed.
    DIDSourceNameTable cached(PString(In("Game")));
    ASSERT_TRUE(cached.LoadFilePathCache());
    // The time is set to nine seconds after the epoch, later than the cache was written, so the 9
    // below has to come from the file itself.
    std::filesystem::last_write_time(colors.Text(), std::chrono::file_clock::from_sys(std::chrono::sys_seconds(9s)));
    EXPECT_EQ(cached.GetFileTimeByName("colors.emp"), 9);
    EXPECT_EQ(cached.GetFileTimeByName("nobody.emp"), -1);
    // Without root folders there is nothing to search, so the path can come from the cache alone.
    SetDataRootFolders("", "");
    EXPECT_EQ(cached.GetPathByName("colors.emp"), colors);
    // The cache still lists this file. A table that loads it must notice that the file is gone and
    // go on to the engine's copy.
    std::filesystem::remove(colors.Text());
    DIDSourceNameTable stale(PString(In("Game")));
    SetDataRootFolders(PString(In("game/")), PString(In("engine/")));
    ASSERT_TRUE(stale.LoadFilePathCache());
    EXPECT_EQ(stale.GetPathByName("colors.emp"), PString(In("engine/emp/colors.emp")));

    WriteFile("Game/FilePathCache.map", Contents("Game/FilePathCache.map").substr(0, 20));
    EXPECT_FALSE(stale.LoadFilePathCache());
}

}  // namespace
