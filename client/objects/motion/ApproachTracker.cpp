/*
 * Keeps both sides of following: the request its owner has made, and the watchers that others have
 * placed with it. Setting or changing a request goes on to the target's WatchAdd, ending one to
 * its WatchRemove. In the other direction SendUpdate hands news to a follower's WatchNotify, and
 * OnApproachUpdate takes such news in and passes it to the movement controller. Update drives the
 * checks by the game clock.
 */
#include "client/objects/motion/ApproachTracker.h"

#include "core/GameClock.h"

// --- who follows ----------------------------------------------------------------------------------------------------

void ApproachTracker::SetRequest(InstanceID target, float threshold, double lookAhead) {
    ClearRequest();
    if (target == InstanceID::Null) return;
    // The request must stand before the target hears of it: AddWatcher answers a new follower at
    // once, and OnApproachUpdate drops news that fits no request.
    request.emplace();
    request->target = target;
    request->threshold = threshold;
    request->lookAhead = lookAhead;
    // Patience counts from here, so a target that never answers times out too.
    request->updated = GameClock::GameTime();
    if (IMover* const found = owner.FindMover(target)) found->WatchAdd(owner.GetID(), threshold, lookAhead);
}

void ApproachTracker::ClearRequest() {
    if (!request) return;
    // Copied, since the reset destroys the request that holds it.
    const InstanceID target = request->target;
    request.reset();
    if (IMover* const found = owner.FindMover(target)) found->WatchRemove(owner.GetID());
}

void ApproachTracker::UpdateRequest(double lookAhead) {
    if (!request) return;
    request->lookAhead = lookAhead;
    if (IMover* const found = owner.FindMover(request->target))
        found->WatchAdd(owner.GetID(), request->threshold, lookAhead);
}

void ApproachTracker::OnApproachUpdate(const ApproachUpdate& update) {
    if (!request || update.target != request->target) return;
    request->threshold = update.threshold;
    request->place = update.place;
    request->aim = update.aim;
    // Late news brings a request that had timed out back to life.
    request->status = ApproachRequest::Status::Running;
    request->updated = GameClock::GameTime();
    const Vector way = owner.GetPosition().GetOffset(update.aim);
    // So near to the aim there is no direction to speak of; up stands in for it.
    request->direction = way.Length() < Tolerance ? Vector{0, 0, 1} : way.Normalized();
    if (IMotionController* const controller = owner.GetMovementController())
        controller->ApplyMoveToResult(update.place, update.radius, update.height, update.status);
}

// --- who is followed ------------------------------------------------------------------------------------------------

void ApproachTracker::AddWatcher(InstanceID follower, float threshold, double lookAhead) {
    // For a known follower just the terms change. What he was last told stays, and the next check
    // measures from it.
    if (ApproachWatcher* const known = watchers.Find(follower)) {
        known->threshold = threshold;
        known->lookAhead = lookAhead;
        return;
    }
    watchers.Insert(follower, {follower, lookAhead, threshold, {}});
    // The new watcher has been told nothing yet; this fills that in, so the first check has a real
    // place to measure from.
    SendUpdate(*watchers.Find(follower), owner.GetPosition(), TargetStatus::Reported);
}

Position ApproachTracker::PredictPosition(double lookAhead) const {
    Position place = owner.GetPosition();
    place.frame.origin += owner.GetVelocity() * static_cast<float>(lookAhead);
    return place;
}

void ApproachTracker::SendUpdate(ApproachWatcher& watcher, const Position& aim, TargetStatus status) {
    watcher.told = aim;
    IMover* const follower = owner.FindMover(watcher.follower);
    if (!follower) return;
    follower->WatchNotify({owner.GetID(), watcher.threshold, owner.GetPosition(), aim, owner.GetVelocity(), status,
                           owner.GetRadius(), owner.GetHeight()});
}

void ApproachTracker::ForceUpdateAll(TargetStatus status) {
    for (auto& [follower, watcher] : watchers)
        SendUpdate(watcher, owner.GetPosition(), status);
}

void ApproachTracker::Update() {
    constexpr double Pause = 0.5, Patience = 10;
    const double now = GameClock::GameTime();
    if (now - checked < Pause) return;
    checked = now;
    // Last heard of at 100, it times out at the first check after 110.
    if (request && request->status == ApproachRequest::Status::Running && now - request->updated > Patience)
        request->status = ApproachRequest::Status::TimedOut;
    for (auto& [follower, watcher] : watchers)
        CheckWatcher(watcher);
}

void ApproachTracker::CheckWatcher(ApproachWatcher& watcher) {
    const Position aim = PredictPosition(watcher.lookAhead);
    // Told 11.5 with a threshold of 1, a follower hears again when the target stops at 10: the
    // prediction is then 10, which is 1.5 off.
    if (aim.Distance(watcher.told) > watcher.threshold) SendUpdate(watcher, aim, TargetStatus::Reported);
}

void ApproachTracker::Reset() {
    ClearRequest();
    ForceUpdateAll(TargetStatus::Gone);
}
