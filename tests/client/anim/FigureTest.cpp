// A figure and its walk, from texts to the place of its feet.

#include "client/anim/SkeletonPose.h"
#include "client/render/meshes/Mesh.h"
#include "platform/Process.h"
#include "tests/client/anim/Stage.h"
#include "tests/platform/Sandbox.h"

namespace {

// Writes the sources of a small figure and its walk, lets the datamaker program turn them into a
// data file, and reads figure and animation back from it. The tests then pose the figure at many
// phases and compare the place of its feet with what the text asked for. Make has to succeed
// before Read finds anything, and the pose needs its setup before PlaceAt is called. These ids are
// the ones that stand in the names of the source files.
constexpr DataID FigureId = 0x04000001, WalkId = 0x05000001;
// Positions in the finished figure, counted from 1, and not the values of bones.emp, where
// LeftFoot has 4. PlaceAt counts from 0, so the tests take one off.
constexpr uint32_t LeftFoot = 6, RightFoot = 7;

class FigureTest : public Sandbox {
protected:
    // Writes all sources anew, so between two calls in a test only the walk differs. True means
    // that the program started and ended with 0.
    bool Make(const std::string& walk) {
        WriteFile("sources/main/datafile.txt", "type [ 1 ] owner [ root.imp ]");
        WriteFile("sources/main/28000001-root.imp", "ids [ 0x40000001 [ groups.imp ] ]");
        WriteFile("sources/main/28000002-groups.imp", "ids [ 0x4000000C [ bones.emp ] ]");
        WriteFile("sources/main/23000001-bones.emp",
                  "ENUMS [ Hips [ FORCE [ 1 ] ] LeftThigh [ FORCE [ 2 ] ] LeftShin [ FORCE [ 3 ] ] "
                  "LeftFoot [ FORCE [ 4 ] ] RightThigh [ FORCE [ 5 ] ] RightShin [ FORCE [ 6 ] ] "
                  "RightFoot [ FORCE [ 7 ] ] ]");
        WriteFile("sources/main/40000100-wood.texture", "size [ 4 ] color [ 808080 ]");
        WriteFile("sources/main/2B000001-wood.mat", "layer [ lit texture [ wood.texture ] ]");
        WriteFile("sources/main/wood.mi", "material [ wood.mat ]");
        // Only the hips and the left leg are described, yet the figure is expected to have seven
        // bones: the right leg is made as a mirror image. The left foot rests at a height of 0.08,
        // which the tests use as the ground.
        WriteFile("sources/main/04000001-man.set",
                  "bones [ Hips [ 0 0 1 to [ 0 0 1.5 ] ] LeftThigh [ -0.1 0 0.95 of [ Hips ] ]"
                  " LeftShin [ -0.1 0.02 0.5 of [ LeftThigh ] ]"
                  " LeftFoot [ -0.1 0 0.08 of [ LeftShin ] to [ -0.1 0.15 0 ] ] ]"
                  "box [ 0.3 0.2 0.5 at [ 0 0 1 ] bones [ Hips ] material [ wood.mi ] ]"
                  "box [ 0.1 0.1 0.9 at [ -0.1 0 0 ] bones [ LeftThigh LeftShin LeftFoot ] both material [ wood.mi ] ]"
                  "body [ 0.3 1.8 ]");
        WriteFile("sources/main/05000001-walk.anm", walk);
        // Starts as a failure, so that a code that was not filled in does not pass for success.
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) && exitCode == 0;
    }
    template <class Record>
    bool Read(DataID id, Record& record) {
        DatFile file;
        DatFileOpenDesc desc;
        desc.name = In("main.dat").c_str();
        desc.flags = DatReadOnly;
        DatFileBuffer bytes;
        // The order matters: the record is unpacked from the bytes just read, and finished after
        // that.
        return file.Open(desc) && file.ReadFile(id, bytes) && record.UnPack(bytes.Bytes()) && record.FinishLoad();
    }
    // Both records are filled in place, and the pose gets the setup only once it is complete.
    bool Stage(const std::string& text) {
        if (!Make(text) || !Read(FigureId, *setup) || !Read(WalkId, *walk)) return false;
        pose.SetSetup(setup);
        return true;
    }
    // Plays the walk alone at full weight. The bone counts from 0, and phases may go beyond 1.
    Vector PlaceAt(float phase, uint32_t bone) {
        PoseSum sum = pose.BeginBlend();
        walk->Evaluate(MotionContext{object}, 1, phase, sum);
        pose.EndBlend(0);
        return pose.Places()[bone].origin;
    }

    const RefHandle<SetupData> setup = MakeRef<SetupData>();
    const RefHandle<AnimData> walk = MakeRef<AnimData>();
    TestObject object;
    SkeletonPose pose;
};

TEST_F(FigureTest, FeetStayOnTheGround) {
    ASSERT_TRUE(
        Stage("figure [ man.set ] seconds [ 1 ] ground [ 1.2 ]"
              "feet [ LeftFoot [ 0 0.6 lift [ 0.1 ] ] ]"
              "Hips [ turn [ 0 [ 0 0 10 ] 0.5 [ 0 0 -10 ] ] ]"));
    Mesh mesh;
    ASSERT_TRUE(Read(setup->parts.at(0), mesh));
    EXPECT_EQ(setup->cylinders.size(), 1u);
    EXPECT_EQ(mesh.vertices->Layout().extras, 3u) << "its vertices follow bones";
    EXPECT_FALSE(mesh.vertices->IsStatic());

    ASSERT_EQ(pose.Count(), 7u);
    // Taken shortly after the foot comes down, as the mark it must keep while it bears the figure.
    const Vector first = PlaceAt(0.05f, LeftFoot - 1);
    float highest = 0;
    for (float phase = 0; phase < 1; phase += 0.013f) {
        const Vector left = PlaceAt(phase, LeftFoot - 1);
        highest = std::max(highest, left.z);
        // The foot is down from 0 to 0.6 of the cycle. The margins leave out the moments when it
        // lands and lifts.
        if (phase > 0.05f && phase < 0.55f) {
            // The figure walks on the spot, so a resting foot moves back by 1.2 a cycle. Adding
            // the way covered must give the same place again: from 0.05 to 0.55 that is 0.6.
            EXPECT_NEAR(left.y + 1.2f * phase, first.y + 1.2f * 0.05f, 0.004) << "it slides at " << phase;
            EXPECT_NEAR(left.z, 0.08f, 0.004) << "it leaves the ground at " << phase;
        }
        // The other one does the same half a cycle later.
        const Vector right = PlaceAt(phase + 0.5f, RightFoot - 1);
        EXPECT_NEAR(right.x, -left.x, 0.004);
        EXPECT_NEAR(right.y, left.y, 0.004);
    }
    // Resting height and lift make 0.18. The limit is a little lower because the steps may miss
    // the top.
    EXPECT_GT(highest, 0.16f);
}

TEST_F(FigureTest, WhatSpinsGoesOnAtTheEndOfItsCycle) {
    ASSERT_TRUE(Stage("figure [ man.set ] seconds [ 2 ] Hips [ spin [ 0 0 360 ] ]"));
    constexpr float Round = 6.2831853f, Radius = 0.1f;
    // Two full cycles, so the seam at phase 1 is passed as well. Turning back to the first key
    // there would show at once.
    for (float phase = 0; phase < 2; phase += 0.037f) {
        const Vector foot = PlaceAt(phase, LeftFoot - 1);
        // The foot circles the hips at a distance of 0.1. It starts at (-0.1, 0) and is at (0,
        // 0.1) after a quarter of the cycle.
        EXPECT_NEAR(foot.x, -Radius * std::cos(phase * Round), 0.003f) << phase;
        EXPECT_NEAR(foot.y, Radius * std::sin(phase * Round), 0.003f) << phase;
    }
}

TEST_F(FigureTest, WhatMakesNoSenseIsRefused) {
    // Valid by itself, as the last check shows, so a refusal in the loop is due to what was
    // appended.
    const std::string start = "figure [ man.set ] seconds [ 1 ]";
    // Among them are an unknown bone, a vector of two numbers, a foot that lifts before it lands,
    // a file that does not exist, a walk that is like itself, and two keys at the same time.
    for (const char* const wrong :
         {"Wings [ turn [ 1 1 1 ] ]", "Hips [ turn [ 1 1 ] ]", "Hips [ turn [ 3 [ 1 1 1 ] ] ]", "Hips [ jump ]",
          "feet [ LeftFoot [ 0.5 0.2 ] ]", "feet [ LeftFoot [ 0 1 up [ 3 ] ] ]", "only [ Wings ]", "like [ no.anm ]",
          "like [ walk.anm ]", "Hips [ turn [ 0.5 [ 1 1 1 ] 0.5 [ 2 2 2 ] ] ]"}) {
        EXPECT_FALSE(Make(start + wrong)) << wrong;
    }
    EXPECT_FALSE(Make("figure [ man.set ]")) << "it takes no time";
    EXPECT_FALSE(Make("figure [ no.set ] seconds [ 1 ]"));
    // Also rules out that the refusals above came from a program that could not be started.
    EXPECT_TRUE(Make(start));
}

}  // namespace
