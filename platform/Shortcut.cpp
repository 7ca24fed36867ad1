// A shortcut is a desktop entry: lines of keys and values. A value keeps "\" for marks of its own, and in a command
// line some characters have meanings besides.

#include "platform/Shortcut.h"

#include <algorithm>
#include <sys/stat.h>

#include "platform/Error.h"
#include "platform/File.h"

namespace platform {

namespace {

std::string Marked(std::string_view text, std::string_view special, char mark) {
    std::string marked;
    for (const char c : text) {
        if (special.find(c) != special.npos) marked += mark;
        marked += c;
    }
    return marked;
}

std::string ValueOf(std::string text) {
    std::replace(text.begin(), text.end(), '\n', ' ');
    return Marked(text, "\\", '\\');
}

std::string Quoted(const std::string& argument) {
    return '"' + Marked(Marked(argument, "\"`$\\", '\\'), "%", '%') + '"';
}

}  // namespace

bool CreateShortcut(const Shortcut& shortcut) {
    const std::string folder = DesktopFolder();
    if (folder.empty()) return Fail(Error::PathNotFound);
    std::string command = Quoted(shortcut.program);
    for (const std::string& each : shortcut.arguments)
        command += " " + Quoted(each);
    std::string text =
        "[Desktop Entry]\nType=Application\nName=" + ValueOf(shortcut.name) + "\nExec=" + ValueOf(command);
    if (!shortcut.icon.empty()) text += "\nIcon=" + ValueOf(shortcut.icon);

    std::string file = shortcut.name;
    std::replace(file.begin(), file.end(), '/', '-');
    const std::string path = folder + "/" + file + ".desktop";
    // Desktops start only what may be run.
    return WriteWholeFile(path, text + "\n") && (chmod(path.c_str(), 0755) == 0 || FailWithErrno());
}

}  // namespace platform
