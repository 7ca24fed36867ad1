/*
 * Checks small numeric helpers: random numbers, rectangles with inclusive edges, id pairs and
 * reusable scratch buffers. The random sequence is compared with fixed values, the other
 * generators only by their range and spread. The scratch buffers are shared by the process, so
 * their test gives back what it takes.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <set>
#include <vector>

#include "core/IdPair.h"
#include "core/Random.h"
#include "core/Rect.h"
#include "core/ScratchBuffer.h"

namespace {

TEST(Random, DrawsTheSameNumbersInEveryRun) {
    RandomSequence sequence;
    std::vector<double> numbers(10'000);
    for (double& number : numbers)
        number = sequence.Next();
    // Reckoned once by other means.
    const struct {
        size_t index;
        double number;
    } known[] = {{0, 1407495835}, {1, 431633857}, {99, 206775565}, {9999, 2021799220}};
    // The table holds whole numbers and Next gives fractions: 1407495835 / 2147483563 is about
    // 0.655. Index 9999 shows that no error builds up on the way.
    for (const auto& [index, number] : known)
        EXPECT_DOUBLE_EQ(numbers[index], number / 2147483563) << index;
}

TEST(Random, StaysWithinItsBounds) {
    std::set<int32_t> drawn;
    double sum = 0, squares = 0;
    constexpr int Count = 20'000;
    for (int i = 0; i < Count; i++) {
        // The bounds may come in either order and both can be drawn; 20000 draws are ample to see
        // all five values.
        drawn.insert(RandomInt(7, 3));
        const int32_t percent = RandomPercent();
        EXPECT_TRUE(percent >= 1 && percent <= 100);
        const float real = RandomFloat(2, -1);
        EXPECT_TRUE(real >= -1 && real <= 2);
        const double normal = RandomNormal(10, 2);
        sum += normal;
        squares += (normal - 10) * (normal - 10);
    }
    EXPECT_EQ(drawn, (std::set<int32_t>{3, 4, 5, 6, 7}));
    // The mean of 20000 draws has a standard error of about 0.014, so a tolerance of 0.1 does not
    // fail by chance.
    EXPECT_NEAR(sum / Count, 10, 0.1);
    EXPECT_NEAR(std::sqrt(squares / Count), 2, 0.1);

    bool hasNegative = false, hasPositive = false;
    // The full range has 2^32 values, a width that does not fit into 32 bits.
    for (int i = 0; i < 100; i++)
        (RandomInt(INT32_MIN, INT32_MAX) < 0 ? hasNegative : hasPositive) = true;
    EXPECT_TRUE(hasNegative && hasPositive);
}

TEST(Rect, IntersectsWithItsEdges) {
    const Rect rect = Rect::FromXYWH(0, 0, 10, 10);
    // Right and bottom belong to the rectangle: a width of 10 from 0 ends at 9. So a neighbour
    // starting at 9 touches it and one starting at 10 does not.
    EXPECT_EQ(rect, (Rect{0, 0, 9, 9}));
    const struct {
        Rect other;
        bool intersects;
    } cases[] = {
        {{9, 9, 20, 20}, true}, {{10, 0, 20, 9}, false}, {{0, -5, 9, -1}, false},
        {{2, 2, 3, 3}, true},   {{5, 0, 4, 20}, false},  {{INT32_MIN, 0, INT32_MAX, 9}, false},
    };
    for (const auto& [other, intersects] : cases) {
        EXPECT_EQ(rect.Intersects(other), intersects) << other.left << " " << other.top;
        EXPECT_EQ(other.Intersects(rect), intersects) << other.left << " " << other.top;
    }
}

TEST(IdPair, WithoutAnIdTheRestSaysNothing) {
    EXPECT_FALSE(PairDiffers({0, 1}, {0, 2}));
    EXPECT_TRUE(PairDiffers({0, 1}, {1, 1}));
    EXPECT_TRUE(PairDiffers({1, 1}, {1, 2}));
    EXPECT_FALSE(PairDiffers({1, 2}, {1, 2}));
}

TEST(ScratchBuffer, ThreeAreKept) {
    size_t capacity = 0;
    uint8_t* const first = ScratchBufferAcquire(100, capacity);
    EXPECT_EQ(capacity, 65536u);
    // 65536 bytes already take the next size, 131072.
    uint8_t* const second = ScratchBufferAcquire(65536, capacity);
    EXPECT_EQ(capacity, 131072u);
    uint8_t* const third = ScratchBufferAcquire(0, capacity);
    // Cleared first, so that the 0 below cannot be left over from the third buffer.
    capacity = 0;
    uint8_t* const fourth = ScratchBufferAcquire(100, capacity);
    EXPECT_EQ(capacity, 0u);
    ScratchBufferRelease(fourth);
    ScratchBufferRelease(second);
    // A returned buffer serves a much smaller request and keeps its capacity.
    EXPECT_EQ(ScratchBufferAcquire(1, capacity), second);
    EXPECT_EQ(capacity, 131072u);
    for (uint8_t* buffer : {first, second, third})
        ScratchBufferRelease(buffer);
}

}  // namespace
