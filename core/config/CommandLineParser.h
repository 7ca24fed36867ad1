#pragma once

// The base of the application object: reads an argument vector by a table of options that the derived class registers
// anew for each parse, and prints that table when something is wrong.
//
//     --name value   -name value   /name value   -n value
//
// What becomes of an option's value stands in its own row: a field that takes it, as its type asks, or a function.

#include <concepts>
#include <cstdint>
#include <functional>
#include <span>
#include <variant>
#include <vector>

#include "core/DynArray.h"
#include "core/HashTable.h"
#include "core/PString.h"

enum class CommandLineArgKind : uint8_t {
    Switch = 1,         // no value: the field gets the registered default
    Value = 2,          // the next argument is the value, whatever it looks like
    OptionalValue = 3,  // so it is unless it is an option itself; then the value is empty
};

// Gets the empty text for a switch. False fails the whole command line.
using CommandLineAction = std::function<bool(const PString& value)>;

// What takes an option's value; without one, the option is known and does nothing.
struct CommandLineTaker {
    CommandLineTaker() = default;
    template <class T>
    CommandLineTaker(T* place) : field(place) {}
    template <std::invocable<const PString&> Function>
    CommandLineTaker(Function function) : action(std::move(function)) {}

    std::variant<std::monostate, bool*, int32_t*, uint16_t*, float*, double*, PString*> field;
    CommandLineAction action;
};

// The name's case counts. An option with neither name nor letter takes the arguments that belong to no other.
struct CommandLineArg {
    CommandLineArgKind kind = CommandLineArgKind::Switch;
    char letter = 0;  // of the short form, 0 for none
    PString longName = {};
    PString help = {};
    CommandLineTaker taker = {};
    int32_t defaultValue = 1;
    uint32_t extra = 0;  // for the class that registers the option
};

// The options of one parse, in the order of registration.
class CommandLineArgTable {
public:
    bool Add(CommandLineArg arg);
    const CommandLineArg* FindName(const PString& longName) const { return At(names.Find(longName)); }
    const CommandLineArg* FindLetter(char letter) const { return At(letters.Find(static_cast<uint32_t>(letter))); }
    const DynArray<CommandLineArg>& Arguments() const { return arguments; }

private:
    const CommandLineArg* At(const uint32_t* index) const { return index ? &arguments[*index] : nullptr; }

    DynArray<CommandLineArg> arguments;
    HashTable<PString, uint32_t> names{32};
    HashTable<uint32_t, uint32_t> letters{32};
};

class CommandLineParser {
public:
    using ArgumentVector = std::span<const char* const>;

    virtual ~CommandLineParser() = default;

    // Every argument is examined and every known option bound, whatever fails before it. On failure the last error and
    // the usage listing are printed.
    [[nodiscard]] virtual bool Parse(ArgumentVector arguments, bool skipFirst);
    [[nodiscard]] virtual bool ParseCommandString(const char* command, bool skipFirst);

    // False, and the table is unchanged, when the letter or the name is taken.
    static bool AddArgument(CommandLineArgTable& table, CommandLineArg arg) { return table.Add(std::move(arg)); }
    // A table of them, whose letters and names are free.
    static void AddArguments(CommandLineArgTable& table, std::span<const CommandLineArg> args);
    const PString& ErrorMessage() const { return errorMessage; }

protected:
    virtual void PrintUsage(const CommandLineArgTable& table);
    virtual void SetError(const PString& message) { errorMessage = message; }
    virtual void Print(const char* text);
    // Breaks lines between words, and begins each but the first with `indent` blanks.
    virtual void PrintWrapped(const char* text, uint32_t indent);
    virtual void OnParseFailed() {}
    virtual int32_t GetConsoleWidth() { return 80; }  // below 0: lines have no end
    virtual void RegisterOptions(CommandLineArgTable& table) = 0;
    virtual bool BindValue(const CommandLineArg& option, const PString& value);
    virtual bool CheckOptions() { return true; }
    virtual bool IsOption(const PString& argument);

private:
    bool ParseArguments(const CommandLineArgTable& table, ArgumentVector arguments);
    const CommandLineArg* Resolve(const CommandLineArgTable& table, const PString& argument);
    bool IsValueOf(const CommandLineArg& waiting, const PString& argument);
    bool Fail(const char* format, const char* argument);

    PString errorMessage;
};

// Cuts a command at blanks; double quotes keep blanks together and are dropped. The pieces lie in `buffer`. False when
// there is no command or a quote is left open; the pieces are there all the same.
[[nodiscard]] bool SplitCommandString(const char* command, std::vector<char>& buffer, std::vector<const char*>& pieces);
