#pragma once

// A figure with parameters of its own for its animations to read.

#include "client/anim/MotionParamTable.h"

class AnimatedFigure : public AnimatedObject {
public:
    float GetMotionParameter(uint32_t id) const override { return parameters.GetValue(id); }
    bool SetMotionParameter(uint32_t callbackId, uint32_t id, float value, float seconds) override {
        return parameters.SetValue(callbackId, id, value, seconds);
    }
    SliderState* GetSliderState(uint32_t id) override { return &parameters.GetSliderState(id); }

    MotionParamTable parameters;
};
