/*
 * Keeps a set of texts on disk so that they stay in step with one another. Set changes memory
 * only; Write then puts all that is newer than its file into the common file, and Settle moves it
 * from there into the single files. The constructor reads a common file that was left behind and
 * finishes that move. Until the common file is gone, readers must ask FindNewer before they trust
 * a single file.
 */
#include "standin/game/KeptFiles.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "platform/File.h"
#include "platform/FileUpdate.h"

namespace standin {

namespace {

constexpr const char *News = "news", *Ending = ".txt";  // of the common file; of all others

}  // namespace

KeptFiles::KeptFiles(std::string ownFolder) : folder(std::move(ownFolder)) {
    std::string news;
    if (folder.empty() || !platform::ReadWholeFile(folder + "/" + News, news)) return;
    // For each a line with its name and its length, and the text.
    for (size_t at = 0, end; (end = news.find('\n', at)) != news.npos;) {
        // The length stands behind the last space, so a name may hold spaces itself. For "a.txt 5"
        // the five bytes after the line end are the text, whatever they contain.
        const size_t space = std::min(news.rfind(' ', end), end);
        const size_t length = std::strtoul(news.c_str() + space, nullptr, 10);
        // Stops at an empty name or a text that would run past the end; what was read before
        // stays.
        if (space <= at || length > news.size() - end - 1) break;
        texts[news.substr(at, space - at)].text = news.substr(end + 1, length);
        at = end + 1 + length;
    }
    Settle(true);
}

std::set<std::string> KeptFiles::List() const {
    std::set<std::string> names;
    std::vector<platform::FolderEntry> files;
    if (!folder.empty()) (void)platform::ListFolder(folder, files);
    for (const platform::FolderEntry& file : files) {
        // The common file has no such ending and so is not listed.
        if (file.name.ends_with(Ending)) names.insert(file.name);
    }
    for (const auto& [name, kept] : texts)
        names.insert(name);
    return names;
}

const std::string* KeptFiles::FindNewer(const std::string& name) const {
    const auto found = texts.find(name);
    return found == texts.end() || found->second.isInFile ? nullptr : &found->second.text;
}

void KeptFiles::Set(const std::string& name, std::string text) {
    if (folder.empty()) return;
    Kept& kept = texts[name + Ending];
    if (kept.text == text) return;
    // Fresh, so it waits for its own file, and not in it, so WriteNews takes it along.
    kept = {std::move(text), true, false};
    isNews = true;
}

void KeptFiles::Write(bool toAllFiles) {
    // If this fails, isNews stays set: the next turn tries again, and no single file is touched
    // before that.
    if (isNews && !WriteNews()) return;
    isNews = false;
    Settle(toAllFiles);
    // After Settle, so a text set since the last turn is passed over once. One that is set anew
    // before each turn gets its file only when all are written.
    for (auto& [name, kept] : texts)
        kept.isFresh = false;
}

bool KeptFiles::WriteNews() {
    // Makes the folders from the top down: for a/b/c first a, then a/b, then the whole. Failing at
    // a part does not matter, as it may exist already; failing at the whole ends it.
    for (size_t end = folder.find('/'); !platform::IsFolder(folder); end = folder.find('/', end + 1)) {
        if (!platform::CreateFolder(folder.substr(0, end)) && end == folder.npos) break;
    }
    std::string news;
    for (const auto& [name, kept] : texts) {
        if (!kept.isInFile) news += name + " " + std::to_string(kept.text.size()) + "\n" + kept.text;
    }
    return WriteFile(News, news);
}

// The disk has the common file before the first of the others changes, and those before it goes.
void KeptFiles::Settle(bool all) {
    const auto isDue = [all](const auto& each) { return !each.second.isInFile && (all || !each.second.isFresh); };
    if (std::ranges::none_of(texts, isDue)) return;
    platform::FlushFolder(folder);
    for (auto& each : texts) {
        if (!isDue(each)) continue;
        each.second.isInFile = WriteFile(each.first, each.second.text);
        // One success is enough for a turn. After a failure the loop goes on, so a file that
        // cannot be written does not block those behind it.
        if (each.second.isInFile && !all) break;
    }
    platform::FlushFolder(folder);
    const bool areAllInFiles = std::ranges::all_of(texts, [](const auto& each) { return each.second.isInFile; });
    if (areAllInFiles) (void)platform::DeleteFile(folder + "/" + News);
}

bool KeptFiles::WriteFile(const std::string& name, const std::string& text) {
    const std::string path = folder + "/" + name;
    const bool isWritten = platform::WriteWholeFile(path, text);
    if (isWritten) {
        // Forgotten after a success, so that a later failure is reported again.
        failed.erase(name);
    } else if (failed.insert(name).second) {
        std::fprintf(stderr, "game: %s cannot be written\n", path.c_str());
    }
    return isWritten;
}

}  // namespace standin
