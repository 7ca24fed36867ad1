#pragma once

// The player's character for as long as no server tells of one: a figure that the collision step moves as the keys say.
//
// It moves in steps of one length, and is seen between the last two of them. So its way is the same however many frames there
// are.

#include "client/objects/PlayerPose.h"
#include "client/physics/Footing.h"
#include "client/scene/body/SetupObject.h"
#include "core/math/Heading.h"

class PlayerBody final : public SetupObject {
public:
    // Parts of its speeds, from -1 to 1.
    struct Motion {
        float ahead = 0, right = 0, turn = 0;
    };

    // Null when there is no such figure.
    static std::unique_ptr<PlayerBody> Create(DataID figure, InstanceID id, VisualObjectCache* bodies = nullptr);
    ~PlayerBody() override { Disown(); }

    void SetMotion(const Motion& newMotion) { motion = newMotion; }
    void Jump() { wantsJump = true; }
    // At once.
    void SetHeading(const Heading& heading);
    Heading GetHeading() const { return now.heading; }
    // Once a frame: brings it up to the game's time.
    void Update();

    // On the ground, as near as there is room.
    void EnterWorld(CellBase& cell, const Frame& frame) override;
    void LeaveWorld() override;

    Vector GetVelocity() const override { return pace; }
    void SetPresence(float share) override;
    void SetGaze(const Gaze& newGaze) override { gaze = newGaze; }
    const Gaze& GetGaze() const { return gaze; }
    void AddShadow(RenderFrame& frame) override {
        if (presence > 0) SetupObject::AddShadow(frame);
    }
    void UpdateInScene(RenderFrame& frame, float fade) override {
        if (presence > 0) SetupObject::UpdateInScene(frame, fade);
    }

    float GetStepUpHeight() const override { return StepUp; }
    float GetStepDownHeight() const override { return StepDown; }
    bool CountsFruitlessSteps() const override { return true; }
    void SetVelocity(const Vector& newVelocity) override { footing.velocity = newVelocity; }

private:
    // A step up may end half as much again higher, which is still below a bench: nobody climbs one by brushing its end.
    static constexpr float StepUp = 0.28f, StepDown = 0.4f;

    struct State {
        Position place;
        Heading heading;
        float lag = 0;  // how far it is seen below its place, or above: stairs are climbed evenly
    };

    void Step();
    void Accelerate();
    void ReturnFromFall();
    void ReturnFromTrap();
    void PutBack(const Position& place);
    void Show(float fraction);
    void MoveLimbs(double time);

    Motion motion;
    bool wantsJump = false;
    State now, before;
    Position stood;     // safely, last
    Position trail[3];  // where he has walked, half a metre apart; the last first
    // Since he came here: for how many steps he has tried to leave to each side.
    Position triedFrom;
    int32_t tries[4] = {};
    double stepTime = 0;

    Footing footing;
    Vector pace;  // at which it really moves

    PlayerPose pose{*this};
    double poseTime = 0;

    float presence = 1;
    Gaze gaze;
};
