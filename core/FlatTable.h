#pragma once

// A table of few entries with the packed form and order of PackableHashTable (core/HashTable.h): bucket after bucket,
// and in each the newest first. Instead of chains there is one array of entries in just that order, so an empty table
// costs nothing, a small one a single piece of memory, and to pack it is to walk along it.
//
// Entries move when others come or go.

#include <algorithm>
#include <vector>

#include "core/HashTable.h"

template <class Key, class Value>
class FlatTable {
public:
    struct Entry {
        Key key{};
        Value value{};

        bool Serialize(PackCursor& cursor) { return PackFields(cursor, key, value); }
    };

    explicit FlatTable(uint32_t requestedSize = 0) : prime(HashPrimeTable::IndexOf(requestedSize)) {}

    uint32_t Count() const { return static_cast<uint32_t>(entries.size()); }
    uint32_t BucketCount() const { return HashPrimeTable::Primes[prime]; }
    bool IsEmpty() const { return entries.empty(); }
    auto begin() { return entries.begin(); }
    auto end() { return entries.end(); }
    auto begin() const { return entries.begin(); }
    auto end() const { return entries.end(); }

    Value* Find(const Key& key) {
        const auto found = PlaceOf(key);
        return found == entries.end() ? nullptr : &found->value;
    }
    const Value* Find(const Key& key) const { return const_cast<FlatTable*>(this)->Find(key); }
    bool Contains(const Key& key) const { return Find(key) != nullptr; }
    bool Lookup(const Key& key, Value& out) const {
        const Value* const found = Find(key);
        if (found) out = *found;
        return found != nullptr;
    }

    // False when the key is there already.
    bool Insert(const Key& key, Value value) {
        if (Contains(key)) return false;
        entries.insert(FirstOf(BucketOf(key)), Entry{key, std::move(value)});
        return true;
    }
    // Replaces the value of a key that is there.
    void Set(const Key& key, Value value) {
        if (Value* const old = Find(key)) {
            *old = std::move(value);
        } else {
            Insert(key, std::move(value));
        }
    }
    bool Erase(const Key& key) {
        const auto found = PlaceOf(key);
        if (found == entries.end()) return false;
        entries.erase(found);
        return true;
    }
    void Clear() { entries.clear(); }

    bool Serialize(PackCursor& cursor) {
        constexpr uint32_t MostEntries = 0xFFFFFF;
        if (Count() > MostEntries) return false;
        uint32_t header = Count() | prime << 24;
        if (!PackUInt32(cursor, header)) return false;
        if (!cursor.IsUnPacking()) return PackEntries(cursor, Count());
        prime = std::min(header >> 24, HashPrimeTable::Count - 1);
        const bool isRead = PackEntries(cursor, header & MostEntries);
        if (Count() < 2) return isRead;
        const auto isBefore = [this](const Entry& a, const Entry& b) { return BucketOf(a.key) < BucketOf(b.key); };
        if (!std::is_sorted(entries.begin(), entries.end(), isBefore))
            SortByBucket(entries, [this](const Entry& entry) { return BucketOf(entry.key); });
        return isRead;
    }

private:
    using Entries = std::vector<Entry>;

    // Two words lie in memory as they are packed.
    bool PackEntries(PackCursor& cursor, uint32_t count) {
        if constexpr (pack_fields::Number<Key> && pack_fields::Number<Value> && sizeof(Key) == sizeof(Value)) {
            if (cursor.IsUnPacking()) {
                entries.clear();
                if (int64_t{count} * int64_t{sizeof(Entry)} > cursor.Remaining()) return false;
                entries.resize(count);
            }
            return cursor.Copy(entries.data(), count * sizeof(Entry));
        } else {
            return PackElements(cursor, entries, count);
        }
    }

    uint32_t BucketOf(const Key& key) const { return static_cast<uint32_t>(HashOf(key) % BucketCount()); }
    typename Entries::iterator FirstOf(uint32_t bucket) {
        return std::partition_point(entries.begin(), entries.end(),
                                    [&](const Entry& entry) { return BucketOf(entry.key) < bucket; });
    }
    typename Entries::iterator PlaceOf(const Key& key) {
        constexpr size_t Few = 16;
        if (entries.size() <= Few)
            return std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) { return entry.key == key; });
        const uint32_t bucket = BucketOf(key);
        for (auto entry = FirstOf(bucket); entry != entries.end() && BucketOf(entry->key) == bucket; ++entry) {
            if (entry->key == key) return entry;
        }
        return entries.end();
    }

    Entries entries;
    uint32_t prime;  // the place of the bucket count among the primes
};
