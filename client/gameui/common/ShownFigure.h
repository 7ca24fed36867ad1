#pragma once

// Somebody who stands alone in a window's viewport, such as the player beside what he wears. He goes with the
// viewport's scene.

#include "client/scene/body/SceneFigures.h"
#include "client/ui/elements/UIViewport.h"

class CameraElement;
class UISceneElement;
class UIScene;

class ShownFigure {
public:
    ShownFigure() = default;
    ShownFigure(const ShownFigure&) = delete;
    ShownFigure& operator=(const ShownFigure&) = delete;
    ~ShownFigure() { Hide(); }

    // In place of who stood there. False, and nobody does, when something of him cannot be had.
    bool Stand(UIViewport* in, const VisualDesc& look);
    // While the viewport is still there: takes its whole scene away.
    void Hide();
    explicit operator bool() const { return figure; }

    // He goes on with what he does, and does without what cannot be had.
    void SetLook(const VisualDesc& look);
    void SetFrame(const Frame& place);
    float GetHeight() const { return figure->GetHeight(); }

    // Null when the scene has none.
    CameraElement* Camera() const;
    UISceneElement* Find(uint32_t element) const;

    // A later picture answers which part of him is seen there. False as long as none has; 0 is no part of him.
    void Point(platform::Point at);
    bool FindPointed(uint32_t& part) const;

private:
    UILink<UIViewport> viewport;
    SceneFigures figures;
    UIScene* scene = nullptr;
    UISceneElement* element = nullptr;  // the scene has it, and the figure in it
    SceneFigure* figure = nullptr;
    InstanceID id = InstanceID::Null;
};
