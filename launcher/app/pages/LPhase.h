#pragma once

// A page of the launcher, of which one is shown at a time. The launcher calls, in this order: LoadProperties and Show
// when the page becomes current; Commit when the user wants to go on; Hide and SaveProperties when it is left.

#include <memory>

#include "launcher/app/agent/LEvent.h"
#include "launcher/app/pages/LauncherHost.h"
#include "launcher/winlib/TDlg.h"

namespace launcher {

class LPhase : public TChildDlg {
public:
    static constexpr int32_t Heading = 1100;  // of every page's template; in larger letters

    LPhase(TWin* parent, LauncherHost& host, int32_t dialogId);

    int32_t DialogId() const { return dialogId; }
    // Each owns the one behind it.
    LPhase* NextPhase() const { return next.get(); }
    void AppendPhase(std::unique_ptr<LPhase> phase);
    std::unique_ptr<LPhase> TakeNext() { return std::move(next); }

    virtual bool LoadProperties(LAgent& agent) = 0;  // false: the page cannot begin
    virtual void Show() = 0;
    virtual bool Commit(LAgent& agent) = 0;  // false: the page is not done
    virtual bool Hide() = 0;
    virtual void SaveProperties(LAgent& agent) = 0;
    // False leaves the event to the launcher.
    virtual bool HandleEvent(const LEvent& event);
    // The log-in service has told the worlds anew.
    virtual void OnWorldsChanged(LAgent& /*agent*/) {}

    virtual void DisableNext() { Tell(launcher_message::DisableNext); }
    virtual void EnableNext() { Tell(launcher_message::EnableNext); }
    // Asked twice, the launcher leaves this page and stays on the next one.
    void RequestNext() { Tell(launcher_message::Next, static_cast<uintptr_t>(dialogId)); }
    void RequestQuit() { Tell(launcher_message::Quit); }
    void ShowInfo(TextId id) { host.ReportMessage(LauncherHost::Severity::Information, id); }
    void ShowFailure(TextId id) { host.ReportMessage(LauncherHost::Severity::Failure, id); }

    const char* GetClassName() const override { return "LPhase"; }
    void OnSetup() override;

protected:
    bool Tell(uint32_t message, uintptr_t first = 0, intptr_t second = 0);
    std::u16string Text(TextId id) const;

    LauncherHost& host;

private:
    const int32_t dialogId;
    std::unique_ptr<LPhase> next;
};

}  // namespace launcher
