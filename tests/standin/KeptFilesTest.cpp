// Texts that change together, and what is found of them whenever the program is killed.

#include <filesystem>
#include <gtest/gtest.h>

#include "standin/game/KeptFiles.h"
#include "tests/platform/Sandbox.h"

namespace {

class KeptFilesTest : public Sandbox {
protected:
    // As a server finds them that begins when the one before has been killed.
    std::map<std::string, std::string> Find() {
        std::filesystem::remove_all(In("copy"));
        std::filesystem::copy(In("kept"), In("copy"), std::filesystem::copy_options::recursive);
        const standin::KeptFiles next(In("copy"));
        std::map<std::string, std::string> found;
        for (const std::string& name : next.List())
            found[name] = next.FindNewer(name) ? *next.FindNewer(name) : Contents("copy/" + name);
        return found;
    }
};

// A ring goes round, and one of them has a file that cannot be written.
TEST_F(KeptFilesTest, AreFoundAsTheyWereAtOneTime) {
    const std::vector<std::string> names{"anna", "bo", "chest", "cy"};
    std::filesystem::create_directories(In("kept/bo.txt"));
    {
        standin::KeptFiles files(In("kept"));
        for (size_t turn = 0; turn < 12; turn++) {
            const size_t owner = std::min<size_t>(turn, 6) % names.size();  // at last all rest
            std::map<std::string, std::string> all;
            for (const std::string& each : names) {
                all[each + ".txt"] = each == names[owner] ? "has\na ring" : "has nothing";
                files.Set(each, all[each + ".txt"]);
            }
            files.Turn();
            EXPECT_EQ(Find(), all) << turn;
        }
        EXPECT_EQ(Contents("kept/chest.txt"), "has\na ring");
        files.Set("bo", "is away");
    }
    EXPECT_EQ(Find()["bo.txt"], "is away") << "whoever ends the program loses nothing";
    std::filesystem::remove(In("kept/bo.txt"));
    EXPECT_EQ(standin::KeptFiles(In("kept")).FindNewer("bo.txt"), nullptr);
    EXPECT_EQ(Contents("kept/bo.txt"), "is away");
    EXPECT_FALSE(std::filesystem::exists(In("kept/news")));
}

TEST_F(KeptFilesTest, AreWrittenWhenTheDiskHasRoomAgain) {
    standin::KeptFiles files(In("kept"));
    files.Set("anna", "first");
    EXPECT_TRUE(OnFullDisk(10, [&] { return files.Turn(), Find().empty(); }));
    files.Turn();
    EXPECT_EQ(Find()["anna.txt"], "first");
}

}  // namespace
