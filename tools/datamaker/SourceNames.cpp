/*
 * Gives sources lasting ids and keeps them in a text file. Open fills two maps that mirror each
 * other, `ids` by name and `names` by id; Use and UseAs add to them or mark a name as in use, and
 * Save writes them back if an id was added or changed. Names from the file are not in use at
 * first: Find gives 0 for them until Use or UseAs has met them, yet their ids stay taken.
 */
#include "tools/datamaker/SourceNames.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

#include "client/data/DataTypes.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Text.h"

namespace {

constexpr const char* Heading =
    "# The ids of all sources, by name. The maker adds new ones; they belong to the sources.\n";

// FNV-1a. It decides ids, but only until they are written down.
uint32_t NumberOf(std::string_view name) {
    // Case is dropped here as it is in NoCaseLess, so that names which count as one get the same
    // number.
    uint32_t hash = 0x811C9DC5;
    for (const char c : name)
        hash = (hash ^ static_cast<uint8_t>(platform::ToLower(c))) * 0x01000193;
    return hash;
}

// "23a41c07 actions.emp"
bool ReadLine(const std::string& line, uint32_t& id, std::string& name) {
    constexpr size_t Digits = 8;
    // The first character that is no hex digit must be at 8, so exactly eight digits stand there:
    // stoul finds a number, and it fits into 32 bits.
    if (line.size() < Digits + 2 || line.find_first_not_of("0123456789abcdefABCDEF") != Digits || line[Digits] != ' ') {
        return false;
    }
    id = static_cast<uint32_t>(std::stoul(line, nullptr, 16));
    name = line.substr(Digits + 1);
    // 0 is refused because Find and Use answer it for "no id".
    return id != 0;
}

}  // namespace

bool SourceNames::NoCaseLess::operator()(std::string_view a, std::string_view b) const {
    return std::ranges::lexicographical_compare(
        a, b, {}, [](char c) { return platform::ToLower(c); }, [](char c) { return platform::ToLower(c); });
}

bool SourceNames::Open(const std::string& file) {
    path = file;
    // Taken before the file is read and kept in a member, so that it outlasts this function.
    lock.emplace(platform::LockFolderOf(path));
    std::string text;
    // A missing file is a good start without names. One that is there but cannot be read is an
    // error: going on would give old names new ids.
    if (platform::FileExists(path) && !platform::ReadWholeFile(path, text)) {
        std::fprintf(stderr, "%s cannot be read\n", path.c_str());
        return false;
    }
    std::istringstream lines(text);
    std::string line, name;
    bool isGood = true;
    for (uint32_t number = 1; std::getline(lines, line); number++) {
        uint32_t id = 0;
        if (line.ends_with('\r')) line.pop_back();  // as some editors end lines
        if (line.empty() || line.starts_with('#')) continue;
        if (!ReadLine(line, id, name)) {
            std::fprintf(stderr, "%s(%u): this is no id with its name\n", path.c_str(), number);
            isGood = false;
        } else if (!Add(name, id, false)) {
            // If the id has a holder, that name is shown; if not, the name itself stands above
            // with another id.
            const std::string holder = NameOf(id);
            std::fprintf(stderr, "%s(%u): \"%s\" stands above with the same id or name. Take out the newer line\n",
                         path.c_str(), number, holder.empty() ? name.c_str() : holder.c_str());
            isGood = false;
        }
    }
    return isGood;
}

// A line may come twice when two people have added it.
bool SourceNames::Add(const std::string& name, uint32_t id, bool isInUse) {
    // try_emplace leaves an older entry alone, so the new line is compared with what came first.
    const auto named = ids.try_emplace(name, Entry{id, isInUse}).first;
    return named->second.id == id && (names.try_emplace(id, name).first->second == named->first);
}

uint32_t SourceNames::Find(std::string_view name) const {
    const auto found = ids.find(name);
    return found != ids.end() && found->second.isInUse ? found->second.id : 0;
}

std::string SourceNames::NameOf(uint32_t id) const {
    const auto found = names.find(id);
    return found == names.end() ? std::string() : found->second;
}

uint32_t SourceNames::Use(const std::string& name, uint32_t type) {
    if (const auto known = ids.find(name); known != ids.end()) {
        // The type is not looked at for a known name: the id that was written down holds.
        known->second.isInUse = true;
        return known->second.id;
    }
    const DataTypeInfo& info = GetDataTypeInfo(type);
    if (info.first == 0) return 0;
    const uint32_t count = std::max(info.last - info.first, 1u);
    // The hash picks where the search begins, and it wraps around. With first 100, last 104 and a
    // start of 3, it tries 103, 100, 101 and 102; last itself is not given out.
    const uint32_t start = NumberOf(name) % count;
    for (uint32_t i = 0; i < count; i++) {
        const uint32_t id = info.first + (start + i) % count;
        if (names.contains(id)) continue;
        Add(name, id, true);
        isChanged = true;
        return id;
    }
    return 0;
}

bool SourceNames::UseAs(const std::string& name, uint32_t id) {
    const auto known = ids.find(name);
    const bool isNew = known == ids.end() || known->second.id != id;
    // Refused when the id belongs to another name, or when this name is already in use under
    // another id. An entry that was merely read from the file may still move.
    if (isNew && (names.contains(id) || Find(name))) return false;
    // Frees the old id; otherwise Save would write the name twice, and the next Open would refuse
    // the second line.
    if (isNew && known != ids.end()) names.erase(known->second.id);
    isChanged |= isNew;
    ids.insert_or_assign(name, Entry{id, true});
    names.try_emplace(id, name);
    return true;
}

bool SourceNames::Save() {
    if (!isChanged) return true;
    // Built from the maps alone: names not in use stay, but other comments in the old file are not
    // carried over.
    std::string text = Heading;
    for (const auto& [id, name] : names)
        text += platform::Format("%08x %s\n", id, name);
    // Stays set when writing fails, so that a later Save tries again.
    isChanged = !platform::WriteWholeFile(path, text);
    if (isChanged) std::fprintf(stderr, "%s cannot be written\n", path.c_str());
    return !isChanged;
}
