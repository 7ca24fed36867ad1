// Puts files into place that were in use until a program ended, that program itself among them, and starts a command
// line. online/SelfPatch.h tells how it comes to be called; the arguments are
//
//     0x00001234 "prepared files" "game" "backup" 2 "first file" "second file" command line
//
// The number in front is that of the process whose end is waited for.

#include "online/SelfPatch.h"

#include <charconv>
#include <string>
#include <string_view>
#include <vector>

#include "mendclient/files/ApplyFile.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Process.h"

using namespace online;

namespace {

// Takes the next argument away; blanks in double quotes belong to it.
std::string Take(std::string_view& text) {
    std::string argument;
    bool isQuoted = false;
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    while (!text.empty() && (isQuoted || text.front() != ' ')) {
        if (text.front() == '"') {
            isQuoted = !isQuoted;
        } else {
            argument += text.front();
        }
        text.remove_prefix(1);
    }
    return argument;
}

PSWideString Wide(const std::string& text) {
    return PSWideString(std::u16string_view(platform::FromUtf8(text)));
}

// Another program may use a file, too, for a moment. What stays in use is left to the next run, and so is what was to
// be deleted: a missing file may as well be one that another run has put into place already. False when it stays.
bool Apply(const std::string& name, const FilePath& prepared, const FilePath& game, const FilePath& backup) {
    constexpr int Tries = 50;
    constexpr uint32_t Pause = 100;
    for (int i = 0; i < Tries; i++) {
        const Result result = ApplyFile(Wide(name), prepared, game, backup, false);
        if (result != ResultOf(platform::Error::SharingViolation)) return true;
        platform::Sleep(Pause);
    }
    return false;
}

}  // namespace

extern "C" [[gnu::visibility("default")]] int SelfPatch(const char* arguments) {
    constexpr uint32_t Pause = 20;
    constexpr int Misused = 2;
    std::string_view text = arguments;
    const std::string process = Take(text);
    FilePath folders[3];
    for (FilePath& each : folders)
        each.Assign(Wide(Take(text)));
    const auto& [prepared, game, backup] = folders;
    uint32_t id = 0;
    size_t count = 0;
    const std::string number = Take(text);
    const bool isProcess =
        process.starts_with("0x") &&
        std::from_chars(process.data() + 2, process.data() + process.size(), id, 16).ec == std::errc();
    if (!isProcess || std::from_chars(number.data(), number.data() + number.size(), count).ec != std::errc())
        return Misused;
    std::vector<std::string> names;
    while (names.size() < count && !text.empty())
        names.push_back(Take(text));

    const std::string sign = SignOf(prepared, id);
    for (platform::File claim; !claim.Open(sign, {.sharing = platform::Sharing::None}) && platform::FileExists(sign);)
        platform::Sleep(Pause);
    (void)platform::DeleteFile(sign);
    for (const std::string& each : names)
        if (!Apply(each, prepared, game, backup)) platform::WriteEnvironment(SomeStayed, "1");
    TidyFolder(prepared);

    const std::string program = Take(text);
    std::vector<std::string> programsArguments;
    while (text.find_first_not_of(' ') != text.npos)
        programsArguments.push_back(Take(text));
    return program.empty() || platform::StartProgram(program, programsArguments, false) ? 0 : 1;
}
