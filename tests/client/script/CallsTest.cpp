// Calls from native code into scripts, by their rows.

#include <gmock/gmock.h>

#include "client/script/ScriptCall.h"
#include "tools/scriptmaker/ScriptCompiler.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The number behind each head makes the row of a function: 180 is 0xB4, so Keeper.Sum has the row
// 0x00B40001. Nothing has a number but no body, and Other.Sum uses function number 1 again under
// class 181.
constexpr const char* Keepers = R"(
class Keeper = 180
{
    int Sum(int a, int64 b, float c, bool d) = 0x01
    {
        if (!d) return 0;
        return a * 1000 + (b as int) * 10 + (c as int);
    }
    int64 Far(int64 id) = 0x02 { return id + 1; }
    wpstring Greet(wpstring who, ref int times, ref wpstring last, ref int64 id) = 0x03
    {
        times++;
        id = id * 2;
        last = "Goodbye, " + who;
        return "Hello, " + who;
    }
    int Nothing(int a) = 0x04;
    void Spoil(ref wpstring text) = 0x05 { text = null; }
    int Loop(ref int a) = 0x06
    {
        a = 5;
        Keeper nobody = null;
        return nobody.Loop(ref a);
    }
}
class Other = 181 { int Sum() = 0x01 { return 9; } }
)";

// The signature must match the script's parameters in order and kind. A plain reference stands for
// a ref parameter, whose value comes back to the caller; a const reference goes one way.
constexpr ScriptCall<int32_t(int32_t, int64_t, float, bool)> Sum{0x00B40001};
constexpr ScriptCall<uint64_t(uint64_t)> Far{0x00B40002};
constexpr ScriptCall<wpstring(const wpstring&, int32_t&, wpstring&, uint64_t&)> Greet{0x00B40003};
constexpr ScriptCall<int32_t(int32_t)> Nothing{0x00B40004};
constexpr ScriptCall<void(wpstring&)> Spoil{0x00B40005};
constexpr ScriptCall<int32_t(int32_t&)> Loop{0x00B40006};

class ScriptCalls : public testing::Test {
protected:
    void SetUp() override {
        ScriptCompiler compiler;
        compiler.AddText(Keepers, "test");
        ASSERT_TRUE(runner.Load(compiler.Finish())) << testing::PrintToString(compiler.Errors());
        // Set before the first object is made, so that the keeper and all that the calls create
        // live under it.
        runner.Machine().Objects().SetCollectAlways(true);
        keeper = Make("Keeper");
    }
    // Looks the class up in the loaded program, so the runner must have loaded its library first.
    // The caller owns the process.
    std::unique_ptr<OrnProcess> Make(const char* name) {
        OrnInterpreter& machine = runner.Machine();
        return OrnProcess::Create(machine, machine.Program().ClassIndexByName(name), nullptr, true);
    }

    // Declared before the keeper, so it is destroyed after it: the process needs the interpreter
    // that the runner holds.
    ScriptRunner runner;
    std::unique_ptr<OrnProcess> keeper;
};

TEST_F(ScriptCalls, TakeAndAnswerWhatTheirRowsTell) {
    // 3 * 1000 + 40 * 10 + 5, as the script cuts 5.5 down to 5; each argument has its own digits
    // in the sum.
    EXPECT_EQ(Sum(keeper.get(), 3, 40, 5.5f, true).value, 3405);
    // The number is wider than 32 bits, so a lost upper half would show.
    EXPECT_EQ(Far(keeper.get(), 0x7700000001).value, 0x7700000002u);
    int32_t times = 2;
    wpstring last = u"none";
    uint64_t id = 0x100000003;
    const ScriptAnswer<wpstring> greeting = Greet(keeper.get(), u"Ann", times, last, id);
    EXPECT_TRUE(greeting.IsFinished());
    EXPECT_EQ(greeting.value, u"Hello, Ann");
    EXPECT_EQ(last, u"Goodbye, Ann");
    EXPECT_EQ(times, 3);
    EXPECT_EQ(id, 0x200000006u);

    EXPECT_TRUE(Spoil(keeper.get(), last).IsFinished());
    EXPECT_EQ(last, u"Goodbye, Ann") << "what the script leaves is no text";
    // Loop sets its ref parameter to 5 and then calls a function of null, which stops the script.
    // The 5 still reaches the caller, whose variable held 3.
    EXPECT_EQ(Loop(keeper.get(), times).ending, OrnResult::Stop);
    EXPECT_EQ(times, 5) << "as it stood when the script was stopped";
    // From here on the log must stay empty, so what the stopped script left there is taken out.
    runner.log.clear();

    EXPECT_EQ(static_cast<int>(Sum(nullptr, 1, 2, 3, true).ending), 0) << "nobody is there";
    EXPECT_TRUE(Nothing(keeper.get(), 1).IsFinished()) << "it has no body";
    // A context left here would mean that some call, finished or stopped, did not give its own
    // back.
    EXPECT_EQ(keeper->Contexts().size(), 0u);
    EXPECT_THAT(runner.log, ElementsAre());
}

TEST_F(ScriptCalls, TellOnceWhatDoesNotFit) {
    struct Unknown {};
    // The second has the row of Sum, which takes four arguments, but passes one.
    constexpr ScriptCall<int32_t(int32_t)> missing{0x00B40050}, tooShort{0x00B40001};
    constexpr ScriptCall<int32_t(const Unknown&)> stranger{0x00B40004};
    const auto other = Make("Other");
    // Two rounds of four failing calls must leave four lines in the log, not eight, while the
    // answers stay the same in both.
    for (int i = 0; i < 2; i++) {
        EXPECT_EQ(missing(keeper.get(), 1).value, 0);
        EXPECT_EQ(tooShort(keeper.get(), 1).ending, OrnResult::Stop);
        EXPECT_EQ(stranger(keeper.get(), {}).ending, OrnResult::Stop);
        EXPECT_EQ(Far(other.get(), 1).value, 0u) << "a function of another class";
    }
    EXPECT_THAT(runner.log, ElementsAre(HasSubstr("0x00b40050 of Keeper: there is none"),
                                        HasSubstr("0x00b40001 of Keeper: it takes more than it is given"),
                                        HasSubstr("0x00b40004 of Keeper: an object given to it cannot be copied"),
                                        HasSubstr("0x00b40002 of Other: there is none")));
    EXPECT_EQ(keeper->Contexts().size(), 0u);
}

}  // namespace
