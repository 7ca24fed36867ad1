#pragma once

// 22 numbers by which a thing moves, known by their place: 21 measures and a switch.

#include <array>

#include "core/PackObj.h"

class MotionValues : public PackObj {
public:
    static constexpr uint32_t Measures = 21;

    // From 1 to 21; 0 for any other number.
    float GetValue(uint32_t number) const { return number - 1 < Measures ? measures[number - 1] : 0; }
    uint32_t GetSwitch() const { return lastSwitch; }
    // False when there is no such value.
    [[nodiscard]] bool SetValue(uint32_t number, float value);
    void SetSwitch(uint32_t value) { lastSwitch = value; }

    bool Serialize(PackCursor& cursor) override;

private:
    std::array<float, Measures> measures{0, 0, 50, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 180, 0, 0};
    uint32_t lastSwitch = 1;
};
