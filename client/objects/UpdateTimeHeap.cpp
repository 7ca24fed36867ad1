/*
 * Keeps one time for each id in a binary heap, while a hash table knows at which index each id's
 * item lies. Changes go through Settle, whose Put writes item and index together, so both agree
 * after each move.
 */
#include "client/objects/UpdateTimeHeap.h"

void UpdateTimeHeap::Set(InstanceID id, double time) {
    Places::Node* place = places.FindNode(id);
    if (!place) {
        const auto last = static_cast<uint32_t>(heap.size());
        places.InsertNamed(id, last);
        places.GrowIfCrowded();
        place = places.FindNode(id);
        heap.push_back({});
    }
    Settle(place->value, {time, place});
}

void UpdateTimeHeap::Remove(InstanceID id) {
    uint32_t hole = 0;
    if (!places.Take(id, hole)) return;
    const Item last = heap.back();
    heap.pop_back();
    // If the last item itself was taken, the pop has already closed the hole.
    if (hole < heap.size()) Settle(hole, last);
}

void UpdateTimeHeap::Clear() {
    places.Clear();
    heap.clear();
}

// Only one loop ever moves anything: an item that rose is earlier than all below it.
void UpdateTimeHeap::Settle(uint32_t hole, const Item& item) {
    for (uint32_t parent; hole > 0 && item.time < heap[parent = (hole - 1) / 2].time; hole = parent)
        Put(hole, heap[parent]);
    const auto count = static_cast<uint32_t>(heap.size());
    for (uint32_t child; (child = 2 * hole + 1) < count; hole = child) {
        if (child + 1 < count && heap[child + 1].time < heap[child].time) child++;
        if (!(heap[child].time < item.time)) break;
        Put(hole, heap[child]);
    }
    Put(hole, item);
}
