#pragma once

// The script machine: a program, the objects and contexts that run it, and what it was given to work with. It belongs
// to the thread that made it.

#include <cstdint>
#include <memory>
#include <vector>

#include "client/script/GlueModule.h"
#include "client/script/NativeResolver.h"
#include "client/script/OrnBreakpoints.h"
#include "client/script/OrnContext.h"
#include "client/script/OrnContextTable.h"
#include "client/script/OrnObjectTable.h"
#include "client/script/OrnProcess.h"
#include "client/script/OrnProgram.h"
#include "client/script/ScriptServices.h"

class OrnInterpreter {
public:
    // All of them outlive the machine. The program is loaded afterwards.
    OrnInterpreter(OrnProgram& program, NativeResolver& resolver, GlueModule& glue, ScriptServices& services);
    OrnInterpreter(const OrnInterpreter&) = delete;
    OrnInterpreter& operator=(const OrnInterpreter&) = delete;
    ~OrnInterpreter();

    OrnProgram& Program() const { return program; }
    NativeResolver& Resolver() const { return resolver; }
    GlueModule& Glue() const { return glue; }
    ScriptServices& Services() const { return services; }
    OrnObjectTable& Objects() { return objects; }
    OrnContextTable& Processes() { return processes; }
    OrnBreakpoints& Breakpoints() { return breakpoints; }

    // For processes, through which the collector finds what lies on the contexts' stacks.
    OrnContext* TakeContext() {
        OrnContext* const context = freeContexts;
        if (!context) return MakeContext();
        freeContexts = context->nextFree;
        return context;
    }
    void GiveBack(OrnContext* context) {
        breakpoints.Forget(*context);
        context->timers.reset();
        context->nextFree = freeContexts;
        freeContexts = context;
    }

    // Runs the first method of the object's class. False when it did not come to its end.
    bool RunInitialiser(OrnHandle object);

    // Null while no script runs.
    OrnContext* RunningContext() const { return innermost ? &innermost->context : nullptr; }
    // Whether the context runs, or waits for a run inside its own.
    bool IsRunning(const OrnContext& context) const {
        const Running* run = innermost;
        while (run && &run->context != &context)
            run = run->outer;
        return run != nullptr;
    }
    // The object of the process whose context runs now.
    OrnHandle CurrentObjectHandle() const;
    bool IsOwnThread() const;
    uint32_t OwnThreadId() const { return threadId; }

    // The one instance of a class, which may be stored. Null when there is no such class.
    OrnHandle ClassInstanceHandle(const PString& name);
    OrnHandle ClassInstanceHandleByIndex(int32_t classIndex);
    // Null too unless the stored object is of this class, or of one that derives from it.
    OrnHandle HandleForDataIdChecked(uint32_t dataId, int32_t classIndex);
    // Null when there is no such class.
    OrnHandle NewObjectOfClassName(const PString& name);
    // Empty for what has no class.
    PString ObjectClassName(OrnHandle object) { return program.ClassName(objects.GetObject(object)); }
    // Whether the object is of this class, or of one that derives from it.
    bool IsInstanceOf(OrnHandle object, int32_t classIndex) {
        return program.IsA(objects.GetObject(object), classIndex);
    }

    // One run inside another. Scripts that call each other through native code, or whose objects' initialisers make
    // objects, use up the native stack, so their depth has an end.
    static constexpr uint32_t MostNestedRuns = 192;
    class Running {
    public:
        explicit Running(OrnContext& runs) : machine(runs.Machine()), context(runs), outer(machine.innermost) {
            if (++machine.nestedRuns > MostNestedRuns) [[unlikely]]
                machine.StopTooDeep();
            machine.innermost = this;
        }
        Running(const Running&) = delete;
        Running& operator=(const Running&) = delete;
        ~Running() {
            machine.innermost = outer;
            if (--machine.nestedRuns == 0) machine.isStopping = false;
        }

    private:
        friend OrnInterpreter;

        OrnInterpreter& machine;
        OrnContext& context;
        const Running* const outer;
    };

    // Tells in one line why a script is stopped, and where. Without a context it is the running one.
    void ReportStop(const PString& reason, const OrnContext* context = nullptr);
    // Tells once for each function what is wrong with the way in which native code calls it.
    void ReportCall(uint32_t functionId, int32_t classIndex, const char* reason);
    // Whether every call from native code stands in the log, with its arguments and what it left.
    bool logsCalls = false;

    // For what no script can go on after: stops all that run, one inside another.
    void StopAll(const PString& reason);
    bool IsStopping() const { return isStopping; }
    bool MustStop(const OrnContext& context) const { return isStopping || context.isAbandoned; }

    // Every object that a process or a running script holds, for the collector of the machine's own table. A run's
    // context need not belong to a process, or no longer.
    template <class Visit>
    void ForEachRoot(const OrnObjectTable& table, Visit&& visit) const {
        if (&table != &objects) return;
        const auto visitStack = [&](OrnContext& context) {
            for (const OrnSlot& slot : context.Stack()) {
                if (slot.HoldsHandle()) visit(slot.Handle());
            }
        };
        for (const OrnProcess* const process : processes) {
            visit(process->Object());
            for (OrnContext* const context : process->Contexts())
                visitStack(*context);
        }
        for (const Running* run = innermost; run; run = run->outer) {
            visit(run->context.initialises);
            visitStack(run->context);
        }
    }

private:
    OrnProgram& program;
    NativeResolver& resolver;
    GlueModule& glue;
    ScriptServices& services;
    OrnObjectTable objects;
    OrnContextTable processes;
    OrnBreakpoints breakpoints{program};

    OrnContext* MakeContext();
    [[gnu::noinline]] void StopTooDeep() { StopAll("too many scripts run inside each other"); }

    std::vector<std::unique_ptr<OrnContext>> contexts;
    OrnContext* freeContexts = nullptr;
    const Running* innermost = nullptr;
    uint32_t nestedRuns = 0;
    bool isStopping = false;  // all runs, until the outermost has ended
    HashTable<uint32_t, bool> reportedCalls;
    HashTable<uint32_t, bool> reportedStops;  // by their lines
    const uint32_t threadId;
};

// --- calls from native code ---
// The game calls scripts all the time. What each call does, from taking a context to giving it back, becomes one piece
// of code wherever a call is made.

[[gnu::always_inline]] inline void OrnContext::Init(uint32_t newId, OrnProcess* ofProcess) {
    id = newId;
    process = ofProcess;
    sp = StackStart();
    fp = nullptr;
    // A context that calls nothing, or whose outermost function returns, comes to the end of all code.
    frame = frames;
    frame->ip = ip = machine.Program().Code().End();
    waitNative = 0;
    refusedArgument = 0;
    isAbandoned = false;
    initialises = NullHandle;
}

[[gnu::always_inline]] inline OrnResult OrnContext::Execute() {
    const OrnInterpreter::Running running(*this);
    return machine.MustStop(*this) ? OrnResult::Stop : Interpret(*this);
}

[[gnu::always_inline]] inline OrnResult OrnContext::Run() {
    if (timers) [[unlikely]]
        TellTimers(&ScriptServices::StartTimer);
    OrnResult result = Execute();
    if (result == OrnResult::DebugBreak) [[unlikely]]
        result = Debug();
    if (timers) [[unlikely]]
        TellTimers(&ScriptServices::StopTimer);
    return result;
}

[[gnu::always_inline]] inline OrnResult OrnContext::CallFunctionAt(int32_t place) {
    if (place != OrnLinkedCode::NoFunction) {
        if (frame + 1 == FramesEnd()) [[unlikely]]
            return StopTooDeep();
        frame->ip = ip;
        frame++;
        ip = machine.Program().Code().Words() + place;
    }
    return Run();
}

[[gnu::always_inline]] inline void OrnContext::Release(OrnContext*& context) {
    if (!context) return;
    if (context->process) {
        context->process->RemoveContext(context);
    } else {
        context->machine.GiveBack(context);
    }
    context = nullptr;
}

[[gnu::always_inline]] inline void OrnProcess::TakeId() {
    if (++lastId != 0) return;
    lastId = 1;
    isAround = true;
}

[[gnu::always_inline]] inline OrnContext* OrnProcess::AcquireContext() {
    TakeId();
    if (isAround && FindContext(lastId)) return nullptr;
    OrnContext* const context = machine.TakeContext();
    context->Init(lastId, this);
    contexts.push_back(context);
    return context;
}

[[gnu::always_inline]] inline void OrnProcess::Forget(const OrnContext& context) {
    if (contexts.back() == &context) {
        contexts.pop_back();
    } else {
        std::erase(contexts, &context);
    }
}

[[gnu::always_inline]] inline void OrnProcess::RemoveContext(OrnContext* context) {
    Forget(*context);
    machine.GiveBack(context);
}
