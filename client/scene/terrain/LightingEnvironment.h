#pragma once

// Light and fog where the viewer is: what the sky gives, changed by the profiles at the corners of his land block, and
// under water by that of his depth.

#include <array>
#include <span>
#include <vector>

#include "client/scene/land/WtdData.h"
#include "core/math/Plane.h"
#include "core/math/Position.h"

class LightingEnvironment {
public:
    // Of the sky. `direction` is that of the sun's rays.
    void SetLight(const LightRecord& record, const Vector& direction);
    void SetFog(const FogRecord& record);
    void SetDefaultLight();

    // The water is that of the viewer's cell; null where there is none.
    void SetViewerCell(const Position& viewer, const Plane* water);
    // Reads the profiles of the block anew.
    void Refresh();
    // Once a frame. Answers whether anything has changed.
    bool Update(const Position& viewer);

    // --- as of the last update ---
    const LightRecord& Light() const { return now.light; }
    const FogRecord& Fog() const { return now.fog; }
    const Vector& Sun() const { return sun; }  // its rays, as long as it is strong
    RGBAColor GetAmbient() const;
    const RGBAColor& GetBackgroundColour() const { return base.light.backgroundColor; }

private:
    struct Lighting {
        LightRecord light;
        FogRecord fog;
    };
    struct Share {
        Lighting from;
        float weight;
    };

    Lighting Apply(const LightingProfile& profile) const;
    // The alphas are those of the first.
    static Lighting Mix(std::span<const Share> shares);
    Lighting AtCorners(const Vector& place) const;
    FogRecord AtDepth(float depth) const;
    void ReadCorners(int32_t blockX, int32_t blockY);
    void ReadLayers(int32_t blockX, int32_t blockY);

    bool isDirty = true;
    Position evaluatedAt;
    bool wasBelow = false;
    uint32_t block = 0;

    Vector sunDirection{0, 0, -1};
    Lighting base, now;
    Vector sun{0, 0, -1};

    bool hasWater = false;
    Plane water;
    bool hasCorners = false;
    std::array<LightingProfile, 4> corners;  // north-east, north-west, south-east, south-west
    std::vector<WaterLayer> layers;          // by depth
};
