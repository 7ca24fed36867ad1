// When objects go, and where they wait; the times that this hangs on.

#include <gtest/gtest.h>

#include "client/objects/StepClock.h"
#include "client/objects/world/WorldObject.h"
#include "core/Random.h"
#include "tests/client/objects/BodilessObjects.h"
#include "tests/core/FakeTime.h"

namespace {

constexpr InstanceID IdOf(uint64_t number) {
    return static_cast<InstanceID>(number);
}

// Runs the register without scene or data, on a fake time.
class Register : public testing::Test {
protected:
    // Time goes in frames of 10 ms with an update after each, so an object leaves within 10 ms of
    // its time. A number that is no multiple of 10 is rounded up.
    void Pass(uint32_t milliseconds) {
        constexpr uint32_t Frame = 10;
        for (uint32_t passed = 0; passed < milliseconds; passed += Frame) {
            time.Pass(Frame);
            GameClock::Update();
            objects.Update();
        }
    }
    bool Has(InstanceID id) const { return objects.FindEntry(id); }

    FakeTime time;
    BodilessObjects objects;
};

TEST_F(Register, GivesLocalObjectsTheLowestFreeId) {
    std::vector<InstanceID> ids;
    for (int i = 0; i < 3; i++)
        ids.push_back(objects.CreateLocalObject(0x04000001, 0)->GetID());
    EXPECT_EQ(ids, (std::vector{IdOf(0x1300000000000000), IdOf(0x1300000000000001), IdOf(0x1300000000000002)}));
    objects.DeleteObject(ids[1]);
    // Deleting the second object frees its id, and allocating takes it again without making an
    // object. The next object therefore gets 3, not 1.
    EXPECT_EQ(objects.AllocateLocalIID(), ids[1]);
    EXPECT_EQ(objects.CreateLocalObject(0x04000001, 0)->GetID(), IdOf(0x1300000000000003));
    objects.FreeLocalIID(ids[1]);
    // The freed id is now taken by name, not by allocation. Allocation has to notice that as well,
    // and goes on to 4 since 0 to 3 are in use.
    ASSERT_TRUE(objects.CreateBareObject(ids[1]));
    EXPECT_FALSE(objects.CreateBareObject(ids[1]));
    EXPECT_EQ(objects.AllocateLocalIID(), IdOf(0x1300000000000004));
}

TEST_F(Register, RemovesObjectsInTheirTime) {
    const InstanceID local = objects.CreateLocalObject(0x04000001, 3)->GetID(),
                     lasting = objects.CreateLocalObject(0x04000001, 0)->GetID();
    const InstanceID faded = IdOf(5), fadedLater = IdOf(6), expired = IdOf(7), returned = IdOf(8), player = IdOf(9);
    for (const InstanceID id : {faded, fadedLater, expired, returned, player})
        objects.CreateBareObject(id);
    objects.SetPlayerID(player);
    // The player hangs on an object that will expire, and is himself told to fade and to expire.
    // None of the three may remove him.
    objects.FindWorldObject(player)->AttachTo(objects.FindWorldObject(expired), 0);
    objects.FadeAndRemove(player, 1, 0);
    objects.FadeAndRemove(faded, 2, 0);
    objects.FadeAndRemove(fadedLater, 2, 5);
    // The register knows no object 100; scheduling it must simply have no effect.
    for (const InstanceID id : {expired, returned, player, IdOf(100)})
        objects.ScheduleExpiry(id);

    // The times add up: faded, with 2 seconds, is there at 1.99 and gone at 2.01. The local object
    // with a life of 3 goes between 3.48 and 3.51, and fadedLater, with 2 and 5, between 4.98 and
    // 5.01. At 24.99 the other four are left. Id 0 stands for a step in which nobody goes.
    const struct {
        uint32_t passed;
        size_t left;
        InstanceID gone;
    } steps[] = {{1990, 7, IdOf(0)}, {20, 6, faded},      {1470, 6, IdOf(0)}, {30, 5, local},
                 {1470, 5, IdOf(0)}, {30, 4, fadedLater}, {19980, 4, IdOf(0)}};
    const std::vector<InstanceID> all{local, lasting, faded, fadedLater, expired, returned, player};
    for (const auto& [passed, left, gone] : steps) {
        Pass(passed);
        EXPECT_EQ(std::ranges::count_if(all, [&](InstanceID id) { return Has(id); }), left) << passed;
        EXPECT_FALSE(Has(gone));
    }
    // Expiry takes 25 seconds, so one more step of 20 ms crosses the limit for expired, while
    // returned is called back just before it.
    objects.CancelExpiry(returned);
    objects.ScheduleExpiry(lasting);
    Pass(20);
    EXPECT_FALSE(Has(expired));
    EXPECT_TRUE(Has(returned));
    EXPECT_TRUE(Has(player)) << "he stays, whoever has carried him";
    EXPECT_TRUE(Has(lasting));
    // The local object was scheduled 20 ms earlier; it has to go within 270 ms, not after 25
    // seconds.
    Pass(250);
    EXPECT_FALSE(Has(lasting)) << "local ones go sooner";
}

TEST_F(Register, LetsObjectsWaitForTheirCell) {
    constexpr uint32_t Cell = 0x0F0F0021, Other = 0x0F0F0022;
    WorldObject* const carrier = objects.CreateBareObject(IdOf(1));
    for (const uint64_t number : {2u, 3u, 4u, 5u})
        objects.CreateBareObject(IdOf(number));
    objects.SetPlayerID(IdOf(5));
    objects.FindWorldObject(IdOf(4))->AttachTo(carrier, 0);
    EXPECT_FALSE(objects.WaitForCell(IdOf(1), 0));
    EXPECT_FALSE(objects.WaitForCell(IdOf(4), Cell)) << "it is carried";
    EXPECT_FALSE(objects.WaitForCell(IdOf(5), Cell)) << "the player's own does not wait";
    for (const uint64_t number : {1u, 2u, 3u})
        EXPECT_TRUE(objects.WaitForCell(IdOf(number), Cell));
    // An object waits for one cell at a time, so this takes number 2 out of the first list.
    // Deleting number 3 takes that one out too, which leaves number 1 for Cell and number 2 for
    // Other.
    EXPECT_TRUE(objects.WaitForCell(IdOf(2), Other));
    objects.DeleteObject(IdOf(3));
    const std::string dump = objects.Dump().Text();
    const std::string lost = dump.substr(dump.find("\nLost Cell IDs"));
    EXPECT_EQ(lost,
              "\nLost Cell IDs\n\n"
              "CellID: 0x0F0F0021\tContains 1 objects\n\t0:\tno weenie object\n"
              "CellID: 0x0F0F0022\tContains 1 objects\n\t0:\tno weenie object\n");
    // Releasing the objects must also remove the cells' entries, so that nothing follows the
    // heading in the dump.
    for (const uint32_t cell : {Cell, Other})
        objects.ReleaseWaitingObjects(cell);
    EXPECT_TRUE(std::string(objects.Dump().Text()).ends_with("Lost Cell IDs\n\n"));
}

TEST_F(Register, IsWalkedWhileObjectsComeAndGo) {
    for (uint64_t number = 1; number <= 100; number++)
        objects.CreateBareObject(IdOf(number));
    int visited = 0;
    // Each visit adds one object and deletes the partner of the visited one: 1 adds 1001 and
    // deletes 2, or 2 adds 1002 and deletes 1. The total stays at 100, as the inner walk finds.
    // The outer walk must skip both the deleted and the new ones, which leaves 50 visits in
    // whatever order it goes.
    objects.ForEachEntry([&](const ObjectEntry& entry) {
        visited++;
        const auto number = static_cast<uint64_t>(entry.GetID());
        objects.CreateBareObject(IdOf(number + 1000));
        objects.DeleteObject(IdOf(number % 2 ? number + 1 : number - 1));
        int others = 0;
        objects.ForEachEntry([&](const ObjectEntry&) { others++; });
        EXPECT_EQ(others, 100);
    });
    EXPECT_EQ(visited, 50);
}

TEST(UpdateTimeHeap, KnowsOneTimeForEach) {
    // A plain map is kept beside the heap as the model. With only 300 ids in 20000 rounds, most
    // times are set over earlier ones, and the heap must then forget the old time.
    UpdateTimeHeap heap;
    std::map<InstanceID, double> times;
    for (int i = 0; i < 20000; i++) {
        const InstanceID id = IdOf(static_cast<uint64_t>(RandomInt(1, 300)));
        if (RandomInt(0, 3) == 0) {
            heap.Remove(id);
            times.erase(id);
        } else {
            heap.Set(id, times[id] = static_cast<double>(RandomInt(0, 1000)));
        }
        if (i % 50 != 0) continue;
        const double now = static_cast<double>(RandomInt(0, 400));
        double before = 0;
        // Whatever is due has to come out once, at its latest time and in rising order, equal
        // times being allowed. A time equal to now counts as due, so none up to now may stay in
        // the map.
        for (InstanceID due; heap.PopDue(now, due);) {
            ASSERT_TRUE(times.contains(due));
            EXPECT_GE(times[due], before);
            before = times[due];
            times.erase(due);
        }
        EXPECT_TRUE(std::ranges::none_of(times, [&](const auto& each) { return each.second <= now; }));
    }
}

struct Steps final : StepClock {
    Steps() : StepClock(0.25f) {}
    void FixedStep(float seconds) override {
        fixed++;
        EXPECT_EQ(seconds, 0.25f);
    }
    void VariableStep(float seconds) override { variable = seconds; }
    int fixed = 0;
    float variable = 0;
};

// Fixed steps are 0.25 long, so 50.875 brings two more and leaves half a step as the fraction. A
// gap of 2 seconds gives four steps, not eight, and the rest is dropped: 55.25 adds just one. When
// time runs back to 1, counting starts afresh without a step. The variable step is the true gap at
// 0.125, but 0.05 on the first frame and for gaps of 0.25 or more.
TEST(StepClock, GoesInStepsOfOneLength) {
    Steps steps;
    const struct {
        double now;
        int fixed;
        float fraction, variable;
    } frames[] = {{50, 0, 0, 0.05f},  {50.125, 0, 0.5f, 0.125f},   {50.25, 1, 0, 0.125f}, {50.875, 3, 0.5f, 0.05f},
                  {51, 4, 0, 0.125f}, {53, 8, 0, 0.05f},           {55, 12, 0, 0.05f},    {55.25, 13, 0, 0.05f},
                  {1, 13, 0, 0},      {1.0625, 13, 0.25f, 0.0625f}};
    for (const auto& [now, fixed, fraction, variable] : frames) {
        steps.RunFixedSteps(now);
        steps.RunVariableStep(now);
        EXPECT_EQ(steps.fixed, fixed) << now;
        EXPECT_FLOAT_EQ(steps.GetFraction(now), fraction) << now;
        EXPECT_FLOAT_EQ(steps.variable, variable) << now;
    }
    // The last step was at 1, so the fraction is held at 1 and does not grow to 16. A clock that
    // has not run yet gives 0.
    EXPECT_EQ(steps.GetFraction(5), 1);
    EXPECT_EQ(Steps().GetFraction(5), 0);
}

}  // namespace
