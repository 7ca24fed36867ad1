/*
 * Changes now and then between the variants of a cross-fading animation. Evaluate looks at the
 * state that the visual object keeps for one slider and, when enough time has elapsed, starts a
 * ramp to a variant drawn by chance; the inner animator then adds to the pose. ParseText fills the
 * fields that Evaluate reads, and WriteText puts them out in a form that ParseText takes.
 */
#include "client/anim/SliderAnimator.h"

#include "client/anim/MotionParamTable.h"
#include "client/anim/ReferenceAnimator.h"
#include "client/data/DataNames.h"
#include "client/data/EnumNames.h"
#include "core/Random.h"
#include "core/document/PFileNode.h"
#include "core/ids/Enumerations.h"

void SliderAnimator::Evaluate(const MotionContext& context, float weight, float phase, PoseSum& pose) {
    SliderState* const state = context.visualObject.GetSliderState(slider);
    // The limit is drawn anew at each call. With frequency 7 and variation 3 it lies between 4 and
    // 10: below 4 seconds nothing changes, past 10 a change is due, and in between each call is
    // another chance.
    if (state && !state->ramping && RandomFloat(-variation, variation) + frequency < state->elapsed) {
        if (inner.variants.empty()) return;
        const int32_t last = static_cast<int32_t>(inner.variants.size()) - 1;
        state->StartRamp(state->currentIndex, static_cast<float>(RandomInt(0, last)), rampTime);
    }
    inner.Evaluate(context, weight, phase, pose);
}

bool SliderAnimator::ParseText(PFileNode& node) {
    const PFileNode* const first = node.GetChild(0);
    PFileNode* const name = first ? first->GetSingleChild() : nullptr;
    if (!name || !first->ValueIs("slider")) {
        (first ? *first : node).ReportError("expected slider");
        return false;
    }
    if (!EnumNameToValue(enumeration::MotionParameters, name->GetString(), slider)) {
        first->ReportError("ERROR - couldn't find slider named \"%s\"\n", name->GetString());
        return false;
    }
    // Both animators must mean the same slider: the ramp is started here, and the inner one has
    // its own copy of the number.
    inner.slider = slider;

    const struct {
        const char* name;
        float& value;
    } numbers[] = {{"frequency", frequency}, {"ramptime", rampTime}, {"variation", variation}};
    for (uint32_t i = 1; i < node.ChildCount(); i++) {
        PFileNode& child = *node.GetChild(i);
        const auto number = std::ranges::find_if(numbers, [&](const auto& each) { return child.ValueIs(each.name); });
        if (number != std::end(numbers)) {
            if (!child.GetSingleChild() || !child.GetSingleChild()->GetFloat(number->value))
                child.ReportError("%s is a number", number->name);
        } else if (child.ValueIs("animations")) {
            for (const RefHandle<PFileNode>& variant : child.Children()) {
                DataID id = 0;
                // The place in this list is the number that Evaluate draws. A variant that cannot
                // be read is passed over, so later ones move up.
                if (ReadAnimatorName(*variant, variant.Get(), id)) inner.variants.emplace_back(id);
            }
        } else {
            child.ReportError("unknown keyword: %s", child.GetString());
        }
    }
    return true;
}

bool SliderAnimator::WriteText(PFileNode& node) const {
    PString name;
    if (!EnumValueToName(enumeration::MotionParameters, slider, name)) return false;
    // First, since ParseText looks for it at child 0; the others may stand in any order.
    node.AddStringChild("slider")->AddStringChild(name);
    node.AddStringChild("frequency")->NewChild()->SetFloat(frequency);
    node.AddStringChild("ramptime")->NewChild()->SetFloat(rampTime);
    node.AddStringChild("variation")->NewChild()->SetFloat(variation);
    PFileNode& animations = *node.AddStringChild("animations");
    for (const AnimReference& each : inner.variants) {
        const PString variant = GetDataIDName(each.ID());
        if (variant.IsEmpty()) return false;
        animations.AddStringChild(variant);
    }
    return true;
}
