/*
 * Brings answers to suspended scripts through the deferred call queue. A ScriptWait notes the
 * process, the context and the number of the wait. Push queues a copy of it with what is to be
 * done first, and Wake later looks the script up again and runs it on.
 */
#include "client/script/ScriptWait.h"

#include "core/DeferredCallQueue.h"

namespace {

class Wake final : public DeferredCall {
public:
    Wake(const ScriptWait& whoWaits, std::function<bool(OrnContext&)> whatIsFirst)
        : wait(whoWaits), prepare(std::move(whatIsFirst)) {}

    void Run(double) override {
        OrnContext* context = wait.FindContext();
        // A script that is not held in a native function, or that is running just now, is left as
        // it is.
        if (!context || !context->waitNative || context->Machine().IsRunning(*context)) return;
        // Comes before CompleteNative, so that the answer is in its variable when the script goes
        // on.
        const bool goesOn = !prepare || prepare(*context);
        // The process may be gone afterwards.
        if (goesOn && context->CompleteNative(context->waitNative) && context->Run() == OrnResult::Suspend) return;
        // Reached unless the script has suspended again: a script that waits once more keeps its
        // context.
        OrnContext::Release(context);
    }

private:
    const ScriptWait wait;
    const std::function<bool(OrnContext&)> prepare;
};

class FunctionCall final : public DeferredCall {
public:
    FunctionCall(std::weak_ptr<OrnProcess> whose, uint32_t function)
        : process(std::move(whose)), functionId(function) {}

    void Run(double) override {
        OrnProcess* const owner = process.lock().get();
        if (owner) CallScript(*owner, functionId, {}, {}, ScriptWaiting::Allowed);
    }

private:
    const std::weak_ptr<OrnProcess> process;
    const uint32_t functionId;
};

}  // namespace

ScriptWait::ScriptWait(OrnContext& running) {
    if (!running.process) return;  // what initialises an object cannot wait; the machine says so
    process = running.process->Remember();
    context = running.id;
    // Makes older waits stale: once this goes from 4 to 5, a ScriptWait that holds 4 finds nobody.
    wait = ++running.waits;
}

void ScriptWait::Push(double due, Preparation prepare) const {
    DeferredCalls().Push(MakeRef<Wake>(*this, std::move(prepare)), due);
}

void PostFunctionCall(OrnProcess& process, uint32_t functionId) {
    DeferredCalls().Push(MakeRef<FunctionCall>(process.Remember(), functionId), 0);
}
