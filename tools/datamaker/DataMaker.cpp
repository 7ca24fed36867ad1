#include "tools/datamaker/DataMaker.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr const char* Settings = "datafile.txt";
constexpr size_t IdDigits = 8;

// "23000001-actions.emp" is 0x23000001 and "actions.emp".
bool SplitName(const std::string& fileName, uint32_t& id, std::string& name) {
    constexpr const char* Digits = "0123456789abcdefABCDEF";
    if (fileName.size() < IdDigits + 2 || fileName.find_first_not_of(Digits) != IdDigits || fileName[IdDigits] != '-') {
        return false;
    }
    id = static_cast<uint32_t>(std::stoul(fileName.substr(0, IdDigits), nullptr, 16));
    name = fileName.substr(IdDigits + 1);
    return id != 0;
}

}  // namespace

bool DataMaker::Fail(const std::string& message) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), message.c_str());
    hasFailed = true;
    return false;
}

bool DataMaker::Store(uint32_t id, std::span<const uint8_t> bytes) {
    const auto [other, isNew] = stored.emplace(id, path);
    if (!isNew) return Fail(platform::Format("%08x is stored already, by %s", id, other->second));
    return file->WriteFile(id, bytes) || Fail(platform::Format("%u bytes cannot be stored as %08x", bytes.size(), id));
}

bool DataMaker::Store(uint32_t id, const PackObj& record) {
    std::vector<uint8_t> bytes(record.GetPackSize());
    record.Pack(bytes);
    return Store(id, bytes);
}

PFileNode* DataMaker::Document() {
    PFileParser parser;
    return parser.ParseFile(document, path.c_str()) ? &document : nullptr;
}

uint32_t DataMaker::IdOf(std::string_view name) {
    const auto found = ids.find(name);
    if (found != ids.end()) return found->second;
    Fail(platform::Format("there is no \"%s\"", std::string(name)));
    return 0;
}

std::string DataMaker::PathOf(std::string_view name) {
    for (const Folder& folder : folders) {
        const auto found = std::ranges::find(folder.sources, name, &Source::name);
        if (found != folder.sources.end()) return found->path;
    }
    Fail(platform::Format("there is no \"%s\"", std::string(name)));
    return {};
}

bool DataMaker::MakeAll(const std::string& sources, const std::string& target) {
    bool isGood = FindFolders(sources);
    for (const Folder& folder : folders) {
        if (isGood) isGood = MakeFile(folder, target);
    }
    return isGood;
}

// All names are known before the first source is read: they may name one another.
bool DataMaker::FindFolders(const std::string& sources) {
    path = sources;
    std::vector<platform::FolderEntry> entries;
    if (!platform::ListFolder(sources, entries)) return Fail("cannot be read");
    bool isGood = true;
    for (const platform::FolderEntry& entry : entries) {
        if (!entry.isFolder) continue;
        folders.push_back({entry.name, sources + "/" + entry.name, {}});
        isGood &= FindSources(folders.back().path, folders.back());
    }
    return isGood;
}

bool DataMaker::FindSources(const std::string& place, Folder& folder) {
    path = place;
    std::vector<platform::FolderEntry> entries;
    if (!platform::ListFolder(place, entries)) return Fail("cannot be read");
    bool isGood = true;
    for (const platform::FolderEntry& entry : entries) {
        const std::string entryPath = place + "/" + entry.name;
        if (entry.isFolder) {
            isGood &= FindSources(entryPath, folder);
        } else if (entryPath != folder.path + "/" + Settings) {
            isGood &= AddSource(entryPath, entry.name, folder);
        }
    }
    return isGood;
}

bool DataMaker::AddSource(const std::string& place, const std::string& fileName, Folder& folder) {
    Source source{place, {}, 0};
    path = place;
    if (!SplitName(fileName, source.id, source.name))
        return Fail("the name must begin with an id, as in 23000001-actions.emp");
    // Files of several languages have the same sources.
    if (ids.emplace(source.name, source.id).first->second != source.id) {
        return Fail("another source has the same name and another id");
    }
    folder.sources.push_back(std::move(source));
    return true;
}

bool DataMaker::ReadSettings(const Folder& folder, DatFileOpenDesc& desc, uint32_t& owner) {
    path = folder.path + "/" + Settings;
    if (!platform::FileExists(path)) return true;
    hasFailed = false;
    PFileNode* const settings = Document();
    if (!settings) return TellReports(), false;
    const struct {
        const char* name;
        uint32_t& value;
    } numbers[] = {{"type", desc.dataSetType},
                   {"id", desc.dataSetId},
                   {"version", reinterpret_cast<uint32_t&>(desc.dataVersion)},
                   {"block_size", desc.blockSize}};
    for (const RefHandle<PFileNode>& node : settings->Children()) {
        PFileNode* const value = node->GetSingleChild();
        const auto number = std::ranges::find_if(numbers, [&](const auto& each) { return node->ValueIs(each.name); });
        if (value && node->ValueIs("owner")) {
            owner = IdOf(value->GetString().AsView());
        } else if (!value || number == std::end(numbers) || !value->GetUInt(number->value)) {
            node->ReportError("\"%s\" is no setting of a data file", node->GetString());
        }
    }
    return TellReports() && !hasFailed;
}

bool DataMaker::MakeFile(const Folder& folder, const std::string& target) {
    DatFileOpenDesc desc;
    desc.name = (folder.name + ".dat").c_str();
    desc.directory = target.c_str();
    desc.flags = DatCreate | DatMayGrow | DatNameAtClose;
    desc.blockSize = 1024;
    uint32_t owner = 0;
    bool isGood = ReadSettings(folder, desc, owner);

    DatFile made;
    path = DiskFile::JoinPath(desc.directory, desc.name).Text();
    if (!made.Open(desc)) return Fail("cannot be written");
    made.SetOwnerWord(owner);
    file = &made;
    stored.clear();
    for (const Source& source : folder.sources)
        isGood &= MakeSource(source);
    path = DiskFile::JoinPath(desc.directory, desc.name).Text();
    return isGood && (made.Close() || Fail("cannot be written"));
}

bool DataMaker::MakeSource(const Source& source) {
    path = source.path;
    document.Clear();
    hasFailed = false;
    const SourceKind::Make make = SourceKind::Find(source.name);
    if (!make) return Fail("nobody knows this kind of source");
    const bool isMade = make(*this, source);
    return TellReports() && isMade && !hasFailed;
}

// False when there were errors among them.
bool DataMaker::TellReports() {
    const PFileDiagnostics* const diagnostics = document.Diagnostics();
    if (!diagnostics) return true;
    for (const PString& message : diagnostics->messages)
        std::fprintf(stderr, "%s\n", message.Text());
    return diagnostics->errors == 0;
}
