#pragma once

// The entries of a container that links them itself, by index. An entry never moves, and what takes the place of one
// that was removed has another serial number: so whoever remembers both knows whether the entry is still there.

#include <cstdint>
#include <vector>

template <class Payload>
class EntryStore {
public:
    static constexpr uint32_t None = UINT32_MAX;

    struct Entry : Payload {
        uint32_t next = None;
        uint32_t serial = 0;  // 0: removed
    };
    struct Place {
        uint32_t index = None;
        uint32_t serial = 0;
    };

    uint32_t Count() const { return count; }
    Entry& operator[](uint32_t index) { return entries[index]; }
    const Entry& operator[](uint32_t index) const { return entries[index]; }

    uint32_t Add(const Payload& payload) {
        uint32_t index = firstFree;
        if (index == None) {
            index = size++;
            entries.emplace_back();
        } else {
            firstFree = entries[index].next;
        }
        if (++lastSerial == 0) lastSerial = 1;
        entries[index] = {payload, None, lastSerial};
        count++;
        return index;
    }
    void Remove(uint32_t index) {
        entries[index].serial = 0;
        entries[index].next = std::exchange(firstFree, index);
        count--;
    }
    void Clear() {
        entries.clear();
        firstFree = None;
        size = count = 0;
    }

    // Of an entry that is there, or of none.
    Place PlaceOf(uint32_t index) const { return index < size ? Place{index, entries[index].serial} : Place(); }
    // Null when the entry is gone.
    Entry* At(const Place& place) {
        if (place.index >= size) return nullptr;
        Entry& entry = entries[place.index];
        return entry.serial == place.serial ? &entry : nullptr;
    }

private:
    std::vector<Entry> entries;
    uint32_t size = 0;  // of them, for iterators ask at every step
    uint32_t firstFree = None;
    uint32_t lastSerial = 0;
    uint32_t count = 0;
};
