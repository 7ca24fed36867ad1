#pragma once

// Who or what is seen under the mouse. It is asked for, and known with the next picture:
//
//     if (WorldScene* const scene = land_pick::SceneOf(view)) land_pick::Begin(*scene, mouse);
//     ...
//     if (!scene->IsPicking()) InstanceID met = land_pick::Found(*scene, player);

#include "client/scene/picture/WorldScene.h"

namespace land_pick {

// Of a WorldView, which stands above; null where it shows none.
inline WorldScene* SceneOf(auto& view) {
    return view.HasScene() ? dynamic_cast<WorldScene*>(&view.Scene()) : nullptr;
}

inline void Begin(WorldScene& scene, platform::Point mouse) {
    constexpr uint32_t Things = 1;
    scene.RequestPick({mouse.x, mouse.y, mouse.x + 1, mouse.y + 1}, Things);
}

// The nearest. The player's own figure, which the camera always has before it, counts where nobody else is met.
inline InstanceID Found(const WorldScene& scene, InstanceID player) {
    InstanceID found = InstanceID::Null;
    for (const PickEntry& each : scene.PickResults()) {
        found = InstanceID{each.id};
        if (found != player) break;
    }
    return found;
}

}  // namespace land_pick
