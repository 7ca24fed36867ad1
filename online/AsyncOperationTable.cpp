/*
 * Moves numbered operations through steps that a map keeps sorted by priority. Start marks an
 * operation as Running and hands it to Run; Run lets Advance leave one step and enter the next,
 * and once Advance answers anything but Running, Complete tells the steps and erases the
 * operation. Steps may call back into the table from within these calls, so operations are looked
 * up by id again and objects are held by a Ref while others are told.
 */
#include "online/AsyncOperationTable.h"

#include <algorithm>
#include <utility>

namespace online {

OperationStatus AsyncStep::RunOperation(uint32_t id, int32_t target) {
    return table ? table->Run(id, target) : OperationStatus::Failed;
}

void AsyncStep::CancelOperation(uint32_t id) {
    if (table) table->Cancel(id);
}

AsyncOperationTable::~AsyncOperationTable() {
    // Operations go first, while the steps that must hear of their end are still attached.
    for (const uint32_t id : Ids())
        Cancel(id);
    while (!steps.empty())
        RemoveStep(*steps.begin()->second);
}

// Steps may come and go while they are told.
template <class Tell>
void AsyncOperationTable::TellSteps(Tell tell) const {
    // The Ref keeps a step alive that is removed while it is told. Searching by priority avoids an
    // iterator that the removal has made invalid; a step added above the present one is still
    // told, one added below it is not.
    for (auto each = steps.begin(); each != steps.end();) {
        const Ref<AsyncStep> step = each->second;
        tell(*step);
        each = steps.upper_bound(step->priority);
    }
}

// --- operations ---

uint32_t AsyncOperationTable::NewOperation() {
    const uint32_t id = nextId;
    // 0 means no operation, so the ids go on at 1 after 0xFFFFFFFF.
    if (++nextId == 0) nextId = 1;
    Ref<AsyncOperation> operation = CreateRecord(id);
    if (!operation) return 0;
    // The number of slots is fixed here; one added later does not exist for this operation.
    operation->data.resize(dataSlots);
    operations[id] = std::move(operation);
    return id;
}

OperationStatus AsyncOperationTable::Start(uint32_t id, int32_t target) {
    AsyncOperation* const operation = Find(id);
    if (!operation) return OperationStatus::Failed;
    operation->status = OperationStatus::Running;
    operation->startTime = clock->Read(false);
    OnStarted(id);
    TellSteps([id](AsyncStep& step) { step.OnOperationStarted(id); });
    // By id, not by pointer: a listener may have completed the operation by now, and Run then
    // answers Failed.
    return Run(id, target);
}

uint32_t AsyncOperationTable::StartNew() {
    const uint32_t id = NewOperation();
    // An operation whose steps all run on at once ends within Start, so the id returned may
    // already be gone.
    if (id != 0) Start(id);
    return id;
}

OperationStatus AsyncOperationTable::Run(uint32_t id, int32_t target) {
    AsyncOperation* const operation = Find(id);
    if (!operation) return OperationStatus::Failed;
    const OperationStatus status = Advance(*operation, target);
    if (status != OperationStatus::Running) Complete(id, status);
    return status;
}

// With steps at 10 and 20, a target of 15 gives 20, and NextStep from 10 gives 20 too. Nothing is
// found behind 20, which Advance takes as the end.
Ref<AsyncStep> AsyncOperationTable::FindStep(const AsyncOperation& operation, int32_t target) const {
    auto found = steps.lower_bound(target);
    if (target == NextStep) found = operation.current ? steps.upper_bound(operation.current->priority) : steps.begin();
    return found != steps.end() ? found->second : Ref<AsyncStep>();
}

OperationStatus AsyncOperationTable::Advance(AsyncOperation& operation, int32_t target) {
    if (operation.isBusy) {
        // A step called Run from within Enter. The target is only noted, and the loop below takes
        // it up once Enter has returned, so steps that finish at once do not nest ever deeper.
        // Answering Running keeps the inner Run from completing the operation.
        operation.pendingTarget = target;
        return OperationStatus::Running;
    }
    // Complete may erase the operation from the table while a step is being told; this keeps it
    // alive until the loop is done.
    const Ref holder = Ref<AsyncOperation>::Share(&operation);
    operation.isBusy = true;
    do {
        // Whoever was the last step is left by the completion.
        Ref<AsyncStep> next = FindStep(operation, target);
        if (next && operation.current) {
            const Ref<AsyncStep> left = operation.current;
            left->Leave(operation.id, OperationStatus::Running);
            // Leave may have added or removed steps, so the one found before may be out of date.
            next = FindStep(operation, target);
        }
        if (operation.status != OperationStatus::Running) break;
        operation.pendingTarget = AsyncOperation::NoTarget;
        if (!next) {
            operation.isBusy = false;
            return OperationStatus::Finished;
        }
        operation.current = next;
        operation.highestPriority = std::max(operation.highestPriority, next->priority);
        operation.lastStepTime = clock->Read(false);
        next->Enter(operation.id);
        target = operation.pendingTarget;
    } while (target != AsyncOperation::NoTarget && operation.status == OperationStatus::Running);
    operation.isBusy = false;
    return operation.status;
}

OperationStatus AsyncOperationTable::Complete(uint32_t id, OperationStatus status) {
    const Ref operation = Ref<AsyncOperation>::Share(Find(id));
    if (!operation) return OperationStatus::Failed;
    // The status is set before anyone is told, so a step that completes the operation again from
    // within Leave gets the first outcome and nothing is told twice.
    if (operation->status > OperationStatus::Running) return operation->status;
    const bool wasRunning = std::exchange(operation->status, status) == OperationStatus::Running;
    const Ref<AsyncStep> last = std::exchange(operation->current, {});
    if (wasRunning && last) last->Leave(id, status);
    OnStatus(id, status);
    TellSteps([=](AsyncStep& step) { step.OnOperationCompleted(id, status); });
    OnRemoved(id);
    TellSteps([id](AsyncStep& step) { step.OnOperationRemoved(id); });
    // Erased last, so that steps and owner can still read its data slots while they are told.
    operations.erase(id);
    return status;
}

std::vector<uint32_t> AsyncOperationTable::Ids() const {
    std::vector<uint32_t> ids;
    for (const auto& [id, operation] : operations)
        ids.push_back(id);
    return ids;
}

AsyncOperation* AsyncOperationTable::Find(uint32_t id) const {
    const auto found = operations.find(id);
    return found != operations.end() ? found->second.Get() : nullptr;
}

uint32_t AsyncOperationTable::DataSlotForName(const PSString& name) {
    const auto found = slotsByName.find(name);
    if (found != slotsByName.end()) return found->second.second;
    // A new name gets the number of the slot that AddDataSlot is to make next. Until that is
    // called, another new name would get the same number.
    slotsByName.emplace(name.GetView(), std::pair(name, dataSlots));
    return dataSlots;
}

uintptr_t AsyncOperationTable::GetData(uint32_t id, uint32_t slot) const {
    const AsyncOperation* const operation = Find(id);
    return operation && slot < operation->data.size() ? operation->data[slot] : 0;
}

bool AsyncOperationTable::SetData(uint32_t id, uint32_t slot, uintptr_t value) {
    AsyncOperation* const operation = Find(id);
    if (!operation || slot >= operation->data.size()) return false;
    operation->data[slot] = value;
    return true;
}

// --- steps ---

bool AsyncOperationTable::AddStep(Ref<AsyncStep> step) {
    if (step->priority == AsyncStep::AfterLast) {
        step->priority = AsyncStep::Highest;
        // The first step to ask for AfterLast gets Highest, the second Highest - 1, and so runs
        // before the first.
        while (steps.contains(step->priority))
            step->priority--;
    }
    const bool isAllowed = step->priority >= AsyncStep::Lowest && step->priority <= AsyncStep::Highest;
    if (!isAllowed || !steps.emplace(step->priority, step).second) return false;
    step->table = this;
    step->Attached();
    return true;
}

void AsyncOperationTable::RemoveStep(AsyncStep& step) {
    const Ref holder = Ref<AsyncStep>::Share(&step);
    // Collected first, because Complete erases from the map that is being walked.
    std::vector<uint32_t> inside;
    for (const auto& [id, operation] : operations)
        if (operation->current == holder) inside.push_back(id);
    for (const uint32_t id : inside)
        Complete(id, OperationStatus::Failed);
    // The table is still set here, so Detached can use it as Attached could.
    step.Detached();
    step.table = nullptr;
    steps.erase(step.priority);
}

}  // namespace online
