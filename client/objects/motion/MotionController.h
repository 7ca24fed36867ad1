#pragma once

// How an object moves by itself: it turns what its player or its mind wishes, what the server tells of it or what it
// was asked to do into accelerations, as its description allows, and lets it be seen and heard.
//
// Its mover adds these accelerations up to a way. Three helpers wish in its place: one follows the server's reports,
// one carries out a move, and a leash keeps it near where the server saw it.

#include "client/objects/motion/InterpolationController.h"
#include "client/objects/motion/MoveToManager.h"
#include "client/qualities/motion/MIDesc.h"

class MotionController final : public IMotionController, public PackObj {
public:
    explicit MotionController(IMover& moved) : mover(moved) {}
    // Null when there is no such description.
    static std::unique_ptr<MotionController> Create(DataID description, IMover& mover);

    void Update(float seconds) override;
    const Vector& GetAcceleration() const override { return acceleration; }
    const Vector& GetAngularAcceleration() const override { return angularAcceleration; }
    bool HasWish() const override;

    // An input that is no number is none, and one longer than 1 is shortened.
    void SetMotionInput(const Vector& newInput) override;
    const Vector& GetMotionInput() const override { return input; }
    void SetTurn(float share) override;
    void SetHeadingTarget(const Heading& newHeading, bool isReached = false) override;
    void ClearHeadingTarget() override;
    bool HasHeadingTarget() const override { return hasHeadingTarget; }
    Heading GetHeadingTarget() const override { return heading; }

    bool MoveTo(const MovementParameters& request, bool needsObject = false) override {
        return moveTo.MoveTo(request, needsObject);
    }
    void CancelMoveTo() override { moveTo.CancelMoveTo(); }
    bool IsMovingTo() const override { return moveTo.IsActive(); }
    void ApplyMoveToResult(const Position& place, float radius, float height, TargetStatus status) override {
        moveTo.ApplyMoveToResult(place, radius, height, status);
    }

    void AddInterpolationNode(const Report& report) override { interpolation.AddNode(report); }
    void AddInterpolationMarker(const Report& report, const Vector& velocity, Event event) override {
        interpolation.AddMarkerNode(report, velocity, event);
    }
    void ResetInterpolation() override;
    bool IsInterpolating() const override { return interpolation.IsActive(); }
    const InterpolationController& Interpolation() const { return interpolation; }

    void SetLeashAnchor(const Position& place) override;
    void ClearLeash() override { leash.isActive = false; }
    float GetLeashFactor(const Position& place) const override;
    void EnableLeash(bool on) { leash.isEnabled = on; }

    void StopAll() override;
    void OnLeaveWorld() override { StopAll(); }

    bool SetDescription(DataID newDescription) override;
    const MotionValues& GetMotionValues() const override;
    const MotionValues& GetGroundMotionValues() const override;
    float GetLowerFraction() const override { return description ? description->wadingDepth : 0; }
    float GetUpperFraction() const override { return description ? description->swimmingDepth : 0; }
    void SetSpeedScale(float scale) override { speedScale = scale; }
    float GetSpeedScale() const override { return speedScale; }
    // None is less than 0.
    void SetAccelerationScale(float scale) override {
        if (scale >= 0) accelerationScale = scale;
    }
    float GetAccelerationScale() const override { return accelerationScale; }
    void SetHoverHeight(float height) override { hoverHeight = height; }
    void ClearHoverHeight() override { hoverHeight = DefaultHeight; }
    float GetHoverHeight() const override;
    float GetDefaultHoverHeight() const override { return GetMotionValues().GetValue(MotionValues::HoverHeight); }
    void SetGroundKey(uint32_t key) override { groundKey = key; }

    void SetControllerValue(uint32_t value) override { controllerValue = value; }
    void SetControllerEntry(uint32_t key, uint32_t value) override { controllerEntries.Set(key, value); }
    void ClearControllerEntries() override { controllerEntries.Clear(); }

    void ReportVerticalRate() override;
    void ReportVerticalRateClamped() override;

    // The speeds that an input asks for. By himself one goes no farther than his leash lets him.
    Vector ScaleInput(const Vector& wish, bool isLeashed) const;
    // Of a velocity in the mover's own axes.
    Vector LimitVelocity(const Vector& velocity) const;

    bool Serialize(PackCursor& cursor) override;

private:
    static constexpr float DefaultHeight = -1;

    struct LeashConstraint {
        bool isActive = false, isEnabled = true;
        Position anchor;
    };
    // What its speed and height show, by a motion for as long as that lasts.
    struct Sign {
        bool isOn = false;
        bool isPlayed = false;  // and does not play anyway
    };

    void Clear();
    bool IsSteeredHere() const;
    const MotionValues* FindValues(uint32_t mode) const;
    void Accelerate(float seconds, const MotionValues& values, const Vector& velocity, float height);
    float Rise(float seconds, const MotionValues& values, float speed, float height) const;
    float TurnRate() const;
    void Turn(const MotionValues& values, float speed);
    void ShowMovement(float seconds, const Vector& velocity, float height);
    void ShowFall(float speed, float height);
    void Show(Sign& sign, uint32_t motion, bool on);

    IMover& mover;
    RefHandle<MIDesc> description;

    Vector input;
    Vector targetVelocity, acceleration, angularAcceleration;
    Heading heading;
    bool hasHeadingTarget = false;
    float turnSpeed = 0;  // wished for, until the next step

    float speedScale = 1, accelerationScale = 1, hoverHeight = DefaultHeight;
    uint32_t groundKey = NoGroundKey;
    uint32_t controllerValue = 0;
    FlatTable<uint32_t, uint32_t> controllerEntries{32};

    Sign moves, runs, runsOn, falls, lands;
    double runTime = 0, effectTime = 0;
    double sinceLanding = 0, sinceSplash = 0;

    MoveToManager moveTo{*this, mover};
    InterpolationController interpolation{*this, mover};
    LeashConstraint leash;
};
