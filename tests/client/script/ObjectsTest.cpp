// Objects: what stays, what goes, and what is stored.

#include <gmock/gmock.h>

#include "client/script/OrnObjectGraph.h"
#include "client/script/PackBuffer.h"
#include "client/script/VMData.h"
#include "platform/File.h"
#include "platform/Process.h"
#include "tests/client/script/Scripts.h"

namespace {

// Counts how many of it there are.
struct Token {
    // Shared by all Tokens in the program. The copy constructor has to count too, as each copy is
    // destroyed on its own and takes one off.
    static inline int alive = 0;
    Token() { alive++; }
    Token(const Token&) { alive++; }
    ~Token() { alive--; }
};
const GlueType<Token> tokens(900, "Token");

// Each test gets its own runner, in whose library Node is class 0 and Other class 1, and next and
// number are fields 0 and 1 of a Node. The helpers use these numbers directly, so the order of
// declarations in the script matters.
class Objects : public testing::Test {
protected:
    void SetUp() override {
        // Node.Fill never returns by itself: each round makes a node, keeps it in list and hangs
        // the old list on it, so all that it makes stays reachable until the table is full.
        ASSERT_TRUE(runner.Load(Assemble(R"(
            class Node
                field next
                field number
            Node.new():
                enter
                push.imm 7
                push.this
                store.ref number
                ret
            Node.Number():
                enter
                push.field number
                push.imm result
                store.drop 1
                ret
            Node.Fill():
                enter list
                push.imm null
                push.imm list
                store.drop 1
            more:
                push.local list
                new.script Node
                push.imm list
                store.local
                store.ref next
                drop
                jmp more
            class Other
                field one)")));
    }

    OrnHandle AddToken() { return objects.AddObject(tokens.id, machine.Glue().Create(tokens.id)); }
    // The initialiser sets number to 7, and next goes into field 0. The pass guards the node only
    // until the return: the caller must make it reachable, or hold a pass of its own, before the
    // next collection.
    OrnHandle AddNode(OrnHandle next = NullHandle) {
        const OrnObjectTable::Pass pass(objects);
        const OrnHandle node = objects.CreateScriptObject(0, nullptr, true, false);
        Field(node, 0) = OrnSlot::OfHandle(next);
        return node;
    }
    // EntryObject loads a stored object when it is first needed, so this also works for a handle
    // whose object is not resident yet.
    OrnSlot& Field(OrnHandle object, uint32_t index) { return objects.EntryObject(object)->Slots()[index]; }
    // The tokens that are left when all the dead are gone.
    int Survivors() {
        objects.Collect();
        objects.FreeUnreachable();
        return Token::alive;
    }

    // Must stay ahead of machine and objects: members are initialised in the order of their
    // declaration, and both references are taken from runner.
    ScriptRunner runner;
    OrnInterpreter& machine = runner.Machine();
    OrnObjectTable& objects = machine.Objects();
};

TEST_F(Objects, LiveAsLongAsSomethingReachesThem) {
    EXPECT_EQ(AddToken(), 0) << "the first place of an empty table";
    EXPECT_EQ(Survivors(), 0);

    OrnProcess process(machine, AddNode(AddToken()));
    EXPECT_EQ(Survivors(), 1) << "held by a process's object";

    OrnContext* context = process.AcquireContext();
    context->PushHandle(AddToken());
    EXPECT_EQ(Survivors(), 2) << "on a stack";
    // The stack names only the reference, so the way to the token leads through the reference to
    // the node and on through its field 0.
    context->PushHandle(objects.AddReference(AddNode(AddToken()), 0));
    EXPECT_EQ(Survivors(), 3) << "behind a reference into an object";
    // Both slots hold the number of a real handle under another tag. The collector goes by the
    // tag, so the two new tokens die and the count stays 3.
    context->Push({static_cast<uint32_t>(AddToken()), OrnTag::Unset});
    context->Push({static_cast<uint32_t>(AddToken()), OrnTag::Int});
    EXPECT_EQ(Survivors(), 3) << "in slots that hold no handle";
    OrnContext::Release(context);
    EXPECT_EQ(Survivors(), 1);

    {
        // Nothing names this node or its token, but the open pass keeps them. At the end of the
        // block both become garbage, and the count falls from 2 to 1.
        const OrnObjectTable::Pass pass(objects);
        AddNode(AddToken());
        EXPECT_EQ(Survivors(), 2) << "stored since an open pass began";
    }
    EXPECT_EQ(Survivors(), 1);

    const OrnHandle stored = objects.HandleForDataId(0x6F000001);
    EXPECT_EQ(Survivors(), 1);
    EXPECT_EQ(objects.HandleForDataId(0x6F000001), stored);

    VMData data(objects);
    const OrnHandle token = AddToken();
    data.Set(1, token);
    data.Set(2, token);
    data.Set(3, NullHandle);
    EXPECT_TRUE(data.Remove(1));
    EXPECT_FALSE(data.Remove(1));
    EXPECT_EQ(Survivors(), 2) << "named by a VMData once more";
    data.Set(2, NullHandle);
    EXPECT_EQ(Survivors(), 1);
    // A key set to null and a missing key both give NullHandle from Get; only Has tells them
    // apart.
    EXPECT_TRUE(data.Has(3) && data.Get(3) == NullHandle && data.Get(4) == NullHandle);
}

TEST_F(Objects, MakeTheTableGrow) {
    OrnProcess process(machine, NullHandle);
    OrnContext* context = process.AcquireContext();
    OrnHandle list = NullHandle;
    constexpr uint32_t Length = 10'000;
    for (uint32_t i = 0; i < Length; i++) {
        list = AddNode(list);
        *context->StackStart() = OrnSlot::OfHandle(list);
        // Slots from sp upwards do not count as used, so sp has to stand just behind the one that
        // holds the list.
        context->sp = context->StackStart() + 1;
        AddToken();
    }
    EXPECT_GE(objects.Capacity(), Length);
    EXPECT_EQ(Survivors(), 0);
    uint32_t length = 0;
    for (; list != NullHandle; list = Field(list, 0).Handle())
        length++;
    EXPECT_EQ(length, Length);

    for (int i = 0; i < 300; i++)  // the generations begin anew on the way
        objects.Collect();
    EXPECT_EQ(objects.LiveCount(), Length);
    OrnContext::Release(context);
    EXPECT_EQ(Survivors(), 0);
    EXPECT_EQ(objects.LiveCount(), 0u);
}

TEST_F(Objects, AFullTableStopsTheScript) {
    // Keeps the table at its present size, so that Node.Fill comes to an end. Once the script has
    // stopped, nothing holds its list any more, and that is the room the second call finds.
    objects.LimitCapacity(objects.Capacity());
    EXPECT_EQ(runner.Call("Node.Fill"), OrnResult::Stop);
    EXPECT_THAT(runner.log, testing::ElementsAre(testing::HasSubstr("no room for another object in Node.Fill")));
    EXPECT_EQ(runner.Call("Node.Number"), OrnResult::Finished) << "there is room again";
}

TEST_F(Objects, CollectingAtEveryStoreChangesNothing) {
    ScriptRunner calm, hasty;
    hasty.Machine().Objects().SetCollectAlways(true);
    for (ScriptRunner* const each : {&calm, &hasty}) {
        ASSERT_TRUE(each->Load(AssembleSample()));
        EXPECT_EQ(each->Call("Village.Day"), OrnResult::Finished);
    }
    // Compared with written text first: two runs that went wrong in the same way would still equal
    // each other.
    EXPECT_EQ(calm.output,
              "interp:  A saw of 1250 grams, new\n"
              "interp:  A saw of 1250 grams, used\ninterp:  A saw of 1250 grams, used\n"
              "interp:  A saw of 1250 grams, worn\ninterp:  A saw of 1250 grams, worn\n"
              "interp:  A saw of 1250 grams, worn\n"
              "interp:  1162.500000\n");
    EXPECT_EQ(hasty.output, calm.output);
    EXPECT_EQ(hasty.result, calm.result);
}

TEST_F(Objects, AreStoredWithAllThatTheyReach) {
    // Two nodes that know each other, and a reference to the second one's number.
    const OrnObjectTable::Pass pass(objects);
    // first.next is second and second.next is first, while first.number is a reference to field 1
    // of second, which holds 42. Packing has to keep these links and not follow the ring for ever.
    const OrnHandle second = AddNode();
    const OrnHandle first = AddNode(second);
    Field(second, 0) = OrnSlot::OfHandle(first);
    Field(second, 1) = {42, OrnTag::Int};
    Field(first, 1) = OrnSlot::OfHandle(objects.AddReference(second, 1));
    const std::vector<uint8_t> bytes = GraphBytes(objects, first);

    ScriptRunner other;
    // This Node has no initialiser, so the values found in the copy must have come from the bytes.
    ASSERT_TRUE(other.Load(Assemble("class Node\nfield next\nfield number\n")));
    OrnObjectTable& copies = other.Machine().Objects();
    other.stored[0x6F000002] = bytes;
    const auto process = OrnProcess::CreateFromStored(other.Machine(), 0x6F000002, nullptr);
    ASSERT_NE(process, nullptr);
    copies.Collect();
    OrnSlot* const fields = copies.EntryObject(process->Object())->Slots();
    EXPECT_EQ(copies.EntryObject(fields[0].Handle())->Slots()[0].Handle(), process->Object());
    OrnContext* context = process->AcquireContext();
    EXPECT_EQ(*copies.ValueAddress(*context, fields[1].Handle(), 0), OrnSlot(42, OrnTag::Int));
    EXPECT_EQ(ReencodeGraph(machine, bytes), ReencodeGraph(other.Machine(), GraphBytes(copies, process->Object())));

    const OrnHandle twin = CopyGraph(objects, first);
    EXPECT_NE(twin, first);
    EXPECT_EQ(Field(Field(twin, 0).Handle(), 1).Word(), 42u);
    EXPECT_EQ(CopyGraph(objects, NullHandle), NullHandle);

    // Damage is noticed before anything is made of it.
    for (size_t length = 0; length < bytes.size(); length++) {
        PackCursor cursor = PackCursor::ToUnPack(std::span(bytes).first(length));
        EXPECT_EQ(objects.LoadGraph(cursor), NullHandle) << length;
    }
    // Changes one byte at a time by two bits, 0x41 being 0100 0001. Some changes may still give a
    // graph that loads, as when they hit a plain number, so the handle itself is not tested; what
    // loads must only bear being collected and read.
    for (size_t at = 0; at < bytes.size(); at++) {
        std::vector<uint8_t> damaged = bytes;
        damaged[at] ^= 0x41;
        PackCursor cursor = PackCursor::ToUnPack(damaged);
        const OrnHandle loaded = objects.LoadGraph(cursor);
        objects.Collect(loaded);
        if (loaded != NullHandle) objects.ValueAddress(*context, loaded, 0);
    }
    OrnContext::Release(context);
    ScriptRunner stranger;
    ASSERT_TRUE(stranger.Load(Assemble("class Node\nfield next\n")));
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    EXPECT_EQ(stranger.Machine().Objects().LoadGraph(cursor), NullHandle) << "the class has fewer fields there";
}

TEST_F(Objects, StoredInstancesStandForTheirClass) {
    const OrnHandle node = AddNode();
    Field(node, 1) = {11, OrnTag::Int};
    // What is stored under the class's own data id takes the place of a new instance. The
    // initialiser gives 7 and the stored node has 11, so the word read below tells which of the
    // two was used.
    runner.stored[OrnProgram::DataIdOfClass(0)] = GraphBytes(objects, node);

    EXPECT_EQ(runner.Call("Node.Number"), OrnResult::Finished);
    EXPECT_EQ(runner.result.Word(), 11u) << "a new object is the stored one, and no initialiser runs";
    const OrnHandle only = machine.ClassInstanceHandle("Node");
    EXPECT_EQ(machine.ClassInstanceHandle("Node"), only);
    // ResidentObject only looks, whereas Field loads the object. This check has to come first, or
    // it would find the object resident.
    EXPECT_EQ(objects.ResidentObject(only), nullptr) << "it waits until somebody needs it";
    EXPECT_EQ(Field(only, 1).Word(), 11u);
    // The second argument is the class that the caller expects: 0 is Node and passes, while for 1,
    // Other, the same id gives null.
    EXPECT_EQ(machine.HandleForDataIdChecked(OrnProgram::DataIdOfClass(0), 0), only);
    EXPECT_EQ(machine.HandleForDataIdChecked(OrnProgram::DataIdOfClass(0), 1), NullHandle);

    // Where nothing is stored the class makes its instance.
    runner.stored.clear();
    const OrnHandle other = machine.ClassInstanceHandle("Other");
    EXPECT_EQ(objects.GetObject(other), 1);
    EXPECT_EQ(Field(other, 0), OrnSlot::Unset());
    EXPECT_EQ(machine.ClassInstanceHandle("Nothing"), NullHandle);

    // An id that leads nowhere is asked for again.
    const OrnHandle late = objects.HandleForDataId(0x6F000003);
    EXPECT_EQ(objects.EntryObject(late), nullptr);
    runner.stored[0x6F000003] = GraphBytes(objects, node);
    EXPECT_EQ(Field(late, 1).Word(), 11u);
}

TEST_F(Objects, AStoredObjectIsPackedAsItsIdUnlessItIsStored) {
    const OrnHandle only = machine.ClassInstanceHandle("Node");
    Field(only, 1) = {42, OrnTag::Int};
    // Packing writes the data id in place of the contents, so unpacking finds the same object
    // again, at the root as well as behind a node's next.
    EXPECT_EQ(CopyGraph(objects, only), only);
    EXPECT_EQ(Field(CopyGraph(objects, AddNode(only)), 0).Handle(), only);

    // Whole packs the root with its contents. Without it, the bytes stored under the class's id
    // would only name that id again.
    runner.stored[OrnProgram::DataIdOfClass(0)] = GraphBytes(objects, only, GraphRoot::Whole);
    ScriptedGameObject owner;
    const auto process = OrnProcess::Create(machine, 0, &owner, true);
    ASSERT_NE(process, nullptr);
    EXPECT_EQ(Field(process->Object(), 1).Word(), 42u);
    EXPECT_EQ(objects.EntryObject(process->Object())->Owner(), &owner);
    // Where a graph points at such an object, null is packed in its place; the slot in the copy
    // keeps its handle tag.
    EXPECT_EQ(Field(CopyGraph(objects, AddNode(process->Object())), 0), OrnSlot::OfHandle(NullHandle))
        << "made for a process: others do not take it along";
}

// Another process makes an object and stores it; this one goes on with it.
TEST_F(Objects, OutliveTheirProcess) {
    const std::string folder = testing::TempDir();
    const std::string libraryFile = folder + "objects-test.wlib", objectFile = folder + "objects-test.object";
    const std::vector<uint8_t> bytes = AssembleSample()->WriteBytestream();
    ASSERT_TRUE(platform::WriteWholeFile(libraryFile, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
    (void)platform::DeleteFile(objectFile);
    // The first run finds no object file, as it was deleted above, and makes one; the second goes
    // on with what the first left.
    for (int use = 0; use < 2; use++) {
        int exitCode = -1;
        ASSERT_TRUE(
            platform::StartProgram("scriptmaker", {"keep", objectFile, libraryFile, "Tool.Use"}, true, &exitCode));
        EXPECT_EQ(exitCode, 0);
    }

    ScriptRunner here;
    ASSERT_TRUE(here.Load(AssembleSample()));
    std::string stored;
    ASSERT_TRUE(platform::ReadWholeFile(objectFile, stored));
    here.stored[0x6F000001].assign(stored.begin(), stored.end());
    const auto tool = OrnProcess::CreateFromStored(here.Machine(), 0x6F000001, nullptr);
    ASSERT_NE(tool, nullptr);
    EXPECT_EQ(here.Call(*tool, "Use"), OrnResult::Finished);
    // Two uses in the other processes and one here make 3.
    EXPECT_EQ(here.Machine().Objects().EntryObject(tool->Object())->Slots()[2], OrnSlot(3, OrnTag::Int));
}

TEST_F(Objects, TravelInPackBuffers) {
    PackBuffer buffer;
    int32_t number = 0;
    int64_t longNumber = 0;
    float real = 0;
    OrnHandle object = NullHandle;
    EXPECT_FALSE(buffer.Take(number));
    EXPECT_TRUE(buffer.Append(int32_t{7}));
    EXPECT_TRUE(buffer.Append(1.5f));
    EXPECT_TRUE(buffer.AppendObject(objects, AddNode()));
    EXPECT_TRUE(buffer.Append(int64_t{0x100000002}));
    EXPECT_TRUE(buffer.Append(2.5));

    PackBuffer sent;
    std::vector<uint8_t> bytes(buffer.GetPackSize());
    buffer.Pack(bytes);
    ASSERT_TRUE(sent.UnPack(bytes));
    // A Take of the wrong type leaves the value in place, so the next line still gets the 7. The
    // same holds for the object that lies before the long number.
    EXPECT_FALSE(sent.Take(real)) << "an integer comes first";
    EXPECT_TRUE(sent.Take(number) && sent.Take(real));
    EXPECT_TRUE(number == 7 && real == 1.5f);
    EXPECT_FALSE(sent.Take(longNumber));
    EXPECT_TRUE(sent.TakeObject(objects, object));
    EXPECT_EQ(Field(object, 1).Word(), 7u);
    EXPECT_TRUE(sent.Take(longNumber) && !sent.IsEmpty());
    EXPECT_EQ(longNumber, 0x100000002);

    OrnProcess process(machine, NullHandle);
    OrnContext* context = process.AcquireContext();
    // Taken from buffer, as sent has been partly emptied. Five values fill seven slots, because
    // the 64-bit integer and the double take two each, seen as 130 twice and 131 twice.
    EXPECT_TRUE(buffer.PushAll(*context));
    std::vector<int> tags;
    for (const OrnSlot& slot : context->Stack())
        tags.push_back(slot.Tag());
    EXPECT_EQ(tags, (std::vector<int>{2, 3, 1, 130, 130, 131, 131}));
    OrnContext::Release(context);

    ByteBlob blob;
    EXPECT_TRUE(blob.Reserve(1));
    EXPECT_EQ(blob.Capacity(), 512u);
    EXPECT_TRUE(blob.Reserve(513));
    EXPECT_TRUE(blob.Reserve(1025));
    EXPECT_EQ(blob.Capacity(), 2048u);
    EXPECT_FALSE(blob.Reserve(ByteBlob::MostBytes + 1));

    // The last value is cut off.
    bytes.resize(bytes.size() - 1);
    // The first four bytes give the length of what follows and are written anew for the shortened
    // bytes. UnPack then finds the lengths in agreement, and the cut in the double is left for
    // PushAll to notice.
    const auto length = static_cast<uint32_t>(bytes.size() - 4);
    std::memcpy(bytes.data(), &length, 4);
    ASSERT_TRUE(sent.UnPack(bytes));
    context = process.AcquireContext();
    EXPECT_FALSE(sent.PushAll(*context));
    OrnContext::Release(context);
}

TEST_F(Objects, AVMDataTakesItsObjectsAlong) {
    const OrnObjectTable::Pass pass(objects);
    auto* const data = static_cast<VMData*>(machine.Glue().Create(GlueIdOf<VMData>));
    const OrnHandle holder = AddNode(objects.AddObject(GlueIdOf<VMData>, data));
    data->Set(5, AddNode());
    data->Set(6, holder);  // a ring: what is inside finds the VMData empty

    const OrnHandle twin = CopyGraph(objects, holder);
    ASSERT_NE(twin, NullHandle);
    const auto& copy = *static_cast<const VMData*>(objects.EntryObject(Field(twin, 0).Handle())->native);
    EXPECT_EQ(Field(copy.Get(5), 1).Word(), 7u);
    // Goes once round the ring: key 6 of the copy leads to another holder, and the VMData behind
    // that one is empty, which ends the recursion after a single turn.
    const auto& inner = *static_cast<const VMData*>(objects.EntryObject(Field(copy.Get(6), 0).Handle())->native);
    EXPECT_FALSE(inner.Has(5));
}

// Nothing is packed that could not be loaded again.
TEST_F(Objects, NestOnlySoDeep) {
    const OrnObjectTable::Pass pass(objects);
    OrnHandle outermost = AddNode();
    // The node alone is one graph and each VMData around it adds another, so the count starts at
    // 2. Of 64 a copy can be made, of 65 none.
    for (int graphs = 2; graphs <= 65; graphs++) {
        auto* const data = static_cast<VMData*>(machine.Glue().Create(GlueIdOf<VMData>));
        data->Set(1, outermost);
        outermost = objects.AddObject(GlueIdOf<VMData>, data);
        EXPECT_EQ(CopyGraph(objects, outermost) != NullHandle, graphs <= 64) << graphs;
    }
    PackBuffer buffer;
    EXPECT_FALSE(buffer.AppendObject(objects, outermost));
    EXPECT_FALSE(buffer.AppendObject(objects, AddNode(AddToken()))) << "a type that cannot be packed";
    EXPECT_TRUE(buffer.IsEmpty());

    // Null is a value like others here and no failure. outermost held a real handle until now, so
    // finding null in it shows that TakeObject has written it.
    EXPECT_TRUE(buffer.AppendObject(objects, NullHandle));
    EXPECT_TRUE(buffer.TakeObject(objects, outermost) && outermost == NullHandle);
}

}  // namespace
