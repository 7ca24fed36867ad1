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
