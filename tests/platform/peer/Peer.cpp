// The second program of the tests. It does the one thing that its first argument names and tells by its exit code how
// that went: 0, or the error of the system layer.

#include <csignal>
#include <map>

#include "platform/Error.h"
#include "platform/File.h"
#include "platform/IniFile.h"
#include "platform/Process.h"
#include "platform/Registry.h"

using namespace platform;

namespace {

constexpr int WritesEach = 20;

bool Open(char** arguments) {
    File file;
    const bool isWriter = std::string(arguments[1]) == "write";
    return file.Open(arguments[0], {.access = isWriter ? Access::ReadWrite : Access::Read});
}

bool WriteIni(char** arguments) {
    for (int i = 0; i < WritesEach; i++) {
        if (!WriteIniValue(arguments[0], "Shared", arguments[1] + std::to_string(i), "yes")) return false;
    }
    return true;
}

bool WriteValues(char** arguments) {
    for (int i = 0; i < WritesEach; i++) {
        const std::string name = arguments[0] + std::to_string(i);
        if (!WriteRegistry(Hive::CurrentUser, "Software\\Shared", name, {RegistryType::Text, "yes"})) return false;
    }
    return true;
}

// Writes where it runs and what it was given, a line each.
bool Report(char** arguments) {
    std::string text = CurrentFolder() + "\n";
    for (char** argument = arguments + 1; *argument; argument++)
        text += *argument + std::string("\n");
    return WriteWholeFile(arguments[0], text);
}

bool TakeMark(char** arguments) {
    InstanceMark mark;
    return mark.Take(arguments[0]);
}

bool DieWithMark(char** arguments) {
    InstanceMark mark;
    return mark.Take(arguments[0]) && raise(SIGKILL) == 0;
}

const std::map<std::string, bool (*)(char**)> Commands = {
    {"open", Open},     {"write-ini", WriteIni}, {"write-registry", WriteValues},
    {"report", Report}, {"take-mark", TakeMark}, {"die-with-mark", DieWithMark},
};

}  // namespace

int main(int, char** arguments) {
    return Commands.at(arguments[1])(arguments + 2) ? 0 : static_cast<int>(LastError());
}
