/*
 * Checks the list that holds live device resources: which entries go for lack of use, which go
 * first when room is needed, and that a release may destroy other entries while the list is
 * walked. Each Resource adds its letter to a log when it is released, so the text shows both which
 * went and in what order. Time comes from FakeTime and is passed on by GameClock::Update.
 */
#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "client/render/DeviceResource.h"
#include "client/render/PixelFormat.h"
#include "tests/core/FakeTime.h"

namespace {

class Resource final : public DeviceResource {
public:
    Resource(std::string& log, char name, uint32_t size, bool evictable = true) : releases(log), letter(name) {
        MarkLive(size);
        SetEvictable(evictable);
    }
    bool ReleaseDeviceObject() override {
        releases += letter;
        dependent.reset();
        return true;
    }
    // Restoring counts 100 bytes, whatever size the constructor was given.
    bool Restore() override { return MarkLive(100), true; }
    using DeviceResource::Use;

    std::unique_ptr<Resource> dependent;  // goes with it

private:
    // Held by reference, so the tests declare the log before the resources that write to it.
    std::string& releases;
    const char letter;
};

void Wait(FakeTime& time, uint32_t seconds) {
    time.Pass(seconds * 1000);
    GameClock::Update();
}

// At the release old has been idle for 2 + 29 = 31 seconds and recent for 29, so a limit of 30
// takes only "a". fixed is as old but not evictable, and empty has no bytes to give back.
TEST(DeviceResource, WhatIsUnusedGoes) {
    FakeTime time;
    std::string log;
    Resource old(log, 'a', 100), fixed(log, 'b', 100, false), empty(log, 'c', 0);
    Wait(time, 2);
    Resource recent(log, 'd', 100);
    Wait(time, 29);
    DeviceResourceList::ReleaseUnused(30);
    EXPECT_EQ(log, "a");
    // Use brings a released resource back to life by way of Restore.
    EXPECT_TRUE(old.Use());
    EXPECT_FALSE(old.IsReleased());
}

TEST(DeviceResource, RoomIsMadeFromTheOldestOn) {
    FakeTime time;
    std::string log;
    Resource first(log, 'a', 100);
    Wait(time, 1);
    Resource second(log, 'b', 100);
    Wait(time, 1);
    Resource third(log, 'c', 100);
    Wait(time, 1);
    // Being used makes first the newest, so the order of release is now b, c, a. For 150 bytes two
    // entries of 100 have to go.
    ASSERT_TRUE(first.Use());
    EXPECT_TRUE(DeviceResourceList::FreeBytes(150));
    EXPECT_EQ(log, "bc");
    // Only 100 bytes are left to free: "a" still goes, but the call reports that it was not
    // enough.
    EXPECT_FALSE(DeviceResourceList::FreeBytes(101));
    EXPECT_EQ(log, "bca");
}

TEST(DeviceResource, ReleasesMayTakeOthersAlong) {
    std::string log;
    const uint32_t before = DeviceResourceList::Count();
    {
        Resource first(log, 'a', 1), second(log, 'b', 1), last(log, 'c', 1);
        // Releasing first or last destroys another entry of the same list during the walk, once
        // near its start and once at its end.
        first.dependent = std::make_unique<Resource>(log, 'x', 1);
        last.dependent = std::make_unique<Resource>(log, 'y', 1);
        DeviceResourceList::ReleaseAll();
        EXPECT_TRUE(first.IsReleased() && second.IsReleased() && last.IsReleased());
        // Released resources stay in the list, and only destroyed ones leave it: x and y are gone,
        // the three others still count.
        EXPECT_EQ(DeviceResourceList::Count(), before + 3);
        log.clear();
        DeviceResourceList::ReleaseAll();
        EXPECT_EQ(log, "");
    }
    EXPECT_EQ(DeviceResourceList::Count(), before);
}

TEST(PixelFormat, DescribesItsChannels) {
    // Channels are indexed red, green, blue, alpha. Red has 5 bits from bit 10 on, so its maximum
    // is 2^5 - 1 = 31, and alpha is the single bit 15.
    const PixelFormat format(platform::PixelCode::A1R5G5B5);
    EXPECT_EQ(format.shifts[0], 10);
    EXPECT_EQ(format.bitCounts[0], 5);
    EXPECT_EQ(format.maxima[0], 31u);
    EXPECT_EQ(format.shifts[3], 15);
    EXPECT_EQ(format.maxima[3], 1u);
    EXPECT_EQ(PixelFormat(platform::PixelCode::D24S8).flags, 2u);
    EXPECT_EQ(PixelFormat(platform::PixelCode::V8U8).flags, 9u);
    EXPECT_EQ(PixelFormat(PixelFormat::JpegCode).flags, 17u);
    PixelFormat unknown(platform::PixelCode::R5G6B5);
    EXPECT_FALSE(unknown.SetFormat(29));
    // A refused code clears the description instead of leaving the former one in place.
    EXPECT_EQ(unknown.bits, 0u);
    uint32_t out;
    EXPECT_FALSE(ConvertColor32(format, 1, PixelFormat(platform::PixelCode::Dxt1), out));
}

}  // namespace
