/*
 * Keeps one report file for the whole program behind a mutex, so threads can write to it while
 * another changes its path.
 */
#include "client/services/ReportFile.h"

#include <mutex>

#include "platform/File.h"

namespace {

struct OpenReport {
    std::mutex mutex;
    PString path;
    platform::File file;
};

// Made at first use, so it is ready even for reports from static initializers.
OpenReport& Report() {
    static OpenReport report;
    return report;
}

}  // namespace

bool ReportFile::SetPath(const PString& path) {
    OpenReport& report = Report();
    const std::lock_guard lock(report.mutex);
    if (path == report.path) return true;
    report.path = path;
    report.file.Close();
    if (path.IsEmpty()) return true;
    constexpr platform::FileMode Anew{platform::Access::ReadWrite, platform::Sharing::Readers,
                                      platform::Creation::CreateAlways};
    if (report.file.Open(path.Text(), Anew)) return true;
    // Forgotten after a failure, so asking for the same path again tries to open it instead of
    // returning true at once.
    report.path.Clear();
    return false;
}

PString ReportFile::GetPath() {
    const std::lock_guard lock(Report().mutex);
    return Report().path;
}

void ReportFile::Write(const PString& text) {
    const std::lock_guard lock(Report().mutex);
    if (Report().file.IsOpen()) Report().file.Write(text.Text(), text.Length());
}
