/*
 * Keeps breakpoints and at most one step for a program, and decides where its contexts stop.
 * Places are indices of 32-bit words in the code, while debug information counts bytes, hence the
 * factors of 4. Mark hands the program every place where a stop is possible, and StopsAt then
 * decides by scope, depth and line. Whatever changes the breakpoints or the step has to call Mark
 * afterwards.
 */
#include "client/script/OrnBreakpoints.h"

#include <algorithm>
#include <cstring>

#include "client/script/OrnInstruction.h"
#include "client/script/OrnInterpreter.h"

namespace {

// "people.orn" is found as "sample/scripts/people.orn", too.
bool IsFileNamed(const PString& file, std::string_view name) {
    const std::string_view path = file.AsView();
    if (!path.ends_with(name)) return false;
    // The name has to begin behind a slash, so "people.orn" does not match "salespeople.orn".
    return path.size() == name.size() || path[path.size() - name.size() - 1] == '/';
}

// Of the script's functions: one that asks for a step itself does so from within a native one.
ptrdiff_t DepthOf(const OrnContext& context) {
    return context.frame - const_cast<OrnContext&>(context).Frames() - (context.ip ? 0 : 1);
}

}  // namespace

uint32_t OrnBreakpoints::Add(std::optional<uint32_t> place, const Scope& scope, bool once) {
    // Only the first word of an instruction is accepted; 0 tells the caller that nothing was
    // added.
    if (!place || !std::ranges::binary_search(Instructions(), *place)) return 0;
    breakpoints.push_back({++lastNumber, *place, scope, once});
    Mark();
    return lastNumber;
}

void OrnBreakpoints::Begin(const OrnContext& context, uint32_t howFar) {
    step = howFar;
    stepper = &context;
    stepDepth = DepthOf(context);
    stepLine = LineAt(static_cast<uint32_t>(PlaceOf(context) - program.Code().Words()));
    Mark();
}

// The ip is normally past the instruction being run, so one word back lies within it. At a stop
// the instruction has yet to run, and ip itself is the place. A null ip means a native function,
// and the frame below holds the caller's ip.
const uint32_t* OrnBreakpoints::PlaceOf(const OrnContext& context) const {
    if (!context.ip) return context.frame[-1].ip - 1;
    return stopped == &context && stoppedAt == context.ip ? context.ip : context.ip - 1;
}

uint32_t OrnBreakpoints::InstructionAt(uint32_t place) const {
    const std::vector<uint32_t> all = Instructions();
    const auto behind = std::ranges::upper_bound(all, place);
    // With instructions at 0, 2 and 3, place 1 belongs to the one at 0.
    return behind == all.begin() ? place : behind[-1];
}

void OrnBreakpoints::EndStep() {
    if (!std::exchange(step, 0)) return;
    Mark();
}

uint32_t OrnBreakpoints::Inside(uint32_t place) const {
    const OrnLibraryLoader& library = *program.Library();
    uint32_t word = 0;
    if (size_t{place} * 4 + sizeof(word) <= library.code.size())
        std::memcpy(&word, library.code.data() + size_t{place} * 4, sizeof(word));
    return OrnInstruction::Of(word).operation == OrnOperation::Enter ? place + 1 : place;
}

std::vector<uint32_t> OrnBreakpoints::Instructions() const {
    const std::vector<uint8_t>& bytes = program.Library()->code;
    std::vector<uint32_t> code(bytes.size() / 4), places;
    if (!code.empty()) std::memcpy(code.data(), bytes.data(), code.size() * 4);
    for (size_t at = 0; at < code.size();) {
        places.push_back(static_cast<uint32_t>(at));
        // At least one word forward, or a length of 0 would keep the loop here forever.
        at += std::max<size_t>(OrnInstruction::InstructionLength(std::span(code).subspan(at)), 1);
    }
    return places;
}

// Breakpoints, and whatever a step could end at.
void OrnBreakpoints::Mark() {
    std::vector<uint32_t> places;
    for (const Breakpoint& each : breakpoints)
        places.push_back(each.place);
    if (step) {
        const std::vector<uint32_t> all = Instructions();
        const auto add = [&](uint32_t place) {
            if (std::ranges::binary_search(all, place)) places.push_back(place);
        };
        if (step & ToOpcode) {
            // Replacing the list loses no breakpoint, since Add takes only places that are in it.
            places = all;
        } else if (step & ToFunction) {
            for (const uint32_t each : all) {
                if (Inside(each) != each) add(each + 1);
            }
        } else {
            // Without ToOpcode or ToFunction a step can end only where a line begins, behind the
            // Enter if there is one.
            for (const OrnDebugInfo::Line& each : program.DebugInfo().Lines())
                add(Inside(each.offset / 4));
        }
    }
    program.SetBreaks(places);
}

OrnBreakpoints::Line OrnBreakpoints::LineAt(uint32_t place) const {
    const auto& lines = program.DebugInfo().Lines();
    // Needs the lines sorted by offset. With lines at bytes 0, 12 and 20, place 4 is byte 16 and
    // belongs to the one at 12.
    const auto behind = std::ranges::upper_bound(lines, place * 4, {}, &OrnDebugInfo::Line::offset);
    return behind == lines.begin() ? Line() : Line{behind[-1].file, behind[-1].line};
}

std::optional<uint32_t> OrnBreakpoints::PlaceOfLine(std::string_view file, uint32_t line) const {
    const OrnDebugInfo::Line* best = nullptr;
    for (const OrnDebugInfo::Line& each : program.DebugInfo().Lines()) {
        // A line without code gives way to the next that has some: with code on 10 and 14, asking
        // for 12 finds 14. Of equal lines the first in the table wins.
        const bool isCloser = each.line >= line && (!best || each.line < best->line);
        if (isCloser && IsFileNamed(program.DebugInfo().FileNames()[each.file - 1], file)) best = &each;
    }
    if (!best) return {};
    return Inside(best->offset / 4);
}

std::optional<uint32_t> OrnBreakpoints::PlaceOfFunction(std::string_view name) const {
    for (const auto& [offset, symbol] : program.DebugInfo().Symbols()) {
        if (symbol.AsView() == name) return Inside(offset / 4);
    }
    return {};
}

bool OrnBreakpoints::StopsAt(OrnContext& context) {
    // The instruction that was stopped at is let through once when the context goes on. The
    // exchange forgets it, so a loop that comes back stops again.
    if (stopped == &context && std::exchange(stoppedAt, nullptr) == context.ip) return false;
    const auto place = static_cast<uint32_t>(context.ip - program.Code().Words());
    const bool isStepOver = EndsStep(context, place);
    // HitsBreakpoint is asked even where the step ends, so that a breakpoint for one time is used
    // up by this stop.
    if (!HitsBreakpoint(context, place) && !isStepOver) return false;
    stopped = &context;
    stoppedAt = context.ip;
    // A stop at a breakpoint also ends a step that was still under way.
    EndStep();
    return true;
}

// Where the instruction is marked no more, nobody asks about it now, and the next stop there would be missed.
void OrnBreakpoints::GoOn(const OrnContext& context) {
    if ((*context.ip & 0xFF) != static_cast<uint32_t>(OrnOperation::Break)) stopped = nullptr;
}

bool OrnBreakpoints::EndsStep(const OrnContext& context, uint32_t place) const {
    if (!step) return false;
    // Whose function has ended altogether, is out of it.
    const ptrdiff_t depth = &context == stepper ? DepthOf(context) : stepper ? stepDepth + 1 : -1;
    // Begun at depth 2, Over passes by depth 3 and OutOf passes by 2 as well. Another context
    // counts as one deeper than the stepper, so both pass it by; with no stepper the depth is -1,
    // which neither holds back.
    if ((step & Over) && depth > stepDepth) return false;
    if ((step & OutOf) && depth >= stepDepth) return false;
    // The same line counts as unchanged only at the same depth, so a recursive call ends a ToLine
    // step.
    return !(step & ToLine) || depth != stepDepth || LineAt(place) != stepLine;
}

bool OrnBreakpoints::HitsBreakpoint(const OrnContext& context, uint32_t place) {
    const auto found = std::ranges::find_if(breakpoints, [&](const Breakpoint& each) {
        const int32_t process = context.process ? context.process->index : -1;
        // A scope of -1 fits all. A context without a process has -1 too, and so meets only
        // breakpoints that name no process.
        return each.place == place && (each.scope.process == -1 || each.scope.process == process) &&
               (each.scope.context == -1 || static_cast<uint32_t>(each.scope.context) == context.id);
    });
    if (found == breakpoints.end()) return false;
    // Only the first fitting breakpoint is used up; another at the same place stays for the next
    // time.
    if (found->once) {
        breakpoints.erase(found);
        Mark();
    }
    return true;
}
