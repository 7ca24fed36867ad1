// New characters: what a player chose, and what races have to choose from. Some answers the rules of new characters
// give, which are scripts, too.

#include "client/glue/calls/ScriptCharacterGen.h"
#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/gmCharGenResult.h"

namespace {

using namespace record_native;
using Choices = gmCharGenResult;

// Asks the rules something about the choices.
template <auto ask>
constexpr NativeFunction Ask = Plain<[](OrnContext& context, Choices& choices) {
    // Each call makes its own rules object on the machine that is calling, so none is kept between
    // calls. Which question is asked comes from the member pointer, whose function must take the
    // rules and give the answer back.
    ScriptCharacterGen rules(&context.Machine());
    return (choices.*ask)(rules);
}>;
// The comma stores the value first and then answers true. The index is fixed where the template is
// used, and GetWord in the table has to name the same one: the third selector is selectors[0], the
// fourth is selectors[1].
template <size_t index>
constexpr NativeFunction SetSelector =
    Plain<[](Choices& choices, uint32_t value) { return choices.selectors[index] = value, true; }>;

constexpr NativeMethod ChoicesMethods[] = {
    {1, "GetName", Getter<&Choices::name>},
    {2, "SetName", Setter<&Choices::name>},
    {3, "GetRace", Getter<&Choices::race>},
    {4, "SetRace", Setter<&Choices::race>},
    {5, "GetSex", Getter<&Choices::sex>},
    {6, "SetSex", Setter<&Choices::sex>},
    {7, "SetThirdSelector", SetSelector<0>},
    {8, "GetThirdSelector", GetWord<&Choices::selectors, 0>},
    {9, "SetFourthSelector", SetSelector<1>},
    {10, "GetFourthSelector", GetWord<&Choices::selectors, 1>},
    {11, "SetFloat",
     Plain<[](Choices& choices, uint32_t key, float value) { return choices.features.Set(key, value), true; }>},
    {12, "GetFloat", Member<&Choices::GetFloat>},
    {13, "GetPlace", Getter<&Choices::positionKey>},
    {14, "SetPlace", Setter<&Choices::positionKey>},
    {15, "SetPosition", Plain<[](Choices& choices, const Position& position) { choices.position.value = position; }>},
    {16, "ComputePosition", Plain<[](OrnContext& context, const Choices& choices) {
         // The choices are const here, so the position worked out with the rules goes to the
         // script alone and is not stored. SetPosition is what writes position.value.
         ScriptCharacterGen rules(&context.Machine());
         Position position;
         choices.ComputePosition(rules, position);
         return position;
     }>},
    {17, "Reset", Member<&Choices::Reset>},
    {18, "Validate", Ask<&Choices::Validate>},
    {19, "Submit", Ask<&Choices::Validate>},
    {20, "IsSelectionCurrent", Ask<&Choices::IsSelectionCurrent>},
    {21, "FetchSelection", Plain<[](OrnContext& context, Choices& choices, bool isCurrent) {
         ScriptCharacterGen rules(&context.Machine());
         choices.FetchSelection(rules, isCurrent);
     }>},
};
// Objects like these are built in the order they stand in the file, so the type exists before the
// natives that belong to it.
const GlueType<Choices> choicesType(158, "gmCharGenResult");
const NativesOf<Choices> choicesNatives(ChoicesMethods);

constexpr NativeMethod LookMethods[] = {
    {1, "AddDataId", Plain<[](gmRaceSexInfo& look, uint32_t key, DataID id) { return look.dataIds.Insert(key, id); }>},
    {2, "SetDataId1", Setter<&gmRaceSexInfo::dataId1>},
    {3, "GetDataId1", Getter<&gmRaceSexInfo::dataId1>},
    {4, "SetDataId2", Setter<&gmRaceSexInfo::dataId2>},
    {5, "GetDataId2", Getter<&gmRaceSexInfo::dataId2>},
    {6, "SetDataId3", Setter<&gmRaceSexInfo::dataId3>},
    {7, "GetDataId3", Getter<&gmRaceSexInfo::dataId3>},
    {8, "ReportDataIds", Plain<[](const gmRaceSexInfo& look, uint32_t, OrnReferred<QualifiedDataIDSet> out) {
         // The ids land in the set that the script hands over, not in an answer. The number before
         // it is taken and ignored, yet has to stay a parameter, or the set would be read from the
         // first argument.
         look.CollectDependencies(*out);
     }>},
    {9, "IsComplete", Member<&gmRaceSexInfo::IsComplete>},
};
const GlueType<gmRaceSexInfo> look(162, "gmRaceSexInfo");
const NativesOf<gmRaceSexInfo> lookNatives(LookMethods);

}  // namespace
