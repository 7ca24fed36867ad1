#pragma once

// The licence. Who has read it to its end may accept it; a version that was accepted before passes by itself.

#include "launcher/app/LTrackingRichEdit.h"
#include "launcher/app/pages/LPhase.h"
#include "launcher/winlib/TControl.h"

namespace launcher {

class LPEULA : public LPhase {
public:
    LPEULA(TWin* parent, LauncherHost& host);

    bool LoadProperties(LAgent& agent) override;
    void Show() override;
    bool Commit(LAgent&) override { return IsAccepted(); }
    bool Hide() override;
    void SaveProperties(LAgent& agent) override;

    void OnSetup() override;
    bool OnControlCommand(int32_t id, platform::Window control, uint32_t code) override;

private:
    bool IsAccepted() const;
    void Accept();

    LTrackingRichEdit text;
    TBtn accept;
    int version = -1;
};

}  // namespace launcher
