/*
 * Runs a session on its own thread and brings its end back to the owner. Run does the work, heeds
 * an abort and pushes the end marker; Poll delivers up to that marker and joins the thread.
 */
#include "mendclient/PatchSession.h"

namespace online {

void ReportSystem(const char* tried, const PSWideString& file, Result result) {
    ReportMend("%ls file: %ls error: 0x%08x", ToWide(std::string_view(tried)), file, result);
}

PatchSession::PatchSession(const PatchSettings& sessionSettings)
    : settings(sessionSettings), proxy(new NotificationProxy(sessionSettings.eventSink)) {
    http.SetSink(proxy);
    http.SetStopFlag(&proxy->AbortFlag());
    http.SetRateLimit(static_cast<uint32_t>(settings.bytesPerSecond));
    http.SetPatience(settings.silencePatience);
}

void PatchSession::Abort() {
    // Before Wake, so that the client finds the stop flag set when it wakes.
    proxy->Abort();
    http.Wake();
}

bool PatchSession::Poll() {
    if (proxy->Deliver() || !Join()) return true;
    // The thread has been joined, so result can be changed here without a lock.
    HeedAbort();
    return false;
}

// At the end of the work and, for a wish that came later still, before the result is told.
void PatchSession::HeedAbort() {
    // The exchange happens only after an abort, so Undo runs at most once, on whichever thread
    // comes first.
    if (!proxy->IsAborted() || std::exchange(hasHeeded, true)) return;
    const Result undone = Undo();
    result = Failed(undone) ? undone : Aborted;
}

uint32_t PatchSession::Run() {
    Work();
    HeedAbort();
    proxy->PushEndMarker();
    return 0;
}

bool PatchSession::GoesOn() {
    if (proxy->IsAborted()) result = Aborted;
    if (result == patch_result::NothingDone) result = Ok;
    return !Failed(result);
}

}  // namespace online
