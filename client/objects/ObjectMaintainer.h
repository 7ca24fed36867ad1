#pragma once

// The one register of the game's objects.

#include "client/scene/world/SceneObjects.h"

class ObjectMaintainer : public SceneObjects {
public:
    // There is one at a time.
    ObjectMaintainer() { current = this; }
    ObjectMaintainer(const ObjectMaintainer&) = delete;
    ObjectMaintainer& operator=(const ObjectMaintainer&) = delete;
    ~ObjectMaintainer() override { current = nullptr; }

    // Null when there is no world.
    static ObjectMaintainer* Get() { return current; }

    void Update() override;
    // The player left the world: all objects go.
    void Reset();

private:
    static inline ObjectMaintainer* current = nullptr;
};
