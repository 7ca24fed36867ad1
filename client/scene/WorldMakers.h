#pragma once

// Makes what a world consists of. The program chooses the classes, and the world owns what it gets.

#include <memory>

class SceneObjects;
class WorldScene;

class WorldMakers {
public:
    virtual ~WorldMakers() = default;

    virtual std::unique_ptr<WorldScene> CreateWorldScene() = 0;
    virtual std::unique_ptr<SceneObjects> CreateObjectMaintainer() = 0;
};
