// Records of looks and effects as bytes.

#include "client/qualities/appearance/AppearanceTable.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "tests/support/Records.h"

namespace {

// Lays out values as they are in memory, to be compared with packed records. Floats are passed
// through Bits, so that they can stand among whole numbers.
template <class T>
Bytes Words(std::initializer_list<T> words) {
    Bytes bytes(words.size() * sizeof(T));
    std::memcpy(bytes.data(), words.begin(), bytes.size());
    return bytes;
}
uint32_t Bits(float value) {
    return std::bit_cast<uint32_t>(value);
}

TEST(AppearanceRecords, PackWhatDiffers) {
    FxDesc effect;
    effect.offset = {0.0001f, 0, 0};
    effect.heldValues[1] = 7;
    // Just the two mask words are written. An offset of 0.0001 counts as none, and held values are
    // left out as long as there is no heldParameter.
    EXPECT_EQ(Packed(effect), Bytes(8));
    effect.heldParameter = 2;
    effect.extra1 = 15.0001f;
    // Now the parameter 2 brings all its values along, the untouched ones as 1.
    EXPECT_EQ(Packed(effect), Words<uint32_t>({0x48000, 0, 2, Bits(1), Bits(7), Bits(1), Bits(1), Bits(15.0001f)}));
    effect = {};
    effect.extra8 = 8;  // bits and places do not go together
    effect.extra7 = 7;
    effect.place = 5;
    // After the two masks come place 5, then extra8 and extra7. The order of the fields does not
    // follow their numbers.
    EXPECT_EQ(Packed(effect), Words<uint32_t>({0x800080, 8, 5, 8, 7}));

    VisualDesc visual;
    visual.scale = {1, 1, 1.0001f};
    // A scale this close to 1 is not written, which leaves the mask alone.
    EXPECT_EQ(Packed(visual), Bytes(4));
    visual.scaleFactorE = 3;
    visual.scaleFactorD = 2;
    visual.iconKeys.Add({1, 2});
    // Factor D comes before E, whichever was set first. Then come the count of the keys and the
    // key itself, whose colour is all ones because none was given.
    EXPECT_EQ(Packed(visual), Words<uint32_t>({0x4C0, Bits(2), Bits(3), 1, 1, 2, 0xFFFFFFFF}));

    AppearanceSet set;
    set.id = 9;
    EXPECT_EQ(Packed(set), Words<uint32_t>({1, 9}));
    // A list without content is written in full: the threshold -999 and six empty counts.
    EXPECT_EQ(Packed(AppliedAppearanceList()), Words<uint32_t>({Bits(-999), 0, 0, 0, 0, 0, 0}));
    AppliedAppearanceList list;
    list.modifications.Append({.weight = 1, .first = 2, .second = 3, .slot = 4, .target = 5});
    // In the bytes second stands before first, unlike in the initializer, so 3 comes before 2.
    EXPECT_EQ(Packed(list), Words<uint32_t>({Bits(-999), 1, Bits(1), 3, 2, 4, 5, 0, 0, 0, 0, 0}));
}

// Gives each kind of record some content before it is checked, since an empty one would leave most
// of its fields out of the bytes.
TEST(AppearanceRecords, SurviveDamage) {
    ExpectSound(Filled<FxDesc>(), "FxDesc");
    ExpectSound(Filled<IconDesc>(), "IconDesc");
    ExpectSound(AppliedAppearanceKey(3, 0.5f), "AppliedAppearanceKey");
    AppearanceSet set;
    set.applications.Insert(7, {});
    set.applications.Find(7)->Set(1, 0.5f);
    set.parentId = 0x41000001;
    VisualDesc visual;
    visual.parent = 0x1F000001;
    visual.scale = {1, 2, 3};
    visual.iconKeys.Add({1, 2});
    for (const uint32_t id : {5u, 28u, 7u}) {  // two in one bucket
        set.id = id;
        // Here the id names the table of a setting on the built-in part, so three tables are
        // entered. The set itself is not put into visual and goes on with the last id, 7.
        ASSERT_TRUE(visual.SetPartEntry(VisualDesc::BuiltInPart, id, {1, 1}));
    }
    ExpectSound(set, "AppearanceSet");
    ExpectSound(visual, "VisualDesc");
    AppliedAppearanceList level;
    level.threshold = 7;
    level.sets.Append({1, set});
    level.scalars.Append({});
    level.references.Append({});
    level.tintedKeys.Append({});
    level.descriptions[{1, 2}].Add({});
    ExpectSound(level, "AppliedAppearanceList");
}

TEST(AppearanceRecords, HoldEachCharacterOnce) {
    CharacterSet set;
    CharacterEntry entry;
    for (const uint64_t id : {1, 2, 3}) {
        entry.id = InstanceID{id};
        entry.waitsForDeletion = static_cast<uint32_t>(id);
        // Each entry goes in at index 0 and moves the others back, so they end up as 3, 2, 1.
        EXPECT_TRUE(set.InsertEntry(entry, 0));
    }
    // The entry still has the id 3, which the set already holds.
    EXPECT_FALSE(set.InsertEntry(entry));
    EXPECT_EQ(set.FindEntry(InstanceID{1}), 2);
    EXPECT_EQ(set.FindEntry(InstanceID{9}), -1);
    set.slotLimit = 2;
    EXPECT_EQ(set.WaitsForDeletion(1), 2u);
    // The entry at index 2 does have a 1, but with a limit of 2 that index is past the last slot,
    // and the answer is 0.
    EXPECT_EQ(set.WaitsForDeletion(2), 0u);
    ExpectSound(set, "CharacterSet");
    EXPECT_EQ(Packed(CharacterSet()), Words<uint32_t>({0, 0, 0, 5, 0, 0, 0, 0})) << "the limit is the fourth";
}

}  // namespace
