#pragma once

// The last page: into which world. The log-in service names its server, and the game can start.

#include "launcher/app/LBitmapButton.h"
#include "launcher/app/pages/LCharacterList.h"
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
    bool OnNotifyDefault(uintptr_t id, platform::NotifyHeader& header, intptr_t& result) override;

private:
    void FillLists(LAgent& agent);
    void FillWorlds(LAgent& agent);
    void FillCharacters(LAgent& agent);
    bool ShowsCharacters() const { return characters && tabs.Selected() == CharactersPlace; }
    LCandidateList& ShownList();
    void ShowList();
    void CreateShortcut();

    static constexpr int32_t CharactersPlace = 1;  // among the tabs

    TTabControl tabs;
    LWorldList worlds;
    std::unique_ptr<LCharacterList> characters;  // from the first that the service tells of
    LBitmapButton shortcut;
    bool isEntering = false;  // the service was asked for the world's server; if it names none, the launcher ends
};

}  // namespace launcher
