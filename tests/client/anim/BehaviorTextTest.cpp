// A table of behaviour, from its text to what a figure does.

#include <gtest/gtest.h>

#include "client/anim/BehaviorTable.h"
#include "client/data/file/DatFile.h"
#include "platform/Process.h"
#include "tests/platform/Sandbox.h"

namespace {

constexpr DataID MadeId = 0x44000001;

// Writes a small set of sources around one table's text and has the datamaker program build them.
// The table is the one part that changes between calls.
class BehaviorTextTest : public Sandbox {
protected:
    bool Make(const std::string& table) {
        WriteFile("sources/main/datafile.txt", "type [ 1 ] owner [ root.imp ]");
        WriteFile("sources/main/28000001-root.imp", "ids [ 0x40000001 [ groups.imp ] 0x40000008 [ animsys.imp ] ]");
        WriteFile("sources/main/28000002-groups.imp",
                  "ids [ 0x40000016 [ states.emp ] 0x40000017 [ states.emp ] 0x40000018 [ motions.emp ]"
                  " 0x4000001A [ motions.emp ] 0x40000037 [ effects.emp ] ]");
        WriteFile("sources/main/28000003-animsys.imp", "ids [ 0x40000001 [ words.ctp ] ]");
        // The tests look things up by these forced numbers: Peace on Ground is {1, 11}, and Fight
        // on Ground is {2, 11}.
        WriteFile("sources/main/23000001-states.emp",
                  "ENUMS [ Peace [ FORCE [ 1 ] ] Fight [ FORCE [ 2 ] ] Ground [ FORCE [ 11 ] ] Air [ FORCE [ 12 ] ] ]");
        WriteFile("sources/main/23000002-motions.emp",
                  "ENUMS [ Look [ FORCE [ 1 ] ] Move [ FORCE [ 2 ] ] Walk [ FORCE [ 3 ] ] Land [ FORCE [ 4 ] ] ]");
        WriteFile("sources/main/23000003-effects.emp", "ENUMS [ Dust [ FORCE [ 7 ] ] ]");
        WriteFile(
            "sources/main/2F000001-words.ctp",
            "begins [ Peace Ground ] motions [ endless [ Look Move ] once [ Land ] ] parameters [ kept [ Move ] ]");
        // The number in this file's name is MadeId, by which the built table is read back.
        WriteFile("sources/main/44000001-table.behaviortable", table);
        // Starts as a failure, so success needs the program both to start and to report 0.
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) && exitCode == 0;
    }
};

const std::string Layers = "begins [ Ground ] layers [ bends [ Look ] moves [ Move ] moves [ Land ] ] ";

TEST_F(BehaviorTextTest, TellsWhatPlaysWhereAndWhatFollows) {
    ASSERT_TRUE(
        Make(Layers +
             "always [ Move Look ] fades [ Land [ 0.5 ] ] states ["
             " Peace [ Ground [ plays [ Look Move [ Walk ] Land ] leads [ Air [ 0.2 ] Fight [ Ground [ 1 ] ] ] ]"
             "         Air [ plays [ Move ] closed leads [ Ground [ 0.1 with [ Land ] starts [ Dust ] ] ] ] ]"
             " Fight [ Ground [ plays [ Move ] ] ] ]"));
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = In("main.dat").c_str();
    desc.flags = DatReadOnly;
    DatFileBuffer bytes;
    BehaviorTable table;
    ASSERT_TRUE(file.Open(desc) && file.ReadFile(MadeId, bytes) && table.UnPack(bytes.Bytes()));

    const MotionStateKey ground{1, 11}, air{1, 12}, fight{2, 11};
    // The text names bends, moves, moves; from the top that is moves, moves, bends, so the 1
    // belongs to bends.
    EXPECT_EQ(table.layerModes, (std::vector<uint32_t>{0, 0, 1})) << "from the top";
    // Move is 2 and Look is 1, in the order that `always` gives.
    EXPECT_EQ(table.baseMotions, (std::vector<uint32_t>{2, 1}));
    // Ground plays Move as Walk, hence animation 3, in the middle one of the layers 0 to 2.
    const MotionAnimation walk = table.Lookup({ground, 2});
    EXPECT_EQ(walk.animationKey, 3u);
    EXPECT_EQ(walk.channel, 1u);
    // Air plays Move but not Land, which is 4.
    EXPECT_FALSE(table.Lookup({air, 4}).IsSet());
    EXPECT_EQ(table.GetFadeTime(4), 0.5f);
    // Move has no entry in `fades`, so this is the default.
    EXPECT_EQ(table.GetFadeTime(2), 0.25f);
    EXPECT_EQ(table.GetTransitionTime({ground, fight}), 1);
    // The way from Air to Ground names Land, 4, to go with it and Dust, 7, to start.
    const TransitionExtras* const extras = table.GetTransitionExtras({air, ground});
    ASSERT_TRUE(extras);
    EXPECT_EQ(extras->motion, 4u);
    EXPECT_EQ(extras->startKey1, 7u);
    MotionStateKey next;
    EXPECT_TRUE(table.FindNextState({ground, fight}, next));
    // Ground does lead to Air, in 0.2, so the lead alone does not make Air a next state.
    EXPECT_FALSE(table.FindNextState({ground, air}, next)) << "it is closed";
}

TEST_F(BehaviorTextTest, WhatMakesNoSenseIsRefused) {
    // In order: the Ground that the table begins with is missing; Walk stands in no layer; Fly is
    // no motion; Air is not among the states of Peace; Move is played twice; Sleep is no state; a
    // fade lacks its time.
    for (const char* const wrong :
         {"states [ Peace [ Air [ ] ] ]", "states [ Peace [ Ground [ plays [ Walk ] ] ] ]",
          "states [ Peace [ Ground [ plays [ Fly ] ] ] ]", "states [ Peace [ Ground [ leads [ Air [ 1 ] ] ] ] ]",
          "states [ Peace [ Ground [ plays [ Move Move ] ] ] ]", "states [ Sleep [ Ground [ ] ] ]",
          "states [ Peace [ Ground [ ] ] ] fades [ Move ]"}) {
        EXPECT_FALSE(Make(Layers + wrong)) << wrong;
    }
    // A bare table with the same layers is accepted, which shows that the refusals above come from
    // the wrong texts and not from the layers or the build.
    EXPECT_TRUE(Make(Layers + "states [ Peace [ Ground [ ] ] ]"));
}

}  // namespace
