/*
 * Keeps, for each pair of element and message, the list of its listeners and how often each is
 * registered. Removal goes in two steps: UIListeners::Leave and UIListeners::RemoveAllOf mark
 * entries and note the list in `changed`; UIListeners::ApplyRemovals, run before and after a
 * message is told, carries the marks out.
 */
#include "client/ui/UIListeners.h"

#include <algorithm>

UIListeners::Entry* UIListeners::Find(List* list, const UIMessageListener& listener) {
    if (!list) return nullptr;
    const auto found = std::ranges::find(list->entries, &listener, &Entry::listener);
    return found == list->entries.end() ? nullptr : &*found;
}

void UIListeners::Add(UIMessageListener& listener, uint32_t elementId, uint32_t message) {
    const uint64_t key = KeyOf(elementId, message);
    List* list = lists.Find(key);
    if (Entry* const entry = Find(list, listener)) {
        // Who listens to an element and is about to leave, stays.
        if (elementId) {
            entry->leaving = 0;
        } else {
            // Registrations to messages for all are counted, so as many calls of Remove are needed
            // as of Add.
            entry->count++;
        }
        return;
    }
    if (!list) {
        lists.Insert(key, {});
        lists.GrowIfCrowded();
        list = lists.Find(key);
    }
    list->entries.push_back({&listener, 1});
    listener.keys.push_back(key);
}

void UIListeners::Leave(UIMessageListener& listener, uint64_t key, uint32_t count) {
    List* const list = lists.Find(key);
    Entry* const entry = Find(list, listener);
    if (!entry) return;
    // Capped at what is left: with two registered and one leaving, a request for UINT32_MAX adds
    // one, and `count` cannot fall below zero.
    entry->leaving += std::min(count, entry->count - entry->leaving);
    if (!std::exchange(list->isChanged, true)) changed.emplace_back(key, list);
}

void UIListeners::RemoveAllOf(UIMessageListener& listener) {
    for (const uint64_t key : listener.keys) {
        List* const list = lists.Find(key);
        Entry* const entry = Find(list, listener);
        if (!entry) continue;
        // At once, since the listener may be gone before the marks are applied.
        entry->listener = nullptr;
        if (!std::exchange(list->isChanged, true)) changed.emplace_back(key, list);
    }
    listener.keys.clear();
}

void UIListeners::ApplyRemovals() {
    if (changed.empty()) return;
    for (const auto& [key, list] : changed) {
        for (Entry& entry : list->entries) {
            entry.count -= std::exchange(entry.leaving, 0);
            if (entry.count || !entry.listener) continue;
            std::erase(entry.listener->keys, key);
            entry.listener = nullptr;
        }
        // Tell walks the entries by index, so they are not taken out while a message is under way.
        if (depth > 0) continue;
        std::erase_if(list->entries, [](const Entry& entry) { return !entry.listener; });
        list->isChanged = false;
    }
    if (depth == 0) changed.clear();
}
