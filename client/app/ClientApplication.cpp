#include "client/app/ClientApplication.h"

#include "client/app/ClassFactory.h"
#include "client/app/MainWindow.h"
#include "client/data/ClientDatabase.h"
#include "client/data/EnumNames.h"
#include "client/data/text/StringTableInfo.h"
#include "client/glue/GlueMessageRouter.h"
#include "client/input/ImeSupport.h"
#include "client/input/InputActionDispatcher.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/outside/HelpComponent.h"
#include "client/outside/TalkClientLoader.h"
#include "client/render/RenderDevice.h"
#include "client/scene/WorldView.h"
#include "client/script/GameEventRegistry.h"
#include "client/script/ScriptHost.h"
#include "client/services/CrashReporter.h"
#include "client/services/ResourceStrings.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UIScreenManager.h"
#include "core/DeferredCallQueue.h"
#include "core/GameClock.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "platform/CodePage.h"
#include "platform/Error.h"

namespace {

ClientApplication* application = nullptr;

constexpr uint32_t DefaultLanguage = 0x80000001;

namespace message {
constexpr uint16_t NoLibrary = 109;
constexpr uint16_t BadGraphics = 122;
constexpr uint16_t BadData = 201;
constexpr uint16_t AlreadyRunning = 204;
}  // namespace message

// Places in the preferences file that are read without an option.
namespace preference {
constexpr uint32_t NetworkGroup = 0x4000000F;
constexpr uint32_t GeneralGroup = 0x40000010;
constexpr uint32_t Language = 0x4000003C;
constexpr uint32_t InputMethod = 0x40000077;
constexpr uint32_t AddressMask = 0x4000006F;
constexpr uint32_t SearchesPort = 0x40000070;
constexpr uint32_t OutgoingPort = 0x40000071;
}  // namespace preference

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

// Each stands on those before it.
const ClientApplication::Step ClientApplication::startUpSteps[] = {
    {"only client", [](ClientApplication& app) { return !app.IsAlreadyRunning(); }},
    {"clock",
     [](ClientApplication& app) {
         GameClock::Init();
         app.frameRate = MakeRef<FrameCounter>(2);
         app.frameCount = MakeRef<FrameCounter>(0);
         return true;
     }},
    {"game events",
     [](ClientApplication& app) {
         app.events = ClassFactory::Get()->CreateEventRegistry();
         return true;
     }},
    {"network", [](ClientApplication& app) { return app.CreateNetwork(); }},
    {"data files", [](ClientApplication& app) { return app.OpenDatFiles(); }, message::BadData},
    {"texts", [](ClientApplication&) { return LoadStringTableInfo(); }, message::BadData},
    {"help",
     [](ClientApplication& app) {
         app.help = std::make_unique<HelpComponent>();
         return true;
     }},
    {"window",
     [](ClientApplication& app) {
         app.window = MainWindow::CreateMainWindow(app.windowTitle);
         return app.window != nullptr;
     },
     message::BadGraphics},
    {"sound",
     [](ClientApplication& app) {
         app.sound = std::make_unique<SoundSystem>();
         app.sound->Init();  // a client without sound is still one
         return true;
     }},
    {"world",
     [](ClientApplication& app) {
         app.worldView = std::make_unique<WorldView>();
         return app.worldView->Init(*ClassFactory::Get());
     }},
    {"screens",
     [](ClientApplication& app) {
         app.screens = ClassFactory::Get()->CreateScreenManager(*app.worldView);
         return true;
     }},
    {"input", [](ClientApplication& app) { return app.CreateInput(); }, message::BadData},
    {"chat",
     [](ClientApplication& app) {
         const bool isReady = !app.chat || app.CreateTalkClient();
         if (!isReady) ShowErrorMessage(message::NoLibrary, app.chatLibrary.ToWide());
         return isReady;
     }},
};

bool ClientApplication::StartUp(const PString& title, int32_t, int32_t) {
    windowTitle = title;
    for (const Step& step : startUpSteps) {
        CrashReporter::DebugPrint("Starting: %s", step.name);
        const uint32_t boxes = CountMessageBoxes();
        if (step.run(*this)) continue;
        CrashReporter::DebugPrint("This failed: %s", step.name);
        if (step.message && CountMessageBoxes() == boxes) ShowErrorMessage(step.message);
        return false;
    }
    return true;
}

ClientApplication::~ClientApplication() {
    CrashReporter::DebugPrint("Ending");
    if (ObjectMaintainer* objects = ObjectMaintainer::Get()) objects->Reset();
    talk.reset();
    if (net) net->DisconnectAll();
    DeferredCalls().Clear();
    UnloadStringTableInfo();

    InputActionDispatcher::Destroy();
    screens.reset();
    worldView.reset();
    if (sound) sound->Shutdown();
    sound.reset();
    window.reset();
    help.reset();

    Preferences::Destroy();
    PreferencesFile::Destroy();
    ScriptHost::Destroy();
    database.reset();
    router.reset();
    packets.reset();
    net.reset();
    events.reset();
    application = nullptr;
    CrashReporter::DebugPrint("Ended");
}

bool ClientApplication::IsAlreadyRunning() {
    const bool isTaken = !instance.Take("Brasken Client") && platform::LastError() == platform::Error::SharingViolation;
    if (isTaken) ShowErrorMessage(message::AlreadyRunning);
    return isTaken;
}

bool ClientApplication::CreateNetwork() {
    net = std::make_unique<ClientNet>();
    router = ClassFactory::Get()->CreateGlueMessageRouter(queues[queue_id::Glue]);
    return RegisterReceivers();
}

bool ClientApplication::RegisterReceivers() {
    packets = std::make_unique<PacketController>(*net);
    for (const uint16_t queue : {queue_id::Unread, queue_id::Glue, queue_id::Chat, queue_id::Data}) {
        if (!packets->RegisterReceiver(queue, queues[queue])) return false;
    }
    return true;
}

bool ClientApplication::OpenDatFiles() {
    database = ClassFactory::Get()->CreateDatabase();
    if (!database->OpenDatFiles("vantor.dat", readOnlyData) || !database->OpenLocalDat(GetLanguage())) return false;
    FollowLanguage();
    return true;
}

// Texts of one byte a character are in the code page of the player's language, which is known only now.
void ClientApplication::FollowLanguage() {
    constexpr uint32_t Korean = 0x81000005;
    constexpr unsigned KoreanPage = 949;
    if (GetLanguage() != Korean) return;
    platform::SetDefaultCodePage(KoreanPage);
    SetAccount(typedAccount.ToNarrow());
}

uint32_t ClientApplication::GetLanguage() const {
    PString name(language);
    if (name.IsEmpty())
        (void)PreferencesFile::GetInstance()->GetString(preference::GeneralGroup, preference::Language, name);
    constexpr uint32_t Languages = 0x4000002A;
    uint32_t id = 0;
    return !name.IsEmpty() && EnumNameToValue(Languages, name, id) ? id : DefaultLanguage;
}

bool ClientApplication::CreateInput() {
    uint32_t wantsInputMethod = 0;
    (void)PreferencesFile::GetInstance()->GetUInt(preference::GeneralGroup, preference::InputMethod, wantsInputMethod);
    ImeSupport::Install(window->Handle(), inputMethod || wantsInputMethod);
    if (!InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>())) return false;
    InputActionDispatcher::Get()->SetInterface(UIManager::Get());
    return true;
}

bool ClientApplication::CreateTalkClient() {
    if (talk) return true;
    talk = std::make_unique<TalkClientLoader>();
    return talk->Load(chatLibrary, nullptr, account.ToWide());
}

// --- the game connection ---

std::unique_ptr<NetAuthenticator> ClientApplication::PrepareLogin() {
    return std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::AccountOnly, account);
}

NetErrorRecord ClientApplication::Connect() {
    const PreferencesFile& file = *PreferencesFile::GetInstance();
    PString mask;
    (void)file.GetString(preference::NetworkGroup, preference::AddressMask, mask);
    uint32_t searchesPort = 1;
    (void)file.GetUInt(preference::NetworkGroup, preference::SearchesPort, searchesPort);
    uint32_t localPort = static_cast<uint32_t>(outgoingPort);
    if (outgoingPort == 0) (void)file.GetUInt(preference::NetworkGroup, preference::OutgoingPort, localPort);

    const NetErrorRecord error = net->Connect(static_cast<uint16_t>(port), host, PrepareLogin(),
                                              {mask.ToWide(), searchesPort != 0, static_cast<uint16_t>(localPort)});
    isConnected = isConnected || error.IsSuccess();
    return error;
}

bool ClientApplication::Disconnect() {
    if (!isConnected) return true;
    net->DisconnectAll();
    database->CancelAll();
    packets.reset();
    net = std::make_unique<ClientNet>();
    if (!RegisterReceivers()) return false;
    isConnected = false;
    return true;
}

// --- frames ---

void ClientApplication::Run() {
    while (Frame()) {
        frameRate->Increment();
        frameCount->Increment();
    }
    if (!Preferences::GetInstance()->SaveAll()) CrashReporter::DebugPrint("The preferences could not be saved");
}

// Input and messages come before the world, the interface and the drawing, which show their effect in the same frame.
const ClientApplication::Step ClientApplication::frameSteps[] = {
    {"clock", [](ClientApplication&) { return GameClock::Update(), true; }},
    {"network", [](ClientApplication& app) { return !app.isConnected || (app.net->Tick(), true); }},
    {"packets", [](ClientApplication& app) { return app.packets->Service(), true; }},
    {"database", [](ClientApplication& app) { return app.database->Service(), true; }},
    {"movement",
     [](ClientApplication&) {
         if (PlayerMovementControl* movement = PlayerMovementControl::Get()) movement->Update();
         return true;
     }},
    {"world", [](ClientApplication& app) { return app.worldView->Update(), true; }},
    {"sound", [](ClientApplication& app) { return app.sound->Update(app.worldView->GetViewPosition(), {}), true; }},
    {"game messages", [](ClientApplication& app) { return app.router->Pump(), true; }},
    {"chat messages", [](ClientApplication& app) { return app.HandleChatMessages(), true; }},
    {"actions", [](ClientApplication&) { return InputActionDispatcher::Get()->Update(), true; }},
    {"deferred calls", [](ClientApplication&) { return DeferredCalls().RunDue(GameClock::GameTime()), true; }},
    {"interface", [](ClientApplication&) { return UIManager::Get()->Update(), true; }},
    {"scene", [](ClientApplication& app) { return app.worldView->PrepareFrame(), true; }},
    {"drawing", [](ClientApplication& app) { return app.DrawFrame(), true; }},
    {"window", [](ClientApplication& app) { return !app.window->MessagePump(); }},
};

bool ClientApplication::Frame() {
    bool goesOn = true;
    for (const Step& step : frameSteps) {
        if (frameCount->GetValue() == 0) CrashReporter::DebugPrint("First frame: %s", step.name);
        goesOn = step.run(*this);
    }
    return goesOn;
}

bool ClientApplication::ModalWaitFrame() {
    const bool quits = window->MessagePump();
    GameClock::Update();
    worldView->Update();
    sound->Update(worldView->GetViewPosition(), {});
    database->Service();
    if (InputActionDispatcher* input = InputActionDispatcher::Get()) input->Update();
    UIManager::Get()->Update();
    if (window->IsActive()) DrawFrame();
    return !quits;
}

void ClientApplication::DrawFrame() {
    RenderDevice* const device = RenderDevice::Get();
    if (!device || window->IsMinimized()) return;
    device->Clear(RenderDevice::ClearTarget | RenderDevice::ClearDepth | RenderDevice::ClearStencil, {0, 0, 0, 0}, 1);
    device->BeginScene();
    worldView->DrawFrame();
    startScreen.Draw(*device);
    if (help) help->Update();
    device->EndScene();
    device->Present();
    // While another program keeps the display, frames go on unseen.
    if (!device->IsLost() || !device->TestCooperativeLevel()) return;
    CrashReporter::DebugPrint("The display was lost");
    if (!RenderDevice::RecoverLostDevice()) RequestQuit();  // the player has been told why
}

void ClientApplication::HandleChatMessages() {
    queues[queue_id::Unread].Clear();
    while (const RefHandle<NetBlob> blob = queues[queue_id::Chat].TakeFirst()) {
        if (talk) talk->HandleBlob(*blob);
    }
}
