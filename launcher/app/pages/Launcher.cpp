#include "launcher/app/pages/Launcher.h"

#include "launcher/app/agent/LSettings.h"
#include "launcher/app/pages/Dialogs.h"
#include "launcher/winlib/TWinApp.h"
#include "online/HighResClock.h"
#include "online/LogFileSink.h"
#include "online/OrvelleLog.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/File.h"

namespace launcher {

using platform::PixelRect;
namespace style = platform::style;

namespace {

constexpr uintptr_t UpdateTimer = 23589, ReplacementTimer = 23590;
constexpr uint32_t UpdatePause = 200, ReplacementPause = 100;
constexpr const char* SornLibrary = "SornClient.DLL";

TWinCreateParams NewsParams() {
    TWinCreateParams params;
    params.style = style::Child | style::Visible | style::TabStop | style::Border;
    params.set = TWinCreateParams::Style;
    return params;
}

// Everything that goes wrong here has its line in this file, which each start makes anew.
void StartLog() {
    static bool isDone = false;
    constexpr const char* File = "debug.log";
    if (std::exchange(isDone, true)) return;
    if (platform::FileExists(File)) static_cast<void>(platform::DeleteFile(File));
    online::StartGlobalClock();  // by which the log tells its times
    online::OrvelleLog::Start(true);
    online::OrvelleLog::RemoveChannel(online::DefaultChannel);
    const online::Ref<online::LogSink> sink(new online::LogFileSink(true, online::TimeStamps::On));
    sink->SetPath(File);
    online::OrvelleLog::AddSink(online::DefaultChannel, sink);
}

// A launcher that is just closing gives way.
bool TakeMark(platform::InstanceMark& mark, const std::string& name) {
    constexpr uint32_t Patience = 1000, Pause = 50;
    for (uint32_t waited = 0; !mark.Take(name); waited += Pause) {
        if (platform::LastError() != platform::Error::SharingViolation || waited >= Patience) return false;
        platform::Sleep(Pause);
    }
    return true;
}

}  // namespace

Launcher::Launcher()
    : TModelessDlg(nullptr, platform::ResourceName(main_window::Dialog)),
      news(this, NewsParams(), urls, *this),
      next(this, main_window::Next),
      quit(this, main_window::Quit),
      support(this, main_window::Support),
      skin(*this, picture::WindowGround) {
    skin.SetLayout(TBitmapSkin::Layout::Stretched);
}

Launcher::~Launcher() = default;

// Start-up

void Launcher::OnSetup() {
    hasStarted = StartUp();
    if (hasStarted) {
        LayoutPhases();
    } else {
        hwnd.Post(platform::message::Close);
    }
}

bool Launcher::TakeMarks() {
    const bool isAlone = TakeMark(launcherMark, Strings().LauncherMutexName());
    if (!isAlone) Fail(AlreadyRunning);
    const bool mayPatch = TakeMark(patcherMark, Strings().PatcherMutexName());
    if (!mayPatch) Fail(PatchResourcesTaken);
    return isAlone && mayPatch;
}

bool Launcher::StartUp() {
    StartLog();
    SetText(TextOf(App().Module(), LauncherTitle));
    const TIcon icon(App().Module(), picture::LauncherIcon);
    for (const uintptr_t size : {1, 0})
        hwnd.Send(platform::message::SetIcon, size, static_cast<intptr_t>(icon.Handle().number));
    next.DisableWin();
    if (!TakeMarks()) return false;
    if (!BindSornClient(SornLibrary)) {
        Fail(InitializationError, platform::FromUtf8(SornLibrary));
        return false;
    }
    userAgent = Strings().UserAgent();
    if (!InitPhases()) return false;
    // A wrong option is told on the console; the others count.
    Agent().Parse(platform::ProgramArguments(), true);
    if (!platform::FileExists(LSettings::File)) {
        Fail(MissingFile, platform::FromUtf8(platform::FullPath(LSettings::File)));
        return false;
    }
    PostWithRetry(launcher_message::Begin);
    hwnd.SetTimer(UpdateTimer, UpdatePause);
    return true;
}

void Launcher::AddPhase(std::unique_ptr<LPhase> phase) {
    if (!phase || !phase->Create()) return;
    if (first) {
        first->AppendPhase(std::move(phase));
    } else {
        first = std::move(phase);
    }
}

void Launcher::LayoutPhases() {
    news.SetBounds(hwnd.Item(main_window::News).PlaceRect());
    const PixelRect room = hwnd.Item(main_window::Phase).PlaceRect();
    for (LPhase* each = first.get(); each; each = each->NextPhase()) {
        const platform::Size size = each->Hwnd().PlaceRect().Extent();
        const int32_t left = room.left + (room.Width() - size.width) / 2;
        // Tab walks through the page first.
        each->SetBounds(PixelRect::Of({left, room.top}, size), platform::OrderTop, platform::place::NoActivate);
    }
}

// From page to page

void Launcher::SetPhase(LPhase* phase) {
    next.DisableWin();
    if (current) {
        if (current->Hide()) {
            current->SaveProperties(Agent());
        } else {
            ReportMessage(Severity::Warning, TransitionError);
        }
    }
    current = phase;
    if (!current) {
        PostWithRetry(launcher_message::StartGame);
    } else if (current->LoadProperties(Agent())) {
        current->Show();
        // An Enter too many on the page before must not press a button here.
        if (!current->Hwnd().Holds(platform::FocusWindow())) news.Hwnd().Focus();
    } else {
        ReportMessage(Severity::Warning, InvalidState);
    }
}

void Launcher::Next() {
    if (current && !fallback && current->Commit(Agent())) SetPhase(current->NextPhase());
}

void Launcher::Quit() {
    if (current) current->Hide();
    Close();
}

void Launcher::Support() {
    OpenUrl(current ? current->DialogId() : LUrlTable::DefaultSupport);
}

std::string Launcher::Language() const {
    return platform::ToUtf8(TextOf(App().Module(), PageLanguage));
}

// Who has no browser reads it here.
void Launcher::OpenUrl(int32_t id) {
    opened = urls.OpenUrlExternally(id, opener) == 0 ? id : 0;
    if (opened == 0) news.OpenUrlSetting(id);
}

void Launcher::CheckOpener() {
    if (opened == 0 || !opener.Wait(0)) return;
    const int32_t id = std::exchange(opened, 0);
    if (opener.ExitCode() != 0) news.OpenUrlSetting(id);
}

void Launcher::ReportMessage(Severity severity, TextId id, std::u16string_view argument) {
    const std::u16string text = TextOf(App().Module(), id, argument);
    online::OrvelleLog::Report({1, online::DefaultChannel}, "%ls", text);
    ShowMessage(severity, text, id);
}

// Enter and Esc come as commands, too: the one is worth Next, which has its own, the other nothing.
bool Launcher::OnCommand(int32_t id) {
    constexpr int32_t OkId = 1, CancelId = 2;
    const auto send = [this](uint32_t code, uint32_t message) {
        if (current) {
            current->HandleEvent({LEvent::Navigation, code});
        } else {
            PostWithRetry(message);
        }
        return true;
    };
    switch (id) {
        case main_window::Quit: return send(navigation::Quit, launcher_message::Quit);
        case main_window::Support: return send(navigation::Support, launcher_message::Support);
        case main_window::Next: return send(navigation::Next, launcher_message::Next);
        case OkId:
        case CancelId: return true;
        default: return false;
    }
}

bool Launcher::OnAppMessage(TWinMessage& record) {
    switch (record.message) {
        case launcher_message::DisableNext: next.DisableWin(); return true;
        case launcher_message::EnableNext: next.EnableWin(); return true;
        case launcher_message::Next:
            if (current && record.wParam == static_cast<uintptr_t>(current->DialogId())) Next();
            return true;
        case launcher_message::Quit: Quit(); return true;
        case launcher_message::Begin:
            SetPhase(first.get());
            news.OpenUrlSetting(LUrlTable::News);
            return true;
        case launcher_message::StartGame:
            StartGame();
            Close();
            return true;
        case launcher_message::Support: Support(); return true;
        case launcher_message::FailAndQuit: {
            const auto code = static_cast<uint32_t>(record.lParam);
            ReportMessage(static_cast<Severity>(platform::LowWord(record.wParam)),
                          static_cast<TextId>(platform::HighWord(record.wParam)),
                          code ? DescribeResult(App().Module(), code) : std::u16string());
            Quit();
            return true;
        }
        case launcher_message::RefreshWorlds: Agent().RequestWorldList(Strings().SornProduct()); return true;
        case launcher_message::ReplaceLauncher: BeginReplacement(); return true;
        default: return false;
    }
}

bool Launcher::OnTimer(uintptr_t id) {
    if (id == UpdateTimer) {
        online::PublishGlobalTime();
        CheckOpener();
        Agent().Update();
    }
    if (id == ReplacementTimer && fallback && fallback->IsDone()) EndReplacement();
    return id == UpdateTimer || id == ReplacementTimer;
}

void Launcher::OnBeforeDetach() {
    hwnd.KillTimer(UpdateTimer);
    current = nullptr;
    while (first)
        first = first->TakeNext();
    // What is left to be done concerns no other launcher.
    launcherMark.Release();
    patcherMark.Release();
}

// A launcher that servers find too old

void Launcher::BeginReplacement() {
    if (fallback) return;
    if (current) current->Hide();
    next.DisableWin();
    // To be read as long as it takes.
    news.Write("<p>" + platform::ToUtf8(TextOf(App().Module(), ReplacementNeeded)) + "</p>");
    fallback = std::make_unique<PatchFallback>(Strings().FallbackPatchServer(), Strings().PatchProduct(),
                                               Strings().GetLanguageID());
    ReportMessage(Severity::Information, ReplacementNeeded);
    if (!fallback->Start()) return EndReplacement();
    hwnd.SetTimer(ReplacementTimer, ReplacementPause);
}

void Launcher::EndReplacement() {
    hwnd.KillTimer(ReplacementTimer);
    const online::Result result = fallback->Finish();
    if (online::Failed(result)) {
        Fail(ReplacementFailed);
    } else {
        ReportMessage(Severity::Information, LauncherWasPatched);
    }
    Close();
}

}  // namespace launcher
