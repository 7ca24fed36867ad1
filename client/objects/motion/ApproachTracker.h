#pragma once

// Lets an object know where another one goes that it follows, without asking it all the time.
//
// Who follows has a request with one target. The target has a watcher for each of its followers, and tells each of them
// anew when it has come farther from where it said it would be than that follower wants to bear.

#include <optional>

#include "client/objects/motion/IMover.h"
#include "client/objects/motion/MoveToManager.h"
#include "core/FlatTable.h"

// What a target tells its followers of itself.
struct ApproachUpdate {
    InstanceID target = InstanceID::Null;
    float threshold = 0;
    Position place;
    Position aim;  // where it will be
    Vector velocity;
    TargetStatus status = TargetStatus::Reported;
    float radius = 0, height = 0;
};

struct ApproachWatcher {
    InstanceID follower = InstanceID::Null;
    double lookAhead = 0;  // seconds
    float threshold = 0;
    Position told;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, follower, lookAhead, threshold, told); }
};

struct ApproachRequest {
    enum class Status : uint32_t { Running = 0, TimedOut = 6 };

    InstanceID target = InstanceID::Null;
    float threshold = 0;
    double lookAhead = 0;
    Position place, aim;
    Status status = Status::Running;
    double updated = 0;         // game time
    Vector direction{0, 0, 1};  // from here to the aim
};

class ApproachTracker : public PackObj {
public:
    explicit ApproachTracker(IMover& object) : owner(object) {}

    // --- who follows ---
    // Instead of any other. Nobody can be followed who is nobody.
    void SetRequest(InstanceID target, float threshold, double lookAhead);
    void ClearRequest();
    void UpdateRequest(double lookAhead);
    // Null when there is none.
    const ApproachRequest* Request() const { return request ? &*request : nullptr; }
    void OnApproachUpdate(const ApproachUpdate& update);

    // --- who is followed ---
    void AddWatcher(InstanceID follower, float threshold, double lookAhead);
    bool RemoveWatcher(InstanceID follower) { return watchers.Erase(follower); }
    void ForceUpdateAll(TargetStatus status);

    // Once a frame.
    void Update();
    // It leaves the world, or was put somewhere else.
    void Reset();

    // The watchers alone.
    bool Serialize(PackCursor& cursor) override { return watchers.Serialize(cursor); }

private:
    void CheckWatcher(ApproachWatcher& watcher);
    Position PredictPosition(double lookAhead) const;
    void SendUpdate(ApproachWatcher& watcher, const Position& aim, TargetStatus status);

    IMover& owner;
    std::optional<ApproachRequest> request;
    FlatTable<InstanceID, ApproachWatcher> watchers{4};
    double checked = 0;
};
