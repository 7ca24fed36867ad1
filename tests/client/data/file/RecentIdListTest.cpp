/*
 * Works a tree over its block file directly, without DatFile, to check that eviction goes by last
 * use and keeps the file sound until it is empty.
 */
#include "tests/client/data/file/DataFolder.h"

namespace {

class DatRecentIds : public DataFolder {};

TEST_F(DatRecentIds, NameTheFileThatWasUsedLongestAgo) {
    DatFileHeader header;
    header.blockSize = 64;  // twelve ids to a page
    header.fileSize = 0x8000;
    header.keepsRecent = 1;
    DatBlockFile blocks(header);
    DatBTree tree(header, blocks);
    ASSERT_EQ(blocks.Create(Name, root.c_str(), 0, sizeof(DatStoredNode)), DatResult::Ok);
    ASSERT_EQ(tree.Create(), DatResult::Ok);
    ASSERT_EQ(blocks.Finish(), DatResult::Ok);
    const std::vector<uint8_t> bytes(10);
    // Forty ids need at least four pages, so the evictions below must go beyond a single page.
    for (uint32_t id = 1; id <= 40; id++)
        ASSERT_EQ(tree.Insert(id, bytes), DatResult::Ok) << id;

    // Ids 1 and 2 were the oldest; touching one and inserting the other anew puts both behind 3 to
    // 40, the 38 evicted below.
    tree.TouchFile(1);
    ASSERT_EQ(tree.RemoveFile(2), DatResult::Ok);
    ASSERT_EQ(tree.Insert(2, bytes), DatResult::Ok);
    std::vector<uint32_t> left;
    for (int i = 0; i < 38; i++) {
        ASSERT_TRUE(tree.EvictOldest());
        ASSERT_THAT(DatFileCheck(blocks.Contents()).Faults(), testing::IsEmpty()) << i;
    }
    ASSERT_TRUE(tree.CollectAll(left));
    EXPECT_THAT(left, testing::UnorderedElementsAre(1, 2));
    EXPECT_TRUE(tree.EvictOldest() && tree.EvictOldest());
    // With no file left, eviction reports false and the list has no head.
    EXPECT_FALSE(tree.EvictOldest());
    EXPECT_EQ(header.recentHead, 0u);
    EXPECT_THAT(DatFileCheck(blocks.Contents()).Faults(), testing::IsEmpty());
}

}  // namespace
