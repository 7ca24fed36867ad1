#pragma once

// A setting that is on or off.

#include "core/config/TypedOption.h"

class BoolOption final : public TypedOption<BoolOption, bool, OptionType::Bool> {
public:
    BoolOption() = default;
    explicit BoolOption(const OptionRow& row) {
        TypedOption::SetValueAndDefault(StartOf<bool>(row));
        SetRow(row);
    }

    bool GetBoolValue() const override { return GetValue(); }

private:
    PString TextOf(const bool& value) const override { return value ? "1" : "0"; }
    bool ReadText(const PString& text, bool& value) const override {
        value = text == "1";
        return value || text == "0";
    }
};
