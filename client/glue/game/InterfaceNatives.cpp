// Small records that scripts hand to the interface: texts over objects, effects, selections, shortcuts and skills.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/InterfaceRecords.h"

namespace {

using namespace record_native;

// Each row ties a number and a name to a native function. Setter and Getter are bound to one field
// at compile time; Plain takes a lambda as template argument, so that lambda can capture nothing
// and works on its parameters alone. The colour has lambdas of its own because the field does not
// hold a bare RGBAColor: SetColor wraps the value in braces, and the declared return type of
// GetColor turns it back.
constexpr NativeMethod FloatingTextMethods[] = {
    {1, "SetText", Setter<&DamageTextBlob::text>},
    {2, "GetText", Getter<&DamageTextBlob::text>},
    {3, "SetColor", Plain<[](DamageTextBlob& blob, const RGBAColor& color) { blob.color = {color}; }>},
    {4, "GetColor", Plain<[](const DamageTextBlob& blob) -> RGBAColor { return blob.color; }>},
    {5, "SetDuration", Setter<&DamageTextBlob::duration>},
    {6, "GetDuration", Getter<&DamageTextBlob::duration>},
    {7, "SetScale", Setter<&DamageTextBlob::scale>},
    {8, "GetScale", Getter<&DamageTextBlob::scale>},
};
// The type is declared above its natives, and objects at namespace scope in one file are
// constructed from top to bottom. Keep that order in each pair below.
const GlueType<DamageTextBlob> floatingText(151, "DamageTextBlob");
const NativesOf<DamageTextBlob> floatingTextNatives(FloatingTextMethods);

// A row's number is not its position: SetIcon is the third row but has number 6. Leave the gaps as
// they are when adding a row, and don't renumber, since a script's call has to meet the same
// function as before. Assign overwrites the whole record with another one.
constexpr NativeMethod EffectMethods[] = {
    {2, "SetId", Setter<&EffectUINode::id>},
    {4, "SetName", Setter<&EffectUINode::name>},
    {6, "SetIcon", Setter<&EffectUINode::icon>},
    {8, "SetSecondText", Setter<&EffectUINode::secondText>},
    {10, "SetFlag1", Member<&EffectUINode::SetFlag1>},
    {12, "ClearFlag1", Member<&EffectUINode::ClearFlag1>},
    {13, "Assign", Assign<EffectUINode>},
    {14, "SetFlag2", Member<&EffectUINode::SetFlag2>},
    {15, "SetPulsed", Member<&EffectUINode::SetPulsed>},
    {16, "SetTimes", Plain<[](EffectUINode& effect, double duration, double start) {
         // Duration comes first and start second. Both are doubles, so swapped arguments would
         // compile and go unnoticed.
         effect.duration = duration;
         effect.startTime = start;
     }>},
};
const GlueType<EffectUINode> effect(152, "EffectUINode");
const NativesOf<EffectUINode> effectNatives(EffectMethods);

// IsEqual and IsUnequal both ask SelectionInfo::Equals, one of them negating the answer, so a
// change to Equals reaches both. The six meter values are set one by one; a script that changes
// several passes through states where some are new and some old.
constexpr NativeMethod SelectionMethods[] = {
    {1, "IsEqual", IsEqual<SelectionInfo>},
    {2, "IsUnequal", IsUnequal<SelectionInfo>},
    {3, "GetKind", Getter<&SelectionInfo::kind>},
    {4, "SetKind", Setter<&SelectionInfo::kind>},
    {5, "GetHealth", Getter<&SelectionInfo::health>},
    {6, "SetHealth", Setter<&SelectionInfo::health>},
    {7, "GetMostHealth", Getter<&SelectionInfo::mostHealth>},
    {8, "SetMostHealth", Setter<&SelectionInfo::mostHealth>},
    {9, "GetVigor", Getter<&SelectionInfo::vigor>},
    {10, "SetVigor", Setter<&SelectionInfo::vigor>},
    {11, "GetMostVigor", Getter<&SelectionInfo::mostVigor>},
    {12, "SetMostVigor", Setter<&SelectionInfo::mostVigor>},
    {13, "GetHealthLoss", Getter<&SelectionInfo::healthLoss>},
    {14, "SetHealthLoss", Setter<&SelectionInfo::healthLoss>},
    {15, "GetVigorLoss", Getter<&SelectionInfo::vigorLoss>},
    {16, "SetVigorLoss", Setter<&SelectionInfo::vigorLoss>},
};
const GlueType<SelectionInfo> meters(171, "SelectionInfo");
const NativesOf<SelectionInfo> selectionNatives(SelectionMethods);

// Here the getters of the first four fields come before their setters: GetKind is 1 and SetKind is
// 5. The second id follows with 9 and 10, so a setter's number can't be worked out from its
// getter's by one fixed step.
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

// Builds a new container for each call, so a script that adds to or removes from the result does
// not change the node's own list; AddChild and AddDependent are for that. No Pass is held here, so
// use this only for collections of plain values such as ids, not for ones whose writing makes
// script objects.
template <auto ids>
constexpr NativeFunction GetIds =
    Plain<[](OrnContext& context, const SkillUINode& node) { return ToContainer(context, node.*ids); }>;

// Children and dependents are separate lists, each with its own adding and reading row.
constexpr NativeMethod SkillMethods[] = {
    {1, "GetId", Getter<&SkillUINode::id>},
    {2, "SetId", Setter<&SkillUINode::id>},
    {3, "GetKind", Getter<&SkillUINode::kind>},
    {4, "SetKind", Setter<&SkillUINode::kind>},
    {5, "GetName", Getter<&SkillUINode::name>},
    {6, "SetName", Setter<&SkillUINode::name>},
    {7, "GetIcon", Getter<&SkillUINode::icon>},
    {8, "SetIcon", Setter<&SkillUINode::icon>},
    {9, "GetSecondText", Getter<&SkillUINode::secondText>},
    {10, "SetSecondText", Setter<&SkillUINode::secondText>},
    {11, "GetPlace", Plain<[](const SkillUINode& node, OrnVariable<uint32_t> row, OrnVariable<uint32_t> column) {
         // Two results can't be returned at once, so both go out through the script's variables,
         // in the same order in which SetPlace takes them.
         row.Set(node.row);
         column.Set(node.column);
     }>},
    {12, "SetPlace", Plain<[](SkillUINode& node, uint32_t row, uint32_t column) {
         // After SetPlace with 2 and 5, GetRow answers 2, GetColumn answers 5, and GetPlace fills
         // its variables with 2 and 5.
         node.row = row;
         node.column = column;
     }>},
    {13, "GetRow", Getter<&SkillUINode::row>},
    {14, "GetColumn", Getter<&SkillUINode::column>},
    {15, "AddChild", Member<&SkillUINode::AddChild>},
    {16, "GetChildren", GetIds<&SkillUINode::children>},
    {17, "AddDependent", Member<&SkillUINode::AddDependent>},
    {18, "GetDependents", GetIds<&SkillUINode::dependents>},
    {19, "SetIsFixed", Setter<&SkillUINode::isFixed>},
    {20, "GetIsFixed", Getter<&SkillUINode::isFixed>},
    {21, "SetIsSimple", Setter<&SkillUINode::isSimple>},
    {22, "GetIsSimple", Getter<&SkillUINode::isSimple>},
    {23, "Reset", Member<&SkillUINode::Reset>},
    {24, "Assign", Assign<SkillUINode>},
    {25, "SetIsPerk", Setter<&SkillUINode::isPerk>},
    {26, "GetIsPerk", Getter<&SkillUINode::isPerk>},
};
const GlueType<SkillUINode> skill(174, "SkillUINode");
const NativesOf<SkillUINode> skillNatives(SkillMethods);

}  // namespace
