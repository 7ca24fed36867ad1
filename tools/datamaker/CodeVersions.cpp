/*
 * Writes a list of fingerprints beside a linked program, one for each folder of kinds, and reads
 * it back when that program runs. Write sorts the linker's files into parts, joins them by the
 * names that one needs and another defines, and mixes the code of all parts that a folder reaches
 * into its version. Read gives these versions out only if the program's own fingerprint in the
 * list still fits.
 */
#include "tools/datamaker/CodeVersions.h"

#include <cstdio>
#include <set>
#include <sstream>
#include <unordered_map>
#include <vector>

#include "platform/File.h"
#include "platform/Fingerprint.h"
#include "platform/Format.h"
#include "platform/ObjectCode.h"
#include "tools/datamaker/Command.h"

namespace {

constexpr const char* Ending = ".versions";

// Libraries, and folders of kinds.
struct Part {
    platform::Fingerprint code;
    std::vector<std::string> needed;
    std::set<std::string> leadsTo;
};
using Parts = std::map<std::string, Part>;

// "CMakeFiles/land_kinds.dir/kinds/land/Ground.cpp.o" belongs to "land_kinds", "client/scene/land/libland.a" is "land".
std::string PartOf(const std::string& file) {
    const size_t end = file.rfind(file.ends_with(".a") ? ".a" : ".dir/");
    if (end == file.npos) return {};
    const std::string name = file.substr(0, end);
    return name.substr(name.rfind('/') + 1).substr(file.ends_with(".a") ? 3 : 0);
}
std::string KindsOf(const std::string& library) {
    return library + "_kinds";
}

bool PrintOfFile(const std::string& path, uint64_t& print) {
    std::string bytes;
    if (!platform::ReadWholeFile(path, bytes)) return false;
    print = platform::Fingerprint().Add(bytes).Value();
    return true;
}

// The rule of a makefile: "datamaker: Main.cpp.o \ libland.a \ ..." and, behind an empty line, one for each file.
std::vector<std::string> ReadLinkerList(const std::string& path) {
    std::string text;
    std::vector<std::string> files;
    if (!platform::ReadWholeFile(path, text)) return files;
    std::istringstream words(text.substr(0, text.find("\n\n")));
    for (std::string word; words >> word;) {
        if (word != "\\" && !word.ends_with(':')) files.push_back(word);
    }
    return files;
}

// A name that is in `reached` already ends the walk, so parts that need one another do not keep it
// running for ever.
void Follow(const Parts& parts, const std::string& name, std::set<std::string>& reached) {
    const auto part = parts.find(name);
    if (part == parts.end() || !reached.insert(name).second) return;
    for (const std::string& next : part->second.leadsTo)
        Follow(parts, next, reached);
}

const Command command("versions", "PROGRAM LINKER_LIST", "tells the maker, once it is linked, what code it has", 2,
                      [](const Arguments& arguments) { return CodeVersions::Write(arguments[0], arguments[1]); });

}  // namespace

bool CodeVersions::Write(const std::string& program, const std::string& linkerList) {
    Parts parts;
    std::unordered_map<std::string, std::string> owners;  // of names
    platform::Fingerprint forAll;
    const auto fail = [](const std::string& file) {
        return std::fprintf(stderr, "%s cannot be read\n", file.c_str()), false;
    };
    const std::vector<std::string> files = ReadLinkerList(linkerList);
    if (files.empty()) return fail(linkerList);
    for (const std::string& file : files) {
        const std::string name = PartOf(file);
        platform::ObjectCode code;
        // What belongs to no part, or cannot be read as object code, goes into `forAll` with its
        // plain bytes. Each version starts from there, so a change in such a file changes them
        // all.
        if (name.empty() || !platform::ReadObjectCode(file, code)) {
            uint64_t print = 0;
            if (!PrintOfFile(file, print)) return fail(file);
            forAll.Add(print);
            continue;
        }
        Part& part = parts[name];
        part.code.Add(code.fingerprint);
        part.needed.insert(part.needed.end(), code.needed.begin(), code.needed.end());
        // Where several parts define a name, the first in the linker's order owns it.
        for (std::string& each : code.defined)
            owners.try_emplace(std::move(each), name);
    }
    for (auto& [name, part] : parts) {
        for (const std::string& each : part.needed) {
            if (const auto owner = owners.find(each); owner != owners.end()) part.leadsTo.insert(owner->second);
        }
        // The library counts even when its folder needs no name of it: "land_kinds" leads to
        // "land" if both are there.
        if (const auto kinds = parts.find(KindsOf(name)); kinds != parts.end()) kinds->second.leadsTo.insert(name);
    }

    uint64_t print = 0;
    if (!PrintOfFile(program, print)) return fail(program);
    std::string text = platform::Format("%016llx program\n", print);
    for (const auto& [name, part] : parts) {
        // The line bears the name of the library, but the walk begins at its folder: "land" gets
        // the version of all that "land_kinds" reaches.
        if (!parts.contains(KindsOf(name))) continue;
        std::set<std::string> reached;
        Follow(parts, KindsOf(name), reached);
        // `reached` is sorted, so the same code gives the same version whatever way the walk took.
        platform::Fingerprint version = forAll;
        for (const std::string& each : reached)
            version.Add(each).Add(parts.at(each).code.Value());
        text += platform::Format("%016llx %s\n", version.Value(), name);
    }
    return platform::WriteWholeFile(program + Ending, text);
}

CodeVersions CodeVersions::Read() {
    CodeVersions read;
    std::string text;
    uint64_t print = 0;
    const std::string program = platform::ProgramPath();
    if (!platform::FileExists(program + Ending) || !platform::ReadWholeFile(program + Ending, text)) return read;
    std::istringstream lines(text);
    uint64_t version = 0;
    // Numbers are read as hexadecimal, the way Write put them down. Reading ends at the first pair
    // that does not fit.
    for (std::string name; lines >> std::hex >> version >> name;)
        read.Set(name, version);
    // A program that was linked anew no longer fits an old list. The empty answer makes AreUnknown
    // true, and each folder's version 0.
    if (!PrintOfFile(program, print) || read.Of("program") != print) return {};
    return read;
}
