#pragma once

// Two pictures of the world for the water to show: what is above it, as seen from the eye's own reflection, and what
// lies below it. They are taken before each frame in which water is seen, and only as much of them as it shows.

#include <functional>

#include "client/scene/terrain/LandBlockRenderer.h"

class WaterMirror {
public:
    static constexpr uint32_t Side = 512;

    using Draw = std::function<void(const CameraView& camera)>;
    static constexpr size_t MostLevels = 2;  // that are mirrored in one picture

    // Where the water is in the picture.
    struct Part {
        ClipPoint least, most;
    };
    // Each draws its part of the world; without the second one, what lies below is not taken. False when there is no
    // picture.
    bool Take(RenderFrame& frame, const CameraView& camera, float waterLevel, const Part& part,
              const RGBAColor& horizon, const Draw& drawAbove, const Draw& drawBelow);
    // Under water: what lies above it takes the place of what lies below.
    void TakeFromBelow(RenderFrame& frame, const CameraView& camera, float waterLevel, const Part& part,
                       const RGBAColor& horizon, const Draw& drawAbove);
    void Forget() { hasReflection = hasGround = false; }

    // For this frame.
    bool IsTaken() const { return hasReflection || hasGround; }
    WaterView View() const {
        return {level, hasReflection ? reflection : RefHandle<Texture>(), hasGround ? ground : RefHandle<Texture>()};
    }

private:
    bool TakePicture(RenderFrame& frame, const FrameTile& tile, const Part& part, RefHandle<Texture>& picture,
                     const CameraView& camera, const RGBAColor& horizon, const Draw& draw);

    RefHandle<Texture> reflection, ground;
    RefHandle<Surface> depth;
    bool hasReflection = false, hasGround = false;
    float level = 0;
};
