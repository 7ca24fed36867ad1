#pragma once

// Makes what a world consists of. The program chooses the classes, and the world owns what it gets.

#include <memory>

class CameraTargetSink;
class LandscapeGrid;
class SceneBase;
class SceneObjects;

class WorldMakers {
public:
    virtual ~WorldMakers() = default;

    virtual std::unique_ptr<SceneBase> CreateWorldScene();
    virtual std::unique_ptr<LandscapeGrid> CreateLandscape();
    virtual std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink* followed);
};
