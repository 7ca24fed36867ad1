#pragma once

// What a library tells about its own source: lines, symbols, texts, and names of ids. It is gathered record by record;
// Finish sorts what is searched. Names and texts that are there already stay as they are.

#include <cstdint>
#include <utility>
#include <vector>

#include "client/script/OrnLibraryRecords.h"
#include "core/HashTable.h"

class OrnLibraryLoader;

class OrnDebugInfo {
public:
    struct Line {
        uint32_t offset;  // of the code, in bytes
        uint32_t file;
        uint32_t line;
    };

    // All of a library, finished.
    void Add(const OrnLibraryLoader& library);

    // The number of a file name, from 1 on.
    uint32_t InternFileName(const PString& name);
    void AddLine(uint32_t offset, uint32_t file, uint32_t line) { lines.push_back({offset, file, line}); }
    void AddSymbol(uint32_t value, const PString& name) { symbols.emplace_back(value, name); }
    // A text that does not end its last line gets an end of line. False when the file has one already.
    bool AddSource(uint32_t file, PString text);
    bool AddNamedRecord(const NamedRecord& record) { return namedRecords.Insert(record.name, record); }
    void Finish();

    // The line that the instruction at an offset belongs to. False when nothing is known of it.
    [[nodiscard]] bool FindLine(uint32_t offset, PString& file, uint32_t& line) const;
    // The last symbol whose value is not above, and the first one with that value; null when there is none.
    const PString* FindSymbol(uint32_t value) const;
    const PString* FindSource(uint32_t file) const { return sources.Find(file); }
    const NamedRecord* FindNamedRecord(const PString& name) const { return namedRecords.Find(name); }
    // In the order of the code.
    const std::vector<Line>& Lines() const { return lines; }
    const std::vector<std::pair<uint32_t, PString>>& Symbols() const { return symbols; }
    // Its names count from 1.
    const std::vector<PString>& FileNames() const { return fileNames; }
    const PString* FindId(uint32_t id) const { return linkMap.Find(id); }

private:
    // Names of ids, from a file that developers have. It is read once, as soon as there is one.
    void ReadLinkMap();

    std::vector<Line> lines;
    std::vector<std::pair<uint32_t, PString>> symbols;
    HashTable<uint32_t, PString> sources;
    HashTable<PString, NamedRecord> namedRecords;
    HashTable<uint32_t, PString> linkMap;
    bool hasLinkMap = false;
    std::vector<PString> fileNames;
    HashTable<PString, uint32_t> fileIds;
};
