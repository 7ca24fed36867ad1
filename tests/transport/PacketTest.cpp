// Checksums and keys, as both ends of a connection reckon them.

#include <gtest/gtest.h>

#include "transport/BlockChecksum.h"
#include "transport/IsaacGenerator.h"

namespace {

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

}  // namespace
