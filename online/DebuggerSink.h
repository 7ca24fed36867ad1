#pragma once

#include "online/LogSink.h"
#include "platform/Debugger.h"

namespace online {

// Writes for a debugger, when one watches the program.
class DebuggerSink : public LogSink {
public:
    int Write(uint32_t, uint32_t, const char* text) override {
        platform::WriteToDebugger(text);
        return 1;
    }
};

}  // namespace online
