#pragma once

// The register of objects, none of which has a body: so they need no data.

#include "client/objects/ObjectMaintainer.h"

class BodilessObjects final : public ObjectMaintainer {
public:
    VisualObjectCache* Bodies() override { return nullptr; }
};
