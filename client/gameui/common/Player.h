#pragma once

// Who plays, as the game's rules see him: his windows ask him by the functions of client/glue/calls.

#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieObject.h"

// Null before the server has told of him.
inline WeenieObject* PlayerWeenie() {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    return objects ? objects->GetPlayerWeenie() : nullptr;
}

// By their ids, so that it is known of those who are far away, too.
inline bool IsPlayerCharacter(InstanceID object) {
    return ClassifyInstanceId(object) == InstanceKind::Player;
}
