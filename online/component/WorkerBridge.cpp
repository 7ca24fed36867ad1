/*
 * Passes requests to a worker thread and outcomes back through two ring queues. After Start, Post
 * queues a request and wakes the thread, Run works the queue off, and the requests report through
 * PostData, PostStatus and PostError. Pump then unpacks those outcomes for the sink. Run leaves
 * state alone and tells of its end by an End outcome, which Pump turns into Stopped.
 */
#include "online/component/WorkerBridge.h"

namespace online {

bool WorkerBridge::Start(WorkerResultSink& resultSink) {
    if (state != State::Idle) return false;
    sink = &resultSink;
    wakeUp.Create();
    state = Thread::Start() ? State::Running : State::Stopped;
    return IsRunning();
}

bool WorkerBridge::Post(Ref<WorkerRequest> request) {
    return IsRunning() && requests.Push(std::move(request)) && wakeUp.Set();
}

void WorkerBridge::Stop() {
    if (!IsRunning()) return;
    state = State::Stopping;
    // An empty request marks the end; it queues behind the earlier ones, so Run finishes those
    // first.
    requests.Push({});
    wakeUp.Set();
}

void WorkerBridge::End() {
    Stop();
    Join();
    state = State::Stopped;
}

uint32_t WorkerBridge::Run() {
    while (wakeUp.Wait()) {
        for (Ref<WorkerRequest> request; requests.Pop(request); request = {}) {
            if (!request) {
                outcomes.Push({});
                return 0;
            }
            request->Run();
        }
    }
    return 0;
}

bool WorkerBridge::Pump() {
    if (state == State::Stopped) return false;
    for (Outcome outcome; outcomes.Pop(outcome);) {
        const auto& [kind, data, first, second, third] = outcome;
        switch (kind) {
            case Outcome::Kind::End: state = State::Stopped; return false;
            case Outcome::Kind::Data: sink->OnData(data, first, second); break;
            case Outcome::Kind::Status: sink->OnStatus(first, second, third); break;
            case Outcome::Kind::Error: sink->OnError(first, second); break;
        }
    }
    return true;
}

// Here the id stands in first and the result in second; PostError has them the other way round, as
// Pump unpacks each kind.
void WorkerBridge::PostData(SmartBuffer data, uint32_t id, Result result) {
    outcomes.Push({Outcome::Kind::Data, std::move(data), id, result});
}
void WorkerBridge::PostStatus(uint32_t first, uint32_t second, uint32_t id) {
    outcomes.Push({Outcome::Kind::Status, {}, first, second, id});
}
void WorkerBridge::PostError(Result result, uint32_t id) {
    outcomes.Push({Outcome::Kind::Error, {}, result, id});
}

}  // namespace online
