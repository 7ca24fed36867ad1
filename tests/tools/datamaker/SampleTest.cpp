// The texts and properties in sample/ become data files, in which the client finds them as it always does.

#include "client/data/ClientDatabase.h"
#include "client/data/properties/PropertyDescriptorTable.h"
#include "client/data/text/StringTableInfo.h"
#include "core/ids/Languages.h"
#include "core/ids/Properties.h"
#include "core/ids/PropertyGroups.h"
#include "core/ids/StringTables.h"
#include "platform/CodePage.h"
#include "tests/platform/Sandbox.h"

namespace {

// Builds the data files from a part of the sample before each test, in a sandbox of its own. The
// tests then read them through the client's database or through the maker's other commands.
class SampleTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", root);
        // Not all of the sample: a maker that was built in part does not know every kind of source.
        for (const char* name :
             {"names.txt", "local_English/datafile.txt", "local_English/stringtable", "local_German/datafile.txt",
              "local_German/stringtable", "vantor/emp/property", "vantor/emp/languages.emp",
              "vantor/emp/string_tables.imp", "vantor/emp/string_tables.emp", "vantor/emp/root.emp",
              "vantor/emp/groups.emp", "vantor/emp/tables.emp", "vantor/emp/property_groups.emp", "vantor/weenie"}) {
            const std::filesystem::path copy = In("sources") + "/" + name;
            // Some names lie several folders deep, and copying does not create the folders above
            // its target.
            std::filesystem::create_directories(copy.parent_path());
            // The list mixes files and whole folders; without the recursive option the folders
            // inside a folder would be left behind.
            std::filesystem::copy(std::string("sample/data/") + name, copy, std::filesystem::copy_options::recursive);
        }
        std::filesystem::create_directories(In("sources/local_English/ui"));  // which the languages share
        // These lists take the place of the sample's own, which are not copied. They name just
        // what has its source here: root.imp leads to the other lists, and those to the
        // enumerations, tables and texts.
        WriteFile("sources/vantor/datafile.txt", "type [ 1 ] version [ 3 ] owner [ root.imp ]");
        WriteFile("sources/vantor/root.imp",
                  "ids [ Enumerations [ groups.imp ] Singles [ tables.imp ] StringTables [ string_tables.imp ] ]");
        WriteFile("sources/vantor/tables.imp", "ids [ Properties [ properties.mpr ] TabooWords [ names.taboo ] ]");
        WriteFile("sources/vantor/groups.imp",
                  "ids [ Languages [ languages.emp ] PropertyGroups [ property_groups.emp ] ]");
        // A fatal failure in SetUp keeps the test's body from running, so no test reads data files
        // that were not made.
        ASSERT_EQ(RunMaker({"make", In("sources"), root}), 0);
    }

    // Gives the maker's exit code, or -1 if it did not start. The arguments go to the program as
    // they are, without a shell, so "WHO=Eva [F]" needs no quotes.
    static int RunMaker(const std::vector<std::string>& arguments) {
        int exitCode = -1;
        return platform::StartProgram("datamaker", arguments, true, &exitCode) ? exitCode : -1;
    }
    // As UTF-8, to be compared with the literals in this file.
    static std::string Shown(const StringInfo& text) { return platform::ToUtf8(text.ToString().AsView()); }
};

TEST_F(SampleTest, HasTextsInSeveralLanguages) {
    const struct {
        uint32_t language;
        const char* option;
        const char* place;
    } cases[] = {{language::English, "Full screen", "1,022.5 north, 0.4 east"},
                 {language::German, "Vollbild", "1.022,5 Nord, 0,4 Ost"}};
    for (const auto& each : cases) {
        // A new database for each language, so that nothing of the English file is left when the
        // German one is asked.
        ClientDatabase database;
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true));
        ASSERT_TRUE(database.OpenLocalDat(each.language));
        // Comes after the local data file is opened, as that is where the texts of the language
        // lie; it is undone at the end of each round.
        ASSERT_TRUE(LoadStringTableInfo());
        EXPECT_EQ(Shown(TextReference{string_table::Options, StringHash("ID_Rendering_FullScreen"), {}}), each.option);

        StringInfo place;
        place.Set(StringHash("RealMapCoords"), string_table::Map);
        // The 1 asks for one digit behind the point. The language decides the signs: 1022.5 is
        // "1,022.5" in English and "1.022,5" in German.
        place.SetVariableFloat(StringHash("NUM1"), 1022.5, 1);
        // A token stands for another text, so the direction is translated as well: "north" or
        // "Nord".
        place.SetVariableToken(StringHash("DIR1"), StringHash("North"));
        place.SetVariableFloat(StringHash("NUM2"), 0.4, 1);
        place.SetVariableToken(StringHash("DIR2"), StringHash("East"));
        EXPECT_EQ(Shown(place), each.place);

        uint32_t id = 0;
        const auto properties = PropertyDescriptorTable::Fetch();
        ASSERT_TRUE(properties && properties->IdFromName("CellSurface", id));
        // The number in the data file has to be the one in the header that this test was compiled
        // with; code and data would otherwise mean different properties.
        EXPECT_EQ(id, property::CellSurface);
        EXPECT_EQ(properties->Find(id)->group, property_group::Rooms);
        EXPECT_EQ(properties->Find(id)->parameter, data_type::Surface);
        UnloadStringTableInfo();
    }
}

TEST_F(SampleTest, SaysTexts) {
    const std::string file = In("local_German.dat"), table = "village.stt";
    // "Found" has two variables, WHO and THING, and both must be given. The calls below fail for
    // one reason each: THING is missing, WHO has no value, no table has the number, and there is
    // no such data file.
    EXPECT_EQ(RunMaker({"say", file, table, "Found", "WHO=Eva [F]", "THING=@Axe"}), 0);
    EXPECT_EQ(RunMaker({"say", file, table, "Found", "WHO=Eva [F]"}), 1);
    EXPECT_EQ(RunMaker({"say", file, table, "Found", "WHO"}), 1);
    EXPECT_EQ(RunMaker({"say", file, "25000099", "Found"}), 1);
    EXPECT_EQ(RunMaker({"say", "nowhere.dat", table, "Found"}), 1);
}

TEST_F(SampleTest, CanBeFetched) {
    const std::string main = In("vantor.dat"), local = In("local_German.dat");
    // With both files at hand everything that is needed can be found. The list of string tables
    // alone fails further down when the local file is left out.
    EXPECT_EQ(RunMaker({"fetch", "all", main, local}), 0);
    EXPECT_EQ(RunMaker({"fetch", "string_tables.imp", main, local}), 0);
    EXPECT_EQ(RunMaker({"fetch", "28000040", main}), 1) << "it needs tables of texts";
    EXPECT_EQ(RunMaker({"fetch", "28000099", main}), 1);
}

}  // namespace
