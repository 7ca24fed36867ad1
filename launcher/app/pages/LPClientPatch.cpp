/*
 * Runs the patch driver from a window timer: the navigation event Go starts the timer and
 * connects, each tick calls driver.Update(), and the driver reports back through OnPatchEvent.
 * What it needs to connect is collected beforehand from the patch server events. The end of the
 * work is posted to the page as a message, and Finish then either sets isDone and goes on or has
 * the launcher quit so that files in use can be replaced. Every way out of the page goes through
 * StopPatching or Hide.
 */
#include "launcher/app/pages/LPClientPatch.h"

#include <cstdlib>

#include "launcher/app/pages/Dialogs.h"
#include "launcher/winlib/TWinApp.h"
#include "online/PSString.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/win/Theme.h"

namespace launcher {

using online::PSWideString;

namespace {

constexpr const char* MendLibrary = "MendClient.DLL";
constexpr uintptr_t WorkTimer = 17;
constexpr uint32_t WorkPause = 10;
constexpr uint32_t FinishMessage = 0x8069;  // to itself: the library must not be at work then

struct Row {
    online::Result result;
    TextId text;
};
// Searched by exact value in Fail, and several codes may share one text. A code without a row is
// shown as PatchProblem together with its number.
constexpr Row Failures[] = {
    {0x80030013, NoPermission},         {0x8003001D, NoPermission},   {0x80070005, NoPermission},
    {0x80070013, NoPermission},         {0x8007001D, NoPermission},   {0x80070058, NoPermission},
    {0x80070020, CloseTheGame},         {0x80070070, DiskFull},       {0x8007007E, NoDataFileLibrary},
    {0x800703EE, DataFileDamaged},      {0x8004F003, FileCorrupted},  {0x8004F00A, NoSelfPatchLibrary},
    {0x8004F00B, BadIterationListText}, {0x8004F00C, BadProductCode}, {0x8004F00E, FileNotDecrypted},
};

}  // namespace

void PatchProgressBar::OnSetup() {
    const TBitmap picture(App().Module().LoadBitmap(picture::ProgressTile), true);
    // Without the picture the tile stays empty, and Draw falls back to the system highlight
    // colour.
    if (picture) tile = TGdiObject(platform::CreatePatternBrush(picture.Handle()), true);
}

void PatchProgressBar::Draw(TDC& dc) {
    const platform::PixelRect area{0, 0, dc.Width(), dc.Height()};
    dc->Fill(area, tile ? tile.Handle() : platform::SystemBrush(platform::SystemColor::Highlight));
    // The tile covers the whole bar first, then the part not yet reached is painted over: at 25
    // percent of a 200 pixel bar this starts at x = 50. Multiplying before dividing matters, since
    // 25 / 100 would be 0 in integers.
    dc->Fill({area.Width() * Position() / 100, 0, area.right, area.bottom}, platform::theme::EdgeStrong());
    dc->FillRound(area, 0, platform::NoColor, platform::theme::Edge(), platform::theme::Hairline());
}

void PatchProgressBar::Advance(uint16_t percent) {
    // Progress often repeats the same whole percent, which needs no repaint.
    if (percent == Position()) return;
    SetPosition(percent);
    Invalidate(false);
}

LPClientPatch::LPClientPatch(TWin* parent, LauncherHost& host)
    : LPhase(parent, host, patch_page::Dialog), driver(*this), bar(this, patch_page::Bar) {}

void LPClientPatch::OnSetup() {
    LPhase::OnSetup();
    hwnd.Item(patch_page::Group).SetText(Text(FilePatching));
    bar.SetRange(0, 100);
}

// The answer comes as events, the last of which begins the work.
bool LPClientPatch::LoadProperties(LAgent& agent) {
    return agent.RequestPatchServerInfo(host.Strings().SornProduct());
}

void LPClientPatch::Show() {
    hwnd.Item(patch_page::Status).SetText(Text(CheckingForPatches));
    ShowWin();
    if (driver.BindMendClient(MendLibrary)) return;
    host.ReportMessage(LauncherHost::Severity::Failure, InitializationError, platform::FromUtf8(MendLibrary));
    RequestQuit();
}

// Stays false until Finish has found no pending files, so the page cannot be left forwards before
// that.
bool LPClientPatch::Commit(LAgent&) {
    return isDone;
}

bool LPClientPatch::Hide() {
    // The timer goes first, so that no tick calls Update on a driver that is already unbound.
    hwnd.KillTimer(WorkTimer);
    HideWin();
    driver.Unbind();
    return true;
}

bool LPClientPatch::HandleEvent(const LEvent& event) {
    if (event.category == LEvent::PatchServer) {
        const std::u16string& text = event.value.GetText();
        if (event.code == server_event::Ticket) driver.SetTicket(text);
        if (event.code == server_event::Address) driver.SetHostPort(text);
        if (event.code == server_event::SubscriptionName) driver.SetSubscriptionName(text);
        return true;
    }
    // Both events still go on to LPhase: it merely counts Go as handled, but turns Quit into the
    // request to quit, which therefore comes after the patching was stopped.
    if (event.category == LEvent::Navigation && event.code == navigation::Go) Begin();
    if (event.category == LEvent::Navigation && event.code == navigation::Quit) StopPatching();
    return LPhase::HandleEvent(event);
}

void LPClientPatch::Begin() {
    // A second Go changes nothing while work is under way or once it is complete.
    if (driver.IsBusy() || isDone) return;
    hwnd.SetTimer(WorkTimer, WorkPause);
    driver.Connect(host.Strings().PatchProduct(), host.Strings().GetLanguageID());
}

bool LPClientPatch::OnTimer(uintptr_t id) {
    if (id == WorkTimer) driver.Update();
    return id == WorkTimer;
}

bool LPClientPatch::OnAppMessage(TWinMessage& record) {
    if (record.message == FinishMessage) Finish();
    return record.message == FinishMessage;
}

void LPClientPatch::OnPatchEvent(const LEvent& event) {
    switch (event.code) {
        case patch_event::Began:
            begun = lastUpdate = platform::Ticks();
            bar.Advance(0);
            break;
        case patch_event::Progress: ShowProgress(event.value.GetDouble()); break;
        case patch_event::Ended: PostWithRetry(FinishMessage); break;
        case patch_event::Failed: Fail(static_cast<online::Result>(event.value.GetInt64())); break;
        default: break;
    }
}

// Calm enough to be read.
void LPClientPatch::ShowProgress(double percent) {
    constexpr uint32_t Pause = 1001;
    const uint32_t now = platform::Ticks();
    // The unsigned difference stays right when the tick counter wraps: from 0xFFFFFFFB to 5 it
    // gives 10. As Began also sets lastUpdate, nothing is shown during the first second.
    if (now - lastUpdate < Pause) return;
    lastUpdate = now;
    const uint64_t done = driver.BytesDone(), total = driver.BytesInAll();
    const auto show = [this](int32_t id, const PSWideString& text) { hwnd.Item(id).SetText(text.GetView()); };
    const auto kilobytes = [](uint64_t bytes) { return static_cast<uint32_t>(bytes / 1024); };
    show(patch_page::Downloaded, PSWideString::Format(Text(KilobytesDone).c_str(), kilobytes(done), kilobytes(total)));
    const uint32_t passed = (now - begun) / 1000;
    if (passed > 0 && done > 0) {
        // Assumes the average speed so far: 300 of 1200 MB in 60 s gives 1200 / 300 * 60 - 60 =
        // 180 s, shown as 3 minutes and 0 seconds. The test above keeps done from being a zero
        // divisor, and the clamp holds the result between 0 and 99:59:59.
        const double rest = static_cast<double>(total) / static_cast<double>(done) * passed - passed;
        const auto left = static_cast<uint32_t>(std::clamp(rest, 0.0, 359999.0));
        const uint32_t hours = left / 3600, minutes = left / 60 % 60, seconds = left % 60;
        show(patch_page::TimeLeft, hours > 0 ? PSWideString::Format(Text(HoursLeft).c_str(), hours, minutes, seconds)
                                   : minutes > 0 ? PSWideString::Format(Text(MinutesLeft).c_str(), minutes, seconds)
                                                 : PSWideString::Format(Text(SecondsLeft).c_str(), seconds));
    }
    bar.Advance(static_cast<uint16_t>(std::clamp(percent, 0.0, 100.0)));
}

// Files that were in use, as the launcher's own, are replaced when it has ended, and it is started again.
void LPClientPatch::Finish() {
    hwnd.KillTimer(WorkTimer);
    bar.Advance(100);
    // Pending files are those that could not be replaced while in use. Only without them does the
    // page count as done, and isDone must be set before RequestNext because Commit answers with
    // it.
    isDone = !driver.HasPendingFiles();
    if (isDone) return RequestNext();
    if (driver.AreFilesInUse()) {
        ShowFailure(CloseTheGame);
        return RequestQuit();
    }
    ShowInfo(LauncherWasPatched);
    // The launcher quits whether or not this succeeds; a failure is only reported first.
    if (const online::Result result = driver.SelfPatch(); result != online::Ok)
        host.ReportMessage(LauncherHost::Severity::Failure, CouldNotSelfPatch, DescribeResult(App().Module(), result));
    RequestQuit();
}

void LPClientPatch::Fail(online::Result why) {
    hwnd.Item(patch_page::Status).SetText(Text(PatchFailed));
    const auto* const known = std::ranges::find(Failures, why, &Row::result);
    const bool isKnown = known != std::end(Failures);
    // A known code is sent as its own text with 0 for the number, an unknown one as PatchProblem
    // with the code itself. The row is read only if the search found one.
    Tell(launcher_message::FailAndQuit, platform::Words(0, isKnown ? known->text : PatchProblem), isKnown ? 0 : why);
}

// What was applied is undone before the launcher goes. A patch that does not stop must not keep it.
void LPClientPatch::StopPatching() {
    constexpr uint32_t Patience = 20'000, Pause = 20;
    if (!driver.IsBusy()) return;
    driver.Abort();
    const uint32_t asked = platform::Ticks();
    // This loop keeps the window's timer from being served, so it has to call Update itself for
    // the abort to get anywhere. It gives up after 20 seconds.
    while (driver.IsBusy() && platform::Ticks() - asked < Patience) {
        driver.Update();
        platform::Sleep(Pause);
    }
    // Ends the process at once, without running destructors, which could otherwise wait on the
    // same work again.
    if (driver.IsBusy()) std::_Exit(0);
}

}  // namespace launcher
