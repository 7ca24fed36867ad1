/*
 * Steers one thrown or shot object towards a target that may move. Update looks up the target,
 * then carries the stage on: Launch places the object, Aim picks the first velocity, and Flight
 * compares the present velocity with the wanted one from time to time. Steering leaves only an
 * acceleration in `turn`; Integrate applies it while the object flies and makes the next
 * lastVelocity from it, which the next steering reads. The wanted velocity comes from an arc, a
 * circle, an intercept or a straight flight. Start sets this going from the beginning, while
 * SetLaunchState enters directly in Flight.
 */
#include "client/objects/motion/MissileController.h"

#include "core/GameClock.h"
#include "core/Random.h"
#include "core/ids/Motions.h"

namespace {

// The parameters by their groups and places.
struct Parameter {
    uint32_t group, place;
};
// The type does not tell how a value is stored. Numbers are read through Measure, switches and
// modes through Choice.
constexpr Parameter MaximumSpeed{1, 0}, MinimumSpeed{1, 1};
constexpr Parameter TurnFaster{2, 0}, TurnSlower{2, 1}, TurnLeft{2, 2}, TurnRight{2, 3}, TurnUp{2, 4}, TurnDown{2, 5};
constexpr Parameter Range{3, 0}, HasRange{3, 1}, StopsAtRange{3, 2};
constexpr Parameter Lifetime{4, 0}, HasLifetime{4, 1};
constexpr Parameter HasGravity{5, 0}, Drag{6, 0}, HasWind{7, 0};
constexpr Parameter HeightMode{8, 0}, HeightOffset{8, 1};
constexpr Parameter ReverseMode{9, 0};
constexpr Parameter AdaptsSpeed{10, 0}, HasDeadline{10, 1}, SpeedBonus{10, 2};
constexpr Parameter CircleRadius{11, 0}, Circles{11, 1};
constexpr Parameter SteeringInterval{12, 0};
constexpr Parameter NeedsTarget{13, 0};
constexpr Parameter HitsAfter{18, 0};
// A mask for HasGroup, not a group and place like those above.
constexpr uint32_t HitsTargetOnly = 0x20000;

// IsSound tests just these for being finite, so whatever is read through Measure has to stand here
// too.
constexpr Parameter Measures[] = {MaximumSpeed, MinimumSpeed, TurnFaster, TurnSlower,      TurnLeft, TurnRight,
                                  TurnUp,       TurnDown,     Range,      Lifetime,        Drag,     HeightOffset,
                                  SpeedBonus,   CircleRadius, HitsAfter,  SteeringInterval};

float Measure(const MissileParameters& parameters, Parameter which) {
    return parameters.GetFloat(which.group, which.place);
}
uint32_t Choice(const MissileParameters& parameters, Parameter which) {
    return parameters.GetWord(which.group, which.place);
}

using Targeting = MissileTargetingParameters;

// 1e9 squared is 1e18, which a float still holds; 1e20 squared would be infinite.
constexpr float Fastest = 1e9f;   // the square of what is much faster is no number
// Also the range of a missile that has none of its own, and the limit beyond which no arc is
// sought.
constexpr float Farthest = 1e6f;  // the world is not so large: no way leads there

// ClampSpeed hands both speeds to std::clamp, which is undefined if the lower bound is above the
// upper one.
bool IsSound(const MissileParameters& parameters) {
    const auto isFinite = [&](Parameter which) { return std::isfinite(Measure(parameters, which)); };
    return std::ranges::all_of(Measures, isFinite) && Measure(parameters, MinimumSpeed) >= 0 &&
           Measure(parameters, MaximumSpeed) <= Fastest &&
           Measure(parameters, MaximumSpeed) >= Measure(parameters, MinimumSpeed);
}
bool IsSound(const Targeting& targeting) {
    const auto isFinite = [&](uint32_t flag, float number) { return !targeting.IsSet(flag) || std::isfinite(number); };
    // A speed that is no number compares false here and gets through; isFinite below catches it.
    const bool isTooFast = targeting.IsSet(Targeting::HasSpeed) && std::fabs(targeting.Speed()) > Fastest;
    return !isTooFast && isFinite(Targeting::HasSpeed, targeting.Speed()) &&
           isFinite(Targeting::HasPitch, targeting.Pitch()) && isFinite(Targeting::HasReach, targeting.Reach()) &&
           targeting.Source().offset.IsFinite() && targeting.Target().offset.IsFinite();
}
// Nobody flees as fast.
bool IsSound(const MissileTarget& target) {
    // Written as "at most" so that a length that is no number fails as well.
    return target.aim.frame.IsValid() && target.aim.frame.origin.Length() <= Farthest &&
           target.velocity.Length() <= Fastest;
}

// Where `distance` first comes nearest to nothing, by ever smaller steps.
template <class Distance>
double FindNearest(double from, double to, Distance&& distance) {
    // Finds the first dip, not the deepest one. From 0 to 10 with the dip at 5.3 it walks by 2 and
    // stops at 6, searches again from 4 to 8 by 0.4, stops near 5.2, and so on. The steps are 2,
    // 0.4, 0.08, 0.016, 0.0032 and 0.00064.
    constexpr double Subdivisions = 5, LeastStep = 0.1, Precision = 0.001;
    double step = std::max((to - from) / Subdivisions, LeastStep);
    for (;;) {
        double nearest = from, best = distance(from);
        // Half a step of slack, so that rounding does not lose the last point. The result may
        // therefore lie a little behind `to`.
        while (nearest + step <= to + step / 2) {
            const double next = distance(nearest + step);
            if (next > best) break;
            nearest += step;
            best = next;
        }
        if (step < Precision) return nearest;
        // The dip may lie on either side of the best point, so both neighbours stay inside. That
        // is two steps at most, and the next step is a fifth of this one or less.
        to = std::min(nearest + step, to + step);
        from = std::max(nearest - step, from);
        step = (to - from) / (2 * Subdivisions);
    }
}

}  // namespace

// --- from its start to its end --------------------------------------------------------------------------------------

MissileResult MissileController::Start(const MissileParameters& newParameters, const Targeting& newTargeting) {
    // Both are tested before anything is stored, so a refused start leaves the former flight as it
    // was.
    if (!IsSound(newParameters) || !IsSound(newTargeting)) return MissileResult::BadParameters;
    parameters = newParameters;
    targeting = newTargeting;
    // StartTracking replaces only the object when one is named; without this the place of the
    // former target would pass for that of the new one.
    target = {};
    lastVelocity = turn = {};
    flown = 0;
    stage = Stage::Launch;
    const MissileResult result = StartTracking();
    if (result == MissileResult::Ok) ArmLimits();
    return result;
}

MissileResult MissileController::SetTargeting(const Targeting& newTargeting) {
    if (!IsSound(newTargeting)) return MissileResult::BadParameters;
    // Velocity, range and time stay as they are: the flight goes on, only its goal changes.
    targeting = newTargeting;
    return StartTracking();
}

void MissileController::ArmLimits() {
    hasRangeEnded = hasExpired = false;
    // LimitTurn looks at StopsAtRange but not at HasRange. A range of 0 here would count as used
    // up from the start.
    range = Choice(parameters, HasRange) ? Measure(parameters, Range) : Farthest;
    // Set even without HasLifetime, because PreferredSpeed reckons with it when there is a
    // deadline.
    expiry = GameClock::GameTime() + static_cast<double>(Measure(parameters, Lifetime));
}

void MissileController::SetLaunchState(const Vector& newVelocity, const Target& newTarget) {
    target = newTarget;
    // With an object that cannot be found yet, Unknown lets Update wait instead of failing.
    solve = target.isValid ? Solve::Solved : Solve::Unknown;
    lastVelocity = newVelocity;
    turn = {};
    // Counts from now, so the first steering does not take the time before the flight for way
    // flown.
    steered = GameClock::GameTime();
    stage = Stage::Flight;
    mover.SetVelocity(newVelocity);
    SetFlying(true);
}

void MissileController::SetFlying(bool on) {
    // The stage stays as it is. While this is off, Integrate moves nothing and neither end is
    // reported.
    isFlying = on;
    if (on) {
        mover.ApplyAnimationRecord(motion::Move);
    } else {
        mover.VisualCommand(motion::Move);
    }
}

void MissileController::Reset(InstanceID launcher) {
    stage = Stage::None;
    SetFlying(false);
    // Called last, with the stage already None, so nothing here overwrites what the receiver may
    // do with this object. The launcher is named only if the missile needs a target and he can
    // still be found.
    flight.OnFlightEnd(Choice(parameters, NeedsTarget) && mover.FindMover(launcher) ? launcher : InstanceID::Null);
}

// --- its target -----------------------------------------------------------------------------------------------------

MissileResult MissileController::StartTracking() {
    // An object goes before a position. With neither flag the target stays what it was: empty
    // after Start, the former one after SetTargeting.
    if (targeting.IsSet(Targeting::ToObject)) {
        target.object = targeting.Target().object;
    } else if (targeting.IsSet(Targeting::ToPosition)) {
        target = {InstanceID::Null, targeting.TargetPosition(), {}, true};
    }
    solve = Solve::Unknown;
    return UpdateTarget();
}

MissileResult MissileController::UpdateTarget() {
    // An unsound target loses its place but keeps its object, which may be found again just below.
    if (!IsSound(target)) target = {target.object, {}, {}, 0};
    if (target.object == InstanceID::Null) {
        solve = target.isValid ? Solve::Solved : Solve::Failed;
        return target.isValid ? MissileResult::Ok : MissileResult::NoTarget;
    }
    Position aim;
    Vector velocity;
    // The offset comes from the targeting, but the object from the target, since SetLaunchState
    // can name another one.
    Targeting::ObjectPoint point = targeting.Target();
    point.object = target.object;
    if (!flight.FindPoint(point, aim, velocity)) return MissileResult::Ok;  // it goes on to where that was last
    target = {target.object, aim, velocity, true};
    solve = Solve::Solved;
    return MissileResult::Ok;
}

bool MissileController::IsHeadingFor(InstanceID object) const {
    // `flown` grows only in Steer, so this can turn true about a steering interval late.
    return parameters.HasGroup(HitsTargetOnly) && flown >= Measure(parameters, HitsAfter) && target.object == object;
}

// --- each step ------------------------------------------------------------------------------------------------------

MissileResult MissileController::Update() {
    if (stage == Stage::None) return MissileResult::Ok;
    (void)UpdateTarget();
    if (solve == Solve::Unknown) return MissileResult::Ok;
    if (solve == Solve::Failed) return MissileResult::NoTarget;

    MissileResult result = MissileResult::Ok;
    // Launch and Aim can both happen in one step, since Launch moves the stage on. Steering begins
    // with a later step.
    if (stage == Stage::Launch) result = Launch();
    if (result != MissileResult::Ok || !flight.IsInWorld()) return result;
    if (stage == Stage::Aim) return Aim();
    if (stage == Stage::Flight) result = Steer();
    // The exchange stands last, so the flag is set only when all the rest holds, and the event
    // comes once.
    if (isFlying && Choice(parameters, HasRange) && Choice(parameters, StopsAtRange) && range <= 0 &&
        !std::exchange(hasRangeEnded, true)) {
        flight.OnMissileEvent(MissileEvent::RangeEnded);
    }
    return result;
}

MissileResult MissileController::Launch() {
    Position place;
    Vector velocity;
    // The missile's own launch point goes first. In the last case the place is filled in anyway,
    // and the flag decides whether it counts.
    const bool isFound = flight.FindLaunchPoint(place) ||
                         (targeting.IsSet(Targeting::FromObject)
                              ? flight.FindPoint(targeting.Source(), place, velocity)
                              : (place = targeting.SourcePosition(), targeting.IsSet(Targeting::FromPosition)));
    if (!isFound || !place.IsValid() || !mover.PlaceAt(place, true)) return MissileResult::NoPlace;
    // Armed again, so that waiting costs no lifetime: started at 100 with 5 seconds and launched
    // at 103, it ends at 108 instead of 105.
    ArmLimits();
    stage = Stage::Aim;
    return MissileResult::Ok;
}

MissileResult MissileController::Aim() {
    Vector velocity;
    const MissileResult result = ComputeVelocity(mover.GetPosition(), velocity);
    if (result != MissileResult::Ok) return result;
    // SetLaunchState assigns to `target`, so it gets a copy rather than a reference to that same
    // member.
    SetLaunchState(velocity, Target(target));
    return result;
}

MissileResult MissileController::Steer() {
    const double now = GameClock::GameTime();
    const double elapsed = now - steered;
    if (elapsed <= static_cast<double>(Measure(parameters, SteeringInterval))) return MissileResult::Ok;
    // Set before anything can fail, so a failed try also waits for the next interval.
    steered = now;
    if (!target.isValid) return MissileResult::TargetLost;
    // An estimate from the latest velocity: 20 for half a second counts as 10, and a range of 25
    // falls to 15.
    const float way = lastVelocity.Length() * static_cast<float>(elapsed);
    flown += way;
    range = std::max(range - way, 0.0f);
    float found = 0;
    if (mover.GetGroundDistance(found)) height = found;

    const Position& here = mover.GetPosition();
    Vector goal;
    // An arc in flight is solved against the present velocity, so that it keeps to the arc it is
    // on. The reach is not asked here.
    if (IsBallistic()) {
        goal = SolveBallistic(here, &lastVelocity);
    } else if (const MissileResult result = ComputeVelocity(here, goal); result != MissileResult::Ok) {
        return result;
    }
    LimitTurn(goal, static_cast<float>(elapsed));
    return MissileResult::Ok;
}

// It takes as long as till the next time to change its way, if it can turn so hard.
void MissileController::LimitTurn(const Vector& goal, float seconds) {
    const bool isSpent = Choice(parameters, StopsAtRange) && range <= 0;
    if (isSpent || seconds <= 0) return;
    const float drag = Measure(parameters, Drag);
    // From 10 to 16 in half a second takes 12. If TurnFaster allows 8, it gains only 4 until the
    // next steering.
    Vector change = (goal - lastVelocity) / seconds;
    // At velocity 10 and drag 0.5, braking by less than 7.5 is left to the drag.
    for (int axis = 0; axis < 3; axis++) {
        // Drag alone slows it enough.
        if (change[axis] * lastVelocity[axis] < 0 &&
            std::fabs(lastVelocity[axis]) * drag * 1.5f > std::fabs(change[axis]))
            change[axis] = 0;
    }
    const Vector ahead = lastVelocity.Length() < Tolerance ? Vector{0, 1, 0} : lastVelocity.Normalized();
    // Straight up or down this product vanishes, and a fixed axis stands in for it.
    Vector right = ahead.Cross({0, 0, 1});
    right = right.Length() < Tolerance ? Vector{1, 0, 0} : right.Normalized();
    const Vector up = right.Cross(ahead);
    const auto limit = [&](const Vector& axis, Parameter more, Parameter less) {
        // Negative limits count as 0, which also keeps the bounds of the clamp in order.
        const float most = std::max(Measure(parameters, more), 0.0f), least = std::max(Measure(parameters, less), 0.0f);
        return axis * std::clamp(change.Dot(axis), -least, most);
    };
    turn = limit(ahead, TurnFaster, TurnSlower) + limit(right, TurnRight, TurnLeft) + limit(up, TurnUp, TurnDown);
}

void MissileController::Integrate(const Vector& velocity, float seconds, Frame& frame) {
    if (!isFlying) return;
    // In a long step, drag does no more than stop it.
    Vector acceleration = turn - velocity * std::min(Measure(parameters, Drag), 1 / seconds);
    if (Choice(parameters, HasGravity)) acceleration += flight.GetGravity();
    // Wind shifts the place but stays out of lastVelocity, so drag and steering deal with its own
    // speed alone.
    const Vector carried = Choice(parameters, HasWind) ? velocity + flight.GetWind() : velocity;
    frame.origin += carried * seconds + acceleration * (seconds * seconds / 2);
    lastVelocity = velocity + acceleration * seconds;
    mover.SetVelocity(lastVelocity);
    // Asked after frame and velocity are written, so the receiver finds the finished step.
    if (Choice(parameters, HasLifetime) && GameClock::GameTime() > expiry && !std::exchange(hasExpired, true))
        flight.OnMissileEvent(MissileEvent::TimeEnded);
}

// --- how it sets out ------------------------------------------------------------------------------------------------

bool MissileController::IsBallistic() const {
    // Circling goes before gravity: such a missile still falls, but is not aimed in an arc.
    return Choice(parameters, HasGravity) && !Choice(parameters, Circles);
}

MissileResult MissileController::ComputeVelocity(const Position& from, Vector& out) const {
    // Whoever ignores the result gets no velocity rather than an old one.
    out = {};
    if (!from.IsValid()) return MissileResult::NoPlace;
    if (!target.isValid) return MissileResult::TargetLost;
    if (targeting.IsSet(Targeting::HasReach) && from.Distance(target.aim) > targeting.Reach())
        return MissileResult::OutOfReach;
    if (IsBallistic()) {
        out = SolveBallistic(from, nullptr);
    } else if (!PassesCone(from)) {
        const bool hasSpeed = targeting.IsSet(Targeting::HasSpeed);
        out = from.frame.GetForward() * (hasSpeed ? targeting.Speed() : Measure(parameters, MaximumSpeed));
    } else {
        out = Choice(parameters, Circles) ? SteerAlternate(from) : InterceptVelocity(from);
    }
    return MissileResult::Ok;
}

// Whether it may aim at all: else it flies straight on.
bool MissileController::PassesCone(const Position& from) const {
    if (!targeting.IsSet(Targeting::AimsInCone)) return false;
    if (targeting.IsSet(Targeting::AimsAllAround)) return true;
    // The launcher's facing decides if he can be found, otherwise that of the place itself.
    const IMover* const launcher =
        targeting.IsSet(Targeting::FromObject) ? mover.FindMover(targeting.Source().object) : nullptr;
    return (launcher ? launcher->GetPosition() : from).RelativeHeading(target.aim).IsWithin(Heading(45));
}

Vector MissileController::Towards(const Position& from) const {
    const Vector offset = from.GetOffset(target.aim);
    return offset.Length() < Tolerance ? from.frame.GetForward() : offset.Normalized();
}

float MissileController::PreferredSpeed(const Position& from) const {
    const float most = Measure(parameters, MaximumSpeed);
    // The told speed holds only for setting out; in flight the parameters decide.
    if (stage != Stage::Flight && targeting.IsSet(Targeting::HasSpeed)) return std::min(targeting.Speed(), most);
    if (!Choice(parameters, AdaptsSpeed)) return most;
    // Positive if the target flees, negative if it comes nearer. Fleeing at 6 with a bonus of 4
    // gives 10; coming at 6 gives -2, and the minimum speed takes over.
    const float away = target.velocity.Dot(Towards(from));
    float speed = std::max(Measure(parameters, MinimumSpeed), Measure(parameters, SpeedBonus) + away);
    // One second is held back, so that it arrives before its time ends.
    const auto left = static_cast<float>(expiry - GameClock::GameTime() - 1);
    if (Choice(parameters, HasDeadline) && left > Tolerance)
        speed = std::max(speed, away + from.Distance(target.aim) / left);
    return std::min(speed, most);
}

// Straight to where the target will be by then.
Vector MissileController::InterceptVelocity(const Position& from) const {
    const float speed = PreferredSpeed(from);
    const Vector behind = -from.GetOffset(target.aim);
    // Solves |w t - behind| = speed t for t. With the target 20 ahead, fleeing at 6, and speed 10:
    // a = 64, b = -240, c = -400, so t is 5 or -1.25. After 5 seconds they meet, and 6 + 20 / 5 is
    // again 10.
    const double a = static_cast<double>(speed * speed - target.velocity.LengthSquared());
    const double b = static_cast<double>(2 * behind.Dot(target.velocity));
    const double c = static_cast<double>(-behind.LengthSquared());
    double time = 0;
    // At equal speeds the square term vanishes, and dividing by it would fail; what is left is
    // linear.
    if (std::fabs(a) < static_cast<double>(Tolerance)) {
        time = b == 0 ? 0 : -c / b;
    } else if (const double root = b * b - 4 * a * c; root >= 0) {
        const double one = (-b - std::sqrt(root)) / (2 * a), other = (-b + std::sqrt(root)) / (2 * a);
        // The earlier meeting, unless it lies in the past. If both do, or there is none, it flies
        // at where the target is now.
        time = std::min(one, other) >= 0 ? std::min(one, other) : std::max(one, other);
    }
    const bool meets = time > static_cast<double>(Tolerance);
    const Vector velocity = meets ? target.velocity - behind / static_cast<float>(time) : Towards(from) * speed;
    // Clamped last, since the height mode changes the length.
    return ClampSpeed(ApplyHeightMode(velocity));
}

// Around the target, and back to it whenever it has gone too far away.
Vector MissileController::SteerAlternate(const Position& from) const {
    const Vector offset = from.GetOffset(target.aim).Horizontal();
    const float distance = offset.Length();
    // Right above or below the target no direction leads inward, so it keeps its way.
    if (distance < Tolerance) return ClampSpeed(lastVelocity);
    const Vector inward = offset / distance;
    const bool isNear = distance <= Measure(parameters, CircleRadius);
    // A quarter turn on the level: inward (0, 1, 0) becomes (1, 0, 0), and ApplyReverse picks the
    // side.
    const Vector way = isNear ? ApplyReverse(inward.Cross({0, 0, 1})) : inward;
    return ClampSpeed(ApplyHeightMode(way * PreferredSpeed(from)));
}

Vector MissileController::ApplyHeightMode(const Vector& velocity) const {
    enum : uint32_t { NotLower = 1, Exactly = 2 };
    const uint32_t mode = Choice(parameters, HeightMode);
    // The missing height serves as a speed, as if to make it up in one second: 5 wanted at height
    // 2 gives 3 upwards.
    const float rise = Measure(parameters, HeightOffset) - height;
    const bool corrects = mode == Exactly || (mode == NotLower && rise > velocity.z);
    return corrects ? Vector{velocity.x, velocity.y, rise} : velocity;
}

Vector MissileController::ApplyReverse(const Vector& way) const {
    enum : uint32_t { Reversed = 0, Straight = 1 };
    const uint32_t mode = Choice(parameters, ReverseMode);
    if (mode == Reversed) return -way;
    if (mode == Straight) return way;
    // In the other modes, a missile that may stand still does not circle at all.
    if (Measure(parameters, MinimumSpeed) == 0) return {};
    if (lastVelocity.IsNearZero()) return RandomPercent() > 50 ? -way : way;
    // Keeps the side on which it already flies, or it could turn back at each steering.
    return way.Dot(lastVelocity) < 0 ? -way : way;
}

Vector MissileController::ClampSpeed(const Vector& velocity) const {
    const float speed = velocity.Length();
    const float allowed = std::clamp(speed, Measure(parameters, MinimumSpeed), Measure(parameters, MaximumSpeed));
    // Also keeps a standing missile out of the division below when the minimum is 0.
    if (speed == allowed) return velocity;
    return speed < Tolerance ? Vector{0, allowed, 0} : velocity * (allowed / speed);
}

Vector MissileController::BallisticVelocity(const Vector& offset, float seconds) const {
    // With the target 20 away on the level, a pull of -10 and 2 seconds, this gives 10 forward and
    // 10 up. Drag and wind are not in it. The time must be above 0, which SolveBallistic ensures.
    return offset / seconds + target.velocity - flight.GetGravity() * (seconds / 2);
}

// The ways that meet the target differ in how long they take: v = d / t + w - a t / 2. Of these it takes the one with
// the told pitch, or that which is nearest to its `present` flight, or the flattest one at its speed. What is too far
// away is shot at as far as it goes.
Vector MissileController::SolveBallistic(const Position& from, const Vector* present) const {
    const Vector offset = from.GetOffset(target.aim);
    if (offset.Length() > Farthest) return FarthestShot(from);
    const Vector pull = flight.GetGravity();
    const float speed = std::max(PreferredSpeed(from), Tolerance);
    const auto velocityFor = [&](double seconds) { return BallisticVelocity(offset, static_cast<float>(seconds)); };
    // No meeting can come sooner than if both flew straight at each other.
    const double shortest = std::max<double>(Tolerance, offset.Length() / (speed + target.velocity.Length()));
    double longest = 2 * shortest;
    for (int axis = 0; axis < 3; axis++) {
        // With all its speed against the pull.
        const float against = std::fabs(pull[axis]);
        if (against <= Tolerance) continue;
        // The time to rise at full speed and fall past the start: speed 10, pull 10 and 15 of
        // height give (10 + 20) / 10 = 3 seconds.
        const float root = std::sqrt(speed * speed + 2 * against * std::fabs(offset[axis]));
        longest = std::max<double>(longest, (speed + root) / against);
    }

    constexpr float Near = 0.05f;  // of its speed
    // Speed is not bounded here; LimitTurn bounds the change instead.
    if (present) {
        const double time =
            FindNearest(shortest, longest, [&](double t) { return (velocityFor(t) - *present).LengthSquared(); });
        return velocityFor(time);
    }
    if (targeting.IsSet(Targeting::HasPitch)) {
        // The sine of the pitch is the upward part of the velocity over its length. Here Near is a
        // difference of sines.
        const float wanted = Sine(targeting.Pitch() * RadiansPerDegree);
        const auto aside = [&](double t) {
            const Vector velocity = velocityFor(t);
            return std::fabs(velocity.z / std::max(velocity.Length(), Tolerance) - wanted);
        };
        const double time = FindNearest(shortest, longest, aside);
        if (aside(time) < Near && velocityFor(time).Length() <= Measure(parameters, MaximumSpeed))
            return velocityFor(time);
    } else {
        // A flat and a high arc can have the same speed. The search starts at the shortest time
        // and stops at the first dip, hence the flat one.
        const auto aside = [&](double t) { return std::fabs(velocityFor(t).Length() - speed); };
        const double time = FindNearest(shortest, longest, aside);
        if (aside(time) < Near * speed) return velocityFor(time);
    }
    return FarthestShot(from);
}

Vector MissileController::FarthestShot(const Position& from) const {
    // Half a right angle carries farthest over level ground: of a speed of 20, about 14.1 goes
    // forward and as much up.
    const float part = Sine(45 * RadiansPerDegree) * Measure(parameters, MaximumSpeed);
    const Vector level = Towards(from).Horizontal().Normalized();
    return level * part + Vector{0, 0, part};
}

// --- packing --------------------------------------------------------------------------------------------------------

bool MissileController::Serialize(PackCursor& cursor) {
    // The order of the fields is the packed format, so both sides must agree on it.
    if (!PackFields(cursor, parameters, targeting, target, solve, turn, lastVelocity, range, flown, steered, expiry,
                    height, stage) ||
        !PackBool32(cursor, hasRangeEnded) || !PackBool32(cursor, hasExpired) || !PackBool32(cursor, isFlying)) {
        return false;
    }
    // Stage and solve are bounded because packed words may hold more than the enums name. A sum is
    // finite only if all its parts are, so one test does for several.
    return IsSound(parameters) && IsSound(targeting) && stage <= Stage::Flight && solve <= Solve::Failed &&
           turn.IsFinite() && lastVelocity.IsFinite() && target.velocity.IsFinite() &&
           std::isfinite(range + flown + height) && std::isfinite(steered + expiry);
}
