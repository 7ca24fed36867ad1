/*
 * Lets scripts press the buttons of the missing-data dialog and checks what the reporter answers
 * and remembers. A script has to be started before the report it is meant for, because the report
 * returns with the user's answer.
 */
#include <gtest/gtest.h>

#include "client/data/MissingDataDialog.h"
#include "platform/win/Display.h"
#include "platform/win/Script.h"

namespace {

TEST(MissingDataDialogTest, TheUserDecidesWhatIsShownAgain) {
    platform::UsePictureDisplay();
    DataErrorReporter::SetDialog(MissingDataDialog);
    DataErrorReporter reporter(ReportMode::Dialog);

    ASSERT_TRUE(platform::StartScript("wait 104; click 102"));  // Ignore, where quitting is not allowed
    EXPECT_EQ(reporter.ReportDataError("no mesh", "hat.setup"), ReportAnswer::Ignore);
    EXPECT_EQ(reporter.ReportDataError("no mesh", "hat.setup"), ReportAnswer::Continue) << "without a dialog";
    ASSERT_TRUE(platform::StartScript("wait 101; key Enter"));
    // Another text for the same file is a new error, so the dialog comes again.
    EXPECT_EQ(reporter.ReportDataError("no texture", "hat.setup"), ReportAnswer::Continue);
    EXPECT_EQ(reporter.Mode(), ReportMode::Log);
    EXPECT_FALSE(platform::IsScriptRunning());
    DataErrorReporter::SetDialog({});
}

}  // namespace
