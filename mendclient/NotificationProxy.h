#pragma once

// What a session tells its host. The session's thread speaks as to the host's own sink; the words wait in a queue until
// the host's thread delivers them, in their order. It also counts the bytes that come, and carries the wish to stop.

#include <atomic>
#include <functional>

#include "mendclient/IMendClient.h"
#include "online/Event.h"
#include "online/RingQueue.h"
#include "online/component/HttpClient.h"

namespace online {

class NotificationProxy final : public HttpClientSink, public IMendClientEventSink, public SharedHeapObject {
public:
    explicit NotificationProxy(Ref<IMendClientEventSink> hostsSink) : sink(std::move(hostsSink)) { stopWish.Create(); }

    // --- the host's thread ---
    // False when the session's last word was delivered.
    bool Deliver();
    void Abort();

    // --- the session's thread ---
    bool IsAborted() const { return isAborted; }
    const std::atomic<bool>& AbortFlag() const { return isAborted; }
    // Waits, but not beyond an abort.
    void Sleep(uint32_t milliseconds) { (void)stopWish.Wait(milliseconds); }
    void PushEndMarker();

    void BeginItem(const PSWideString& newItem, int32_t newNumber);
    // Told with failures of the download, which begins anew.
    void BeginDownload(const PSWideString& newUrl, const PSWideString& newPath);
    uint64_t CurrentBytes() const { return currentBytes; }
    uint64_t TotalBytes() const { return finishedBytes + currentBytes; }
    // Whoever wants to know, too, how many bytes have come. False ends the download.
    std::function<bool(uint64_t bytes)> follow;
    // While a server that fell silent will be asked again, nobody hears of it.
    bool isRetrying = false;

    Result QueryInterface(const InterfaceId& id, void** out) override;
    uint32_t AddRef() override;
    uint32_t Release() override;

    // From the HTTP client
    bool OnProgress(int32_t totalSize, uint32_t received) override;
    void OnError(Result result) override;

    // As the host will hear it
    void OnConnectionLost() override;
    void OnProgress(const char16_t* item, int32_t number, uint64_t itemBytes, uint64_t allBytes) override;
    void OnPatchStatus(Result result, int32_t status, const char16_t* item, const char16_t* source,
                       const char16_t* target) override;
    void OnItemStarted(const char16_t* item, int32_t number, int64_t size) override;
    void OnPatchDone(Result result, const char16_t* item, int32_t number, uint64_t bytes) override;
    void OnFileDeferred(Result result, const char16_t* item, const char16_t* path) override;
    void OnItemUpdate(Result result, const char16_t* text, int32_t number, uint64_t bytes) override;

private:
    using Notice = std::function<void(IMendClientEventSink& host)>;  // none: the last word
    void Push(Notice notice) {
        if (sink) queue.Push(std::move(notice));
    }

    platform::SharedCount owners{1};
    const Ref<IMendClientEventSink> sink;
    RingQueue<Notice> queue{10};
    std::atomic<bool> isAborted = false;
    Event stopWish;

    PSWideString item, url, path;
    int32_t number = 0;
    uint64_t currentBytes = 0, finishedBytes = 0;
    uint32_t lastProgress = 0;  // when the host was last told
};

}  // namespace online
