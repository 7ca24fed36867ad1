#pragma once

// The game's screens. It leads the player to the right one when the connection or the server's characters fail him, and
// shows the land behind all that come before the game. Who has lost the server learns why, whatever else was to come.

#include <optional>

#include "client/data/DownloadObserver.h"
#include "client/events/GameEventListener.h"
#include "client/gameui/shell/FirstView.h"
#include "client/glue/calls/ScriptCharacterGen.h"
#include "client/ui/UIScreenManager.h"

class IProgram;

class GameScreenManager final : public UIScreenManager, private GameEventListener, private DownloadObserver {
public:
    GameScreenManager(WorldView& worldView, const UIStage& stage, IProgram& ofProgram, DataDownload& download);

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnCharacterError(uint32_t code, const StringInfo& text) override;
    void OnConnectionLost() override;
    void OnPresenceLost() override;
    void OnNotify(DownloadStep step, uint32_t value) override;
    void LeaveServer(const wpstring& why);

    IProgram& program;
    ScriptCharacterGen newcomers;
    std::optional<FirstView> land;
    bool hasNewData = false;  // since the land was made
    wpstring farewell;        // until the player reads it
};
