#pragma once

// What the event logs of one process have in common: the program's name and number. All libraries of the process share
// one helper.

#include <atomic>

#include "online/Counted.h"
#include "online/LogFile.h"
#include "online/PSString.h"

namespace online {

class EventLogHelper : public Counted {
public:
    static constexpr int32_t UsualLimit = 0x1400000;  // 20 MB

    // Null when there is no memory.
    static Ref<EventLogHelper> Share();

    // A log for the events of one kind.
    Ref<LogFile> CreateEventLog(const char* name, const PSString& description, int32_t sizeLimit) const;
    Ref<LogFile> CreateEventLog(const char* name) const {
        return CreateEventLog(name, PSString::Format("Log file for %s events", name), UsualLimit);
    }
    // That of a network thread. A process may have several of them: the second writes to "NetThread_2".
    Ref<LogFile> CreateNetworkLog();

private:
    EventLogHelper();
    ~EventLogHelper() override;

    PSString program;
    PSString instance;
    std::atomic<int> networkLogs = 0;  // so far
};

}  // namespace online
