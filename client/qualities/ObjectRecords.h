#pragma once

// Records in which objects are described to the client and its scripts.

#include "client/qualities/appearance/VisualDesc.h"
#include "client/qualities/gmWeenieDesc.h"
#include "client/qualities/motion/PhysicsDesc.h"

// The body of the message by which the server makes an object appear.
struct CreateObjectBody : PackObj {
    InstanceID id = InstanceID::Null;
    VisualDesc visual;
    PhysicsDesc physics;
    gmWeenieDesc weenie;

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, id, visual, physics, weenie); }
};

struct ObjectVisualEntry : PackObj {
    InstanceID id = InstanceID::Null;  // null for an empty entry
    wpstring name;
    uint32_t word = 0;
    VisualDesc visual;

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, id, name, word, visual); }
};

// Objects with their looks, each once, as lists of characters have them.
class PairListRecord : public PackObj {
public:
    using Entries = std::vector<ObjectVisualEntry>;

    Entries entries;
    Entries moreEntries;
    uint32_t word = 0;
    uint32_t limit = 5;  // entries from here on have no word; 0 for no limit
    PString text;
    std::array<uint32_t, 3> words{};

    // -1 when there is none.
    int32_t FindEntry(InstanceID id) const;
    bool HasEntry(InstanceID id) const { return FindEntry(id) >= 0; }
    // Null past the end, and for an empty entry.
    const ObjectVisualEntry* GetEntry(uint32_t index) const;
    uint32_t GetWord(uint32_t index) const;
    // Before the one at the index, or at the end. False for an object that is here.
    bool InsertEntry(const ObjectVisualEntry& entry, int32_t index = -1);

    bool Serialize(PackCursor& cursor) override {
        return PackFields(cursor, entries, moreEntries, word, limit, text, words);
    }
};

// One thing that a shop sells.
struct UIShopSale {
    uint32_t key = 0;
    InstanceID object = InstanceID::Null;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    IconDesc icon;
    StringInfo name;
    StringInfo description;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
    uint32_t value5 = 0;
    uint32_t value6 = 0;

    template <class Each>
    static void Members(Each each) {
        each("key", Always, &UIShopSale::key);
        each("object", Always, &UIShopSale::object);
        each("value_1", Always, &UIShopSale::value1);
        each("value_2", Always, &UIShopSale::value2);
        each("icon", Always, &UIShopSale::icon);
        each("name", Always, &UIShopSale::name);
        each("description", Always, &UIShopSale::description);
        each("value_3", Always, &UIShopSale::value3);
        each("value_4", Always, &UIShopSale::value4);
        each("value_5", Always, &UIShopSale::value5);
        each("value_6", Always, &UIShopSale::value6);
    }
};
