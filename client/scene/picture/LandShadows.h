#pragma once

// The shadows of all that stands on the land around the viewer, in one picture: the land as the sun sees it, darkened
// where something stands before it. The land's own materials lay it over the ground (LandShade).
//
// It is drawn a few things at a time, and shown when it is whole. The ground comes first, and is seen by its depth
// alone: what lies under it, or behind a hill, throws no shadow.

#include "client/render/frame/RenderFrame.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "client/scene/world/LandscapeGrid.h"

class LandShadows {
public:
    static constexpr uint32_t Side = 1024;

    // To draw with. Null when the device cannot have it.
    const RefHandle<Texture>& Picture();
    // The sun has moved, or the things have changed.
    void Restart() { isWanted = true; }
    // The land has new vertices, around that cell.
    void Follow(LandBlockRenderer& ground, uint32_t centreCell);

    // Before a frame. `shade` is what is left of the light in a shadow. True when another picture is shown from now on.
    bool Update(RenderFrame& frame, LandBlockRenderer& ground, const LandscapeGrid& land, const Vector& rays,
                const RGBAColor& shade);
    // How much of the sun comes to a place in the picture that is shown, from 0 to 1.
    float GetLightAt(const GroundVertex::Coordinates& place) const;

private:
    struct View {
        uint32_t cell = 0;  // from whose block it is measured
        Frame sun;
        BBox bounds;
    };
    // False when some are left.
    bool DrawThings(RenderFrame& frame, LandBlockRenderer& ground, const LandscapeGrid& land, const RGBAColor& shade);
    void ReadLight(const RGBAColor& shade);

    RefHandle<Texture> shown, next;
    RefHandle<Surface> depth;
    static constexpr uint32_t LightSide = Side / 2;
    std::vector<uint8_t> light;  // of the picture that is shown, but smaller; empty before there is one
    View shownView, nextView;
    bool isWanted = true, isDrawing = false;
    bool hasPicture = false;  // if only a white one
    size_t drawn = 0, things = 0;
    Material depthAlone;  // of the ground
};
