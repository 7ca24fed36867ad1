#pragma once

// The flight of an object that is thrown or shot: how it sets out to meet its target, turns after it as far as it can,
// and ends.
//
//     started     it waits until its target is known
//     launched    it stands where it begins
//     aimed       it flies, and from time to time steers anew
//
// What fails changes nothing, and is tried again at the next step.

#include "client/objects/motion/IMissile.h"
#include "client/qualities/motion/MissileTarget.h"
#include "core/PackFields.h"

class MissileController : public PackObj {
public:
    explicit MissileController(IMissile& missile) : flight(missile), mover(missile.AsMover()) {}

    [[nodiscard]] MissileResult Start(const MissileParameters& newParameters,
                                      const MissileTargetingParameters& newTargeting);
    // Another target, in flight.
    MissileResult SetTargeting(const MissileTargetingParameters& newTargeting);
    // It flies already, as the server tells.
    using Target = MissileTarget;
    void SetLaunchState(const Vector& newVelocity, const Target& newTarget);
    void SetFlying(bool on);
    void Reset(InstanceID launcher);

    // Once a step, before it moves.
    MissileResult Update();
    // Adds the step's way to the frame's origin.
    void Integrate(const Vector& velocity, float seconds, Frame& frame);

    bool IsFlying() const { return isFlying; }
    const Vector& GetLastVelocity() const { return lastVelocity; }
    const Target& GetTarget() const { return target; }
    // It is on its way to this one, and has come so far that it may hit him.
    bool IsHeadingFor(InstanceID object) const;

    // How it must set out from a place to meet its target.
    [[nodiscard]] MissileResult ComputeVelocity(const Position& from, Vector& out) const;

    bool Serialize(PackCursor& cursor) override;

private:
    enum class Solve : uint32_t { Unknown = 0, Solved = 1, Failed = 2 };
    enum class Stage : uint32_t { None, Launch, Aim, Flight };

    MissileResult StartTracking();
    MissileResult UpdateTarget();
    void ArmLimits();
    MissileResult Launch();
    MissileResult Aim();
    MissileResult Steer();
    void LimitTurn(const Vector& goal, float seconds);

    bool IsBallistic() const;
    bool PassesCone(const Position& from) const;
    Vector Towards(const Position& from) const;
    float PreferredSpeed(const Position& from) const;
    Vector InterceptVelocity(const Position& from) const;
    Vector SteerAlternate(const Position& from) const;
    Vector ApplyHeightMode(const Vector& velocity) const;
    Vector ApplyReverse(const Vector& way) const;
    Vector ClampSpeed(const Vector& velocity) const;
    // To meet the target after so long.
    Vector BallisticVelocity(const Vector& offset, float seconds) const;
    Vector SolveBallistic(const Position& from, const Vector* present) const;
    Vector FarthestShot(const Position& from) const;

    IMissile& flight;
    IMover& mover;
    MissileParameters parameters;
    MissileTargetingParameters targeting;
    Target target;
    Solve solve = Solve::Unknown;
    Stage stage = Stage::None;
    bool isFlying = false;

    Vector lastVelocity;
    Vector turn;  // the acceleration by which it steers
    double steered = 0;
    float range = 0;  // that is left
    float flown = 0;
    double expiry = 0;
    bool hasRangeEnded = false, hasExpired = false;
    float height = 0;  // above the ground
};
