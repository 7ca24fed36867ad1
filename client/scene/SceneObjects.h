#pragma once

// The game objects, as the scene sees them.

class SceneObjects {
public:
    virtual ~SceneObjects() = default;

    // Once a frame.
    virtual void Update() = 0;
};
