#include "online/ThreadLogRegistry.h"

#include <memory>

#include "online/CriticalSection.h"
#include "online/ProcessPointers.h"
#include "platform/Thread.h"

namespace online {

constexpr char RegistryName[] = "ThreadLogRegistry";

Ref<ThreadLogRegistry> ThreadLogRegistry::Share() {
    return ShareInProcess<ThreadLogRegistry>(RegistryName, [] { return new ThreadLogRegistry; });
}

ThreadLogRegistry::~ThreadLogRegistry() {
    SetProcessEnvPointer(RegistryName, nullptr);
    logs.Clear([](Entry* entry) { delete entry; });
}

void ThreadLogRegistry::SetThreadLog(const Ref<LogSink>& log) {
    const uint32_t thread = platform::CurrentThreadId();
    std::unique_ptr<Entry> added(log ? new Entry(thread, log) : nullptr);
    std::unique_ptr<Entry> old;
    const Guard guard(lock);
    old.reset(logs.Remove(thread));
    if (added && logs.Insert(added.get())) static_cast<void>(added.release());
}

Ref<LogSink> ThreadLogRegistry::ThreadLog() const {
    const Guard guard(lock);
    const Entry* entry = logs.Find(platform::CurrentThreadId());
    return entry ? entry->log : Ref<LogSink>();
}

int ThreadLogRegistry::Write(uint32_t severity, uint32_t channel, const char* text) {
    const Ref<LogSink> log = ThreadLog();
    return log ? log->Write(severity, channel, text) : 0;
}

void ThreadLogRegistry::Flush() {
    if (const Ref<LogSink> log = ThreadLog()) log->Flush();
}

bool ThreadLogRegistry::SetPath(const PSString& path) {
    const Ref<LogSink> log = ThreadLog();
    return log && log->SetPath(path);
}

PSString ThreadLogRegistry::GetPath() const {
    const Ref<LogSink> log = ThreadLog();
    return log ? log->GetPath() : PSString();
}

}  // namespace online
