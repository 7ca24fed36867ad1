/*
 * Translates shader text into instructions, line by line, and stops at the first line that is
 * wrong. Assembler splits the text and hands each line to a LineReader; the version is read first,
 * then each instruction with its target and sources, whose registers are looked up in tables that
 * also say which kind of shader may use them. Problems travel upward as strings, where an empty
 * one means success. AssembleShader packs the result into words, while AssembleFragment returns
 * the instructions and also accepts registers by the caller's names.
 */
#include "platform/graphics/ShaderAssembler.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

#include "platform/Text.h"
#include "platform/graphics/ShaderWords.h"

namespace platform {

namespace {

// Bits, so that one test against the assembler's own bit tells whether an entry is allowed.
// Fragments count as vertex shaders.
enum KindMask : uint8_t { InVertex = 1, InPixel = 2, InBoth = 3 };

// The sources are the operands after the target, so "tex t0" has none and "mad" has three.
struct Mnemonic {
    std::string_view name;
    ShaderOperation operation;
    uint8_t kinds;
    uint8_t sources;
};

// Names are compared whole, so "exp" and "expp" do not disturb each other and the order is free.
constexpr Mnemonic Mnemonics[] = {
    {"mov", ShaderOperation::Move, InBoth, 1},
    {"add", ShaderOperation::Add, InBoth, 2},
    {"sub", ShaderOperation::Subtract, InBoth, 2},
    {"mul", ShaderOperation::Multiply, InBoth, 2},
    {"mad", ShaderOperation::MultiplyAdd, InBoth, 3},
    {"dp3", ShaderOperation::Dot3, InBoth, 2},
    {"dp4", ShaderOperation::Dot4, InVertex, 2},
    {"rcp", ShaderOperation::Reciprocal, InVertex, 1},
    {"rsq", ShaderOperation::ReciprocalRoot, InVertex, 1},
    {"min", ShaderOperation::Minimum, InVertex, 2},
    {"max", ShaderOperation::Maximum, InVertex, 2},
    {"slt", ShaderOperation::SetLess, InVertex, 2},
    {"sge", ShaderOperation::SetGreaterEqual, InVertex, 2},
    {"lit", ShaderOperation::Light, InVertex, 1},
    {"dst", ShaderOperation::Distance, InVertex, 2},
    {"expp", ShaderOperation::ExponentPartial, InVertex, 1},
    {"logp", ShaderOperation::LogarithmPartial, InVertex, 1},
    {"exp", ShaderOperation::Exponent, InVertex, 1},
    {"log", ShaderOperation::Logarithm, InVertex, 1},
    {"frc", ShaderOperation::Fraction, InVertex, 1},
    {"m4x4", ShaderOperation::Matrix4x4, InVertex, 2},
    {"m4x3", ShaderOperation::Matrix4x3, InVertex, 2},
    {"m3x4", ShaderOperation::Matrix3x4, InVertex, 2},
    {"m3x3", ShaderOperation::Matrix3x3, InVertex, 2},
    {"m3x2", ShaderOperation::Matrix3x2, InVertex, 2},
    {"lrp", ShaderOperation::Interpolate, InPixel, 3},
    {"cnd", ShaderOperation::Choose, InPixel, 3},
    {"tex", ShaderOperation::Texture, InPixel, 0},
    {"texcoord", ShaderOperation::TextureCoordinate, InPixel, 0},
    {"texkill", ShaderOperation::TextureKill, InPixel, 0},
    {"texbem", ShaderOperation::TextureBump, InPixel, 1},
    {"texbeml", ShaderOperation::TextureBumpLuminance, InPixel, 1},
    {"texreg2ar", ShaderOperation::TextureAlphaRed, InPixel, 1},
    {"texreg2gb", ShaderOperation::TextureGreenBlue, InPixel, 1},
    {"texm3x2pad", ShaderOperation::TextureMatrix3x2Pad, InPixel, 1},
    {"texm3x2tex", ShaderOperation::TextureMatrix3x2, InPixel, 1},
    {"texm3x3pad", ShaderOperation::TextureMatrix3x3Pad, InPixel, 1},
    {"texm3x3tex", ShaderOperation::TextureMatrix3x3, InPixel, 1},
    {"texm3x3spec", ShaderOperation::TextureMatrix3x3Specular, InPixel, 2},
    {"texm3x3vspec", ShaderOperation::TextureMatrix3x3VertexSpecular, InPixel, 1},
};

struct RegisterName {
    std::string_view prefix;
    RegisterFile file;
    bool isNumbered;
    uint8_t readable, writable;  // KindMask
};

// No prefix here begins another, so the first match is the only one; a new entry must keep to that
// or stand behind the longer name. Constants are not writable because only "def" sets them, and it
// asks without an access check.
constexpr RegisterName RegisterNames[] = {
    {"opos", RegisterFile::Position, false, 0, InVertex},  {"ofog", RegisterFile::Fog, false, 0, InVertex},
    {"opts", RegisterFile::PointSize, false, 0, InVertex}, {"od", RegisterFile::Color, true, 0, InVertex},
    {"ot", RegisterFile::Coordinate, true, 0, InVertex},   {"a", RegisterFile::Address, true, 0, InVertex},
    {"r", RegisterFile::Temporary, true, InBoth, InBoth},  {"v", RegisterFile::Input, true, InBoth, 0},
    {"c", RegisterFile::Constant, true, InBoth, 0},        {"t", RegisterFile::Texture, true, InPixel, InPixel},
};

// Reads one line from its front. Everything answers whether it found what it was asked for.
class LineReader {
public:
    // Keeps only a view, so the line must outlive the reader.
    explicit LineReader(std::string_view line) : rest(line) {}

    // On a line of blanks alone the search finds nothing and gives npos, which the minimum turns
    // into the whole length.
    void SkipBlanks() { rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r"), rest.size())); }
    bool AtEnd() {
        SkipBlanks();
        return rest.empty();
    }
    // A failure consumes nothing but blanks, so callers can try one text after another. It matches
    // a beginning, not a whole word.
    bool Take(std::string_view text) {
        SkipBlanks();
        if (!rest.starts_with(text)) return false;
        rest.remove_prefix(text.size());
        return true;
    }
    // Underscores belong to a word, so "mul_x2" and "t0_bias" come out in one piece, while a dot
    // or bracket ends it. The word is empty if something else stands in front.
    std::string_view Word() {
        SkipBlanks();
        const auto isPart = [](char c) {
            return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
        };
        const auto end = std::find_if_not(rest.begin(), rest.end(), isPart);
        const std::string_view word = rest.substr(0, static_cast<size_t>(end - rest.begin()));
        rest.remove_prefix(word.size());
        return word;
    }
    template <class Number>
    bool TakeNumber(Number& out) {
        SkipBlanks();
        // from_chars accepts a minus but no plus, so a plus before a floating-point number is
        // stepped over. On failure nothing but blanks is consumed and the number keeps its value.
        const char* begin = rest.data() + (std::is_floating_point_v<Number> && rest.starts_with('+'));
        const auto [end, error] = std::from_chars(begin, rest.data() + rest.size(), out);
        if (error != std::errc()) return false;
        rest.remove_prefix(static_cast<size_t>(end - rest.data()));
        return true;
    }

private:
    std::string_view rest;
};

bool TakeSuffix(std::string_view& word, std::string_view suffix) {
    if (!word.ends_with(suffix)) return false;
    word.remove_suffix(suffix.size());
    return true;
}

class Assembler {
public:
    explicit Assembler(ShaderKind wanted, std::span<const std::string> registerNames = {})
        : kind(wanted),
          kindMask(wanted == ShaderKind::Pixel ? InPixel : InVertex),
          hasVersion(wanted == ShaderKind::Fragment),
          names(registerNames) {
        program.kind = wanted;
    }

    // Lines count from 1, and empty ones and comments count too, so the number in the error fits
    // the caller's text. A shader without any instruction or version ends with "no version".
    bool All(std::string_view text, std::string& error) {
        for (uint32_t number = 1; !text.empty(); number++) {
            const size_t length = std::min(text.find('\n'), text.size());
            const std::string problem = Line(text.substr(0, length));
            if (!problem.empty()) {
                error = "line " + std::to_string(number) + ": " + problem;
                return false;
            }
            // Steps over the line's end as well, which the last line may lack.
            text.remove_prefix(std::min(length + 1, text.size()));
        }
        if (!hasVersion) error = "no version";
        return hasVersion;
    }
    const ShaderProgram& Program() const { return program; }

private:
    // What is wrong with the line, or nothing.
    std::string Line(std::string_view text) {
        // Cuts the line at whichever comment sign comes first; if neither is there, both searches
        // give npos and the whole line stays. The reader and the suffix in `change` point into
        // this copy, so they hold only until Line returns.
        std::string lowered(text.substr(0, std::min(text.find(';'), text.find("//"))));
        for (char& c : lowered)
            c = ToLower(c);
        LineReader line(lowered);
        if (line.AtEnd()) return {};
        if (!hasVersion) return Version(line);

        ShaderInstruction instruction;
        // A plus in front joins the instruction to the one before it. Only pixel shaders have
        // this, and the first instruction has no partner.
        instruction.isPaired = line.Take("+");
        std::string problem = Instruction(line, instruction);
        if (!problem.empty()) return problem;
        if (instruction.isPaired && (kind != ShaderKind::Pixel || program.instructions.empty())) {
            return "nothing to pair with";
        }
        if (!line.AtEnd()) return "more than the instruction takes";
        if (!HasStagesBefore(instruction)) return "needs more stages in front";
        program.instructions.push_back(instruction);
        return {};
    }

    std::string Version(LineReader& line) {
        const bool isFamily = line.Take(kind == ShaderKind::Vertex ? "vs" : "ps");
        const bool isFirst = isFamily && (line.Take(".1.") || line.Take("_1_"));
        // Only the part after the 1 is stored: "ps.1.3" and "ps_1_3" both give 3. "ps.1.4" leaves
        // 4, which is above the limit of 3, and a vertex shader may only have 1.
        if (!isFirst || !line.TakeNumber(program.version) || !line.AtEnd() || program.version < 1 ||
            program.version > (kind == ShaderKind::Vertex ? 1 : 3)) {
            return "not a version that can be drawn with";
        }
        hasVersion = true;
        return {};
    }

    std::string Instruction(LineReader& line, ShaderInstruction& out) {
        std::string_view word = line.Word();
        // The instruction keeps its default values, and Line still adds it to the program.
        if (word == "nop") return {};
        if (word == "def") return Definition(line, out);

        const std::string_view whole = word;
        if (kind == ShaderKind::Pixel) {
            // Suffixes come off from the end, so "_sat" must be last. The scale is a power of two:
            // "mul_x4_sat" is clamped, has scale 2 for a factor of four, and leaves "mul" to be
            // looked up; "_d2" gives -1 for a half.
            out.isClamped = TakeSuffix(word, "_sat");
            if (TakeSuffix(word, "_x2")) out.scale = 1;
            if (TakeSuffix(word, "_x4")) out.scale = 2;
            if (TakeSuffix(word, "_d2")) out.scale = -1;
        }
        const auto found = std::find_if(std::begin(Mnemonics), std::end(Mnemonics),
                                        [word](const Mnemonic& mnemonic) { return mnemonic.name == word; });
        // An instruction of the other kind is as unknown as a misspelled one. The message shows
        // the word with its suffixes.
        if (found == std::end(Mnemonics) || !(found->kinds & kindMask)) {
            return "unknown instruction \"" + std::string(whole) + "\"";
        }
        out.operation = found->operation;
        out.sourceCount = found->sources;
        std::string problem = Target(line, out.target);
        for (int i = 0; i < out.sourceCount && problem.empty(); i++) {
            if (!line.Take(",")) return "\"" + std::string(whole) + "\" takes more operands";
            problem = Source(line, out.sources[i]);
        }
        return problem;
    }

    std::string Definition(LineReader& line, ShaderInstruction& out) {
        out.operation = ShaderOperation::Define;
        // Null skips the access check, since the table allows no writing to constants. The file is
        // checked afterwards, which also refuses the caller's named constants.
        std::string problem = Register(line, out.target, 0);
        if (!problem.empty()) return problem;
        if (out.target.file != RegisterFile::Constant) return "only constants are defined";
        for (float& value : out.constant) {
            if (!line.Take(",") || !line.TakeNumber(value)) return "a constant has four numbers";
            // The number's reader stops before the "f" of "1.0f"; left there, it would hide the
            // next comma.
            line.Take("f");
        }
        return {};
    }

    // `access` is the member of RegisterName that must allow the shader's kind; null allows everything.
    std::string Register(LineReader& line, ShaderOperand& out, const uint8_t RegisterName::*access) {
        const std::string_view word = line.Word();
        // The caller's names go before the built-in ones and are compared without case, as the
        // line is already in lower case and they may not be.
        const auto named = std::ranges::find_if(names, [word](const std::string& name) {
            return CompareNoCase(name.c_str(), std::string(word).c_str()) == 0;
        });
        if (named != names.end()) {
            // The first letter decides the file, and the number is the place in the caller's list.
            out.file = word.starts_with('c') ? RegisterFile::NamedConstant : RegisterFile::NamedTemporary;
            out.number = static_cast<uint16_t>(named - names.begin());
            change = {};
            // A named constant as a target falls through to the entry "c", which is not writable,
            // and so ends in the error below.
            if (access != &RegisterName::writable || out.file == RegisterFile::NamedTemporary) return {};
        }
        for (const RegisterName& name : RegisterNames) {
            std::string_view digits = word;
            if (!digits.starts_with(name.prefix)) continue;
            digits.remove_prefix(name.prefix.size());
            // For "t0_bx2" the prefix leaves "0_bx2", of which "0" is the number and "_bx2" the
            // change that Source will judge.
            digits = digits.substr(0, digits.find('_'));
            change = word.substr(name.prefix.size() + digits.size());
            out.file = name.file;
            if (access && !(name.*access & kindMask)) break;
            // A word ends before a bracket, so "c[5]" arrives here as a bare "c".
            if (digits.empty() && name.file == RegisterFile::Constant && line.Take("[")) return Index(line, out);
            if (name.isNumbered) {
                // The number must use up all that is left, so "r1x" is refused.
                const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), out.number);
                if (error != std::errc() || end != digits.data() + digits.size()) break;
            } else if (!digits.empty()) {
                break;
            }
            if (out.number >= RegisterCount(kind, name.file)) break;
            return {};
        }
        return "\"" + std::string(word) + "\" cannot stand here";
    }

    // What stands in the brackets of c[5], c[a0.x] or c[a0.x + 5].
    std::string Index(LineReader& line, ShaderOperand& out) {
        // Only vertex shaders index by a0; elsewhere "a0" is left unread and fails as a number.
        out.isRelative = kind == ShaderKind::Vertex && line.Take("a0");
        if (out.isRelative) line.Take(".x");
        // A number is needed unless a0 stands alone. After a0 it is the offset, so "c[a0.x + 5]"
        // stores 5. The check below covers this number only, not what a0 adds when drawing.
        if ((!out.isRelative || line.Take("+")) && !line.TakeNumber(out.number)) return "no index";
        if (!line.Take("]") || out.number >= RegisterCount(kind, RegisterFile::Constant)) return "no such constant";
        return {};
    }

    static std::optional<uint8_t> Channel(char letter) {
        constexpr std::string_view letters = "xyzwrgba";
        const size_t found = letters.find(letter);
        // Colors and coordinates name the same channels: "g" is found at 5, and 5 % 4 is 1, the
        // same as "y".
        return found == letters.npos ? std::nullopt : std::optional<uint8_t>(found % 4);
    }

    std::string Target(LineReader& line, ShaderOperand& out) {
        std::string problem = Register(line, out, &RegisterName::writable);
        if (!problem.empty() || !line.Take(".")) return problem;
        out.mask = 0;
        for (const char letter : line.Word()) {
            const std::optional<uint8_t> channel = Channel(letter);
            // The shift finds any bit at or above the channel, so letters must rise and not
            // repeat. ".xz" gives 1, then 5; in ".yx" the mask is 2 when "x" comes, and it is
            // refused.
            if (!channel || out.mask >> *channel) return "not a set of channels to write";
            out.mask |= static_cast<uint8_t>(1 << *channel);
        }
        return out.mask ? std::string() : "no channel to write";
    }

    std::string Source(LineReader& line, ShaderOperand& out) {
        out.isNegated = line.Take("-");
        // Reads the form "1-r0". A 1 without the minus would be a plain number, which no source
        // can be.
        const bool isComplement = kind == ShaderKind::Pixel && line.Take("1");
        if (isComplement && !line.Take("-")) return "a number cannot stand here";
        std::string problem = Register(line, out, &RegisterName::readable);
        if (!problem.empty()) return problem;
        if (isComplement) out.change = SourceChange::Complement;
        if (!change.empty()) {
            // A source holds one change, so a complement cannot have a suffix as well.
            if (kind != ShaderKind::Pixel || isComplement || (change != "_bias" && change != "_bx2")) {
                return "\"" + std::string(change) + "\" is no change of a source";
            }
            out.change = change == "_bias" ? SourceChange::Bias : SourceChange::SignedScale;
        }
        if (!line.Take(".")) return {};
        const std::string_view letters = line.Word();
        if (letters.empty() || letters.size() > 4) return "not a choice of channels";
        for (size_t i = 0; i < 4; i++) {  // the last letter stands for the rest
            // ".xy" becomes 0, 1, 1, 1 and ".x" becomes four zeros.
            const std::optional<uint8_t> channel = Channel(letters[std::min(i, letters.size() - 1)]);
            if (!channel) return "not a choice of channels";
            out.swizzle[i] = *channel;
        }
        return {};
    }

    ShaderKind kind;
    uint8_t kindMask;
    bool hasVersion;
    // Only a view: the caller's names must outlive the assembler.
    const std::span<const std::string> names;
    std::string_view change;  // what followed the last register's name
    ShaderProgram program;
};

}  // namespace

// The output is replaced only on success; after an error it still holds what the caller had in it.
bool AssembleShader(ShaderKind kind, std::string_view text, std::vector<uint32_t>& out, std::string& error) {
    Assembler assembler(kind);
    if (!assembler.All(text, error)) return false;
    out = PackShader(assembler.Program());
    return true;
}

// Operands that used a name carry its index in `names`, so whoever reads the instructions needs
// the same list in the same order.
bool AssembleFragment(std::string_view text, std::span<const std::string> names, std::vector<ShaderInstruction>& out,
                      std::string& error) {
    Assembler assembler(ShaderKind::Fragment, names);
    if (!assembler.All(text, error)) return false;
    out = assembler.Program().instructions;
    return true;
}

}  // namespace platform
