#pragma once

// A hash table whose nodes carry their own links and key. The nodes belong to the table's owner.
//
// Bucket counts are primes of one list. Up to 23 buckets lie in the table itself. Besides, every node is on a list in
// the order in which its owner put it there; walks follow that.

#include <cstdint>
#include <utility>

#include "online/Memory.h"
#include "online/PSString.h"
#include "platform/HashPrimeTable.h"

namespace online {

struct HashOfKey {
    uint32_t operator()(uint32_t key) const { return key; }
    uint32_t operator()(const PSString& key) const { return static_cast<uint32_t>(HashOf(key)); }
};

// The base of a table's nodes: struct Request : OEHashNode<Request, uint32_t> { ... };
template <class Node, class Key>
struct OEHashNode {
    explicit OEHashNode(Key key) : key(std::move(key)) {}

    const Key key;
    Node* nextInBucket = nullptr;
    Node* next = nullptr;
    Node* previous = nullptr;
};

template <class Node, class Key, class Hash = HashOfKey>
class OEHashTable {
public:
    explicit OEHashTable(uint32_t wantedBuckets = 0) { Rehash(platform::HashPrimeTable::Next(wantedBuckets)); }
    OEHashTable(const OEHashTable&) = delete;
    OEHashTable& operator=(const OEHashTable&) = delete;
    ~OEHashTable() { FreeBuckets(); }

    Node* Find(const Key& key) const {
        Node* node = *BucketOf(key);
        while (node && !(node->key == key))
            node = node->nextInBucket;
        return node;
    }

    // False when the key is there already. The node stands before `before` in the order, or last.
    [[nodiscard]] bool Insert(Node* node, Node* before = nullptr) {
        if (Find(node->key)) return false;
        if (bucketCount < count / 2) Rehash(platform::HashPrimeTable::Next(bucketCount + 1));
        PushIntoBucket(node);
        node->next = before;
        node->previous = before ? before->previous : last;
        (node->previous ? node->previous->next : first) = node;
        (before ? before->previous : last) = node;
        count++;
        return true;
    }

    // Answers the node, which is the caller's again; null when there is none.
    Node* Remove(const Key& key) {
        Node** link = BucketOf(key);
        while (*link && !((*link)->key == key))
            link = &(*link)->nextInBucket;
        Node* node = *link;
        if (!node) return nullptr;
        *link = node->nextInBucket;
        (node->previous ? node->previous->next : first) = node->next;
        (node->next ? node->next->previous : last) = node->previous;
        count--;
        return node;
    }

    // Takes every node out and hands it to `destroy`.
    template <class Destroy>
    void Clear(Destroy destroy) {
        while (first)
            destroy(Remove(first->key));
    }

    Node* First() const { return first; }
    Node* Last() const { return last; }
    uint32_t Count() const { return count; }
    uint32_t BucketCount() const { return bucketCount; }

private:
    static constexpr uint32_t InnerBuckets = 23;

    Node** BucketOf(const Key& key) const { return &buckets[Hash()(key) % bucketCount]; }
    void PushIntoBucket(Node* node) {
        Node** bucket = BucketOf(node->key);
        node->nextInBucket = std::exchange(*bucket, node);
    }
    // Without memory the table stays as it is: slower, but whole.
    void Rehash(uint32_t newCount) {
        if (newCount == bucketCount) return;
        Node** newBuckets = innerBuckets;
        if (newCount > InnerBuckets) newBuckets = static_cast<Node**>(OrvelleAllocArray(newCount * sizeof(Node*)));
        if (!newBuckets) return;
        FreeBuckets();
        buckets = newBuckets;
        bucketCount = newCount;
        std::fill_n(buckets, bucketCount, nullptr);
        for (Node* node = first; node; node = node->next)
            PushIntoBucket(node);
    }
    void FreeBuckets() {
        if (buckets != innerBuckets) OrvelleFreeArray(buckets);
    }

    Node* innerBuckets[InnerBuckets]{};
    Node** buckets = innerBuckets;
    uint32_t bucketCount = platform::HashPrimeTable::Primes[0];
    uint32_t count = 0;
    Node* first = nullptr;
    Node* last = nullptr;
};

}  // namespace online
