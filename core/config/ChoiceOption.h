#pragma once

// A setting that is one of a list of choices, each with an id and a text. A choice may stand for a value of an
// enumeration; the preferences file then has that value's name, which stays right when ids change.

#include <optional>
#include <utility>
#include <vector>

#include "core/HashTable.h"
#include "core/TextReference.h"
#include "core/config/TypedOption.h"

class ChoiceOption final : public TypedOption<ChoiceOption, uint32_t, OptionType::Choice> {
public:
    ChoiceOption() = default;
    // With the choices that the row names, and with those that only the owner knows.
    using OwnChoices = std::vector<std::pair<uint32_t, TextReference>>;
    explicit ChoiceOption(const OptionRow& row, const OwnChoices& ownChoices = {});

    uint32_t GetChoiceValue() const override { return GetValue(); }
    // False when the id is not listed.
    bool Select(uint32_t id) { return SetValue(id); }
    bool SelectAndDefault(uint32_t id) { return SetValueAndDefault(id); }
    // Unlike those of the other types, the new default is pushed on as well.
    bool SetValueAndDefault(const uint32_t& id) override { return TypedOption::SetValueAndDefault(id) && SetValue(id); }

    // The enumeration that the choices' values belong to; 0 for none.
    void SetEnumMapper(uint32_t group) { enumGroup = group; }
    // An id that is listed already gets the new text.
    void AddChoice(uint32_t id, const TextReference& text, uint32_t enumValue) { choices.Set(id, {text, enumValue}); }
    void AddChoiceText(uint32_t id, const TextReference& text);
    void ClearChoices() { choices.Clear(); }
    // False when the id is not listed, or stands for no value.
    bool GetChoiceInfo(uint32_t id, TextReference& text, uint32_t& enumValue) const;
    bool GetChoiceText(uint32_t id, TextReference& text) const;
    void CopyChoiceTexts(HashTable<uint32_t, TextReference>& out) const;

    bool CopyFrom(const Option& other) override;
    uint32_t Compare(const Option& other) const override;

private:
    struct Choice {
        TextReference text;
        std::optional<uint32_t> enumValue;
    };

    bool Allows(const uint32_t& id) const override { return choices.Contains(id); }
    PString TextOf(const uint32_t& id) const override;
    bool ReadText(const PString& text, uint32_t& id) const override;
    bool IsToldBy(const PString& text) const override;
    uint32_t FindChoiceByEnum(uint32_t enumValue) const;

    uint32_t enumGroup = 0;
    HashTable<uint32_t, Choice> choices{32};
};
