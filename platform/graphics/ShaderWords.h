#pragma once

// The words of a shader as records, and back.
//
//   version      0xFFFE01xx a vertex shader, 0xFFFF01xx a pixel shader of version 1.xx
//   instruction  bits 0-15 its number, 16-19 how many words follow, 20-22 the result's scale, 23 clamp it to 0..1,
//                24 done at once with the instruction before
//   target       bits 0-10 the register's number, 11-15 its file, 16-19 the channels written
//   source       bits 0-15 as a target, 16-23 where its four channels come from, 24-26 what is done to them first,
//                27 negated, 28 the number is added to the address register
//   comment      0xFFFE in the low half, the number of words that follow in the high half
//   end          0x0000FFFF

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/graphics/ShaderAssembler.h"

namespace platform {

constexpr uint32_t CommentMark = 0xFFFE;

enum class ShaderOperation : uint16_t {
    Nop,
    Define,  // a constant: its register, then four floats as they are in memory
    Move,
    Add,
    Subtract,
    Multiply,
    MultiplyAdd,
    Dot3,
    Dot4,
    // vertex shaders
    Reciprocal,
    ReciprocalRoot,
    Minimum,
    Maximum,
    SetLess,
    SetGreaterEqual,
    Light,
    Distance,
    ExponentPartial,
    LogarithmPartial,
    Exponent,
    Logarithm,
    Fraction,
    Matrix4x4,
    Matrix4x3,
    Matrix3x4,
    Matrix3x3,
    Matrix3x2,
    // pixel shaders
    Interpolate,
    Choose,
    Texture,
    TextureCoordinate,
    TextureKill,
    TextureBump,
    TextureBumpLuminance,
    TextureAlphaRed,
    TextureGreenBlue,
    TextureMatrix3x2Pad,
    TextureMatrix3x2,
    TextureMatrix3x3Pad,
    TextureMatrix3x3,
    TextureMatrix3x3Specular,
    TextureMatrix3x3VertexSpecular,
    Count,
};

enum class RegisterFile : uint8_t {
    Temporary,
    Input,
    Constant,
    Address,
    Texture,
    Position,
    Fog,
    PointSize,
    Color,
    Coordinate,
    // Of fragments: the number is a place in a list of names. The linker finds a register for each.
    NamedTemporary,
    NamedConstant,
};

enum class SourceChange : uint8_t { None, Bias, SignedScale, Complement };

struct ShaderOperand {
    RegisterFile file = RegisterFile::Temporary;
    uint16_t number = 0;
    uint8_t mask = 15;                  // of a target: 1 x, 2 y, 4 z, 8 w
    uint8_t swizzle[4] = {0, 1, 2, 3};  // of a source
    SourceChange change = SourceChange::None;
    bool isNegated = false;
    bool isRelative = false;
};

struct ShaderInstruction {
    ShaderOperation operation = ShaderOperation::Nop;
    int8_t scale = 0;  // the result times 2 to this power, -1 to 2
    bool isClamped = false;
    bool isPaired = false;
    uint8_t sourceCount = 0;
    ShaderOperand target;
    ShaderOperand sources[3];
    float constant[4] = {};  // of Define
};

struct ShaderProgram {
    ShaderKind kind = ShaderKind::Vertex;
    uint8_t version = 1;  // behind the point
    std::vector<ShaderInstruction> instructions;
};

std::vector<uint32_t> PackShader(const ShaderProgram& program);
// False for words that no assembler wrote: a file, number or length out of its range.
[[nodiscard]] bool UnpackShader(std::span<const uint32_t> words, ShaderProgram& out);
// The same without version and end word.
void PackInstructions(std::span<const ShaderInstruction> instructions, std::vector<uint32_t>& out);
[[nodiscard]] bool UnpackInstructions(std::span<const uint32_t> words, ShaderKind kind,
                                      std::vector<ShaderInstruction>& out);

// Instructions of fragments, which may use the named registers: "r_..." temporaries, "c_..." constants.
[[nodiscard]] bool AssembleFragment(std::string_view text, std::span<const std::string> names,
                                    std::vector<ShaderInstruction>& out, std::string& error);

// The operations whose second source is a matrix in registers that follow one another.
struct MatrixShape {
    ShaderOperation operation;
    bool isFourWide;
    uint8_t rows;
};
// Null for all others.
const MatrixShape* FindMatrixShape(ShaderOperation operation);

// Whether the stages in front that a texture operation builds on can be there.
bool HasStagesBefore(const ShaderInstruction& instruction);

// The registers that a file has in a shader of the kind.
uint32_t RegisterCount(ShaderKind kind, RegisterFile file);

}  // namespace platform
