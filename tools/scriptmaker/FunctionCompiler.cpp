/*
 * Compiles a script function from its tokens straight into the text of instructions for a stack
 * machine, without building a tree. Methods for statements append to out and tell whether the code
 * behind them can be reached; methods for expressions write nothing there but return a Value with
 * its code, type, constant or place, which Push, Convert and Assign turn into instructions.
 * Compile and CompileInitialiser set up slots and scopes, move to the body and end with Finish,
 * which puts the header and the gathered locals in front. After a fault, hasFailed cuts the work
 * short until Statement skips to the next one.
 */
#include "tools/scriptmaker/FunctionCompiler.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "client/script/GlueTypes.h"
#include "core/ParseInt64.h"
#include "platform/Number.h"
#include "tools/scriptmaker/ScriptTokens.h"

namespace {

using Kind = NativeValue::Kind;

// Null is an object type with a name of its own, by which Convert recognises it and lets it stand
// for an object of whatever class.
const ScriptType Bool{Kind::Bool, {}}, Int{Kind::Int, {}}, AnyObject{Kind::Object, {}}, Null{Kind::Object, "null"},
    Text{Kind::Object, "wpstring"};

// Field and Invoke compare code with this text to choose shorter instructions, so the code for
// this object must be spelled exactly so wherever it is made.
constexpr const char* This = "push.this\n";

// The instruction names lack their width: Binary appends 64 when the operands are wide.
struct Operator {
    std::string_view sign;
    int level;  // the higher, the closer it binds
    // Null for the two logic operators, by which Expression knows to send them to Logic, where
    // they become jumps.
    const char* whole;
    const char* whenUnsigned;
    const char* fraction;  // null: there is none
};
constexpr Operator Operators[] = {
    {"||", 1, nullptr, nullptr, nullptr}, {"&&", 2, nullptr, nullptr, nullptr}, {"|", 3, "bor", "bor", nullptr},
    {"^", 4, "bxor", "bxor", nullptr},    {"&", 5, "band", "band", nullptr},    {"==", 6, "eq", "eq", "feq"},
    {"!=", 6, "ne", "ne", "fne"},         {"<", 7, "lt", "ult", "flt"},         {">", 7, "gt", "ugt", "fgt"},
    {"<=", 7, "le", "ule", "fle"},        {">=", 7, "ge", "uge", "fge"},        {"<<", 8, "shl", "shl", nullptr},
    {">>", 8, "sar", "shr", nullptr},     {"+", 9, "add", "add", "fadd"},       {"-", 9, "sub", "sub", "fsub"},
    {"*", 10, "mul", "mul", "fmul"},      {"/", 10, "div", "div", "fdiv"},      {"%", 10, "rem", "rem", nullptr},
};
// Operators of these levels answer a bool, whatever the type of their operands. The numbers must
// follow the levels of == and < in the table above.
constexpr int ComparisonLevels[] = {6, 7};

// Null for a token that is no operator of two operands. Simple relies on this to tell "+=", which
// assigns, from "<=", which compares.
const Operator* FindOperator(const SourceToken& token) {
    const auto* const found =
        std::ranges::find_if(Operators, [&](const Operator& each) { return token.Is(each.sign); });
    return found == std::end(Operators) ? nullptr : found;
}

// How a number of one type becomes one of another. Bits that fit are taken as they are.
struct Conversion {
    Kind from;
    Kind to;
    const char* code;
};
// Some pairs take a detour to keep the value. A float becomes a uint by way of int64, since
// 3000000000 has no room in a signed number of 32 bits, while the lower half of the int64 is just
// the unsigned number.
constexpr Conversion Conversions[] = {
    {Kind::Int, Kind::Int64, "i2l\n"},          {Kind::Int, Kind::UInt64, "i2l\n"},
    {Kind::Int, Kind::Float, "i2f\n"},          {Kind::Int, Kind::Double, "i2l\nl2d\n"},
    {Kind::UInt, Kind::Int64, "u2l\n"},         {Kind::UInt, Kind::UInt64, "u2l\n"},
    {Kind::UInt, Kind::Float, "u2f\n"},         {Kind::UInt, Kind::Double, "u2l\nl2d\n"},
    {Kind::Int64, Kind::Int, "l2i\n"},          {Kind::Int64, Kind::UInt, "l2i\n"},
    {Kind::Int64, Kind::Float, "l2d\nd2f\n"},   {Kind::Int64, Kind::Double, "l2d\n"},
    {Kind::UInt64, Kind::Int, "l2i\n"},         {Kind::UInt64, Kind::UInt, "l2i\n"},
    {Kind::UInt64, Kind::Float, "ul2d\nd2f\n"}, {Kind::UInt64, Kind::Double, "ul2d\n"},
    {Kind::Float, Kind::Int, "f2i\n"},          {Kind::Float, Kind::UInt, "f2d\nd2l\nl2i\n"},
    {Kind::Float, Kind::Int64, "f2d\nd2l\n"},   {Kind::Float, Kind::UInt64, "f2d\nd2l\n"},
    {Kind::Float, Kind::Double, "f2d\n"},       {Kind::Double, Kind::Int, "d2l\nl2i\n"},
    {Kind::Double, Kind::UInt, "d2l\nl2i\n"},   {Kind::Double, Kind::Int64, "d2l\n"},
    {Kind::Double, Kind::UInt64, "d2l\n"},      {Kind::Double, Kind::Float, "d2f\n"},
};

// Pairs that are not in the table give no code. Between int and uint, or int64 and uint64, the
// bits stay and only the type changes.
const char* ConversionCode(Kind from, Kind to) {
    const auto* const found =
        std::ranges::find_if(Conversions, [&](const Conversion& each) { return each.from == from && each.to == to; });
    return found == std::end(Conversions) ? "" : found->code;
}

bool IsUnsigned(const ScriptType& type) {
    return type.kind == Kind::UInt || type.kind == Kind::UInt64;
}

// Whether no number of the type is lost, but for digits of a fraction.
bool Widens(const ScriptType& from, const ScriptType& to) {
    if (from.IsFraction()) return to.IsFraction() && to.IsWide() >= from.IsWide();
    if (to.IsFraction()) return true;
    // With the same sign an equal width will do. Otherwise only an unsigned number may go into a
    // wider signed one: uint fits into int64, but int does not fit into uint64, because it may be
    // negative.
    return IsUnsigned(from) == IsUnsigned(to) ? to.IsWide() >= from.IsWide()
                                              : IsUnsigned(from) && to.IsWide() > from.IsWide();
}

bool Fits(const ScriptConstant& constant, const ScriptType& type) {
    if (constant.type.IsFraction()) return type.IsFraction();
    // Constants are kept in a signed field, so numbers from 2^63 on look negative there:
    // 18446744073709551615 is held as -1. Only the kind UInt64 tells such a number from a real -1.
    const bool isHuge = constant.type.kind == Kind::UInt64 && constant.whole < 0;
    switch (type.kind) {
        case Kind::Int: return !isHuge && constant.whole == static_cast<int32_t>(constant.whole);
        // Compared as 64 bits: 4294967295 stays the same and fits, while -1 turns into 4294967295
        // and does not.
        case Kind::UInt: return !isHuge && constant.whole == static_cast<uint32_t>(constant.whole);
        case Kind::Int64: return !isHuge;
        case Kind::UInt64: return isHuge || constant.whole >= 0;
        default: return true;
    }
}

std::string Drop(size_t count) {
    return count == 0 ? "" : "dropn " + std::to_string(count) + "\n";
}

// What a call gives back is written over this.
std::string ResultSlot(const ScriptType& type) {
    // The pushed literal must be as wide as the result. It is also what CallChecker looks for
    // below the arguments of a native call.
    if (type.IsObject()) return "push.imm null\n";
    return type.Slots() == 0 ? "" : type.IsWide() ? "push.imm64 0\n" : "push.imm 0\n";
}

// What a variable holds before it is given anything.
std::string FirstValue(const ScriptType& type) {
    // A text variable starts with an object of its own, so that it can be used at once; other
    // objects start as null.
    return type.IsText() ? "new.native " + type.name + "\n" : ResultSlot(type);
}

// Looks through the linked rows for the name that belongs to the number. Without a number, or when
// no row has it, the type has no name, and Convert then takes objects of whatever type for it.
ScriptType TypeOf(Kind kind, const uint32_t* glueType) {
    for (const GlueTypeRow* row = glueType ? GlueTypeRow::Newest() : nullptr; row; row = row->next) {
        if (row->id == *glueType) return {kind, row->name};
    }
    return {kind, {}};
}

bool IsWord(const ScriptType& type) {
    return type.kind == Kind::Word || type.kind == Kind::Word64;
}

// What stands in itself is compiled by functions that call themselves.
class Nesting {
public:
    // Counts for as long as the object lives, so each early return of a method counts down again
    // by itself. A copy would count down twice.
    explicit Nesting(int& counted) : depth(++counted) {}
    ~Nesting() { depth--; }
    Nesting(const Nesting&) = delete;
    // Statement and Unary share one counter, so blocks and brackets in each other add up. Without
    // a limit, source that is nested deeply enough would use up the compiler's own stack.
    bool IsTooDeep() const { return depth > 200; }

private:
    int& depth;
};
constexpr const char* TooDeep = "too much stands in each other here: take it apart";

std::string Count(size_t number) {
    return number == 1 ? "1 argument" : std::to_string(number) + " arguments";
}

}  // namespace

std::string FunctionCompiler::Compile(const ScriptClass& type, const ScriptFunction& function) {
    self = &type;
    result = function.result;
    // These names belong to the machine's frame and are taken from the start. A variable called
    // result can still be declared, but its slot gets another name.
    slots = {"this", "result", "result64"};
    scopes.emplace_back();
    std::string header = type.name + "." + function.name + "(";
    for (const ScriptVariable& parameter : function.parameters) {
        // A reference is an address and takes one slot, however wide the value is that it leads
        // to.
        const bool isWide = parameter.type.IsWide() && !parameter.isReference;
        std::string slot = parameter.name;
        // The slot may differ from the name in the source: a parameter called result lives in
        // result.2. Scopes keep the source's name and map it to the slot.
        while (!slots.insert(slot).second)
            slot += ".2";
        if (!scopes.back().emplace(parameter.name, Variable(parameter, slot)).second) {
            errors.Add(parameter.typeName.place, "another argument is called " + parameter.name);
        }
        header += (header.back() == '(' ? "" : ", ") + slot + (isWide ? ":64" : "");
    }
    if (!function.body) {
        out += FirstValue(result) + "push.imm result\nstore.drop 1\n";
        return Finish(header + "):\n", function.place);
    }
    GoTo(function.body);
    // The missing answer is only told when the body brought no other fault, since the statement
    // that was skipped may have been the very return.
    const size_t faults = errors.Messages().size();
    if (Block() && result.kind != Kind::Nothing && errors.Messages().size() == faults) {
        errors.Add(function.place, "there is a way through " + function.name + " that answers nothing");
    }
    return Finish(header + "):\n", function.place);
}

// Makes the function that fills a new object: first the nearest parent that has such a function,
// then this class's fields in their order, then the block of the initialiser. Later steps may
// therefore rely on what earlier ones have set.
std::string FunctionCompiler::CompileInitialiser(const ScriptClass& type) {
    self = &type;
    slots = {"this", "result", "result64"};
    scopes.emplace_back();
    const ScriptClass* parent = type.parent;
    // One call is enough for all parents, because the function that is called begins with its own
    // nearest parent in the same way. The drop behind it removes the receiver, which stays on the
    // stack after a call.
    while (parent && !parent->NeedsInitialiser())
        parent = parent->parent;
    if (parent) out += std::string(This) + "call.direct " + parent->name + ".new\ndrop\n";
    for (const ScriptField& field : type.fields) {
        std::string code = FirstValue(field.type);
        if (field.value) {
            GoTo(field.value);
            Mark(Peek().place);
            code = Convert(Expression(), field.type, Peek());
            Expect(";");
            // No Statement is around this code to recover from a fault, so it is done here.
            // Otherwise a fault in one field would keep the following fields from being compiled.
            hasFailed = false;
        }
        out += Assign(Field(field.type, type.name + "." + field.name, This), code);
    }
    if (type.initialiser) {
        GoTo(type.initialiser);
        Block();
    }
    return Finish(type.name + ".new():\n", type.token.place);
}

// Compiles the expression like any other but keeps only its constant. Convert is called for its
// check of the type alone, and the code it returns is thrown away.
ScriptConstant FunctionCompiler::ReadConstant(size_t position, const ScriptType& type) {
    GoTo(position);
    const SourceToken& token = Peek();
    const Value value = Expression();
    Expect(";");
    if (!value.constant) Fail(token, "a constant is known before anything runs");
    Convert(value, type, token, true);
    // After a fault there may be no constant, and an empty one takes its place.
    ScriptConstant constant = value.constant.value_or(ScriptConstant());
    // Asks for the constant's old type, so it must come before the type is replaced. For a float
    // declared as 2, the whole number 2 becomes the fraction 2.0 here.
    if (type.IsFraction() && !constant.type.IsFraction()) constant.fraction = static_cast<double>(constant.whole);
    constant.type = type;
    return constant;
}

// Runs last because the enter instruction names all locals, and NewSlot has gathered them only
// when the body is compiled. The final ret serves bodies that run to their end.
std::string FunctionCompiler::Finish(const std::string& header, const SourcePlace& place) {
    return "line " + QuotedText(*place.file) + " " + std::to_string(place.line) + "\n" + header + "enter" + locals +
           "\n" + out + "ret\n";
}

// Statements

bool FunctionCompiler::Statement() {
    // Kept for the way back after a fault. The answer of this method is whether the code behind
    // the statement can be reached, from which Compile sees that a return is missing.
    const size_t start = Position();
    const SourceToken& first = Peek();
    const Nesting nesting(depth);
    // A block gets no line mark of its own, since each statement in it sets one.
    if (first.Is("{") && !nesting.IsTooDeep()) return Block();
    Mark(first.place);
    bool runsOn = true;
    if (nesting.IsTooDeep()) {
        Fail(TooDeep);
    } else if (Accept("if")) {
        runsOn = If();
    } else if (Accept("while")) {
        runsOn = While();
    } else if (Accept("do")) {
        runsOn = DoWhile();
    } else if (Accept("for")) {
        runsOn = For();
    } else if (Accept("switch")) {
        runsOn = Switch();
    } else if (Accept("return")) {
        runsOn = Return();
    } else if (Accept("break") || Accept("continue")) {
        runsOn = Leave(first.Is("continue"));
    } else if (!Accept(";")) {
        IsDeclaration() ? Declaration() : Simple();
        Expect(";");
    }
    // The fault may have come up anywhere inside, so the position goes back to the start, from
    // where the end of the whole statement can be found. Compiling then goes on behind it, and
    // more faults can be told in one run.
    if (hasFailed) {
        GoTo(start);
        SkipStatement();
    }
    return runsOn;
}

bool FunctionCompiler::Block() {
    Expect("{");
    scopes.emplace_back();
    bool runsOn = true;
    // Statement must stand first in the condition below: with runsOn in front, the statements
    // behind a return would not be read any more, and the loop would not move on. The check for
    // the end stops it when the closing bracket is missing.
    while (Peek().kind != SourceToken::Kind::End && !Accept("}"))
        runsOn = Statement() && runsOn;
    scopes.pop_back();
    return runsOn;
}

// Leaves nothing on the stack: jz takes the bool away and jumps to the given label when it is
// zero.
std::string FunctionCompiler::Condition(const std::string& otherwise) {
    Expect("(");
    const SourceToken& token = Peek();
    const Value value = Expression();
    Expect(")");
    return Convert(value, Bool, token) + "jz " + otherwise + "\n";
}

bool FunctionCompiler::If() {
    const std::string otherwise = NewLabel();
    out += Condition(otherwise);
    if (hasFailed) return true;
    const bool runsOn = Statement();
    if (!Accept("else")) {
        out += otherwise + ":\n";
        // Without an else, the condition may be false and lead past the branch, so the code behind
        // is reachable even if the branch returns.
        return true;
    }
    const std::string end = NewLabel();
    // When the first branch ends with a return or a jump, its end is never reached, and the jump
    // over the else is left out.
    if (runsOn) out += "jmp " + end + "\n";
    out += otherwise + ":\n";
    const bool otherRunsOn = Statement();
    out += end + ":\n";
    return runsOn || otherRunsOn;
}

// Compiles the body with its two labels on top of jumps, where Leave looks for them. The answer is
// whether a break leaves this loop, which decides whether code behind an endless loop can be
// reached.
bool FunctionCompiler::LoopBody(const std::string& breakLabel, const std::string& continueLabel) {
    if (hasFailed) return false;
    jumps.push_back({breakLabel, continueLabel});
    Statement();
    const bool isLeft = jumps.back().isLeft;
    jumps.pop_back();
    return isLeft;
}

bool FunctionCompiler::While() {
    const std::string next = NewLabel(), end = NewLabel();
    // Looks ahead while the bracket is still the next token, so it must stand before Condition,
    // which takes these tokens. Only the plain word true counts; a constant or an expression that
    // is true does not.
    const bool isEndless = Peek(1).Is("true") && Peek(2).Is(")");
    out += next + ":\n" + Condition(end);
    const bool isLeft = LoopBody(end, next);
    out += "jmp " + next + "\n" + end + ":\n";
    // Behind "while (true)" without a break nothing can be reached, and a function may end there
    // without a return.
    return isLeft || !isEndless;
}

bool FunctionCompiler::DoWhile() {
    // A continue goes to the check and not to the beginning, since the condition must be asked
    // before another round.
    const std::string next = NewLabel(), check = NewLabel(), end = NewLabel();
    out += next + ":\n";
    LoopBody(end, check);
    out += check + ":\n";
    Expect("while");
    out += Condition(end) + "jmp " + next + "\n" + end + ":\n";
    Expect(";");
    // Taken as running on whatever the condition is, even when that is the word true.
    return true;
}

bool FunctionCompiler::For() {
    const std::string next = NewLabel(), step = NewLabel(), end = NewLabel();
    // The variable declared in the brackets lives in a scope around the loop, so it is known in
    // condition, step and body, but not behind the loop.
    scopes.emplace_back();
    Expect("(");
    if (!Accept(";")) {
        IsDeclaration() ? Declaration() : Simple();
        Expect(";");
    }
    out += next + ":\n";
    // Without a condition there is no jz, and only a break or a return ends the loop.
    const bool isEndless = Peek().Is(";");
    if (!isEndless) {
        const SourceToken& token = Peek();
        out += Convert(Expression(), Bool, token) + "jz " + end + "\n";
    }
    Expect(";");
    // The step stands behind the body in the code.
    std::string before = std::exchange(out, {});
    // Mark writes a line only when it changes. The step is moved to another place in the code, so
    // it must begin with a line mark of its own, and zero forces one.
    line = 0;
    Mark(Peek().place);
    if (!Peek().Is(")")) Simple();
    Expect(")");
    const std::string stepCode = std::exchange(out, std::move(before));
    // The body does not follow the step in the code, so the step's mark must not count for it.
    line = 0;
    const bool isLeft = LoopBody(end, step);
    // In the code stand the condition, the body, the step and the jump back. The continue label
    // lies in front of the step, so a continue in "for (int i = 0; i < 3; i++)" still counts i up.
    out += step + ":\n" + stepCode + "jmp " + next + "\n" + end + ":\n";
    scopes.pop_back();
    return isLeft || !isEndless;
}

bool FunctionCompiler::Switch() {
    Expect("(");
    const SourceToken& token = Peek();
    const Value value = Expression();
    Expect(")");
    if (value.type.IsWide() || !value.type.IsWhole()) Fail(token, "a switch takes a whole number of 32 bits");

    const std::string end = NewLabel();
    std::string otherwise = end, cases;
    // The switch instruction stands in front of the bodies but lists the labels of all cases,
    // which are known only when the bodies are compiled. So the bodies are gathered in an empty
    // out and put behind the instruction at the end.
    std::string before = std::exchange(out, {});
    std::set<int64_t> known;
    bool runsOn = false, isEmpty = true;  // of the case at hand
    // The empty continue label tells Leave that this is no loop, so a continue in a case goes on
    // to the loop around the switch.
    jumps.push_back({end, {}});
    scopes.emplace_back();
    Expect("{");
    while (!hasFailed && !Accept("}")) {
        if (!Peek().Is("case") && !Peek().Is("default")) {
            // With neither a case nor a default seen so far, no label would lead to the statement.
            if (cases.empty() && otherwise == end) Fail("a statement in a switch belongs to a case");
            runsOn = Statement();
            isEmpty = false;
            continue;
        }
        // Cases without statements may stand above each other and share what follows, as in "case
        // 1: case 2:". Once a case has statements, it must not run into the next.
        if (runsOn && !isEmpty) Fail("the case above runs on into this one: end it with break, return or continue");
        const std::string place = NewLabel();
        out += place + ":\n";
        if (Accept("default")) {
            otherwise = place;
        } else {
            cases += " " + Case(known) + ":" + place;
        }
        Expect(":");
        runsOn = isEmpty = true;
    }
    const std::string body = std::exchange(out, std::move(before));
    // Code behind the switch is reached by a break, from the end of the last case, or, when there
    // is no default, by a value that no case names.
    const bool isLeft = jumps.back().isLeft || runsOn || otherwise == end;
    jumps.pop_back();
    scopes.pop_back();
    out += Push(value) + "switch " + otherwise + cases + "\n" + body + end + ":\n";
    return isLeft;
}

std::string FunctionCompiler::Case(std::set<int64_t>& known) {
    Expect("case");
    const SourceToken& token = Peek();
    const Value value = Expression();
    if (!value.constant || !value.type.IsWhole() || value.type.IsWide()) {
        Fail(token, "a case is a whole number that is known before anything runs");
        return {};
    }
    // Cases are compared by their 32 bits, so 4294967295 and -1 are one and the same case, and the
    // second of them is refused.
    const int64_t number = static_cast<int32_t>(value.constant->whole);
    if (!known.insert(number).second) Fail(token, "there is another case " + std::to_string(number));
    return std::to_string(number);
}

// The answer goes into a slot of the frame and is not left on the stack. A wide one has a slot of
// its own name, and its store leaves the value, which dropn 2 then removes; store.drop does both
// at once.
bool FunctionCompiler::Return() {
    const SourceToken& token = Peek();
    if (!Accept(";")) {
        const Value value = Expression();
        if (result.kind == Kind::Nothing) {
            Fail(token, "this function answers nothing");
        } else {
            const std::string code = Convert(value, result, token);
            out += code + (result.IsWide() ? "push.imm result64\nstore.local64\ndropn 2\n"
                                           : "push.imm result\nstore.drop 1\n");
        }
        Expect(";");
    } else if (result.kind != Kind::Nothing) {
        Fail(token, "this function answers " + result.Text());
    }
    out += "ret\n";
    return false;
}

bool FunctionCompiler::Leave(bool toNextRound) {
    // Searches from the innermost entry outwards. A break takes the first one, loop or switch,
    // while a continue passes over entries without a continue label.
    const auto jump = std::find_if(jumps.rbegin(), jumps.rend(),
                                   [&](const Jump& each) { return !toNextRound || !each.continueLabel.empty(); });
    if (jump == jumps.rend()) {
        Fail("there is nothing to leave here");
    } else {
        out += "jmp " + (toNextRound ? jump->continueLabel : jump->breakLabel) + "\n";
        // Tells LoopBody or Switch that the code behind can be reached after all.
        if (!toNextRound) jump->isLeft = true;
    }
    Expect(";");
    return false;
}

// A type name followed by a name declares a variable, as in "int x". Followed by a sign, as in a
// call behind a dot, it begins an expression.
bool FunctionCompiler::IsDeclaration() const {
    return program.IsTypeName(Peek().text) && Peek(1).kind != SourceToken::Kind::Sign;
}

void FunctionCompiler::Declaration() {
    const SourceToken& typeName = Take();
    const std::optional<ScriptType> type = program.FindType(typeName.text);
    if (!type || type->kind == Kind::Nothing) return Fail(typeName, "there is no type " + typeName.text);
    do {
        const SourceToken& name = TakeName("a variable");
        ScriptVariable variable{name.text, typeName, *type};
        // The next token is the "=" here, so the one behind it is where the value begins, and a
        // fault is told there.
        const SourceToken& token = Peek(1);
        // The value is compiled before the name enters the scope: in "int x = x + 1" the x on the
        // right is one from outside. Without a value the first value is stored by code, so a
        // variable declared in a loop starts anew in each round.
        const std::string code = Accept("=") ? Convert(Expression(), *type, token) : FirstValue(*type);
        // Slots are not given back at the end of a scope. An x in an inner block gets x.2 and does
        // not touch the outer one.
        const Value place = Variable(variable, NewSlot(name.text, type->IsWide()));
        if (!scopes.back().emplace(name.text, place).second) Fail(name, "another variable is called " + name.text);
        out += Assign(place, code);
    } while (Accept(","));
}

// Compiles a call, a step such as "x++", or an assignment. The target is first read as an ordinary
// expression, and the sign behind it decides which of these it is.
void FunctionCompiler::Simple() {
    const SourceToken& first = Peek();
    Value target = Expression();
    const SourceToken& sign = Peek();
    const bool isStep = sign.Is("++") || sign.Is("--");
    // A sign that ends in "=" assigns unless it is an operator itself: "+=" does, "<=" and "==" do
    // not.
    const bool isAssignment = sign.kind == SourceToken::Kind::Sign && sign.text.back() == '=' && !FindOperator(sign);
    if (!isStep && !isAssignment) {
        // A call leaves at least its receiver above the result, while the value of a variable or a
        // sum has nothing above it.
        if (target.above == 0) return Fail(first, "this does nothing: a statement calls, or changes a variable");
        // Clears the stack of arguments, receiver and unused result together. A call with one int
        // argument and an int result leaves 2 slots above and 1 for the result, so 3 are dropped.
        out += target.code + Drop(target.above + target.type.Slots());
        return;
    }
    if (target.place == Value::Place::None) return Fail(first, "only variables and fields can be changed");
    Take();
    // Steps and signs such as "+=" use the object twice, to load and to store. One instruction may
    // be repeated, but for "a.b.count += 1" the path to b takes two, so the object is kept in a
    // slot first.
    if (sign.text != "=" && target.place == Value::Place::Field && std::ranges::count(target.object, '\n') > 1) {
        // What leads to the object may not run twice.
        const std::string slot = NewSlot("object", false);
        out += target.object + "push.imm " + slot + "\nstore.drop 1\n";
        target = Field(target.type, target.slot, "push.local " + slot + "\n");
    }
    if (isStep) {
        if (!target.type.IsNumber()) return Fail(sign, target.type.Text() + " is no number");
        const std::string step = std::string(target.type.IsFraction() ? "f" : "") + (sign.Is("++") ? "inc" : "dec");
        out += Assign(target, target.code + step + (target.type.IsWide() ? "64\n" : "\n"));
        return;
    }
    const SourceToken& token = Peek();
    Value value = Expression();
    if (sign.text != "=") {
        // Takes the "=" away, so that "<<=" is compiled as "<<" with the target on its left.
        // Convert then brings the result back to the target's type, and refuses it when that would
        // lose something.
        SourceToken base = sign;
        base.text.pop_back();
        value = Binary(base, target, std::move(value));
    }
    out += Assign(target, Convert(value, target.type, token));
}

// Expressions

FunctionCompiler::Value FunctionCompiler::Expression(int level) {
    // Climbs through the levels: it takes operators only while they bind at least as close as the
    // level asked for, and leaves the rest to its caller.
    Value left = Unary();
    while (const Operator* const found = FindOperator(Peek())) {
        if (found->level < level || hasFailed) break;
        const SourceToken& sign = Take();
        // One level higher, so that equal operators group from the left: in "10 - 4 - 3" the right
        // side is only 4, and the result is 3, not 9.
        Value right = Expression(found->level + 1);
        const bool isLogic = !found->whole;
        left = isLogic ? Logic(sign.Is("&&"), std::move(left), std::move(right))
                       : Binary(sign, std::move(left), std::move(right));
    }
    if (Peek().Is("?")) Fail("there is no \"?\": write \"if\" and \"else\"");
    return left;
}

// Compiles signs in front of a value. They bind closer than an operator between two values, and
// they may be repeated, since the method calls itself for what follows.
FunctionCompiler::Value FunctionCompiler::Unary() {
    const SourceToken& sign = Peek();
    const Nesting nesting(depth);
    if (nesting.IsTooDeep()) {
        Fail(TooDeep);
        return {};
    }
    if (Accept("!")) return {Bool, Convert(Unary(), Bool, sign) + "not\n"};
    if (!Accept("-") && !Accept("~")) return Primary();

    Value value = Unary();
    const bool isMinus = sign.Is("-");
    if (!value.type.IsNumber() || (!isMinus && !value.type.IsWhole())) {
        Fail(sign, sign.text + " cannot be used with " + value.type.Text());
    } else if (value.constant) {
        ScriptConstant& constant = *value.constant;
        // Negated as an unsigned number, because the smallest int64 has no positive counterpart
        // and a signed negation of it would be undefined.
        constant.whole = isMinus ? static_cast<int64_t>(0 - static_cast<uint64_t>(constant.whole)) : ~constant.whole;
        constant.fraction = -constant.fraction;
        if (constant.type.IsWhole()) {
            // The type is chosen anew from the new value. In -2147483648 the digits alone are too
            // large for int and are read as uint; with the minus the number fits, and it becomes
            // an int.
            const bool isNarrow = constant.whole == static_cast<int32_t>(constant.whole);
            constant.type = value.type = isNarrow ? Int : ScriptType{Kind::Int64, {}};
        }
    } else {
        const std::string base = value.type.IsFraction() ? "fneg" : isMinus ? "neg" : "bnot";
        value = {value.type, Push(value) + base + (value.type.IsWide() ? "64\n" : "\n")};
    }
    return value;
}

FunctionCompiler::Value FunctionCompiler::Primary() {
    const SourceToken& token = Take();
    Value value;
    if (token.kind == SourceToken::Kind::Number) {
        value = Number(token);
    } else if (token.kind == SourceToken::Kind::Text) {
        ScriptConstant constant{Text, 0, 0, token.text};
        // The token's text still has its quotes. The closing one of the piece before and the
        // opening one of the next are cut off, so "ab" "cd" becomes one quoted abcd.
        while (Peek().kind == SourceToken::Kind::Text) {  // a long text may stand in pieces
            constant.text.pop_back();
            constant.text += Take().text.substr(1);
        }
        value = {Text, {}, 0, constant};
    } else if (token.Is("true") || token.Is("false")) {
        value = {Bool, {}, 0, ScriptConstant{Bool, token.Is("true"), 0, {}}};
    } else if (token.Is("null")) {
        value = {Null, "push.imm null\n"};
    } else if (token.Is("this") && self) {
        value = {{Kind::Object, self->name}, This};
    } else if (token.Is("new")) {
        value = New();
    } else if (token.Is("super") && self) {
        Expect(".");
        const SourceToken& name = TakeName("a function");
        if (!self->parent) Fail(token, self->name + " has no parent");
        // Goes to the parent's own body, even if this class has a function of the same name.
        if (!hasFailed) value = CallScript(*self->parent, name, This, true);
    } else if (token.Is("(")) {
        value = Expression();
        Expect(")");
        // A variable in brackets is only a value: it can be neither assigned nor given as "ref".
        value.place = Value::Place::None;
    } else if (token.kind == SourceToken::Kind::Name) {
        value = Name(token);
    } else {
        Fail(token, "a value is expected, not " + token.text);
    }
    // Members and the words "as" and "is" are taken here, before any sign in front is applied: "-a
    // as float" converts a first and then negates it. They may follow each other, as in "a.b as
    // Goose".
    while (!hasFailed) {
        if (Accept(".")) {
            value = Member(std::move(value));
        } else if (Accept("as")) {
            value = Cast(std::move(value));
        } else if (Accept("is")) {
            value = IsInstance(std::move(value));
        } else {
            break;
        }
    }
    return value;
}

FunctionCompiler::Value FunctionCompiler::Number(const SourceToken& token) {
    const char* const text = token.text.c_str();
    ScriptConstant constant;
    platform::NumberEnd stop{text};
    if (token.text.find('.') != std::string::npos) {
        constant.type = {Kind::Float, {}};
        // A number with a point begins as a float; as a constant it still becomes a double without
        // any conversion code where one is wanted.
        constant.fraction = platform::ParseDouble(text, &stop);
    } else {
        // The parser only sets errno when it fails, so an older error must be cleared first.
        errno = 0;
        constant.whole = static_cast<int64_t>(ParseUInt64(text, &stop.end, 0));
        stop.overflow = errno == ERANGE;
        constant.type = {Kind::UInt64, {}};
        // Goes from wide to narrow, and the last kind that fits wins: 5 ends as int, 3000000000 as
        // uint, 5000000000 as int64. From 2^63 on none fits, and uint64 stays.
        for (const Kind kind : {Kind::Int64, Kind::UInt, Kind::Int}) {
            if (Fits(constant, {kind, {}})) constant.type.kind = kind;
        }
    }
    if (*stop.end || stop.overflow) Fail(token, token.text + " is no number, or too large");
    return {constant.type, {}, 0, constant};
}

// What a name without an object in front means: a variable, a member of this object, a constant, or a family of the
// engine's functions.
FunctionCompiler::Value FunctionCompiler::Name(const SourceToken& name) {
    // With a bracket behind it the name can only be a function of this object: one of the script's
    // classes is preferred, then one of the engine's, whose type FindNative puts into family.
    if (Peek().Is("(")) {
        std::string family;
        if (self && self->FindFunction(name.text)) return CallScript(*self, name, This, false);
        if (self && self->FindNative(name.text, family)) {
            return CallNative(family, name, Value{{Kind::Object, self->name}, This});
        }
        Fail(name, "there is no function " + name.text);
        return {};
    }
    // The innermost scope comes first, so a variable hides an outer one of the same name, as well
    // as a field or a constant. A hidden field can still be reached with "this." in front.
    for (auto scope = scopes.rbegin(); scope != scopes.rend(); ++scope) {
        const auto found = scope->find(name.text);
        if (found != scope->end()) return found->second;
    }
    if (const ScriptField* const field = self ? self->FindField(name.text) : nullptr) {
        return Field(field->type, self->name + "." + field->name, This);
    }
    if (const ScriptConstant* const constant = program.FindConstant(name.text)) {
        return {constant->type, {}, 0, *constant};
    }
    // A native type in front of a point is not an object: the function is called without a
    // receiver.
    if (Peek().Is(".") && ScriptDeclarations::IsNativeType(name.text)) {
        Take();
        return CallNative(name.text, TakeName("a function"), std::nullopt);
    }
    if (program.IsTypeName(name.text)) {
        Fail(name, name.text + " is a type: the name of a variable follows it");
    } else {
        // Two names and then a sign look like a declaration, so the first name was probably meant
        // as a type.
        const bool isDeclaration = Peek().kind == SourceToken::Kind::Name && Peek(1).kind == SourceToken::Kind::Sign;
        Fail(name, (isDeclaration ? "there is no type " : "nothing is called ") + name.text);
    }
    return {};
}

FunctionCompiler::Value FunctionCompiler::Member(Value object) {
    const SourceToken& name = TakeName("a member");
    if (hasFailed) return {};
    if (!object.type.IsObject()) {
        Fail(name, object.type.Text() + " has no members");
        return {};
    }
    const ScriptClass* const type = program.FindClass(object.type.name);
    if (Peek().Is("(")) {
        std::string family = object.type.name;
        // FindNative changes family to the native type that has the function. For objects of no
        // script class the type's own name stays in it, and the call goes to the engine.
        const bool isScripts = type && !type->FindNative(name.text, family);
        return isScripts ? CallScript(*type, name, Push(object), false) : CallNative(family, name, object);
    }
    const ScriptField* const field = type ? type->FindField(name.text) : nullptr;
    if (field) return Field(field->type, type->name + "." + field->name, Push(object));
    Fail(name, object.type.Text() + " has no " + name.text);
    return {};
}

FunctionCompiler::Value FunctionCompiler::New() {
    const SourceToken& name = TakeName("a type");
    if (Peek().Is("(")) Fail("\"new\" takes no arguments and no brackets: write \"new " + name.text + "\"");
    // Script classes are looked up first; a name that is none must be known as a native type.
    if (program.FindClass(name.text)) return {{Kind::Object, name.text}, "new.script " + name.text + "\n"};
    if (!ScriptDeclarations::GlueTypeNumber(name.text)) Fail(name, "there are no objects of type " + name.text);
    return {{Kind::Object, name.text}, "new.native " + name.text + "\n"};
}

FunctionCompiler::Value FunctionCompiler::Cast(Value value) {
    const SourceToken& name = Take();
    const std::optional<ScriptType> type = program.FindType(name.text);
    if (!type) {
        Fail(name, "there is no type " + name.text);
        return {};
    }
    const auto fails = [&] {
        Fail(name, value.type.Text() + " cannot become " + type->Text());
        return Value();
    };
    if (type->IsObject()) {
        if (!value.type.IsObject()) return fails();
        const ScriptClass* const from = program.FindClass(value.type.name);
        // Only the type changes when the object is already of that class, or when the target is no
        // script class. Otherwise the object is asked when the code runs.
        if (!program.FindClass(type->name) || (from && from->IsA(type->name))) {
            return {*type, Convert(value, value.type, name)};  // a text that may not change is copied
        }
        // Null where it is another object.
        const std::string slot = NewSlot("cast", false), isOther = NewLabel(), end = NewLabel();
        const std::string store = "push.imm " + slot + "\nstore.drop 1\n", push = "push.local " + slot + "\n";
        return {*type, Push(value) + store + Push(IsInstance({*type, push}, *type)) + "jz " + isOther + "\n" + push +
                           "jmp " + end + "\n" + isOther + ":\npush.imm null\n" + end + ":\n"};
    }
    const bool isWord = IsWord(value.type);
    const bool isPlain = type->IsNumber() || type->kind == Kind::Bool;
    // A word has no type of its own, so its bits are taken as they are, provided that the width is
    // the same.
    if (isWord && isPlain && value.type.IsWide() == type->IsWide()) return {*type, Push(value)};
    // A bool counts as an int from here on, so "true as float" gives 1.
    if (value.type.kind == Kind::Bool) value.type = Int;
    if (!value.type.IsNumber() || !type->IsNumber()) return fails();
    // A constant that fits is written in the new type right away, and no conversion runs.
    if (value.constant && Fits(*value.constant, *type)) return {*type, PushConstant(*value.constant, *type)};
    return {*type, Push(value) + ConversionCode(value.type.kind, type->kind)};
}

FunctionCompiler::Value FunctionCompiler::IsInstance(Value value) {
    const SourceToken& name = Take();
    if (!value.type.IsObject() || !program.FindClass(name.text)) {
        Fail(name,
             "\"is\" asks whether an object is of a class, not whether " + value.type.Text() + " is " + name.text);
        return {};
    }
    return IsInstance(value, {Kind::Object, name.text});
}

// Builds the call by hand. The literal 0 is the slot for the result; the class number, the object
// and the null in place of a receiver lie above it, which makes the 3 that Push drops later.
FunctionCompiler::Value FunctionCompiler::IsInstance(const Value& value, const ScriptType& type) {
    const std::string index = std::to_string(program.FindClass(type.name)->index);
    return {Bool,
            "push.imm 0\npush.lit " + index + "\n" + Push(value) + "push.imm null\ncall.native ScriptVM.IsInstanceOf\n",
            3};
}

// The slot of a reference holds an address, so its value takes two steps: push the address, then
// load what it leads to. The place tells Assign and Refer which of the two they deal with.
FunctionCompiler::Value FunctionCompiler::Variable(const ScriptVariable& variable, const std::string& slot) const {
    const std::string width = variable.type.IsWide() ? "64" : "";
    if (!variable.isReference) {
        return {variable.type, "push.local" + width + " " + slot + "\n", 0, {}, Value::Place::Local, slot};
    }
    return {variable.type, "push.local " + slot + "\nload.ref" + width + " 0\n", 0, {}, Value::Place::Reference, slot};
}

FunctionCompiler::Value FunctionCompiler::Field(const ScriptType& type, const std::string& field,
                                                const std::string& object) {
    // The short instruction exists here only for narrow fields of this object. In other cases the
    // object is pushed, and the field is loaded through it.
    const bool isShort = object == This && !type.IsWide();
    const std::string code =
        isShort ? "push.field " + field + "\n" : object + (type.IsWide() ? "load.ref64 " : "load.ref ") + field + "\n";
    return {type, code, 0, {}, Value::Place::Field, field, object};
}

FunctionCompiler::Value FunctionCompiler::Logic(bool isAnd, Value left, Value right) {
    // The second is only asked when the first does not decide.
    const std::string decided = NewLabel(), end = NewLabel();
    const SourceToken& token = Peek();
    // Both operators use the same jz. For an "or" the first value is turned round before: if it is
    // true, not makes it 0, the jump is taken, and 1 is pushed at its target. Either way one slot
    // is left.
    return {Bool, Convert(left, Bool, token) + (isAnd ? "" : "not\n") + "jz " + decided + "\n" +
                      Convert(right, Bool, token) + "jmp " + end + "\n" + decided + ":\npush.imm " +
                      (isAnd ? "0\n" : "1\n") + end + ":\n"};
}

FunctionCompiler::Value FunctionCompiler::Binary(const SourceToken& sign, Value left, Value right) {
    if (hasFailed) return {};
    if (sign.Is("+") && (left.type.IsText() || right.type.IsText())) {
        // Pieces are gathered, not joined one by one, so a chain of "+" ends as one new text in
        // Compose. Operators of one level group from the left: 1 + 2 + "x" adds first and gives
        // 3x.
        std::vector<Value> pieces = std::move(left.pieces);
        if (pieces.empty()) pieces.push_back(std::move(left));
        pieces.push_back(std::move(right));
        Value text{Text, {}};
        text.pieces = std::move(pieces);
        return text;
    }
    const Operator& found = *FindOperator(sign);
    const bool isComparison = std::ranges::count(ComparisonLevels, found.level);
    if (isComparison && !(left.type.IsNumber() && right.type.IsNumber())) return Compare(sign, left, right);
    // Two constants may be done with already; left then holds the result, and no code is needed.
    if (Fold(sign, left, right)) return left;

    const bool isShift = sign.Is("<<") || sign.Is(">>");
    // A shift keeps the type of the number that is shifted, and the count has no say in it. Other
    // operators bring both sides to a common type first.
    const ScriptType type = isShift ? left.type : CommonType(sign, left, right);
    // Null when the operator has no form for fractions, as with "%" or "&", and then the fault
    // below is told.
    const char* const name = type.IsFraction() ? found.fraction : IsUnsigned(type) ? found.whenUnsigned : found.whole;
    if (!hasFailed && (!name || !type.IsNumber() || !right.type.IsNumber())) {
        MeansNothing(sign, type, right.type);
    }
    if (hasFailed) return {};
    const bool isDivision = sign.Is("/") || sign.Is("%");
    if (isDivision && type.kind == Kind::UInt) {
        // The machine divides signed numbers: among those of 64 bits, the unsigned ones of 32 have room.
        const auto widened = [&](const Value& value) {
            const std::string code = Convert(value, type, sign);
            return value.constant ? Convert(value, {Kind::Int64, {}}, sign) : code + "u2l\n";
        };
        // Read as signed, 4000000000 would be -294967296. Widened to 64 bits, 4000000000 / 3 gives
        // 1333333333, and l2i takes the lower half back as the uint.
        return {type, widened(left) + widened(right) + name + "64\nl2i\n"};
    }
    if (isDivision && type.kind == Kind::UInt64) Fail(sign, "the machine cannot divide uint64: use int64");
    // The machine wants the count as wide as the shifted number. An unsigned count is relabelled
    // as signed below, since Convert would refuse it otherwise.
    const ScriptType second = !isShift ? type : type.IsWide() ? ScriptType{Kind::Int64, {}} : Int;
    if (isShift && IsUnsigned(right.type)) right.type.kind = right.type.IsWide() ? Kind::Int64 : Kind::Int;
    return {isComparison ? Bool : type,
            Convert(left, type, sign) + Convert(right, second, sign) + name + (type.IsWide() ? "64\n" : "\n")};
}

// Of what is no number: texts by what they say, other objects by whether they are the same.
FunctionCompiler::Value FunctionCompiler::Compare(const SourceToken& sign, Value left, Value right) {
    const bool isEqual = sign.Is("==");
    if (left.type.IsText() && right.type.IsText() && (isEqual || sign.Is("!="))) {
        // The right text is pushed first, so that the left one lies on top as the receiver. Above
        // the slot for the result lie the literal 1 and both texts, three slots in all.
        return {Bool,
                "push.imm 0\npush.imm 1\n" + Push(right) + Push(left) + "call.native wpstring." +
                    (isEqual ? "Equals\n" : "NotEquals\n"),
                3};
    }
    // Two objects, or two bools, can be compared slot by slot, but only for being equal or not;
    // there is no order among them.
    const bool areAlike = (left.type.IsObject() && right.type.IsObject()) || (left.type == Bool && right.type == Bool);
    if (!areAlike || (!isEqual && !sign.Is("!="))) {
        MeansNothing(sign, left.type, right.type);
    }
    return {Bool, Push(left) + Push(right) + (isEqual ? "eq\n" : "ne\n")};
}

// Whole numbers that are known are put together here.
bool FunctionCompiler::Fold(const SourceToken& sign, Value& left, const Value& right) {
    if (!left.constant || !right.constant || !left.type.IsWhole() || !right.type.IsWhole()) return false;
    const int64_t a = left.constant->whole, b = right.constant->whole;
    // Sums, differences and products are computed without a sign, where an overflow wraps round;
    // with a sign it would be undefined.
    const auto ua = static_cast<uint64_t>(a), ub = static_cast<uint64_t>(b);
    int64_t whole = 0;
    if (sign.Is("+")) {
        whole = static_cast<int64_t>(ua + ub);
    } else if (sign.Is("-")) {
        whole = static_cast<int64_t>(ua - ub);
    } else if (sign.Is("*")) {
        whole = static_cast<int64_t>(ua * ub);
    } else if (sign.Is("|")) {
        whole = a | b;
    } else if (sign.Is("&")) {
        // Shifting by 64 or more, or by a negative count, is undefined in C++, so such a shift is
        // not folded.
        whole = a & b;
    } else if (sign.Is("<<") && b >= 0 && b < 64) {
        whole = static_cast<int64_t>(ua << ub);
    } else {
        // False leaves the operation to the machine, as for divisions, comparisons and shifts to
        // the right.
        return false;
    }
    left.constant->whole = whole;
    // Starts wide and takes the narrower kinds when they fit: 2147483647 + 1 becomes a uint, 1 - 2
    // becomes the int -1.
    left.constant->type.kind = Kind::Int64;
    for (const Kind kind : {Kind::UInt, Kind::Int}) {
        if (Fits(*left.constant, {kind, {}})) left.constant->type.kind = kind;
    }
    left.type = left.constant->type;
    return true;
}

// The type in which two numbers are put together: the wider one, a fraction before a whole number. A constant takes the
// other's type if it can. No type of whole numbers has room for all that a signed and an unsigned one of its width
// hold.
ScriptType FunctionCompiler::CommonType(const SourceToken& sign, const Value& left, const Value& right) {
    const ScriptType &a = left.type, &b = right.type;
    if (!a.IsNumber() || !b.IsNumber()) {
        MeansNothing(sign, a, b);
        return Int;
    }
    const bool areWhole = a.IsWhole() && b.IsWhole();
    // In "x + 1" with x a uint, the 1 becomes a uint, too, and no signs are mixed. Of two
    // constants where one is a fraction neither gives way here, so 1 + 2.5 goes on to the rule for
    // fractions.
    if (left.constant && (!right.constant || areWhole) && Fits(*left.constant, b)) return b;
    if (right.constant && (!left.constant || areWhole) && Fits(*right.constant, a)) return a;
    // The result is a double as soon as one side is wide, even if that one is a whole number:
    // int64 and float meet in double.
    if (a.IsFraction() || b.IsFraction()) return {a.IsWide() || b.IsWide() ? Kind::Double : Kind::Float, {}};
    const ScriptType& wider = Widens(a, b) ? b : a;
    // Both sides must fit into the chosen type. A uint and an int64 meet in int64, but int and
    // uint fit into neither of the two, and the script has to say what is meant.
    if (!Widens(a, wider) || !Widens(b, wider)) {
        Fail(sign, a.Text() + " " + sign.text + " " + b.Text() + " mixes numbers with and without a sign: write \"as " +
                       (IsUnsigned(a) ? b : a).Text() + "\" behind the one that has none");
    }
    return wider;
}

// Calls

std::vector<FunctionCompiler::Value> FunctionCompiler::Arguments() {
    // Only values are gathered here and nothing is written, so the caller is free to push them in
    // another order than the source has.
    std::vector<Value> arguments;
    Expect("(");
    while (!hasFailed && !Accept(")")) {
        const bool isReference = Accept("ref");
        const SourceToken& token = Peek();
        Value value = Expression();
        if (isReference) {
            if (value.place == Value::Place::None) Fail(token, "\"ref\" needs a variable or a field");
            value.isReference = true;
        }
        // Kept so that a fault with the type, found later, can be told at the argument and not at
        // the call.
        value.token = &token;
        arguments.push_back(std::move(value));
        if (!Peek().Is(")")) Expect(",");
    }
    return arguments;
}

// Gives the code for an address. A variable that is a reference holds one already, which is simply
// handed on. Arguments has refused values without a place before.
std::string FunctionCompiler::Refer(const Value& variable) {
    switch (variable.place) {
        case Value::Place::Local: return "ref.local " + variable.slot + "\n";
        case Value::Place::Reference: return "push.local " + variable.slot + "\n";
        default: return variable.object + "ref.field " + variable.slot + "\n";
    }
}

FunctionCompiler::Value FunctionCompiler::CallScript(const ScriptClass& type, const SourceToken& name,
                                                     const std::string& receiver, bool isParents) {
    const ScriptFunction* const function = type.FindFunction(name.text);
    const std::vector<Value> arguments = Arguments();
    if (!function) Fail(name, type.name + " has no function " + name.text);
    if (function && arguments.size() != function->parameters.size()) {
        Fail(name,
             name.text + " takes " + Count(function->parameters.size()) + ", not " + std::to_string(arguments.size()));
    }
    if (hasFailed) return {};

    // The stack is built from below: the slot for the result, the arguments from the last to the
    // first, and the receiver on top. The arguments therefore also run in that order, the last one
    // first.
    std::string code = ResultSlot(function->result);
    // Counts what will lie above the result after the call, beginning with the receiver. For an
    // int and an int64 argument that makes 1 + 2 + 1, so 4.
    size_t above = 1;
    for (size_t i = arguments.size(); i-- > 0;) {
        const ScriptVariable& parameter = function->parameters[i];
        const Value& argument = arguments[i];
        if (parameter.isReference != argument.isReference) {
            Fail(*argument.token, parameter.name + (parameter.isReference ? " is a reference: write \"ref\" in front"
                                                                          : " is no reference"));
        } else if (parameter.isReference && parameter.type != argument.type) {
            Fail(*argument.token,
                 parameter.name + " refers to " + parameter.type.Text() + ", not " + argument.type.Text());
        }
        code += parameter.isReference ? Refer(argument) : Convert(argument, parameter.type, *argument.token);
        above += parameter.isReference ? 1 : parameter.type.Slots();
    }
    if (!isParents) return {function->result, code + Invoke(receiver, "call.virt", type.name + "." + name.text), above};
    // A virtual call would end up in the overriding function again, so "super" names the class
    // that really has the body and calls it directly.
    const ScriptClass* const body = type.FindBody(name.text);
    if (!body) Fail(name, "no parent has a body for " + name.text);
    return {function->result, code + receiver + "call.direct " + (body ? body->name : "") + "." + name.text + "\n",
            above};
}

FunctionCompiler::Value FunctionCompiler::CallNative(const std::string& type, const SourceToken& name,
                                                     std::optional<Value> receiver) {
    uint32_t id = 0;
    const NativeMethod* const method = ScriptDeclarations::FindNative(type, name.text, id);
    const std::vector<Value> arguments = Arguments();
    if (!method) Fail(name, (type.empty() ? "any object" : type) + " has no function " + name.text);
    if (hasFailed) return {};

    std::vector<NativeValue> parameters;
    // Entries of kind Nothing are unused places in the method's list. The first one that is left
    // describes the receiver and is taken out before arguments are counted.
    std::ranges::copy_if(method->function.arguments, std::back_inserter(parameters),
                         [](const NativeValue& each) { return each.kind != Kind::Nothing; });
    const NativeValue self = parameters.front();
    parameters.erase(parameters.begin());
    // A receiver of kind Unread marks a function without an object. It is a fault when such a
    // function gets one, and when any other gets none.
    if ((self.kind == Kind::Unread) == receiver.has_value()) {
        Fail(name,
             receiver ? type + "." + name.text + " belongs to no object" : name.text + " needs an object in front");
    }
    if (arguments.size() != parameters.size()) {
        Fail(name, name.text + " takes " + Count(parameters.size()) + ", not " + std::to_string(arguments.size()));
    }
    if (hasFailed) return {};

    const ScriptType result = TypeOf(method->function.result.kind, method->function.result.glueType);
    std::string code = ResultSlot(result);
    size_t above = 1;
    for (size_t i = arguments.size(); i-- > 0;) {
        const NativeValue& parameter = parameters[i];
        const Value& argument = arguments[i];
        if (parameter.kind != Kind::Reference) {
            const ScriptType wanted = TypeOf(parameter.kind, parameter.glueType);
            // A literal text is handed over as it is only if the function does not change it;
            // otherwise Convert passes a copy.
            code += Convert(argument, wanted, *argument.token, !parameter.isChanged && parameter.glueType);
            above += wanted.Slots();
            continue;
        }
        const ScriptType wanted = TypeOf(parameter.referred, parameter.glueType);
        const bool isWord = IsWord(wanted);
        // A word takes variables of whatever kind, if they are no objects and have its width; in
        // other cases the type must be the very same.
        const bool fits =
            isWord ? !argument.type.IsObject() && argument.type.IsWide() == wanted.IsWide() : argument.type == wanted;
        if (!argument.isReference || !fits) {
            Fail(*argument.token, "\"ref\" and a variable of type " + wanted.Text() + " are expected");
        }
        code += Refer(argument);
        above++;
    }
    // A function without an object still gets a null in the receiver's slot, so the count above
    // starts at 1 for both sorts.
    const std::string object = !receiver        ? "push.imm null\n"
                               : self.isChanged ? Convert(*receiver, receiver->type, name)
                                                : Push(*receiver);
    return {result, code + Invoke(object, "call.native", type + "." + name.text), above};
}

std::string FunctionCompiler::Invoke(const std::string& receiver, const std::string& kind, const std::string& name) {
    constexpr std::string_view Local = "push.local ";
    // The forms for this object and for a local variable push the receiver themselves, so as many
    // slots lie above the result as in the long form.
    if (receiver == This) return (kind == "call.virt" ? "call.this " : kind + ".this ") + name + "\n";
    // The receiver must be this one instruction and nothing more, hence the count of line ends.
    // From "push.local goose" and the kind "call.virt" comes "call.virt.local goose".
    if (receiver.starts_with(Local) && std::ranges::count(receiver, '\n') == 1) {
        return kind + ".local " + receiver.substr(Local.size(), receiver.size() - Local.size() - 1) + " " + name + "\n";
    }
    return receiver + kind + " " + name + "\n";
}

// Code for values

std::string FunctionCompiler::Push(const Value& value) {
    // The one place where a value becomes code that leaves just its own slots. What a call has
    // left above its result is dropped here, so a Value with something above it must go through
    // this method before its result is used.
    if (!value.pieces.empty()) return Compose(value.pieces);
    if (value.constant) return PushConstant(*value.constant, value.type);
    return value.code + Drop(value.above);
}

std::string FunctionCompiler::PushConstant(const ScriptConstant& constant, const ScriptType& type) const {
    if (type.IsObject()) return "push.global " + constant.text + "\n";
    const std::string width = type.IsWide() ? "64" : "";
    if (type.IsFraction()) {
        const double value = constant.type.IsFraction() ? constant.fraction : static_cast<double>(constant.whole);
        // A fraction is written as the whole number that has the same bits: 1.0 as a float becomes
        // 1065353216.
        const uint64_t bits =
            type.IsWide() ? std::bit_cast<uint64_t>(value) : std::bit_cast<uint32_t>(static_cast<float>(value));
        return "push.lit" + width + " " + std::to_string(bits) + " tag 3\n";
    }
    // The short instruction is used for numbers from -32768 to 32767. The test looks at the number
    // before it is cut to 32 bits.
    const bool isSmall = constant.whole == static_cast<int16_t>(constant.whole);
    // Narrow numbers are written as signed ones: the uint 4294967295 becomes -1, which has the
    // same 32 bits.
    const int64_t whole = type.IsWide() ? constant.whole : static_cast<int32_t>(constant.whole);
    return (isSmall ? "push.imm" : "push.lit") + width + " " + std::to_string(whole) + "\n";
}

// Decides what may stand for what without a word from the script. Numbers pass only if nothing is
// lost; the rest needs "as" and goes through Cast. The token is where a fault is told.
std::string FunctionCompiler::Convert(const Value& value, const ScriptType& wanted, const SourceToken& token,
                                      bool isRead) {
    if (hasFailed) return {};
    const ScriptType& type = value.type;
    if (wanted.IsObject() && type.IsObject()) {
        const ScriptClass* const from = program.FindClass(type.name);
        // A wanted type without a name takes whatever object there is, and an object of a class
        // also serves for its parents.
        const bool fits = wanted.name.empty() || type == Null || type.name == wanted.name ||
                          (from && from->IsA(wanted.name)) || (wanted == Text && type.IsText());
        if (!fits) Fail(token, type.Text() + " cannot be used as " + wanted.Text());
        // The only constants among objects are literal texts, which live as globals. Where the
        // receiver might change the text, it gets a copy: a null for the result, the literal and a
        // null receiver are pushed, and dropn 2 leaves the copy.
        if (!value.constant || isRead) return Push(value);
        return "push.imm null\n" + Push(value) +
               "push.imm null\ncall.native StringFunctions.CopyStringValue\ndropn 2\n";
    }
    const bool isWord = IsWord(wanted);
    if (isWord && !type.IsObject() && type.Slots() == wanted.Slots()) return Push(value);
    if (type == wanted) return Push(value);
    if (type.IsNumber() && wanted.IsNumber()) {
        // A constant is judged by its value and not by its type, so 1 can become a uint, an int64
        // or a float here, but -1 cannot become a uint.
        if (value.constant && Fits(*value.constant, wanted)) return PushConstant(*value.constant, wanted);
        if (!value.constant && Widens(type, wanted)) return Push(value) + ConversionCode(type.kind, wanted.kind);
    }
    if (isWord && value.constant && wanted.IsWide()) return PushConstant(*value.constant, {Kind::Int64, {}});
    const std::string hint = wanted == Bool && type.IsNumber() ? ": compare it with something"
                             : !type.IsObject() && !wanted.IsObject()
                                 ? ": if you mean it, write \"as " + wanted.Text() + "\""
                                 : "";
    Fail(token, (type.kind == Kind::Nothing ? "nothing" : type.Text()) + " cannot be used as " + wanted.Text() + hint);
    return {};
}

// A new text, to which each piece is appended.
std::string FunctionCompiler::Compose(const std::vector<Value>& pieces) {
    // The text is built in a slot of its own, so pieces that contain another composed text do not
    // disturb it: that one gets text.2.
    const std::string slot = NewSlot("text", false);
    std::string code = "new.native wpstring\npush.imm " + slot + "\nstore.drop 1\n";
    for (const Value& piece : pieces) {
        // Maps a kind to the ending of the engine's Append function. Kinds that are not listed,
        // such as bool, need to be a text or are refused.
        constexpr std::pair<Kind, const char*> Appenders[] = {{Kind::Int, "Int"},
                                                              {Kind::UInt, "UInt"},
                                                              {Kind::Int64, "Int64"},
                                                              {Kind::Float, "Float"},
                                                              {Kind::Double, "Double"}};
        const auto* const appender =
            std::ranges::find(Appenders, piece.type.kind, &std::pair<Kind, const char*>::first);
        const bool isNumber = appender != std::end(Appenders);
        if (!isNumber && !piece.type.IsText()) Fail(piece.type.Text() + " cannot be a part of a text");
        // The call for a local puts the receiver on top of the piece, and both are dropped
        // afterwards: three slots for an int64, two for an int.
        code += Push(piece) + "call.native.local " + slot + " wpstring.Append" + (isNumber ? appender->second : "") +
                "\n" + Drop(1 + piece.type.Slots());
    }
    return code + "push.local " + slot + "\n";
}

// Stores what the code has pushed and leaves the stack as it was before. The value comes first and
// the slot number or address on top of it; the store takes the top one, and the drop removes the
// value.
std::string FunctionCompiler::Assign(const Value& target, const std::string& code) const {
    const bool isWide = target.type.IsWide();
    if (target.place == Value::Place::Local) {
        return code + "push.imm " + target.slot + "\n" + (isWide ? "store.local64\ndropn 2\n" : "store.drop 1\n");
    }
    const bool isField = target.place == Value::Place::Field;
    return code + (isField ? target.object : "push.local " + target.slot + "\n") +
           (isWide ? "store.ref64 " : "store.ref ") + (isField ? target.slot : "0") +
           (isWide ? "\ndropn 2\n" : "\ndrop\n");
}

std::string FunctionCompiler::NewSlot(const std::string& name, bool isWide) {
    std::string slot = name;
    // Names are unique within the function: a second x becomes x.2, a third x.3. Variables in
    // scopes that follow each other therefore do not share a slot.
    for (int i = 2; !slots.insert(slot).second; i++)
        slot = name + "." + std::to_string(i);
    // Finish writes this list behind enter, where a slot for 64 bits is marked as such.
    locals += (locals.empty() ? " " : ", ") + slot + (isWide ? ":64" : "");
    return slot;
}

void FunctionCompiler::MeansNothing(const SourceToken& sign, const ScriptType& left, const ScriptType& right) {
    const char* const hint = IsWord(left) || IsWord(right) ? ": say what the word is, with \"as int\" for example" : "";
    Fail(sign, left.Text() + " " + sign.text + " " + right.Text() + " means nothing" + hint);
}

void FunctionCompiler::Mark(const SourcePlace& place) {
    // Statements on one line share a single mark. Whoever moves code elsewhere sets line to 0
    // first, so that the next mark is written in any case.
    if (std::exchange(line, place.line) != place.line) {
        out += "line " + QuotedText(*place.file) + " " + std::to_string(place.line) + "\n";
    }
}
