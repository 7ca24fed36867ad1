#pragma once

// The land as it is seen behind the screens before the game: from a knoll beside the river, on a fair evening that does
// not end.

#include "core/math/Position.h"

class WorldView;

class FirstView {
public:
    explicit FirstView(WorldView& worldView);

    // Once a frame.
    void Update();

private:
    WorldView& view;
    Position eye;  // cell 0 where there is no land
};
