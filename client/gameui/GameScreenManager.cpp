#include "client/gameui/GameScreenManager.h"

#include "client/data/FetchData.h"
#include "client/scene/WorldView.h"
#include "core/ids/Layouts.h"
#include "core/ids/Maps.h"

GameScreenManager::GameScreenManager(WorldView& worldView, const UIStage& stage) : UIScreenManager(worldView, stage) {
    worldView.Enable();  // a view over the land stands behind the screens before the game
    UIManager::Get()->SetCursor({MapDataID(layout::Cursor, id_map::Layouts), 0, 0}, true);
}
