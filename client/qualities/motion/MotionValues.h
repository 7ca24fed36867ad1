#pragma once

// 22 numbers by which a thing moves, known by their place: 21 measures and a switch.
//
// Speeds are metres a second and turns degrees a second, for a figure of ordinary size; accelerations are those a
// second. What is braked goes the other way, or wants to stand. With the switch off, a thing flies or swims: it keeps
// its height, and gravity does not pull it.

#include <array>

#include "core/PackObj.h"

class MotionValues : public PackObj {
public:
    static constexpr uint32_t Measures = 21;
    enum Number : uint32_t {
        Lift = 1,     // upwards, at all times: what water does, or gravity
        Damping = 2,  // the share of its speed that is lost in a second
        SpeedAhead = 5,
        SpeedBack = 6,
        SpeedAside = 7,
        SpeedUp = 8,  // and down
        TurnStanding = 9,
        TurnRunning = 10,
        AccelerationAhead = 11,
        AccelerationBack = 12,
        AccelerationAside = 13,
        AccelerationTurn = 14,
        AccelerationUp = 15,
        BrakingAhead = 16,
        BrakingBack = 17,
        BrakingAside = 18,
        BrakingTurn = 19,
        JumpSpeed = 20,
        HoverHeight = 21,  // above the ground
    };

    // From 1 to 21; 0 for any other number.
    float GetValue(uint32_t number) const { return number - 1 < Measures ? measures[number - 1] : 0; }
    // By gravity, and held on the ground.
    uint32_t IsPulled() const { return isPulled; }
    // False when there is no such value.
    [[nodiscard]] bool SetValue(uint32_t number, float value);
    void SetPulled(uint32_t on) { isPulled = on; }

    bool Serialize(PackCursor& cursor) override;

private:
    std::array<float, Measures> measures{0, 0, 50, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 180, 0, 0};
    uint32_t isPulled = 1;
};
