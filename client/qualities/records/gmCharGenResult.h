#pragma once

// What a player chose for a new character, and what each race and sex has to choose from.

#include <array>

#include "client/qualities/records/CharacterGen.h"
#include "client/qualities/records/RecordMembers.h"
#include "core/FlatTable.h"
#include "core/math/Position.h"

class gmCharGenResult : public PackObj {
public:
    static constexpr uint32_t Incomplete = 203;  // of Validate

    gmCharGenResult() = default;
    // With the defaults that the scripts have for these two.
    gmCharGenResult(CharacterGen& rules, uint32_t newRace, uint32_t newSex);

    wpstring name;
    uint32_t selection = 0;
    uint32_t positionKey = 0;
    uint32_t race = 0, sex = 0;
    std::array<uint32_t, 2> selectors{};  // the scripts' own
    FlatTable<uint32_t, float> features{32};
    Uncopied<uint32_t> scratch;
    Uncopied<Position> position;

    // -1 when there is none.
    float GetFloat(uint32_t key) const;
    void Reset() { *this = gmCharGenResult(); }

    // These ask the scripts, and answer what they do.

    // The scripts may have a better form of the name.
    uint32_t CheckText(CharacterGen& rules);
    uint32_t FetchSelection(CharacterGen& rules, bool isCurrent);
    bool IsSelectionCurrent(CharacterGen& rules) const;
    // Incomplete, without asking, when there is no name or no selection.
    uint32_t Validate(CharacterGen& rules) const;
    // The place of the position key, or of the first one that is allowed.
    uint32_t ComputePosition(CharacterGen& rules, Position& out) const;
    uint32_t ApplyWithValue(CharacterGen& rules, uint32_t value) { return rules.ApplyWithValue(value, *this); }
    // 0, without asking, for the value 0.
    uint32_t QueryAppearance(CharacterGen& rules, uint32_t value, VisualDesc& look) const;
    // The id of the data that race and sex stand for.
    uint32_t QuerySelectorData(CharacterGen& rules) const;

    template <class Each>
    static void Members(Each each) {
        each("name", Always, &gmCharGenResult::name);
        each("selection", Always, &gmCharGenResult::selection);
        each("position_key", Always, &gmCharGenResult::positionKey);
        each("race", Always, &gmCharGenResult::race);
        each("sex", Always, &gmCharGenResult::sex);
        each("selectors", Always, &gmCharGenResult::selectors);
        each("features", Always, &gmCharGenResult::features);
        each("scratch", Never, &gmCharGenResult::scratch);
        each("position", Never, &gmCharGenResult::position);
    }
    // Reading begins with a reset.
    bool Serialize(PackCursor& cursor) override;
};

class gmRaceSexInfo : public PackObj {
public:
    DataID dataId1 = 0;
    DataID dataId2 = 0;
    DataID dataId3 = 0;
    FlatTable<uint32_t, DataID> dataIds{32};

    // Whether nothing is 0.
    bool IsComplete() const;
    void CollectDependencies(QualifiedDataIDSet& out) const;

    template <class Each>
    static void Members(Each each) {
        each("data_id_1", Always, &gmRaceSexInfo::dataId1);
        each("data_id_2", Always, &gmRaceSexInfo::dataId2);
        each("data_id_3", Always, &gmRaceSexInfo::dataId3);
        each("data_ids", Always, &gmRaceSexInfo::dataIds);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};
