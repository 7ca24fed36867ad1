#pragma once

// The page on which the game's files are brought up to date. It works by itself and goes on when it is done.

#include "launcher/app/agent/LSetClient.h"
#include "launcher/app/pages/LPhase.h"
#include "launcher/winlib/TControl.h"

namespace launcher {

// Painted from a picture, as far as the work has come.
class PatchProgressBar : public TProgressBar {
public:
    using TProgressBar::TProgressBar;

    void OnSetup() override;
    bool OnPaint(uintptr_t given) override { return TWin::OnPaint(given); }
    bool OnEraseBackground(TDC&) override { return true; }
    void Draw(TDC& dc) override;
    void Advance(uint16_t percent);

private:
    TGdiObject tile;
};

class LPClientPatch : public LPhase, private LSetClient::Listener {
public:
    LPClientPatch(TWin* parent, LauncherHost& host);
    ~LPClientPatch() override { StopPatching(); }

    bool LoadProperties(LAgent& agent) override;
    void Show() override;
    bool Commit(LAgent& agent) override;
    bool Hide() override;
    void SaveProperties(LAgent&) override {}
    bool HandleEvent(const LEvent& event) override;

    void OnSetup() override;
    bool OnTimer(uintptr_t id) override;
    bool OnAppMessage(TWinMessage& message) override;
    void OnBeforeDetach() override { StopPatching(); }

private:
    void OnPatchEvent(const LEvent& event) override;
    void Begin();
    void ShowProgress(double percent);
    void Finish();
    void Fail(online::Result why);
    void StopPatching();

    LSetClient driver;
    PatchProgressBar bar;
    uint32_t begun = 0;
    uint32_t lastUpdate = 0;
    bool isDone = false;
};

}  // namespace launcher
