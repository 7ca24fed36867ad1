#pragma once

// Things and people in scenes of the interface. Who has a behaviour table stands and breathes as it says.

#include "client/render/frame/SceneModel.h"
#include "client/scene/body/VisualObjectCache.h"

// Somebody there who does what he is told. One who was made of a setup does nothing.
class SceneFigure : public SceneModel {
public:
    // False when he cannot.
    virtual bool Play(uint32_t motion) = 0;
    virtual bool IsPlaying(uint32_t motion) const = 0;
    // He goes on with what he does. False when something of it cannot be had.
    [[nodiscard]] virtual bool SetLook(const VisualDesc& looks) = 0;
    virtual float GetHeight() const = 0;  // in metres
};

class SceneFigures final : public SceneModelMaker {
public:
    // Of a setup or a visual description.
    std::unique_ptr<SceneModel> CreateModel(DataID model, InstanceID instance) override;
    // Null when something of it cannot be had.
    std::unique_ptr<SceneFigure> CreateModel(const VisualDesc& looks, InstanceID instance);

private:
    VisualObjectCache bodies;
};
