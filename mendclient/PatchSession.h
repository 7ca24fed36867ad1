#pragma once

// The long work of the patch client, on a thread of its own. The component owns one session at a time, polls it, and
// tells its result when it has ended; until then the session alone uses what it was given.

#include "mendclient/NotificationProxy.h"
#include "online/FilePath.h"
#include "online/OrvelleConfig.h"
#include "online/OrvelleLog.h"
#include "online/Thread.h"

namespace online {

struct PatchSettings {
    Ref<IMendClientEventSink> eventSink;
    Ref<IMendClientAsyncResultSink> resultSink;
    PSWideString serverText;  // where files come from
    FilePath game{u""}, forward{u""}, patch{u""}, backup{u""};
    int32_t bytesPerSecond = 0;
    uint32_t silencePatience = 30'000;  // milliseconds that a file server may say nothing
};

// The clients' section of the settings, which lie in the current folder.
inline OrvelleConfig MendConfig() {
    OrvelleConfig config;
    config.SetSource(u"mendclient", {}, u"./launcher.ini");
    return config;
}

template <class... Arguments>
void ReportMend(const char* format, const Arguments&... arguments) {
    OrvelleLog::Report({1, DefaultChannel}, format, arguments...);
}
// What an operation of the system was to do, with which file, and why it failed.
void ReportSystem(const char* tried, const PSWideString& file, Result result);

class PatchSession : public Thread {
public:
    void Abort();
    // Delivers what the session has told. False when it has ended, and everything is delivered.
    bool Poll();
    // Afterwards, on the owner's thread: hands over the result.
    virtual void Finish() = 0;

protected:
    explicit PatchSession(const PatchSettings& sessionSettings);

    virtual void Work() = 0;
    // After an abort. A failure becomes the result.
    virtual Result Undo() { return Ok; }

    // Asks again when the server is silent, three times more, after a pause. The settings tell it in units of so
    // many milliseconds.
    template <class Download>
    Result Retry(int32_t usualPause, double milliseconds, Download download);
    // Whether the next item is to follow. A file in use is no failure.
    bool GoesOn();

    const PatchSettings settings;
    const Ref<NotificationProxy> proxy;
    HttpClient http;
    Result result = patch_result::NothingDone;

private:
    uint32_t Run() final;
    void HeedAbort();
    void OnStopRequested() final { Abort(); }

    bool hasHeeded = false;  // an abort
};

template <class Download>
Result PatchSession::Retry(int32_t usualPause, double milliseconds, Download download) {
    constexpr int Attempts = 4;
    for (int attempt = 1;; attempt++) {
        proxy->isRetrying = attempt < Attempts;
        const Result got = download();
        proxy->isRetrying = false;
        if (got != HttpClient::TimedOut || attempt == Attempts || proxy->IsAborted()) return got;
        const int32_t pause = MendConfig().GetInt(u"FileServerTimeoutRetryDelaySeconds", usualPause);
        proxy->Sleep(static_cast<uint32_t>(std::max(pause, 0) * milliseconds));
    }
}

}  // namespace online
