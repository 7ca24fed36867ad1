#pragma once

// Plays one story at a time on an object: its motion, and each hook as soon as the motion has come to the hook's step.
// A new story first brings the one before to its end, so that nothing of it is left out.

#include "client/objects/motion/IStoryStage.h"

class PhysicsStoryPlayer : public PackObj {
public:
    explicit PhysicsStoryPlayer(IStoryStage& owner) : stage(owner) {}

    void Play(const PhysicsStory& newStory);
    bool IsPlaying() const { return isPlaying; }

    // Of the object's motions: each beat is a step.
    static constexpr uint32_t Beat = 0x40000002;
    void OnMotionEvent(uint32_t kind);
    // The motion has ended, and what is left of the story comes at once. A motion that is broken off, or cannot begin,
    // takes the rest with it.
    void OnUpdate(uint32_t request, bool isBrokenOff);

    bool Serialize(PackCursor& cursor) override { return story.Serialize(cursor); }

private:
    void RunDueHooks();
    void RunToEnd();
    void Finish();
    void RunHook(const StoryHookData& hook);
    void ShowHook(const StoryHookData& hook);
    void PrepareMissiles();
    void ReleaseMissile(const StoryHookData& hook);
    InstanceID SourceOf(const StoryHookData& hook) const;

    IStoryStage& stage;
    PhysicsStory story;
    bool isPlaying = false, isGivingWay = false;
    PhysicsStory::Hooks::const_iterator next;  // while it plays
    uint32_t step = 0;
    uint32_t request = 1;  // of its motion
    uint32_t plays = 0;    // a hook may begin another story, or end this one
    std::vector<InstanceID> created, hidden;
};
