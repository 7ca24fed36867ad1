#pragma once

// What a story does to the world, and asks of the game's rules. Objects go by their ids; one that is not there is
// passed over.

#include "client/qualities/motion/MissileParameters.h"
#include "client/qualities/motion/PhysicsStory.h"

class IStoryStage {
public:
    // On whom the story plays.
    virtual InstanceID GetID() const = 0;

    // --- the rules ---
    virtual void StartStoryEffects(uint32_t group) = 0;
    virtual void StopStoryEffects(uint32_t group) = 0;
    // What is seen of a hook. False when there is nothing.
    virtual bool EvaluateHook(const PhysicsStory& story, const StoryHookData& hook, FXAndBehaviorInfo& out) = 0;
    // What flies at a hook, and how. False when nothing does.
    virtual bool DescribeMissile(const PhysicsStory& story, const StoryHookData& hook, MissileInfo& out) = 0;
    virtual void TellGameObject(InstanceID object, uint32_t story, const StoryHookData& hook) = 0;

    // --- the world ---
    virtual bool StartMotion(InstanceID object, const BehaviorParams& motion) = 0;
    virtual void PlayEffect(InstanceID object, uint32_t effect) = 0;
    // At once, or within half a second.
    virtual void Hide(InstanceID object) = 0;
    virtual void Show(InstanceID object) = 0;
    // Null when nothing can be made of it. With a holding point it hangs there until it is launched.
    virtual InstanceID CreateMissile(InstanceID source, const MissileInfo& missile) = 0;
    virtual void LaunchMissile(InstanceID object, const MissileInfo& missile) = 0;
    virtual void RemoveSoon(InstanceID object) = 0;

protected:
    ~IStoryStage() = default;
};
