// What is described anew does what it is told then: a door that stops people, opens, and falls shut.

#include "core/ids/Motions.h"
#include "tests/client/objects/world/GreenTest.h"

namespace {

class DoorTest : public GreenTest {
protected:
    static constexpr DataID HallDoor = 0x1fbe24ec;  // hall_door.vd

    // How far north of the door somebody gets who walks towards it from the south.
    float WalkThrough(const WorldObject& door) {
        const Vector there = Course::Seen(door.GetPosition());
        WorldObject& guest = PutDown(there - Vector{0, 1.5f, 0});
        Send(guest, {0, 0.5f, 0});
        Run(2);
        const float way = Course::Seen(guest.GetPosition()).y - there.y;
        guest.LeaveWorld();
        return way;
    }
};

TEST_F(DoorTest, OpensAndShutsAsItIsDescribed) {
    WorldObject* const door = course.Add(HallDoor);
    ASSERT_TRUE(door && door->EnterWorldAt(Course::Above(green, 0.02f), true));
    EXPECT_LT(WalkThrough(*door), -0.2f);

    PhysicsDesc told;
    BehaviorParams open(motion::Open);
    open.repeatCount = 100;
    told.motions.push_back(open);
    door->ApplyPhysicsDesc(told);
    Run(2);
    EXPECT_GT(WalkThrough(*door), 1);
    door->ApplyPhysicsDesc(told);
    EXPECT_GT(WalkThrough(*door), 1) << "it stays open";

    door->ApplyPhysicsDesc({});
    Run(3);
    EXPECT_LT(WalkThrough(*door), -0.2f);
}

}  // namespace
