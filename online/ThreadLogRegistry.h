#pragma once

// Lets each thread have a log of its own. As the sink of a channel the registry passes every report on to the log of
// the thread that reports. All libraries of one process share the registry.

#include "online/LogSink.h"
#include "online/OEHashTable.h"
#include "online/SpinLock.h"

namespace online {

class ThreadLogRegistry : public LogSink {
public:
    // Null when there is no memory.
    static Ref<ThreadLogRegistry> Share();

    // The calling thread's log from now on; null for none. A thread without a log drops its reports.
    void SetThreadLog(const Ref<LogSink>& log);

    int Write(uint32_t severity, uint32_t channel, const char* text) override;
    void Flush() override;
    bool SetPath(const PSString& path) override;
    PSString GetPath() const override;

private:
    struct Entry : OEHashNode<Entry, uint32_t>, SharedHeapObject {
        Entry(uint32_t thread, const Ref<LogSink>& log) : OEHashNode(thread), log(log) {}
        const Ref<LogSink> log;
    };

    ThreadLogRegistry() = default;
    ~ThreadLogRegistry() override;
    Ref<LogSink> ThreadLog() const;

    mutable SpinLock lock;  // guards the table
    OEHashTable<Entry, uint32_t> logs;
};

}  // namespace online
