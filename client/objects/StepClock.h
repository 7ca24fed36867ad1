#pragma once

// Divides time into steps of one length, however many frames there are, and tells how far it has gone on since the last
// one. Some things need no such steps; they go on once a frame.

class StepClock {
public:
    // In seconds.
    explicit StepClock(float length) : stepLength(length) {}

    // Once a frame each.
    void RunFixedSteps(double now);
    void RunVariableStep(double now);
    // From the last step, 0, to the next, 1.
    float GetFraction(double now) const;

protected:
    ~StepClock() = default;

    virtual void FixedStep(float seconds) = 0;
    virtual void VariableStep(float /*seconds*/) {}

private:
    const float stepLength;
    double previousStep = 0, nextStep = 0;
    double variableStep = 0;
};
