#pragma once

// The last page: into which world. The log-in service names its server, and the game can start.

#include "launcher/app/LBitmapButton.h"
#include "launcher/app/pages/LPhase.h"
#include "launcher/app/pages/LWorldList.h"
#include "launcher/winlib/TTabControl.h"

namespace launcher {

class LPSelect : public LPhase {
public:
    LPSelect(TWin* parent, LauncherHost& host);

    bool LoadProperties(LAgent& agent) override;
    void Show() override;
    bool Commit(LAgent& agent) override;
    bool Hide() override;
    void SaveProperties(LAgent& agent) override;
    bool HandleEvent(const LEvent& event) override;
    void OnWorldsChanged(LAgent& agent) override;

    void OnSetup() override;
    bool OnTimer(uintptr_t id) override;
    bool OnAppMessage(TWinMessage& message) override;
    bool OnCommand(int32_t id) override;

private:
    void FillLists(LAgent& agent);
    void CreateShortcut();

    TTabControl tabs;
    LWorldList worlds;
    LBitmapButton shortcut;
};

}  // namespace launcher
