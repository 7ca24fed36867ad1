#pragma once

// The one register of the game's objects.

#include "client/objects/PlayerBody.h"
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

    // The player's own; null when there is none.
    PlayerBody* Player() const { return player.get(); }
    void SetPlayer(std::unique_ptr<PlayerBody> body) { player = std::move(body); }

    void Update() override;
    IWorldObject* GetWorldObject(InstanceID id) override {
        return player && player->GetID() == id ? player.get() : nullptr;
    }
    // The player left the world: all objects go.
    void Reset() override { player.reset(); }

private:
    static inline ObjectMaintainer* current = nullptr;

    std::unique_ptr<PlayerBody> player;
};
