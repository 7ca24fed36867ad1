/*
 * Opens the data files for the verbs and keeps a map from the names of sources to their ids. The
 * constructor sets up the clock, the code page and the data folder before it opens anything, then
 * reads the names; IdOf only searches that map. Whether the files opened is kept in a flag that
 * callers must ask for, as the constructor itself only prints a message.
 */
#include "tools/show/qualities/Stage.h"

#include <cstdio>

#include "client/data/text/StringTableInfo.h"
#include "core/GameClock.h"
#include "platform/CodePage.h"
#include "platform/File.h"

Stage::Stage(const char* dataFolder, const char* sourceFolder, uint32_t textLanguage) {
    GameClock::Init();
    constexpr unsigned Utf8 = 65001;  // as the texts of the sample are
    platform::SetDefaultCodePage(Utf8);
    platform::WriteEnvironment("PROJECT_DAT", dataFolder);
    // Each step runs only if the one before it succeeded, so the string tables are not loaded
    // without both databases.
    isReady = database.OpenDatFiles("vantor.dat", true) && database.OpenLocalDat(textLanguage) && LoadStringTableInfo();
    if (!isReady) std::fprintf(stderr, "%s: there are no data files\n", dataFolder);
    ReadNames(std::string(sourceFolder) + "/names.txt");
}

Stage::~Stage() {
    // The body of a destructor runs before the members are destroyed, so the database still exists
    // while the string tables are unloaded.
    UnloadStringTableInfo();
}

// Lines of names.txt, which the maker keeps: "1f000002 guard.vd".
void Stage::ReadNames(const std::string& file) {
    constexpr size_t IdDigits = 8;
    std::string text;
    (void)platform::ReadWholeFile(file, text);
    // A last line without a line break ends at the end of the text. A file that cannot be read
    // leaves the text empty, and then no name is known.
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        const std::string line = text.substr(start, end - start);
        // Only lines with their first space at index 8 count. In the example above the name starts
        // at index 9, and strtoul stops at the space and gives 0x1F000002. If a name occurs twice,
        // emplace keeps the first id.
        if (line.find(' ') == IdDigits) ids.emplace(line.substr(IdDigits + 1), std::strtoul(line.c_str(), nullptr, 16));
        start = end + 1;
    }
}

// The map's transparent comparison finds a string_view without making a string of it.
DataID Stage::IdOf(std::string_view name) const {
    const auto found = ids.find(name);
    if (found != ids.end()) return found->second;
    std::fprintf(stderr, "there is no source \"%s\"\n", std::string(name).c_str());
    return 0;
}
