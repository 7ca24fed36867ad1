/*
 * Keeps a linked list with one node for each name, the nodes being blocks of the shared heap
 * itself. One mutex is held throughout each call, so that Find can return a bare link into the
 * list.
 */
#include "heap/SharedPointers.h"

#include <cstring>
#include <mutex>

namespace {

struct NamedPointer {
    NamedPointer* next;
    void* value;
    char name[1];
};

std::mutex guard;
NamedPointer* first;

// Where the pointer of that name hangs, or where the list ends.
NamedPointer** Find(const char* name) {
    // The link is returned, not the node, so that one result serves to read, to unlink and to
    // append.
    NamedPointer** place = &first;
    while (*place && strcmp((*place)->name, name) != 0)
        place = &(*place)->next;
    return place;
}

}  // namespace

bool THeapSetPointer(const char* name, void* value) {
    const std::lock_guard lock(guard);
    NamedPointer** place = Find(name);
    if (!value) {
        if (NamedPointer* old = *place) {
            *place = old->next;
            THeapFree(old);
        }
        return true;
    }
    if (!*place) {
        const size_t length = strlen(name);
        // The struct's own byte of name takes the final 0.
        auto* added = static_cast<NamedPointer*>(THeapAlloc(sizeof(NamedPointer) + length));
        if (!added) return false;
        added->next = nullptr;
        memcpy(added->name, name, length + 1);
        *place = added;
    }
    (*place)->value = value;
    return true;
}

void* THeapGetPointer(const char* name) {
    const std::lock_guard lock(guard);
    const NamedPointer* found = *Find(name);
    return found ? found->value : nullptr;
}
