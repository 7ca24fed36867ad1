// The friends of everybody, whom he ignores, and how he was called in the game, in a file with a line for each: whose,
// what, and who, with tabs between.

#include <algorithm>
#include <cstdio>

#include "platform/CodePage.h"
#include "platform/File.h"
#include "standin/presence/PresenceServer.h"

namespace standin {

namespace {

constexpr std::string_view Friend = "friend", Ignored = "ignores", Called = "called";

// Cuts the next word off the front of the line, together with its tab: of anna, friend and bert it
// gives anna and leaves the other two. Without a tab the whole line is the word and nothing is
// left; min keeps the step within the line.
std::string_view TakeWord(std::string_view& line) {
    const std::string_view word = line.substr(0, line.find('\t'));
    line.remove_prefix(std::min(line.size(), word.size() + 1));
    return word;
}

}  // namespace

// A tab or line break within a name would split its line when the file is read again. An empty
// name passes.
bool PresenceServer::FitsIntoLine(const Name& name) {
    return std::ranges::all_of(name, [](char16_t unit) { return unit >= u' '; });
}

void PresenceServer::KeepListsIn(const std::string& file) {
    listsFile = file;
    std::string text;
    (void)platform::ReadWholeFile(file, text);
    for (std::string_view rest = text; !rest.empty();) {
        std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(rest.size(), line.size() + 1));
        const Name whose = platform::FromUtf8(TakeWord(line));
        const std::string_view what = TakeWord(line);
        // Tested before lists[whose] makes an entry, so a line with an unknown word or without a
        // name leaves nothing behind.
        if (line.empty() || (what != Friend && what != Ignored && what != Called)) continue;
        Lists& his = lists[whose];
        const Name name = platform::FromUtf8(line);
        if (what == Called) {
            // WriteLists puts these down oldest first, so the order of the lines keeps the latest
            // name at the end.
            his.called.push_back(name);
            bearers[name] = whose;
        } else {
            (what == Friend ? his.friends : his.ignored).insert(name);
        }
    }
}

void PresenceServer::WriteLists() {
    // The flag is cleared here, so turns without a change write nothing.
    if (!std::exchange(areListsNews, false) || listsFile.empty()) return;
    std::string text;
    const auto write = [&](const Name& whose, std::string_view what, const auto& names) {
        const std::string head = platform::ToUtf8(whose) + "\t" + std::string(what) + "\t";
        for (const Name& each : names)
            text += head + platform::ToUtf8(each) + "\n";
    };
    for (const auto& [name, his] : lists) {
        // This name begins the lines, and it has not passed the test that Change and NoteCalled
        // make for names within the lists.
        if (!FitsIntoLine(name)) continue;
        write(name, Friend, his.friends);
        write(name, Ignored, his.ignored);
        write(name, Called, his.called);
    }
    const std::string folder = listsFile.substr(0, listsFile.find_last_of('/'));
    if (!platform::IsFolder(folder)) (void)platform::CreateFolder(folder);
    if (!platform::WriteWholeFile(listsFile, text))
        std::fprintf(stderr, "presence: %s cannot be written\n", listsFile.c_str());
}

}  // namespace standin
