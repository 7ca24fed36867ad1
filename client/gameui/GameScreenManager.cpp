#include "client/gameui/GameScreenManager.h"

GameScreenManager::GameScreenManager(WorldView& worldView) : UIScreenManager(worldView) {}
