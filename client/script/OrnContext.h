#pragma once

// A running, waiting or finished piece of script: its value stack, its calls, and the machine's registers.
//
// A function finds itself between its caller's pushes and its own: `fp` is the first of its locals, below it lies the
// receiver, below that the first argument, the second and so on, and last the slot for the result. Below the stack's
// first slot lie some null handles, which a function sees that is called with too few arguments.
//
// Contexts come from a pool of the machine and return to it; nothing of one is cleared before its next user. What every
// call from native code does with one stands inline in OrnInterpreter.h.

#include <cstdint>
#include <memory>
#include <span>

#include "client/script/OrnValue.h"
#include "core/HashTable.h"

class OrnInterpreter;
class OrnProcess;
class ScriptServices;

struct OrnCallFrame {
    const uint32_t* ip = nullptr;  // where the function goes on after its own call
    OrnSlot* fp = nullptr;
};

class OrnContext {
public:
    static constexpr uint32_t StackSlots = 1536;
    static constexpr uint32_t MostFrames = 192;

    explicit OrnContext(OrnInterpreter& machine);
    OrnContext(const OrnContext&) = delete;
    OrnContext& operator=(const OrnContext&) = delete;

    void Init(uint32_t id, OrnProcess* process);
    // Gives the context back to its process and its pool, and forgets it.
    static void Release(OrnContext*& context);

    // For native code that calls a script function: push the result's slot, the arguments from the last to the first
    // and the receiver, call, and read the result. False when the stack is full.
    bool Push(OrnSlot slot) {
        if (sp == StackEnd()) return false;
        *sp++ = slot;
        return true;
    }
    template <class T>
    bool PushValue(T value, uint8_t tag = OrnTag::Of<T>) {
        if (StackEnd() - sp < SlotsOf<T>) return false;
        WriteSlots(sp, value, tag);
        sp += SlotsOf<T>;
        return true;
    }
    bool PushAll(std::span<const OrnSlot> values) {
        if (static_cast<size_t>(StackEnd() - sp) < values.size()) return false;
        OrnSlot* to = sp;
        for (const OrnSlot& value : values)
            *to++ = value;
        sp = to;
        return true;
    }
    bool PushHandle(OrnHandle handle) { return Push(OrnSlot::OfHandle(handle)); }

    // Finished too when the class has no such function; the result's slot then keeps what was pushed.
    OrnResult CallFunction(int32_t classIndex, uint32_t functionId);
    // The same for a function whose place is known; see OrnLinkedCode::FindFunction.
    OrnResult CallFunctionAt(int32_t place);
    // Goes on to the next stop. After Suspend the context must be kept, after anything else it is done.
    OrnResult Run();

    // Ends the native call that suspended the context, so that the next Run goes on behind it. False when the context
    // waits for something else.
    bool CompleteNative(uint32_t nativeId);

    std::span<OrnSlot> Stack() { return {StackStart(), sp}; }
    OrnSlot* StackStart() { return slots + MissingArguments; }
    OrnSlot* StackEnd() { return slots + MissingArguments + StackSlots; }
    // So many slots of the stack from an index on; null when they do not all exist.
    OrnSlot* StackSlot(int64_t index, uint32_t count = 1) {
        return index >= 0 && index + count <= StackSlots ? StackStart() + index : nullptr;
    }
    uint32_t SlotIndex(const OrnSlot* slot) { return static_cast<uint32_t>(slot - StackStart()); }
    OrnCallFrame* Frames() { return frames; }
    OrnCallFrame* FramesEnd() { return frames + MostFrames; }

    OrnInterpreter& Machine() const { return machine; }

    OrnSlot* sp;         // the next free slot
    OrnSlot* fp;         // the running function's first local
    const uint32_t* ip;  // the next instruction; null while a native function runs
    OrnCallFrame* frame;
    uint32_t waitNative;  // the id of the native function that suspended the context, or 0
    uint32_t id;          // within its process; 0 without one
    uint32_t waits = 0;   // how often it was remembered by somebody who has an answer for it, see ScriptWait
    OrnProcess* process;
    uint32_t refusedArgument;  // which of its arguments the native function at hand could not use, from 1 on; or 0
    bool isAbandoned;          // its process went away while it ran: it stops as soon as it can
    OrnHandle initialises;     // the object whose initialiser it runs, which lives as long
    OrnContext* nextFree;
    // Timers that run while the context does, by id, and how often each was started.
    std::unique_ptr<HashTable<uint32_t, uint32_t>> timers;

private:
    static constexpr uint32_t MissingArguments = 32;

    // Answers the first result that is not Continue. A native function may run another context inside its own call.
    OrnResult Execute();
    static OrnResult Interpret(OrnContext& context);
    // Goes on after a DebugBreak as the person at the debugger says.
    OrnResult Debug();
    OrnResult StopTooDeep() const;
    void TellTimers(void (ScriptServices::*change)(uint32_t)) const;

    OrnInterpreter& machine;
    OrnCallFrame frames[MostFrames];                   // the first belongs to no function
    OrnSlot slots[MissingArguments + StackSlots + 2];  // the last two only so that a check may point behind the end
};
