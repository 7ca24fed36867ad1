// Multi-hashes: hashes that hold a key several times.
//
//  - Entries with one key stand side by side in their bucket's chain.
//  - Before an insertion there is room for one entry a bucket. Growing moves every entry to the head of its new bucket.
//  - Packed are the entries alone. Read again, they are inserted one by one.

#include "client/glue/containers/ContainerNatives.h"
#include "client/glue/containers/EntryStore.h"

namespace {

// Must stay in ascending order, because NextPrime searches it by halves.
constexpr uint32_t Primes[] = {53,        97,        193,       389,       769,        1543,       3079,
                               6151,      12289,     24593,     49157,     98317,      196613,     393241,
                               786433,    1572869,   3145739,   6291469,   12582917,   25165843,   50331653,
                               100663319, 201326611, 402653189, 805306457, 1610612741, 3221225473, 4294967291};
// Gives 193 buckets, the first prime in the table that is not below 100.
constexpr uint32_t FirstSize = 100;

// The search leaves out the last prime. When all others are too small it ends exactly there, so
// there is always an element to read, and the largest prime serves for whatever is beyond the
// rest.
uint32_t NextPrime(uint32_t wanted) {
    return *std::lower_bound(std::begin(Primes), std::end(Primes) - 1, wanted);
}

// Entries lie in a store and are named by index. A bucket holds the index of its chain's first
// entry, each entry the index of the next, and None ends a chain. Walking goes through the buckets
// in order and through each chain, so iterators, packing and positions all share that order.
template <class KeyType, class ValueType>
class MultiHash : public LocallyCounted<MultiHash<KeyType, ValueType>> {
    struct Payload {
        KeyType key;
        ValueType value;
    };
    using Store = EntryStore<Payload>;
    static constexpr uint32_t None = Store::None;

public:
    using Key = KeyType;
    using Value = ValueType;
    using Entry = typename Store::Entry;
    using Place = typename Store::Place;

    explicit MultiHash(OrnObjectTable& objectTable) : objects(objectTable), buckets(NextPrime(FirstSize), None) {}
    // The chains are indexes into the store, so store and buckets are copied together and need no
    // change. The base is built afresh, since the references to the other hash are not references
    // to this one.
    MultiHash(const MultiHash& other)
        : LocallyCounted<MultiHash>(), objects(other.objects), entries(other.entries), buckets(other.buckets) {}
    MultiHash& operator=(const MultiHash&) = delete;
    ~MultiHash() = default;

    uint32_t Count() const { return entries.Count(); }

    void Insert(Key key, Value value) {
        // Growing comes first because it replaces the buckets, and a link found earlier would
        // point into the old ones. With 193 buckets the 194th entry makes them 389.
        if (Count() + 1 > buckets.size()) Grow(NextPrime(Count() + 1));
        objects.CountGrowth(sizeof(Entry));
        // Added before FindLink, as links may point into the store. The new entry is in no chain
        // yet, so the search cannot meet it.
        const uint32_t index = entries.Add({key, value});
        uint32_t* const equal = FindLink(key);
        // A new key goes to the head of its bucket, a known one right behind the first entry with
        // that key. This keeps equal keys together, though not in the order of insertion: A1, A2
        // and A3 of one key are chained as A1, A3, A2.
        uint32_t* const link = *equal == None ? &buckets[BucketOf(key)] : &entries[*equal].next;
        entries[index].next = std::exchange(*link, index);
    }
    uint32_t RemoveKey(Key key) {
        uint32_t removed = 0;
        // The link itself stays where it is: Unlink writes the next index into it, so the loop
        // moves on by removing. The first other key ends it, which is enough because equal keys
        // are neighbours.
        for (uint32_t* const link = FindLink(key); *link != None && entries[*link].key == key; removed++)
            Unlink(link);
        return removed;
    }
    // The buckets keep the number they have grown to.
    void Clear() {
        entries.Clear();
        std::ranges::fill(buckets, None);
    }
    uint32_t CountKey(Key key) {
        uint32_t equal = 0;
        for (uint32_t at = *FindLink(key); at != None && entries[at].key == key; at = entries[at].next)
            equal++;
        return equal;
    }

    Place First() const { return entries.PlaceOf(FirstFrom(0)); }
    Place Find(Key key) { return entries.PlaceOf(*FindLink(key)); }
    // Behind the last entry with the key.
    Place FindEnd(Key key) {
        // After goes on into later buckets, so the result is the entry that a walk reaches behind
        // the last equal one. For a missing key this is None, just as in Find, and the range
        // between the two is empty.
        uint32_t at = *FindLink(key);
        while (at != None && entries[at].key == key)
            at = After(at);
        return entries.PlaceOf(at);
    }

    Entry* At(const Place& place) { return entries.At(place); }
    void Next(Place& place) {
        if (At(place)) place = entries.PlaceOf(After(place.index));
    }
    // The place must belong to an entry of this hash, which EraseAt checks. Chains lead forward
    // only, so the link to the entry is searched from the head of its bucket.
    void Erase(Place& place) {
        uint32_t* link = &buckets[BucketOf(entries[place.index].key)];
        while (*link != place.index)
            link = &entries[*link].next;
        Unlink(link);
    }
    // Counts in walking order. At the end nothing matches and the whole hash is counted: with 3
    // entries the end is 3.
    uint32_t PositionOf(const Place& place) {
        const Entry* const wanted = At(place);
        uint32_t position = 0;
        for (uint32_t at = FirstFrom(0); at != None && &entries[at] != wanted; at = After(at))
            position++;
        return position;
    }
    // Entries lie in the order in which they were read, wherever their buckets are now.
    Place AtPosition(uint32_t position) const { return entries.PlaceOf(position); }

    static Key KeyOf(const Entry& entry) { return entry.key; }
    static Value ValueOf(const Entry& entry) { return entry.value; }

    void EnumerateHandles(HandleList& handles) const requires std::is_same_v<Value, OrnObject> {
        for (uint32_t at = FirstFrom(0); at != None; at = After(at))
            handles.Add(entries[at].value.handle);
    }
    // Only values hold handles. Keys stay as they are, so no entry has to change its bucket.
    void RemapHandles(const HandleMap& map, OrnObjectTable&) {
        for (uint32_t at = FirstFrom(0); at != None; at = After(at))
            entries[at].value.handle = NewHandle(map, entries[at].value.handle);
    }
    bool Serialize(PackCursor& cursor) {
        uint32_t count = Count();
        if (!PackCount(cursor, count, sizeof(Key) + sizeof(Value))) return false;
        if (!cursor.IsUnPacking()) {
            for (uint32_t at = FirstFrom(0); at != None; at = After(at))
                PackFields(cursor, entries[at].key, entries[at].value);
            return true;
        }
        // When reading fails halfway, the entries read so far stay. Equal keys can change their
        // order: A1, A3, A2 is chained as A1, A2, A3 after reading, while the store has them as
        // they were packed.
        Clear();
        for (; count > 0; count--) {
            Payload read;
            if (!PackFields(cursor, read.key, read.value)) return false;
            Insert(read.key, read.value);
        }
        return true;
    }

private:
    // Of 64 bits the low word decides.
    size_t BucketOf(Key key) const { return static_cast<uint32_t>(key) % buckets.size(); }
    // One past the last bucket is allowed and gives None; After asks for that from the last
    // bucket.
    uint32_t FirstFrom(size_t bucket) const {
        while (bucket < buckets.size() && buckets[bucket] == None)
            bucket++;
        return bucket < buckets.size() ? buckets[bucket] : None;
    }
    uint32_t After(uint32_t index) const {
        const Entry& entry = entries[index];
        return entry.next != None ? entry.next : FirstFrom(BucketOf(entry.key) + 1);
    }
    // What leads to the first entry with the key, or the end of the chain where it would be.
    uint32_t* FindLink(Key key) {
        uint32_t* link = &buckets[BucketOf(key)];
        while (*link != None && !(entries[*link].key == key))
            link = &entries[*link].next;
        return link;
    }
    void Unlink(uint32_t* link) {
        // The index is kept and the chain closed around the entry before the store takes it back,
        // since its next is read for that.
        const uint32_t index = *link;
        *link = entries[index].next;
        entries.Remove(index);
    }
    // Entries keep their indexes and only the chains are built anew. Equal keys are moved one
    // right after the other into the same bucket, so they remain neighbours, but in reverse: A1,
    // A3, A2 becomes A2, A3, A1.
    void Grow(uint32_t newCount) {
        const std::vector<uint32_t> old = std::exchange(buckets, std::vector<uint32_t>(newCount, None));
        for (uint32_t index : old) {
            while (index != None) {
                uint32_t& head = buckets[BucketOf(entries[index].key)];
                // The old next is saved in the same step that hangs the entry before the present
                // head; otherwise the rest of the old chain would be lost.
                const uint32_t next = std::exchange(entries[index].next, head);
                head = std::exchange(index, next);
            }
        }
    }

    OrnObjectTable& objects;
    Store entries;
    std::vector<uint32_t> buckets;  // the first entry of each chain
};

template <class Hash>
constexpr auto Functions = [] {
    using Key = typename Hash::Key;
    using Iterator = ContainerIterator<Hash>;
    return std::array{
        NamedFunction{"Insert",
                      Native<[](Hash& hash, Key key, typename Hash::Value value) { hash.Insert(key, value); }>},
        NamedFunction{"RemoveKey", Native<[](Hash& hash, Key key) { return hash.RemoveKey(key); }>},
        NamedFunction{"Clear", Native<[](Hash& hash) { hash.Clear(); }>},
        NamedFunction{"Count", Native<[](Hash& hash) { return OrnCount{hash.Count()}; }>},
        NamedFunction{"CountKey", Native<[](Hash& hash, Key key) { return OrnCount{hash.CountKey(key)}; }>},
        NamedFunction{"EraseAt", Native<[](Hash& hash, Iterator& iterator) {
                          // An index from another hash could name some unrelated entry here, and
                          // Erase would not find the entry of a place that has none. Both are
                          // ruled out first.
                          if (iterator.IsOf(hash) && iterator.Get()) hash.Erase(iterator.At());
                      }>},
        NamedFunction{"Find", Native<[](OrnHeld<Hash> hash, Key key) { return Iterator(hash, hash->Find(key)); }>},
        NamedFunction{"FindEnd",
                      Native<[](OrnHeld<Hash> hash, Key key) { return Iterator(hash, hash->FindEnd(key)); }>},
        NamedFunction{"Begin", Native<[](OrnHeld<Hash> hash) { return Iterator(hash, hash->First()); }>},
        NamedFunction{"End", Native<[](OrnHeld<Hash> hash) { return Iterator(hash, {}); }>},
        NamedFunction{"IsEmpty", Native<[](Hash& hash) { return hash.Count() == 0; }>},
    };
}();

template <class Hash>
constexpr auto WalkFunctions = [] {
    using Each = IteratorFunctions<Hash>;
    return std::array{Each::Next, Each::Key, Each::Value, Each::Equals};
}();

constexpr const char* Numbers[] = {"Insert",  "RemoveKey", "Clear",   "Count", "CountKey",
                                   "EraseAt", "Find",      "FindEnd", "Begin", "End"};
constexpr const char* ARNumbers[] = {"Insert", "RemoveKey", "Clear", "Count", "CountKey", "EraseAt",
                                     "Find",   "FindEnd",   "Begin", "End",   "IsEmpty"};
constexpr const char* WalkNumbers[] = {"Next", "Key", "Value", "Equals"};

template <class Key, class Value, const auto& numbers = Numbers,
          const auto& functions = Functions<MultiHash<Key, Value>>>
using Type =
    ContainerType<MultiHash<Key, Value>, functions, numbers, WalkFunctions<MultiHash<Key, Value>>, WalkNumbers>;

// This one counts by a key of 32 bits.
using LRMultiHash = MultiHash<OrnWord64, OrnObject>;
// A copy of the shared table with one function exchanged. The key is widened with its sign, so -1
// looks for the key with all 64 bits set, not for 4294967295.
constexpr auto LRFunctions = [] {
    auto functions = Functions<LRMultiHash>;
    for (NamedFunction& each : functions) {
        if (std::string_view(each.name) != "CountKey") continue;
        each.function = Native<[](LRMultiHash& hash, int32_t key) { return OrnCount{hash.CountKey(int64_t{key})}; }>;
    }
    return functions;
}();

const Type<OrnWord, OrnWord> aaMultiHash(3, "AAMultiHash", "AAMultiHashIter");
const Type<OrnWord, OrnWord64> alMultiHash(12, "ALMultiHash", "ALMultiHashIter");
const Type<OrnWord, OrnObject, ARNumbers> arMultiHash(19, "ARMultiHash", "ARMultiHashIter");
const Type<OrnWord64, OrnWord> laMultiHash(52, "LAMultiHash", "LAMultiHashIter");
const Type<OrnWord64, OrnWord64> llMultiHash(61, "LLMultiHash", "LLMultiHashIter");
// Numbers is the default, named here only to reach the parameter behind it.
const Type<OrnWord64, OrnObject, Numbers, LRFunctions> lrMultiHash(66, "LRMultiHash", "LRMultiHashIter");

}  // namespace
