#pragma once

// What must be done even when the program ends in the middle of things. An object joins the list when it is made and
// leaves it when it goes.
//
// In a crash this happens on the thread that failed, whatever that thread holds: no locks, no allocation.

namespace online {

class CrashCleaner {
public:
    CrashCleaner();
    CrashCleaner(const CrashCleaner&) = delete;
    CrashCleaner& operator=(const CrashCleaner&) = delete;
    virtual ~CrashCleaner();

    // Each once for the process, however often this is called; one that fails itself is not tried again.
    static void RunAll();
    static bool HaveRun();

protected:
    virtual void Clean() = 0;
};

}  // namespace online
