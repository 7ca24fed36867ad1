#pragma once

// A thing that scenes of the interface show. What it is, the floors above know.

#include <memory>

#include "client/data/DataID.h"
#include "core/InstanceID.h"
#include "core/math/Frame.h"

class RenderFrame;

class SceneModel {
public:
    virtual ~SceneModel() = default;

    virtual void SetFrame(const Frame& placement) = 0;
    virtual void SetScale(const Vector& /*scale*/) {}
    // Goes on by that many seconds.
    virtual void Animate(double /*seconds*/) {}
    // Tells the frame's pick query what is there, when that asks.
    virtual void Draw(RenderFrame& frame) = 0;
    // Adds the shadow that it throws on others; false when it throws none.
    virtual bool AddShadow(RenderFrame& /*frame*/) { return false; }
    // False when it has no such place.
    virtual bool Attach(std::unique_ptr<SceneModel> /*part*/, uint32_t /*place*/) { return false; }
};

class SceneModelMaker {
public:
    virtual ~SceneModelMaker() = default;

    // Null when there is none of that id.
    virtual std::unique_ptr<SceneModel> CreateModel(DataID model, InstanceID instance) = 0;
};
