#pragma once

// Calls a function at the end of threads, after their own thread_local objects are gone. The function may ask for
// another call, so that what is still used late in a thread's end is cleared up too. The main thread's end is the
// process's: no call then.

namespace platform {

class ThreadExitHook {
public:
    explicit ThreadExitHook(void (*function)());
    ThreadExitHook(const ThreadExitHook&) = delete;
    ThreadExitHook& operator=(const ThreadExitHook&) = delete;

    // Asks for one call at the end of the calling thread; false when the system cannot promise it.
    [[nodiscard]] bool Arm() const;

private:
    void (*const function)();
    unsigned key = 0;
    bool ready;
};

}  // namespace platform
