// The client's database over real data files.

#include <gmock/gmock.h>

#include "client/data/ClientDatabase.h"
#include "client/data/DIDMapper.h"
#include "client/data/DataErrorReporter.h"
#include "client/data/EnumMapper.h"
#include "client/data/EnumNames.h"
#include "client/data/file/DiskFile.h"
#include "core/Services.h"
#include "tests/client/data/DataFolder.h"

namespace {

using testing::ElementsAre;

// Root leads to Groups, Groups leads to Dialects, and Dialects builds on Languages. The lookups by
// group number below follow this chain.
constexpr DataID Root = 0x28000001, Groups = 0x28000002, Languages = 0x23000001, Dialects = 0x23000002;
constexpr uint32_t English = 0x80000001;

// The buffer gets exactly the size that the object reports for itself. A failed assertion leaves
// only this function, not the test that called it.
void Store(DatFile& file, DataObject& object, DataID id) {
    object.SetID(id);
    std::vector<uint8_t> bytes(object.GetPackSize());
    object.Pack(bytes);
    ASSERT_TRUE(file.WriteFile(id, bytes));
}

class ClientDatabaseTest : public DataFolder {
protected:
    void SetUp() override {
        DataFolder::SetUp();
        Make("vantor.dat", 1, 0, [](DatFile& file) {
            DIDMapper root, groups;
            // Group 0x4000002A is found in two steps: the root mapper names the mapper of groups,
            // and that one names Dialects.
            root.IDs().Insert(0x40000001, Groups);
            groups.IDs().Insert(0x4000002A, Dialects);
            EnumMapper languages, dialects;
            languages.AddValue("English", English);
            languages.AddValue("Francais", 0x81000001);
            // Dialects has one name of its own and takes "English" and "Francais" from its base.
            dialects.SetBaseID(Languages);
            dialects.AddValue("Old English", 0x81000002);
            Store(file, root, Root);
            Store(file, groups, Groups);
            Store(file, languages, Languages);
            Store(file, dialects, Dialects);
            // The owner word carries the ID of the root mapper, where the search for a group
            // begins.
            file.SetOwnerWord(Root);
        });
        const auto nothing = [](DatFile&) {};
        constexpr int32_t OtherVersion = 2;
        // The local file has data version 2, while Make gives the main file version 3. It can be
        // opened all the same, as the next test shows.
        Make("local_English.dat", 3, English, nothing, OtherVersion);
    }
};

TEST_F(ClientDatabaseTest, NamesComeFromTheFiles) {
    WriteFile("build.ini", "[Settings]\nPROJECT_GAMEDATA_LOCAL=/game\nPROJECT_ENGINEDATA_LOCAL=/engine\n");
    SetVariable("BUILD_INI", In("build.ini"));
    ClientDatabase database;
    ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
    PString name;
    uint32_t value = 0;
    EXPECT_TRUE(EnumValueToName(0x4000002A, 0x81000002, name));
    EXPECT_EQ(name, "Old English");
    EXPECT_TRUE(EnumNameToValue(0x4000002A, "ENGLISH", value)) << "from the base, without regard to case";
    EXPECT_EQ(value, English);
    // The mapper's own value comes first and those of its base follow.
    EXPECT_THAT(EnumListValues(0x4000002A), ElementsAre(0x81000002, English, 0x81000001));
    // An unknown group counts as empty.
    EXPECT_EQ(EnumCount(0x4000002B), 0u);
    EXPECT_TRUE(Services::Get().EnumValueToName(0x4000002A, English, name)) << "the core asks the same data";
    EXPECT_EQ(DataTypeFolderPath(EnumMapper::Type), "/game/emp");
    EXPECT_EQ(DataTypeSecondFolderPath(EnumMapper::Type), "/engine/emp");
    // The folders hold for the whole process, not for one database, so they are cleared before
    // another test can see them.
    SetDataRootFolders({}, {});

    EXPECT_TRUE(database.OpenLocalDat(English));
    EXPECT_EQ(database.GetLocalLanguage(), English);
    EXPECT_FALSE(database.OpenLocalDat(0x81000001));
    EXPECT_FALSE(database.OpenLocalDat(7));
    // The first box is about local_Francais.dat, so opening English showed none. Both boxes come
    // from the two languages that were refused.
    EXPECT_EQ(boxes.size(), 2u);
    EXPECT_NE(boxes[0].find(u"local_Francais.dat"), std::u16string::npos);
}

TEST_F(ClientDatabaseTest, MissingAndDamagedFilesAreTold) {
    // From here on this thread's reports go to a file, which the end of the test compares as a
    // whole.
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Log, In("log").c_str()));
    {
        ClientDatabase database;
        EXPECT_FALSE(database.OpenDatFiles("nothing.dat", true));
        EXPECT_FALSE(GetDataObject(QualifiedDataID(Root)));
    }
    // With the database gone the call fails without a word. The expected log has a single line for
    // the DIDMapper, and that comes from the call inside the block.
    EXPECT_FALSE(GetDataObject(QualifiedDataID(Root)));
    EXPECT_FALSE(Services::Get().EnumValueToName(0x4000002A, English, *std::make_unique<PString>()));

    std::string contents = Contents("dat/vantor.dat");
    // Make gives its files 64 KB in blocks of 256 bytes, so little more than one block is left.
    contents.resize(300);
    WriteFile("dat/vantor.dat", contents);
    EXPECT_FALSE(std::make_unique<ClientDatabase>()->OpenDatFiles("vantor.dat", true));
    EXPECT_TRUE(boxes.empty());
    Make("vantor.dat", 1, 0,
         [](DatFile& file) { ASSERT_TRUE(file.WriteFile(DatFile::HistoryId, std::vector<uint8_t>(3))); });
    // A history record of three bytes makes the file unusable too. The log has the same kind of
    // line for both files, but this one also brings up a box.
    EXPECT_FALSE(std::make_unique<ClientDatabase>()->OpenDatFiles("vantor.dat", true));
    EXPECT_EQ(boxes.size(), 1u);

    // The reporter belongs to the thread and would outlive the test, so later tests would write
    // into this log.
    SetThreadReporter(nullptr);
    const std::string damaged = "The data file '" + In("dat/vantor.dat") + "' cannot be opened: it is damaged";
    // The expression has to match the whole log, so one report too many fails as well. What
    // follows "it is damaged" is left open.
    EXPECT_THAT(Contents("log"), testing::MatchesRegex("The data file 'nothing.dat' cannot be opened: there is none.\n"
                                                       "DIDMapper 28000001 cannot be used: no data file has it\n" +
                                                       damaged + "[^\n]*\n" + damaged + "[^\n]*\n"));
}

TEST_F(ClientDatabaseTest, CellFilesAreMadeAndExchanged) {
    ClientDatabase database;
    ASSERT_TRUE(database.OpenDatFiles("vantor.dat", false));
    const QualifiedDataID cell(0x12340100, data_type::WorldCell);
    // The record is four zero bytes. The cell's existence is what matters here, not its contents.
    const auto store = [&] { database.StoreAsync(cell, {4, std::make_unique<uint8_t[]>(4)}); };
    ASSERT_TRUE(database.OpenCellDat(7));
    store();
    ASSERT_TRUE(database.OpenCellDat(8));  // only after the store went to the first
    EXPECT_FALSE(database.Exists(cell));
    // A file's key has its type in the upper half and its number in the lower: type 2 and number 8
    // give 0x200000008. One cell file is open at a time, so number 7 is no longer found.
    EXPECT_NE(database.FindFile(uint64_t{2} << 32 | 8), nullptr);
    EXPECT_EQ(database.FindFile(uint64_t{2} << 32 | 7), nullptr);
    ASSERT_TRUE(database.OpenCellDat(7));
    // The record is still in the file of number 7, which was closed and opened again in between.
    EXPECT_TRUE(database.Exists(cell));

    // A number whose file does not open is not remembered as open.
    WriteFile("run/cell_9.dat", "no data file");
    EXPECT_FALSE(database.OpenCellDat(9));
    // If the failed number were remembered, this second call would take the file for open and
    // answer true.
    EXPECT_FALSE(database.OpenCellDat(9));
    // The attempt has also closed number 7, so no cell file is left.
    EXPECT_EQ(database.GetCellFileNumber(), 0u);
}

TEST_F(ClientDatabaseTest, AMapperWithoutItsBaseHasNoNames) {
    static constexpr DataID Lonely = Dialects + 1;
    Make("ring.dat", 1, 0, [](DatFile& file) {
        // Languages and Dialects name each other as base, and Lonely names one that does not
        // exist. A lookup has to end in both cases instead of going round for ever.
        for (const auto& [id, base] : {std::pair(Languages, Dialects), {Dialects, Languages}, {Lonely, Lonely + 1}}) {
            EnumMapper mapper;
            mapper.AddValue("Own", 5);
            mapper.SetBaseID(base);
            Store(file, mapper, id);
        }
    });
    ClientDatabase database;
    ASSERT_TRUE(database.OpenDatFiles("ring.dat", true));
    PString name;
    // Each mapper has value 5 itself, yet finds no name for it: a mapper whose chain of bases
    // cannot be completed is of no use.
    for (const DataID id : {Languages, Dialects, Lonely})
        EXPECT_FALSE(MapperValueToName(id, 5, name)) << std::hex << id;
}

TEST(DataTypes, IdsAndEndingsTellTheType) {
    const struct {
        DataID id;
        uint32_t type;
    } ids[] = {{0x46000000, 0x40000048}, {0x46FFFFFF, 0}, {0x0EBADA55, 0x4000004D}, {0x0EBADA56, 0},
               {0x59000FFF, 0},          {0x5900EFFF, 0}, {0x5900F000, 0x4000005E}, {0x80000000, 0x40000019},
               {0xFFFFFFFF, 0},          {0, 0}};
    // The top byte does not decide alone. 0x59000FFF and 0x5900F000 share it, but only the second
    // lies in a range that has a type.
    for (const auto& [id, type] : ids)
        EXPECT_EQ(TypeOfDataID(id), type) << std::hex << id;

    const struct {
        const char* name;
        uint32_t type;
    } names[] = {{"wall.DDS", 0x4000003C}, {"wall.tga_local", 0x40000061}, {"wall", 0},
                 {"a.b.mesh", 0},          {".stt_bin", 0x40000026},       {"x.mesh .obj", 0}};
    // Upper and lower case are the same, a tail such as "_local" or "_bin" does not hide the
    // ending, and nothing need stand before the dot. The two names with a second dot have no type.
    for (const auto& [name, type] : names)
        EXPECT_EQ(TypeOfExtension(name), type) << name;

    // The lower 16 bits decide: FFFF is the land block itself, 0100 a cell in it, and F000
    // neither.
    EXPECT_EQ(TypeOfCellDataID(0x1234FFFF), data_type::LandBlock);
    EXPECT_EQ(TypeOfCellDataID(0x12340100), data_type::WorldCell);
    EXPECT_EQ(TypeOfCellDataID(0x1234F000), 0u);

    SetDataRootFolders("game/", "engine/");
    EXPECT_EQ(DataTypeFolderPath(0x4000001D), "game/weenie/filters");
    // Case and the direction of the slashes do not count, and the file name may follow the folder.
    // A folder further up is not enough.
    EXPECT_TRUE(IsPathInTypeFolder("Engine\\Weenie\\Filters\\gems.wqf", 0x4000001D));
    EXPECT_FALSE(IsPathInTypeFolder("game/weenie", 0x4000001D));
    SetDataRootFolders({}, {});
}

}  // namespace
