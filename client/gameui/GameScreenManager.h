#pragma once

// The game's screens.

#include "client/ui/UIScreenManager.h"

class GameScreenManager final : public UIScreenManager {
public:
    GameScreenManager(WorldView& worldView, const UIStage& stage);
};
