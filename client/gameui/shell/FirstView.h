#pragma once

// The land as it is seen behind the screens before the game: from a knoll beside the river, on a fair evening that does
// not end. Whoever comes back from the game travels there.

#include "core/math/Position.h"

class WorldView;

class FirstView {
public:
    explicit FirstView(WorldView& worldView);

    // Once a frame.
    void Update();

private:
    void EndJourney();
    void HoldEvening() const;

    WorldView& view;
    Position eye;  // cell 0 where there is no land
    bool isNew = true;
    bool isJourney = true;  // until the land is there
};
