#pragma once

// The client's one chained hash table. Its order shows in packed bytes, so it is fixed:
//
//  - A node lies in bucket key % BucketCount(); tables are walked bucket by bucket, and a bucket lists its newest node
//    first.
//  - A table never grows by itself. An owner whose table grows calls GrowIfCrowded after each insert.
//
// Nodes live in a pool of the table's own. They and the buckets are made at the first insert, so an empty table takes
// no more than its own few words.
//
// A packed table names its bucket count, and four bytes from outside can name fifty million. So that memory and time
// follow the entries, neighbouring buckets may share one chain, 2^shift of them, in which nodes stand in the order of
// their buckets. With shift 0, which is every table but such a one, a chain is a bucket.

#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

#include "core/BucketOrder.h"
#include "core/FixedPool.h"
#include "core/HashPrimeTable.h"
#include "core/PackFields.h"
#include "core/PackObj.h"

template <class Key, class Value>
struct HashNode {
    HashNode* next = nullptr;
    Key key{};
    Value value{};
};

inline uint32_t HashOf(uint32_t key) {
    return key;
}
inline uint64_t HashOf(uint64_t key) {
    return key;
}
template <class Unit>
uint32_t HashOf(const BasicPString<Unit>& key) {
    return key.Hash();
}

template <class Key, class Value>
class HashTableIterator;

template <class Key, class Value>
class HashTable {
public:
    using Node = HashNode<Key, Value>;
    using Iterator = HashTableIterator<Key, Value>;

    explicit HashTable(uint32_t requestedSize = 0) { SetBucketCount(HashPrimeTable::Next(requestedSize)); }
    // A copy also has the other's bucket count.
    HashTable(const HashTable& other) {
        SetBucketCount(other.bucketCount);
        Assign(other);
    }
    HashTable& operator=(const HashTable& other) { return Assign(other), *this; }
    ~HashTable() { Clear(); }

    uint32_t Count() const { return entryCount; }
    uint32_t BucketCount() const { return bucketCount; }
    bool IsEmpty() const { return entryCount == 0; }

    Value* Find(const Key& key) const {
        Node* node = FindNode(key);
        return node ? &node->value : nullptr;
    }
    Node* FindNode(const Key& key) const { return FindIn(BucketOf(key), key); }
    bool Contains(const Key& key) const { return FindNode(key) != nullptr; }
    bool Lookup(const Key& key, Value& out) const {
        const Node* node = FindNode(key);
        if (node) out = node->value;
        return node != nullptr;
    }
    // In tables that may hold a key several times: the first node with this key whose value's mask lies wholly in
    // `flags`.
    Node* FindMasked(const Key& key, uint32_t flags) const requires requires(Value value) { value.mask; }
    {
        for (Node* node = FirstIn(BucketOf(key)); node; node = node->next) {
            if (node->key == key && (node->value.mask & ~flags) == 0) return node;
        }
        return nullptr;
    }

    // False when the key is there already.
    bool Insert(const Key& key, Value value) {
        const uint32_t bucket = BucketOf(key);
        if (FindIn(bucket, key)) return false;
        Link(bucket, MakeNode(key, std::move(value)));
        return true;
    }
    // Whatever else has the key; answers the new number of entries.
    uint32_t InsertNamed(const Key& key, Value value) {
        Link(BucketOf(key), MakeNode(key, std::move(value)));
        return entryCount;
    }
    // Replaces the value of a key that is there.
    void Set(const Key& key, Value value) {
        const uint32_t bucket = BucketOf(key);
        if (Node* node = FindIn(bucket, key)) {
            node->value = std::move(value);
        } else {
            Link(bucket, MakeNode(key, std::move(value)));
        }
    }

    bool Erase(const Key& key) {
        Node* const node = Unlink(key);
        if (node) FreeNode(node);
        return node != nullptr;
    }
    bool Take(const Key& key, Value& out) {
        Node* const node = Unlink(key);
        if (!node) return false;
        out = std::move(node->value);
        FreeNode(node);
        return true;
    }

    // The bucket count stays.
    void Clear() {
        while (entryCount)
            FreeNode(PopFirst());
    }
    // Copies of the other's entries in place of these, and those of one bucket in their order. The bucket count stays
    // here, too.
    void Assign(const HashTable& other) {
        if (this == &other) return;
        Clear();
        if (other.IsEmpty()) return;
        Node* stack = nullptr;
        for (const Node& node : other) {
            Node* const copy = MakeNode(node.key, Value(node.value));
            copy->next = std::exchange(stack, copy);
        }
        LinkStack(stack, bucketCount, other.entryCount);
    }

    void Resize(uint32_t newCount) {
        if (newCount != bucketCount) Rebuild(newCount);
    }
    void GrowToNextPrime() {
        const uint32_t index = HashPrimeTable::IndexOf(bucketCount) + 1;
        Resize(HashPrimeTable::Primes[std::min(index, HashPrimeTable::Count - 1)]);
    }
    // The rule of owners whose table grows, after each insert: more than two entries a bucket are too many.
    void GrowIfCrowded() {
        if (bucketCount < entryCount >> 1) GrowToNextPrime();
    }

    // Finds its way more quickly the next time.
    Iterator Begin() {
        firstUsed = FindUsed(firstUsed);
        return begin();
    }
    Iterator EndIterator() const { return Iterator(this, chainCount, nullptr); }
    // Walking changes nothing, so that several threads may read one table.
    Iterator begin() const {
        const uint32_t first = FindUsed(firstUsed);
        return first < chainCount ? Iterator(this, first, chains[first]) : EndIterator();
    }
    Iterator end() const { return EndIterator(); }

protected:
    uint32_t BucketOf(const Key& key) const {
        const auto hash = HashOf(key);
        if constexpr (sizeof(hash) == 4) {
            // The remainder by two multiplications instead of a division: exact for 32-bit numbers.
            const uint64_t fraction = reciprocal * hash;
            return static_cast<uint32_t>(static_cast<DoubleWord>(fraction) * bucketCount >> 64);
        } else {
            return static_cast<uint32_t>(hash % bucketCount);
        }
    }

    Node* MakeNode(const Key& key, Value&& value) { return new (pool.Allocate()) Node{nullptr, key, std::move(value)}; }
    Node* MakeNode() { return new (pool.Allocate()) Node{}; }
    void FreeNode(Node* node) {
        node->~Node();
        pool.Free(node);
    }

    // For many nodes at once, as unpacking has them: makes the buckets of an empty table, and then links each node at
    // the head of its chain, or just behind another of its bucket. SortChains comes last.
    void Reshape(uint32_t newCount, uint32_t expectedEntries) {
        Clear();
        SetBucketCount(newCount);
        if (expectedEntries) MakeChains(expectedEntries);
    }
    void LinkFirst(uint32_t bucket, Node* node) {
        const uint32_t chain = bucket >> shift;
        LinkAt(&chains[chain], node);
        firstUsed = std::min(firstUsed, chain);
    }
    void LinkBehind(Node* previous, Node* node) { LinkAt(&previous->next, node); }
    // Nodes of one bucket keep their order.
    void SortChains() {
        if (shift == 0) return;
        std::vector<Node*> nodes;
        for (uint32_t chain = 0; chain < chainCount; chain++) {
            nodes.clear();
            for (Node* node = chains[chain]; node; node = node->next)
                nodes.push_back(node);
            if (nodes.size() < 2) continue;
            SortByBucket(nodes, [this](const Node* node) { return BucketOf(node->key); });
            Node** link = &chains[chain];
            for (Node* const node : nodes) {
                *link = node;
                link = &node->next;
            }
            *link = nullptr;
        }
    }

    void Link(uint32_t bucket, Node* node) {
        if (!chains) MakeChains(1);
        if (shift && entryCount > 2 * chainCount) Rebuild(bucketCount);
        const uint32_t chain = bucket >> shift;
        Node** link = &chains[chain];
        if (shift) {
            while (*link && BucketOf((*link)->key) < bucket)
                link = &(*link)->next;
        }
        LinkAt(link, node);
        firstUsed = std::min(firstUsed, chain);
    }

private:
    friend Iterator;
    __extension__ using DoubleWord = unsigned __int128;

    // An empty table may have no chains.
    Node* FirstIn(uint32_t bucket) const { return entryCount ? chains[bucket >> shift] : nullptr; }
    // The first chain in use from this one on.
    uint32_t FindUsed(uint32_t chain) const {
        while (chain < chainCount && !chains[chain])
            chain++;
        return chain;
    }

    // Of an empty table, which loses its chains.
    void SetBucketCount(uint32_t newCount) {
        bucketCount = newCount;
        reciprocal = UINT64_MAX / newCount + 1;
        chains.reset();
        chainCount = firstUsed = shift = 0;
    }
    void MakeChains(uint32_t expectedEntries) {
        constexpr uint32_t AlwaysAffordable = 4096;
        while (bucketCount >> shift > AlwaysAffordable && bucketCount >> shift > uint64_t{expectedEntries} * 4)
            shift++;
        chainCount = ((bucketCount - 1) >> shift) + 1;
        chains = std::make_unique<Node*[]>(chainCount);
        firstUsed = chainCount;
    }
    void LinkAt(Node** link, Node* node) {
        node->next = std::exchange(*link, node);
        entryCount++;
    }
    // Fills an empty table with nodes from the top of a stack on, each before those of its bucket that came earlier.
    void LinkStack(Node* stack, uint32_t newCount, uint32_t nodes) {
        Reshape(newCount, nodes);
        while (stack) {
            Node* const node = std::exchange(stack, stack->next);
            LinkFirst(BucketOf(node->key), node);
        }
        SortChains();
    }

    Node* FindIn(uint32_t bucket, const Key& key) const {
        Node* node = FirstIn(bucket);
        while (node && !(node->key == key))
            node = node->next;
        return node;
    }

    Node* Unlink(const Key& key) {
        if (entryCount == 0) return nullptr;
        Node** link = &chains[BucketOf(key) >> shift];
        while (*link && !((*link)->key == key))
            link = &(*link)->next;
        Node* const node = *link;
        if (!node) return nullptr;
        *link = node->next;
        entryCount--;
        return node;
    }

    Node* PopFirst() {
        firstUsed = FindUsed(firstUsed);
        Node* node = chains[firstUsed];
        chains[firstUsed] = std::exchange(node->next, nullptr);
        entryCount--;
        return node;
    }

    // Nodes go over a stack, so that those which stay together keep their order.
    void Rebuild(uint32_t newCount) {
        const uint32_t entries = entryCount;
        Node* stack = nullptr;
        while (entryCount) {
            Node* const node = PopFirst();
            node->next = std::exchange(stack, node);
        }
        LinkStack(stack, newCount, entries);
    }

    FixedPool pool{sizeof(Node), 1024, 8};
    std::unique_ptr<Node*[]> chains;
    uint64_t reciprocal;
    uint32_t chainCount;
    uint32_t firstUsed;  // no chain before it is in use
    uint32_t bucketCount;
    uint32_t entryCount = 0;
    uint32_t shift;
};

template <class Value>
using HashTable64 = HashTable<uint64_t, Value>;

// A place in a table; also what range-for walks with. Inserting meanwhile may or may not show the new node; the node
// that the iterator stands on must stay.
template <class Key, class Value>
class HashTableIterator {
public:
    using Table = HashTable<Key, Value>;
    using Node = HashNode<Key, Value>;

    HashTableIterator(const Table* ofTable, uint32_t atChain, Node* atNode)
        : table(ofTable), chain(atChain), node(atNode) {}

    Node* Get() const { return node; }
    Node& operator*() const { return *node; }
    Node* operator->() const { return node; }
    bool operator==(const HashTableIterator& other) const { return node == other.node; }
    HashTableIterator& operator++() { return Advance(), *this; }

    void Advance() {
        node = node->next;
        while (!node && ++chain < table->chainCount)
            node = table->chains[chain];
    }

private:
    const Table* table;
    uint32_t chain;
    Node* node;
};

// A table that goes to bytes and back with its bucket count and the order of its chains.
//
// The header word holds the number of entries in its low 24 bits and the place of the bucket count among the primes in
// the high 8; then key and value of each entry follow in iteration order.
template <class Key, class Value>
class PackableHashTable : public HashTable<Key, Value>, public PackObj {
public:
    using Base = HashTable<Key, Value>;
    using Node = typename Base::Node;
    using Base::Base;

    bool Serialize(PackCursor& cursor) override {
        constexpr uint32_t MostEntries = 0xFFFFFF;
        if (this->Count() > MostEntries) return false;
        uint32_t header = this->Count() | HashPrimeTable::IndexOf(this->BucketCount()) << 24;
        if (!cursor.IsUnPacking()) {
            PackUInt32(cursor, header);
            for (Node& node : *this) {
                if (!SerializeNode(cursor, node)) return false;
            }
            return true;
        }

        this->Clear();
        if (!PackUInt32(cursor, header)) return false;
        const uint32_t entries = header & MostEntries;
        const uint32_t prime = std::min(header >> 24, HashPrimeTable::Count - 1);
        constexpr uint32_t SmallestEntry = 4;  // a key at the least
        if (int64_t{entries} * SmallestEntry > cursor.Remaining()) return false;
        this->Reshape(HashPrimeTable::Primes[prime], entries);

        const bool isRead = ReadNodes(cursor, entries);
        this->SortChains();
        return isRead;
    }

private:
    // Each bucket was packed as one run of nodes.
    bool ReadNodes(PackCursor& cursor, uint32_t count) {
        Node* previous = nullptr;
        uint32_t previousBucket = 0;
        for (; count > 0; count--) {
            Node* const node = this->MakeNode();
            if (!SerializeNode(cursor, *node)) {
                this->FreeNode(node);
                return false;
            }
            const uint32_t bucket = this->BucketOf(node->key);
            if (previous && bucket == previousBucket) {
                this->LinkBehind(previous, node);
            } else {
                this->LinkFirst(bucket, node);
            }
            previous = node;
            previousBucket = bucket;
        }
        return true;
    }
    static bool SerializeNode(PackCursor& cursor, Node& node) { return PackFields(cursor, node.key, node.value); }
};
