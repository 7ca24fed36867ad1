// Calls and how they end: overrides, scripts that wait, and scripts that must be stopped.

#include <gmock/gmock.h>

#include "client/script/ScriptCall.h"
#include "tests/client/script/Scripts.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Each body writes its answer to result, the slot its caller pushed before the call. That is why a
// 0 goes on the stack ahead of every call.this, and why the drop after it takes off the receiver
// and leaves the answer on top. Shape.Sum calls Area by the receiver's class and then exactly, so
// a Square gives 100 + 1 and a Shape 1 + 1.
constexpr const char* Shapes = R"(
class Shape
    field area
    method Sides                ; no shape in general has any
Shape.new():
    enter
    push.imm 1
    push.this
    store.ref area
    ret
Shape.Area():
    enter
    push.field area
    push.imm result
    store.drop 1
    ret
Shape.Sum():
    enter
    push.imm 0
    call.this Shape.Area
    drop
    push.imm 0
    call.this Shape.Area exact
    drop
    add
    push.imm result
    store.drop 1
    ret
class Square : Shape = 180
    field side
    method Paint = 0xBA
Square.Area():
    enter
    push.imm 100
    push.imm result
    store.drop 1
    ret
Square.Sides():
    enter
    push.imm 4
    push.imm result
    store.drop 1
    ret
Square.Paint(red, green):
    enter
    push.local red
    push.imm 10
    mul
    push.local green
    add
    push.imm result
    store.drop 1
    ret
)";

TEST(Machine, CallsGoByTheReceiversClass) {
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(Assemble(Shapes)));
    const auto answer = [&](const char* method) {
        EXPECT_EQ(runner.Call(method), OrnResult::Finished);
        return runner.result.Word();
    };
    EXPECT_EQ(answer("Shape.Area"), 1u);
    EXPECT_EQ(answer("Square.Area"), 100u);
    EXPECT_EQ(answer("Shape.Sum"), 2u);
    EXPECT_EQ(answer("Square.Sum"), 101u) << "an exact call takes the named class's own";
    EXPECT_EQ(answer("Square.Sides"), 4u);
    EXPECT_EQ(answer("Shape.Sides"), 0u) << "no body: nothing runs, and the result keeps what was pushed";

    // By number, as native code calls it: the first argument lies below the receiver.
    const auto square = OrnProcess::Create(runner.Machine(), 180, nullptr, true);
    // CallFunction expects, from the bottom: a slot for the result, the arguments with the last
    // one first, and the receiver on top. Paint(red, green) gets green = 2 and red = 3 and
    // computes 3 * 10 + 2 = 32.
    OrnContext* context = square->AcquireContext();
    context->PushValue(0);
    context->PushValue(2);
    context->PushValue(3);
    context->PushHandle(square->Object());
    // The method's number has two halves: 0x00B4 is 180, the class that declares it, and 0x00BA is
    // the number the script gives to Paint.
    EXPECT_EQ(context->CallFunction(180, 0x00B400BA), OrnResult::Finished);
    EXPECT_EQ(context->StackStart()->Word(), 32u);
    // Release takes the pointer by reference and clears it, so the result has to be read from the
    // stack before this.
    OrnContext::Release(context);
    EXPECT_EQ(context, nullptr);

    const OrnLibraryLoader& library = *runner.Machine().Program().Library();
    EXPECT_TRUE(library.IsA(180, 0) && library.IsA(180, 180) && !library.IsA(0, 180) && !library.IsA(-1, 0));
    EXPECT_TRUE(library.IsNamed(180, "Shape") && !library.IsNamed(0, "Square"));
    EXPECT_TRUE(library.HasMemberValue(180, 1) && !library.HasMemberValue(0, 0x00B400BA));
}

// Run has nothing to do in a context where nothing was called, so it reports Finished, however
// often it is asked. Ids count from 1 within the process, and a released context can no longer be
// found by its id.
TEST(Machine, AFreshContextIsFinished) {
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(Assemble(Shapes)));
    OrnProcess process(runner.Machine(), NullHandle);
    OrnContext* first = process.AcquireContext();
    OrnContext* second = process.AcquireContext();
    EXPECT_EQ(first->id, 1u);
    EXPECT_EQ(second->id, 2u);
    EXPECT_EQ(first->Run(), OrnResult::Finished);
    EXPECT_EQ(first->Run(), OrnResult::Finished);
    EXPECT_EQ(process.FindContext(2), second);
    OrnContext::Release(second);
    EXPECT_EQ(process.FindContext(2), nullptr);
    OrnContext::Release(first);

    EXPECT_EQ(OrnProcess::ForClassName(runner.Machine(), ""), nullptr);
    EXPECT_EQ(OrnProcess::ForClassName(runner.Machine(), "Circle"), nullptr);
    EXPECT_EQ(OrnProcess::Create(runner.Machine(), -1, nullptr, true), nullptr);
}

constexpr uint32_t AskId = 0xFFFF0001;

// Waits until somebody completes it, and then changes the variable.
OrnResult Ask(OrnContext& context, StaticReceiver, OrnVariable<int32_t> /*variable*/, OrnAnswer<int32_t> answer) {
    // CompleteNative accepts only the id that stands here, so it must be set before the script is
    // suspended.
    context.waitNative = AskId;
    // Set now and not on completion: the 100 has to lie in its slot through the whole wait.
    answer.Set(100);
    return OrnResult::Suspend;
}
OrnResult BreakIn(StaticReceiver) {
    return OrnResult::DebugBreak;
}
// Calls the receiver's first method in a context of its own, however that ends.
void CallBack(OrnContext& context, OrnObject receiver) {
    // A second process for the same object, which ends with this function. When the script called
    // here calls CallBack again, contexts nest inside each other until the machine's limit is
    // reached.
    OrnProcess process(context.Machine(), receiver.handle);
    OrnContext* inner = process.AcquireContext();
    inner->PushValue(0);
    inner->PushHandle(process.Object());
    inner->CallFunction(process.ObjectClass(), 1);
    OrnContext::Release(inner);
}
// At namespace scope because EndProcess, a plain function, has no other way to the process that
// the test made.
std::unique_ptr<OrnProcess> doomed;
// As when a game object is deleted by what its own script does.
void EndProcess(OrnContext& context, StaticReceiver) {
    // Destroys the process whose script is making this very call. When doomed is already empty, as
    // in the test's second call, reset does nothing and the script can finish.
    doomed.reset();
    context.Machine().Objects().Collect();
}

constexpr NativeMethod MachineNatives[] = {
    {1, "Ask", Native<Ask>},
    {2, "BreakIn", Native<BreakIn>},
    {3, "CallBack", Native<CallBack>},
    {4, "EndProcess", Native<EndProcess>},
};
const NativeType MachineTestNatives(0xFFFF, "Test", MachineNatives);

// The sum has three parts that arrive by different ways: 100 from the native's answer, 37 written
// through the reference during the wait, and 5 from the caller. Only if all three survive is the
// result 142.
TEST(Machine, AScriptWaitsForItsAnswer) {
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(Assemble(R"(
        class Main
        Main.Ask(plus):
            enter answer
            push.imm 0
            ref.local answer
            push.this
            call.native Test.Ask
            dropn 2
            push.local answer
            add
            push.local plus
            add
            push.imm result
            store.drop 1
            ret)")));
    const auto process = OrnProcess::Create(runner.Machine(), 0, nullptr, true);
    ASSERT_EQ(runner.Call(*process, "Ask", Slots(5)), OrnResult::Suspend);
    OrnContext* context = process->FindContext(1);
    ASSERT_NE(context, nullptr);
    EXPECT_EQ(context->waitNative, AskId);
    const OrnSlot* const sp = context->sp;

    EXPECT_FALSE(context->CompleteNative(AskId + 1)) << "an answer to another question";
    EXPECT_EQ(context->sp, sp);
    // The waiting context must count as a root here; otherwise the reference to answer would be
    // gone before the next line uses it.
    runner.Machine().Objects().Collect();
    // fp still marks the frame of the waiting native. The script pushed the reference and then the
    // receiver, so the reference lies at fp[-2]; it leads to the local answer, which gets 37.
    OrnVariable<int32_t>(runner.Machine().Objects().ValueAddress(*context, context->fp[-2].Handle(), 0)).Set(37);
    EXPECT_TRUE(context->CompleteNative(AskId));
    EXPECT_FALSE(context->CompleteNative(AskId)) << "answered already";
    EXPECT_EQ(context->Run(), OrnResult::Finished);
    EXPECT_EQ(context->StackStart()[1].Word(), 142u);
    OrnContext::Release(context);
    EXPECT_TRUE(runner.log.empty());

    constexpr uint32_t Ask = 1;
    int32_t plus = 5;
    const ScriptArgument arguments[] = {ScriptArgument::Of<int32_t>(plus)};
    // With Allowed the suspended context stays with the process. Without it, as in the second call
    // below, the caller still gets Suspend, but the new context is gone, so the count stays 1 and
    // the log names the script.
    EXPECT_EQ(CallScript(*process, Ask, arguments, {}, ScriptWaiting::Allowed), OrnResult::Suspend);
    EXPECT_EQ(process->Contexts().size(), 1u) << "it can be resumed";
    EXPECT_TRUE(runner.log.empty());
    EXPECT_EQ(CallScript(*process, Ask, arguments), OrnResult::Suspend);
    EXPECT_EQ(process->Contexts().size(), 1u);
    EXPECT_THAT(runner.log, ElementsAre(HasSubstr("its caller does not wait in Main.Ask")));
}

// The script loses its process in the middle of a native call and must not go on behind it. The
// result slot shows this: the 1 that End would store there never arrives, and it stays 0.
TEST(Machine, AScriptEndsWithItsProcess) {
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(Assemble(R"(
        class Main
        Main.End():
            enter
            push.imm null
            call.native Test.EndProcess
            push.imm 1
            push.imm result
            store.drop 1
            ret)")));
    doomed = OrnProcess::Create(runner.Machine(), 0, nullptr, true);
    EXPECT_EQ(runner.Call(*doomed, "End"), OrnResult::Stop);
    EXPECT_EQ(runner.result.Word(), 0u);
    EXPECT_THAT(runner.log, ElementsAre(HasSubstr("its process went away in Main.End")));
    EXPECT_EQ(runner.Call("Main.End"), OrnResult::Finished) << "another process ended";
}

// Careless.new overwrites its own this with null and then makes two objects, so collections happen
// while no variable of the script names the new object. The machine must hold it by itself, or f
// could not be read as 7. Waiting.new calls a native that suspends; it alone is stopped, and
// Other.Make goes on to the end.
TEST(Machine, InitialisersKeepTheirObjectAndCannotWait) {
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(Assemble(R"(
        class Careless
            field f
        Careless.new():
            enter
            push.imm 7
            push.this
            store.ref f
            drop
            push.imm null
            push.imm this
            store.drop 1
            new.script Other
            new.script Other
            ret
        class Other
        class Waiting
        Waiting.new():
            enter answer
            push.imm 0
            ref.local answer
            push.imm null
            call.native Test.Ask
            ret
        Other.Make():
            enter
            new.script Waiting
            new.script Careless
            load.ref Careless.f
            push.imm result
            store.drop 1
            ret)")));
    runner.Machine().Objects().SetCollectAlways(true);
    EXPECT_EQ(runner.Call("Other.Make"), OrnResult::Finished);
    EXPECT_EQ(runner.result.Word(), 7u);
    EXPECT_THAT(runner.log, ElementsAre(HasSubstr("an initialiser cannot wait in Waiting.new")));
}

TEST(Machine, TheDebuggerDecidesHowItGoesOn) {
    struct Debugger : ScriptRunner {
        // The comma makes this an assignment followed by return true. breaks counts over both
        // calls: the first call breaks twice and gets resume each time, and the second gets quit
        // at its first break.
        bool ReadCommand(PString& line) override { return line = ++breaks < 3 ? "resume" : "quit", true; }
        void Reply(const PString& text) override { replies += text.Text(); }
        void EndProgram() override { hasEnded = true; }
        int breaks = 0;
        bool hasEnded = false;
        std::string replies;
    };
    Debugger runner;
    // Natives leave their receiver on the stack, so the null pushed for the first BreakIn serves
    // the second one too; the 7 in between is stored and dropped.
    ASSERT_TRUE(runner.Load(Assemble(R"(
        class Main
        Main.Break():
            enter
            push.imm null
            call.native Test.BreakIn
            push.imm 7
            push.imm result
            store.drop 1
            call.native Test.BreakIn
            ret)")));
    EXPECT_EQ(runner.Call("Main.Break"), OrnResult::Finished);
    EXPECT_EQ(runner.result.Word(), 7u);
    EXPECT_FALSE(runner.hasEnded);
    EXPECT_EQ(runner.Call("Main.Break"), OrnResult::Stop);
    EXPECT_THAT(runner.replies, HasSubstr("<Program Terminated By Debugger>\n"));
    EXPECT_TRUE(runner.hasEnded);
}

TEST(Machine, TellsWhatRuns) {
    struct Stopwatch : ScriptRunner {
        void StartTimer(uint32_t id) override { times += "+" + std::to_string(id); }
        void StopTimer(uint32_t id) override { times += "-" + std::to_string(id); }
        std::string times;
    };
    Stopwatch runner;
    ASSERT_TRUE(runner.Load(Assemble(Shapes)));
    OrnContextTable& processes = runner.Machine().Processes();
    EXPECT_EQ(processes.ContextText(), "contexts:\n  total: 0\n");
    auto first = std::make_unique<OrnProcess>(runner.Machine(), NullHandle);
    const OrnProcess second(runner.Machine(), NullHandle), third(runner.Machine(), NullHandle);
    OrnContext* context = first->AcquireContext();
    EXPECT_EQ(processes.ContextText(), "contexts:\n  total: 1\n");
    EXPECT_EQ(processes.ProcessText(), "process table:\n  total: 3, size: 128\n");

    context->timers = std::make_unique<HashTable<uint32_t, uint32_t>>();
    // Timer 5 with a count of 2: Run starts it twice and stops it twice, though the context has no
    // function to run.
    context->timers->Insert(5, 2);
    context->Run();
    EXPECT_EQ(runner.times, "+5+5-5-5");

    // The table keeps no gaps: when the process at 0 goes, third moves from 2 to 0 and its index
    // is rewritten, while second stays at 1. An index must therefore not be kept across the end of
    // another process.
    first.reset();
    EXPECT_EQ(third.index, 0) << "the last one takes the place";
    EXPECT_EQ(processes.Get(1), &second);
    EXPECT_EQ(processes.Get(2), nullptr);
    EXPECT_EQ(processes.Get(-1), nullptr);
}

// What scripts may do wrong. Each ends with one line in the log, and the machine runs on.
TEST(Machine, WrongScriptsAreStopped) {
    // Each code follows the enter of Main.Run, with no ret behind it. A case that failed to stop
    // would run off the end and log that reason instead of its own; the last case tests just this.
    // The loops at again have no exit, so only a limit of the stack ends them.
    constexpr struct {
        const char* code;
        const char* reason;
    } cases[] = {
        {"push.imm 1\n push.imm 0\n div", "divides by zero"},
        {"push.imm64 1\n push.imm64 0\n rem64", "divides by zero"},
        {"push.lit 0x80000000\n push.imm -1\n div", "does not fit"},
        {"push.lit64 0x8000000000000000\n push.imm64 -1\n rem64", "does not fit"},
        {"again:\n push.imm 1\n jmp again", "stack is full"},
        {"again:\n push.local64 -2\n jmp again", "stack is full"},
        {"again:\n drop\n jmp again", "empty stack"},
        {"dropn 60000", "empty stack"},
        {"again:\n add\n jmp again", "empty stack"},
        {"call.this Main.Run", "too many functions"},
        {"new.script Endless", "too many scripts"},
        {"push.this\n call.native Test.CallBack", "too many scripts"},
        {"push.imm 1\n push.lit 100000\n store.local", "beside its stack"},
        {"push.imm 1\n push.imm -1536\n store.drop 1", "beside its stack"},
        {"push.imm null\n load.ref 0", "not there"},
        {"push.lit 1000000\n load.ref 0", "not there"},
        {"push.this\n load.ref 1", "not there"},
        {"push.this\n load.ref -1", "not there"},
        {"push.this\n load.ref64 0", "not there"},
        {"push.imm 1\n push.global \"text\"\n store.ref 0", "not there"},
        {"push.field 7", "not there"},
        {"push.imm null\n ref.field 0", "no object"},
        {"push.imm null\n call.virt Main.Run", "object that is not there"},
        {"push.global \"text\"\n call.virt Main.Run", "object that has none"},
        {"push.this\n call.virt Other.Far", "object that has none"},
        {"call.virt 0x00630000", "unknown method"},
        {"call.direct 4", "no function begins"},
        {"call.direct 0x7ffffffc", "no function begins"},
        {"push.imm null\n call.native 0x00760002", "refused"},
        {"push.this\n call.native 0x00760002", "refused"},
        {"push.lit 1000000\n call.native 0x00760002", "refused"},
        {"call.native 0x12345678", "nobody knows"},
        {"new.script 99", "unknown class"},
        {"new.native 0x12345", "unknown type"},
        {"push.global 12345", "unknown string"},
        {"jmp 2", "branch to nowhere"},
        {"jmp -32768", "branch to nowhere"},
        {"push.imm 0\n jz 4\n push.lit 5", "branch to nowhere"},
        {"push.imm 1\n switch 4096", "branch to nowhere"},
        {"word 0xff", "does not exist"},
        {"word 0x2b\n word 0\n word 0x7fffffff", "does not exist"},
        {"push.imm 1", "end of the code"},
    };
    for (const auto& test : cases) {
        // Main has a single field, so index 0 is good while 1 and -1 lie outside. Endless makes
        // two of itself: an initialiser that went on after the first had failed would try once
        // more.
        const std::string text = std::string(R"(
class Main
    field f
class Other
Other.Near():
    enter
    ret
Other.Far():
    enter
    ret
class Endless
Endless.new():
    enter
    new.script Endless
    new.script Endless
    ret
Main.Run():
    enter
)") + test.code + "\n";
        ScriptRunner runner;
        ASSERT_TRUE(runner.Load(Assemble(text)));
        EXPECT_EQ(runner.Call("Main.Run"), OrnResult::Stop) << test.code;
        EXPECT_THAT(runner.log, ElementsAre(HasSubstr(test.reason))) << test.code;
        EXPECT_EQ(runner.Call("Other.Near"), OrnResult::Finished) << test.code;
    }
}

TEST(Machine, ADamagedTableOfFunctionsStopsTheCall) {
    const auto library = Assemble("class Main\nMain.Ask():\n enter\n ret");
    // The library is altered between assembling and loading. Each place moves by 4, to where no
    // function begins. UINT32_MAX marks an entry without a place and is skipped, since adding 4
    // would wrap it to 3 and make a place of it.
    for (WordList& functions : library->dispatch.classVtables) {
        for (uint32_t& place : functions)
            if (place != UINT32_MAX) place += 4;
    }
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(library));
    const auto process = OrnProcess::Create(runner.Machine(), 0, nullptr, true);
    constexpr ScriptCall<int32_t(int32_t)> ask{1};
    EXPECT_EQ(ask(process.get(), 5).ending, OrnResult::Stop);
    EXPECT_THAT(runner.log, ElementsAre(HasSubstr("no function begins")));
}

}  // namespace
