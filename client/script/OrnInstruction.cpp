/*
 * Keeps the whole instruction set in one list of rows and answers from it what an instruction word
 * means, which opcode a name has and how many words an instruction takes. The list is spread at
 * compile time into an array indexed by opcode, so decoding a word is a single lookup, while the
 * search by name walks the list itself. Length follows from the kind of operands alone, save for a
 * switch, whose number of cases has to be read from the code.
 */
#include "client/script/OrnInstruction.h"

#include <array>

namespace {

// The opcode stands beside the instruction because OrnInstruction does not hold it, and Find has
// to answer both.
struct Row {
    uint8_t opcode;
    OrnInstruction instruction;
};

// Operands and operation are pasted behind their enum names, so a misspelt one does not compile,
// and neither does an opcode above 255, which the braces refuse to narrow.
#define ORN_ONE(opcode, name, operands, operation)               \
    {                                                            \
        opcode, {                                                \
            name, OrnOperands::operands, OrnOperation::operation \
        }                                                        \
    }
// The 64-bit form stands 128 above the 32-bit one. Of some instructions both do the same.
#define ORN_PAIR(opcode, name, operands, operation) \
    ORN_ONE(opcode, name, operands, operation), ORN_ONE(opcode + 128, name "64", operands, operation##64)
// With 4 and "drop" this gives 4 "drop" and 132 "drop64", both doing Drop, whereas ORN_PAIR with
// 13 and "add" gives 13 doing Add and 141 doing Add64.
#define ORN_TWICE(opcode, name, operands, operation) \
    ORN_ONE(opcode, name, operands, operation), ORN_ONE(opcode + 128, name "64", operands, operation)

// Names must be unique, since Find stops at the first match, and so must opcodes, since a later
// row would replace an earlier one in Table. Operations may repeat: 47 "eq" and 72 "eq.b" both do
// Equal, and their names keep the opcodes apart in text.
constexpr Row Rows[] = {
    ORN_TWICE(1, "nop", None, Nop),
    ORN_ONE(2, "push.lit", Literal, PushLiteral),
    ORN_ONE(130, "push.lit64", Literal64, PushLiteral64),
    ORN_PAIR(3, "push.imm", SmallLiteral, PushSmall),
    ORN_TWICE(4, "drop", None, Drop),
    ORN_TWICE(5, "dropn", Count, DropMany),
    ORN_TWICE(6, "new.script", Class, NewScript),
    ORN_TWICE(7, "new.native", GlueType, NewNative),
    ORN_TWICE(8, "push.global", Global, PushGlobal),
    ORN_TWICE(9, "enter", Count, Enter),
    ORN_TWICE(10, "ret", None, Return),
    ORN_TWICE(11, "call.virt", Function, CallVirtual),
    ORN_TWICE(12, "call.native", Native, CallNative),
    ORN_PAIR(13, "add", None, Add),
    ORN_PAIR(14, "sub", None, Subtract),
    ORN_PAIR(15, "mul", None, Multiply),
    ORN_PAIR(16, "div", None, Divide),
    ORN_PAIR(17, "rem", None, Remainder),
    ORN_PAIR(18, "neg", None, Negate),
    ORN_PAIR(19, "inc", None, Increment),
    ORN_PAIR(20, "dec", None, Decrement),
    ORN_PAIR(21, "fadd", None, RealAdd),
    ORN_PAIR(22, "fsub", None, RealSubtract),
    ORN_PAIR(23, "fmul", None, RealMultiply),
    ORN_PAIR(24, "fdiv", None, RealDivide),
    ORN_PAIR(25, "fneg", None, RealNegate),
    ORN_PAIR(26, "finc", None, RealIncrement),
    ORN_PAIR(27, "fdec", None, RealDecrement),
    ORN_ONE(28, "i2f", None, IntToReal),
    ORN_ONE(156, "l2d", None, LongToDouble),
    ORN_ONE(29, "f2i", None, RealToInt),
    ORN_ONE(157, "d2l", None, DoubleToLong),
    ORN_ONE(30, "i2l", None, IntToLong),
    ORN_ONE(158, "l2i", None, LongToInt),
    ORN_ONE(31, "f2d", None, RealToDouble),
    ORN_ONE(159, "d2f", None, DoubleToReal),
    ORN_ONE(32, "f2dmark", None, MarkReal),
    ORN_ONE(160, "dmark", None, MarkDouble),
    ORN_PAIR(34, "push.local", Local, PushLocal),
    ORN_TWICE(35, "push.this", None, PushThis),
    ORN_PAIR(36, "store.local", None, StoreLocal),
    ORN_PAIR(37, "load.ref", Field, LoadReference),
    ORN_PAIR(38, "store.ref", Field, StoreReference),
    ORN_TWICE(39, "ref.local", Local, ReferLocal),
    ORN_TWICE(40, "ref.field", Count, ReferField),
    ORN_TWICE(41, "jz", Branch, JumpIfZero),
    ORN_TWICE(42, "jmp", Branch, Jump),
    ORN_TWICE(43, "switch", Switch, Switch),
    ORN_PAIR(44, "not", None, Not),
    ORN_PAIR(45, "or", None, Or),
    ORN_PAIR(46, "and", None, And),
    ORN_PAIR(47, "eq", None, Equal),
    ORN_PAIR(48, "ne", None, NotEqual),
    ORN_PAIR(49, "lt", None, Less),
    ORN_PAIR(50, "gt", None, Greater),
    ORN_PAIR(51, "le", None, LessEqual),
    ORN_PAIR(52, "ge", None, GreaterEqual),
    ORN_PAIR(53, "ult", None, UnsignedLess),
    ORN_PAIR(54, "ugt", None, UnsignedGreater),
    ORN_PAIR(55, "ule", None, UnsignedLessEqual),
    ORN_PAIR(56, "uge", None, UnsignedGreaterEqual),
    ORN_PAIR(57, "fnot", None, RealNot),
    ORN_PAIR(58, "for", None, RealOr),
    ORN_PAIR(59, "fand", None, RealAnd),
    ORN_PAIR(60, "feq", None, RealEqual),
    ORN_PAIR(61, "fne", None, RealNotEqual),
    ORN_PAIR(62, "flt", None, RealLess),
    ORN_PAIR(63, "fgt", None, RealGreater),
    ORN_PAIR(64, "fle", None, RealLessEqual),
    ORN_PAIR(65, "fge", None, RealGreaterEqual),
    ORN_PAIR(66, "bnot", None, BitNot),
    ORN_PAIR(67, "bor", None, BitOr),
    ORN_PAIR(68, "bxor", None, BitXor),
    ORN_PAIR(69, "band", None, BitAnd),
    ORN_PAIR(70, "shl", None, ShiftLeft),
    ORN_PAIR(71, "sar", None, ShiftSigned),
    ORN_ONE(72, "eq.b", None, Equal),
    ORN_ONE(73, "ne.b", None, NotEqual),
    ORN_TWICE(74, "finish", None, Finish),
    ORN_TWICE(75, "stop", None, Stop),
    ORN_TWICE(76, "stop.b", None, Stop),
    ORN_ONE(77, "store.drop", Count, StoreDrop),
    ORN_ONE(79, "call.this", Function, CallThis),
    ORN_ONE(80, "call.native.this", Native, CallNativeThis),
    ORN_ONE(81, "call.virt.local", LocalFunction, CallVirtualLocal),
    ORN_ONE(82, "call.native.local", LocalNative, CallNativeLocal),
    ORN_ONE(83, "call.virt.ref", FieldFunction, CallVirtualReference),
    ORN_ONE(84, "call.native.ref", FieldNative, CallNativeReference),
    ORN_ONE(85, "push.field", Field, PushField),
    ORN_TWICE(86, "call.direct", Offset, CallDirect),
    ORN_ONE(96, "u2l", None, UIntToLong),
    ORN_ONE(224, "l2i.b", None, LongToInt),
    ORN_PAIR(97, "shr", None, ShiftRight),
    ORN_ONE(98, "u2f", None, UIntToReal),
    ORN_ONE(226, "ul2d", None, ULongToDouble),
};

// Entries that no row fills, such as 33, keep the zeroed value: a null name and OrnOperands::None.
constexpr auto Table = [] {
    std::array<OrnInstruction, 256> table{};
    for (const Row& row : Rows)
        table[row.opcode] = row.instruction;
    return table;
}();

}  // namespace

// The mask keeps the index below 256 whatever the word holds: 0x0005010D gives 0x0D, which is 13,
// "add". An unused opcode is answered with its empty entry, so the caller has to test the name for
// null.
const OrnInstruction& OrnInstruction::Of(uint32_t word) {
    return Table[word & 0xFF];
}

// `opcode` is written only when the name is found. The pointer leads into the constant list and
// stays valid.
const OrnInstruction* OrnInstruction::Find(std::string_view name, uint8_t& opcode) {
    for (const Row& row : Rows) {
        if (name != row.instruction.name) continue;
        opcode = row.opcode;
        return &row.instruction;
    }
    return nullptr;
}

// `code` must hold at least one word, as the first is read unchecked. An opcode without a row
// counts as one word, because its empty entry has no operands.
size_t OrnInstruction::InstructionLength(std::span<const uint32_t> code) {
    // Two words, the first and one operand, fit the kinds left to the default case, including
    // those like LocalFunction.
    size_t length = 2;
    switch (Of(code[0]).operands) {
        case OrnOperands::None:
        case OrnOperands::SmallLiteral:
        case OrnOperands::Local:
        case OrnOperands::Field:
        case OrnOperands::Count:
        case OrnOperands::Branch: length = 1; break;
        case OrnOperands::Literal64: length = 3; break;
        case OrnOperands::Switch:
            // A count of 0 or less has no cases.
            length = 3;
            // The size is tested before the count is read; a switch cut off earlier keeps length 3
            // and fails the last test. Three cases give 3 + 2 * 3 = 9 words. Multiplying as size_t
            // keeps a huge count from wrapping at 32 bits.
            if (code.size() >= length && static_cast<int32_t>(code[2]) > 0) length += size_t{2} * code[2];
            break;
        default: break;
    }
    // No instruction is 0 words long, so 0 is unmistakable. A walk that adds up lengths must stop
    // on it, or it would stay in place.
    return length <= code.size() ? length : 0;
}
