#include "client/data/DataErrorReporter.h"
#include "client/data/DataID.h"
#include "tests/platform/Sandbox.h"

namespace {

class DataErrorReporterTest : public Sandbox {
protected:
    // Answers in the user's place, and remembers what he was shown.
    void SetUp() override {
        Sandbox::SetUp();
        DataErrorReporter::SetDialog([this](const PString& text, bool quitAllowed) {
            EXPECT_FALSE(quitAllowed);
            shown.append(text.Text()) += '|';
            return answer;
        });
    }
    void TearDown() override {
        // The dialog holds a pointer to this fixture and is not tied to it, so it has to go before
        // the fixture does.
        DataErrorReporter::SetDialog({});
        SetThreadReporter(nullptr);
        Sandbox::TearDown();
    }

    std::string shown;
    ReportAnswer answer = ReportAnswer::Ignore;
};

TEST_F(DataErrorReporterTest, AsksOnceAndThenKeepsALog) {
    EXPECT_EQ(DataErrorPrintf("nobody reports on this thread"), ReportAnswer::None);
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Dialog, In("data.log").c_str()));
    DataErrorReporter& reporter = *GetThreadReporter();

    constexpr DataID Hat = 0x04000001, Feather = 0x06000001;
    const PString hat = DataIDDescription(Hat);
    EXPECT_EQ(hat, "'<unknowable file>' (did=0x04000001)");
    const std::string missing =
        "Error Loading: '<unknowable file>' (did=0x06000001)\n  From: " + std::string(hat.Text()) +
        "\n  Source: parts\n\n|";
    EXPECT_EQ(reporter.ReportMissingData("parts", Hat, Feather), ReportAnswer::Ignore);
    // The repeated report is not shown again, and the caller is told to continue.
    EXPECT_EQ(reporter.ReportMissingData("parts", Hat, Feather), ReportAnswer::Continue);
    EXPECT_EQ(shown, missing);
    // The file to forget is the one that refers to the missing data, Hat and not Feather. Its
    // description is compared without regard to case.
    reporter.ForgetFile("'<UNKNOWABLE file>' (did=0x04000001)");
    reporter.ReportMissingData("parts", Hat, Feather);
    EXPECT_EQ(shown, missing + missing);

    answer = ReportAnswer::Continue;
    shown.clear();
    reporter.ReportMissingData("parts", Hat, 7, "Feathers", 8, "Birds");
    EXPECT_EQ(shown, "Could not find data enum Feathers in group enum Birds (parts)\n|");
    DataErrorPrintf("%d hats", 2);
    // The reports that were answered with Ignore are not in the log.
    EXPECT_EQ(Contents("data.log"), "Could not find data enum Feathers in group enum Birds (parts)\n2 hats\n");
}

}  // namespace
