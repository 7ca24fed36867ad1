// The machine's loop: reads an instruction, does it, goes on to the next.

#include <algorithm>
#include <limits>

#include "client/script/OrnContext.h"
#include "client/script/OrnInstruction.h"
#include "client/script/OrnInterpreter.h"

// Each operation ends by jumping to the next one's code. That costs a third less than one switch in a loop, because the
// processor then learns for every operation by itself what usually follows.
#pragma GCC diagnostic ignored "-Wpedantic"

namespace {

// Narrow shifts go by the low five bits of `b`, wide ones past their width by the low word of it.
template <class Word>
Word ShiftLeft(Word a, Word b) {
    if constexpr (sizeof(Word) == 4) {
        return a << (b & 31);
    } else {
        // The cut to the low word comes before the test: a count of 2^32 + 3 shifts by 3, and one
        // of 64 gives 0. C++ leaves a shift by the full width undefined, hence the test.
        const auto count = static_cast<uint32_t>(b);
        return count < 64 ? a << count : 0;
    }
}

// Fills up with the sign, where the type has one.
template <class Word>
Word ShiftRight(Word a, Word b) {
    if constexpr (sizeof(Word) == 4) {
        return a >> (b & 31);
    } else {
        const auto count = static_cast<uint32_t>(b);
        // Past the width only the sign is left: -8 becomes -1 and 8 becomes 0. For an unsigned
        // type `a < 0` is false, which gives 0.
        return count < 64 ? a >> count : a < 0 ? -1 : 0;
    }
}

template <class UInt>
UInt IsZero(UInt a) {
    // The answer keeps the operand's type, so Put gives it as many slots as the operand had; a
    // bool would get a single Int slot.
    return a == 0;
}

// Towards zero. What does not fit becomes the smallest integer.
template <class Integer, class Real>
Integer Truncate(Real value) {
    // The limit comes from the smallest integer because that is a power of two, which a float
    // holds exactly; 2147483647 would be rounded. NaN fails both comparisons and so becomes the
    // smallest integer too.
    constexpr auto limit = -static_cast<Real>(std::numeric_limits<Integer>::min());
    return value >= -limit && value < limit ? static_cast<Integer>(value) : std::numeric_limits<Integer>::min();
}

// Pushes a result with the tag of its type.
template <class T>
OrnSlot* Put(OrnSlot* sp, T value) {
    // A bool, such as a comparison yields, takes one slot as an Int, even when the operands were
    // wide.
    if constexpr (std::is_same_v<T, bool>) {
        *sp = {value, OrnTag::Int};
        return sp + 1;
    } else {
        WriteSlots(sp, value);
        return sp + SlotsOf<T>;
    }
}

// Why a native function did not run to its end.
PString NativeFault(OrnContext& context, const OrnLinkedCode::Native& native) {
    PString reason;
    const PString name = context.Machine().Resolver().NameOf(native.id);
    if (!native.function) {
        reason.Format("nobody knows %s", name);
    } else if (const uint32_t argument = std::exchange(context.refusedArgument, 0); argument > 1) {
        // refusedArgument is 0 for no refusal, 1 for the object, and from 2 on for an argument: 3
        // is reported as argument 2. The exchange clears it, so that a later fault does not report
        // it again.
        reason.Format("%s refused argument %u, which is null or of another type", name, argument - 1);
    } else {
        reason.Format(argument ? "%s refused its object, which is null or of another type" : "%s failed", name);
    }
    return reason;
}

}  // namespace

// clang-format off

// The registers live in local variables. SAVE shows them to whoever looks at the context from outside: the collector,
// native functions, the log.
#define SAVE() (context.sp = sp, context.fp = fp, context.ip = ip, context.frame = frame)
// From here on ip stands behind the instruction's first word, so ip[0] is its operand or the next
// instruction. The low byte of the word picks the label.
#define NEXT() do { word = *ip++; goto *labels[word & 0xFF]; } while (false)
#define FAIL(text) do { reason = text; goto failed; } while (false)
#define NEED(slots) do { if (sp - (slots) < bottom) [[unlikely]] goto stackEmpty; } while (false)
#define ROOM(slots) do { if (sp + (slots) > end) [[unlikely]] goto stackFull; } while (false)
#define SMALL(instruction) OrnInstruction::Small(instruction)

// The slots of an object or reference; SAVE comes first because the object may have to be loaded.
#define ADDRESS(slot, handle, offset, count)                                                          \
    OrnSlot* slot;                                                                                    \
    do {                                                                                              \
        OrnObjectRecord* const record = objects.ResidentObject(handle);                               \
        if (record && uint64_t{static_cast<uint32_t>(offset)} + (count) <= record->slotCount) [[likely]] { \
            slot = record->Slots() + (offset);                                                        \
        } else {                                                                                      \
            SAVE();                                                                                   \
            slot = objects.ValueAddress(context, handle, offset, count);                              \
            if (machine.MustStop(context)) goto interrupted;                                          \
            if (!slot) FAIL("it reaches into an object that is not there");                           \
        }                                                                                             \
    } while (false)

// `a` is the operand pushed first and lies below `b`. Both are read before Put writes, since the
// result goes into their slots.
#define BINARY(name, Type, expression)                          \
    name: {                                                     \
        NEED(2 * SlotsOf<Type>);                                \
        sp -= 2 * SlotsOf<Type>;                                \
        const auto a = ReadSlots<Type>(sp);                     \
        const auto b = ReadSlots<Type>(sp + SlotsOf<Type>);     \
        sp = Put(sp, expression);                               \
        NEXT();                                                 \
    }
#define UNARY(name, Type, expression)                           \
    name: {                                                     \
        NEED(SlotsOf<Type>);                                    \
        sp -= SlotsOf<Type>;                                    \
        const auto a = ReadSlots<Type>(sp);                     \
        sp = Put(sp, expression);                               \
        NEXT();                                                 \
    }
// Unlike the other operations this one asks for a free slot, because a narrow value may turn into
// a wide one, which takes one slot more than it leaves.
#define CONVERSION(name, Type, expression)                      \
    name: {                                                     \
        NEED(SlotsOf<Type>);                                    \
        ROOM(1);                                                \
        sp -= SlotsOf<Type>;                                    \
        const auto a = ReadSlots<Type>(sp);                     \
        sp = Put(sp, expression);                               \
        NEXT();                                                 \
    }
// The operands stay on the stack until both checks are passed, so a failure still shows them. The
// second check is for -2147483648 / -1, whose result 2147483648 is one more than an int32_t holds;
// the remainder is refused for the same operands.
#define DIVISION(name, Type, expression)                        \
    name: {                                                     \
        NEED(2 * SlotsOf<Type>);                                \
        const auto a = ReadSlots<Type>(sp - 2 * SlotsOf<Type>); \
        const auto b = ReadSlots<Type>(sp - SlotsOf<Type>);     \
        if (b == 0) FAIL("it divides by zero");                 \
        if (b == -1 && a == std::numeric_limits<Type>::min()) FAIL("the result of a division does not fit"); \
        sp = Put(sp - 2 * SlotsOf<Type>, expression);           \
        NEXT();                                                 \
    }
// Makes the narrow operation and its wide twin; LABELS lists the two in the same order.
#define BINARIES(name, family, expression)                      \
    BINARY(name, OrnNarrow::family, expression)                 \
    BINARY(name##64, OrnWide::family, expression)
#define UNARIES(name, family, expression)                       \
    UNARY(name, OrnNarrow::family, expression)                  \
    UNARY(name##64, OrnWide::family, expression)

// Keeps the way back in the caller's frame and goes to the function's first word; the Enter there
// sets fp in the new frame. NoFunction goes on behind the call and leaves the stack as it is.
// lastFrame is the last one that may be used, so the check has to come before frame++.
#define CALL(function)                                                      \
    do {                                                                    \
        const int32_t place = function;                                     \
        if (place == OrnLinkedCode::NoFunction) NEXT();                     \
        if (frame == lastFrame) FAIL("too many functions call each other"); \
        frame->ip = ip;                                                     \
        frame++;                                                            \
        ip = code.Words() + place;                                          \
        NEXT();                                                             \
    } while (false)

// A comparison and the branch behind it, whose distance the run's last instruction holds.
#define COMPARE_AND_BRANCH(length, first, second, expression)   \
    {                                                           \
        const auto a = static_cast<int32_t>(first);             \
        const auto b = static_cast<int32_t>(second);            \
        ip += (length) - 1;                                     \
        if (!(expression)) ip += SMALL(ip[-1]);                 \
        NEXT();                                                 \
    }
// Three forms of a comparison with its branch: both operands on the stack (two words), a local and
// a small number, or two locals (four words each). The operands are read before ip moves, since
// ip[0] belongs to them. The branch is taken when the comparison is false, and its distance counts
// from behind the whole run.
#define BRANCHES(name, family, expression)                                                                       \
    name##Branch:                                                                                                \
        NEED(2);                                                                                                 \
        sp -= 2;                                                                                                 \
        COMPARE_AND_BRANCH(2, sp[0].Word(), sp[1].Word(), expression)                                            \
    name##LSBranch:                                                                                              \
        COMPARE_AND_BRANCH(4, fp[SMALL(word)].Word(), SMALL(ip[0]), expression)                                  \
    name##LLBranch:                                                                                              \
        COMPARE_AND_BRANCH(4, fp[SMALL(word)].Word(), fp[SMALL(ip[0])].Word(), expression)

OrnResult OrnContext::Interpret(OrnContext& context) {
#define LABEL(name, ...) &&name,
#define LABELS(name, ...) &&name, &&name##64,
#define BRANCH_LABELS(name, ...) &&name##Branch, &&name##LSBranch, &&name##LLBranch,
    // In the order of OrnOperation.
    static const void* const labels[] = {
        ORN_OTHER_OPERATIONS(LABEL) ORN_CONVERSIONS(LABEL) ORN_BINARY_OPERATIONS(LABELS) ORN_COMPARISONS(LABELS)
            ORN_UNARY_OPERATIONS(LABELS) ORN_FUSED_OPERATIONS(LABEL) ORN_COMPARISONS(BRANCH_LABELS)};

    OrnInterpreter& machine = context.Machine();
    const OrnLinkedCode& code = machine.Program().Code();
    OrnObjectTable& objects = machine.Objects();
    OrnSlot* const bottom = context.StackStart();
    OrnSlot* const end = context.StackEnd();
    OrnCallFrame* const lastFrame = context.FramesEnd() - 1;

    // These copies are the ones that count while the loop runs. The context's own go stale until
    // the next SAVE, so whatever may look at the context needs one before it.
    const uint32_t* ip = context.ip;
    OrnSlot* sp = context.sp;
    OrnSlot* fp = context.fp;
    OrnCallFrame* frame = context.frame;
    uint32_t word = 0;
    // The last jump back and where it led. A loop's next round then need not wait for the distance to be read.
    const uint32_t* loopEnd = nullptr;
    const uint32_t* loopStart = nullptr;
    OrnHandle handle;
    const char* reason;

    // CallNative leaves ip null in the context when a native function suspends, so null here means
    // that the wait has not been ended.
    if (!ip) FAIL("it was resumed while it waits");
    NEXT();

    ORN_BINARY_OPERATIONS(BINARIES)
    ORN_COMPARISONS(BINARIES)
    ORN_UNARY_OPERATIONS(UNARIES)
    ORN_CONVERSIONS(CONVERSION)
    DIVISION(Divide, int32_t, a / b)
    DIVISION(Divide64, int64_t, a / b)
    DIVISION(Remainder, int32_t, a % b)
    DIVISION(Remainder64, int64_t, a % b)

MarkReal:
    NEED(1);
    ROOM(1);
    // The float is read before the double is written over its slot; the value grows from one slot
    // to two.
    WriteSlots(sp - 1, double{ReadSlots<float>(sp - 1)}, OrnTag::MarkedDouble);
    sp++;
    NEXT();
MarkDouble:
    NEED(2);
    WriteSlots(sp - 2, ReadSlots<double>(sp - 2), OrnTag::MarkedDouble);
    NEXT();

    // The stack and the function's own slots

Nop:
    NEXT();
PushLiteral:
    ROOM(1);
    *sp++ = {*ip++, OrnInstruction::Tag(word)};
    NEXT();
PushLiteral64:
    ROOM(2);
    // The high word comes first in the code: the words 1 and 2 make 0x100000002.
    WriteSlots(sp, ip[1] | uint64_t{ip[0]} << 32, OrnInstruction::Tag(word) | OrnTag::Wide);
    sp += 2;
    ip += 2;
    NEXT();
PushSmall:
    ROOM(1);
    *sp++ = {static_cast<uint32_t>(SMALL(word)), OrnInstruction::Tag(word)};
    NEXT();
PushSmall64:
    ROOM(2);
    // Widened as a signed number, so -1 fills both slots with set bits.
    WriteSlots(sp, int64_t{SMALL(word)}, OrnInstruction::Tag(word) | OrnTag::Wide);
    sp += 2;
    NEXT();
PushGlobal:
    ROOM(1);
    *sp++ = {*ip++, OrnTag::Handle};
    NEXT();
PushLocal:
    ROOM(1);
    *sp++ = fp[SMALL(word)];
    NEXT();
PushLocal64:
    ROOM(2);
    sp[0] = fp[SMALL(word)];
    sp[1] = fp[SMALL(word) + 1];
    sp += 2;
    NEXT();
PushThis:
    // A function's object lies right under fp, where the caller pushed it last; its other
    // arguments lie below that, its locals from fp[0] up.
    ROOM(1);
    *sp++ = {fp[-1].Word(), OrnTag::Handle};
    NEXT();
Drop:
    NEED(1);
    sp--;
    NEXT();
DropMany:
    // The count is the unsigned upper half of the word, not SMALL.
    if (sp - bottom < static_cast<ptrdiff_t>(word >> 16)) goto stackEmpty;
    sp -= word >> 16;
    NEXT();
StoreLocal:
StoreDrop: {
    NEED(2);
    // The top slot holds the target's index, counted from fp: with fp at slot 10, 2 means slot 12
    // and -1 slot 9. The index is popped, but the value under it stays on the stack, for an
    // assignment has a value itself. StackSlot gives null for a place outside the stack.
    OrnSlot* const local = context.StackSlot(fp - bottom + ptrdiff_t{(--sp)->Handle()});
    if (!local) FAIL("it writes beside its stack");
    *local = sp[-1];
    // StoreDrop carries a count in its own upper half, and DropMany reads it from the same word.
    if ((word & 0xFF) == static_cast<uint32_t>(OrnOperation::StoreDrop)) goto DropMany;
    NEXT();
}
StoreLocal64: {
    NEED(3);
    OrnSlot* const local = context.StackSlot(fp - bottom + ptrdiff_t{(--sp)->Handle()}, 2);
    if (!local) FAIL("it writes beside its stack");
    local[0] = sp[-2];
    local[1] = sp[-1];
    NEXT();
}

    // Objects and references

PushField: {
    ROOM(1);
    ADDRESS(slot, fp[-1].Handle(), SMALL(word), 1);
    *sp++ = *slot;
    NEXT();
}
LoadReference: {
    NEED(1);
    ADDRESS(slot, sp[-1].Handle(), SMALL(word), 1);
    sp[-1] = *slot;
    NEXT();
}
LoadReference64: {
    NEED(1);
    ROOM(1);
    ADDRESS(slot, sp[-1].Handle(), SMALL(word), 2);
    // Read as a whole before writing, because the first half goes over the handle's own slot.
    WriteSlots(sp - 1, ReadSlots<uint64_t>(slot), slot->Tag() | OrnTag::Wide);
    sp++;
    NEXT();
}
StoreReference: {
    NEED(2);
    // The handle is popped only after ADDRESS, whose SAVE thus still shows it and the value to the
    // collector. The value stays on the stack afterwards, as with StoreLocal.
    ADDRESS(slot, sp[-1].Handle(), SMALL(word), 1);
    sp--;
    *slot = sp[-1];
    NEXT();
}
StoreReference64: {
    NEED(3);
    ADDRESS(slot, sp[-1].Handle(), SMALL(word), 2);
    sp--;
    slot[0] = sp[-2];
    slot[1] = sp[-1];
    NEXT();
}
ReferLocal:
    ROOM(1);
    *sp++ = OrnSlot::OfHandle(OrnObjectTable::StackReference(context.SlotIndex(fp + SMALL(word))));
    NEXT();
ReferField:
    NEED(1);
    handle = sp[-1].Handle();
    // A reference into the stack is a slot's index made a handle, so the field's offset can simply
    // be added and no new reference has to be made.
    if (OrnObjectTable::IsStackReference(handle)) {
        sp[-1] = OrnSlot::OfHandle(handle + static_cast<int32_t>(word >> 16));
        NEXT();
    }
    if (!objects.IsValid(handle)) FAIL("it refers to a field of no object");
    SAVE();
    // The object is still on the stack during this call, and SAVE has shown it there. The new
    // reference then takes over its slot, which is why this path needs no ROOM.
    handle = objects.AddReference(handle, word >> 16);
    sp--;
    goto pushNew;
NewScript:
    ROOM(1);
    SAVE();
    handle = objects.CreateScriptObject(static_cast<int32_t>(*ip++), nullptr, true, false);
    goto pushNew;
NewNative: {
    ROOM(1);
    SAVE();
    const uint32_t type = *ip++;
    void* const native = machine.Glue().Create(type);
    if (!native) FAIL("it makes an object of an unknown type");
    handle = objects.AddObject(type, native);
    goto pushNew;
}
pushNew:
    // Making the object may have stopped the machine or ended the process, so this is asked before
    // the handle is pushed.
    if (machine.MustStop(context)) goto interrupted;
    *sp++ = OrnSlot::OfHandle(handle);
    NEXT();

    // Branches

Jump:
    // Distances count in words from behind the instruction: a jump at word 10 with distance 3
    // leads to word 14.
    ip += SMALL(word);
    NEXT();
JumpBack:
    // ip behind the jump identifies it. As long as the same jump is met again, loopStart is used
    // as it is; an inner loop replaces the pair, and the outer jump then works its target out
    // anew.
    if (ip != loopEnd) {
        loopEnd = ip;
        loopStart = ip + SMALL(word);
    }
    ip = loopStart;
    NEXT();
JumpIfZero:
    NEED(1);
    if ((--sp)->Word() == 0) ip += SMALL(word);
    NEXT();
Switch: {
    NEED(1);
    const uint32_t value = (--sp)->Word();
    // Behind the Switch stand the distance for no match, the number of entries, and the entries,
    // each a value and a distance. All distances count from behind the table. With the entries 5
    // to 10 and 7 to 20 and 30 for no match, 7 goes on 20 words behind it, 6 goes on 30. Of equal
    // values the first wins.
    auto distance = static_cast<int32_t>(ip[0]);
    const uint32_t* entry = ip + 2;
    // A negative count is taken as an empty table; otherwise the loop below would start behind its
    // end.
    ip = entry + 2 * std::max(static_cast<int32_t>(ip[1]), 0);
    for (; entry != ip; entry += 2) {
        if (entry[0] != value) continue;
        distance = static_cast<int32_t>(entry[1]);
        break;
    }
    ip += distance;
    NEXT();
}

    // Calls

Enter: {
    const OrnLinkedCode::Function& function = code.FunctionAt(word >> 8);
    // Checked once for the whole function: `below` slots have to lie under fp for the arguments,
    // and `above` have to be free over it. The local operands in the function are then used
    // without a check of their own.
    if (sp - bottom < ptrdiff_t{function.below}) FAIL("it has too few arguments");
    if (end - sp < ptrdiff_t{function.above}) goto stackFull;
    frame->fp = fp = sp;
    // Locals start as Unset, so nothing that an earlier call left in these slots shows through.
    for (const OrnSlot* const stop = sp + function.locals; sp != stop; sp++)
        *sp = OrnSlot::Unset();
    NEXT();
}
Return:
    // Drops the locals and whatever was pushed after them. The arguments lie below fp and stay for
    // the caller, whose fp and ip come from its own frame.
    sp = fp;
    frame--;
    fp = frame->fp;
    ip = frame->ip;
    NEXT();
CallDirect:
    // Moved before CALL, which keeps ip as the place to return to; otherwise the function would
    // come back to the operand.
    ip++;
    CALL(static_cast<int32_t>(ip[-1]));
CallThis:
    ROOM(1);
    *sp++ = {fp[-1].Word(), OrnTag::Handle};
    goto CallVirtual;
CallVirtualLocal:
    ROOM(1);
    *sp++ = fp[SMALL(word)];
    goto CallVirtual;
CallVirtualReference: {
    NEED(1);
    ADDRESS(slot, sp[-1].Handle(), SMALL(word), 1);
    sp[-1] = *slot;
    goto CallVirtual;
}
CallVirtual: {
    const uint32_t operand = *ip++;
    // An exact call has its function's place in the operand and needs no look at the receiver.
    // Shifting left and back removes the top bit and spreads the one below it as the sign:
    // 0x80000005 gives 5, and 0xFFFFFFFF gives -1.
    if (operand & OrnLinkedCode::ExactCall) CALL(static_cast<int32_t>(operand << 1) >> 1);
    NEED(1);
    const OrnObjectRecord* receiver = objects.ResidentObject(sp[-1].Handle());
    if (!receiver) {
        SAVE();
        // This way may load the object, hence the SAVE before it and the question after it whether
        // the script may go on.
        receiver = objects.EntryObject(sp[-1].Handle());
        if (machine.MustStop(context)) goto interrupted;
    }
    const OrnLinkedCode::Class* const type = receiver ? code.FindClass(receiver->classIndex) : nullptr;
    // Without an exact call the operand is an index into the functions of the receiver's class, so
    // it must be below that class's count.
    if (!type || operand >= type->functionCount) {
        FAIL(receiver ? "it calls a method of an object that has none"
                      : "it calls a method of an object that is not there");
    }
    CALL(type->functions[operand]);
}
CallNativeThis:
    ROOM(1);
    *sp++ = {fp[-1].Word(), OrnTag::Handle};
    goto CallNative;
CallNativeLocal:
    ROOM(1);
    *sp++ = fp[SMALL(word)];
    goto CallNative;
CallNativeReference: {
    NEED(1);
    ADDRESS(slot, sp[-1].Handle(), SMALL(word), 1);
    sp[-1] = *slot;
    goto CallNative;
}
CallNative: {
    const OrnLinkedCode::Native& native = code.NativeAt(*ip++);
    OrnResult result = OrnResult::Stop;
    if (native.function) [[likely]] {
        if (frame == lastFrame) FAIL("too many functions call each other");
        frame->ip = ip;
        // The native function gets a frame of its own, with fp and sp both at the caller's sp, so
        // its arguments lie under fp as a script function's do. The null ip marks the context as
        // waiting, should the function suspend.
        frame[1] = {nullptr, sp};
        context.frame = frame + 1;
        context.fp = context.sp = sp;
        context.ip = nullptr;
        result = native.function(context);
        if (machine.MustStop(context)) goto interrupted;
        // The local registers were not touched by the call, so going on needs nothing restored.
        if (result == OrnResult::Continue) [[likely]] NEXT();
        if (result == OrnResult::Suspend) {
            // Returns without SAVE, so the context keeps the native function's frame and the null
            // ip while it waits.
            context.waitNative = native.id;
            return result;
        }
    }
    // Puts the caller's registers back into the context, so that the report tells of the script's
    // place and not of the native frame. A native function that nobody knows comes here too, its
    // result still Stop.
    SAVE();
    if (result == OrnResult::Stop) machine.ReportStop(NativeFault(context, native));
    return result;
}

    // Runs of instructions. The operands of those behind the first stand at ip[0] and on.

MoveL:
    // Goes from local to local without the stack, so neither NEED nor ROOM is asked. The `ip +=`
    // in these runs steps over the words behind the first, also those that are not read.
    fp[SMALL(ip[0])] = fp[SMALL(word)];
    ip += 2;
    NEXT();
SetL:
    fp[SMALL(ip[0])] = {static_cast<uint32_t>(SMALL(word)), OrnInstruction::Tag(word)};
    ip += 2;
    NEXT();
PopL:
    NEED(1);
    fp[SMALL(word)] = *--sp;
    ip += 1;
    NEXT();
IncrementL:
    // The sum is unsigned, so 2147483647 wraps to -2147483648 instead of being undefined.
    fp[SMALL(ip[1])] = {fp[SMALL(word)].Word() + 1, OrnTag::Int};
    ip += 3;
    NEXT();
IncrementLJumpBack:
    fp[SMALL(ip[1])] = {fp[SMALL(word)].Word() + 1, OrnTag::Int};
    ip += 4;
    // JumpBack expects its own word in `word` and ip right behind it, both for the distance and to
    // know the loop again.
    word = ip[-1];
    goto JumpBack;
AddS:
    NEED(1);
    sp[-1] = {sp[-1].Word() + static_cast<uint32_t>(SMALL(word)), OrnTag::Int};
    ip += 1;
    NEXT();
AddLS:
    ROOM(1);
    *sp++ = {fp[SMALL(word)].Word() + static_cast<uint32_t>(SMALL(ip[0])), OrnTag::Int};
    ip += 2;
    NEXT();
AddLL:
    ROOM(1);
    *sp++ = {fp[SMALL(word)].Word() + fp[SMALL(ip[0])].Word(), OrnTag::Int};
    ip += 2;
    NEXT();
AddLLToL:
    fp[SMALL(ip[2])] = {fp[SMALL(word)].Word() + fp[SMALL(ip[0])].Word(), OrnTag::Int};
    ip += 4;
    NEXT();
SubtractS:
    NEED(1);
    sp[-1] = {sp[-1].Word() - static_cast<uint32_t>(SMALL(word)), OrnTag::Int};
    ip += 1;
    NEXT();
SubtractLS:
    ROOM(1);
    *sp++ = {fp[SMALL(word)].Word() - static_cast<uint32_t>(SMALL(ip[0])), OrnTag::Int};
    ip += 2;
    NEXT();
SubtractLL:
    ROOM(1);
    *sp++ = {fp[SMALL(word)].Word() - fp[SMALL(ip[0])].Word(), OrnTag::Int};
    ip += 2;
    NEXT();
SetField: {
    NEED(1);
    // The offset comes from the run's second word. The value is popped after ADDRESS, so it is
    // still on the stack if the object has to be loaded; unlike StoreReference, this run takes it
    // off.
    ADDRESS(slot, fp[-1].Handle(), SMALL(ip[0]), 1);
    *slot = *--sp;
    ip += 2;
    NEXT();
}
AddToL:
    NEED(2);
    sp -= 2;
    fp[SMALL(ip[0])] = {sp[0].Word() + sp[1].Word(), OrnTag::Int};
    ip += 2;
    NEXT();
PushLSL:
    // One check covers all three pushes.
    ROOM(3);
    sp[0] = fp[SMALL(word)];
    sp[1] = {static_cast<uint32_t>(SMALL(ip[0])), OrnInstruction::Tag(ip[0])};
    sp[2] = fp[SMALL(ip[1])];
    sp += 3;
    ip += 2;
    NEXT();
DropJumpIfZero:
    // `<=`, because the value to test lies under the dropped ones: a count of 2 needs three slots.
    // After the subtraction sp points at that value, already popped but still readable.
    if (sp - bottom <= static_cast<ptrdiff_t>(word >> 16)) goto stackEmpty;
    sp -= (word >> 16) + 1;
    word = *ip++;
    if (sp->Word() == 0) ip += SMALL(word);
    NEXT();
DropJumpBack:
    if (sp - bottom < static_cast<ptrdiff_t>(word >> 16)) goto stackEmpty;
    sp -= word >> 16;
    word = *ip++;
    goto JumpBack;
PushLAskNativeL:
    ROOM(1);
    *sp++ = fp[SMALL(word)];
    // Loads the next word of the run and falls through, so AskNativeL finds its operand as if it
    // had been reached by itself.
    word = *ip++;
AskNativeL:
    ROOM(1);
    *sp++ = {static_cast<uint32_t>(SMALL(word)), OrnInstruction::Tag(word)};
    // CallNativeLocal takes its local from `word` and the native function's number from ip, so the
    // run's next word has to be fetched first.
    word = *ip++;
    goto CallNativeLocal;
CallNativeF: {
    ROOM(1);
    ADDRESS(slot, fp[-1].Handle(), SMALL(word), 1);
    *sp++ = *slot;
    // Steps over the run's second word, so that CallNative reads the number behind it.
    ip++;
    goto CallNative;
}
    ORN_COMPARISONS(BRANCHES)

    // The debugger's mark in front of an instruction
Break:
    // Back onto the mark, so that the context names this instruction and a script that is let go
    // on starts with it again.
    ip--;
    SAVE();
    if (machine.Breakpoints().StopsAt(context)) return OrnResult::DebugBreak;
    // When it does not stop, the instruction that the mark covers is done as usual, with ip behind
    // its first word; the mark stays in the code.
    word = code.WordUnderBreak(ip++);
    goto *labels[word & 0xFF];

    // Ends

Finish:
    SAVE();
    // In the outermost frame ip is moved to the end of the code; in an inner one it stays behind
    // this instruction.
    if (frame == context.Frames()) context.ip = code.End();
    return OrnResult::Finished;
Stop:
    SAVE();
    return OrnResult::Stop;
interrupted:
    // A machine that is stopping ends the script without a report; otherwise MustStop held because
    // of the process, and that is reported.
    if (machine.IsStopping()) goto Stop;
    FAIL("its process went away");
stackEmpty:
    FAIL("it takes from an empty stack");
stackFull:
    FAIL("its stack is full");
Trap:
    // The reason is packed into the instruction itself; from here it falls through into the common
    // failure.
    reason = OrnLinkedCode::ReasonOf(word);
failed:
    // SAVE before the report, so that ReportStop finds the registers of the failing place. ip is
    // already behind the instruction's first word there.
    SAVE();
    machine.ReportStop(reason);
    return OrnResult::Stop;
}

// clang-format on
