#pragma once

// The land as it is seen behind the screens before the game: from a knoll beside the river, on a fair evening that does
// not end. Whoever comes back from the game travels there.

#include "core/math/Position.h"

class WorldScene;
class WorldView;

class FirstView {
public:
    explicit FirstView(WorldView& worldView);
    FirstView(const FirstView&) = delete;
    FirstView& operator=(const FirstView&) = delete;
    ~FirstView();

    // Once a frame. The land has its music unless a screen plays some.
    void Update(bool hasMusic);

private:
    void EndJourney();
    void HoldEvening() const;

    WorldView& view;
    WorldScene* scene = nullptr;  // null where nothing is drawn
    Position eye;                 // cell 0 where there is no land
    bool isNew = true;
    bool isJourney = true;  // until the land is there
};
