// The debugger, as a developer meets it at its console.

#include <gmock/gmock.h>

#include "tests/client/script/Scripts.h"
#include "tools/scriptmaker/ScriptCompiler.h"

namespace {

using testing::HasSubstr;

constexpr const char* Source = R"(class Purse
{
    int coins = 5;
    wpstring owner = "Eva";

    int Add(int more)
    {
        int twice = more * 2; int64 id = -7;
        ScriptDebug.DebugBreak("break");
        Keep(twice);
        return coins;
    }

    void Keep(int all)
    {
        coins = coins + all;
        coins = coins + 1;
    }

    int Sum(int count)
    {
        int sum = 0;
        for (int i = 0; i < count; i++) sum = sum + i;
        return sum;
    }

    int Twice(int count)
    {
        Leave();
        return Sum(count) * 2;
    }

    void Leave()
    {
        ScriptDebug.DebugBreak("next outof");
        coins = 0;
    }

    void Lend()
    {
        int number = 3; int64 large = 1 << 40; float share = ScriptMath.MinFloat(1.5, 2);
        ScriptDebug.DebugBreak("? share");
        Fill(ref number, ref large, ref owner);
    }

    void Fill(ref int amount, ref int64 far, ref wpstring who)
    {
        ScriptDebug.DebugBreak("frame list");
        ScriptDebug.DebugBreak("? who");
    }

    int Doze(int until)
    {
        Test.Ask(ref until);
        return until;
    }
}
)";

// The fixture is the script runner and the console at once: the debugger takes its input from
// commands and leaves its output in replies. A test fills the one, calls a script and reads the
// other.
class DebuggerTest : public testing::Test, protected ScriptRunner {
protected:
    void SetUp() override {
        ScriptCompiler compiler;
        compiler.AddText(Source, "purse.orn");
        const auto library = compiler.Finish();
        // Comes after compiling and before loading, so a derived fixture can change what the
        // debugger is going to read.
        Falsify(*library);
        ASSERT_TRUE(Load(library)) << testing::PrintToString(compiler.Errors());
    }
    virtual void Falsify(OrnLibraryLoader&) {}
    bool ReadCommand(PString& line) override {
        // No more input lets the script run on, so a test need not end its commands with one that
        // continues.
        if (commands.empty()) return false;
        line = commands.front().c_str();
        commands.erase(commands.begin());
        return true;
    }
    void Reply(const PString& text) override { replies += text.Text(); }
    // What is replied to one command after the script has broken in.
    std::string Ask(const std::string& command) {
        commands = {command};
        replies.clear();
        Call("Purse.Add", Slots(4));
        const size_t start = replies.find("DBG> ");
        return start == replies.npos ? replies : replies.substr(start + 5);
    }

    std::vector<std::string> commands;
    std::string replies;
};

TEST_F(DebuggerTest, ShowsWhereItIsAndWhatIsThere) {
    EXPECT_EQ(Ask("? twice"), "8 (0x8)\n\nDBG> ");
    EXPECT_THAT(replies, HasSubstr("[Breaked in Purse.Add (purse.orn, line 9)]\n    9          ScriptDebug."));
    // coins is 5, Keep adds the doubled argument 8 and then 1.
    EXPECT_EQ(result.Word(), 14u) << "it goes on when nobody says anything";
    // Each row is a run of its own with a new Purse, so coins is 5 every time. Breakpoints outlast
    // a run, which is why the rows that set them stand at the end.
    const std::pair<const char*, const char*> rows[] = {
        {"frame list", "#0 in Purse.Add (purse.orn, line 9)\n      this = Purse "},
        {"frame list", "more = 4 (0x4)\n      twice = 8 (0x8)\n      id = -7 ("},
        {"eval this", "owner = \"Eva\"\n"},
        {"? this.coins", "5 (0x5)\n"},
        {"? coins", "5 (0x5)\n"},
        {"? nothing", "There is no nothing here.\n"},
        {"? 0x10", "16 (0x10)\n"},
        {"? curline", "9 (0x9)\n"},
        {"? 08", "0 (0x0)\n"},
        {"stack list", "8 (0x8)\n"},
        {"list 3", "    3      int coins = 5;\n"},
        {"list purse.orn 1", "    1  class Purse\n"},
        {"source cat", "purse.orn\n"},
        {"src crc", "Crc source!\n"},
        {"function catalog", "  Purse.Keep\n"},
        {"help", "go on\n"},
        {"help next", "opcode"},
        {"", "101 Syntax Error: parse error\n"},
        {"list 1 2", "101 Syntax Error: parse error\n"},
        {"b add nowhere.orn:3", "There is no such place in the program.\n"},
        {"b once add", "in Purse.Add (purse.orn, line 9)\n"},
        {"b once add Purse.Keep", "Breakpoint "},
    };
    for (const auto& [command, reply] : rows)
        EXPECT_THAT(Ask(command), HasSubstr(reply)) << command;
    EXPECT_THAT(Ask("b list"), Not(HasSubstr("once"))) << "it was met";
}

TEST_F(DebuggerTest, StopsWhereItIsTold) {
    // Runs Add(4) with these commands and gives the line of each stop in order, each followed by a
    // space, as in "9 10 ".
    const auto places = [&](std::vector<std::string> typed) {
        commands = std::move(typed);
        replies.clear();
        Call("Purse.Add", Slots(4));
        std::string lines;
        for (size_t at = replies.find("[Breaked"); at != replies.npos; at = replies.find("[Breaked", at + 1)) {
            // Skips the five characters of "line " to reach the number, which ends at the closing
            // bracket.
            const size_t line = replies.find("line ", at) + 5;
            lines += replies.substr(line, replies.find(')', line) - line) + ' ';
        }
        return lines;
    };
    EXPECT_EQ(places({"g"}), "9 ");
    EXPECT_EQ(places({"p", "g"}), "9 10 ");
    EXPECT_EQ(places({"p", "p", "g"}), "9 10 11 ");
    EXPECT_EQ(places({"n", "n", "n", "next outof", "g"}), "9 10 16 17 11 ");
    EXPECT_EQ(places({"next function", "g"}), "9 16 ");
    // Add was called by no script, so the step finds no place to stop and stays pending. The next
    // check depends on that.
    EXPECT_EQ(places({"next outof"}), "9 ");
    EXPECT_EQ(places({"g", "g"}), "3 9 ") << "out of the outermost function lies the next script";
    EXPECT_EQ(places({"b add purse.orn 17", "g", "? coins", "g"}), "9 17 ");
    EXPECT_THAT(replies, HasSubstr("13 (0xd)"));
    // A breakpoint set for process 77 does not stop this one, although it lies on a line that Keep
    // runs through.
    EXPECT_EQ(places({"b remove all", "b process 77 add 17", "g", "g"}), "9 ");
    EXPECT_EQ(places({"b remove all", "options orndebug 0", "g"}), "9 ");
    EXPECT_EQ(places({}), "");
}

TEST_F(DebuggerTest, StepsOverWhatWaits) {
    // The last argument makes the breakpoint vanish once it is met.
    Machine().Breakpoints().Add(Machine().Breakpoints().PlaceOfFunction("Purse.Doze"), {}, true);
    const auto process = OrnProcess::Create(Machine(), Machine().Program().ClassIndexByName("Purse"), nullptr, true);
    commands = {"p"};
    EXPECT_EQ(Call(*process, "Doze", Slots(4)), OrnResult::Suspend);
    EXPECT_THAT(replies, HasSubstr("line 54)"));
    replies.clear();
    // Another process runs to its end while the step is open, and must not be taken for the one
    // that is stepped.
    EXPECT_EQ(Call("Purse.Sum", Slots(2)), OrnResult::Finished);
    EXPECT_EQ(replies, "") << "others go on meanwhile";
    OrnContext* context = process->FindContext(1);
    ASSERT_TRUE(context && context->CompleteNative(context->waitNative));
    EXPECT_EQ(context->Run(), OrnResult::Finished);
    EXPECT_THAT(replies, HasSubstr("line 55)"));
    OrnContext::Release(context);
}

TEST_F(DebuggerTest, DoesWhatScriptsAsk) {
    // Leave asks by itself for a step out of it, so the stop comes in Twice, on the line behind
    // the call.
    EXPECT_EQ(Call("Purse.Twice", Slots(3)), OrnResult::Finished);
    EXPECT_THAT(replies, HasSubstr("[Breaked in Purse.Twice (purse.orn, line 30)]"));
    replies.clear();
    EXPECT_EQ(Call("Purse.Lend"), OrnResult::Finished);
    // The ref parameters are shown by the values they refer to; 1 << 40 is 1099511627776, which
    // needs the 64 bits.
    EXPECT_THAT(replies,
                HasSubstr("amount = 3 (0x3)\n      far = 1099511627776 (0x10000000000)\n      who = \"Eva\"\n"));
    EXPECT_THAT(replies, HasSubstr("(0x3fc00000), or 1.500000\n"));
    // The last reply has no prompt behind it, since the command came from the script and not from
    // the console.
    EXPECT_TRUE(replies.ends_with("\n\"Eva\"\n")) << replies;
}

// Gives the debugger false facts about sound code: the scripts must run as before, and questions
// that rest on those facts must be answered with a refusal.
class FalseLibraryTest : public DebuggerTest {
    void Falsify(OrnLibraryLoader& library) override {
        for (LineTable& each : library.lines)
            each.lines.insert(each.lines.end(), {{0x7FFFFFFC, 1000}, {UINT32_MAX, 1001}});
        // The last entry is repeated until there are 20000, far more than the source has things to
        // name.
        for (NamedRecord& each : library.namedRecords) {
            if (!each.entries.empty()) each.entries.resize(20000, each.entries.back());
        }
        // Spoils the word by which the debugger finds a field, so coins is no longer found.
        for (ClassDescription& type : library.classDescriptions) {
            for (ClassDescription::Member& each : type.members)
                each.words[0] = UINT32_MAX;
        }
    }
};

// Arguments do not depend on the spoiled fields, so the frame still shows more; stepping must get
// to the end as well.
TEST_F(FalseLibraryTest, IsNotBelieved) {
    EXPECT_THAT(Ask("b add 1000"), HasSubstr("There is no such place in the program.\n"));
    EXPECT_THAT(Ask("? coins"), HasSubstr("There is no coins here.\n"));
    EXPECT_THAT(Ask("frame list"), HasSubstr("more = 4 (0x4)\n"));
    commands = {"n", "n"};
    EXPECT_EQ(Call("Purse.Add", Slots(4)), OrnResult::Finished);
}

// Marks in the code change nothing of what it does, and go without a trace.
TEST_F(DebuggerTest, StepsThroughFusedCode) {
    // Copies the linked code, so that the snapshot stays as it is when breakpoints and steps write
    // into the code.
    const auto words = [&] {
        const OrnLinkedCode& code = Machine().Program().Code();
        return std::vector<uint32_t>(code.Words(), code.End());
    };
    const std::vector<uint32_t> before = words();
    Machine().Breakpoints().Add(Machine().Breakpoints().PlaceOfFunction("Purse.Sum"), {}, true);
    EXPECT_NE(words(), before);
    // Far more commands than the run can use up. Those that are left tell how many steps were
    // made: fewer than 9800 means more than 200.
    commands.assign(10000, "next opcode");
    EXPECT_EQ(Call("Purse.Sum", Slots(20)), OrnResult::Finished);
    // The sum of 0 to 19.
    EXPECT_EQ(result.Word(), 190u);
    EXPECT_LT(commands.size(), 9800u);
    // The last command asked for one more step, which is still open when the script ends. Its
    // marks must go before the code is compared.
    Machine().Breakpoints().EndStep();
    EXPECT_EQ(words(), before);
}

TEST_F(DebuggerTest, AsksOnceAboutWhatDoesNotMatter) {
    struct Developer : ScriptRunner {
        // The answer silences this place, but no other.
        AssertionChoice AskAboutAssertion(const PString& report) override {
            asked.emplace_back(report.Text());
            return AssertionChoice::IgnorePlace;
        }
        std::vector<std::string> asked;
    };
    ScriptCompiler compiler;
    compiler.AddText(R"(class Checks
{
    void Check(int line)
    {
        ScriptDebug.Assert(true, "here", 1);
        ScriptDebug.AssertMessage(false, "why", "here", line);
    }
})",
                     "test.orn");
    Developer developer;
    ASSERT_TRUE(developer.Load(compiler.Finish())) << testing::PrintToString(compiler.Errors());
    for (const int line : {5, 5, 6})
        EXPECT_EQ(developer.Call("Checks.Check", Slots(line)), OrnResult::Finished);
    EXPECT_THAT(developer.asked,
                testing::ElementsAre(HasSubstr("here:5.\nI was told to tell you this message:\n\"why\""),
                                     HasSubstr("here:6.")));
    EXPECT_THAT(developer.log, testing::ElementsAre(HasSubstr("here:5."))) << "what he was not asked about";
}

}  // namespace
