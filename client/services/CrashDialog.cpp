/*
 * Asks the user what to do about a failure and turns the dialog's result into a ReportChoice.
 * RunThreaded moves Run to a dialog thread; Run shows the simple dialog first, unless the registry
 * marks an advanced user, and then loops over the advanced one until a final result comes back.
 * Both dialogs work on one Failure, which carries the options, whether the stack is shown and the
 * keys held at the last advanced command. When Run can show nothing, AskInBox puts the question in
 * a message box.
 */
#include "client/services/CrashDialog.h"

#include "client/services/DialogThread.h"
#include "client/services/EmergencyCleanup.h"
#include "client/services/ReportFlags.h"
#include "client/services/ReportMail.h"
#include "client/services/StepAsideHooks.h"
#include "core/RegistryValues.h"
#include "platform/win/Clipboard.h"
#include "platform/win/Dialog.h"
#include "platform/win/HeldKeys.h"
#include "platform/win/MessageBox.h"
#include "platform/win/TextDialog.h"

namespace {

using platform::TextDialog;
using platform::Window;

// Buttons and dialog results share these numbers. Ignore takes the dialog's CloseId, so closing
// the advanced dialog counts as ignoring where that is allowed.
enum Id : int32_t {
    Mail = 1,
    Ignore = TextDialog::CloseId,
    Copy = 101,
    Debug = 102,
    ShowStack = 103,
    Quit = 104,
    Text = 110,
    Advanced = 151
};
// Equal to Mail, yet a result of 1 is unambiguous, because Mail never ends a dialog.
constexpr intptr_t Ended = 1;

bool RegistryFlag(const char* name) {
    uint32_t value = 0;
    return RegistryReadDword("SOFTWARE\\Brasken", name, value, platform::Hive::LocalMachine) && value != 0;
}

// Holds caption and record by reference, so both must outlive the dialogs. The held keys stay
// false until the advanced dialog gets a command.
struct Failure {
    const PString& caption;
    const ReportRecord& record;
    uint32_t options;
    bool showsStack;
    CrashDialog::HeldKeys held{};

    PString Report() const {
        PString text;
        text.Format("%s\n\n\n\n%s", record.Summary(), record.Detail(showsStack));
        return text;
    }
};

// Focus moves to the item next before the mail button is disabled, since a disabled control that
// keeps the focus would leave the keyboard without effect. If the user backs out of the question,
// the button stays usable.
void MailOnce(Window window, const Failure& failure, int32_t next) {
    if (!AskAndMailReport(window, failure.caption, failure.record)) return;
    window.Item(next).Focus();
    window.Item(Mail).Enable(false);
}

void CopyReport(Window window, const Failure& failure) {
    const bool isCopied = platform::SetClipboardText(failure.Report().ToWide().AsView());
    platform::ShowMessageBox(isCopied ? u"Report was copied to the clipboard" : u"Could not write to clipboard",
                             isCopied ? u"Clipboard Copy Complete" : u"Clipboard Copy Failed",
                             platform::message_box::TopMost, window);
}

intptr_t RunSimple(const Failure& failure) {
    PString title, text;
    title.Format("%s %s", failure.record.ProgramName(), failure.caption);
    text.Format(
        "An error has occurred, and the program will now end. The error information is:\n\n%s\n\n\n"
        "Press \"Send E-mail\" to e-mail a crash report to Brasken.\n"
        "Press \"End Program\" to just end the program immediately.\n",
        failure.record.Summary());
    TextDialog dialog{.title = title.ToWide().Text(),
                      .text = text.ToWide().Text(),
                      .textId = Text,
                      .buttons = {{Mail, u"Send &E-mail..."}, {Quit, u"&End Program"}, {Advanced, u"&Advanced..."}}};
    dialog.onCommand = [&](Window window, int32_t id) {
        if (id == Mail) MailOnce(window, failure, Quit);
        if (id == Quit) platform::EndDialog(window, Ended);
        if (id == Advanced) platform::EndDialog(window, Advanced);
    };
    return platform::RunTextDialog(dialog);
}

intptr_t RunAdvanced(Failure& failure) {
    const bool canDebug = !(failure.options & CrashDialog::CannotDebug);
    const bool canIgnore = !(failure.options & CrashDialog::CannotIgnore);
    PString title;
    title.Format("%s (pid %d) %s", failure.record.ProgramName(), failure.record.ProcessId(), failure.caption);
    TextDialog dialog{.title = title.ToWide().Text(), .label = u"An error has occurred, and the program will now end."};
    if (!canDebug) dialog.label += u"  This error cannot be debugged.";
    if (!canIgnore) dialog.label += u"  This error cannot be ignored.";
    dialog.label += u"\nA crash report follows:";
    dialog.text = failure.Report().ToWide().Text();
    dialog.textId = Text;
    dialog.buttons = {{Mail, u"Send &E-mail..."},
                      {Copy, u"&Copy to Clipboard"},
                      {Debug, u"&Debug", canDebug},
                      {Ignore, u"&Ignore", canIgnore}};
    // The text is fixed once the dialog is built, so the stack appears by ending with ShowStack
    // and letting Run build another dialog, which lacks this button.
    if (!failure.showsStack) dialog.buttons.push_back({ShowStack, u"&Show Stack"});
    dialog.buttons.push_back({Quit, u"&Quit"});
    dialog.onCommand = [&](Window window, int32_t id) {
        if (id == Mail) MailOnce(window, failure, Copy);
        if (id == Copy) CopyReport(window, failure);
        // Read at each command and before EndDialog, so what remains are the keys of the command
        // that ended the dialog.
        failure.held = CrashDialog::HeldKeys::Now();
        if (id == Quit) platform::EndDialog(window, Ended);
        // Ignore is tested again because its id can arrive without its button, which is merely
        // disabled when ignoring is not allowed.
        if (id == Debug || id == ShowStack || (id == Ignore && canIgnore)) platform::EndDialog(window, id);
    };
    return platform::RunTextDialog(dialog);
}

ReportChoice AskInBox(const PString& caption, const PString& summary, uint32_t options) {
    namespace box = platform::message_box;
    // The box has fixed captions, so Abort stands for ending and Retry for debugging; the third
    // button, Ignore, is preselected.
    constexpr uint32_t Question = box::AbortRetryIgnore | box::IconQuestion | box::ThirdButton;
    const uint32_t buttons = options & CrashDialog::CannotDebug ? box::Ok : Question;
    switch (platform::ShowMessageBox(summary.ToWide().AsView(), caption.ToWide().AsView(), box::TopMost | buttons)) {
        case platform::BoxAnswer::Abort: return ReportChoice::End;
        case platform::BoxAnswer::Retry: return ReportChoice::Debug;
        case platform::BoxAnswer::Ignore: return ReportChoice::Ignore;
        default: return ReportChoice::NothingShown;
    }
}

}  // namespace

CrashDialog::HeldKeys CrashDialog::HeldKeys::Now() {
    return {platform::IsShiftHeld(), platform::IsControlHeld()};
}

ReportChoice CrashDialog::Run(const PString& caption, const ReportRecord& record, uint32_t options, HeldKeys* held) {
    const StepAsideGuard stepAside(StepAsideGuard::Pair::Inline);
    Failure failure{caption, record, options,
                    !ReportFlags::Test(ReportFlags::HideStack) || RegistryFlag("AlwaysShowStack")};
    intptr_t result = Advanced;
    if (!RegistryFlag("AdvancedUser")) result = RunSimple(failure);
    // Takes two rounds at most. After the simple dialog answers 151, the advanced one may answer
    // 103; showsStack then becomes true, the next dialog has no such button, and its result leaves
    // the loop.
    while (result == Advanced || result == ShowStack) {
        if (result == ShowStack) {
            failure.showsStack = true;
            CrashReporter::DebugPrint("Printing report a second time with stack:\n%s", record.Detail());
        }
        result = RunAdvanced(failure);
    }
    if (held) *held = failure.held;
    switch (result) {
        case Ended: return ReportChoice::End;
        case Ignore: return ReportChoice::Ignore;
        case Debug: return ReportChoice::Debug;
        default: return ReportChoice::NothingShown;
    }
}

ReportChoice CrashDialog::RunThreaded(const PString& caption, const ReportRecord& record, uint32_t options,
                                      HeldKeys* held) {
    // A failure during cleanup gets no dialog. End makes FailAssertion call QuickExit, whose
    // RunAll then returns at once, so the process exits.
    if (EmergencyCleanup::HasBegun()) return ReportChoice::End;
    const StepAsideGuard stepAside(StepAsideGuard::Pair::Threaded);
    ReportChoice choice = ReportChoice::NothingShown;
    RunOnDialogThread([&] {
        choice = Run(caption, record, options, held);
        if (choice != ReportChoice::NothingShown) return;
        choice = AskInBox(caption, record.Summary(), options);
        if (held) *held = HeldKeys::Now();
    });
    return choice;
}
