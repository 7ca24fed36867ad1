// The client itself, started as players start it, with a session played into its windows.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/platform/Sandbox.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ClientTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        SetVariable("SDL_VIDEODRIVER", "offscreen");
        SetVariable("PLATFORM_DISPLAY", "picture");
        SetVariable("PLATFORM_SCRIPT", In("session"));
        SetVariable("PLATFORM_REPORT_SCRIPT", In("report-session"));
    }

    // In a folder of its own, as the client writes its log where it is started.
    int Play(const std::string& session, const std::vector<std::string>& arguments = {"-a", "Ann", "-h", "localhost"}) {
        WriteFile("session", session);
        int exitCode = -1;
        return platform::StartProgram("ZR2client", arguments, true, &exitCode, In("run")) ? exitCode : -1;
    }

    // What the log says of the client's steps, without their times.
    std::vector<std::string> Logged(const std::string& beginning) const {
        std::vector<std::string> steps;
        std::istringstream log(Contents("run/vantor.log"));
        for (std::string line; std::getline(log, line);) {
            const size_t at = line.find(beginning);
            if (at != line.npos) steps.push_back(line.substr(at + beginning.size()));
        }
        return steps;
    }
};

TEST_F(ClientTest, StartsAndEndsInOrder) {
    EXPECT_EQ(Play("wait \"Tovar 2\"; shot first.png; close"), 0);
    EXPECT_THAT(Logged("Starting: "),
                ElementsAre("only client", "clock", "game events", "network", "data files", "texts", "help", "window",
                            "sound", "world", "screens", "input", "chat"));
    EXPECT_THAT(Logged("First frame: "),
                ElementsAre("clock", "network", "packets", "database", "movement", "world", "sound", "game messages",
                            "chat messages", "actions", "deferred calls", "interface", "scene", "drawing", "window"));
    EXPECT_EQ(Logged("Ended").size(), 1u);
    EXPECT_THAT(Contents("home/Documents/Brasken/Tovar 2/Preferences.ini"), HasSubstr("[Rendering]\nResolution="));
}

TEST_F(ClientTest, LivesThroughASession) {
    SetVariable("INPUT_LOG", "1");
    EXPECT_EQ(Play("wait \"Tovar 2\"\n"
                   "key W; click 500 400; wheel -2; type \"hello\"\n"
                   "key Alt+Return; pause 200; shot window.png\n"
                   "key Alt+Return; pause 200; shot full.png\n"
                   "key Alt+F4"),
              0);
    EXPECT_THAT(Contents("run/vantor.log"), HasSubstr("CLICK_LEFT")) << "the mouse went all the way to its action";
    EXPECT_THAT(Contents("home/Documents/Brasken/Tovar 2/Preferences.ini"), HasSubstr("FullScreen=1"));
    EXPECT_EQ(Logged("Ended").size(), 1u);
}

TEST_F(ClientTest, EveryEarlyEndIsToldAndAnswersOne) {
    const std::string answerBox = "wait \"ZR2 Error\"; key Enter";
    EXPECT_EQ(Play(answerBox, {"-a", "Ann"}), 1) << "no host";
    EXPECT_EQ(Play(answerBox, {"-a", "Ann", "-h", "localhost", "--maxgore", "heaps"}), 1);
    EXPECT_EQ(Play("", {"-a", "An\"n", "-h", "localhost"}), 1) << "an open quote ends it before anything is made";

    platform::InstanceMark otherClient;
    ASSERT_TRUE(otherClient.Take("Brasken Client"));
    EXPECT_EQ(Play(answerBox), 1);
    otherClient.Release();

    // Missing and damaged data files.
    SetVariable("PROJECT_DAT", root);
    EXPECT_EQ(Play(answerBox), 1);
    WriteFile("vantor.dat", "no data file");
    EXPECT_EQ(Play(answerBox), 1);
    EXPECT_THAT(Logged("This failed: "), ElementsAre("data files"));
}

}  // namespace
