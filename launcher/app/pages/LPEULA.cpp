/*
 * Shows the licence and lets the player go on while the accept box is checked. The box is enabled
 * once the text has been seen to its end, and Next follows its state. If the version in the ini
 * file equals the one kept in the settings, Show accepts and goes on by itself; SaveProperties
 * stores that version.
 */
#include "launcher/app/pages/LPEULA.h"

#include <algorithm>

#include "launcher/app/agent/LSettings.h"
#include "launcher/app/pages/Dialogs.h"
#include "launcher/winlib/TFile.h"
#include "platform/CodePage.h"
#include "platform/Format.h"
#include "platform/win/Theme.h"

namespace launcher {

namespace {

constexpr const char* VersionFile = "./EulaVersion.ini";
constexpr const char* AcceptedKey = "LastAcceptedEulaVersion";

}  // namespace

LPEULA::LPEULA(TWin* parent, LauncherHost& host)
    : LPhase(parent, host, licence_page::Dialog), text(this, licence_page::Text), accept(this, licence_page::Accept) {
    text.Params().style |= platform::style::TabStop | platform::style::Border | platform::edit::MultiLine;
}

void LPEULA::OnSetup() {
    LPhase::OnSetup();
    const int32_t gap = platform::theme::Scaled(8);
    const platform::PixelRect box = accept.Hwnd().PlaceRect();
    text.SetBounds({0, hwnd.Item(Heading).PlaceRect().bottom + gap, box.right, box.top - gap}, platform::OrderTop, 0);
    text.SetReadOnly(true);
}

bool LPEULA::LoadProperties(LAgent& agent) {
    if (agent.IsSet(property::AcceptEula)) Accept();
    if (agent.IsSet(property::SkipEula)) RequestNext();
    return true;
}

void LPEULA::Show() {
    constexpr int64_t UsualLimit = 65535;
    TWFile file;
    const bool isThere = file.Open(platform::ToUtf8(Text(LicenceFile)).c_str());
    // Set before the text is streamed in, so that a long licence is not cut off: a file of 200000
    // bytes raises the limit to 200000.
    text.SetLimit(static_cast<size_t>(isThere ? std::max(UsualLimit, file.Size()) : UsualLimit));
    if (!isThere || !text.StreamIn(file, true)) text.SetText(Text(NoLicenceFile));
    version = platform::ReadIniInt(VersionFile, "EULA", "Version", -1);
    ShowWin();
    // A box already checked by LoadProperties stays enabled even if the end was not seen.
    text.IsEndSeen() || IsAccepted() ? accept.EnableWin() : accept.DisableWin();
    text.Hwnd().Focus();
    // Both reads fall back to -1, so without the first test a missing version and a missing
    // setting would match and accept the licence.
    if (version == -1 || version != LSettings::GetInt(AcceptedKey, -1)) return;
    Accept();
    RequestNext();
}

void LPEULA::Accept() {
    accept.EnableWin();
    // Setting the check by message sends no Clicked notification, so Next has to be enabled
    // separately.
    accept.Hwnd().Send(platform::button::SetCheck, 1);
    EnableNext();
}

bool LPEULA::IsAccepted() const {
    return accept.Hwnd().Send(platform::button::GetCheck) == 1;
}

bool LPEULA::Hide() {
    HideWin();
    return true;
}

void LPEULA::SaveProperties(LAgent& agent) {
    agent.SetProperty(property::AcceptEula, LValue::OfBool(true));
    agent.SetProperty(property::SkipEula, LValue::OfBool(true));
    const std::u16string number = platform::FromUtf8(platform::Format("%d", version));
    static_cast<void>(LSettings::Write({{AcceptedKey, number}}));  // then it is shown again the next time
}

bool LPEULA::OnControlCommand(int32_t id, platform::Window control, uint32_t code) {
    if (id == licence_page::Text) {
        // Any notification from the text serves as an occasion to look; once enabled, the box is
        // not disabled here again.
        if (!accept.Hwnd().IsEnabled() && text.IsEndSeen()) accept.EnableWin();
        return true;
    }
    if (id != licence_page::Accept || code != platform::button::Clicked)
        return LPhase::OnControlCommand(id, control, code);
    IsAccepted() ? EnableNext() : DisableNext();
    return true;
}

}  // namespace launcher
