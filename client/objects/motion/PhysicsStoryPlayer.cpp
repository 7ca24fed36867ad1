/*
 * Runs a story's hooks in step with its motion: each beat raises the step, and hooks whose order
 * has been reached run in list order. Play begins a story, and motion events and updates carry it
 * on until Finish clears it and lets go of what it made or hid. Calls to the stage can come back
 * here and begin or end a story. So plays changes at each beginning and end, and code still at
 * work on the old story compares its own copy and stops.
 */
#include "client/objects/motion/PhysicsStoryPlayer.h"

#include <utility>

namespace {

enum HookKind : uint32_t { TellsGame = 1, PreparesMissiles = 2, ReleasesMissile = 3 };

// The numbers below are the server's and those of scripts that wait.
constexpr uint32_t FirstRequest = 0x80000000;

}  // namespace

void PhysicsStoryPlayer::Play(const PhysicsStory& newStory) {
    if (isGivingWay) return;
    // Copied first, for the reference may lead into the story that RunToEnd is about to clear.
    PhysicsStory wanted = newStory;
    RunToEnd();
    // Whoever heard of that may have begun another story. It ends, too, and nobody begins a third one.
    isGivingWay = true;
    RunToEnd();
    isGivingWay = false;
    story = std::move(wanted);
    isPlaying = true;
    // Taken after the move, since the iterator has to belong to this object's own list.
    next = story.hooks.begin();
    step = 0;
    const uint32_t mine = ++plays;
    stage.StartStoryEffects(story.effectGroup);
    if (plays != mine) return;
    if (!story.motion.IsSet()) return RunToEnd();
    // The first request is 0x80000000, the next 0x80000001; after 0xFFFFFFFF the sum wraps to 0
    // and the count starts there again. It is set before the motion starts, so that an update
    // during that call already matches.
    request = std::max(request + 1, FirstRequest);
    story.motion.requestId = request;
    const bool isStarted = stage.StartMotion(stage.GetID(), BehaviorParams(story.motion));
    if (plays != mine) return;
    if (isStarted) {
        RunDueHooks();
    } else {
        Finish();
    }
}

void PhysicsStoryPlayer::OnMotionEvent(uint32_t kind) {
    if (!isPlaying || kind != Beat) return;
    step++;
    RunDueHooks();
}

void PhysicsStoryPlayer::OnUpdate(uint32_t ofRequest, bool isBrokenOff) {
    if (ofRequest != request) return;
    if (isBrokenOff) {
        Finish();
    } else {
        RunToEnd();
    }
}

void PhysicsStoryPlayer::RunDueHooks() {
    const uint32_t mine = plays;
    while (plays == mine && isPlaying && next != story.hooks.end() && next->order <= step) {
        // Copied and stepped over before it runs, since a hook can end the story and clear the
        // list.
        const StoryHookData hook = *next++;
        RunHook(hook);
    }
}

void PhysicsStoryPlayer::RunToEnd() {
    const uint32_t mine = plays;
    while (plays == mine && isPlaying && next != story.hooks.end()) {
        // Jumps to the next waiting order: at step 1 with orders 2, 2 and 5 left, the first round
        // runs both at 2, the second the one at 5.
        step = std::max(step, next->order);
        RunDueHooks();
    }
    if (plays == mine) Finish();
}

void PhysicsStoryPlayer::Finish() {
    if (!std::exchange(isPlaying, false)) return;
    plays++;
    const uint32_t effects = story.effectGroup;
    story = {};
    // Both lists are emptied before the stage is called, so a story begun from there keeps its own
    // objects.
    for (const InstanceID object : std::exchange(created, {}))
        stage.RemoveSoon(object);
    for (const InstanceID object : std::exchange(hidden, {}))
        stage.Show(object);
    stage.StopStoryEffects(effects);
}

// --- hooks ----------------------------------------------------------------------------------------------------------

// Scripts name the other one alone.
InstanceID PhysicsStoryPlayer::SourceOf(const StoryHookData& hook) const {
    return hook.source == InstanceID::Null ? stage.GetID() : hook.source;
}

void PhysicsStoryPlayer::RunHook(const StoryHookData& hook) {
    const uint32_t mine = plays;
    ShowHook(hook);
    if (plays != mine) return;
    if (hook.kind == TellsGame) {
        stage.TellGameObject(SourceOf(hook), story.hidesId ? 0 : story.id, hook);
    } else if (hook.kind == PreparesMissiles) {
        PrepareMissiles();
    } else if (hook.kind == ReleasesMissile) {
        ReleaseMissile(hook);
    }
}

void PhysicsStoryPlayer::ShowHook(const StoryHookData& hook) {
    FXAndBehaviorInfo seen;
    if (!stage.EvaluateHook(story, hook, seen)) return;
    const auto show = [&](InstanceID object, const BehaviorParams& motion, uint32_t effect) {
        if (object == InstanceID::Null) return;
        if (motion.IsSet()) (void)stage.StartMotion(object, motion);
        if (effect) stage.PlayEffect(object, effect);
    };
    show(stage.GetID(), {}, seen.ownEffect);
    show(hook.source, seen.sourceMotion, seen.sourceEffect);
    show(hook.target, seen.targetMotion, seen.targetEffect);
}

// All that the story will release, if it is to be seen before.
void PhysicsStoryPlayer::PrepareMissiles() {
    if (!created.empty()) return;
    const uint32_t mine = plays;
    for (const StoryHookData& hook : PhysicsStory::Hooks(story.hooks)) {
        MissileInfo missile;
        if (hook.kind != ReleasesMissile || !stage.DescribeMissile(story, hook, missile) || !missile.heldAt) continue;
        const InstanceID source = SourceOf(hook);
        const InstanceID object = stage.CreateMissile(source, missile);
        if (plays != mine) return;
        if (object == InstanceID::Null) continue;
        created.push_back(object);
        if (!missile.hidesSource) continue;
        stage.Hide(source);
        hidden.push_back(source);
    }
}

void PhysicsStoryPlayer::ReleaseMissile(const StoryHookData& hook) {
    MissileInfo missile;
    if (!stage.DescribeMissile(story, hook, missile)) return;
    InstanceID object = InstanceID::Null;
    if (!missile.heldAt) {
        object = stage.CreateMissile(SourceOf(hook), missile);
    } else if (!created.empty()) {
        // Held missiles leave in the order in which they were prepared; Finish removes those still
        // waiting.
        object = created.front();
        created.erase(created.begin());
    }
    if (object != InstanceID::Null) stage.LaunchMissile(object, missile);
}
