/*
 * Registers a maker for each screen, asks for the first one, and from then on reacts to messages
 * and events. Each frame it repeats a farewell that is due, lets the base class do its part, and
 * then updates or drops the land according to the screen now shown. Errors that end the session
 * and a lost connection come together in LeaveServer, which keeps the reason in farewell for the
 * next frame. A download that brought something drops the land, and the next frame outside Play
 * makes it again.
 */
#include "client/gameui/GameScreenManager.h"

#include <algorithm>
#include <utility>

#include "client/data/DataDownload.h"
#include "client/data/FetchData.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/GamePanels.h"
#include "client/gameui/play/PlayScreen.h"
#include "client/gameui/shell/AvatarModificationScreen.h"
#include "client/gameui/shell/AvatarSelectionScreen.h"
#include "client/gameui/shell/CharacterSelectionScreen.h"
#include "client/gameui/shell/CreditsScreen.h"
#include "client/gameui/shell/DataPatchScreen.h"
#include "client/gameui/shell/DisconnectedScreen.h"
#include "client/gameui/shell/IntroScreen.h"
#include "client/gameui/shell/KeyboardScreen.h"
#include "client/gameui/shell/ShellNames.h"
#include "client/scene/WorldView.h"
#include "client/scene/world/SceneBase.h"
#include "client/services/IProgram.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"
#include "core/ids/Maps.h"

namespace {

// What the server of the characters says by number, and where the player reads it.
struct CharacterError {
    uint32_t code;
    const char* token;
    UIName screen;
};
constexpr CharacterError CharacterErrors[] = {
    {2, "ID_CHAR_ERROR_ACCOUNT_LOGON", screen_name::Disconnected},
    {3, "ID_CHAR_ERROR_SERVER_CRASH", screen_name::Disconnected},
    {4, "ID_CHAR_ERROR_LOGOFF", screen_name::Disconnected},
    {5, "ID_CHAR_ERROR_DELETE", screen_name::Characters},
    {6, "ID_CHAR_ERROR_ACCOUNT_IN_USE", screen_name::Disconnected},
    {7, "ID_CHAR_ERROR_ACCOUNT_INVALID", screen_name::Disconnected},
    {8, "ID_CHAR_ERROR_ACCOUNT_DOESNT_EXIST", screen_name::Disconnected},
    {9, "ID_CHAR_ERROR_ENTER_GAME_GENERIC", screen_name::Characters},
    {10, "ID_CHAR_ERROR_ENTER_GAME_STRESS_ACCOUNT", screen_name::Characters},
    {11, "ID_CHAR_ERROR_ENTER_GAME_CHARACTER_IN_WORLD", screen_name::Characters},
    {12, "ID_CHAR_ERROR_ENTER_GAME_PLAYER_ACCOUNT_MISSING", screen_name::Characters},
    {13, "ID_CHAR_ERROR_ENTER_GAME_CHARACTER_NOT_OWNED", screen_name::Characters},
    {14, "ID_CHAR_ERROR_ENTER_GAME_CHARACTER_IN_WORLD_SERVER", screen_name::Characters},
    {15, "ID_CHAR_ERROR_ENTER_GAME_OLD_CHARACTER", screen_name::Characters},
    {16, "ID_CHAR_ERROR_ENTER_GAME_CORRUPT_CHARACTER", screen_name::Characters},
    {17, "ID_CHAR_ERROR_ENTER_GAME_START_SERVER_DOWN", screen_name::Characters},
    {18, "ID_CHAR_ERROR_ENTER_GAME_COULDNT_PLACE_CHARACTER", screen_name::Characters},
    {19, "ID_CHAR_ERROR_LOGON_SERVER_FULL", screen_name::Disconnected},
    {20, "ID_CHAR_ERROR_CHARACTER_IS_BOOTED", screen_name::Disconnected},
    {21, "ID_CHAR_ERROR_ENTER_GAME_LOCKED", screen_name::Characters},
};

}  // namespace

GameScreenManager::GameScreenManager(WorldView& worldView, const UIStage& stage, IProgram& ofProgram,
                                     DataDownload& download)
    : UIScreenManager(worldView, stage), program(ofProgram) {
    using namespace screen_name;
    RegisterScreen(Keyboard, [this] { return std::make_unique<KeyboardScreen>(*this); });
    RegisterScreen(Credits, [this] { return std::make_unique<CreditsScreen>(*this); });
    RegisterScreen(Intro, [this] { return std::make_unique<IntroScreen>(*this); });
    RegisterScreen(Disconnected, [this] { return std::make_unique<DisconnectedScreen>(*this, program); });
    // The download is no member, so it is captured by reference and must live as long as this
    // maker can be called.
    RegisterScreen(DataPatch,
                   [this, &download] { return std::make_unique<DataPatchScreen>(*this, program, download); });
    RegisterScreen(Characters, [this] { return std::make_unique<CharacterSelectionScreen>(*this, program); });
    // This screen and the next get the same newcomers, which lives here and so outlasts the change
    // from one to the other.
    RegisterScreen(MakeCharacter, [this] { return std::make_unique<AvatarSelectionScreen>(*this, newcomers); });
    RegisterScreen(ShapeCharacter, [this] { return std::make_unique<AvatarModificationScreen>(*this, newcomers); });
    RegisterScreen(Play, [this] { return std::make_unique<PlayScreen>(*this, program, gamePanels); });
    RequestScreen(Intro);
    download.AddObserver(*this);

    UIManager::Get()->SetCursor({MapDataID(layout::Cursor, id_map::Layouts), 0, 0}, true);
    ListenToMessage(ui_notice::ActionReleased);
    // Listen does nothing while there is no GameEventRegistry, so that must be made before this
    // object, or the three events never arrive.
    GameEventRegistry::Listen(*this, game_event::CharacterError, game_event::ConnectionLost, game_event::PresenceLost);
}

void GameScreenManager::OnMessage(uint32_t message, uintptr_t data) {
    // Comes before the base class sees the frame, so that this is the latest request when it does.
    // The exchange empties farewell, so it is repeated once.
    if (message == ui_notice::Frame && !farewell.IsEmpty())
        RequestScreen(screen_name::Disconnected, std::exchange(farewell, {}));
    UIScreenManager::OnMessage(message, data);
    if (message == ui_notice::ActionReleased && data == action::SCREEN_CAPTURE) program.CaptureScreen();
    if (message != ui_notice::Frame) return;
    // Asked after the base class has had the frame, as the screen may have changed there.
    if (GetCurrentScreenId() == screen_name::Play) {
        land.reset();
    } else {
        // Made at the first frame outside Play, and anew after Play or a download has dropped it.
        if (!land) land.emplace(GetSceneView());
        land->Update(GetScreenContext().IsMusicOver());
    }
}

// A text that the server sends goes before the one for its code.
void GameScreenManager::OnCharacterError(uint32_t code, const StringInfo& text) {
    // Code 6 without a text gives ID_CHAR_ERROR_ACCOUNT_IN_USE and leads to LeaveServer; code 5
    // gives ID_CHAR_ERROR_DELETE and asks for Characters. A code outside the table, such as 1 or
    // 22, changes nothing, even when a text came with it.
    const auto known = std::ranges::find(CharacterErrors, code, &CharacterError::code);
    if (known == std::end(CharacterErrors)) return;
    const wpstring why = (text.IsValid() ? text : InterfaceText(known->token)).ToString();
    if (known->screen == screen_name::Disconnected) {
        LeaveServer(why);
    } else if (GetCurrentScreenId() != screen_name::Disconnected) {
        // Not from Disconnected, where it would take away the reason that the player is reading.
        RequestScreen(known->screen, why);
    }
}

// Somebody may ask for another screen before the next frame.
void GameScreenManager::LeaveServer(const wpstring& why) {
    farewell = why;
    RequestScreen(screen_name::Disconnected, why);
}

void GameScreenManager::OnConnectionLost() {
    // The first reason stays: when an error of the server has led to Disconnected, a loss of the
    // connection that follows does not write over it.
    if (GetCurrentScreenId() == screen_name::Disconnected || GetPendingScreenId() == screen_name::Disconnected) return;
    StringInfo text = InterfaceText("ID_NetErr_ConnectionLost");
    text.SetVariableLiteral(StringHash("reason"), program.GetConnectionText());
    LeaveServer(text.ToString());
}

// The view holds the region and its ground as they were.
void GameScreenManager::OnNotify(DownloadStep step, uint32_t) {
    hasNewData |= step == DownloadStep::FileReceived || step == DownloadStep::Remaining;
    // The order of the tests matters: the mark is cleared at Finished only, and there also when no
    // land exists.
    if (step != DownloadStep::Finished || !std::exchange(hasNewData, false) || !land) return;
    land.reset();
    if (GetSceneView().HasScene()) (void)GetSceneView().Scene().SetRegion(0);
}

void GameScreenManager::OnPresenceLost() {
    const bool isConnecting = GetCurrentScreenId() == screen_name::DataPatch;
    StringInfo text;
    text.Set(StringHash(isConnecting ? "ID_CHAR_ERROR_VASK_SERVER_DOWN" : "ID_CHAR_ERROR_VASK_SERVER_LOST"),
             string_table::Presence);
    // The player stays on his screen and reads it there; without a screen the text is dropped.
    if (UIScreen* const screen = GetCurrentScreen()) screen->SetArgument(text.ToString());
}
