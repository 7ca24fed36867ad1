/*
 * Keeps an object's parameters and sliders and moves them through time. SetValue either puts a
 * value in place at once or gives it a rate, which Update follows until the target is met. The
 * dirty flag links them: whatever starts something moving raises it, and Update lowers it and
 * raises it again while anything still moves.
 */
#include "client/anim/MotionParamTable.h"

#include <algorithm>

#include "core/ids/MotionParameters.h"

void SliderState::StartRamp(float from, float to, float seconds) {
    currentIndex = from;
    ramping = true;
    targetIndex = to;
    elapsed = 0;
    fraction = 0;
    rampTime = seconds;
}

void SliderState::Advance(float seconds) {
    elapsed += seconds;
    if (ramping && elapsed > rampTime) {
        ramping = false;
        // The clock starts again at 0 here, so the fraction falls to 0 in the same step in which
        // the target becomes the current index.
        elapsed = 0;
        currentIndex = targetIndex;
        targetIndex = 0;
    }
    // Half a second into a ramp of 2 seconds gives 0.25. A ramp without time counts as 1 rather
    // than being divided by 0.
    fraction = rampTime > 0 ? elapsed / rampTime : ramping ? 1.0f : 0.0f;
}

static constexpr uint32_t FirstOnes[] = {0x4000000A,
                                         motion_parameter::Opacity,
                                         motion_parameter::RedPart,
                                         motion_parameter::GreenPart,
                                         motion_parameter::BluePart,
                                         motion_parameter::AlphaPart};

MotionParamTable::MotionParamTable() {
    for (const uint32_t id : FirstOnes)
        (void)SetValue(0, id, 1, 0);
}

float MotionParamTable::FirstValue(uint32_t id) {
    return std::ranges::find(FirstOnes, id) != std::end(FirstOnes) ? 1.0f : 0.0f;
}

bool MotionParamTable::Tell(uint32_t callbackId) const {
    if (listener) listener->OnMotionParameterSet(callbackId, 0);
    return listener != nullptr;
}

bool MotionParamTable::SetValue(uint32_t callbackId, uint32_t id, float value, float seconds) {
    if (!std::isfinite(value) || !std::isfinite(seconds)) return false;
    if (IsNearZero(value - GetValue(id))) return !callbackId || Tell(callbackId);

    if (seconds != 0) dirty = true;
    if (!values.Contains(id)) values.Insert(id, {.callbackId = callbackId});
    if (callbackId) Tell(callbackId);
    ParamValue& changed = *values.Find(id);  // looked up behind the call, which may have added others
    changed.target = value;
    if (seconds < Tolerance) {
        changed.current = value;
        changed.rate = 0;
    } else {
        // From 1 to 3 in 0.5 seconds gives a rate of 4 a second.
        changed.rate = (value - changed.current) / seconds;
    }
    return true;
}

SliderState& MotionParamTable::GetSliderState(uint32_t id) {
    dirty = true;
    if (!sliders.Contains(id)) sliders.Insert(id, {});
    return *sliders.Find(id);
}

void MotionParamTable::Update(float seconds) {
    if (!std::exchange(dirty, false)) return;
    for (auto& [next, id, value] : values) {
        if (IsNearZero(value.rate)) continue;
        dirty = true;
        value.current += value.rate * seconds;
        // The sign of the rate tells on which side the target lies. A long frame may overshoot it,
        // so the value is set to the target exactly.
        if (value.rate < 0 ? value.current <= value.target : value.current >= value.target) {
            value.current = value.target;
            value.rate = 0;
        }
    }
    for (auto& [next, id, slider] : sliders) {
        slider.Advance(seconds);
        dirty |= slider.ramping;
    }
}
