#pragma once

// The debugger's console. When a script breaks into it, a developer sees where that is, and may look around, step on,
// or set breakpoints, until he lets the script go on. `help` tells the commands.
//
// Scripts can have commands done, too (ScriptDebug.DebugBreak).

#include <optional>
#include <string_view>
#include <vector>

#include "client/script/OrnBreakpoints.h"
#include "client/script/OrnValue.h"

class OrnContext;
class OrnInterpreter;

class OrnDebugConsole {
public:
    enum class Outcome : uint8_t { None = 0, Resume = 1, Terminate = 2 };

    explicit OrnDebugConsole(OrnInterpreter& ofMachine) : machine(ofMachine) {}

    // Until a command ends it. False ends the program.
    [[nodiscard]] bool Run(OrnContext& running);
    Outcome Evaluate(std::string_view text, OrnContext& running);

    // The functions that called each other, the innermost first, each with its variables if they are wanted.
    PString FramesText(OrnContext& of, bool withVariables = true);

private:
    struct Token {
        enum Kind : uint8_t { Word, Number, Name };

        Kind kind = Word;
        PString text{};  // of a word, the one that stands for all of its spellings
        int32_t number = 0;
    };
    // What a command says besides its words, in their order.
    struct Values {
        std::vector<int32_t> numbers;
        PString name;
        OrnBreakpoints::Scope scope;
        uint32_t option = 0;  // which of the commands that are done alike
    };
    struct Command {
        // NUMBER and NAME are values; LOCATION is nothing, a number, a name, or both; SCOPE is nothing, "process
        // NUMBER" or "context NUMBER NUMBER".
        std::string_view form;
        Outcome (OrnDebugConsole::*run)(const Values& values);
        uint32_t option = 0;
    };
    static const Command commands[];

    std::vector<Token> Scan(std::string_view text);
    static bool Matches(std::string_view form, const Token* token, const Token* end, Values& values);

    Outcome Quit(const Values&) { return Outcome::Terminate; }
    Outcome Resume(const Values&) { return Outcome::Resume; }
    Outcome Help(const Values& values);
    Outcome Step(const Values& values);
    Outcome BreakNative(const Values& values);
    Outcome ListSource(const Values& values);
    Outcome ListFiles(const Values& values);
    Outcome SumFiles(const Values& values);
    Outcome ListFunctions(const Values& values);
    Outcome ListBreakpoints(const Values& values);
    Outcome AddBreakpoint(const Values& values);
    Outcome RemoveBreakpoints(const Values& values);
    Outcome ListStack(const Values& values);
    Outcome ListFrames(const Values& values);
    Outcome EvaluateValue(const Values& values);
    Outcome Trace(const Values& values);
    Outcome SetDebugging(const Values& values);

    template <class... Arguments>
    void Say(const char* format, const Arguments&... arguments);
    std::optional<uint32_t> PlaceOf(const Values& values) const;
    void ShowLines(const PString& file, uint32_t first, uint32_t last);
    bool CurrentLine(PString& file, uint32_t& line) const;

    struct Variable {
        const OrnSlot* slot = nullptr;  // null: there is none
        uint32_t slots = 1;
    };
    Variable FindVariable(std::string_view name);
    Variable FindField(OrnHandle object, std::string_view name);
    // What a caller's variable holds, where the slot refers to one; otherwise the slot itself.
    Variable Referred(OrnContext& of, const Variable& variable) const;
    PString ValueText(const Variable& variable);
    // Of the function that an instruction belongs to, with the names that its library has for them.
    std::vector<std::pair<PString, Variable>> VariablesOf(OrnContext& of, const uint32_t* ip, OrnSlot* fp) const;

    OrnInterpreter& machine;
    OrnContext* context = nullptr;
};
