#pragma once

// Moves one or two numbers to a goal within a time. When the goal changes on the way, they go on from where they are
// and have half the time left.

#include <algorithm>

#include "core/GameClock.h"

class UISmoothMove {
public:
    struct Place {
        double x = 0, y = 0;
    };
    static constexpr float UsualDuration = 0.25f;  // seconds, where a layout says nothing

    void Start(Place now, Place newGoal, double duration) {
        const double time = GameClock::GameTime();
        from = isRunning ? Place{2 * now.x - newGoal.x, 2 * now.y - newGoal.y} : now;
        startTime = isRunning ? time - duration / 2 : time;
        endTime = startTime + duration;
        goal = newGoal;
        isRunning = true;
    }
    void Stop() { isRunning = false; }
    bool IsRunning() const { return isRunning; }

    // Once a frame while it runs. Answers how much of the time has passed; with 1 it has ended.
    double Step(Place& place) {
        const double time = GameClock::GameTime();
        const double share = time < endTime ? std::clamp((time - startTime) / (endTime - startTime), 0.0, 1.0) : 1;
        isRunning = share < 1;
        place = isRunning ? Place{from.x + (goal.x - from.x) * share, from.y + (goal.y - from.y) * share} : goal;
        return share;
    }

private:
    Place from, goal;
    double startTime = 0, endTime = 0;
    bool isRunning = false;
};
