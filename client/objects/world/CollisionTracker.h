#pragma once

// Whom an object passes through, and who passes through it, as the game wants it: by kinds and by names.

#include "client/physics/CollisionParameters.h"

class CollisionTracker {
public:
    // As every physical object begins.
    CollisionTracker();

    const CollisionParameters& Parameters() const { return parameters; }
    // Only the parts that the flags of `told` name.
    void SetParameters(const CollisionParameters& told);
    void FillParameters(CollisionParameters& out) const;

private:
    CollisionParameters parameters;
};
