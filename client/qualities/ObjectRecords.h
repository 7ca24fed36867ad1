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

enum class SaleState : uint32_t { Open, Restricted, Expired, Sold };

// One thing that a shop sells.
struct UIShopSale {
    uint32_t key = 0;
    InstanceID object = InstanceID::Null;
    DataID image = 0;   // of what has no icon
    DataID entity = 0;  // what kind of thing it is
    IconDesc icon;
    StringInfo name;
    StringInfo description;
    DataID costIcon = 0;
    float cost = 0;
    int32_t stock = 0;  // less than 0 when it never ends
    SaleState state = SaleState::Open;

    template <class Each>
    static void Members(Each each) {
        each("key", Always, &UIShopSale::key);
        each("object", Always, &UIShopSale::object);
        each("image", Always, &UIShopSale::image);
        each("entity", Always, &UIShopSale::entity);
        each("icon", Always, &UIShopSale::icon);
        each("name", Always, &UIShopSale::name);
        each("description", Always, &UIShopSale::description);
        each("cost_icon", Always, &UIShopSale::costIcon);
        each("cost", Always, &UIShopSale::cost);
        each("stock", Always, &UIShopSale::stock);
        each("state", Always, &UIShopSale::state);
    }
};
