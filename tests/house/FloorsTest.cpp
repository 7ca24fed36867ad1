// Holds every include of the house against the table in ARCHITECTURE.md.

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <regex>
#include <set>
#include <string>
#include <vector>

namespace {

namespace fs = std::filesystem;

// One row of the table. standsOn holds what the row itself names; below is worked out from it
// after all rows are read.
struct Folder {
    std::string floor;
    std::vector<std::string> standsOn;
    std::set<std::string> below = {};  // what those stand on, too
};
using House = std::map<std::string, Folder>;

std::vector<std::string> QuotedNames(const std::string& cell) {
    static const std::regex quoted("`([^`]+)`");
    std::vector<std::string> names;
    for (std::sregex_iterator it(cell.begin(), cell.end(), quoted), end; it != end; ++it)
        names.push_back((*it)[1]);
    return names;
}

House ReadHouse() {
    // Takes the floor, the folder's name in backquotes and the last cell, and skips the third. The
    // heading and other lines do not match and are passed over.
    static const std::regex row(R"(\| (\w+) \| `([^`]+)` \| [^|]* \|([^|]*)\|)");
    House house;
    // The path is relative, so the test has to run in the folder that holds the page.
    std::ifstream page("ARCHITECTURE.md");
    std::smatch match;
    for (std::string line; std::getline(page, line);) {
        if (std::regex_match(line, match, row)) house[match[2]] = {match[1], QuotedNames(match[3])};
    }
    for (auto& [name, folder] : house) {
        std::vector<std::string> next = folder.standsOn;
        while (!next.empty()) {
            const std::string lower = next.back();
            next.pop_back();
            // A name that was seen before is not followed again, which ends the walk even when
            // folders stand on each other in a ring. A name without a row stays in below but is
            // not looked up, since that would add a row to the map.
            if (!folder.below.insert(lower).second || !house.contains(lower)) continue;
            next.insert(next.end(), house[lower].standsOn.begin(), house[lower].standsOn.end());
        }
    }
    return house;
}

// The folder of the table that a file belongs to; empty when none is.
std::string FolderOf(const House& house, fs::path file) {
    // Climbs from the inside out, so the closest folder wins: with rows for client and
    // client/data, a file in client/data belongs to the latter.
    while (file.has_parent_path()) {
        file = file.parent_path();
        if (house.contains(file.string())) return file.string();
    }
    return {};
}

// upper must have a row, or at() throws; lower need not have one.
bool StandsOn(const House& house, const std::string& upper, const std::string& lower) {
    return upper == lower || house.at(upper).below.contains(lower);
}

TEST(House, NoFolderStandsOnAHigherFloor) {
    const House house = ReadHouse();
    // Keeps the test from passing on a table that could no longer be read.
    ASSERT_GE(house.size(), 8u);
    for (const auto& [name, folder] : house) {
        for (const std::string& below : folder.standsOn) {
            // Fatal, because the next line looks the folder up with at(). Folders on the same
            // floor may stand on each other as long as no ring comes of it.
            ASSERT_TRUE(house.contains(below)) << name << " stands on " << below << ", which has no row";
            EXPECT_LE(house.at(below).floor, folder.floor) << name << " stands on " << below;
            EXPECT_FALSE(StandsOn(house, below, name)) << name << " and " << below << " stand on each other in a ring";
        }
    }
}

TEST(House, NoIncludeClimbs) {
    // The first group is the opening mark, which tells the two kinds of include apart; the second
    // is the name.
    static const std::regex include(R"(\s*#\s*include\s*([<"])([^>"]+)[>"].*)");
    const House house = ReadHouse();
    size_t seen = 0;
    for (const std::string top : {"platform", "core", "heap", "transport", "online", "fragment", "client", "sornclient",
                                  "mendclient", "talkclient", "launcher"}) {
        if (!fs::exists(top)) continue;
        for (const auto& entry : fs::recursive_directory_iterator(top)) {
            const fs::path file = entry.path();
            if (file.extension() != ".h" && file.extension() != ".cpp") continue;
            const std::string folder = FolderOf(house, file);
            EXPECT_FALSE(folder.empty()) << file << " lies in no folder of ARCHITECTURE.md";
            if (folder.empty()) continue;

            std::ifstream source(file);
            std::smatch match;
            for (std::string line; std::getline(source, line);) {
                if (!std::regex_match(line, match, include)) continue;
                const std::string name = match[2];
                seen++;
                if (match[1] == "<") {
                    // Standard headers such as <vector> have neither .h nor a slash and may be
                    // used everywhere. <zlib.h> counts as outside and is allowed in platform and
                    // client/data.
                    const bool outside = name.find(".h") != std::string::npos || name.find('/') != std::string::npos;
                    const bool allowed =
                        folder.starts_with("platform") || (name == "zlib.h" && folder.starts_with("client/data"));
                    EXPECT_TRUE(!outside || allowed)
                        << file << " includes <" << name << ">, which is platform's to see";
                } else {
                    // Quoted names are read as paths from the top folder. A bare file name has no
                    // parent, finds no folder and fails.
                    const std::string target = FolderOf(house, name);
                    EXPECT_TRUE(!target.empty() && StandsOn(house, folder, target)) << file << " includes " << name;
                }
            }
        }
    }
    // A pattern that no longer matched would find nothing wrong, so a minimum is asked for.
    EXPECT_GT(seen, 50u);
}

}  // namespace
