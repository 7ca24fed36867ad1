#pragma once

// A text and what the user may answer to it.

#include <cstdint>
#include <vector>

#include "core/PString.h"

struct PlainReport {
    PString title{};
    PString text{};
    std::vector<PString> buttons{};
    // Offers to mail the report when there is something to mail.
    PString mailSubject{};
    PString mailBody{};
    uint32_t timeout = 0;  // milliseconds, after which the dialog goes away; 0: it stays
};

struct PlainReportAnswer {
    int32_t button = -1;  // which of the buttons; -1 when none was pressed
    bool hasTimedOut = false;
    bool isMailed = false;
};

PlainReportAnswer RunPlainReportDialog(const PlainReport& report);
