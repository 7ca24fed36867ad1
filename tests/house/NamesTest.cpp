// Files of a folder are compiled together, in batches. Two types of one name are an error there, but two functions
// overload each other in silence, and a call may then reach the neighbour's.

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <regex>
#include <string>

namespace {

namespace fs = std::filesystem;

bool IsCompiledAlone(const std::string& file) {
    const bool isNative = file.ends_with("Natives.cpp") && !file.starts_with("client/glue/natives/");
    return isNative || file.ends_with("Main.cpp") || file.starts_with("tools/show/");
}

TEST(House, FunctionsOfSingleFilesDifferInNameWithinAFolder) {
    static const std::regex function(R"((?:\w[\w:<>,&* ]*[ *&>])(\w+)\([^;]*[{,]$)");
    std::map<std::string, std::string> owners;  // by folder and name
    for (const std::string top : {"platform", "core", "heap", "transport", "online", "fragment", "client", "sornclient",
                                  "mendclient", "talkclient", "launcher", "standin", "tools", "tests"}) {
        for (const auto& entry : fs::recursive_directory_iterator(top)) {
            const std::string file = entry.path();
            if (!file.ends_with(".cpp") || IsCompiledAlone(file)) continue;
            std::ifstream source(file);
            bool isInside = false;
            std::smatch match;
            for (std::string line; std::getline(source, line);) {
                if (line == "namespace {") isInside = true;
                if (line == "}  // namespace") isInside = false;
                if (!isInside || !std::regex_match(line, match, function)) continue;
                const std::string name = match[1];
                const std::string& owner = owners.try_emplace(entry.path().parent_path() / name, file).first->second;
                EXPECT_EQ(owner, file) << "both have a function " << name << " of their own";
            }
        }
    }
    EXPECT_GT(owners.size(), 500u);
}

}  // namespace
