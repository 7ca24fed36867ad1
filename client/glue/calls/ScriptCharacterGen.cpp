/*
 * Answers questions about new characters by passing each one on to a script object of class 0x96.
 * The rows at the top join a function's id to its signature; each method fetches the machine from
 * Machine(), gives it to its row together with its own arguments, and returns the script's answer
 * unchanged. No answer is kept between calls, so a caller may ask in whatever order the scripts
 * themselves allow.
 */
#include "client/glue/calls/ScriptCharacterGen.h"

#include "client/glue/calls/SystemCalls.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "client/script/ScriptHost.h"

namespace {

using Word = uint32_t;
using Words = std::vector<uint32_t>;

// The upper half of an id chooses the class: 0x00960001 >> 16 is 0x96, or 150, the index by which
// SystemCall looks for the object. A row with another upper half would ask another system.
constexpr SystemCall<Word(Word& selection)> CurrentSelectionCall{0x00960001};
constexpr SystemCall<Word(Word& selection)> FirstSelectionCall{0x00960002};
// Functions 5 and 6 of the same class are rows in SystemCalls.h.
constexpr SystemCall<Word(Word race, Word sex, Word feature, StringInfo& text)> QueryTextCall{0x00960007};
constexpr SystemCall<Word(Word race, Word sex, Word feature, std::vector<float>& values)> QueryWithListCall{0x00960008};
constexpr SystemCall<Word(Word first, Word third, Words& keys)> ListPositionsCall{0x00960009};
constexpr SystemCall<Word(Word key, Position& position)> GetPositionCall{0x0096000A};
constexpr SystemCall<Word(Word first, Word second)> QuerySelectorDataCall{0x0096000B};
constexpr SystemCall<Word(const gmCharGenResult& choices)> ValidateCall{0x0096000C};
constexpr SystemCall<Word(gmCharGenResult& choices)> FillDefaultsCall{0x0096000E};
constexpr SystemCall<Word(Word value, gmCharGenResult& choices)> ApplyWithValueCall{0x0096000F};
constexpr SystemCall<Word(Word value, const gmCharGenResult& choices, VisualDesc& look)> QueryAppearanceCall{
    0x00960010};
constexpr SystemCall<Word(const wpstring& text, wpstring& better)> CheckTextCall{0x00960011};

}  // namespace

// Tests whether a machine was given, not whether it is null: a null one given to the constructor
// stays null and does not fall back to the host's. The host is asked at each call, because its
// machine may be replaced.
OrnInterpreter* ScriptCharacterGen::Machine() const {
    return fixedMachine ? *fixedMachine : ScriptHost::Machine();
}

// An answer of 0 may come from the script or mean that there was no system to ask; the caller
// cannot tell these apart here.
Word ScriptCharacterGen::CurrentSelection(Word& selection) {
    return CurrentSelectionCall(Machine(), selection);
}
Word ScriptCharacterGen::FirstSelection(Word& selection) {
    return FirstSelectionCall(Machine(), selection);
}
bool ScriptCharacterGen::GetLooks(FlatTable<Word, gmRaceSexInfo>& looks) {
    return system_call::GetLooks(Machine(), looks);
}
bool ScriptCharacterGen::GetRaces(FlatTable<Word, Words>& sexes) {
    return system_call::GetRaces(Machine(), sexes);
}
Word ScriptCharacterGen::QueryText(Word race, Word sex, Word feature, StringInfo& text) {
    return QueryTextCall(Machine(), race, sex, feature, text);
}
Word ScriptCharacterGen::QueryWithList(Word race, Word sex, Word feature, std::vector<float>& values) {
    return QueryWithListCall(Machine(), race, sex, feature, values);
}
Word ScriptCharacterGen::ListPositions(Word first, Word third, Words& keys) {
    return ListPositionsCall(Machine(), first, third, keys);
}
Word ScriptCharacterGen::GetPosition(Word key, Position& position) {
    return GetPositionCall(Machine(), key, position);
}
Word ScriptCharacterGen::QuerySelectorData(Word first, Word second) {
    return QuerySelectorDataCall(Machine(), first, second);
}
Word ScriptCharacterGen::Validate(const gmCharGenResult& choices) {
    return ValidateCall(Machine(), choices);
}
Word ScriptCharacterGen::FillDefaults(gmCharGenResult& choices) {
    return FillDefaultsCall(Machine(), choices);
}
Word ScriptCharacterGen::ApplyWithValue(Word value, gmCharGenResult& choices) {
    return ApplyWithValueCall(Machine(), value, choices);
}
Word ScriptCharacterGen::QueryAppearance(Word value, const gmCharGenResult& choices, VisualDesc& look) {
    return QueryAppearanceCall(Machine(), value, choices, look);
}
Word ScriptCharacterGen::CheckText(const wpstring& text, wpstring& better) {
    return CheckTextCall(Machine(), text, better);
}
