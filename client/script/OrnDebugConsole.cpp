/*
 * Holds a conversation with the person at the debugger while a script stands still. Run reads a
 * command, Scan cuts it into tokens, and Matches compares these with the forms in the table of
 * commands, filling the Values that the handler of the first fitting form receives. A handler
 * answers through Say and returns an Outcome: None asks for the next command, anything else ends
 * the conversation. Run and Evaluate set `context` first, and the handlers read their place, stack
 * and variables from it. Source lines and names come from the program's debug info.
 */
#include "client/script/OrnDebugConsole.h"

#include <algorithm>
#include <cmath>

#include "client/script/GlueTypes.h"
#include "client/script/OrnInterpreter.h"
#include "core/StringHash.h"
#include "platform/Debugger.h"
#include "platform/Number.h"

namespace {

// These are indexes into Topics, so both must keep the same order; the help commands carry them as
// their option.
enum Topic : uint32_t { General, OfBreakpoints, OfSource, OfNext, OfOptions };
constexpr const char* Topics[] = {
    "g, resume           go on\n"
    "q, quit             end the program\n"
    "n                   to the next line, into functions; p: past them\n"
    "next outof          until the function has ended; `help next` tells more\n"
    "frame list          the functions that called each other, with their variables\n"
    "stack list          what lies on the stack\n"
    "? NAME              a variable, or a field: ? who.name\n"
    "list [FILE] LINE    the source around a line\n"
    "breakpoint add ...  stop there: `help breakpoint`\n"
    "source, function    `help source`\n"
    "options             `help options`\n",
    "breakpoint add [LOCATION]   LOCATION is a line, FILE LINE, FILE:LINE or Class.Function; without one, here\n"
    "breakpoint once add ...     stop there only once\n"
    "breakpoint process 3 add .. only in that process; context 3 1: only in that context of it\n"
    "breakpoint list\n"
    "breakpoint remove [all | NUMBER | LOCATION]\n",
    "source catalog     the files of the program\n"
    "source list FILE   a whole file\n"
    "source crc         by which one sees whether files are the same\n"
    "function catalog   all functions\n",
    "next into, over, outof     by lines; into functions, past them, or out of this one\n"
    "next line, function, opcode  to the next of them, wherever it is\n",
    "options trace 1      the game's calls into scripts stand in its log\n"
    "options orndebug 0   scripts cannot break into the debugger themselves\n",
};

// What stands for each keyword. "n" and "p" are keywords, yet "name" is none.
constexpr std::pair<std::string_view, const char*> Keywords[] = {
    {"src", "source"},
    {"cat", "catalog"},
    {"q", "quit"},
    {"bye", "quit"},
    {"b", "breakpoint"},
    {"bkpt", "breakpoint"},
    {"set", "add"},
    {"g", "resume"},
    {"?", "eval"},
    {"n", "step-into"},
    {"t", "step-into"},
    {"p", "step-over"},
    {"step", "next"},
    {"source", "source"},
    {"catalog", "catalog"},
    {"list", "list"},
    {"crc", "crc"},
    {"quit", "quit"},
    {"function", "function"},
    {"breakpoint", "breakpoint"},
    {"add", "add"},
    {"clear", "clear"},
    {"colon", "colon"},
    {"stack", "stack"},
    {"remove", "remove"},
    {"once", "once"},
    {"help", "help"},
    {"frame", "frame"},
    {"resume", "resume"},
    {"eval", "eval"},
    {"line", "line"},
    {"opcode", "opcode"},
    {"all", "all"},
    {"options", "options"},
    {"trace", "trace"},
    {"orndebug", "orndebug"},
    {"process", "process"},
    {"context", "context"},
    {"cppbreak", "cppbreak"},
    {"next", "next"},
    {"into", "into"},
    {"outof", "outof"},
    {"over", "over"},
};

// Paths, FILE:LINE and Class.Function each stay one word through these signs, and PlaceOf and
// EvaluateValue split them later. A minus is not among them, so a number is scanned without a
// sign.
bool IsNameUnit(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '.' || c == '/' ||
           c == ':' || c == '\\' || c == '_';
}

// Hexadecimal needs at least one digit behind the prefix: "0x1f" is a number, while "0x" is tested
// as decimal and fails at its x.
bool IsNumberText(std::string_view text) {
    const bool isHex = text.size() > 2 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X');
    return text.substr(isHex ? 2 : 0).find_first_not_of(isHex ? "0123456789abcdefABCDEF" : "0123456789") == text.npos;
}

std::string_view TakeWord(std::string_view& text) {
    const size_t end = std::min(text.find(' '), text.size());
    const std::string_view word = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return word;
}

}  // namespace

using OrnStep = OrnBreakpoints::Step;

// Tried from top to bottom, and the first form that fits wins. Words in lower case are what
// Keywords yields, so a form names "resume" and not "g"; those in capitals are placeholders that
// Matches knows. The third value goes to the handler as the option: a topic, a set of step bits,
// or a yes or no.
const OrnDebugConsole::Command OrnDebugConsole::commands[] = {
    {"quit", &OrnDebugConsole::Quit},
    {"resume", &OrnDebugConsole::Resume},
    {"help", &OrnDebugConsole::Help, General},
    {"help breakpoint", &OrnDebugConsole::Help, OfBreakpoints},
    {"help source", &OrnDebugConsole::Help, OfSource},
    {"help next", &OrnDebugConsole::Help, OfNext},
    {"help options", &OrnDebugConsole::Help, OfOptions},
    {"step-into", &OrnDebugConsole::Step, OrnStep::ToLine},
    {"step-over", &OrnDebugConsole::Step, OrnStep::ToLine | OrnStep::Over},
    {"next into", &OrnDebugConsole::Step, OrnStep::ToLine},
    {"next over", &OrnDebugConsole::Step, OrnStep::ToLine | OrnStep::Over},
    {"next outof", &OrnDebugConsole::Step, OrnStep::ToLine | OrnStep::OutOf},
    {"next opcode", &OrnDebugConsole::Step, OrnStep::ToOpcode},
    {"next line", &OrnDebugConsole::Step, OrnStep::ToLine},
    {"next function", &OrnDebugConsole::Step, OrnStep::ToFunction},
    {"cppbreak", &OrnDebugConsole::BreakNative},
    {"list NUMBER", &OrnDebugConsole::ListSource},
    {"list NAME NUMBER", &OrnDebugConsole::ListSource},
    {"source catalog", &OrnDebugConsole::ListFiles},
    {"source list NAME", &OrnDebugConsole::ListSource},
    {"source crc", &OrnDebugConsole::SumFiles},
    {"function catalog", &OrnDebugConsole::ListFunctions},
    {"breakpoint list", &OrnDebugConsole::ListBreakpoints},
    {"breakpoint catalog", &OrnDebugConsole::ListBreakpoints},
    {"breakpoint SCOPE add LOCATION", &OrnDebugConsole::AddBreakpoint, false},
    {"breakpoint SCOPE once add LOCATION", &OrnDebugConsole::AddBreakpoint, true},
    {"breakpoint remove LOCATION", &OrnDebugConsole::RemoveBreakpoints, false},
    {"breakpoint remove all", &OrnDebugConsole::RemoveBreakpoints, true},
    {"stack list", &OrnDebugConsole::ListStack},
    {"frame list", &OrnDebugConsole::ListFrames},
    {"eval NUMBER", &OrnDebugConsole::EvaluateValue},
    {"eval NAME", &OrnDebugConsole::EvaluateValue},
    {"options trace NUMBER", &OrnDebugConsole::Trace},
    {"options orndebug NUMBER", &OrnDebugConsole::SetDebugging},
};

template <class... Arguments>
void OrnDebugConsole::Say(const char* format, const Arguments&... arguments) {
    PString text;
    text.Format(format, arguments...);
    machine.Services().Reply(text);
}

// Answers true when the script shall go on and false when the program shall end, which
// OrnContext::Debug then sees to.
bool OrnDebugConsole::Run(OrnContext& running) {
    context = &running;
    machine.Breakpoints().EndStep();
    if (!std::exchange(machine.Breakpoints().isHelpTold, true))
        Say("For help, type \"help\" (but without the quotes).\n\n");
    Say("[Breaked%s]\n", machine.Program().PlaceText(machine.Breakpoints().PlaceOf(running)));
    PString file;
    uint32_t line = 0;
    if (CurrentLine(file, line)) ShowLines(file, line, line);
    for (;;) {
        Say("\nDBG> ");
        PString command;
        // Without a command to read the script goes on, as if resumed, instead of waiting here for
        // ever.
        if (!machine.Services().ReadCommand(command)) return true;
        const Outcome outcome = Evaluate(command.AsView(), running);
        if (outcome != Outcome::None) return outcome != Outcome::Terminate;
    }
}

OrnDebugConsole::Outcome OrnDebugConsole::Evaluate(std::string_view text, OrnContext& running) {
    context = &running;
    const std::vector<Token> tokens = Scan(text.substr(0, text.find('\n')));
    for (const Command& each : commands) {
        // Fresh for each form, as a form that fails half way leaves behind what it had taken by
        // then.
        Values values;
        values.option = each.option;
        if (Matches(each.form, tokens.data(), tokens.data() + tokens.size(), values)) return (this->*each.run)(values);
    }
    Say("101 Syntax Error: %s\n", "parse error");
    return Outcome::None;
}

// --- the language ----------------------------------------------------------------------------------------------------

std::vector<OrnDebugConsole::Token> OrnDebugConsole::Scan(std::string_view text) {
    std::vector<Token> tokens;
    const auto add = [&](int64_t number) { tokens.push_back({Token::Number, {}, static_cast<int32_t>(number)}); };
    while (!text.empty()) {
        size_t length = 0;
        while (length < text.size() && IsNameUnit(text[length]))
            length++;
        // At least one character is taken, so the loop ends even at signs that belong to no name,
        // and "?who" falls into "?" and "who".
        const std::string_view word = text.substr(0, std::max<size_t>(length, 1));
        text.remove_prefix(word.size());
        if (word == " " || word == "\t") continue;

        // Keywords are looked up before anything else, since "?" is one although it has no name
        // characters, and would otherwise be echoed below as an unknown sign.
        const auto keyword = std::ranges::find(Keywords, word, [](const auto& each) { return each.first; });
        PString file;
        uint32_t line = 0;
        if (keyword != std::end(Keywords)) {
            tokens.push_back({Token::Word, keyword->second});
        } else if (length == 0) {
            // A stray sign is echoed and dropped, and the rest still counts: "list, 5" prints the
            // comma and works as "list 5".
            Say("%s", PString(word));
        } else if (word == "curline" || word == "curfile") {
            (void)CurrentLine(file, line);
            word == "curline" ? add(line) : tokens.push_back({Token::Name, file});
        } else if (word == "curopcode") {
            add(machine.Breakpoints().PlaceOf(*context) - machine.Program().Code().Words());
        } else if (word == "curprocess") {
            add(context->process ? context->process->index : -1);
        } else if (word == "curcontext" || word == "curcontextptr") {
            add(context->id);
        } else if (IsNumberText(word)) {
            add(platform::ParseInt32(std::string(word).c_str(), 0));
        } else {
            tokens.push_back({Token::Name, PString(word)});
        }
    }
    return tokens;
}

// Compares one word of the form with one token and leaves the rest to itself. A form fits only
// when both run out together, so extra tokens after a fitting beginning make it fail.
bool OrnDebugConsole::Matches(std::string_view form, const Token* token, const Token* end, Values& values) {
    const std::string_view word = TakeWord(form);
    if (word.empty()) return token == end;
    const auto matchesAny = [&](std::initializer_list<std::string_view> choices) {
        return std::ranges::any_of(choices, [&](std::string_view choice) {
            // Each choice is tried on a copy, so a failed one leaves no half-taken values. For
            // "Main.orn 12" as LOCATION, the empty choice and NUMBER fail, NAME fails because 12
            // is left over, and NAME NUMBER fits.
            Values taken = values;
            // No blank may stand in front when the choice is empty: TakeWord would return an empty
            // word, and the form would count as ended.
            const std::string whole = std::string(choice) + (choice.empty() || form.empty() ? "" : " ");
            const bool isIt = Matches(whole + std::string(form), token, end, taken);
            if (isIt) values = taken;
            return isIt;
        });
    };
    if (word == "LOCATION") return matchesAny({"", "NUMBER", "NAME", "NAME NUMBER"});
    if (word == "SCOPE") return matchesAny({"", "process PROCESS", "context PROCESS CONTEXT"});
    // Only here, after the placeholders that may stand for nothing: "breakpoint add" has no token
    // left for LOCATION and still fits.
    if (token == end) return false;
    if (word == "NAME" && token->kind == Token::Name) {
        values.name = token->text;
    } else if (word == "NUMBER" && token->kind == Token::Number) {
        values.numbers.push_back(token->number);
    } else if (word == "PROCESS" && token->kind == Token::Number) {
        values.scope.process = token->number;
    } else if (word == "CONTEXT" && token->kind == Token::Number) {
        values.scope.context = token->number;
    } else if (token->kind != Token::Word || token->text.AsView() != word) {
        return false;
    }
    return Matches(form, token + 1, end, values);
}

// --- going on --------------------------------------------------------------------------------------------------------

OrnDebugConsole::Outcome OrnDebugConsole::Step(const Values& values) {
    // Only the breakpoints hear of the step here. The script moves once Run has returned true and
    // OrnContext::Debug executes the context again, until a DebugBreak leads back to the console.
    machine.Breakpoints().Begin(*context, values.option);
    return Outcome::Resume;
}

OrnDebugConsole::Outcome OrnDebugConsole::BreakNative(const Values&) {
    if (!platform::IsDebugged()) Say("No debugger watches the program itself.\n");
    platform::BreakIntoDebugger();
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::Help(const Values& values) {
    Say("%s", Topics[values.option]);
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::Trace(const Values& values) {
    machine.logsCalls = values.numbers[0] != 0;
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::SetDebugging(const Values& values) {
    machine.Breakpoints().heedsScripts = values.numbers[0] != 0;
    return Outcome::None;
}

// --- breakpoints -----------------------------------------------------------------------------------------------------

std::optional<uint32_t> OrnDebugConsole::PlaceOf(const Values& values) const {
    const OrnBreakpoints& breakpoints = machine.Breakpoints();
    const std::string_view name = values.name.AsView();
    // With no location given, the current instruction is meant. The context's place may lie inside
    // a call of several words, so the beginning of that instruction is looked for.
    if (values.numbers.empty() && name.empty())
        return breakpoints.InstructionAt(
            static_cast<uint32_t>(breakpoints.PlaceOf(*context) - machine.Program().Code().Words()));
    if (!values.numbers.empty()) {
        PString file = values.name;
        uint32_t line = 0;
        if (name.empty()) (void)CurrentLine(file, line);
        return breakpoints.PlaceOfLine(file.AsView(), static_cast<uint32_t>(values.numbers[0]));
    }
    const size_t colon = name.rfind(':');
    if (colon == name.npos || !IsNumberText(name.substr(colon + 1))) return breakpoints.PlaceOfFunction(name);
    return breakpoints.PlaceOfLine(
        name.substr(0, colon),
        static_cast<uint32_t>(platform::ParseInt32(std::string(name.substr(colon + 1)).c_str())));
}

OrnDebugConsole::Outcome OrnDebugConsole::AddBreakpoint(const Values& values) {
    const std::optional<uint32_t> place = PlaceOf(values);
    // Add answers 0 for an empty place, so the place is read below only when it has a value. The
    // option says whether the breakpoint is for one stop only.
    const uint32_t number = machine.Breakpoints().Add(place, values.scope, values.option);
    if (number == 0) {
        Say("There is no such place in the program.\n");
    } else {
        Say("Breakpoint %u%s\n", number, machine.Program().PlaceText(machine.Program().Code().Words() + *place));
    }
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::ListBreakpoints(const Values&) {
    for (const OrnBreakpoints::Breakpoint& each : machine.Breakpoints().All()) {
        Say("%u%s%s", each.number, machine.Program().PlaceText(machine.Program().Code().Words() + each.place),
            each.once ? ", once" : "");
        if (each.scope.process != -1) Say(", in process %d", each.scope.process);
        if (each.scope.context != -1) Say(", context %d", each.scope.context);
        Say("\n");
    }
    return Outcome::None;
}

// A number alone is that of a breakpoint.
OrnDebugConsole::Outcome OrnDebugConsole::RemoveBreakpoints(const Values& values) {
    const bool isNumber = values.name.IsEmpty() && !values.numbers.empty();
    // Stays empty for "all" and for a breakpoint's number, and is empty too for a location that
    // does not exist. An empty optional equals no place, so the last comparison below then removes
    // nothing.
    const std::optional<uint32_t> place = isNumber || values.option ? std::nullopt : PlaceOf(values);
    const size_t count = machine.Breakpoints().RemoveIf([&](const OrnBreakpoints::Breakpoint& each) {
        return values.option || (isNumber && static_cast<int32_t>(each.number) == values.numbers[0]) ||
               each.place == place;
    });
    Say("Breakpoints removed: %u\n", static_cast<uint32_t>(count));
    return Outcome::None;
}

// --- the source ------------------------------------------------------------------------------------------------------

bool OrnDebugConsole::CurrentLine(PString& file, uint32_t& line) const {
    const OrnProgram& program = machine.Program();
    // PlaceOf is asked instead of reading the context's ip, which is null while a native function
    // runs.
    const uint32_t* const ip = machine.Breakpoints().PlaceOf(*context);
    return program.Library() && program.DebugInfo().FindLine(program.Code().OffsetOf(ip), file, line);
}

void OrnDebugConsole::ShowLines(const PString& file, uint32_t first, uint32_t last) {
    const OrnDebugInfo& info = machine.Program().DebugInfo();
    const auto& names = info.FileNames();
    // Fits a whole path, or its end behind a slash: "Main.orn" finds "ui/Main.orn" but not
    // "OldMain.orn". Of several that fit, the first in the list is taken.
    const auto known = std::ranges::find_if(names, [&](const PString& each) {
        const std::string_view path = each.AsView();
        return path == file.AsView() || path.ends_with("/" + std::string(file.AsView()));
    });
    const PString* const source =
        known == names.end() ? nullptr : info.FindSource(static_cast<uint32_t>(known - names.begin()) + 1);
    if (!source) return Say("The library has no such source.\n");
    std::string_view rest = source->AsView();
    // Lines before `first` are walked over as well, for only their breaks tell the numbers. A
    // break at the very end of the source adds no empty line.
    for (uint32_t line = 1; line <= last && !rest.empty(); line++) {
        const size_t end = std::min(rest.find('\n'), rest.size());
        if (line >= first) Say("%5u  %s\n", line, PString(rest.substr(0, end)));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

OrnDebugConsole::Outcome OrnDebugConsole::ListSource(const Values& values) {
    constexpr uint32_t Around = 5;
    PString file = values.name;
    uint32_t line = 0;
    if (file.IsEmpty()) (void)CurrentLine(file, line);
    if (values.numbers.empty()) {
        ShowLines(file, 1, UINT32_MAX);
    } else {
        const auto wanted = static_cast<uint32_t>(std::clamp(values.numbers[0], 1, INT32_MAX / 2));
        ShowLines(file, wanted > Around ? wanted - Around : 1, wanted + Around);
    }
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::ListFiles(const Values&) {
    for (const PString& each : machine.Program().DebugInfo().FileNames())
        Say("%s\n", each);
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::SumFiles(const Values&) {
    Say("Crc source!\n");
    const OrnDebugInfo& info = machine.Program().DebugInfo();
    for (uint32_t i = 0; i < info.FileNames().size(); i++) {
        const PString* const source = info.FindSource(i + 1);
        if (source) Say("%08x  %s\n", StringHash(source->Text()), info.FileNames()[i]);
    }
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::ListFunctions(const Values&) {
    for (const auto& [offset, name] : machine.Program().DebugInfo().Symbols())
        Say("%08x  %s\n", offset, name);
    return Outcome::None;
}

// --- values ----------------------------------------------------------------------------------------------------------

OrnDebugConsole::Outcome OrnDebugConsole::ListStack(const Values&) {
    const std::span<OrnSlot> stack = context->Stack();
    // From the top of the stack down. Each slot is shown by itself, so a value of two slots
    // appears as two entries, unlike in ListFrames.
    for (size_t i = stack.size(); i-- > 0;)
        Say("%4u  %s\n", static_cast<uint32_t>(i), ValueText({&stack[i], 1}));
    return Outcome::None;
}

OrnDebugConsole::Outcome OrnDebugConsole::ListFrames(const Values&) {
    Say("%s", FramesText(*context));
    return Outcome::None;
}

PString OrnDebugConsole::FramesText(OrnContext& of, bool withVariables) {
    PString text;
    uint32_t number = 0;
    for (const OrnCallFrame* frame = of.frame; frame > of.Frames(); frame--) {
        const bool isInnermost = frame == of.frame;
        if (isInnermost && !of.ip) continue;  // a native function's
        // A saved ip points behind the call, which may already be the next line or function; one
        // word back lies inside the call itself, so the right line and variables are found.
        const uint32_t* const ip = isInnermost ? machine.Breakpoints().PlaceOf(of) : frame->ip - 1;
        text.AppendFormat("#%u%s\n", number++, machine.Program().PlaceText(ip));
        if (!withVariables) continue;
        for (const auto& [name, variable] : VariablesOf(of, ip, frame->fp))
            text.AppendFormat("      %s = %s\n", name, ValueText(variable));
    }
    return text;
}

std::vector<std::pair<PString, OrnDebugConsole::Variable>> OrnDebugConsole::VariablesOf(OrnContext& of,
                                                                                        const uint32_t* ip,
                                                                                        OrnSlot* fp) const {
    std::vector<std::pair<PString, Variable>> variables;
    const OrnProgram& program = machine.Program();
    const PString* const function = program.DebugInfo().FindSymbol(program.Code().OffsetOf(ip));
    const NamedRecord* const record = function ? program.DebugInfo().FindNamedRecord(*function) : nullptr;
    if (!fp) return variables;
    variables.push_back({"this", {fp - 1}});
    if (!record) return variables;
    // Locals go up from fp, arguments down from the receiver at fp - 1. With fp at index 10, a
    // first argument of one slot lies at 8 and a second of two at 6 and 7, while the locals begin
    // at 10. The numbers are signed, as arguments may lead below the stack, which StackSlot then
    // refuses.
    int64_t above = fp - of.StackStart(), below = above - 1;
    for (const NamedRecord::Entry& each : record->entries) {
        const uint32_t slots = std::clamp(each.Slots(), 1u, 2u);
        const int64_t place = each.IsLocal() ? above : below - slots;
        (each.IsLocal() ? above : below) = each.IsLocal() ? place + slots : place;
        // A library can name more than there is.
        if (const OrnSlot* const slot = of.StackSlot(place, slots))
            variables.push_back({each.first, Referred(of, {slot, slots})});
    }
    return variables;
}

OrnDebugConsole::Variable OrnDebugConsole::Referred(OrnContext& of, const Variable& variable) const {
    OrnObjectTable& objects = machine.Objects();
    // A handle that is no object may refer to a value elsewhere; then that value is what the
    // variable shows. Everything else, and a reference that leads nowhere, comes back as it was.
    const OrnHandle handle = variable.slot->Handle();
    if (!variable.slot->HoldsHandle() || objects.IsObject(handle)) return variable;
    const OrnSlot* const slot = objects.ValueAddress(of, handle, 0);
    // Unset is ruled out before the Wide bit is read, so an unset slot counts as one slot. A wide
    // value is used only if both its slots can be reached.
    const bool isWide = slot && slot->Tag() != OrnTag::Unset && slot->Tag() & OrnTag::Wide;
    if (!slot || (isWide && !objects.ValueAddress(of, handle, 0, 2))) return variable;
    return {slot, isWide ? 2u : 1u};
}

// Of the innermost function that runs, or of its object.
OrnDebugConsole::Variable OrnDebugConsole::FindVariable(std::string_view name) {
    // While a native function runs, its own frame is on top; the script function that called it is
    // one below, and PlaceOf gives that same call.
    const OrnCallFrame* const frame = context->ip ? context->frame : context->frame - 1;
    if (frame <= context->Frames()) return {};
    const auto variables = VariablesOf(*context, machine.Breakpoints().PlaceOf(*context), frame->fp);
    const auto found = std::ranges::find_if(variables, [&](const auto& each) { return each.first.AsView() == name; });
    return found != variables.end() ? found->second : FindField(frame->fp[-1].Handle(), name);
}

OrnDebugConsole::Variable OrnDebugConsole::FindField(OrnHandle object, std::string_view name) {
    OrnObjectRecord* const record = machine.Objects().EntryObject(object);
    if (!record || record->classIndex == OrnObjectRecord::NoClass) return {};
    // Goes through every class that the object is one of, so inherited fields are found as well.
    for (const ClassDescription& type : machine.Program().Library()->classDescriptions) {
        if (!machine.Program().IsA(record->classIndex, type.classIndex)) continue;
        for (const ClassDescription::Member& member : type.members) {
            const uint32_t slot = member.words[0], slots = std::clamp(member.words[1], 1u, 2u);
            // The order matters with unsigned numbers: an object of 1 slot and a member of 2 would
            // make the difference wrap to a huge value. With 4 slots, a member of 2 may begin at 2
            // at the latest.
            if (member.name.AsView() == name && slots <= record->slotCount && slot <= record->slotCount - slots)
                return {record->Slots() + slot, slots};
        }
    }
    return {};
}

PString OrnDebugConsole::ValueText(const Variable& variable) {
    PString text;
    const OrnSlot slot = *variable.slot;
    // Asked before anything else: an unset slot has no value to show, and its tag is not to be
    // taken apart into a kind further down.
    if (slot.Tag() == OrnTag::Unset) return "not set yet";
    if (slot.HoldsHandle()) {
        OrnObjectRecord* const record =
            slot.Handle() == NullHandle ? nullptr : machine.Objects().EntryObject(slot.Handle());
        if (!record) return slot.Handle() == NullHandle ? "null" : "an object that has gone";
        // A string shows its text only while it has a native object; otherwise it is named by
        // class or type and handle, like any other object.
        if (record->glueType == GlueTypeId::String && record->native) {
            text.Format("\"%s\"", static_cast<const wpstring*>(record->native)->ToNarrow());
        } else if (record->classIndex != OrnObjectRecord::NoClass) {
            text.Format("%s %d", machine.Program().ClassName(record->classIndex), slot.Handle());
        } else {
            (void)machine.Glue().TypeName(record->glueType, text);
            text.AppendFormat(" %d", slot.Handle());
        }
        return text;
    }
    const bool isWide = variable.slots == 2;
    const double real = isWide ? ReadSlots<double>(variable.slot) : double{ReadSlots<float>(variable.slot)};
    const uint8_t kind = slot.Tag() & 15;
    if (kind == OrnTag::Real) {
        text.Format("%f", real);
        return text;
    }
    if (isWide) {
        text.Format("%I64d (0x%I64x)", ReadSlots<int64_t>(variable.slot), ReadSlots<int64_t>(variable.slot));
    } else {
        text.Format("%d (0x%x)", slot.Handle(), slot.Word());
    }
    // Of what a native function has answered, the script alone knows the type. Few whole numbers could be fractions.
    const bool isNormal = isWide ? std::isnormal(real) : std::isnormal(ReadSlots<float>(variable.slot));
    // A Scalar of 0x3f800000 gives "1065353216 (0x3f800000), or 1.000000", while 5 would be a
    // denormal float and stays a plain number. The test is made in the value's own width: widened
    // to double, that tiny float would count as normal.
    if (kind == OrnTag::Scalar && isNormal) text.AppendFormat(", or %f", real);
    return text;
}

// Of an object, its fields, too.
OrnDebugConsole::Outcome OrnDebugConsole::EvaluateValue(const Values& values) {
    if (!values.numbers.empty()) {
        Say("%d (0x%x)\n", values.numbers[0], values.numbers[0]);
        return Outcome::None;
    }
    std::string_view path = values.name.AsView();
    Variable found;
    // For "who.name", "who" is looked up as a variable and "name" as a field of it. Once a part is
    // missing, or is no handle with more to come, `found` stays empty to the end and the whole
    // path counts as unknown.
    for (bool isFirst = true; isFirst || !path.empty(); isFirst = false) {
        const size_t dot = std::min(path.find('.'), path.size());
        const std::string_view name = path.substr(0, dot);
        path.remove_prefix(std::min(dot + 1, path.size()));
        if (isFirst) {
            found = FindVariable(name);
        } else if (found.slot) {
            found = found.slot->HoldsHandle() ? FindField(found.slot->Handle(), name) : Variable();
        }
    }
    if (!found.slot) {
        Say("There is no %s here.\n", values.name);
        return Outcome::None;
    }
    Say("%s\n", ValueText(found));
    // For a value that is no handle, -1 keeps the loop below from listing fields.
    const int32_t type = found.slot->HoldsHandle() ? machine.Objects().GetObject(found.slot->Handle()) : -1;
    for (const ClassDescription& each : machine.Program().Library()->classDescriptions) {
        if (type == -1 || !machine.Program().IsA(type, each.classIndex)) continue;
        for (const ClassDescription::Member& member : each.members) {
            // FindField repeats the checks against the object's size, so a member that the object
            // has no slots for is left out.
            const Variable field = FindField(found.slot->Handle(), member.name.AsView());
            if (field.slot) Say("      %s = %s\n", member.name, ValueText(field));
        }
    }
    return Outcome::None;
}
