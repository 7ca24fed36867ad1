// What a character has by the sample's own rules, and finds again when the server begins anew.

#include <set>

#include "client/qualities/records/GameplayOptionsProfile.h"
#include "core/PackFields.h"
#include "standin/game/KeptValues.h"
#include "tests/standin/SampleRealm.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

// As realm/calls.orn has them.
constexpr uint32_t Wear = 0x0302, TakeOff = 0x0303, KeepOptions = 0x0901, Describe = 0x0A01, Description = 0x0A01;
constexpr uint32_t RightHand = 0x40, LeftHand = 0x80, Back = 0x4;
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
    // Messages, and calls of her script, since the last time.
    std::set<uint32_t> Hear() {
        constexpr uint32_t OwnScript = 0x10066;
        std::set<uint32_t> heard;
        while (const RefHandle<NetBlob> message = queues[queue_id::Glue].TakeFirst()) {
            PackCursor cursor = PackCursor::ToUnPack(message->GetData());
            uint32_t opcode = 0, function = 0;
            PackBuffer call;
            OrnHandle said = NullHandle;
            int32_t what = 0;
            if (!PackFields(cursor, opcode, function)) continue;
            heard.insert(opcode);
            if (opcode == OwnScript && call.Serialize(cursor) && call.TakeObject(runner.Machine().Objects(), said) &&
                call.Take(what))
                heard.insert(static_cast<uint32_t>(what));
        }
        return heard;
    }
    // Others see it, too.
    bool WearsCape() {
        AppearanceApplications looks;
        (void)realm->Find(Anna)->Describe().visual.GetPartEntries(0x41000001, looks);
        float cape = 0;
        const AppearanceValueTable* const chosen = looks.Find(IdOfSource("newcomers.apr"));
        return chosen && chosen->Lookup(Over, cape) && cape == 1;
    }

    ScriptRunner runner;
};

TEST_F(BelongingsTest, LeaveTheHandForAllToSee) {
    constexpr uint32_t TakenOut = 0x100BF;
    const auto spear = static_cast<int64_t>(Give("spear").id);
    Live(1);
    Ask(Wear, spear, static_cast<int32_t>(RightHand));
    Live(1);
    (void)Hear();
    Ask(TakeOff, spear, int32_t{0});
    Live(1);
    EXPECT_TRUE(Hear().contains(TakenOut));
}

TEST_F(BelongingsTest, JoinOthersOfTheirKindOutOfAChest) {
    constexpr uint32_t Use = 0x0304, TakeAll = 0x0306;
    const standin::Being& bread = Give("bread", 2);
    const auto chest = static_cast<int64_t>(realm->Find(PString("chest"))->id);
    GoTo("chest");
    Ask(Use, chest);
    Ask(TakeAll, chest);
    Live(1);
    EXPECT_EQ(Number(bread, int_property::Count, 0), 14);
    EXPECT_EQ(Count("bread"), 14);
    EXPECT_EQ(Count("hat"), 1);
}

TEST_F(BelongingsTest, AreFoundInTheChestAgainWhenTheServerBeginsAnew) {
    constexpr uint32_t Move = 0x0301, Use = 0x0304, TakeAll = 0x0306;
    const auto ring = static_cast<int64_t>(Give("ring").id);
    const auto open = [this] {
        GoTo("chest");
        const auto chest = static_cast<int64_t>(realm->Find(PString("chest"))->id);
        Ask(Use, chest);
        return chest;
    };
    Ask(Move, ring, open(), int32_t{0}, int32_t{1});
    Live(3);
    EXPECT_EQ(Count("ring"), 0);
    Begin();
    Enter();
    Ask(TakeAll, open());
    Live(1);
    EXPECT_EQ(Count("ring"), 1);
    EXPECT_EQ(Count("bread"), 12) << "nothing is there twice";
}

TEST_F(BelongingsTest, AFluteIsSilentInThePack) {
    constexpr uint32_t Use = 0x0304, Running = 0x1007;
    standin::Being& flute = Give("flute");
    Live(1);
    for (const bool plays : {true, false, true}) {
        Ask(Use, static_cast<int64_t>(flute.id));
        Live(1);
        EXPECT_EQ(flute.Describe().physics.effects.Find(Running) != nullptr, plays);
    }
}

TEST_F(BelongingsTest, MayGoWhileATuneEnds) {
    constexpr uint32_t Use = 0x0304;
    constexpr double Tune = 29;
    std::vector<InstanceID> spears;
    for (int i = 0; i < 20; i++)
        spears.push_back(Give("spear").id);
    Give("flute");
    Live(1);
    testing::internal::CaptureStdout();
    Ask(Use, static_cast<int64_t>(Find("flute")));
    Live(Tune - 1);
    for (const InstanceID spear : spears) {
        realm->Find(spear)->isGone = true;
        Live(0.1);
    }
    EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::Not(testing::HasSubstr("was stopped")));
}

// Whoever looks closely is answered: of what lies in his pack, and of what he cannot see.
TEST_F(BelongingsTest, AreDescribed) {
    const auto oil = static_cast<int64_t>(Give("oil", 1).id), hidden = static_cast<int64_t>(realm->Make("axe")->id);
    Live(1);
    for (const int64_t thing : {oil, hidden}) {
        (void)Hear();
        Ask(Describe, thing, int32_t{-1});
        Live(1);
        EXPECT_TRUE(Hear().contains(Description)) << (thing == oil);
    }
}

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

// She leaves before it is forgotten.
TEST_F(BelongingsTest, ASkillStaysForgotten) {
    constexpr uint32_t Train = 0x0811, Forget = 0x0813;
    constexpr int32_t Sword = 1;
    const auto points = [this] {
        int32_t experience = 0, left = 0;
        PackBuffer learned = realm->Find(Anna)->AsVisitor()->GetKept("learned");
        return learned.Take(experience) && learned.Take(left) ? left : -1;
    };
    Ask(Train, Sword);
    Live(1);
    EXPECT_EQ(points(), 4);
    Ask(Forget, Sword);
    Live(1);
    ASSERT_TRUE(SendLeaveWorld(Anna));
    Live(25);
    ASSERT_FALSE(realm->Find(Anna));
    Enter();
    EXPECT_EQ(points(), 6);
    Live(3);
    Begin();
    Enter();
    EXPECT_EQ(points(), 6);
}

// In her pack a lantern keeps its oil. In her hand that burns down, is there again when she comes back, and comes out
// of a flask after a question.
TEST_F(BelongingsTest, ALanternBurnsAsLongAsItHasOil) {
    constexpr uint32_t UseOn = 0x0C31, Confirm = 0x0C32, OilLeft = 970;
    const auto oil = [this] { return Number(*realm->Find(Find("lantern")), OilLeft, -1); };
    const auto wish = [this](uint32_t what, const char* on) {
        Ask(what, static_cast<int64_t>(Find("oil")), static_cast<int64_t>(Find(on)));
    };
    realm->Find(Find("lantern"))->GetQualities().SetInt(OilLeft, 100);
    Live(20);
    EXPECT_EQ(oil(), 100);
    ASSERT_TRUE(PutOn("lantern", LeftHand));
    Live(20);
    const int32_t before = oil();
    EXPECT_TRUE(before > 70 && before < 90) << before;
    Live(3);  // until it is kept
    Begin();
    Enter();
    EXPECT_LE(oil(), before);

    Give("oil", 1);
    Give("spear");
    Live(1);
    wish(Confirm, "spear");
    wish(UseOn, "lantern");
    Live(1);
    EXPECT_LE(oil(), before) << "she has not said yes";
    wish(Confirm, "lantern");
    Live(1);
    EXPECT_GT(oil(), 850);
    EXPECT_EQ(Count("oil"), 0);
}

}  // namespace
