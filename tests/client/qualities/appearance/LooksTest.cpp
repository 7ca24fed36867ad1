// How settings, tables and descriptions come together to one look.

#include <gmock/gmock.h>

#include "client/qualities/appearance/AppearanceTable.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "tests/support/MemoryDatabase.h"
#include "tests/support/Records.h"

namespace {

using testing::ElementsAre;

constexpr DataID People = 0x20000001, Clothes = 0x20000002;
// Age has its levels in People, while Hood and Wool are in Clothes. Finding Age through Clothes
// therefore takes a step to the parent.
constexpr uint32_t Age = 1, Hood = 3, Wool = 4;
constexpr uint32_t Body = 0x41000001, Head = 0x41000002, Hands = 0x41000003;

// Makes a level that can be recognised afterwards: the layer becomes the id of its one tinted key.
// The empty scalar is there to receive the value of the setting when the level is applied.
AppliedAppearanceList Level(float threshold, uint32_t layer) {
    AppliedAppearanceList level;
    level.threshold = threshold;
    level.tintedKeys.Append({layer});
    level.scalars.Append({});
    return level;
}

// Stores two tables that name each other as parent, so each search through parents has to notice
// where it has already been. The helpers build descriptions by way of their bytes.
class LooksTest : public testing::Test {
protected:
    LooksTest() {
        AppearanceTable people, clothes;
        AppearanceLevelList ages;
        ages.Append(Level(0, 10));
        ages.Append(Level(0.5f, 11));
        ages.Append(Level(7, 12));
        people.levels.Insert(Age, ages);
        people.parents = {Clothes};  // each the other's parent
        clothes.parents = {People};
        AppearanceLevelList hoods;
        hoods.Append(Level(0.5f, 20));
        WeightedAppearanceSet scarf;
        scarf.set.id = Head;
        scarf.set.fxTable = 77;
        // The list holds its own copy of the level, so the scarf has to be added to the one inside
        // the list. It is what gives the head the fxTable 77 when a hood is worn.
        hoods.First()->value.sets.Append(scarf);
        clothes.levels.Insert(Hood, hoods);
        clothes.values.Insert(Wool, 9);
        database.Put(People, people);
        database.Put(Clothes, clothes);
    }

    static AppearanceSet Part(uint32_t id, uint32_t parent, uint32_t place = 0) {
        AppearanceSet part;
        part.id = id;
        part.parentId = parent;
        part.place = place;
        return part;
    }
    // As one that was loaded, with its parts tied together.
    static VisualDesc Describe(DataID parent, std::initializer_list<AppearanceSet> parts, float scale = 1) {
        VisualDesc::Parts table(16);
        for (const AppearanceSet& part : parts)
            table.Insert(part.id, part);
        // The parts are packed by themselves and the five leading words are put in front
        // afterwards, which together makes a whole record for Read.
        Bytes bytes = Packed(table);
        // The flags come first, then the parent, then the scale for three axes. The zeros are
        // overwritten with floats below.
        uint32_t words[] = {0x222, parent, 0, 0, 0};
        std::fill_n(reinterpret_cast<float*>(words + 2), 3, scale);
        bytes.insert(bytes.begin(), reinterpret_cast<uint8_t*>(words), reinterpret_cast<uint8_t*>(words + 5));
        VisualDesc description;
        EXPECT_TRUE(Read(description, bytes));
        return description;
    }
    // The parts are walked in the order of their table, so the ids are sorted to compare them
    // without depending on it.
    static std::vector<uint32_t> Ids(const VisualDesc& description) {
        std::vector<uint32_t> ids;
        for (const auto& node : description.GetParts())
            ids.push_back(node.key);
        std::ranges::sort(ids);
        return ids;
    }

    MemoryDatabase database;
};

TEST_F(LooksTest, SettingsReachLevels) {
    // The level with the highest threshold that the value reaches is the one applied. 0.49 reaches
    // 0 and gives layer 10, 0.5 just reaches its own threshold and gives 11, and 6 is still short
    // of 7. Below the first threshold nothing is added, yet Apply succeeds.
    const struct {
        float value;
        std::vector<uint32_t> layers;
    } cases[] = {{-0.1f, {}}, {0.49f, {10}}, {0.5f, {11}}, {6, {11}}, {9, {12}}};
    const auto clothes = FetchData<AppearanceTable>(Clothes);
    for (const auto& each : cases) {
        AppliedAppearanceList list;
        EXPECT_TRUE(clothes->Apply({Age, each.value}, list, false));
        std::vector<uint32_t> layers;
        for (const TintedKey& key : list.tintedKeys)
            layers.push_back(key.id);
        EXPECT_EQ(layers, each.layers) << each.value;
        if (!layers.empty()) {
            // The scalar was empty in the table. Applying the level writes the value of the
            // setting into it, not the threshold.
            EXPECT_EQ(list.scalars.First()->value.value, each.value);
        }
    }
    EXPECT_TRUE(AppearanceTableHasKey(Clothes, Age));
    EXPECT_FALSE(AppearanceTableHasKey(Clothes, 99));
    uint32_t value = 0;
    EXPECT_TRUE(AppearanceTableFindValue(Clothes, Wool, value));
    // Wool is in Clothes, a parent of People, and is still not found from there. Values are looked
    // up in the named table alone, unlike levels.
    EXPECT_FALSE(AppearanceTableFindValue(People, Wool, value));
    // The 3 shows what becomes of earlier content: a table that does not exist leaves it alone,
    // and a successful call replaces it.
    ThresholdList thresholds{3};
    EXPECT_FALSE(AppearanceTableCollectThresholds(0x20000099, Age, thresholds));
    EXPECT_THAT(thresholds, ElementsAre(3));
    EXPECT_TRUE(AppearanceTableCollectThresholds(Clothes, Age, thresholds));
    EXPECT_THAT(thresholds, ElementsAre(0, 0.5f, 7));
}

TEST_F(LooksTest, HeavierChangesStay) {
    AppliedAppearanceList list;
    const AppearanceModification light{.weight = 1, .first = 7, .slot = 3, .target = 5};
    EXPECT_TRUE(list.MergeModification(light));
    // The same change again has no greater weight than the one in the list, so it brings nothing
    // new.
    EXPECT_FALSE(list.MergeModification(light));
    EXPECT_TRUE(list.MergeModification({.weight = 2, .slot = AppearanceModification::AnySlot, .target = 5}));
    // The heavier change is for any slot of target 5, which includes slot 3, so it pushes out the
    // light one instead of standing beside it.
    EXPECT_EQ(list.modifications.Count(), 1u);
    // The answer here is true although the list does not grow, so true does not mean that the
    // change was added.
    EXPECT_TRUE(list.MergeModification(light));  // hidden by the heavier one
    EXPECT_EQ(list.modifications.Count(), 1u);
    // Each reference carries its weight as its id, under the same key 4. The 1 does not displace
    // the 2, but the 3 does, so one reference with id 3 is left.
    for (const float weight : {2.0f, 1.0f, 3.0f})
        list.MergeKeyedReference({weight, static_cast<DataID>(weight), 4});
    EXPECT_EQ(list.references.First()->value.data, 3u);
    EXPECT_EQ(list.references.Count(), 1u);
    // A list of ids takes the place of one that begins alike.
    list.MergeDescription({4, 5}, {});
    list.MergeDescription({4, 6}, {});
    list.MergeDescription({}, {});
    // The two entries are the empty list and 4, 6, which took the place of 4, 5. The empty one
    // sorts first, so the last entry is the one to look at.
    EXPECT_EQ(list.descriptions.size(), 2u);
    EXPECT_THAT(list.descriptions.rbegin()->first, ElementsAre(4, 6));

    AppliedAppearanceList copy;
    copy.Assign(Level(1.5f, 1));
    // Assign takes over the content of a level but not its threshold: the 1.5 stays behind.
    EXPECT_EQ(copy.threshold, AppliedAppearanceList::NoThreshold);
}

TEST_F(LooksTest, IconKeysKeepTheirOrder) {
    IconDesc icon;
    const ColorWord red{{1, 0, 0, 1}};
    for (const uint32_t id : {7u, 0x80000000u, 3u, 9u})
        icon.Add({id, id});
    icon.Merge({3, 0, red});
    icon.Add({9, 0, red});
    std::vector<uint32_t> data;
    for (const TintedKey& key : icon)
        data.push_back(key.data);
    // Keys are sorted by id as unsigned numbers, so 0x80000000 comes last and not first. Merge
    // kept the data 3 of its key, while Add replaced the whole key 9 and with it the data by 0.
    EXPECT_THAT(data, ElementsAre(3, 7, 0, 0x80000000));  // merged, kept, replaced
    // The merged key has its old data together with the new colour.
    EXPECT_TRUE(icon.Find({3, 3, red}));
    EXPECT_TRUE(icon.HasOnlyValidKeys());
    // An id of 0 is not valid, but Add takes such a key, so a caller has to ask afterwards.
    icon.Add({0, 1});
    EXPECT_FALSE(icon.HasOnlyValidKeys());
}

// Merges c over b over a, whose root is the body, and checks what each of the three contributes.
// Later the same chain shows how settings of inherited parts are added and taken away, and what
// happens when the chain has no end or a gap.
TEST_F(LooksTest, ChainsMergeFromTheirRoot) {
    constexpr DataID A = 0x1F000001, B = 0x1F000002;
    VisualDesc a = Describe(0, {Part(Body, 0), Part(Head, Body)}, 2);
    a.motionValue = 5;
    // The hands name a body that b itself does not have. They can be tied to it once a is merged
    // in.
    VisualDesc b = Describe(A, {Part(Hands, Body)}, 3);
    database.Put(A, a);
    database.Put(B, b);
    VisualDesc c = Describe(B, {}, 0.5f);
    ASSERT_TRUE(c.SetPartEntry(VisualDesc::BuiltInPart, Clothes, {Hood, 1}));

    VisualDesc merged;
    ASSERT_TRUE(c.Merge(merged));
    // Scales are multiplied along the chain: 2 * 3 * 0.5 = 3.
    EXPECT_EQ(merged.scale, Vector(3, 3, 3));
    EXPECT_EQ(merged.motionValue, 5u);
    EXPECT_THAT(Ids(merged), ElementsAre(Body, Head, Hands));
    EXPECT_EQ(merged.RootPart()->id, Body);
    // The head from a and the hands from b now both hang on the one body.
    EXPECT_EQ(merged.RootPart()->Children().Count(), 2u);
    EXPECT_EQ(merged.FindPart(Head)->fxTable, 77u);  // the hood brings it
    IconDesc icon;
    EXPECT_TRUE(c.CollectAppearanceKeys(icon));
    // The key comes from the hood's level, which has one tinted key. It is found without merging c
    // first.
    EXPECT_EQ(icon.Count(), 1u);
    // A description cannot inherit from itself.
    EXPECT_FALSE(c.ApplyInheritance(c));

    // Settings of a part come with the parent's part, or only take the parent's away.
    EXPECT_TRUE(b.SetPartEntry(Head, Clothes, {Age, 1}));
    EXPECT_EQ(b.FindPart(Head)->parentId, Body);
    VisualDesc heir = Describe(B, {});
    // No parent has this setting on the hands, so there is nothing to take away.
    EXPECT_FALSE(heir.SetPartEntryInherited(Hands, Clothes, {Age, 1}));
    // Parents are looked up by id in the database, so the changed b has to be stored again before
    // heir can see its setting on the head.
    database.Put(B, b);
    EXPECT_TRUE(heir.SetPartEntryInherited(Head, Clothes, {Age, 1}));
    float value = 0;
    EXPECT_TRUE(heir.FindPart(Head)->FindValue(Clothes, Age, value));
    // The heir does not store the value 1 it was given but a mark that cancels the setting of b.
    EXPECT_EQ(value, AppliedAppearanceKey::Removed);
    // Neither a part nor a table can have the id 0.
    EXPECT_FALSE(heir.SetPartEntry(0, Clothes, {Age, 1}) || heir.SetPartEntry(Head, 0, {Age, 1}));

    // Parents that are their own heirs, or missing.
    a.parent = B;
    database.Put(A, a);
    // With a and b each the parent of the other, the chain has no root, and Merge gives up with
    // false. The tables of the fixture may form such a ring, descriptions may not.
    EXPECT_FALSE(c.Merge(merged));
    EXPECT_FALSE(Describe(0x1F000099, {}).Merge(merged));
}

TEST_F(LooksTest, CopiesAreLikeTheirOriginals) {
    constexpr DataID Parent = 0x1F000001;
    constexpr uint32_t Ring = 9, Hat = 10, Scarf = 11;
    VisualDesc parent = Describe(0, {Part(Body, 0)});
    database.Put(Parent, parent);
    // The hands hang on the parent's body, the ring on the hands. Two things are in one place.
    VisualDesc original = Describe(
        Parent, {Part(Hands, Body), Part(Ring, Hands), Part(Hat, Hands, 1), Part(Scarf, Hands, 1), Part(Head, Body)},
        2);
    // A record written out word by word, to check copies also with content that Describe does not
    // produce.
    const uint32_t whole[] = {0x100, 0x99, VisualDesc::BuiltInPart, 77, 78, 0x02000001, 5, 6};
    VisualDesc withData;
    ASSERT_TRUE(withData.UnPack({reinterpret_cast<const uint8_t*>(whole), sizeof(whole)}));
    // Comparing the packed bytes compares all packed fields at once, and the order of the tables
    // as well.
    for (const VisualDesc* each : {&original, &withData})
        EXPECT_EQ(Packed(VisualDesc(*each)), Packed(*each));
    const VisualDesc copy = original;
    // The ties are pointers between parts. A copy has to tie its own parts together, or its ring
    // would hang on the hands of the original.
    EXPECT_EQ(copy.FindPart(Ring)->Owner(), copy.FindPart(Hands));

    VisualDesc merged;
    ASSERT_TRUE(copy.Merge(merged));
    EXPECT_EQ(merged.FindPart(Ring)->Owner(), merged.FindPart(Hands));
    // The body and the five parts make six. Hat and scarf are both in place 1 of the hands, so one
    // of them goes. Hands and head share place 0 of the body and both stay, so place 0 can be
    // shared.
    EXPECT_EQ(merged.GetParts().Count(), 5u);  // one of the two has the place
    EXPECT_TRUE(merged.FindPart(Head));

    // What comes again changes nothing.
    for (int i = 0; i < 2; i++)
        EXPECT_TRUE(original.Combine(copy));
    // Both have the same parent, so the scale is taken over and not multiplied: it stays 2 instead
    // of growing to 4 and 8.
    EXPECT_EQ(original.scale, copy.scale);
}

// Icons and settings come from the parents' parents, too.
TEST_F(LooksTest, TheWholeChainIsAsked) {
    constexpr DataID A = 0x1F000001, B = 0x1F000002;
    VisualDesc a = Describe(0, {Part(Body, 0), Part(Head, Body)});
    ASSERT_TRUE(a.SetPartEntry(VisualDesc::BuiltInPart, Clothes, {Hood, 1}) && a.SetPartEntry(Head, Clothes, {Age, 1}));
    database.Put(A, a);
    // Making c needs just the id of b. The description b has to be in the database by the time c
    // is asked, not before.
    VisualDesc b = Describe(A, {}), c = Describe(B, {});
    database.Put(B, b);
    IconDesc icon;
    EXPECT_TRUE(c.CollectAppearanceKeys(icon));
    // The hood is set two steps up, in a, and its one key still arrives.
    EXPECT_EQ(icon.Count(), 1u);
    // Neither c nor b has a body of its own, so the part has to come from a.
    EXPECT_TRUE(c.SetPartEntry(Body, Clothes, {Age, 1}));
    VisualDesc hatless = Describe(0, {Part(Head, 0)});
    ASSERT_TRUE(hatless.SetPartEntry(Head, Clothes, {Age, 1}));
    for (int i = 0; i < 2; i++) {
        // The head and its setting come from a. Since hatless names the same setting, c gets a
        // head whose entry says Removed. The second round meets an entry that is already there and
        // has to end the same way.
        EXPECT_TRUE(c.ApplyOverrides(hatless));
        float value = 0;
        EXPECT_TRUE(c.FindPart(Head) && c.FindPart(Head)->FindValue(Clothes, Age, value));
        EXPECT_EQ(value, AppliedAppearanceKey::Removed);
    }
}

// Neither 7 nor 8 is in the database, so Combine has to work with the two descriptions alone. With
// the same parent it brings the parts in line with the other's, and with a different one the
// parent changes too.
TEST_F(LooksTest, CombiningDropsWhatTheOtherLacks) {
    VisualDesc own = Describe(7, {Part(Body, 0), Part(Head, Body), Part(Hands, Body)});
    EXPECT_TRUE(own.Combine(Describe(7, {Part(Body, 0), Part(Hands, Body)})));
    EXPECT_THAT(Ids(own), ElementsAre(Body, Hands));
    // The head must also leave the children of the body, not just the table, or the body would
    // keep a tie to a part that is gone.
    EXPECT_EQ(own.RootPart()->Children().Count(), 1u);
    EXPECT_TRUE(own.Combine(Describe(7, {Part(Hands, 0)})));
    // The body was dropped and the hands now have no parent, so the root has to be found again.
    EXPECT_EQ(own.RootPart()->id, Hands);
    EXPECT_TRUE(own.Combine(Describe(8, {Part(Head, 0)}, 2)));
    EXPECT_THAT(Ids(own), ElementsAre(Head));
    EXPECT_EQ(own.parent, 8u);

    VisualDesc tree = Describe(0, {Part(Body, 0), Part(Head, Body), Part(Hands, Head)});
    // Hands hang on the head here and go with it. The second call finds no head and says so.
    EXPECT_TRUE(tree.RemovePartTree(Head));
    EXPECT_FALSE(tree.RemovePartTree(Head));
    EXPECT_THAT(Ids(tree), ElementsAre(Body));
    const VisualDesc copy = tree;
    // The root is a pointer as well and must lead to the copy's own body.
    EXPECT_EQ(copy.RootPart(), copy.FindPart(Body));

    const VisualDesc worn = Describe(0, {Part(Body, VisualDesc::BuiltInPart), Part(Head, Body)});
    const VisualDesc wornCopy = worn;
    EXPECT_THAT(Ids(wornCopy), ElementsAre(Body, Head));
    // A part can also hang on the built-in part. In a copy that has to be the copy's own one, not
    // that of the original.
    EXPECT_EQ(wornCopy.FindPart(Body)->Owner(), &wornCopy.BuiltIn());
}

TEST_F(LooksTest, RingsAndDeepTreesOfPartsEnd) {
    // Parts 1, 2 and 3 form a ring, 4 hangs on itself and 5 on a part that does not exist.
    const VisualDesc ring = Describe(0, {Part(1, 3), Part(2, 1), Part(3, 2), Part(4, 4), Part(5, 99)});
    uint32_t linked = 0;
    for (const auto& node : ring.GetParts())
        linked += node.value.Owner() != nullptr;
    // Cutting the ring in one spot leaves two ties, and parts 4 and 5 have none. All five parts
    // are kept, tied or not.
    EXPECT_EQ(linked, 2u);
    ASSERT_TRUE(ring.RootPart());
    VisualDesc copy = ring;
    EXPECT_EQ(copy.GetParts().Count(), 5u);

    // Each part hangs on the one before it, down to a depth of 10,000. Code that calls itself once
    // for each step down could run out of stack on such a tree.
    VisualDesc::Parts chain(16);
    for (uint32_t id = 1; id <= 10'000; id++)
        chain.Insert(id, Part(id, id - 1));
    Bytes bytes = Packed(chain);
    // This flag alone announces the parts, with no parent or scale before them.
    const uint32_t flags = 0x200;
    bytes.insert(bytes.begin(), reinterpret_cast<const uint8_t*>(&flags), reinterpret_cast<const uint8_t*>(&flags + 1));
    VisualDesc deep;
    EXPECT_TRUE(Read(deep, bytes));
    copy = deep;
    EXPECT_EQ(copy.GetParts().Count(), 10'000u);
    // Read anew into the same description, nothing of the old tree is left.
    EXPECT_TRUE(Read(deep, Packed(ring)));
    EXPECT_TRUE(Read(deep, Packed(VisualDesc())));
}

// Entries for one key are gathered from a table and its parents. A reference to a table can have
// entries of its own, and these work differently: they hide those of the parent.
TEST_F(LooksTest, EffectsComeFromAllAncestors) {
    constexpr DataID Own = 0x1E000001, Parent = 0x1E000002, Missing = 0x1E000003;
    const auto entries = [](uint32_t count) {
        FxEntryArray array;
        for (uint32_t i = 0; i < count; i++)
            (void)array.Add({});
        return array;
    };
    FxTable own, parent;
    own.entries.Insert(1, entries(1));
    // The first parent is not in the database. The search has to pass over it and go on to the
    // second.
    own.parents = {Missing, Parent};
    parent.entries.Insert(1, entries(2));
    parent.entries.Insert(2, entries(3));
    parent.entries.Find(1)->Last().description.particles = {People};
    database.Put(Own, own);
    database.Put(Parent, parent);
    const auto table = FetchData<FxTable>(Own);
    const auto count = [](auto& from, uint32_t key) {
        FxEntryPointers found;
        from.CollectEntries(found, key);
        return found.Count();
    };
    // One entry is from the table itself and two are from its parent. Key 2 is found in the parent
    // alone.
    EXPECT_EQ(count(*table, 1), 3u);
    EXPECT_EQ(count(*table, 2), 3u);
    EXPECT_EQ(count(*table, 3), 0u);
    FxTableRef reference;
    reference.SetParent(Own);
    EXPECT_EQ(count(reference, 1), 3u);
    EXPECT_TRUE(reference.AddEntries(1, entries(5)));
    EXPECT_FALSE(reference.AddEntries(1, entries(5)));
    // The five entries of the reference stand in for the three of its parent, so the count is 5
    // and not 8.
    EXPECT_EQ(count(reference, 1), 5u);
    FxTableRef copy;
    EXPECT_TRUE(Read(copy, Packed(reference)));
    EXPECT_EQ(copy.GetParent(), Own);

    QualifiedDataIDSet ids, animationIds;
    parent.CollectDependencies(request_kind::Ordinary, ids);
    parent.CollectDependencies(data_type::AnimData, animationIds);
    // The one particle id set above is the only dependency, and it does not count when animation
    // data is asked for.
    EXPECT_EQ(ids.Count(), 1u);
    EXPECT_EQ(animationIds.Count(), 0u);

    FxEntry entry;
    entry.variants.Insert(4, {});
    // Both descriptions are empty and would compare alike, so the addresses tell which one was
    // chosen. An unknown key falls back to the common description.
    EXPECT_NE(&entry.VariantFor(4), &entry.description);
    EXPECT_EQ(&entry.VariantFor(5), &entry.description);
}

}  // namespace
