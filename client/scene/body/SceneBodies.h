#pragma once

// The objects of a world that is seen: all their bodies are made in one place, and whoever draws them tells it what
// surrounds them.

#include "client/scene/body/VisualObjectCache.h"
#include "client/scene/world/SceneObjects.h"

class SceneBodies : public SceneObjects {
public:
    VisualObjectCache bodies;
};
