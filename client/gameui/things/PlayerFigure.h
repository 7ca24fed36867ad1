#pragma once

// The player as he looks, in the scene of a viewport.

#include "client/gameui/common/ShownFigure.h"

class PlayerFigure final : public ShownFigure {
public:
    // Both in parts of his height: what is in the middle of the picture, and how much of him is seen.
    struct View {
        float middle, shown;
    };

    void ShowIn(UIViewport* itsViewport, View itsView);
    void SetLook(const VisualDesc& look);

private:
    void Build();
    void Fit();

    UILink<UIViewport> place;
    View view{};
};
