#pragma once

// Where reports go.

#include <cstdint>

#include "online/Counted.h"
#include "online/PSString.h"

namespace online {

// Whether a log puts the time before each text.
enum class TimeStamps : bool { Off, On };

class LogSink : public Counted {
public:
    // 1 when the text was written, 0 when not. Texts end with a line end.
    virtual int Write(uint32_t severity, uint32_t channel, const char* text) = 0;
    virtual void Flush() {}
    // Sinks without a file refuse a path and have none.
    virtual bool SetPath(const PSString&) { return false; }
    virtual PSString GetPath() const { return {}; }
};

}  // namespace online
