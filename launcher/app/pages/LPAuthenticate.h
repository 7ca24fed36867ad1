#pragma once

// The first page: who wants to play, and where.

#include "launcher/app/LBitmapButton.h"
#include "launcher/app/pages/Dialogs.h"
#include "launcher/app/pages/LPhase.h"
#include "launcher/winlib/TComboBox.h"
#include "launcher/winlib/TLineEdit.h"

namespace launcher {

class LPAuthenticate : public LPhase {
public:
    LPAuthenticate(TWin* parent, LauncherHost& host);

    bool LoadProperties(LAgent& agent) override;
    void Show() override;
    bool Commit(LAgent& agent) override;
    bool Hide() override;
    void SaveProperties(LAgent& agent) override;
    bool HandleEvent(const LEvent& event) override;
    void DisableNext() override;
    void EnableNext() override;

    bool OnCommand(int32_t id) override;
    bool OnControlCommand(int32_t id, platform::Window control, uint32_t code) override;

private:
    struct TDataCenterInfo {
        std::u16string name;
        std::u16string address;
        int32_t port;
    };

    void LoadDataCenters();
    void FillLists();
    void ApplyDataCenter();
    void UpdateNext();
    void SetBusy(bool busy);  // while it is, nothing can be changed

    std::vector<TDataCenterInfo> centers;
    int32_t center = -1, continent = -1;  // -1: not chosen yet
    bool isBusy = false;
    bool isIn = false;  // the service knows the player

    TLineEdit userName, password;
    TComboBox centerList, continentList;
    LBitmapButton next;
    TBtn newPlayer, forgot, maintain;
};

}  // namespace launcher
