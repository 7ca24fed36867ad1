#pragma once

// A body that is no object: nobody meets it, and it is drawn wherever somebody puts it. So are the things in the sky.

#include "client/scene/body/BodyLight.h"
#include "client/scene/body/VisualObject.h"

class LooseBody {
public:
    // Of a setup or a visual description. Null when it cannot be had.
    static std::unique_ptr<LooseBody> Create(DataID source, const Vector& scale);

    const SetupData& Setup() const { return *body->Setup(); }
    const Position& GetPosition() const { return view.position; }
    void SetPosition(const Position& newPosition) { view.position = newPosition; }
    // Multiplies its materials; the alpha is how much of it is seen.
    void SetColor(const RGBAColor& newColor) { view.color = newColor; }
    // In its own axes, with its scale.
    const BBox& GetScaledBox() const { return box; }
    void Draw(RenderFrame& frame);

private:
    LooseBody() = default;

    RefHandle<VisualObject> body;
    BodyView view;
    BodyLight light;
    BBox box;
};
