#include "client/objects/PlayerMovementControl.h"

void PlayerMovementControl::Update() {}
