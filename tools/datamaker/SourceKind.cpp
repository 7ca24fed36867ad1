/*
 * Keeps a table from endings to the kinds that make such sources. A SourceKind enters itself under
 * its endings while it is constructed, and Find looks a name up by what begins at its last dot.
 * The table holds bare pointers, so a kind must live as long as Find may be called.
 */
#include "tools/datamaker/SourceKind.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "platform/Text.h"

namespace {

struct IsLess {
    bool operator()(const std::string& a, const std::string& b) const {
        return platform::CompareNoCase(a.c_str(), b.c_str()) < 0;
    }
};

// Made by the first kind that comes: they all come before the program begins, in no order.
std::map<std::string, const SourceKind*, IsLess>& Kinds() {
    static std::map<std::string, const SourceKind*, IsLess> kinds;
    return kinds;
}

// "tools/icons/Icon.cpp" is cut to "tools/icons" and gives "icons". Without a slash nothing is cut
// and the whole name comes back.
std::string LastFolderOf(std::string file) {
    file.resize(std::min(file.rfind('/'), file.size()));
    return file.substr(file.rfind('/') + 1);
}

}  // namespace

SourceKind::SourceKind(std::initializer_list<std::string_view> endings, Make makeSource, Results results,
                       std::source_location place)
    : make(std::move(makeSource)),
      areResultsKept(results != Results::MadeAnew),
      comesAfterOthers(results == Results::KeptAfterOthers),
      codeFolder(LastFolderOf(place.file_name())) {
    for (const std::string_view ending : endings) {
        // The table ignores case, so ".EMP" and ".emp" clash. Were that let pass, the order of
        // construction would decide which kind wins.
        if (Kinds().emplace(ending, this).second) continue;
        std::fprintf(stderr, "two kinds of sources end in \"%s\"\n", std::string(ending).c_str());
        std::abort();
    }
}

const SourceKind* SourceKind::Find(std::string_view name) {
    const size_t dot = name.rfind('.');
    const auto found = dot == name.npos ? Kinds().end() : Kinds().find(std::string(name.substr(dot)));
    return found == Kinds().end() ? nullptr : found->second;
}
