/*
 * Gathers a library's symbols, source texts, code lines and named records into tables, and tells
 * which line or symbol a number belongs to. Add feeds them in and ends with Finish, which sorts
 * lines and symbols. FindLine and FindSymbol search by halves, so whoever adds records one by one
 * has to call Finish before asking. Lines and sources both name their file by the number that
 * InternFileName gives. Finish also tries to read the link map.
 */
#include "client/script/OrnDebugInfo.h"

#include <algorithm>

#include "client/script/OrnLibraryLoader.h"
#include "core/Paths.h"

void OrnDebugInfo::Add(const OrnLibraryLoader& library) {
    for (const auto& [name, value] : library.symbols.symbols)
        AddSymbol(value, name);
    for (const auto& [file, text] : library.sources)
        AddSource(InternFileName(file), text);
    for (const LineTable& table : library.lines) {
        const uint32_t file = InternFileName(table.file);
        for (const auto& [offset, line] : table.lines)
            AddLine(offset, file, line);
    }
    for (const NamedRecord& record : library.namedRecords)
        AddNamedRecord(record);
    Finish();
}

uint32_t OrnDebugInfo::InternFileName(const PString& name) {
    if (const uint32_t* const known = fileIds.Find(name)) return *known;
    fileNames.push_back(name);
    // Taken after the push, so the first name gets 1; FindLine subtracts it again.
    const auto id = static_cast<uint32_t>(fileNames.size());
    fileIds.Insert(name, id);
    fileIds.GrowIfCrowded();
    return id;
}

bool OrnDebugInfo::AddSource(uint32_t file, PString text) {
    if (!text.IsEmpty() && text.AsView().back() != '\n') text.Append("\n");
    return sources.Insert(file, std::move(text));
}

void OrnDebugInfo::Finish() {
    // Stable, because order decides among equals: FindLine gives the line added last at an offset,
    // FindSymbol the symbol added first.
    std::stable_sort(lines.begin(), lines.end(), [](const Line& a, const Line& b) { return a.offset < b.offset; });
    std::stable_sort(symbols.begin(), symbols.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    ReadLinkMap();
}

bool OrnDebugInfo::FindLine(uint32_t offset, PString& file, uint32_t& line) const {
    const auto behind = std::upper_bound(lines.begin(), lines.end(), offset,
                                         [](uint32_t at, const Line& each) { return at < each.offset; });
    // With lines at 0, 8 and 20, offset 12 finds the one at 8; an offset before the first line
    // finds none.
    if (behind == lines.begin()) return false;
    file = fileNames[behind[-1].file - 1];
    line = behind[-1].line;
    return true;
}

const PString* OrnDebugInfo::FindSymbol(uint32_t value) const {
    const auto behind = std::upper_bound(symbols.begin(), symbols.end(), value,
                                         [](uint32_t wanted, const auto& each) { return wanted < each.first; });
    if (behind == symbols.begin()) return nullptr;
    const auto first = std::ranges::lower_bound(symbols, behind[-1].first, {}, &std::pair<uint32_t, PString>::first);
    return &first->second;
}

void OrnDebugInfo::ReadLinkMap() {
    constexpr const char* FileName = "READONLY_wlink.map";
    constexpr size_t LongestName = 1007;
    if (hasLinkMap) return;
    std::string text;
    if (!platform::ReadWholeFile(FileName, text)) {
        PString folder;
        if (!GetEnvironmentString("PROJECT_GAMEDATA_LOCAL", folder) && !GetEnvironmentString("PROJECT_DAT", folder)) {
            return;
        }
        folder.AppendFormat("\\weenie\\orn\\%s", FileName);
        if (!platform::ReadWholeFile(folder.Text(), text)) return;
    }
    // Set only after a successful read, so until then every Finish tries again.
    hasLinkMap = true;

    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        const std::string line = text.substr(start, end - start);
        start = end + 1;
        if (line.find_first_not_of(" \t\r") == std::string::npos) continue;
        uint32_t id;
        char name[LongestName + 1];
        // A line that is not a hexadecimal number and a word ends the reading; the names before it
        // stay.
        if (platform::Scan(line.c_str(), "%x %s", &id, std::span<char>(name)) != 2) return;
        linkMap.Insert(id, name);
        linkMap.GrowIfCrowded();
    }
}
