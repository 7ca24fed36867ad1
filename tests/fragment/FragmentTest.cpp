// The library as a host sees it, with the linker.

#include <gmock/gmock.h>

#include "fragment/FragmentLibrary.h"
#include "platform/graphics/ShaderLinker.h"

extern "C" {
// The Call types are function types, so these lines declare the library's exported functions under
// their C names and define nothing here.
FragmentGetNamesCall FragmentGetNames;
FragmentGetNumCall FragmentGetNum;
FragmentGetFragmentsCall FragmentGetFragments;
FragmentGetCompilerCall FragmentGetCompiler;
}

namespace {

using namespace shader_feature;
constexpr uint32_t None = coordinate_source::None;

// What one surface asks of the compiler. The place in sources is the number of the texture
// coordinate: {256, None, 256} asks for coordinates 0 and 2 and leaves out 1.
struct Wish {
    uint32_t features = 0;
    LightCounts lights = {};
    std::vector<uint32_t> sources = {};
    uint32_t marked = 4;  // a stage, or none
};

class FragmentTest : public testing::Test {
protected:
    void SetUp() override {
        int32_t size = 0;
        // The size comes back in bytes, while the linker takes words: 14148 bytes are 3537 words.
        // The checks are fatal because a lookup by name means nothing without the fragments.
        const auto* const words = static_cast<const uint32_t*>(FragmentGetFragments(&size));
        ASSERT_EQ(size, 14148);
        ASSERT_TRUE(linker.SetFragments({words, static_cast<size_t>(size) / 4}));
        // ids[i] is the linker's id for name i, in the order the compiler expects. A list built
        // from ids can therefore go straight to the linker.
        for (uint32_t i = 0; i < FragmentGetNum(); i++)
            ids.push_back(linker.FindFragment(FragmentGetNames()[i]));
    }
    // The places of the fragments among the names.
    std::vector<uint32_t> Build(const Wish& wish, const std::vector<uint32_t>& fragmentIds) {
        // All four settings are given for each wish, so none is left over from the wish before.
        FragmentCompiler& compiler = *FragmentGetCompiler();
        compiler.SetFeatureBits(wish.features, 0);
        compiler.SetLightCounts(wish.lights);
        compiler.SetTexCoordSources(wish.sources.data(), static_cast<uint32_t>(wish.sources.size()));
        compiler.MarkStage(wish.marked);
        const uint32_t* list = nullptr;
        // Only the pointer is handed over, without a length, so fragmentIds needs an entry for
        // each name. The result is copied out of the compiler's list, and an empty one means that
        // the wish cannot be met.
        const uint32_t count = compiler.BuildFragmentList(fragmentIds.data(), list);
        return {list, list + count};
    }
    // Gives each fragment its own place as its id, so that the list which comes back can be read
    // as places among the names.
    std::vector<std::string> Names(const Wish& wish) {
        std::vector<uint32_t> places(FragmentGetNum());
        for (uint32_t i = 0; i < places.size(); i++)
            places[i] = i;
        std::vector<std::string> names;
        for (const uint32_t each : Build(wish, places))
            names.push_back(FragmentGetNames()[each]);
        return names;
    }

    platform::ShaderLinker linker{shader_register::FirstNamed};
    std::vector<uint32_t> ids;
};

TEST_F(FragmentTest, HasAllThatItNames) {
    EXPECT_EQ(FragmentGetNum(), 139u);
    EXPECT_EQ(FragmentGetFragments(nullptr), nullptr);
    EXPECT_STREQ(FragmentGetNames()[42], "f_CopyVertexTex7ToTex3");
    EXPECT_STREQ(FragmentGetNames()[138], "f_GetPtLightScaledBumpDirection");
    // The linker's ids are not the places among the names: there are 139 names, but an id may be
    // as high as 142.
    EXPECT_THAT(ids, testing::Each(testing::Lt(143u)));
}

TEST_F(FragmentTest, ListsWhatASurfaceNeeds) {
    using testing::ElementsAre;
    // The order counts as well: a register has to be written before the fragment that puts it out.
    EXPECT_THAT(
        Names({.features = NoFog, .sources = {0}}),
        ElementsAre("f_GetModelPos", "f_TransformModelPosToClipPos", "f_OutputPos_ClipPos", "f_CopyVertexTex0ToTex0",
                    "f_OutputTex0_Tex0", "f_SetColor0ToVertexDiffuse", "f_OutputColor0_Color0"));
    // Coordinates 0 and 2 share source 256. The vector behind it must be calculated once and
    // copied twice, and only the marked stage 2 is checked for its texture matrix.
    const std::vector<std::string> mirror = Names({.sources = {256, None, 256}, .marked = 2});
    EXPECT_EQ(std::ranges::count(mirror, "f_CalculateViewNormalReflectionVector"), 1);
    EXPECT_THAT(mirror, testing::IsSupersetOf({"f_CopyViewNormalReflectionToTex0", "f_CopyViewNormalReflectionToTex2",
                                               "f_ApplyTextureMatrixToTex2", "f_OutputTex2_Tex2"}));
    EXPECT_THAT(mirror, testing::Not(testing::Contains("f_OutputTex1_Tex1")));
    EXPECT_TRUE(Names({.features = Bump, .sources = {0}}).empty());  // without a light
}

// Each light finds constants of its own, whatever else the surface asks for.
TEST_F(FragmentTest, WhateverIsListedCanBeLinked) {
    const std::vector<std::string>& names = linker.RegisterNames();
    // Nine sources, walked at two different paces. Features 3 gives places 21 % 9 = 3 and 3 % 9 =
    // 3, so 256 twice; features 1 gives places 7 and 1, so 1280 and 7. The marked stage runs from
    // 0 to 4, where 4 is none.
    const uint32_t sources[] = {0, 7, None, 256, 512, 768, 1024, 1280, 1536};
    size_t linked = 0;
    for (uint32_t features = 0; features < 1024; features++) {
        for (const LightCounts& lights : {LightCounts{}, {1, 0}, {0, 1}, {4, 1}}) {
            const uint32_t source = sources[features * 7 % std::size(sources)];
            const Wish wish{features, lights, {1, source, sources[features % std::size(sources)], 2}, features % 5};
            const std::vector<uint32_t> list = Build(wish, ids);
            // Some wishes cannot be met, such as Bump without a light. The count at the end makes
            // sure that these do not swallow the test: more than 2000 of the 4096 have to link.
            if (list.empty()) continue;
            platform::LinkedShader shader;
            std::string error;
            ASSERT_TRUE(linker.Link(list, shader, error))
                << std::hex << features << " source " << source << ": " << error;
            linked++;
            if (features & Bump || !(features & Lit)) continue;
            // Counts constants by name, because each light has an entry of its own under the same
            // name. Lights {4, 1} must give four diffuse colours of directional lights and one
            // origin of a point light.
            const auto count = [&](const char* name) {
                return std::ranges::count_if(shader.constants,
                                             [&](const auto& each) { return names[each.name] == name; });
            };
            ASSERT_EQ(count("c_DirLight_DiffuseColor"), lights.directional) << features;
            ASSERT_EQ(count("c_PtLight_Origin"), lights.point) << features;
        }
    }
    EXPECT_GT(linked, 2000u);
}

TEST_F(FragmentTest, LinkerTellsWhatCannotBe) {
    platform::LinkedShader shader;
    std::string error;
    EXPECT_FALSE(linker.Link(std::vector{linker.FindFragment("f_OutputFog_Fog")}, shader, error));
    EXPECT_EQ(error, "nothing writes r_Fog");
    EXPECT_FALSE(linker.Link(std::vector{1000u}, shader, error));
    const std::vector many(90, linker.FindFragment("f_SkipDirLightDiffuseColor"));  // one element each
    EXPECT_FALSE(linker.Link(many, shader, error));
    EXPECT_EQ(error, "too many constants");

    // A block that was cut is refused.
    int32_t size = 0;
    const auto* const words = static_cast<const uint32_t*>(FragmentGetFragments(&size));
    platform::FragmentBlock block;
    // Tries lengths 0, 13, 26 and so on, none of them reaching past the place where the names
    // begin.
    for (size_t length = 0; length <= platform::FragmentBlock::NamesPlace; length += 13)
        EXPECT_FALSE(block.UnPack({words, length})) << length;
    // The word added where the names begin has no zero byte, so the first name would run on past
    // the end of the block.
    std::vector<uint32_t> endless(words, words + platform::FragmentBlock::NamesPlace);
    endless.push_back(0x61616161);
    EXPECT_FALSE(block.UnPack(endless));
}

}  // namespace
