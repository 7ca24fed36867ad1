/*
 * Turns a list of arguments, or a whole command line that is first split into one, into calls of
 * BindValue with an option and its value. The derived class supplies the options through Options,
 * and the pointers used while parsing point into the one list that Parse asks for. An option that
 * takes a value stays pending until the next argument arrives. One flag carries faults through the
 * loop to its end, where the usage is shown.
 */
#include "launcher/app/agent/CommandLineParser.h"

#include <algorithm>
#include <utility>

#include "launcher/app/agent/ConsolePrinter.h"
#include "platform/Format.h"
#include "platform/Text.h"

namespace launcher {

namespace {

constexpr std::string_view SwitchCharacters = "-/";
constexpr size_t LongestShown = 255;

bool IsSwitch(std::string_view token) {
    return !token.empty() && SwitchCharacters.find(token.front()) != token.npos;
}

const CommandLineArg* FindName(const std::vector<CommandLineArg>& options, const std::string& name) {
    const auto found = std::ranges::find_if(options, [&name](const CommandLineArg& each) {
        return platform::CompareNoCase(each.name.c_str(), name.c_str()) == 0;
    });
    return found != options.end() ? &*found : nullptr;
}

// Begins a new line before a word that would pass the console's width.
std::string Wrap(const std::string& text, size_t indent) {
    constexpr size_t ConsoleWidth = 80;
    std::string wrapped;
    size_t column = indent;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find(' ', at), text.size());
        // A word stays while column + 1 + its length is below 80: at column 70, one of 8 letters
        // gives 79 and stays, one of 9 begins a new line. Counting starts at indent, so the caller
        // must have printed that much already. A word wider than the line is not cut.
        if (column > indent && column + 1 + end - at >= ConsoleWidth) {
            wrapped += "\n" + std::string(indent, ' ');
            column = indent;
        } else if (column > indent) {
            wrapped += ' ';
            ++column;
        }
        wrapped += text.substr(at, end - at);
        column += end - at;
        at = end + 1;
    }
    return wrapped;
}

}  // namespace

bool CommandLineParser::Split(std::string_view text, std::vector<std::string>& arguments) {
    bool isQuoted = false, isOpen = false;
    for (const char c : text) {
        if (c == '"') isQuoted = !isQuoted;
        const bool isGap = !isQuoted && platform::IsSpace(c);
        // A quote opens an argument just as a letter does, so "" gives an empty one.
        if (!isGap && !isOpen) arguments.emplace_back();
        isOpen = !isGap;
        if (isOpen && c != '"') arguments.back() += c;
    }
    return !isQuoted;
}

bool CommandLineParser::ParseText(std::string_view commandLine, bool skipFirst) {
    std::vector<std::string> arguments;
    if (Split(commandLine, arguments)) return Parse(arguments, skipFirst);
    error = "Unmatched quote";
    return false;
}

// Null, with the fault noted, when there is no such option.
const CommandLineArg* CommandLineParser::Recognize(const std::vector<CommandLineArg>& options, std::string_view token) {
    std::string name(token.substr(1));
    const bool isLong = !name.empty() && name.front() == token.front();
    if (isLong) name.erase(0, 1);
    // A single letter is matched with its case and before the names; after a doubled switch
    // character, as in --u, only names are tried.
    if (!isLong && name.size() == 1) {
        const auto found = std::ranges::find(options, name.front(), &CommandLineArg::letter);
        if (found != options.end()) return &*found;
    }
    const CommandLineArg* const found = FindName(options, name);
    // -? leaves the error empty but still returns null, so Parse prints the usage alone.
    if (!found) error = name == "?" ? "" : platform::Format("Unrecognized argument '%s'", name);
    return found;
}

bool CommandLineParser::Parse(const std::vector<std::string>& arguments, bool skipFirst) {
    using Rule = CommandLineArg::Rule;
    const std::vector<CommandLineArg> options = Options();
    const CommandLineArg* const positional = FindName(options, "");
    const CommandLineArg* pending = nullptr;  // waits for its value
    bool isRight = true;
    const auto take = [&](const CommandLineArg& option, const std::string& value) {
        // BindValue comes first, so that it is called even after an earlier fault.
        isRight = BindValue(option, value) && isRight;
    };
    // The empty one at the end settles an option that still waits.
    for (size_t i = skipFirst; i <= arguments.size(); ++i) {
        const std::string token = i < arguments.size() ? arguments[i] : std::string();
        // An Optional option gives way to a following switch and takes an empty value. A Required
        // one does not: -p -x binds -x as the value of p.
        if (pending && pending->rule == Rule::Optional && IsSwitch(token)) take(*std::exchange(pending, nullptr), {});
        if (!pending && IsSwitch(token)) {
            const CommandLineArg* const option = Recognize(options, token);
            isRight = option && isRight;
            if (option && option->rule == Rule::Switch) {
                take(*option, {});
            } else {
                pending = option;
            }
            continue;
        }
        if (!pending && token.empty()) continue;
        if (!pending) pending = positional;
        if (!pending) {
            error = platform::Format("Argument '%s' unknown", token.substr(0, LongestShown));
            isRight = false;
        } else if (pending->rule == Rule::Required && token.empty()) {
            // An empty token gets here only when an earlier argument set pending, so i is at least
            // 1.
            error = platform::Format("Argument %s requires parameter", arguments[i - 1]);
            isRight = false;
        } else {
            take(*pending, token);
        }
        pending = nullptr;
    }
    if (isRight) return true;
    if (!error.empty()) PrintOnConsole("\x1b[0;1m" + error + "\x1b[0m\n\n");
    ShowUsage();
    return false;
}

void CommandLineParser::ShowUsage() const {
    constexpr size_t HelpColumn = 22;
    std::vector<CommandLineArg> options = Options();
    std::ranges::sort(options, [](const CommandLineArg& a, const CommandLineArg& b) {
        return platform::CompareNoCase(a.name.c_str(), b.name.c_str()) < 0;
    });
    for (const CommandLineArg& each : options) {
        const std::string letter = each.letter ? std::string{SwitchCharacters[0], each.letter} : "  ";
        const std::string name = each.name.empty() ? "" : std::string(2, SwitchCharacters[0]) + each.name;
        // The 4 are the letter with its dash and the two characters after it; escape sequences
        // take no width. For --username used is 14, so 6 blanks and ": " bring the help to column
        // 22. A name too long for that gets no blanks.
        const size_t used = 4 + name.size();
        PrintOnConsole("\x1b[4m" + letter + "\x1b[0m" + (each.letter && !name.empty() ? ", " : "  ") + "\x1b[4m" +
                       name + "\x1b[0m" + std::string(HelpColumn - 2 - std::min(used, HelpColumn - 2), ' ') + ": " +
                       Wrap(each.help, HelpColumn) + "\n");
    }
}

}  // namespace launcher
