/*
 * Plays several animations at once on one skeleton. Step moves the clock, the parameters and each
 * layer's phase, and GoTo sets the phases; neither touches the pose, which changes only when Blend
 * puts the layers together. So a caller has to blend after moving, before it draws.
 */
#include "tools/show/anim/PlayedFigure.h"

#include <cstdio>

#include "client/anim/AimAnimator.h"
#include "client/anim/LeanAnimator.h"
#include "client/data/DataNames.h"
#include "client/data/EnumNames.h"

namespace {

// These bend what the others have given, so they come last.
bool IsBend(const AnimData& animation) {
    const uint32_t kind = animation.animator->GetTypeId();
    return kind == AimAnimator::TypeId || kind == LeanAnimator::TypeId;
}

}  // namespace

PlayedFigure::PlayedFigure(RefHandle<SetupData> setup, std::vector<RefHandle<AnimData>> animations) {
    (void)(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(255, 255));  // it stands somewhere
    // The pose needs its skeleton first, as the blender below is set up with its count of parts.
    pose.SetSetup(std::move(setup));
    std::ranges::reverse(animations);
    std::ranges::stable_partition(animations, [](const RefHandle<AnimData>& each) { return !IsBend(*each); });
    std::vector<uint32_t> modes;
    for (RefHandle<AnimData>& each : animations) {
        modes.push_back(IsBend(*each));
        layers.push_back({std::move(each), {}});
    }
    blender.Setup(modes, pose.Count());
}

void PlayedFigure::Step(float seconds, bool tellsHooks) {
    // A silent step sets the clock back to zero, so the printed times count from the last of them.
    time = tellsHooks ? time + seconds : 0;
    parameters.Update(seconds);
    for (Layer& layer : layers) {
        // Asked again at each step, with the context, before the phase moves by it.
        layer.duration = layer.animation->GetDuration(context);
        const float before = layer.phase;
        // The phase counts whole cycles too: 1.25 is a quarter into the second. An animation
        // without length stays where it is.
        if (layer.duration > 0) layer.phase += seconds / layer.duration;
        // A new cycle starts with an empty track, so that its hooks can come again.
        if (std::floor(layer.phase) != std::floor(before)) layer.track = {};
        if (tellsHooks) TellHooks(layer);
    }
}

void PlayedFigure::TellHooks(Layer& layer) {
    // The track keeps what has come before in this cycle. The sizes are noted first, and only what
    // CollectHooks adds behind them is printed.
    const size_t effects = layer.track.firedEffects.size(), weenies = layer.track.weenieHooks.size(),
                 impulses = layer.track.impulses.size();
    layer.animation->CollectHooks(context, layer.phase - std::floor(layer.phase), layer.track, false);
    const auto tell = [&](const char* what, const PString& name, float at) {
        std::printf("%6.2f s  %s: %s %s at %.2f of the cycle\n", static_cast<double>(time),
                    GetDataIDName(layer.animation->GetID()).Text(), what, name.Text(), static_cast<double>(at));
    };
    const auto nameOf = [](uint32_t group, uint32_t value) {
        PString name;
        EnumValueToName(group, value, name);
        return name;
    };
    for (size_t i = effects; i < layer.track.firedEffects.size(); i++) {
        const EffectHook& hook = layer.track.firedEffects[i];
        tell(hook.stop ? "ends" : "begins", nameOf(AnimHooks::Effects, hook.effect), hook.time);
    }
    for (size_t i = weenies; i < layer.track.weenieHooks.size(); i++)
        tell("tells", nameOf(AnimHooks::HookTypes, layer.track.weenieHooks[i].type), layer.track.weenieHooks[i].time);
    for (size_t i = impulses; i < layer.track.impulses.size(); i++)
        tell("pushes", layer.track.impulses[i].jump ? "up" : "along", layer.track.impulses[i].time);
}

void PlayedFigure::GoTo(float phase) {
    for (Layer& layer : layers) {
        layer.phase = phase;
        // Without this, hooks from before the jump would still count as come.
        layer.track = {};
    }
}

void PlayedFigure::Blend() {
    blender.BeginFrame();
    for (uint32_t i = 0; i < layers.size(); i++)
        blender.AddToLayer(context, static_cast<uint32_t>(layers.size()) - 1 - i, 1, layers[i].phase,
                           *layers[i].animation);
    // The layers are only gathered until here; Evaluate works them into the sum, and EndBlend
    // finishes the pose.
    PoseSum sum = pose.BeginBlend();
    blender.Evaluate(*this, sum);
    pose.EndBlend(0);
}
