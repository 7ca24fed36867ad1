// The language of hooks, as it stands in a text beside an animation.

#include <algorithm>

#include "client/anim/AnimHooks.h"
#include "client/data/EnumNames.h"
#include "core/document/KeywordBlockParser.h"

namespace {

// Stands for a time that the text does not give, so a written -1 counts as missing, too.
constexpr float NoTime = -1;

// Stable, so that hooks of the same time keep the order in which they were read.
template <class Hook>
void SortByTime(std::vector<Hook>& hooks) {
    std::ranges::stable_sort(hooks, {}, &Hook::time);
}

// Below "Time [ 0.5 ]"; what has no number stays as it is.
void ReadNumber(const PFileNode& node, float& out) {
    if (PFileNode* const value = node.GetSingleChild()) (void)value->GetFloat(out);
}

// --- reading ---

// "Footstep [ Time [ 0.1 ] Intensity [ 0.5 ] ]". Whatever is wrong with it, the hook is kept.
EffectHook ReadEffect(const PFileNode& block, PFileNode& node, uint32_t effect, bool isStop) {
    // What the text leaves out keeps the defaults of EffectHook. A stop takes nothing but a time;
    // an Intensity there ends in the last branch and is reported.
    EffectHook hook{.effect = effect, .stop = isStop, .time = NoTime};
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (child->ValueIs("Time")) {
            ReadNumber(*child, hook.time);
        } else if (!isStop && child->ValueIs("Intensity")) {
            ReadNumber(*child, hook.intensity);
        } else if (!isStop && child->ValueIs("Probability")) {
            ReadNumber(*child, hook.probability);
        } else if (!isStop && child->ValueIs("IntensityVar")) {
            ReadNumber(*child, hook.intensityVar);
            // Within 0 to 1 the value stands. Anything else is reported and put back to 0, so that
            // it does not count in the sum below.
            if (hook.intensityVar >= 0 && hook.intensityVar <= 1) continue;
            child->ReportError("ERROR - intensityVar > 1.0 \n");
            hook.intensityVar = 0;
        } else {
            child->ReportError("ERROR - wrong bad data named \"%s\"in the effects node\n", child->GetString());
        }
    }
    // An intensity that is not given counts as 1, so "IntensityVar [ 0.2 ]" alone makes 1.2 and is
    // reported. Both values stay as they are.
    if (!isStop && hook.intensityVar + hook.intensity > 1)
        block.ReportError("ERROR - intensityVar + intensity > 1.0 \n");
    if (hook.time == NoTime) block.ReportError("ERROR - data is bad for trigger named \"%s\"\n", node.GetString());
    return hook;
}

// Starts and stops share one list, told apart by their stop flag. Each block adds to what earlier
// ones gave, so the whole list is sorted again at the end. An unknown name costs only its own
// hook.
bool ReadEffects(AnimHooks& hooks, const PFileNode& block, bool areStops) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        const PString name = node->GetString();
        uint32_t effect = 0;
        if (EnumNameToValue(AnimHooks::Effects, name, effect)) {
            hooks.effects.push_back(ReadEffect(block, *node, effect, areStops));
        } else {
            block.ReportError("ERROR - couldn't find FX named \"%s\"\n", name);
        }
    }
    SortByTime(hooks.effects);
    return true;
}

// What a hook of some types tells the game besides: "Data [ Swing ]".
void ReadHookData(const PFileNode& node, const PString& type, uint32_t& data) {
    // For types other than these two, the data is passed over without a report.
    const PString name = node.GetChildString(0);
    if (type.EqualsCase("Attack", false)) {
        if (!EnumNameToValue(AnimHooks::AttackTypes, name, data))
            node.ReportError("couldn't find attack type type named '%s'", name);
    } else if (type.EqualsCase("Interaction", false)) {
        if (!EnumNameToValue(AnimHooks::InteractionTypes, name, data))
            node.ReportError("couldn't find Interact Type type named '%s'", name);
    }
}

// In place of the hooks of an earlier block.
bool ReadWeenieHooks(AnimHooks& hooks, PFileNode& block) {
    hooks.weenies.assign(block.ChildCount(), {});
    for (uint32_t i = 0; i < block.ChildCount(); i++) {
        PFileNode& node = *block.GetChild(i);
        WeenieHook& hook = hooks.weenies[i];
        const PString type = node.GetString();
        // An unknown type ends the block before the sorting, and the hooks after it are left at
        // their defaults.
        if (!EnumNameToValue(AnimHooks::HookTypes, type, hook.type)) {
            node.ReportError("bad hook type");
            return false;
        }
        // Set before the sorting, so it keeps the place in the text: hooks written with times 0.8
        // and 0.2 end up with the indices 1, 0.
        hook.index = i;
        hook.time = NoTime;
        for (const RefHandle<PFileNode>& child : node.Children()) {
            if (child->ValueIs("Data")) ReadHookData(*child, type, hook.data);
            if (child->ValueIs("Time")) ReadNumber(*child, hook.time);
        }
    }
    SortByTime(hooks.weenies);
    return true;
}

// Its time is read and of no account.
bool ReadComboAttack(AnimHooks&, PFileNode& block) {
    PFileNode* const first = block.GetChild(0);
    // Another keyword is reported, but the block still passes, as does an empty one.
    if (first && !first->ValueIs("Time")) first->ReportError("expected time found '%s'\n", first->GetString());
    return true;
}

// "bang [ vector [ 0 2 0 ] Time [ 0.4 ] ]", or a jump in place of the vector.
bool ReadImpulses(AnimHooks& hooks, PFileNode& block) {
    hooks.impulses.assign(block.ChildCount(), {});
    for (uint32_t i = 0; i < block.ChildCount(); i++) {
        const PFileNode& node = *block.GetChild(i);
        Impulse& impulse = hooks.impulses[i];
        impulse.index = i;
        // The place decides here: the first child is the vector or the jump, and the second is
        // read as the time whatever it is called.
        const PFileNode* const what = node.GetChild(0);
        if (what && what->ValueIs("vector")) {
            if (!impulse.vector.ReadFromNode(*what)) {
                block.ReportError("invalid Vector");
                return false;
            }
        } else if (what && what->ValueIs("jump")) {
            // The vector stays zero, and Serialize leaves it out for a jump.
            impulse.jump = 1;
        } else {
            // Unlike a vector that cannot be read, this does not end the block; the impulse stays,
            // with a zero vector.
            block.ReportError("invalid keyword");
        }
        // Without a time the impulse keeps its default of 1, the end of the cycle, and not NoTime
        // as the other hooks do.
        if (const PFileNode* const time = node.GetChild(1)) ReadNumber(*time, impulse.time);
    }
    SortByTime(hooks.impulses);
    return true;
}

bool ReadLoop(AnimHooks& hooks, PFileNode& block) {
    float start = NoTime, end = NoTime;
    for (const RefHandle<PFileNode>& child : block.Children()) {
        if (child->ValueIs("Start")) {
            ReadNumber(*child, start);
        } else if (child->ValueIs("End")) {
            ReadNumber(*child, end);
        } else {
            child->ReportError("ERROR - bad data data name named \"%s\"\n", child->GetString());
        }
    }
    // Start and end may be equal. Written as a negation, the test also turns down a number that
    // compares with nothing (NaN). A bad loop changes nothing in the hooks, and the rest of the
    // text is still read.
    if (start == NoTime || end == NoTime || !(end >= start)) {
        block.ReportError("ERROR - bad loop data named \n");
        return true;
    }
    hooks.hasLoop = 1;
    hooks.loopStart = start;
    hooks.loopEnd = end;
    return true;
}

KeywordBlockParser<AnimHooks> MakeParser() {
    KeywordBlockParser<AnimHooks> parser;
    const auto skip = [](AnimHooks&, PFileNode&) { return true; };
    parser.AddKeyword("PREPROC_HEADER", skip, {.isFirstPass = true, .isRepeatable = true});
    // Both keywords lead to ReadEffects; the lambdas only fix whether the hooks are stops.
    parser.AddKeyword("Effects", [](AnimHooks& hooks, PFileNode& block) { return ReadEffects(hooks, block, false); },
                      {.isRepeatable = true});
    parser.AddKeyword("StopEffects", [](AnimHooks& hooks, PFileNode& block) { return ReadEffects(hooks, block, true); },
                      {.isRepeatable = true});
    parser.AddKeyword("WeenieHooks", ReadWeenieHooks, {.isRepeatable = true});
    parser.AddKeyword("ComboAttack", ReadComboAttack);
    parser.AddKeyword("Impulses", ReadImpulses);
    // The count alone does not prove a Start and an End: two nodes may both be Start, and then
    // ReadLoop finds the end still at NoTime.
    parser.AddKeyword("Loop", ReadLoop, {.leastNodes = 2, .mostNodes = 2});
    return parser;
}

// --- writing ---

void WriteNumber(PFileNode& node, const char* name, float number) {
    // The number becomes the only child of its name, as in "Time [ 0.5 ]", which is the form that
    // ReadNumber takes.
    node.AddStringChild(name)->NewChild()->SetFloat(number);
}

// What has no name cannot be written.
PFileNode* WriteNamed(PFileNode& block, uint32_t group, uint32_t value) {
    PString name;
    return EnumValueToName(group, value, name) ? block.AddStringChild(name) : nullptr;
}

bool WriteEffects(const AnimHooks& hooks, PFileNode& root, bool areStops) {
    PFileNode& block = *root.AddStringChild(areStops ? "StopEffects" : "Effects");
    // The block has been added by now, so a failure leaves it in the document, and without hooks
    // it is written empty.
    if (EnumCount(AnimHooks::Effects) == 0) return false;
    for (const EffectHook& hook : hooks.effects) {
        // The one list is walked twice, once for each kind of block.
        if ((hook.stop != 0) != areStops) continue;
        PFileNode* const node = WriteNamed(block, AnimHooks::Effects, hook.effect);
        if (!node) return false;
        WriteNumber(*node, "Time", hook.time);
        if (areStops) continue;
        // Only what differs from the defaults of EffectHook is written, since reading starts from
        // the same ones. If a default changes there, it must change here, or texts would come back
        // with other values.
        if (hook.intensity != 1) WriteNumber(*node, "Intensity", hook.intensity);
        if (hook.intensityVar != 0) WriteNumber(*node, "IntensityVar", hook.intensityVar);
        if (hook.probability != 1) WriteNumber(*node, "Probability", hook.probability);
    }
    return true;
}

bool WriteWeenieHooks(const AnimHooks& hooks, PFileNode& root) {
    PFileNode& block = *root.AddStringChild("WeenieHooks");
    for (const WeenieHook& hook : hooks.weenies) {
        PFileNode* const node = WriteNamed(block, AnimHooks::HookTypes, hook.type);
        if (!node) return false;
        const bool isAttack = node->ValueIs("Attack");
        // Only these two types have data that ReadHookData would read back, each named by its own
        // enumeration.
        if ((isAttack || node->ValueIs("Interaction")) &&
            !WriteNamed(*node->AddStringChild("data"), isAttack ? AnimHooks::AttackTypes : AnimHooks::InteractionTypes,
                        hook.data)) {
            return false;
        }
        WriteNumber(*node, "Time", hook.time);
    }
    return true;
}

void WriteImpulses(const AnimHooks& hooks, PFileNode& root) {
    PFileNode& block = *root.AddStringChild("Impulses");
    for (const Impulse& impulse : hooks.impulses) {
        // The reader never looks at this name. What it needs is the order: the vector or jump
        // first, then the time.
        PFileNode& node = *block.AddStringChild("bang");
        if (impulse.jump) {
            node.AddStringChild("jump");
        } else {
            (void)impulse.vector.WriteToNode(*node.AddStringChild("vector"));
        }
        WriteNumber(node, "Time", impulse.time);
    }
}

}  // namespace

bool AnimHooks::ParseText(PFileNode& root) {
    // Built at the first call and shared by all later ones; it holds no state of a document, as
    // the hooks are handed to Parse.
    static const KeywordBlockParser<AnimHooks> parser = MakeParser();
    // A text with nothing in it is an error, not an animation without hooks.
    if (root.ChildCount() == 0) {
        root.ReportError("unexpected end of file");
        return false;
    }
    return parser.Parse(root, *this);
}

bool AnimHooks::WriteText(PFileNode& root) const {
    // Starts come before stops, and both blocks are written even for an animation that has no
    // effects.
    if (!WriteEffects(*this, root, false) || !WriteEffects(*this, root, true)) return false;
    // Asked for even when there are no such hooks, so a missing enumeration fails every animation
    // alike.
    for (const uint32_t group : {HookTypes, AttackTypes, InteractionTypes}) {
        if (EnumCount(group) == 0) return false;
    }
    if (!weenies.empty() && !WriteWeenieHooks(*this, root)) return false;
    if (!impulses.empty()) WriteImpulses(*this, root);
    if (hasLoop) {
        PFileNode& loop = *root.AddStringChild("Loop");
        WriteNumber(loop, "Start", loopStart);
        WriteNumber(loop, "End", loopEnd);
    }
    return true;
}
