/*
 * Writes a shader program, given as a list of instructions, as shader language source for the
 * vertex or the pixel stage. Registers become variables or macros of fixed names, operands become
 * expressions over them, and Fill puts these into templates in place of $1, $2 and so on. Both
 * stages share the operand, constant and arithmetic text; matrix products belong to the vertex
 * stage and texture instructions to the pixel stage. Named registers must have been replaced by
 * numbered ones before, as they yield no text here.
 */
#include <algorithm>
#include <bit>

#include "platform/graphics/ShaderBlocks.h"
#include "platform/graphics/ShaderTextParts.h"

namespace platform {

namespace {

std::string RegisterText(ShaderKind kind, const ShaderOperand& operand) {
    const std::string number = Number(operand.number);
    switch (operand.file) {
        case RegisterFile::Temporary: return "r" + number;
        case RegisterFile::Input: return kind == ShaderKind::Vertex ? "v" + number : "color" + number;
        case RegisterFile::Constant:
            // The k names are macros and cannot be indexed, so a relative read goes through the
            // function that ConstantText writes.
            if (operand.isRelative) return "Constant(a0 + " + number + ")";
            return "k" + number;
        case RegisterFile::Texture: return "t" + number;
        case RegisterFile::Position: return "gl_Position";
        case RegisterFile::Fog: return "fog";
        case RegisterFile::PointSize: return "size";
        case RegisterFile::Color: return "color" + number;
        case RegisterFile::Coordinate: return "o" + number;
        case RegisterFile::Address: return "a0";
        case RegisterFile::NamedTemporary:
        case RegisterFile::NamedConstant: break;  // the linker has replaced them
    }
    return {};
}

// The register `row` places behind the operand's own, for operations that take a matrix.
std::string OperandText(ShaderKind kind, ShaderOperand operand, uint32_t row = 0) {
    constexpr std::string_view letters = "xyzw";
    operand.number = static_cast<uint16_t>(operand.number + row);
    // A register past the last has no declaration, so it reads as zeros; this also covers a matrix
    // whose later rows run over the end. A relative index is known only when the shader runs, and
    // Constant checks it there.
    if (!operand.isRelative && operand.number >= RegisterCount(kind, operand.file)) return "vec4(0)";
    std::string text = RegisterText(kind, operand);
    std::string channels;
    for (const uint8_t channel : operand.swizzle)
        channels += letters[channel];
    if (channels != letters) text += "." + channels;
    // The order counts: channels are chosen first, then the change applies, and the sign comes
    // last. A negated, biased r0 with its w in all channels becomes (-(r0.wwww - 0.5)).
    if (operand.change == SourceChange::Bias) text = "(" + text + " - 0.5)";
    if (operand.change == SourceChange::SignedScale) text = "(2.0 * " + text + " - 1.0)";
    if (operand.change == SourceChange::Complement) text = "(1.0 - " + text + ")";
    return operand.isNegated ? "(-" + text + ")" : text;
}

// Bit 0 stands for x and bit 3 for w, so mask 5 gives "xz".
std::string Channels(uint8_t mask) {
    std::string channels;
    for (int i = 0; i < 4; i++) {
        if (mask >> i & 1) channels += "xyzw"[i];
    }
    return channels;
}

// What an operation yields, always four channels.
std::string_view ArithmeticText(ShaderOperation operation) {
    switch (operation) {
        case ShaderOperation::Move: return "$1";
        case ShaderOperation::Add: return "$1 + $2";
        case ShaderOperation::Subtract: return "$1 - $2";
        case ShaderOperation::Multiply: return "$1 * $2";
        case ShaderOperation::MultiplyAdd: return "$1 * $2 + $3";
        case ShaderOperation::Dot3: return "vec4(dot($1.xyz, $2.xyz))";
        case ShaderOperation::Dot4: return "vec4(dot($1, $2))";
        case ShaderOperation::Reciprocal: return "vec4(Reciprocal($1.w))";
        case ShaderOperation::ReciprocalRoot: return "vec4(Reciprocal(sqrt(abs($1.w))))";
        case ShaderOperation::Minimum: return "min($1, $2)";
        case ShaderOperation::Maximum: return "max($1, $2)";
        // The comparison yields booleans, which vec4 turns into 1.0 and 0.0 for each channel.
        case ShaderOperation::SetLess: return "vec4(lessThan($1, $2))";
        case ShaderOperation::SetGreaterEqual: return "vec4(greaterThanEqual($1, $2))";
        case ShaderOperation::Light: return "Light($1)";
        case ShaderOperation::Distance: return "vec4(1.0, $1.y * $2.y, $1.z, $2.w)";
        // For w = 2.5 this gives 4.0, 0.5, about 5.657 and 1.0.
        case ShaderOperation::ExponentPartial: return "vec4(exp2(floor($1.w)), fract($1.w), exp2($1.w), 1.0)";
        case ShaderOperation::LogarithmPartial: return "LogarithmPartial(abs($1.w))";
        case ShaderOperation::Exponent: return "vec4(exp2($1.w))";
        // Least keeps the logarithm of zero finite, at about -126.
        case ShaderOperation::Logarithm: return "vec4(log2(max(abs($1.w), Least)))";
        case ShaderOperation::Fraction: return "fract($1)";
        // mix weighs its second argument by the third: where $1 is 1 the result is $2, where it is
        // 0 it is $3.
        case ShaderOperation::Interpolate: return "mix($3, $2, $1)";
        case ShaderOperation::Choose: return "($1.w > 0.5 ? $2 : $3)";
        default: return "vec4(0)";
    }
}

// ArithmeticText's templates use these names, so this text has to stand before main. frexp gives a
// mantissa from 0.5 up to 1, hence the shift by one: for 10 it gives 0.625 and exponent 4, and
// LogarithmPartial returns 3, 1.25, about 3.32 and 1.
constexpr char VertexHelpers[] = R"(
const float Most = 3.4e38, Least = 1.2e-38;
float Reciprocal(float x) { return x == 0.0 ? Most : 1.0 / x; }
vec4 Light(vec4 s) {
    float shine = s.x > 0.0 && s.y > 0.0 ? pow(s.y, clamp(s.w, -127.9961, 127.9961)) : 0.0;
    return vec4(1.0, max(s.x, 0.0), shine, 1.0);
}
vec4 LogarithmPartial(float x) {
    if (x == 0.0) return vec4(-Most, 1.0, -Most, 1.0);
    int exponent;
    float mantissa = frexp(x, exponent);
    return vec4(float(exponent - 1), mantissa * 2.0, log2(x), 1.0);
}
)";

// Each row is the dot product of the first operand with a register of the second, counted up from
// the one it names. Rows that the shape lacks are 0.0, so the result still has four channels for
// the target's mask to choose from.
std::string MatrixText(const MatrixShape& shape, const ShaderInstruction& instruction) {
    std::string text = "vec4(";
    const std::string vector = OperandText(ShaderKind::Vertex, instruction.sources[0]);
    for (uint32_t row = 0; row < 4; row++) {
        const std::string other = OperandText(ShaderKind::Vertex, instruction.sources[1], row);
        if (row) text += ", ";
        text +=
            row >= shape.rows ? "0.0" : Fill(shape.isFourWide ? "dot($1, $2)" : "dot($1.xyz, $2.xyz)", vector, other);
    }
    return text + ")";
}

// Constants are read under one name each: the block's member, or the value that the shader itself defines.
std::string ConstantText(const ShaderProgram& program) {
    const bool isVertex = program.kind == ShaderKind::Vertex;
    const uint32_t count = RegisterCount(program.kind, RegisterFile::Constant);
    std::string definitions, choices;
    std::vector<bool> isDefined(count);
    for (const ShaderInstruction& instruction : program.instructions) {
        if (instruction.operation != ShaderOperation::Define) continue;
        const uint32_t number = instruction.target.number;
        // The number must lie below count, as this index is not checked.
        isDefined[number] = true;
        std::string value;
        for (const float part : instruction.constant) {
            // The bits are written instead of decimals so that the value arrives exactly: 1.0
            // becomes uintBitsToFloat(1065353216u).
            value += (value.empty() ? "" : ", ") + Fill("uintBitsToFloat($1u)", Number(std::bit_cast<uint32_t>(part)));
        }
        // With #undef in front, a number may be defined twice and the later value holds. The
        // choices return the macro, not the value, so relative reads see that later value too.
        definitions += Fill("#undef k$1\n#define k$1 vec4($2)\n", Number(number), value);
        choices += Fill("    if (i == $1) return k$1;\n", Number(number));
    }
    std::string text;
    // Only numbers without a definition read the block. The pixel stage clamps those to -1..1,
    // while values that the shader defines stay as they are.
    for (uint32_t i = 0; i < count; i++) {
        if (!isDefined[i])
            text += Fill(isVertex ? "#define k$1 c[$1]\n" : "#define k$1 clamp(p[$1], -1.0, 1.0)\n", Number(i));
    }
    text += definitions;
    if (isVertex) {
        // This stands behind the definitions because it uses their k names. They are tried before
        // the block, and an index outside 0..95 gives zeros.
        text += "vec4 Constant(int i) {\n" + choices + "    return i >= 0 && i < 96 ? c[i] : vec4(0);\n}\n";
    }
    return text;
}

std::string TextureText(const ShaderInstruction& instruction) {
    const uint32_t stage = instruction.target.number;
    // At stage 0 or 1 these subtractions wrap around, which does no harm as long as only the
    // matrix operations use the names; those need one or two stages in front of them.
    const std::string own = Number(stage), before = Number(stage - 1), first = Number(stage - 2);
    const std::string source = instruction.sourceCount ? OperandText(ShaderKind::Pixel, instruction.sources[0]) : "";
    // The source's x and y go through the 2x2 matrix in bump and shift the coordinate before the
    // sample. Both bump operations begin with this; the luminance one then scales the colour by
    // the source's z.
    const std::string moved =
        Fill("t$1 = Sample$1(coordinate[$1] + vec4($2.x * bump[$1].xy + $2.y * bump[$1].zw, 0, 0));\n", own, source);
    // Reflects e about the normal n. Dividing by dot(n, n) makes the normal's length irrelevant,
    // and 1e-9 keeps a zero normal from dividing by zero: n = (0, 0, 2) and e = (0, 1, 1) give (0,
    // -1, 1). The braces let several such blocks stand in one main without their names clashing.
    constexpr std::string_view reflection =
        "{\n        vec3 n = vec3(m$1, m$2, dot(coordinate[$3].xyz, $4.xyz)), e = $5;\n"
        "        t$3 = Sample$3(vec4(2.0 * dot(n, e) / max(dot(n, n), 1e-9) * n - e, 1));\n    }\n";
    switch (instruction.operation) {
        case ShaderOperation::Texture: return Fill("t$1 = Sample$1(coordinate[$1]);\n", own);
        case ShaderOperation::TextureCoordinate:
            return Fill("t$1 = vec4(clamp(coordinate[$1].xyz, 0.0, 1.0), 1);\n", own);
        case ShaderOperation::TextureKill:
            return Fill("if (any(lessThan(coordinate[$1].xyz, vec3(0)))) discard;\n", own);
        case ShaderOperation::TextureBump: return moved;
        case ShaderOperation::TextureBumpLuminance:
            return moved +
                   Fill("    t$1.rgb *= clamp($2.z * luminance[$1].x + luminance[$1].y, 0.0, 1.0);\n", own, source);
        case ShaderOperation::TextureAlphaRed: return Fill("t$1 = Sample$1(vec4($2.wx, 0, 1));\n", own, source);
        case ShaderOperation::TextureGreenBlue: return Fill("t$1 = Sample$1(vec4($2.yz, 0, 1));\n", own, source);
        // A pad samples nothing: it leaves one row's product in m of its own stage. The closing
        // operation reads m of the one or two stages directly before it, so the pads must come
        // first and on those stages.
        case ShaderOperation::TextureMatrix3x2Pad:
        case ShaderOperation::TextureMatrix3x3Pad: return Fill("m$1 = dot(coordinate[$1].xyz, $2.xyz);\n", own, source);
        case ShaderOperation::TextureMatrix3x2:
            return Fill("t$2 = Sample$2(vec4(m$1, dot(coordinate[$2].xyz, $3.xyz), 0, 1));\n", before, own, source);
        case ShaderOperation::TextureMatrix3x3:
            return Fill("t$3 = Sample$3(vec4(m$1, m$2, dot(coordinate[$3].xyz, $4.xyz), 1));\n", first, before, own,
                        source);
        case ShaderOperation::TextureMatrix3x3Specular:
            return Fill(reflection, first, before, own, source,
                        OperandText(ShaderKind::Pixel, instruction.sources[1]) + ".xyz");
        case ShaderOperation::TextureMatrix3x3VertexSpecular:
            // Here the eye vector comes from the w of the three coordinates, where the other
            // specular form takes it from a second operand.
            return Fill(reflection, first, before, own, source,
                        Fill("vec3(coordinate[$1].w, coordinate[$2].w, coordinate[$3].w)", first, before, own));
        default: return {};
    }
}

std::string PixelArithmeticText(const ShaderInstruction& instruction) {
    std::string sources[3];
    for (int i = 0; i < instruction.sourceCount; i++)
        sources[i] = OperandText(ShaderKind::Pixel, instruction.sources[i]);
    // The brackets make the scale apply to the whole value; without them "$1 + $2" would have only
    // its second term scaled.
    std::string value = "(" + Fill(ArithmeticText(instruction.operation), sources[0], sources[1], sources[2]) + ")";
    constexpr std::string_view scales[] = {" * 0.5", "", " * 2.0", " * 4.0"};
    // The scale runs from -1 to 2 and picks half, one, two or four times. Clamping follows it, so
    // 0.7 doubled ends as 1.0.
    value += scales[instruction.scale + 1];
    return instruction.isClamped ? "clamp(" + value + ", 0.0, 1.0)" : value;
}

}  // namespace

std::string VertexShaderText(const ShaderProgram& program) {
    std::string text =
        std::string(ShaderLanguage) + ConstantBlock::Text + PixelBlock::Text + VertexOutputs + VertexHelpers;
    for (uint32_t i = 0; i < RegisterCount(ShaderKind::Vertex, RegisterFile::Input); i++) {
        text += Fill("layout(location = $1) in vec4 v$1;\n", Number(i));
    }
    text += ConstantText(program);
    // These locals carry the names that RegisterText returns, and their start values hold for
    // registers that the program does not write.
    text += "void main() {\n    int a0 = 0;\n    vec4 fog = vec4(1), size = vec4(1);\n";
    for (uint32_t i = 0; i < RegisterCount(ShaderKind::Vertex, RegisterFile::Temporary); i++) {
        text += Fill("    vec4 r$1 = vec4(0);\n", Number(i));
    }
    for (uint32_t i = 0; i < RegisterCount(ShaderKind::Vertex, RegisterFile::Coordinate); i++) {
        text += Fill("    vec4 o$1 = vec4(0);\n", Number(i));
    }
    text += "    gl_Position = vec4(0);\n    color0 = vec4(1);\n    color1 = vec4(0);\n";
    for (const ShaderInstruction& instruction : program.instructions) {
        if (instruction.operation == ShaderOperation::Nop || instruction.operation == ShaderOperation::Define) continue;
        std::string sources[3];
        for (int i = 0; i < instruction.sourceCount; i++) {
            sources[i] = OperandText(ShaderKind::Vertex, instruction.sources[i]);
        }
        const MatrixShape* shape = FindMatrixShape(instruction.operation);
        const std::string value = shape
                                      ? MatrixText(*shape, instruction)
                                      : Fill(ArithmeticText(instruction.operation), sources[0], sources[1], sources[2]);
        // The address register is an integer and takes x alone, rounded down: -0.5 becomes -1.
        if (instruction.target.file == RegisterFile::Address) {
            text += Fill("    a0 = int(floor(($1).x));\n", value);
        } else {
            // The mask stands on both sides, so each channel goes to its own place and the others
            // keep their value, as in "r1.xz = (...).xz". The right side is worked out before the
            // assignment, so an instruction may read its own target.
            text += Fill("    $1.$2 = ($3).$2;\n", RegisterText(ShaderKind::Vertex, instruction.target),
                         Channels(instruction.target.mask), value);
        }
    }
    // Clamping waits until the end, so that the program's instructions work with unlimited values.
    text += "    color0 = clamp(color0, 0.0, 1.0);\n    color1 = clamp(color1, 0.0, 1.0);\n";
    text += "    fogShare = clamp(fog.x, 0.0, 1.0);\n    gl_PointSize = max(size.x, 1.0);\n";
    for (uint32_t i = 0; i < TextureStages; i++)
        text += Fill("    coordinate[$1] = o$1;\n", Number(i));
    // The shift is multiplied by w because the later division by w would otherwise shrink it with
    // distance: at w = 4, a shift of 0.01 adds 0.04 and ends as 0.01.
    return text + "    gl_Position.xy += pixelShift.xy * gl_Position.w;\n}\n";
}

std::string PixelShaderText(const ShaderProgram& program, const PixelTailKey& tail) {
    std::string text =
        PixelHead(tail) + ConstantText(program) + "void main() {\n    vec4 r0 = vec4(0), r1 = vec4(0);\n";
    for (uint32_t i = 0; i < TextureStages; i++)
        text += Fill("    vec4 t$1 = vec4(0);\n    float m$1 = 0.0;\n", Number(i));

    std::string writes;  // of instructions that are done at once, behind all that they read
    uint32_t count = 0;
    for (const ShaderInstruction& instruction : program.instructions) {
        if (instruction.operation == ShaderOperation::Nop || instruction.operation == ShaderOperation::Define) continue;
        // A paired instruction must see the registers as they were before its partner. Writes are
        // therefore held back until an unpaired instruction opens the next group: if one half sets
        // r0 and the other reads it, the second still gets the old r0.
        if (!instruction.isPaired) {
            text += writes;
            writes.clear();
        }
        // This relies on the enumeration's order: the texture operations must stand from Texture
        // on, behind all the arithmetic.
        if (instruction.operation >= ShaderOperation::Texture) {
            text += "    " + TextureText(instruction);
            continue;
        }
        // The counter runs on through the whole shader, so no name is declared twice in main.
        const std::string name = "e" + Number(count++);
        text += Fill("    vec4 $1 = $2;\n", name, PixelArithmeticText(instruction));
        writes += Fill("    $1.$2 = $3.$2;\n", RegisterText(ShaderKind::Pixel, instruction.target),
                       Channels(instruction.target.mask), name);
    }
    // The last group's writes are still held back here and must go out before r0 is read as the
    // result.
    return text + writes + "    vec4 current = clamp(r0, 0.0, 1.0);\n" + PixelTail(tail);
}

}  // namespace platform
