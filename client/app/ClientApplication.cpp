/*
 * Holds the client's main objects and runs them from start to end. Init reads the settings and the
 * command line, StartUp walks a table of steps that build one object on another, Run repeats a
 * table of frame steps until a quit is requested, and the destructor undoes the start-up steps
 * backwards. The counter takenSteps joins start and end, so that a failed start is taken down just
 * as far as it got. Network messages pass through the queues, which the packet controller is given
 * and the router and the chat read.
 */
#include "client/app/ClientApplication.h"

#include "client/app/ClassFactory.h"
#include "client/app/IntroMovie.h"
#include "client/app/MainWindow.h"
#include "client/app/Program.h"
#include "client/app/ScreenQuestions.h"
#include "client/data/ClientDatabase.h"
#include "client/data/EnumNames.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/text/StringTableInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/input/DirectInputManager.h"
#include "client/input/ImeSupport.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/outside/HelpComponent.h"
#include "client/outside/TalkClientLoader.h"
#include "client/qualities/records/CharacterTexts.h"
#include "client/render/effects/EffectOptions.h"
#include "client/render/effects/ParticleSystem.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "client/scene/body/SceneFigures.h"
#include "client/script/ScriptHost.h"
#include "client/services/CrashReporter.h"
#include "client/services/ResourceStrings.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UIScreenManager.h"
#include "core/DeferredCallQueue.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "core/ids/Enumerations.h"
#include "core/ids/Languages.h"
#include "platform/CodePage.h"
#include "platform/Error.h"
#include "platform/Process.h"

namespace {

// Not owned. The constructor sets it and the end of the destructor clears it, so the steps of both
// start and end can use it.
ClientApplication* application = nullptr;

namespace message {
constexpr uint16_t NoLibrary = 109;
constexpr uint16_t BadGraphics = 122;
constexpr uint16_t BadData = 201;
constexpr uint16_t AlreadyRunning = 204;
}  // namespace message

}  // namespace

ClientApplication* GetClientApplication() {
    return application;
}

ClientApplication::ClientApplication() {
    application = this;
}

bool ClientApplication::Init(ArgumentVector arguments, bool skipFirst) {
    Preferences::Create();
    return PreferencesFile::Create("Preferences.ini") && Parse(arguments, skipFirst);
}

// --- starting up and taking down ---

// Each stands on those before it, and is undone after those that follow. Texts and chat have gone by then.
const ClientApplication::StartUpStep ClientApplication::startUpSteps[] = {
    {"only client", [](ClientApplication& app) { return !app.IsAlreadyRunning(); }, nullptr},
    {"clock",
     [](ClientApplication& app) {
         GameClock::Init();
         app.frameRate = MakeRef<FrameCounter>(2);
         app.frameCount = MakeRef<FrameCounter>(0);
         return true;
     },
     [](ClientApplication& app) {
         app.frameCount.Release();
         app.frameRate.Release();
     }},
    {"game events",
     [](ClientApplication& app) {
         app.events = ClassFactory::Get()->CreateEventRegistry();
         return true;
     },
     [](ClientApplication& app) { app.events.reset(); }},
    {"network", [](ClientApplication& app) { return app.CreateNetwork(); },
     [](ClientApplication& app) {
         // The reverse of the order in CreateNetwork and RegisterReceivers: the packet controller
         // was built on the net, and the net has the router as a listener.
         app.packets.reset();
         app.net.reset();
         app.router.reset();
     }},
    {"data files", [](ClientApplication& app) { return app.OpenDatFiles(); },
     [](ClientApplication& app) {
         ScriptHost::Destroy();  // scripts come out of them
         app.dataNames.reset();
         app.database.reset();
     },
     message::BadData},
    {"texts", [](ClientApplication&) { return LoadStringTableInfo() && effect_options::Declare(); }, nullptr,
     message::BadData},
    {"help",
     [](ClientApplication& app) {
         app.help = std::make_unique<HelpComponent>();
         return true;
     },
     [](ClientApplication& app) { app.help.reset(); }},
    {"window",
     [](ClientApplication& app) {
         app.window = MainWindow::CreateMainWindow(app.windowTitle);
         return app.window != nullptr;
     },
     [](ClientApplication& app) { app.window.reset(); }, message::BadGraphics},
    {"picture", [](ClientApplication& app) { return app.CreatePicture(); },
     [](ClientApplication& app) {
         // They were set up with the picture, so they go before it.
         ParticleSystem::ShutdownAll();
         app.picture.reset();
     },
     message::BadGraphics},
    {"sound",
     [](ClientApplication& app) {
         app.sound = std::make_unique<SoundSystem>();
         // A client without sound is still one.
         if (app.sound->Init()) (void)app.sound->StartEngine();
         // It gets the window's handle and a plain pointer to the sound system, which is why it is
         // made after both and goes before the sound.
         app.intro = std::make_unique<IntroMovie>(app.window->Handle(), app.sound.get());
         return true;
     },
     [](ClientApplication& app) {
         app.intro.reset();
         app.sound->Shutdown();
         app.sound.reset();
     }},
    {"world",
     [](ClientApplication& app) {
         app.worldView = std::make_unique<WorldView>();
         const bool isReady = app.worldView->Init(*ClassFactory::Get(), *app.picture);
         app.router->SetObjects(ObjectMaintainer::Get());
         return isReady;
     },
     [](ClientApplication& app) {
         // The router was made by the network step and outlives the world, so it must let go of
         // the objects first.
         app.router->SetObjects(nullptr);
         app.worldView.reset();
     }},
    {"screens",
     [](ClientApplication& app) {
         app.figures = std::make_unique<SceneFigures>();
         // The screens get references to the figures, the world and the picture, and the questions
         // get one to the screens. The undoing goes the other way round.
         app.screens = ClassFactory::Get()->CreateScreenManager(
             *app.worldView, {app.picture->overlay, app.picture->cursor, *app.figures}, app, app.database->Download());
         app.questions = std::make_unique<ScreenQuestions>(*app.screens);
         return true;
     },
     [](ClientApplication& app) {
         app.questions.reset();
         app.screens.reset();
         app.figures.reset();
     }},
    {"input", [](ClientApplication& app) { return app.CreateInput(); },
     [](ClientApplication&) { InputActionDispatcher::Destroy(); }, message::BadData},
    {"chat",
     [](ClientApplication& app) {
         const bool isReady = !app.chat || app.CreateTalkClient();
         const PString file(platform::LibraryFileName(app.chatLibrary.Text()));
         if (!isReady) ShowErrorMessage(message::NoLibrary, file.ToWide());
         return isReady;
     },
     nullptr},
};

bool ClientApplication::StartUp(const PString& title, int32_t, int32_t) {
    windowTitle = title;
    for (const StartUpStep& step : startUpSteps) {
        CrashReporter::DebugPrint("Starting: %s", step.name);
        // The count tells whether the step has shown a message box of its own. If it stood at 0
        // and is 1 after the failure, the player knows the reason and the step's general message
        // stays away; if it is still 0, that message is shown.
        const uint32_t boxes = CountMessageBoxes();
        // Counted before it runs, so that a step which fails halfway is undone as well. An undo
        // must therefore cope with what a failed run leaves behind.
        takenSteps++;
        if (step.run(*this)) continue;
        CrashReporter::DebugPrint("This failed: %s", step.name);
        if (step.message && CountMessageBoxes() == boxes) ShowErrorMessage(step.message);
        return false;
    }
    return true;
}

ClientApplication::~ClientApplication() {
    CrashReporter::DebugPrint("Ending");
    // From here on UseChosenResolution leaves the window alone, which may not even exist if the
    // start failed early.
    isEnding = true;
    // Whoever shuts the window finds his options as he left them, too.
    GameEventRegistry::Tell(game_event::QuitWanted);
    // What talks to others falls silent first, while all that it speaks of still stands.
    if (ObjectMaintainer* objects = ObjectMaintainer::Get()) objects->Reset();
    talk.reset();
    // Has to come before DisconnectAll closes the connections. The pointer is null if the start
    // failed before the network step.
    if (packets) packets->Service();  // what the player wished last, as to keep his options
    if (net) net->DisconnectAll();
    // Calls still waiting could speak of objects that the loop below takes away.
    DeferredCalls().Clear();
    // The texts step has no undo of its own; this stands in for it.
    UnloadStringTableInfo();

    // Backwards from the last step begun. If the network, the fourth, failed, takenSteps is 4: the
    // network is undone, then the game events and the clock, while the first step has nothing to
    // undo.
    while (takenSteps > 0) {
        const StartUpStep& step = startUpSteps[--takenSteps];
        if (!step.undo) continue;
        CrashReporter::DebugPrint("Ending: %s", step.name);
        step.undo(*this);
    }
    Preferences::Destroy();
    PreferencesFile::Destroy();
    application = nullptr;
    CrashReporter::DebugPrint("Ended");
}

bool ClientApplication::IsAlreadyRunning() {
    // A failure to take the name counts as a second client if it is a sharing violation; with
    // another error the start goes on. LastError has to be asked right after Take, before another
    // call can change it.
    const bool isTaken = !instance.Take("Brasken Client") && platform::LastError() == platform::Error::SharingViolation;
    if (isTaken) ShowErrorMessage(message::AlreadyRunning);
    return isTaken;
}

bool ClientApplication::CreateNetwork() {
    net = std::make_unique<ClientNet>();
    router = ClassFactory::Get()->CreateGlueMessageRouter(queues[queue_id::Glue]);
    return RegisterReceivers();
}

// Builds the packet controller on the current net and joins the queues to it. Disconnect calls it
// again after replacing the net; the queues and the router stay the same ones.
bool ClientApplication::RegisterReceivers() {
    packets = std::make_unique<PacketController>(*net);
    net->AddListener(connection);
    net->AddListener(*router);
    for (const uint16_t queue : {queue_id::Unread, queue_id::Glue, queue_id::Chat, queue_id::Data}) {
        if (!packets->RegisterReceiver(queue, queues[queue])) return false;
    }
    return true;
}

bool ClientApplication::OpenDatFiles() {
    database = ClassFactory::Get()->CreateDatabase();
    if (!database->OpenDatFiles("vantor.dat", readOnlyData)) return false;
    database->Download().SetServer(&dataLine);
    database->Download().AddObserver(*this);
    ReadDataNames();
    ReportMissingNames();
    // After the main file, since the language's number is found through the names in the data
    // files.
    if (!database->OpenLocalDat(GetLanguage())) return false;
    FollowLanguage();
    return true;
}

// By which the log calls data objects. A game without them has numbers there.
void ClientApplication::ReadDataNames() {
    dataNames = std::make_unique<DIDNameService>();
    DatFileLocation location;
    if (!DatFile::Locate(location, DIDNameService::FileName, {}, true)) return;
    if (!dataNames->Read(PString::Concat(location.directory, DIDNameService::FileName)) || !dataNames->Verify())
        CrashReporter::DebugPrint("Some names in %s make no sense", DIDNameService::FileName);
}

// Whatever the data files do not name is passed over; here it is told once.
void ClientApplication::ReportMissingNames() const {
    const PString wanted = GetLanguageName();
    uint32_t id = 0;
    if (!wanted.IsEmpty() && !EnumNameToValue(enumeration::Languages, wanted, id))
        CrashReporter::DebugPrint("There is no language \"%s\"", wanted);
    for (const OptionRow& row : option_table::Rows) {
        PString section, entry;
        if (!Option::FindIniNames(static_cast<uint32_t>(row.group), row.key, section, entry))
            CrashReporter::DebugPrint("The data files have no name for the option %s: it cannot be kept",
                                      PString(row.name));
    }
}

// Names may have the letters of the player's language, and texts of one byte a character are in its code page.
void ClientApplication::FollowLanguage() {
    constexpr unsigned KoreanPage = 949;
    NameCharacters::SetPlayerLanguage(GetLanguage());
    if (GetLanguage() != language::Korean) return;
    platform::SetDefaultCodePage(KoreanPage);
    // The account is made again from its wide form, as ToNarrow can give other bytes under the new
    // code page. So it must follow SetDefaultCodePage.
    SetAccount(typedAccount.ToNarrow());
}

PString ClientApplication::GetLanguageName() const {
    return language.IsEmpty() ? PreferencesFile::GetInstance()->ReadString(OptionNamed("Language")) : language;
}

uint32_t ClientApplication::GetLanguage() const {
    const PString name = GetLanguageName();
    uint32_t id = 0;
    // No name, or one that the enumeration does not know, gives English.
    return !name.IsEmpty() && EnumNameToValue(enumeration::Languages, name, id) ? id : language::English;
}

bool ClientApplication::CreatePicture() {
    picture = std::make_unique<RenderFrame>();
    if (!picture->Init()) return false;
    picture->SetInterface([this] { DrawInterface(); });
    ParticleSystem::InitShared(*picture);  // without them the game goes on
    return true;
}

bool ClientApplication::CreateInput() {
    const bool isWanted = inputMethod || PreferencesFile::GetInstance()->ReadBool(OptionNamed("InputMethod"));
    ImeSupport::Install(window->Handle(), isWanted);
    if (!InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>())) return false;
    // The screens step runs before this one, so that the interface is there to be handed over.
    InputActionDispatcher::Get()->SetInterface(UIManager::Get());
    return true;
}

bool ClientApplication::CreateTalkClient() {
    if (talk) return true;
    talk = std::make_unique<TalkClientLoader>();
    return talk->Load(chatLibrary, &presence, account.ToWide());
}

// --- the game connection ---

std::unique_ptr<NetAuthenticator> ClientApplication::PrepareLogin() {
    return std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::AccountOnly, account);
}

NetErrorRecord ClientApplication::Connect() {
    const PreferencesFile& file = *PreferencesFile::GetInstance();
    const bool isPortNamed = outgoingPort != 0;  // on the command line; then no other one will do
    // A port of 9000 from the command line is used as it is, and no free one is looked for.
    // Without it, at 0, the preferences give the port, and FindLocalPort says whether to search.
    const uint32_t localPort = isPortNamed ? outgoingPort : file.ReadUInt(OptionNamed("LocalPort"));
    const NetErrorRecord error =
        net->Connect(static_cast<uint16_t>(port), host, PrepareLogin(),
                     {file.ReadString(OptionNamed("LocalAddress")).ToWide(),
                      !isPortNamed && file.ReadBool(OptionNamed("FindLocalPort")), static_cast<uint16_t>(localPort)});
    // A failed further attempt does not undo an earlier success. The network step of a frame ticks
    // the net only while this is set.
    isConnected = isConnected || error.IsSuccess();
    if (!error.IsSuccess()) connection.Tell(error);
    return error;
}

void ClientApplication::TellConnectFailed(const NetErrorRecord& why) {
    connection.Tell(why);
    net->TellConnectFailed(why);
}

bool ClientApplication::Disconnect() {
    if (!isConnected) return true;
    net->DisconnectAll();
    database->Reset();
    if (ObjectMaintainer* const objects = ObjectMaintainer::Get()) objects->CancelAllCreations();
    // The controller was built on the old net, so it goes before the net is replaced.
    // RegisterReceivers then makes a new one and adds the listeners again, which the fresh net
    // does not have yet.
    packets.reset();
    net = std::make_unique<ClientNet>();
    if (!RegisterReceivers()) return false;
    isConnected = false;
    return true;
}

void ClientApplication::OnNotify(DownloadStep step, uint32_t) {
    if (step != DownloadStep::Finished) return;
    CrashReporter::DebugPrint("The data files are up to date");
    // The texts are dropped, the caches flushed, and the texts loaded again, in this order: with
    // the caches still full, old data could come back.
    UnloadStringTableInfo();
    database->FlushCaches();
    if (!LoadStringTableInfo()) CrashReporter::DebugPrint("The new data files have no texts");
    // The sound and the input are null until their start-up steps have run, hence the checks.
    if (sound) (void)sound->StartEngine();
    if (InputActionDispatcher* const input = InputActionDispatcher::Get()) input->ReloadActionMap();
}

// --- what screens and scripts ask for ---

UIScreen* ClientApplication::GetCurrentScreen() const {
    return screens ? screens->GetCurrentScreen() : nullptr;
}

void ClientApplication::Quit() {
    // The frame under way still runs to its end; then Run leaves its loop and saves the
    // preferences.
    RequestQuit();
}

// What is on the screen is taken as it is. Larger pictures have to be drawn, tile by tile.
void ClientApplication::CaptureScreen() {
    RenderDevice* const device = RenderDevice::Get();
    const bool isOnScreen = device && picture->TilesAcross() == 1 && picture->TilesDown() == 1;
    if (capture.Save(isOnScreen ? device->CaptureFrontBuffer() : worldView->CaptureFrames(), GetUserDataFolder()))
        return;
    // Compared with the pointer taken above: a device that was missing from the beginning is no
    // loss, and does not end the game.
    if (device && !RenderDevice::Get()) RequestQuit();  // it was lost for good, and the player has been told why
    CrashReporter::DebugPrint("The picture could not be taken, or has no folder");
}

void ClientApplication::UseChosenResolution(bool on) {
    // On means no override, so the chosen resolution holds; off forces the size from before play.
    if (!isEnding) window->SetResolutionOverride(on ? std::nullopt : std::optional(MainWindow::SizeBeforePlay));
}

// --- frames ---

void ClientApplication::Run() {
    while (Frame()) {
        frameRate->Increment();
        // Raised after the frame, so the count stays 0 throughout the first one, which the log
        // lines in Frame rely on.
        frameCount->Increment();
    }
    if (!Preferences::GetInstance()->SaveAll()) CrashReporter::DebugPrint("The preferences could not be saved");
}

// Input and messages come before the world, the interface and the drawing, which show their effect in the same frame.
const ClientApplication::FrameStep ClientApplication::frameSteps[] = {
    {"clock", [](ClientApplication&) { GameClock::Update(); }},
    {"network",
     [](ClientApplication& app) {
         if (app.isConnected) app.net->Tick();
     }},
    {"packets", [](ClientApplication& app) { app.packets->Service(); }},
    {"database", [](ClientApplication& app) { app.database->Service(app.worldView->Scene().IsLoading()); }},
    {"input", [](ClientApplication& app) { app.window->TakeInput(); }},
    {"movement",
     [](ClientApplication&) {
         if (PlayerMovementControl* movement = PlayerMovementControl::Get()) movement->Update();
     }},
    {"world", [](ClientApplication& app) { app.worldView->Update(); }},
    {"sound", [](ClientApplication& app) { app.sound->Update(app.worldView->GetViewPosition(), {}); }},
    {"game messages", [](ClientApplication& app) { app.router->Pump(); }},
    {"chat messages", [](ClientApplication& app) { app.HandleChatMessages(); }},
    {"actions", [](ClientApplication&) { InputActionDispatcher::Get()->Update(); }},
    {"deferred calls", [](ClientApplication&) { DeferredCalls().RunDue(GameClock::GameTime()); }},
    {"interface", [](ClientApplication& app) { app.UpdateInterface(); }},
    {"scene", [](ClientApplication& app) { app.worldView->PrepareFrame(); }},
    {"drawing", [](ClientApplication& app) { app.DrawFrame(); }},
    {"window", [](ClientApplication& app) { app.window->MessagePump(); }},
};

bool ClientApplication::Frame() {
    // A quit requested by one step does not cut the frame short: it is looked at after the last.
    for (const FrameStep& step : frameSteps) {
        if (frameCount->GetValue() == 0) CrashReporter::DebugPrint("First frame: %s", step.name);
        step.run(*this);
    }
    return !IsQuitRequested();
}

// It begins when the movie is over, and hears nothing of what the player did to end that.
void ClientApplication::UpdateInterface() {
    // DrawInterface drops the intro later in the frame, so the interface gets its first update in
    // the next one.
    if (!intro) return UIManager::Get()->Update();
    if (DirectInputManager* const input = GetInputManager()) input->Poll();
}

void ClientApplication::DrawFrame() {
    // FollowCursor and DrawInterface use the device without a check, so this test has to come
    // first.
    if (!RenderDevice::Get() || window->IsMinimized()) return;
    // Before BeginFrame, so that a drawn cursor has its new place in this picture.
    FollowCursor();
    picture->BeginFrame(RenderFrame::ClearAll);
    worldView->DrawFrame();
    if (!picture->EndFrame()) RequestQuit();  // the player has been told why
}

// Where the window cannot show it, it is a part of the picture.
void ClientApplication::FollowCursor() {
    const std::optional<platform::Point> place = window->CursorPlace();
    if (RenderDevice::Get()->Capabilities().cursor) return;
    // Show is called on a change alone: a drawn cursor without a place is hidden, and one that has
    // a place just moves.
    if (picture->cursor.IsDrawn() != place.has_value()) picture->cursor.Show(place.has_value());
    if (place) picture->cursor.SetPosition(place->x, place->y);
}

// What lies over the world and the scenes of the interface.
void ClientApplication::DrawInterface() {
    RenderDevice& device = *RenderDevice::Get();
    // False from Draw ends the movie; from then on UpdateInterface serves the interface.
    if (intro && !intro->Draw(device)) intro.reset();
    if (help) help->Update();
}

void ClientApplication::HandleChatMessages() {
    // Emptied in each frame, so that its messages do not pile up.
    queues[queue_id::Unread].Clear();
    // Messages are taken off the queue even without chat, and dropped, so that these do not pile
    // up either.
    while (const RefHandle<NetBlob> blob = queues[queue_id::Chat].TakeFirst()) {
        if (talk) talk->HandleBlob(*blob);
    }
    if (talk) talk->Update();
}
