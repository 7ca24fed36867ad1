#pragma once

// Work that blocks, done on a thread of its own for an owner that must not wait: the owner posts requests, the thread
// runs them one by one, and their results reach the owner's sink when the owner calls Pump.
//
// A derived class adds what the requests work with, and calls End in its destructor.

#include "online/Counted.h"
#include "online/Event.h"
#include "online/Result.h"
#include "online/RingQueue.h"
#include "online/SmartBuffer.h"
#include "online/Thread.h"

namespace online {

// Told in Pump, on the owner's thread.
class WorkerResultSink {
public:
    virtual void OnData(const SmartBuffer& data, uint32_t id, Result result) = 0;
    virtual void OnStatus(uint32_t /*first*/, uint32_t /*second*/, uint32_t /*id*/) {}
    virtual void OnError(Result result, uint32_t id) = 0;

protected:
    ~WorkerResultSink() = default;
};

class WorkerRequest : public Counted {
public:
    explicit WorkerRequest(uint32_t requestId) : id(requestId) {}

    const uint32_t id;
    virtual void Run() = 0;  // on the worker's thread
};

class WorkerBridge : protected Thread {
public:
    WorkerBridge() = default;
    ~WorkerBridge() override = default;

    // Once.
    bool Start(WorkerResultSink& resultSink);
    bool IsRunning() const { return state == State::Running; }
    // False when the thread has ended and all results were delivered.
    bool Pump();
    // The thread ends when it has run what was posted before.
    void Stop();

protected:
    bool Post(Ref<WorkerRequest> request);
    // Ends the thread, if it runs; nobody hears of results any more.
    void End();

    // For requests
    void PostData(SmartBuffer data, uint32_t id, Result result);
    void PostStatus(uint32_t first, uint32_t second, uint32_t id);
    void PostError(Result result, uint32_t id);

private:
    enum class State : uint8_t { Idle, Running, Stopping, Stopped };
    struct Outcome {
        enum class Kind : uint8_t { End, Data, Status, Error };
        Kind kind = Kind::End;
        SmartBuffer data{};
        uint32_t first = 0, second = 0, third = 0;
    };

    uint32_t Run() override;
    void OnStopRequested() override {}

    WorkerResultSink* sink = nullptr;
    State state = State::Idle;
    Event wakeUp;
    RingQueue<Ref<WorkerRequest>> requests{1024};
    RingQueue<Outcome> outcomes{256};
};

}  // namespace online
