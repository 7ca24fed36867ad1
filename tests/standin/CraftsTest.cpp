// What becomes of materials at the forge, of an animal that is won over, and of what she has learned.

#include "client/script/PackBuffer.h"
#include "standin/game/Ground.h"
#include "tests/standin/SampleRealm.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

// As realm/calls.orn and realm/recipes.orn have them.
constexpr uint32_t Use = 0x0304, Make = 0x0501, Teach = 0x0B02, Name = 0x0B03;
// Each number names one thing that can be made. By the tests below, nails come twenty to an iron,
// a ring takes one brass, and a lantern is beyond what she can do.
constexpr int32_t Ring = 201, Nails = 202, Lantern = 204;
constexpr int32_t Idle = 0x40000005;

class CraftsTest : public SampleRealm {
protected:
    static constexpr double Work = 5;  // seconds, with the way there and back

    static int64_t IdOf(const standin::Being& being) { return static_cast<int64_t>(being.id); }
    // Gives -1 when she has no money property at all, so that this is not mistaken for an empty
    // purse.
    int32_t Coins() const { return Number(*realm->Find(Anna), int_property::Money, -1); }
};

// Sends one bad order after another and only then counts, since any of them that was carried out
// would change at least one of the six numbers. The good order at the end shows that it was the
// orders, and not the forge or her purse, that stood in the way.
TEST_F(CraftsTest, RefusedWorkTakesNothing) {
    const int64_t iron = IdOf(Give("iron", 4)), oil = IdOf(Give("oil", 2)), brass = IdOf(Give("brass"));
    // This pile would be big enough, but it lies in the chest, so an order that names it must fail
    // because it isn't hers.
    standin::Being& others = *realm->Make("iron");
    others.GetQualities().SetInt(int_property::Count, 9);
    others.PutInto(realm->Find(PString("chest"))->id);
    const int32_t coins = Coins();
    // The last order costs four coins. With fewer she would be refused for want of money, whatever
    // the order said.
    ASSERT_GT(coins, 4);

    Ask(Make, Ring, 1, brass);  // on the green
    Live(Work);
    GoTo("smith");
    // One more than the four irons she has.
    Ask(Make, Nails, 5, iron);
    Ask(Make, Nails, 0, iron);
    Ask(Make, Nails, -1, iron);
    // At twenty nails each, this amount no longer fits into 32 bits. If it wrapped round, it could
    // pass for a small order.
    Ask(Make, Nails, 0x7FFFFFFF, iron);
    Ask(Make, Nails, 1, oil);
    Ask(Make, Nails, 1, IdOf(others));
    Ask(Make, Nails, 1, int64_t{-1});
    Ask(Make, Nails, 1);
    // The same pile named twice must not count as two materials.
    Ask(Make, Nails, 1, iron, iron);
    Ask(Make, Lantern, 1, brass, iron, oil);  // too hard for her
    Ask(Make, 999, 1, iron);
    Live(Work);
    EXPECT_THAT((std::array{Count("iron"), Count("oil"), Count("brass"), Count("nails"), Count("ring"), Coins()}),
                testing::ElementsAre(4, 2, 1, 0, 0, coins));

    // All that she has; what she makes joins what she had.
    Give("nails", 3);
    Ask(Make, Nails, 4, iron);
    Live(Work);
    // Four irons give 80 nails, which join the three she had to make 83, and each iron costs one
    // coin.
    EXPECT_THAT((std::array{Count("iron"), Count("nails"), Coins()}), testing::ElementsAre(0, 83, coins - 4));
}

// Material is used up only when the work is done. Each part waits one second, well within the five
// of Work, and then breaks the work off: first by taking the brass away, then by letting her enter
// anew.
TEST_F(CraftsTest, WorkThatIsLeftHasNotBegun) {
    GoTo("smith");
    standin::Being& brass = Give("brass");
    const int64_t id = IdOf(brass);
    Ask(Make, Ring, 1, id);
    Ask(Make, Ring, 1, id);  // a hasty hand
    Live(1);
    brass.PutInto(realm->Find(PString("chest"))->id);
    Live(Work);
    EXPECT_EQ(Count("ring"), 0);
    // The brass has only moved to the chest. It must not be used up there by work that began while
    // she held it.
    EXPECT_TRUE(realm->Find(brass.id));

    brass.PutInto(Anna);
    Ask(Make, Ring, 1, id);
    Live(1);
    Enter();  // she was lost, and comes again
    Live(Work);
    EXPECT_THAT((std::array{Count("brass"), Count("ring")}), testing::ElementsAre(1, 0));

    // She has entered again, so the brass is looked for by name and holder, not by the old id.
    // Asking inside the loop is fine, because Ask only sends; the realm hears it when Live turns
    // it.
    realm->ForEachBeing([&](const standin::Being& each) {
        if (each.Container() != Anna || each.name != "brass") return;
        Ask(Make, Ring, 1, IdOf(each));
        Ask(Make, Ring, 1, IdOf(each));
    });
    // GoTo moves her at once on the server, so she stands at the smith before the two orders are
    // heard. One brass must give one ring, although it was asked for twice.
    GoTo("smith");
    Live(Work);
    EXPECT_THAT((std::array{Count("brass"), Count("ring")}), testing::ElementsAre(0, 1));
}

TEST_F(CraftsTest, DogStaysWithWhomeverHasFedIt) {
    ScriptRunner runner;
    // Sends a name for the dog as her client would, gives the realm a second to take it, and
    // returns the name the dog then bears. A refused name therefore shows as the old one.
    const auto called = [&](const standin::Being& dog, const char16_t* name) {
        PackBuffer said;
        const OrnHandle text = NativeCall::NewObject(runner.Machine(), wpstring(name)).handle;
        EXPECT_TRUE(said.Append(IdOf(dog)) && said.AppendObject(runner.Machine().Objects(), text));
        EXPECT_TRUE(SendToScript(Name, said, false));
        Live(1);
        return std::string(dog.GetName().ToString().ToNarrow().Text());
    };
    // Gives a dog nearer to Anna than the distance, or null. Beings without a place, such as
    // carried ones, are passed over before their place is read.
    const auto find = [&](float within) {
        standin::Being* found = nullptr;
        realm->ForEachBeing([&](standin::Being& each) {
            const bool isNear = each.IsSomewhere() && each.GetPlace().Distance(realm->Find(Anna)->GetPlace()) < within;
            if (each.name == "dog" && isNear) found = &each;
        });
        return found;
    };
    Give("bread", 2);
    GoTo("dog");
    Live(1);
    standin::Being& dog = *find(5);
    EXPECT_NE(called(dog, u"Thief"), "Thief") << "it is nobody's";
    // The dog becomes hers by being fed, which costs one of the two breads. From here on it takes
    // a name.
    SayYes();
    Live(1);
    EXPECT_EQ(Count("bread"), 1);
    // Spaces at both ends go, while signs that look like markup stay as they are. A name of spaces
    // alone, or one of 39 letters, leaves the old name.
    EXPECT_EQ(called(dog, u"  Rex <b> "), "Rex <b>");
    EXPECT_EQ(called(dog, u"   "), "Rex <b>");
    EXPECT_EQ(called(dog, u"A name that no dog would ever listen to"), "Rex <b>");

    // It comes along, also after long ways.
    GoTo("old_woman");
    Live(4);
    EXPECT_TRUE(find(6));
    // She strikes nobody, but it does.
    GoTo("crawler");
    const standin::Being& crawler = *realm->Find(PString("crawler"));
    EXPECT_TRUE(Passes([&] { return Number(crawler, int_property::Harm, 0) > 0; }, 20));

    Ask(Teach, IdOf(dog), Idle);
    (void)called(dog, u"Рекс <b>");
    Live(3);

    // The old realm is destroyed here, and dog and crawler with it. What follows finds the dog by
    // its name, which also shows that letters beyond Latin are kept.
    Begin();
    Enter();
    Live(3);
    const auto findRex = [&] {
        InstanceID found = InstanceID::Null;
        realm->ForEachBeing([&](const standin::Being& each) {
            if (each.GetName().ToString() == wpstring(u"Рекс <b>")) found = each.id;
        });
        return found;
    };
    const InstanceID rex = findRex();
    ASSERT_NE(rex, InstanceID::Null);
    EXPECT_LT(realm->Find(rex)->GetPlace().Distance(realm->Find(Anna)->GetPlace()), 8);

    // It goes when she wants it to, and does not come again.
    Ask(Use, static_cast<int64_t>(rex));
    // The question must have been put before SayYes can answer it.
    Live(1);
    SayYes();
    Live(8);
    EXPECT_FALSE(realm->Find(rex));
    Begin();
    Enter();
    EXPECT_EQ(findRex(), InstanceID::Null);
}

// She learns to sweep while she forgets the sword.
TEST_F(CraftsTest, NobodyForgetsWhatHeHasBuiltUpon) {
    constexpr uint32_t Train = 0x0811, Forget = 0x0813;
    constexpr int32_t Sword = 1, Sweep = 3;
    Ask(Train, Sword);
    Ask(Forget, Sword);
    Ask(Train, Sweep);
    Live(22);
    // The kept text begins with experience and points. Pairs of skill and level follow until
    // nothing is left, which is when Take fails and ends the loop.
    PackBuffer learned = realm->Find(Anna)->AsVisitor()->GetKept("learned");
    int32_t experience = 0, points = 0, skill = 0, level = 0;
    EXPECT_TRUE(learned.Take(experience) && learned.Take(points));
    std::set<int32_t> skills;
    while (learned.Take(skill) && learned.Take(level))
        skills.insert(skill);
    // Forgetting was asked for before sweeping was learned, yet the sword must remain, since
    // sweeping is built upon it.
    EXPECT_TRUE(skills.contains(Sword) && skills.contains(Sweep));
}

// On land, or in the middle of the lake.
TEST_F(CraftsTest, WhoHasLearnedToRunOrToSwimIsFaster) {
    constexpr uint32_t Train = 0x0811;
    constexpr int32_t Run = 9, Swim = 10;
    // Puts her straight at the spot and lets a second pass, so that the rules can set her speed
    // for the ground or water there.
    const auto speed = [this](float x, float y) {
        realm->Find(Anna)->Put(standin::ground::PlaceAt(x, y, 0));
        Live(1);
        return realm->Find(Anna)->Describe().physics.motionScale;
    };
    // The order matters, because what she learns adds up. After Run she is faster on land only;
    // after Swim she is faster in the lake too, and still on land.
    for (const int32_t skill : {Run, Swim}) {
        Ask(Train, skill);
        EXPECT_FLOAT_EQ(speed(1656, 1282), 1.03f);
        EXPECT_FLOAT_EQ(speed(1340, 1665), skill == Run ? 1 : 1.03f);
    }
}

}  // namespace
