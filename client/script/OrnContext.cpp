#include "client/script/OrnContext.h"

#include <algorithm>

#include "client/script/OrnDebugConsole.h"
#include "client/script/OrnInterpreter.h"
#include "core/GameClock.h"

OrnContext::OrnContext(OrnInterpreter& owner) : machine(owner) {
    std::fill_n(slots, MissingArguments, OrnSlot::OfHandle(NullHandle));
    Init(0, nullptr);
}

void OrnContext::Init(uint32_t newId, OrnProcess* ofProcess) {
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
    startTime = GameClock::GameTime();
    nextFree = nullptr;
    timers.reset();
}

void OrnContext::Release(OrnContext*& context) {
    if (!context) return;
    if (context->process) {
        context->process->RemoveContext(context);
    } else {
        context->machine.GiveBack(context);
    }
    context = nullptr;
}

OrnResult OrnContext::CallFunction(int32_t classIndex, uint32_t functionId) {
    return CallFunctionAt(machine.Program().Code().FindFunction(classIndex, functionId));
}

OrnResult OrnContext::CallFunctionAt(int32_t place) {
    if (place != OrnLinkedCode::NoFunction) {
        if (frame + 1 == FramesEnd()) {
            machine.ReportStop("too many functions call each other");
            return OrnResult::Stop;
        }
        frame->ip = ip;
        frame++;
        ip = machine.Program().Code().Words() + place;
    }
    return Run();
}

OrnResult OrnContext::Run() {
    const auto eachTimer = [this](void (ScriptServices::*change)(uint32_t)) {
        if (!timers) return;
        for (const auto& timer : *timers) {
            for (uint32_t i = 0; i < timer.value; i++)
                (machine.Services().*change)(timer.key);
        }
    };

    eachTimer(&ScriptServices::StartTimer);
    OrnResult result = Execute();
    while (result == OrnResult::DebugBreak) {
        if (!OrnDebugConsole(machine).Run(*this)) {
            machine.Services().Reply("<Program Terminated By Debugger>\n");
            machine.Services().EndProgram();
            result = OrnResult::Stop;
            break;
        }
        result = Execute();
    }
    eachTimer(&ScriptServices::StopTimer);
    return result;
}

bool OrnContext::CompleteNative(uint32_t nativeId) {
    if (ip || waitNative != nativeId) return false;
    waitNative = 0;
    sp = fp;
    *frame-- = {};
    fp = frame->fp;
    ip = frame->ip;
    return true;
}
