/*
 * Runs the fades and rotations that a change of state sets off on an element's own layer. Start
 * picks those that fit and records where the layer stands, and Step moves them on and drops the
 * ended ones. Progress follows game time, not the number of steps. The running ones point into the
 * state's description, which must outlive them.
 */
#include "client/ui/LayerTransitions.h"

#include <algorithm>
#include <bit>

#include "client/ui/UIElement.h"
#include "core/GameClock.h"

namespace {

bool Fits(const UITransition& each, UITransition::Trigger trigger, uint32_t otherState) {
    const bool isRun = each.kind == UITransition::Kind::Fade || each.kind == UITransition::Kind::Rotation;
    return isRun && each.trigger == trigger &&
           (each.otherState == otherState || each.otherState == ui_state::All ||
            (each.otherState == ui_state::None && otherState == 0));
}

}  // namespace

void LayerTransitions::Start(const UIStateDesc* state, Trigger trigger, uint32_t otherState, UIElement& element) {
    if (!state || !element.HasOwnLayer()) return;
    const UILayer& layer = *element.GetRootLayer();
    for (const UITransition& each : state->transitions) {
        if (!Fits(each, trigger, otherState)) continue;
        // Begins with the alpha the layer has now, so a fade that cuts into another does not jump,
        // unless its flag names a start of its own.
        Running started{&each, GameClock::GameTime(), layer.Alpha(), {}};
        if (each.kind == UITransition::Kind::Fade && each.flags & UITransition::FromStartAlpha)
            started.startAlpha = std::bit_cast<float>(each.values[1]);
        std::ranges::copy(layer.Angles(), started.startAngles);
        // The first advance comes at once; a transition without duration is done with it and is
        // not kept.
        if (!Advance(started, element)) running.push_back(started);
    }
}

bool LayerTransitions::Advance(const Running& each, UIElement& element) {
    const UITransition& what = *each.what;
    const double passed = GameClock::GameTime() - each.startTime;
    // After 0.5 of 2 seconds the share is 0.25: a fade from 1 to 0 stands at 0.75, a turn from 0
    // to 90 at 22, its fraction cut off.
    const double share = what.duration > 0 ? std::min(passed / what.duration, 1.0) : 1;
    UILayer& layer = *element.GetRootLayer();
    if (what.kind == UITransition::Kind::Fade) {
        const auto target = std::bit_cast<float>(what.values[0]);
        layer.SetAlpha(each.startAlpha + (target - each.startAlpha) * static_cast<float>(share));
    } else {
        int32_t angles[3];
        for (int i = 0; i < 3; i++) {
            const double way = static_cast<double>(static_cast<int32_t>(what.values[i])) - each.startAngles[i];
            angles[i] = each.startAngles[i] + static_cast<int32_t>(way * share);
        }
        layer.SetRotation(angles);
    }
    return share >= 1;
}

bool LayerTransitions::Step(UIElement& element) {
    // Needs at least one running transition. It is read before the ended ones are erased, since
    // afterwards there may be none to ask.
    const bool isLeaving = running.front().what->trigger == Trigger::Leave;
    std::erase_if(running, [&](const Running& each) { return Advance(each, element); });
    return isLeaving && running.empty();
}
