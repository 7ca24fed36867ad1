// How labels over the land find room.

#include <gtest/gtest.h>

#include "client/gameui/play/RectStack.h"

using platform::PixelRect;

namespace {

TEST(Labels, MakeWayByTheShortestWay) {
    // The cases push against this one rectangle, 40 wide and 20 high. {70, 100, 110, 120} reaches
    // 10 into it from the left, so 10 to the left beats 20 up. In its very place up and down both
    // cost 20, and up is taken. An edge that only touches is not in the way.
    const PixelRect taken{100, 100, 140, 120};
    const struct {
        const char* what;
        PixelRect wanted, found;
    } cases[] = {
        {"clear of it", {140, 100, 180, 120}, {140, 100, 180, 120}},
        {"left", {70, 100, 110, 120}, {60, 100, 100, 120}},
        {"up", {100, 85, 140, 105}, {100, 80, 140, 100}},
        {"right", {130, 100, 170, 120}, {140, 100, 180, 120}},
        {"down", {100, 115, 140, 135}, {100, 120, 140, 140}},
        {"in its very place, up is nearer than left", taken, {100, 80, 140, 100}},
        {"as near: left goes before up", {90, 90, 110, 110}, {80, 90, 100, 110}},
    };
    for (const auto& [what, wanted, found] : cases) {
        RectStack room({800, 600}, 8);
        room.Push(taken);
        PixelRect rect = wanted;
        EXPECT_TRUE(room.Place(rect)) << what;
        EXPECT_EQ(rect, found) << what;
    }
}

TEST(Labels, OfACrowdKeepClearOfEachOther) {
    RectStack room({1024, 768}, 64);
    std::vector<PixelRect> shown;
    for (int32_t i = 0; i < 50; i++) {
        // The remainders scatter the labels the same way at each run: i = 5 gives the corner (425,
        // 375) and a width of 75.
        PixelRect rect = PixelRect::Of({400 + i * 37 % 160, 350 + i * 23 % 90}, {50 + i * 13 % 40, 18});
        if (room.Place(rect)) shown.push_back(rect);
    }
    // At most four of the fifty may be refused.
    EXPECT_GT(shown.size(), 45u);
    for (size_t i = 0; i < shown.size(); i++) {
        for (size_t k = 0; k < i; k++)
            EXPECT_TRUE(Intersect(shown[i], shown[k]).IsEmpty()) << i << " lies over " << k;
    }
}

TEST(Labels, GoWhenThereIsNoRoom) {
    RectStack room({100, 100}, 8);
    // The whole room is taken, so no way out leads to a free place.
    room.Push({0, 0, 100, 100});
    PixelRect rect{40, 5, 60, 15};
    EXPECT_FALSE(room.Place(rect));
    RectStack free({100, 100}, 0);
    EXPECT_TRUE(free.Place(rect)) << "without a move it stays where it is";
}

}  // namespace
