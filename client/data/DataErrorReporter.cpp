/*
 * Formats reports into texts and sends them to the console, a log or the user, as the mode says.
 * Texts that name a file pass through ReportOnce, which drops what the user has chosen to ignore,
 * and then reach Report, which picks the way out. The mode can move from Dialog to Log after an
 * answer, and nothing here moves it back. Each thread keeps its own reporter, while one dialog
 * serves them all.
 */
#include "client/data/DataErrorReporter.h"

#include "client/data/DataNames.h"
#include "client/data/FetchData.h"
#include "client/services/ReportFile.h"
#include "core/TextHelpers.h"

namespace {

thread_local std::unique_ptr<DataErrorReporter> threadReporter;
DataErrorReporter::Dialog reportDialog;

}  // namespace

DataErrorReporter::DataErrorReporter(ReportMode startMode, const PString& logFile, bool mayQuit)
    : mode(startMode), quitAllowed(mayQuit) {
    SetLogFile(logFile);
}

bool DataErrorReporter::SetLogFile(const PString& name) {
    if (name == logName) return true;
    log.Close();
    logName = name;
    // For the shared report file nothing is opened here: log stays closed, and Log falls through
    // to ReportFile::Write. A failed Open ends the same way, since logName is already set.
    if (name.IsEmpty() || name == ReportFile::GetPath()) return true;
    return log.Open(name.Text(),
                    {platform::Access::ReadWrite, platform::Sharing::All, platform::Creation::CreateAlways});
}

void DataErrorReporter::Log(const PString& text) {
    PString line(text);
    if (line.IsEmpty() || line.AsView().back() != '\n') line.Append("\n");
    if (logName.IsEmpty()) {
        if (mode == ReportMode::Print) std::printf("%s", line.Text());
        return;
    }
    if (log.IsOpen()) {
        log.Write(line.Text(), line.Length());
    } else {
        ReportFile::Write(line);
    }
}

ReportAnswer DataErrorReporter::Report(const PString& text) {
    switch (mode) {
        case ReportMode::Print: std::printf("%s\n", text.Text()); break;
        case ReportMode::Silent: break;
        case ReportMode::Log: Log(text); break;
        case ReportMode::Dialog: return Ask(text);
    }
    return ReportAnswer::Continue;
}

ReportAnswer DataErrorReporter::Ask(const PString& text) {
    if (!reportDialog) {
        Log(text);
        return ReportAnswer::Continue;
    }
    const ReportAnswer answer = reportDialog(text, quitAllowed);
    if (answer == ReportAnswer::Continue || answer == ReportAnswer::IgnoreAll) {
        // From here on Report goes straight to Log, so the user is not asked again. Ignore, Debug
        // and Quit leave the mode alone and write nothing; the answer just goes back to the
        // caller.
        mode = ReportMode::Log;
        Log(text);
    }
    return answer;
}

ReportAnswer DataErrorReporter::ReportOnce(const PString& text, const PString& file) {
    // This holds for Dialog mode alone: once the mode is Log, a text that was ignored before is
    // logged each time it comes.
    if (mode == ReportMode::Dialog && ignored.contains(text)) return ReportAnswer::Continue;
    const ReportAnswer answer = Report(text);
    if (answer == ReportAnswer::Ignore) ignored.emplace(text, file);
    return answer;
}

ReportAnswer DataErrorReporter::ReportDataError(const PString& message, const PString& file) {
    PString text;
    text.Format("In File: %s - %s\n", file, message);
    return ReportOnce(text, file);
}

ReportAnswer DataErrorReporter::ReportDataError(const PString& message, uint32_t dataId) {
    // The whole description serves as the file, for 42 one that ends in (did=0x0000002A), so
    // ForgetFile must be given that same string to match.
    return ReportDataError(message, DataIDDescription(dataId));
}

ReportAnswer DataErrorReporter::ReportMissingFile(const PString& source, uint32_t from, const PString& what) {
    const PString file = DataIDDescription(from);
    PString text;
    text.Format("Error Loading: %s\n  From: %s\n  Source: %s\n\n", what, file, source);
    return ReportOnce(text, file);
}

ReportAnswer DataErrorReporter::ReportMissingData(const PString& source, uint32_t from, uint32_t missing) {
    return ReportMissingFile(source, from, DataIDDescription(missing));
}

ReportAnswer DataErrorReporter::ReportMissingData(const PString& source, uint32_t from, uint32_t key,
                                                  const PString& keyName, uint32_t map, const PString& mapName) {
    // 0 means that the map leads to no object. The text then speaks of the enum names and goes
    // directly to Report, past the ignored list.
    if (const uint32_t missing = MapDataID(key, map)) return ReportMissingData(source, from, missing);
    PString text;
    text.Format("Could not find data enum %s in group enum %s (%s)\n", keyName, mapName, source);
    return Report(text);
}

void DataErrorReporter::ForgetFile(const PString& file) {
    std::erase_if(ignored, [&file](const auto& entry) { return entry.second.EqualsCase(file, false); });
}

void DataErrorReporter::SetDialog(Dialog dialog) {
    reportDialog = std::move(dialog);
}

void SetThreadReporter(std::unique_ptr<DataErrorReporter> reporter) {
    threadReporter = std::move(reporter);
}

DataErrorReporter* GetThreadReporter() {
    return threadReporter.get();
}

ReportAnswer ReportViaThread(const PString& text) {
    return threadReporter ? threadReporter->Report(text) : ReportAnswer::None;
}

PString DataIDDescription(uint32_t dataId) {
    PString name = GetDataIDName(dataId);
    if (name.IsEmpty()) name = DataNames::Get() ? "<unknown file>" : "<unknowable file>";
    PString text;
    text.Format("'%s' (did=0x%08X)", name, dataId);
    return text;
}
