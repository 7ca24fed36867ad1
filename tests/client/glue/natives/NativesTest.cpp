/*
 * Calls native functions by class and function name on object handles, as scripts do, and compares
 * the answers with the native records behind those handles. The first half sets up a line of sight
 * from two positions, ends it by hand and asks for its result. The second half writes a float and
 * a list into a buffer and takes them out in the same order.
 */
#include "client/qualities/motion/LOSParameters.h"
#include "tests/client/glue/Natives.h"

namespace {

TEST(LinesOfSight, AreAskedForByScripts) {
    Natives natives;
    const OrnHandle sight = natives.New("LOSParameters"), from = natives.New("Position"), to = natives.New("Position");
    // Refers to the object behind the handle itself, so the checks below see what later calls
    // write into it.
    auto& record = *NativeClass<LOSParameters>::From(*natives.Objects().EntryObject(sight));
    NativeClass<Position>::From(*natives.Objects().EntryObject(from))->cellId = 0x12340001;
    *NativeClass<Position>::From(*natives.Objects().EntryObject(to)) = Position(0x12340001, Frame({0, 3, 4}, {}));
    natives.Call("LOSParameters", "SetMode3", sight);
    natives.Call("LOSParameters", "SetRayBetween", sight, from, to);
    EXPECT_EQ(record.mode, LOSParameters::ToPortal);
    EXPECT_EQ(record.startCell, 0x12340001u);
    // The origins differ by (0, 3, 4), so the ray is sqrt(9 + 16) = 5 long.
    EXPECT_FLOAT_EQ(record.startRay.length, 5);
    for (const InstanceID each : {InstanceID::Null, static_cast<InstanceID>(7)})
        natives.Call("LOSParameters", "Ignore", sight, static_cast<uint64_t>(each));
    // Ignore was called with the null id and with 7, and only 7 is kept.
    EXPECT_EQ(record.weenieFilter.First().Count(), 1u);
    record.EndIn(0x12340001, LOSParameters::Result::Unknown);
    EXPECT_EQ(natives.Call("LOSParameters", "IsResultTwo", sight), 1u);
    EXPECT_EQ(natives.Call("LOSParameters", "GetResult", sight), 0x12340001u);
    EXPECT_EQ(natives.Call("LOSParameters", "Ignore", to, 7).result, OrnResult::Stop) << "no such record";
}

// Neither packing nor a collection at every store may lose what containers hold.
TEST(PackBuffers, CarryContainers) {
    Natives natives;
    natives.Objects().SetCollectAlways(true);
    const OrnHandle buffer = natives.New("PackBuffer"), list = natives.New("RList");
    natives.Call("RList", "PushBack", list, natives.NewText(u"brass"));
    natives.Call("PackBuffer", "WriteFloat", buffer, std::bit_cast<uint32_t>(1.5f));
    natives.Call("PackBuffer", "WriteObject", buffer, list);
    // The refused read takes nothing away, as the ReadFloat after it still gets the 1.5 that was
    // written first.
    EXPECT_EQ(natives.Call("PackBuffer", "ReadInt", buffer, Out()).out & 1, 0u) << "another type comes first";
    EXPECT_EQ(natives.Call("PackBuffer", "ReadFloat", buffer, Out()), std::bit_cast<uint32_t>(1.5f));
    const OrnHandle read = natives.Call("PackBuffer", "ReadObject", buffer, Out()).Handle();
    EXPECT_EQ(natives.Call("RList", "Count", read), 1u);
    const Natives::Answer first = natives.Call("RList", "PeekFront", read, Out());
    EXPECT_EQ(natives.TextOf(static_cast<OrnHandle>(first.out)), "brass");
}

}  // namespace
