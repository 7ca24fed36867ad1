#pragma once

// The application: reads the command line, makes and owns the long-lived subsystems, runs the frames and takes
// everything down again. Each phase is a virtual operation, so that the game's own application (GameClientApplication)
// can add to it.

#include <array>
#include <cstdint>
#include <memory>

#include "client/app/ConnectionReport.h"
#include "client/app/DataLine.h"
#include "client/app/ScreenCapture.h"
#include "client/data/DownloadObserver.h"
#include "client/glue/game/PresenceScript.h"
#include "client/net/ClientNet.h"
#include "client/net/NetAuthenticator.h"
#include "client/net/PacketController.h"
#include "client/outside/presence/PresenceService.h"
#include "client/services/FrameCounter.h"
#include "client/services/IProgram.h"
#include "core/config/CommandLineParser.h"
#include "platform/Process.h"

class ClientDatabase;
class DIDNameService;
class GameEventRegistry;
class GlueMessageRouter;
class HelpComponent;
class IntroMovie;
class MainWindow;
class RenderFrame;
class SceneFigures;
class ScreenQuestions;
class SoundSystem;
class TalkClientLoader;
class UIScreen;
class UIScreenManager;
class WorldView;

class ClientApplication : public CommandLineParser, public DownloadObserver, public IProgram {
public:
    ClientApplication();
    ~ClientApplication() override;

    [[nodiscard]] virtual bool Init(ArgumentVector arguments, bool skipFirst);
    // The first step that fails ends it, and the player is told why.
    [[nodiscard]] virtual bool StartUp(const PString& title, int32_t width, int32_t height);
    void Run();
    // To the game server. Answers a text for the player when it cannot.
    [[nodiscard]] NetErrorRecord Connect() override;
    // A new network client stands ready afterwards.
    bool Disconnect();
    // Chat rooms. The library is loaded once.
    bool CreateTalkClient();

    void Quit() override;
    void CaptureScreen() override;
    void UseChosenResolution(bool on) override;
    const wpstring& GetConnectionText() const override { return connection.GetText(); }
    int32_t GetWidth() const { return width; }
    int32_t GetHeight() const { return height; }
    const PString& GetAccount() const { return account; }
    void SetAccount(const PString& name);
    const wpstring& GetHost() const override { return host; }
    void SetHost(const wpstring& name) { host = name; }
    int32_t GetPort() const override { return port; }
    void SetPort(int32_t number) { port = number; }
    void SetLanguage(const PString& name) { language = name; }
    // Of the enumeration of languages.
    uint32_t GetLanguage() const;
    uint32_t GetCryptoErrorCode() const override { return net ? net->GetCryptoErrorCode() : 0; }
    UIScreen* GetCurrentScreen() const;
    MainWindow* GetMainWindow() const { return window.get(); }
    const wpstring& GetPlayerText() const { return playerText; }
    void SetPlayerText(const wpstring& text) { playerText = text; }

protected:
    void Print(const char* text) override;
    const PString& GetLoginTicket() const { return loginTicket; }
    bool HasPreferencesFile() const { return !preferencesFile.IsEmpty(); }
    void OnParseFailed() override;
    int32_t GetConsoleWidth() override { return -1; }
    void RegisterOptions(CommandLineArgTable& table) override;

    // One frame; false ends the loop.
    virtual bool Frame();
    virtual void DrawFrame();
    // The server has brought the data files up to date: whatever was made of them is made anew.
    void OnNotify(DownloadStep step, uint32_t value) override;
    // Null when the proof of who logs in cannot be had.
    virtual std::unique_ptr<NetAuthenticator> PrepareLogin();
    // For what went wrong after Connect had promised success.
    void TellConnectFailed(const NetErrorRecord& why);

    // Rooms speak to it, too, until the chat library has gone.
    PresenceScript presenceScript;
    PresenceService presence{presenceScript};

private:
    // The client's life is written down as steps, which its log names as they are taken.
    struct StartUpStep {
        const char* name;
        bool (*run)(ClientApplication& app);
        void (*undo)(ClientApplication& app);  // also of a run that failed halfway; null: nothing is left to do
        uint16_t message = 0;                  // for the player, when it fails and he has not been told why
    };
    struct FrameStep {
        const char* name;
        void (*run)(ClientApplication& app);
    };
    static const StartUpStep startUpSteps[];
    static const FrameStep frameSteps[];

    bool Refuse(const char* why);
    bool TakeLoginTicket();
    bool SetGoreAmount(const PString& name);

    bool IsAlreadyRunning();
    bool CreateNetwork();
    bool RegisterReceivers();
    bool OpenDatFiles();
    void ReadDataNames();
    PString GetLanguageName() const;
    void ReportMissingNames() const;
    void FollowLanguage();
    bool CreatePicture();
    bool CreateInput();
    void FollowCursor();
    void UpdateInterface();
    void DrawInterface();
    void HandleChatMessages();

    PString windowTitle;
    PString printed;  // everything that the parser said
    PString preferencesFile;
    wpstring typedAccount;
    PString account;
    PString loginTicket;
    PString language;
    PString chatLibrary = "talkclient.dll";
    wpstring host;
    wpstring playerText;
    int32_t port = 7304;
    uint32_t outgoingPort = 0;  // 0: not given
    int32_t width = 1024;
    int32_t height = 768;
    bool windowed = true;
    bool vectorGraphics = true;
    bool memoryManager = false;
    bool readOnlyData = true;
    bool inputMethod = false;
    bool chat = false;

    size_t takenSteps = 0;  // of the start-up
    bool isEnding = false;
    platform::InstanceMark instance;
    bool isConnected = false;

    // In the order in which they are made.
    RefHandle<FrameCounter> frameRate;
    RefHandle<FrameCounter> frameCount;
    std::unique_ptr<GameEventRegistry> events;
    std::array<ReceiverData, queue_id::Last + 1> queues;
    DataLine dataLine{queues[queue_id::Data]};
    ConnectionReport connection{host};
    std::unique_ptr<ClientNet> net;
    std::unique_ptr<PacketController> packets;
    std::unique_ptr<GlueMessageRouter> router;
    std::unique_ptr<ClientDatabase> database;
    std::unique_ptr<DIDNameService> dataNames;
    std::unique_ptr<HelpComponent> help;
    std::unique_ptr<MainWindow> window;
    std::unique_ptr<RenderFrame> picture;
    std::unique_ptr<SoundSystem> sound;
    std::unique_ptr<IntroMovie> intro;
    std::unique_ptr<WorldView> worldView;
    std::unique_ptr<SceneFigures> figures;
    std::unique_ptr<UIScreenManager> screens;
    std::unique_ptr<ScreenQuestions> questions;
    std::unique_ptr<TalkClientLoader> talk;
    ScreenCapture capture;
};

// The running application; null before it is made and after it is gone.
ClientApplication* GetClientApplication();
