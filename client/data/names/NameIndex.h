#pragma once

// Ids by lower-case names, in one piece of memory: a lookup touches a slot and its text. A name lies in the first free
// slot from the one that its hash tells.

#include <string_view>
#include <vector>

#include "client/data/DataID.h"
#include "core/PString.h"

class NameIndex {
public:
    // Null when there is none.
    const DataID* Find(std::string_view name) const;
    // False when the name is there already. The id is not 0.
    bool Insert(const PString& name, DataID id);
    void Clear() { slots.clear(), count = 0; }

private:
    struct Slot {
        PString name;
        uint32_t hash = 0;
        DataID id = 0;  // 0: free
    };

    static uint32_t HashOf(std::string_view name);
    // The name's slot or the free one where it belongs.
    size_t Place(std::string_view name, uint32_t hash) const;
    void Grow();

    std::vector<Slot> slots;  // a power of two, at least a fifth of them free
    size_t count = 0;
};
