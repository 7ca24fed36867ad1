// What the server says of an object: what it is, and what it is at when it appears.

#include <algorithm>
#include <cmath>

#include "client/objects/world/WorldObject.h"

namespace {

// What it does already goes on.
void ApplyMotions(WorldObject& object, const PhysicsDesc& told) {
    // A visual must exist here and in the two functions below, which do not check for it;
    // ApplyPhysicsDesc calls them only when there is one.
    const MotionSequencer* const sequencer = object.GetVisual()->GetSequencer();
    if (!sequencer) return;
    (void)object.SetStyle(0, told.style);
    // The list is taken once, after the style is set, and both loops compare against it. With A
    // and B running and B and C told, A gets a VisualCommand, C is applied as a record, and B is
    // left as it is, even if its other parameters differ, since only the motion number is
    // compared.
    BehaviorList running;
    sequencer->CollectListedRequests(running);
    const auto isIn = [](const BehaviorList& list, uint32_t motion) {
        return std::ranges::find(list, motion, &BehaviorParams::motion) != list.end();
    };
    for (const BehaviorParams& each : running) {
        if (!isIn(told.motions, each.motion)) (void)object.VisualCommand(each.motion);
    }
    for (const BehaviorParams& each : told.motions) {
        if (!isIn(running, each.motion)) (void)object.ApplyEffectRecord(each);
    }
}

// Those that it does not name go back to where they began: an object of which nothing is said is seen.
void ApplyParameters(WorldObject& object, const PhysicsDesc& told) {
    const MotionParamTable* const own = object.GetVisual()->GetParameters();
    if (!own) return;
    // Gathers the object's own parameters and the told ones, so that a parameter that is told but
    // not in the own table is handled too.
    std::vector<uint32_t> ids;
    own->CollectKindOneParameters(ids, [](uint32_t) { return 1u; });
    for (const auto& [parameter, value] : told.parameters)
        ids.push_back(parameter);
    // Unique removes only equal neighbours, so the list must be sorted first; without this, a
    // parameter in both sources would be animated twice.
    std::ranges::sort(ids);
    const auto repeated = std::ranges::unique(ids);
    ids.erase(repeated.begin(), repeated.end());
    for (const uint32_t parameter : ids) {
        const PhysicsDesc::MotionParameter* const found = told.parameters.Find(parameter);
        // A parameter that was not told gets its first value and a rate of 0, which below means a
        // change in 0 seconds.
        const auto [target, rate] =
            found ? *found : PhysicsDesc::MotionParameter{MotionParamTable::FirstValue(parameter), 0};
        const float current = own->GetValue(parameter);
        if (current == target && own->GetRate(parameter) == rate) continue;
        // The rate is a change per second and its sign does not matter: from 2 to 5 at 1.5 takes
        // |(2 - 5) / 1.5| = 2 seconds. A rate near zero would divide by nothing, so it means at
        // once.
        const float seconds = IsNearZero(rate) ? 0 : std::fabs((current - target) / rate);
        (void)object.AnimateParameter(0, parameter, target, seconds);
    }
}

// Unlike motions, effects are not compared: all that play are stopped and the told ones start
// anew, even one that is in both lists. The playing ones are copied out first, so that the loop
// does not walk a list that StopEffect may change.
void ApplyEffects(WorldObject& object, const PhysicsDesc& told) {
    ObjectEffects* const effects = object.GetVisual()->GetEffects();
    if (!effects) return;
    std::vector<ObjectEffects::Applied> playing;
    effects->CopyAppearance(playing);
    for (const ObjectEffects::Applied& each : playing)
        (void)object.StopEffect(each.effect);
    for (const auto& [effect, how] : told.effects)
        (void)object.PlayEffectFrom(effect, how.strength, how.source);
}

// It was sent out before it came into sight, at somebody or at a place.
void ApplyFlight(WorldObject& object, const PhysicsDesc& told) {
    constexpr uint32_t AtObject = 0x400, AtPlace = 0x800;
    // Without either flag the launch state stays untouched. The place is filled in for both kinds;
    // object and velocity are added only for a flight at an object.
    if (!(told.flags & (AtObject | AtPlace))) return;
    MissileTarget goal;
    goal.aim = told.goalPlace;
    goal.isValid = 1;
    if (told.flags & AtObject) {
        goal.object = told.goalObject;
        goal.velocity = told.goalVelocity;
    }
    object.Flight().Controller().SetLaunchState(told.velocity, goal);
}

}  // namespace

void WorldObject::ApplyPhysicsDescFlags(const WorldCreation& nature) {
    constexpr uint32_t Told = object_flag::ReportsContacts | object_flag::Quiet | object_flag::Gravity |
                              object_flag::Flag400 | object_flag::StopOnContact | object_flag::StaysOnGround;
    // Only the bits in Told are taken from the server, cleared ones included; every other bit
    // keeps the client's value.
    objectFlags = (objectFlags & ~Told) | (nature.flags & Told);
    SetUniformScale(nature.scale);
}

void WorldObject::ApplyPhysicsDesc(const PhysicsDesc& told) {
    if (GetMovementController()) SetVelocity(told.velocity);
    SetOmega(told.omega);
    impulse = told.impulse;
    SetMotionScale(told.motionScale);
    SetJumpScale(told.jumpScale);
    // An object that already has a gaze is given the null target as well, so that the old target
    // does not stay in force. Without a gaze, null needs no call.
    if (gaze || told.target != InstanceID::Null) Gaze().Begin(told.target, told.gazePitch, told.gazeHeading);
    if (visual) {
        ApplyMotions(*this, told);
        ApplyParameters(*this, told);
        ApplyEffects(*this, told);
    }
    ApplyFlight(*this, told);
    updateStamps = told.stamps;
}

// --- whom it follows, and who follows it ----------------------------------------------------------------------------

IMover* WorldObject::FindMover(InstanceID other) const {
    // Its own id is never looked up. For an object attached to another, the answer is the root
    // that carries it, and null when that root is not in the world.
    WorldObject* const found = known && other != id ? known->FindWorldObject(other) : nullptr;
    WorldObject* const root = found ? found->GetRoot() : nullptr;
    return root && root->IsInWorld() ? root : nullptr;
}

// Made on first need. Watch and WatchAdd come through here; the methods that stop, remove or
// notify test the pointer instead, since without a tracker they have nothing to do.
ApproachTracker& WorldObject::Watcher() {
    if (!watcher) watcher = std::make_unique<ApproachTracker>(*this);
    return *watcher;
}

void WorldObject::Watch(InstanceID target, float threshold, double lookAhead) {
    Watcher().SetRequest(target, threshold, lookAhead);
}

void WorldObject::StopWatching() {
    if (watcher) watcher->ClearRequest();
}

void WorldObject::WatchAdd(InstanceID follower, float threshold, double lookAhead) {
    Watcher().AddWatcher(follower, threshold, lookAhead);
}

void WorldObject::WatchRemove(InstanceID follower) {
    if (watcher) (void)watcher->RemoveWatcher(follower);
}

void WorldObject::WatchNotify(const ApproachUpdate& update) {
    if (watcher) watcher->OnApproachUpdate(update);
}

// Without an owner the outcome is dropped.
void WorldObject::OnMovementReturn(const MovementReturn& outcome) {
    if (owner) owner->OnMovementReturn(outcome);
}
