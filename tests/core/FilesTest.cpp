/*
 * Checks paths, file search, mapped files, build settings and registry values. The Files fixture
 * builds on Sandbox: tests give names relative to its folder, and Made writes a file and answers
 * the full path that the functions need. Several tests use an object or a result again after a
 * failed call, to show what that call leaves behind.
 */
#include <cstring>
#include <gtest/gtest.h>
#include <vector>

#include "core/BuildSettings.h"
#include "core/MappedFileReader.h"
#include "core/Paths.h"
#include "core/RegistryValues.h"
#include "tests/platform/Sandbox.h"

namespace {

using std::string;

class Files : public Sandbox {
protected:
    // Makes the file and answers its path.
    PString Made(const string& name, std::string_view contents = "") const {
        WriteFile(name, contents);
        return Path(name);
    }
    PString Path(const string& name) const { return PString(In(name)); }
};

std::vector<string> Texts(const StringList& list) {
    std::vector<string> texts;
    for (const PString& text : list)
        texts.push_back(text.Text());
    return texts;
}

TEST(Paths, ComeApartAndTogether) {
    // A colon ends a directory as a slash or a backslash does. "C:file.txt" therefore has the
    // directory "C:".
    const struct {
        const char *path, *directory, *name, *extension, *withoutExtension;
    } cases[] = {
        {"a/b/c.txt", "a/b/", "c.txt", ".txt", "a/b/c"},
        {"file", "", "file", "", "file"},
        {"C:file.txt", "C:", "file.txt", ".txt", "C:file"},
        {"a.b\\file", "a.b\\", "file", ".b\\file", "a"},
        {"/", "/", "", "", "/"},
    };
    for (const auto& each : cases) {
        // Both functions change the path in place, so each gets its own copy.
        PString name(each.path), bare(each.path);
        PathStripDirectory(name);
        PathRemoveExtension(bare);
        EXPECT_EQ(PathGetDirectory(each.path), each.directory);
        EXPECT_EQ(name, each.name);
        EXPECT_EQ(PathGetExtension(each.path), each.extension);
        EXPECT_EQ(bare, each.withoutExtension);
    }

    const auto with = [](void (*change)(PString&, const PString&), const char* path, const char* part) {
        PString changed(path);
        change(changed, part);
        return string(changed.Text());
    };
    // A separator or a dot is added where the new part lacks it, and an empty part just takes the
    // old one away.
    EXPECT_EQ(with(PathSetDirectory, "a/b/c.txt", "x"), "x/c.txt");
    EXPECT_EQ(with(PathSetDirectory, "a/b/c.txt", "x/"), "x/c.txt");
    EXPECT_EQ(with(PathSetDirectory, "a/b/c.txt", ""), "c.txt");
    EXPECT_EQ(with(PathSetExtension, "data/file", "txt"), "data/file.txt");
    EXPECT_EQ(with(PathSetExtension, "data/file.old", ".txt"), "data/file.txt");
    EXPECT_EQ(with(PathSetExtension, "data/file.old", ""), "data/file");

    // The separators inside the path are turned the same way as the one at the end, and one that
    // is already there is not doubled. An empty path stays empty, since a lone slash would name
    // the root.
    wpstring folder(u"a\\b");
    PathAddTrailingSeparator(folder);
    EXPECT_TRUE(folder == u"a/b/");
    PathAddTrailingSeparator(folder, Slash::Back);
    EXPECT_TRUE(folder == u"a\\b\\");
    PString none;
    PathAddTrailingSeparator(none);
    EXPECT_TRUE(none.IsEmpty());
}

TEST_F(Files, AreNamedByEnvironmentVariables) {
    SetVariable("CORE_TEST_DATA", "/data");
    PString path("old");
    // The first part of the path names the variable and gives way to its value; backslashes become
    // slashes. A variable alone gives a folder with a separator at its end. If it is not set, path
    // keeps what it had.
    EXPECT_TRUE(ExpandEnvPath("CORE_TEST_DATA\\maps/world.map", path));
    EXPECT_EQ(path, "/data/maps/world.map");
    EXPECT_TRUE(ExpandEnvPath("CORE_TEST_DATA", path));
    EXPECT_EQ(path, "/data/");
    SetVariable("CORE_TEST_DATA", {});
    EXPECT_FALSE(ExpandEnvPath("CORE_TEST_DATA/x", path));
    EXPECT_EQ(path, "/data/");
}

TEST_F(Files, AreFoundByPattern) {
    const PString world = Made("maps/World.MAP"), cave = Made("maps/inner/cave.map");
    Made("maps/inner/notes.txt");
    // The link leads back to maps, so a search that followed it would go in circles. The deep
    // search lists it as a folder but does not enter it.
    std::filesystem::create_directory_symlink(In("maps"), In("maps/inner/back"));
    const string inner = In("maps/inner"), back = In("maps/inner/back");

    StringList files, folders;
    // The pattern is for files, without regard to case; folders are listed though their names do
    // not match it.
    FindFiles(Path("maps/*.map"), files, &folders);
    EXPECT_EQ(Texts(files), std::vector<string>{world.Text()});
    EXPECT_EQ(Texts(folders), std::vector{inner});

    files.Clear();
    folders.Clear();
    FindFiles(Path("maps/*.map"), files, &folders, true);
    EXPECT_EQ(Texts(files), (std::vector<string>{world.Text(), cave.Text()}));
    EXPECT_EQ(Texts(folders), (std::vector{inner, back}));
}

TEST_F(Files, LieInFoldersThatAreMade) {
    const PString deep = Path("maps/inner/deepest");
    EXPECT_TRUE(CreateDirectoryPath(deep));
    // A folder that is already there counts as success; a file in its place does not.
    EXPECT_TRUE(CreateDirectoryPath(deep));
    const PString file = Made("maps/world.map");
    EXPECT_FALSE(CreateDirectoryPath(file));
    EXPECT_FALSE(CreateDirectoryPath(PString::Concat(file, "/below")));

    // Without an access, anything of that name will do; with Read a folder no longer counts.
    EXPECT_TRUE(FileExists(file) && FileExists(file, platform::Access::ReadWrite) && FileExists(deep));
    EXPECT_FALSE(FileExists(Path("none")) || FileExists(deep, platform::Access::Read));
}

TEST_F(Files, AreReadWithoutACopy) {
    MappedFileReader reader;
    EXPECT_EQ(reader.Open(Made("text", "marker")), platform::Error::None);
    EXPECT_EQ(string(reader.Bytes().begin(), reader.Bytes().end()), "marker");
    reader.cursor += 4;
    EXPECT_EQ(reader.Rest().size(), 2u);

    // An empty file opens without an error although it has no bytes. A failed open leaves nothing
    // of an earlier file to read.
    EXPECT_EQ(reader.Open(Made("empty")), platform::Error::None);
    EXPECT_TRUE(reader.Bytes().empty());
    EXPECT_EQ(reader.Open(Path("none")), platform::Error::FileNotFound);
    EXPECT_TRUE(reader.Rest().empty());
}

TEST_F(Files, AreWrittenThroughTheirView) {
    MappedFile file;
    EXPECT_EQ(file.Open(Path("names"), {.mustExist = true}), nullptr);
    EXPECT_FALSE(FileExists(Path("names")));

    // The file gets 4 bytes more than the initial size, here 104.
    uint8_t* view = file.Open(Path("names"), {.initialSize = 100});
    ASSERT_NE(view, nullptr);
    EXPECT_EQ(file.Bytes().size(), 104u);
    std::memset(view, 'x', 104);
    // From offset 100 the view covers the last 4 of the 104 bytes, so the y lands behind 100
    // untouched ones.
    view = file.Open(Path("names"), {.initialSize = 10, .offset = 100});  // no shorter, and nothing in it is lost
    ASSERT_NE(view, nullptr);
    *view = 'y';
    file.Close();
    EXPECT_EQ(Contents("names"), string(100, 'x') + "yxxx");

    // Truncating starts over with zeros: the 1 byte asked for and the 4 extra.
    ASSERT_NE(file.Open(Path("names"), {.truncate = true, .initialSize = 1}), nullptr);
    EXPECT_EQ(string(file.Bytes().begin(), file.Bytes().end()), string(5, '\0'));
    EXPECT_EQ(file.Open(Made("empty"), {.readOnly = true}), nullptr);
}

TEST_F(Files, OfBuildSettingsAreNamedByTheEnvironmentOrTheRegistry) {
    SetVariable("BUILD_INI", {});
    BuildSettings settings;
    EXPECT_FALSE(settings.Load(false));

    WriteFile("etc/brasken/machine.registry", "");
    const PString file = Made("project.ini", "[settings]\nproject_name = \"Tovar\"\n");
    constexpr const char* Key = "Software\\Brasken\\Preproc";
    constexpr platform::Hive Hive = platform::Hive::LocalMachine;
    constexpr platform::RegistryType Text = platform::RegistryType::Text;
    // CURRENT_PROJECT holds the name of a second value, and that one holds the path. "zr2" finds
    // "ZR2", so case does not count.
    ASSERT_TRUE(platform::WriteRegistry(Hive, Key, "CURRENT_PROJECT", {Text, "zr2"}));
    ASSERT_TRUE(platform::WriteRegistry(Hive, Key, "ZR2", {Text, file.Text()}));
    EXPECT_TRUE(settings.Load(false));
    EXPECT_FALSE(settings.Load(true));
    EXPECT_EQ(settings.Get(BuildSettings::Name), "Tovar");
    EXPECT_EQ(settings.Get(BuildSettings::DocRemote), "<unset>");

    // BUILD_INI goes before the registry, which still names the first file. The section and the
    // keys are found in capitals as well as in small letters.
    const PString other = Made("other.ini", "[Settings]\nPROJECT_DOC_REMOTE=//docs\n");
    SetVariable("BUILD_INI", other.Text());
    EXPECT_TRUE(settings.Load(false));
    EXPECT_EQ(settings.Get(BuildSettings::DocRemote), "//docs");
    EXPECT_FALSE(settings.ReadKey(other, BuildSettings::Count));
}

TEST_F(Files, OfTheRegistryHoldValuesOfEveryKind) {
    constexpr const char* Key = "Software\\Brasken\\zr2";
    constexpr platform::Hive Hive = platform::Hive::CurrentUser;
    ASSERT_TRUE(platform::WriteRegistry(Hive, Key, "SornTicket", {platform::RegistryType::Binary, "ticket"}));
    // The length is given because the text would otherwise end at the first zero byte. The lowest
    // byte comes first: 2 + 1 * 256 = 0x102.
    ASSERT_TRUE(platform::WriteRegistry(Hive, Key, "Runs", {platform::RegistryType::Number, string("\2\1\0\0", 4)}));

    char text[8] = "xxxxxxx";
    EXPECT_TRUE(RegistryReadValue(Key, "sornticket", text, Hive));
    EXPECT_STREQ(text, "ticket");
    EXPECT_FALSE(RegistryReadValue(Key, "SornTicket", {text, 6}, Hive)) << "no room for its end";
    // The sized read takes the bare bytes without a terminator, so 6 are enough here where the
    // text above needed 7.
    uint32_t size = 6;
    EXPECT_TRUE(RegistryReadValueSized(Key, "SornTicket", text, size, Hive));
    EXPECT_EQ(size, 6u);

    uint32_t number = 0;
    EXPECT_TRUE(RegistryReadDword(Key, "Runs", number, Hive));
    EXPECT_EQ(number, 0x102u);
    // This value is binary and six bytes long, so it is not taken for a number.
    EXPECT_FALSE(RegistryReadDword(Key, "SornTicket", number, Hive));

    EXPECT_TRUE(RegistryDeleteValue(Key, "SornTicket", Hive));
    EXPECT_FALSE(RegistryReadValue(Key, "SornTicket", text, Hive));
}

}  // namespace
