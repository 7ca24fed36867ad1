/*
 * Joins vertex shader fragments into one shader, and reads and writes the block of words that
 * holds them. UnPack fills the lists of fragments and register names; Link then takes fragments by
 * their place, and a Linking made for that one call copies their instructions in order. Append
 * swaps named constants for registers as the copies come in. Named temporaries wait for Finish,
 * since how long one is needed shows when the whole list is there.
 */
#include "platform/graphics/ShaderLinker.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <map>
#include <utility>

#include "platform/graphics/ShaderWords.h"

namespace platform {

namespace {

constexpr uint32_t BlockTag = 0x4F46564E;     // "NVFO"
constexpr uint32_t FragmentTag = 0x4E46564E;  // "NVFN"
constexpr uint32_t VersionWord = 0xFFFE0101;
constexpr size_t FirstFragment = 5;

// The extra word leaves room for the closing zero, which comes from resize filling new words with
// 0. A text of 3 letters takes 3 / 4 + 1 = 1 word, one of 4 letters takes 2. UnPack steps over
// names by the same formula, so the two must change together.
void AppendText(std::vector<uint32_t>& words, const std::string& text) {
    const size_t at = words.size();
    words.resize(at + text.size() / 4 + 1);
    std::memcpy(&words[at], text.data(), text.size());
}

// A text that ends within the words; empty when it does not.
std::string ReadText(std::span<const uint32_t> words) {
    const std::string_view bytes(reinterpret_cast<const char*>(words.data()), words.size_bytes());
    const size_t end = bytes.find('\0');
    return std::string(bytes.substr(0, end == bytes.npos ? 0 : end));
}

// Reads the first word unasked, so the span must not be empty.
bool IsFragmentHead(std::span<const uint32_t> words) {
    return (words[0] & 0xFFFF) == CommentMark && words.size() > 1 && words[1] == FragmentTag;
}

// The shader that comes out of a list of fragments, register by register.
class Linking {
public:
    Linking(const FragmentBlock& from, uint32_t firstConstant, LinkedShader& result)
        : block(from), nextConstant(firstConstant), out(result) {}

    void Append(const ShaderFragment& fragment) {
        std::map<uint32_t, uint32_t> rows, places;  // of the named constants that this fragment reads
        // A fragment may read one constant both as a plain vector and as a matrix, so the greatest
        // need counts. A new entry starts at 0, and source 1 of a 4-row matrix operation raises it
        // to 4.
        for (const ShaderInstruction& each : fragment.instructions) {
            const MatrixShape* const matrix = FindMatrixShape(each.operation);
            for (int i = 0; i < each.sourceCount; i++) {
                if (each.sources[i].file != RegisterFile::NamedConstant) continue;
                uint32_t& needed = rows[each.sources[i].number];
                needed = std::max(needed, matrix && i == 1 ? matrix->rows : 1u);
            }
        }
        const uint32_t earlierUses = uses[&fragment]++;
        for (const auto& [name, count] : rows) {
            uint32_t& matrixElements = matrices[name];
            // A matrix takes the next elements of its name: with 4 rows, the first use begins at 0
            // and the second at 4. A plain constant takes the number of earlier uses of this
            // fragment, so two different fragments that each come for the first time share element
            // 0, while a repeat of one reads element 1.
            const uint32_t element = count > 1 ? std::exchange(matrixElements, matrixElements + count) : earlierUses;
            const auto [found, isNew] = numbers.try_emplace({name, element}, nextConstant);
            places[name] = found->second;
            // Matrix operations read rows from registers that follow one another, so the rows are
            // numbered in one run. An element that already has its register adds nothing.
            for (uint32_t i = 0; isNew && i < count; i++)
                out.constants.push_back({name, element + i, nextConstant++});
        }
        // Works on copies, as the block's own instructions must keep their names for the next
        // link.
        for (ShaderInstruction each : fragment.instructions) {
            for (ShaderOperand& source : each.sources) {
                if (source.file != RegisterFile::NamedConstant) continue;
                source.file = RegisterFile::Constant;
                source.number = static_cast<uint16_t>(places[source.number]);
            }
            instructions.push_back(each);
        }
    }

    // Finds the last instruction that mentions each name, then walks the list again, handing out a
    // register at the first write and taking it back after that last mention. Returns the error
    // text, empty on success.
    std::string NumberTemporaries() {
        std::map<uint32_t, size_t> lastUses;
        for (size_t i = 0; i < instructions.size(); i++) {
            for (const ShaderOperand* each : OperandsOf(instructions[i])) {
                if (each->file == RegisterFile::NamedTemporary) lastUses[each->number] = i;
            }
        }
        std::map<uint32_t, uint16_t> places;
        uint32_t taken = 0;  // a bit for each register
        for (size_t i = 0; i < instructions.size(); i++) {
            std::vector<uint32_t> done;
            for (ShaderOperand* each : OperandsOf(instructions[i])) {
                if (each->file != RegisterFile::NamedTemporary) continue;
                const uint32_t name = each->number;
                if (!places.contains(name)) {
                    // Sources come before the target, so a name without a register that is not the
                    // target is read before anything wrote it. This also catches an instruction
                    // that reads the very name it is the first to write.
                    if (each != &instructions[i].target) return "nothing writes " + block.registers[name];
                    // The lowest free register: with 0, 1 and 3 taken, the bits are 1011 and the
                    // count of ones from the bottom is 2.
                    const int free = std::countr_one(taken);
                    if (free >= static_cast<int>(RegisterCount(ShaderKind::Vertex, RegisterFile::Temporary))) {
                        return "no register is left for " + block.registers[name];
                    }
                    taken |= 1u << free;
                    places[name] = static_cast<uint16_t>(free);
                }
                each->file = RegisterFile::Temporary;
                each->number = places[name];
                if (lastUses[name] == i) done.push_back(name);
            }
            // Given back after the whole instruction, so a target that first appears here does not
            // get the register of a source that ends here. A name listed twice just clears its bit
            // twice.
            for (const uint32_t name : done)
                taken &= ~(1u << places[name]);
        }
        return {};
    }

    std::string Finish() {
        // nextConstant is one past the last register in use, so 96 still fits.
        if (nextConstant > RegisterCount(ShaderKind::Vertex, RegisterFile::Constant)) return "too many constants";
        std::string problem = NumberTemporaries();
        if (problem.empty()) out.words = PackShader({ShaderKind::Vertex, 1, std::move(instructions)});
        return problem;
    }

private:
    // Sources first: they are read before the target is written.
    static std::vector<ShaderOperand*> OperandsOf(ShaderInstruction& instruction) {
        std::vector<ShaderOperand*> operands;
        for (int i = 0; i < instruction.sourceCount; i++)
            operands.push_back(&instruction.sources[i]);
        operands.push_back(&instruction.target);
        return operands;
    }

    const FragmentBlock& block;
    uint32_t nextConstant;
    LinkedShader& out;
    // Keyed by address, so the block's list must not change while linking.
    std::map<const ShaderFragment*, uint32_t> uses;
    std::map<uint32_t, uint32_t> matrices;                      // elements of each constant that are taken
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> numbers;  // by constant and element
    std::vector<ShaderInstruction> instructions;
};

}  // namespace

bool FragmentBlock::Pack(std::vector<uint32_t>& out) const {
    out = {BlockTag, FirstFragment * 4, 0, VersionWord, NamesPlace};
    for (const ShaderFragment& fragment : fragments) {
        const size_t head = out.size();
        out.insert(out.end(), {0, FragmentTag});
        AppendText(out, fragment.name);
        // The length leaves out the head itself. A fragment named "fog" has the tag and one word
        // of name behind its head, which gives 0x0002FFFE.
        out[head] = CommentMark | static_cast<uint32_t>(out.size() - head - 1) << 16;
        PackInstructions(fragment.instructions, out);
    }
    if (out.size() > NamesPlace) return false;
    out.resize(NamesPlace);
    for (const std::string& name : registers)
        AppendText(out, name);
    // A full block is refused too, because at least one zero word must remain to end the names.
    if (out.size() >= Words) return false;
    out.resize(Words);
    return true;
}

// Names are read before fragments, because operands are checked against how many names there are.
// A false result can leave both lists partly filled.
bool FragmentBlock::UnPack(std::span<const uint32_t> words) {
    fragments.clear();
    registers.clear();
    if (words.size() <= FirstFragment || words[0] != BlockTag || words[3] != VersionWord) return false;
    const size_t first = words[1] / 4, names = words[4];
    if (first < FirstFragment || names < first || names >= words.size()) return false;

    for (size_t at = names; at < words.size() && words[at] != 0;) {
        registers.push_back(ReadText(words.subspan(at)));
        if (registers.back().empty()) return false;
        at += registers.back().size() / 4 + 1;
    }
    for (size_t at = first; at < names && IsFragmentHead(words.subspan(at, names - at));) {
        const size_t code = at + 1 + (words[at] >> 16);
        if (code > names) return false;
        ShaderFragment& fragment = fragments.emplace_back(ReadText(words.subspan(at + 2, code - at - 2)));
        size_t end = code;  // the next fragment, or the rest, which is 0
        // Steps by whole instructions, since a float inside a Define may be 0 or look like a head.
        // A plain Nop is no 0 word either: its scale of 0 is stored as 1, giving 0x00100000.
        while (end < names && words[end] != 0 && !IsFragmentHead(words.subspan(end, names - end)))
            end += 1 + (words[end] >> 16 & 15);
        if (end > names ||
            !UnpackInstructions(words.subspan(code, end - code), ShaderKind::Fragment, fragment.instructions)) {
            return false;
        }
        // Unpacking lets a named register have any number up to 2047; here it must also have a
        // name, because linking uses the number as an index for error texts.
        for (const ShaderInstruction& each : fragment.instructions) {
            const auto isKnown = [this](const ShaderOperand& operand) {
                return operand.file < RegisterFile::NamedTemporary || operand.number < registers.size();
            };
            if (!isKnown(each.target) || !std::ranges::all_of(each.sources, isKnown)) return false;
        }
        at = end;
    }
    return !fragments.empty();
}

// The first match wins when names repeat. The place holds until SetFragments reads another block.
uint32_t ShaderLinker::FindFragment(std::string_view name) const {
    const auto found = std::ranges::find(block.fragments, name, &ShaderFragment::name);
    return found == block.fragments.end() ? None : static_cast<uint32_t>(found - block.fragments.begin());
}

// The same fragment may be listed more than once. On failure `out` can hold constants gathered so
// far, but its words stay empty.
bool ShaderLinker::Link(std::span<const uint32_t> fragments, LinkedShader& out, std::string& error) const {
    out = {};
    Linking linking(block, firstConstant, out);
    for (const uint32_t id : fragments) {
        if (id >= block.fragments.size()) {
            error = "there is no fragment " + std::to_string(id);
            return false;
        }
        linking.Append(block.fragments[id]);
    }
    error = linking.Finish();
    return error.empty();
}

}  // namespace platform
