#include "core/config/CommandLineParser.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstring>

#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Number.h"
#include "platform/Require.h"
#include "platform/Text.h"

namespace {

// Stores a value's text in the field, or answers false and leaves the field alone.
struct StoreText {
    const PString& value;

    bool operator()(std::monostate) const { return true; }
    bool operator()(PString* field) const { return *field = value, true; }
    bool operator()(int32_t* field) const { return *field = platform::ParseInt32(value.Text(), 0), true; }
    bool operator()(uint16_t* field) const { return platform::Scan(value.Text(), "%hu", field) == 1; }
    bool operator()(float* field) const { return platform::Scan(value.Text(), "%f", field) == 1; }
    bool operator()(double* field) const { return platform::Scan(value.Text(), "%lf", field) == 1; }
    bool operator()(bool* field) const {
        int32_t number;
        if (platform::Scan(value.Text(), "%d", &number) != 1) return false;
        *field = number != 0;
        return true;
    }
};

struct StoreDefault {
    int32_t value;

    void operator()(int32_t* field) const { *field = value; }
    void operator()(bool* field) const { *field = value != 0; }
    void operator()(auto) const {}
};

// "-x, --name" and blanks up to the column of the help texts.
PString UsageLine(const CommandLineArg& option) {
    constexpr uint32_t HelpColumn = 20;
    PString line;
    line.Format(option.letter ? "-%c" : "  ", option.letter);
    line.Append(option.letter && !option.longName.IsEmpty() ? ", " : "  ");
    if (!option.longName.IsEmpty()) line.AppendFormat("--%s", option.longName);
    while (line.Length() < HelpColumn)
        line.Append(" ");
    line.Append(": ");
    line.AppendString(option.help);
    return line;
}

}  // namespace

bool CommandLineArgTable::Add(CommandLineArg arg) {
    const uint32_t index = arguments.Count();
    const uint32_t letter = static_cast<uint32_t>(arg.letter);
    if ((arg.letter && letters.Contains(letter)) || names.Contains(arg.longName)) return false;
    if (arg.letter) letters.Insert(letter, index);
    if (!arg.letter || !arg.longName.IsEmpty()) names.Insert(arg.longName, index);
    return arguments.Add(std::move(arg));
}

void CommandLineParser::AddArguments(CommandLineArgTable& table, std::span<const CommandLineArg> args) {
    for (const CommandLineArg& each : args)
        platform::Require(table.Add(each), "an option of the command line has a name of its own");
}

bool CommandLineParser::Parse(ArgumentVector arguments, bool skipFirst) {
    CommandLineArgTable table;
    RegisterOptions(table);
    const size_t skipped = skipFirst ? 1 : 0;
    const bool parsed = skipped > arguments.size() || ParseArguments(table, arguments.subspan(skipped));
    if (parsed && CheckOptions()) return true;

    if (!errorMessage.IsEmpty()) {
        Print(errorMessage.Text());
        Print("\n\n");
    }
    PrintUsage(table);
    OnParseFailed();
    return false;
}

bool CommandLineParser::ParseArguments(const CommandLineArgTable& table, ArgumentVector arguments) {
    const CommandLineArg* const catchAll = table.FindName(PString());
    const CommandLineArg* waiting = nullptr;  // the option whose value comes next
    const char* waitingAsTyped = "";
    bool good = true;

    // An empty argument past the end settles an option that still waits.
    for (size_t i = 0; i <= arguments.size(); i++) {
        const char* const typed = i < arguments.size() ? arguments[i] : "";
        const PString argument(typed);

        if (IsOption(argument) && !(waiting && IsValueOf(*waiting, argument))) {
            if (waiting) good &= BindValue(*waiting, PString());
            waiting = Resolve(table, argument);
            waitingAsTyped = typed;
            if (!waiting) {
                good = false;
            } else if (waiting->kind == CommandLineArgKind::Switch) {
                good &= BindValue(*waiting, PString());
                waiting = nullptr;
            }
        } else if (const CommandLineArg* taker = waiting ? waiting : catchAll; waiting || !argument.IsEmpty()) {
            if (!taker) {
                good = Fail("Argument '%s' unknown", typed);
            } else if (taker->kind == CommandLineArgKind::Value && argument.IsEmpty()) {
                good = Fail("Argument %s requires parameter", waitingAsTyped);
            } else {
                good &= BindValue(*taker, argument);
                waiting = nullptr;
            }
        }
    }
    return good;
}

const CommandLineArg* CommandLineParser::Resolve(const CommandLineArgTable& table, const PString& argument) {
    const bool isLong = argument.Text()[1] == argument.Text()[0];
    const PString name(argument.AsView().substr(isLong ? 2 : 1));
    const CommandLineArg* found = nullptr;
    if (!isLong && name.Length() == 1) found = table.FindLetter(*name.Text());
    if (!found) found = table.FindName(name);
    if (found) return found;

    if (*name.Text() == '?') {
        SetError(PString());  // asks for the usage listing and nothing more
    } else {
        Fail("Unrecognized argument %s", argument.Text());
    }
    return nullptr;
}

// Whether an argument that looks like an option is the value that an option waits for. Absolute paths begin like
// options.
bool CommandLineParser::IsValueOf(const CommandLineArg& waiting, const PString& argument) {
    if (waiting.kind == CommandLineArgKind::Value) return true;
    const char* const text = argument.Text();
    if (text[0] != '/' || text[1] == '/') return false;
    return std::strchr(text + 1, '/') || platform::FileExists(text);
}

bool CommandLineParser::Fail(const char* format, const char* argument) {
    constexpr uint32_t LongestMessage = 255;
    PString message;
    message.Format(format, argument);
    SetError(message.Mid(0, LongestMessage - 1));
    return false;
}

bool CommandLineParser::ParseCommandString(const char* command, bool skipFirst) {
    std::vector<char> buffer;
    std::vector<const char*> pieces;
    if (!SplitCommandString(command, buffer, pieces)) {
        SetError("Unmatched quote");
        return false;
    }
    return Parse(pieces, skipFirst);
}

bool CommandLineParser::IsOption(const PString& argument) {
    const char first = *argument.Text();
    return first == '-' || first == '/';
}

bool CommandLineParser::BindValue(const CommandLineArg& option, const PString& value) {
    const auto& [field, action] = option.taker;
    if (action) return action(value);
    if (option.kind != CommandLineArgKind::Switch) return std::visit(StoreText{value}, field);
    std::visit(StoreDefault{option.defaultValue}, field);
    return true;
}

void CommandLineParser::Print(const char* text) {
    if (text && *text) std::fputs(text, stdout);
}

void CommandLineParser::PrintUsage(const CommandLineArgTable& table) {
    constexpr uint32_t HelpIndent = 22;
    std::vector<const CommandLineArg*> sorted;
    for (const CommandLineArg& option : table.Arguments())
        sorted.push_back(&option);
    std::stable_sort(sorted.begin(), sorted.end(), [](const CommandLineArg* a, const CommandLineArg* b) {
        return platform::CompareNoCase(a->longName.Text(), b->longName.Text()) < 0;
    });
    for (const CommandLineArg* option : sorted) {
        PrintWrapped(UsageLine(*option).Text(), HelpIndent);
        Print("\n");
    }
}

void CommandLineParser::PrintWrapped(const char* text, uint32_t indent) {
    const int32_t wanted = GetConsoleWidth();
    const size_t width = wanted < 0 ? SIZE_MAX : static_cast<size_t>(wanted);
    const std::string newLine = "\n" + std::string(indent, ' ');
    size_t column = 0;
    while (*text) {
        const std::string word(text, std::strcspn(text, " \t\n"));
        if (!word.empty()) {
            if (column + word.size() >= width) {
                Print(newLine.c_str());
                column = indent;
            }
            Print(word.c_str());
            column += word.size();
            text += word.size();
            continue;
        }
        const char separator[] = {*text++, 0};
        if (*separator == '\n') {
            Print(newLine.c_str());
            column = indent;
        } else if (column + 1 < width) {
            Print(separator);
            column++;
        }
    }
}

bool SplitCommandString(const char* command, std::vector<char>& buffer, std::vector<const char*>& pieces) {
    if (!command) return false;
    buffer.assign(std::strlen(command) + 1, 0);
    char* out = buffer.data();
    bool inQuotes = false;
    bool inPiece = false;
    for (; *command; command++) {
        if (*command == '"') {
            inQuotes = !inQuotes;
        } else if (*command == ' ' && !inQuotes) {
            if (inPiece) *out++ = 0;
            inPiece = false;
        } else {
            if (!inPiece) pieces.push_back(out);
            inPiece = true;
            *out++ = *command;
        }
    }
    return !inQuotes;
}
