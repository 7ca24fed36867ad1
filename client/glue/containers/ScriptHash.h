#pragma once

// Hashes and hash sets of scripts.

#include "client/glue/containers/BucketTable.h"
#include "client/glue/containers/ContainerNatives.h"

// An object that is a key by what it holds. Two objects are one key when their type says that they are equal.
struct ObjectKey {
    OrnObject object;
    uint32_t bucket = 0;                // in the table that it is for
    OrnObjectTable* objects = nullptr;  // null: equal to the very same object alone

    ObjectKey() = default;
    ObjectKey(OrnObject key, OrnObjectTable& table, uint32_t bucketCount) : object(key), objects(&table) {
        SetBucketCount(bucketCount);
    }
    void SetBucketCount(uint32_t count) {
        const OrnObjectRecord* const record = objects->ResidentObject(object.handle);
        bucket = record ? objects->Machine().Glue().Hash(*record, count) : 0;
    }
    friend bool operator==(const ObjectKey& a, const ObjectKey& b) {
        if (a.object == b.object || !a.objects || !b.objects) return a.object == b.object;
        const OrnObjectRecord* const first = a.objects->ResidentObject(a.object.handle);
        const OrnObjectRecord* const second = b.objects->ResidentObject(b.object.handle);
        return first && second && a.objects->Machine().Glue().Equal(*first, *second);
    }
    friend uint32_t HashOf(const ObjectKey& key) { return key.bucket; }

    bool Serialize(PackCursor& cursor) {
        uint32_t isBucketKnown = 1;
        return PackFields(cursor, object, bucket, isBucketKnown);
    }
};

// What a set holds beside its keys.
struct NoValue {
    bool Serialize(PackCursor&) { return true; }
};

template <class Key, class Value>
class ScriptHash : public LocallyCounted<ScriptHash<Key, Value>> {
    static constexpr bool HasObjectKeys = std::is_same_v<Key, ObjectKey>;
    static constexpr bool HasObjectValues = std::is_same_v<Value, OrnObject>;
    using Table = BucketTable<Key, Value>;
    using Cursor = typename Table::Cursor;

public:
    using Entry = typename Table::Entry;
    using KeyArgument = std::conditional_t<HasObjectKeys, OrnObject, Key>;

    explicit ScriptHash(OrnObjectTable& objectTable) : objects(&objectTable), table(HashPrimeTable::Next(FirstSize)) {}
    // Within a bucket a copy has the other order.
    ScriptHash(const ScriptHash& other)
        : LocallyCounted<ScriptHash>(), objects(other.objects), table(other.table.BucketCount()) {
        other.ForEach([this](const Entry& entry) { table.Insert(entry.key, entry.value); });
    }
    ScriptHash& operator=(const ScriptHash&) = delete;
    ~ScriptHash() = default;

    OrnObjectTable& Objects() const { return *objects; }
    uint32_t Count() const { return table.Count(); }
    uint32_t BucketCount() const { return table.BucketCount(); }

    // False when the key is there already.
    bool Insert(KeyArgument key, Value value) {
        if (!table.Insert(Wrap(key), value)) return false;
        Change();
        objects->CountGrowth(sizeof(Entry));
        return true;
    }
    void Set(KeyArgument key, Value value) {
        if (Entry* const entry = table.Find(Wrap(key))) {
            entry->value = value;
        } else {
            Insert(key, value);
        }
    }
    // Null when there is none.
    const Value* Find(KeyArgument key) {
        const Entry* const entry = table.Find(Wrap(key));
        return entry ? &entry->value : nullptr;
    }
    bool Remove(KeyArgument key) {
        Change();
        return table.Erase(Wrap(key));
    }
    void Clear() {
        Change();
        table.Clear();
    }

    bool IsUnderloaded() const { return BucketCount() > uint64_t{2} * Count(); }
    bool IsOverloaded() const { return BucketCount() < Count() / 2; }
    // To the first bucket count that is not below the wanted one. False when that is the one at hand.
    bool Resize(uint32_t wanted) {
        const uint32_t count = HashPrimeTable::Next(wanted);
        if (count == BucketCount()) return false;
        if constexpr (HasObjectKeys) {
            ForEach([count](Entry& entry) { entry.key.SetBucketCount(count); });
        }
        Change();
        table.Resize(count);
        // Whoever asks for many buckets fills them, but a number alone takes no more memory than this.
        const uint32_t reserved = std::min(wanted, MostReserved);
        table.Reserve(reserved);
        objects->CountGrowth(reserved * sizeof(void*));
        return true;
    }
    bool Grow() { return Resize(BucketCount() + 1); }
    bool Shrink() {
        const uint32_t index = HashPrimeTable::IndexOf(BucketCount());
        return index > 0 && Resize(HashPrimeTable::Primes[index - 1]);
    }
    bool Rebalance() { return (IsUnderloaded() || IsOverloaded()) && Resize(Count()); }

    struct Place {
        Cursor cursor;
        Key key{};
        uint32_t serial = 0;  // of the entry; 0 at the end
        uint64_t change = 0;  // the container's, when the cursor was right
    };
    Place First() { return PlaceOf(table.Begin()); }
    Entry* At(Place& place) {
        if (place.serial == 0) return nullptr;
        if (place.change != change) {
            if constexpr (HasObjectKeys) place.key.bucket = Wrap(place.key.object).bucket;
            const Cursor found = table.FindCursor(place.key);
            const Entry* const entry = table.At(found);
            place = entry && entry->serial == place.serial ? PlaceOf(found) : Place();
        }
        Entry* const entry = table.At(place.cursor);
        // The iterator of a container that was just unpacked may have come here before its keys were renumbered.
        if constexpr (HasObjectKeys) {
            if (entry) place.key.object = entry->key.object;
        }
        return entry;
    }
    void Next(Place& place) {
        if (At(place)) place = PlaceOf(table.Next(place.cursor));
    }
    void Erase(Place& place) {
        const Key key = place.key;
        Next(place);
        Change();
        table.Erase(key);
    }
    uint32_t PositionOf(Place& place) {
        const Entry* const wanted = At(place);
        uint32_t position = 0;
        for (Cursor at = table.Begin(); table.At(at) != wanted; at = table.Next(at))
            position++;
        return position;
    }
    Place AtPosition(uint32_t position) {
        if (order.empty()) {
            for (Cursor at = table.Begin(); table.At(at); at = table.Next(at))
                order.push_back(at);
        }
        return position < order.size() ? PlaceOf(order[position]) : Place();
    }

    // In their order. Walking changes nothing.
    template <class Visit>
    void ForEach(Visit&& visit) const {
        Table& all = const_cast<Table&>(table);
        for (Cursor at = all.Begin(); Entry* const entry = all.At(at); at = all.Next(at))
            visit(*entry);
    }

    static KeyArgument KeyOf(const Entry& entry) {
        if constexpr (HasObjectKeys) {
            return entry.key.object;
        } else {
            return entry.key;
        }
    }
    static Value ValueOf(const Entry& entry) { return entry.value; }

    void EnumerateHandles(HandleList& handles) const requires(HasObjectKeys || HasObjectValues) {
        ForEach([&handles](const Entry& entry) {
            if constexpr (HasObjectKeys) handles.Add(entry.key.object.handle);
            if constexpr (HasObjectValues) handles.Add(entry.value.handle);
        });
    }
    void RemapHandles(const HandleMap& map, OrnObjectTable&) {
        bool isMisplaced = false;
        ForEach([&](Entry& entry) {
            if constexpr (HasObjectKeys) {
                // Packed bytes can name any bucket.
                const uint32_t told = entry.key.bucket;
                entry.key.object.handle = NewHandle(map, entry.key.object.handle);
                entry.key.SetBucketCount(BucketCount());
                isMisplaced |= entry.key.bucket != told;
            }
            if constexpr (HasObjectValues) entry.value.handle = NewHandle(map, entry.value.handle);
        });
        if (!isMisplaced) return;
        Change();
        table.Resize(BucketCount());
    }
    bool Serialize(PackCursor& cursor) {
        if (!table.Serialize(cursor)) return false;
        if constexpr (HasObjectKeys) ForEach([this](Entry& entry) { entry.key.objects = objects; });
        return true;
    }

private:
    static constexpr uint32_t FirstSize = 32;
    static constexpr uint32_t MostReserved = 1 << 20;

    Key Wrap(KeyArgument key) const {
        if constexpr (HasObjectKeys) {
            return ObjectKey(key, *objects, BucketCount());
        } else {
            return key;
        }
    }
    Place PlaceOf(const Cursor& cursor) {
        const Entry* const entry = table.At(cursor);
        if (!entry) return Place();
        Place place{cursor, entry->key, entry->serial, change};
        if constexpr (HasObjectKeys) place.key.objects = nullptr;
        return place;
    }
    void Change() {
        change++;
        if (!order.empty()) order = {};
    }

    OrnObjectTable* const objects;
    Table table;
    uint64_t change = 0;
    std::vector<Cursor> order;  // of a container that was just unpacked, for its iterators
};
