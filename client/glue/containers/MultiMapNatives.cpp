// Multimaps: entries in the order of their keys, as unsigned numbers, and those of one key in the order in which they
// came.

#include <map>

#include "client/glue/containers/ContainerNatives.h"

namespace {

template <class KeyType, class ValueType>
class MultiMap : public LocallyCounted<MultiMap<KeyType, ValueType>> {
    // A key and the number of the insertion: no two entries are alike, and an iterator knows its own again.
    using Rank = std::pair<KeyType, uint64_t>;
    using Map = std::map<Rank, ValueType>;
    using Cursor = typename Map::iterator;

public:
    using Key = KeyType;
    using Value = ValueType;
    using Entry = typename Map::value_type;

    explicit MultiMap(OrnObjectTable& objectTable) : objects(objectTable) {}
    // The count of insertions comes along, so new entries in the copy rank behind the copied ones
    // of the same key. The order does not, because its cursors point into the other map.
    MultiMap(const MultiMap& other)
        : LocallyCounted<MultiMap>(), objects(other.objects), entries(other.entries), insertions(other.insertions) {}
    MultiMap& operator=(const MultiMap&) = delete;
    ~MultiMap() = default;

    bool IsEmpty() const { return entries.empty(); }
    void Insert(Key key, Value value) {
        // A kept order would lack the new entry. The change count stays, since inserting into a
        // std::map leaves cursors to other entries valid.
        Forget();
        objects.CountGrowth(2 * sizeof(Entry));
        // Counted up before use, so the first entry gets 1 and 0 is free to mean the end.
        entries.emplace(Rank(key, ++insertions), value);
    }
    // The count of insertions is not reset. A place from before can therefore not match an entry
    // that comes later, even one with the same key.
    void Clear() {
        Change();
        entries.clear();
    }
    void RemoveKey(Key key) {
        Change();
        entries.erase(LowerBound(key), UpperBound(key));
    }
    uint32_t CountKey(Key key) { return static_cast<uint32_t>(std::distance(LowerBound(key), UpperBound(key))); }

    // The cursor may be used only while change equals the container's. After that the rank is what
    // finds the entry again.
    struct Place {
        Cursor cursor{};
        Rank rank;  // 0 insertions: the end
        uint64_t change = 0;
    };
    Place First() { return PlaceOf(entries.begin()); }
    Place End() { return PlaceOf(entries.end()); }
    Place AtLowerBound(Key key) { return PlaceOf(LowerBound(key)); }
    Place AtUpperBound(Key key) { return PlaceOf(UpperBound(key)); }
    Place Find(Key key) {
        // The lower bound of a missing key is the next greater one: with keys 2 and 5, looking for
        // 3 lands on 5. Hence the comparison.
        const Cursor found = LowerBound(key);
        return found != entries.end() && found->first.first == key ? PlaceOf(found) : End();
    }

    // Must come before any use of a place's cursor. After a removal the cursor may point to an
    // entry that is gone, so it is looked up anew by rank and null is returned if the entry was
    // removed. The result is kept in the place, and the search is not repeated until the next
    // change.
    Entry* At(Place& place) {
        if (place.rank.second == 0) return nullptr;
        if (place.change != change) {
            place.cursor = entries.find(place.rank);
            place.change = change;
        }
        return place.cursor == entries.end() ? nullptr : &*place.cursor;
    }
    void Next(Place& place) {
        if (At(place)) place = PlaceOf(std::next(place.cursor));
    }
    // From the end to the last entry.
    void Previous(Place& place) {
        const bool isAtEnd = place.rank.second == 0;
        // An erased entry has no neighbour to start from, so it counts as the beginning, and there
        // the place stays as it is. The same holds for the first entry and for an empty map, whose
        // end is its beginning.
        const Cursor from = isAtEnd ? entries.end() : At(place) ? place.cursor : entries.begin();
        if (from != entries.begin()) place = PlaceOf(std::prev(from));
    }
    // Needs a cursor that At has just renewed, as the Get in EraseAt does. The place keeps its old
    // change count, so the next At searches for the rank, finds nothing and gives null.
    void Erase(Place& place) {
        Change();
        entries.erase(place.cursor);
    }
    uint32_t PositionOf(Place& place) {
        // The end has the number of entries as its position, which AtPosition turns back into the
        // end.
        return static_cast<uint32_t>(std::distance(entries.begin(), At(place) ? place.cursor : entries.end()));
    }
    Place AtPosition(uint32_t position) {
        // The cursors are collected once, so that several iterators do not each walk from the
        // beginning. Insertions and removals drop them.
        if (order.empty()) {
            for (Cursor at = entries.begin(); at != entries.end(); ++at)
                order.push_back(at);
        }
        return PlaceOf(position < order.size() ? order[position] : entries.end());
    }

    static Key KeyOf(const Entry& entry) { return entry.first.first; }
    static Value ValueOf(const Entry& entry) { return entry.second; }

    // The insertion numbers are not packed. Entries go out in their order and get rising numbers
    // when read, so those of one key keep their sequence. A failed read leaves what was inserted
    // until then.
    bool Serialize(PackCursor& cursor) {
        auto count = static_cast<uint32_t>(entries.size());
        if (!PackCount(cursor, count, sizeof(Key) + sizeof(Value))) return false;
        if (!cursor.IsUnPacking()) {
            for (auto& [rank, value] : entries) {
                Key key = rank.first;
                PackFields(cursor, key, value);
            }
            return true;
        }
        Clear();
        for (; count > 0; count--) {
            Key key;
            Value value;
            if (!PackFields(cursor, key, value)) return false;
            Insert(key, value);
        }
        return true;
    }

private:
    // Real numbers start at 1, so (5, 0) lies before all entries with key 5 and (5, UINT64_MAX)
    // behind them. Between the two bounds is just that key, or nothing if it is missing.
    Cursor LowerBound(Key key) { return entries.lower_bound(Rank(key, 0)); }
    Cursor UpperBound(Key key) { return entries.upper_bound(Rank(key, UINT64_MAX)); }
    // The end cannot be read for a rank, so it gets an empty one with 0 insertions.
    Place PlaceOf(Cursor cursor) { return {cursor, cursor == entries.end() ? Rank() : cursor->first, change}; }
    // An insertion leaves all other entries where they are.
    void Forget() {
        if (!order.empty()) order = {};
    }
    void Change() {
        Forget();
        change++;
    }

    OrnObjectTable& objects;
    Map entries;
    uint64_t insertions = 0;
    uint64_t change = 0;
    std::vector<Cursor> order;  // of a container that was just unpacked, for its iterators
};

template <class Map>
constexpr auto Functions = [] {
    using Key = typename Map::Key;
    using Iterator = ContainerIterator<Map>;
    return std::array{
        NamedFunction{"Insert", Native<[](Map& map, Key key, typename Map::Value value) { map.Insert(key, value); }>},
        NamedFunction{"Clear", Native<[](Map& map) { map.Clear(); }>},
        NamedFunction{"IsEmpty", Native<[](Map& map) { return map.IsEmpty(); }>},
        NamedFunction{"CountKey", Native<[](Map& map, Key key) { return OrnCount{map.CountKey(key)}; }>},
        NamedFunction{"EraseAt", Native<[](Map& map, Iterator& iterator) {
                          // Get also renews the cursor that Erase then uses, so it cannot be left
                          // out or moved behind.
                          if (iterator.IsOf(map) && iterator.Get()) map.Erase(iterator.At());
                      }>},
        NamedFunction{"RemoveKey", Native<[](Map& map, Key key) { map.RemoveKey(key); }>},
        NamedFunction{"Find", Native<[](OrnHeld<Map> map, Key key) { return Iterator(map, map->Find(key)); }>},
        NamedFunction{"FindEnd",
                      Native<[](OrnHeld<Map> map, Key key) { return Iterator(map, map->AtUpperBound(key)); }>},
        NamedFunction{"Begin", Native<[](OrnHeld<Map> map) { return Iterator(map, map->First()); }>},
        NamedFunction{"End", Native<[](OrnHeld<Map> map) { return Iterator(map, map->End()); }>},
        NamedFunction{"LowerBound",
                      Native<[](OrnHeld<Map> map, Key key) { return Iterator(map, map->AtLowerBound(key)); }>},
        NamedFunction{"UpperBound",
                      Native<[](OrnHeld<Map> map, Key key) { return Iterator(map, map->AtUpperBound(key)); }>},
    };
}();

template <class Map>
constexpr auto WalkFunctions = [] {
    using Each = IteratorFunctions<Map>;
    using Iterator = ContainerIterator<Map>;
    return std::array{
        NamedFunction{"Prev", Native<[](Iterator& iterator) {
                          if (iterator.Of()) iterator.Of()->Previous(iterator.At());
                      }>},
        // The ends of two multimaps differ.
        NamedFunction{"Equals", Native<[](Iterator& a, Iterator& b) { return a.Of() == b.Of() && a.Equals(b); }>},
        Each::Next,
        Each::Key,
        Each::Value,
    };
}();

constexpr const char* Numbers[] = {"Insert", "Clear",   "IsEmpty", "CountKey", "EraseAt",    "RemoveKey",
                                   "Find",   "FindEnd", "Begin",   "End",      "LowerBound", "UpperBound"};
constexpr const char* WalkNumbers[] = {"Prev", "Next", "Key", "Value", "Equals"};

template <class Key, class Value>
using Type = ContainerType<MultiMap<Key, Value>, Functions<MultiMap<Key, Value>>, Numbers,
                           WalkFunctions<MultiMap<Key, Value>>, WalkNumbers>;

const Type<OrnWord, OrnWord> aaMultiMap(6851, "AAMultiMap", "AAMultiMapIter");
const Type<OrnWord, OrnWord64> alMultiMap(6853, "ALMultiMap", "ALMultiMapIter");
const Type<OrnWord64, OrnWord> laMultiMap(6858, "LAMultiMap", "LAMultiMapIter");
const Type<OrnWord64, OrnWord64> llMultiMap(6860, "LLMultiMap", "LLMultiMapIter");

}  // namespace
