// Motion parameters: how they go from value to value, how they follow somebody's movement, and what bends by them.

#include "client/anim/AimAnimator.h"
#include "client/anim/LeanAnimator.h"
#include "client/anim/ReferenceAnimator.h"
#include "tests/client/anim/Stage.h"
#include "tests/support/Records.h"

namespace {

using namespace motion_parameter;

class Listener final : public MotionParamListener {
public:
    // Keeps the numbers in the order they come, so a missing, doubled or early call shows.
    void OnMotionParameterSet(uint32_t callbackId, uint32_t) override { told.push_back(callbackId); }
    std::vector<uint32_t> told;
};

TEST(MotionParamTableTest, ValuesGoInAStraightLine) {
    MotionParamTable table;
    EXPECT_EQ(table.GetValue(0x40000015), 1) << "all is visible";
    // From 0 to 1 in two seconds, so each step of 0.8 seconds adds 0.4. The third would reach 1.2
    // and must stop at 1.
    ASSERT_TRUE(table.SetValue(0, 7, 1, 2));
    for (const float value : {0.4f, 0.8f, 1.0f, 1.0f}) {
        table.Update(0.8f);
        EXPECT_FLOAT_EQ(table.GetValue(7), value);
    }
    EXPECT_EQ(table.GetRate(7), 0);
    // A value or time that is not finite is refused before it changes anything; the 1 from above
    // is still there.
    EXPECT_FALSE(table.SetValue(0, 7, NAN, 0));
    EXPECT_FALSE(table.SetValue(0, 7, 0, INFINITY));
    EXPECT_EQ(table.GetValue(7), 1);

    // A number other than 0 asks for an answer and is refused when nobody could hear it. With 0,
    // as above, no listener is needed.
    EXPECT_FALSE(table.SetValue(3, 7, 1, 0)) << "nobody listens";
    Listener listener;
    table.SetListener(&listener);
    EXPECT_TRUE(table.SetValue(3, 7, 1, 0));
    EXPECT_TRUE(table.SetValue(4, 7, 5, 1));
    // Both were told without any Update, even the one that takes a second to arrive.
    EXPECT_EQ(listener.told, (std::vector<uint32_t>{3, 4}));
    std::vector<uint32_t> listed;
    table.CollectKindOneParameters(listed, [](uint32_t id) { return id == 7 ? 1 : 0; });
    EXPECT_EQ(listed, std::vector<uint32_t>{7});
    ExpectSound(table, "parameters");
}

TEST(MotionParamTableTest, SlidersTakeTheirTime) {
    MotionParamTable table;
    SliderState& slider = table.GetSliderState(3);
    slider.StartRamp(1, 2, 0.5f);
    // Steps of 0.2 in half a second make 0.4 and 0.8. The third arrives: the goal becomes the
    // current index, and the fraction begins again at 0.
    for (const auto& [fraction, index] : {std::pair{0.4f, 1.0f}, {0.8f, 1.0f}, {0.0f, 2.0f}}) {
        table.Update(0.2f);
        EXPECT_FLOAT_EQ(slider.fraction, fraction);
        EXPECT_EQ(slider.currentIndex, index);
    }
    table.Update(0.2f);
    table.Update(0.2f);
    EXPECT_EQ(slider.elapsed, 0) << "nobody asks for it";
    table.GetSliderState(3).StartRamp(0, 1, 0);
    // `slider` still refers to the state in the table, so the ramp started through the new call
    // shows here. Without a duration it is at its end even when no time passes.
    slider.Advance(0);
    EXPECT_EQ(slider.fraction, 1) << "at once";
}

class FollowTest : public AnimationStage {};

// What each parameter is told, and in which time it is to follow.
TEST_F(FollowTest, ParametersFollowTheMovement) {
    const struct {
        const char* what;
        Vector velocity;
        float turn;
        uint32_t parameter;
        float old, value, seconds;
    } cases[] = {
        {"standing", {0.0005f, 0, 0}, 0, Right, 0.5f, 0, 0.1f},
        {"a small step aside", {0.5f, 0, 0}, 0, Right, 0.04f, 0.5f, 0.05f},
        {"a quick one", {2, 0, 0}, 0, Right, 0.04f, 2, 0.05f},
        {"turning takes it away", {2, 0, 0}, 100, Right, 1, 0, 0.3f},
        {"or some of it", {2, 0, 0}, 50, Right, 0, 0.2545f, 0.1f},
        {"setting off", {0, 0.5f, 0}, 0, Ahead, 0.04f, 0.5f, 0.05f},
        {"quickly, which counts more", {0, 2, 0}, 0, Ahead, 0.04f, 2, 0.3f},
        {"backwards", {0, -0.5f, 0}, 0, Ahead, -0.04f, -0.5f, 0.05f},
        {"falling", {0, 0, -25}, 0, Rise, -2, -10, 0.01f},
        {"landing", {0, 0, 0}, 0, Rise, -8, 0, 0.4f},
        {"turning on the way", {0, 2, 0}, 30, Turn, 0, 7.5f, 0.01f},
        {"turning on the spot", {0, 0.4f, 0}, 30, Turn, 0, 30, 0.1f},
    };
    for (const auto& each : cases) {
        // A new table for each case, so no value or ramp of the last one is carried on; the old
        // value is then set at once, in no time.
        object.parameters = MotionParamTable();
        ASSERT_TRUE(object.parameters.SetValue(0, each.parameter, each.old, 0));
        object.velocity = each.velocity;
        object.turn = each.turn;
        UpdateMotionParameters(object);
        // Ten seconds are longer than all the times in the list, so the value read is the goal
        // itself.
        object.parameters.Update(10);
        EXPECT_NEAR(object.parameters.GetValue(each.parameter), each.value, 0.001) << each.what;
        EXPECT_FLOAT_EQ(object.lastTimes[each.parameter], each.seconds) << each.what;
    }
    object.velocity = {1, 1, 0};
    // Speeds are divided by the extent along the same axis: 1 over 2 gives 0.5 ahead, and the 0 to
    // the right must not be divided by.
    object.scale = {0, 2, 1};
    UpdateMotionParameters(object);
    object.parameters.Update(10);
    EXPECT_EQ(object.parameters.GetValue(Right), 0) << "without any extent nobody moves";
    EXPECT_FLOAT_EQ(object.parameters.GetValue(Ahead), 0.5f) << "who is large goes slowly";
}

class BendTest : public AnimationStage {
protected:
    // By how many radians each bone has turned.
    std::array<Vector, 3> TurnsBy(DBAnimator& animator) {
        PoseSum pose = NewPose();
        // The upright figure comes first and gives each bone its weight of 1 and no turn, so what
        // is found afterwards was done by the animator alone.
        Standing(0)->Evaluate(context, 1, 0, pose);
        animator.Evaluate(context, 1, 0, pose);
        std::array<Vector, 3> turns;
        for (size_t i = 0; i < 3; i++) {
            const Quaternion& turn = transforms[i].rotation;
            // The vector part of a rotation is the sine of half the angle, so twice of it is
            // nearly the angle: for 0.35 it gives 0.348, for 0.7 it gives 0.686. The tolerances
            // below leave room for this.
            turns[i] = Vector{turn.x, turn.y, turn.z} * 2;  // for small ones
            EXPECT_EQ(weights[i], 1) << "it only bends";
        }
        return turns;
    }
};

TEST_F(BendTest, AimTurnsHeadAndSpine) {
    AimAnimator aim;
    ASSERT_TRUE(object.parameters.SetValue(0, LookPitch, 2, 0));
    const auto turns = TurnsBy(aim);
    EXPECT_EQ(turns[0].x, 0);
    EXPECT_NEAR(turns[1].x, 0.35f, 0.003) << "never by more than the neck allows";
    EXPECT_NEAR(turns[2].x, 0.1534f, 0.003);
}

TEST_F(BendTest, LeanFollowsTheSlope) {
    LeanAnimator lean;
    // The same bone twice, each time with the full slope ahead and half of the slope to the side.
    // That makes 2 * 0.35 = 0.7 about x and 2 * 0.5 * 0.35 = 0.35 about y.
    lean.bones = {{0x40000006, 1, 0.5f}, {0x40000006, 1, 0.5f}};
    object.ground = {0.5f, -0.6f, 0.62f};
    // This first call sets the slope parameters, which need time to follow. Without the Update
    // after it, the lean would stay at 0.
    EXPECT_EQ(TurnsBy(lean)[2].x, 0) << "it has just been told";
    object.parameters.Update(1);
    // Both come out at 0.35 although the ground leans differently in the two directions, so this
    // is the limit.
    EXPECT_FLOAT_EQ(object.parameters.GetValue(SlopeAhead), 0.35f);
    EXPECT_FLOAT_EQ(object.parameters.GetValue(SlopeRight), 0.35f);
    const auto turns = TurnsBy(lean);
    EXPECT_NEAR(turns[2].x, 0.7f, 0.02) << "twice told, twice bent";
    EXPECT_NEAR(turns[2].y, 0.35f, 0.02);
    EXPECT_EQ(turns[1], Vector());
    ExpectSound(lean, "lean");
}

}  // namespace
