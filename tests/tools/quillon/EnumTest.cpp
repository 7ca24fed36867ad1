// From the source of an enumeration to numbers that stay, and to headers that compile.

#include <gmock/gmock.h>

#include "client/data/DataNames.h"
#include "core/document/PFileParser.h"
#include "tests/platform/Sandbox.h"
#include "tools/quillon/HeaderGenerator.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

// Sources lie in one folder and are known by their names.
class EnumTest : public Sandbox, private DataNames {
protected:
    using Numbers = std::map<std::string, uint32_t>;

    void SetUp() override {
        Sandbox::SetUp();
        // Sources name their base without a folder, as in BASE_EMP [ base.emp ]. With the fixture
        // installed, such a name leads to a file in the sandbox.
        DataNames::Install(this);
    }
    void TearDown() override {
        // Has to come before the fixture ends, as the installed pointer would outlive the object
        // behind it.
        DataNames::Install(nullptr);
        Sandbox::TearDown();
    }
    PString NameOf(DataID, uint32_t) const override { return {}; }
    DataID Find(const PString&, uint32_t) const override { return 0; }
    // The one question that is answered here: "base.emp" becomes the path of that file in the
    // sandbox. Names and numbers of data files stay unknown.
    PString PathOf(const PString& name) const override { return PString(In(name.Text())); }

    // Parses and compiles a file of the sandbox. The messages are gathered whether that succeeds
    // or not, and replace those of the call before, so a test has to look at them before it
    // compiles again.
    bool Compile(HeaderGenerator& generator, const std::string& name) {
        PFileNode document;
        const PString path(In(name));
        const bool isCompiled = PFileParser().ParseFile(document, path) && generator.Compile(document, path);
        messages.clear();
        for (const PString& message : document.Diagnostics()->messages)
            messages += std::string(message.Text()) + "\n";
        return isCompiled;
    }
    // Compiles a text as test.emp and gives its members by name, or nothing if it fails. With
    // keepsNumbers the numbers are written back into test.emp, from where a test can read them
    // with Contents and hand them to the next version of the source.
    Numbers Compile(const std::string& text, bool keepsNumbers = false) {
        WriteFile("test.emp", text);
        HeaderGenerator generator;
        Numbers numbers;
        if (!Compile(generator, "test.emp")) return numbers;
        for (const EnumEntry& entry : generator.Entries())
            numbers[entry.name.Text()] = entry.value;
        // Writing is asked for just when the numbers have changed; otherwise the file already
        // holds them.
        EXPECT_TRUE(!keepsNumbers || !generator.MappingsChanged() || generator.WriteMappings());
        return numbers;
    }

    std::string messages;
};

TEST_F(EnumTest, GivesNumbers) {
    // The base takes the numbers 1 and 4. So SEQUENTIAL [ 4 ] goes on with 5, and BITFIELD, which
    // would give 1, 2, 4 and 8, is left with 2 and 8.
    WriteFile("base.emp", "ENUMS [ Old [ FUNDAMENTAL ] Bit [ FORCE [ 4 ] ] ]");
    // FUNDAMENTAL counts from 1, CODE from 0x40000001, and what has neither from 0x80000001.
    // Forced numbers are set aside before the others are given: e is forced to 2 at the end of the
    // first source, and d, which stands before it, gets 3. A base adds 0x01000000, so that the
    // members of both never meet.
    const struct {
        const char* source;
        Numbers numbers;
    } cases[] = {
        {"ENUMS [ a [ FUNDAMENTAL ] b [ CODE ] c d [ FUNDAMENTAL ] e [ FORCE [ 2 ] ] ]",
         {{"a", 1}, {"b", 0x40000001}, {"c", 0x80000001}, {"d", 3}, {"e", 2}}},
        {"ALL_CODE ENUMS [ a b [ NOCODE ] ]", {{"a", 0x40000001}, {"b", 0x80000001}}},
        {"BASE_EMP [ base.emp ] ENUMS [ a [ FUNDAMENTAL ] b [ CODE ] ]", {{"a", 0x01000001}, {"b", 0x41000001}}},
        {"SEQUENTIAL ENUMS [ a b ]", {{"a", 0}, {"b", 1}}},
        {"SEQUENTIAL [ 10 ] ENUMS [ a b [ FORCE [ 11 ] ] c ]", {{"a", 10}, {"b", 11}, {"c", 12}}},
        {"SEQUENTIAL [ 4 ] BASE_EMP [ base.emp ] ENUMS [ a ]", {{"a", 5}}},
        {"BITFIELD ENUMS [ a b c d [ FORCE [ 4 ] ] ]", {{"a", 1}, {"b", 2}, {"c", 8}, {"d", 4}}},
        {"BITFIELD BASE_EMP [ base.emp ] ENUMS [ a b ]", {{"a", 2}, {"b", 8}}},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(Compile(each.source), each.numbers) << each.source;
        // A message would be a failure even with the right numbers.
        EXPECT_EQ(messages, "") << each.source;
    }
}

TEST_F(EnumTest, KeepsNumbersWhateverChanges) {
    // Goose and Duck get 0x40000001 and 0x40000002, Swan and Crow 0x80000001 and 0x80000002. The
    // steps below build on these.
    const Numbers first = Compile("# Birds.\n\nENUMS [ Goose [ CODE ] Duck [ CODE ] Swan Crow ]", true);
    const std::string kept = Contents("test.emp");
    EXPECT_THAT(kept, HasSubstr("# Birds."));
    // The generated block by itself, to be put behind other enumerations as if somebody had edited
    // the source above it.
    const std::string mappings = kept.substr(kept.find("\"QUILLON GENERATED MAPPINGS\""));

    // Another order, one gone, one new, and one that is forced to another's number.
    Numbers later = Compile("ENUMS [ Owl [ CODE ] Crow Duck [ CODE ] Jay [ FORCE [ 0x80000001 ] ] ] " + mappings, true);
    // Crow and Duck keep their numbers in spite of the new order. Owl gets 0x40000003 and not the
    // 0x40000001 that Goose has left, since old data may still mean Goose by it.
    EXPECT_THAT(later, ElementsAre(Pair("Crow", first.at("Crow")), Pair("Duck", first.at("Duck")),
                                   Pair("Jay", 0x80000001), Pair("Owl", 0x40000003)));
    const std::string again = Contents("test.emp");
    Numbers back = Compile("ENUMS [ Goose [ CODE ] Owl ] " + again.substr(again.find("\"QUILLON GENERATED")), true);
    // Goose was absent from the version in between and still gets its old number, so the block
    // remembers members that are gone. Owl has lost its CODE, but a number once given counts for
    // more than the kind.
    EXPECT_THAT(back, ElementsAre(Pair("Goose", first.at("Goose")), Pair("Owl", 0x40000003)));

    // What was numbered loses against what is forced, and gets another number.
    later = Compile("ENUMS [ Swan Jay [ FORCE [ 0x80000001 ] ] ] " + mappings);
    // Swan had 0x80000001, which Jay now forces. The next, 0x80000002, is remembered for Crow,
    // although Crow is not in this source, so Swan gets 0x80000003.
    EXPECT_THAT(later, ElementsAre(Pair("Jay", 0x80000001), Pair("Swan", 0x80000003)));
    Compile("ENUMS [ Heron [ FORCE [ 77 ] ] ]", true);
    const std::string forced = Contents("test.emp");
    back = Compile("ENUMS [ Heron ] " + forced.substr(forced.find("\"QUILLON GENERATED")));
    // A forced number is remembered like any other and stays when FORCE is taken away.
    EXPECT_THAT(back, ElementsAre(Pair("Heron", 77)));
    Compile("ENUMS [ Goose ] \"QUILLON GENERATED MAPPINGS\" [ 0000000005000000 ]");
    EXPECT_THAT(messages, HasSubstr("Bad value for keyword QUILLON GENERATED MAPPINGS"));
}

TEST_F(EnumTest, TellsWhatIsLeftOut) {
    WriteFile("base.emp", "ENUMS [ Old [ FORCE [ 4 ] ] ]");
    // Compile writes each source to test.emp, so a source based on ring.emp closes a circle of two
    // files. The last case is a circle of one.
    WriteFile("ring.emp", "BASE_EMP [ test.emp ]");
    const struct {
        const char *source, *message;
        // How many members are left. A faulty member is dropped and the others stay: of "Foo foo",
        // the same name but for its case, one remains. DEFAULT_INVALID adds a member with the
        // value 0, which is the one counted in its case. In the long bit field a takes the highest
        // bit and 31 names the others, so "last" finds none and 32 remain.
        size_t members;
    } cases[] = {
        {"ENUMS [ Foo foo ]", "Duplicate string 'foo'", 1},
        {"DEFAULT_INVALID ENUMS [ a [ FORCE [ 0 ] ] ]", "Duplicate value, 0", 1},
        {"ENUMS [ a [ FORCE [ 7 ] ] b [ FORCE [ 7 ] ] ]", "Multiple strings forced to '7'", 1},
        {"ENUMS [ a [ FORCE [ seven ] ] b ]", "Invalid integer specified", 1},
        {"ENUMS [ \"\" b ]", "Can't specify NULL string for an enum", 1},
        {"BASE_EMP [ base.emp ] ENUMS [ OLD b ]", "Duplicate string (inherited)", 1},
        {"BASE_EMP [ base.emp ] ENUMS [ a [ FORCE [ 4 ] ] ]", "Forced value already used in base .emp", 0},
        {"BITFIELD ENUMS [ a [ FORCE [ 0x80000000 ] ] 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21 22 23 24 "
         "25 "
         "26 27 28 29 30 31 last ]",
         "There is no number left for 'last'", 32},
        {"TYPEDEF [ a ] EXISTING_TYPEDEF [ a b ]", "TYPEDEF and EXISTING_TYPEDEF both specified", 0},
        {"BASE_EMP [ nowhere.emp ]", "Couldn't load base .emp!", 0},
        {"BASE_EMP [ ring.emp ]", "\"test.emp\" is based on itself", 0},
        {"BASE_EMP [ test.emp ]", "\"test.emp\" is based on itself", 0},
    };
    for (const auto& each : cases) {
        // Must come before the look at the messages, as this call fills them.
        EXPECT_EQ(Compile(each.source).size(), each.members) << each.source;
        EXPECT_THAT(messages, HasSubstr(each.message)) << each.source;
    }
}

// The generated headers, as the game's code would use them.
TEST_F(EnumTest, WritesHeadersThatCompile) {
    // The headers are compiled with src as include folder, and this gives them the type uint32.
    WriteFile("src/debug/Debug.H", "typedef unsigned int uint32;\n");
    const std::string files = platform::Format(
        "TYPE_HEADER [ \"%s/src/game/Thing.h\" ] LIST_HEADER [ \"%s/src/game/ThingList.h\" ] "
        "WTYPE_HEADER [ \"%s/orn/code/thing.orn\" ] WLIST_HEADER [ \"%s/orn/code/things.orn\" ] ",
        root, root, root, root);
    // The comment ends in a backslash, which in C++ would draw the next line into the comment and
    // swallow the constant. The name with a space has to become an identifier as well.
    WriteFile("thing.emp", files +
                               "TYPEDEF [ Id ] NAMESPACE [ Game ] DEFAULT_INVALID SYMBOL_PREFIX [ The ]\n"
                               "ENUMS [ Chair [ FUNDAMENTAL ]\n# To sit at.\\\n## Round?\n\"Round table\" [ CODE ] "
                               "Secret ]");
    WriteFile("animal.emp", "TYPE_HEADER [ \"" + root + "/other/Animal.h\" ] WTYPE_HEADER [ \"" + root +
                                "/other/animal.orn\" ] BASE_EMP [ thing.emp ] ENUMS [ Goose [ CODE ] ]");
    WriteFile("plain.emp",
              "LIST_HEADER [ \"" + root + "/other/1 plain.h\" ] ENUMS [ 1st [ CODE ] New [ CODE [ Fresh ] ] ]");
    // What is in these two files does not matter: writing them creates the folders into which the
    // headers go.
    WriteFile("orn/code/x", "");
    WriteFile("src/game/x", "");
    // The compiler does the checking: a wrong value or name fails an assertion. "1st" cannot begin
    // an identifier and becomes _1st, New is called Fresh in code, and Goose has 0x41000001
    // because its enumeration has a base.
    WriteFile("other/use.cpp",
              "#include <game/ThingList.h>\n#include \"Animal.h\"\n#include \"1 plain.h\"\n"
              "static_assert(Game::TheInvalid == 0 && Game::TheChair == 1 && Game::TheRound_table == 0x40000001);\n"
              "constexpr Game::Id goose = Goose;\nstatic_assert(goose == 0x41000001 && _1st + 1 == Fresh);\n");
    for (const char* name : {"thing.emp", "animal.emp", "plain.emp"}) {
        HeaderGenerator generator(true);
        ASSERT_TRUE(Compile(generator, name)) << messages;
        EXPECT_EQ(messages, "");
        // A header that the source does not ask for is no failure: plain.emp names just a
        // LIST_HEADER, and all four calls still have to succeed.
        EXPECT_TRUE(generator.WriteTypeHeader() && generator.WriteListHeader() && generator.WriteScriptTypeImport() &&
                    generator.WriteScriptListImport());
    }
    // Two different texts, but both are A_b as identifiers, which would define the same constant
    // twice.
    WriteFile("twice.emp", files + "ENUMS [ \"A b\" [ CODE ] A_b [ CODE ] ]");
    HeaderGenerator twice(true);
    (void)Compile(twice, "twice.emp");
    EXPECT_THAT(messages, HasSubstr("Another member is called A_b in headers, too"));

    int result = -1;
    // Only the syntax and the assertions are checked, and no object file is written. Animal.h is
    // found because it lies beside use.cpp, the list of things by way of src.
    EXPECT_TRUE(platform::StartProgram(COMPILER, {"-std=c++20", "-fsyntax-only", "-I" + In("src"), In("other/use.cpp")},
                                       true, &result));
    EXPECT_EQ(result, 0) << Contents("src/game/ThingList.h") << Contents("other/Animal.h");

    const std::string list = Contents("src/game/ThingList.h");
    EXPECT_THAT(list, HasSubstr("// This file was auto-generated by quillon\n"));
    // A dot is put behind the backslash, so the line ends there and the constant survives. The
    // line that began with "##" is not taken over.
    EXPECT_THAT(list, HasSubstr("  // To sit at.\\.\n  const Id TheRound_table = 0x40000001; // 1073741825\n"));
    const std::string things = Contents("orn/code/things.orn"), animal = Contents("other/animal.orn");
    EXPECT_THAT(things, HasSubstr("import code.thing;\n"));
    // The scripts have no namespaces here, so the namespace becomes a part of the name:
    // Game::TheRound_table is Game_TheRound_table.
    EXPECT_THAT(things, HasSubstr("const Game_Id Game_TheRound_table = 0x40000001; // 1073741825\n"));
    // The import is the file's path below orn with dots: orn/code/things.orn is code.things. The
    // enumeration imports the list of its base, as the type Game_Id comes from there.
    EXPECT_THAT(animal, HasSubstr("import code.things;\n"));
    EXPECT_THAT(animal, HasSubstr("const Game_Id Goose = 0x41000001; // 1090519041\n"));
    EXPECT_THAT(Contents("orn/code/thing.orn"), HasSubstr("import code.core.defs;\n\ntypedef uint Game_Id;\n\n"));

    PFileNode node;
    HeaderInfo info;
    info.Set(HeaderInfo::ToolVersion, "1");
    info.WriteToNode(node);
    EXPECT_EQ(node.GetChild(0)->GetChildString(0), "TOOL_VERSION");
}

// Code knows the sample's ids by headers that lie in the tree, as the data maker itself is built with them.
TEST_F(EnumTest, HeadersInTheTreeAreThoseOfTheirTexts) {
    namespace fs = std::filesystem;
    // Remembered as a full path before the current folder changes, to find the sample from the
    // sandbox and to come back afterwards.
    const fs::path tree = fs::current_path(), headers = "core/ids";
    fs::create_directories(root / headers);
    // The sources name their headers by relative paths. From here these lead into the sandbox;
    // from the tree's own folder the test would overwrite the very headers that it compares.
    fs::current_path(root);  // where headers are written now
    for (const auto& entry : fs::recursive_directory_iterator(tree / "sample/data")) {
        if (entry.path().extension() != ".emp" && entry.path().extension() != ".mpr") continue;
        PFileNode document;
        const PString path(entry.path().string());
        HeaderGenerator generator(true);
        // Failures in this loop must not leave the test, or the current folder would stay changed
        // for the tests that follow.
        EXPECT_TRUE(PFileParser().ParseFile(document, path) && generator.Compile(document, path)) << path.Text();
        // A number that is not written down in the source could turn out differently once the
        // members change.
        EXPECT_FALSE(generator.MappingsChanged()) << path.Text() << " has members without numbers";
        EXPECT_TRUE(generator.WriteTypeHeader()) << path.Text();
    }
    fs::current_path(tree);
    const std::string command = "datamaker headers $(find sample/data -name '*.emp' -o -name '*.mpr')";
    size_t written = 0, kept = 0;
    for (const auto& entry : fs::directory_iterator(root / headers)) {
        const fs::path header = headers / entry.path().filename();
        std::string known;
        (void)platform::ReadWholeFile(header, known);
        EXPECT_EQ(Contents(header), known) << header << " is old: " << command;
        written++;
    }
    for (const auto& entry : fs::directory_iterator(headers))
        kept += entry.path().extension() == ".h";
    // The loop above finds headers that are old or missing. This count finds the opposite: a
    // header in the tree that no source writes any more.
    EXPECT_EQ(kept, written) << "a header has lost its text";
}

}  // namespace
