#include "client/gameui/GameScreenManager.h"

#include "client/data/FetchData.h"
#include "core/ids/Layouts.h"
#include "core/ids/Maps.h"

GameScreenManager::GameScreenManager(WorldView& worldView, const UIStage& stage) : UIScreenManager(worldView, stage) {
    UIManager::Get()->SetCursor({MapDataID(layout::Cursor, id_map::Layouts), 0, 0}, true);
}
