#include "client/gameui/GameScreenManager.h"

#include "client/data/FetchData.h"

namespace {

constexpr uint32_t Layouts = 0x40000003, DefaultCursor = 0x41000002;  // the map, and a key in it

}  // namespace

GameScreenManager::GameScreenManager(WorldView& worldView, const UIStage& stage) : UIScreenManager(worldView, stage) {
    UIManager::Get()->SetCursor({MapDataID(DefaultCursor, Layouts), 0, 0}, true);
}
