/*
 * Turns a loaded library into assembler text in one pass of steps whose order matters. The classes
 * come first, because their names and function ids are what calls and function names in the code
 * are later looked up by. The code is then walked twice, once to collect functions and branch
 * targets and once to write each instruction with them. Last, the text so far is assembled again
 * and compared with the library, and each record that came out different is added as bytes.
 */
#include "tools/scriptmaker/ScriptDisassembler.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <map>
#include <set>

#include "client/script/OrnInstruction.h"
#include "client/script/OrnValue.h"
#include "core/TextHelpers.h"
#include "platform/Format.h"
#include "tools/scriptmaker/ScriptAssembler.h"

namespace {

using platform::Format;

std::string Quoted(const PString& text) {
    return QuotedText(text.AsView());
}

class Disassembler {
public:
    // The code section is bytes, but everything here counts in 32-bit words; up to three bytes
    // left over at its end are not copied. An empty section skips memcpy, since the pointers may
    // then be null.
    explicit Disassembler(const OrnLibraryLoader& from) : library(from), code(from.code.size() / 4) {
        if (!code.empty()) std::memcpy(code.data(), library.code.data(), code.size() * 4);
    }

    std::string Run() {
        WriteHeader();
        for (const ClassDescription& description : library.classDescriptions)
            WriteClass(description);
        WriteCode();
        WriteRemainder();
        return text;
    }

private:
    void WriteHeader() {
        for (const auto& [key, value] : library.properties)
            text += "property " + Quoted(key) + " " + Quoted(value) + "\n";
        // Strings keep their table order and their duplicates, because StringName may refer to one
        // by its position.
        for (const wpstring& string : library.constants.strings)
            text += "string " + QuotedText(string.AsView()) + "\n";
        for (const auto& [file, source] : library.sources)
            text += "source " + Quoted(file) + " " + Quoted(source) + "\n";
    }

    // Writes the class and also fills `classes` and `methods`, which IsFunctionName and
    // FunctionName need, so it has to run for each class before WriteCode.
    void WriteClass(const ClassDescription& description) {
        text += Format("\nclass %s", description.name);
        // The cast makes a negative row a huge number, so one comparison covers both "no parent"
        // and a row beyond the table.
        const auto parent = static_cast<size_t>(description.parentRow);
        if (parent < library.classDescriptions.size()) {
            text += Format(" : %s", library.classDescriptions[parent].name);
        }
        text += Format(" = %d\n", description.classIndex);
        for (const ClassDescription::Member& member : description.members)
            text += Format("    field %s%s\n", member.name, member.words[1] == 2 ? ":64" : "");
        // The text shows only the low 16 bits of the id, while the map keeps the whole id, as call
        // instructions hold it.
        for (const auto& [name, id] : description.memberValues) {
            text += Format("    method %s = %lu\n", name, id & 0xFFFF);
            methods[id] = Format("%s.%s", description.name, name);
        }
        const auto index = static_cast<uint32_t>(description.classIndex);
        classes[index] = description.name.Text();
        // Number 0 of a class stands for its "new": for class index 3 the id is 0x30000. Being set
        // after the loop, it replaces a member that has the same id.
        methods[index << 16] = Format("%s.new", description.name);
    }

    // Names have to be complete before the second walk, since an instruction may refer to a
    // function or label that comes later in the code.
    void WriteCode() {
        std::set<std::string> names;
        for (const auto& [name, offset] : library.symbols.symbols) {
            // A name is used for its first symbol only, as a text cannot define it twice, and
            // emplace keeps the first name that an offset gets.
            if (IsFunctionName(name.Text()) && names.insert(name.Text()).second) functions.emplace(offset, name.Text());
        }
        for (const LineTable& table : library.lines) {
            for (const auto& [offset, line] : table.lines)
                lines.emplace(offset, Format("line %s %lu\n", Quoted(table.file), line));
        }
        // Without its symbols a library still has functions, and branches are theirs.
        ForEachInstruction([this](size_t at, size_t length) {
            const auto offset = static_cast<uint32_t>(at * 4);
            const bool isFunction = at == 0 || OrnInstruction::Of(code[at]).operation == OrnOperation::Enter;
            // This emplace does nothing where a symbol has already named the offset. Otherwise the
            // function is called by its place, such as "at0040" for byte 0x40.
            if (isFunction) functions.emplace(offset, Label(offset));
            FindTargets(at, length);
        });
        ForEachInstruction([this](size_t at, size_t length) { WriteInstruction(at, length); });
    }

    // Other compilers may have symbols that no text can define.
    bool IsFunctionName(const std::string& name) const {
        // The name must read back as exactly one word. If it has a dot, the part before the last
        // one must be a class written earlier, so "Door.Open" needs a class Door.
        std::vector<ScriptToken> tokens;
        if (!ReadTokens(name, tokens) || tokens.size() != 1 || tokens[0].kind != ScriptToken::Kind::Word) return false;
        const size_t dot = name.rfind('.');
        return dot == name.npos || std::any_of(classes.begin(), classes.end(),
                                               [&](const auto& each) { return each.second == name.substr(0, dot); });
    }

    template <class Visit>
    void ForEachInstruction(Visit&& visit) const {
        for (size_t at = 0, length; at < code.size(); at += length) {
            // A length of 0 would keep the loop at the same word for ever, so such a word is
            // visited alone; IsPlain then sees the mismatch and has it written as a number.
            length = std::max<size_t>(OrnInstruction::InstructionLength(std::span(code).subspan(at)), 1);
            visit(at, length);
        }
    }

    // Places that branches go to, in bytes.
    void FindTargets(size_t at, size_t length) {
        const OrnOperands operands = OrnInstruction::Of(code[at]).operands;
        // Distances count in bytes from the end of the instruction. A one-word branch at word 4
        // ends at byte 20, so a distance of -8 leads to byte 12; the unsigned sum wraps to the
        // right place for negative distances.
        const auto end = static_cast<uint32_t>(at + length) * 4;
        if (operands == OrnOperands::Branch) {
            targets.insert(end + static_cast<uint32_t>(OrnInstruction::Small(code[at])));
        } else if (operands == OrnOperands::Switch && length >= 3) {
            // The word after the operation is the distance taken without a case value. Pairs of
            // value and distance begin at word 3, so the distances are every second word from word
            // 4.
            targets.insert(end + code[at + 1]);
            for (size_t i = at + 4; i < at + length; i += 2)
                targets.insert(end + code[i]);
        }
    }

    void WriteInstruction(size_t at, size_t length) {
        const auto offset = static_cast<uint32_t>(at * 4);
        // A function's header takes the place of a label at the same offset, and line marks follow
        // either of them, so they stay with the instruction that they describe.
        if (const auto function = functions.find(offset); function != functions.end()) {
            text += "\n" + function->second + "(" + Variables(function->second, false) + "):\n";
        } else if (targets.contains(offset)) {
            text += Label(offset) + ":\n";
        }
        const auto [first, last] = lines.equal_range(offset);
        for (auto line = first; line != last; ++line)
            text += line->second;

        // Writing raw words keeps the code intact where a named instruction would lose bits.
        if (!IsPlain(at, length)) {
            for (size_t i = at; i < at + length; i++)
                text += Format("    word 0x%08x\n", code[i]);
            return;
        }
        const OrnInstruction& type = OrnInstruction::Of(code[at]);
        std::string operands = Operands(at, static_cast<uint32_t>(at + length));
        // The locals of a function are listed by name after its Enter when the library has a
        // record of them; without one the plain operand stays.
        if (type.operation == OrnOperation::Enter && functions.contains(offset)) {
            const std::string locals = Variables(functions.find(offset)->second, true);
            if (!locals.empty()) operands = " " + locals;
        }
        text += Format("    %s%s\n", type.name, operands);
    }

    // Arguments and locals share one record, found by the function's name, and `areLocals` chooses
    // between them. A function without a record gets an empty list.
    std::string Variables(const std::string& function, bool areLocals) const {
        const auto record = std::ranges::find(library.namedRecords, function.c_str(), &NamedRecord::name);
        std::string names;
        if (record == library.namedRecords.end()) return names;
        for (const NamedRecord::Entry& argument : record->entries) {
            if (argument.IsLocal() != areLocals) continue;
            if (!names.empty()) names += ", ";
            names += argument.first.Text();
            if (argument.words[0] == 2) names += ":64";
        }
        return names;
    }

    // Whether the words hold nothing but what the text can say.
    bool IsPlain(size_t at, size_t length) const {
        const OrnInstruction& type = OrnInstruction::Of(code[at]);
        if (!type.name || OrnInstruction::InstructionLength(std::span(code).subspan(at)) != length) return false;
        // These kinds print the upper half of the word, so it may hold anything; for the others it
        // must be 0. The last comparison relies on the order of OrnOperands: a kind added after
        // LocalFunction counts as printing its upper half.
        const bool hasSmall = type.operands == OrnOperands::SmallLiteral || type.operands == OrnOperands::Local ||
                              type.operands == OrnOperands::Field || type.operands == OrnOperands::Count ||
                              type.operands == OrnOperands::Branch || type.operands >= OrnOperands::LocalFunction;
        return (type.IsLiteral() || OrnInstruction::Tag(code[at]) == 0) && (hasSmall || code[at] >> 16 == 0);
    }

    // Here `end` counts words, unlike in FindTargets, and is multiplied by 4 wherever a label is
    // made.
    std::string Operands(size_t at, uint32_t end) const {
        const uint32_t word = code[at];
        const OrnInstruction& type = OrnInstruction::Of(word);
        const int32_t small = OrnInstruction::Small(word);
        const uint32_t operand = at + 1 < code.size() ? code[at + 1] : 0;
        switch (type.operands) {
            case OrnOperands::None: return {};
            case OrnOperands::Literal: return Literal<int32_t, float>(operand, OrnInstruction::Tag(word));
            case OrnOperands::Literal64:
                // The high word comes first: the words 1 and 2 make 0x100000002.
                return Literal<int64_t, double>(uint64_t{operand} << 32 | code[at + 2], OrnInstruction::Tag(word));
            case OrnOperands::SmallLiteral: return Number(small, OrnInstruction::Tag(word));
            case OrnOperands::Local:
            case OrnOperands::Field: return Format(" %d", small);
            case OrnOperands::Count: return Format(" %lu", word >> 16);
            case OrnOperands::Branch: return " " + Label(end * 4 + static_cast<uint32_t>(small));
            case OrnOperands::Switch: return Cases(at, end);
            case OrnOperands::Class: return " " + Name(classes, operand);
            case OrnOperands::Global: return StringName(operand);
            case OrnOperands::Offset: return " " + Name(functions, operand);
            case OrnOperands::Function: return " " + FunctionName(operand);
            case OrnOperands::LocalFunction:
            case OrnOperands::FieldFunction: return Format(" %d ", small) + FunctionName(operand);
            case OrnOperands::GlueType:
            case OrnOperands::Native: return Format(" 0x%08x", operand);
            case OrnOperands::LocalNative:
            case OrnOperands::FieldNative: return Format(" %d 0x%08x", small, operand);
        }
        return {};
    }

    // A real number appears as one if its text has a point, by which the assembler knows it.
    template <class Int, class Real>
    static std::string Literal(uint64_t bits, uint8_t tag) {
        const auto value = static_cast<Int>(bits);
        // Seventeen digits are enough to get the same double back. 0.5 keeps its point and is
        // written so, but 1.0f prints as "1" and therefore becomes its bits, 1065353216, with the
        // tag. Infinity and very large values such as 1e+20 also lack a point and go the same way.
        const std::string real = Format(" %.17g", std::bit_cast<Real>(value));
        const bool isReal = tag == OrnTag::Real && real.find('.') != std::string::npos;
        return isReal ? real : Number(value, tag);
    }

    static std::string Number(int64_t value, uint8_t tag) {
        if (tag == OrnTag::Handle && value == NullHandle) return " null";
        return Format(tag == OrnTag::Int ? " %I64d" : " %I64d tag %u", value, tag);
    }

    std::string Cases(size_t at, uint32_t end) const {
        std::string cases = " " + Label(end * 4 + code[at + 1]);
        // For a switch at word 10 with two cases, `end` is 17 and the pairs are words 13 and 14,
        // then 15 and 16. Word 12 is not printed.
        for (size_t i = at + 3; i < end; i += 2)
            cases += Format(" %d:", code[i]) + Label(end * 4 + code[i + 1]);
        return cases;
    }

    // Four hex digits are the least, not the limit, so larger offsets remain distinct.
    static std::string Label(uint32_t offset) { return Format("at%04x", offset); }

    template <class Names>
    static std::string Name(const Names& names, uint32_t number) {
        const auto name = names.find(number);
        return name == names.end() ? Format("0x%x", number) : name->second;
    }

    std::string FunctionName(uint32_t id) const {
        // The top bit is not part of the id that `methods` knows. If 0x30001 is Door.Open,
        // 0x80030001 becomes "Door.Open exact"; an unknown id is printed whole, top bit included,
        // so nothing is lost.
        const std::string name = Name(methods, id & 0x7FFFFFFF);
        return methods.contains(id & 0x7FFFFFFF) && id >> 31 ? name + " exact" : Name(methods, id);
    }

    // Equal strings are told apart by their number.
    std::string StringName(uint32_t index) const {
        const auto& strings = library.constants.strings;
        // With the strings "a", "b", "a", index 0 is written as "a" in quotes and index 2 as the
        // number 2. The size is tested first, so an index outside the table also becomes a number.
        const bool isFirst = index < strings.size() &&
                             std::find(strings.begin(), strings.end(), strings[index]) == strings.begin() + index;
        return isFirst ? " " + QuotedText(strings[index].AsView()) : Format(" %lu", index);
    }

    // Has to be the last step, because it assembles what the others wrote and covers whatever that
    // text failed to reproduce.
    void WriteRemainder() {
        ScriptAssembler assembler;
        assembler.AddText(text, "disassembly");
        std::shared_ptr<OrnLibraryLoader> again = assembler.Finish();
        // If the text does not assemble, the comparison is with an empty library, so each record
        // that differs from an empty one is written as bytes.
        if (!again) again = std::make_shared<OrnLibraryLoader>();
        if (library.recordTypes != again->recordTypes) {
            text += "\nrecords";
            for (const uint32_t type : library.recordTypes)
                text += Format(" %lu", type);
            text += "\n";
        }
        // The set visits a type once even if the library lists it several times.
        for (const uint32_t type : std::set<uint32_t>(library.recordTypes.begin(), library.recordTypes.end())) {
            const std::vector<uint8_t> bytes = library.WriteSection(type);
            if (bytes == again->WriteSection(type)) continue;
            // The line without bytes comes first, so that a record that is empty here but not in
            // the assembled library is still mentioned. Rows of up to 32 bytes follow.
            text += Format("\nrecord %lu\n", type);
            for (std::span<const uint8_t> rest = bytes; !rest.empty();) {
                const auto row = rest.first(std::min<size_t>(rest.size(), 32));
                PString hex;
                BytesToHex(row, hex);
                text += Format("record %lu %s\n", type, hex);
                rest = rest.subspan(row.size());
            }
        }
    }

    // Only referred to, so the library must outlive this object.
    const OrnLibraryLoader& library;
    std::vector<uint32_t> code;
    std::string text;
    std::map<uint32_t, std::string> classes;    // by index
    // The keys have the class index in the upper 16 bits and the method's number in the lower.
    std::map<uint32_t, std::string> methods;    // by function id
    std::map<uint32_t, std::string> functions;  // by code offset
    // Holds finished text lines; several may belong to one offset and keep the order in which they
    // were added.
    std::multimap<uint32_t, std::string> lines;
    std::set<uint32_t> targets;
};

}  // namespace

std::string Disassemble(const OrnLibraryLoader& library) {
    return Disassembler(library).Run();
}
