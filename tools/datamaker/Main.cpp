// Makes data files and looks into them.

#include <cstdio>

#include "client/data/DataErrorReporter.h"
#include "client/data/file/DatFileCheck.h"
#include "platform/Clock.h"
#include "platform/Memory.h"
#include "tools/datamaker/Command.h"
#include "tools/datamaker/DataMaker.h"

namespace {

// The same call as in Make, but for the flag, which must be set before MakeAll runs.
bool Missing(const Arguments& arguments) {
    DataMaker maker;
    maker.tellsPlanned = true;
    return maker.MakeAll(arguments[0], arguments[1], std::span(arguments).subspan(2));
}

bool Make(const Arguments& arguments) {
    return DataMaker().MakeAll(arguments[0], arguments[1], std::span(arguments).subspan(2));
}

bool Remake(const Arguments& arguments) {
    const CodeVersions versions = CodeVersions::Read();
    // Unknown versions do not end the run: after this notice it goes on with the same calls.
    if (versions.AreUnknown()) std::fprintf(stderr, "The build has not told what code this is: all is made anew.\n");
    DataMaker maker;
    // Must come before MakeAll. KEPT stands first, so what MakeAll gets lies one place further on
    // than in Make.
    maker.KeepResults(arguments[0], versions);
    return maker.MakeAll(arguments[1], arguments[2], std::span(arguments).subspan(3));
}

bool OpenForReading(DatFile& file, const std::string& path) {
    DatFileOpenDesc desc;
    desc.name = path.c_str();
    desc.flags = DatReadOnly;
    if (file.Open(desc)) return true;
    std::fprintf(stderr, "%s: this is no data file, or another program is writing it\n", path.c_str());
    return false;
}

bool List(const Arguments& arguments) {
    DatFile file;
    if (!OpenForReading(file, arguments[0])) return false;
    const ObjectNames names(arguments[0]);
    for (const uint32_t id : file.GetFileIds()) {
        // Empty again for each id, so that no object can show the time of the one before. The
        // format needs 19 characters and the closing null for a year of four digits, which fits in
        // 32.
        char time[32] = "";
        platform::FormatLocalTime(time, sizeof(time), "%Y-%m-%d %H:%M:%S", file.GetFileStamp(id));
        std::printf("%08x %10d  %s  %s\n", id, file.GetFileLength(id), time, GetDataIDName(id).Text());
    }
    // The check comes after the listing: a damaged file still shows what was found in it, but the
    // command fails.
    if (DatFileCheck(file.Contents()).Faults().empty()) return true;
    std::fprintf(stderr, "%s is damaged, and there may be more in it\n", arguments[0].c_str());
    return false;
}

bool Take(const Arguments& arguments) {
    DatFile file;
    if (!OpenForReading(file, arguments[0])) return false;
    DatFileBuffer buffer;
    // The object is read before TARGET is touched, so a wrong name leaves an older TARGET as it
    // was.
    if (!file.ReadFile(ObjectNames(arguments[0]).Find(arguments[1]), buffer)) {
        std::fprintf(stderr, "%s has no object %s\n", arguments[0].c_str(), arguments[1].c_str());
        return false;
    }
    // A view into `buffer`, which must live until the bytes are written.
    const std::string_view bytes(reinterpret_cast<const char*>(buffer.data.get()), buffer.length);
    if (platform::WriteWholeFile(arguments[2], bytes)) return true;
    std::fprintf(stderr, "%s cannot be written\n", arguments[2].c_str());
    return false;
}

// Goes by the bytes alone: a file that is too damaged to be opened can still be told what is wrong with it. An
// unfinished change is finished first, in memory.
bool Check(const Arguments& arguments) {
    // `file` and `contents` are declared out here because `bytes` merely points into one of them
    // and must stay valid for the check. OpenForReading is not used, since a file that cannot be
    // opened is no failure yet: its raw bytes are tried next.
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = arguments[0].c_str();
    desc.flags = DatReadOnly;
    std::string contents;
    std::span<const uint8_t> bytes;
    if (file.Open(desc)) {
        bytes = file.Contents();
    } else if (platform::ReadWholeFile(arguments[0], contents)) {
        bytes = {reinterpret_cast<const uint8_t*>(contents.data()), contents.size()};
    } else {
        std::fprintf(stderr, "%s cannot be read\n", arguments[0].c_str());
        return false;
    }
    const DatFileCheck check(bytes);
    for (const std::string& fault : check.Faults())
        std::printf("%s\n", fault.c_str());
    std::printf("%s: %u files, %s\n", arguments[0].c_str(), check.FileCount(),
                check.Faults().empty() ? "sound" : "damaged");
    // Faults end in exit code 1, just as an unreadable file does. The two differ in where they are
    // told: faults on stdout, the other on stderr.
    return check.Faults().empty();
}

// The functions index their arguments without looking at the count, so the number given here must
// cover the highest index that is read: Take reads arguments[2] and asks for 3.
const Command commands[] = {
    {"make", "SOURCES FOLDER MORE_SOURCES...", "makes a data file in FOLDER from every folder in SOURCES", 2, Make},
    {"remake", "KEPT SOURCES FOLDER MORE...", "the same, but only of what has changed since; results lie in KEPT", 3,
     Remake},
    {"list", "FILE", "tells id, length, time and name of all stored objects", 1, List},
    {"take", "FILE OBJECT TARGET", "writes a stored object to TARGET", 3, Take},
    {"check", "FILE", "tells what is wrong with a data file", 1, Check},
    {"missing", "SOURCES FOLDER MORE_SOURCES...", "as make, and lists what sources name and nobody has made yet", 2,
     Missing},
};

}  // namespace

int main(int count, char** texts) {
    platform::KeepHeap();
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Print));
    // Without a command, count is 1 and both ends are texts + 1, so the list is empty. "take FILE
    // OBJECT TARGET" makes count 5 and leaves three arguments.
    const Arguments arguments(texts + std::min(count, 2), texts + count);
    for (const Command* command : Command::All()) {
        // A known command with a wrong number of arguments matches nothing here and falls through
        // to the help, which ends with 2; a command that has run gives 0 or 1.
        if (count > 1 && std::string(texts[1]) == command->name && command->Accepts(arguments.size())) {
            return command->run(arguments) ? 0 : 1;
        }
    }
    for (const Command* command : Command::All()) {
        std::fprintf(stderr, "datamaker %-7s %-34s %s\n", command->name, command->arguments, command->purpose);
    }
    std::fprintf(stderr, "An OBJECT or TABLE is told by its name, \"actions.emp\", or by its id, \"23000010\".\n");
    return 2;
}
