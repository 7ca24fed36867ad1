// Animations with keys: finding them, what stands between them, their texts and records, and their hooks.

#include "client/anim/EffectTrack.h"
#include "client/data/EnumMapper.h"
#include "core/document/PFileParser.h"
#include "core/ids/Maps.h"
#include "tests/client/anim/Stage.h"
#include "tests/platform/Sandbox.h"
#include "tests/support/Records.h"

namespace {

using WeightTracks = KeyTracks<WeightKey, float, &WeightKey::weight>;

// Gives each key its own index as weight, so a value read from the track tells between which keys
// it was found. Returns what Add thinks of the times.
bool AddTrack(WeightTracks& tracks, const std::vector<float>& times, KeyTrack& track) {
    std::vector<WeightKey> keys(times.size());
    for (size_t i = 0; i < times.size(); i++) {
        keys[i].weight = static_cast<float>(i);
        keys[i].time = times[i];
    }
    return tracks.Add(keys, track);
}

TEST(KeyTracksTest, FindTheLastKeyBeforeAnyTime) {
    std::vector<float> many;
    // Squares put the keys close together at the start and far apart at the end, where the last
    // one is at about 111. Finding keys by assuming even distances would go wrong here.
    for (int i = 0; i < 400; i++)
        many.push_back(static_cast<float>(i * i) * 0.0007f);
    WeightTracks tracks;
    KeyTrack track;
    for (const std::vector<float>& times :
         {std::vector<float>{0}, {0, 1, 2, 3}, {0, 0.0001f}, {0, 0.5f, 0.5f, 1}, {0, 0, 0}, {0, 0.01f, 10}, many}) {
        ASSERT_TRUE(AddTrack(tracks, times, track));
        // Goes a tenth beyond the last key. The small constants keep the loop moving for tracks
        // that end at 0, where the rest of the step would be nothing.
        for (float time = 0; time < times.back() * 1.1f + 0.001f; time += times.back() / 997 + 0.00003f) {
            // A plain search to compare with. Of several keys at the same time it takes the last:
            // with 0, 0.5, 0.5, 1 the answer at 0.5 is index 2.
            const auto last = std::ranges::upper_bound(times, time) - times.begin() - 1;
            // The tracks share one store, so the index found is counted from the first key of its
            // track.
            ASSERT_EQ(tracks.FindKey(track, time) - track.first, last) << time << " of " << times.back();
            // Keys at the same time have no distance between them, and dividing by it must not
            // spoil the value.
            ASSERT_TRUE(std::isfinite(tracks.At(track, time)));
        }
    }
    ASSERT_TRUE(AddTrack(tracks, {0, 1, 2, 3}, track));
    EXPECT_FLOAT_EQ(tracks.At(track, 1.25f), 1.25f);
    // After the last key its value stays.
    EXPECT_FLOAT_EQ(tracks.At(track, 99), 3);
}

TEST(KeyTracksTest, KeysWithoutOrderAreTold) {
    const float notANumber = std::nanf("");
    // No keys at all, a first key that is not at 0, times that go back, and times that are no
    // finite numbers.
    for (const std::vector<float>& times :
         {std::vector<float>{}, {0.5f}, {0, 2, 1}, {0, notANumber, 1}, {0, INFINITY}, {notANumber}}) {
        WeightTracks tracks;
        KeyTrack track;
        EXPECT_FALSE(AddTrack(tracks, times, track)) << times.size();
        // Add refuses the times but still stores the keys, and the track must describe them.
        EXPECT_EQ(tracks.KeysOf(track).size(), times.size()) << "they are kept";
    }
}

class KeyframeTest : public AnimationStage {};

TEST_F(KeyframeTest, WeightsAndRotationsAddUp) {
    const auto first = Standing(2, 1), second = Standing(6, 0.5f, 1, 350);
    PoseSum pose = NewPose();
    // Done first, while the pose is still empty, so that even a small trace of it would show.
    second->Evaluate(context, 0, 0.5f, pose);
    EXPECT_EQ(pose.weights[1], 0) << "a weight of 0 leaves all alone";
    first->Evaluate(context, 0.5f, 0, pose);
    second->Evaluate(context, 1, 0, pose);
    EXPECT_FLOAT_EQ(pose.weights[0], 1);
    // Layer weight and key weight are multiplied, which makes 0.5 for both animations: 0.5 * 2 +
    // 0.5 * 6.
    EXPECT_FLOAT_EQ(pose.transforms[0].origin.x, 4);
    // By 350 degrees, the quaternion stands opposite. It is turned round for the root alone.
    EXPECT_GT(pose.transforms[0].rotation.w, 0.99f);
    // At 350 degrees w is about -0.996. Turned round for the root, the halves add up to about
    // 0.998; for the other parts they cancel out to about 0.002.
    EXPECT_LT(std::fabs(pose.transforms[1].rotation.w), 0.01f);
}

TEST_F(KeyframeTest, AnAnimationOfABiggerFigureMovesThePartsThatAreThere) {
    const auto animator = Standing(1);
    // A view of the first two parts, while the animation has keys for three.
    PoseSum pose{std::span(transforms).first(2), std::span(weights).first(2), setup};
    pose.Clear();
    // Lies just outside the view, where a write beyond its end would change it.
    weights[2] = 7;
    animator->Evaluate(context, 1, 0, pose);
    EXPECT_EQ(weights[1], 1);
    EXPECT_EQ(weights[2], 7);
    std::vector<PString> reports;
    EXPECT_FALSE(animator->Validate(2, 0, reports));
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_STREQ(reports[0].Text(), "[] expected [2] bones and found [3].");
}

TEST_F(KeyframeTest, PhasesCountCyclesInBothDirections) {
    KeyframeAnimator animator;
    animator.duration = 2;
    BoneKeys keys;
    for (const float time : {0.0f, 2.0f}) {
        AnimAssetKey key{.transform = {}, .weight = 1, .time = time};
        // The place equals the time of the key, so reading x tells which time was played.
        key.transform.origin.x = time;
        keys.Add(key);
    }
    animator.SetBones({keys});
    // The whole cycles are taken off before the rest is multiplied by the duration of 2. From 1.25
    // remains 0.25, which is time 0.5; -0.25 counts from the end and becomes 0.75, which is 1.5.
    // What is not a number plays the start.
    for (const auto& [phase, time] : {std::pair{0.5f, 1.0f}, {1.25f, 0.5f}, {-0.25f, 1.5f}, {NAN, 0.0f}}) {
        PoseSum pose = NewPose();
        animator.Evaluate(context, 1, phase, pose);
        EXPECT_FLOAT_EQ(pose.transforms[0].origin.x, time) << phase;
    }
}

TEST_F(KeyframeTest, DamagedRecordsAreRefused) {
    KeyframeAnimator animator = *Standing(1, 0.5f, 2);
    // Hooks are optional in the animation. Filled with all three kinds, they are part of the
    // record that is checked.
    animator.hooks.emplace();
    animator.hooks->effects.resize(2);
    animator.hooks->weenies.resize(1);
    animator.hooks->impulses = {{.jump = 1}, {.vector = {1, 2, 3}}};
    ExpectSound(animator, "animation");
    EffectTrack track;
    // At the end of the cycle, so that hooks anywhere within it are due.
    animator.CollectHooks(context, 1, track, false);
    track.startedKeys = {3, 5};
    ExpectSound(track, "track");
}

// --- texts ----------------------------------------------------------------------------------------------------------

TEST_F(KeyframeTest, ReadsKeysFromTexts) {
    // Returns whether the animator accepted the document, and leaves its messages in told. They
    // are copied as strings because the document ends with the call.
    const auto read = [](const char* text, KeyframeAnimator& animator, std::vector<std::string>& told) {
        PFileNode document;
        EXPECT_TRUE(PFileParser().ParseString(document, text));
        const bool isRead = animator.ReadSourceDocument(document);
        // Messages of an earlier text must not be counted with this one.
        told.clear();
        if (document.Diagnostics()) {
            for (const PString& each : document.Diagnostics()->messages)
                told.emplace_back(each.Text());
        }
        return isRead;
    };
    std::vector<std::string> told;
    KeyframeAnimator animator;
    ASSERT_TRUE(
        read("Period [ 2 ] Movement [ 1 ] Colour [ red ] KeyFrames [ bone ["
             "  key [ t [ O [ 1 2 3 ] S [ 1 1 1 ] Q [ -1 0 0 0 ] ] weight [ 1.5 ] time [ 0 ] ] ] ]",
             animator, told));
    EXPECT_EQ(animator.duration, 2);
    ASSERT_EQ(animator.BoneCount(), 1u);
    EXPECT_EQ(animator.KeysOf(0).rotation.at(0).rotation.w, 1) << "of two that turn alike, the same";
    // In this form a weight above 1 is cut to 1 and reported.
    EXPECT_EQ(animator.KeysOf(0).weight.at(0).weight, 1);
    EXPECT_EQ(told.size(), 2u) << "the weight and the colour";

    ASSERT_TRUE(
        read("CompressedKeys [ bone [ s [ k [ v [ 1 1 2 ] t [ 0 ] ] ]  o [ k [ v [ 0 0 1 ] t [ 0 ] ] ]"
             "  r [ k [ v [ 1 0 0 0 ] t [ 0 ] ] ]  w [ k [ v [ 1.5 ] t [ 0 ] ] ] ] ]",
             animator, told));
    EXPECT_EQ(animator.KeysOf(0).scale.at(0).scale.z, 2);
    // The compressed form keeps the 1.5 as it is.
    EXPECT_EQ(animator.KeysOf(0).weight.at(0).weight, 1.5f);

    // A number of bones is enough to be accepted, even though none of them has a key.
    ASSERT_TRUE(read("BoneNum [ 3 ]", animator, told));
    PoseSum pose = NewPose();
    animator.Evaluate(context, 1, 0, pose);
    EXPECT_EQ(pose.weights[2], 0) << "bones without keys do not count";
    // The number of bones still fits into 32 bits, so it has to be refused for its size and not
    // for being unreadable.
    for (const char* const bad : {"Period [ x ]", "KeyFrames [ bone [ key ] ]", "CompressedKeys [ bone [ s ] ]",
                                  "BoneNum [ 4000000000 ]", "BinaryKeys [ x ]"}) {
        EXPECT_FALSE(read(bad, animator, told)) << bad;
    }
}

// Gives the hook texts a table of names. The same table serves as hook types, attack types,
// interaction types and effects, so one name can be used in all four places.
class HooksTest : public AnimationStage {
protected:
    HooksTest() {
        EnumMapper names;
        for (const auto& [name, value] :
             {std::pair{"Footstep", 5}, {"Glow", 6}, {"Attack", 7}, {"Swing", 8}, {"Interaction", 9}}) {
            EXPECT_TRUE(names.AddValue(name, static_cast<uint32_t>(value)));
        }
        database.Put(0x23000001, names);
        for (const uint32_t group :
             {AnimHooks::HookTypes, AnimHooks::AttackTypes, AnimHooks::InteractionTypes, AnimHooks::Effects}) {
            // Without these entries the parser would have a table but no way to find it by its
            // group.
            database.Map(group, id_map::Enumerations, 0x23000001);
        }
    }
    // Returns what ParseText answers and counts the messages in told, which is set anew with each
    // call.
    bool Parse(const char* text, AnimHooks& hooks) {
        PFileNode document;
        EXPECT_TRUE(PFileParser().ParseString(document, text));
        const bool isRead = hooks.ParseText(document);
        told = document.Diagnostics() ? document.Diagnostics()->messages.size() : 0;
        return isRead;
    }
    size_t told = 0;
};

TEST_F(HooksTest, TextsGoThereAndBack) {
    AnimHooks hooks;
    ASSERT_TRUE(
        Parse("Effects [ Glow [ Time [ 0.5 ] Intensity [ 0.5 ] IntensityVar [ 0.25 ] ]  footstep [ time [ 0 ] ] ]"
              "StopEffects [ Glow [ Time [ 0.75 ] ] ]"
              "WeenieHooks [ Attack [ Data [ Swing ] Time [ 0.25 ] ] ]"
              "Impulses [ bang [ vector [ 0 2 0 ] Time [ 0.5 ] ]  bang [ jump ] ]"
              "Loop [ Start [ 0.25 ] End [ 0.75 ] ]",
              hooks));
    EXPECT_EQ(told, 0u);
    // The one that stops an effect stands in the same list as the two that start one.
    ASSERT_EQ(hooks.effects.size(), 3u);
    // Footstep comes second in the text but has time 0, and it is found although it is written in
    // small letters.
    EXPECT_EQ(hooks.effects[0].effect, 5u) << "in the order of their times";
    EXPECT_EQ(hooks.weenies.at(0).data, 8u);
    EXPECT_EQ(hooks.impulses.at(1).time, 1) << "one without a time comes at the end";
    EXPECT_EQ(hooks.hasLoop, 1u);

    PFileNode written;
    ASSERT_TRUE(hooks.WriteText(written));
    AnimHooks again;
    ASSERT_TRUE(again.ParseText(written));
    // Comparing the packed bytes covers the whole record without naming its fields.
    EXPECT_EQ(Packed(again), Packed(hooks));
    // No name in the table has this value, so there is nothing that could be written for it.
    hooks.effects[0].effect = 99;
    EXPECT_FALSE(hooks.WriteText(written)) << "what has no name";
}

TEST_F(HooksTest, TellsWhatIsWrong) {
    // Some mistakes cost at most the entry they stand in, and the text still counts as read. An
    // unknown weenie hook, an impulse with an incomplete vector or an empty text make the whole
    // reading fail.
    const struct {
        const char* text;
        bool isRead;
        size_t told;
        // Counts effects alone, so it is 0 where the text has other hooks.
        size_t kept;
    } cases[] = {
        {"Effects [ Nothing [ Time [ 0 ] ] ]", true, 1, 0},
        {"Effects [ Glow ]", true, 1, 1},
        {"Effects [ Glow [ Time [ 0 ] IntensityVar [ 2 ] ] ]", true, 1, 1},
        {"Effects [ Glow [ Time [ 0 ] IntensityVar [ 0.5 ] ] ]", true, 1, 1},
        {"Effects [ Glow [ Time [ 0 ] ] ] Effects [ Glow [ Time [ 0 ] ] ]", true, 0, 2},
        {"StopEffects [ Glow [ Time [ 0 ] Intensity [ 1 ] ] ]", true, 1, 1},
        {"WeenieHooks [ Nothing ]", false, 1, 0},
        {"Impulses [ bang [ vector [ 1 ] ] ]", false, 2, 0},
        {"Loop [ Start [ 1 ] End [ 0 ] ]", true, 1, 0},
        {"Loop [ Start [ 0 ] End [ 1 ] Middle [ 0.5 ] ]", true, 1, 0},
        {"Loop [ Start [ 0 ] End [ 1 ] ] Loop [ Start [ 0 ] End [ 1 ] ]", true, 1, 0},
        {"", false, 1, 0},
    };
    for (const auto& each : cases) {
        // New for each case, since the count of effects below must come from this text alone.
        AnimHooks hooks;
        EXPECT_EQ(Parse(each.text, hooks), each.isRead) << each.text;
        EXPECT_EQ(told, each.told) << each.text;
        EXPECT_EQ(hooks.effects.size(), each.kept) << each.text;
    }
}

TEST_F(HooksTest, AHookIsCollectedOnce) {
    auto animator = Standing(0);
    // Makes the hooks in their place within the animator and fills them there.
    ASSERT_TRUE(Parse("Effects [ Footstep [ Time [ 0 ] ] Footstep [ Time [ 0.5 ] ] ] Impulses [ bang [ jump ] ]",
                      animator->hooks.emplace()));
    EffectTrack track;
    // The first phase comes twice, and the hook at 0 must not be added again. The one at 0.5 is
    // found by 0.6, although no frame hits its time.
    for (const auto& [phase, count] : {std::pair{0.0f, 1u}, {0.0f, 1u}, {0.6f, 2u}, {0.7f, 2u}}) {
        animator->CollectHooks(context, phase, track, true);
        EXPECT_EQ(track.firedEffects.size(), count) << phase;
    }
    EXPECT_TRUE(track.impulses.empty());
    // The impulse has no time in the text, so it belongs to the end of the cycle and was not due
    // at 0.7.
    animator->CollectHooks(context, 1, track, true);
    EXPECT_EQ(track.impulses.size(), 1u);
}

class SourceTest : public Sandbox {};

TEST_F(SourceTest, HooksStandBesideTheAnimation) {
    KeyframeAnimator animator;
    // Something has to be in the hooks, or there would be nothing to save that needs names.
    animator.hooks.emplace().hasLoop = 1;
    const PString path = In("walk.anm").c_str();
    WriteFile("walk.anm", "Period [ 3 ]");
    PFileNode header;
    header.SetString("PREPROC_HEADER");
    std::vector<PString> reports;
    // Saving goes to the path of the text written above. After the failure its period of 3 must
    // still be there to load.
    EXPECT_FALSE(animator.SaveSource(header, path)) << "nobody knows what effects are called";
    ASSERT_TRUE(animator.LoadSource(path, reports));
    EXPECT_EQ(animator.duration, 3);
    EXPECT_TRUE(reports.empty()) << "hooks may be missing";
    // Hooks are read from a file of the same name with another ending, and loading the animation
    // again picks it up.
    WriteFile("walk.anminfo", "Loop [ Start [ 0 ] End [ 0.5 ] ]");
    ASSERT_TRUE(animator.LoadSource(path, reports));
    float start, end = 0;
    EXPECT_TRUE(animator.hooks && animator.hooks->GetLoop(start, end));
    EXPECT_EQ(end, 0.5f);
    WriteFile("walk.anminfo", "WeenieHooks [ Nothing ]");
    // A mistake in the hooks does not keep the animation from loading.
    ASSERT_TRUE(animator.LoadSource(path, reports));
    // The loop from the load before must be gone too and not stay as a leftover.
    EXPECT_FALSE(animator.hooks);
    EXPECT_EQ(reports.size(), 2u);
}

}  // namespace
