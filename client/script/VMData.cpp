/*
 * Maps numbers to script objects and holds a pin for each entry that is not null. Set and Drop
 * keep pins and entries in step; removing, clearing, copying and loading all go through them.
 */
#include "client/script/VMData.h"

#include "client/script/OrnObjectTable.h"

void VMData::Set(uint32_t key, OrnHandle object) {
    // Pinned before the old object is dropped: if both are the same, it is not left without this
    // pin in between.
    if (object != NullHandle) objects.Pin(object);
    if (const OrnHandle* const old = handles.Find(key)) Drop(*old);
    handles.Set(key, object);
    handles.GrowIfCrowded();
}

bool VMData::Remove(uint32_t key) {
    OrnHandle object;
    if (!handles.Take(key, object)) return false;
    Drop(object);
    return true;
}

void VMData::Clear() {
    for (const auto& node : handles)
        Drop(node.value);
    handles.Clear();
}

void VMData::Copy(const VMData& other) {
    if (this == &other) return;
    Clear();
    for (const auto& node : other.handles)
        Set(node.key, node.value);
}

void VMData::Drop(OrnHandle object) {
    if (object != NullHandle) objects.Unpin(object);
}

bool VMData::Serialize(PackCursor& cursor) {
    constexpr uint32_t SmallestEntry = 8;
    if (!cursor.IsUnPacking()) {
        // Met again inside its own graph, it writes a count of 0, which ends the recursion.
        uint32_t count = isPacking ? 0 : handles.Count();
        PackUInt32(cursor, count);
        if (isPacking) return true;
        isPacking = true;
        bool isPacked = true;
        for (auto& node : handles) {
            PackFields(cursor, node.key, node.value);
            // After one failure the remaining graphs are skipped, and the result is false.
            isPacked = isPacked && (node.value == NullHandle || objects.PackGraph(node.value, cursor));
        }
        isPacking = false;
        return isPacked;
    }

    Clear();
    uint32_t count = 0;
    if (!PackCount(cursor, count, SmallestEntry)) return false;
    while (count--) {
        uint32_t key = 0;
        OrnHandle object = NullHandle;
        if (!PackFields(cursor, key, object)) return false;
        // The packed handle only tells null from an object; LoadGraph gives the one to keep.
        // Entries loaded before a failure stay.
        if (object != NullHandle && (object = objects.LoadGraph(cursor)) == NullHandle) return false;
        Set(key, object);
    }
    return true;
}
