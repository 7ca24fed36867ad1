// Scripts ask the game's data: what properties are, how values are called, where places are, and for ways between them.

#include "client/data/properties/PropertyDescriptorTable.h"
#include "client/glue/records/PlacesTable.h"
#include "client/physics/paths/PathMap.h"
#include "client/scene/sky/GameTime.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "tests/client/glue/Scripts.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// Runs small scripts against a database in memory and compares the one number that each returns.
// The fixture stores a table of properties, an enumeration and a table of places, with the map
// entries by which the natives find them; the tests for the time and for ways add their own data
// first. Most scripts put several answers into one number, a decimal digit for each, so a wrong
// result shows which of them failed.
constexpr uint32_t Block = 0x02020000;

class DataNatives : public testing::Test {
protected:
    DataNatives() {
        PropertyDescriptorTable table;
        // The parameter matters only to the Bool properties here: 40 and 64 are what the ethereal
        // mask is later given through their ids.
        const auto describe = [&table](uint32_t id, const char* name, PropertyType type, uint32_t parameter) {
            PropertyDescriptor descriptor;
            descriptor.type = type;
            descriptor.group = 1;
            descriptor.parameter = parameter;
            EXPECT_TRUE(table.Add(id, name, descriptor));
        };
        describe(0x40000101, "Layers", PropertyType::Int, 0);
        describe(0x40000102, "Ghosts", PropertyType::Bool, 40);
        describe(0x40000103, "Walls", PropertyType::Bool, 64);
        database.Put(0x34000001, table);
        // The table is not looked for by its own id but through this entry, so both are needed.
        database.Map(single::Properties, id_map::Singles, 0x34000001);

        EnumMapper colors;
        colors.AddValue("Red", 3);
        colors.AddValue("Blue", 4);
        database.Put(0x23000001, colors);
        // Makes the mapper enumeration 7, the number that the scripts use.
        database.Map(7, id_map::Enumerations, 0x23000001);

        PlacesTable places;
        // The height of 3 is the last digit of the answer 113 below.
        places.places.Insert(u"mill", Position(Block | 1, Frame({1, 2, 3}, {})));
        database.Put(GetDataTypeInfo(PlacesTable::Type).first, places);
    }

    MemoryDatabase database;
};

TEST_F(DataNatives, KnowPropertiesAndNames) {
    // The first script gives 25: v is 5, f is still 2 and counts ten times, and isFloat is 0,
    // because an Int property gives no float and leaves the variable alone. The second gives 115:
    // 5, found by text, and added the first time; adding it again fails, or there would be 1000
    // more.
    const std::string layers = "BaseProperty p = new BaseProperty; p.InitFromName(0x40000101); p.SetInt(5); ";
    // The mask takes bits from the Bool properties and refuses Layers, which is an Int.
    const std::string mask = "EtherealPhysicsType m = new EtherealPhysicsType; ";
    // In the answers on names, 14 is Blue's 4 and 10 for having found it in small letters, while
    // Grey adds nothing. 212 is two names, Red as the first, and two values. 113 is the height 3,
    // a place found whatever its capitals, and "mill" among all of them; the unknown inn adds
    // nothing.
    ExpectAnswers({
        {layers + "float f = 2.0; int v; bool isFloat = p.GetFloat(ref f); p.GetInt(ref v); "
                  "return v + f as int * 10 + isFloat as int * 100;",
         25},
        {layers + "PropertyCollection c = new PropertyCollection; bool isNew = c.AddFirst(p); "
                  "BaseProperty q = new BaseProperty; int v; bool isFound = c.FindByText(\"layers\", ref q); "
                  "q.GetInt(ref v); "
                  "return v + isFound as int * 10 + isNew as int * 100 + c.AddFirst(p) as int * 1000;",
         115},
        {mask + "bool isKnown = m.AddBit(0x40000102) && !m.AddBit(0x40000101); CollisionParameters c = new "
                "CollisionParameters; "
                "c.SetPhysicsA(m); return isKnown as int;",
         1},
        {mask + "return m.AddBit(0x40000103) as int;", 1},
        {"uint v = 9; bool isKnown = EnumNames.NameToValue(7, \"blue\", ref v); "
         "return (v as int) + isKnown as int * 10 + EnumNames.NameToValue(7, \"Grey\", ref v) as int * 100;",
         14},
        {"RList names = EnumNames.GetNames(7); object first; names.PeekFront(ref first); "
         "return names.Count() + ((first as wpstring) == \"Red\") as int * 10 + EnumNames.GetValues(7).Count() * 100;",
         212},
        {"PlacesTable t = new PlacesTable; Position p = new Position; bool isKnown = t.GetPlace(\"Mill\", ref p); "
         "NRHash all = new NRHash; t.GetAll(ref all); "
         "return p.GetZ() as int + isKnown as int * 10 + (all.Contains(\"mill\")) as int * 100 + "
         "t.GetPlace(\"inn\", ref p) as int * 1000;",
         113},
    });
}

TEST_F(DataNatives, TellTheTimeOfDay) {
    const auto calendar = MakeRef<GameTime>();
    // The answer that the script expects is the 7 of this period, not the 3 of the season below.
    calendar->periods = {{0, 7, 0}};
    calendar->seasons = {{0, 3}};
    GameTime::SetCurrent(calendar);
    ExpectAnswers({{"return GameTime.GetSeasonValue() as int;", 7}});
    // The current calendar is shared, so it must not stay for other tests.
    GameTime::SetCurrent({});
}

TEST_F(DataNatives, FindWays) {
    ASSERT_TRUE(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(8, 8));
    PathMap map;
    for (uint32_t id = 1; id <= 3; id++) {
        PathMapNode node;
        node.id = Block | id;
        node.location = {Block | 1, {static_cast<float>(id), 0, 0}};
        PathLink& link = node.links.emplace_back();
        // The links form a ring in one direction: 1 leads to 2, 2 to 3 and 3 back to 1. So the
        // only way from 1 to 3 goes through 2.
        link.targetId = Block | (id % 3 + 1);
        link.cost = 1;
        link.widthStart = link.widthMid = link.widthEnd = link.height = 2;
        ASSERT_TRUE(map.AddNode(std::move(node)));
    }
    // The map is stored under the id that belongs to its block, where the search for a node of
    // that block finds it.
    database.Put(PathMap::IdForCell(Block), map);
    // Both scripts that begin with this look for the way from node 1 to node 3, with 1 as the only
    // flag set.
    const std::string ask =
        "PathFinder_Normal f = new PathFinder_Normal; f.SetFlags1(1); "
        "bool isGood = f.SetStartNode(0x02020001) && f.SetEndNode(0x02020003); "
        "int code = PathCache.FindPath(ref f); Path p = new Path; ";
    // 1131 is both nodes accepted, a path found for entry 1, three places on it for the nodes 1, 2
    // and 3, and the code 1. Entry 2 was not asked for by the flags, so it gives no path and p
    // stays empty, which makes 1.
    ExpectAnswers({
        {ask + "bool isFound = f.GetFilterEntry(1, ref p); RList places = new RList; p.Find(ref places); "
               "return isGood as int * 1000 + isFound as int * 100 + places.Count() * 10 + code;",
         1131},
        {ask + "return f.GetFilterEntry(2, ref p) as int * 10 + p.IsEmpty() as int;", 1},
        {"return PathCache.FindNode(new Position) as int + TimedObjects.GetValue(5);", -1},
    });
}

}  // namespace
