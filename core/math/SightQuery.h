#pragma once

// Asks a shape for the rays that find out whether a viewer sees it: 1 is a single one, each level adds a finer fan.

#include "core/DynArray.h"
#include "core/math/Position.h"

struct SightQuery {
    const Position& target;  // the shape is given in its axes
    const Position& viewer;
    int level = 1;
    DynArray<Ray>& rays;  // in the coordinates of the viewer's block; new ones are added
};
