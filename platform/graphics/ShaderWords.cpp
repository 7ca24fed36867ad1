#include "platform/graphics/ShaderWords.h"

#include <cstring>

namespace platform {

namespace {

constexpr uint32_t VertexVersion = 0xFFFE0100;
constexpr uint32_t PixelVersion = 0xFFFF0100;
constexpr uint32_t CommentMark = 0xFFFE;
constexpr uint32_t EndWord = 0x0000FFFF;

uint32_t PackRegister(const ShaderOperand& operand) {
    return operand.number | static_cast<uint32_t>(operand.file) << 11;
}

uint32_t PackTarget(const ShaderOperand& operand) {
    return PackRegister(operand) | uint32_t{operand.mask} << 16;
}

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
    out.scale = static_cast<int8_t>(head >> 20 & 7) - 1;
    out.isClamped = head >> 23 & 1;
    out.isPaired = head >> 24 & 1;
    if (out.scale > 2) return false;
    if (out.operation == ShaderOperation::Nop) return following == 0;

    if (following == 0) return false;
    out.target = UnpackOperand(words[1], true);
    if (out.target.number >= RegisterCount(kind, out.target.file)) return false;
    if (out.operation == ShaderOperation::Define) {
        if (following != 5) return false;
        std::memcpy(out.constant, &words[2], sizeof out.constant);
        return true;
    }
    if (following > 4) return false;
    out.sourceCount = static_cast<uint8_t>(following - 1);
    for (size_t i = 0; i < out.sourceCount; i++) {
        out.sources[i] = UnpackOperand(words[2 + i], false);
        if (out.sources[i].number >= RegisterCount(kind, out.sources[i].file)) return false;
    }
    return HasStagesBefore(out);
}

}  // namespace

bool HasStagesBefore(const ShaderInstruction& instruction) {
    switch (instruction.operation) {
        case ShaderOperation::TextureMatrix3x2: return instruction.target.number >= 1;
        case ShaderOperation::TextureMatrix3x3:
        case ShaderOperation::TextureMatrix3x3Specular:
        case ShaderOperation::TextureMatrix3x3VertexSpecular: return instruction.target.number >= 2;
        default: return true;
    }
}

uint32_t RegisterCount(ShaderKind kind, RegisterFile file) {
    struct Counts {
        uint8_t vertex, pixel;
    };
    constexpr Counts counts[] = {{12, 2}, {16, 2}, {96, 8}, {1, 0}, {0, 4}, {1, 0}, {1, 0}, {1, 0}, {2, 0}, {8, 0}};
    const auto index = static_cast<size_t>(file);
    if (index >= std::size(counts)) return 0;
    return kind == ShaderKind::Vertex ? counts[index].vertex : counts[index].pixel;
}

std::vector<uint32_t> PackShader(const ShaderProgram& program) {
    std::vector<uint32_t> words{(program.kind == ShaderKind::Vertex ? VertexVersion : PixelVersion) | program.version};
    for (const ShaderInstruction& instruction : program.instructions) {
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
        words[head] = static_cast<uint32_t>(instruction.operation) |
                      static_cast<uint32_t>(words.size() - head - 1) << 16 |
                      static_cast<uint32_t>(instruction.scale + 1) << 20 | uint32_t{instruction.isClamped} << 23 |
                      uint32_t{instruction.isPaired} << 24;
    }
    words.push_back(EndWord);
    return words;
}

bool UnpackShader(std::span<const uint32_t> words, ShaderProgram& out) {
    if (words.empty()) return false;
    const uint32_t family = words[0] & 0xFFFFFF00;
    if (family != VertexVersion && family != PixelVersion) return false;
    out.kind = family == VertexVersion ? ShaderKind::Vertex : ShaderKind::Pixel;
    out.version = words[0] & 0xFF;
    out.instructions.clear();

    size_t at = 1;
    while (at < words.size() && words[at] != EndWord) {
        const bool isComment = (words[at] & 0xFFFF) == CommentMark;
        const size_t length = 1 + (isComment ? words[at] >> 16 : words[at] >> 16 & 15);
        if (length > words.size() - at) return false;
        if (!isComment) {
            ShaderInstruction instruction;
            if (!UnpackInstruction(words.subspan(at, length), out.kind, instruction)) return false;
            out.instructions.push_back(instruction);
        }
        at += length;
    }
    return at < words.size();
}

}  // namespace platform
