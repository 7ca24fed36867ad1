/*
 * Turns a process's memory map, registers and stack into a readable list of calls. The constructor
 * reports the mapped files to a libdwfl session, which the other methods share. Unwind shows that
 * session a single thread, whose registers and memory come from the caller by way of the callbacks
 * in Walk, and collects the addresses. Describe then looks up the module, symbol and source line
 * of each address.
 */
#include "platform/Modules.h"

#include <algorithm>
#include <cstdlib>
#include <cxxabi.h>
#include <elfutils/libdwfl.h>
#include <memory>
#include <unistd.h>

#include "platform/Format.h"
#include "platform/StackTrace.h"

namespace platform {

namespace {

// Names come from the files themselves, never from a server.
int FindNoOtherFile(Dwfl_Module*, void**, const char*, Dwarf_Addr, const char*, const char*, GElf_Word, char**) {
    // -1 says that no separate file with debugging data was found.
    return -1;
}

const Dwfl_Callbacks SessionCallbacks{dwfl_linux_proc_find_elf, FindNoOtherFile, nullptr, nullptr};

// The demangler allocates with malloc, hence std::free. A name that is not a mangled C++ one gives
// another status and is kept as it is.
std::string ReadableName(const char* name) {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> readable(abi::__cxa_demangle(name, nullptr, nullptr, &status),
                                                          std::free);
    return status == 0 ? readable.get() : name;
}

std::string FileName(const std::string& path) {
    // Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole path stays.
    return path.substr(path.rfind('/') + 1);
}

// The one thread whose stack is walked.
struct Walk {
    const Modules::Registers& registers;
    const Modules::ReadWord& readWord;
    std::vector<uint64_t> addresses{};

    static pid_t NextThread(Dwfl*, void* walk, void** thread) {
        // The first call comes with null and gets the one thread; the next brings that thread
        // back, and 0 ends the list. The Walk itself stands for the thread, so SetRegisters
        // receives it as its argument.
        if (*thread) return 0;
        *thread = walk;
        return getpid();
    }
    static bool ReadMemory(Dwfl*, Dwarf_Addr address, Dwarf_Word* out, void* walk) {
        uint64_t word = 0;
        if (!static_cast<Walk*>(walk)->readWord(address, word)) return false;
        *out = word;
        return true;
    }
    static bool SetRegisters(Dwfl_Thread* thread, void* walk) {
        const Modules::Registers& registers = static_cast<Walk*>(walk)->registers;
        return dwfl_thread_state_registers(thread, 0, registers.size(), registers.data());
    }
    static int TakeFrame(Dwfl_Frame* frame, void* walk) {
        std::vector<uint64_t>& addresses = static_cast<Walk*>(walk)->addresses;
        Dwarf_Addr address = 0;
        if (!dwfl_frame_pc(frame, &address, nullptr) || address == 0) return DWARF_CB_ABORT;
        addresses.push_back(address);
        // The limit also ends the walk on a damaged stack that leads back to itself.
        return addresses.size() < MostStackFrames ? DWARF_CB_OK : DWARF_CB_ABORT;
    }
};

}  // namespace

Modules::Modules(FILE* map) : session(dwfl_begin(&SessionCallbacks)) {
    // Modules can be reported only between begin and end, and looked up only after end.
    dwfl_report_begin(session);
    dwfl_linux_proc_maps_report(session, map);
    dwfl_report_end(session, nullptr, nullptr);
}

Modules::~Modules() {
    dwfl_end(session);
}

std::vector<uint64_t> Modules::Unwind(Registers registers, const ReadWord& readWord) const {
    static constexpr Dwfl_Thread_Callbacks Callbacks{Walk::NextThread,   nullptr, Walk::ReadMemory,
                                                     Walk::SetRegisters, nullptr, nullptr};
    // The registers are a copy of the caller's, and Walk refers to this same copy. What is changed
    // through these two references therefore reaches libdwfl in SetRegisters.
    uint64_t& stackPointer = registers[7];
    uint64_t& instruction = registers[16];
    Walk walk{registers, readWord};
    // Somebody called where there is no function: the way back lies on top of the stack.
    if (!dwfl_addrmodule(session, instruction)) {
        walk.addresses.push_back(instruction);
        // Puts the return address in place of the bad one. If the stack cannot be read either, the
        // bad address is the whole result.
        if (!readWord(stackPointer, instruction)) return std::move(walk.addresses);
        // Dropping the return address leaves the registers as they would be just after a return,
        // so unwinding goes on in the caller.
        stackPointer += sizeof(uint64_t);
    }
    if (dwfl_attach_state(session, nullptr, getpid(), &Callbacks, &walk)) {
        // The id has to be the one that NextThread answers. Frames taken before a walk breaks off
        // stay in the list.
        dwfl_getthread_frames(session, getpid(), Walk::TakeFrame, &walk);
    }
    return std::move(walk.addresses);
}

std::string Modules::Describe(const std::vector<uint64_t>& stack, bool beginsWithFault) const {
    constexpr size_t Longest = 16 * 1024;
    std::string text;
    for (const uint64_t address : stack) {
        // Tested before each entry, so the last one is complete and may go past the limit.
        if (text.size() >= Longest) break;
        // What a call returns to may belong to the next function already.
        const bool isFault = beginsWithFault && text.empty();
        // With a return address of 0x401005, the lookup uses 0x401004, which lies within the call,
        // while the text still shows 0x401005.
        text += DescribeFrame(address, isFault ? address : address - 1);
    }
    return text;
}

std::string Modules::DescribeFrame(uint64_t address, uint64_t inside) const {
    std::string text = Format("0x%08I64X ", address);
    Dwfl_Module* const module = dwfl_addrmodule(session, inside);
    if (!module) return text + "<unknown module>\n";
    text += FileName(dwfl_module_info(module, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr)) + ": ";

    GElf_Off offset = 0;
    GElf_Sym symbol;
    const char* const name = dwfl_module_addrinfo(module, inside, &offset, &symbol, nullptr, nullptr, nullptr);
    // The offset belongs to `inside`, so the byte taken off before is added again: 4 + (0x401005 -
    // 0x401004) gives "+ 5 bytes" for a function at 0x401000.
    text += name ? Format("%s + %I64u bytes", ReadableName(name), offset + (address - inside)) : "<unknown symbol>";

    int line = 0;
    Dwfl_Line* const source = dwfl_module_getsrc(module, inside);
    const char* const file = source ? dwfl_lineinfo(source, nullptr, &line, nullptr, nullptr, nullptr) : nullptr;
    if (file) text += Format("\n\t\t%s, Line %d", file, line);
    return text + "\n";
}

}  // namespace platform
