// Makes data files and looks into them.

#include <cstdio>
#include <cstdlib>

#include "client/data/DataErrorReporter.h"
#include "client/data/file/DatFileCheck.h"
#include "platform/Clock.h"
#include "tools/datamaker/Command.h"
#include "tools/datamaker/DataMaker.h"

namespace {

bool Make(const Arguments& arguments) {
    return DataMaker().MakeAll(arguments[0], arguments[1]);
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
    for (const uint32_t id : file.GetFileIds()) {
        char time[32] = "";
        platform::FormatLocalTime(time, sizeof(time), "%Y-%m-%d %H:%M:%S", file.GetFileStamp(id));
        std::printf("%08x %10d  %s\n", id, file.GetFileLength(id), time);
    }
    if (DatFileCheck(file.Contents()).Faults().empty()) return true;
    std::fprintf(stderr, "%s is damaged, and there may be more in it\n", arguments[0].c_str());
    return false;
}

bool Take(const Arguments& arguments) {
    DatFile file;
    if (!OpenForReading(file, arguments[0])) return false;
    DatFileBuffer buffer;
    if (!file.ReadFile(static_cast<uint32_t>(std::strtoul(arguments[1].c_str(), nullptr, 16)), buffer)) {
        std::fprintf(stderr, "%s has no file %s\n", arguments[0].c_str(), arguments[1].c_str());
        return false;
    }
    const std::string_view bytes(reinterpret_cast<const char*>(buffer.data.get()), buffer.length);
    if (platform::WriteWholeFile(arguments[2], bytes)) return true;
    std::fprintf(stderr, "%s cannot be written\n", arguments[2].c_str());
    return false;
}

// Goes by the bytes alone: a file that is too damaged to be opened can still be told what is wrong with it. An
// unfinished change is finished first, in memory.
bool Check(const Arguments& arguments) {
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
    return check.Faults().empty();
}

const Command commands[] = {
    {"make", "SOURCES FOLDER", "makes a data file in FOLDER from every folder in SOURCES", 2, Make},
    {"list", "FILE", "tells id, length and time of all stored files", 1, List},
    {"take", "FILE ID TARGET", "writes a stored file to TARGET", 3, Take},
    {"check", "FILE", "tells what is wrong with a data file", 1, Check},
};

}  // namespace

int main(int count, char** texts) {
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Print));
    const Arguments arguments(texts + std::min(count, 2), texts + count);
    for (const Command* command : Command::All()) {
        if (count > 1 && std::string(texts[1]) == command->name && command->Accepts(arguments.size())) {
            return command->run(arguments) ? 0 : 1;
        }
    }
    for (const Command* command : Command::All()) {
        std::fprintf(stderr, "datamaker %-5s %-34s %s\n", command->name, command->arguments, command->purpose);
    }
    return 2;
}
