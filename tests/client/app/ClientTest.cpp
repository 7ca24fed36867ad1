// The client itself, started as players start it, with a session played into its windows.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/FileUpdate.h"
#include "platform/ImageFile.h"
#include "tests/platform/Sandbox.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

// Each test writes a script of what the player does, runs the real client with it until it ends,
// and then looks at what is left: the exit code, the log, the pictures, the sound and the
// preferences. All of it lies in the sandbox.
class ClientTest : public Sandbox {
protected:
    void SetUp() override {
        // Comes first, as the paths below lie in the folder it prepares.
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        SetVariable("SDL_VIDEODRIVER", "offscreen");
        SetVariable("PLATFORM_DISPLAY", "picture");
        // Only the name is set here. Play writes the file itself before each start.
        SetVariable("PLATFORM_SCRIPT", In("session"));
        SetVariable("PLATFORM_REPORT_SCRIPT", In("report-session"));
    }

    // In a folder of its own, as the client writes its log where it is started.
    int Play(const std::string& session, const std::vector<std::string>& arguments = {"-a", "Ann", "-h", "localhost"}) {
        WriteFile("session", session);
        int exitCode = -1;
        // Waits for the client to end. A script that never closes it would keep the test here, and
        // -1 means that it could not be started at all.
        return platform::StartProgram("ZR2client", arguments, true, &exitCode, In("run")) ? exitCode : -1;
    }

    // How much of a picture is more than black, under its middle, where no texts are.
    double ShownShare(const std::string& file) const {
        const std::string contents = Contents(file);
        platform::Picture picture;
        EXPECT_TRUE(platform::DecodePng(std::as_bytes(std::span(contents)), picture)) << file;
        // The later half of the bytes is the lower half of the picture.
        const std::span<const std::byte> lower = std::span(picture.bits).subspan(picture.bits.size() / 2);
        // Counts bytes and not pixels, so a pixel of one pure colour counts only in part.
        const auto shown = std::ranges::count_if(lower, [](std::byte each) { return std::to_integer<int>(each) > 0; });
        return static_cast<double>(shown) / static_cast<double>(lower.size());
    }

    // What the log says, without its times; only the lines that begin so, and then without that beginning.
    std::vector<std::string> Logged(const std::string& beginning = {}) const {
        std::vector<std::string> lines;
        std::istringstream log(Contents("run/vantor.log"));
        for (std::string line; std::getline(log, line);) {
            // The time ends at the first colon with a blank; later ones belong to the text and
            // stay.
            const std::string text = line.substr(line.find(": ") + 2);
            // A line that is nothing but the beginning gives an empty string, so for lines like
            // "Ended" the tests look at the number of entries.
            if (text.starts_with(beginning)) lines.push_back(text.substr(beginning.size()));
        }
        return lines;
    }
};

TEST_F(ClientTest, StartsAndEndsInOrder) {
    EXPECT_EQ(Play("wait \"Tovar 2\"; shot first.png; close"), 0);
    // The lists are complete and in order, so a new part of the client has to be added here at its
    // place.
    EXPECT_THAT(Logged("Starting: "),
                ElementsAre("only client", "clock", "game events", "network", "data files", "texts", "help", "window",
                            "picture", "sound", "world", "screens", "input", "chat"));
    EXPECT_THAT(Logged("First frame: "), ElementsAre("clock", "network", "packets", "database", "input", "movement",
                                                     "world", "sound", "game messages", "chat messages", "actions",
                                                     "deferred calls", "interface", "scene", "drawing", "window"));
    // The order of the start turned around, so each part ends before those it was built on. The
    // first check, the texts and the chat do not appear, as they log no ending.
    EXPECT_THAT(Logged("Ending: "), ElementsAre("input", "screens", "world", "sound", "picture", "window", "help",
                                                "data files", "network", "game events", "clock"));
    EXPECT_EQ(Logged("Ended").size(), 1u);
    EXPECT_THAT(Contents("home/Documents/Brasken/Tovar 2/Preferences.ini"), HasSubstr("[Rendering]\nResolution="));
}

TEST_F(ClientTest, LivesThroughASession) {
    // Makes the client log the actions that input leads to, which the check for the click needs.
    SetVariable("INPUT_LOG", "1");
    EXPECT_EQ(Play("wait \"Tovar 2\"; pause 1\n"
                   "key W; click 500 400; wheel -2; type \"hello\"; pause 1\n"
                   "key Alt+Return; pause 100; pause 1; shot window.png\n"
                   "lose; pause 1; pause 1; shot found.png\n"
                   "key Alt+Return; pause 1; shot full.png\n"
                   "key Alt+F4"),
              0);
    EXPECT_THAT(Contents("run/vantor.log"), HasSubstr("CLICK_LEFT")) << "the mouse went all the way to its action";
    // The first Alt+Return leads to the window and the second back to the full screen, and that is
    // what is stored at the end.
    EXPECT_THAT(Contents("home/Documents/Brasken/Tovar 2/Preferences.ini"), HasSubstr("FullScreen=1"));
    EXPECT_EQ(Logged("The display was lost").size(), 1u);
    EXPECT_GT(ShownShare("run/window.png"), 0.5);
    EXPECT_GT(ShownShare("run/found.png"), 0.5) << "all came back with the display";
    EXPECT_EQ(Logged("Ended").size(), 1u);
}

// The key for pictures, with the world in more than one tile.
TEST_F(ClientTest, PlayersTakePictures) {
    WriteFile("run/Preferences.ini", "[Graphics]\nCaptureTilesAcross=2\nCaptureTilesDown=1\n");
    EXPECT_EQ(Play("wait \"Tovar 2\"; pause 500; key Escape; pause 1000; key PrintScreen; pause 1000; close"), 0);
    const std::string picture = Contents("home/Documents/Brasken/Tovar 2/cap0.jpg");
    platform::JpegHeader header;
    ASSERT_TRUE(platform::ReadJpegHeader(std::as_bytes(std::span(picture)), header));
    // Two tiles across and one down, so one tile is 1024 by 768.
    EXPECT_EQ(header.width, 2048u);
    EXPECT_EQ(header.height, 768u);
}

// The land around the first view: its wind and its music. On a busy machine it takes longer to come.
TEST_F(ClientTest, CanBeHeard) {
    // A relative name, so the sound and the notes about it land in the folder where the client
    // runs.
    SetVariable("PLATFORM_SOUND", "sound.wav");
    int begun = 0;
    // The long run is made only if the short one did not hear two sounds begin.
    for (const std::string patience : {"2000", "9000"}) {
        if (begun >= 2) break;
        // Where a movie was made, it comes first.
        EXPECT_EQ(Play("wait \"Tovar 2\"; pause 500; key Escape; pause " + patience + "; close"), 0);
        std::istringstream notes(Contents("run/sound.wav.txt"));
        // Counts anew for each run, as the notes are read from their beginning.
        begun = 0;
        for (std::string line; std::getline(notes, line);)
            begun += line.find("begins") != line.npos;
    }
    EXPECT_GE(begun, 2);
    const std::string sound = Contents("run/sound.wav");
    // Far more than the header of a sound file could make up, so there are real samples in it.
    EXPECT_GT(std::ranges::count_if(sound, [](char byte) { return byte != 0; }), 44100);
}

// A window that the desktop moves is none that he works with.
TEST_F(ClientTest, IsActiveWhileThePlayerWorksWithIt) {
    // Leaving and returning, minimizing and restoring, and the second drag each give one pair of
    // changes. The first drag happens while the player is elsewhere and adds none, nor does
    // Alt+Return. The last entry comes from closing.
    EXPECT_EQ(Play("wait \"Tovar 2\"; pause 1; key Alt+Return; pause 1\n"
                   "leave; pause 1; drag 20 30; pause 500; return; pause 1\n"
                   "minimize; pause 1; restore; pause 1\n"
                   "drag 20 30; pause 500\n"
                   "close"),
              0);
    const std::vector<std::string> log = Logged();
    std::vector<std::string> changes;
    std::copy_if(log.begin(), log.end(), std::back_inserter(changes),
                 [](const std::string& line) { return line == "Active" || line == "In the background"; });
    EXPECT_THAT(changes, ElementsAre("Active", "In the background", "Active", "In the background", "Active",
                                     "In the background", "Active", "In the background"));
}

TEST_F(ClientTest, EveryEarlyEndIsToldAndAnswersOne) {
    // The client shows its error in a box and waits. Without the key it would not end, and Play
    // would not return.
    const std::string answerBox = "wait \"ZR2 Error\"; key Enter";
    EXPECT_EQ(Play(answerBox, {"-a", "Ann"}), 1) << "no host";
    EXPECT_EQ(Play(answerBox, {"-a", "Ann", "-h", "localhost", "--maxgore", "heaps"}), 1);
    EXPECT_EQ(Play(answerBox, {"-a", "Ann", "-h", "localhost", "--kchat", "--kchatdll", "nochat.dll"}), 1);
    EXPECT_EQ(Play("", {"-a", "An\"n", "-h", "localhost"}), 1) << "an open quote ends it before anything is made";

    // Missing and damaged data files.
    SetVariable("PROJECT_DAT", root);
    // First there is no data file, then a damaged one, then a good one without its language file,
    // and at last a damaged language file. Each stage gets further than the one before.
    EXPECT_EQ(Play(answerBox), 1);
    WriteFile("vantor.dat", "no data file");
    EXPECT_EQ(Play(answerBox), 1);
    std::filesystem::copy_file(SAMPLE_DATA "/vantor.dat", In("vantor.dat"),
                               std::filesystem::copy_options::overwrite_existing);
    EXPECT_EQ(Play(answerBox), 1);
    WriteFile("local_English.dat", "no data file either");
    EXPECT_EQ(Play(answerBox), 1);
    // One line although several starts failed this way, as each start begins its log anew.
    EXPECT_THAT(Logged("This failed: "), ElementsAre("data files"));
}

// Half of the program stands when it turns out that there is no OpenGL.
TEST_F(ClientTest, AStartThatFailsTakesDownWhatStood) {
    // This driver gives no OpenGL, and the display that draws into a picture is taken away below,
    // so the window cannot be made.
    SetVariable("SDL_VIDEODRIVER", "dummy");
    SetVariable("PLATFORM_DISPLAY", {});
    EXPECT_EQ(Play("wait \"ZR2 Error\"; key Enter"), 1);
    EXPECT_THAT(Logged("This failed: "), ElementsAre("window"));
    // Begins with the window, so the part that failed is cleaned up too. Picture, sound and the
    // rest had not begun and must not be ended.
    EXPECT_THAT(Logged("Ending: "), ElementsAre("window", "help", "data files", "network", "game events", "clock"));
    EXPECT_EQ(Logged("Ended").size(), 1u);
}

TEST_F(ClientTest, ASecondClientLeavesTheFirstAlone) {
    platform::InstanceMark first;
    platform::File log;
    // The mark and the open log play the first client. Both are held until the test ends, thus for
    // as long as the second one runs.
    ASSERT_TRUE(first.Take("Brasken Client"));
    ASSERT_TRUE(log.Open(In("run/vantor.log"),
                         {platform::Access::ReadWrite, platform::Sharing::Readers, platform::Creation::OpenAlways}));
    log.Write("first", 5);
    EXPECT_EQ(Play("wait \"ZR2 Error\"; key Enter"), 1);
    EXPECT_EQ(Contents("run/vantor.log"), "first");
    // The usual log belongs to the other one, so this client writes its own among the documents of
    // the player.
    EXPECT_THAT(Contents("home/Documents/Brasken/Tovar 2/vantor.log"), HasSubstr("This failed: only client\n"));
}

// The game lets in who shows the ticket that the presence service gave.
TEST_F(ClientTest, LogsInWithATicketOfThePresenceService) {
    const std::string folder = platform::FolderPart(platform::ProgramPath());
    // The port comes from the number of the shell, in steps of ten, so that tests running side by
    // side rarely meet: 1234 gives 20340, and 20349 for the presence service. The loop looks for
    // the connection up to 3000 times, 0.02 seconds apart, and then both programs are ended either
    // way.
    const std::string talk =
        "port=$((20000 + $$ % 1200 * 10)); $0/standin --port $port >standin.log & servers=$!; "
        "$0/ZR2client -a Ann -h localhost -p $port --vaskserver localhost --vaskport $((port + 9)) --vaskticket & "
        "for i in $(seq 3000); do grep -qs 'is connected' standin.log && break; sleep 0.02; done; "
        "kill $! $servers; wait";
    std::string session;
    for (int i = 0; i < 30; i++)  // on a busy machine the first ones come before there is a screen that takes them
        session += "pause 3000; key Enter; ";
    WriteFile("session", session);
    // What follows the command becomes $0 in the shell, here the folder of the programs. The
    // client is killed at the end, so its exit code is not asked for.
    ASSERT_TRUE(platform::StartProgram("sh", {"-c", talk, folder}, true, nullptr, In("run")));
    EXPECT_THAT(Contents("run/standin.log"), HasSubstr(" logs in with a ticket"));
}

// Signals come as from a fault and from a failed assertion. The reporter holds the pipe for as long as it works.
TEST_F(ClientTest, ACrashLeavesAReportThatThePlayerCanRead) {
    // The signal is sent only when the log shows the last part of the first frame, so the client
    // is in its main loop by then. $0 is the client and $1 the signal.
    const std::string crash =
        "(\"$0\" -a Ann -h localhost & until grep -qs 'frame: window' vantor.log; do sleep 0.02; done; "
        "kill -$1 $!; wait $!) 2>/dev/null | cat >/dev/null";
    const std::string client = platform::FolderPart(platform::ProgramPath()) + "ZR2client";
    const std::string folder = In("home/Documents/Brasken/Tovar 2");
    // Keeps the client running with nothing to do until the signal comes.
    WriteFile("session", "pause 9000");
    for (const auto& [signal, fault] : {std::pair("SEGV", "ACCESS_VIOLATION"), {"ABRT", "FATAL_APP_EXIT"}}) {
        const std::string shown = signal + std::string(".png");
        WriteFile("report-session", "wait 151; click 151; wait 104; shot " + shown + "; click 104");
        ASSERT_TRUE(platform::StartProgram("sh", {"-c", crash, client, signal}, true, nullptr, In("run")));
        std::vector<platform::FolderEntry> entries;
        ASSERT_TRUE(platform::ListFolder(folder, entries));
        // Nothing but the one report may lie there, and the name of the file need not be known.
        ASSERT_EQ(entries.size(), 1u);
        std::string report;
        EXPECT_TRUE(platform::ReadWholeFile(folder + "/" + entries[0].name, report));
        EXPECT_THAT(report, AllOf(HasSubstr(fault), HasSubstr("ClientApplication::Run()"), HasSubstr("Adapter: "),
                                  HasSubstr("ZR2client -a Ann -h localhost\n")));
        EXPECT_TRUE(platform::FileExists(In("run/" + shown)));
        EXPECT_TRUE(platform::DeleteFile(folder + "/" + entries[0].name));
        // The next round waits for a line in this log. If the old one stayed, the line would be
        // found at once and the signal could come before the client is running.
        EXPECT_TRUE(platform::DeleteFile(In("run/vantor.log")));
    }
}

}  // namespace
