#pragma once

// The land as it is seen behind the screens before the game: from a knoll beside the river, on a fair evening that does
// not end. Whoever comes back from the game travels there.

#include "core/math/Position.h"

class WorldView;

class FirstView {
public:
    explicit FirstView(WorldView& worldView);
    FirstView(const FirstView&) = delete;
    FirstView& operator=(const FirstView&) = delete;
    ~FirstView();

    // Once a frame.
    void Update();

private:
    void EndJourney();
    void HoldEvening() const;
    void WishForDay(int32_t kind) const;

    WorldView& view;
    Position eye;  // cell 0 where there is no land
    bool isNew = true;
    bool isJourney = true;  // until the land is there
};
