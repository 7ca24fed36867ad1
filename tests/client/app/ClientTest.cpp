// The client itself, started as players start it, with a session played into its windows.

#include <gtest/gtest.h>

#include "tests/platform/Sandbox.h"

namespace {


class ClientTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        SetVariable("SDL_VIDEODRIVER", "offscreen");
        SetVariable("PLATFORM_DISPLAY", "picture");
        SetVariable("PLATFORM_SCRIPT", In("session"));
    }

    // In a folder of its own, as the client writes its log where it is started.
    int Play(const std::string& session, const std::vector<std::string>& arguments = {"-a", "Ann", "-h", "localhost"}) {
        WriteFile("session", session);
        int exitCode = -1;
        return platform::StartProgram("ZR2client", arguments, true, &exitCode, In("run")) ? exitCode : -1;
    }
};

TEST_F(ClientTest, RunsFromItsEntryToTheEnd) {
    EXPECT_EQ(Play("wait \"Tovar 2\"; shot first.png; close"), 0);
    EXPECT_TRUE(platform::IsFolder(In("home/Documents/Brasken/Tovar 2")));
    EXPECT_TRUE(platform::FileExists(In("run/vantor.log")));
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
    EXPECT_EQ(Play("close"), 0);
}

}  // namespace
