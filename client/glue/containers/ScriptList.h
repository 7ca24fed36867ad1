/*
 * Keeps values in order for scripts as a doubly linked list whose entries live in an EntryStore
 * and point at each other by index, with None past either end. Append, copying and unpacking add
 * through InsertBefore, and single removals go through Remove, so the links and the two ends are
 * mended in those two places. A walk can hold a Place, which At turns back into an entry or null.
 * AList, LList and RList differ only in the value; the members that touch handles work for
 * OrnObject alone.
 */
#pragma once

// Lists of scripts.

#include "client/glue/containers/ContainerNatives.h"
#include "client/glue/containers/EntryStore.h"

template <class ValueType>
class ScriptList : public LocallyCounted<ScriptList<ValueType>> {
    struct Payload {
        ValueType value;
        uint32_t previous;
    };
    using Store = EntryStore<Payload>;

public:
    using Value = ValueType;
    using Entry = typename Store::Entry;
    using Place = typename Store::Place;
    static constexpr uint32_t None = Store::None;

    explicit ScriptList(OrnObjectTable& objectTable) : objects(objectTable) {}
    // The counted base is built afresh instead of copied from the other list. The values are then
    // added one by one, so the copy has its own links and may hold a value under another index.
    ScriptList(const ScriptList& other) : LocallyCounted<ScriptList>(), objects(other.objects) { Assign(other); }
    ScriptList& operator=(const ScriptList&) = delete;
    ~ScriptList() = default;

    void Assign(const ScriptList& other) {
        // Without this, Clear would empty the very list that is about to be read.
        if (this == &other) return;
        Clear();
        for (uint32_t at = other.first; at != None; at = other.entries[at].next)
            InsertBefore(None, other.entries[at].value);
    }

    OrnObjectTable& Objects() const { return objects; }
    uint32_t Count() const { return entries.Count(); }
    uint32_t First() const { return first; }
    uint32_t Last() const { return last; }
    uint32_t After(uint32_t index) const { return entries[index].next; }
    const Value& operator[](uint32_t index) const { return entries[index].value; }
    Place PlaceOf(uint32_t index) const { return entries.PlaceOf(index); }

    // At the end when there is none.
    void InsertBefore(uint32_t next, Value value) {
        // Read before the relinking changes it. Inserting before B in A, B finds A here, then A's
        // next and B's previous become the new entry. In an empty list both neighbours are None,
        // so first and last both become the new index.
        const uint32_t previous = next == None ? last : entries[next].previous;
        objects.CountGrowth(sizeof(Entry));
        const uint32_t index = entries.Add({value, previous});
        entries[index].next = next;
        (previous == None ? first : entries[previous].next) = index;
        (next == None ? last : entries[next].previous) = index;
    }
    void Append(Value value) { InsertBefore(None, value); }
    bool Remove(uint32_t index) {
        if (index == None) return false;
        // Only None is refused, so the index must otherwise name an entry that is still in. The
        // neighbours are joined before the store lets the entry go, since this reference reads its
        // links from there. Removing a sole entry leaves first and last None.
        const Entry& entry = entries[index];
        (entry.previous == None ? first : entries[entry.previous].next) = entry.next;
        (entry.next == None ? last : entries[entry.next].previous) = entry.previous;
        entries.Remove(index);
        return true;
    }
    void Clear() {
        entries.Clear();
        first = last = None;
    }

    // The first entry that `test` says yes to, or none.
    template <class Test>
    uint32_t FindIf(Test&& test) const {
        uint32_t at = first;
        while (at != None && !test(entries[at].value))
            at = entries[at].next;
        return at;
    }
    uint32_t Find(const Value& value) const {
        return FindIf([&](const Value& each) { return each == value; });
    }
    uint32_t FindLast(const Value& value) const {
        uint32_t at = last;
        while (at != None && !(entries[at].value == value))
            at = entries[at].previous;
        return at;
    }
    // None for an index that is not below the count.
    uint32_t AtIndex(uint32_t index) const {
        // With three entries, 2 takes two steps to the last one, and 3 gives None at once.
        uint32_t at = index < Count() ? first : None;
        for (; index > 0 && at != None; index--)
            at = entries[at].next;
        return at;
    }
    // An index that is not in the list, None included, gives the count, as the walk passes each
    // entry and runs off the end.
    uint32_t IndexOf(uint32_t wanted) const {
        uint32_t index = 0;
        for (uint32_t at = first; at != wanted && at != None; at = entries[at].next)
            index++;
        return index;
    }

    // The objects of a class among its own. Others are left out.
    template <class T, class Visit>
    void ForEachObject(Visit&& visit) const requires std::is_same_v<Value, OrnObject> {
        for (uint32_t at = first; at != None; at = After(at)) {
            const OrnObjectRecord* const record = objects.EntryObject(entries[at].value.handle);
            if (const T* const object = record ? NativeClass<T>::From(*record) : nullptr) visit(*object);
        }
    }

    Entry* At(const Place& place) { return entries.At(place); }
    void Next(Place& place) {
        if (const Entry* const entry = At(place)) place = PlaceOf(entry->next);
    }
    void Previous(Place& place) {
        if (const Entry* const entry = At(place)) place = PlaceOf(entry->previous);
    }
    // Moves the place on before removing, while the entry still has its next link.
    void Erase(Place& place) {
        const uint32_t index = place.index;
        Next(place);
        Remove(index);
    }
    uint32_t PositionOf(const Place& place) { return IndexOf(At(place) ? place.index : None); }
    Place AtPosition(uint32_t position) const { return PlaceOf(position); }

    static Value ValueOf(const Entry& entry) { return entry.value; }

    void EnumerateHandles(HandleList& handles) const requires std::is_same_v<Value, OrnObject> {
        for (uint32_t at = first; at != None; at = After(at))
            handles.Add(entries[at].value.handle);
    }
    void RemapHandles(const HandleMap& map, OrnObjectTable&) {
        for (uint32_t at = first; at != None; at = After(at))
            entries[at].value.handle = NewHandle(map, entries[at].value.handle);
    }
    bool Serialize(PackCursor& cursor) {
        uint32_t count = Count();
        // A count that fails leaves the list as it was; a value that fails later leaves it with
        // those read before it.
        if (!PackCount(cursor, count, sizeof(Value))) return false;
        if (!cursor.IsUnPacking()) {
            for (uint32_t at = first; at != None; at = After(at))
                PackField(cursor, entries[at].value);
            return true;
        }
        Clear();
        for (; count > 0; count--) {
            Value value;
            if (!PackField(cursor, value)) return false;
            InsertBefore(None, value);
        }
        return true;
    }

private:
    OrnObjectTable& objects;
    Store entries;
    // Both are None when the list is empty, otherwise neither is.
    uint32_t first = None;
    uint32_t last = None;
};

using AList = ScriptList<OrnWord>;
using LList = ScriptList<OrnWord64>;
using RList = ScriptList<OrnObject>;
