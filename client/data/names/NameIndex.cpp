/*
 * A hash table with open addressing, whose slots are searched one after another. Insert grows it
 * early enough that Place always meets a free slot and ends.
 */
#include "client/data/names/NameIndex.h"

#include <algorithm>
#include <functional>

uint32_t NameIndex::HashOf(std::string_view name) {
    return static_cast<uint32_t>(std::hash<std::string_view>()(name));
}

size_t NameIndex::Place(std::string_view name, uint32_t hash) const {
    const size_t mask = slots.size() - 1;
    // With 64 slots, hash 130 begins at slot 2 and goes on to 3; after 63 comes 0.
    size_t place = hash & mask;
    while (slots[place].id && (slots[place].hash != hash || slots[place].name.AsView() != name))
        place = (place + 1) & mask;
    return place;
}

const DataID* NameIndex::Find(std::string_view name) const {
    if (slots.empty()) return nullptr;
    const Slot& slot = slots[Place(name, HashOf(name))];
    return slot.id ? &slot.id : nullptr;
}

bool NameIndex::Insert(const PString& name, DataID id) {
    // Also true for an empty index. With 64 slots, the 53rd name makes it grow.
    if (count * 5 >= slots.size() * 4) Grow();
    const uint32_t hash = HashOf(name.AsView());
    Slot& slot = slots[Place(name.AsView(), hash)];
    if (slot.id) return false;
    slot = {name, hash, id};
    count++;
    return true;
}

void NameIndex::Grow() {
    constexpr size_t Smallest = 64;
    std::vector<Slot> old(std::max(slots.size() * 2, Smallest));
    old.swap(slots);
    for (Slot& slot : old) {
        // The kept hash saves computing it again.
        if (slot.id) slots[Place(slot.name.AsView(), slot.hash)] = std::move(slot);
    }
}
