// The game and its scripts: what one asks of the other, and what becomes of records on their way.

#include <gmock/gmock.h>

#include "client/data/text/CommandLine.h"
#include "client/events/GameEventRegistry.h"
#include "client/glue/calls/CraftCalls.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/PresenceCalls.h"
#include "client/glue/calls/ScriptCharacterGen.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/glue/calls/SystemCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/glue/game/GameServices.h"
#include "client/net/NetBlob.h"
#include "client/qualities/ObjectRecords.h"
#include "core/DeferredCallQueue.h"
#include "core/GameClock.h"
#include "core/ids/TextProperties.h"
#include "tests/client/objects/BodilessObjects.h"
#include "tools/scriptmaker/ScriptCompiler.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

using testing::IsEmpty;

// Scripts that the fixture compiles beside the sample's own. C++ reaches a function by its class
// number in the upper half of the id and its own number in the lower: Pass of class 0x700 is
// 0x07000001, Spoil is 0x07000002. Stranger does not derive from Weenie and uses the same numbers
// 1 and 2; its functions return 9, so a call that lands there by mistake shows up as 9 instead of
// the 0 that an unanswered call gives.
constexpr const char* Echo = R"(
class Echo : Weenie = 0x700
{
    // Whatever it is given comes back as another object.
    void Pass(ref object thing) = 1 { object other = thing; thing = null; thing = other; }
    void Spoil(ref object thing) = 2 { thing = "no such thing"; }
    bool ExpandMarker(wpstring marker, ref wpstring text) { ScriptCommands.ResetCommands(); return false; }
}
class Stranger = 0x800
{
    uint Wrong() = 1 { return 9; }
    uint Wrong2() = 2 { return 9; }
}
)";

// Runs the sample's scripts, with a player who answers what he is asked.
class GameRunner : public ScriptRunner, public GameServices, public Questions {
public:
    // The pointer comes from a base class, and the runner sets itself as the one who is asked. A
    // test may set it to null afterwards to play a game without a screen.
    GameRunner() { questions = this; }
    // Numbers start at 1 and rise with each question, so asked is also the number of the newest
    // popup, and 0 is not given to a question.
    uint32_t ShowQuestion(const StringInfo&) override { return ++asked; }
    // Just the newest popup can be open. Setting isOpen to false makes it vanish without an answer
    // having been fired.
    bool IsOpen(uint32_t popup) const override { return popup == asked && isOpen; }

    uint32_t asked = 0;
    bool isOpen = true;
};

// Gives scripts the least host they need here: objects are plain WeenieObjects on the runner's
// machine, and the other factories return null. It holds the runner by reference, so the runner
// must outlive it; the fixture sees to that by destroying the host before its members go.
class TestHost final : public ScriptHost {
public:
    explicit TestHost(ScriptRunner& scripts) : ScriptHost(false, scripts, nullptr), runner(scripts) {}
    std::unique_ptr<ScriptedGameObject> CreateScriptObject(const GameObjectDescription& description) override {
        return std::make_unique<WeenieObject>(description, &runner.Machine());
    }
    std::unique_ptr<NativeResolver> CreateNativeResolver() override { return nullptr; }
    std::unique_ptr<GlueModule> CreateGlueModule() override { return nullptr; }
    std::unique_ptr<PackObj> CreateRecordFrom(const PackObj&) override { return nullptr; }
    std::unique_ptr<PackObj> CreateRecord() override { return nullptr; }
    // The new command line is built before the old one is destroyed, so for a moment two exist.
    // This may happen while a line is still being worked on, as
    // BeginCommandsAnewInTheMiddleOfALine tries.
    void ResetCommands() override { line = std::make_unique<CommandLine>(); }

private:
    ScriptRunner& runner;
    std::unique_ptr<CommandLine> line = std::make_unique<CommandLine>();
};

class GameScripts : public testing::Test, public GameEventListener {
protected:
    // The sample's scripts and Echo go into one library, since Echo needs the Weenie class. The
    // library has to be loaded before echo is made, because echo gets its script from class 0x700,
    // and the collect setting comes first too, so that echo and what the tests make later live
    // under it.
    GameScripts() {
        ScriptCompiler compiler;
        compiler.AddFile("sample/scripts/client.orn");
        compiler.AddText(Echo, "test");
        const auto library = compiler.Finish();
        EXPECT_THAT(compiler.Errors(), IsEmpty());
        EXPECT_TRUE(runner.Load(library));
        runner.Machine().Objects().SetCollectAlways(true);
        EXPECT_TRUE(ScriptHost::Install(std::make_unique<TestHost>(runner)));
        echo = std::make_unique<WeenieObject>(GameObjectDescription{InstanceID{9}, 0x700, 0}, &runner.Machine());
    }
    // This body runs before the members are destroyed. The queue of deferred calls outlives the
    // fixture, so it is emptied first, lest a call left over from this test run in the next. The
    // objects go before the host, and echo goes after both, but still before runner, being
    // declared after it.
    ~GameScripts() override {
        DeferredCalls().Clear();
        objects.reset();
        ScriptHost::Destroy();
    }

    // As the server tells of it.
    WeenieObject& Announce(InstanceID id, uint32_t weenieClass) {
        // The weenie class travels in the first header word, while the message itself is empty.
        // The object is looked up after Update, and it stays owned by objects; the caller gets
        // just a reference.
        auto body = std::make_unique<CreateObjectBody>();
        body->id = id;
        body->weenie.SetHeaderWord1(weenieClass);
        NetBlob message;
        EXPECT_TRUE(objects->CreateFromMessage(message, std::move(body)));
        objects->Update();
        return *objects->GetWeenieObject(id);
    }

    // For records that can be packed. Equality is judged by their bytes, so what Serialize leaves
    // out is not compared. Pass drops its reference and sets it again from a local variable; the
    // record must survive that unchanged.
    template <class Record>
    void ExpectBack(Record& record) {
        const ScriptCall<void(Record&)> pass{0x07000001}, spoil{0x07000002};
        const auto pack = [&record] {
            // A cursor without a buffer only counts. The same Serialize then runs a second time
            // into a buffer of exactly that size.
            PackCursor measure;
            record.Serialize(measure);
            std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
            PackCursor cursor = PackCursor::ToPack(bytes);
            record.Serialize(cursor);
            return bytes;
        };
        const std::vector<uint8_t> before = pack();
        EXPECT_TRUE(pass(echo->GetScriptProcess(), record).IsFinished());
        EXPECT_EQ(pack(), before);
        // Spoil puts a string where a record belongs. The call still has to finish, and the
        // caller's record must keep what it had instead of being emptied or half filled.
        EXPECT_TRUE(spoil(echo->GetScriptProcess(), record).IsFinished());
        EXPECT_EQ(pack(), before) << "what the script left there is something else";
    }
    // The same round trip for collections, which are asked for no more than begin and end.
    // Elements are compared in order, once after both calls, so a change made by either of them is
    // found.
    template <class Collection>
    void ExpectAllBack(Collection& values) {
        const ScriptCall<void(Collection&)> pass{0x07000001}, spoil{0x07000002};
        std::vector<typename std::decay_t<decltype(*values.begin())>> before(values.begin(), values.end());
        EXPECT_TRUE(pass(echo->GetScriptProcess(), values).IsFinished());
        EXPECT_TRUE(spoil(echo->GetScriptProcess(), values).IsFinished());
        // Must stop the test here, since std::equal below reads as many elements from values as
        // before has.
        ASSERT_EQ(static_cast<size_t>(std::distance(values.begin(), values.end())), before.size());
        EXPECT_TRUE(std::equal(before.begin(), before.end(), values.begin(), AreSame<decltype(before[0])>));
    }
    // Table rows are compared by key and then by value, which may itself be a record. Records with
    // an id are compared by that id alone, so a change in their other fields goes unnoticed. The
    // double parentheses in decltype make the value a reference, which spares a copy.
    template <class T>
    static bool AreSame(T a, T b) {
        if constexpr (requires { a.key; }) {
            return a.key == b.key && AreSame<decltype((a.value))>(a.value, b.value);
        } else if constexpr (requires { a.id; }) {
            return a.id == b.id;
        } else {
            return a == b;
        }
    }

    // Keeps the id of the last quest told. It starts at 0, so the tests use other ids to see that
    // the event came.
    void OnQuestChanged(WeenieObject&, uint32_t, const gmQuestInfo& quest) override { told = quest.questId; }

    GameEventRegistry game;
    GameRunner runner;
    std::unique_ptr<BodilessObjects> objects = std::make_unique<BodilessObjects>();
    std::unique_ptr<WeenieObject> echo;
    uint32_t told = 0;
};

// Each function that the game asks for stands in the scripts, takes the same and answers the same.
TEST(WeenieCalls, StandInTheScripts) {
    SourceErrors errors;
    ScriptDeclarations scripts(errors);
    scripts.AddFile("sample/scripts/weenie.orn");
    scripts.Link();
    ASSERT_THAT(errors.Messages(), IsEmpty());
    const ScriptClass& weenie = *scripts.FindClass("Weenie");
    const GlueTable glue;
    // Describes a native value as the script compiler would. Only objects carry a type name; for
    // other kinds it stays empty.
    const auto typeOf = [&glue](const NativeValue& value, NativeValue::Kind kind) {
        PString name;
        // For an object the glue table must know the name. For other kinds both sides are false
        // and the && stops before glueType is dereferenced, so it need not be set there.
        EXPECT_EQ(kind == NativeValue::Object, kind == NativeValue::Object && glue.TypeName(*value.glueType, name));
        return ScriptType{kind, name.Text()};
    };

    size_t count = 0;
    for (const WeenieCallRow* row = WeenieCallRow::Newest(); row; row = row->next, count++) {
        // The lower 16 bits of the id are the function's number: 0x007F0050 looks for function
        // 0x50, which is 80. The class number in the upper half is not checked here.
        const auto function = std::ranges::find(weenie.functions, static_cast<int32_t>(row->id & 0xFFFF),
                                                [](const ScriptFunction& each) { return each.number; });
        ASSERT_NE(function, weenie.functions.end()) << std::hex << row->id;
        EXPECT_EQ(function->result, typeOf(row->result, row->result.kind)) << function->name;
        // Has to end the test on a mismatch, because the loop below indexes both lists with one
        // counter.
        ASSERT_EQ(function->parameters.size(), row->arguments.size()) << function->name;
        for (size_t i = 0; i < row->arguments.size(); i++) {
            const NativeValue& given = row->arguments[i];
            const ScriptVariable& taken = function->parameters[i];
            EXPECT_EQ(taken.isReference, given.kind == NativeValue::Reference) << function->name;
            // For a reference the scripts declare the type of what it refers to, so the referred
            // kind is compared and the reference itself is checked separately above.
            EXPECT_EQ(taken.type, typeOf(given, taken.isReference ? given.referred : given.kind)) << function->name;
        }
    }
    // Without this an empty list of rows would pass, as the loop would have nothing to check. The
    // number has to be changed along with the calls.
    EXPECT_EQ(count, 206u);
}

TEST_F(GameScripts, GetRecordsAndGiveThemBack) {
    gmQuestInfoList quests;
    gmQuestInfo quest;
    quest.questId = 7;
    quest.name.SetLiteral(u"Light");
    quests.Append(quest);
    quests.Append(quest);
    ExpectBack(quests);
    gmActInfoList acts;
    acts.Append({});
    ExpectBack(acts);
    GameplayOptionsProfile options;
    options.SetAlias(u"hi", u"/say hi");
    options.SetWindowOpacity(2, 0.5f);
    ExpectBack(options);
    ExaminationProfile examination;
    examination.AddText(quest.name, 5, 1);
    ExpectBack(examination);
    gmCharGenResult choices;
    choices.name = u"Anna";
    choices.features.Set(3, 0.5f);
    ExpectBack(choices);

    // The first id needs 33 bits. Cut down to 32 it would come back as 7, and the comparison would
    // fail.
    std::vector<InstanceID> ids{InstanceID{0x100000007}, InstanceID{2}};
    ExpectAllBack(ids);
    // An empty collection has to stay empty and must not make the call fail; the same vector is
    // then used again with unsorted words, so sorting on the way would show.
    std::vector<uint32_t> words;
    ExpectAllBack(words);
    words = {3, 1, 2};
    ExpectAllBack(words);
    std::vector<wpstring> texts{u"a", u"", u"b"};
    ExpectAllBack(texts);
    // Three records of which just the middle one has its own id, so one lost or moved on the way
    // is noticed.
    std::vector<RecipeAdaptor> recipes(3);
    recipes[1].id = 4;
    ExpectAllBack(recipes);
    ShortcutList shortcuts;
    ASSERT_TRUE(shortcuts.SetCount(3));
    shortcuts[2].id = 8;
    ExpectAllBack(shortcuts);
    FlatTable<uint32_t, InstanceID> worn(32);
    worn.Insert(1, ids[0]);
    worn.Insert(48, ids[1]);  // both lie in one bucket
    ExpectAllBack(worn);
    FlatTable<InstanceID, float> shares(32);
    shares.Insert(ids[0], 0.25f);
    ExpectAllBack(shares);
    FlatTable<wpstring, wpstring> aliases(32);
    aliases.Insert(u"hi", u"/say hi");
    aliases.Insert(u"bye", u"/say bye");
    ExpectAllBack(aliases);
    FlatTable<uint32_t, std::vector<uint32_t>> races(32);
    races.Insert(1, {0x1000, 0x2000});
    ExpectAllBack(races);
    EXPECT_THAT(runner.log, IsEmpty());
}

TEST_F(GameScripts, AnswerOnlyForTheirOwnClass) {
    // Made without a machine, so it has no script. The calls then give their own defaults, as they
    // do for a null object: one row of shortcuts, nothing selected, no valid name. With a script
    // that leaves the question open, the rows are 0 instead.
    WeenieObject plain({InstanceID{2}, 0x700, 0});
    EXPECT_EQ(weenie_call::ShortcutRows(nullptr), 1u);
    EXPECT_EQ(weenie_call::ShortcutRows(&plain), 1u) << "it has no script";
    EXPECT_EQ(weenie_call::ShortcutRows(echo.get()), 0u) << "its script does not say";
    EXPECT_EQ(weenie_call::Selected(&plain), InstanceID::Null);
    EXPECT_FALSE(weenie_call::NameOfAmount(&plain, 3).IsValid());
    GameplayOptionsProfile options;
    EXPECT_FALSE(weenie_call::GetOptions(&plain, options));
    EXPECT_TRUE(weenie_call::GetOptions(echo.get(), options));

    // At the place of an Echo's function stands another one in a class that has nothing to do with it.
    OrnInterpreter& machine = runner.Machine();
    // A process of class 0x800 that belongs to no object, so the calls below are resolved by class
    // alone.
    const auto stranger = OrnProcess::Create(machine, 0x800, nullptr, true);
    const OrnLinkedCode& code = machine.Program().Code();
    // 0x00B40002 and 0x07000001 end in 2 and 1, the numbers of Wrong2 and Wrong. If the class in
    // the upper half were ignored, they would answer 9.
    for (const uint32_t function : {0x007F0015u, 0x00B40002u, 0x07000001u}) {
        EXPECT_EQ(code.FindMethod(0x800, function), OrnLinkedCode::NoFunction);
        EXPECT_EQ(ScriptCall<uint32_t()>{function}(stranger.get()).value, 0u);
    }
    // Shows that the process can answer at all; otherwise the zeros above would prove nothing.
    EXPECT_EQ(ScriptCall<uint32_t()>{0x08000001}(stranger.get()).value, 9u);
    EXPECT_EQ(code.FindMethod(0x700, 0x08000001), OrnLinkedCode::NoFunction);
}

TEST_F(GameScripts, BeginCommandsAnewInTheMiddleOfALine) {
    // Expanding ;target brings the line to Echo's ExpandMarker, which resets the commands while
    // SubmitCommandLine is still running. The line must nevertheless be finished and reported as
    // unknown.
    EXPECT_EQ(echo->SubmitCommandLine(u"/say ;target"), CommandResult::Unknown);
}

// Somebody asks the player for help, because the server says so; and it says what became of it.
TEST_F(GameScripts, HearTheServerAskAndWait) {
    constexpr uint32_t Player = 0x30, Question = 0x0101, Quest = 0x0102;
    OrnInterpreter& machine = runner.Machine();
    WeenieObject& anna = Announce(InstanceID{1}, Player);
    anna.Events().Register(game_event::QuestChanged, *this);
    // Passes on a server message as the scripts take it: first the packed content as an object,
    // then the number that says what it is.
    const auto tell = [&](WeenieObject& object, uint32_t what, const PackBuffer& said) {
        // Must live until the call is over. Between NewObject and the call the new object is known
        // only by its handle in a C++ buffer, where collection would not find it.
        const OrnObjectTable::Pass keepsWhatIsMade(machine.Objects());
        PackBuffer call;
        ASSERT_TRUE(call.AppendObject(machine.Objects(), NativeCall::NewObject(machine, said).handle));
        ASSERT_TRUE(call.Append(static_cast<int32_t>(what)));
        object.CallScriptFunction(0x007F0050, call);
    };
    const auto object = [&](const auto& record) { return NativeCall::NewObject(machine, record).handle; };
    // Asks a new question, fires an answer and returns how many script runs still wait in the
    // process. The three calls below build on each other: the first leaves its question waiting,
    // and the later two answer their own, so the count stays at 1.
    const auto waitingAfter = [&](bool isOwn, bool isYes) {
        PackBuffer plea;
        EXPECT_TRUE(plea.Append(int32_t{1}) && plea.AppendObject(machine.Objects(), object(StringInfo())));
        tell(anna, Question, plea);
        // The bool counts as 0 or 1. With isOwn the newest question is answered; without it the
        // number is one higher, which nobody has been asked yet.
        game.Fire(game_event::PopupAnswered, runner.asked + !isOwn, isYes);
        DeferredCalls().RunDue(GameClock::GameTime());
        return anna.GetScriptProcess()->Contexts().size();
    };
    EXPECT_EQ(waitingAfter(false, true), 1u) << "another question was answered";
    EXPECT_EQ(waitingAfter(true, false), 1u) << "the first question still stands";
    EXPECT_EQ(waitingAfter(true, true), 1u);

    // Nobody can answer any more what is not seen.
    runner.isOpen = false;
    // Time is moved on by 2 so that waiting scripts look again whether their question is open. The
    // second run gives a turn to calls that the first may have queued.
    DeferredCalls().RunDue(GameClock::GameTime() + 2);
    DeferredCalls().RunDue(GameClock::GameTime() + 2);
    EXPECT_EQ(anna.GetScriptProcess()->Contexts().size(), 0u);
    EXPECT_EQ(DeferredCalls().Count(), 0u);
    // From here ShowQuestion is out of reach and asked no longer rises. The answer fired
    // afterwards is for an old question, so the count of 0 comes from the script ending by itself.
    runner.questions = nullptr;
    EXPECT_EQ(waitingAfter(true, true), 0u) << "without a screen the answer is no, at once";

    gmQuestInfo quest;
    quest.questId = 1;
    PackBuffer told;
    ASSERT_TRUE(told.AppendObject(machine.Objects(), object(quest)));
    tell(anna, Quest, told);
    gmQuestInfoList quests;
    EXPECT_TRUE(weenie_call::GetQuests(&anna, quests));
    EXPECT_EQ(quests.Count(), 1u);
    // The member, not the buffer of the same name above. It was set by OnQuestChanged, so the
    // event reached the listener registered with anna.
    EXPECT_EQ(this->told, 1u);
    EXPECT_TRUE(weenie_call::CancelQuest(&anna, 1));
    // The first cancelling removed the quest, so a second one finds nothing and says no.
    EXPECT_FALSE(weenie_call::CancelQuest(&anna, 1));
    EXPECT_THAT(runner.log, IsEmpty());
}

TEST_F(GameScripts, ExpandWhatIsTyped) {
    WeenieObject& anna = Announce(InstanceID{1}, 0x30);
    StringInfo name;
    // The name contains the marker that stands for it. In \";target! ;target\" both markers become
    // \"The guard, ;target;\", the inner marker becomes nothing, and \"The guard, ;\" is left in
    // both places. Otherwise expanding would go on without end.
    name.SetLiteral(u"The guard, ;target;");
    Announce(InstanceID{7}, 1).SetStringInfo(text_property::Name, name);
    weenie_call::Select(&anna, InstanceID{7});
    constexpr std::pair<const char16_t*, const char16_t*> Lines[] = {
        {u"wave to ;nobody ;)", u"wave to ;nobody ;)"},
        {u";target! ;target", u"The guard, ;! The guard, ;"},  // what leads back to itself is nothing
        {u"", u""},
    };
    for (const auto& [typed, expanded] : Lines) {
        wpstring text = typed;
        // Succeeds also where nothing changes: unknown markers stay as typed, and an empty line
        // stays empty.
        EXPECT_TRUE(anna.ExpandMarkers(text));
        EXPECT_EQ(text, expanded) << text.ToNarrow().Text();
    }
}

TEST_F(GameScripts, OfferNamesFromTheLastOneAfterEachLine) {
    CommandLine commands;
    WeenieObject& anna = Announce(InstanceID{1}, 0x30);
    for (const char16_t* const user : {u"Ben", u"Cleo"})
        weenie_call::SentToUser(&anna, user, u"Hello", 0);
    // Each call steps one name further back, so the order of the calls matters. When there is no
    // earlier name, the false result is turned into \"nobody\".
    const auto above = [&] {
        wpstring name;
        return weenie_call::ListenerAbove(&anna, name) ? name : wpstring(u"nobody");
    };
    for (const char16_t* const name : {u"Cleo", u"Ben", u"nobody"})
        EXPECT_EQ(above(), name);
    // Even a line with an unknown command puts the search back to the newest name, so Cleo comes
    // again instead of nobody.
    EXPECT_EQ(anna.SubmitCommandLine(u"/no such command"), CommandResult::Unknown);
    EXPECT_EQ(above(), u"Cleo");
}

TEST_F(GameScripts, KnowWhoCanComeIntoTheGame) {
    ScriptCharacterGen rules(&runner.Machine());
    constexpr uint32_t Human = 1, Quessel = 4, Male = 0x1000, Female = 0x2000;
    constexpr uint32_t Height = 0x2, Beard = 0x10, Unknown = 0x8;
    // The rules fill in the choices, but not a name, which is why the first Validate calls them
    // incomplete.
    gmCharGenResult choices(rules, Quessel, Male);
    EXPECT_EQ(choices.sex, Male);
    EXPECT_TRUE(choices.IsSelectionCurrent(rules));
    EXPECT_EQ(choices.Validate(rules), gmCharGenResult::Incomplete);
    choices.name = u" Anna ";
    // Changes the name as well as checking it: the spaces at both ends are cut off. Validate
    // accepts the choices after that.
    EXPECT_EQ(choices.CheckText(rules), 1u);
    EXPECT_EQ(choices.name, u"Anna");
    EXPECT_EQ(choices.Validate(rules), 0u);
    Position place;
    EXPECT_EQ(choices.ComputePosition(rules, place), 1u);
    EXPECT_EQ(place.cellId, 0x110F002Eu);

    FlatTable<uint32_t, std::vector<uint32_t>> races(32);
    EXPECT_TRUE(rules.GetRaces(races));
    EXPECT_EQ(*races.Find(Human), (std::vector<uint32_t>{Male, Female}));
    FlatTable<uint32_t, gmRaceSexInfo> looks(32);
    EXPECT_TRUE(rules.GetLooks(looks));
    // Two looks for each race, one for either sex.
    EXPECT_EQ(looks.Count(), 2 * races.Count());

    // What somebody does not have is no choice, and chance keeps to what there is.
    std::vector<float> values;
    for (const uint32_t feature : {Beard, Unknown}) {
        rules.QueryWithList(Human, Female, feature, values);
        EXPECT_TRUE(values.empty()) << feature;
    }
    // These seven heights are kept for the loop below, where what chance picks must be among them.
    rules.QueryWithList(Quessel, Male, Height, values);
    EXPECT_EQ(values.size(), 7u);
    const float beard = choices.GetFloat(Beard);
    // One draw could be right by luck, so it is repeated. The beard is compared exactly, since
    // choosing a height must leave it untouched.
    for (int i = 0; i < 20; i++) {
        choices.ApplyWithValue(rules, Height);
        EXPECT_THAT(values, testing::Contains(choices.GetFloat(Height)));
        EXPECT_EQ(choices.GetFloat(Beard), beard);
    }

    // Both start at 0, so the comparison below fails if the call leaves them as they were.
    float indoors = 0, outdoors = 0;
    EXPECT_EQ(system_call::RadarRanges(&runner.Machine(), indoors, outdoors), 1u);
    EXPECT_LT(indoors, outdoors);
    // Without scripts there are no rules at all.
    EXPECT_EQ(system_call::RadarRanges(nullptr, indoors, outdoors), 0u);
    ScriptCharacterGen none(nullptr);
    // Without rules the sex is kept as given, though 2 is neither Male nor Female above.
    EXPECT_EQ(gmCharGenResult(none, 1, 2).sex, 2u);
}

// Each is run by a new object.
constexpr struct {
    // The body of an int function in a class derived from Weenie, so it may use this and Weenie's
    // functions, and it has to return a value.
    const char* code;
    // Often several checks in one number. The keyframe case gives 1 * 10 + 1 = 11 when the third
    // AddKeyframe succeeds and the dump mentions it; the SkillUINode case gives 0 * 10 + 1 = 1,
    // because the second AddDependent of 4 is refused and one dependent remains.
    int32_t answer;
} Records[] = {
    {"GameplayOptionsProfile p = new GameplayOptionsProfile; p.SetShowsFellowsOnMap(false); p.SetShowsPets(true);"
     "return (p.GetSwitches() & 0x18000) as int + p.ShowsPets() as int;",
     0x8001},
    {"gmCharGenResult c = new gmCharGenResult; return c.GetFloat(5) as int;", -1},
    {"gmSceneInfo s = new gmSceneInfo; s.SetId(6); gmKeyframe k = new gmKeyframe; s.AddKeyframe(k); s.AddKeyframe(k);"
     "return s.AddKeyframe(k) as int * 10 + (s.Dump().Find(\"Keyframe: 3\") > 0) as int;",
     11},
    {"SkillUINode n = new SkillUINode; n.AddDependent(4); int again = n.AddDependent(4) as int;"
     "return again * 10 + n.GetDependents().Count();",
     1},
    {"UIShop s = new UIShop; UIShopSale a = new UIShopSale; a.SetKey(2); s.AddSale(a); return 1;", 1},
    {"RecipeAdaptor r = new RecipeAdaptor; r.SetReadyTime(2.5); r.SetIcon(3); return (r.GetReadyTime() * 2) as int;",
     5},
    {"AllegianceProfileAdaptor a = new AllegianceProfileAdaptor; a.AddId(5); a.AddId(5);"
     "return AllegianceEvents.AllegianceChanged(this, a) as int;",
     1},
    {"RList shops = new RList; shops.PushBack(new UIShop); return ShopEvents.CatalogOpened(this, new StringInfo, "
     "shops) as int;",
     1},
    {"return SendToUser(\"\", \"hi\", 0) as int + SendToRoom(1, \"hi\", 0) as int;", 0},
    {"ExaminationProfile p = new ExaminationProfile; ExaminationProfile q = new ExaminationProfile;"
     "p.AddInt(1, 2, 0x100); return p.IsUnequal(q) as int;",
     1},
};

TEST_F(GameScripts, FillTheGamesRecords) {
    // Writes one class numbered 9 with the functions Case0, Case1 and so on, in the order of the
    // table. The names are what the loop below calls them by, so both must count alike.
    std::string text = "class Cases : Weenie = 9 {\n";
    for (size_t i = 0; i < std::size(Records); i++)
        text += "int Case" + std::to_string(i) + "() { " + Records[i].code + " }\n";
    ScriptCompiler compiler;
    compiler.AddFile("sample/scripts/weenie.orn");
    compiler.AddText(text + "}", "cases");
    // A runner of its own, since the fixture's has another library loaded. It is declared before
    // the object, which is therefore destroyed first.
    GameRunner cases;
    const auto library = compiler.Finish();
    ASSERT_THAT(compiler.Errors(), IsEmpty());
    ASSERT_TRUE(cases.Load(library));
    cases.Machine().Objects().SetCollectAlways(true);
    WeenieObject object({InstanceID{3}, 9, 0}, &cases.Machine());
    for (size_t i = 0; i < std::size(Records); i++) {
        EXPECT_EQ(cases.Call(*object.GetScriptProcess(), "Case" + std::to_string(i)), OrnResult::Finished)
            << Records[i].code << testing::PrintToString(cases.log);
        // The word is unsigned, and the cast brings back negative answers: 0xFFFFFFFF is the -1 of
        // the second case.
        EXPECT_EQ(static_cast<int32_t>(cases.result.Word()), Records[i].answer) << Records[i].code;
    }
}

}  // namespace
