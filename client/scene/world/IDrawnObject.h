#pragma once

// An object, as the picture sees it.

#include <vector>

#include "client/data/DataID.h"
#include "core/math/BBox.h"
#include "core/math/Position.h"
#include "core/math/RGBAColor.h"

class RenderFrame;
struct OutlineEdge;

class IDrawnObject {
public:
    virtual const Position& GetWorldPosition() const = 0;  // where it is drawn
    // In its own axes, with its scale.
    virtual BBox GetScaledBox() const = 0;
    virtual bool IsDynamic() const = 0;
    virtual Vector GetVelocity() const = 0;

    // How far it is from the viewer. False when it is not to be drawn from there.
    virtual bool UpdateViewDistance(const Position& viewer) = 0;
    virtual float GetViewDistance() const = 0;  // as of the last update
    // Lights or particles of it may be seen although it is not.
    virtual bool HasActiveEffects() const { return false; }
    virtual bool IsAlwaysDrawn() const { return false; }
    // For whoever draws a picture in its place: the setup by which it looks like all others of its kind, and its size.
    // No setup for what moves, or differs from them.
    struct Likeness {
        DataID setup = 0;
        float size = 1;
    };
    virtual Likeness GetLikeness() const { return {}; }
    // What its materials are multiplied with in this light.
    virtual RGBAColor ColorIn(const RenderFrame& /*frame*/) const { return {}; }

    // Below 1 one sees through it: it fades, or is nearly out of sight.
    virtual float OpacityIn(const RenderFrame& /*frame*/) const { return 1; }

    // Adds the shadow that it throws on others to the frame's, in the light that it stands in.
    virtual void AddShadow(RenderFrame& /*frame*/) {}
    // Adds its outline for the frame's viewer, measured from the block that it stands in.
    virtual void AddOutline(const RenderFrame& /*frame*/, std::vector<OutlineEdge>& /*out*/) const {}
    // What shines and smokes on it, in every picture before anything is drawn.
    virtual void UpdateEffects(RenderFrame& /*frame*/) {}
    // `fade` grows from 0 to 1 while it appears.
    virtual void UpdateInScene(RenderFrame& frame, float fade) = 0;

protected:
    ~IDrawnObject() = default;
};
