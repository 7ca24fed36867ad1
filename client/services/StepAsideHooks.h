#pragma once

// Whatever must get out of the way before a dialog about an error can be seen, such as a full-screen window, and comes
// back afterwards.

#include <cstdint>
#include <vector>

class StepAsideHook {
public:
    StepAsideHook();
    StepAsideHook(const StepAsideHook&) = delete;
    StepAsideHook& operator=(const StepAsideHook&) = delete;
    virtual ~StepAsideHook();

    // Around error boxes, and dialogs on a thread of their own. True when there is something to restore.
    virtual bool StepAside() { return false; }
    virtual void Restore(bool /*steppedAside*/) {}
    // Around dialogs on the thread that reports.
    virtual bool StepAsideInline() { return false; }
    virtual void RestoreInline(bool /*steppedAside*/) {}
};

// Makes every hook step aside for as long as the guard lives; only the outermost of nested guards does something.
class StepAsideGuard {
public:
    enum class Pair : uint8_t { Threaded, Inline };

    explicit StepAsideGuard(Pair which);
    StepAsideGuard(const StepAsideGuard&) = delete;
    StepAsideGuard& operator=(const StepAsideGuard&) = delete;
    ~StepAsideGuard();

private:
    const Pair pair;
};
