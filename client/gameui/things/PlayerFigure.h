#pragma once

// The player as he looks, in the scene of a viewport. It goes with the scene.

#include "client/render/frame/UIScene.h"
#include "client/scene/body/SceneFigures.h"
#include "client/ui/elements/UIViewport.h"

class PlayerFigure {
public:
    // Both in parts of his height: what is in the middle of the picture, and how much of him is seen.
    struct View {
        float middle, shown;
    };

    PlayerFigure() = default;
    PlayerFigure(const PlayerFigure&) = delete;
    PlayerFigure& operator=(const PlayerFigure&) = delete;
    ~PlayerFigure() { Hide(); }

    void ShowIn(UIViewport* itsViewport, View itsView);
    void Hide();
    void SetLook(const VisualDesc& look);
    // Null when nothing is shown.
    UIScene* Scene() const { return scene; }

private:
    void Build();
    void Fit();

    UILink<UIViewport> viewport;
    View view{};
    UIScene* scene = nullptr;
    SceneFigures figures;
    ModelElement* model = nullptr;  // the scene has it, and the figure in it
    SceneFigure* figure = nullptr;
};
