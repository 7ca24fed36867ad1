/*
 * Declares the player's options for blood and footstep particles, and answers whether an effect is
 * to be seen. Declare needs the string table info, whose defaults also limit which choices are
 * offered. The questions look the option up in the preferences each time, so a change counts at
 * once, and fall back on a fixed answer when it is not there.
 */
#include "client/render/effects/EffectOptions.h"

#include "client/data/text/StringTableInfo.h"
#include "core/StringHash.h"
#include "core/config/BoolOption.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/ids/Enumerations.h"

namespace {

struct Choice {
    uint32_t value;
    uint32_t text;
};
constexpr Choice Amounts[] = {{1, StringHash("ID_Graphics_Value_Fun")},
                              {2, StringHash("ID_Graphics_Value_None")},
                              {3, StringHash("ID_Graphics_Value_Low")},
                              {4, StringHash("ID_Graphics_Value_Normal")}};
constexpr Choice Hues[] = {{1, StringHash("ID_FX_Hue_Value_Green")}, {2, StringHash("ID_FX_Hue_Value_Red")}};

// The first `always` choices are there in any case, and those up to the most that is allowed, which is the default.
void DeclareChoices(const OptionRow& row, uint32_t names, std::span<const Choice> choices, uint32_t always,
                    uint32_t most) {
    ChoiceOption option;
    option.SetEnumMapper(names);
    for (const auto& [value, text] : choices) {
        // With `always` 2 and `most` 3, the values 1 to 3 are offered and 4 is not.
        if (value <= std::max(always, most)) option.AddChoice(value, {Option::TextTable, text, {}}, value);
    }
    // A default that is not among the offered choices gives way to the first one.
    if (!option.SelectAndDefault(most)) option.SelectAndDefault(choices[0].value);
    option.SetRow(row);
}

}  // namespace

bool effect_options::Declare() {
    const StringTableInfo* const texts = CurrentStringTableInfo();
    if (!texts) return false;
    DeclareChoices(OptionNamed("GoreAmount"), enumeration::GoreAmounts, Amounts, 2, texts->GetDefaultGoreAmount());
    DeclareChoices(OptionNamed("GoreHue"), enumeration::GoreHues, Hues, 1, texts->GetDefaultGoreHue());
    BoolOption{OptionNamed("FootStepParticles")};
    return true;
}

static const Option* FindOption(const OptionRow& row) {
    const Preferences* const preferences = Preferences::GetInstance();
    return preferences ? preferences->FindOption(row.key) : nullptr;
}

bool IsEffectWanted(const OptionRow& row) {
    const Option* const option = FindOption(row);
    // The row must hold a bool as its start value, or std::get fails.
    return option ? option->GetBoolValue() : std::get<bool>(row.start);
}

// Fun stands apart from the scale: it shows only effects that ask for exactly 1, and those are
// shown at no other amount. Otherwise an effect from 3 on is seen at 3 and 4, one from 4 on only
// at 4, and None shows neither.
bool IsGoreWanted(uint32_t leastAmount, uint32_t hue) {
    enum Amount : uint32_t { Fun = 1, None = 2 };
    const auto chosen = [](const OptionRow& row, uint32_t otherwise) {
        const Option* const option = FindOption(row);
        return option ? option->GetChoiceValue() : otherwise;
    };
    if (leastAmount == 0) return true;
    // Without the option the amount is None, so blood stays hidden, while a missing hue option
    // below agrees with whatever hue was asked for.
    const uint32_t amount = chosen(OptionNamed("GoreAmount"), None);
    const bool isEnough = amount == Fun ? leastAmount == Fun : leastAmount > None && leastAmount <= amount;
    return isEnough && (hue == 0 || hue == chosen(OptionNamed("GoreHue"), hue));
}
