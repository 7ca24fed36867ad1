/*
 * Plays the game without a window: Open readies data, device, world, screens and scripts in that
 * order, Enter brings the player into the world, and after that the caller alternates messages,
 * input and time. Say puts messages into `received`, the queue the router is built over, and the
 * input methods speak to the action dispatcher. RunFrame is what moves all of it on, so what was
 * said or pressed is worked through as frames are run. Enter relies on a successful Open.
 */
#include "tools/show/app/PlayStage.h"

#include <cmath>
#include <cstdio>

#include "client/data/FetchData.h"
#include "client/data/text/StringTableInfo.h"
#include "client/glue/GameScriptHost.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/render/GraphicsOptions.h"
#include "client/scene/picture/WorldScene.h"
#include "core/DeferredCallQueue.h"
#include "core/document/PFileParser.h"
#include "platform/CodePage.h"
#include "platform/graphics/GraphicsAdapter.h"
#include "platform/win/MessageBox.h"
#include "tools/show/RenderStage.h"
#include "tools/show/gluemessages/MessageTape.h"
#include "tools/show/qualities/Delivery.h"

std::unique_ptr<SceneBase> PlayStage::CreateWorldScene(RenderFrame& picture) {
    return std::make_unique<WorldScene>(picture);
}
std::unique_ptr<LandscapeGrid> PlayStage::CreateLandscape() {
    return std::make_unique<LandscapeDrawObject>();
}
std::unique_ptr<SceneObjects> PlayStage::CreateObjectMaintainer(CameraTargetSink* followed) {
    return std::make_unique<ObjectMaintainer>(followed);
}

bool PlayStage::Open(platform::Size size, uint32_t language, uint32_t quality) {
    constexpr unsigned Utf8 = 65001;  // as the texts of the sample are
    platform::SetDefaultCodePage(Utf8);
    // Boxes are written to stderr and answered with Ok at once, so a run never waits for somebody
    // to click.
    platform::SetBoxAnswerer([](std::u16string_view text, std::u16string_view, uint32_t) {
        std::fprintf(stderr, "%s\n", platform::ToUtf8(text).c_str());
        return platform::BoxAnswer::Ok;
    });
    Preferences::Create();
    graphics_options::Register();
    graphics_options::ApplyPreset(quality);
    DatFileLocation location;
    // The order matters: Locate fills `location`, from whose directory the names are then read.
    // One message stands for a failure of any of these steps.
    if (!DatFile::Locate(location, RenderStage::DataFile, {}, true) ||
        !names.Read(PString::Concat(location.directory, DIDNameService::FileName)) ||
        !database.OpenDatFiles(RenderStage::DataFile, true) || !database.OpenLocalDat(language) ||
        !LoadStringTableInfo()) {
        std::fprintf(stderr, "PROJECT_DAT names no folder with data files\n");
        return false;
    }
    std::vector<platform::GraphicsAdapter> adapters = platform::GraphicsAdapters();
    for (platform::GraphicsAdapter& each : adapters) {
        each.desktop.width = static_cast<uint32_t>(size.width);
        each.desktop.height = static_cast<uint32_t>(size.height);
    }
    platform::SetGraphicsAdapters(std::move(adapters));
    // Frame and world are made only now, after the device, and the frame comes first because the
    // world's Init takes it.
    if (!RenderStage::CreateDevice(static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height)) ||
        !frame.emplace().Init() || !world.emplace().Init(*this, *frame)) {
        return false;
    }
    router.SetObjects(ObjectMaintainer::Get());
    screens = std::make_unique<GameScreenManager>(*world, UIStage{frame->overlay, frame->cursor, figures},
                                                  static_cast<IProgram&>(*this), database.Download());
    if (!InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>())) return false;
    InputActionDispatcher::Get()->SetInterface(UIManager::Get());
    return GameScriptHost::Restart();
}

PlayStage::~PlayStage() {
    // Open may have failed halfway, so there may be no objects yet. The rest goes down by who
    // refers to whom: the screens hold the world and parts of the frame, and the world was given
    // the frame.
    if (ObjectMaintainer* const objects = ObjectMaintainer::Get()) objects->Reset();
    InputActionDispatcher::Destroy();
    screens.reset();
    router.SetObjects(nullptr);
    ScriptHost::Destroy();
    world.reset();
    frame.reset();
    UnloadStringTableInfo();
    database.FlushCaches();
    RenderDevice::ReleaseFrameResources();
}

// --- the server -----------------------------------------------------------------------------------------------------

bool PlayStage::Enter(const char* messages) {
    screens->RequestScreen(UIName("play"));
    RunFrame();
    router.OnEnterWorld();
    // Cleared and registered before anything is said, since Say already runs frames in which the
    // land may become ready.
    hasArrived = false;
    events.Register(game_event::LandReady, *this);
    if (!Say(messages)) return false;
    // Loading takes its time, which does not pass here.
    constexpr int Patience = 1'000'000;
    // Patience counts turns, not time: only database and world are served here, while clock,
    // scripts and input stand still.
    for (int i = 0; i < Patience && !hasArrived; i++) {
        database.Service(true);
        world->Update();
    }
    if (!hasArrived) return std::fprintf(stderr, "the player does not arrive\n"), false;
    constexpr int LongestJourney = 400;  // frames
    // At 50 ms a frame this is at most 20 seconds of game time, left early when the effect is
    // over. The frame after it is drawn, so that there is a picture.
    for (int i = 0; i < LongestJourney && world->IsSceneEffectActive(); i++)
        RunFrame(false);
    RunFrame();
    return true;
}

bool PlayStage::Say(const char* file) {
    PFileNode document;
    return PFileParser().ParseFile(document, file) && Say(document);
}

bool PlayStage::Say(const PFileNode& messages) {
    const RecordText text([](std::string_view name) { return FindDataIDByName(PString(name)); });
    for (const TapedMessage& each : ReadMessageTape(messages, text)) {
        // The pause comes before its own message, so earlier ones are dealt with meanwhile.
        // Messages without a pause gather and wait for the same frame.
        Pass(each.pause);
        // The kind fills the upper 32 bits and the running number the lower ones: kind 3 as the
        // first message gives 0x300000001. The count goes on over calls, which keeps the ids
        // apart.
        received.Append(MakeRef<NetBlob>(each.data, queue_id::Glue, blob_id::BlobID{each.kind} << 32 | ++heard));
    }
    RunFrame();
    // Asked last, so even when this is false, the messages that could be read have been said.
    return IsSound(messages);
}

// --- the player -----------------------------------------------------------------------------------------------------

void PlayStage::Press(uint32_t action) {
    InputActionDispatcher::Get()->OnInput(action, 1, 0, action, 0);
}
void PlayStage::Release(uint32_t action) {
    InputActionDispatcher::Get()->OnInput(action, 0, 0, action, 0);
}
void PlayStage::Point(platform::Point place) {
    InputActionDispatcher::Get()->OnInput(action::CURSOR_X, static_cast<float>(place.x), 0, action::CURSOR_X, 0);
    InputActionDispatcher::Get()->OnInput(action::CURSOR_Y, static_cast<float>(place.y), 0, action::CURSOR_Y, 0);
}

void PlayStage::Strike(uint32_t action) {
    Press(action);
    // The frame between lets the dispatcher update while the action is still held.
    RunFrame();
    Release(action);
    RunFrame();
}

void PlayStage::Click(platform::Point place, uint32_t button) {
    Point(place);
    RunFrame();
    Strike(button);
}

// --- time -----------------------------------------------------------------------------------------------------------

void PlayStage::Pass(double seconds) {
    constexpr double FramesASecond = 20;
    // Rounded up to whole frames of RunFrame's 50 ms: 0.12 s gives 2.4, so 3 frames. Zero or less
    // runs none.
    for (auto left = static_cast<int>(std::ceil(seconds * FramesASecond)); left > 0; left--)
        RunFrame(left == 1);
}

// As the client does it (ClientApplication.cpp).
void PlayStage::RunFrame(bool isDrawn) {
    constexpr uint32_t Milliseconds = 50;
    // The clock is turned before GameClock looks at it, so the whole frame, deferred calls
    // included, works with the new time.
    clock.Sleep(Milliseconds);
    GameClock::Update();
    database.Service(true);
    PlayerMovementControl::Get()->Update();
    world->Update();
    router.Pump();
    InputActionDispatcher::Get()->Update();
    DeferredCalls().RunDue(GameClock::GameTime());
    UIManager::Get()->Update();
    if (!isDrawn) return;
    world->PrepareFrame();
    frame->BeginFrame(RenderFrame::ClearAll);
    world->DrawFrame();
    (void)frame->EndFrame();
}

bool PlayStage::SavePicture(const std::string& path) {
    return RenderStage::SavePicture(path);
}
