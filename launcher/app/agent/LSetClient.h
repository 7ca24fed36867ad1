#pragma once

// Drives the patch library: binds it, connects it to the patch server, and has it bring the game's files up to date and
// then its data files. Each pass is told as events: it began, went on, and everything ended or failed, the last once.

#include <string>
#include <vector>

#include "launcher/app/agent/LEvent.h"
#include "mendclient/IMendClient.h"
#include "platform/Process.h"

namespace launcher {

class LSetClient final : private online::IMendClientEventSink, private online::IMendClientAsyncResultSink {
public:
    class Listener {
    public:
        virtual void OnPatchEvent(const LEvent& event) = 0;

    protected:
        ~Listener() = default;
    };

    explicit LSetClient(Listener& listener) : listener(listener) {}
    ~LSetClient() { Unbind(); }

    bool BindMendClient(const std::string& name);
    void Unbind();
    void SetTicket(const std::u16string& text) { ticket = text; }
    void SetSubscriptionName(const std::u16string& text) { subscriptionName = text; }
    // "host:port"; a text without a colon changes nothing.
    void SetHostPort(const std::u16string& text);

    void Connect(const std::u16string& product, const std::u16string& language);
    void Update();
    void Abort();  // what was applied in this pass is undone
    bool IsBusy() const { return isBusy; }
    double GetPercent() const { return total > 0 ? 100 * static_cast<double>(done) / static_cast<double>(total) : 0; }
    uint64_t BytesDone() const { return done; }
    uint64_t BytesInAll() const { return total; }
    // Files in use wait for the end of the launcher, which is started again then.
    bool HasPendingFiles() { return client && client->HasPendingFiles(); }
    online::Result SelfPatch();
    // Other programs use some of these files, so a new start would change nothing.
    bool AreFilesInUse() const;

private:
    using Result = online::Result;

    bool ConfigureMendClient(const std::u16string& product);
    void Tell(uint32_t code, const LValue& value = {}) { listener.OnPatchEvent({pass, code, value}); }
    // The step that was begun goes on, or all ends.
    void GoOn(Result begun);
    void BeginPass(int64_t bytes);
    void CheckDataFiles();
    void Fail(Result why);  // while the rest of the pass still goes on
    void End(Result how);

    Result QueryInterface(const online::InterfaceId& id, void** out) override;
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }

    void OnConnectResult(Result result) override;
    void OnDisconnectResult() override { isDisconnected = true; }
    void OnBeginPatchSessionResult(Result result, const char16_t*, int32_t files, int64_t bytes) override;
    void OnContinuePatchSessionResult(Result result, int32_t applied, uint64_t bytes) override;
    void OnCheckDatFilesResult(Result result, const char16_t*, int32_t iterations, int64_t bytes) override;
    void OnPatchDatFilesResult(Result result, int32_t, uint64_t) override { End(result); }

    void OnConnectionLost() override {}
    void OnProgress(const char16_t* item, int32_t number, uint64_t itemBytes, uint64_t allBytes) override;
    void OnPatchStatus(Result result, int32_t, const char16_t*, const char16_t*, const char16_t*) override {
        Fail(result);
    }
    void OnItemStarted(const char16_t*, int32_t, int64_t) override {}
    void OnPatchDone(Result, const char16_t*, int32_t, uint64_t) override {}
    void OnFileDeferred(Result, const char16_t*, const char16_t* path) override { deferred.emplace_back(path); }
    void OnItemUpdate(Result, const char16_t*, int32_t, uint64_t) override {}

    Listener& listener;
    platform::Library library;
    online::IMendClient* client = nullptr;
    std::u16string subscriptionName, ticket, host;
    uint32_t port = 0;
    LEvent::Category pass = LEvent::Files;
    uint64_t total = 0, done = 0;
    std::vector<std::u16string> deferred;
    bool isConnected = false;
    bool isBusy = false;
    bool isOver = false;
    bool hasFailed = false;  // and this has been told
    bool isDisconnected = false;
};

}  // namespace launcher
