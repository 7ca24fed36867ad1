/*
 * Turns the record that a failed process left on the standard input into a Crash. ReadCrash loads
 * it into one string, checks that it reaches as far as the memory map and that the Fault in it has
 * the size of this build, and then cuts it at the fixed offsets. Signal and cause become a
 * published code, the stack is unwound with the modules of the map, and the notes are split at
 * their zeros. Summary puts the finished result in words.
 */
#include "platform/Crash.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/CrashRecord.h"
#include "platform/Format.h"

namespace platform {

using namespace crash_record;

namespace {

struct FaultKind {
    int signal;
    int cause;  // 0: any other
    uint32_t code;
};
constexpr uint32_t AccessViolation = 0xC0000005, StackOverflow = 0xC00000FD;
// Searched from the top, and a cause of 0 fits whatever is left, so that entry must stand behind
// the others of its signal: SIGBUS with BUS_ADRALN gives 0x80000002, with another cause
// 0xC0000006.
constexpr FaultKind FaultKinds[] = {
    {SIGSEGV, 0, AccessViolation},    {SIGBUS, BUS_ADRALN, 0x80000002}, {SIGBUS, 0, 0xC0000006},
    {SIGFPE, FPE_INTDIV, 0xC0000094}, {SIGFPE, FPE_INTOVF, 0xC0000095}, {SIGFPE, FPE_FLTDIV, 0xC000008E},
    {SIGFPE, FPE_FLTOVF, 0xC0000091}, {SIGFPE, FPE_FLTUND, 0xC0000093}, {SIGFPE, FPE_FLTRES, 0xC000008F},
    {SIGFPE, FPE_FLTSUB, 0xC000008C}, {SIGFPE, 0, 0xC0000090},          {SIGILL, ILL_PRVOPC, 0xC0000096},
    {SIGILL, 0, 0xC000001D},          {SIGABRT, 0, 0x40000015},
};

constexpr struct {
    uint32_t code;
    const char* name;
} FaultNames[] = {
    {0x40000015, "FATAL_APP_EXIT"},        {0x80000001, "GUARD_PAGE"},
    {0x80000002, "DATATYPE_MISALIGNMENT"}, {0x80000003, "BREAKPOINT"},
    {0x80000004, "SINGLE_STEP"},           {AccessViolation, "ACCESS_VIOLATION"},
    {0xC0000006, "IN_PAGE_ERROR"},         {0xC0000008, "INVALID_HANDLE"},
    {0xC000001D, "ILLEGAL_INSTRUCTION"},   {0xC0000025, "NONCONTINUABLE_EXCEPTION"},
    {0xC0000026, "INVALID_DISPOSITION"},   {0xC000008C, "ARRAY_BOUNDS_EXCEEDED"},
    {0xC000008D, "FLT_DENORMAL_OPERAND"},  {0xC000008E, "FLT_DIVIDE_BY_ZERO"},
    {0xC000008F, "FLT_INEXACT_RESULT"},    {0xC0000090, "FLT_INVALID_OPERATION"},
    {0xC0000091, "FLT_OVERFLOW"},          {0xC0000092, "FLT_STACK_CHECK"},
    {0xC0000093, "FLT_UNDERFLOW"},         {0xC0000094, "INT_DIVIDE_BY_ZERO"},
    {0xC0000095, "INT_OVERFLOW"},          {0xC0000096, "PRIV_INSTRUCTION"},
    {StackOverflow, "STACK_OVERFLOW"},
};

std::string ReadRecord() {
    constexpr uint64_t Largest = 64 * 1024 * 1024;
    struct stat about;
    // A pipe or a terminal has no size to go by and gives an empty record, which ReadCrash
    // refuses.
    if (fstat(STDIN_FILENO, &about) != 0 || !S_ISREG(about.st_mode)) return {};
    std::string record(std::min<uint64_t>(static_cast<uint64_t>(about.st_size), Largest), '\0');
    const ssize_t size = pread(STDIN_FILENO, record.data(), record.size(), 0);
    record.resize(static_cast<size_t>(std::max<ssize_t>(size, 0)));
    return record;
}

std::map<std::string, std::string> ReadNotes(std::string_view area) {
    std::map<std::string, std::string> notes;
    // Cuts one text off the front. The minimum keeps remove_prefix in range when the last text
    // lacks its zero; an area that is used up gives empty texts, and so ends the loop.
    const auto take = [&area] {
        const std::string_view text = area.substr(0, area.find('\0'));
        area.remove_prefix(std::min(text.size() + 1, area.size()));
        return std::string(text);
    };
    for (std::string name; !(name = take()).empty();)
        notes[name] = take();
    return notes;
}

// With the stack pointer at 0x7010 and the first readable page at 0x7000, targets from 0x6010 to
// 0x6FFF count as an overflow. What matches no entry of the table gives 0.
uint32_t CodeOf(const Fault& fault) {
    // A call or a function's first access to its locals met the end of the stack.
    if (fault.signal == SIGSEGV && fault.target >= fault.StackPointer() - Page && fault.target < fault.stackStart) {
        return StackOverflow;
    }
    const auto fits = [&](const FaultKind& kind) {
        return kind.signal == fault.signal && (kind.cause == 0 || kind.cause == fault.cause);
    };
    const auto* const kind = std::find_if(std::begin(FaultKinds), std::end(FaultKinds), fits);
    return kind != std::end(FaultKinds) ? kind->code : 0;
}

std::string StackOf(const Fault& fault, std::string_view stack, std::string map) {
    FILE* const file = fmemopen(map.data(), map.size(), "r");
    if (!file) return "(The record has no memory map.)\n";
    const Modules modules(file);
    fclose(file);
    // An address below stackStart wraps round to a huge offset, so the first test refuses it as
    // well. The second keeps a word from running over the end: of 4096 bytes, 4088 is the last
    // offset that passes.
    const auto readWord = [&](uint64_t address, uint64_t& word) {
        const uint64_t offset = address - fault.stackStart;
        if (offset >= stack.size() || stack.size() - offset < sizeof(word)) return false;
        std::memcpy(&word, stack.data() + offset, sizeof(word));
        return true;
    };
    return modules.Describe(modules.Unwind(fault.registers, readWord), true);
}

}  // namespace

bool ReadCrash(Crash& out) {
    const std::string record = ReadRecord();
    Fault fault;
    if (record.size() < MapAt) return false;
    std::memcpy(&fault, record.data() + FaultAt, sizeof(fault));
    if (fault.size != sizeof(fault)) return false;
    const std::string_view all = record;
    // The check against MapAt keeps these cuts in range, as substr throws when its start lies
    // behind the end.
    out = {.code = CodeOf(fault),
           .processId = fault.processId,
           .threadId = fault.threadId,
           .instruction = fault.Instruction(),
           .target = fault.target,
           .isWrite = fault.isWrite != 0,
           .stack = StackOf(fault, all.substr(StackAt, MostStack), record.substr(MapAt)),
           .notes = ReadNotes(all.substr(0, FaultAt))};
    return true;
}

std::string Crash::Note(const std::string& name) const {
    const auto note = notes.find(name);
    return note != notes.end() ? note->second : std::string();
}

std::string Crash::Summary() const {
    // A code without a name, such as the 0 of CodeOf, leaves the place before the number empty.
    const std::string summary = Format("Program fault: %s (0x%08x)", FaultName(code), code);
    if (code != AccessViolation) return summary;
    return summary + Format(" trying to %s 0x%08I64X", isWrite ? "write to" : "read from", target);
}

std::string FaultName(uint32_t code) {
    const auto isNamed = [code](const auto& entry) { return entry.code == code; };
    const auto* const entry = std::find_if(std::begin(FaultNames), std::end(FaultNames), isNamed);
    return entry != std::end(FaultNames) ? entry->name : "";
}

}  // namespace platform
