#pragma once

// Work that takes its time, as numbered operations. Each goes through the steps that its table knows, in the order of
// their priorities: a step begins something when an operation enters it, and runs the operation on when that is done.
//
// All on one thread. A step may run its operation on from within Enter; the table then moves on after Enter has
// returned.

#include <cstdint>
#include <map>
#include <vector>

#include "online/Counted.h"
#include "online/HighResClock.h"
#include "online/PSString.h"

namespace online {

enum class OperationStatus : uint32_t { Created = 0, Running = 1, Finished = 2, Cancelled = 4, Failed = 5 };

class AsyncOperationTable;

class AsyncStep : public Counted {
public:
    static constexpr int32_t Lowest = -0x7FFFFF00, Highest = 0x7FFFFEFF;
    static constexpr int32_t AfterLast = 0x7FFFFFFD;  // the highest that is free

    explicit AsyncStep(int32_t stepPriority) : priority(stepPriority) {}

    virtual void OnOperationStarted(uint32_t /*id*/) {}
    virtual void Enter(uint32_t id) = 0;
    virtual void Leave(uint32_t /*id*/, OperationStatus) {}
    virtual void OnOperationCompleted(uint32_t /*id*/, OperationStatus) {}
    virtual void OnOperationRemoved(uint32_t /*id*/) {}
    virtual void Attached() {}
    virtual void Detached() {}

    int32_t Priority() const { return priority; }

protected:
    AsyncOperationTable* Table() const { return table; }
    OperationStatus RunOperation(uint32_t id, int32_t target);
    void CancelOperation(uint32_t id);

private:
    friend class AsyncOperationTable;

    int32_t priority;
    AsyncOperationTable* table = nullptr;
};

class AsyncOperation : public Counted {
public:
    explicit AsyncOperation(uint32_t operationId) : id(operationId) {}

    const uint32_t id;
    OperationStatus status = OperationStatus::Created;
    int32_t highestPriority = INT32_MIN;  // that was reached
    double startTime = -1;
    double lastStepTime = -1;

private:
    friend class AsyncOperationTable;
    static constexpr int32_t NoTarget = -0x7FFFFFFF;

    bool isBusy = false;  // in Advance
    int32_t pendingTarget = NoTarget;
    Ref<AsyncStep> current;
    std::vector<uintptr_t> data;
};

class AsyncOperationTable {
public:
    // Where to run an operation: to the first step, to the one behind the present one, or to that of a priority or else
    // the next above it.
    static constexpr int32_t FirstStep = AsyncStep::Lowest, NextStep = 0x7FFFFFFE;

    explicit AsyncOperationTable(Ref<HighResClock> stepClock) : clock(std::move(stepClock)) {}
    AsyncOperationTable(const AsyncOperationTable&) = delete;
    AsyncOperationTable& operator=(const AsyncOperationTable&) = delete;
    // Cancels what is left. Who derives from this, or has steps that ask for what he added, cancels it before.
    virtual ~AsyncOperationTable();

    // Ids begin at 1 and are never 0.
    uint32_t NewOperation();
    OperationStatus Start(uint32_t id, int32_t target = FirstStep);
    uint32_t StartNew();
    OperationStatus Run(uint32_t id, int32_t target);
    OperationStatus Cancel(uint32_t id) { return Complete(id, OperationStatus::Cancelled); }
    // Once for each operation, which is gone then. Failed when there is no such operation.
    OperationStatus Complete(uint32_t id, OperationStatus status);

    AsyncOperation* Find(uint32_t id) const;
    std::vector<uint32_t> Ids() const;
    // Words that steps and owner keep with each operation. Who asks for a new name adds a slot for it, before there are
    // operations.
    uint32_t DataSlotForName(const PSString& name);
    void AddDataSlot() { dataSlots++; }
    uintptr_t GetData(uint32_t id, uint32_t slot) const;  // 0 when there is none
    bool SetData(uint32_t id, uint32_t slot, uintptr_t value);

    // False for a priority that is taken or not allowed.
    bool AddStep(Ref<AsyncStep> step);
    void RemoveStep(AsyncStep& step);  // operations that are in it fail

protected:
    virtual Ref<AsyncOperation> CreateRecord(uint32_t id) { return Ref(new AsyncOperation(id)); }
    virtual void OnStarted(uint32_t /*id*/) {}
    virtual void OnStatus(uint32_t /*id*/, OperationStatus) {}
    virtual void OnRemoved(uint32_t /*id*/) {}

private:
    using Steps = std::map<int32_t, Ref<AsyncStep>>;

    OperationStatus Advance(AsyncOperation& operation, int32_t target);
    Ref<AsyncStep> FindStep(const AsyncOperation& operation, int32_t target) const;
    template <class Tell>
    void TellSteps(Tell tell) const;

    const Ref<HighResClock> clock;
    Steps steps;
    std::map<uint32_t, Ref<AsyncOperation>> operations;
    std::map<std::string_view, std::pair<PSString, uint32_t>> slotsByName;
    uint32_t dataSlots = 0;
    uint32_t nextId = 1;
};

}  // namespace online
