/*
 * Moves somebody by plain arithmetic, so that a MotionController and an ApproachTracker can be run
 * without a world or its collisions. A step finds his mode from water and ground, lets the
 * controller decide, adds what it says to his place and velocity, and last sets him back on the
 * ground. The controller speaks to him through IMover, where a heading, a direction or a budget is
 * only stored until the step comes to use it. Movers who share a Place find each other there by
 * id, so the Place has to outlive them.
 */
#pragma once

// Somebody on a flat ground, with a pond and a wall if need be. He adds up what his motion controller says as the
// game's objects do, and meets nothing else.

#include <cfloat>
#include <vector>

#include "client/objects/motion/ApproachTracker.h"
#include "client/objects/motion/MotionController.h"
#include "core/ids/MotionStates.h"

class PlainMover final : public IMover {
public:
    // What his ground is like: nobody gets north through the wall, and south of the shore it is three metres deep.
    struct Place {
        // No place he can reach lies beyond FLT_MAX, so by default there is neither a wall nor a
        // shore.
        float wall = FLT_MAX;
        float shore = -FLT_MAX;
        // Not owned: a mover adds himself when he is made and takes himself out when he goes.
        std::vector<PlainMover*> movers;  // who know each other

        // The bottom falls a metre for each metre south of the shore until it is three deep: with
        // the shore at 0, y = -1 gives -1 and y = -10 gives -3.
        float GroundAt(const Vector& point) const { return std::clamp(point.y - shore, -3.0f, 0.0f); }
        bool HasWater(const Vector& point) const { return point.y < shore; }
    };
    // Height of the water's surface. The dry ground is at 0, so the first 0.2 metres south of the
    // shore rise above it, though HasWater already says yes there.
    static constexpr float Water = -0.2f;

    PlainMover(Place& home, InstanceID ownId, DataID description)
        : place(home), id(ownId), controller(MotionController::Create(description, *this)) {
        place.movers.push_back(this);
    }
    // The list in the place and the tracker point at this very object; a copy would be unknown to
    // the one and wrongly served by the other.
    PlainMover(const PlainMover&) = delete;
    PlainMover& operator=(const PlainMover&) = delete;
    ~PlainMover() { std::erase(place.movers, this); }

    MotionController& Motion() { return *controller; }
    ApproachTracker& Tracker() { return tracker; }

    // The mode is found before the controller is asked, as it may ask for it in turn. dt must not
    // be zero, since the reported velocity is divided by it.
    void Step(float dt) {
        before = position;
        if (contact) groundTime += dt;
        FindMode();
        controller->Update(dt);
        // Who was carried has his place already. The rest of the step would move him a second
        // time, so it is left out, with the ground and the tracker.
        if (std::exchange(isCarried, false)) return;
        const Vector acceleration = FindAcceleration();
        // Needs the velocity from before this step: at 2 m/s, with 4 m/s² over 0.1 s, he goes 0.2
        // + 0.02 = 0.22 m. Were the velocity raised first, the acceleration would count too much.
        Vector way = velocity * dt + acceleration * (dt * dt / 2);
        if (mode != motion_state::Air) way = Guide(way);
        position.frame.origin += way;
        Rotate(dt);
        velocity += acceleration * dt;
        Damp(dt);
        StandOnGround();
        // Measured after the wall and the ground have had their say, so who walks against the wall
        // reports no speed towards it, whatever the controller wanted.
        reported = before.GetOffset(position) / dt;
        tracker.Update();
    }
    // At which he really moves.
    const Vector& GetReportedVelocity() const { return reported; }
    uint32_t JumpCount() const { return jumps; }
    uint32_t EffectsPlayed() const { return effects; }

    // As in IMover.
    InstanceID GetID() const override { return id; }
    bool IsPlayer() const override { return isPlayer; }
    IMover* FindMover(InstanceID other) const override {
        const auto found = std::ranges::find(place.movers, other, &PlainMover::id);
        return found == place.movers.end() ? nullptr : *found;
    }
    IMotionController* GetMovementController() const override { return controller.get(); }
    const Position& GetPosition() const override { return position; }
    Heading GetHeading() const override { return position.frame.GetHeading(); }
    float GetRadius() const override { return 0.35f; }
    float GetHeight() const override { return 1.8f; }
    Vector GetScale() const override { return {1, 1, 1}; }
    Vector GetVelocity() const override { return velocity; }
    Vector GetLocalVelocity() const override { return position.GlobalToLocalVec(velocity); }
    Vector GetOmega() const override { return omega; }
    uint32_t GetCurrentElement() const override { return motion_state::Peace; }
    uint32_t GetCurrentMode() const override { return mode; }
    uint32_t GetMotionMode() const override { return mode; }
    bool HasContact() const override { return contact; }
    bool IsOnSlope() const override { return false; }
    // There is ground everywhere, so this never fails. In contact the answer is exactly zero.
    bool GetGroundDistance(float& out) const override {
        out = contact ? 0 : position.frame.origin.z - place.GroundAt(position.frame.origin);
        return true;
    }
    bool HasWater() const override { return place.HasWater(position.frame.origin); }
    // How far the upper mark of his body is under the surface, negative while it is above. With a
    // fraction of 0.5 and his feet at -2 it is -0.2 + 2 - 0.9 = 0.9.
    float GetSubmergeDepth() const override {
        return Water - position.frame.origin.z - controller->GetUpperFraction() * GetHeight();
    }
    bool IsRemotelyDriven() const override { return false; }

    bool PlaceAt(const Position& newPlace, bool) override {
        position = newPlace;
        // At or below the ground counts as standing. This comes before StopAll, so that the
        // controller finds the new state if it asks.
        contact = position.frame.origin.z <= place.GroundAt(position.frame.origin);
        controller->StopAll();
        placements++;
        return true;
    }
    void CarryTo(const Position& newPlace) override {
        position = newPlace;
        isCarried = true;
    }
    void SetVelocity(const Vector& newVelocity) override { velocity = newVelocity; }
    // The mode is set here and not left to FindMode, which has already run when the controller
    // launches him within a step; Guide would otherwise still steer this first piece of the
    // flight.
    void LaunchWithVelocity(const Vector& newVelocity) override {
        contact = false;
        mode = motion_state::Air;
        velocity = newVelocity;
    }
    bool Jump() override {
        constexpr float Rest = 0.5f;
        // He needs half a second on the ground between two jumps. The time starts anew when he
        // lands, not when he leaves, as without contact he is refused anyway.
        if (!contact || groundTime < Rest || mode == motion_state::Submerged) return false;
        const float speed = controller->GetGroundMotionValues().GetValue(MotionValues::JumpSpeed);
        LaunchWithVelocity({velocity.x, velocity.y, speed});
        jumps++;
        return true;
    }
    void SetMotionMode(uint32_t newMode) override { mode = newMode; }
    void SetHeadingTarget(const Heading& heading) override { headingTarget = heading; }
    void ClearHeadingTarget() override { headingTarget.reset(); }
    void SetOmegaZLimit(float limit) override { omegaLimit = limit; }
    void SetMoveDirection(const Vector& direction) override { moveDirection = direction; }
    void ClearMoveDirection() override { moveDirection.reset(); }
    void SetMoveBudget(float distance) override { moveBudget = distance; }
    bool IsPlaying(uint32_t) const override { return false; }
    bool ApplyAnimationRecord(uint32_t) override { return true; }
    uint32_t VisualCommand(uint32_t) override { return 0; }
    bool PlayEffect(uint32_t, float) override { return effects++, true; }
    bool ResetSequencer() override { return true; }
    void Watch(InstanceID target, float threshold, double lookAhead) override {
        tracker.SetRequest(target, threshold, lookAhead);
    }
    void StopWatching() override { tracker.ClearRequest(); }
    void WatchAdd(InstanceID follower, float threshold, double lookAhead) override {
        tracker.AddWatcher(follower, threshold, lookAhead);
    }
    void WatchRemove(InstanceID follower) override { tracker.RemoveWatcher(follower); }
    void WatchNotify(const ApproachUpdate& update) override { tracker.OnApproachUpdate(update); }
    void OnMovementReturn(const MovementReturn& outcome) override { outcomes.push_back(outcome.status); }

    bool isPlayer = false;
    Position position{0x01010001, {}};
    std::vector<uint32_t> outcomes;  // of his moves
    uint32_t placements = 0;

private:
    // Where no case fits, the mode stays as it was. So who falls in is in the air until his upper
    // mark is under, and who swims at the surface goes on swimming.
    void FindMode() {
        constexpr float Jumps = -0.3f;
        const float depth = Water - position.frame.origin.z, submerged = GetSubmergeDepth();
        if (!HasWater() || depth <= controller->GetLowerFraction() * GetHeight()) {
            mode = contact ? motion_state::Ground : motion_state::Air;
        } else if (submerged > 0) {
            mode = motion_state::Submerged;
            // A swimmer is off the bottom even if he touched it a moment ago; only without contact
            // does the water's lift reach him.
            contact = false;
        } else if (contact) {
            mode = motion_state::Wading;
        } else if (velocity.z > 0 && submerged < Jumps) {
            // He leaves the water only when he rises and the upper mark is more than 0.3 m above
            // the surface, so bobbing does not change his mode.
            mode = motion_state::Air;
        }
    }
    Vector FindAcceleration() {
        const MotionValues& values = controller->GetMotionValues();
        const float lift = values.GetValue(MotionValues::Lift);
        // The controller speaks in his own frame, while velocity and place are the world's.
        Vector sum = position.LocalToGlobalVec(controller->GetAcceleration());
        if (values.IsPulled() && !contact) sum.z -= 9.8f;
        const bool isInWater = mode == motion_state::Submerged || mode == motion_state::Wading;
        if (isInWater && !contact && HasWater()) {
            const float depth = GetSubmergeDepth();
            // Full lift deeper than a metre, then in proportion to the depth: a lift of 3 gives
            // 1.5 at half a metre under and -1.5 at half a metre above, which draws him to the
            // surface. Higher still he just falls.
            sum.z += depth > 1 ? lift : depth > -1 ? depth * lift : -9.8f;
        } else if (mode == motion_state::Air) {
            sum.z += lift;
        }
        return sum;
    }
    Vector Guide(Vector way) {
        // A budget below zero means no limit. Only the horizontal part is cut: with 0.3 left,
        // (0.3, 0.4, -0.1) becomes (0.18, 0.24, -0.1).
        if (moveBudget >= 0) {
            const float length = way.HorizontalLength();
            if (length > moveBudget) {
                // A way of hardly any length has no direction, and dividing by it would spoil his
                // place.
                const Vector direction = length < Tolerance ? Vector() : way.Horizontal() / length;
                way = direction * moveBudget + Vector{0, 0, way.z};
            }
            moveBudget -= length;
        }
        if (moveDirection) way = moveDirection->Horizontal() * way.Length() + Vector{0, 0, way.z};
        return way;
    }
    void Rotate(float dt) {
        const float acceleration = controller->GetAngularAcceleration().z;
        // Omega is in degrees a second. Like the way, the turn is found from the omega before this
        // step.
        const float turn = (omega.z * dt + acceleration * dt * dt / 2) * RadiansPerDegree;
        omega.z += dt * acceleration;
        // The product is negative only if this step has crossed the limit: from 80 to 100 with a
        // limit of 90 it is 10 * -10, and omega is set to 90.
        if (omegaLimit && (omega.z - *omegaLimit) * (omega.z - dt * acceleration - *omegaLimit) < 0)
            omega.z = *omegaLimit;
        const Heading next(GetHeading().GetRadians() - turn, AngleForm::Radians);
        if (headingTarget) {
            const auto aside = [&](const Heading& heading) {
                return Heading::Difference(*headingTarget, heading).GetSignedDegrees();
            };
            // A change of sign means he has passed the target. It also changes opposite to it,
            // from 179 to -179 degrees, and the bound of 90 keeps him from leaping half around
            // then.
            if (aside(GetHeading()) * aside(next) <= 0 && std::fabs(aside(next)) < 90) {
                position.SetHeading(*headingTarget);
                omega = {};
                return;
            }
        }
        position.SetHeading(next);
    }
    void Damp(float dt) {
        const float damping = controller->GetMotionValues().GetValue(MotionValues::Damping);
        if (damping == 0) return;
        const Vector push = position.LocalToGlobalVec(controller->GetAcceleration());
        const Vector direction = push.LengthSquared() > SquaredTolerance ? push.Normalized() : Vector();
        // What goes along the push is spared, so damping takes sideways drift and whatever goes
        // against the push. Without a push the direction is zero and all of the velocity is
        // damped.
        const Vector along = direction * std::max(direction.Dot(velocity), 0.0f);
        // Damping is the share lost in a second, whatever the step: 0.75 over half a second leaves
        // 0.25^0.5 = 0.5, and so do two steps of a quarter.
        velocity = along + (velocity - along) * std::pow(1 - damping, dt);
    }
    void StandOnGround() {
        constexpr float StepDown = 0.4f;
        Vector& origin = position.frame.origin;
        // Only who crosses it in this step is stopped; who was put north of the wall stays there.
        // He may still turn back, as only the northward speed is taken.
        if (origin.y > place.wall && before.frame.origin.y <= place.wall) {
            origin.y = place.wall;
            velocity.y = std::min(velocity.y, 0.0f);
        }
        const float ground = place.GroundAt(origin);
        // Who stood follows the ground down by up to 0.4 m in a step, so that he walks down the
        // shore and does not fall in small hops. Who is in the air gets no such help, or a jump
        // would be pulled back at once.
        const bool stood = contact && mode != motion_state::Air;
        if (origin.z > ground + (stood ? StepDown : 0)) {
            contact = false;
            return;
        }
        if (!contact) {
            groundTime = 0;
            // Told while velocity.z still holds the speed of the fall, which is cleared below.
            controller->ReportVerticalRateClamped();
        }
        contact = true;
        origin.z = ground;
        velocity.z = 0;
    }

    Place& place;
    InstanceID id;
    Position before;
    Vector velocity, omega, reported;
    uint32_t mode = motion_state::Ground;
    bool contact = true, isCarried = false;
    // Seconds in contact since he last landed. It starts above the rest that Jump asks for, so a
    // new mover may jump at once.
    float groundTime = 1;
    std::optional<Heading> headingTarget;
    std::optional<float> omegaLimit;
    std::optional<Vector> moveDirection;
    float moveBudget = -1;
    uint32_t effects = 0, jumps = 0;
    ApproachTracker tracker{*this};
    // Declared last, so that all the controller may ask of him exists when it is made, and still
    // exists when it goes.
    std::unique_ptr<MotionController> controller;
};
