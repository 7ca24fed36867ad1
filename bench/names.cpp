// 100,000 names of data objects, read from their file, looked up both ways and written, beside the same names in plain
// text and the standard library's hash tables. Both put their file on the disk in the same way.

#include <fstream>
#include <sstream>
#include <string>
#include <unordered_map>

#include "bench/Bench.h"
#include "client/data/names/DIDNameFile.h"
#include "platform/Format.h"

namespace {

constexpr uint32_t Count = 100'000;
// Ids are counted up from here, so name number i has the id FirstId + i in both tables.
constexpr uint32_t FirstId = 0x06000000;

// One map for each direction, each with its own copy of the name.
struct PlainNames {
    std::unordered_map<std::string, uint32_t> ids;
    std::unordered_map<uint32_t, std::string> names;

    // Words are split at white space, so a name must not contain any. With base 16 stoul also
    // takes the 0x that Write puts in front.
    void Read(const std::string& path) {
        std::ifstream file(path);
        std::string name, id;
        while (file >> name >> id) {
            const auto number = static_cast<uint32_t>(std::stoul(id, nullptr, 16));
            ids.emplace(name, number);
            names.emplace(number, name);
        }
    }
    // The text is put together in memory and written in one go. The lines come in the order of the
    // hash table, which Read does not mind.
    void Write(const std::string& path) const {
        std::ostringstream text;
        for (const auto& [id, name] : names)
            text << name << " 0x" << std::hex << id << '\n';
        bench::Keep(platform::WriteWholeFile(path, text.view()));
    }
};

}  // namespace

int main() {
    const std::string folder = platform::TemporaryFolder();
    const std::string oursPath = folder + "/names.ours", peerPath = folder + "/names.peer";
    // Each side gets the names in its own type of string, so that no conversion is measured with
    // the lookups.
    std::vector<PString> names;
    std::vector<std::string> plainNames;
    DIDNameTable table;
    PlainNames plain;
    table.RegisterType(data_type::Mesh, "MESH");
    for (uint32_t i = 0; i < Count; i++) {
        // 7919 has no factor in common with 100,000, so every number comes up exactly once, but
        // out of order: i = 1 gives 7919, i = 13 gives 2947. The largest product is below 800
        // million and fits into 32 bits.
        plainNames.push_back(platform::Format("lanthorp_mill_wheel_%u.mesh", i * 7919 % Count));
        names.emplace_back(plainNames.back());
        table.AddName(names.back(), FirstId + i, data_type::Mesh);
        plain.ids.emplace(plainNames.back(), FirstId + i);
        plain.names.emplace(FirstId + i, plainNames.back());
    }
    // Both files have to exist before the first comparison, which reads them.
    if (!DIDNameFile(table).WriteFile(oursPath.c_str())) return 1;
    plain.Write(peerPath);

    bench::Compare(
        "read 100,000 names",
        [&] {
            // Starts from an empty table every time, as the peer does.
            DIDNameTable read;
            bench::Keep(DIDNameFile(read).Read(oursPath.c_str()));
        },
        [&] { PlainNames().Read(peerPath); });
    bench::Compare(
        "find their ids",
        [&] {
            for (const PString& name : names)
                bench::Keep(table.FindDataID(name));
        },
        [&] {
            // The iterator is used without a check, which holds because each of these names was
            // added above.
            for (const std::string& name : plainNames)
                bench::Keep(plain.ids.find(name)->second);
        });
    bench::Compare(
        "find their names",
        [&] {
            for (uint32_t i = 0; i < Count; i++)
                bench::Keep(table.GetName(FirstId + i, data_type::Mesh));
        },
        [&] {
            for (uint32_t i = 0; i < Count; i++)
                bench::Keep(plain.names.find(FirstId + i)->second);
        });
    bench::Compare(
        "write them", [&] { bench::Keep(DIDNameFile(table).WriteFile(oursPath.c_str())); },
        [&] { plain.Write(peerPath); });
    (void)platform::DeleteFile(oursPath);
    (void)platform::DeleteFile(peerPath);
}
