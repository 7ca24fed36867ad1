#pragma once

// The stage for a story that an object in the world plays: what happens to others is done by their ids, and the
// object's owner knows the rules.

#include "client/objects/motion/PhysicsStoryPlayer.h"

class WorldObject;

class ObjectStory final : public IStoryStage {
public:
    explicit ObjectStory(WorldObject& teller) : object(teller), player(*this) {}

    PhysicsStoryPlayer& Player() { return player; }
    void Play(const PhysicsStory& told);

    InstanceID GetID() const override;
    void StartStoryEffects(uint32_t group) override;
    void StopStoryEffects(uint32_t group) override;
    bool EvaluateHook(const PhysicsStory& story, const StoryHookData& hook, FXAndBehaviorInfo& out) override;
    bool DescribeMissile(const PhysicsStory& story, const StoryHookData& hook, MissileInfo& out) override;
    void TellGameObject(InstanceID other, uint32_t story, const StoryHookData& hook) override;
    bool StartMotion(InstanceID other, const BehaviorParams& motion) override;
    void PlayEffect(InstanceID other, uint32_t effect) override;
    void Hide(InstanceID other) override;
    void Show(InstanceID other) override;
    InstanceID CreateMissile(InstanceID source, const MissileInfo& missile) override;
    void LaunchMissile(InstanceID missileId, const MissileInfo& missile) override;
    void RemoveSoon(InstanceID other) override;

private:
    // Who is not there is passed over.
    WorldObject* Find(InstanceID other) const;

    WorldObject& object;
    PhysicsStoryPlayer player;
};
