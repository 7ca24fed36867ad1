#include "client/objects/StepClock.h"

#include <algorithm>
#include <utility>

void StepClock::RunFixedSteps(double now) {
    constexpr double LongGap = 1;  // what a pause left out is not made up for
    const auto length = static_cast<double>(stepLength);
    if (now - previousStep > LongGap || now < previousStep) {
        previousStep = now;
        nextStep = now + length;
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
