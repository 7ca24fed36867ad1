/*
 * Judges a move by two queues of timed samples, progress made and steps demanded. AddProgress only
 * appends; old samples of both kinds are dropped when a demand comes in, just before the means are
 * compared.
 */
#include "client/qualities/motion/MoveProgressMonitor.h"

#include <numeric>

#include "core/PackFields.h"
#include "core/math/Scalar.h"

void MoveProgressMonitor::Reset() {
    startTime = GameClock::GameTime();
    progress.clear();
    demands.clear();
}

// Samples are appended in order of time, so the first one young enough ends the search.
void MoveProgressMonitor::Forget(Samples& samples, double before) {
    while (!samples.empty() && samples.front().time < before)
        samples.pop_front();
}

// Needs at least one sample, or it divides 0 by 0.
float MoveProgressMonitor::Mean(const Samples& samples) {
    const float sum = std::accumulate(samples.begin(), samples.end(), 0.0f,
                                      [](float total, const Sample& sample) { return total + sample.value; });
    return sum / static_cast<float>(samples.size());
}

bool MoveProgressMonitor::AddDemandAndCheck(float value) {
    // Asking for next to nothing proves nothing, so it is not recorded.
    if (value < Tolerance) return true;
    const double now = GameClock::GameTime();
    Forget(progress, now - 1);
    Forget(demands, now - 1);
    demands.push_back({now, value});
    constexpr size_t Enough = 5;
    // The counts are tested first, which also keeps Mean from empty queues. With demands of 0.5 on
    // average, progress must average 0.05.
    return progress.size() < Enough || demands.size() < Enough || Mean(progress) >= 0.1f * Mean(demands);
}

bool MoveProgressMonitor::Serialize(PackCursor& cursor) {
    return PackFields(cursor, progress, demands, startTime);
}
