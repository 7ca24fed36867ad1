/*
 * Keeps a binary tree in a vector: the children of entry i are at 2i + 1 and 2i + 2, and no
 * child's key is smaller than its parent's. Push lets a new entry rise from the end, Pop lets one
 * sink from the top. Keys need only a `<`.
 */
#pragma once

// A heap with the smallest key on top. Equal keys come out in no promised order.

#include <cstddef>
#include <utility>
#include <vector>

template <class Key, class Value>
class MinHeap {
public:
    struct Entry {
        Key key;
        Value value;
    };

    bool IsEmpty() const { return entries.empty(); }
    size_t Count() const { return entries.size(); }
    const Entry& Top() const { return entries.front(); }

    void Push(Key key, Value value) {
        size_t hole = entries.size();
        entries.push_back({std::move(key), std::move(value)});
        while (hole > 0 && entries[hole].key < entries[(hole - 1) / 2].key) {
            std::swap(entries[hole], entries[(hole - 1) / 2]);
            hole = (hole - 1) / 2;
        }
    }

    // Needs an entry. The last one takes the top's place, so the vector shrinks at its end.
    Entry Pop() {
        std::swap(entries.front(), entries.back());
        Entry top = std::move(entries.back());
        entries.pop_back();
        SiftDown();
        return top;
    }

private:
    void SiftDown() {
        for (size_t hole = 0, child; (child = 2 * hole + 1) < entries.size(); hole = child) {
            // The smaller child must rise, or it would end up below a larger sibling.
            if (child + 1 < entries.size() && entries[child + 1].key < entries[child].key) child++;
            if (!(entries[child].key < entries[hole].key)) return;
            std::swap(entries[hole], entries[child]);
        }
    }

    std::vector<Entry> entries;
};
