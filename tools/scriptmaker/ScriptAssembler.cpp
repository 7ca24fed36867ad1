/*
 * Turns lines of assembler text into a library of bytecode words, class tables, strings, natives
 * and debug records. Reading goes first: a line becomes a function header, a label, a directive or
 * an instruction, and an instruction merely reserves its words in `code` and keeps its operands as
 * tokens. `Finish` then checks the functions, links the classes and encodes the kept operands, so
 * that a name may be used before the line that declares it. Errors are gathered with the `place`
 * being worked on instead of stopping the run, and a single one of them makes `Finish` give no
 * library.
 */
#include "tools/scriptmaker/ScriptAssembler.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "client/script/GlueTypes.h"
#include "client/script/OrnValue.h"
#include "core/HashPrimeTable.h"
#include "core/ParseInt64.h"
#include "core/TextHelpers.h"
#include "platform/File.h"
#include "platform/Number.h"

namespace {

// Marks an entry without a value in the dispatch tables: a class index that no class has, a method
// number without a slot, or a slot whose method has no function yet.
constexpr uint32_t None = UINT32_MAX;
constexpr const char* Initialiser = "new";  // the method with number 0

// "Class.Method" in its two parts.
std::pair<std::string, std::string> SplitName(const std::string& name) {
    // The last dot divides, so "A.B.Run" gives "A.B" and "Run". Without a dot the class part stays
    // empty, which callers take as a function of no class or as a name to look up in the current
    // one.
    const size_t dot = name.rfind('.');
    if (dot == std::string::npos) return {{}, name};
    return {name.substr(0, dot), name.substr(dot + 1)};
}

bool IsNumber(const ScriptToken& token) {
    // Leading signs are skipped and the next character decides, so "-5" and "0x1F" count as
    // numbers while "-" and ".5" do not. A quoted text such as "12" fails the test of its kind.
    // Whether the rest of the word is well formed is left to Literal.
    const size_t first = token.text.find_first_not_of("+-");
    return token.kind == ScriptToken::Kind::Word && first != std::string::npos && token.text[first] >= '0' &&
           token.text[first] <= '9';
}

bool IsReal(const ScriptToken& token) {
    // The dot alone makes a number real: "2.0" is stored as a floating-point value and "2" as an
    // integer.
    return IsNumber(token) && token.text.find('.') != std::string::npos;
}

// A word that is no number's is the name of a type of objects.
NativeValue::Kind KindNamed(const std::string& name) {
    const auto* const known = std::ranges::find(NativeValue::Names, name);
    return known == std::end(NativeValue::Names) ? NativeValue::Object
                                                 : static_cast<NativeValue::Kind>(known - NativeValue::Names);
}

PString Narrow(const std::string& text) {
    return PString(std::string_view(text));
}

}  // namespace

ScriptAssembler::ScriptAssembler(bool debugInfo) : withDebugInfo(debugInfo) {}

// The result 0 lets a caller write `return Fail(...)` where a number is wanted and carry on, so
// that one run can report several errors. The message carries the current `place`, which later
// passes must therefore set before they check anything.
uint32_t ScriptAssembler::Fail(const std::string& message) {
    errors.push_back(place.file + ":" + std::to_string(place.line) + ": " + message);
    return 0;
}

void ScriptAssembler::AddFile(const std::string& path) {
    // The full path is noted before the file is read, so a file that includes itself, directly or
    // through others, is not read again, and one included from two places adds its contents once.
    if (!files.insert(platform::FullPath(path)).second) return;
    std::string text;
    if (platform::ReadWholeFile(path, text)) {
        AddText(text, path);
    } else {
        Fail("cannot read " + path);
    }
}

void ScriptAssembler::AddText(std::string_view text, const std::string& fileName) {
    if (withDebugInfo) library->sources.emplace_back(Narrow(fileName), PString(text));
    ReadLines(text, fileName);
}

void ScriptAssembler::ReadLines(std::string_view text, const std::string& fileName) {
    // Reading nests: an include or the loading of the native tables starts another text in the
    // middle of this one. The place and its flag are put aside here and restored at the end, or
    // errors after an include would name the included file.
    const Place outer = std::exchange(place, {fileName, 0});
    const bool wasPlaced = std::exchange(isPlaced, false);
    std::vector<ScriptToken> tokens;
    while (!text.empty()) {
        // A last line without a line break has no '\n' to find; the minimum then takes the rest of
        // the text. The same limit when the line is removed keeps the step within the text.
        const size_t end = std::min(text.find('\n'), text.size());
        // After a `line` directive the place belongs to the source that the directive named, so it
        // stands still until the next such directive instead of counting lines of assembler text.
        if (!isPlaced) place.line++;
        if (ReadTokens(text.substr(0, end), tokens)) {
            ReadLine(tokens);
        } else {
            Fail("a text without its end");
        }
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    place = outer;
    isPlaced = wasPlaced;
}

void ScriptAssembler::ReadLine(Tokens tokens) {
    if (tokens.empty()) return;
    // A label is exactly a word and a colon. A function header also ends with a colon but has a
    // parenthesis as its second token, so the two cannot be confused.
    const bool isLabel = tokens.size() == 2 && tokens[1].Is(":");
    if (tokens.size() > 2 && tokens[1].Is("(") && tokens.back().Is(":")) {
        ReadFunction(tokens);
    } else if (isLabel && functions.empty()) {
        Fail("a label in no function");
    } else if (isLabel) {
        // A label stands for the index in `code` of the next word to be added, and belongs to the
        // latest function. Two functions can thus use the same label name.
        Name(functions.back().labels, tokens[0].text, static_cast<int32_t>(code.size()));
    } else if (!ReadDirective(tokens[0].text, tokens.subspan(1))) {
        ReadInstruction(tokens);
    }
}

// Answers false for a name it does not know and also for several directives with the wrong count
// of operands; ReadLine then tries the line as an instruction.
bool ScriptAssembler::ReadDirective(const std::string& name, Tokens tokens) {
    const size_t count = tokens.size();
    if (name == "class") {
        ReadClass(tokens);
    } else if (name == "field" || name == "method") {
        ReadMember(name == "field", tokens);
    } else if (name == "native" && count >= 3) {
        ReadNative(tokens);
    } else if (name == "include" && count == 1) {
        // The path is relative to the directory of the current place: "a/b.txt" gives "a/".
        // Without a slash, npos + 1 wraps to 0 and the name is used alone. After a `line`
        // directive the directory is that of the file named there.
        AddFile(place.file.substr(0, place.file.rfind('/') + 1) + tokens[0].text);
    } else if (name == "property" && count == 2) {
        library->properties.emplace_back(Narrow(tokens[0].text), Narrow(tokens[1].text));
    } else if (name == "string" && count == 1) {
        // Added without a search for an equal text, so that strings keep the index given by their
        // order of writing. StringIndex later finds the first of equal ones.
        library->constants.strings.emplace_back(std::u16string_view(tokens[0].units));
    } else if (name == "source" && count == 2) {
        library->sources.emplace_back(Narrow(tokens[0].text), Narrow(tokens[1].text));
    } else if (name == "line" && count == 2) {
        place = {tokens[0].text, Number(tokens[1])};
        isPlaced = true;
        AddLine(place.file, place.line);
    } else if (name == "word" && count == 1) {
        // A raw word goes straight into the code without an entry in `instructions`, so neither
        // Encode nor CheckCalls looks at it.
        code.push_back(Number(tokens[0]));
    } else if (name == "record" && count > 0) {
        ReadRawRecord(tokens);
    } else if (name == "records") {
        library->recordTypes.clear();
        for (const ScriptToken& token : tokens)
            library->recordTypes.push_back(Number(token));
    } else {
        return false;
    }
    return true;
}

// class Name [: Parent] [= index]
void ScriptAssembler::ReadClass(Tokens tokens) {
    // Names must differ because FindClass would find nothing but the first of two equal ones.
    if (tokens.empty() || FindClass(tokens[0].text)) {
        Fail("a class needs a name of its own");
        return;
    }
    Class& type = *classes.emplace_back(std::make_unique<Class>());
    type.name = tokens[0].text;
    // A class has two numbers: its row is its order in the text, while its index may be chosen in
    // the text and is what instructions contain. The tables are sorted by one or the other, so
    // they must not be mixed up.
    type.row = classes.size() - 1;
    type.place = place;
    for (size_t i = 1; i + 1 < tokens.size(); i += 2) {
        // The parent is kept as a name and looked up in LinkClass, so it may be declared further
        // down.
        if (tokens[i].Is(":")) type.parentName = tokens[i + 1].text;
        // The index is cut to 15 bits because a function id holds it from bit 16 on and needs bit
        // 31 for `exact`.
        if (tokens[i].Is("=")) type.index = static_cast<int32_t>(Number(tokens[i + 1]) & 0x7FFF);
    }
}

// field name[:64]; method name [= number]
void ScriptAssembler::ReadMember(bool isField, Tokens tokens) {
    if (classes.empty() || tokens.empty()) {
        Fail("a member of no class");
        return;
    }
    Class& type = *classes.back();
    if (isField) {
        const auto variables = ReadVariables(tokens);
        type.fields.insert(type.fields.end(), variables.begin(), variables.end());
    } else {
        // "name = 5" has three tokens and sets the number, cut to the 16 bits it has in a function
        // id. With -1, NumberMethods picks a free one later.
        const int32_t number = tokens.size() == 3 ? static_cast<int32_t>(Number(tokens[2]) & 0xFFFF) : -1;
        type.methods.push_back({tokens[0].text, number});
    }
}

// Gives names with their widths in slots; tokens that are no words, such as commas and
// parentheses, are passed over. "a, b:64" gives a with 1 and b with 2.
std::vector<std::pair<std::string, int32_t>> ScriptAssembler::ReadVariables(Tokens tokens) {
    std::vector<std::pair<std::string, int32_t>> variables;
    for (size_t i = 0; i < tokens.size(); i++) {
        if (tokens[i].kind != ScriptToken::Kind::Word) continue;
        const bool isWide = i + 2 < tokens.size() && tokens[i + 1].Is(":") && tokens[i + 2].Is("64");
        variables.emplace_back(tokens[i].text, isWide ? 2 : 1);
        // Steps over the colon and the 64, which would otherwise be read as a variable of its own.
        if (isWide) i += 2;
    }
    return variables;
}

void ScriptAssembler::Name(std::map<std::string, int32_t>& names, const std::string& name, int32_t number) {
    // The first owner of the name keeps it, since emplace changes nothing when the key is there.
    if (!names.emplace(name, number).second) Fail("this name is taken: " + name);
}

// Class.Method(argument, argument:64):
void ScriptAssembler::ReadFunction(Tokens tokens) {
    Function& function = functions.emplace_back();
    function.fullName = tokens[0].text;
    std::tie(function.className, function.name) = SplitName(function.fullName);
    function.place = place;
    // Offsets of functions count bytes, at 4 for a word, whereas labels count words until Distance
    // converts them.
    function.offset = static_cast<uint32_t>(code.size() * 4);
    function.slots["this"] = -1;
    int32_t below = -1;
    NamedRecord& arguments = library->namedRecords.emplace_back();
    arguments.name = Narrow(function.fullName);
    for (const auto& [name, width] : ReadVariables(tokens.subspan(2))) {
        below -= width;
        Name(function.slots, name, below);
        arguments.entries.push_back({{static_cast<uint32_t>(width)}, Narrow(name), {}});
    }
    Name(function.slots, "result", below - 1);
    Name(function.slots, "result64", below - 2);
    library->symbols.symbols.emplace_back(Narrow(tokens[0].text), function.offset);
}

// Reserves the room of an instruction, filled with zeros behind the opcode. The length must be
// final here, because the labels and function offsets that follow are counted from it; the
// operands wait for Encode.
void ScriptAssembler::ReadInstruction(Tokens tokens) {
    uint8_t opcode = 0;
    Instruction instruction;
    instruction.type = OrnInstruction::Find(tokens[0].text, opcode);
    if (!instruction.type) {
        Fail("no such instruction: " + tokens[0].text);
        return;
    }
    if (withDebugInfo) AddLine(place.file, place.line);
    instruction.start = code.size();
    instruction.operands.assign(tokens.begin() + 1, tokens.end());
    // The count of functions so far names the owner: the function is at this number minus 1, and 0
    // means that none was open.
    instruction.functions = functions.size();
    instruction.place = place;

    // `enter` with names instead of a single number declares the locals. "enter i, x:64, n" puts i
    // in slot 0, x in 1 and n in 3, and is then encoded as if it had been "enter 4". Without
    // operands it becomes "enter 0".
    if (instruction.type->operation == OrnOperation::Enter && !functions.empty() &&
        !(tokens.size() == 2 && IsNumber(tokens[1]))) {
        int32_t count = 0;
        for (const auto& [name, width] : ReadVariables(tokens.subspan(1))) {
            Name(functions.back().slots, name, count);
            // The last named record is that of the current function, as ReadFunction adds one for
            // every header; the locals follow its arguments there.
            library->namedRecords.back().entries.push_back(
                {{static_cast<uint32_t>(width), NamedRecord::Entry::Local}, Narrow(name), {}});
            count += width;
        }
        instruction.operands = {{ScriptToken::Kind::Word, std::to_string(count), {}}};
    }

    // In a switch, each case has one colon, so counting them gives the number of cases. The length
    // is asked for with zeros in the other words, as for no cases, and 2 words are added for each:
    // 3 + 2 * 2 = 7 for two cases, from which EncodeSwitch gets its 2 back.
    const auto cases = std::count_if(tokens.begin(), tokens.end(), [](const auto& token) { return token.Is(":"); });
    const uint32_t words[3] = {opcode, 0, 0};
    const size_t length = OrnInstruction::InstructionLength(words);
    code.push_back(opcode);
    code.resize(instruction.start + length +
                (instruction.type->operands == OrnOperands::Switch ? static_cast<size_t>(2 * cases) : 0));
    instruction.end = code.size();
    instructions.push_back(std::move(instruction));
}

// Name [(value, value) value] = id
void ScriptAssembler::ReadNative(Tokens tokens) {
    const std::string& name = tokens[0].text;
    NativeImport native;
    native.id = Number(tokens.back());
    if (tokens.size() > 3) native.declaration = name;
    bool isReference = false;
    // Leaves out the name in front and the "=" and id at the end.
    for (const ScriptToken& token : tokens.subspan(1, tokens.size() - 3)) {
        const bool isWord = token.kind == ScriptToken::Kind::Word;
        // A declaration that ends with ")" so far has its arguments behind it, so the next word is
        // the result. This has to be asked before the token is added.
        const bool isResult = native.declaration.back() == ')';
        if (isWord && native.declaration.back() != '(') native.declaration += ' ';
        native.declaration += token.text;
        // The word after a reference tells what the variable holds. It belongs in the text but is
        // no further argument, so it is skipped once and the flag cleared.
        if (!isWord || std::exchange(isReference, false)) continue;
        (isResult ? native.result : native.arguments.emplace_back()) = KindNamed(token.text);
        isReference = token.Is(NativeValue::Names[NativeValue::Reference]);  // what the variable holds comes next
    }
    // What the text declares itself goes before the engine's tables.
    if (!natives.emplace(name, std::move(native)).second && !knowsTables) Fail("this name is taken: " + name);
}

void ScriptAssembler::ReadRawRecord(Tokens tokens) {
    // Lines with the same record number add to the same bytes, so a long record can be spread over
    // several lines. The bytes are read as a section in Finish.
    std::vector<uint8_t>& bytes = rawRecords[Number(tokens[0])];
    for (const ScriptToken& token : tokens.subspan(1)) {
        std::vector<uint8_t> more(token.text.size() / 2);
        uint32_t length = 0;
        if (!HexToBytes(Narrow(token.text), more, length)) Fail("no hexadecimal bytes: " + token.text);
        bytes.insert(bytes.end(), more.begin(), more.end());
    }
}

// Keeps one table for each file, made when its first line arrives, and ties the byte offset of the
// next word to the line.
void ScriptAssembler::AddLine(const std::string& file, uint32_t line) {
    std::vector<LineTable>& tables = library->lines;
    const PString name = Narrow(file);
    auto table = std::find_if(tables.begin(), tables.end(), [&](const LineTable& each) { return each.file == name; });
    if (table == tables.end()) table = tables.insert(table, LineTable{name, {}});
    table->lines.emplace_back(static_cast<uint32_t>(code.size() * 4), line);
}

// The order matters: linking gives the indexes, slots and method numbers that Encode writes, and
// CheckCalls reads the encoded words. Both are left out after an error, as they would work on
// names that did not resolve. The words are copied in the machine's own byte order, and the raw
// records are read after that.
std::shared_ptr<OrnLibraryLoader> ScriptAssembler::Finish() {
    CheckFunctions();
    LinkClasses();
    if (errors.empty()) {
        for (const Instruction& instruction : instructions)
            Encode(instruction);
    }
    if (errors.empty()) CheckCalls();
    library->code.resize(code.size() * 4);
    if (!code.empty()) std::memcpy(library->code.data(), code.data(), code.size() * 4);
    for (const auto& [type, bytes] : rawRecords) {
        if (!library->ReadSection(type, bytes)) Fail("record " + std::to_string(type) + " is damaged");
    }
    return errors.empty() ? library : nullptr;
}

// The first slot behind the object's fields, where a derived class goes on. With a first slot of 2
// and fields of widths 1 and 2 it is 5.
uint32_t ScriptAssembler::Class::EndSlot() const {
    uint32_t slot = firstSlot;
    for (const auto& field : fields)
        slot += field.second;
    return slot;
}

void ScriptAssembler::CheckFunctions() {
    std::set<std::string> names;
    for (const Function& function : functions) {
        place = function.place;
        if (!names.insert(function.fullName).second) Fail("this name is taken: " + function.fullName);
        // A function without a class in its name is allowed; a class that is named has to exist,
        // though it may come after the function.
        if (!function.className.empty() && !FindClass(function.className)) {
            Fail("no such class: " + function.className);
        }
    }
}

void ScriptAssembler::LinkClasses() {
    std::set<int32_t> taken;
    // Indexes from the text are collected first, so that a class without one cannot take a number
    // that a later class asks for. The -1 of the others gets in as well and does no harm, as the
    // search starts at 0.
    for (const auto& type : classes)
        taken.insert(type->index);
    int32_t next = 0;
    for (const auto& type : classes) {
        // Takes the lowest free index: with classes of 3, none and none, the other two become 0
        // and 1.
        while (type->index < 0) {
            if (taken.insert(next).second) type->index = next;
            next++;
        }
    }

    DispatchTables& tables = library->dispatch;
    // Tables sorted by index must reach the highest one, so indexes 0, 1 and 3 need four entries,
    // and entry 2 stays empty. The tables of rows have no such gaps.
    const size_t count = taken.empty() ? 0 : static_cast<size_t>(*taken.rbegin() + 1);
    tables.classMethodSlots.resize(count);
    tables.classLayouts.resize(count);
    tables.classRows.resize(count, None);
    tables.classVtables.resize(classes.size());
    tables.classNameIndex.sizeClass = HashPrimeTable::IndexOf(static_cast<uint32_t>(classes.size()));
    for (const auto& type : classes)
        LinkClass(*type);
    // A second round, because LinkClass goes to parents first and would mix up the order. Here
    // descriptions are added in order of rows, which is what `parentRow` counts.
    for (const auto& type : classes)
        Describe(*type);
}

// Fills the class's dispatch tables, those of its parent first.
void ScriptAssembler::LinkClass(Class& type) {
    if (type.state == Class::Linked) return;
    place = type.place;
    // Coming back to a class whose parents are still being linked means that the chain of parents
    // is a circle. The class stays in this state, so the classes that wait for it fail too.
    if (type.state == Class::BeingLinked) {
        Fail("a class derives from itself: " + type.name);
        return;
    }
    type.state = Class::BeingLinked;

    DispatchTables& tables = library->dispatch;
    // `slots` turns a method number of this class into a position in the vtable. Entry 0 is kept
    // for the initialiser.
    WordList slots(1, None);
    WordList vtable;
    if (!type.parentName.empty()) {
        Class* const parent = FindClass(type.parentName);
        if (parent) LinkClass(*parent);
        if (!parent || parent->state != Class::Linked) {
            Fail("no such parent: " + type.parentName);
            return;
        }
        type.parent = parent;
        type.firstSlot = parent->EndSlot();
        // Starting from a copy of the parent's vtable keeps inherited methods at the same
        // positions, so an override replaces one entry and new methods are put behind. If the
        // parent has [A, B, new] and the class overrides A and adds C, the result is [own A, B,
        // new, C].
        vtable = tables.classVtables[parent->row];
        // The initialiser's position is inherited, so a class with its own `new` overwrites the
        // parent's entry rather than taking another.
        slots[0] = tables.classMethodSlots[static_cast<size_t>(parent->index)][0];
    }

    NumberMethods(type);
    const auto takeSlot = [&](uint32_t& slot) {
        slot = static_cast<uint32_t>(vtable.size());
        vtable.push_back(None);
    };
    for (const Method& method : type.methods) {
        const auto number = static_cast<size_t>(method.number);
        // Numbers chosen in the text may leave gaps, which stay None.
        slots.resize(std::max(slots.size(), number + 1), None);
        takeSlot(slots[number]);
    }
    // Goes through the functions after the declared methods have their slots. A method without a
    // function here keeps None in the vtable.
    for (const Function& function : functions) {
        if (function.className != type.name) continue;
        if (function.name == Initialiser && slots[0] == None) takeSlot(slots[0]);
        int32_t number = 0;
        // Cannot be null: NumberMethods has just declared a method for any function of the class
        // that had none. The slot comes from the class that declares the method, since method
        // numbers hold only within that class.
        const Class* const declaring = FindMethod(&type, function.name, number);
        const WordList& declared =
            declaring == &type ? slots : tables.classMethodSlots[static_cast<size_t>(declaring->index)];
        vtable[declared[static_cast<size_t>(number)]] = function.offset;
    }
    tables.classMethodSlots[static_cast<size_t>(type.index)] = std::move(slots);
    tables.classVtables[type.row] = std::move(vtable);
    type.state = Class::Linked;
}

// A function that overrides nothing declares a method.
void ScriptAssembler::NumberMethods(Class& type) {
    int32_t number = 0;
    for (const Function& function : functions) {
        if (function.className != type.name || FindMethod(&type, function.name, number)) continue;
        type.methods.push_back({function.name, -1});
    }
    // 0 belongs to the initialiser, so other methods start at 1 in each class. With x = 2, y and
    // z, the free numbers go to y as 1 and z as 3.
    std::set<int32_t> taken{0};
    for (const Method& method : type.methods)
        taken.insert(method.number);
    int32_t next = 0;
    for (Method& method : type.methods) {
        while (method.number < 0) {
            if (taken.insert(next).second) method.number = next;
            next++;
        }
    }
}

void ScriptAssembler::Describe(const Class& type) {
    ClassDescription& description = library->classDescriptions.emplace_back();
    description.name = Narrow(type.name);
    description.classIndex = type.index;
    description.parentRow = type.parent ? static_cast<int32_t>(type.parent->row) : -1;
    uint32_t slot = type.firstSlot;
    for (const auto& [name, width] : type.fields) {
        ClassDescription::Member& member = description.members.emplace_back();
        member.name = Narrow(name);
        member.words[0] = slot;
        member.words[1] = width;
        slot += width;
    }
    // The same number that FunctionId makes without `exact`: class index 3 and method 2 give
    // 0x30002.
    for (const Method& method : type.methods)
        description.memberValues.emplace_back(Narrow(method.name), type.index << 16 | method.number);

    const auto index = static_cast<uint32_t>(type.index);
    library->dispatch.classLayouts[index] = {type.EndSlot(), 0};
    library->dispatch.classRows[index] = static_cast<uint32_t>(type.row);
    library->dispatch.classNameIndex.entries.emplace_back(Narrow(type.name), index);
}

void ScriptAssembler::Encode(const Instruction& instruction) {
    place = instruction.place;
    // Points into `code`, so nothing called while encoding may add words to it, or the pointer
    // could be left behind.
    uint32_t* const words = &code[instruction.start];
    Tokens operands(instruction.operands);
    uint32_t tag = 0;
    if (instruction.type->IsLiteral() && !operands.empty()) {
        // The form of the literal chooses its tag, unless `tag` and a number follow it, as in "5
        // tag 3". Those two tokens are then cut off, or they would be reported as too much.
        tag = operands[0].Is("null") ? OrnTag::Handle : IsReal(operands[0]) ? OrnTag::Real : OrnTag::Int;
        if (operands.size() == 3 && operands[1].Is("tag")) {
            tag = Number(operands[2]);
            operands = operands.first(1);
        }
    }

    if (instruction.type->operands == OrnOperands::Switch) {
        EncodeSwitch(instruction, operands);
        return;
    }
    if (instruction.type->operands == OrnOperands::Literal64) {
        const uint64_t bits = Literal(Next(operands), true);
        // The upper half comes first: 0x1122334455667788 becomes 0x11223344 and then 0x55667788.
        words[1] = static_cast<uint32_t>(bits >> 32);
        words[2] = static_cast<uint32_t>(bits);
    } else {
        const int64_t small = SmallOperand(instruction, operands);
        const bool isCount = instruction.type->operands == OrnOperands::Count;
        // The small operand has 16 bits: a count runs from 0 to 65535, anything else from -32768
        // to 32767. For a branch this is a distance in bytes, so it reaches at most 8191 words
        // forward.
        if (small < (isCount ? 0 : INT16_MIN) || small > (isCount ? UINT16_MAX : INT16_MAX)) {
            Fail("a number that does not fit");
        }
        // The first word holds the opcode in its low byte, the tag from bit 8 and the small
        // operand in the upper half: opcode 0x12, tag 3 and operand 5 make 0x00050312. The small
        // operand is read before the one for the second word, which is their order in the text.
        words[0] |= static_cast<uint32_t>(small) << 16;
        if (instruction.end - instruction.start == 2) words[1] = WordOperand(instruction, operands);
    }
    words[0] |= tag << 8;
    if (!operands.empty()) Fail("too much behind the instruction");
}

// switch default value:label value:label ...
void ScriptAssembler::EncodeSwitch(const Instruction& instruction, Tokens operands) {
    uint32_t* const words = &code[instruction.start];
    const size_t cases = (instruction.end - instruction.start - 3) / 2;
    // One token for the default label and three for each case: "done 1:a 2:b" has 1 + 3 * 2 = 7,
    // with colons at 2 and 5. This must hold before the operands are indexed below.
    bool isWhole = operands.size() == 1 + 3 * cases;
    for (size_t i = 2; i < operands.size(); i += 3)
        isWhole = isWhole && operands[i].Is(":");
    if (!isWhole) {
        Fail("a switch takes a label, and then a value:label for each case");
        return;
    }
    words[1] = static_cast<uint32_t>(Distance(instruction, operands[0]));
    words[2] = static_cast<uint32_t>(cases);
    for (size_t i = 0; i < cases; i++) {
        words[3 + 2 * i] = Number(operands[1 + 3 * i]);
        words[4 + 2 * i] = static_cast<uint32_t>(Distance(instruction, operands[3 + 3 * i]));
    }
}

int64_t ScriptAssembler::SmallOperand(const Instruction& instruction, Tokens& operands) {
    switch (instruction.type->operands) {
        case OrnOperands::SmallLiteral:
        case OrnOperands::Local:
        case OrnOperands::LocalFunction:
        // A name is looked up among the function's arguments and locals first, then among the
        // fields. The group below goes straight to the fields, so a local with the same name does
        // not get in the way.
        case OrnOperands::LocalNative: return Slot(instruction, Next(operands), false);
        case OrnOperands::Count:
        case OrnOperands::Field:
        case OrnOperands::FieldFunction:
        case OrnOperands::FieldNative: return Slot(instruction, Next(operands), true);
        case OrnOperands::Branch: return Distance(instruction, Next(operands));
        default: return 0;
    }
}

uint32_t ScriptAssembler::WordOperand(const Instruction& instruction, Tokens& operands) {
    const ScriptToken token = Next(operands);
    const bool isNumber = IsNumber(token);
    switch (instruction.type->operands) {
        case OrnOperands::Literal: return static_cast<uint32_t>(Literal(token, false));
        // A text that is not yet among the library's strings is added to them.
        case OrnOperands::Global: return isNumber ? Number(token) : StringIndex(token);
        case OrnOperands::Class: {
            if (isNumber) return Number(token);
            const Class* const type = FindClass(token.text);
            return type ? static_cast<uint32_t>(type->index) : Fail("no such class: " + token.text);
        }
        case OrnOperands::GlueType: {
            if (isNumber) return Number(token);
            // The search starts from the newest type, so of two with the same name the newer is
            // taken.
            for (const GlueTypeRow* type = GlueTypeRow::Newest(); type; type = type->next) {
                if (token.Is(type->name)) return type->id;
            }
            return Fail("no such type: " + token.text);
        }
        case OrnOperands::Native:
        case OrnOperands::LocalNative:
        case OrnOperands::FieldNative: {
            if (isNumber) return Number(token);
            const NativeImport* const native = FindNative(token.text);
            return native ? native->id : Fail("no such native function: " + token.text);
        }
        case OrnOperands::Offset: {
            if (isNumber) return Number(token);
            for (const Function& function : functions) {
                if (token.text == function.fullName) return function.offset;
            }
            return Fail("no such function: " + token.text);
        }
        default: return FunctionId(token, operands);
    }
}

// Gives the bits to store, where the low 32 are used unless `isWide`. `null` is all ones in either
// width. A real becomes the bits of a float or, if wide, of a double.
uint64_t ScriptAssembler::Literal(const ScriptToken& token, bool isWide) {
    if (token.Is("null")) return UINT64_MAX;
    const char* const text = token.text.c_str();
    // Starting the end at the beginning means that a word which is no number, and so is not parsed
    // at all, fails the check below like one without digits.
    platform::NumberEnd stop{text};
    uint64_t bits = 0;
    if (IsReal(token)) {
        bits = isWide ? std::bit_cast<uint64_t>(platform::ParseDouble(text, &stop))
                      : std::bit_cast<uint32_t>(platform::ParseFloat(text, &stop));
    } else if (IsNumber(token)) {
        bits = ParseUInt64(text, &stop.end, 0);
        const auto value = static_cast<int64_t>(bits);
        // A narrow integer may be written signed or unsigned, from -2147483648 to 4294967295; -1
        // and 4294967295 give the same 32 bits.
        stop.overflow = !isWide && (value < INT32_MIN || value > UINT32_MAX);
    }
    if (stop.end == text || *stop.end || stop.overflow) return Fail("no number, or none that fits: " + token.text);
    return bits;
}

int32_t ScriptAssembler::Slot(const Instruction& instruction, const ScriptToken& token, bool isField) {
    if (IsNumber(token) || token.Is("null")) return static_cast<int32_t>(Literal(token, false));
    const Function* const function = instruction.functions ? &functions[instruction.functions - 1] : nullptr;
    if (function && !isField) {
        const auto slot = function->slots.find(token.text);
        if (slot != function->slots.end()) return slot->second;
    }
    // A field of the function's class, or of the class in front of the dot.
    const auto [className, name] = SplitName(token.text);
    const Class* type = FindClass(className.empty() && function ? function->className : className);
    // The class itself comes before its parents, so its field hides one of the same name further
    // up. The slots are counted from `firstSlot`, which is valid only after linking.
    for (; type; type = type->parent) {
        uint32_t slot = type->firstSlot;
        for (const auto& field : type->fields) {
            if (field.first == name) return static_cast<int32_t>(slot);
            slot += field.second;
        }
    }
    return static_cast<int32_t>(Fail("nothing here has this name: " + token.text));
}

int32_t ScriptAssembler::Distance(const Instruction& instruction, const ScriptToken& token) {
    if (IsNumber(token)) return static_cast<int32_t>(Number(token));
    if (!instruction.functions) return static_cast<int32_t>(Fail("a branch in no function"));
    const auto& labels = functions[instruction.functions - 1].labels;
    const auto label = labels.find(token.text);
    if (label == labels.end()) return static_cast<int32_t>(Fail("no such label: " + token.text));
    // Distances are in bytes from the end of the instruction: with the end at word 5, a label at
    // word 10 gives 20 and one at word 2 gives -12. For a switch, the end lies behind all its
    // cases.
    return (label->second - static_cast<int32_t>(instruction.end)) * 4;
}

const NativeImport* ScriptAssembler::FindNative(const std::string& name) {
    auto native = natives.find(name);
    // The engine's tables are read once, at the first name that the text did not declare. The flag
    // is set before reading, so that ReadNative lets a name declared by the text stand without an
    // error.
    if (native == natives.end() && !std::exchange(knowsTables, true)) {
        ReadLines(NativeTable::ImportText().AsView(), "native functions");
        native = natives.find(name);
    }
    return native == natives.end() ? nullptr : &native->second;
}

void ScriptAssembler::CheckCalls() {
    const NativeImport byNumber;
    // One checker follows all instructions in the order of the code, so it has to live outside the
    // loop.
    CallChecker checker;
    for (const Instruction& instruction : instructions) {
        const OrnOperands operands = instruction.type->operands;
        const bool callsNative = operands == OrnOperands::Native || operands == OrnOperands::LocalNative ||
                                 operands == OrnOperands::FieldNative;
        // There is an operand to take, because Encode would have reported a missing one and this
        // check runs only without errors. A native called by number has no declaration to compare
        // with and gets an empty import; other instructions get null.
        const bool isNamed = callsNative && !IsNumber(instruction.operands.back());
        const NativeImport* const native = isNamed       ? FindNative(instruction.operands.back().text)
                                           : callsNative ? &byNumber
                                                         : nullptr;
        const std::span<const uint32_t> words(&code[instruction.start], instruction.end - instruction.start);
        place = instruction.place;
        const std::string fault = checker.Follow(instruction.start, words, native);
        if (!fault.empty()) Fail(fault);
    }
}

uint32_t ScriptAssembler::FunctionId(const ScriptToken& token, Tokens& operands) {
    // `exact` stands behind the name and has to be removed even when it follows a number, or
    // Encode would report it as too much.
    const bool isExact = !operands.empty() && operands[0].Is("exact");
    if (isExact) Next(operands);
    if (IsNumber(token)) return Number(token);
    const auto [className, name] = SplitName(token.text);
    int32_t number = 0;
    const Class* const declaring = FindMethod(FindClass(className), name, number);
    if (!declaring) return Fail("no such method: " + token.text);
    // The id names the class that declares the method, not the one in the text: if B.Run is
    // inherited from a class with index 2 where it has number 5, the id is 0x00020005, and
    // 0x80020005 with `exact`.
    return static_cast<uint32_t>(declaring->index) << 16 | static_cast<uint32_t>(number) | (isExact ? 0x80000000 : 0);
}

uint32_t ScriptAssembler::StringIndex(const ScriptToken& token) {
    std::vector<wpstring>& strings = library->constants.strings;
    const wpstring text(std::u16string_view(token.units));
    const auto known = std::find(strings.begin(), strings.end(), text);
    if (known != strings.end()) return static_cast<uint32_t>(known - strings.begin());
    strings.push_back(text);
    return static_cast<uint32_t>(strings.size() - 1);
}

// The pointer stays valid while classes are added, since each class is held by its own unique_ptr.
ScriptAssembler::Class* ScriptAssembler::FindClass(std::string_view name) {
    const auto found =
        std::find_if(classes.begin(), classes.end(), [&](const auto& type) { return type->name == name; });
    return found == classes.end() ? nullptr : found->get();
}

ScriptAssembler::Class* ScriptAssembler::FindMethod(Class* type, std::string_view name, int32_t& number) {
    number = 0;
    // The initialiser counts as belonging to the class asked for, even if it has no function for
    // it, and is not searched for in the parents. A null class gives null back, so callers can
    // pass on what FindClass found.
    if (name == Initialiser) return type;
    for (; type; type = type->parent) {
        for (const Method& method : type->methods) {
            if (method.name != name) continue;
            number = method.number;
            return type;
        }
    }
    return nullptr;
}

uint32_t ScriptAssembler::Number(const ScriptToken& token) {
    return static_cast<uint32_t>(Literal(token, false));
}

// Takes the first operand off the span, so that what is left at the end of Encode is too much. If
// none is left, the "0" lets the caller go on without a check of its own, and the reported error
// keeps the result from being used.
ScriptToken ScriptAssembler::Next(Tokens& operands) {
    if (operands.empty()) {
        Fail("an operand is missing");
        return {ScriptToken::Kind::Word, "0", {}};
    }
    const ScriptToken token = operands.front();
    operands = operands.subspan(1);
    return token;
}
