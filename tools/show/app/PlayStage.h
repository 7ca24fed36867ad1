#pragma once

// The game as it is played, without a window and without a server: the play screen over the sample's land, with its
// scripts, and whoever works it says what the server tells and what the player does. Time passes as it is told to.
//
// For `show play`, and for the tests of panels (tests/client/gameui/play/PlayTest.h).

#include <memory>
#include <optional>

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/events/GameEventRegistry.h"
#include "client/gameui/GameScreenManager.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/net/NetErrorRecord.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "client/scene/body/SceneFigures.h"
#include "client/scene/world/WorldMakers.h"
#include "client/services/IProgram.h"
#include "core/document/PFileNode.h"
#include "core/ids/Languages.h"
#include "tools/show/sound/TurnedClock.h"

class PlayStage : private IProgram, private WorldMakers, private GameEventListener {
public:
    static constexpr const char* Player = "sample/messages/player.txt";  // who comes into the world

    PlayStage() = default;
    ~PlayStage();

    // The data lie where PROJECT_DAT says; `quality` is one of the graphics options' presets, or 0 for what they begin
    // with. False after telling what is missing.
    [[nodiscard]] bool Open(platform::Size size, uint32_t language = language::English, uint32_t quality = 0);
    // The server says who the player is, and he comes into the world and sees it.
    [[nodiscard]] bool Enter(const char* messages = Player);

    // --- the server ---
    // A file of messages, or a block of them, as MessageTape.h tells. False after telling what makes no sense.
    [[nodiscard]] bool Say(const char* file);
    [[nodiscard]] bool Say(const PFileNode& messages);

    // --- the player ---
    static void Press(uint32_t action);
    static void Release(uint32_t action);
    static void Point(platform::Point place);
    // Each ends with a frame.
    void Strike(uint32_t action);
    void Click(platform::Point place, uint32_t button);

    // --- time ---
    void Pass(double seconds);  // only its last frame is drawn
    void RunFrame(bool isDrawn = true);
    // Of the last frame.
    [[nodiscard]] static bool SavePicture(const std::string& path);

    GameScreenManager& Screens() { return *screens; }
    WorldView& World() { return *world; }
    bool HasQuit() const { return hasQuit; }

private:
    // --- the program ---
    void Quit() override { hasQuit = true; }
    void CaptureScreen() override {}
    void UseChosenResolution(bool) override {}
    NetErrorRecord Connect() override { return net_error::BadServerAddress; }
    const wpstring& GetConnectionText() const override { return nobody; }
    const wpstring& GetHost() const override { return nobody; }
    int32_t GetPort() const override { return 0; }
    uint32_t GetCryptoErrorCode() const override { return 0; }
    wpstring TakeCharacterName() override { return {}; }

    void OnLandReady() override { hasArrived = true; }

    std::unique_ptr<SceneBase> CreateWorldScene(RenderFrame& picture) override;
    std::unique_ptr<LandscapeGrid> CreateLandscape() override;
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink* followed) override;

    TurnedClock clock;
    ClientDatabase database;
    DIDNameService names;
    GameEventRegistry events;
    ReceiverData received;
    GlueMessageRouter router{received};
    SceneFigures figures;
    std::optional<RenderFrame> frame;
    std::optional<WorldView> world;
    std::unique_ptr<GameScreenManager> screens;
    uint64_t heard = 0;  // messages so far
    wpstring nobody;
    bool hasQuit = false, hasArrived = false;
};
