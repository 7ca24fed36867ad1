// Game objects and their scripts: commands, waits, properties, and what becomes of all that when an object goes.

#include <gmock/gmock.h>

#include "client/data/text/CommandLine.h"
#include "client/data/text/StringTable.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "core/DeferredCallQueue.h"
#include "core/GameClock.h"
#include "core/ids/Maps.h"
#include "core/ids/StringTables.h"
#include "tests/support/MemoryDatabase.h"
#include "tools/scriptmaker/ScriptCompiler.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The numbers behind the names make up the ids used for registering: the high half is the class
// and the low half the function, so 0x00070001 is Look of Thing and 0x00070006 is Tell. Changing a
// number means changing these ids too. The field named other is the last value of an object, and
// RefuseWhoHasGone relies on that.
constexpr const char* Scripts = R"(
class Thing : Weenie = 7
{
    Thing other;
    new()
    {
        RegisterQueries("look", 0x00070006);
        RegisterCommands("Look ; L, nap:both", 0x00070001, 0);
    }
    bool Again() = 9 { return RegisterCommands("look", 0x00070001, 0); }
    bool LookAt(int64 other) = 11 { return SetTarget(other); }
    void Idle() = 10 { RegisterCommands("idle", 0xFFFFFFFF, 0); }
    void Say(wpstring text) { ScriptDebug.PrintString(text); }
    void Look(wpstring rest, RList words) = 1
    {
        object last;
        words.GetAt(words.Count() - 1, ref last);
        Say(rest + "|" + words.Count());
    }
    void Nap(double seconds) = 2 { Sleep(seconds); Say("awake"); }
    void Twice() = 3 { Nap(1); Nap(1); }
    void Change() { int id = ScriptVM.ContextId(); Sleep(0); Say("" + (ScriptVM.ContextId() - id)); }
    void Ask(StringInfo text) = 4 { wpstring answer = "none"; WaitForText(text, ref answer); Say(answer); }
    void LookAround() { LRHash found; RequestDetection(new DetectionParameters, ref found); Say("" + found.Count()); }
    int Pose() = 8 { int status; WaitForStyle(1, ref status); return status; }
    int AskOther() = 5 { return other.GetInt(20, 3); }
    void OnPropertyChanged(uint kind, uint property) { Say("changed " + kind + "," + property); }
    wpstring Tell(bool isListing) = 6 { if (isListing) return "short"; return "long"; }
}
)";

// Each in a new object, whose sort of things has int 20 = 5 and float 20 = 1.5.
constexpr struct {
    // The body of a function without parameters that returns int. The fixture puts it into the
    // class Cases under the name Case and its index.
    const char* code;
    // Often several answers in one number. The first row gives 5 * 10 + 9 = 59, where 5 comes from
    // the class and 9 is the default for a property that nobody has. AdjustClampedInt makes 75 of
    // 5 + 70 and cuts it to 12.
    int32_t answer;
    // What OnPropertyChanged printed meanwhile, in the form that Said gives. Rows that leave it
    // out expect silence, such as the one with SetDword.
    const char* said = "";
} Properties[] = {
    {"return GetInt(20, 9) * 10 + GetInt(21, 9);", 59},
    {"return HasInt(20) as int * 2 + HasLocalInt(20) as int;", 2},
    {"SetInt(20, 7); return GetInt(20, 9) * 10 + HasLocalInt(20) as int;", 71, "changed 4,20;"},
    {"int n = 4; return InqInt(21, ref n) as int * 10 + n;", 4},
    {"int n = 4; return InqInt(20, ref n) as int * 10 + n;", 15},
    {"return AdjustInt(20, -7, 99);", -2},
    {"return AdjustClampedInt(20, 70, 0, 12, 99);", 12},
    {"return (GetFloat(20, 0) * 10) as int;", 15},
    {"SetBool(30, true); bool on = false; return InqBool(30, ref on) as int * 2 + on as int;", 3, "changed 1,30;"},
    {"SetTS(30, 1.5); SetLongInt(30, 1 << 40); return (GetTS(30, 0) * 4) as int + (GetLongInt(30, 0) >> 38) as int;",
     10, "changed 8,30;changed 12,30;"},
    {"SetString(30, \"oil\"); wpstring s; InqString(30, ref s); return (s + GetString(30, \"\") == \"oiloil\") as int;",
     1, "changed 7,30;"},
    {"SetDword(30, 6); return GetDword(30, 0) as int;", 6},
    {"int64 id; SetInt64AsInts(5000000000, 1, 2); GetInt64FromInts(ref id, 1, 2); return (id / 1000000000) as int;", 5},
    // Without a place in the world
    {"return HasNoDetection() as int * 100 + StartMotion(new BehaviorParams) as int * 10 + (DistanceTo(this) as int);",
     179},
    {"SetHidden(true); SetScale(20); return (GetScale() * 2 + GetRadius()) as int;", 40},
    {"return DumpInt(1).Find(\"1 int stats in BASE qualities level 1\");", 40},
    // Nothing is written where nothing is answered.
    {"int n = 7; SetJumpScale(2); return n * 10 + GetAccelerationScale() as int;", 70},
    {"return AddVelocity(new Vector, null) as int * 10 + SetCollisionParameters(new CollisionParameters) as int;", 0},
};

// Holds one object of the class Thing together with all that its script needs: a database with the
// properties of its class, the command line, and a machine with the compiled scripts. Tests call
// script functions on that object, let time pass with DeferredCalls().RunDue, and ask Said what
// was printed.
class WeenieNatives : public testing::Test {
protected:
    WeenieNatives() {
        Qualities base;
        base.SetInt(20, 5);
        base.SetFloat(20, 1.5f);
        // The properties of a class lie at 0x80000000 plus its number, so both Thing (7) and Cases
        // (8) start with int 20 = 5.
        database.Put(0x80000007, base);
        database.Put(0x80000008, base);
        StringTable texts;
        StringTableEntry unknown;
        unknown.pieces = {u"What?"};
        // The answer to a question for help on a name that no command has. It is found through the
        // mapping of the console table below.
        texts.AddEntry(StringHash("ID_UnrecognizedCommand"), std::move(unknown));
        database.Put(0x25000001, texts);
        database.Map(string_table::Console, id_map::StringTables, 0x25000001);
        ScriptCompiler compiler;
        compiler.AddFile("sample/scripts/weenie.orn");
        std::string text = Scripts;
        // Cases derives from Thing, so its objects also report changed properties through
        // OnPropertyChanged. Its number has to be 8, as MakeThing(8) and the database entry above
        // use it.
        text += "class Cases : Thing = 8 {\n";
        for (size_t i = 0; i < std::size(Properties); i++)
            text += "int Case" + std::to_string(i) + "() { " + Properties[i].code + " }\n";
        compiler.AddText(text + "}", "test");
        const auto library = compiler.Finish();
        EXPECT_THAT(compiler.Errors(), IsEmpty());
        EXPECT_TRUE(runner.Load(library));
        // From here on each chance to collect is taken, so an object that native code holds
        // without telling the machine would be gone at once and not just now and then.
        runner.Machine().Objects().SetCollectAlways(true);
        thing = MakeThing();
    }
    // The queue is shared by the whole program, and calls left in it would reach contexts of a
    // machine that is about to go. This body runs before the members are destroyed, so they are
    // still whole.
    ~WeenieNatives() override { DeferredCalls().Clear(); }

    // All things made here have the same id 1, and they run on the one machine of the fixture.
    std::unique_ptr<WeenieObject> MakeThing(int32_t weenieClass = 7) {
        return std::make_unique<WeenieObject>(GameObjectDescription{InstanceID{1}, weenieClass, 0}, &runner.Machine());
    }
    // Runs a function in the process of thing, so thing must be there and must have a script. What
    // the function returns is left in runner.result.
    OrnResult Call(const char* function, const std::vector<OrnSlot>& arguments = {}) {
        return runner.Call(*thing->GetScriptProcess(), function, arguments);
    }
    // For a single argument that takes two slots, such as a double or a 64-bit id.
    template <class Wide>
    OrnResult CallWith(const char* function, Wide value) {
        OrnSlot slots[2];
        WriteSlots(slots, value);
        return Call(function, {slots[1], slots[0]});  // the last one is pushed first
    }
    OrnResult Nap(double seconds) { return CallWith("Nap", seconds); }
    // What scripts have said since the last question.
    std::string Said() {
        std::string said;
        // Each line of output starts with nine characters that do not belong to the text, and they
        // are cut off here. A semicolon closes each line, so two lines a and b give a;b;.
        for (size_t start = 0, end; (end = runner.output.find('\n', start)) != std::string::npos; start = end + 1)
            said += runner.output.substr(start + 9, end - start - 9) + ";";
        runner.output.clear();
        return said;
    }

    MemoryDatabase database;
    CommandLine commands;
    ScriptRunner runner;
    // Declared last and so destroyed first, while the machine it points to is still there.
    std::unique_ptr<WeenieObject> thing;
};

// Look prints what follows the command, then the number of words. The command itself counts as a
// word, so look, at, the and sky make 4, while the rest keeps its two spaces. Case does not
// matter, and the separators in the list of RegisterCommands part it into names that all lead to
// the same function.
TEST_F(WeenieNatives, RunCommandsOfWhoTypesThem) {
    EXPECT_EQ(thing->SubmitCommandLine(u"/LOOK at  the sky"), CommandResult::Done);
    EXPECT_EQ(Said(), "at  the sky|4;");
    EXPECT_EQ(thing->SubmitCommandLine(u"/both"), CommandResult::Done);
    EXPECT_EQ(Said(), "|1;");
    EXPECT_EQ(thing->SubmitCommandLine(u"/other"), CommandResult::Unknown);
    Call("Idle");
    EXPECT_EQ(thing->SubmitCommandLine(u"/idle"), CommandResult::Nothing) << "it names no function";

    // It finds all names taken, but its own table has them.
    const auto second = MakeThing();
    EXPECT_EQ(second->SubmitCommandLine(u"/l"), CommandResult::Done);
    EXPECT_EQ(Said(), "|1;");
    WeenieObject plain({InstanceID{2}, 7, 0});
    EXPECT_EQ(plain.SubmitCommandLine(u"/l"), CommandResult::Nothing) << "it has no script";

    // Three names but two answers. Nobody knows dance, so the text from the database is shown;
    // look has a query, which is asked for its long form; both is a command without a query and
    // says nothing.
    for (const char16_t* name : {u"dance", u"look", u"both"})
        thing->ShowCommandHelp(name);
    EXPECT_EQ(Said(), "What?;long;");

    Call("Again");
    EXPECT_EQ(runner.result.Word(), 0u) << "it is taken";
    // A new command line takes the place of the one in the fixture and starts without names, so
    // look is unknown until the object registers it again.
    CommandLine anew;
    EXPECT_EQ(thing->SubmitCommandLine(u"/look"), CommandResult::Unknown);
    Call("Again");
    EXPECT_EQ(runner.result.Word(), 1u);
    EXPECT_EQ(thing->SubmitCommandLine(u"/look"), CommandResult::Done);
}

TEST_F(WeenieNatives, KnowPropertiesOfAllLevels) {
    for (size_t i = 0; i < std::size(Properties); i++) {
        // A new object for each row, so that what one row sets is not found by the next.
        thing = MakeThing(8);
        EXPECT_EQ(Call(("Case" + std::to_string(i)).c_str()), OrnResult::Finished) << Properties[i].code;
        EXPECT_EQ(static_cast<int32_t>(runner.result.Word()), Properties[i].answer) << Properties[i].code;
        EXPECT_EQ(Said(), Properties[i].said) << Properties[i].code;
    }
}

TEST_F(WeenieNatives, SleepUntilTheirTime) {
    // All times below are reckoned from this one, so the test does not have to wait for a clock.
    const double now = GameClock::GameTime();
    EXPECT_EQ(Nap(2), OrnResult::Suspend);
    EXPECT_EQ(Nap(0), OrnResult::Suspend);
    EXPECT_EQ(Call("Twice"), OrnResult::Suspend);
    // Only Nap(0) is due by now. The other two contexts sleep on.
    DeferredCalls().RunDue(now);
    EXPECT_EQ(Said(), "awake;");
    // Nap(2) wakes once. Twice wakes from its first Nap(1), sleeps again and wakes a second time,
    // which makes three with the line from before.
    DeferredCalls().RunDue(now + 2);
    EXPECT_EQ(Said(), "awake;awake;awake;") << "whoever sleeps again may wake in the same pass";
    EXPECT_EQ(thing->GetScriptProcess()->Contexts().size(), 0u);
    EXPECT_EQ(Call("Change"), OrnResult::Suspend);
    DeferredCalls().RunDue(now);
    EXPECT_EQ(Said(), "0;") << "whoever wakes is still the same";

    EXPECT_EQ(Nap(2), OrnResult::Suspend);
    // Leaving ends what sleeps, so the time of the nap passes in silence. The second RunDue, after
    // the object is destroyed, shows that nothing in the queue still reaches for it.
    thing->OnLeaving(true);
    DeferredCalls().RunDue(now + 9);
    thing.reset();
    DeferredCalls().RunDue(now + 99);
    EXPECT_EQ(Said(), "");
    EXPECT_THAT(runner.log, IsEmpty());
}

TEST_F(WeenieNatives, AreAnsweredOnce) {
    StringInfo text;
    text.SetLiteral(u"Brass");
    const OrnHandle handle = NativeCall::NewObject(runner.Machine(), text).handle;
    EXPECT_EQ(Call("Ask", {OrnSlot::OfHandle(handle)}), OrnResult::Suspend) << "even if the text is there";
    EXPECT_EQ(Said(), "");
    // Nothing that has to wait for a time is due at 0, so this runs just what was queued to happen
    // at once.
    DeferredCalls().RunDue(0);
    EXPECT_EQ(Said(), "Brass;");
    const OrnHandle empty = NativeCall::NewObject(runner.Machine(), StringInfo()).handle;
    EXPECT_EQ(Call("Ask", {OrnSlot::OfHandle(empty)}), OrnResult::Stop) << "there is no such text";
    EXPECT_THAT(runner.log, ElementsAre(HasSubstr("WeenieScript.WaitForText failed")));

    // A late answer to the first question does not end the second.
    EXPECT_EQ(Call("Twice"), OrnResult::Suspend);
    OrnProcess& process = *thing->GetScriptProcess();
    OrnContext& context = *process.Contexts().front();
    // Stands for the wait that the context is in now, the first nap of Twice. Once that is over,
    // it has no more power over the context.
    const ScriptWait wait(context);
    wait.Continue();
    // The second call changes nothing: awake is said once, and the context then lies in its second
    // nap.
    wait.Continue();
    DeferredCalls().RunDue(0);
    EXPECT_EQ(Said(), "awake;");
    EXPECT_EQ(process.Contexts().size(), 1u);
    // Comes too late for the same reason, so the context stays. A ScriptWait made now stands for
    // the second nap and can end it.
    wait.End();
    DeferredCalls().RunDue(0);
    EXPECT_EQ(process.Contexts().size(), 1u);
    ScriptWait(context).End();
    DeferredCalls().RunDue(0);
    EXPECT_EQ(process.Contexts().size(), 0u);
}

TEST_F(WeenieNatives, HearWhatCameOfAMovement) {
    EXPECT_EQ(Call("Pose"), OrnResult::Stop) << "it is not in the world";
    EXPECT_THAT(runner.log, ElementsAre(HasSubstr("WeeniePhysics.WaitForStyle failed")));
    // Any suspended context will do, and a long nap keeps the clock from waking it first.
    EXPECT_EQ(Nap(99), OrnResult::Suspend);
    OrnContext& context = *thing->GetScriptProcess()->Contexts().front();
    // Where the answer is to be written when it comes, the first slot of the stack.
    const OrnLater<int32_t> firstSlot{OrnObjectTable::StackReference(0)};
    const uint32_t request = thing->RememberWait(ScriptWait(context), firstSlot);
    // The first number belongs to no request and the last one is used up, so one of the three
    // calls counts and the script wakes once.
    for (const uint32_t each : {request + 1, request, request})
        thing->OnMotionResult(each, 54);
    EXPECT_EQ(Said(), "") << "never inside of what tells it";
    DeferredCalls().RunDue(0);
    EXPECT_EQ(Said(), "awake;");
    EXPECT_NE(thing->RememberWait({}, firstSlot), request) << "the old one may still be told of";
}

TEST_F(WeenieNatives, AreToldWhomTheyNotice) {
    EXPECT_EQ(Call("LookAround"), OrnResult::Stop) << "it is not in the world";
    WorldObject object(nullptr);
    // Both sides have to know each other, so the link is made by hand in both directions.
    thing->SetWorldObject(&object);
    object.SetOwner(thing.get());
    EXPECT_EQ(Call("LookAround"), OrnResult::Suspend);
    EXPECT_EQ(Said(), "");
    DeferredCalls().RunDue(0);
    EXPECT_EQ(Said(), "0;") << "there is nobody";
    EXPECT_EQ(CallWith("LookAt", InstanceID{5}), OrnResult::Finished);
    EXPECT_EQ(object.GetTargetID(), InstanceID{5});
    // The world object lives on the stack of this test and goes before the fixture does, so thing
    // would be left with a pointer to nothing if the link stayed.
    object.SetOwner(nullptr);
    thing->SetWorldObject(nullptr);
}

TEST_F(WeenieNatives, RefuseWhoHasGone) {
    auto other = MakeThing();
    OrnObjectTable& objects = runner.Machine().Objects();
    // Sets the field named other, the last value of a Thing, from outside. The script object then
    // holds a handle to another one, and that handle does not keep the game object alive.
    objects.EntryObject(thing->GetScriptHandle())->Values().back() = OrnSlot::OfHandle(other->GetScriptHandle());
    EXPECT_EQ(Call("AskOther"), OrnResult::Finished);
    // The 5 comes from the class of the other object. The default in the script is 3, so the two
    // cannot be mistaken for each other.
    EXPECT_EQ(runner.result.Word(), 5u);
    other.reset();
    EXPECT_EQ(Call("AskOther"), OrnResult::Stop);
    EXPECT_THAT(runner.log, ElementsAre(AllOf(HasSubstr("refused its object"), HasSubstr("Thing.AskOther"))));
}

}  // namespace
