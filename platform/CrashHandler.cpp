// The faulting thread's side. The handler calls the system directly: the C library's functions are watched by the
// sanitizers, which have their own ideas about who may read a stack.

#include <algorithm>
#include <atomic>
#include <csignal>
#include <fcntl.h>
#include <mutex>
#include <sched.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <ucontext.h>
#include <unistd.h>

#include "platform/Crash.h"
#include "platform/CrashRecord.h"
#include "platform/Error.h"
#include "platform/FaultStack.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"

namespace platform {

using namespace crash_record;

namespace {

// A signal's place here is also its place in Handling::earlier, where OnFault finds the action to
// restore.
constexpr int FaultSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

// Lives as long as the program.
struct Handling {
    int record;
    std::string reporter;
    struct sigaction earlier[std::size(FaultSignals)] = {};
    FaultStack stack{};  // of the first thread; others have theirs from WorkerThread
    // The reporter's process runs on this until execve. It shares our memory, so on the stack of
    // the waiting thread it would overwrite what that one still needs.
    alignas(16) char reporterStack[16 * 1024] = {};

    std::mutex mutex{};
    std::map<std::string, std::string> notes{};
};
Handling* handling = nullptr;

// The kernel answers an unreadable address with an error instead of a signal, so WriteStack can
// use this to probe for pages.
bool Write(uint64_t offset, const void* data, size_t size) {
    return syscall(SYS_pwrite64, handling->record, data, size, offset) > 0;
}

bool WriteStackPage(uint64_t offset, uint64_t address) {
    return Write(StackAt + offset, reinterpret_cast<const void*>(address), Page);
}

// Answers where the stack begins.
uint64_t WriteStack(uint64_t pointer) {
    // Rounds down to the page: 0x7ffd1234 becomes 0x7ffd1000. When the stack has overflowed, that
    // page may be unreadable, and the first loop climbs to one that is not. The second goes on
    // until a page fails, as behind the stack's upper end, or MostStack is reached.
    uint64_t start = pointer & ~(Page - 1);
    const uint64_t end = start + MostStack;
    while (start < end && !WriteStackPage(0, start))
        start += Page;
    for (uint64_t offset = Page; offset < MostStack && WriteStackPage(offset, start + offset);)
        offset += Page;
    return start;
}

void WriteFault(int signal, const siginfo_t& info, const ucontext_t& context) {
    // Fault reads the stack pointer at index 7 and the instruction at 16, so this order must keep
    // REG_RSP and REG_RIP there.
    constexpr int Order[] = {REG_RAX, REG_RDX, REG_RCX, REG_RBX, REG_RSI, REG_RDI, REG_RBP, REG_RSP, REG_R8,
                             REG_R9,  REG_R10, REG_R11, REG_R12, REG_R13, REG_R14, REG_R15, REG_RIP};
    constexpr greg_t WriteAccess = 0x2;
    const greg_t* const values = context.uc_mcontext.gregs;
    // The size keeps its default, which ReadCrash compares. The stack is written first, since
    // stackStart is known only then; should that step fault, the Fault stays unwritten and the
    // reporter refuses the record.
    Fault fault{.signal = signal,
                .cause = info.si_code,
                .processId = static_cast<uint32_t>(syscall(SYS_getpid)),
                .threadId = static_cast<uint32_t>(syscall(SYS_gettid)),
                .isWrite = (values[REG_ERR] & WriteAccess) != 0,
                .target = reinterpret_cast<uintptr_t>(info.si_addr),
                .stackStart = WriteStack(static_cast<uint64_t>(values[REG_RSP])),
                .registers = {}};
    for (size_t i = 0; i < std::size(Order); i++)
        fault.registers[i] = static_cast<uint64_t>(values[Order[i]]);
    Write(FaultAt, &fault, sizeof(fault));
}

void WriteMap() {
    const long map = syscall(SYS_openat, AT_FDCWD, "/proc/self/maps", O_RDONLY | O_CLOEXEC);
    char buffer[Page];
    uint64_t offset = MapAt;
    for (long size; (size = syscall(SYS_read, map, buffer, sizeof(buffer))) > 0; offset += static_cast<uint64_t>(size))
        Write(offset, buffer, static_cast<size_t>(size));
}

// In a process that still shares this one's memory, while this one waits.
int BecomeReporter(void*) {
    // The signal mask outlives execve: without this the reporter would start with the signals
    // blocked that are blocked in the failing thread.
    const uint64_t noSignals = 0;
    syscall(SYS_rt_sigprocmask, SIG_SETMASK, &noSignals, nullptr, sizeof(noSignals));
    // The record is close-on-exec, but a copy made by dup2 is not, so it reaches the reporter. The
    // child has a descriptor table of its own, and closing the rest leaves ours alone.
    syscall(SYS_dup2, handling->record, STDIN_FILENO);
    syscall(SYS_close_range, STDERR_FILENO + 1, ~0U, 0);
    char* const arguments[] = {handling->reporter.data(), nullptr};
    return static_cast<int>(syscall(SYS_execve, arguments[0], arguments, environ));
}

void StartReporter() {
    char* const stackEnd = std::end(handling->reporterStack);
    // The stack grows downwards, hence its end. CLONE_VFORK holds this thread until the child has
    // called execve or ended, so wait4 need not wait: 0 means that the reporter runs.
    const pid_t reporter = clone(BecomeReporter, stackEnd, CLONE_VM | CLONE_VFORK | SIGCHLD, nullptr);
    if (reporter > 0 && syscall(SYS_wait4, reporter, nullptr, WNOHANG, nullptr) == 0) return;
    constexpr std::string_view Message =
        "The program has failed, and so has the start of the program that reports it.\n";
    syscall(SYS_write, STDERR_FILENO, Message.data(), Message.size());
}

std::atomic<void (*)()> cleaner = nullptr;

// A cleaner may wait for a lock that nobody will give back.
void CleanUp() {
    constexpr uint64_t Patience = 10;  // seconds
    void (*const cleanUp)() = cleaner;
    if (!cleanUp) return;
    // An empty action is the default one, which for SIGALRM ends the process. So a cleaner that
    // hangs is cut off, whatever handler the program had set.
    struct sigaction end {};
    sigaction(SIGALRM, &end, nullptr);
    syscall(SYS_alarm, Patience);
    cleanUp();
    syscall(SYS_alarm, uint64_t{0});
}

void OnFault(int signal, siginfo_t* info, void* context) {
    // The thread that was first does the steps one by one. A fault in one of them comes back here, and goes on with the
    // next; only cleaning is begun again, as there may be more to clean.
    enum Step { Record, Map, Report, Clean, Leave };
    constexpr int MostCleanings = 32;
    static std::atomic<uint32_t> holder;
    static std::atomic<int> step = Record, cleanings = 0;
    const auto thread = static_cast<uint32_t>(syscall(SYS_gettid));
    uint32_t nobody = 0;
    // A failed exchange puts the holder's id into `nobody`. If that is our own, this is a fault
    // within the handling, and it goes on; another thread sleeps here, as the holder is never
    // reset.
    while (!holder.compare_exchange_strong(nobody, thread) && nobody != thread) {
        pause();
        nobody = 0;
    }
    if (step != Record) {
        constexpr std::string_view Message = "A crash was detected while handling the last crash!\n";
        syscall(SYS_write, STDERR_FILENO, Message.data(), Message.size());
    }
    while (step < Leave) {
        const int present = step;
        // The step moves on before its work, so a fault in WriteFault comes back with Map as the
        // next. Clean stays until CleanUp returns or the 32nd attempt begins.
        if (present != Clean || ++cleanings == MostCleanings) step = present + 1;
        if (present == Record) WriteFault(signal, *info, *static_cast<ucontext_t*>(context));
        if (present == Map) WriteMap();
        if (present == Report) StartReporter();
        if (present == Clean) {
            CleanUp();
            step = Leave;
        }
    }

    // The same signal again, for whoever handled it before us.
    const size_t index = static_cast<size_t>(std::find(FaultSignals, std::end(FaultSignals), signal) - FaultSignals);
    // The signal is queued with its first siginfo, so an earlier handler sees the original cause
    // and address, and the default action ends the program.
    sigaction(signal, &handling->earlier[index], nullptr);
    syscall(SYS_rt_tgsigqueueinfo, syscall(SYS_getpid), syscall(SYS_gettid), signal, info);
}

}  // namespace

bool HandleCrashes(const std::string& reporter) {
    // A second call keeps the first reporter, even if it names another.
    if (handling) return true;
    const int record = memfd_create("crash", MFD_CLOEXEC);
    if (record < 0) return FailWithErrno();
    // All that OnFault needs is allocated here, and must be in place before the first sigaction,
    // as the handler uses it unchecked.
    handling = new Handling{record, FolderPart(ProgramPath()) + reporter};

    struct sigaction action {};
    action.sa_sigaction = OnFault;
    // SA_ONSTACK lets a full stack be reported; SA_NODEFER lets a fault inside OnFault enter it
    // again.
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (size_t i = 0; i < std::size(FaultSignals); i++)
        sigaction(FaultSignals[i], &action, &handling->earlier[i]);
    return true;
}

void SetCrashCleaner(void (*cleanUp)()) {
    cleaner = cleanUp;
}

void SetCrashNote(const std::string& name, std::string_view text) {
    if (!handling) return;
    const std::lock_guard lock(handling->mutex);
    handling->notes[name] = text.substr(0, text.find('\0'));
    std::string area;
    for (const auto& [each, said] : handling->notes)
        if (!said.empty()) area.append(each).append(1, '\0').append(said).append(1, '\0');
    // Leaves room for two zeros: the first ends a text that was cut short, the second is the empty
    // name at which ReadNotes stops, so that remains of longer notes behind it do no harm.
    area.resize(std::min<uint64_t>(area.size(), FaultAt - 2));
    area.append(2, '\0');
    Write(0, area.data(), area.size());
}

}  // namespace platform
