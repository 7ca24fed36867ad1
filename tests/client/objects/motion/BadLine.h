#pragma once

// How others hear of somebody who moves: he reports as the client does, and the line delays, loses and doubles his
// reports.

#include <map>

#include "core/GameClock.h"
#include "core/Random.h"
#include "tests/client/objects/motion/PlainMover.h"

class BadLine {
public:
    struct Faults {
        float delay = 0.05f, jitter = 0;  // seconds
        int32_t lost = 0, doubled = 0;    // of a hundred; what is lost is sent again
        bool keepsOrder = true;           // as the game's connection does
    };

    BadLine(PlainMover& speaker, PlainMover& listener, const Faults& faults)
        : from(speaker), to(listener), line(faults) {}

    void SetFaults(const Faults& faults) { line = faults; }
    uint32_t Sent() const { return sent; }

    // Once a frame, before they move.
    void Update() {
        const double now = GameClock::GameTime();
        const Vector& input = from.Motion().GetMotionInput();
        const bool hasJumped = from.JumpCount() != jumps;
        const bool isDue = now - lastTime > Pause && !from.GetPosition().IsEqual(lastPlace);
        if (hasJumped || !input.IsEqual(lastInput) || isDue) Send(now, input, hasJumped);
        while (!pending.empty() && pending.begin()->first <= now) {
            Deliver(pending.begin()->second);
            pending.erase(pending.begin());
        }
    }

private:
    static constexpr double Pause = 0.2;
    struct Message {
        uint32_t stamp;
        IMotionController::Report report;
        bool hasJumped;
        Vector velocity;
    };

    void Send(double now, const Vector& input, bool hasJumped) {
        lastTime = now;
        lastInput = input;
        lastPlace = from.GetPosition();
        jumps = from.JumpCount();
        const Message message{++sent, {now, lastPlace, input, !input.IsNearZero()}, hasJumped, from.GetVelocity()};
        for (int copies = RandomPercent() <= line.doubled ? 2 : 1; copies > 0; copies--) {
            const bool isLost = RandomPercent() <= line.lost;
            const float delay = line.delay + RandomFloat(0, line.jitter) + (isLost ? line.jitter + Again : 0);
            double arrives = now + static_cast<double>(delay);
            if (line.keepsOrder && !pending.empty()) arrives = std::max(arrives, pending.rbegin()->first);
            pending.emplace(arrives, message);
        }
    }
    // As an object does with what the server tells of its place: only what is newer counts.
    void Deliver(const Message& message) {
        if (message.stamp <= heard) return;
        heard = message.stamp;
        to.Motion().SetLeashAnchor(message.report.place);
        if (message.hasJumped) {
            to.Motion().AddInterpolationMarker(message.report, message.velocity, IMotionController::Event::Jump);
        } else {
            to.Motion().AddInterpolationNode(message.report);
        }
    }

    static constexpr float Again = 0.3f;

    PlainMover& from;
    PlainMover& to;
    Faults line;
    std::multimap<double, Message> pending;
    uint32_t sent = 0, heard = 0, jumps = 0;
    double lastTime = 0;
    Vector lastInput;
    Position lastPlace;
};
