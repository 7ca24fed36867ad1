#pragma once

// The rules of new characters as the scripts have them, in their CharacterGenSystem.

#include <optional>

#include "client/qualities/records/CharacterGen.h"

class OrnInterpreter;

class ScriptCharacterGen final : public CharacterGen {
public:
    // Of the client's scripts, which begin anew after a download.
    ScriptCharacterGen() = default;
    // Without a machine it answers as if there were no such system.
    explicit ScriptCharacterGen(OrnInterpreter* ofMachine) : fixedMachine(ofMachine) {}

    uint32_t CurrentSelection(uint32_t& selection) override;
    uint32_t FirstSelection(uint32_t& selection) override;
    bool GetLooks(FlatTable<uint32_t, gmRaceSexInfo>& looks) override;
    bool GetRaces(FlatTable<uint32_t, std::vector<uint32_t>>& sexes) override;
    uint32_t QueryText(uint32_t race, uint32_t sex, uint32_t feature, StringInfo& text) override;
    uint32_t QueryWithList(uint32_t race, uint32_t sex, uint32_t feature, std::vector<float>& values) override;
    uint32_t ListPositions(uint32_t firstSelector, uint32_t thirdSelector, std::vector<uint32_t>& keys) override;
    uint32_t GetPosition(uint32_t key, Position& position) override;
    uint32_t QuerySelectorData(uint32_t firstSelector, uint32_t secondSelector) override;
    uint32_t Validate(const gmCharGenResult& choices) override;
    uint32_t FillDefaults(gmCharGenResult& choices) override;
    uint32_t ApplyWithValue(uint32_t value, gmCharGenResult& choices) override;
    uint32_t QueryAppearance(uint32_t value, const gmCharGenResult& choices, VisualDesc& look) override;
    uint32_t CheckText(const wpstring& text, wpstring& better) override;

private:
    OrnInterpreter* Machine() const;

    const std::optional<OrnInterpreter*> fixedMachine;
};
