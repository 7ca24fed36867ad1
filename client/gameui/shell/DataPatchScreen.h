#pragma once

// Connects to the game's server, tells how that goes and how the server brings the data up to date, and leads on to the
// characters; or straight into the game, when the command line named one.

#include "client/data/DownloadObserver.h"
#include "client/net/NetworkListener.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "client/ui/UIScreen.h"

class ClientNet;
class DataDownload;
class IProgram;

class DataPatchScreen final : public UIScreen, private NetworkListener, private DownloadObserver {
public:
    DataPatchScreen(UIScreenManager& screens, IProgram& ofProgram, DataDownload& download);
    ~DataPatchScreen() override;

    void SetArgument(const wpstring& text) override;
    void OnContextChanged() override;

private:
    void Tell(const StringInfo& step);
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnNetEvent(NetEvent event, uint32_t a, uint32_t b, const NetErrorRecord& why) override;
    void OnStatistics(const transport::NetStatistics& statistics) override;
    void OnNotify(DownloadStep step, uint32_t value) override;
    void OnConnectFailed(const NetErrorRecord& why);
    void ShowProgress();
    const CharacterEntry* FindNamedCharacter() const;

    IProgram& program;
    ClientNet* net = nullptr;  // that it listens to
    UILink<> field, stepText, progressText, rateText, meter, flow;
    bool isTotalKnown = false;
    uint64_t total = 0, done = 0;  // bytes
};
