#pragma once

// What the player chooses, as it is at this moment. Without preferences, the defaults.

#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"

inline const Option* FindChosenOption(const OptionRow& row) {
    const Preferences* const preferences = Preferences::GetInstance();
    return preferences ? preferences->FindOption(row.key) : nullptr;
}
inline bool IsChosen(const OptionRow& row) {
    const Option* const option = FindChosenOption(row);
    return option ? option->GetBoolValue() : std::get<bool>(row.start);
}
inline uint32_t ChoiceOf(const OptionRow& row) {
    const Option* const option = FindChosenOption(row);
    return option ? option->GetChoiceValue() : std::get<OptionChoices>(row.start).start;
}
