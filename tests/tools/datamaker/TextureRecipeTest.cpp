// Pictures from recipes, by the maker's own program: what it says, and what it makes.

#include <gmock/gmock.h>
#include <set>

#include "client/data/file/DatFile.h"
#include "platform/Process.h"
#include "tests/platform/Sandbox.h"

namespace {

// Runs the maker on a single recipe. Make writes the same two files each time, so a test can try
// many recipes in turn, each replacing the last.
class RecipeTest : public Sandbox {
protected:
    int Make(const std::string& recipe) {
        WriteFile("sources/main/40000100-wall.texture", recipe);
        WriteFile("sources/main/datafile.txt", "type [ 1 ]");
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) ? exitCode : -1;
    }
};

TEST_F(RecipeTest, MakesEveryLevelAndTheNormals) {
    ASSERT_EQ(
        Make("size [ 32 16 ] stones [ stones [ 3 ] ] color [ ramp [ stones.shade 808080 404040 ] ] relief [ stones ]"),
        0);
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = In("main.dat").c_str();
    desc.flags = DatReadOnly;
    ASSERT_TRUE(file.Open(desc));
    std::multiset<int32_t> lengths;  // of the textures, the colours in blocks, and the normals
    for (const uint32_t id : file.GetFileIds()) {
        // The data file's own history is no picture and would add a length to the list.
        if (id != DatFile::HistoryId) lengths.insert(file.GetFileLength(id));
    }
    // Everything has 24 bytes in front. Two entries are textures with nothing more. A picture of
    // 32 by 16 has 8 * 4 blocks of 8 bytes for its colours, 256, and 32 * 16 * 3 = 1536 bytes for
    // its normals; the two smaller levels have a quarter each time: 64 and 16, 384 and 96.
    EXPECT_THAT(lengths, testing::ElementsAre(24, 24, 24 + 16, 24 + 64, 24 + 96, 24 + 256, 24 + 384, 24 + 1536));
}

TEST_F(RecipeTest, RefusesWhatMakesNoSense) {
    // Some of these are close to recipes that work: "a.shade" is refused because a is noise, while
    // stones do have a shade.
    for (const char* recipe : {"", "size [ 33 ] color [ 808080 ]", "color [ nothing ]", "color [ fly [ 3 ] ]",
                               "color [ noise [ 4 gap [ 3 ] ] ]", "color [ noise [ -4 ] ]", "color [ mix [ 1 2 ] ]",
                               "a [ noise [ 3 ] ] color [ a.shade ]", "color [ blur [ 1 2 3 ] ]"}) {
        EXPECT_NE(Make(recipe), 0) << recipe;
    }
}

}  // namespace
