/*
 * Forks one child per processor, though no more than there are numbers, and lets the children draw
 * numbers from a counter in shared memory until these run out, while the parent only waits.
 */
#include "platform/Copies.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <thread>
#include <vector>

#include "platform/Descriptor.h"

namespace platform {

void WorkInCopies(size_t count, const std::function<void(size_t)>& work) {
    using Next = std::atomic<size_t>;
    static_assert(Next::is_always_lock_free, "copies share it by their memory alone");
    void* const shared = mmap(nullptr, sizeof(Next), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) return;
    Next& next = *new (shared) Next(0);

    std::fflush(nullptr);  // or each copy would print what waits
    std::vector<pid_t> copies(std::min<size_t>(count, std::max(std::thread::hardware_concurrency(), 1u)));
    for (pid_t& copy : copies) {
        copy = fork();
        if (copy != 0) continue;
        const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
        dup2(nowhere, STDOUT_FILENO);
        dup2(nowhere, STDERR_FILENO);
        // Each draw raises the counter in one step, so no number is given out twice. With a count
        // of 3 and two copies it ends at 5, as each copy draws once in vain.
        for (size_t number; (number = next++) < count;)
            work(number);
        _exit(0);
    }
    for (const pid_t copy : copies) {
        if (copy > 0) Uninterrupted([copy] { return waitpid(copy, nullptr, 0); });
    }
    munmap(shared, sizeof(Next));
}

}  // namespace platform
