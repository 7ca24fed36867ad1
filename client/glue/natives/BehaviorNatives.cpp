// Scripts ask for motions, with their effects, and put stories together.

#include "client/glue/containers/ScriptHash.h"
#include "client/qualities/motion/PhysicsStory.h"

namespace {

// The field is a template argument, so each switch is a function of its own without parameters. It
// can only write 1; no method here sets such a field back to 0.
template <auto word>
constexpr NativeFunction SwitchOn = Plain<[](BehaviorParams& motion) { motion.*word = 1; }>;

// The numbers in the names follow neither the order of the rows nor that of the fields: SetS2
// comes before SetS1, and SetField5 stands at 17. Go by the member that is bound. Only motion can
// be read back; all the rest is write-only for scripts.
constexpr NativeMethod MotionMethods[] = {
    {1, "SetField1", Setter<&BehaviorParams::motion>},
    {2, "GetField1", Getter<&BehaviorParams::motion>},
    {3, "SetField2", Setter<&BehaviorParams::speed>},
    {4, "SetField3", Setter<&BehaviorParams::style>},
    {5, "SetField4", Setter<&BehaviorParams::repeatCount>},
    {6, "SetS2", SwitchOn<&BehaviorParams::clearable>},
    {7, "SetS1", SwitchOn<&BehaviorParams::reportAtFadeOut>},
    {8, "SetS3", SwitchOn<&BehaviorParams::cameraMove1>},
    {9, "SetS4", SwitchOn<&BehaviorParams::cameraMove2>},
    {10, "SetS5", SwitchOn<&BehaviorParams::cameraFixedRate>},
    {11, "SetS6", SwitchOn<&BehaviorParams::cameraReset>},
    {12, "SetIDB", Setter<&BehaviorParams::focusTarget>},
    {13, "SetField7", Setter<&BehaviorParams::focusPart>},
    {14, "SetS7", SwitchOn<&BehaviorParams::fadeParts>},
    {15, "SetS9", SwitchOn<&BehaviorParams::hold>},
    {16, "SetField10", Setter<&BehaviorParams::listed>},
    {17, "SetField5", Setter<&BehaviorParams::effectScript>},
    {18, "SetIDA", Setter<&BehaviorParams::subject>},
    {19, "SetField8", Setter<&BehaviorParams::clearsTarget>},
    {20, "SetVector", Plain<[](BehaviorParams& motion, float x, float y, float z) {
         // Replaces all three parts of the offset at once; they cannot be set singly.
         motion.offset = {x, y, z};
     }>},
    {21, "SetS10", SwitchOn<&BehaviorParams::notCounted>},
    {22, "SetS8", SwitchOn<&BehaviorParams::movesCarried>},
    {23, "SetField6", Setter<&BehaviorParams::effect>},
    {24, "SetField11", Setter<&BehaviorParams::refusal>},
    {25, "SetField9", Setter<&BehaviorParams::word56>},
    {26, "SetTable", Plain<[](BehaviorParams& motion, const ScriptHash<OrnWord, OrnWord>& pairs) {
         // Cleared first, so the script's table replaces the old pairs instead of joining them. A
         // motion with the keys 1 and 2 that is given a table with only key 3 ends up with key 3
         // alone. The pairs are copied, so later changes to the script's table do not reach the
         // motion.
         motion.extra.Clear();
         pairs.ForEach([&motion](const auto& pair) { motion.extra.Insert(pair.key, pair.value); });
     }>},
};

constexpr NativeMethod EffectMethods[] = {
    {1, "SetValue1", Setter<&FXAndBehaviorInfo::ownEffect>},
    {2, "SetValue2", Setter<&FXAndBehaviorInfo::sourceEffect>},
    {3, "SetValue3", Setter<&FXAndBehaviorInfo::targetEffect>},
    {4, "SetFirstBehavior", Setter<&FXAndBehaviorInfo::sourceMotion>},
    {5, "SetSecondBehavior", Setter<&FXAndBehaviorInfo::targetMotion>},
};

// The kind is fixed at compile time, so scripts can choose only among the three bound below. The
// last call wins: SetKind1 followed by SetKind3 leaves 3.
template <uint32_t kind>
constexpr NativeFunction BehaviorSetKind = Plain<[](StoryHookData& hook) { hook.kind = kind; }>;

// The letters are not those of the fields: X is valueA, P valueB, Q valueC, R valueD, S valueE and
// T valueF.
constexpr NativeMethod HookMethods[] = {
    {1, "SetValueQ", Setter<&StoryHookData::valueC>},
    {2, "SetValueR", Setter<&StoryHookData::valueD>},
    {3, "SetValueX", Setter<&StoryHookData::valueA>},
    {4, "SetIDA", Setter<&StoryHookData::source>},
    {5, "SetIDB", Setter<&StoryHookData::target>},
    {6, "SetOrderKey", Setter<&StoryHookData::order>},
    {7, "SetValueP", Setter<&StoryHookData::valueB>},
    {8, "SetKind1", BehaviorSetKind<1>},
    {9, "SetKind2", BehaviorSetKind<2>},
    {10, "SetKind3", BehaviorSetKind<3>},
    {11, "SetValueS", Setter<&StoryHookData::valueE>},
    {12, "SetValueT", Setter<&StoryHookData::valueF>},
};

// AddHook puts a copy into the story, so a script has to fill the hook, its order included, before
// adding it. GetFirstValueX uses the same letters as the hooks and therefore answers with a
// valueA.
constexpr NativeMethod StoryMethods[] = {
    {1, "SetID", Setter<&PhysicsStory::subject>},
    {2, "SetBehavior", Setter<&PhysicsStory::motion>},
    {3, "AddHook", Plain<[](PhysicsStory& story, const StoryHookData& hook) { story.hooks.insert(hook); }>},
    {4, "SetValue1", Setter<&PhysicsStory::id>},
    {5, "SetValue2", Setter<&PhysicsStory::effectGroup>},
    {6, "SetSwitch", Setter<&PhysicsStory::hidesId>},
    {7, "GetFirstValueX", Member<&PhysicsStory::FirstValueA>},
};

// Each of these ties a table to the C++ type that its methods take as receiver, so a method bound
// to a member of another type belongs in another table.
const NativesOf<BehaviorParams> motions(MotionMethods);
const NativesOf<FXAndBehaviorInfo> effects(EffectMethods);
const NativesOf<StoryHookData> hooks(HookMethods);
const NativesOf<PhysicsStory> stories(StoryMethods);

}  // namespace
