#pragma once

// A setting that is any text: a file's name, say.

#include "core/config/TypedOption.h"

class StringOption final : public TypedOption<StringOption, PString, OptionType::String> {
public:
    StringOption() = default;
    explicit StringOption(const OptionRow& row) {
        TypedOption::SetValueAndDefault(StartOf<const char*>(row));
        SetRow(row);
    }

private:
    PString TextOf(const PString& value) const override { return value; }
    bool ReadText(const PString& text, PString& value) const override { return value = text, true; }
};
