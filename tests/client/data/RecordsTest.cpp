// Records of numbers and textures that lie on this floor.

#include "client/data/TextureFrameList.h"
#include "client/data/UISaveLocations.h"
#include "client/data/WeenieFilterTable.h"
#include "tests/support/Records.h"

namespace {

class Picture : public DataObject {
public:
    uint32_t GetType() const override { return data_type::Texture; }
};

TEST(DataRecords, TexturesAreShared) {
    TextureFrameList list, copy;
    EXPECT_EQ(Packed(list).size(), 8u);
    EXPECT_TRUE(list.Set(3, 2));
    // Both must be refused: had the first been taken, the second would not even be tried.
    EXPECT_FALSE(list.Add({0, 5, 0.0002f, {}}) || list.Add({0, 0, 1, {}}));
    EXPECT_TRUE(list.Add({-1, 0x40000001, 1, {}}));
    // Refused once the list has a frame, and the word set before stays 3, as the copy shows.
    EXPECT_FALSE(list.Set(4, 4));
    list[0].texture = MakeRef<Picture>();
    EXPECT_TRUE(list.CopyTo(copy));
    // A copy takes another reference to the same texture instead of making its own, and Clear
    // gives that reference back.
    EXPECT_EQ(copy[0].texture->References(), 2);
    EXPECT_EQ(copy.Word(), 3u);
    copy.Clear();
    EXPECT_EQ(list[0].texture->References(), 1);
    ExpectSound(list, "TextureFrameList");
}

TEST(DataRecords, LocationsHaveTwoKeys) {
    UISaveLocations places;
    FourFloatRecord place;
    EXPECT_EQ(Packed(place).size(), 20u);
    place.word = 1;
    EXPECT_TRUE(places.Set(1, 2, place));
    EXPECT_TRUE(places.Set(1, 3, {}));
    // A pair of keys that is taken is refused, and the first record stays, as its word 1 shows
    // below.
    EXPECT_FALSE(places.Set(1, 2, {}));
    FourFloatRecord found;
    EXPECT_TRUE(places.Get(1, 2, found));
    EXPECT_EQ(found.word, 1u);
    // Both keys must match: 2 is known as a second key, but not as a first.
    EXPECT_FALSE(places.Get(2, 2, found));
    ExpectSound(places, "UISaveLocations");

    WeenieFilterTable filters;
    EXPECT_EQ(Packed(filters).size(), 8u);
    filters.filters.Insert(1, 2);
    ExpectSound(filters, "WeenieFilterTable");
}

}  // namespace
