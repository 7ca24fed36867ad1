#pragma once

// When something is to become of which object: one time for each. Whoever looks every frame for what is due looks at
// one time only.

#include <vector>

#include "core/HashTable.h"
#include "core/InstanceID.h"

class UpdateTimeHeap {
public:
    // In place of its earlier time, if it has one.
    void Set(InstanceID id, double time);
    void Remove(InstanceID id);
    void Clear();
    // The earliest that is not later than now; false when there is none. Equal times come in no promised order.
    bool PopDue(double now, InstanceID& id) {
        if (heap.empty() || heap.front().time > now) return false;
        id = heap.front().place->key;
        Remove(id);
        return true;
    }

private:
    using Places = HashTable<InstanceID, uint32_t>;  // in the heap
    struct Item {
        double time;
        Places::Node* place;
    };

    void Put(uint32_t at, const Item& item) {
        heap[at] = item;
        item.place->value = at;
    }
    // Moves an item from a hole to where it belongs.
    void Settle(uint32_t hole, const Item& item);

    Places places{32};
    std::vector<Item> heap;  // the earliest first
};
