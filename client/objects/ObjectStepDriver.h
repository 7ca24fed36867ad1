#pragma once

// Lets all objects go on in time. They move in steps of a tenth of a second and are drawn between the last two; the
// player's own takes sixty a second, or his keys would act late.

#include "client/objects/StepClock.h"

class CameraTargetSink;
class ObjectMaintainer;

class ObjectStepDriver final : public StepClock {
public:
    ObjectStepDriver(ObjectMaintainer& allObjects, CameraTargetSink* playersFollower)
        : StepClock(0.1f), objects(allObjects), own(allObjects, playersFollower) {}

    // Once a frame, after the objects have come and gone.
    void Run(double now);
    // How far an object is drawn from its last step to the next.
    float GetFraction(double now, bool isPlayer) const {
        return isPlayer ? own.GetFraction(now) : StepClock::GetFraction(now);
    }

private:
    class PlayerSteps final : public StepClock {
    public:
        PlayerSteps(ObjectMaintainer& allObjects, CameraTargetSink* playersFollower)
            : StepClock(1.0f / 60), objects(allObjects), follower(playersFollower) {}

    private:
        void FixedStep(float seconds) override;

        ObjectMaintainer& objects;
        CameraTargetSink* const follower;
    };

    void FixedStep(float seconds) override;
    void VariableStep(float seconds) override;

    ObjectMaintainer& objects;
    PlayerSteps own;
};
