/*
 * Holds the choices for a new character and leaves the rules about them to CharacterGen, passing
 * its own members as arguments and mostly returning the answer as it came. The part for race and
 * sex only checks and lists data ids.
 */
#include "client/qualities/records/gmCharGenResult.h"

#include <algorithm>

gmCharGenResult::gmCharGenResult(CharacterGen& rules, uint32_t newRace, uint32_t newSex) : race(newRace), sex(newSex) {
    // The selection is fetched first, so that it is in the record when FillDefaults gets it.
    FetchSelection(rules, false);
    rules.FillDefaults(*this);
}

float gmCharGenResult::GetFloat(uint32_t key) const {
    const float* const value = features.Find(key);
    return value ? *value : -1;
}

uint32_t gmCharGenResult::CheckText(CharacterGen& rules) {
    wpstring better;
    const uint32_t result = rules.CheckText(name, better);
    if (result) name = better;
    return result;
}

uint32_t gmCharGenResult::FetchSelection(CharacterGen& rules, bool isCurrent) {
    return isCurrent ? rules.CurrentSelection(selection) : rules.FirstSelection(selection);
}

bool gmCharGenResult::IsSelectionCurrent(CharacterGen& rules) const {
    uint32_t current = 0;
    rules.CurrentSelection(current);
    return current == selection;
}

uint32_t gmCharGenResult::Validate(CharacterGen& rules) const {
    return name.IsEmpty() || selection == 0 ? Incomplete : rules.Validate(*this);
}

uint32_t gmCharGenResult::ComputePosition(CharacterGen& rules, Position& out) const {
    uint32_t key = positionKey;
    // With the key 0, the first listed one is used for this call alone; positionKey stays 0.
    if (key == 0) {
        std::vector<uint32_t> keys;
        rules.ListPositions(race, selectors[0], keys);
        if (!keys.empty()) key = keys[0];
    }
    return rules.GetPosition(key, out);
}

uint32_t gmCharGenResult::QueryAppearance(CharacterGen& rules, uint32_t value, VisualDesc& look) const {
    return value ? rules.QueryAppearance(value, *this, look) : 0;
}

uint32_t gmCharGenResult::QuerySelectorData(CharacterGen& rules) const {
    return rules.QuerySelectorData(race, sex);
}

bool gmCharGenResult::Serialize(PackCursor& cursor) {
    // Members that a failed read does not reach then hold their defaults. The scratch and position
    // members survive, as Uncopied ignores assignment.
    if (cursor.IsUnPacking()) Reset();
    return PackRecord(cursor, *this);
}

bool gmRaceSexInfo::IsComplete() const {
    // An empty table passes, since all_of is true for no entries.
    return dataId1 && dataId2 && dataId3 &&
           std::ranges::all_of(dataIds, [](const auto& entry) { return entry.value != 0; });
}

void gmRaceSexInfo::CollectDependencies(QualifiedDataIDSet& out) const {
    out.Add(dataId1);
    for (const auto& entry : dataIds)
        out.Add(entry.value);
    out.Add(dataId2);
    out.Add(dataId3);
}
