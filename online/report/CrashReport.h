#pragma once

// What is known of a failure at its moment: a line that says what, and a report of sections. The library's own sections
// are the stack of function calls and the versions; others list theirs by making them.

#include "online/PSString.h"

namespace online {

class DbgReportSection {
public:
    DbgReportSection();
    DbgReportSection(const DbgReportSection&) = delete;
    DbgReportSection& operator=(const DbgReportSection&) = delete;
    virtual ~DbgReportSection();

    virtual PSString GetTitle() const = 0;
    virtual PSString GetBody() const = 0;
    virtual bool IsIncluded() const { return true; }
};

class CrashReport {
public:
    // Of the calling thread.
    explicit CrashReport(const PSString& summaryLine);

    const PSString& GetSummary() const { return summary; }
    PSString GetReport() const;  // as the debug flags want it

    // The parts of the report
    const PSString& BeforeStack() const { return beforeStack; }
    const PSString& Stack() const { return stack; }
    const PSString& AfterStack() const { return afterStack; }

private:
    PSString summary;
    PSString beforeStack;
    PSString stack;
    PSString afterStack;
};

}  // namespace online
