#pragma once

// The land as it is seen behind the screens before the game: from a knoll beside the river, on a fair evening that does not
// end.

#include "core/math/Position.h"

class WorldView;

class FirstView {
public:
    static constexpr float Evening = 0.8f;  // of the day

    explicit FirstView(WorldView& worldView);

    // Once a frame.
    void Update();

    // In metres from the corner of the land that may be walked on, and above the ground. Cell 0 where there is no land.
    static Position PlaceOnGround(const Vector& fromCorner);

private:
    WorldView& view;
    Position eye;  // cell 0 where there is no land
};
