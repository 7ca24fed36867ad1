#include "platform/FileWindow.h"

#include <csetjmp>
#include <csignal>
#include <sys/mman.h>

#include "platform/Error.h"

namespace platform {

namespace {

thread_local sigjmp_buf* wayOut = nullptr;
struct sigaction formerAction;

// The system tells a byte that it cannot deliver by a signal in the thread that wanted it. Signals that are held back
// while this runs would stay so, since it does not return: the thread gets back those that it had.
void LeaveRead(int, siginfo_t*, void* context) {
    if (wayOut) {
        pthread_sigmask(SIG_SETMASK, &static_cast<ucontext_t*>(context)->uc_sigmask, nullptr);
        siglongjmp(*wayOut, 1);
    }
    sigaction(SIGBUS, &formerAction, nullptr);  // not ours: the access is repeated and meets whoever was there before
}

bool CatchLostPages() {
    struct sigaction action = {};
    action.sa_sigaction = LeaveRead;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    return sigaction(SIGBUS, &action, &formerAction) == 0;
}

}  // namespace

FileWindow& FileWindow::operator=(FileWindow&& other) noexcept {
    std::swap(view, other.view);
    other.Close();
    return *this;
}

bool FileWindow::Map(const File& file, size_t size, Writing writing) {
    static const bool caught = CatchLostPages();
    Close();
    if (!caught) return Fail(Error::GeneralFailure);
    const bool isPrivate = writing == Writing::Private;
    void* memory = mmap(nullptr, size, isPrivate ? PROT_READ | PROT_WRITE : PROT_READ,
                        isPrivate ? MAP_PRIVATE | MAP_NORESERVE : MAP_SHARED, file.Descriptor(), 0);
    if (memory == MAP_FAILED) return FailWithErrno();
    view = {static_cast<std::byte*>(memory), size};
    return true;
}

void FileWindow::Close() {
    if (!view.empty()) munmap(view.data(), view.size());
    view = {};
}

bool FileWindow::RunGuarded(void (*work)(void*), void* context) {
    sigjmp_buf here;
    sigjmp_buf* const outer = wayOut;
    // Keeping the signal mask here would cost a call into the system for every read.
    if (sigsetjmp(here, 0) != 0) {
        wayOut = outer;
        return Fail(Error::HandleEof);
    }
    wayOut = &here;
    work(context);
    wayOut = outer;
    return true;
}

}  // namespace platform
