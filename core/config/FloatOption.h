#pragma once

// A setting between two ends. The range is for those who show it: values outside are kept as they are.

#include "core/config/TypedOption.h"
#include "core/document/WholeNumber.h"

class FloatOption final : public TypedOption<FloatOption, float, OptionType::Float> {
public:
    FloatOption() : TypedOption(0.5f) {}
    explicit FloatOption(const OptionRow& row) {
        const auto [start, least, most] = StartOf<OptionRange>(row);
        TypedOption::SetValueAndDefault(start);
        SetRange(least, most);
        SetRow(row);
    }

    float GetFloatValue() const override { return GetValue(); }
    bool SetRange(float newMinimum, float newMaximum) {
        if (newMinimum > newMaximum) return false;
        minimum = newMinimum;
        maximum = newMaximum;
        return true;
    }
    void GetRange(float& outMinimum, float& outMaximum) const { outMinimum = minimum, outMaximum = maximum; }

    bool CopyFrom(const Option& other) override {
        if (!TypedOption::CopyFrom(other)) return false;
        minimum = Same(other).minimum;
        maximum = Same(other).maximum;
        return true;
    }
    uint32_t Compare(const Option& other) const override {
        const uint32_t differences = TypedOption::Compare(other);
        if (other.GetTypeId() != GetTypeId()) return differences;
        return differences + (minimum != Same(other).minimum) + (maximum != Same(other).maximum);
    }

private:
    PString TextOf(const float& value) const override {
        PString text;
        text.Format("%f", value);
        return text;
    }
    bool ReadText(const PString& text, float& value) const override { return ReadWholeNumber(text, value); }

    float minimum = 0;
    float maximum = 1;
};
