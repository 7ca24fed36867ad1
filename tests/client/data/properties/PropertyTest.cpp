// Properties of every type, by a descriptor table in the database.

#include <gtest/gtest.h>

#include "client/data/DataNames.h"
#include "client/data/properties/PropertyCollection.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "tests/support/MemoryDatabase.h"

namespace {

using Type = PropertyType;

constexpr DataID Table = 0x34000001, Colors = 0x23000001;
constexpr uint32_t Looks = 1, Places = 2;  // groups

// One row of the descriptor table. The parameter depends on the type: for Color it is the id of
// the enum with the names of the values, for Skin the type of the data object.
struct Described {
    const char* name;
    Type type;
    uint32_t group;
    uint32_t parameter;
};
// The place of a row matters. IdOf makes the id from it, so Glows is 0x40000100 and Height
// 0x40000102, and PrintsEachType expects its texts in the same order. The last row has a type for
// which there is no value. Twelve rows belong to Looks, which is the count that the packing test
// expects.
constexpr Described described[] = {
    {"Glows", Type::Bool, Looks, 0},       {"Layers", Type::Int, Looks, 0},
    {"Height", Type::Float, Looks, 0},     {"Scale", Type::Vector, Looks, 0},
    {"Turn", Type::Quaternion, Looks, 0},  {"Note", Type::String, Looks, 0},
    {"Color", Type::Enum, Looks, Colors},  {"Skin", Type::DataID, Looks, 0x40000026},
    {"Flicker", Type::Waveform, Looks, 0}, {"Title", Type::Text, Looks, 0},
    {"Class", Type::PackageID, Looks, 0},  {"Price", Type::Int64, Looks, 0},
    {"Home", Type::Position, Places, 0},   {"Nowhere", Type{0x4000000C}, Places, 0},
};

// Knows one object by name. An empty name means that the id is unknown, which the printing test
// needs for its failures.
struct Names : DataNames {
    PString NameOf(DataID id, uint32_t) const override { return id == 0x25000001 ? "labels.stt" : ""; }
    DataID Find(const PString&, uint32_t) const override { return 0; }
};

class PropertyTest : public testing::Test {
protected:
    // Properties find their descriptors through the database, so the table has to be stored and
    // mapped before a test makes its first property.
    PropertyTest() {
        EnumMapper colors;
        colors.AddValue("Red", 3);
        database.Put(Colors, colors);
        PropertyDescriptorTable table;
        for (const Described& each : described) {
            PropertyDescriptor descriptor;
            descriptor.type = each.type;
            descriptor.group = each.group;
            descriptor.parameter = each.parameter;
            EXPECT_TRUE(table.Add(IdOf(each.name), each.name, descriptor));
        }
        database.Put(Table, table);
        database.Map(single::Properties, id_map::Singles, Table);
        DataNames::Install(&names);
    }
    // Both are global and have to be withdrawn: the installed names are a member of this fixture
    // and die with it, and PrintsEachType sets a package namer.
    ~PropertyTest() override {
        DataNames::Install(nullptr);
        SetPackageNamer(nullptr);
    }

    static uint32_t IdOf(const char* name) {
        for (uint32_t i = 0; i < std::size(described); i++)
            if (PString(name) == described[i].name) return 0x40000100 + i;
        return 0;
    }
    // The type of the property comes from the table and the type of the value from the caller, and
    // the two have to agree. This is why callers write int32_t{-7} or PString("a note") in full.
    template <class T>
    static BaseProperty Make(const char* name, const T& value) {
        BaseProperty property;
        EXPECT_TRUE(property.InitFromNameText(name));
        EXPECT_TRUE(property.Value().Set(value)) << name;
        return property;
    }
    // One property for each row except Nowhere. The price is 2^32 + 5, so it would come back as 5
    // if half of it were lost.
    static PropertyCollection MakeAll() {
        TextValue title{"ID_Title", {}};
        title.text.SetRaw(StringHash("ID_Title"), 0x25000001);
        Waveform flicker;
        flicker.kind = Waveform::Kind::Sine;
        flicker.base = 2;
        PropertyCollection all;
        for (const BaseProperty& each :
             {Make("Glows", true), Make("Layers", int32_t{-7}), Make("Height", 1.25f), Make("Scale", Vector{1, 2, 3}),
              Make("Turn", Quaternion{1, 0.5f, 0.25f, 0}), Make("Note", PString("a note")), Make("Color", EnumValue{3}),
              Make("Skin", DataIDValue{0x25000001}), Make("Flicker", flicker), Make("Title", title),
              Make("Class", PackageID{9}), Make("Price", int64_t{4294967301}),
              Make("Home", Position(0x00010001, Frame({1, 2, 3}, Quaternion())))}) {
            EXPECT_TRUE(all.Add(each));
        }
        return all;
    }

    MemoryDatabase database;
    Names names;
};

// The packed form carries the id of a property but not its type, which the reader looks up in the
// table. The collection is therefore compared one by one with what was packed, and then a single
// property is read under other ids.
TEST_F(PropertyTest, ReadsEachTypeByTheTable) {
    PropertyCollection all = MakeAll();
    std::vector<uint8_t> bytes(all.GetPackSize());
    EXPECT_EQ(all.Pack(bytes), bytes.size());
    PropertyCollection read;
    ASSERT_TRUE(read.UnPack(bytes));
    ASSERT_EQ(read.Groups().size(), 2u);
    EXPECT_EQ(read.Groups()[0].properties.Count(), 12u);
    for (const PropertyGroup& group : all.Groups()) {
        for (const BaseProperty& each : group.properties) {
            const BaseProperty* const own = read.Find(each.GetName());
            ASSERT_TRUE(own);
            EXPECT_EQ(own->GetType(), each.GetType());
            // Names of tokens are not packed.
            EXPECT_EQ(own->Equals(each), each.GetType() != Type::Text) << each.GetName();
        }
    }
    // The lengths go up in steps of four bytes, so cuts within a word are not tried.
    for (size_t length = 0; length < bytes.size(); length += 4)
        EXPECT_FALSE(PropertyCollection().UnPack(std::span(bytes).first(length))) << length;

    // The same bytes mean something else when the table says so, and nothing when it is silent.
    BaseProperty property = Make("Layers", int32_t{0x3F800000});
    std::vector<uint8_t> one(property.GetPackSize());
    property.Pack(one);
    const uint32_t height = IdOf("Height"), nowhere = IdOf("Nowhere"), unknown = 77;
    // The id is the first word of the packed property. Once it is exchanged, the same value is
    // read as a height.
    std::memcpy(one.data(), &height, 4);
    ASSERT_TRUE(property.UnPack(one));
    float number = 0;
    int32_t whole = 5;
    EXPECT_TRUE(property.Value().Get(number));
    // A Get of the wrong type fails and leaves its argument alone, so whole is still 5 below.
    EXPECT_FALSE(property.Value().Get(whole));
    EXPECT_EQ(number, 1);
    EXPECT_EQ(whole, 5);
    // One id has a row whose type has no value, the other has no row at all. Both must be refused,
    // since the length of the value cannot be known.
    for (const uint32_t id : {nowhere, unknown}) {
        std::memcpy(one.data(), &id, 4);
        EXPECT_FALSE(property.UnPack(one));
    }
}

TEST_F(PropertyTest, PrintsEachType) {
    // The name is written even for packages other than 9 and just the result says no. PackageID{5}
    // below checks that such a name is not used.
    SetPackageNamer([](PackageID id, PString& name) { return name = "Sword", id == PackageID{9}; });
    // Single floats are printed as short as they can be, vectors and quaternions with three
    // decimals, positions with six.
    const char* const texts[] = {"Glows = True",
                                 "Layers = -7",
                                 "Height = 1.25",
                                 "Scale = 1.000 2.000 3.000",
                                 "Turn = 1.000 0.500 0.250 0.000",
                                 "Note = a note",
                                 "Color = Red",
                                 "Skin = labels.stt",
                                 "Flicker = Sine [ 2 1 0 1 0 0 0 0 0 0 ]",
                                 "Title = labels.stt:ID_Title",
                                 "Class = Sword",
                                 "Price = 4294967301",
                                 "Home = 0x00010001 [1.000000 2.000000 3.000000] 1.000000 0.000000 0.000000 0.000000"};
    const PropertyCollection all = MakeAll();
    for (size_t i = 0; i < std::size(texts); i++) {
        PString text;
        const BaseProperty* const property = all.Find(IdOf(described[i].name));
        ASSERT_TRUE(property && property->ToText(text)) << texts[i];
        EXPECT_STREQ(text.Text(), texts[i]);
    }

    // Names that are not there.
    struct Case {
        BaseProperty property;
        const char* text;
    };
    // A value that is unset prints a placeholder and counts as success. A value that is set but
    // has no name, such as color 4 where the enum knows just 3, prints nothing and fails.
    for (const Case& each : {Case{Make("Skin", DataIDValue::None), "Skin = <file unset>"},
                             Case{Make("Class", PackageID::None), "Class = <PackageID unset>"},
                             Case{Make("Title", TextValue()), "Title = <string table unset>:<token unset>"},
                             Case{Make("Color", EnumValue{4}), ""}, Case{Make("Skin", DataIDValue{5}), ""},
                             Case{Make("Class", PackageID{5}), ""}, Case{BaseProperty(), ""}}) {
        PString text;
        EXPECT_EQ(each.property.ToText(text), *each.text != 0);
        EXPECT_STREQ(text.Text(), each.text);
    }
}

TEST_F(PropertyTest, ComparesAndTellsWhatIsSet) {
    const Vector v{1, 2, 3};
    // Floats are compared with a tolerance that lies somewhere between 0.0001 and 0.001.
    EXPECT_TRUE(Make("Scale", v).Equals(Make("Scale", v + Vector{0, 0.0001f, 0})));
    EXPECT_FALSE(Make("Scale", v).Equals(Make("Scale", v + Vector{0, 0.001f, 0})));
    EXPECT_FALSE(BasePropertyValue(Type::Int).Equals(BasePropertyValue(Type::Float)));
    EXPECT_FALSE(BasePropertyValue(Type{0x4000000C}).HasValue());
    for (const Described& each : described) {
        // This leans on the order of the enumerators: types before String have a value from the
        // start, and of the later ones Waveform and Int64 do too. A new type that is inserted
        // there changes what is expected.
        const bool canBeUnset = each.type >= Type::String && each.type != Type::Waveform && each.type != Type::Int64;
        EXPECT_EQ(BasePropertyValue(each.type).IsSet(), !canBeUnset) << each.name;
    }
}

// Add refuses a property that is there already, while Set and Merge replace it where it stands.
// Groups follow the order in which their first property came.
TEST_F(PropertyTest, KeepsCollectionsInOrder) {
    PropertyCollection all;
    EXPECT_TRUE(all.Add(Make("Layers", int32_t{1})));
    EXPECT_TRUE(all.Add(Make("Height", 1.0f)));
    EXPECT_FALSE(all.Add(Make("Layers", int32_t{2})));
    all.Set(Make("Layers", int32_t{3}));
    all.Set(Make("Home", Position()));
    int32_t layers = 0;
    ASSERT_EQ(all.Groups().size(), 2u);
    EXPECT_TRUE(all.Groups()[0].properties[0].Value().Get(layers));
    EXPECT_EQ(layers, 3);
    EXPECT_TRUE(all.FindByName("height"));
    EXPECT_FALSE(all.Contains(IdOf("Note")));

    PropertyCollection others;
    others.Set(Make("Layers", int32_t{4}));
    others.Set(Make("Skin", DataIDValue{0x25000001}));
    all.Merge(others);
    // Layers is replaced and Skin is new, so the two that were there become three.
    EXPECT_EQ(all.Groups()[0].properties.Count(), 3u);
    EXPECT_TRUE(all.Find(IdOf("Layers"))->Value().Get(layers));
    EXPECT_EQ(layers, 4);
    QualifiedDataIDSet ids;
    all.CollectDataIDs(ids);
    EXPECT_EQ(ids.Count(), 1u);
    EXPECT_TRUE(all.FindGroup(Looks)->properties.Remove(IdOf("Layers")));
    // The order is now Layers, Height, Skin. If Remove filled the gap with the last element, Skin
    // would be in front.
    EXPECT_EQ(all.Groups()[0].properties[0].GetName(), IdOf("Height"));
}

// The descriptor is added to the fetched table itself, and Make finds Lives by it afterwards, so
// Fetch has to hand out the table that is in use and not a copy.
TEST_F(PropertyTest, KnowsDefaults) {
    const auto table = PropertyDescriptorTable::Fetch();
    PropertyDescriptor descriptor;
    descriptor.type = Type::Int;
    descriptor.group = 5;
    descriptor.mode = 0;
    descriptor.defaultValue = BasePropertyValue(Type::Int);
    descriptor.defaultValue.Set(int32_t{12});
    EXPECT_TRUE(table->Add(7, "Lives", descriptor));
    // Names that differ in the case of their letters are the same name, even under another id.
    EXPECT_FALSE(table->Add(8, "lives", descriptor));

    BaseProperty lives = Make("Lives", int32_t{1});
    EXPECT_FALSE(lives.IsDefault());
    EXPECT_TRUE(lives.ResetToDefault() && lives.IsDefault());
    EXPECT_TRUE(lives.IsModeZero() && lives.IsModeNotTwo());
    BaseProperty height = Make("Height", 1.0f);
    // The descriptor of Height was given neither a default nor a mode, so there is nothing to go
    // back to.
    EXPECT_FALSE(height.ResetToDefault() || height.IsDefault() || height.IsModeZero());

    PropertyCollection all;
    // No property is in group 6, and asking for its defaults must not leave an empty group behind.
    table->AddGroupDefaults(6, all);
    EXPECT_TRUE(all.Groups().empty());
    table->AddGroupDefaults(5, all);
    // Defaults are kept apart from the properties until AdoptDefaults takes them over. The second
    // call finds nothing more to take and says so.
    EXPECT_FALSE(all.Contains(7));
    ASSERT_TRUE(all.FindDefault(7));
    EXPECT_TRUE(all.FindDefault(7)->IsDefault());
    EXPECT_TRUE(all.AdoptDefaults());
    EXPECT_TRUE(all.Contains(7));
    EXPECT_FALSE(all.AdoptDefaults());
}

// The table is packed, read and packed again. Equal bytes show that nothing was lost, without a
// comparison of the single descriptors.
TEST_F(PropertyTest, KeepsTheTableAsItIsPacked) {
    const auto table = PropertyDescriptorTable::Fetch();
    std::vector<uint8_t> bytes(table->GetPackSize());
    table->Pack(bytes);
    PropertyDescriptorTable read;
    ASSERT_TRUE(read.UnPack(bytes));
    std::vector<uint8_t> again(read.GetPackSize());
    read.Pack(again);
    EXPECT_EQ(again, bytes);
    QualifiedDataIDSet ids;
    read.CollectDependencies(0, ids);
    // The enum behind Color is needed to read its values. The parameter of Skin is a type and not
    // an object, so it does not count.
    EXPECT_TRUE(ids.Count() == 1 && ids.begin()->id == Colors);
}

}  // namespace
