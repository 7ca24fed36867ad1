/*
 * Turns the calls that a session's thread makes on its sink into closures in a ring queue, which
 * Deliver later runs against the host's sink on the host's thread. The closures hold copies of the
 * texts, as the pointers passed in need not live until then. Byte counts go from the HTTP client
 * through the two-argument OnProgress to the four-argument one, which queues them. An empty
 * closure ends the stream, and an abort goes the other way, as a flag and an event.
 */
#include "mendclient/NotificationProxy.h"

#include "platform/Clock.h"

namespace online {

uint32_t NotificationProxy::AddRef() {
    owners.Add();
    return static_cast<uint32_t>(owners.Owners());
}

uint32_t NotificationProxy::Release() {
    const int32_t left = owners.Release();
    if (left == 0) delete this;
    return static_cast<uint32_t>(left);
}

Result NotificationProxy::QueryInterface(const InterfaceId& id, void** out) {
    if (!out) return NullPointer;
    if (id != HttpClientSink::Id && id != IObject::Id) return NoInterface;
    AddRef();
    *out = static_cast<HttpClientSink*>(this);
    return Ok;
}

// True means that the queue ran dry, false that the end marker came out. Without a sink only the
// marker is ever queued, so the sink is not touched then.
bool NotificationProxy::Deliver() {
    for (Notice notice; queue.Pop(notice);) {
        if (!notice) return false;
        notice(*sink);
    }
    return true;
}

void NotificationProxy::Abort() {
    // The flag comes first, so that a thread which the event wakes from Sleep already finds
    // IsAborted true.
    isAborted = true;
    stopWish.Set();
}

// Without memory a notice may be lost, but not this one.
void NotificationProxy::PushEndMarker() {
    // Goes to the queue directly, as Push drops everything when there is no sink, and Deliver
    // could then never return false.
    while (!queue.Push({}))
        platform::Sleep(1);
}

void NotificationProxy::BeginItem(const PSWideString& newItem, int32_t newNumber) {
    item = newItem;
    number = newNumber;
    // Must come before BeginDownload, which sets currentBytes to zero. A repeated download calls
    // BeginDownload alone, so the bytes of the failed try leave the total.
    finishedBytes += currentBytes;
    BeginDownload({}, {});
}

void NotificationProxy::BeginDownload(const PSWideString& newUrl, const PSWideString& newPath) {
    url = newUrl;
    path = newPath;
    currentBytes = 0;
}

// Widens the client's 32-bit count by adding the difference to its last value. With currentBytes
// at 0xFFFFFFF0 and received wrapped to 0x10, the difference is 0x20 and the sum 0x100000010.
bool NotificationProxy::OnProgress(int32_t totalSize, uint32_t received) {
    constexpr uint32_t LeastPause = 20;
    // The client counts in 32 bits, but no single piece is that large.
    currentBytes += received - static_cast<uint32_t>(currentBytes);
    const bool goesOn = !follow || follow(currentBytes);
    const uint32_t now = platform::Ticks();
    const bool isWhole = totalSize >= 0 && received == static_cast<uint32_t>(totalSize);
    // The host is told at most once in 20 ticks, except that a complete download is told at once.
    // The unsigned difference stays right when the tick counter wraps.
    if (isWhole || now - lastProgress >= LeastPause) {
        lastProgress = now;
        OnProgress(item.CString(), number, currentBytes, TotalBytes());
    }
    return goesOn && !isAborted;
}

void NotificationProxy::OnError(Result result) {
    OnPatchStatus(result, 1, item.CString(), url.CString(), path.CString());
}

// --- as the host will hear it ---

void NotificationProxy::OnConnectionLost() {
    Push([](auto& host) { host.OnConnectionLost(); });
}

void NotificationProxy::OnProgress(const char16_t* name, int32_t index, uint64_t itemBytes, uint64_t allBytes) {
    Push([=, text = PSWideString(name)](auto& host) { host.OnProgress(text.CString(), index, itemBytes, allBytes); });
}

void NotificationProxy::OnPatchStatus(Result result, int32_t status, const char16_t* name, const char16_t* source,
                                      const char16_t* target) {
    // The session's Retry clears isRetrying before its last attempt, so a silence that lasts is
    // still told once.
    if (isRetrying && result == HttpClient::TimedOut) return;
    Push([=, text = PSWideString(name), from = PSWideString(source), to = PSWideString(target)](auto& host) {
        host.OnPatchStatus(result, status, text.CString(), from.CString(), to.CString());
    });
}

void NotificationProxy::OnItemStarted(const char16_t* name, int32_t index, int64_t size) {
    Push([=, text = PSWideString(name)](auto& host) { host.OnItemStarted(text.CString(), index, size); });
}

void NotificationProxy::OnPatchDone(Result result, const char16_t* name, int32_t index, uint64_t bytes) {
    Push([=, text = PSWideString(name)](auto& host) { host.OnPatchDone(result, text.CString(), index, bytes); });
}

void NotificationProxy::OnFileDeferred(Result result, const char16_t* name, const char16_t* file) {
    Push([=, text = PSWideString(name), place = PSWideString(file)](auto& host) {
        host.OnFileDeferred(result, text.CString(), place.CString());
    });
}

void NotificationProxy::OnItemUpdate(Result result, const char16_t* what, int32_t index, uint64_t bytes) {
    Push([=, text = PSWideString(what)](auto& host) { host.OnItemUpdate(result, text.CString(), index, bytes); });
}

}  // namespace online
