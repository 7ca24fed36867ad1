/*
 * Fills a vertex array through a lock, packs it and unpacks it into a second one, then feeds that
 * one damaged bytes and bad formats, which it must refuse.
 */
#include <gtest/gtest.h>

#include "core/math/VertexArray.h"

namespace {

constexpr uint32_t PositionAndBone = 0x12 | 1 << 16;  // 29 bytes a vertex

TEST(VertexArrayTest, KeepsItsVerticesAndBoundsThroughPacking) {
    const RefHandle<VertexArray> sent = VertexArray::Create(), received = VertexArray::Create();
    ASSERT_TRUE(sent->Init(3, PositionAndBone));
    EXPECT_FALSE(sent->IsStatic());
    // Three vertices from index 1 on would run past the end.
    EXPECT_EQ(sent->LockVertices(1, 3), nullptr);
    uint8_t* const vertices = sent->LockVertices(0, 3);
    ASSERT_NE(vertices, nullptr);
    // A second lock is refused while the first is held.
    EXPECT_EQ(sent->LockVertices(0, 1), nullptr);
    const Vector corner{1, -2, 3};
    std::memcpy(vertices + 2 * sent->Layout().stride, &corner, sizeof(corner));
    sent->UnlockVertices(true);

    std::vector<uint8_t> bytes(sent->GetPackSize());
    // Three vertices of 29 bytes make 87, padded to 88; the bounds add two corners of 12 bytes.
    ASSERT_EQ(bytes.size(), 8 + 88 + 24u);
    sent->Pack(bytes);
    ASSERT_TRUE(received->UnPack(bytes));
    EXPECT_EQ(received->Position(2), corner);
    // The untouched vertices are zero, so only y goes below 0.
    EXPECT_EQ(received->Bounds().min, (Vector{0, -2, 0}));

    for (size_t length = 0; length < bytes.size(); length++)
        EXPECT_FALSE(received->UnPack(std::span(bytes).first(length))) << length;
    bytes[7] = 0xFF;  // a count of billions
    EXPECT_FALSE(received->UnPack(bytes));
    EXPECT_FALSE(received->Init(0, 0x12));
    EXPECT_FALSE(received->Init(1, 0x40)) << "a vertex without a place";
}

}  // namespace
