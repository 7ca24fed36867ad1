#include "client/objects/StepClock.h"

#include <algorithm>
#include <utility>

// Of a pause only the end is made up for: all of it would take too long, and without any nobody would ever move where
// each frame is that slow.
void StepClock::RunFixedSteps(double now) {
    constexpr double LongGap = 1;
    const auto length = static_cast<double>(stepLength);
    const bool isBeginning = previousStep == 0 || now < previousStep;
    if (isBeginning || now - previousStep > LongGap) {
        previousStep = isBeginning ? now : now - LongGap;
        nextStep = previousStep + length;
    }
    while (nextStep <= now) {
        previousStep = nextStep;
        nextStep += length;
        FixedStep(stepLength);
    }
}

void StepClock::RunVariableStep(double now) {
    constexpr double LongGap = 0.2, InPlaceOfIt = 0.05;
    const double passed = std::max(now - std::exchange(variableStep, now), 0.0);
    VariableStep(static_cast<float>(passed > LongGap ? InPlaceOfIt : passed));
}

float StepClock::GetFraction(double now) const {
    const double length = nextStep - previousStep;
    return length > 0 ? static_cast<float>(std::clamp((now - previousStep) / length, 0.0, 1.0)) : 0;
}
