/*
 * Checks starting programs, the mark that lets one instance run, loading libraries by name and
 * reading version texts from a program file. Much of it needs a second process, which RunPeer
 * starts and whose exit code it returns.
 */
#include <csignal>
#include <sys/wait.h>

#include "platform/Error.h"
#include "platform/Process.h"
#include "platform/Thread.h"
#include "tests/platform/Sandbox.h"

using namespace platform;

namespace {

class ProcessTest : public Sandbox {};

TEST_F(ProcessTest, ProgramsGetTheirArgumentsAsTheyAre) {
    EXPECT_EQ(RunPeer({"report", In("report"), "a b", "", "$HOME; \"'\n*"}, In("HOME")), 0);
    // The first line is the folder the peer ran in, the others its arguments. They arrive
    // unchanged, which a shell in between would not allow: it would expand $HOME and the star.
    EXPECT_EQ(Contents("report"), In("home") + "\na b\n\n$HOME; \"'\n*\n");
    EXPECT_FALSE(StartProgram("no such program", {}, true));
    EXPECT_EQ(LastError(), Error::FileNotFound);
    int exitCode = 0;
    EXPECT_TRUE(StartProgram("false", {}, true, &exitCode));
    EXPECT_EQ(exitCode, 1);
}

TEST_F(ProcessTest, ProgramsThatNobodyWaitsForLeaveNoZombies) {
    ASSERT_TRUE(StartProgram("true", {}, false));
    siginfo_t ended;
    // WNOWAIT only looks and leaves an ended child in place, so the test does not clean up by
    // itself. The loop ends once no child is left at all, which waitid reports as ECHILD.
    while (waitid(P_ALL, 0, &ended, WEXITED | WNOWAIT) == 0)
        YieldThread();
    EXPECT_EQ(errno, ECHILD);
}

TEST_F(ProcessTest, MarkGoesWithItsHolder) {
    const int taken = static_cast<int>(Error::SharingViolation);
    InstanceMark mark, second;
    ASSERT_TRUE(mark.Take("Brasken Client"));
    EXPECT_FALSE(second.Take("Brasken Client"));
    EXPECT_EQ(RunPeer({"take-mark", "Brasken Client"}), taken);
    EXPECT_EQ(RunPeer({"take-mark", "another/one"}), 0);
    mark.Release();
    // The peer takes the mark and is killed, which shows as 128 plus the signal. It had no chance
    // to release anything, yet the mark must be free again.
    EXPECT_EQ(RunPeer({"die-with-mark", "Brasken Client"}), 128 + SIGKILL);
    EXPECT_TRUE(second.Take("Brasken Client"));
}

TEST_F(ProcessTest, CommandLine) {
    const char* const arguments[] = {"/opt/my game/client", "-a", "", "x\"y"};
    EXPECT_EQ(CommandLineText(4, arguments), "\"/opt/my game/client\" -a \"\" x\"y");
}

TEST_F(ProcessTest, LibrariesByName) {
    Library library("PlatformSample.DLL");
    ASSERT_TRUE(library.IsLoaded());
    auto* answer = library.Find<int()>("SampleAnswer");
    ASSERT_NE(answer, nullptr);
    EXPECT_EQ(answer(), 42);
    EXPECT_EQ(library.Find("NoSuchFunction"), nullptr);
    // Kept in a string because the next Load replaces what the library object holds.
    const std::string path = library.Path();
    EXPECT_EQ(path, FullPath(ProgramPath() + "/../libplatformsample.so"));

    // A folder in the name means that folder alone.
    EXPECT_FALSE(library.Load(root + "\\platformsample.dll"));
    // A failed Load has already let go of the earlier library, so answer must not be called from
    // here on.
    EXPECT_EQ(library.Find("SampleAnswer"), nullptr);
    std::filesystem::copy_file(path, In("libplatformsample.so"));
    EXPECT_TRUE(library.Load(root + "\\platformsample.dll"));
    EXPECT_TRUE(library.Load("libc.so.6"));
}

TEST_F(ProcessTest, VersionTexts) {
    const std::string path = FullPath(ProgramPath() + "/../platform_peer");
    std::string text;
    EXPECT_TRUE(ReadVersionText(path, "FileVersion", text));
    EXPECT_EQ(text, "1.2.3.4");
    EXPECT_TRUE(ReadVersionText(path, "Motto", text));
    EXPECT_EQ(text, "a = \"b\"");
    EXPECT_FALSE(ReadVersionText(path, "File", text));
    EXPECT_FALSE(ReadVersionText(ProgramPath(), "FileVersion", text));
    EXPECT_FALSE(ReadVersionText(In("none"), "FileVersion", text));

    // No number in the file's header may lead the reader astray.
    std::filesystem::copy_file(path, In("damaged"));
    File file;
    // Shares everything, so that ReadVersionText can open the file while it is held here for
    // writing.
    ASSERT_TRUE(file.Open(In("damaged"), {.access = Access::ReadWrite, .sharing = Sharing::All}));
    // Spoils one byte at a time and puts it back, 64 * 3 = 192 attempts. The reader may find
    // nothing, but must neither crash nor return a wrong text.
    for (uint64_t offset = 0; offset < 64; offset++) {
        char good;
        ASSERT_EQ(file.ReadAt(offset, &good, 1), 1u);
        for (const char bad : {'\xFF', '\x7F', '\0'}) {
            ASSERT_EQ(file.WriteAt(offset, &bad, 1), 1u);
            const bool isFound = ReadVersionText(In("damaged"), "FileVersion", text);
            EXPECT_TRUE(!isFound || text == "1.2.3.4");
        }
        ASSERT_EQ(file.WriteAt(offset, &good, 1), 1u);
    }
}

}  // namespace
