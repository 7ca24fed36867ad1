#pragma once

// Plays an object's motions by its behaviour table, and leads it from state to state: step by step along the table's
// graph. During a step there are two layers, the state that it leaves and the one that it enters; afterwards one is
// left.
//
//     MotionSequencer sequencer(visualObject);
//     if (!sequencer.SetBehaviorTable(id)) ... it stands as it stood
//     sequencer.SetMode(request, motion_state::Air);
//     sequencer.Update(seconds, true);              // every frame
//
// Who asked for a change of mode under a number hears once of it: when it is reached, impossible, or overtaken by
// another.

#include <memory>

#include "client/anim/MotionState.h"

class MotionSequencer final : public PackObj {
public:
    // In the default state of the animation system.
    explicit MotionSequencer(IMotionHost& visualObject);

    // 0 takes the table away. False when it cannot be had. All that played ends.
    bool SetBehaviorTable(DataID id);
    const BehaviorTable* Table() const { return table.Get(); }

    // --- states ---
    // False when there is no way.
    bool SetElement(uint32_t element);
    bool SetMode(uint32_t request, uint32_t mode);
    // At once.
    void ForceMode(uint32_t mode);
    uint32_t GetElement() const { return GetCurrentState().element; }
    MotionStateKey GetTargetState() const { return target; }
    MotionStateKey GetCurrentState() const { return current ? current->GetState() : target; }

    // --- motions ---
    // Without a table, a request is done at once.
    bool PlayRequest(const BehaviorParams& request);
    bool PlayMotionById(uint32_t motion) { return PlayRequest(BehaviorParams(motion)); }
    // These answer a motion_status.
    uint32_t StopMotion(uint32_t motion);
    uint32_t StopChannel(uint32_t channel);
    uint32_t StopRequestedMotions();
    void RestartIdle();
    // Ends its loop; then the request plays. One without a motion hears of the end of the first.
    void FinishLoop(uint32_t motion, const BehaviorParams& request);
    bool IsPlaying(uint32_t motion) const { return Latest() && Latest()->HasEntry(motion); }
    bool HasFlag256() const { return Latest() && Latest()->HasFlag256(); }
    void CollectListedRequests(BehaviorList& out) const {
        if (Latest()) Latest()->CollectListedRequests(out);
    }

    // --- every frame ---
    // With `apply`, somebody sees the pose.
    void Update(float seconds, bool apply);
    // For the pose. Null without a table, and when there is no change.
    MotionState* Current() const { return current.get(); }
    MotionState* Next() const { return next.get(); }
    float Progress() const { return progress; }  // from the current layer to the next

    bool Serialize(PackCursor& cursor) override;

private:
    class Call;

    MotionState* Latest() const { return next ? next.get() : current.get(); }
    // The status of the last layer.
    template <class Stop>
    uint32_t StopInLayers(const Stop& stop);
    void Advance(MotionState& layer, float seconds);
    void GiveWayToRequests(MotionState& layer);
    void StartIdle(MotionState& layer, float seconds);

    bool ChangeState(const MotionStateKey& wanted);
    float RateOf(const StateChange& change);
    void FinishStep();
    void Retire(std::unique_ptr<MotionState> layer);
    void EndPending(uint32_t status);
    // Without a word to anybody.
    void Drop();
    bool PackAll(PackCursor& cursor);

    IMotionHost& host;
    RefHandle<BehaviorTable> table;
    // Layers that a call out of themselves may have taken away. They go when the first of all calls has ended.
    std::vector<std::unique_ptr<MotionState>> retired;
    uint32_t calls = 0;
    std::unique_ptr<MotionState> current, next;
    float progress = 0;
    float rate = 0;  // progress a second
    MotionStateKey target;
    uint32_t pendingRequest = 0;  // for a mode that is not reached yet
};
