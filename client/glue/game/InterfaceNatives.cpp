// Small records that scripts hand to the interface: texts over objects, effects, selections, shortcuts and skills.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/InterfaceRecords.h"

namespace {

using namespace record_native;

constexpr NativeMethod FloatingTextMethods[] = {
    {1, "SetText", Setter<&DamageTextBlob::text>},
    {2, "GetText", Getter<&DamageTextBlob::text>},
    {3, "SetColor", Plain<[](DamageTextBlob& blob, const RGBAColor& color) { blob.color = {color}; }>},
    {4, "GetColor", Plain<[](const DamageTextBlob& blob) -> RGBAColor { return blob.color; }>},
    {5, "SetValue", Setter<&DamageTextBlob::value>},
    {6, "GetValue", Getter<&DamageTextBlob::value>},
    {7, "SetSecondValue", Plain<[](DamageTextBlob& blob, float value) { blob.word = std::bit_cast<uint32_t>(value); }>},
    {8, "GetSecondValue", Plain<[](const DamageTextBlob& blob) { return std::bit_cast<float>(blob.word); }>},
};
const GlueType<DamageTextBlob> floatingText(151, "DamageTextBlob");
const NativesOf<DamageTextBlob> floatingTextNatives(FloatingTextMethods);

constexpr NativeMethod EffectMethods[] = {
    {2, "SetField1", Setter<&EffectUINode::word1>},
    {4, "SetFirstText", Setter<&EffectUINode::firstText>},
    {6, "SetField2", Setter<&EffectUINode::word2>},
    {8, "SetSecondText", Setter<&EffectUINode::secondText>},
    {10, "SetFlag1", Member<&EffectUINode::SetFlag1>},
    {12, "ClearFlag1", Member<&EffectUINode::ClearFlag1>},
    {13, "Assign", Assign<EffectUINode>},
    {14, "SetFlag2", Member<&EffectUINode::SetFlag2>},
    {15, "SetFlag4", Member<&EffectUINode::SetFlag4>},
    {16, "SetTimes", Plain<[](EffectUINode& effect, double duration, double start) {
         effect.duration = duration;
         effect.startTime = start;
     }>},
};
const GlueType<EffectUINode> effect(152, "EffectUINode");
const NativesOf<EffectUINode> effectNatives(EffectMethods);

constexpr auto Meters = &SelectionInfo::words;
constexpr NativeMethod SelectionMethods[] = {
    {1, "IsEqual", IsEqual<SelectionInfo>},       {2, "IsUnequal", IsUnequal<SelectionInfo>},
    {3, "GetKind", Getter<&SelectionInfo::kind>}, {4, "SetKind", Setter<&SelectionInfo::kind>},
    {5, "GetField1", GetWord<Meters, 0>},         {6, "SetField1", SetWord<Meters, 0>},
    {7, "GetField3", GetWord<Meters, 2>},         {8, "SetField3", SetWord<Meters, 2>},
    {9, "GetField4", GetWord<Meters, 3>},         {10, "SetField4", SetWord<Meters, 3>},
    {11, "GetField6", GetWord<Meters, 5>},        {12, "SetField6", SetWord<Meters, 5>},
    {13, "GetField2", GetWord<Meters, 1>},        {14, "SetField2", SetWord<Meters, 1>},
    {15, "GetField5", GetWord<Meters, 4>},        {16, "SetField5", SetWord<Meters, 4>},
};
const GlueType<SelectionInfo> meters(171, "SelectionInfo");
const NativesOf<SelectionInfo> selectionNatives(SelectionMethods);

constexpr NativeMethod ShortcutMethods[] = {
    {1, "GetKind", Getter<&ShortcutInfo::kind>},
    {2, "GetObject", Getter<&ShortcutInfo::object>},
    {3, "GetId", Getter<&ShortcutInfo::id>},
    {4, "GetText", Getter<&ShortcutInfo::text>},
    {5, "SetKind", Setter<&ShortcutInfo::kind>},
    {6, "SetObject", Setter<&ShortcutInfo::object>},
    {7, "SetId", Setter<&ShortcutInfo::id>},
    {8, "SetText", Setter<&ShortcutInfo::text>},
    {9, "GetSecondId", Getter<&ShortcutInfo::secondId>},
    {10, "SetSecondId", Setter<&ShortcutInfo::secondId>},
};
const GlueType<ShortcutInfo> shortcut(172, "ShortcutInfo");
const NativesOf<ShortcutInfo> shortcutNatives(ShortcutMethods);

template <auto ids>
constexpr NativeFunction GetIds =
    Plain<[](OrnContext& context, const SkillUINode& node) { return ToContainer(context, node.*ids); }>;

constexpr NativeMethod SkillMethods[] = {
    {1, "GetId", Getter<&SkillUINode::word1>},
    {2, "SetId", Setter<&SkillUINode::word1>},
    {3, "GetKind", Getter<&SkillUINode::word2>},
    {4, "SetKind", Setter<&SkillUINode::word2>},
    {5, "GetName", Getter<&SkillUINode::firstText>},
    {6, "SetName", Setter<&SkillUINode::firstText>},
    {7, "GetIcon", Getter<&SkillUINode::word3>},
    {8, "SetIcon", Setter<&SkillUINode::word3>},
    {9, "GetSecondText", Getter<&SkillUINode::secondText>},
    {10, "SetSecondText", Setter<&SkillUINode::secondText>},
    {11, "GetPlace", Plain<[](const SkillUINode& node, OrnVariable<uint32_t> row, OrnVariable<uint32_t> column) {
         row.Set(node.word4);
         column.Set(node.word5);
     }>},
    {12, "SetPlace", Plain<[](SkillUINode& node, uint32_t row, uint32_t column) {
         node.word4 = row;
         node.word5 = column;
     }>},
    {13, "GetRow", Getter<&SkillUINode::word4>},
    {14, "GetColumn", Getter<&SkillUINode::word5>},
    {15, "AddFirstId", Member<&SkillUINode::AddFirstId>},
    {16, "GetFirstIds", GetIds<&SkillUINode::firstIds>},
    {17, "AddSecondId", Member<&SkillUINode::AddSecondId>},
    {18, "GetSecondIds", GetIds<&SkillUINode::secondIds>},
    {19, "SetField6", Setter<&SkillUINode::word6>},
    {20, "GetField6", Getter<&SkillUINode::word6>},
    {21, "SetField7", Setter<&SkillUINode::word7>},
    {22, "GetField7", Getter<&SkillUINode::word7>},
    {23, "Reset", Member<&SkillUINode::Reset>},
    {24, "Assign", Assign<SkillUINode>},
    {25, "SetField8", Setter<&SkillUINode::word8>},
    {26, "GetField8", Getter<&SkillUINode::word8>},
};
const GlueType<SkillUINode> skill(174, "SkillUINode");
const NativesOf<SkillUINode> skillNatives(SkillMethods);

}  // namespace
