// Hashes and hash sets, with what scripts can do with them.

#include "client/glue/containers/ScriptHash.h"

namespace {

// Sets of all kinds of key and value have the same functions; the numbers differ.
template <class Hash>
struct Shared {
    using Key = typename Hash::KeyArgument;
    using Iterator = ContainerIterator<Hash>;

    static constexpr NamedFunction Remove{"Remove", Native<[](Hash& hash, Key key) { return hash.Remove(key); }>};
    // Find answers with a pointer to the value, so a stored zero still counts as present.
    static constexpr NamedFunction Contains{"Contains",
                                            Native<[](Hash& hash, Key key) { return hash.Find(key) != nullptr; }>};
    static constexpr NamedFunction Count{"Count", Native<[](Hash& hash) { return OrnCount{hash.Count()}; }>};
    static constexpr NamedFunction BucketCount{"BucketCount",
                                               Native<[](Hash& hash) { return OrnCount{hash.BucketCount()}; }>};
    static constexpr NamedFunction IsEmpty{"IsEmpty", Native<[](Hash& hash) { return hash.Count() == 0; }>};
    // It takes OrnHeld and not Hash& because the iterator needs the handle as well as the object:
    // the handle keeps the container alive and is what gets packed.
    static constexpr NamedFunction Begin{"Begin",
                                         Native<[](OrnHeld<Hash> hash) { return Iterator(hash, hash->First()); }>};
    // An empty place designates nothing. Equals compares the entries that two iterators find, so
    // End equals an iterator that ran past the last entry, and also one whose entry was removed
    // meanwhile: both find null.
    static constexpr NamedFunction End{"End", Native<[](OrnHeld<Hash> hash) { return Iterator(hash, {}); }>};
    static constexpr NamedFunction Clear{"Clear", Native<[](Hash& hash) { hash.Clear(); }>};
    static constexpr NamedFunction IsUnderloaded{"IsUnderloaded",
                                                 Native<[](Hash& hash) { return hash.IsUnderloaded(); }>};
    static constexpr NamedFunction IsOverloaded{"IsOverloaded", Native<[](Hash& hash) { return hash.IsOverloaded(); }>};
    static constexpr NamedFunction Rebalance{"Rebalance", Native<[](Hash& hash) { return hash.Rebalance(); }>};
};

// The order in this array has no meaning, since NumberedMethods looks functions up by name and the
// lists further down give the numbers. A new function needs an entry here and its name in a list.
// A listed name without an entry here stops the build, because the lookup runs at compile time; an
// entry that no list names is silently left out.
template <class Hash, class Value>
constexpr auto HashFunctions = [] {
    using Key = typename Hash::KeyArgument;
    using Each = Shared<Hash>;
    return std::array{
        NamedFunction{"Insert", Native<[](Hash& hash, Key key, Value value) { return hash.Insert(key, value); }>},
        NamedFunction{"Set", Native<[](Hash& hash, Key key, Value value) {
                          // The script gets true in either case, so the answer does not tell
                          // whether the key was there before.
                          hash.Set(key, value);
                          return true;
                      }>},
        NamedFunction{"Get", Native<[](Hash& hash, Key key, OrnVariable<Value> out) {
                          const Value* const found = hash.Find(key);
                          // For a missing key the variable is claimed but not set; the false
                          // returned below tells this apart from a stored value.
                          found ? out.Set(*found) : out.Claim();
                          return found != nullptr;
                      }>},
        NamedFunction{"Take", Native<[](Hash& hash, Key key, OrnVariable<Value> out) {
                          const Value* const found = hash.Find(key);
                          // The value goes out before the entry is removed, because found points
                          // at what the hash holds and must not be read after Remove.
                          found ? out.Set(*found) : out.Claim();
                          return found && hash.Remove(key);
                      }>},
        NamedFunction{"Grow", Native<[](Hash& hash) { return hash.Grow(); }>},
        NamedFunction{"Shrink", Native<[](Hash& hash) { return hash.Shrink(); }>},
        NamedFunction{"Resize", Native<[](Hash& hash, OrnCount wanted) { return hash.Resize(wanted); }>},
        Each::Remove,
        Each::Contains,
        Each::Count,
        Each::BucketCount,
        Each::IsEmpty,
        Each::Begin,
        Each::End,
        Each::Clear,
        Each::IsUnderloaded,
        Each::IsOverloaded,
        Each::Rebalance,
    };
}();

// Grow, Shrink and Resize drop the result here, while HashFunctions passes it on: a script gets
// nothing back from them on a set. Insert hands over an empty value because a set is a ScriptHash
// too.
template <class Set>
constexpr auto SetFunctions = [] {
    using Key = typename Set::KeyArgument;
    using Each = Shared<Set>;
    return std::array{
        NamedFunction{"Insert", Native<[](Set& set, Key key) { return set.Insert(key, {}); }>},
        NamedFunction{"Grow", Native<[](Set& set) { set.Grow(); }>},
        NamedFunction{"Shrink", Native<[](Set& set) { set.Shrink(); }>},
        NamedFunction{"Resize", Native<[](Set& set, OrnCount wanted) { set.Resize(wanted); }>},
        Each::Remove,
        Each::Contains,
        Each::Count,
        Each::BucketCount,
        Each::IsEmpty,
        Each::Begin,
        Each::End,
        Each::Clear,
        Each::IsUnderloaded,
        Each::IsOverloaded,
        Each::Rebalance,
    };
}();

template <class Hash>
constexpr auto WalkFunctions = [] {
    using Each = IteratorFunctions<Hash>;
    // Erase leaves the iterator on the entry that followed. With A, B and C, erasing A leads to B,
    // and a Next after it would skip to C.
    return std::array{Each::Next, Each::Key, Each::Value, Each::Equals, Each::IsValid, Each::Erase};
}();
template <class Set>
constexpr auto SetWalkFunctions = [] {
    using Each = IteratorFunctions<Set>;
    return std::array{Each::Next, Each::Key, Each::Equals, Each::IsValid, Each::Erase};
}();

// The numbers are those of compiled libraries.
constexpr const char* HashNumbers[] = {"Insert", "Set",         "Remove",        "Get",          "Take",   "Contains",
                                       "Count",  "BucketCount", "IsEmpty",       "Begin",        "End",    "Clear",
                                       "Grow",   "Shrink",      "IsUnderloaded", "IsOverloaded", "Resize", "Rebalance"};
// Contains is 18 here instead of 6, so the numbers from Count to Rebalance are one lower than in
// HashNumbers: Count is 6, not 7.
constexpr const char* NAHashNumbers[] = {
    "Insert", "Set",   "Remove", "Get",    "Take",          "Count",        "BucketCount", "IsEmpty",   "Begin",
    "End",    "Clear", "Grow",   "Shrink", "IsUnderloaded", "IsOverloaded", "Resize",      "Rebalance", "Contains"};
// Without Set, Get and Take the numbers close up: Remove is 2, Contains 3 and Rebalance 15.
constexpr const char* SetNumbers[] = {"Insert",  "Remove",        "Contains",     "Count",  "BucketCount",
                                      "IsEmpty", "Begin",         "End",          "Clear",  "Grow",
                                      "Shrink",  "IsUnderloaded", "IsOverloaded", "Resize", "Rebalance"};
// Number 5 is IsValid here but Erase in WalkNumbers, so a type given the wrong list would erase
// where a script only asks.
constexpr const char* FirstWalkNumbers[] = {"Next", "Key", "Value", "Equals", "IsValid", "Erase"};
constexpr const char* WalkNumbers[] = {"Next", "Key", "Value", "Equals", "Erase", "IsValid"};
// Erase is missing, so scripts cannot remove entries through these iterators, although
// WalkFunctions offers it.
constexpr const char* ObjectWalkNumbers[] = {"Next", "Key", "Value", "Equals", "IsValid"};
constexpr const char* SetWalkNumbers[] = {"Next", "Key", "Equals", "Erase", "IsValid"};

// The lists are template arguments by reference, which works because arrays at namespace scope
// have static storage.
template <class Key, class Value, const auto& names = HashNumbers, const auto& walkNames = WalkNumbers>
using Hash = ContainerType<ScriptHash<Key, Value>, HashFunctions<ScriptHash<Key, Value>, Value>, names,
                           WalkFunctions<ScriptHash<Key, Value>>, walkNames>;
template <class Key>
using Set = ContainerType<ScriptHash<Key, NoValue>, SetFunctions<ScriptHash<Key, NoValue>>, SetNumbers,
                          SetWalkFunctions<ScriptHash<Key, NoValue>>, SetWalkNumbers>;

// Each object takes two type numbers, its own and the next one for the iterator: here 1 and 2.
const Hash<OrnWord, OrnWord, HashNumbers, FirstWalkNumbers> aaHash(1, "AAHash", "AAHashIter");
const Hash<OrnWord, OrnWord64, HashNumbers, FirstWalkNumbers> alHash(8, "ALHash", "ALHashIter");
const Hash<OrnWord, OrnObject> arHash(17, "ARHash", "ARHashIter");
const Hash<OrnWord64, OrnWord> laHash(50, "LAHash", "LAHashIter");
const Hash<OrnWord64, OrnWord64> llHash(57, "LLHash", "LLHashIter");
const Hash<OrnWord64, OrnObject> lrHash(64, "LRHash", "LRHashIter");
// This pair fills 75 and 76, directly before NRHash at 77.
const Hash<ObjectKey, OrnWord, NAHashNumbers, ObjectWalkNumbers> naHash(75, "NAHash", "NAHashIter");
const Hash<ObjectKey, OrnObject, HashNumbers, ObjectWalkNumbers> nrHash(77, "NRHash", "NRHashIter");
const Set<OrnWord> aHashSet(6, "AHashSet", "AHashSetIter");
const Set<OrnWord64> laHashSet(6856, "LAHashSet", "LAHashSetIter");

}  // namespace
