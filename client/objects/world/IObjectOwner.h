#pragma once

// What an object in the world asks of whoever decides for it, and tells him: its game object. An object without an
// owner does with the answers that stand here.

#include "client/objects/motion/IMissile.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "client/scene/world/ICellMember.h"

class BehaviorParams;
class CollisionProfile;
enum class DetectionStatus : uint32_t;
struct MovementReturn;

class IObjectOwner {
public:
    // Whether it may move as the server wants.
    virtual bool AllowsMotion(const BehaviorParams& /*motion*/) { return true; }
    // Whether somebody who looks for this notices it, and as what.
    virtual bool MayBeNoticed(const DetectionParameters& /*wanted*/, DetectionProfile& /*profile*/) { return true; }

    // --- what happened to it ---
    virtual void OnEnterWorld() {}
    virtual void OnLeaveWorld() {}
    virtual void OnStyleChange(uint32_t /*style*/) {}
    virtual void OnVisualDescChange() {}
    // Whom and what it began or ceased to touch.
    virtual void OnContacts(const CollisionProfile& /*contacts*/) {}
    // What came of a look that was asked for under this number.
    virtual void OnDetection(uint32_t /*number*/, const DetectionProfiles& /*found*/, DetectionStatus /*status*/) {}
    // It has flown as far, or as long, as it can.
    virtual void OnMissileEvent(MissileEvent /*event*/) {}
    // What came of a flight: 0 and 6 are not told.
    virtual void OnRemoteResult(uint32_t /*code*/) {}
    // What came of a movement that was asked for under this number.
    virtual void OnMotionResult(uint32_t /*request*/, uint32_t /*status*/) {}
    // A move to some place or object has ended.
    virtual void OnMovementReturn(const MovementReturn& /*outcome*/) {}

    // --- the rules of a story that it plays, or that concerns it (PhysicsStoryPlayer) ---
    virtual void OnStoryEffects(uint32_t /*group*/, bool /*begin*/) {}
    virtual bool EvaluateHook(const PhysicsStory& /*story*/, const StoryHookData& /*hook*/,
                              FXAndBehaviorInfo& /*out*/) {
        return false;
    }
    virtual bool DescribeMissile(const PhysicsStory& /*story*/, const StoryHookData& /*hook*/, MissileInfo& /*out*/) {
        return false;
    }
    virtual void OnStoryHook(uint32_t /*story*/, const StoryHookData& /*hook*/) {}

protected:
    ~IObjectOwner() = default;
};
