#pragma once

// What the pages ask of the launcher that shows them.

#include "launcher/app/LMessageBox.h"
#include "launcher/app/agent/LAgent.h"
#include "launcher/app/pages/Texts.h"
#include "launcher/app/pages/ZR2LauncherStrings.h"

namespace launcher {

// Where the log-in service lies.
struct ZR2SornInfo {
    std::string host;
    uint32_t port = 0;
};

class LauncherHost {
public:
    using Severity = LMessageBox::Severity;

    virtual LAgent& Agent() = 0;
    virtual ZR2LauncherStrings& Strings() = 0;
    virtual ZR2SornInfo& SornInfo() = 0;
    virtual void ReportMessage(Severity severity, TextId id, std::u16string_view argument = {}) = 0;
    virtual void OpenUrl(int32_t id) = 0;  // in the user's browser

protected:
    ~LauncherHost() = default;
};

// What pages post to the launcher's window.
namespace launcher_message {
constexpr uint32_t DisableNext = 0x8065;
constexpr uint32_t EnableNext = 0x8066;
constexpr uint32_t Next = 0x8067;  // first: the dialog id of the page that is done
constexpr uint32_t Quit = 0x8068;
constexpr uint32_t Begin = 0x8069;
constexpr uint32_t StartGame = 0x806A;
constexpr uint32_t Support = 0x806B;
constexpr uint32_t FailAndQuit = 0x806F;  // first: Severity, high word the text; second: a result to be put in, or 0
constexpr uint32_t RefreshWorlds = 0x8070;
constexpr uint32_t ReplaceLauncher = 0x8071;
}  // namespace launcher_message

}  // namespace launcher
