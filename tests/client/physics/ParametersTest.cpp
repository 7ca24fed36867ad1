// Who meets whom, as scripts describe it, and what materials do.

#include <gtest/gtest.h>

#include "client/data/properties/PropertyDescriptorTable.h"
#include "client/physics/CollisionParameters.h"
#include "client/physics/PMatDesc.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// Checks how collision settings turn property ids into bits, merge and search lists of objects,
// and survive packing, and how a material gives back its properties. The fixture fills a small
// table of properties and maps it as the one to use, so that ids can be looked up in the database
// in memory. Each test then works on the same rows, of which one is no Bool, one has a bit beyond
// the mask, and one id is left out on purpose.
constexpr uint32_t AlwaysMet = 0x4000001B, Fixed = 0x4000001C, Late = 0x40000024, OnlyKind = 0x40000026;
constexpr uint32_t Friction = 0x40000036, TooLate = 0x40000037, Unknown = 0x40000038;
constexpr DataID Table = 0x34000001, Ice = 0x37000001;

class ParametersTest : public testing::Test {
protected:
    ParametersTest() {
        const struct {
            uint32_t id;
            const char* name;
            PropertyType type;
            uint32_t bit;
        } rows[] = {
            {AlwaysMet, "Ground", PropertyType::Bool, 3},   {Fixed, "Fixed", PropertyType::Bool, 5},
            {Late, "Late", PropertyType::Bool, 40},         {OnlyKind, "Player", PropertyType::Bool, 7},
            {Friction, "Friction", PropertyType::Float, 1}, {TooLate, "TooLate", PropertyType::Bool, 64},
        };
        // Each row's bit goes into the descriptor's parameter, from which the mask is later built:
        // Late, with 40, becomes 1 << 40.
        PropertyDescriptorTable table;
        for (const auto& row : rows) {
            PropertyDescriptor descriptor;
            descriptor.type = row.type;
            descriptor.parameter = row.bit;
            EXPECT_TRUE(table.Add(row.id, row.name, descriptor));
        }
        database.Put(Table, table);
        // Lookups by property id go through this entry, so putting the table in the database is
        // not enough.
        database.Map(single::Properties, id_map::Singles, Table);
    }

    MemoryDatabase database;
};

TEST_F(ParametersTest, KindsAreBitsThatTheDataName) {
    EtherealPhysicsType types;
    EXPECT_TRUE(types.SetBit(Late, true));
    EXPECT_EQ(types.mask.bits, uint64_t{1} << 40);
    // Bit 64 lies outside a mask of 64 bits: the call succeeds and the mask stays as it was.
    EXPECT_TRUE(types.SetBit(TooLate, true)) << "there is no such bit";
    EXPECT_FALSE(types.SetBit(Friction, true)) << "a number is no kind";
    EXPECT_FALSE(types.SetBit(Unknown, true));
    EXPECT_EQ(types.mask.bits, uint64_t{1} << 40);
    // Everything but bit 3, the one of AlwaysMet: 1 << 3 = 8.
    types.ResetAllExcept();
    EXPECT_EQ(types.mask.bits, ~uint64_t{8});
    // Bit 7 of OnlyKind is left, 0x80; bit 5 of Fixed adds 0x20, together 0xA0.
    types.ResetOnly();
    types.SetFixedBit(true);
    EXPECT_EQ(types.mask.bits, 0xA0u);
    EtherealPhysicsType other;
    other.mask.bits = 0xFF;
    // Of the bits in 0xFF that 0xA0 lacks, bit 0 is the lowest, hence 0xA1.
    types.AddLowestMissingBit(other);
    EXPECT_EQ(types.mask.bits, 0xA1u);
}

TEST_F(ParametersTest, ListsHoldEachObjectOnce) {
    EtherealWeenieType filter, target;
    EXPECT_TRUE(filter.AddToFirst(InstanceID{1}) && filter.AddToFirst(InstanceID{1}));
    EXPECT_EQ(filter.First().Count(), 1u);
    EXPECT_TRUE(target.AddToFirst(InstanceID{2}));
    filter.mask = 9;
    // Merging joins both: the mask becomes 9 and the list holds objects 1 and 2.
    EXPECT_TRUE(filter.MergeInto(target));
    EXPECT_EQ(target.mask, 9u);
    EXPECT_EQ(target.First().Count(), 2u);
    EXPECT_TRUE(EtherealWeenieType().MergeInto(target));
    EXPECT_TRUE(target.First().IsEmpty()) << "an empty filter replaces";

    CollisionParameters parameters;
    for (const uint64_t id : {1, 2, 3})
        EXPECT_TRUE(parameters.AddObjectToList(InstanceID{id}));
    // Removing what is not listed succeeds too. The last entry fills the gap, so 1, 2, 3 becomes
    // 3, 2 and object 3 is found at 0.
    EXPECT_TRUE(parameters.RemoveObjectFromList(InstanceID{1}) && parameters.RemoveObjectFromList(InstanceID{9}));
    uint32_t index;
    EXPECT_TRUE(parameters.FindObject(InstanceID{3}, index));
    EXPECT_EQ(index, 0u);
}

TEST_F(ParametersTest, APartThatIsSetFirstBeginsAnew) {
    CollisionParameters parameters, received;
    EXPECT_EQ(parameters.GetPackSize(), 72u);
    // Written directly, this bit does not mark the part as set. The first SetPhysicsBit therefore
    // drops it, while the second adds to the first: 0x20 | 0x80.
    parameters.physicsTypesB.mask.bits = 1;
    EXPECT_TRUE(parameters.SetPhysicsBit(CollisionParameters::PhysicsTypesB, Fixed, true));
    EXPECT_TRUE(parameters.SetPhysicsBit(CollisionParameters::PhysicsTypesB, OnlyKind, true));
    EXPECT_EQ(parameters.physicsTypesB.mask.bits, 0xA0u);
    EXPECT_TRUE(parameters.AddObject(InstanceID{5}));
    EXPECT_EQ(parameters.flags, 0x0Eu);

    std::vector<uint8_t> bytes(parameters.GetPackSize());
    parameters.Pack(bytes);
    ASSERT_TRUE(received.UnPack(bytes));
    EXPECT_EQ(received.flags, 0x0Eu);
    EXPECT_EQ(received.physicsTypesB.mask.bits, 0xA0u);
    EXPECT_TRUE(received.passedNames.IsInFirst(InstanceID{5}));
    // 40 bytes are fewer than even the 72 of empty parameters.
    EXPECT_FALSE(received.UnPack(std::span(bytes).first(40)));
}

TEST_F(ParametersTest, AMaterialIsItsProperties) {
    BaseProperty friction;
    // The id alone tells the property its type, by way of the table, so the value can take a
    // float.
    ASSERT_TRUE(friction.InitFromName(Friction));
    ASSERT_TRUE(friction.Value().Set(0.25f));
    PMatDesc material;
    ASSERT_TRUE(material.Properties().Add(friction));
    database.Put(Ice, material);
    const RefHandle<PMatDesc> ice = FetchData<PMatDesc>(Ice);
    ASSERT_TRUE(ice);
    float value = 0;
    ASSERT_TRUE(ice->GetProperty(Friction));
    EXPECT_TRUE(ice->GetProperty(Friction)->Value().Get(value));
    EXPECT_EQ(value, 0.25f);
    EXPECT_FALSE(ice->GetProperty(Fixed));
}

}  // namespace
