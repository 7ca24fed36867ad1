#pragma once

// How one knows whether the code of a kind of sources has changed: by the objects that the maker was linked of.
//
// The code of a folder of kinds is what lies in it, and each library that it leads to by the names that it needs. A
// library counts as a whole, for its objects may join lists that nobody names; so does the one whose records the folder
// makes, and what the system lends to the whole program. The build writes all of it beside the program once it is
// linked. Where that is missing, or belongs to another program, nobody knows, and nothing is taken for unchanged.

#include <cstdint>
#include <map>
#include <string>

class CodeVersions {
public:
    // For `program`, from the files that the linker read, as it lists them for the build.
    [[nodiscard]] static bool Write(const std::string& program, const std::string& linkerList);

    // Those of the running program.
    static CodeVersions Read();

    bool AreUnknown() const { return versions.empty(); }
    void Set(const std::string& folder, uint64_t version) { versions[folder] = version; }
    // 0 when it is not known.
    uint64_t Of(const std::string& folder) const {
        const auto found = versions.find(folder);
        return found == versions.end() ? 0 : found->second;
    }

private:
    std::map<std::string, uint64_t> versions;
};
