#pragma once

// The game's screens. It leads the player to the right one when the connection or the server's characters fail him, and shows
// the land behind all that come before the game.

#include <optional>

#include "client/events/GameEventListener.h"
#include "client/gameui/shell/FirstView.h"
#include "client/glue/calls/ScriptCharacterGen.h"
#include "client/ui/UIScreenManager.h"

class DataDownload;
class IProgram;

class GameScreenManager final : public UIScreenManager, private GameEventListener {
public:
    GameScreenManager(WorldView& worldView, const UIStage& stage, IProgram& ofProgram, DataDownload& download);

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnCharacterError(uint32_t code, const StringInfo& text) override;
    void OnConnectionLost() override;
    void OnPresenceLost() override;

    IProgram& program;
    std::optional<ScriptCharacterGen> newcomers;  // of the scripts that run as somebody is made
    std::optional<FirstView> land;
};
