/*
 * Moves a skeleton by the motions that a sequencer plays on it. Update advances the parameters
 * first and the sequencer second, so animations read this frame's values; the sequencer then calls
 * back into UpdatePose. There the entries of its one or two layers go into the blender, weighted
 * by how far the change of state has come, and the blender's sum becomes the pose.
 */
#include "client/anim/MotionFigure.h"

#include "client/data/FetchData.h"

bool MotionFigure::Init(DataID setup, DataID map, DataID behavior) {
    pose.SetSetup(FetchData<SetupData>(setup));
    animations = FetchData<AnimMap>(map);
    // A behaviour id of 0 succeeds in SetBehaviorTable but leaves no table, so the table is asked
    // for separately before it is read.
    if (pose.Count() < 2 || !animations || !sequencer.SetBehaviorTable(behavior) || !sequencer.Table()) return false;
    blender.Setup(sequencer.Table()->wordsB, pose.Count());
    return true;
}

RefHandle<AnimData> MotionFigure::Find(uint32_t animationKey) const {
    const DataID id = animations ? animations->GetAnimation(animationKey) : 0;
    return id ? FetchData<AnimData>(id) : RefHandle<AnimData>();
}

// An animation of 0.5 seconds gives 2 cycles a second. A missing one, or one without length, gives
// 0 and false, which keeps a motion from starting.
bool MotionFigure::GetCycleRate(const MotionContext& layer, uint32_t animationKey, float& rate) {
    const RefHandle<AnimData> animation = Find(animationKey);
    const float seconds = animation ? animation->GetDuration(layer) : 0;
    rate = seconds > 0 ? 1 / seconds : 0;
    return rate > 0;
}

bool MotionFigure::GetLoopRange(const MotionContext& layer, uint32_t animationKey, float& start, float& end) {
    const RefHandle<AnimData> animation = Find(animationKey);
    return animation && animation->GetLoop(layer, start, end);
}

void MotionFigure::Update(float seconds) {
    parameters.Update(seconds);
    sequencer.Update(seconds, true);
}

void MotionFigure::Add(MotionState& layer, float weight) {
    for (auto& [motion, entry] : layer.Playing()) {
        RefHandle<AnimData> animation = Find(entry.animationKey);
        if (!animation) continue;
        animation->CollectHooks(layer.Context(), entry.time, entry, !entry.envelope);
        if (entry.weight > 0)
            blender.AddToLayer(layer.Context(), entry.channel, entry.weight * weight, entry.time, *animation);
        playing.push_back(std::move(animation));
    }
}

void MotionFigure::UpdatePose(bool apply) {
    blender.BeginFrame();
    playing.clear();
    // At a progress of 0.25 the layer that is left counts 0.75 and the one entered 0.25.
    const float share = sequencer.Next() ? sequencer.Progress() : 0;
    if (sequencer.Current()) Add(*sequencer.Current(), 1 - share);
    if (sequencer.Next()) Add(*sequencer.Next(), share);
    if (!apply) return;
    PoseSum sum = pose.BeginBlend();
    blender.Evaluate(*this, sum);
    pose.EndBlend(0);
}
