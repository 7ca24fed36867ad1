/*
 * Turns the bytes of a library's code into words in which operands are already looked up: byte
 * offsets become word places, ids become slots or indices, string numbers become handles. What
 * cannot be linked becomes a Trap word that carries the reason, so damage does not stop the
 * linking. OrnLinker does the work in passes that build on one another while an OrnLinkedCode is
 * constructed, and fills that object's tables. Instructions keep their places, so a word's place
 * is its byte offset divided by four. Afterwards the object finds functions by class and id, and
 * swaps operations in the words to set and remove breaks.
 */
#include "client/script/OrnLinkedCode.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <utility>

#include "client/script/OrnContext.h"
#include "client/script/OrnInstruction.h"
#include "client/script/OrnLibraryLoader.h"

namespace {

// The number goes into the upper 24 bits of a Trap word and is the index into DamageTexts, so both
// lists must keep the same order.
enum class Damage : uint32_t { Opcode, Branch, Call, Method, Class, String, End };
constexpr const char* DamageTexts[] = {
    "an instruction that does not exist",
    "a branch to nowhere",
    "a call to where no function begins",
    "a call of an unknown method",
    "an object of an unknown class",
    "an unknown string",
    "the end of the code",
};

// The operation fills the low 8 bits and `rest` the 24 above them, so Word(operation, 3) holds
// 0x300 plus the operation, and `word >> 8` gives the 3 back.
constexpr uint32_t Word(OrnOperation operation, uint32_t rest = 0) {
    return static_cast<uint32_t>(operation) | rest << 8;
}

// A run of instructions for which one operation stands.
struct Run {
    // The size of the array below; a longer run does not compile until this is raised.
    static constexpr size_t MostInstructions = 5;

    template <class... Operations>
    constexpr Run(OrnOperation operation, Operations... run) : fused(operation), length(sizeof...(run)), run{run...} {}

    // Compares operations alone, except that a StoreDrop must have a 1 in its upper half. Fuse
    // counts on this when it adds a single slot to the function's reach.
    bool Matches(std::span<const uint32_t> code) const {
        if (code.size() < length) return false;
        for (size_t i = 0; i < length; i++) {
            if ((code[i] & 0xFF) != static_cast<uint32_t>(run[i])) return false;
            if (run[i] == OrnOperation::StoreDrop && code[i] >> 16 != 1) return false;
        }
        return true;
    }
    // Which instruction pushes the number of the local that is stored to; -1 in a run that stores to none.
    int StoredLocal() const {
        // The number is pushed by the instruction just before the store: with StoreDrop third in
        // the run, at index 2, the result is 1.
        const auto* const end = run.begin() + length;
        const auto* const store = std::find(run.begin(), end, OrnOperation::StoreDrop);
        return store == end ? -1 : static_cast<int>(store - run.begin()) - 1;
    }

    OrnOperation fused;
    size_t length;
    std::array<OrnOperation, MostInstructions> run;
};

// Sorted when compiled, longest first, because Fuse takes the first run that matches. Otherwise a
// comparison with its JumpIfZero could win over the four instructions that also include the two
// pushes.
constexpr auto Runs = [] {
    using enum OrnOperation;
#define ORN_RUN(name, ...) Run(name, __VA_ARGS__),
// Three runs for each comparison that a JumpIfZero follows: the bare pair, one that first pushes a
// local and a small number, and one that first pushes two locals.
#define ORN_BRANCH_RUNS(name, ...)                                                                    \
    Run(name##Branch, name, JumpIfZero), Run(name##LSBranch, PushLocal, PushSmall, name, JumpIfZero), \
        Run(name##LLBranch, PushLocal, PushLocal, name, JumpIfZero),
    std::array runs{ORN_FUSED_OPERATIONS(ORN_RUN) ORN_COMPARISONS(ORN_BRANCH_RUNS)};
    std::sort(runs.begin(), runs.end(), [](const Run& a, const Run& b) { return a.length > b.length; });
    return runs;
}();

// An id holds the declaring class in bits 16 to 30 and the method number in the low 16, so
// 0x00030002 is method 2 of class 3. The top bit is masked away. Null when either number is
// outside the tables; the word pointed to has the slot in its low 16 bits, which callers must mask
// out.
const uint32_t* FindSlot(const std::vector<WordList>& methodSlots, uint32_t functionId) {
    const uint32_t declaringClass = functionId >> 16 & 0x7FFF;
    const uint32_t method = functionId & 0xFFFF;
    if (declaringClass >= methodSlots.size() || method >= methodSlots[declaringClass].size()) return nullptr;
    return &methodSlots[declaringClass][method];
}

}  // namespace

class OrnLinker {
public:
    OrnLinker(OrnLinkedCode& target, const OrnLibraryLoader& from, std::span<const OrnHandle> constants,
              NativeResolver& nativeResolver)
        : linked(target), library(from), strings(constants), resolver(nativeResolver) {}

    // The order matters. Classes need to know where functions begin, and calls need the classes.
    // Initialisers are followed through operands that are already linked but before Fuse, since
    // Initialise does not know the fused operations.
    void Link() {
        CopyCode();
        FindInstructions();
        LinkClasses();
        for (size_t at = 0; at < codeSize; at++) {
            if (kinds[at] != Kind::Operand) LinkInstruction(at);
        }
        FindFreshObjects();
        Fuse();
    }

private:
    enum class Kind : uint8_t { Operand, Instruction, Function };

    // Bytes after the last whole word are dropped. `codeSize` stays the number of the library's
    // own words, although more are appended to `linked.words` later.
    void CopyCode() {
        codeSize = library.code.size() / 4;
        linked.words.resize(codeSize);
        if (codeSize) std::memcpy(linked.words.data(), library.code.data(), codeSize * 4);
    }

    // Walks from instruction to instruction, so that an operand which happens to look like an
    // Enter is not taken for one. A length of 0 counts as 1, which keeps the walk moving over
    // damaged words.
    void FindInstructions() {
        kinds.resize(codeSize, Kind::Operand);
        const std::span<const uint32_t> code(linked.words);
        for (size_t at = 0; at < codeSize;) {
            const bool isFunction = OrnInstruction::Of(code[at]).operation == OrnOperation::Enter;
            kinds[at] = isFunction ? Kind::Function : Kind::Instruction;
            at += std::max<size_t>(OrnInstruction::InstructionLength(code.subspan(at)), 1);
        }
        // Behind the code: what runs past its end, what is called although it is no function, and the end itself.
        linked.words.push_back(Trap(Damage::End));
        linked.words.push_back(Trap(Damage::Call));
        linked.words.push_back(Word(OrnOperation::Finish));
        // It also makes the numbers of real functions begin at 1, while `function` starts at 0.
        linked.functions.push_back({});  // for code in front of the first function, which nobody reaches
    }

    // Puts all vtables one behind the other into one array and gives each class a pointer to its
    // row's part.
    void LinkClasses() {
        const DispatchTables& tables = library.dispatch;
        linked.methodSlots = tables.classMethodSlots;
        std::vector<size_t> firstFunction;
        for (const WordList& vtable : tables.classVtables) {
            firstFunction.push_back(linked.classFunctions.size());
            for (const uint32_t offset : vtable)
                linked.classFunctions.push_back(PlaceOfFunction(offset));
        }
        // The pointers are taken only now that `classFunctions` is complete, because growing it
        // would move it. It must not grow later either.
        linked.classes.resize(std::min(tables.classRows.size(), tables.classLayouts.size()));
        for (size_t i = 0; i < linked.classes.size(); i++) {
            const uint32_t row = tables.classRows[i];
            const uint32_t slots = tables.classLayouts[i].first;
            // Such a class keeps its default description. CountHeirs skips classes that are not
            // known, and so can use a known one's row without another check.
            if (row >= tables.classVtables.size() || slots > MostInstanceSlots) continue;
            linked.classes[i] = {linked.classFunctions.data() + firstFunction[row],
                                 static_cast<uint32_t>(tables.classVtables[row].size()), slots, true};
        }
        CountHeirs();
    }

    // From each class without a parent down to those who derive from it. Nobody comes to a ring of parents.
    void CountHeirs() {
        // Rows are numbered so that a row and all that derive from it fill the range from `order`
        // to `lastHeir`. The defaults, 1 and 0, make an empty range, which rows in a ring of
        // parents keep.
        struct Row {
            std::vector<size_t> heirs;
            uint32_t order = 1;
            uint32_t lastHeir = 0;
        };
        std::vector<Row> rows(library.dispatch.classVtables.size());
        std::vector<size_t> roots;
        for (size_t i = 0; i < rows.size(); i++) {
            const bool isDescribed = i < library.classDescriptions.size();
            // A parent of -1 becomes a huge number here, so it fails the comparison with the row
            // count, as does a row outside the table, and the class counts as a root.
            const auto parent = static_cast<size_t>(isDescribed ? library.classDescriptions[i].parentRow : -1);
            (parent < rows.size() ? rows[parent].heirs : roots).push_back(i);
        }
        uint32_t count = 0;
        std::vector<size_t> path = std::move(roots);
        // A row with heirs is met twice: first it gets its number and puts its heirs on the path,
        // then, when they are done, it learns the last number given. A root with two heirs gets
        // order 1, the heirs get 2 and 3, and the root's `lastHeir` ends as 3.
        while (!path.empty()) {
            Row& row = rows[path.back()];
            if (row.heirs.empty()) {
                // A `lastHeir` of 0 means that the row has no number yet, so it has no heirs;
                // otherwise this is the second visit.
                if (!row.lastHeir) row.order = ++count;
                row.lastHeir = count;
                path.pop_back();
            } else {
                row.order = row.lastHeir = ++count;
                // Taking the heirs out of the row is what marks it as visited. Without that they
                // would be put on the path forever.
                const std::vector<size_t> heirs = std::exchange(row.heirs, {});
                path.insert(path.end(), heirs.begin(), heirs.end());
            }
        }
        for (size_t i = 0; i < linked.classes.size(); i++) {
            if (!linked.classes[i].isKnown) continue;
            const Row& row = rows[library.dispatch.classRows[i]];
            linked.classes[i].order = row.order;
            linked.classes[i].lastHeir = row.lastHeir;
        }
    }

    // From a byte offset to a word place: 40 becomes 10 if a function begins there. UINT32_MAX
    // stays "no function", and any other offset leads to the Call trap behind the code, so a call
    // of it still lands on a word that exists.
    int32_t PlaceOfFunction(uint32_t offset) const {
        if (offset == UINT32_MAX) return OrnLinkedCode::NoFunction;
        const bool isFunction = offset % 4 == 0 && offset / 4 < codeSize && kinds[offset / 4] == Kind::Function;
        return static_cast<int32_t>(isFunction ? offset / 4 : codeSize + 1);
    }

    void LinkInstruction(size_t at) {
        uint32_t& word = linked.words[at];
        const OrnInstruction& instruction = OrnInstruction::Of(word);
        const size_t length = OrnInstruction::InstructionLength({&word, codeSize - at});
        if (!instruction.name || !length) {
            word = Trap(Damage::Opcode);
        } else if (kinds[at] == Kind::Function) {
            BeginFunction(at);
        } else {
            const int32_t small = OrnInstruction::Small(word);
            // The library's operation code gives way to the operation that stands for it here; the
            // upper 24 bits stay.
            word = (word & ~0xFFu) | static_cast<uint32_t>(instruction.operation);
            LinkOperands(at, at + length, instruction, small);
        }
    }

    // The function's number takes the place of the number of locals, which goes into its description.
    void BeginFunction(size_t at) {
        uint32_t& word = linked.words[at];
        function = static_cast<uint32_t>(linked.functions.size());
        linked.functions.push_back({word >> 16, 0, word >> 16});
        // Fuse and MakeCallee read the number back with `word >> 8`.
        word = Word(OrnOperation::Enter, function);
        // The function lasts until the next Enter or the end of the code. LinkDistance keeps
        // branches within these bounds.
        functionStart = at;
        functionEnd = at + 1;
        while (functionEnd < codeSize && kinds[functionEnd] != Kind::Function)
            functionEnd++;
    }

    // Replaces the operands in place, and the instruction itself with a Trap if they name nothing
    // that exists. The length stays as it was, so the places of later instructions do not shift.
    void LinkOperands(size_t at, size_t end, const OrnInstruction& instruction, int32_t small) {
        uint32_t& word = linked.words[at];
        uint32_t* const operand = &word + 1;
        switch (instruction.operands) {
            case OrnOperands::Branch: LinkJump(at, end, small); break;
            case OrnOperands::Switch:
                if (!LinkSwitch(at, end)) word = Trap(Damage::Branch);
                break;
            case OrnOperands::Class:
                if (!linked.FindClass(static_cast<int32_t>(*operand))) word = Trap(Damage::Class);
                break;
            case OrnOperands::Global:
                if (*operand >= strings.size()) {
                    word = Trap(Damage::String);
                } else {
                    *operand = static_cast<uint32_t>(strings[*operand]);
                }
                break;
            case OrnOperands::Offset: *operand = static_cast<uint32_t>(PlaceOfFunction(*operand)); break;
            // Counts two slots from the local on, and the function forms below count one.
            case OrnOperands::Local: Touch(small, small + 2); break;
            case OrnOperands::LocalFunction: Touch(small, small + 1); [[fallthrough]];
            case OrnOperands::Function:
            case OrnOperands::FieldFunction: LinkCall(word, *operand); break;
            case OrnOperands::LocalNative: Touch(small, small + 1); [[fallthrough]];
            case OrnOperands::Native:
            case OrnOperands::FieldNative: *operand = IndexOfNative(*operand); break;
            default: break;
        }
    }

    // An exact call is settled here and gets the function's place, marked with ExactCall. Any
    // other gets the slot in the vtable, since its function depends on the object's class.
    void LinkCall(uint32_t& word, uint32_t& functionId) {
        const uint32_t* const slot = FindSlot(linked.methodSlots, functionId);
        if (!slot) {
            word = Trap(Damage::Method);
        } else if (functionId & OrnLinkedCode::ExactCall) {
            // The class 0 plays no part: for an exact id FindFunction takes the class from the id.
            functionId = OrnLinkedCode::ExactCall | static_cast<uint32_t>(linked.FindFunction(0, functionId));
        } else {
            functionId = *slot & 0xFFFF;
        }
    }

    // Asks the resolver once for each id. The first id gets index 0, and every later use of it
    // gets the same index.
    uint32_t IndexOfNative(uint32_t id) {
        if (const uint32_t* const known = nativeIndices.Find(id)) return *known;
        const auto index = static_cast<uint32_t>(linked.natives.size());
        linked.natives.push_back({id, resolver.FindNative(id)});
        nativeIndices.Insert(id, index);
        nativeIndices.GrowIfCrowded();
        return index;
    }

    // Distances are counted from the end of the instruction: in bytes before, in words after. False when no instruction
    // of the same function is there.
    bool LinkDistance(size_t end, int32_t& distance) const {
        // With the instruction's end at word 20, a distance of -24 bytes is -6 words and leads to
        // word 14. The target must lie behind the function's Enter and be an instruction, not an
        // operand.
        const int64_t target = static_cast<int64_t>(end) + distance / 4;
        const bool isInside = distance % 4 == 0 && target > static_cast<int64_t>(functionStart) &&
                              target < static_cast<int64_t>(functionEnd) &&
                              kinds[static_cast<size_t>(target)] == Kind::Instruction;
        distance /= 4;
        return isInside;
    }

    void LinkJump(size_t at, size_t end, int32_t distance) {
        uint32_t& word = linked.words[at];
        if (!LinkDistance(end, distance)) {
            word = Trap(Damage::Branch);
            return;
        }
        // Only an unconditional jump backwards becomes JumpBack; a conditional one keeps its
        // operation.
        const bool isLoop = distance < 0 && (word & 0xFF) == static_cast<uint32_t>(OrnOperation::Jump);
        if (isLoop) word = Word(OrnOperation::JumpBack);
        // The distance in words goes into the upper half as a signed 16-bit number: -2 is stored
        // as 0xFFFE.
        word = (word & 0xFFFF) | static_cast<uint32_t>(distance) << 16;
    }

    bool LinkSwitch(size_t at, size_t end) {
        const auto link = [&](size_t place) {
            auto distance = static_cast<int32_t>(linked.words[place]);
            const bool isInside = LinkDistance(end, distance);
            linked.words[place] = static_cast<uint32_t>(distance);
            return isInside;
        };
        // Distances stand in the first word behind the instruction and then in every second word
        // from the fourth on: in a switch of seven words at `at`, in at + 1, at + 4 and at + 6.
        // All are counted from the end of the whole switch.
        bool isWhole = link(at + 1);
        for (size_t place = at + 4; place < end; place += 2)
            isWhole &= link(place);
        return isWhole;
    }

    // The function at hand reads or writes slots from `first` up to `end`.
    void Touch(int32_t first, int32_t end) {
        // Slots with negative numbers count towards `below`, the others towards `above`: from -3
        // up to -1 needs 3 below, and from 4 up to 6 needs 6 above. Both only grow.
        OrnLinkedCode::Function& reach = linked.functions[function];
        reach.below = std::max(reach.below, static_cast<uint32_t>(std::max(-first, 0)));
        reach.above = std::max(reach.above, static_cast<uint32_t>(std::max(end, 0)));
    }

    // Runs each known class's initialiser, which is its method 0, ahead of time and keeps the
    // finished slots. A class whose initialiser does more than Initialise can follow gets no such
    // object, and what was half filled is thrown away.
    void FindFreshObjects() {
        linked.freshObjects.resize(linked.classes.size());
        for (size_t i = 0; i < linked.classes.size(); i++) {
            OrnLinkedCode::Class& type = linked.classes[i];
            const auto index = static_cast<int32_t>(i);
            const int32_t initialiser =
                type.isKnown ? linked.FindFunction(index, static_cast<uint32_t>(i) << 16) : OrnLinkedCode::NoFunction;
            std::vector<OrnSlot> object(std::min(type.instanceSlots, MostFreshSlots), OrnSlot::Unset());
            // No steps at all for an object that is too large, so Initialise fails at once.
            int steps = type.instanceSlots <= MostFreshSlots ? MostInitialSteps : 0;
            if (initialiser == OrnLinkedCode::NoFunction || !Initialise(initialiser, object, steps)) continue;
            linked.freshObjects[i] = std::move(object);
            // The outer vector got its full size above, and the inner one must not change from now
            // on, or this pointer dangles.
            type.fresh = linked.freshObjects[i].data();
        }
    }

    static constexpr uint32_t MostFreshSlots = 256;
    static constexpr int MostInitialSteps = 4096;  // a damaged one may call itself

    // Follows an initialiser that only stores literals into its object, or calls others that do. False for any other.
    bool Initialise(int32_t place, std::vector<OrnSlot>& object, int& steps) const {
        constexpr size_t MostValues = 8;
        std::vector<std::optional<OrnSlot>> stack;  // none: the object
        // Also turns away a negative place, which the cast makes huge, and the traps behind the
        // code. The loop starts one word further on, past the Enter.
        if (static_cast<size_t>(place) >= codeSize) return false;
        for (const uint32_t* ip = &linked.words[static_cast<size_t>(place)] + 1;
             stack.size() <= MostValues && steps > 0; steps--) {
            const uint32_t word = *ip++;
            const size_t slot = word >> 16;
            switch (static_cast<OrnOperation>(word & 0xFF)) {
                case OrnOperation::PushThis: stack.emplace_back(); break;
                case OrnOperation::PushSmall:
                    stack.emplace_back(
                        OrnSlot(static_cast<uint32_t>(OrnInstruction::Small(word)), OrnInstruction::Tag(word)));
                    break;
                case OrnOperation::PushLiteral: stack.emplace_back(OrnSlot(*ip++, OrnInstruction::Tag(word))); break;
                case OrnOperation::PushSmall64: {
                    OrnSlot both[2];
                    WriteSlots(both, int64_t{OrnInstruction::Small(word)}, OrnInstruction::Tag(word) | OrnTag::Wide);
                    stack.insert(stack.end(), both, both + 2);
                    break;
                }
                // The object must be on top with the value below it, in two slots if it is wide.
                // The object is taken off and the value stays until a Drop. The bounds check keeps
                // a wide value from reaching past the last slot.
                case OrnOperation::StoreReference64:
                case OrnOperation::StoreReference: {
                    const bool isWide = static_cast<OrnOperation>(word & 0xFF) == OrnOperation::StoreReference64;
                    const size_t count = isWide ? 2 : 1;
                    if (stack.size() <= count || stack.back() || slot + count > object.size()) return false;
                    stack.pop_back();
                    for (size_t i = 0; i < count; i++) {
                        const std::optional<OrnSlot>& value = stack[stack.size() - count + i];
                        if (!value) return false;
                        object[slot + i] = *value;
                    }
                    break;
                }
                case OrnOperation::Drop:
                case OrnOperation::DropMany: {
                    const size_t count = static_cast<OrnOperation>(word & 0xFF) == OrnOperation::Drop ? 1 : slot;
                    if (stack.size() < count) return false;
                    stack.resize(stack.size() - count);
                    break;
                }
                // The callee fills the same object, starting with an empty stack of its own.
                // `steps` is passed by reference, so all nested calls share one limit and a
                // function that calls itself comes to an end.
                case OrnOperation::CallDirect:
                    if (stack.empty() || stack.back()) return false;
                    if (!Initialise(static_cast<int32_t>(*ip++), object, --steps)) return false;
                    break;
                case OrnOperation::Return: return true;
                default: return false;
            }
        }
        return false;
    }

    // Changes only the first word of a run. The others keep their operations, so a branch into the
    // middle of a run still finds whole instructions there. Going forwards matters too: the words
    // ahead are not fused yet when they are compared.
    void Fuse() {
        for (size_t at = 0; at < codeSize; at++) {
            if (kinds[at] == Kind::Operand) continue;
            uint32_t& word = linked.words[at];
            if ((word & 0xFF) == static_cast<uint32_t>(OrnOperation::Enter)) function = word >> 8;
            const std::span<const uint32_t> code(&word, codeSize - at);
            const auto run =
                std::find_if(Runs.begin(), Runs.end(), [&](const Run& each) { return each.Matches(code); });
            if (run == Runs.end()) continue;
            // A StoreDrop takes its local from the stack, so LinkOperands could not count it. In a
            // run the number is known, and the function's reach must include it. With a number as
            // large as the whole stack the run stays unfused.
            if (const int literal = run->StoredLocal(); literal >= 0) {
                const int32_t local = OrnInstruction::Small(code[static_cast<size_t>(literal)]);
                if (std::abs(local) >= static_cast<int32_t>(OrnContext::StackSlots)) continue;
                Touch(local, local + 1);
            }
            // Remembers the plain operation, which SetBreaks puts back while there are breaks.
            linked.runs.push_back({static_cast<uint32_t>(at), static_cast<uint8_t>(word)});
            word = (word & ~0xFFu) | static_cast<uint32_t>(run->fused);
        }
    }

    static constexpr uint32_t Trap(Damage damage) { return Word(OrnOperation::Trap, static_cast<uint32_t>(damage)); }

    static constexpr uint32_t MostInstanceSlots = 0xFFFF;  // what a reference can point to

    OrnLinkedCode& linked;
    const OrnLibraryLoader& library;
    std::span<const OrnHandle> strings;
    NativeResolver& resolver;
    HashTable<uint32_t, uint32_t> nativeIndices;
    // One for each of the library's words; the three appended words have none.
    std::vector<Kind> kinds;
    size_t codeSize = 0;
    uint32_t function = 0;  // the one whose instructions are linked at the moment, its first word and its end
    size_t functionStart = 0;
    size_t functionEnd = 0;
};

// Without a library there is a single Finish, so `words` is not empty.
OrnLinkedCode::OrnLinkedCode() : words{Word(OrnOperation::Finish)} {}

OrnLinkedCode::OrnLinkedCode(const OrnLibraryLoader& library, std::span<const OrnHandle> strings,
                             NativeResolver& resolver) {
    OrnLinker(*this, library, strings, resolver).Link();
}

// An exact id names its own class, and `classIndex` is then ignored.
int32_t OrnLinkedCode::FindFunction(int32_t classIndex, uint32_t functionId) const {
    const bool isExact = functionId & ExactCall;
    return FindMethod(isExact ? static_cast<int32_t>(functionId >> 16 & 0x7FFF) : classIndex, functionId);
}

// Null unless both classes are known, the first is or derives from the one that declares the
// method, and the slot lies within its vtable. The entry found may still be NoFunction.
const int32_t* OrnLinkedCode::MethodOf(int32_t classIndex, uint32_t functionId) const {
    const Class* const type = FindClass(classIndex);
    const Class* const declaring = FindClass(static_cast<int32_t>(functionId >> 16 & 0x7FFF));
    const uint32_t* const slot = FindSlot(methodSlots, functionId);
    if (!type || !declaring || !slot || !type->IsA(*declaring)) return nullptr;
    return (*slot & 0xFFFF) < type->functionCount ? &type->functions[*slot & 0xFFFF] : nullptr;
}

OrnLinkedCode::Callee OrnLinkedCode::MakeCallee(int32_t classIndex, uint32_t functionId) const {
    Callee callee{classIndex, functionId};
    // Checks the class even for an exact id, for which FindFunction would ignore it. When a check
    // fails, the callee goes back with its place not filled in.
    if (!MethodOf(classIndex, functionId)) return callee;
    callee.place = FindFunction(classIndex, functionId);
    if (callee.place == NoFunction) return callee;
    const uint32_t first = words[static_cast<size_t>(callee.place)];
    // The place may be the Call trap, whose upper bits are a reason and not a function's number. A
    // Break on the Enter does no harm here, since it changes the low byte alone.
    const bool isFunction = (first & 0xFF) != static_cast<uint32_t>(OrnOperation::Trap);
    if (isFunction) callee.below = functions[first >> 8].below;
    return callee;
}

// Swaps the low byte of each word with the recorded operation, so a second call undoes the first.
// That holds only if no place is in the list twice.
void OrnLinkedCode::Exchange(std::vector<Replaced>& operations) {
    for (Replaced& each : operations) {
        uint32_t& word = words[each.place];
        const auto now = static_cast<uint8_t>(word);
        word = (word & ~0xFFu) | std::exchange(each.operation, now);
    }
}

// While there are breaks all runs are taken apart, because a fused operation would pass over a
// break inside its run. Each place must be that of an instruction's first word, whose low byte is
// overwritten.
void OrnLinkedCode::SetBreaks(std::span<const uint32_t> places) {
    if (!breaks.empty()) {
        // In the reverse order of setting. Where a run begins at a break, the word must get its
        // plain operation back before the run's entry is swapped in, or that entry would record
        // Break as the plain operation.
        Exchange(breaks);
        Exchange(runs);
        breaks.clear();
    }
    if (places.empty()) return;
    for (const uint32_t place : places)
        breaks.push_back({place, static_cast<uint8_t>(OrnOperation::Break)});
    // WordUnderBreak searches in this order, and duplicates must go: the second entry for a place
    // would record Break itself as the old operation and put it back when the breaks are removed.
    std::ranges::sort(breaks, {}, &Replaced::place);
    const auto twice = std::ranges::unique(breaks, {}, &Replaced::place);
    breaks.erase(twice.begin(), twice.end());
    Exchange(runs);
    Exchange(breaks);
}

// `word` must point to a place in `words` that has a break, as the search result is used as it is.
// The operation returned is the plain one, since runs are apart while breaks are set.
uint32_t OrnLinkedCode::WordUnderBreak(const uint32_t* word) const {
    const auto found =
        std::ranges::lower_bound(breaks, static_cast<uint32_t>(word - words.data()), {}, &Replaced::place);
    return (*word & ~0xFFu) | found->operation;
}

// Takes the whole Trap word: one made from Damage::Call has 2 in its upper bits and gives "a call
// to where no function begins".
const char* OrnLinkedCode::ReasonOf(uint32_t trap) {
    return DamageTexts[trap >> 8];
}
