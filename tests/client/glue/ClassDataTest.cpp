// Objects of scripts among the data: what the one object of a class holds from the beginning, and what scripts save.

#include <gmock/gmock.h>

#include "client/glue/GameScriptHost.h"
#include "client/glue/library/ConversationData.h"
#include "client/glue/library/ScriptClassData.h"
#include "client/glue/library/ScriptLibraryData.h"
#include "client/objects/WeenieObject.h"
#include "client/qualities/Qualities.h"
#include "client/script/OrnObjectGraph.h"
#include "client/script/ScriptCall.h"
#include "client/services/ReportFile.h"
#include "core/ids/Maps.h"
#include "core/ids/ScriptLibraries.h"
#include "tests/client/glue/Scripts.h"
#include "tests/platform/Sandbox.h"
#include "tests/support/MemoryDatabase.h"

namespace {

constexpr DataID LibraryId = 0x56000001;
// The tests call by number: Ledger is class 300, and Tell, SaveAndFind and SaveMany are functions
// 0x10, 0x11 and 0x12. Tell joins the first guest and visits, so one string shows whether a
// container's object and a plain field both came back.
constexpr const char* Program = R"(
class IPreproc = 49 { int Prepare(uint kind, ref QualifiedDataIDArray ids) = 1; }
class Ledger : IPreproc = 300
{
    int visits;
    RArray guests = new RArray;
    int Prepare(uint kind, ref QualifiedDataIDArray ids) { return ids.Add(kind + visits as uint) as int; }
    wpstring Tell() = 0x10 { return (guests.At(0) as wpstring) + visits; }
    void Note() { visits += 5; guests.Add("Eva"); }
    wpstring SaveAndFind() = 0x11
    {
        Note();
        ClassDataLookup.CallClassData(this, 2, 7);
        visits = 0;
        Ledger found = ClassDataLookup.FindClassData(2, 7) as Ledger;
        if (ClassDataLookup.FindClassData(2, 8) != null) return "";
        return found.Tell() + visits;
    }
    // How many of many are found as they were saved last.
    int SaveMany() = 0x12
    {
        for (int i = 0; i < 800; i++) {
            visits = i;
            ClassDataLookup.CallClassData(this, 3, i as uint % 400);
            ClassDataLookup.FindClassData(3, i as uint % 400);
        }
        int found = 0;
        for (int i = 0; i < 400; i++)
            found += ((ClassDataLookup.FindClassData(3, i as uint) as Ledger).visits == i + 400) as int;
        return found;
    }
}
)";

// What a function of the class's one object answers.
template <class Answer = wpstring>
Answer Ask(uint16_t function) {
    const std::unique_ptr<OrnProcess> process =
        OrnProcess::ForClassName(*ScriptHost::Global()->Interpreter(), "Ledger");
    // Without a process the answer is empty or 0, which the callers' comparisons then report.
    if (!process) return {};
    // The class stands in the upper 16 bits and the function in the lower: 300 is 0x12C, so Tell
    // is 0x012C0010.
    const ScriptCall<Answer()> ask{static_cast<uint32_t>(process->ObjectClass()) << 16 | function};
    return ask(process.get()).value;
}

class ClassData : public testing::Test {
protected:
    void SetUp() override {
        ScriptLibraryData record;
        record.library = library;
        ASSERT_TRUE(library);
        database.Put(LibraryId, record);
        database.Map(script_library::Client, id_map::ScriptLibraries, LibraryId);
    }
    // Library and database are members, so they still exist while the global host is destroyed.
    void TearDown() override { ScriptHost::Destroy(); }

    std::shared_ptr<OrnLibraryLoader> library = CompileScript(Program);
    MemoryDatabase database;
};

// A runner of its own fills and packs the object, apart from the global host. A fresh Ledger has
// visits 0 and no guests, so Eva5 after the restart must come from the stored graph.
TEST_F(ClassData, BringsBackTheOneObjectOfAClass) {
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(library));
    OrnInterpreter& machine = runner.Machine();
    const auto process = OrnProcess::Create(machine, 300, nullptr, true);
    ASSERT_EQ(runner.Call(*process, "Note"), OrnResult::Finished);
    const std::vector<uint8_t> graph = GraphBytes(machine.Objects(), process->Object(), GraphRoot::Whole);
    ScriptClassData saved;
    ASSERT_TRUE(saved.graph.Append(graph.data(), graph.size()));
    database.Put(OrnProgram::DataIdOfClass(300), saved);

    ASSERT_TRUE(GameScriptHost::Restart());
    EXPECT_EQ(Ask(0x10), u"Eva5");
    QualifiedDataIDSet needed;
    // Prepare adds kind + visits: 0x47000000 + 5 is the id expected below, so it also shows that
    // the saved visits were used.
    saved.CollectDependencies(0x47000000, needed);
    ASSERT_EQ(needed.Count(), 1u) << "the object is asked what it needs";
    EXPECT_EQ(needed.begin()->id, 0x47000005u);
}

// So it can prepare what it needs.
TEST_F(ClassData, IsLoadedBeforeItsThingAppears) {
    ScriptClassData stored;
    database.Put(OrnProgram::DataIdOfClass(300), stored);
    // Class 300 gives 0x7000012C. For 301 nothing is stored, and 0 stands for no such dependency.
    // An entity goes before the class: 0x47000005 gives 0x71000005 although the thing is of class
    // 300.
    const struct {
        uint32_t weenieClass;
        DataID entity, script;
    } things[] = {{300, 0, 0x7000012C}, {301, 0, 0}, {300, 0x47000005, 0x71000005}};
    for (const auto& [weenieClass, entity, script] : things) {
        gmWeenieDesc thing;
        thing.SetHeaderWord1(weenieClass);
        thing.SetHeaderWord2(entity);
        QualifiedDataIDSet needed;
        WeenieObject::CollectDependencies(thing, needed);
        const auto found = std::ranges::find(needed, data_type::ScriptClassData, &QualifiedDataID::type);
        EXPECT_EQ(found == needed.end() ? 0 : found->id, script);
    }
}

TEST_F(ClassData, IsSavedByScripts) {
    ASSERT_TRUE(GameScriptHost::Restart());
    // Note makes visits 5, the object is saved, and then the live visits becomes 0. The found copy
    // says Eva5 and the live 0 follows; had the live object been found, the answer would be Eva00.
    EXPECT_EQ(Ask(0x11), u"Eva50");
    // The 800 saves go to 400 keys: key 3 gets visits 3 and later 403. The last save must win,
    // even though the first was already looked up.
    EXPECT_EQ(Ask<int32_t>(0x12), 400);
    OrnInterpreter& machine = *ScriptHost::Global()->Interpreter();
    // Save answers 0 when it refuses: here a null object, and next an id that is the library's.
    EXPECT_EQ(ScriptClassData::Save(machine, NullHandle, ScriptClassData::IdOf(1, 1)), 0u);
    EXPECT_EQ(ScriptClassData::Save(machine, machine.ClassInstanceHandle("Ledger"), LibraryId), 0u);
}

// Property 8 of what all of a class have in common, or all of an entity.
TEST_F(ClassData, DescriptionsAreAsked) {
    ASSERT_TRUE(GameScriptHost::Restart());
    Qualities described, silent;
    described.SetInt(8, 5);
    database.Put(0x80000007, described);
    database.Put(0x81000009, silent);
    ScriptHost& host = *ScriptHost::Global();
    // A stored property 8 is answered as it is, a missing description as 0, and a description
    // without that property as 1.
    EXPECT_EQ(host.LoadDescription(7), 5);
    EXPECT_EQ(host.LoadDescription(8), 0) << "there is none";
    EXPECT_EQ(host.LoadEntityDescription(0x47000009), 1);
}

using LibraryData = Sandbox;

TEST_F(LibraryData, SaysWhyItIsRefused) {
    const auto library = std::make_shared<OrnLibraryLoader>();
    library->properties = {{"$pyx", "12"}};
    ScriptLibraryData stored;
    stored.library = library;
    std::vector<uint8_t> bytes(stored.GetPackSize());
    stored.Pack(bytes);
    // Set before UnPack, which writes the reason to the log while its own answer is just false.
    ASSERT_TRUE(ReportFile::SetPath(In("log").c_str()));
    EXPECT_FALSE(ScriptLibraryData().UnPack(bytes));
    ReportFile::SetPath("");
    EXPECT_THAT(Contents("log"), testing::HasSubstr("File's version is 12"));
}

TEST(Conversations, KeepTheFirstOfAKey) {
    ConversationData data;
    data.nodes[u"mill"] = {u"Good day.", {{1, u"And to you."}}, {{2, 3, u"a", u"b"}}};
    std::vector<uint8_t> bytes(data.GetPackSize());
    data.Pack(bytes);
    ConversationData read;
    // Present before reading, so a size of 1 afterwards shows that Serialize replaces the nodes
    // instead of adding to them.
    read.nodes[u"old"];
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    ASSERT_TRUE(read.Serialize(cursor));
    ASSERT_EQ(read.nodes.size(), 1u);
    const ConversationNode& node = read.nodes[u"mill"];
    EXPECT_TRUE(node.text == u"Good day." && node.entries[0].text == u"And to you." &&
                node.pairEntries[0].secondId == 3 && node.pairEntries[0].secondText == u"b");
}

}  // namespace
