#include "client/render/GraphicsOptions.h"

#include <algorithm>

#include "core/config/BoolOption.h"
#include "core/config/ChoiceOption.h"
#include "core/config/FloatOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"

namespace {

constexpr const OptionRow& Overall = OptionNamed("OverallGraphicsQuality");

struct PresetRow {
    const OptionRow& option;
    float values[graphics_options::Presets];  // choices by their places
    bool isCompared = true;
};
constexpr PresetRow PresetTable[] = {
    {OptionNamed("TextureDetail"), {2, 2, 3, 3, 4}},
    {OptionNamed("MaterialDetail"), {0, 0, 1, 2, 2}},
    {OptionNamed("ModelDetail"), {0, 0, 1, 2, 2}},
    {OptionNamed("WaterReflections"), {0, 0, 1, 2, 2}},
    {OptionNamed("LightCoronas"), {0, 0, 0, 1, 1}},
    {OptionNamed("DynamicObjectShadows"), {0, 0, 0, 2, 2}},
    {OptionNamed("LandscapeDrawDistance"), {0, 1, 2, 3, 4}},
    {OptionNamed("LandscapeFrillDistance"), {0, 0, 0, 1, 2}},
    {OptionNamed("LandscapeStaticObjectShadows"), {0, 0, 0, 1, 1}},
    {OptionNamed("LandscapeCloudShadows"), {0, 0, 0, 0, 1}},
    {OptionNamed("LandscapeShoreEffects"), {0, 0, 1, 2, 2}},
    {OptionNamed("TrilinearFiltering"), {0, 0, 1, 1, 1}},
    {OptionNamed("AnisotropicFiltering"), {0, 0, 0, 0, 0}},
    {OptionNamed("VolumetricFogEffects"), {0, 0, 0, 1, 1}},
    {OptionNamed("LightSourceEffects"), {0, 1, 1, 1, 1}},
    {OptionNamed("DecalEffects"), {0, 1, 1, 1, 1}},
    {OptionNamed("StreakEffects"), {0, 1, 1, 1, 1}},
    {OptionNamed("SceneryDrawDistance"), {0, 1, 1, 2, 2}},
    {OptionNamed("AdaptiveDegrade"), {1, 1, 1, 0, 0}},
    {OptionNamed("AdaptiveDegradeBias"), {0.5f, 0, -0.5f, 0, 0}, false},
};

constexpr auto Group = static_cast<uint32_t>(OptionGroup::Graphics);

template <class OptionClass, class Value>
void SetOption(Option& option, Value value) {
    auto& typed = static_cast<OptionClass&>(option);
    typed.SetValue(value);
    typed.SetValueAndDefault(value);
}

void SetOption(Option& option, float value) {
    switch (option.GetTypeId()) {
        case OptionType::Choice: return SetOption<ChoiceOption>(option, static_cast<uint32_t>(value));
        case OptionType::Bool: return SetOption<BoolOption>(option, value != 0);
        case OptionType::Float: return SetOption<FloatOption>(option, value);
        case OptionType::String: return;
    }
}

float ValueOf(const Option& option) {
    switch (option.GetTypeId()) {
        case OptionType::Choice: return static_cast<float>(option.GetChoiceValue());
        case OptionType::Bool: return option.GetBoolValue();
        default: return option.GetFloatValue();
    }
}

}  // namespace

void graphics_options::Register() {
    Preferences* const preferences = Preferences::GetInstance();
    if (!preferences) return;
    for (const OptionRow& row : option_table::Rows) {
        const bool isOurs = (row.group == OptionGroup::Graphics || row.group == OptionGroup::Avatar) && row.text.name;
        if (!isOurs || preferences->FindOption(row.key)) continue;
        if (std::holds_alternative<bool>(row.start)) BoolOption{row};
        if (std::holds_alternative<OptionRange>(row.start)) FloatOption{row};
        if (std::holds_alternative<OptionChoices>(row.start)) ChoiceOption{row};
    }
    const uint32_t preset = PreferencesFile::GetInstance() ? PreferencesFile::GetInstance()->ReadUInt(Overall) : 0;
    if (preset >= 1 && preset <= Presets) ApplyPreset(preset);
}

void graphics_options::ApplyPreset(uint32_t preset) {
    Preferences* const preferences = Preferences::GetInstance();
    if (!preferences) return;
    if (preset >= 1 && preset <= Presets) {
        for (const PresetRow& row : PresetTable) {
            if (Option* option = preferences->FindOption(row.option.key)) SetOption(*option, row.values[preset - 1]);
        }
    }
    preferences->CommitGroup(Group);  // by the next preset, all that differs from this one counts as changed
}

uint32_t graphics_options::FindPreset() {
    const Preferences* const preferences = Preferences::GetInstance();
    if (!preferences) return 0;
    for (uint32_t preset = 1; preset <= Presets; preset++) {
        const auto isMet = [&](const PresetRow& row) {
            const Option* const option = preferences->FindOption(row.option.key);
            return !row.isCompared || (option && ValueOf(*option) == row.values[preset - 1]);
        };
        if (std::ranges::all_of(PresetTable, isMet)) return preset;
    }
    return 0;
}

bool graphics_options::StorePreset() {
    PreferencesFile* const file = PreferencesFile::GetInstance();
    return Preferences::GetInstance() && file && file->SaveUInt(Overall, FindPreset());
}
