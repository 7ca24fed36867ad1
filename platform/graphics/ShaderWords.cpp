/*
 * Turns shader instructions into words and back. Packing writes what it is given, while unpacking
 * checks lengths, operation numbers and registers, and stops at the first word that does not fit.
 * PackShader and UnpackShader add the version and end words around the instruction functions,
 * which also serve fragments directly. RegisterCount is the one table of limits behind the checks,
 * so it decides which register files a kind of shader may use.
 */
#include "platform/graphics/ShaderWords.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

constexpr uint32_t VertexVersion = 0xFFFE0100;
constexpr uint32_t PixelVersion = 0xFFFF0100;
constexpr uint32_t EndWord = 0x0000FFFF;

// The number must stay below 2048, or it would run into the file's bits.
uint32_t PackRegister(const ShaderOperand& operand) {
    return operand.number | static_cast<uint32_t>(operand.file) << 11;
}

uint32_t PackTarget(const ShaderOperand& operand) {
    return PackRegister(operand) | uint32_t{operand.mask} << 16;
}

// The first channel lies lowest: the plain order 0, 1, 2, 3 packs to 0xE4 in bits 16 to 23.
uint32_t PackSource(const ShaderOperand& operand) {
    uint32_t word = PackRegister(operand);
    for (int i = 0; i < 4; i++)
        word |= uint32_t{operand.swizzle[i]} << (16 + 2 * i);
    return word | static_cast<uint32_t>(operand.change) << 24 | uint32_t{operand.isNegated} << 27 |
           uint32_t{operand.isRelative} << 28;
}

ShaderOperand UnpackOperand(uint32_t word, bool isTarget) {
    ShaderOperand operand;
    operand.number = word & 0x7FF;
    operand.file = static_cast<RegisterFile>(word >> 11 & 31);
    if (isTarget) {
        operand.mask = word >> 16 & 15;
        return operand;
    }
    for (int i = 0; i < 4; i++)
        operand.swizzle[i] = word >> (16 + 2 * i) & 3;
    operand.change = static_cast<SourceChange>(word >> 24 & 3);
    operand.isNegated = word >> 27 & 1;
    operand.isRelative = word >> 28 & 1;
    return operand;
}

bool UnpackInstruction(std::span<const uint32_t> words, ShaderKind kind, ShaderInstruction& out) {
    const uint32_t head = words[0];
    const size_t following = words.size() - 1;
    if ((head & 0xFFFF) >= static_cast<uint32_t>(ShaderOperation::Count)) return false;
    out.operation = static_cast<ShaderOperation>(head & 0xFFFF);
    // Stored one higher, so that -1 to 2 fits as 0 to 3. Stored values 4 to 7 come out as 3 to 6
    // and are refused below.
    out.scale = static_cast<int8_t>(head >> 20 & 7) - 1;
    out.isClamped = head >> 23 & 1;
    out.isPaired = head >> 24 & 1;
    if (out.scale > 2) return false;
    if (out.operation == ShaderOperation::Nop) return following == 0;

    if (following == 0) return false;
    out.target = UnpackOperand(words[1], true);
    if (out.target.number >= RegisterCount(kind, out.target.file)) return false;
    if (out.operation == ShaderOperation::Define) {
        // One word for the target and four for the floats.
        if (following != 5) return false;
        std::memcpy(out.constant, &words[2], sizeof out.constant);
        return true;
    }
    // A target and at most three sources; more would run past the end of `sources`.
    if (following > 4) return false;
    out.sourceCount = static_cast<uint8_t>(following - 1);
    for (size_t i = 0; i < out.sourceCount; i++) {
        out.sources[i] = UnpackOperand(words[2 + i], false);
        // An unknown file has 0 registers, so any number in it is refused here.
        if (out.sources[i].number >= RegisterCount(kind, out.sources[i].file)) return false;
    }
    return HasStagesBefore(out);
}

}  // namespace

// The two-row form builds on the stage before it and the three-row forms on the two before, so the
// lowest stages cannot hold them. This looks at the stage number alone, not at which instructions
// stand in front.
bool HasStagesBefore(const ShaderInstruction& instruction) {
    switch (instruction.operation) {
        case ShaderOperation::TextureMatrix3x2: return instruction.target.number >= 1;
        case ShaderOperation::TextureMatrix3x3:
        case ShaderOperation::TextureMatrix3x3Specular:
        case ShaderOperation::TextureMatrix3x3VertexSpecular: return instruction.target.number >= 2;
        default: return true;
    }
}

// The result points into a static table, so it stays valid and is not to be freed.
const MatrixShape* FindMatrixShape(ShaderOperation operation) {
    static constexpr MatrixShape shapes[] = {
        {ShaderOperation::Matrix4x4, true, 4},  {ShaderOperation::Matrix4x3, true, 3},
        {ShaderOperation::Matrix3x4, false, 4}, {ShaderOperation::Matrix3x3, false, 3},
        {ShaderOperation::Matrix3x2, false, 2},
    };
    const auto* const found = std::ranges::find(shapes, operation, &MatrixShape::operation);
    return found == std::end(shapes) ? nullptr : found;
}

uint32_t RegisterCount(ShaderKind kind, RegisterFile file) {
    // Rows follow the order of RegisterFile, so a new file needs its row at the same place. A
    // pixel shader has 8 constants, numbers 0 to 7. The 2048 names match the 11 bits that a
    // register's number has.
    constexpr uint16_t names = 0x800,
                       counts[][3] = {// by kind: vertex, pixel, fragment
                                      {12, 2, 0}, {16, 2, 16}, {96, 8, 96}, {1, 0, 1}, {0, 4, 0},     {1, 0, 1},
                                      {1, 0, 1},  {1, 0, 1},   {2, 0, 2},   {8, 0, 8}, {0, 0, names}, {0, 0, names}};
    const auto index = static_cast<size_t>(file);
    return index < std::size(counts) ? counts[index][static_cast<size_t>(kind)] : 0;
}

// Adds to the end of `words` and keeps what is there, which lets a caller write a version or a
// fragment's head first.
void PackInstructions(std::span<const ShaderInstruction> instructions, std::vector<uint32_t>& words) {
    for (const ShaderInstruction& instruction : instructions) {
        const size_t head = words.size();
        words.push_back(0);
        if (instruction.operation == ShaderOperation::Define) {
            words.push_back(PackTarget(instruction.target));
            words.resize(words.size() + 4);
            std::memcpy(&words[words.size() - 4], instruction.constant, sizeof instruction.constant);
        } else if (instruction.operation != ShaderOperation::Nop) {
            words.push_back(PackTarget(instruction.target));
            for (int i = 0; i < instruction.sourceCount; i++)
                words.push_back(PackSource(instruction.sources[i]));
        }
        // The head is filled in last, when the length is known. A Move with one source has 2 words
        // behind it: 2 | 2 << 16 | 1 << 20 = 0x00120002.
        words[head] = static_cast<uint32_t>(instruction.operation) |
                      static_cast<uint32_t>(words.size() - head - 1) << 16 |
                      static_cast<uint32_t>(instruction.scale + 1) << 20 | uint32_t{instruction.isClamped} << 23 |
                      uint32_t{instruction.isPaired} << 24;
    }
}

std::vector<uint32_t> PackShader(const ShaderProgram& program) {
    std::vector<uint32_t> words{(program.kind == ShaderKind::Pixel ? PixelVersion : VertexVersion) | program.version};
    PackInstructions(program.instructions, words);
    words.push_back(EndWord);
    return words;
}

// Adds to `out` without clearing it, and on failure leaves the instructions read so far. Comments
// are skipped.
bool UnpackInstructions(std::span<const uint32_t> words, ShaderKind kind, std::vector<ShaderInstruction>& out) {
    for (size_t at = 0; at < words.size();) {
        const bool isComment = (words[at] & 0xFFFF) == CommentMark;
        // A comment's length has 16 bits, an instruction's just 4, as scale and flags lie above
        // them.
        const size_t length = 1 + (isComment ? words[at] >> 16 : words[at] >> 16 & 15);
        if (length > words.size() - at) return false;
        if (!isComment) {
            ShaderInstruction instruction;
            if (!UnpackInstruction(words.subspan(at, length), kind, instruction)) return false;
            out.push_back(instruction);
        }
        at += length;
    }
    return true;
}

bool UnpackShader(std::span<const uint32_t> words, ShaderProgram& out) {
    if (words.empty()) return false;
    const uint32_t family = words[0] & 0xFFFFFF00;
    if (family != VertexVersion && family != PixelVersion) return false;
    out.kind = family == VertexVersion ? ShaderKind::Vertex : ShaderKind::Pixel;
    out.version = words[0] & 0xFF;
    out.instructions.clear();
    // The end word is tested first: a lone version word fails there, so size() - 2 is not reached
    // with a size of 1. An end word further in front is refused as an unknown operation.
    return words.back() == EndWord &&
           UnpackInstructions(words.subspan(1, words.size() - 2), out.kind, out.instructions);
}

}  // namespace platform
