// Things that carry others.

#include <gmock/gmock.h>

#include "client/objects/world/WorldObject.h"

namespace {

TEST(Children, NobodyHangsOnWhatHeCarries) {
    WorldObject rider(nullptr), horse(nullptr), rope(nullptr);
    ASSERT_TRUE(rider.AttachTo(&horse, 1) && horse.AttachTo(&rope, 1));
    // Rider hangs on horse and horse on rope, so each of these would close a ring, the rope on
    // itself included.
    for (WorldObject* own : {&rider, &horse, &rope})
        EXPECT_FALSE(rope.AttachTo(own, 1));
    EXPECT_EQ(rider.GetTopParent(), &rope);
    // The root is the last one below the top.
    EXPECT_EQ(rider.GetRoot(), &horse);

    ASSERT_TRUE(rider.AttachTo(&horse, 2));
    EXPECT_EQ(horse.GetChildCount(), 1u);
}

TEST(Children, HangOnNoEndlessRope) {
    std::vector<std::unique_ptr<WorldObject>> chain;
    // The thousand only bounds the loop. The 33rd is refused and counted too, so 32 hang together.
    while (chain.size() < 1000) {
        chain.push_back(std::make_unique<WorldObject>(nullptr));
        if (chain.size() > 1 && !chain.back()->AttachTo(chain[chain.size() - 2].get(), 1)) break;
    }
    EXPECT_EQ(chain.size(), 33u);
    // The last hangs on nothing, so what hangs below the one to be attached must count as well.
    EXPECT_FALSE(chain.front()->AttachTo(chain.back().get(), 1)) << "nor from its other end";
}

TEST(Children, AreFreeWhenTheirCarrierGoes) {
    WorldObject lamp(nullptr);
    {
        WorldObject mule(nullptr);
        ASSERT_TRUE(lamp.AttachTo(&mule, 1));
    }
    EXPECT_FALSE(lamp.IsAttached());
}

}  // namespace
