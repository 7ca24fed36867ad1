/*
 * Shows a text with the caller's buttons on a dialog thread and reports which was pressed, whether
 * time ran out and whether the report was mailed. Both guards are held by the calling thread for
 * the whole wait, since Run takes none.
 */
#include "client/services/PlainReportDialog.h"

#include "client/services/DialogThread.h"
#include "client/services/ReportMail.h"
#include "client/services/StepAsideHooks.h"
#include "platform/win/Dialog.h"
#include "platform/win/TextDialog.h"

namespace {

enum PlainItem : int32_t { PlainText = 90, PlainMail = 100, FirstButton = 101 };

PlainReportAnswer Run(const PlainReport& report) {
    platform::TextDialog dialog{.title = report.title.ToWide().Text(),
                                .text = report.text.ToWide().Text(),
                                .textId = PlainText,
                                .timeout = report.timeout};
    if (!report.mailBody.IsEmpty()) dialog.buttons.push_back({PlainMail, u"Send &E-mail"});
    // Ids count up from 101, so the second button has id 102 and is answered as 102 - 101 = 1.
    for (int32_t id = FirstButton; const PString& caption : report.buttons)
        dialog.buttons.push_back({id++, caption.ToWide().Text()});

    PlainReportAnswer answer;
    dialog.onCommand = [&](platform::Window window, int32_t id) {
        if (id == PlainMail) {
            // A failed mail leaves the dialog as it was, so the user can try again.
            if (!MailReport(window, report.mailSubject, report.mailBody)) return;
            answer.isMailed = true;
            window.Item(FirstButton).Focus();
            window.Item(PlainMail).Enable(false);
        } else if (id >= FirstButton || id == platform::TextDialog::TimeoutId) {
            answer.hasTimedOut = id == platform::TextDialog::TimeoutId;
            answer.button = answer.hasTimedOut ? -1 : id - FirstButton;
            platform::EndDialog(window, 1);
        }
    };
    // If no dialog appears, the answer keeps its defaults, with button at -1.
    platform::RunTextDialog(dialog);
    return answer;
}

}  // namespace

PlainReportAnswer RunPlainReportDialog(const PlainReport& report) {
    const StepAsideGuard stepAside(StepAsideGuard::Pair::Threaded);
    const StepAsideGuard stepAsideInline(StepAsideGuard::Pair::Inline);
    PlainReportAnswer answer;
    RunOnDialogThread([&] { answer = Run(report); });
    return answer;
}
