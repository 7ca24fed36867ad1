#pragma once

// Where missing or bad data are reported. Each thread has its own reporter; a thread without one reports to nobody.
//
// The client's reporter asks the user what to do about each new text and remembers what is to be ignored. After
// Continue or Ignore All it only writes to its log.

#include <cstdint>
#include <cstdio>
#include <functional>
#include <map>
#include <memory>

#include "core/PString.h"
#include "platform/File.h"

enum class ReportMode : uint8_t { Print = 1, Silent = 2, Log = 3, Dialog = 4 };

// What the user, or a log in his place, answered. Above None: the report was taken.
enum class ReportAnswer : uint8_t { None = 0, Continue = 1, Ignore = 2, IgnoreAll = 3, Debug = 4, Quit = 5 };

class DataErrorReporter {
public:
    // Shows a text and its buttons, the last of them only where quitting is allowed.
    using Dialog = std::function<ReportAnswer(const PString& text, bool quitAllowed)>;

    explicit DataErrorReporter(ReportMode startMode, const PString& logFile = {}, bool mayQuit = false);
    virtual ~DataErrorReporter() = default;

    ReportMode Mode() const { return mode; }
    // An empty name closes the log. The client's own report file is shared; so is one that does not open.
    bool SetLogFile(const PString& name);

    virtual ReportAnswer Report(const PString& text);
    ReportAnswer ReportDataError(const PString& message, const PString& file);
    ReportAnswer ReportDataError(const PString& message, uint32_t dataId);
    // `what` failed to load for the data object `from`; `source` says who asked.
    ReportAnswer ReportMissingFile(const PString& source, uint32_t from, const PString& what);
    ReportAnswer ReportMissingData(const PString& source, uint32_t from, uint32_t missing);
    // The same by the key and the id map that should lead to the object.
    ReportAnswer ReportMissingData(const PString& source, uint32_t from, uint32_t key, const PString& keyName,
                                   uint32_t map, const PString& mapName);

    // One that prints, and has no log, prints this too.
    void Log(const PString& text);
    // Texts about the file are shown again.
    void ForgetFile(const PString& file);
    void ForgetAll() { ignored.clear(); }

    // The dialog belongs to a higher floor; until it is set, texts go to the log alone.
    static void SetDialog(Dialog dialog);

private:
    ReportAnswer ReportOnce(const PString& text, const PString& file);
    ReportAnswer Ask(const PString& text);

    ReportMode mode;
    bool quitAllowed;
    PString logName;
    platform::File log;
    std::map<PString, PString> ignored;  // text -> the file that it speaks of
};

// The calling thread's reporter; setting one deletes the earlier.
void SetThreadReporter(std::unique_ptr<DataErrorReporter> reporter);
DataErrorReporter* GetThreadReporter();

// Through the calling thread's reporter, if it has one.
ReportAnswer ReportViaThread(const PString& text);
template <class... Arguments>
ReportAnswer DataErrorPrintf(const char* format, const Arguments&... arguments) {
    PString text;
    text.Format(format, arguments...);
    return ReportViaThread(text);
}

// "'name' (did=0x%08X)", the name as far as it is known.
PString DataIDDescription(uint32_t dataId);
