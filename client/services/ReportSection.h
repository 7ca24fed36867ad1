#pragma once

// A part of detailed reports that belongs to somebody else, who registers it by making it.

#include <cstdint>

#include "client/services/SelfListed.h"
#include "core/PString.h"

class ReportSection : public SelfListed<ReportSection> {
public:
    virtual ~ReportSection() = default;

    virtual PString Title() const = 0;
    // What there is to say about a thread that waits for the report.
    virtual PString Text(uint32_t threadId) const = 0;
    virtual bool IsEnabled() const { return true; }
};
