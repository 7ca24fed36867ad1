#pragma once

// What the machine can do: each operation is one piece of code in OrnDispatcher.cpp.
//
// An operation that only computes is listed here with its expression, and the dispatcher makes its code from the list:
// of one value `a`, or of `a` and the value `b` above it. Each comes in two widths: Int, UInt and Real are those of
// OrnNarrow, and in NAME64 those of OrnWide. Truth values are 32-bit integers in both.
//
// The fused operations at the end do the work of a run of instructions that compilers write again and again. The linker
// puts them in place of the run's first instruction; the others stay as they were, and the fused operation reads their
// operands. So a branch into the middle of a run finds what it expects.

#include <cstdint>

struct OrnNarrow {
    using Int = int32_t;
    using UInt = uint32_t;
    using Real = float;
};
struct OrnWide {
    using Int = int64_t;
    using UInt = uint64_t;
    using Real = double;
};

// clang-format off
#define ORN_BINARY_OPERATIONS(X)                       \
    X(Add,                  UInt, a + b)               \
    X(Subtract,             UInt, a - b)               \
    X(Multiply,             UInt, a * b)               \
    X(BitOr,                UInt, a | b)               \
    X(BitXor,               UInt, a ^ b)               \
    X(BitAnd,               UInt, a & b)               \
    X(ShiftLeft,            UInt, ShiftLeft(a, b))     \
    X(ShiftRight,           UInt, ShiftRight(a, b))    \
    X(ShiftSigned,          Int,  ShiftRight(a, b))    \
    X(Or,                   Int,  a != 0 || b != 0)    \
    X(And,                  Int,  a != 0 && b != 0)    \
    X(UnsignedLess,         UInt, a < b)               \
    X(UnsignedGreater,      UInt, a > b)               \
    X(UnsignedLessEqual,    UInt, a <= b)              \
    X(UnsignedGreaterEqual, UInt, a >= b)              \
    X(RealAdd,              Real, a + b)               \
    X(RealSubtract,         Real, a - b)               \
    X(RealMultiply,         Real, a * b)               \
    X(RealDivide,           Real, a / b)               \
    X(RealOr,               Real, a != 0 || b != 0)    \
    X(RealAnd,              Real, a != 0 && b != 0)    \
    X(RealEqual,            Real, a == b)              \
    X(RealNotEqual,         Real, a != b)              \
    X(RealLess,             Real, a < b)               \
    X(RealGreater,          Real, a > b)               \
    X(RealLessEqual,        Real, a <= b)              \
    X(RealGreaterEqual,     Real, a >= b)

// Apart from the others because branches are fused with them.
#define ORN_COMPARISONS(X)         \
    X(Equal,        Int, a == b)   \
    X(NotEqual,     Int, a != b)   \
    X(Less,         Int, a < b)    \
    X(Greater,      Int, a > b)    \
    X(LessEqual,    Int, a <= b)   \
    X(GreaterEqual, Int, a >= b)

#define ORN_UNARY_OPERATIONS(X)            \
    X(Negate,        UInt, 0 - a)          \
    X(Increment,     UInt, a + 1)          \
    X(Decrement,     UInt, a - 1)          \
    X(BitNot,        UInt, ~a)             \
    X(Not,           UInt, IsZero(a))      \
    X(RealNegate,    Real, -a)             \
    X(RealIncrement, Real, a + 1)          \
    X(RealDecrement, Real, a - 1)          \
    X(RealNot,       Real, a == 0)

// Of one width to another: name, type of `a`, expression.
#define ORN_CONVERSIONS(X)                                    \
    X(IntToReal,      int32_t,  static_cast<float>(a))        \
    X(UIntToReal,     uint32_t, static_cast<float>(a))        \
    X(IntToLong,      int32_t,  int64_t{a})                   \
    X(UIntToLong,     uint32_t, uint64_t{a})                  \
    X(LongToInt,      int64_t,  static_cast<int32_t>(a))      \
    X(LongToDouble,   int64_t,  static_cast<double>(a))       \
    X(ULongToDouble,  uint64_t, static_cast<double>(a))       \
    X(RealToInt,      float,    Truncate<int32_t>(a))         \
    X(DoubleToLong,   double,   Truncate<int64_t>(a))         \
    X(RealToDouble,   float,    double{a})                    \
    X(DoubleToReal,   double,   static_cast<float>(a))

#define ORN_OTHER_OPERATIONS(X)                                                          \
    X(Trap) X(Nop) X(Finish) X(Stop) X(Break)                                            \
    X(PushLiteral) X(PushLiteral64) X(PushSmall) X(PushSmall64) X(PushGlobal)            \
    X(PushLocal) X(PushLocal64) X(PushThis) X(PushField)                                 \
    X(Drop) X(DropMany) X(StoreLocal) X(StoreLocal64) X(StoreDrop)                       \
    X(LoadReference) X(LoadReference64) X(StoreReference) X(StoreReference64)            \
    X(ReferLocal) X(ReferField) X(NewScript) X(NewNative)                                \
    X(Divide) X(Divide64) X(Remainder) X(Remainder64) X(MarkReal) X(MarkDouble)          \
    X(Jump) X(JumpBack) X(JumpIfZero) X(Switch)                                          \
    X(Enter) X(Return) X(CallDirect) X(CallVirtual) X(CallThis)                          \
    X(CallNative) X(CallNativeThis) X(CallVirtualLocal) X(CallNativeLocal)               \
    X(CallVirtualReference) X(CallNativeReference)

// Name, and the run that it stands for. Only the last instruction of a run may have more than one word. L is a local, S
// a small literal, ToL a result that goes into a local.
#define ORN_FUSED_OPERATIONS(X)                                                          \
    X(MoveL,              PushLocal, PushSmall, StoreDrop)                               \
    X(SetL,               PushSmall, PushSmall, StoreDrop)                               \
    X(PopL,               PushSmall, StoreDrop)                                          \
    X(IncrementL,         PushLocal, Increment, PushSmall, StoreDrop)                    \
    X(IncrementLJumpBack, PushLocal, Increment, PushSmall, StoreDrop, JumpBack)          \
    X(AddS,               PushSmall, Add)                                                \
    X(AddLS,              PushLocal, PushSmall, Add)                                     \
    X(AddLL,              PushLocal, PushLocal, Add)                                     \
    X(AddLLToL,           PushLocal, PushLocal, Add, PushSmall, StoreDrop)               \
    X(SubtractS,          PushSmall, Subtract)                                           \
    X(SubtractLS,         PushLocal, PushSmall, Subtract)                                \
    X(SubtractLL,         PushLocal, PushLocal, Subtract)                                \
    X(SetField,           PushThis, StoreReference, Drop)                               \
    X(AddToL,             Add, PushSmall, StoreDrop)                                     \
    X(PushLSL,            PushLocal, PushSmall, PushLocal)                               \
    X(DropJumpIfZero,     DropMany, JumpIfZero)                                          \
    X(DropJumpBack,       DropMany, JumpBack)                                            \
    X(AskNativeL,         PushSmall, CallNativeLocal)                                    \
    X(PushLAskNativeL,    PushLocal, PushSmall, CallNativeLocal)                         \
    X(CallNativeF,        PushField, CallNative)
// clang-format on

// Each comparison comes with three more: with the branch behind it, and with two locals, or a local and a small
// literal, in front of it besides.
enum class OrnOperation : uint8_t {
#define ORN_NAME(name, ...) name,
#define ORN_BOTH_WIDTHS(name, ...) name, name##64,
#define ORN_BRANCHES(name, ...) name##Branch, name##LSBranch, name##LLBranch,
    ORN_OTHER_OPERATIONS(ORN_NAME) ORN_CONVERSIONS(ORN_NAME) ORN_BINARY_OPERATIONS(ORN_BOTH_WIDTHS)
        ORN_COMPARISONS(ORN_BOTH_WIDTHS) ORN_UNARY_OPERATIONS(ORN_BOTH_WIDTHS) ORN_FUSED_OPERATIONS(ORN_NAME)
            ORN_COMPARISONS(ORN_BRANCHES)
};
