/*
 * Keeps one layer of motions for the state the object is in and a second while it goes over to
 * another, and drives both each frame. Requests go to the latest layer, which is the one being
 * entered if there is one. ChangeState starts a single step along the table's graph, FinishStep
 * makes the entered layer the current one, and Update starts the following step until the target
 * is reached. Calls to the host may come back in and change the layers or the table, so much of
 * the order here, and the renewed checks after such calls, exist for that.
 */
#include "client/anim/MotionSequencer.h"

#include <limits>

#include "client/anim/AnimSystemTable.h"
#include "client/anim/AnimationEffectQueue.h"
#include "client/data/FetchData.h"
#include "core/ids/MotionStates.h"

// Into the sequencer, by whoever plays its motions or hears of them.
class MotionSequencer::Call {
public:
    // Each public entry that may lead to the host holds one of these. Nested entries raise the
    // count further, so a layer whose own method is still running further up the stack is not
    // destroyed by an inner call.
    explicit Call(MotionSequencer& ofSequencer) : sequencer(ofSequencer) { sequencer.calls++; }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;
    ~Call() {
        if (--sequencer.calls == 0) sequencer.retired.clear();
    }

private:
    MotionSequencer& sequencer;
};

MotionSequencer::MotionSequencer(IMotionHost& visualObject)
    : host(visualObject), target{GetSystemDefaultElement(), GetSystemDefaultMode()} {}

void MotionSequencer::Drop() {
    Retire(std::move(current));
    Retire(std::move(next));
    table.Release();
    progress = rate = 0;
}

bool MotionSequencer::SetBehaviorTable(DataID id) {
    const Call call(*this);
    // Requests are stopped and the waiting mode is answered while the layers still exist, since
    // Drop clears them without reporting to those who asked.
    StopRequestedMotions();
    EndPending(motion_status::Dropped);
    Drop();
    table = id ? FetchData<BehaviorTable>(id) : RefHandle<BehaviorTable>();
    if (!table) return id == 0;
    target.mode = table->defaultMode;
    current = std::make_unique<MotionState>(*this, host);
    current->Init(target, nullptr);
    return true;
}

// --- layers ---

// Its memory stays, since the call may come out of it.
void MotionSequencer::Retire(std::unique_ptr<MotionState> layer) {
    if (!layer) return;
    // Clear takes back what the motions did to the object, such as effects and faded parts. The
    // layer then waits in the list until the outermost call ends.
    layer->Clear();
    retired.push_back(std::move(layer));
}

void MotionSequencer::StartIdle(MotionState& layer, float seconds) {
    // A callback may have retired this layer since the caller picked it. Idle motions started in
    // it then would belong to no state.
    const bool isThere = &layer == current.get() || &layer == next.get();
    if (isThere && layer.TakeIdle()) layer.PlayIdleMotions(seconds);
}

void MotionSequencer::GiveWayToRequests(MotionState& layer) {
    if (!layer.TakeBusy()) return;
    for (const uint32_t motion : MotionState::IdleMotions)
        layer.StopMotion(motion);
}

template <class Stop>
uint32_t MotionSequencer::StopInLayers(const Stop& stop) {
    const Call call(*this);
    if (!current) return motion_status::Done;
    uint32_t status = stop(*current);
    // The first stop can reach the host, which may finish or drop layers, so next is read only
    // now, and the latest layer is asked for again below.
    if (next) status = stop(*next);
    if (Latest()) StartIdle(*Latest(), 0);
    return status;
}

uint32_t MotionSequencer::StopMotion(uint32_t motion) {
    return StopInLayers([motion](MotionState& layer) { return layer.StopMotion(motion); });
}

uint32_t MotionSequencer::StopChannel(uint32_t channel) {
    return StopInLayers([channel](MotionState& layer) { return layer.StopChannel(channel); });
}

uint32_t MotionSequencer::StopRequestedMotions() {
    return StopInLayers([](MotionState& layer) { return layer.StopRequestedMotions(), motion_status::Done; });
}

void MotionSequencer::RestartIdle() {
    const Call call(*this);
    for (const auto layer : {&next, &current}) {
        if (*layer) (*layer)->StopClearableMotions();
        if (*layer) StartIdle(**layer, 0);
    }
}

bool MotionSequencer::PlayRequest(const BehaviorParams& request) {
    const Call call(*this);
    if (!current) {
        if (request.requestId) host.ReportMotionStatus(request.requestId, motion_status::Done);
        return true;
    }
    // During a step the layer being left plays the motion too, as an echo, so that it shows at
    // full strength while the two are blended. The request's number stays with the latest layer
    // alone, which makes one report of it.
    if (next) current->PlayEcho(request);
    MotionState& layer = *Latest();
    const bool plays = layer.PlayMotion(request);
    GiveWayToRequests(layer);
    return plays;
}

void MotionSequencer::FinishLoop(uint32_t motion, const BehaviorParams& request) {
    const Call call(*this);
    if (!current) return;
    current->EndLoop(motion);
    if (next) next->EndLoop(motion);
    MotionState& layer = *Latest();
    // Without a motion the request is only a number, which is tied to the end of the motion whose
    // loop was just ended.
    if (!request.IsSet()) return layer.SetRequest(motion, request.requestId);
    if (!layer.PlayMotion(request)) return;
    if (MotionEntry* const entry = layer.FindEntry(request.motion)) entry->isMarked = entry->altReport = true;
}

// --- states ---

void MotionSequencer::EndPending(uint32_t status) {
    // The number is taken out before the host hears of it. A new request made inside that call can
    // then wait in its place, and the old one is answered once.
    if (const uint32_t request = std::exchange(pendingRequest, 0)) host.NotifyModeRequest(request, status);
}

void MotionSequencer::FinishStep() {
    // The entered layer becomes the current one and leaves next empty in one move, before Retire
    // clears the old layer and can reach the host.
    Retire(std::exchange(current, std::move(next)));
    progress = rate = 0;
    if (GetCurrentState() == target) EndPending(motion_status::Done);
}

// Begins the first step toward the wanted state. False leaves the target and both layers as they
// were when the table knows no way. A step under way is completed at once, so no more than two
// layers exist.
bool MotionSequencer::ChangeState(const MotionStateKey& wanted) {
    if (!current) return false;
    const MotionStateKey left = current->GetState(), here = Latest()->GetState();
    MotionStateKey step;
    if (here != wanted && !table->FindNextState({here, wanted}, step)) return false;
    // Who turns back on his way goes on from where he is.
    const float share = next && step == left ? 1 - progress : 0;
    if (next) FinishStep();
    // Finishing the step may have told the host, which can take the table away from within that
    // call.
    if (!current) return false;
    target = wanted;
    if (here == wanted) return true;

    const StateChange change{here, step};
    next = std::make_unique<MotionState>(*this, host);
    next->Init(step, current.get());
    if (!next) return true;  // somebody heard of it, and wanted something else
    progress = share;
    rate = RateOf(change);
    return true;
}

// It takes as long as its motion, if it has one. Without any time, it is over in the next update.
float MotionSequencer::RateOf(const StateChange& change) {
    const float time = table->GetTransitionTime(change);
    const float ofTime = time > 0 ? 1 / time : std::numeric_limits<float>::infinity();
    const TransitionExtras* const found = table->GetTransitionExtras(change);
    if (!found) return ofTime;
    // Copied, because playing the motion below can lead the host to give the object another table,
    // and the found record belongs to this one.
    const TransitionExtras extras = *found;
    float ofMotion = 0;
    if (extras.motion) {
        // The motion is looked up in the state being entered, as that is the layer which will play
        // it. A motion of half a second gives a rate of 2, which goes before the table's own time.
        const MotionAnimation animation = table->Lookup({change.to, extras.motion});
        if (animation.IsSet()) host.GetCycleRate(Latest()->Context(), animation.animationKey, ofMotion);
        PlayMotionById(extras.motion);
    }
    if (AnimationEffectQueue* const queue = host.GetEffectQueue()) {
        if (extras.startKey1) queue->AddStartRecord(extras.startKey1, 0, 1);
        if (extras.startKey2) queue->AddStartRecord(extras.startKey2, 1, 1);
    }
    return ofMotion > 0 ? ofMotion : ofTime;
}

bool MotionSequencer::SetElement(uint32_t element) {
    const Call call(*this);
    if (!current || element == target.element || ChangeState({element, target.mode})) return true;
    // The new element may not know the wanted mode. Ground is tried then, and a waiting mode
    // request ends as interrupted, because its mode is no longer the target.
    if (!ChangeState({element, motion_state::Ground})) return false;
    EndPending(motion_status::Interrupted);  // that was another mode
    return true;
}

bool MotionSequencer::SetMode(uint32_t request, uint32_t mode) {
    const Call call(*this);
    const auto answer = [&](uint32_t status) {
        if (request) host.NotifyModeRequest(request, status);
        return status != motion_status::Impossible;
    };
    if (!current) {
        target.mode = mode;
        return answer(motion_status::Done);
    }
    // It is the target that is compared, not the state reached so far, so asking again for a mode
    // on its way starts no second change.
    if (mode == target.mode) {
        if (request == 0) return true;
        if (!pendingRequest) return answer(motion_status::Done);
        EndPending(motion_status::Done);
        // One number can wait at a time: the older has been answered, and the newer takes its
        // place.
        pendingRequest = request;
        return true;
    }
    EndPending(motion_status::Interrupted);
    if (!ChangeState({target.element, mode})) return answer(motion_status::Impossible);
    if (target.mode != mode) return answer(motion_status::Interrupted);  // by who heard of the change
    if (!next) return answer(motion_status::Done);
    pendingRequest = request;
    return true;
}

void MotionSequencer::ForceMode(uint32_t mode) {
    const Call call(*this);
    EndPending(motion_status::Dropped);
    progress = rate = 0;
    target.mode = mode;
    if (!current || (!next && current->GetState().mode == mode)) return;
    // Whoever hears of what ends here may give the body another table, and then that holds.
    MotionState* const left = current.get();
    if (next) next->StopRequestedMotions();
    if (current.get() != left) return;
    Retire(std::move(next));
    auto layer = std::make_unique<MotionState>(*this, host);
    // The new layer takes over from the old one before the two are exchanged, so motions known to
    // both states go on where they were.
    layer->Init({left->GetState().element, mode}, left);
    if (current.get() == left) left->StopRequestedMotions();
    if (current.get() == left) std::swap(current, layer);
    // After the swap this holds the old layer. If a callback changed the current one, no swap took
    // place and the layer just made goes instead.
    Retire(std::move(layer));
}

// --- every frame ---

void MotionSequencer::Advance(MotionState& layer, float seconds) {
    layer.Update(seconds);
    StartIdle(layer, seconds);
}

void MotionSequencer::Update(float seconds, bool apply) {
    const Call call(*this);
    if (!current) return;
    Advance(*current, seconds);
    if (next) Advance(*next, seconds);
    if (next) {
        // An infinite rate is handled apart, because in a frame of 0 seconds the product with it
        // would be no number, and the step would not end.
        progress = std::isinf(rate) ? 1 : progress + seconds * rate;
        if (progress >= 1) FinishStep();
    }
    // A way of several states goes on here in the same frame in which a step was finished.
    if (!next && GetCurrentState() != target) (void)ChangeState(target);
    // The pose comes before the effects, since a host may gather the hooks of the playing
    // animations while it builds the pose.
    host.UpdatePose(apply);
    for (const auto layer : {&current, &next}) {
        if (*layer) (*layer)->ApplyEffects();
    }
}

bool MotionSequencer::Serialize(PackCursor& cursor) {
    const Call call(*this);
    if (!cursor.IsUnPacking()) return PackAll(cursor);
    Drop();
    const bool isRead = PackAll(cursor) && std::isfinite(progress);
    // What was read in part is thrown away, and so are layers without a table. Either leaves next
    // empty, so the code below runs with both layers present.
    if (!isRead || !table) Drop();
    if (!next) return isRead;
    // A motion that both layers hold belongs to the one being entered. Its twin in the layer being
    // left becomes an echo, so effects and reports don't come twice.
    for (auto& [motion, entry] : current->Playing()) {
        if (next->HasEntry(motion)) entry.BecomeEcho();
    }
    return true;
}

bool MotionSequencer::PackAll(PackCursor& cursor) {
    bool isEnabled = current != nullptr;
    if (!PackBool32(cursor, isEnabled)) return false;
    if (isEnabled) {
        bool isChanging = next != nullptr;
        DataID tableId = table ? table->GetID() : 0;
        const auto packLayer = [&](std::unique_ptr<MotionState>& layer) {
            if (!layer) layer = std::make_unique<MotionState>(*this, host);
            return layer->Serialize(cursor);
        };
        // The table's id follows the layers in the stream, so while the layers are read there is
        // no table yet that they could look into.
        if (!packLayer(current) || !PackBool32(cursor, isChanging) || (isChanging && !packLayer(next)) ||
            !PackUInt32(cursor, tableId)) {
            return false;
        }
        if (!table && tableId) table = FetchData<BehaviorTable>(tableId);
    }
    return PackFields(cursor, progress, rate, target, pendingRequest);
}
