#include <cmath>
#include <gtest/gtest.h>
#include <set>
#include <vector>

#include "core/BlockChecksum.h"
#include "core/IdPair.h"
#include "core/IsaacGenerator.h"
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
    for (const auto& [index, number] : known)
        EXPECT_DOUBLE_EQ(numbers[index], number / 2147483563) << index;
}

TEST(Random, StaysWithinItsBounds) {
    std::set<int32_t> drawn;
    double sum = 0, squares = 0;
    constexpr int Count = 20'000;
    for (int i = 0; i < Count; i++) {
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
    EXPECT_NEAR(sum / Count, 10, 0.1);
    EXPECT_NEAR(std::sqrt(squares / Count), 2, 0.1);

    bool hasNegative = false, hasPositive = false;
    for (int i = 0; i < 100; i++)
        (RandomInt(INT32_MIN, INT32_MAX) < 0 ? hasNegative : hasPositive) = true;
    EXPECT_TRUE(hasNegative && hasPositive);
}

TEST(IsaacGenerator, DrawsThePublishedNumbers) {
    // The published test begins with a state of zeros and prints from the second batch on, in the order of the words.
    IsaacGenerator generator(1);
    generator.Reseed({}, 0, 0, 0);
    std::vector<uint32_t> words(2 * IsaacGenerator::Size);
    for (uint32_t& word : words)
        word = generator.Next();
    const uint32_t published[] = {0xF650E4C8, 0xE448E96D, 0x98DB2FB4, 0xF5FAD54F,
                                  0x433F1AFB, 0xEDEC154A, 0xD8370487, 0x46CA4F9A};
    EXPECT_TRUE(std::equal(std::begin(published), std::end(published), words.rbegin()));
    EXPECT_EQ(generator.Drawn(), words.size());

    IsaacGenerator seeded(1), same(1);
    EXPECT_NE(seeded.Next(), words[0]);
    same.Next();
    EXPECT_EQ(seeded.Next(), same.Next());
}

TEST(BlockChecksum, AddsWordsAndTheLastBytes) {
    EXPECT_EQ(BlockChecksum("\1\0\0\0\2", 5, false), 1 + (2u << 24));
    EXPECT_EQ(BlockChecksum("\1\0\0\0\2", 5, true), 1 + (2u << 24) + (5u << 16));
    EXPECT_EQ(BlockChecksum(nullptr, 5, true), 0u);

    std::vector<uint8_t> bytes(201);
    for (size_t i = 0; i < bytes.size(); i++)
        bytes[i] = static_cast<uint8_t>(i * 151 + 200);
    for (size_t length = 0; length < bytes.size(); length++) {
        uint32_t expected = 0;
        for (size_t i = 0; i < length; i++) {
            const size_t place = i < length / 4 * 4 ? i % 4 : 3 - i % 4;
            expected += uint32_t{bytes[i + 1]} << 8 * place;
        }
        EXPECT_EQ(BlockChecksum(bytes.data() + 1, length, false), expected) << length;
    }
}

TEST(Rect, IntersectsWithItsEdges) {
    const Rect rect = Rect::FromXYWH(0, 0, 10, 10);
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
    uint8_t* const second = ScratchBufferAcquire(65536, capacity);
    EXPECT_EQ(capacity, 131072u);
    uint8_t* const third = ScratchBufferAcquire(0, capacity);
    capacity = 0;
    uint8_t* const fourth = ScratchBufferAcquire(100, capacity);
    EXPECT_EQ(capacity, 0u);
    ScratchBufferRelease(fourth);
    ScratchBufferRelease(second);
    EXPECT_EQ(ScratchBufferAcquire(1, capacity), second);
    EXPECT_EQ(capacity, 131072u);
    for (uint8_t* buffer : {first, second, third})
        ScratchBufferRelease(buffer);
}

}  // namespace
