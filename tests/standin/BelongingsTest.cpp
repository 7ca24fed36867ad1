// What a character has by the sample's own rules, and finds again when the server begins anew.

#include "client/qualities/records/GameplayOptionsProfile.h"
#include "standin/game/KeptValues.h"
#include "tests/standin/SampleRealm.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

// As realm/calls.orn has them.
constexpr uint32_t Wear = 0x0302, KeepOptions = 0x0901;
constexpr uint32_t RightHand = 0x40, Back = 0x4;
constexpr uint32_t Over = 25;  // of the appearance keys

class BelongingsTest : public SampleRealm {
protected:
    // Its place in the packs, and on the body.
    using Thing = std::tuple<InstanceID, std::string, int32_t, int32_t>;

    std::vector<Thing> Things() {
        std::vector<Thing> all;
        realm->ForEachBeing([&](const standin::Being& each) {
            const bool isHers = each.Container() == Anna || (each.Bearer() && each.Bearer()->id == Anna);
            if (isHers)
                all.emplace_back(each.id, each.name.Text(), Number(each, int_property::PackPlace, -1),
                                 Number(each, int_property::WornAt, -1));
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
        const AppearanceValueTable* const chosen = looks.Find(IdOfSource("newcomers.apr"));
        return chosen && chosen->Lookup(Over, cape) && cape == 1;
    }
};

TEST_F(BelongingsTest, AreAsTheyWereWhenTheServerBeginsAnew) {
    for (const char* const thing : {"oil", "axe", "spear", "cape"})
        realm->Make(PString(thing))->PutInto(Anna);
    Live(3);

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
    Live(3);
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
    Live(3);
    EXPECT_FALSE(WearsCape());
    PackBuffer kept = static_cast<const standin::Visitor*>(realm->Find(Anna))->GetKept("options");
    OrnHandle profile = NullHandle;
    OrnObjectTable& objects = realm->Find(Anna)->Script()->Machine().Objects();
    ASSERT_TRUE(kept.TakeObject(objects, profile));
    ASSERT_TRUE(NativeClass<GameplayOptionsProfile>::From(*objects.EntryObject(profile))->GetShortcut(7, shortcut));
    EXPECT_EQ(shortcut.object, Find("axe"));
}

}  // namespace
