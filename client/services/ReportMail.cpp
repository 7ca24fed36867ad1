/*
 * Mails reports to one address and tells the user whether sending worked. AskAndMailReport first
 * asks for a description, and its dialog's Send command builds the body and hands it to
 * MailReport; the plain report dialog calls MailReport directly with a body of its own.
 * SetReportAddress has to come before the mail it should affect and ignores an empty address,
 * keeping the one in force.
 */
#include "client/services/ReportMail.h"

#include "core/RegistryValues.h"
#include "platform/CodePage.h"
#include "platform/Mail.h"
#include "platform/win/Dialog.h"
#include "platform/win/MessageBox.h"
#include "platform/win/TextDialog.h"

namespace {

std::string mailAddress = "crash-reports@brasken.example";

std::string ToMailText(const PString& text) {
    return platform::ToUtf8(text.ToWide().AsView());
}

// Puts the user's words ahead of the report, and includes the stack even if the dialog on screen
// hides it.
PString Body(const PString& caption, const ReportRecord& record, const PString& description) {
    PString body;
    body.Format("User description of how it happened:\n\n%s\n\n%s %s:\n\n%s\n\n\n\n%s", description,
                record.ProgramName(), caption, record.Summary(), record.Detail());
    return body;
}

}  // namespace

void SetReportAddress(const std::string& address) {
    if (!address.empty()) mailAddress = address;
}

bool MailReport(platform::Window owner, const PString& subject, const PString& body) {
    uint32_t flag = 0;
    // Only a nonzero GuiEmail value turns this on; a missing one leaves it off.
    const bool isShownFirst =
        RegistryReadDword("SOFTWARE\\Brasken", "GuiEmail", flag, platform::Hive::LocalMachine) && flag != 0;
    std::string error;
    if (!platform::SendMail({mailAddress, ToMailText(subject), ToMailText(body), isShownFirst}, error)) {
        platform::ShowMessageBox(platform::Widen(error), u"Couldn't Send E-mail Report", platform::message_box::TopMost,
                                 owner);
        return false;
    }
    platform::ShowMessageBox(u"Thank you for sending the crash report! You're a swell person.",
                             u"E-mail Successfully Sent", platform::message_box::TopMost, owner);
    return true;
}

bool AskAndMailReport(platform::Window owner, const PString& caption, const ReportRecord& record) {
    enum Id : int32_t { Send = 1, Description = 103 };
    PString subject;
    subject.Format("%s %s Report", record.ProgramName(), caption);

    platform::TextDialog dialog{
        .title = u"Send E-mail Crash Report",
        .label =
            u"In the following box, please describe what you were doing when the game crashed. Examples are \"My "
            u"character was performing such-and-such maneuver\" or \"I had just been killed by a skarn.\" Please be as "
            u"specific as possible. If you don't remember what you were doing when it crashed, that's okay; just leave "
            u"this box blank. Press the \"Send E-mail\" button when you are ready to send the e-mail to Brasken.",
        .textId = Description,
        .isEditable = true,
        .buttons = {{Send, u"Send &E-mail"}, {platform::TextDialog::CloseId, u"&Cancel"}}};
    dialog.onCommand = [&](platform::Window window, int32_t id) {
        if (id == Send) {
            // Has to be read while the dialog is open, since the text lives in its window.
            const wpstring description(window.Item(Description).Text().c_str());
            MailReport(window, subject, Body(caption, record, description.ToNarrow()));
        }
        platform::EndDialog(window, id);
    };
    // Tells whether Send was chosen, not whether the mail got through; MailReport has already told
    // the user that.
    return platform::RunTextDialog(dialog, owner) == Send;
}
