// Makes an iteration for patch servers of two states of a game's data files.

#include "mendclient/datfiles/Iteration.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/File.h"
#include "tools/show/Verb.h"

using namespace online;

namespace {

bool Open(DatFile& file, const char* folder, const std::string& name) {
    DatFileOpenDesc desc;
    desc.name = name.c_str();
    desc.directory = folder;
    desc.flags = DatReadOnly;
    return file.Open(desc);
}

// Compares each .dat file of the new folder with its namesake in the old one and packs the
// differences into one file on the shelf.
int MakeIteration(Verb::Arguments arguments) {
    if (arguments.size() != 4) return Verb::Misused;
    const auto [number, before, after, shelf] = std::array{arguments[0], arguments[1], arguments[2], arguments[3]};
    Iteration iteration;
    // atoi gives 0 for text that is no number, so the check for 0 below refuses such text as well.
    iteration.number = static_cast<uint32_t>(std::atoi(number));
    std::vector<platform::FolderEntry> entries;
    if (iteration.number == 0 || !platform::ListFolder(after, entries)) return Verb::Misused;
    for (const platform::FolderEntry& each : entries) {
        DatFile oldFile, newFile;
        // Only the new folder is listed, so a file that the old one alone has is passed over
        // without a word.
        if (!each.name.ends_with(".dat") || !Open(newFile, after, each.name)) continue;
        // Without an old state there is nothing to compare with, so the file gets a message but no
        // place in the iteration.
        if (!Open(oldFile, before, each.name)) {
            std::printf("%s is new: let it be fetched whole\n", each.name.c_str());
            continue;
        }
        Iteration::DataFile changed = Iteration::Compare(each.name.c_str(), oldFile, newFile);
        std::printf("%s: %zu changes\n", each.name.c_str(), changed.changes.size());
        // Equal files stay out. The move comes last because the line above still needs the
        // changes.
        if (!changed.changes.empty()) iteration.files.push_back(std::move(changed));
    }
    const SmartBuffer packed = iteration.Pack();
    const std::string path = std::string(shelf) + "/" + Iteration::NameOf(iteration.number).CString();
    (void)platform::CreateFolder(std::string(shelf) + "/" + Iteration::Folder);
    // The result of CreateFolder is dropped: if the folder is missing after all, this write fails
    // and is reported.
    if (!platform::WriteWholeFile(path, {reinterpret_cast<const char*>(packed.Data()), packed.Size()})) {
        std::fprintf(stderr, "%s cannot be written\n", path.c_str());
        return 1;
    }
    std::printf("%s: %u bytes\n", path.c_str(), packed.Size());
    return 0;
}

const Verb iteration("iteration",
                     "NUMBER OLDFOLDER NEWFOLDER SHELF: what makes the new data files of the old ones, for the patch "
                     "server that gives out SHELF",
                     MakeIteration);

}  // namespace
