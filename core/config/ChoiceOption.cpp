#include "core/config/ChoiceOption.h"

#include <algorithm>

#include "core/Services.h"
#include "core/StringHash.h"
#include "core/document/WholeNumber.h"
#include "core/ids/Enumerations.h"

namespace {

constexpr struct {
    OptionWord word;
    uint32_t text;
} WordTexts[] = {
    {OptionWord::Disabled, StringHash("ID_Graphics_Value_Disabled")},
    {OptionWord::VeryLow, StringHash("ID_Graphics_Value_VeryLow")},
    {OptionWord::Low, StringHash("ID_Graphics_Value_Low")},
    {OptionWord::Medium, StringHash("ID_Graphics_Value_Medium")},
    {OptionWord::High, StringHash("ID_Graphics_Value_High")},
    {OptionWord::VeryHigh, StringHash("ID_Graphics_Value_VeryHigh")},
    {OptionWord::Simple, StringHash("ID_Graphics_Value_Simple")},
    {OptionWord::Volumetric, StringHash("ID_Graphics_Value_Volumetric")},
    {OptionWord::SelfShadowing, StringHash("ID_Graphics_Value_SelfShadowing")},
    {OptionWord::Software, StringHash("ID_Sound_Software")},
    {OptionWord::Hardware, StringHash("ID_Sound_Hardware")},
    {OptionWord::EAX, StringHash("ID_Sound_EAX")},
    {OptionWord::Never, StringHash("ID_Avatar_Value_Never")},
    {OptionWord::DuringCombat, StringHash("ID_Avatar_Value_DuringCombat")},
    {OptionWord::Always, StringHash("ID_Avatar_Value_Always")},
};

uint32_t TextOfWord(OptionWord word) {
    const auto* const found = std::ranges::find(WordTexts, word, [](const auto& each) { return each.word; });
    platform::Require(found != std::end(WordTexts), "a choice of an option has a text");
    return found->text;
}

}  // namespace

ChoiceOption::ChoiceOption(const OptionRow& row, const OwnChoices& ownChoices) {
    const auto& [start, words] = StartOf<OptionChoices>(row);
    SetEnumMapper(enumeration::OptionWords);
    uint32_t place = 0;
    for (const OptionWord word : words) {
        if (word == OptionWord{}) break;
        AddChoice(place++, {TextTable, TextOfWord(word), {}}, static_cast<uint32_t>(word));
    }
    for (const auto& [id, text] : ownChoices)
        AddChoiceText(id, text);
    platform::Require(SelectAndDefault(start), "the default of an option is one of its choices");
    SetRow(row);
}

void ChoiceOption::AddChoiceText(uint32_t id, const TextReference& text) {
    if (Choice* choice = choices.Find(id)) {
        choice->text = text;
    } else {
        choices.Insert(id, {text, {}});
    }
}

bool ChoiceOption::GetChoiceInfo(uint32_t id, TextReference& text, uint32_t& enumValue) const {
    const Choice* choice = choices.Find(id);
    if (!choice || !choice->enumValue) return false;
    text = choice->text;
    enumValue = *choice->enumValue;
    return true;
}

bool ChoiceOption::GetChoiceText(uint32_t id, TextReference& text) const {
    const Choice* choice = choices.Find(id);
    if (choice) text = choice->text;
    return choice != nullptr;
}

void ChoiceOption::CopyChoiceTexts(HashTable<uint32_t, TextReference>& out) const {
    out.Clear();
    for (const auto& choice : choices)
        out.Insert(choice.key, choice.value.text);
}

bool ChoiceOption::CopyFrom(const Option& other) {
    if (!TypedOption::CopyFrom(other)) return false;
    enumGroup = Same(other).enumGroup;
    choices.Assign(Same(other).choices);
    return true;
}

uint32_t ChoiceOption::Compare(const Option& other) const {
    const uint32_t differences = TypedOption::Compare(other);
    return differences + (other.GetTypeId() == GetTypeId() && enumGroup != Same(other).enumGroup);
}

PString ChoiceOption::TextOf(const uint32_t& id) const {
    const Choice* choice = choices.Find(id);
    PString text;
    const bool hasName = enumGroup && choice && choice->enumValue &&
                         Services::Get().EnumValueToName(enumGroup, *choice->enumValue, text);
    if (!hasName) text.Format("%d", id);
    return text;
}

bool ChoiceOption::ReadText(const PString& text, uint32_t& id) const {
    int32_t number;
    if (ReadWholeNumber(text, number)) {
        id = static_cast<uint32_t>(number);
        return true;
    }
    uint32_t enumValue;
    if (!enumGroup || !Services::Get().EnumNameToValue(enumGroup, text, enumValue)) return false;
    id = FindChoiceByEnum(enumValue);
    return true;
}

bool ChoiceOption::IsToldBy(const PString& text) const {
    int32_t id;
    if (ReadWholeNumber(text, id)) return static_cast<uint32_t>(id) == GetValue();
    return GetValueText().EqualsCase(text, false);
}

// The first in the table's order; the default when no choice stands for the value.
uint32_t ChoiceOption::FindChoiceByEnum(uint32_t enumValue) const {
    for (const auto& choice : choices) {
        if (choice.value.enumValue == enumValue) return choice.key;
    }
    return GetDefault();
}
