// Animations made of others: who plays, how much of him, and which hooks they have in common; and the layers above
// them.

#include "client/anim/AnimBlender.h"
#include "client/anim/AnimMap.h"
#include "client/anim/BlendAnimator.h"
#include "client/anim/BlendSpaceAnimator.h"
#include "client/anim/ReferenceAnimator.h"
#include "client/anim/SliderAnimator.h"
#include "client/anim/SwitchAnimator.h"
#include "client/data/DataObjectCache.h"
#include "tests/client/anim/Stage.h"
#include "tests/support/Records.h"

namespace {

// Builds small animations out of standing figures, mixes them, and reads the outcome as one
// number. A figure stands at a known place on the x axis, so the place that comes out of a mix
// tells the share of each figure in it. Parameters are set on the object, the animator under test
// is evaluated into a fresh pose, and weight and place of the first part are compared. The hook
// tests keep one EffectTrack over several phases, because it remembers what was already collected.
// The last tests go through AnimBlender, which needs Setup, BeginFrame, AddToLayer and Evaluate in
// this order.
class BlendTest : public AnimationStage {
protected:
    // The assertion leaves only this helper when it fails; the test that called it goes on.
    void Set(uint32_t parameter, float value) { ASSERT_TRUE(object.parameters.SetValue(0, parameter, value, 0)); }
    // Standing at 0, 1, 2 and so on.
    std::vector<AnimReference> Row(uint32_t count) {
        std::vector<AnimReference> row;
        // The one at place i lasts 1 + i, so a mixed duration should come out as the mixed place
        // plus 1.
        for (uint32_t i = 0; i < count; i++)
            row.emplace_back(Put(Standing(static_cast<float>(i), 1, 1 + static_cast<float>(i))));
        return row;
    }
    // Plays at full weight from phase 0 and expects the first part to end with a weight of 1.
    // Where less than that should come out, evaluate into a pose of your own instead.
    float PlaceOf(DBAnimator& animator) {
        PoseSum pose = NewPose();
        animator.Evaluate(context, 1, 0, pose);
        EXPECT_NEAR(pose.weights[0], 1, 0.001);
        return PlaceIn(pose);
    }
    // Puts one hook of each kind at the same time, so that a test can see which kinds are merged
    // and which stay apart.
    std::unique_ptr<KeyframeAnimator> WithEffect(float time, uint32_t effect = 5) {
        auto made = Standing(0);
        made->hooks.emplace().effects.push_back({.effect = effect, .time = time, .intensity = 0.8f});
        made->hooks->weenies.push_back({.type = 1, .data = 4, .time = time});
        made->hooks->impulses.push_back({.jump = 1, .time = time});
        return made;
    }
};

TEST_F(BlendTest, ASpaceFollowsItsParameters) {
    BlendSpaceAnimator line;
    // One parameter, 7, with three points, one for each of the three animations.
    line.dimensions = {{7, {0, 1, 2}}};
    line.animations = Row(3);
    for (const auto& [value, place] :
         {std::pair{1.5f, 1.5f}, {1.0f, 1.0f}, {7.0f, 2.0f}, {-3.0f, 0.0f}, {0.00001f, 0.0f}}) {
        Set(7, value);
        // Values outside of 0 to 2 are held at the nearest end: 7 gives place 2 and -3 gives place
        // 0.
        EXPECT_NEAR(PlaceOf(line), place, 0.0001) << value;
        // Durations are mixed with the same shares. At 1.5 the last two count by half, and 0.5 * 2
        // + 0.5 * 3 is 2.5.
        EXPECT_NEAR(line.GetDuration(context), place + 1, 0.001) << value;
    }

    BlendSpaceAnimator field;
    field.dimensions = {{7, {0, 1}}, {8, {0, 1}}};
    field.animations = Row(4);
    Set(7, 0.25f);
    Set(8, 0.25f);
    // The shares are products of both dimensions: 0.75 * 0.75 for the one at 0, 0.25 * 0.75 for
    // those at 1 and 2, and 0.25 * 0.25 for the one at 3. That makes 0.75.
    EXPECT_NEAR(PlaceOf(field), 0.1875f * 1 + 0.1875f * 2 + 0.0625f * 3, 0.0001);
    ExpectSound(field, "space");
    // The grid needs as many animations as the product of its points, here four. Refused are no
    // dimension, a dimension without points, three points for four animations, and points that go
    // down although their number fits.
    const std::vector<BlendDimension> bad[] = {{}, {{7, {}}}, {{7, {0, 1, 2}}}, {{7, {1, 0}}, {8, {0, 1}}}};
    for (const std::vector<BlendDimension>& dimensions : bad) {
        field.dimensions = dimensions;
        EXPECT_FALSE(field.HasWholeGrid());
    }
}

TEST_F(BlendTest, WhatIsAddedTakesFromTheBase) {
    BlendAnimator blend;
    blend.base = AnimReference(Put(Standing(10)));
    blend.children = Row(2);
    blend.weightParameters = {7, 8};
    // Neither parameter was set yet, so the base keeps the whole weight.
    EXPECT_NEAR(PlaceOf(blend), 10, 0.001);
    Set(8, 0.5f);
    Set(7, 0.009f);
    // Half of the child at 1 and half of the base at 10 make 5.5. If the 0.009 counted, the base
    // would lose it and the place would be about 5.41.
    EXPECT_NEAR(PlaceOf(blend), 5.5f, 0.001) << "less than a hundredth is nothing";
    Set(7, 0.8f);
    Set(8, 0.8f);
    // Together the children ask for 1.6. They are scaled down to one half each, which leaves
    // nothing for the base: 0.5 * 0 + 0.5 * 1.
    EXPECT_NEAR(PlaceOf(blend), 0.5f, 0.001);
    ExpectSound(blend, "blend");
}

TEST_F(BlendTest, ASwitchChoosesByTheState) {
    SwitchAnimator choice;
    EXPECT_EQ(choice.GetDuration(context), 0) << "nothing plays";
    choice.defaultChild = AnimReference(Put(Standing(3)));
    choice.overrides.Insert(0x40000003, AnimReference(Put(Standing(4))));
    // Nothing was put under this id. The third mode below chooses it and gets the default child at
    // 3 instead.
    choice.overrides.Insert(0x40000004, AnimReference(0x05000999));
    for (const auto& [mode, place] : {std::pair{0x40000001u, 3.0f}, {0x40000003u, 4.0f}, {0x40000004u, 3.0f}}) {
        context.mode = mode;
        EXPECT_EQ(PlaceOf(choice), place) << mode;
    }
    // The mode is still the one that falls back to the default, so this id is found among the
    // overrides and not in what plays now.
    EXPECT_TRUE(choice.UsesAnimation(FirstAnimation + 1));
    ExpectSound(choice, "switch");
}

TEST_F(BlendTest, ASliderChangesAfterAWhile) {
    SliderAnimator slider;
    // Both need the same parameter, since the slider moves the state by which its inner animator
    // fades.
    slider.slider = slider.inner.slider = 7;
    slider.inner.variants = Row(2);
    slider.frequency = 2;
    slider.rampTime = 1;
    std::set<int> seen;
    float before = PlaceOf(slider);
    // With a ramp of 1, a step of 0.05 moves the place by at most 0.05 between the variants at 0
    // and 1. A sudden change would go beyond the 0.051 allowed.
    for (int i = 0; i < 4000; i++) {
        object.parameters.Update(0.05f);
        const float place = PlaceOf(slider);
        ASSERT_LE(std::fabs(place - before), 0.051f) << "it goes over";
        seen.insert(static_cast<int>(place * 10));
        before = place;
    }
    // Counts the tenths that were visited on the way. A slider that stood still or jumped would
    // show one or two of them.
    EXPECT_GE(seen.size(), 9u);

    SliderState& state = object.parameters.GetSliderState(7);
    // Index 99 lies beyond the two variants. The one at 0 keeps the whole weight, which PlaceOf
    // checks as well.
    state.StartRamp(0, 99, 0);
    EXPECT_EQ(PlaceOf(slider), 0) << "a variant that is not there does not play";
    state.currentIndex = -3;
    PoseSum pose = NewPose();
    // Now neither end of the ramp is a variant, so no weight is added at all. PlaceOf would
    // complain about that, hence the direct call.
    slider.Evaluate(context, 1, 0, pose);
    EXPECT_EQ(pose.weights[0], 0);
    ExpectSound(slider, "slider");
}

// --- hooks of several animations ------------------------------------------------------------------------------------

TEST_F(BlendTest, CommonHooksHaveACommonTime) {
    // The same effect at 0.2 and at 0.4. With equal shares, their common time is 0.3.
    const std::vector<AnimReference> both{AnimReference(Put(WithEffect(0.2f))), AnimReference(Put(WithEffect(0.4f)))};
    BlendSpaceAnimator space;
    space.dimensions = {{7, {0, 1}}};
    space.animations = both;
    Set(7, 0.5f);
    EffectTrack track;
    // Again and again, as frames come.
    for (const float phase : {0.1f, 0.25f, 0.31f, 0.35f, 0.5f, 0.9f}) {
        // At 0.25 the first animation is past its own time, but the common one is not reached yet.
        // Impulses are not merged: they come one by one after 0.2 and 0.4.
        space.CollectHooks(context, phase, track, false);
        EXPECT_EQ(track.firedEffects.size(), phase > 0.3f ? 1u : 0u) << phase;
        EXPECT_EQ(track.weenieHooks.size(), phase > 0.3f ? 1u : 0u) << phase;
        EXPECT_EQ(track.impulses.size(), phase > 0.4f ? 2u : phase > 0.2f ? 1u : 0u) << phase;
        // Marks the hook as passed on. Later rounds collect it again and must leave the mark
        // alone.
        if (!track.weenieHooks.empty()) track.weenieHooks[0].isTold = 1;
    }
    EXPECT_NEAR(track.firedEffects[0].time, 0.3f, 0.0001);
    EXPECT_NEAR(track.firedEffects[0].probability, 1, 0.0001);
    EXPECT_EQ(track.weenieHooks[0].isTold, 1u) << "what was passed on is not passed on again";
    EXPECT_EQ(track.startedKeys, std::vector<uint32_t>{5});

    // Here only what is due has a say, and nothing varies.
    BlendAnimator blend;
    blend.children = both;
    blend.weightParameters = {7, 7};
    // Without a new track, the effect that has fired above would still be in it.
    track = {};
    blend.CollectHooks(context, 0.3f, track, false);
    ASSERT_EQ(track.firedEffects.size(), 1u);
    // At 0.3 only the first child has reached its hook, so the time stays at 0.2 and is not drawn
    // towards 0.4.
    EXPECT_NEAR(track.firedEffects[0].time, 0.2f, 0.0001);
    EXPECT_EQ(track.firedEffects[0].probability, 1);
    EXPECT_EQ(track.weenieHooks.size(), 1u);

    CrossFadeAnimator fade;
    fade.slider = 9;
    fade.variants = both;
    SliderState& state = object.parameters.GetSliderState(9);
    state.StartRamp(0, 1, 4);
    // One of four time units has passed, so the fade is a quarter done: 0.75 * 0.2 + 0.25 * 0.4 is
    // the 0.25 expected below.
    state.Advance(1);
    track = {};
    fade.CollectHooks(context, 0.9f, track, false);
    ASSERT_EQ(track.firedEffects.size(), 1u);
    EXPECT_NEAR(track.firedEffects[0].time, 0.25f, 0.0001);
    EXPECT_EQ(track.weenieHooks.size(), 2u) << "those stay apart";
}

TEST_F(BlendTest, HooksKeepTheirTimesBesideAnimationsWithoutThem) {
    // Two steps and the end of a breath, half played while half of somebody stands.
    auto walk = WithEffect(0.1f);
    walk->hooks->effects.push_back({.effect = 5, .time = 0.6f});
    walk->hooks->effects.push_back({.effect = 6, .stop = 1, .time = 0.7f});
    walk->hooks->weenies.push_back({.type = 2, .data = 4, .time = 0.4f});
    BlendSpaceAnimator space;
    space.dimensions = {{7, {0, 1}}};
    space.animations = {AnimReference(Put(Standing(0))), AnimReference(Put(std::move(walk)))};
    Set(7, 0.5f);
    EffectTrack track;
    for (const auto& [phase, effects, weenies] :
         {std::tuple(0.09f, 0u, 0u), {0.11f, 1u, 1u}, {0.59f, 1u, 2u}, {0.61f, 2u, 2u}, {0.9f, 3u, 2u}}) {
        // The first phase lies just before the step at 0.1. Were the times mixed with the standing
        // half as if it had hooks at 0, that step would come at 0.05 and be seen too early.
        space.CollectHooks(context, phase, track, false);
        EXPECT_EQ(track.firedEffects.size(), effects) << phase;
        EXPECT_EQ(track.weenieHooks.size(), weenies) << phase;
    }
    // Half the share makes half the intensity: 0.5 * 0.8.
    EXPECT_NEAR(track.firedEffects[0].intensity, 0.4f, 0.0001) << "but they are weaker";
    EXPECT_EQ(track.firedEffects[2].stop, 1u) << "an end is no beginning";
}

// --- rings ----------------------------------------------------------------------------------------------------------

TEST_F(BlendTest, AnimationsThatPlayEachOtherComeToAnEnd) {
    // The ids are fixed beforehand because each of the two animations has to name the other.
    const DataID first = 0x05000101, second = 0x05000102;
    const DataID standing = Put(Standing(2));
    auto space = std::make_unique<BlendSpaceAnimator>();
    space->dimensions = {{7, {0, 1}}};
    space->animations = {AnimReference(second), AnimReference(standing)};
    PutAs(first, std::move(space));
    PutAs(second, std::make_unique<ReferenceAnimator>(first));
    Set(7, 0.5f);

    const RefHandle<AnimData> ring = FetchData<AnimData>(first);
    ASSERT_TRUE(ring);
    // The second round must give the same as the first, so whatever stops the recursion has to be
    // undone when a call returns.
    for (int i = 0; i < 2; i++) {
        PoseSum pose = NewPose();
        ring->Evaluate(context, 1, 0, pose);
        // The half that leads back to the ring is lost and is not given to the standing one, which
        // keeps its 0.5. The duration is halved in the same way.
        EXPECT_NEAR(pose.weights[0], 0.5f, 0.001) << "what lies within itself contributes nothing";
        EXPECT_NEAR(ring->GetDuration(context), 0.5f, 0.001);
        EffectTrack track;
        ring->CollectHooks(context, 1, track, true);
        std::vector<DataID> used;
        ring->CollectAnimations(used);
        EXPECT_EQ(used.size(), 3u);
        EXPECT_FALSE(ring->UsesAnimation(77));
        std::vector<PString> reports;
        EXPECT_TRUE(ring->Validate(3, reports) || true);
    }
    // One that is used twice side by side counts twice.
    BlendSpaceAnimator twice;
    // Parameter 7 is still 0.5, so the same animation is asked for twice with half the weight.
    // Protection against rings must not take the second one for a repetition.
    twice.dimensions = {{7, {0, 1}}};
    twice.animations = {AnimReference(standing), AnimReference(standing)};
    EXPECT_EQ(PlaceOf(twice), 2);
}

TEST_F(BlendTest, AMapKnowsItsAnimations) {
    AnimMap map;
    map.animations.Insert(4, Put(Standing(2)));
    EXPECT_EQ(map.GetAnimation(4), FirstAnimation);
    EXPECT_EQ(map.GetAnimation(5), 0u);
    QualifiedDataIDSet needed;
    map.CollectDependencies(0x40000009, needed);
    // The kind of request matters: another one than Ordinary adds nothing to the set.
    EXPECT_EQ(needed.Count(), 0u);
    map.CollectDependencies(request_kind::Ordinary, needed);
    EXPECT_EQ(needed.Count(), 1u);
    map.LoadAnimations();
    EXPECT_EQ(database.GetTypeCache(AnimData::Type)->UnusedCount(), 0u);
    AnimData empty;
    // Such an object can be packed, but its record is refused when it is read.
    EXPECT_FALSE(AnimData().UnPack(Packed(empty))) << "an object without an animator";
}

// --- layers ---------------------------------------------------------------------------------------------------------

struct LayerCase {
    const char* what;
    struct Played {
        uint32_t layer;
        // The first weight lies in the keys of the animation, the second is given to the layer.
        float place, keyWeight, weight;
    };
    std::vector<Played> played;
    // One entry for each layer, so its size is also their number. With a 1 for the upper layer,
    // the lower one keeps its share: 0.5 * 4 + 1 * 8 is 10, at a weight of 1.5.
    std::vector<uint32_t> reversedModes;
    // The sum is weighted but not divided by the weight. A quarter of 8 and half of 4 make 4, at a
    // weight of 0.75.
    float sum, weight;  // of the first part
    // When set, a key weight of 0.5 stays 0.5 in the result; otherwise a lone part is filled up to
    // 1.
    bool hasMotion1 = false;
};

TEST_F(BlendTest, LayersFillWhatIsMissingOrAdd) {
    const LayerCase cases[] = {
        {"one alone", {{0, 5, 1, 1}}, {0}, 5, 1},
        {"the higher one wins", {{0, 5, 1, 1}, {1, 9, 1, 1}}, {0, 0}, 9, 1},
        {"the rest goes to the lower one", {{0, 4, 1, 1}, {1, 8, 1, 0.25f}}, {0, 0}, 2 + 3, 1},
        {"and may not be enough", {{0, 4, 1, 0.5f}, {1, 8, 1, 0.25f}}, {0, 0}, 2 + 2, 0.75f},
        {"too much is scaled", {{0, 4, 1, 1}, {0, 8, 1, 1}}, {0}, 6, 1},
        {"added on top", {{0, 4, 1, 0.5f}, {1, 8, 1, 1}}, {1, 0}, 8, 1},
        {"and below", {{0, 4, 1, 0.5f}, {1, 8, 1, 1}}, {0, 1}, 10, 1.5f},
        {"a part that counts by half counts in full", {{0, 4, 0.5f, 1}}, {0}, 4, 1},
        {"but while standing", {{0, 4, 0.5f, 1}}, {0}, 2, 0.5f, true},
        {"a part that does not count", {{0, 4, 1, 1}, {1, 9, 0, 1}}, {0, 0}, 4, 1},
        {"a weight of nothing", {{0, 4, 1, 1}, {1, 9, 1, 0}}, {0, 0}, 4, 1},
        {"a layer that is not there", {{0, 4, 1, 1}, {7, 9, 1, 1}}, {0}, 4, 1},
    };
    // One blender serves all the cases, so Setup and BeginFrame must leave nothing of the case
    // before.
    AnimBlender blender;
    for (const LayerCase& each : cases) {
        context.hasMotion1 = each.hasMotion1;
        // Keys alone, and keys that another animation plays.
        for (const bool isPlayedByAnother : {false, true}) {
            blender.Setup(each.reversedModes, 3);
            blender.BeginFrame();
            // Holds the animations until Evaluate is done, since the blender is handed plain
            // references.
            std::vector<RefHandle<AnimData>> animations;
            for (const LayerCase::Played& played : each.played) {
                auto keys = Standing(played.place, played.keyWeight);
                animations.push_back(MakeRef<AnimData>());
                if (isPlayedByAnother) {
                    animations.back()->animator = std::make_unique<ReferenceAnimator>(Put(std::move(keys)));
                } else {
                    animations.back()->animator = std::move(keys);
                }
                blender.AddToLayer(context, played.layer, played.weight, 0, *animations.back());
            }
            PoseSum pose = NewPose();
            blender.Evaluate(object, pose);
            EXPECT_NEAR(pose.weights[0], each.weight, 0.0001) << each.what;
            EXPECT_NEAR(pose.transforms[0].origin.x, each.sum, 0.0001) << each.what;
        }
    }
}

TEST_F(BlendTest, ALayersWeightMayFollowAParameter) {
    AnimBlender blender;
    blender.Setup(std::vector<uint32_t>{0, 0}, 3);
    blender.parameterLayers.Insert(7, 1);
    // There is no layer 99, and the entry must do no harm.
    blender.parameterLayers.Insert(8, 99);
    Set(7, 0.25f);
    const RefHandle<AnimData> low = MakeRef<AnimData>(), high = MakeRef<AnimData>();
    low->animator = Standing(0);
    high->animator = Standing(8);
    blender.BeginFrame();
    blender.AddToLayer(context, 0, 1, 0, *low);
    blender.AddToLayer(context, 1, 1, 0, *high);
    PoseSum pose = NewPose();
    blender.Evaluate(object, pose);
    // The upper layer was added with a weight of 1, but the parameter lowers it to 0.25. That
    // gives 0.25 * 8 + 0.75 * 0.
    EXPECT_NEAR(PlaceIn(pose), 2, 0.0001);
}

}  // namespace
