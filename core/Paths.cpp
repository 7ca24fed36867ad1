#include "core/Paths.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "core/TextHelpers.h"

namespace {

constexpr size_t LongestPath = 1023;

// Where the file name begins.
template <class Unit>
size_t NameStart(std::basic_string_view<Unit> path) {
    constexpr Unit Separators[] = {'\\', '/', ':'};
    return path.find_last_of(Separators, path.npos, std::size(Separators)) + 1;
}

bool EndsWithSlash(const PString& path) {
    return path.AsView().ends_with('/') || path.AsView().ends_with('\\');
}

// Another program may make the folder at the same moment.
bool HaveFolder(const std::string& path) {
    return platform::IsFolder(path) || platform::CreateFolder(path) || platform::IsFolder(path);
}

struct FileSearch {
    PString pattern;
    StringList& files;
    StringList* folders;
    bool recurse;
    std::vector<std::filesystem::path> entered = {};  // from the first folder down to this one

    // `folder` is empty or ends with a separator.
    void Search(const PString& folder) {
        const std::string path = platform::ResolvePath(folder.IsEmpty() ? "." : folder.Text());
        std::error_code error;
        const std::filesystem::path real = std::filesystem::canonical(path, error);
        std::vector<platform::FolderEntry> entries;
        if (error || std::find(entered.begin(), entered.end(), real) != entered.end()) return;
        if (!platform::ListFolder(path, entries)) return;

        entered.push_back(real);
        for (const platform::FolderEntry& entry : entries) {
            const PString found = PString::Concat(folder, entry.name.c_str());
            if (WildcardMatch(entry.name.c_str(), pattern.Text())) files.Append(found);
            if (!entry.isFolder) continue;
            if (folders) folders->Append(found);
            if (recurse) Search(PString::Concat(found, "/"));
        }
        entered.pop_back();
    }
};

}  // namespace

template <class Unit>
void PathNormalizeSlashes(BasicPString<Unit>& path, Slash slash) {
    const Unit other = slash == Slash::Forward ? '\\' : '/';
    if (path.AsView().find(other) == path.AsView().npos) return;
    Unit* const text = path.MakeUnique();
    std::replace(text, text + path.Length(), other, static_cast<Unit>(slash));
}

template <class Unit>
void PathAddTrailingSeparator(BasicPString<Unit>& path, Slash slash) {
    PathNormalizeSlashes(path, slash);
    const Unit separator = static_cast<Unit>(slash);
    if (!path.IsEmpty() && !path.AsView().ends_with(separator)) path.Append(&separator, 1);
}

PString PathGetDirectory(const PString& path) {
    return path.AsView().substr(0, NameStart(path.AsView()));
}

template <class Unit>
void PathStripDirectory(BasicPString<Unit>& path) {
    if (const size_t start = NameStart(path.AsView())) path = path.AsView().substr(start);
}

void PathSetDirectory(PString& path, const PString& directory) {
    PString joined(directory);
    if (!joined.IsEmpty() && !EndsWithSlash(joined)) joined.Append("/");
    PathStripDirectory(path);
    joined.AppendString(path);
    path = std::move(joined);
}

PString PathGetExtension(const PString& path) {
    const size_t dot = path.AsView().rfind('.');
    return dot == std::string_view::npos ? PString() : path.AsView().substr(dot);
}

template <class Unit>
void PathRemoveExtension(BasicPString<Unit>& path) {
    const size_t dot = path.AsView().rfind('.');
    if (dot != path.AsView().npos) path = path.AsView().substr(0, dot);
}

void PathSetExtension(PString& path, const PString& extension) {
    const PString added(extension);  // it may be the path itself
    PathRemoveExtension(path);
    if (!added.IsEmpty() && !added.AsView().starts_with('.')) path.Append(".");
    path.AppendString(added);
}

PString GetModulePath() {
    return platform::ProgramPath().c_str();
}

PString GetCurrentDirectoryPath() {
    const std::string path = platform::CurrentFolder();
    return path.size() > LongestPath ? PString() : PString(path);
}

bool FullPath(const PString& path, PString& out) {
    const std::string full = platform::FullPath(path.Text());
    if (full.size() > LongestPath) return false;
    out = PString(full);
    return true;
}

bool FileExists(const PString& path) {
    return platform::FileExists(path.Text());
}

bool FileExists(const PString& path, platform::Access access) {
    return platform::File().Open(path.Text(), {.access = access, .sharing = platform::Sharing::All});
}

bool CreateDirectoryPath(const PString& path) {
    PString whole(path);
    PathAddTrailingSeparator(whole);
    const std::string_view levels = whole.AsView();
    for (size_t end = levels.find('/'); end != levels.npos; end = levels.find('/', end + 1)) {
        if (!HaveFolder(std::string(levels.substr(0, end + 1)))) return false;
    }
    return true;
}

void FindFiles(const PString& pattern, StringList& files, StringList* folders, bool recurse) {
    PString name(pattern);
    PathStripDirectory(name);
    FileSearch{name, files, folders, recurse}.Search(PathGetDirectory(pattern));
}

bool GetEnvironmentString(const PString& name, PString& out) {
    std::string value;
    if (!platform::ReadEnvironment(name.Text(), value)) return false;
    out = PString(value);
    return true;
}

bool EnvPathJoin(const PString& variable, const PString& file, PString& out) {
    PString path;
    if (!GetEnvironmentString(variable, path)) return false;
    if (!EndsWithSlash(path)) path.Append("/");
    path.AppendString(file);
    out = std::move(path);
    return true;
}

bool ExpandEnvPath(const PString& text, PString& out) {
    const std::string_view all = text.AsView();
    const size_t slash = std::min(all.find_first_of("/\\"), all.size());
    return EnvPathJoin(all.substr(0, slash), all.substr(std::min(slash + 1, all.size())), out);
}

template void PathNormalizeSlashes(PString&, Slash);
template void PathNormalizeSlashes(wpstring&, Slash);
template void PathAddTrailingSeparator(PString&, Slash);
template void PathAddTrailingSeparator(wpstring&, Slash);
template void PathStripDirectory(PString&);
template void PathStripDirectory(wpstring&);
template void PathRemoveExtension(PString&);
template void PathRemoveExtension(wpstring&);
