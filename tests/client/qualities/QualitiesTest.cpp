// Properties of game objects: their levels, their bytes, their dumps.

#include "client/data/EnumMapper.h"
#include "client/qualities/ObjectRecords.h"
#include "client/qualities/Qualities.h"
#include "client/qualities/QualitiesDump.h"
#include "core/ids/Maps.h"
#include "tests/support/MemoryDatabase.h"
#include "tests/support/Records.h"

namespace {

// The fixture stores the shared properties under this id and own is built with it, so own has them
// as its BASE.
constexpr DataID Guards = 0x80000001;

// Copies the words as they lie in memory, so that expected records can be written as 32-bit words.
// A 64-bit value then takes two of them, the low one first.
Bytes Words(std::initializer_list<uint32_t> words) {
    Bytes bytes(words.size() * 4);
    std::memcpy(bytes.data(), words.begin(), bytes.size());
    return bytes;
}

// Gives the tests two levels: own, which starts with no properties, over the set stored under
// Guards. A name table is stored beside them for the dumps. An id without a name there, such as
// 20, is dumped as the bare number in brackets.
class QualitiesTest : public testing::Test {
protected:
    QualitiesTest() {
        Qualities guards;
        guards.SetInt(9, 10);
        guards.SetBool(20, 1);
        guards.SetBool(21, 0);
        guards.SetBool(22, 1);
        guards.SetInt(262, 5);  // goes to the description
        database.Put(Guards, guards);
        EnumMapper names;
        names.AddValue("Level", 9);
        names.AddValue("Count", 262);
        names.AddValue("Name", 256);
        names.AddValue("CanTalk", 702);
        database.Put(0x23000001, names);
        for (const uint32_t group : {0x4000001Fu, 0x40000020u, 0x40000046u, 0x40000024u})
            database.Map(group, id_map::Enumerations, 0x23000001);
        // The BASE is looked up by its id, so this has to follow the Put of Guards.
        EXPECT_TRUE(own.LoadBase());
    }

    // Ignores whether the property was found and hands back what is in value, which starts at -1
    // so that a miss does not look like one of the numbers used here.
    static int32_t Int(const Qualities& set, uint32_t id) {
        int32_t value = -1;
        set.InqInt(id, value);
        return value;
    }

    MemoryDatabase database;
    // Declared after the database, so it is made after it and destroyed before it.
    Qualities own{Guards};
};

TEST_F(QualitiesTest, LevelsAnswerInTheirOrder) {
    EXPECT_EQ(Int(own, 9), 10);
    own.SetInt(9, 3);
    EXPECT_EQ(Int(own, 9), 3);
    // The first call takes away own's 3. The second finds nothing in own, although the BASE still
    // has 10, so removal does not reach down a level and the 10 shows again.
    EXPECT_TRUE(own.RemoveInt(9));
    EXPECT_FALSE(own.RemoveInt(9));
    EXPECT_EQ(Int(own, 9), 10);

    // Properties of the description are set there, and nothing is ever set in the BASE.
    EXPECT_EQ(Int(own, 262), 5);
    own.SetInt(262, 6);
    // This id has the same low 16 bits as 262 but is another property. It lands in the table,
    // which then counts 1, while 262 still reads 6 from the description. If ids were cut to 16
    // bits, 7 would have replaced the 6.
    own.SetInt(0x10000 + 262, 7);
    EXPECT_EQ(own.GetTable<PropertyKind::Int>()->Count(), 1u);
    EXPECT_EQ(Int(own, 262), 6);
    EXPECT_EQ(Int(*own.Base(), 262), 5);
    EXPECT_TRUE(own.RemoveInt(262));
    EXPECT_EQ(Int(own, 262), 5);

    // A BASE has one too.
    const auto middle = MakeRef<Qualities>();
    // Builds three levels: top, middle and the stored set. The 10 reaches top through middle,
    // until middle gets an 11 of its own that hides it.
    middle->SetBase(RefHandle<Qualities>::Adopt(FetchData<Qualities>(Guards).Detach()));
    Qualities top;
    top.SetBase(middle);
    EXPECT_EQ(Int(top, 9), 10);
    middle->SetInt(9, 11);
    EXPECT_EQ(Int(top, 9), 11);
    const auto stored = FetchData<Qualities>(Guards);
    EXPECT_FALSE(stored->LoadBase());  // not itself

    wpstring text = u"old";
    // A miss also empties the caller's text, so nothing of the old value can be taken for an
    // answer.
    EXPECT_FALSE(own.InqStringWide(40, text));
    EXPECT_TRUE(text.IsEmpty());
    EXPECT_TRUE(own.GetBool8());
}

TEST_F(QualitiesTest, NumbersAreAdjustedWithinTheirRange) {
    int32_t now = 0, old = 0;
    // An empty set without a BASE has no number to start from.
    EXPECT_FALSE(Qualities().AdjustInt(9, 5, now, old));
    const struct {
        int32_t own;
        int32_t delta;
        int32_t result;
    } cases[] = {{10, 5, 12}, {INT32_MAX - 1, 5, 12}, {INT32_MIN + 1, -5, 0}, {10, -5, 5}, {10, -15, 0}};
    for (const auto& each : cases) {
        own.SetInt(9, each.own);
        EXPECT_TRUE(own.AdjustIntClamped(9, each.delta, 0, 12, now, old));
        EXPECT_EQ(now, each.result) << each.own << " " << each.delta;
        // The old value is reported as it was, even where it lies outside the range, as INT32_MAX
        // - 1 does.
        EXPECT_EQ(old, each.own);
    }
    EXPECT_TRUE(own.RemoveInt(9));
    // With own's number gone, the adjustment starts from the 10 of the BASE and stores the sum,
    // 15, in own.
    EXPECT_TRUE(own.AdjustInt(9, 5, now, old));
    EXPECT_EQ(now, 15);
    EXPECT_EQ(old, 10);
    EXPECT_EQ(Int(own, 9), 15);
    // What no level has is not held in the range.
    EXPECT_TRUE(own.AdjustIntClamped(77, 20, 0, 12, now, old));
    EXPECT_EQ(Int(own, 77), 20);
}

TEST_F(QualitiesTest, TablesKeepTheirOrderAsBytes) {
    Qualities set(Guards);
    int32_t none = 0;
    set.SetInt(9, 1);
    // Taking out the last int leaves no empty table in the bytes: the mask is 0 and just the id of
    // the BASE follows.
    EXPECT_TRUE(set.RemoveInt(9, none));
    EXPECT_EQ(Packed(set), Words({0, Guards}));

    set.SetDID(1, 7);
    set.SetString(1, "");
    // Of 23 buckets: 5 and 28 share one, with the newer one first.
    for (const uint32_t id : {5u, 28u, 2u})
        set.SetLongInt(id, id);
    // Buckets are written in order: 2 comes first, then bucket 5 with 28 before 5, since 28 % 23 =
    // 5. The low digits of each table's first word are its count. A LongInt entry is its key and
    // two words, so 28 is written as 28, 28, 0.
    const Bytes bytes = Packed(set);
    EXPECT_EQ(bytes,
              Words({0x8A0, Guards, 0x01000001, 1, 0, 0x02000001, 1, 7, 0x01000003, 2, 2, 0, 28, 28, 0, 5, 5, 0}));
    Qualities read;
    read.SetBool(20, 1);
    EXPECT_TRUE(Read(read, bytes));
    // Equal bytes show that reading keeps the order within a bucket. Inserting the entries anew
    // one by one, newest first, would turn 28 and 5 around.
    EXPECT_EQ(Packed(read), bytes);
    uint32_t flag = 0;
    // The earlier bool is gone because the bytes have no table for it. Guards has a bool 20 as
    // well, so the miss also shows that reading the id does not load the BASE.
    EXPECT_FALSE(read.InqBool(20, flag));

    // Adds further kinds so that their tables take part in the check. The StringInfo 256 belongs
    // to the description, which is thus packed as well.
    set.SetStringInfo(256, {});
    set.SetPosition(3, Position(5, Frame()));
    set.SetIID(4, InstanceID{6});
    set.SetTS(4, 1.5);
    set.SetDword(4, 6);
    set.SetFloat(4, 6);
    set.SetBool(4, 6);
    set.SetInt(4, 6);
    ExpectSound(set, "Qualities");
}

TEST_F(QualitiesTest, DescriptionsMarkWhatIsGiven) {
    gmWeenieDesc description;
    EXPECT_EQ(Packed(description), Words({0}));
    int32_t value = 0, now = 0, old = 0;
    EXPECT_FALSE(description.Inq<PropertyKind::Int>(262, value));
    EXPECT_TRUE(description.Set<PropertyKind::Bool>(702, 1));
    EXPECT_EQ(Packed(description), Words({0x402, 1}));
    EXPECT_TRUE(description.Set<PropertyKind::Bool>(702, 0));
    // The mask stays 0x402 when the value becomes 0, so a false that was given can be told from
    // one that was not.
    EXPECT_EQ(Packed(description), Words({0x402, 0}));
    // A field is known by its kind and id together. Int 9 is none and is refused, and 258 is a
    // field as an IID but not as a StringInfo.
    EXPECT_FALSE(description.Set<PropertyKind::Int>(9, 1));
    EXPECT_FALSE(gmWeenieDesc::IsField<PropertyKind::StringInfo>(258));
    EXPECT_TRUE(gmWeenieDesc::IsField<PropertyKind::DID>(257));

    // A bool that is false travels without its word, also into a record that had one.
    gmWeenieDesc quiet, used;
    quiet.Set<PropertyKind::Bool>(10, 0);
    EXPECT_EQ(Packed(quiet), Words({0x1000000}));
    used.Set<PropertyKind::Bool>(10, 1);
    EXPECT_TRUE(Read(used, Packed(quiet)));
    uint32_t flag = 1;
    EXPECT_TRUE(used.Inq<PropertyKind::Bool>(10, flag));
    EXPECT_EQ(flag, 0u);

    description = {};
    description.SetHeaderWord1(8);
    description.SetHeaderWord2(9);
    description.Set<PropertyKind::Int>(3, 7);
    description.Set<PropertyKind::Int>(618, 4);
    description.Set<PropertyKind::IID>(258, InstanceID{5});
    description.Set<PropertyKind::DID>(257, 6);
    // Fields have a fixed order, whatever the order of the calls. After the mask come the header
    // words 8 and 9, then the DID 6, the IID as 5 and 0, and the ints 7 and 4.
    EXPECT_EQ(Packed(description), Words({0x12008031, 8, 9, 6, 5, 0, 7, 4}));
    EXPECT_TRUE(description.Remove<PropertyKind::Int>(3, value));
    EXPECT_EQ(value, 7);
    EXPECT_FALSE(description.Adjust<PropertyKind::Int>(618, 2, now, old));
    EXPECT_EQ(old, 4);
    EXPECT_TRUE(description.Inq<PropertyKind::Int>(618, value));
    EXPECT_EQ(value, 2);
    // This value stands for no header word at all: setting it clears the lowest bit of the mask,
    // which was set in 0x12008031.
    description.SetHeaderWord1(gmWeenieDesc::NoHeaderWord1);
    EXPECT_EQ(description.Mask() & 1, 0u);
}

TEST_F(QualitiesTest, DumpsWalkTheLevels) {
    EXPECT_STREQ(DumpProperties(PropertyKind::Int, nullptr, true).Text(),
                 "WREPOSITORY::DumIntsToString: ERROR: missing qualities!!");
    // With true the dump goes on into the BASE and counts the levels from 0. A level without
    // entries still gets its heading.
    EXPECT_STREQ(DumpProperties(PropertyKind::Bool, &own, true).Text(),
                 "0 bool stats in LOCAL qualities level 0\n\n"
                 "3 bool stats in BASE qualities level 1\n"
                 "(20): true\n(21): false\n(22): true\n\n");
    // Ints are printed without a sign, so -1 comes out as 4294967295. The LongInt below needs more
    // than 32 bits and would be cut if printed like an int.
    own.SetInt(9, -1);
    own.SetLongInt(1, 5'000'000'000);
    own.SetTS(1, 0.125);
    EXPECT_STREQ(DumpProperties(PropertyKind::Int, &own, false).Text(),
                 "1 int stats in LOCAL qualities level 0\nLevel(9): 4294967295\n\n");
    EXPECT_STREQ(DumpProperties(PropertyKind::LongInt, &own, false).Text(),
                 "1 longint stats in LOCAL qualities level 0\n(1): 5000000000\n\n");
    own.SetBool(702, 1);
    own.SetInt(3, 255);
    own.SetIID(258, InstanceID{0x0000000200000001});
    StringInfo name;
    name.SetLiteral(u"Eva [F]");
    own.SetStringInfo(256, name);
    // Fields are dumped in an order of their own, not as they were set. Int 3 is written as eight
    // hex digits, the bracketed end of the name is dropped, and own's int 9 is missing because it
    // is not in the description.
    EXPECT_STREQ(
        DumpWeenieDesc(&own, true).Text(),
        "WeenieDesc contents in LOCAL qualities level 0\n"
        "gmWeenieDesc contains:\nName(256): (Eva)\n(258): 0x0000000200000001\nCanTalk(702): true\n(3): 000000FF\n\n"
        "WeenieDesc contents in BASE qualities level 1\n"
        "gmWeenieDesc contains:\nCount(262): 5\n\n");
    // Levels are counted from the set that is handed in, so the BASE dumped by itself is LOCAL and
    // level 0.
    EXPECT_STREQ(DumpWeenieDesc(own.Base(), false).Text(),
                 "WeenieDesc contents in LOCAL qualities level 0\ngmWeenieDesc contains:\nCount(262): 5\n\n");
}

TEST_F(QualitiesTest, ObjectsArriveWhole) {
    CreateObjectBody object;
    object.id = InstanceID{7};
    // Physics, looks and description each get some content, so that the check goes through all
    // three parts of the body.
    object.physics = Filled<PhysicsDesc>();
    object.visual.parent = 0x1F000001;
    object.weenie.Set<PropertyKind::Int>(262, 3);
    ExpectSound(object, "CreateObjectBody");
}

}  // namespace
