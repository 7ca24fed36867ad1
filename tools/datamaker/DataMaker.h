#pragma once

// Makes data files from folders of sources. What the kinds of sources use stands first (SourceKind.h).
//
// A folder may hold a document "datafile.txt" that says what is to stand in the file's header:
//
//     type [ 1 ]  id [ 0 ]  version [ 3 ]     # by which the client knows the file
//     block_size [ 1024 ]
//     owner [ root.imp ]                      # the source whose id the header carries
//
// A data file is replaced as a whole, and only when all its sources were in order.

#include <map>
#include <span>
#include <vector>

#include "client/data/file/DatFile.h"
#include "core/document/PFileParser.h"
#include "tools/datamaker/SourceKind.h"

class DataMaker {
public:
    // False, after telling it, when another source has stored something under that id.
    [[nodiscard]] bool Store(uint32_t id, std::span<const uint8_t> bytes);
    [[nodiscard]] bool Store(uint32_t id, const PackObj& record);
    // The source as a text document; null when it is none, which is told. So is what a kind reports at its nodes, and
    // errors among that spoil the file too.
    PFileNode* Document();
    // The id of another source, of any data file, by its name. 0, after telling it, when there is none.
    uint32_t IdOf(std::string_view name);
    // Where a source lies, for those who look into others. Empty, after telling it, when there is none.
    std::string PathOf(std::string_view name);
    // Tells what is wrong with the source, which spoils the file. Answers false.
    bool Fail(const std::string& message);

    // Makes a file in `target` from every folder in `sources`. False when one of them could not be made.
    [[nodiscard]] bool MakeAll(const std::string& sources, const std::string& target);

private:
    struct Folder {
        std::string name;
        std::string path;
        std::vector<Source> sources;
    };

    bool FindFolders(const std::string& path);
    bool FindSources(const std::string& path, Folder& folder);
    bool AddSource(const std::string& path, const std::string& fileName, Folder& folder);
    bool MakeFile(const Folder& folder, const std::string& target);
    bool ReadSettings(const Folder& folder, DatFileOpenDesc& desc, uint32_t& owner);
    bool MakeSource(const Source& source);
    bool TellReports();

    std::vector<Folder> folders;
    std::map<std::string, uint32_t, std::less<>> ids;  // by name
    // The file and the source at hand.
    DatFile* file = nullptr;
    std::map<uint32_t, std::string> stored;  // which source stored what
    std::string path;
    PFileNode document;
    bool hasFailed = false;
};
