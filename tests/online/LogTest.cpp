/*
 * Tests logging from its parts up to a whole program. Reports go by channel to sinks, which either
 * record them in memory, pass them to a log of the calling thread or write files. Further tests
 * cover what the files rest on: instance numbers, the end marker, wrapping at a size limit, time
 * stamps and version texts. The last group starts a sample program as a child process, also
 * crashing or killing it, and judges it by the files it leaves. The log, its clock and the
 * instance numbers are shared in the process, so tests put back what they change.
 */
#include <algorithm>
#include <regex>
#include <thread>
#include <vector>

#include "online/BuildVersion.h"
#include "online/HighResClock.h"
#include "online/InstanceNumber.h"
#include "online/LogFile.h"
#include "online/LogFileSink.h"
#include "online/OrvelleLog.h"
#include "online/ProcessPointers.h"
#include "online/TextTools.h"
#include "online/ThreadLogRegistry.h"
#include "platform/FileAttributes.h"
#include "platform/Process.h"
#include "tests/online/Folder.h"

using namespace online;

namespace {

// Keeps reports as "severity.channel text", for example "1.7 common 5", and gives Write's caller a
// fixed answer, so tests can see both what arrived and whose answer came back.
class Recorder : public LogSink {
public:
    explicit Recorder(int answer = 1) : answer(answer) {}
    int Write(uint32_t severity, uint32_t channel, const char* text) override {
        lines.push_back(std::to_string(severity) + "." + std::to_string(channel) + " " + text);
        return answer;
    }
    std::vector<std::string> lines;
    const int answer;
};

class OrvelleLogTest : public Folder {
protected:
    void SetUp() override {
        Folder::SetUp();
        OrvelleLog::Start(true);
        // Clears the default channel, so a report reaches no sink until a test adds one.
        OrvelleLog::RemoveChannel(DefaultChannel);
    }
    void TearDown() override {
        // Runs a second time after a test that has stopped the log itself, so stopping twice must
        // do no harm.
        OrvelleLog::Stop();
        Folder::TearDown();
    }
};

TEST_F(OrvelleLogTest, ChannelsFallBackToTheDefault) {
    constexpr uint32_t Own = 7, Empty = 8;
    // 2 is the answer when no sink took the report; the recorders answer 0 or 1.
    EXPECT_EQ(OrvelleLog::Report({1, Own}, "nobody"), 2);
    const Ref common(new Recorder), own(new Recorder(0));
    const uint32_t registration = OrvelleLog::AddSink(DefaultChannel, common);
    EXPECT_GT(registration, 10u);
    // Adding the same sink again gives a new number, but the list below shows the next report
    // arriving once.
    EXPECT_EQ(OrvelleLog::AddSink(DefaultChannel, common), registration + 1);
    EXPECT_EQ(OrvelleLog::Report({1, Own}, "%s %d\n", "common", 5), 1);
    EXPECT_NE(OrvelleLog::AddSink(Own, own), 0u);
    EXPECT_NE(OrvelleLog::AddSink(Own, common), 0u);
    // Both sinks of the channel get the line, and the 0 of one prevails over the 1 of the other.
    // The default channel is not asked as well, or common would hold the line twice.
    EXPECT_EQ(OrvelleLog::Report({2, Own}, "own"), 0);
    // Channel 8 has no sinks and falls back to the default. Even an empty report makes a line,
    // because a newline is added where the text does not end in one.
    EXPECT_EQ(OrvelleLog::Report({3, Empty}, ""), 1);

    OrvelleLog::EnableChannel(Own, false);
    // A disabled channel swallows its reports; they do not fall back to the default either, so
    // "off" is in neither list.
    OrvelleLog::Report({1, Own}, "off");
    OrvelleLog::SetSeverityAnswer(9, 1);
    // The answer set for a severity is returned without any sink seeing the report.
    EXPECT_EQ(OrvelleLog::Report({9, DefaultChannel}, "suppressed"), 1);
    OrvelleLog::SetSeverityAnswer(9, 0);
    // Tells how many sinks were removed. The channel's disabled state goes with them, so the next
    // report reaches the default channel.
    EXPECT_EQ(OrvelleLog::RemoveChannel(Own), 2u);
    EXPECT_EQ(OrvelleLog::RemoveChannel(Own), 0u);
    OrvelleLog::Report({4, Own}, "common again");

    EXPECT_EQ(own->lines, std::vector<std::string>{"2.7 own\n"});
    const std::vector<std::string> expected{"1.7 common 5\n", "2.7 own\n", "3.8 \n", "4.7 common again\n"};
    EXPECT_EQ(common->lines, expected);
    OrvelleLog::Stop();
    EXPECT_EQ(OrvelleLog::Report({1, 0}, "after the end"), 2);
    EXPECT_EQ(OrvelleLog::AddSink(0, common), 0u);
    // Stop has let go of its references, leaving the one held here.
    EXPECT_EQ(common->Owners(), 1);
}

TEST_F(OrvelleLogTest, LongReportsAreCut) {
    const Ref sink(new Recorder);
    OrvelleLog::AddSink(DefaultChannel, sink);
    const std::string text(5000, 'x');
    OrvelleLog::Report({0, 0}, "%s", text);
    OrvelleLog::ReportText(0, 0, text.c_str());
    for (const std::string& line : sink->lines) {
        // "0.0 " takes 4 characters; the remaining 4095 are 4094 of the 5000 letters and the
        // newline, so cutting must leave room for the line's end.
        EXPECT_EQ(line.size(), 4 + 4095u);
        EXPECT_TRUE(line.ends_with("x\n"));
    }
}

TEST_F(OrvelleLogTest, EachThreadHasItsLog) {
    const Ref<ThreadLogRegistry> registry = ThreadLogRegistry::Share();
    EXPECT_EQ(registry, ThreadLogRegistry::Share());
    const uint32_t channel = ChannelNamed("catNetwork");
    OrvelleLog::AddSink(channel, registry);
    // This thread has set no log of its own, so the registry drops the report and answers 0.
    EXPECT_EQ(OrvelleLog::Report({5, channel}, "lost"), 0);
    std::vector<Ref<Recorder>> logs;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++)
        logs.emplace_back(new Recorder);
    for (int i = 0; i < 4; i++) {
        threads.emplace_back([&, i] {
            // Each recorder is written by a single thread, so it needs no lock. The threads share
            // just the registry and the channel; a mix-up would show as a foreign number in a
            // recorder's lines.
            registry->SetThreadLog(logs[i]);
            for (int line = 0; line < 50; line++)
                OrvelleLog::Report({5, channel}, "%d", i);
            registry->SetThreadLog({});
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    for (int i = 0; i < 4; i++) {
        const std::string line = "5." + std::to_string(channel) + " " + std::to_string(i) + "\n";
        EXPECT_EQ(logs[i]->lines, std::vector(50, line));
    }
}

using LogFileSinkTest = Folder;

TEST_F(LogFileSinkTest, CopiesOfAProgramHaveTheirOwnFiles) {
    const std::string program(StripExtension(ExecutableFileName()));
    WriteFile(program + ".log", "of an earlier run");
    const Ref first(new LogFileSink(true, TimeStamps::Off)), second(new LogFileSink(true, TimeStamps::On));
    // The constructor has deleted the file of the earlier run, but a new one appears only with the
    // first write.
    EXPECT_FALSE(platform::FileExists(program + ".log"));
    EXPECT_EQ(first->Write(0, 0, "one\n"), 1);
    EXPECT_EQ(second->Write(0, 0, "two\n"), 1);
    // The file is read while the sink still has it open, so a write must not linger in a buffer.
    // The second sink found number 1 taken and added "_2" to its name.
    EXPECT_EQ(Contents(program + ".log"), "one\n");
    EXPECT_TRUE(std::regex_match(Contents(program + "_2.log"), std::regex("\\d+\\.\\d{3}: two\n")));

    EXPECT_TRUE(first->SetPath("other.log"));
    EXPECT_EQ(InstanceNumber().Acquire(1), 1u);  // the first file was closed with its number
    EXPECT_EQ(first->Write(0, 0, "three\n"), 1);
    EXPECT_EQ(Contents("other.log"), "three\n");
    // The old file is given up before the new one is known to open: after a failure the sink has
    // no path, and writes answer 0.
    EXPECT_FALSE(first->SetPath("missing/other.log"));
    EXPECT_EQ(first->Write(0, 0, "lost"), 0);
    EXPECT_TRUE(first->GetPath().IsEmpty());
}

// A wanted number of 0 means the lowest free one; another value asks for exactly that number and
// gets 0 if it is taken.
TEST(InstanceNumberTest, TheLowestFreeNumberIsTaken) {
    InstanceNumber first, second, third;
    EXPECT_EQ(first.Acquire(0, "online_test"), 1u);
    EXPECT_EQ(second.Acquire(0, "online_test"), 2u);
    // Asking again while holding 2 keeps 2; the holder is not in its own way.
    EXPECT_EQ(second.Acquire(0, "online_test"), 2u);
    EXPECT_EQ(third.Acquire(2, "online_test"), 0u);
    first.Release();
    // Number 1 is free again, and the third gets it although 2 is still held.
    EXPECT_EQ(third.Acquire(0, "online_test"), 1u);
    EXPECT_EQ(first.Acquire(5, "online_test"), 5u);
}

TEST(ProcessPointersTest, KeepAPointerUnderItsName) {
    int value;
    EXPECT_EQ(GetProcessEnvPointer("online_test"), nullptr);
    EXPECT_TRUE(SetProcessEnvPointer("online_test", &value));
    EXPECT_EQ(GetProcessEnvPointer("online_test"), &value);
    // Storing null removes the entry, so no pointer to this test's local variable stays behind.
    EXPECT_TRUE(SetProcessEnvPointer("online_test", nullptr));
    EXPECT_EQ(GetProcessEnvPointer("online_test"), nullptr);
    EXPECT_FALSE(SetProcessEnvPointer(std::string(1001, 'x').c_str(), &value));
}

constexpr std::string_view EndMarker = "@@@ END OF FILE @@@\r\n";

class LogFileTest : public Folder {
protected:
    // The header stands between two rows of stars, each 2 + 88 + 2 = 92 bytes with its line end.
    // Searching from position 1 skips the first row; the result is the offset just behind the
    // second, which must be present.
    static size_t HeaderSize(const std::string& log) {
        const std::string stars = "//" + std::string(88, '*') + "\r\n";
        EXPECT_TRUE(log.starts_with(stars));
        return log.find(stars, 1) + stars.size();
    }
};

TEST_F(LogFileTest, LinesFollowAHeaderAndEndInAMarker) {
    // The dot at the end of the name is dropped and the number joined with "_", yet IsNamed still
    // knows the log by the name as given.
    const Ref log(new LogFile("game_Net.", "2", "First\nsecond\r\n", TimeStamps::Off, 1'000'000));
    EXPECT_EQ(log->GetPath(), "game_Net_2.log");
    EXPECT_TRUE(log->IsNamed("game_Net."));
    EXPECT_EQ(Ref(new LogFile("plain", "", "", TimeStamps::Off, -1))->GetPath(), "plain.log");
    for (const char* line : {"one", "two\n", "", "three\r\nfour\n"})
        EXPECT_TRUE(log->WriteLine(line));

    const std::string text = Contents("game_Net_2.log");
    const size_t header = HeaderSize(text);
    // Line ends become CR LF without doubling those already there, and an empty text gives an
    // empty line. The marker appears once after four writes, since each line is laid over the
    // marker before it.
    EXPECT_EQ(text.substr(header), "one\r\ntwo\r\n\r\nthree\r\nfour\r\n" + std::string(EndMarker));
    // "[^]" matches line breaks too, which "." does not. The counts are still 0 after four lines,
    // so the header is not rewritten with every line. The two blanks after "Version:" enclose an
    // empty version.
    const std::regex expected(
        "[^]*// Filename: game_Net_2.log\r\n// Description: First\r\nsecond\r\n\r\n// Version:  Vantor:\r\n"
        "// Process ID: (\\d+) \\(0x[0-9a-f]+\\)\tThread ID: \\d+ \\(0x[0-9a-f]+\\)\r\n"
        "// Log Creation Time: \\w{3} \\w{3} .{16}\r\n// Current Time - System: .{24}\tGame: \\d+\\.\\d{3}\r\n"
        "// Times wrapped: 0\tWrites: 0\tBytes Written: 0\r\n//\\*+\r\n");
    EXPECT_TRUE(std::regex_match(text.substr(0, header), expected)) << text;
}

TEST_F(LogFileTest, WritingGoesOnFromTheStartBehindTheLimit) {
    constexpr size_t Limit = 3000, LineSize = 100;
    const Ref log(new LogFile("wrap", "", "", TimeStamps::Off, Limit));
    int line = 0;
    std::string text;
    const auto write = [&] {
        // Five digits, 93 dots and CR LF make exactly 100 bytes, so positions can be reckoned in
        // whole lines.
        log->WriteLine(std::to_string(10'000 + line++) + std::string(LineSize - 7, '.'));
        text = Contents("wrap.log");
    };
    while (text.find("Times wrapped: 1") == text.npos) {
        write();
        // The file may pass its limit by less than one line and the marker: 3000 + 100 + 21 bytes.
        ASSERT_LT(text.size(), Limit + LineSize + EndMarker.size());
    }
    // Behind the new header and its marker stand the lines before the last.
    const size_t header = HeaderSize(text);
    EXPECT_EQ(text.substr(header, EndMarker.size()), EndMarker);
    const std::string newest = std::to_string(10'000 + line - 1);
    // The line that brought about the wrap is the last in the file, with no marker behind it. The
    // counter has already moved on, so its number is one less.
    EXPECT_EQ(text.substr(text.size() - LineSize, newest.size()), newest);
    write();
    // The next line replaces the marker behind the header, and the marker moves on by 100 bytes.
    // What follows it is left from the earlier round.
    EXPECT_EQ(text.substr(header, 5), std::to_string(10'000 + line - 1));
    EXPECT_EQ(text.substr(header + LineSize, EndMarker.size()), EndMarker);

    // A limit that the header alone would reach is widened.
    const Ref narrow(new LogFile("narrow", "", "", TimeStamps::Off, 100));
    // The two rows of stars alone take 184 bytes, more than the 100 allowed, and still a line and
    // its marker must fit.
    narrow->WriteLine("line");
    EXPECT_NE(Contents("narrow.log").find("line\r\n@@@"), std::string::npos);
}

TEST_F(LogFileTest, TheSystemsTimeIsStampedEveryTenMinutes) {
    StartGlobalClock();
    PublishGlobalTime();
    const Ref log(new LogFile("stamp", "", "", TimeStamps::On, -1));
    for (int i = 0; i < 4; i++) {
        // Moves the clock instead of waiting. The lines fall at about 301, 602, 903 and 1204
        // seconds; a stamp follows the second and the fourth, where 600 seconds have passed since
        // the start or the last stamp.
        GetGlobalClock().offset = GetGlobalClock().offset + 301;
        PublishGlobalTime();
        log->WriteLine("line");
    }
    // The clock belongs to the whole process, so later tests must not find it shifted.
    GetGlobalClock().offset = 0;
    const std::string text = Contents("stamp.log").substr(HeaderSize(Contents("stamp.log")));
    const std::string line = "\\d+\\.\\d{3}: line\r\n", stamp = "\\d+\\.\\d{3}: Current system time is .{24}\r\n";
    EXPECT_TRUE(std::regex_match(text, std::regex(line + line + stamp + line + line + stamp + "@@@[^]*"))) << text;
}

TEST(BuildVersionTest, IsReadFromEightFields) {
    const struct {
        const char *fileText, *version;
        int64_t number;
    } cases[] = {
        {"2.0.2.k017.d", "02.00.02.k017.d", 0x00010701},
        {"2.0.2.k017.r", "02.00.02.k017.r", 0x00010700},
        {"258.11.3.a999.d", "02.11.03.a999.d", 0x09090901},
        {"2.0.2.k017", "", 0},
        {"", "", 0},
    };
    for (const auto& [fileText, version, number] : cases) {
        // Numbers keep their low 8 bits: 258 becomes 02. For the build number, the three digits of
        // the fourth field take a byte each and the last byte is 1 for "d" and 0 for "r", so
        // k017.d gives 00 01 07 01. With a field missing, version and number stay empty.
        const BuildVersion build = BuildVersion::Parse(fileText, "me");
        EXPECT_EQ(build.version, version);
        EXPECT_EQ(build.number, number) << fileText;
        EXPECT_EQ(build.text, PSString(version) + " Vantor:me");
    }
}

// The program on these libraries: from its settings to its logs.
class SampleTest : public Folder {
protected:
    int Run(const std::string& settings) {
        // The settings are appended to the open [sample] section, so they need no heading. The
        // variable is set before the start, for the child to inherit.
        WriteFile("orvelle.ini", "[sample]\ngreeting=Hello %USER_OF_SAMPLE%\n" + settings);
        platform::WriteEnvironment("USER_OF_SAMPLE", "world");
        const std::string program(DirectoryPart(platform::ProgramPath()));
        int exitCode = -1;
        // -1 stands for a program that did not start, so it cannot pass for the expected exit
        // codes.
        return platform::StartProgram(program + "online_sample", {}, true, &exitCode, root) ? exitCode : -1;
    }
};

TEST_F(SampleTest, WritesBothKindsOfLog) {
    constexpr int Writers = 4, Lines = 500;
    ASSERT_EQ(Run("writers=4\nlines=500\nlimit=1000000\n"), 0);
    EXPECT_TRUE(std::regex_match(Contents("online_sample.log"), std::regex("\\d\\.\\d{3}: Greeting: Hello world\n")));
    const std::string events = Contents("online_sample_Sample_1.log");
    EXPECT_NE(
        events.find("// Description: Log file for Sample events\r\n// Version: 02.00.02.k017.d Vantor:sample\r\n"),
        std::string::npos);
    EXPECT_NE(events.find(": Greeting: Hello world\r\n@@@ END"), std::string::npos);

    // Every line whole and once, and those of each writer in order.
    const std::string text = Contents("online_sample_Wrapped_1.log");
    // Four writers with 500 lines stay far below the limit of 1000000, so nothing is overwritten.
    const std::regex line("\\d\\.\\d{3}: writer (\\d) line (\\d+)\r\n");
    std::vector<int> next(Writers);
    for (std::sregex_iterator it(text.begin(), text.end(), line), end; it != end; ++it) {
        // next[w] is the line number expected from writer w. The search skips whatever does not
        // match, so a torn or lost line shows as a jump and a repeated one as a step back; the
        // final comparison catches lines missing at the end.
        ASSERT_EQ(std::stoi((*it)[2]), next[std::stoi((*it)[1])]++);
    }
    EXPECT_EQ(next, std::vector(Writers, Lines));
}

TEST_F(SampleTest, HasItsCrashesReported) {
    const std::string program(DirectoryPart(platform::ProgramPath()));
    ASSERT_TRUE(platform::CopyFile(program + "online_sample", "online_sample", false));
    WriteFile("ZR2report", "#!/bin/sh\necho reported\n");
    // The script needs the execute permission to be started as a program.
    std::filesystem::permissions("ZR2report", std::filesystem::perms::owner_all);
    WriteFile("orvelle.ini", "[sample]\nsignal=11\n");
    // The reporter holds the pipe for as long as it works.
    ASSERT_TRUE(platform::StartProgram("sh", {"-c", "exec 2>/dev/null; ./online_sample | cat >report"}, true));
    EXPECT_EQ(Contents("report"), "reported\n");
}

TEST_F(SampleTest, LeavesReadableLogsWhenKilled) {
    for (int run = 0; run < 5; run++) {
        // Signal 9 cannot be caught, so the program has no chance to tidy its file; the order of
        // its writes alone must keep it readable. The small limit makes the log wrap again and
        // again, and five runs stop it at different moments. 128 + 9 is the usual exit code for
        // such an end.
        ASSERT_EQ(Run("signal=9\nlines=100000\nlimit=3000\n"), 128 + 9);
        const std::string text = Contents("online_sample_Wrapped_1.log");
        ASSERT_TRUE(text.starts_with("//***"));
        // The first marker counts; behind it there may be remains of an earlier round.
        const size_t marker = text.find(EndMarker);
        ASSERT_NE(marker, std::string::npos);
        // Up to the marker there are whole lines.
        const size_t header = text.find("//***", 10) + 92;
        const std::string lines = text.substr(header, marker - header);
        EXPECT_TRUE(std::regex_match(lines, std::regex("(\\d\\.\\d{3}: writer \\d line \\d+\r\n)*"))) << lines;
    }
}

}  // namespace
