/*
 * Sets up a context's memory and handles its rarer turns: a stop in the debugger, which alternates
 * the console and Execute until something other than DebugBreak comes back, and the end of a
 * native call that had suspended it.
 */
#include "client/script/OrnContext.h"

#include <algorithm>

#include "client/script/OrnDebugConsole.h"
#include "client/script/OrnInterpreter.h"

OrnContext::OrnContext(OrnInterpreter& owner) : machine(owner) {
    std::fill_n(slots, MissingArguments, OrnSlot::OfHandle(NullHandle));
    Init(0, nullptr);
}

OrnResult OrnContext::CallFunction(int32_t classIndex, uint32_t functionId) {
    return CallFunctionAt(machine.Program().Code().FindFunction(classIndex, functionId));
}

OrnResult OrnContext::StopTooDeep() const {
    machine.ReportStop("too many functions call each other");
    return OrnResult::Stop;
}

OrnResult OrnContext::Debug() {
    while (OrnDebugConsole(machine).Run(*this)) {
        machine.Breakpoints().GoOn(*this);
        const OrnResult result = Execute();
        if (result != OrnResult::DebugBreak) return result;
    }
    machine.Services().Reply("<Program Terminated By Debugger>\n");
    machine.Services().EndProgram();
    return OrnResult::Stop;
}

void OrnContext::TellTimers(void (ScriptServices::*change)(uint32_t)) const {
    for (const auto& timer : *timers) {
        for (uint32_t i = 0; i < timer.value; i++)
            (machine.Services().*change)(timer.key);
    }
}

bool OrnContext::CompleteNative(uint32_t nativeId) {
    if (ip || waitNative != nativeId) return false;
    waitNative = 0;
    // Order counts: fp still is the native function's own here, so sp falls back to it before the
    // frame is popped and the caller's saved fp and ip replace the registers.
    sp = fp;
    *frame-- = {};
    fp = frame->fp;
    ip = frame->ip;
    return true;
}
