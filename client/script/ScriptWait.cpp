#include "client/script/ScriptWait.h"

#include "core/DeferredCallQueue.h"

namespace {

class Wake final : public DeferredCall {
public:
    Wake(std::weak_ptr<OrnProcess> whose, uint32_t contextId, std::function<bool(OrnContext&)> whatIsFirst)
        : process(std::move(whose)), id(contextId), prepare(std::move(whatIsFirst)) {}

    void Run(double) override {
        const OrnProcess* const owner = process.lock().get();
        OrnContext* context = owner ? owner->FindContext(id) : nullptr;
        if (!context || !context->waitNative || context->Machine().IsRunning(*context)) return;
        const bool goesOn = !prepare || prepare(*context);
        // The process may be gone afterwards.
        if (goesOn && context->CompleteNative(context->waitNative) && context->Run() == OrnResult::Suspend) return;
        OrnContext::Release(context);
    }

private:
    const std::weak_ptr<OrnProcess> process;
    const uint32_t id;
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
    running.process->Renumber(running);
    process = running.process->Remember();
    context = running.id;
}

void ScriptWait::Push(double due, Preparation prepare) const {
    DeferredCalls().Push(MakeRef<Wake>(process, context, std::move(prepare)), due);
}

void PostFunctionCall(OrnProcess& process, uint32_t functionId) {
    DeferredCalls().Push(MakeRef<FunctionCall>(process.Remember(), functionId), 0);
}
