#pragma once

// Whom a message concerns, as parameters of its handler (GlueMessageTable.h). T is the half of the object that the
// handler works with: WeenieObject or WorldObject.
//
//     [](Addressee<WeenieObject> object, uint32_t property) { ... }    the message begins with a header, which names him
//     [](PlayersOwn<WeenieObject> player, uint32_t property) { ... }   the player's object, whom no message has to name
//
// A message whose object is not there has no effect; one with a header may wait for it (GlueMessageRouter::Resolve).

#include "client/glue/messages/GlueMessageRouter.h"
#include "client/objects/ObjectMaintainer.h"

template <class T>
T* HalfOf(const ObjectEntry* entry) {
    if constexpr (std::is_same_v<T, WorldObject>) {
        return entry ? entry->GetWorldObject() : nullptr;
    } else {
        static_assert(std::is_same_v<T, WeenieObject>);
        return entry ? entry->GetWeenie() : nullptr;
    }
}

template <class T>
struct Addressee {
    GlueMessageHeader header;
    T* object = nullptr;

    bool Find(GlueMessageRouter& router, NetBlob& message) {
        return (object = HalfOf<T>(router.Resolve(header, message)));
    }
    T* operator->() const { return object; }
};

template <class T>
struct PlayersOwn {
    T* object = nullptr;

    bool Find(GlueMessageRouter& router, NetBlob&) {
        return (object = router.Objects() ? HalfOf<T>(router.Objects()->GetPlayerEntry()) : nullptr);
    }
    T* operator->() const { return object; }
};
