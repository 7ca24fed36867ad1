/*
 * Checks that a compact list of ids survives packing and unpacking, and that a table of places can
 * be copied and listed as text.
 */
#include <gtest/gtest.h>

#include "client/glue/records/GlueRecords.h"
#include "client/glue/records/PlacesTable.h"

namespace {

TEST(GlueRecords, IdsWithOneHighHalfArePackedWithoutIt) {
    CompactIdList list{true, 7, 0, 0x4D0005, {0x4D0001, 0x4D0002, 0x4D0003}};
    std::vector<uint8_t> bytes(64);
    PackCursor cursor = PackCursor::ToPack(bytes);
    ASSERT_TRUE(list.Serialize(cursor, 0x4D0000));
    EXPECT_EQ(cursor.Position(), 20) << "padded";
    cursor = PackCursor::ToUnPack(bytes);
    CompactIdList read;
    // Both calls need the same high half, 0x4D0000, because it is passed in and not kept in the
    // bytes.
    ASSERT_TRUE(read.Serialize(cursor, 0x4D0000));
    EXPECT_TRUE(read.flag && read.a == 7 && read.b == 0 && read.c == 0x4D0005 && read.ids == list.ids);
}

TEST(GlueRecords, PlacesAreListedAndCopied) {
    PlacesTable places;
    places.places.Insert(u"mill", Position(0x12340001, Frame()));
    places.places.Insert(u"bay", Position());
    const RefHandle<DataObject> copy = places.Clone();
    ASSERT_TRUE(copy);
    // The list is taken from the copy, so it shows that Clone brought the places along. A text
    // that is missing would make Find negative.
    const wpstring text = static_cast<PlacesTable&>(*copy).ListText();
    EXPECT_GE(text.Find(u"mill 0x12340001 ["), 0);
    EXPECT_GE(text.Find(u"bay 0x00000000 ["), 0);
}

}  // namespace
