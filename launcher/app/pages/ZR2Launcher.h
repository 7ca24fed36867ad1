#pragma once

// The launcher of this game: its pages, names and addresses, what the log-in service tells it, and how the game starts.

#include "launcher/app/pages/Launcher.h"
#include "launcher/winlib/TWinApp.h"

namespace launcher {

class ZR2Launcher final : public Launcher,
                          private online::ISornClientAsyncResultSink,
                          private online::ISornClientEventSink {
public:
    LAgent& Agent() override { return agent; }
    ZR2LauncherStrings& Strings() override { return strings; }

    // Texts, dialogs and everything else that the window needs. Pictures come from Artwork.
    static void AddResources(platform::Resources& resources);

protected:
    bool InitPhases() override;
    bool StartGame() override;
    void ShowMessage(Severity severity, const std::u16string& text, TextId id) override;
    bool BindSornClient(const std::string& name) override { return agent.BindSornClient(name, *this, *this); }

private:
    using Result = online::Result;

    void DropOldPatchCache();
    void RegisterUrls();
    bool StoreTicket(const std::u16string& ticket) const;

    // What the log-in library tells. It all comes while the agent updates, and the sinks live as long as this.
    Result QueryInterface(const online::InterfaceId& id, void** out) override;
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    void OnConnectResult(Result result) override;
    void OnDisconnectResult() override {}
    void OnConnectionLost() override;
    void OnWorldListResult(Result result, online::IWorldEnumerator* list, int32_t context) override;
    void OnServerInfoResult(Result result, const char16_t* host, const char* ticket, const char16_t* subscriptionName,
                            int32_t request) override;
    void ReportLoginError(Result result);

    LAgent agent;
    ZR2LauncherStrings strings{App().Module(), agent};
    bool hasToldWrongAccount = false;
};

}  // namespace launcher
