/*
 * Replays the effect of each instruction on a model of the stack that holds, for each slot, the
 * kind of value and whether a call may write its result there. Follow takes the instructions in
 * order, sets up the stack where a branch arrives, lets Apply push and pop, and has Call compare
 * the top slots with a native function's declaration. Kind Nothing stands for what is not known
 * and fits whatever is wanted, so a doubt brings no message.
 */
#include "tools/scriptmaker/CallChecker.h"

#include <algorithm>

#include "client/script/OrnValue.h"
#include "platform/Format.h"

namespace {

using Kind = NativeValue::Kind;

size_t WidthOf(Kind kind) {
    return kind == Kind::Nothing ? 0 : NativeValue{kind}.IsWide() ? 2 : 1;
}

// What is known of a slot that holds this. Tags do not tell all kinds of number apart.
Kind KnownAs(Kind kind) {
    switch (kind) {
        case Kind::UInt:
        case Kind::Bool: return Kind::Int;
        case Kind::UInt64: return Kind::Int64;
        case Kind::Word:
        case Kind::Word64: return Kind::Nothing;
        default: return kind;
    }
}

// An argument of kind UInt is looked for as Int, because KnownAs keeps no sign. Unread takes
// whatever is there.
bool KindFits(Kind found, Kind wanted) {
    switch (wanted) {
        case Kind::Unread: return true;
        case Kind::Word: return found == Kind::Int || found == Kind::Float;
        case Kind::Word64: return found == Kind::Int64 || found == Kind::Double;
        default: return found == KnownAs(wanted);
    }
}

template <class T>
constexpr Kind KindOf() {
    if (std::is_floating_point_v<T>) return sizeof(T) == 8 ? Kind::Double : Kind::Float;
    return sizeof(T) == 8 ? Kind::Int64 : Kind::Int;
}

Kind KindOfTag(uint8_t tag) {
    switch (tag) {
        case OrnTag::Handle: return Kind::Object;
        case OrnTag::Int: return Kind::Int;
        case OrnTag::Real: return Kind::Float;
        case OrnTag::Int64: return Kind::Int64;
        case OrnTag::Double: return Kind::Double;
        default: return Kind::Nothing;
    }
}

// What an operation that only computes takes, in slots, and what it leaves.
struct Computation {
    // The types are deduced from a function pointer, and the slots of its operands are added up.
    // An operation without operands would not compile here, as the sum has no start value.
    template <class Result, class... Values>
    constexpr Computation(OrnOperation which, Result (*)(Values...))
        : operation(which), taken((SlotsOf<Values> + ...)), result(KindOf<Result>()) {}

    OrnOperation operation;
    size_t taken;
    Kind result;
};

// The machine's own lists tell the types. Nothing is computed here.
template <class Word>
Word ShiftLeft(Word, Word);
template <class Word>
Word ShiftRight(Word, Word);
template <class UInt>
UInt IsZero(UInt);
template <class Integer, class Real>
Integer Truncate(Real);

// clang-format off
#define ONE(name, Type, expression) \
    Computation(OrnOperation::name, +[]([[maybe_unused]] Type a) -> decltype(expression) { return {}; }),
// The lambda is never run: its decltype gives the result type, and the plus sign turns it into the
// function pointer that Computation takes.
#define TWO(name, Type, expression)                                                                                    \
    Computation(OrnOperation::name,                                                                                    \
                +[]([[maybe_unused]] Type a, [[maybe_unused]] Type b) -> decltype(expression) { return {}; }),
#define ONE_OF_BOTH(name, family, expression) ONE(name, OrnNarrow::family, expression) ONE(name##64, OrnWide::family, expression)
#define TWO_OF_BOTH(name, family, expression) TWO(name, OrnNarrow::family, expression) TWO(name##64, OrnWide::family, expression)
constexpr Computation Computations[] = {
    ORN_BINARY_OPERATIONS(TWO_OF_BOTH) ORN_COMPARISONS(TWO_OF_BOTH) ORN_UNARY_OPERATIONS(ONE_OF_BOTH) ORN_CONVERSIONS(ONE)
    TWO(Divide, int32_t, a / b) TWO(Divide64, int64_t, a / b) TWO(Remainder, int32_t, a % b) TWO(Remainder64, int64_t, a % b)
    ONE(MarkReal, float, double{a}) ONE(MarkDouble, double, a)
};
// clang-format on

}  // namespace

std::string CallChecker::Follow(size_t start, std::span<const uint32_t> words, const NativeImport* native) {
    // Words without a name may do anything.
    if (start != next) Lose();
    // Must be set before Apply, since Branch counts distances from the following instruction.
    next = start + words.size();
    // An earlier jump leads here. The deeper of the two stacks counts, and the kinds are
    // forgotten, as the ways may have left different values. The stack is known again even behind
    // a Return, because Branch records only stacks that were known.
    if (const auto branch = branches.find(start); branch != branches.end()) {
        stack.resize(std::max(stack.size(), branch->second));
        isKnown = true;
        Forget();
    }
    Apply(words);
    if (!native) return {};
    if (!native->declaration.empty()) return Call(*native);
    // Without a declaration nobody can tell which slots the call has written to, so their kinds no
    // longer count.
    Forget();
    return {};
}

void CallChecker::Apply(std::span<const uint32_t> words) {
    using enum OrnOperation;
    const OrnInstruction& instruction = OrnInstruction::Of(words[0]);
    const int32_t small = OrnInstruction::Small(words[0]);
    const size_t count = words[0] >> 16;
    const auto* const computation = std::ranges::find(Computations, instruction.operation, &Computation::operation);
    if (computation != std::end(Computations)) {
        Pop(computation->taken);
        return Push(computation->result, WidthOf(computation->result));
    }
    switch (instruction.operation) {
        case PushLiteral:
        case PushSmall: return Push(KindOfTag(OrnInstruction::Tag(words[0])), 1, true);
        case PushLiteral64:
        case PushSmall64: return Push(KindOfTag(OrnInstruction::Tag(words[0]) | OrnTag::Wide), 2, true);
        case PushThis:
        case PushGlobal:
        case NewScript:
        case NewNative: return Push(Kind::Object);
        case ReferField: Pop(1); [[fallthrough]];
        case ReferLocal: return Push(Kind::Reference);
        case LoadReference: Pop(1); [[fallthrough]];
        case PushLocal:
        case PushField: return Push(Kind::Nothing);
        case LoadReference64: Pop(1); [[fallthrough]];
        case PushLocal64: return Push(Kind::Nothing, 2);

        case Drop:
        // A store takes away only the slot number or address; the stored value stays until a later
        // drop.
        case StoreLocal:
        case StoreLocal64:
        case StoreReference:
        case StoreReference64: return Pop(1);
        case DropMany: return Pop(count);
        case StoreDrop: return Pop(1 + count);

        case Enter:
            branches.clear();
            stack.clear();
            isKnown = true;
            return;
        // The tested value is popped before the branch is recorded, since it is gone at the
        // target, too.
        case JumpIfZero: return Pop(1), Branch(small);
        case Switch:
            Pop(1);
            Branch(static_cast<int32_t>(words[1]));
            for (size_t i = 4; i < words.size(); i += 2)
                Branch(static_cast<int32_t>(words[i]));
            return Lose();
        case Jump: Branch(small); [[fallthrough]];
        case Return:
        case Finish:
        case Stop: return Lose();

        // The receiver stays, and some slot may have a result.
        case CallVirtualReference: Pop(1); [[fallthrough]];
        case CallThis:
        case CallVirtualLocal: Push(Kind::Nothing); [[fallthrough]];
        case CallVirtual:
        case CallDirect: return Forget();

        case CallNativeThis: return Push(Kind::Object);
        case CallNativeReference: Pop(1); [[fallthrough]];
        case CallNativeLocal: return Push(Kind::Nothing);
        default: return;
    }
}

void CallChecker::Push(Kind kind, size_t slots, bool isFree) {
    stack.resize(stack.size() + slots, {kind, isFree});
}

void CallChecker::Pop(size_t slots) {
    if (slots > stack.size()) isKnown = false;
    stack.resize(stack.size() - std::min(slots, stack.size()));
}

void CallChecker::Lose() {
    stack.clear();
    isKnown = false;
}

void CallChecker::Forget() {
    std::ranges::fill(stack, Slot());
}

// Loops find the stack as it was when they began.
void CallChecker::Branch(int32_t distance) {
    // A backward jump leads to code that has been followed already, so nothing is recorded for it.
    if (!isKnown || distance < 0) return;
    // Distances count bytes and positions count words: with next at 10, a distance of 12 leads to
    // 13.
    size_t& slots = branches[next + static_cast<size_t>(distance) / 4];
    slots = std::max(slots, stack.size());
}

// The first argument lies uppermost, so the walk goes down from the top through the arguments and
// then on to the slots for the result.
std::string CallChecker::Call(const NativeImport& native) {
    const auto fault = [&](const std::string& what) { return native.declaration + ": " + what; };
    size_t at = stack.size();
    for (size_t i = 0; i < native.arguments.size(); i++) {
        const Kind wanted = native.arguments[i];
        for (size_t slot = 0; slot < WidthOf(wanted); slot++) {
            // Running out of slots is a fault only when the stack is known from the function's
            // start.
            if (at == 0) return isKnown ? fault("too few values are pushed") : std::string();
            const Kind found = stack[--at].kind;
            if (found == Kind::Nothing || KindFits(found, wanted)) continue;
            return fault(platform::Format("value %u has the type %s", i + 1, NativeValue::Names[found]));
        }
    }
    for (size_t slot = 0; slot < WidthOf(native.result); slot++) {
        if (at == 0 ? isKnown : !stack[at - 1].isFree) return fault("a literal must be pushed first, for the result");
        if (at == 0) return {};
        // A result is no literal: a second call that wants to write over it is told to push a new
        // one.
        stack[--at] = {KnownAs(native.result), false};
    }
    return {};
}
