// What a character has by the sample's own rules, and finds again when the server begins anew.

#include <gmock/gmock.h>

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/text/StringTableInfo.h"
#include "client/net/GlueMessages.h"
#include "client/qualities/records/GameplayOptionsProfile.h"
#include "client/scene/land/RgnData.h"
#include "core/ids/IntProperties.h"
#include "core/ids/Languages.h"
#include "platform/File.h"
#include "standin/game/KeptValues.h"
#include "standin/game/Realm.h"
#include "tests/client/net/Stage.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

// As realm/calls.orn has them.
constexpr uint32_t Wear = 0x0302, KeepOptions = 0x0901;
constexpr uint32_t RightHand = 0x40, Back = 0x4;
constexpr uint32_t Over = 25;  // of the appearance keys

class BelongingsTest : public Stage {
protected:
    static constexpr InstanceID Anna{0x20000000'00000001};
    // Its place in the packs, and on the body.
    using Thing = std::tuple<InstanceID, std::string, int32_t, int32_t>;

    void SetUp() override {
        Stage::SetUp();
        SetVariable("PROJECT_DAT", SAMPLE_DATA);
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && database.OpenLocalDat(language::English));
        ASSERT_TRUE(LoadStringTableInfo() && names.Read((std::string(SAMPLE_DATA "/") + names.FileName).c_str()));
        ASSERT_TRUE(RgnData::SetCurrentByNumber(standin::Realm::Region));
        for (const char* const file : {"lanthorp", "wares"})
            ASSERT_TRUE(book.ReadFile(std::string("sample/scripts/realm/") + file + ".things"));
        characters->SetWorld(*world, {ServerHost, WorldPort});
        Begin();
    }
    void TearDown() override {
        realm.reset();
        RgnData::ClearCurrent();
        UnloadStringTableInfo();
        Stage::TearDown();
    }
    void Begin() {
        realm.reset();
        CharacterSet beginners;
        beginners.entries.resize(1);
        beginners.entries[0].id = Anna;
        beginners.entries[0].name = u"Anna";
        shelf.emplace(beginners, In("characters"));
        realm.emplace(*characters, *world, *shelf, book);
        ASSERT_TRUE(realm->Start("sample/scripts/realm.orn"));
    }
    bool Passes(const std::function<bool()>& holds, double seconds = 10) {
        return Until([&] { return realm->Turn(network.now), holds(); }, seconds);
    }
    void Enter() {
        ASSERT_TRUE(SendEnterWorld(Anna, "traveller"));
        ASSERT_TRUE(Passes([&] { return !Things().empty(); }));
        EXPECT_FALSE(Passes([] { return false; }, 3));
    }
    std::vector<Thing> Things() {
        std::vector<Thing> all;
        realm->ForEachBeing([&](const standin::Being& each) {
            const bool isHers = each.Container() == Anna || (each.Bearer() && each.Bearer()->id == Anna);
            const auto number = [&](uint32_t property) {
                int32_t value = -1;
                (void)each.GetQualities().InqInt(property, value);
                return value;
            };
            if (isHers)
                all.emplace_back(each.id, each.name.Text(), number(int_property::PackPlace),
                                 number(int_property::WornAt));
        });
        return all;
    }
    InstanceID Find(const std::string& name) {
        const std::vector<Thing> all = Things();
        const auto found = std::ranges::find(all, name, [](const Thing& each) { return std::get<1>(each); });
        return found == all.end() ? InstanceID::Null : std::get<0>(*found);
    }

    bool PutOn(const std::string& name, uint32_t location) {
        PackBuffer wish;
        return wish.Append(static_cast<int64_t>(Find(name))) && wish.Append(static_cast<int32_t>(location)) &&
               SendToScript(Wear, wish, false);
    }
    // Others see it, too.
    bool WearsCape() {
        AppearanceApplications looks;
        (void)realm->Find(Anna)->Describe().visual.GetPartEntries(0x41000001, looks);
        float cape = 0;
        const AppearanceValueTable* const chosen = looks.Find(IdOf("newcomers.apr"));
        return chosen && chosen->Lookup(Over, cape) && cape == 1;
    }

    ClientDatabase database;
    DIDNameService names;
    // From the maker's list of sources, which knows parts of them, too.
    static DataID IdOf(std::string_view name) {
        static std::string sources;
        if (sources.empty()) (void)platform::ReadWholeFile("sample/data/names.txt", sources);
        const size_t end = sources.find(" " + std::string(name) + "\n");
        return end == sources.npos ? 0 : static_cast<DataID>(std::stoul(sources.substr(end - 8, 8), nullptr, 16));
    }
    standin::ThingBook book{IdOf};
    std::optional<standin::CharacterShelf> shelf;
    std::optional<standin::Realm> realm;
};

TEST_F(BelongingsTest, AreAsTheyWereWhenTheServerBeginsAnew) {
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Passes([&] { return isConnected; }));
    Enter();
    for (const char* const thing : {"oil", "axe", "spear", "cape"})
        realm->Make(PString(thing))->PutInto(Anna);
    EXPECT_FALSE(Passes([] { return false; }, 3));

    ASSERT_TRUE(PutOn("spear", RightHand) && PutOn("cape", Back) && PutOn("axe", Back));
    GameplayOptionsProfile options;
    ASSERT_TRUE(options.ResetShortcuts(100));
    ShortcutInfo shortcut;
    shortcut.kind = 0x40000002;
    shortcut.object = Find("axe");
    ASSERT_TRUE(options.SetShortcut(7, shortcut));
    ScriptRunner runner;
    PackBuffer said;
    ASSERT_TRUE(said.AppendObject(runner.Machine().Objects(), NativeCall::NewObject(runner.Machine(), options).handle));
    ASSERT_TRUE(SendToScript(KeepOptions, said, false));
    EXPECT_FALSE(Passes([] { return false; }, 3));
    const std::vector<Thing> before = Things();
    EXPECT_EQ(before.size(), 5);
    EXPECT_THAT(before, testing::Contains(testing::FieldsAre(Find("spear"), "spear", testing::_, RightHand)));
    EXPECT_THAT(before, testing::Contains(testing::FieldsAre(Find("cape"), "cape", testing::_, Back)));
    EXPECT_THAT(before, testing::Contains(testing::FieldsAre(Find("axe"), "axe", testing::_, 0)));
    EXPECT_TRUE(WearsCape());

    Begin();
    // Whatever is made before she comes gets another id.
    for (int i = 0; i < 20; i++)
        EXPECT_TRUE(realm->Make("oil"));
    Enter();
    EXPECT_THAT(Things(), testing::UnorderedElementsAreArray(before));
    EXPECT_TRUE(WearsCape());
    realm->Find(Find("cape"))->PutInto(realm->Find(PString("chest"))->id);  // a rule takes it away from her
    EXPECT_FALSE(Passes([] { return false; }, 3));
    EXPECT_FALSE(WearsCape());
    PackBuffer kept = static_cast<const standin::Visitor*>(realm->Find(Anna))->GetKept("options");
    OrnHandle profile = NullHandle;
    OrnObjectTable& objects = realm->Find(Anna)->Script()->Machine().Objects();
    ASSERT_TRUE(kept.TakeObject(objects, profile));
    ASSERT_TRUE(NativeClass<GameplayOptionsProfile>::From(*objects.EntryObject(profile))->GetShortcut(7, shortcut));
    EXPECT_EQ(shortcut.object, Find("axe"));
}

}  // namespace
