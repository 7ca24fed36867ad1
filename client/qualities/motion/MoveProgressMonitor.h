#pragma once

// Tells when a move is stuck: when, over the last second, an object came forward at less than a tenth of what it was
// asked for.

#include <deque>

#include "core/GameClock.h"
#include "core/PackObj.h"

class MoveProgressMonitor : public PackObj {
public:
    void Reset();
    // The speed towards the target since the last frame.
    void AddProgress(float value) { progress.push_back({GameClock::GameTime(), value}); }
    // The length of the step that was asked for. False when the move is stuck.
    [[nodiscard]] bool AddDemandAndCheck(float value);

    bool Serialize(PackCursor& cursor) override;

private:
    struct Sample {
        double time = 0;
        float value = 0;

        bool Serialize(PackCursor& cursor) { return PackUInt64(cursor, time) && PackUInt32(cursor, value); }
    };
    using Samples = std::deque<Sample>;

    static void Forget(Samples& samples, double before);
    static float Mean(const Samples& samples);

    Samples progress;
    Samples demands;
    double startTime = GameClock::GameTime();
};
