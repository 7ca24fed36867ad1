/*
 * Hands each request to one child animation, picked by the current mode, element or terrain.
 * Resolve does the picking for the calls that have a context; the collecting and checking methods
 * have none and go over the default and the overrides instead. ParseText and WriteText turn names
 * into the overrides' numbers and back through the enumeration that belongs to the selector.
 */
#include "client/anim/SwitchAnimator.h"

#include "client/anim/ReferenceAnimator.h"
#include "client/data/DataNames.h"
#include "client/data/EnumNames.h"
#include "core/document/PFileNode.h"
#include "core/ids/Enumerations.h"

namespace {

// In the order of the selectors.
constexpr struct {
    const char* name;
    uint32_t names;  // the enumeration of its values
    // A format that takes the name which was not found.
    const char* unknown;
} Selectors[] = {{"mode", enumeration::MotionModes, "ERROR - couldn't find mode named \"%s\"\n"},
                 {"element", enumeration::MotionElements, "ERROR - couldn't find element named \"%s\"\n"},
                 {"terrain", enumeration::TerrainKinds, "ERROR - couldn't find terain named \"%s\"\n"}};

// A number beyond the last selector, as packed data could hold, counts as the last: 5 becomes 2,
// the terrain. Resolve agrees with this by taking the terrain for whatever is neither mode nor
// element.
const auto& InfoOf(SwitchAnimator::Selector selector) {
    return Selectors[std::min<size_t>(static_cast<size_t>(selector), std::size(Selectors) - 1)];
}

}  // namespace

void SwitchAnimator::Clear() {
    overrides.Clear();
    defaultChild = {};
}

AnimData* SwitchAnimator::Resolve(const MotionContext& context) {
    const uint32_t value = selector == Selector::Mode      ? context.mode
                           : selector == Selector::Element ? context.element
                                                           : context.visualObject.GetTerrainKind();
    AnimReference* const found = overrides.Find(value);
    AnimData* const child = found ? found->Get() : nullptr;
    // An override that gives no animation falls back on the default too. The result can still be
    // null, so the callers check it.
    return child ? child : defaultChild.Get();
}

void SwitchAnimator::Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) {
    if (AnimData* const child = Resolve(context)) child->Evaluate(context, weight, phase, pose);
}

float SwitchAnimator::GetDuration(const MotionContext& context) {
    AnimData* const child = Resolve(context);
    return child ? child->GetDuration(context) : 0;
}

bool SwitchAnimator::CollectHooks(const MotionContext& context, float phase, EffectTrack& track, bool) {
    AnimData* const child = Resolve(context);
    // The child is told to wrap, whatever the caller asked.
    return child && child->CollectHooks(context, phase, track, true);
}

bool SwitchAnimator::GetLoop(const MotionContext& context, float& start, float& end) {
    AnimData* const child = Resolve(context);
    return child && child->GetLoop(context, start, end);
}

void SwitchAnimator::CollectDependencies(QualifiedDataIDSet& out) const {
    out.Add(defaultChild.ID());
    for (const auto& [next, value, child] : overrides)
        out.Add(child.ID());
}

void SwitchAnimator::CollectAnimations(std::vector<DataID>& out) {
    defaultChild.CollectAnimations(out);
    for (auto& [next, value, child] : overrides)
        child.CollectAnimations(out);
}

bool SwitchAnimator::UsesAnimation(DataID id) {
    bool isUsed = defaultChild.Uses(id);
    for (auto& [next, value, child] : overrides)
        isUsed = isUsed || child.Uses(id);
    return isUsed;
}

bool SwitchAnimator::Validate(uint32_t partCount, DataID, std::vector<PString>& reports) {
    bool isGood = defaultChild.Validate(partCount, reports, false);
    // Joined with &= and not with &&, so that a bad child does not keep those after it from adding
    // their reports.
    for (auto& [next, value, child] : overrides)
        isGood &= child.Validate(partCount, reports, true);
    return isGood;
}

bool SwitchAnimator::ParseText(PFileNode& node) {
    // Gives the child at a fixed place if it has the keyword. Otherwise it reports at that child,
    // or at the whole node if there is none, and gives null.
    const auto need = [&](uint32_t index, const char* keyword) {
        const PFileNode* const child = node.GetChild(index);
        if (child && child->ValueIs(keyword)) return child;
        (child ? *child : node).ReportError("expected %s", keyword);
        return static_cast<const PFileNode*>(nullptr);
    };
    const PFileNode* const type = need(0, "Type");
    const PFileNode* const otherwise = type ? need(1, "default") : nullptr;
    DataID id = 0;
    if (!otherwise || !ReadAnimatorName(*otherwise, otherwise->GetSingleChild(), id)) return false;
    defaultChild = AnimReference(id);
    // A type that matches no row is no error here: the selector keeps the value it had.
    for (size_t i = 0; i < std::size(Selectors); i++) {
        if (type->GetSingleChild() && type->GetSingleChild()->ValueIs(Selectors[i].name))
            selector = static_cast<Selector>(i);
    }
    // Type and default alone are complete; the overrides may be left out.
    if (node.ChildCount() < 3) return true;

    const PFileNode* const list = need(2, "overrides");
    if (!list) return false;
    // An entry that cannot be used is passed over and the rest are still read, so the result is
    // true even then.
    for (const RefHandle<PFileNode>& entry : list->Children()) {
        uint32_t value = 0;
        if (!EnumNameToValue(InfoOf(selector).names, entry->GetString(), value)) {
            entry->ReportError(InfoOf(selector).unknown, entry->GetString());
        } else if (ReadAnimatorName(*entry, entry->GetSingleChild(), id)) {
            overrides.Set(value, AnimReference(id));
        }
    }
    return true;
}

bool SwitchAnimator::WriteText(PFileNode& node) const {
    const auto writeChild = [](PFileNode& block, const AnimReference& child) {
        const PString name = GetDataIDName(child.ID());
        return !name.IsEmpty() && block.AddStringChild(name);
    };
    node.AddStringChild("Type")->AddStringChild(InfoOf(selector).name);
    if (!writeChild(*node.AddStringChild("default"), defaultChild)) return false;
    PFileNode& list = *node.AddStringChild("overrides");
    // A value or a child without a name ends the writing, and the node keeps what it got until
    // then.
    for (const auto& [next, value, child] : overrides) {
        PString name;
        if (!EnumValueToName(InfoOf(selector).names, value, name) || !writeChild(*list.AddStringChild(name), child))
            return false;
    }
    return true;
}
