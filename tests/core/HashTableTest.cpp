/*
 * Checks the hash table's contents and, above all, the order in which it is walked: bucket by
 * bucket, and within a bucket along its chain. That order has to survive resizing, copying and
 * packing, so most expectations are lists of keys worked out from key modulo bucket count. The
 * packing tests also feed hand-made bytes whose header asks for more than the data holds. The
 * growing array and the block pool are tested at the end.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <thread>
#include <unordered_map>

#include "core/DynArray.h"
#include "core/FixedPool.h"
#include "core/HashTable.h"

namespace {

using testing::ElementsAre;

// Gives the keys in walking order, so that one list shows both the buckets and the chains.
template <class Table>
auto KeysOf(const Table& table) {
    std::vector<decltype(table.begin()->key)> keys;
    for (const auto& node : table)
        keys.push_back(node.key);
    return keys;
}

TEST(HashPrimeTable, GivesTheNextPrime) {
    // A prime gives itself. Beyond the last prime the answer is that last one, so the result can
    // be smaller than the number asked for.
    static_assert(HashPrimeTable::Next(0) == 11 && HashPrimeTable::Next(11) == 11 && HashPrimeTable::Next(12) == 23);
    static_assert(HashPrimeTable::Next(100) == 191);
    static_assert(HashPrimeTable::Next(50331599) == 50331599 && HashPrimeTable::Next(60000000) == 50331599);
}

TEST(HashTable, WalksBucketsInOrderAndChainsNewestFirst) {
    HashTable<uint32_t, int> table;
    for (const uint32_t key : {5u, 16u, 3u, 27u, 10u})
        EXPECT_TRUE(table.Insert(key, 0));
    EXPECT_FALSE(table.Insert(16, 1));
    // With 11 buckets, 5, 16 and 27 all leave 5 and share a chain, the latest first: 27, 16, 5.
    // The refused second 16 moves nothing.
    EXPECT_THAT(KeysOf(table), ElementsAre(3, 27, 16, 5, 10));

    table.GrowToNextPrime();  // 5 stays with nobody, 27 and 50 share a bucket
    EXPECT_EQ(table.BucketCount(), 23u);
    table.Insert(50, 0);
    EXPECT_THAT(KeysOf(table), ElementsAre(3, 50, 27, 5, 10, 16));
    // Back in 11 buckets, bucket 5 receives 27, 5 and 16 in walking order, each behind the one
    // before. Going through a single bucket and out again must not turn them round.
    table.Resize(11);
    table.Resize(1);
    table.Resize(11);
    EXPECT_THAT(KeysOf(table), ElementsAre(3, 27, 5, 16, 50, 10)) << "nodes that stay in one bucket keep their order";
}

TEST(HashTable, IsReadByManyThreads) {
    HashTable<uint32_t, int> table;
    for (const uint32_t key : {1u, 5u, 9u})
        table.Insert(key, 0);
    table.Erase(1);  // the first bucket in use has to be looked for
    // The walk begins on both threads at once, so the search for the first used bucket must not
    // change shared state without a guard.
    const auto& readOnly = table;
    std::vector<std::thread> readers;
    for (int i = 0; i < 2; i++)
        readers.emplace_back([&] { EXPECT_THAT(KeysOf(readOnly), ElementsAre(5, 9)); });
    for (std::thread& reader : readers)
        reader.join();
}

TEST(HashTable, GrowsWhenItsOwnerSaysSo) {
    HashTable<uint32_t, int> table;
    for (uint32_t key = 1; key <= 24; key++) {
        EXPECT_EQ(table.BucketCount(), 11u) << key;
        table.Insert(key, 0);
        table.GrowIfCrowded();
    }
    // 23 entries were still left in 11 buckets; the 24th brought the growth.
    EXPECT_EQ(table.BucketCount(), 23u);
    HashTable<uint32_t, int> odd;
    odd.Resize(100);
    // Next(100) is 191, yet growing from 100 ends one prime further, at 383.
    odd.GrowToNextPrime();
    EXPECT_EQ(odd.BucketCount(), 383u);
}

TEST(HashTable, AgreesWithAnOrdinaryMap) {
    std::mt19937 random(7);
    HashTable64<uint32_t> table;
    std::unordered_map<uint64_t, uint32_t> model;
    for (uint32_t i = 0; i < 20000; i++) {
        // Only 2000 different keys can come up, so the 20000 steps keep meeting entries that
        // exist. Both halves vary, so keys with equal lower halves must be told apart. The fixed
        // seed makes a failure repeatable.
        const uint64_t key = uint64_t{random() % 50} << 32 | random() % 40;
        uint32_t value = 0;
        switch (random() % 4) {
            case 0: EXPECT_EQ(table.Insert(key, i), model.emplace(key, i).second); break;
            case 1: table.Set(key, i), model[key] = i; break;
            case 2: EXPECT_EQ(table.Take(key, value), model.erase(key) == 1); break;
            case 3: {
                const bool found = table.Lookup(key, value);
                ASSERT_TRUE(found ? model.at(key) == value : !model.contains(key));
            }
        }
        table.GrowIfCrowded();
        ASSERT_EQ(table.Count(), model.size());
    }
}

TEST(HashTable, CopiesKeepTheOrder) {
    HashTable<uint32_t, int> table(47), other;
    for (const uint32_t key : {5u, 52u, 3u, 99u, 16u})
        table.Insert(key, 0);
    other.Insert(7, 0);
    // The target keeps its own 11 buckets and loses its 7. There 5 and 16 meet, and 5 stays ahead
    // because the source is walked in that order; plain inserts would put 16 first.
    other.Assign(table);
    EXPECT_EQ(other.BucketCount(), 11u);
    EXPECT_THAT(KeysOf(other), ElementsAre(99, 3, 5, 16, 52)) << "what meets in one bucket keeps its order";
    const HashTable<uint32_t, int> copy(table);
    EXPECT_EQ(copy.BucketCount(), 47u);
    EXPECT_EQ(KeysOf(copy), KeysOf(table));
}

TEST(HashTable, FindsTheBucketOfEvery32BitNumber) {
    std::mt19937 random(3);
    for (const uint32_t prime : HashPrimeTable::Primes) {
        if (prime > 400000) break;
        HashTable<uint32_t, int> table(prime);
        // The largest multiple of the prime below the 32-bit limit leaves 0, a place where a
        // quotient off by one gives a wrong bucket. For a key below the prime the second Insert is
        // refused as a duplicate, and the expectation still holds.
        for (uint32_t key : {0u, 1u, prime - 1, prime, 0x7FFFFFFFu, 0xFFFFFFFFu, 0xFFFFFFFFu / prime * prime,
                             static_cast<uint32_t>(random())}) {
            table.Clear();
            table.Insert(key, 0);
            table.Insert(key % prime, 0);  // the same bucket, so it comes first
            EXPECT_EQ(table.begin()->key, key % prime);
        }
    }
}

TEST(HashTable, StringKeysAndMaskedKeys) {
    HashTable<PString, int> names;
    names.Insert("Main.keymap", 1);
    EXPECT_TRUE(names.Find("Main.keymap"));
    EXPECT_FALSE(names.Find("main.keymap"));

    struct Binding {
        uint32_t mask;
        int action;
    };
    HashTable<uint32_t, Binding> bindings;
    bindings.InsertNamed(30, {0, 1});
    bindings.InsertNamed(30, {6, 2});
    // An entry matches when all bits of its own mask are in the mask asked for. 7 contains 6, so
    // the later binding wins; 2 does not, which leaves the one with mask 0, which matches
    // anything.
    EXPECT_EQ(bindings.FindMasked(30, 7)->value.action, 2);
    EXPECT_EQ(bindings.FindMasked(30, 2)->value.action, 1);
    EXPECT_FALSE(bindings.FindMasked(31, 7));
}

template <class Table>
std::vector<uint8_t> Packed(const Table& table) {
    // The buffer has no spare room, so the measured size and the written size must agree.
    std::vector<uint8_t> bytes(table.GetPackSize());
    EXPECT_EQ(table.Pack(bytes), bytes.size());
    return bytes;
}

TEST(PackableHashTable, ComesBackWithItsOrder) {
    PackableHashTable<uint32_t, PString> table(47);
    for (uint32_t key : {1u, 48u, 95u, 2u, 49u})
        table.Insert(key, "entry");
    const std::vector<uint8_t> bytes = Packed(table);
    // The header word carries the count in its low bytes and the index of the prime in its top
    // byte.
    EXPECT_EQ(bytes[0], 5);
    EXPECT_EQ(bytes[3], 2);  // 47 is the third prime

    PackableHashTable<uint32_t, PString> copy;
    copy.Insert(7, "gone afterwards");
    ASSERT_TRUE(copy.UnPack(bytes));
    EXPECT_EQ(copy.BucketCount(), 47u);
    // 1, 48 and 95 share bucket 1, while 2 and 49 share bucket 2. Reading has to append to the
    // chains: inserting newest first would reverse them, and packing again would give other bytes.
    EXPECT_THAT(KeysOf(copy), ElementsAre(95, 48, 1, 49, 2));
    EXPECT_EQ(Packed(copy), bytes);
    for (size_t cut = 0; cut < bytes.size() - 2; cut++) {  // the last two are padding
        EXPECT_FALSE(copy.UnPack(std::span(bytes).first(cut))) << cut;
    }
}

TEST(PackableHashTable, MemoryFollowsTheEntriesAndNotTheHeader) {
    // Fifty million buckets are asked for, and kept: order and repacking depend on them.
    const uint32_t words[] = {0xFF000003, 100, 1, 50331599 + 100, 2, 50331598, 3};
    // The top byte 0xFF selects the last prime. 100 and 50331599 + 100 both fall into bucket 100,
    // and 50331598 is the last bucket.
    const std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(words), sizeof(words));
    PackableHashTable<uint32_t, uint32_t> table;
    ASSERT_TRUE(table.UnPack(bytes));
    EXPECT_EQ(table.BucketCount(), 50331599u);
    EXPECT_THAT(KeysOf(table), ElementsAre(100, 50331699, 50331598));

    // Filled up, it still orders by its buckets.
    for (uint32_t i = 0; i < 30000; i++)
        table.Insert(1000000 + (i * 7919) % 30000, i);
    // 7919 and 30000 have no common factor, so the inserts above brought 30000 different keys in a
    // jumbled order, besides the three read before.
    const std::vector<uint32_t> keys = KeysOf(table);
    EXPECT_EQ(keys.size(), 30003u);
    for (size_t i = 1; i < keys.size(); i++)
        ASSERT_LE(keys[i - 1] % 50331599, keys[i] % 50331599);

    // Neighbouring buckets, in whatever order: no entry is looked for among the others.
    constexpr uint32_t Entries = 300000;
    // Start 0 packs the keys 1 to 300000 upwards, the other start packs 299999 down to 0. All lie
    // below the bucket count, so a key is its own bucket number and the walk must come out sorted.
    for (const uint32_t start : {0u, Entries}) {
        std::vector<uint32_t> packed{0xFF000000 | Entries};
        for (uint32_t i = 1; i <= Entries; i++)
            packed.insert(packed.end(), {start ? start - i : i, 0});
        ASSERT_TRUE(table.UnPack({reinterpret_cast<const uint8_t*>(packed.data()), packed.size() * 4}));
        const std::vector<uint32_t> ordered = KeysOf(table);
        EXPECT_EQ(ordered.size(), Entries);
        EXPECT_TRUE(std::is_sorted(ordered.begin(), ordered.end()));
    }

    // The header claims 16777215 entries, but the bytes behind it hold one.
    const uint32_t lie[] = {0x00FFFFFF, 1, 2};
    EXPECT_FALSE(table.UnPack({reinterpret_cast<const uint8_t*>(lie), sizeof(lie)}));
}

TEST(DynArray, GrowsByDoublingAndRefusesWhatDoesNotFit) {
    DynArray<PString> array;
    for (int i = 0; i < 9; i++) {
        EXPECT_TRUE(array.Add("x"));
        EXPECT_EQ(array.Capacity(), i < 8 ? 8u : 16u);
    }
    // Nine elements are held, so room for 3 or a count of 2 is refused instead of cutting some
    // off.
    EXPECT_FALSE(array.Reserve(3));
    EXPECT_FALSE(array.SetCount(2));
    EXPECT_TRUE(array.SetCount(11));
    EXPECT_TRUE(array[10].IsEmpty());

    DynArray<char> letters;
    for (const char c : {'a', 'b', 'c'})
        letters.Add(c);
    // The last element fills the gap, so a b c becomes c b. RemoveAt below closes up instead and
    // keeps the order.
    EXPECT_TRUE(letters.RemoveValue('a'));
    EXPECT_THAT(letters, ElementsAre('c', 'b'));
    EXPECT_TRUE(letters.InsertAt('d', 2));
    // The count is 3 now: position 3 would still append, 4 would leave a hole.
    EXPECT_FALSE(letters.InsertAt('e', 4));
    EXPECT_TRUE(letters.InsertAt('f', 0));
    letters.RemoveAt(1);
    EXPECT_THAT(letters, ElementsAre('f', 'b', 'd'));
}

TEST(FixedPool, TakesAChunkAtATime) {
    FixedPool pool(24, 100);
    std::vector<void*> blocks;
    for (int i = 0; i < 100; i++)
        blocks.push_back(pool.Allocate());
    EXPECT_EQ(pool.Chunks(), 1u);
    void* const last = blocks.back();
    pool.Free(last);
    // The block freed last is handed out first. All 100 are then in use again, so one more needs a
    // second chunk.
    EXPECT_EQ(pool.Allocate(), last);
    pool.Allocate();
    EXPECT_EQ(pool.Chunks(), 2u);
}

}  // namespace
