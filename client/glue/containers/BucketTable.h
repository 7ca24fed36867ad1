#pragma once

// The entries of a hash, in the order that scripts see and packed bytes keep: bucket by bucket, and the newest first
// within a bucket. The number of buckets changes only when somebody asks for it.
//
// Scripts look up one key at a time, so each place in memory that a search touches is waited for. Therefore the first
// entry of a bucket lies in the bucket itself, and only the others lie elsewhere. Entries move; whoever remembers one
// remembers its key and its serial number.
//
// Four bytes from outside can name fifty million buckets. So that memory follows the number of entries, neighbouring
// buckets may share one place, 2^shift of them, with their entries in the order of the buckets.

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <type_traits>
#include <vector>

#include "core/HashTable.h"
#include "platform/Require.h"

template <class Key, class Value>
class BucketTable {
public:
    static constexpr uint32_t None = UINT32_MAX;

    struct Entry {
        Key key{};
        [[no_unique_address]] Value value{};
        uint32_t next = None;
        uint32_t serial = 0;  // 0: there is no entry here
    };
    struct Cursor {
        uint32_t place = None;
        uint32_t index = None;  // among the others; none for the first entry
    };

    explicit BucketTable(uint32_t buckets) { SetBucketCount(buckets); }

    uint32_t Count() const { return count; }
    uint32_t BucketCount() const { return bucketCount; }

    // Null when there is none.
    Entry* Find(const Key& key) {
        if (count == 0) return nullptr;
        Entry& first = places[BucketOf(key) >> shift];
        return first.serial ? FindFrom(first, key) : nullptr;
    }
    Cursor FindCursor(const Key& key) {
        const Entry* const entry = Find(key);
        if (!entry) return {};
        const uint32_t place = BucketOf(key) >> shift;
        return {place, entry == &places[place] ? None : static_cast<uint32_t>(entry - others.data())};
    }
    // Null at the end.
    Entry* At(const Cursor& cursor) {
        if (cursor.place == None) return nullptr;
        return cursor.index == None ? &places[cursor.place] : &others[cursor.index];
    }
    Cursor Begin() {
        const Cursor first = FirstFrom(firstUsed);
        firstUsed = std::min(first.place, placeCount);
        return first;
    }
    Cursor Next(const Cursor& cursor) {
        const uint32_t next = At(cursor)->next;
        return next == None ? FirstFrom(cursor.place + 1) : Cursor{cursor.place, next};
    }

    // False, and nothing changes, when the key is there already.
    bool Insert(const Key& key, const Value& value) {
        if (placeCount != 0 && shift == 0) [[likely]] {
            const uint32_t place = BucketOf(key);
            Entry& first = places[place];
            if (first.serial == 0) {
                if (++lastSerial == 0) lastSerial = 1;
                first.key = key;
                first.value = value;
                first.next = None;
                first.serial = lastSerial;
                firstUsed = std::min(firstUsed, place);
                count++;
                return true;
            }
        }
        return InsertBehind(key, value);
    }
    bool Erase(const Key& key) {
        const Cursor cursor = FindCursor(key);
        if (cursor.place == None) return false;
        Entry& first = places[cursor.place];
        if (cursor.index == None) {
            const uint32_t next = first.next;
            first = next == None ? Entry() : others[next];
            if (next != None) Remove(next);
        } else {
            Entry* before = &first;
            while (before->next != cursor.index)
                before = &others[before->next];
            before->next = others[cursor.index].next;
            Remove(cursor.index);
        }
        count--;
        return true;
    }
    void Clear() { SetBucketCount(bucketCount); }
    // Entries that meet in a bucket keep their order.
    void Resize(uint32_t newCount) {
        std::vector<Entry> all;
        all.reserve(count);
        for (Cursor at = Begin(); at.place != None; at = Next(at))
            all.push_back(*At(at));
        SetBucketCount(newCount);
        Fill(all);
    }
    // For an empty table that is about to get so many entries.
    void Reserve(uint32_t entries) {
        if (placeCount != 0) return;
        MakePlaces(entries);
        others.reserve(entries / 8 * 3);  // with a bucket for each, as many meet another one
    }

    // As PackableHashTable: the number of entries in the low 24 bits of a word and the place of the bucket count among
    // the primes in the others; then key and value of each entry.
    bool Serialize(PackCursor& cursor) {
        constexpr uint32_t MostEntries = 0xFFFFFF;
        if (count > MostEntries) return false;
        uint32_t header = count | HashPrimeTable::IndexOf(bucketCount) << 24;
        if (!PackUInt32(cursor, header)) return false;
        if (!cursor.IsUnPacking()) {
            for (Cursor at = Begin(); at.place != None; at = Next(at)) {
                if (!PackFields(cursor, At(at)->key, At(at)->value)) return false;
            }
            return true;
        }
        const uint32_t entries = header & MostEntries;
        if (int64_t{entries} * int64_t{sizeof(uint32_t)} > cursor.Remaining()) return false;
        std::vector<Entry> all(entries);
        for (Entry& entry : all) {
            if (!PackFields(cursor, entry.key, entry.value)) return false;
            entry.serial = ++lastSerial;
        }
        SetBucketCount(HashPrimeTable::Primes[std::min(header >> 24, HashPrimeTable::Count - 1)]);
        Fill(all);
        return true;
    }

private:
    __extension__ using DoubleWord = unsigned __int128;

    // Where the bucket is taken, or there are no places of its own.
    [[gnu::noinline]] bool InsertBehind(const Key& key, const Value& value) {
        if (placeCount == 0) MakePlaces(1);
        Entry& first = places[BucketOf(key) >> shift];
        if (first.serial && FindFrom(first, key)) return false;
        if (shift && count > 2 * placeCount) Resize(bucketCount);
        if (++lastSerial == 0) lastSerial = 1;
        Link({key, value, None, lastSerial});
        return true;
    }
    Entry* FindFrom(Entry& first, const Key& key) {
        Entry* entry = &first;
        while (!(entry->key == key)) {
            if (entry->next == None) return nullptr;
            entry = &others[entry->next];
        }
        return entry;
    }
    uint32_t BucketOf(const Key& key) const {
        const auto hash = HashOf(key);
        if constexpr (sizeof(hash) == 4) {
            // The remainder by two multiplications instead of a division: exact for 32-bit numbers.
            return static_cast<uint32_t>(static_cast<DoubleWord>(reciprocal * hash) * bucketCount >> 64);
        } else {
            return static_cast<uint32_t>(hash % bucketCount);
        }
    }

    // Everything goes.
    void SetBucketCount(uint32_t buckets) {
        bucketCount = buckets;
        reciprocal = UINT64_MAX / buckets + 1;
        places.reset();
        others.clear();
        firstFree = None;
        placeCount = firstUsed = shift = count = 0;
    }
    void MakePlaces(uint32_t expectedEntries) {
        constexpr uint32_t AlwaysAffordable = 4096;
        while (bucketCount >> shift > AlwaysAffordable && bucketCount >> shift > uint64_t{expectedEntries} * 4)
            shift++;
        placeCount = ((bucketCount - 1) >> shift) + 1;
        // Large memory of zeros costs nothing before it is used.
        places.reset(static_cast<Entry*>(std::calloc(placeCount, sizeof(Entry))));
        platform::Require(places != nullptr, "there is no memory for a script's table");
        firstUsed = placeCount;
    }
    Cursor FirstFrom(uint32_t place) const {
        while (place < placeCount && places[place].serial == 0)
            place++;
        return place < placeCount ? Cursor{place, None} : Cursor();
    }

    // In front of all others of its bucket.
    void Link(Entry entry) {
        const uint32_t bucket = BucketOf(entry.key), place = bucket >> shift;
        Entry* before = nullptr;
        Entry* at = &places[place];
        if (shift && at->serial) {
            while (at && BucketOf(at->key) < bucket) {
                before = at;
                at = at->next == None ? nullptr : &others[at->next];
            }
        }
        firstUsed = std::min(firstUsed, place);
        count++;
        if (before) {
            entry.next = before->next;
            const bool isFirst = before == &places[place];
            const auto index = static_cast<size_t>(isFirst ? 0 : before - others.data());
            const uint32_t fresh = Allocate(entry);  // may move the others
            (isFirst ? places[place] : others[index]).next = fresh;
        } else {
            if (at->serial) entry.next = Allocate(*at);
            places[place] = entry;
        }
    }
    // An empty table with entries in their order.
    void Fill(std::vector<Entry>& all) {
        if (all.empty()) return;
        MakePlaces(static_cast<uint32_t>(all.size()));
        if (shift) SortByBucket(all, [this](const Entry& entry) { return BucketOf(entry.key); });
        for (size_t i = all.size(); i-- > 0;) {
            all[i].next = None;
            Link(all[i]);
        }
    }

    uint32_t Allocate(const Entry& entry) {
        if (firstFree == None) {
            others.push_back(Entry(entry));
            return static_cast<uint32_t>(others.size() - 1);
        }
        const uint32_t index = firstFree;
        firstFree = others[index].next;
        others[index] = entry;
        return index;
    }
    void Remove(uint32_t index) {
        others[index] = Entry();
        others[index].next = firstFree;
        firstFree = index;
    }

    struct Free {
        void operator()(Entry* entries) const { std::free(entries); }
    };
    static_assert(std::is_trivially_copyable_v<Entry> && std::is_trivially_destructible_v<Entry>);

    std::unique_ptr<Entry[], Free> places;
    std::vector<Entry> others;
    uint64_t reciprocal;
    uint32_t firstFree;
    uint32_t placeCount;
    uint32_t firstUsed;  // no place before it has entries
    uint32_t bucketCount;
    uint32_t count;
    uint32_t shift;
    uint32_t lastSerial = 0;
};
