/*
 * Each Update turns the present wish into accelerations for the mover. Input and heading come from
 * the setters, or are overwritten by the reports it follows and then by a running move. ScaleInput
 * makes speeds of the input, Accelerate and Turn work out what brings the mover to them, and
 * ShowMovement starts motions and effects to match. Rates come from the description's values for
 * the mover's motion mode, or from default ones. Input and heading target outlast a step, whereas
 * a turn is used up by the next one.
 */
#include "client/objects/motion/MotionController.h"

#include "client/data/FetchData.h"
#include "core/ids/MotionStates.h"
#include "core/ids/Motions.h"

namespace {

// What else a figure does as it moves, and what is seen and heard of it. Behaviour and effect tables know how, if at
// all.
constexpr uint32_t FallMotion = 0x40000009, RunOnMotion = 0x4000000C, RunMotion = 0x4000000D;
constexpr uint32_t LandingEffect = 0x40000002, SplashEffect = 0x40000003, RunningEffect = 0x40000004;

// The getters hand out a reference to it when no values are found, so it must live as long as the
// program does.
const MotionValues Ordinary;

// What brings a speed to the one that is wanted, and no further. What goes the other way is braked first.
struct Axis {
    float ahead, back;  // accelerations
    float brakeAhead, brakeBack;

    // Gives the signed acceleration for one step. It brakes when the wanted speed is 0 or points
    // the other way: from 3 to -2 with brakeAhead until the speed is no longer above 0, and from
    // there with back. Going from 5 down to 3 is no braking and uses back as well.
    float Approach(float speed, float wanted, float lowest, float highest, float seconds) const {
        const float change = wanted - speed;
        if (change == 0) return 0;
        const bool isBraked = wanted == 0 || speed * wanted < 0;
        const float most = change > 0 ? (isBraked ? brakeBack : ahead) : -(isBraked ? brakeAhead : back);
        const float next = speed + most * seconds;
        // A step that would overshoot gets just what ends on the wanted speed. From 3 to 4 with 10
        // ahead and a step of 0.2, next would be 5, so the result is 1 / 0.2 = 5, which ends at 4.
        const bool isPast = change > 0 ? next > std::min(wanted, highest) : next < std::max(wanted, lowest);
        return isPast ? change / seconds : most;
    }
};

}  // namespace

std::unique_ptr<MotionController> MotionController::Create(DataID description, IMover& mover) {
    auto controller = std::make_unique<MotionController>(mover);
    if (!controller->SetDescription(description)) return nullptr;
    controller->heading = mover.GetHeading();
    return controller;
}

// --- wishes ---------------------------------------------------------------------------------------------------------

void MotionController::SetMotionInput(const Vector& newInput) {
    // This comes before the test of the length, which a NaN would slip through, since comparing
    // with it is false.
    input = newInput.IsFinite() ? newInput : Vector();
    if (input.LengthSquared() > 1) input = input.Normalized();
}

// Shares add up until the next step uses the sum and sets it back to 0: two calls with 0.75 give
// the full rate, not one and a half times it. A heading target overrides what has gathered here.
void MotionController::SetTurn(float share) {
    const float rate = TurnRate();
    turnSpeed = std::clamp(turnSpeed + share * rate, -rate, rate);
}

// The target holds over many steps. Turn drops it once the mover faces it and has stopped
// rotating.
void MotionController::SetHeadingTarget(const Heading& newHeading, bool isReached) {
    heading = newHeading;
    // As exactly as others hear of it. What is there already does not turn again.
    if (!isReached) heading.SetFromByte(heading.ToByte());
    hasHeadingTarget = true;
}

void MotionController::ClearHeadingTarget() {
    // Keeps GetHeadingTarget from returning the old target after it is dropped.
    heading = mover.GetHeading();
    hasHeadingTarget = false;
}

bool MotionController::HasWish() const {
    return hasHeadingTarget || turnSpeed != 0 || !input.IsNearZero() || IsMovingTo() || IsInterpolating();
}

void MotionController::ResetInterpolation() {
    // Only while reports are followed is the input theirs to clear. Otherwise it may be what the
    // player asked for, and it stays.
    if (!interpolation.IsActive()) return;
    interpolation.Reset();
    input = {};
}

void MotionController::StopAll() {
    CancelMoveTo();
    ResetInterpolation();
    ClearLeash();
    ClearHeadingTarget();  // he may stand elsewhere now, and face another way
}

// --- the leash ------------------------------------------------------------------------------------------------------

void MotionController::SetLeashAnchor(const Position& place) {
    leash.isActive = true;
    leash.anchor = place;
}

// 1 leaves the speed as it is and 0 stops it. A player is free up to 19 from the anchor, has half
// his speed at 19.5 and none from 20 on; for others it falls from 1 at a distance of 2 to 0 at 4.
float MotionController::GetLeashFactor(const Position& place) const {
    if (!leash.isActive || !leash.isEnabled) return 1;
    const bool isPlayer = mover.IsPlayer();
    const float inner = isPlayer ? 19 : 2, outer = isPlayer ? 20 : 4;
    return std::clamp((outer - place.Distance(leash.anchor)) / (outer - inner), 0.0f, 1.0f);
}

// --- how fast -------------------------------------------------------------------------------------------------------

bool MotionController::SetDescription(DataID newDescription) {
    // The old description stays in force when the new one cannot be had, for it is replaced only
    // after the check.
    RefHandle<MIDesc> found = FetchReadyData<MIDesc>(newDescription);
    if (!found) return false;
    description = std::move(found);
    return true;
}

// May be null, without a description or when nothing fits the element and mode, so callers need
// something to fall back on.
const MotionValues* MotionController::FindValues(uint32_t mode) const {
    return description ? description->Find({mover.GetCurrentElement(), mode}, groundKey, groundKey) : nullptr;
}

// Who jumps or falls into water moves so at once, however long his figure takes to change over.
const MotionValues& MotionController::GetMotionValues() const {
    const MotionValues* const values = FindValues(mover.GetMotionMode());
    return values ? *values : Ordinary;
}

const MotionValues& MotionController::GetGroundMotionValues() const {
    const MotionValues* const values = FindValues(motion_state::Ground);
    return values ? *values : Ordinary;
}

float MotionController::GetHoverHeight() const {
    // DefaultHeight is only ever a mark for "not set". While it stands, the height is read from
    // the present mode's values and so changes with the mode.
    return hoverHeight == DefaultHeight ? GetDefaultHoverHeight() : hoverHeight;
}

// Whoever goes almost straight ahead may go aside at the speed ahead. With 5 ahead, 3 aside and
// all scales 1, the wish (0.5, 0.8, 0) gives (2.5, 4, 0), but (0.5, 0.6, 0) gives (1.5, 3, 0).
// Leash, size and speedScale act on x and y, not on z.
Vector MotionController::ScaleInput(const Vector& wish, bool isLeashed) const {
    constexpr float NearlyAhead = 0.7f;
    const MotionValues& values = GetMotionValues();
    const float share = isLeashed ? GetLeashFactor(mover.GetPosition()) : 1;
    const float ahead = share * values.GetValue(MotionValues::SpeedAhead);
    const Vector size = mover.GetScale();
    const float aside = wish.y > NearlyAhead ? ahead : share * values.GetValue(MotionValues::SpeedAside);
    return {wish.x * speedScale * size.x * aside,
            wish.y * speedScale * size.y * (wish.y > 0 ? ahead : share * values.GetValue(MotionValues::SpeedBack)),
            wish.z * values.GetValue(MotionValues::SpeedUp)};
}

Vector MotionController::LimitVelocity(const Vector& velocity) const {
    constexpr float NearlyAhead = 0.7f;
    const MotionValues& values = GetMotionValues();
    const float speed = values.GetValue(MotionValues::SpeedAhead);
    const Vector size = mover.GetScale() * speedScale;
    const float ahead = size.y * (velocity.y > 0 ? speed : values.GetValue(MotionValues::SpeedBack));
    Vector limited = velocity;
    limited.y = std::min(velocity.y, ahead);
    // The share of the full speed decides what is allowed aside, as the wish does in ScaleInput.
    // With 5 ahead and sizes of 1, a y of 6 is cut to 5, the share is 1 and x may reach 5; with a
    // y of 3 the share is 0.6 and SpeedAside holds. The test for zero avoids a division by 0.
    const float share = IsNearZero(ahead) ? 0 : limited.y / ahead;
    const float aside = size.x * (share > NearlyAhead ? speed : values.GetValue(MotionValues::SpeedAside));
    limited.x = std::min({velocity.x, speed * size.y, aside});
    limited.z = std::min(velocity.z, values.GetValue(MotionValues::SpeedUp));
    return limited;
}

// --- each step ------------------------------------------------------------------------------------------------------

// Whose way the server does not tell.
bool MotionController::IsSteeredHere() const {
    return mover.IsPlayer() || ClassifyInstanceId(mover.GetID()) == InstanceKind::Local;
}

void MotionController::Update(float seconds) {
    // Put this way round, it turns away a NaN as well. The steps below divide by seconds, so 0
    // must not get through.
    if (!(seconds > 0)) return;
    sinceLanding += static_cast<double>(seconds);
    sinceSplash += static_cast<double>(seconds);

    // Asked before the update, so that this step goes without the leash even if nothing is left to
    // follow afterwards.
    const bool isLed = interpolation.IsActive();
    if (isLed) {
        input = interpolation.Update(seconds, heading);
        hasHeadingTarget = true;
    }
    // For any other mover a move stays active but is not stepped here. It comes after the reports,
    // so its input and heading win.
    const bool isSent = moveTo.IsActive() && IsSteeredHere();
    if (isSent) {
        // Must be set before the move's step. A move that ends in it calls ClearHeadingTarget,
        // which setting the flag afterwards would undo.
        hasHeadingTarget = true;
        moveTo.Update(seconds, input, heading);
    }
    if (!input.IsFinite()) input = {};
    // Each part is cut by itself, unlike in SetMotionInput: (1, 1, 0) stays as it is here and is
    // not shortened to about (0.71, 0.71, 0).
    if (input.LengthSquared() > 1) {
        const auto part = [](float value) { return std::clamp(value, -1.0f, 1.0f); };
        input = {part(input.x), part(input.y), part(input.z)};
    }
    // The leash holds back only wishes of its own, not the way that reports or a move lay out.
    targetVelocity = ScaleInput(input, !isLed && !isSent);

    const MotionValues& values = GetMotionValues();
    const Vector velocity = mover.GetLocalVelocity();
    float height = 0;
    (void)mover.GetGroundDistance(height);  // without ground there is nothing to come down on
    ShowMovement(seconds, velocity, height);
    Accelerate(seconds, values, velocity, height);
    Turn(values, mover.GetOmega().z);
}

void MotionController::Accelerate(float seconds, const MotionValues& values, const Vector& velocity, float height) {
    using Values = MotionValues;
    const Vector size = mover.GetScale();
    // Size quickens but never slows: at a scale of 2 the rate doubles, at 0.5 it stays whole.
    const auto value = [&](Values::Number number, float scale) {
        return values.GetValue(number) * accelerationScale * std::max(scale, 1.0f);
    };
    const float ahead = values.GetValue(Values::SpeedAhead) * size.y * speedScale;
    const float back = values.GetValue(Values::SpeedBack) * size.y * speedScale;
    // Who runs ahead may go aside as fast.
    const float aside =
        std::max(values.GetValue(Values::SpeedAside) * size.x * speedScale, std::fabs(targetVelocity.x));

    const float right = value(Values::AccelerationAside, size.x), brake = value(Values::BrakingAside, size.x);
    const Axis level{right, right, brake, brake};
    const Axis forth{value(Values::AccelerationAhead, size.y), value(Values::AccelerationBack, size.y),
                     value(Values::BrakingAhead, size.y), value(Values::BrakingBack, size.y)};
    acceleration.x = level.Approach(velocity.x, targetVelocity.x, -aside, aside, seconds);
    acceleration.y = forth.Approach(velocity.y, targetVelocity.y, -back, ahead, seconds);
    acceleration.z = Rise(seconds, values, velocity.z, height);

    // On the ground, nothing lifts.
    const bool isLevel = std::fabs(velocity.x) <= 0.1f && std::fabs(velocity.y) <= 0.1f;
    // Nearly at rest, the mover keeps the whole of what Rise asks for, so that it comes to a stop.
    // Under way it gets at most 3 up or down: 10 becomes 3.
    if (values.IsPulled() && !isLevel) acceleration.z = std::clamp(acceleration.z, -3.0f, 3.0f);
}

float MotionController::Rise(float seconds, const MotionValues& values, float speed, float height) const {
    if (values.IsPulled()) {
        // In a whole step. Whoever takes shorter ones would hang on a slope that is too steep to stand.
        const bool isInAir = mover.GetCurrentMode() == motion_state::Air || mover.GetMotionMode() == motion_state::Air;
        // Takes away the speed up or down of whoever stands on the ground. A step half as long as
        // WholeStep takes away half of it. In the air, by either mode, and above the ground it
        // adds nothing.
        return height == 0 && !isInAir ? -speed / std::max(seconds, IMover::WholeStep) : 0;
    }
    // The water's surface counts as ground if it is higher. At a depth of 2 the height is at most
    // -2, so a mover that wants to be above it climbs.
    if (mover.HasWater()) height = std::min(height, -mover.GetSubmergeDepth());
    const float wanted = GetHoverHeight();
    const float climb = values.GetValue(MotionValues::AccelerationUp) * accelerationScale;
    const float lift = values.GetValue(MotionValues::Lift);
    const float fastest = values.GetValue(MotionValues::SpeedUp) * speedScale;
    // Full climb towards the wanted height is the first guess, cut down below where it would be
    // too fast or go too far. Lift counts in the forecasts but is not part of the result.
    float result = height < wanted ? climb : -climb;
    const float next = speed + seconds * (result + lift);
    if (next < -fastest) result = (-fastest - speed) / seconds;
    if (next > fastest) result = (fastest - speed) / seconds;
    const float reached = height + seconds * (speed + 1.5f * (result + lift) * seconds);
    const float way = wanted - height;
    // If the forecast crosses the wanted height, it brakes so as to reach it at speed 0. With a
    // speed of 2 and a way of 1 that is -4 / 2 = -2. A way below 0 turns the sign, so sinking is
    // braked upwards. Without a way there would be a division by 0.
    if (way != 0 && (reached - wanted) * way > 0) result = std::clamp(-speed * speed / (2 * way), -climb, climb);
    return result;
}

// At its present speed.
float MotionController::TurnRate() const {
    const MotionValues& values = GetMotionValues();
    const float ahead = std::fabs(values.GetValue(MotionValues::SpeedAhead));
    // Between standing and running the rate follows the speed. With SpeedAhead 4, TurnStanding 3
    // and TurnRunning 1, a speed of 2 gives 2. Anything faster than SpeedAhead counts as full, and
    // without a speed ahead TurnStanding holds.
    const float share = IsNearZero(ahead) ? 0 : std::min(mover.GetVelocity().Length() / ahead, 1.0f);
    return std::lerp(values.GetValue(MotionValues::TurnStanding), values.GetValue(MotionValues::TurnRunning), share);
}

// A speed to the left is more, and so is a heading to the right.
void MotionController::Turn(const MotionValues& values, float speed) {
    if (hasHeadingTarget) {
        constexpr float There = 0.001f;
        const float aside = Heading::Difference(mover.GetHeading(), heading).GetSignedRadians();
        turnSpeed = std::fabs(aside) < There ? 0 : std::copysign(TurnRate(), aside);
        // Facing the target is not enough: it is kept until the rotation has died down too, so
        // that what swings past is turned back.
        hasHeadingTarget = turnSpeed != 0 || !IsNearZero(speed);
    }
    const bool isWished = !IsNearZero(turnSpeed);
    const float most = values.GetValue(isWished ? MotionValues::AccelerationTurn : MotionValues::BrakingTurn);
    angularAcceleration = {0, 0, turnSpeed > speed ? most : turnSpeed < speed ? -most : 0};
    if (hasHeadingTarget) {
        mover.SetHeadingTarget(heading);
    } else {
        mover.ClearHeadingTarget();
    }
    // The acceleration above has no regard for overshooting; the mover is told the wished speed as
    // its limit. So this must come before turnSpeed is cleared.
    mover.SetOmegaZLimit(turnSpeed);
    turnSpeed = 0;
}

// --- how it looks ---------------------------------------------------------------------------------------------------

void MotionController::Show(Sign& sign, uint32_t motion, bool on) {
    // Only a change does anything, so ShowMovement can call this at each step without starting the
    // motion again.
    if (sign.isOn == on) return;
    sign.isOn = on;
    if (on) {
        // Remembers whether the motion was really begun here. At the end only such a motion gets
        // the command, and only if it still plays.
        sign.isPlayed = mover.ApplyAnimationRecord(motion);
    } else if (std::exchange(sign.isPlayed, false) && mover.IsPlaying(motion)) {
        mover.VisualCommand(motion);
    }
}

void MotionController::ShowMovement(float seconds, const Vector& velocity, float height) {
    constexpr float Run = 2;  // the square of a speed
    const float square = velocity.LengthSquared();
    Show(moves, motion::Move, square > Tolerance || !mover.GetOmega().IsNearZero());
    ShowFall(velocity.z, height);

    // Once a second for as long as it lasts.
    const auto repeat = [&](float intensity) {
        // 0 means not yet played, so the first call plays at once. In steps of 0.4 the time goes
        // 0.4, 0.8, 1.2, and the fourth call plays again.
        if (effectTime == 0 || effectTime > 1) {
            mover.PlayEffect(RunningEffect, intensity);
            effectTime = 0;
        }
        effectTime += static_cast<double>(seconds);
    };
    const bool isRunning = square > Run && mover.HasContact() && mover.GetCurrentMode() == motion_state::Ground;
    // Counts on through short losses of contact, since it asks for the speed alone. One step at a
    // square of 2 or less starts it again from 0.
    runTime = square > Run ? runTime + static_cast<double>(seconds) : 0;
    const bool isRunningOn = velocity.y > 1.5f && targetVelocity.x <= 0 && runTime > 6 && height == 0;
    if (isRunningOn) {
        // Rises with the speed ahead: about 0.07 at 1.5 and 0.8 at 5.5.
        repeat(velocity.y / 5.5f - 0.2f);
    } else if (isRunning) {
        repeat(square);
    } else {
        // Makes the effect play at once when running begins again, not up to a second later.
        effectTime = 0;
    }
    Show(runs, RunMotion, isRunning);
    Show(runsOn, RunOnMotion, isRunningOn);
}

// These end by themselves.
void MotionController::ShowFall(float speed, float height) {
    constexpr float Falls = -2, FallsFast = -19;
    const auto begin = [&](Sign& sign, uint32_t motion, bool on) {
        // Only the change to on starts the motion. Unlike Show, nothing is sent when the sign goes
        // off.
        if (on && !sign.isOn) (void)mover.ApplyAnimationRecord(motion);
        sign.isOn = on;
    };
    const bool isLanding = height > 0 && height < 1.3f && speed < Falls;
    begin(lands, motion::Land, isLanding);
    // Above 50 the height alone is enough, whatever the speed. At 20 it takes a fall faster than
    // 19.
    begin(falls, FallMotion, !isLanding && (height > 50 || (height > 10 && speed < FallsFast)));
}

void MotionController::ReportVerticalRate() {
    constexpr float Hardest = 6.28f;
    // Calls in quick succession play once. The time starts at 0, so a new controller is silent for
    // its first 0.1 seconds, too.
    if (sinceSplash <= 0.1) return;
    mover.PlayEffect(SplashEffect, std::fabs(mover.GetLocalVelocity().z) / Hardest);
    sinceSplash = 0;
}

void MotionController::ReportVerticalRateClamped() {
    constexpr float Hardest = 6.5f;
    if (sinceLanding <= 0.1) return;
    // Even a soft landing is noticed, and a hard one goes no higher than 1: a speed of 3.25 gives
    // 0.5, 0.65 gives 0.2 and not 0.1, and 13 gives 1.
    mover.PlayEffect(LandingEffect, std::clamp(std::fabs(mover.GetLocalVelocity().z) / Hardest, 0.2f, 1.0f));
    sinceLanding = 0;
}

// --- packing --------------------------------------------------------------------------------------------------------

void MotionController::Clear() {
    // Comes first, since ending a move writes to input and heading and tells the mover, who may
    // still ask for something.
    StopAll();
    ClearHeadingTarget();
    input = targetVelocity = acceleration = angularAcceleration = {};
    turnSpeed = 0;
    speedScale = accelerationScale = 1;
    hoverHeight = DefaultHeight;
    groundKey = NoGroundKey;
    controllerValue = 0;
    controllerEntries.Clear();
    description.Release();
}

// What is as usual is left out.
bool MotionController::Serialize(PackCursor& cursor) {
    // A field whose flag is missing is not read, so it must already have its usual value. What
    // Clear sets and what the tests below take as usual have to agree.
    if (cursor.IsUnPacking()) Clear();
    uint32_t flags = 0;
    const auto note = [&](uint32_t flag, bool isPresent) { flags |= isPresent ? flag : 0; };
    note(0x1, !acceleration.IsNearZero());
    note(0x2, !angularAcceleration.IsNearZero());
    note(0x4, !targetVelocity.IsNearZero());
    note(0x20, !NearlyEqual(speedScale, 1));
    note(0x40, !NearlyEqual(accelerationScale, 1));
    note(0x80, !NearlyEqual(hoverHeight, DefaultHeight));
    note(0x100, interpolation.IsActive());
    note(0x200, !input.IsNearZero());
    note(0x400, controllerValue != 0);
    note(0x800, controllerEntries.Count() > 0);
    note(0x1000, groundKey != NoGroundKey);

    DataID descriptionId = description ? description->GetID() : 0;
    if (!PackUInt32(cursor, flags) || !moveTo.Serialize(cursor) || !PackUInt32(cursor, descriptionId)) return false;
    // An unknown description fails the whole. An id of 0 is no failure: the default values then
    // hold.
    if (cursor.IsUnPacking() && descriptionId != 0 && !SetDescription(descriptionId)) return false;
    const auto pack = [&](uint32_t flag, auto& field) { return !(flags & flag) || PackField(cursor, field); };
    // The order of this chain is the order of the data, not that of the flags: interpolation and
    // input come last. The first failure ends it. The sum at the end is finite only if none of its
    // three numbers is infinite or NaN.
    return pack(0x1, acceleration) && pack(0x2, angularAcceleration) && pack(0x4, targetVelocity) &&
           pack(0x20, speedScale) && pack(0x40, accelerationScale) && pack(0x80, hoverHeight) &&
           pack(0x400, controllerValue) && pack(0x800, controllerEntries) && pack(0x1000, groundKey) &&
           pack(0x100, interpolation) && pack(0x200, input) && acceleration.IsFinite() &&
           angularAcceleration.IsFinite() && targetVelocity.IsFinite() && input.IsFinite() && accelerationScale >= 0 &&
           std::isfinite(speedScale + accelerationScale + hoverHeight);
}
