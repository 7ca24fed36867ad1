#pragma once

// Who listens to what. A message finds its listeners by one look-up.
//
// While somebody is being told, lists only grow: who stops listening is marked, hears nothing from the next message on,
// and is taken out when the outermost message is through. A listener that is destroyed is out at once.

#include "client/ui/UIMessageListener.h"
#include "core/HashTable.h"

class UIListeners {
public:
    // Element 0: to messages for all.
    void Add(UIMessageListener& listener, uint32_t elementId, uint32_t message);
    void Remove(UIMessageListener& listener, uint32_t elementId, uint32_t message) {
        Leave(listener, KeyOf(elementId, message), 1);
    }
    // All registrations to elements for which `choose` answers true.
    template <class Choose>
    void RemoveWhere(UIMessageListener& listener, Choose choose) {
        for (const uint64_t key : listener.keys) {
            if (choose(static_cast<uint32_t>(key >> 32))) Leave(listener, key, UINT32_MAX);
        }
    }
    void RemoveAllOf(UIMessageListener& listener);

    template <class Call>
    void Tell(uint32_t elementId, uint32_t message, Call call) {
        ApplyRemovals();
        List* const list = lists.Find(KeyOf(elementId, message));
        if (!list) return;
        depth++;
        // Newcomers are told, too.
        for (size_t i = 0; i < list->entries.size(); i++) {
            if (UIMessageListener* const listener = list->entries[i].listener) call(*listener);
        }
        depth--;
        ApplyRemovals();
    }

private:
    struct Entry {
        UIMessageListener* listener;  // null: gone
        uint32_t count;               // registrations; to an element one at the most
        uint32_t leaving = 0;         // how many of them are to be taken back
    };
    struct List {
        std::vector<Entry> entries;
        bool isChanged = false;  // and stands among those
    };

    static uint64_t KeyOf(uint32_t elementId, uint32_t message) { return uint64_t{elementId} << 32 | message; }
    static Entry* Find(List* list, const UIMessageListener& listener);
    void Leave(UIMessageListener& listener, uint64_t key, uint32_t count);
    void ApplyRemovals();

    HashTable<uint64_t, List> lists{256};  // whose lists stay where they are
    std::vector<std::pair<uint64_t, List*>> changed;
    uint32_t depth = 0;  // of messages within messages
};
