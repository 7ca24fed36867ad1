#pragma once

// Where the debugger stops scripts: at breakpoints, and after steps. Code that somebody waits for is marked, and runs a
// little slower meanwhile; otherwise there is nothing to see of all this.

#include <cstdint>
#include <optional>
#include <vector>

#include "core/PString.h"

class OrnContext;
class OrnProgram;

class OrnBreakpoints {
public:
    // Of what it stops; -1 is any.
    struct Scope {
        int32_t process = -1;
        int32_t context = -1;
    };
    struct Breakpoint {
        uint32_t number = 0;  // from 1 on
        uint32_t place = 0;   // in the code, in words
        Scope scope{};
        bool once = false;
    };

    // What a step goes to, and past what.
    enum Step : uint32_t { ToOpcode = 1, ToLine = 2, ToFunction = 4, Over = 8, OutOf = 16 };

    explicit OrnBreakpoints(OrnProgram& code) : program(code) {}

    const std::vector<Breakpoint>& All() const { return breakpoints; }
    // 0 when there is no such place.
    uint32_t Add(std::optional<uint32_t> place, const Scope& scope, bool once);
    // How many go.
    template <class Which>
    size_t RemoveIf(Which which) {
        const size_t count = std::erase_if(breakpoints, which);
        Mark();
        return count;
    }
    void Begin(const OrnContext& context, uint32_t howFar);
    void EndStep();

    // Of the first instruction of a line, or of a function; nothing when there is none.
    std::optional<uint32_t> PlaceOfLine(std::string_view file, uint32_t line) const;
    std::optional<uint32_t> PlaceOfFunction(std::string_view name) const;

    // The instruction by which it is known where a context is: the next one, or the call that it comes from.
    const uint32_t* PlaceOf(const OrnContext& context) const;
    // Where the instruction begins that the place lies in, as calls have several words.
    uint32_t InstructionAt(uint32_t place) const;

    bool heedsScripts = true;  // that ask for the debugger themselves
    bool isHelpTold = false;

    // Asked by the machine in front of each marked instruction.
    bool StopsAt(OrnContext& context);
    // Told by it before a stopped context goes on.
    void GoOn(const OrnContext& context);
    // Told of each context that has come to its end: its place will be another script's.
    void Forget(const OrnContext& context) {
        if (stepper == &context) stepper = nullptr;
    }

private:
    struct Line {
        uint32_t file = 0, line = 0;
        bool operator==(const Line&) const = default;
    };
    // Of all instructions, in their order. Only there may the code be marked, whatever a library tells of lines.
    std::vector<uint32_t> Instructions() const;
    void Mark();
    bool EndsStep(const OrnContext& context, uint32_t place) const;
    bool HitsBreakpoint(const OrnContext& context, uint32_t place);
    Line LineAt(uint32_t place) const;
    // Behind the instruction with which a function begins: before it there are no variables.
    uint32_t Inside(uint32_t place) const;

    OrnProgram& program;
    std::vector<Breakpoint> breakpoints;
    uint32_t lastNumber = 0;

    uint32_t step = 0;
    const OrnContext* stepper = nullptr;  // null: it has ended. One that waits has not
    ptrdiff_t stepDepth = 0;
    Line stepLine;
    // Where it stopped last; it goes on from there.
    const OrnContext* stopped = nullptr;
    const uint32_t* stoppedAt = nullptr;
};
