#pragma once

// Makes what a world consists of. The program chooses the classes, and the world owns what it gets.

#include <memory>

class CameraTargetSink;
class LandscapeGrid;
class RenderFrame;
class SceneBase;
class SceneObjects;

class WorldMakers {
public:
    virtual ~WorldMakers() = default;

    // It draws into that frame, if it draws at all.
    virtual std::unique_ptr<SceneBase> CreateWorldScene(RenderFrame& picture);
    virtual std::unique_ptr<LandscapeGrid> CreateLandscape();
    virtual std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink* followed);
};
