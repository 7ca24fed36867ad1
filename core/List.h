/*
 * Keeps values in heap nodes that the list owns, or links objects that carry their own pointers
 * and stay with their owner. Both forms hold the two ends and treat a null neighbour as the end
 * itself, so linking or unlinking takes the same few steps anywhere. In List, insertions go
 * through InsertBefore and removals through Remove, which keep the links and the count in step.
 */
#pragma once

// A doubly linked list of values, and links for objects that carry their own.

#include <cstdint>
#include <utility>

#include "core/PString.h"

template <class T>
class List {
public:
    // A node stays at its address until it is removed, so callers may keep the pointer while
    // others come and go.
    struct Node {
        T value;
        Node* next = nullptr;
        Node* previous = nullptr;
    };

    List() = default;
    List(const List& other) { Assign(other); }
    List(List&& other) noexcept { Swap(other); }
    List& operator=(const List& other) { return Assign(other), *this; }
    // The two lists trade contents: the old nodes of this one live on in `other` until it is
    // cleared or destroyed.
    List& operator=(List&& other) noexcept { return Swap(other), *this; }
    ~List() { Clear(); }

    Node* First() const { return first; }
    Node* Last() const { return last; }
    uint32_t Count() const { return count; }
    bool IsEmpty() const { return count == 0; }

    Node* Append(T value) { return InsertBefore(nullptr, std::move(value)); }

    // Before the given node, or at the end when there is none.
    Node* InsertBefore(Node* node, T value) {
        Node* fresh = new Node{std::move(value), node, node ? node->previous : last};
        (fresh->previous ? fresh->previous->next : first) = fresh;
        (fresh->next ? fresh->next->previous : last) = fresh;
        count++;
        return fresh;
    }

    // An index equal to the count walks to null, which appends.
    bool InsertAt(uint32_t index, T value) {
        if (index > count) return false;
        Node* node = first;
        while (index--)
            node = node->next;
        InsertBefore(node, std::move(value));
        return true;
    }

    // The node must belong to this list. It is freed here, so take its `next` before the call.
    bool Remove(Node* node) {
        if (!node || !count) return false;
        (node->previous ? node->previous->next : first) = node->next;
        (node->next ? node->next->previous : last) = node->previous;
        count--;
        delete node;
        return true;
    }

    bool PopFront(T& out) {
        if (!first) return false;
        out = std::move(first->value);
        return Remove(first);
    }

    void Clear() {
        while (first)
            Remove(first);
    }

    void Assign(const List& other) {
        // Without this check Clear would free the very values that are to be copied.
        if (this == &other) return;
        Clear();
        for (const T& value : other)
            Append(value);
    }

    void Swap(List& other) {
        std::swap(first, other.first);
        std::swap(last, other.last);
        std::swap(count, other.count);
    }

    class Iterator {
    public:
        explicit Iterator(Node* start) : node(start) {}
        T& operator*() const { return node->value; }
        // Reads the current node, so that one must not be removed before the step.
        Iterator& operator++() { return node = node->next, *this; }
        bool operator==(const Iterator&) const = default;

    private:
        Node* node;
    };
    Iterator begin() const { return Iterator(first); }
    Iterator end() const { return Iterator(nullptr); }

private:
    Node* first = nullptr;
    Node* last = nullptr;
    uint32_t count = 0;
};

template <class First, class Second>
using PairList = List<std::pair<First, Second>>;

using StringList = List<PString>;

// For objects with `next` and `previous` of their own, which nobody but their owner frees.
template <class Node>
struct IntrusiveList {
    Node* first = nullptr;
    Node* last = nullptr;

    // Overwrites both links, so the node must not be in a list yet.
    void Append(Node* node) {
        node->previous = last;
        node->next = nullptr;
        (last ? last->next : first) = node;
        last = node;
    }
    // Only for a node of this list: one with null links counts as the sole one, and both ends
    // would become null.
    void Unlink(Node* node) {
        (node->previous ? node->previous->next : first) = node->next;
        (node->next ? node->next->previous : last) = node->previous;
        node->next = node->previous = nullptr;
    }
};
