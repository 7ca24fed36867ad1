// Stories, by what their stage is told.

#include "client/objects/motion/PhysicsStoryPlayer.h"
#include "tests/support/Records.h"

namespace {

// The ids show up as numbers in the log: "hides 1" is the archer. Missiles begin at 11, so they
// are never mistaken for these two.
constexpr InstanceID Archer{1}, Target{2};

// Writes down what the player asks of it as words and numbers, and so makes the order of calls
// plain to compare.
class Stage final : public IStoryStage {
public:
    InstanceID GetID() const override { return Archer; }
    void StartStoryEffects(uint32_t group) override { Tell("begins", group); }
    void StopStoryEffects(uint32_t group) override {
        Tell("ends", group);
        // Plays from within the end of another story, so the player has to bear being called again
        // while it is still ending one.
        if (rest) player->Play(*rest);
    }
    bool EvaluateHook(const PhysicsStory&, const StoryHookData& hook, FXAndBehaviorInfo& out) override {
        out.targetEffect = hook.valueB;
        // A hook has an effect only if valueB is set; Hook() leaves it alone, so plain releases
        // tell no "hit".
        return hook.valueB != 0;
    }
    bool DescribeMissile(const PhysicsStory&, const StoryHookData&, MissileInfo& out) override {
        out.heldAt = isHeld;
        out.hidesSource = true;
        return true;
    }
    void TellGameObject(InstanceID, uint32_t, const StoryHookData& hook) override {
        Tell("hook", hook.valueC);
        // Emptied before Play is called, as the new story has hooks of its own that come through
        // here and would begin it over and over.
        if (next) player->Play(*std::exchange(next, nullptr));
    }
    bool StartMotion(InstanceID, const BehaviorParams& motion) override {
        request = motion.requestId;
        Tell("moves", motion.motion);
        // 666 stands for a motion that is refused.
        return motion.motion != 666;
    }
    void PlayEffect(InstanceID object, uint32_t effect) override { Tell(object == Target ? "hit" : "effect", effect); }
    void Hide(InstanceID object) override { Tell("hides", static_cast<uint32_t>(object)); }
    void Show(InstanceID object) override { Tell("shows", static_cast<uint32_t>(object)); }
    InstanceID CreateMissile(InstanceID, const MissileInfo&) override {
        Tell("makes", ++made);
        return InstanceID{made};
    }
    void LaunchMissile(InstanceID object, const MissileInfo&) override { Tell("flies", static_cast<uint32_t>(object)); }
    void RemoveSoon(InstanceID object) override { Tell("removes", static_cast<uint32_t>(object)); }

    // Empties the log too, so each expectation sees only what came since the one before.
    std::string Take() { return std::exchange(log, {}); }

    PhysicsStoryPlayer* player = nullptr;
    const PhysicsStory* next = nullptr;  // which a hook begins
    const PhysicsStory* rest = nullptr;  // which follows any other
    uint32_t request = 0, made = 10, isHeld = 1;

private:
    void Tell(const char* what, uint32_t value) { log += std::string(what) + ' ' + std::to_string(value) + ' '; }

    std::string log;
};

class StoryTest : public testing::Test {
protected:
    StoryTest() { stage.player = &player; }
    // The effect group is the same for all, hence "begins 5" and "ends 5" around each story.
    static PhysicsStory Tale(uint32_t motion, std::initializer_list<StoryHookData> hooks) {
        PhysicsStory story;
        story.motion.motion = motion;
        story.effectGroup = 5;
        story.hooks.insert(hooks.begin(), hooks.end());
        return story;
    }
    static StoryHookData Hook(uint32_t kind, uint32_t order, uint32_t value = 0) {
        StoryHookData hook;
        hook.kind = kind;
        hook.order = order;
        hook.valueC = value;
        return hook;
    }

    // Before the player, which is given a reference to it.
    Stage stage;
    PhysicsStoryPlayer player{stage};
};

TEST_F(StoryTest, HooksComeWithTheirSteps) {
    // Given out of order on purpose. Hooks of step 0 come with Play, and the two of step 2 keep
    // the order in which they were given.
    player.Play(Tale(7, {Hook(1, 2, 22), Hook(1, 0, 1), Hook(1, 2, 23), Hook(1, 9, 99)}));
    EXPECT_EQ(stage.Take(), "begins 5 moves 7 hook 1 ");
    player.OnMotionEvent(PhysicsStoryPlayer::Beat);
    // Not a beat, so it does not count as a step: the second beat, not this event, brings the
    // hooks of step 2.
    player.OnMotionEvent(1);
    EXPECT_EQ(stage.Take(), "");
    player.OnMotionEvent(PhysicsStoryPlayer::Beat);
    EXPECT_EQ(stage.Take(), "hook 22 hook 23 ");
    EXPECT_GT(stage.request, 0x7FFFFFFFu) << "those below are numbers of the server and of scripts";
    player.OnUpdate(stage.request - 1, true);
    EXPECT_TRUE(player.IsPlaying());
    player.OnUpdate(stage.request, false);  // ended: what is left comes at once
    EXPECT_EQ(stage.Take(), "hook 99 ends 5 ");
    player.OnUpdate(stage.request, false);
    EXPECT_EQ(stage.Take(), "");

    // Without a motion there are no beats to wait for, so all hooks come at once, sorted by their
    // order, and the story ends within Play.
    player.Play(Tale(0, {Hook(1, UINT32_MAX, 2), Hook(1, 1, 1)}));
    EXPECT_EQ(stage.Take(), "begins 5 hook 1 hook 2 ends 5 ");
    // A refused motion ends the story, and even the hook of step 0 is dropped.
    player.Play(Tale(666, {Hook(1, 0, 1)}));
    EXPECT_EQ(stage.Take(), "begins 5 moves 666 ends 5 ");
}

TEST_F(StoryTest, MissilesAreHeldAndReleasedInTheirOrder) {
    StoryHookData seen = Hook(3, 2);
    seen.target = Target;
    seen.valueB = 4;
    // Three releases, so three missiles are made and held from the start. The one of step 5 is
    // never reached.
    const PhysicsStory tale = Tale(7, {Hook(2, 0), Hook(3, 1), seen, Hook(3, 5)});
    player.Play(tale);
    EXPECT_EQ(stage.Take(), "begins 5 moves 7 makes 11 hides 1 makes 12 hides 1 makes 13 hides 1 ");
    player.OnMotionEvent(PhysicsStoryPlayer::Beat);
    player.OnMotionEvent(PhysicsStoryPlayer::Beat);
    EXPECT_EQ(stage.Take(), "flies 11 hit 4 flies 12 ");
    player.OnUpdate(stage.request, true);
    // Told with true, the story does not make up for what is left: missile 13 is removed unflown.
    // The archer was hidden three times, once for each missile, and is shown as often.
    EXPECT_EQ(stage.Take(), "removes 13 shows 1 shows 1 shows 1 ends 5 ");

    stage.isHeld = 0;
    // A missile that is not held is made only when it is released, and nobody is hidden for it.
    player.Play(Tale(0, {Hook(2, 0), Hook(3, 1)}));
    EXPECT_EQ(stage.Take(), "begins 5 makes 14 flies 14 ends 5 ");
}

TEST_F(StoryTest, AHookMayBeginAnotherStory) {
    const PhysicsStory other = Tale(8, {Hook(1, 0, 50)});
    stage.next = &other;
    player.Play(Tale(7, {Hook(1, 0, 1), Hook(1, 0, 2)}));
    // The first story finishes its hooks, "hook 2" included, and ends before the other begins,
    // though the other was asked for during "hook 1".
    EXPECT_EQ(stage.Take(), "begins 5 moves 7 hook 1 hook 2 ends 5 begins 5 moves 8 hook 50 ");
    EXPECT_TRUE(player.IsPlaying());
    const Bytes packed = Packed(player);
    PhysicsStoryPlayer copy(stage);
    EXPECT_TRUE(Read(copy, packed));
    // Packed in the middle of a story, what is read back packs to the same bytes.
    EXPECT_EQ(Packed(copy), packed);
}

TEST_F(StoryTest, WhatFollowsAStoryGivesWayToTheNextOne) {
    const PhysicsStory rest = Tale(8, {Hook(1, 1, 80)});
    stage.rest = &rest;
    player.Play(Tale(7, {}));
    player.Play(Tale(9, {}));
    // The story put in at the end of 7 is ended in its turn before 9 begins, and its hook 80 comes
    // early, without its beat.
    EXPECT_EQ(stage.Take(), "begins 5 moves 7 ends 5 begins 5 moves 8 hook 80 ends 5 begins 5 moves 9 ");
    player.OnUpdate(stage.request, true);
    // This time nobody waits to be played, so the story that follows stays.
    EXPECT_EQ(stage.Take(), "ends 5 begins 5 moves 8 ");
}

}  // namespace
