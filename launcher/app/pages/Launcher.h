#pragma once

// The launcher's window: news on the left, one page at a time on the right. It leads from page to page; behind the last
// one it starts the game and closes. What is particular to the product stands in ZR2Launcher.

#include "launcher/app/LBitmapButton.h"
#include "launcher/app/LNewsPane.h"
#include "launcher/app/agent/PatchFallback.h"
#include "launcher/app/pages/LPhase.h"
#include "launcher/winlib/TBitmapSkin.h"
#include "platform/Process.h"

namespace launcher {

class Launcher : public TModelessDlg, public LauncherHost, private LNewsHost {
public:
    Launcher();
    ~Launcher() override;

    // False when start-up found a reason to close, and has told it.
    bool HasStarted() const { return hasStarted; }

    void SetPhase(LPhase* phase);  // null: behind the last one
    void Next();
    void Quit();
    void Support();

    ZR2SornInfo& SornInfo() override { return sornInfo; }
    void ReportMessage(Severity severity, TextId id, std::u16string_view argument = {}) override;
    void OpenUrl(int32_t id) override;

    const char* GetClassName() const override { return "Launcher"; }
    void OnSetup() override;
    bool OnCommand(int32_t id) override;
    bool OnAppMessage(TWinMessage& message) override;
    bool OnTimer(uintptr_t id) override;
    void OnBeforeDetach() override;

protected:
    // Adds the pages and what they need.
    virtual bool InitPhases() = 0;
    virtual bool StartGame() = 0;
    virtual void ShowMessage(Severity severity, const std::u16string& text, TextId id) = 0;
    virtual bool BindSornClient(const std::string& name) = 0;

    void AddPhase(std::unique_ptr<LPhase> phase);
    // Who hears of the log-in service. Nobody does while a newer launcher is fetched.
    LPhase* CurrentPhase() const { return fallback ? nullptr : current; }

    LUrlTable urls;

private:
    bool StartUp();
    bool TakeMarks();
    void LayoutPhases();
    void Fail(TextId id, std::u16string_view argument = {}) { ReportMessage(Severity::Failure, id, argument); }
    std::string UserAgent() const override { return userAgent; }
    std::string Language() const override;
    void DownloadReplacement() override { PostWithRetry(launcher_message::ReplaceLauncher); }
    void CheckOpener();
    void BeginReplacement();
    void EndReplacement();

    std::string userAgent;
    std::unique_ptr<LPhase> first;
    LPhase* current = nullptr;
    ZR2SornInfo sornInfo;
    platform::InstanceMark launcherMark, patcherMark;
    std::unique_ptr<PatchFallback> fallback;
    platform::WorkerThread opener;
    int32_t opened = 0;  // the address that the opener has, until it ends
    bool hasStarted = false;
    LNewsPane news;
    LBitmapButton next, quit, support;
    TTintedBitmapSkin skin;
};

}  // namespace launcher
