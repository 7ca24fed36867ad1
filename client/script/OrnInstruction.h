#pragma once

// The instruction set as compiled libraries hold it. An instruction begins with a word of three fields: the opcode in
// bits 0 to 7, a tag in bits 8 to 15, and a signed or unsigned immediate in bits 16 to 31. Operand words may follow.
//
// Whoever reads or writes code knows it from this table: the linker, the assembler and the disassembler.

#include <cstdint>
#include <span>
#include <string_view>

#include "client/script/OrnOperations.h"

// What an instruction carries beside its opcode. "Small" is the immediate, "Word" the one operand word.
enum class OrnOperands : uint8_t {
    None,
    Literal,       // tag; Word: value
    Literal64,     // tag; two words: the high one, then the low one
    SmallLiteral,  // tag; Small: value
    Local,         // Small: slot from the frame's base
    Field,         // Small: slot from the start of an object or reference
    Count,         // Small, unsigned
    Branch,        // Small: bytes from the next instruction
    Switch,        // words: default branch, number of cases, value and branch of each; bytes from the end of the table
    Class,         // Word: class index
    GlueType,      // Word: type id
    Global,        // Word: number of a string constant
    Function,      // Word: function id
    Native,        // Word: native id
    Offset,        // Word: bytes from the start of the code
    LocalFunction,
    LocalNative,
    FieldFunction,
    FieldNative,
};

struct OrnInstruction {
    const char* name;  // null: there is no such opcode
    OrnOperands operands;
    OrnOperation operation;

    bool IsLiteral() const {
        return operands == OrnOperands::Literal || operands == OrnOperands::Literal64 ||
               operands == OrnOperands::SmallLiteral;
    }

    static const OrnInstruction& Of(uint32_t word);
    static const OrnInstruction* Find(std::string_view name, uint8_t& opcode);

    // The words of the instruction that `code` begins with, 0 when they go past its end.
    static size_t InstructionLength(std::span<const uint32_t> code);

    static constexpr int32_t Small(uint32_t word) { return static_cast<int32_t>(word) >> 16; }
    static constexpr uint8_t Tag(uint32_t word) { return static_cast<uint8_t>(word >> 8); }
};
