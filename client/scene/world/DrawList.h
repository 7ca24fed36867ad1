#pragma once

// What cells and blocks give to be drawn in a frame.

#include <vector>

#include "client/render/frame/ViewFrustum.h"
#include "client/scene/world/IDrawnObject.h"
#include "core/math/Position.h"

// From where the world is seen.
struct ViewedFrom {
    const ViewFrustum& frustum;  // in the coordinates of the viewer's block
    const Position& viewer;
    uint32_t frameNumber;  // never 0
};

struct DrawItem {
    uint32_t cellId;  // from whose block the object is seen
    IDrawnObject* object;
    float distance;  // from the viewer
    bool isIndoors;
    float fade;
    bool isGlassAlone = false;  // the rest is drawn already
};

struct DrawList {
    std::vector<DrawItem> objects;
    std::vector<DrawItem> effects;  // of objects that are out of view, their lights and particles alone
    bool drawsEverything = false;   // whether it is in view or not, and as if one stood beside it
};
