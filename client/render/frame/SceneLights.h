#pragma once

// The lights of the scene, told anew for every picture, and which of them an object is drawn with: those that it would
// miss most.
//
// Lights outdoors do not reach indoors, nor the other way round. What an object has found it keeps while it stands
// still and the lights are the same ones.

#include <vector>

#include "client/render/Light.h"
#include "core/math/Position.h"

class RenderDevice;

// Kept by the object.
struct ObjectLights {
    std::vector<RefHandle<Light>> lights;
    Position gatheredAt;
    uint32_t stamp = 0;  // of the scene's lights; 0: nothing was gathered yet
};

class SceneLights {
public:
    static constexpr size_t MostForObject = 6;

    SceneLights();

    // A global one reaches every object of its kind, beside the few that each has of its own.
    void AddLight(RefHandle<Light> light, bool isGlobal);
    void ClearLights();
    // Outdoors, then indoors, then global; null past the last.
    Light* GetLight(uint32_t index) const;

    // What shines from the sky. The ambient light is for those who ask for it (Ambient).
    void SetSunLight(const Vector& direction, const RGBAColor& color, float intensity, const RGBAColor& specular,
                     const RGBAColor& ambient);
    // No sun.
    void ResetSunLight(RenderDevice& device);
    const Light& Sun() const { return *sun; }
    const RGBAColor& Ambient() const { return ambientColor; }
    // What comes through openings without any sun.
    void SetDaylight(const RGBAColor& color) {
        daylight = color;
        isTold = false;
    }

    void GatherLights(const Position& object, float radius, ObjectLights& out);
    // All that shines on the object, for those who work out its light themselves: its own lights, the global ones that
    // reach it, and outdoors the sun.
    std::vector<RefHandle<Light>> GatherAllLights(const Position& object, float radius, ObjectLights& own);
    // Tells the device with what it draws the object, unless it knows. `viewerCell` is the eye's; `sunlight` is how
    // much of the sun comes to the object.
    void SetupObjectLights(RenderDevice& device, uint32_t viewerCell, const Position& object, float radius,
                           const ObjectLights& own, float sunlight = 1);
    // The device has forgotten its lights, as it does after every scene.
    void ForgetDevice() { isTold = false; }
    // How often it was told.
    uint32_t ToldCount() const { return toldCount; }
    // Where shadows of the object that was set up last fall.
    const Vector& ShadowDirection() const { return shadowDirection; }

private:
    struct Candidate {
        RefHandle<Light> light;
        float distance;
        float priority;
    };
    using Candidates = std::vector<Candidate>;

    bool HasSun() const;
    // Those that reach the object, the most important ones first.
    void Score(const std::vector<RefHandle<Light>>& lights, const Position& object, float radius,
               Candidates& out) const;
    void FindShadowDirection(const Position& object);
    uint32_t Stamp();

    std::vector<RefHandle<Light>> outdoors, indoors, global;
    RefHandle<Light> sun = MakeRef<Light>();
    RGBAColor ambientColor{0, 0, 0, 1};
    RGBAColor daylight{0, 0, 0, 1};

    std::vector<uint64_t> versions, earlierVersions;  // of all lights that objects gather
    bool isStampFresh = false;
    uint32_t stamp = 1;

    Candidates scratch;
    std::vector<uint64_t> told;
    bool isTold = false;
    bool toldOutdoors = false;
    uint32_t toldFor = 0;
    float toldSunlight = 1;
    uint32_t toldCount = 0;
    Vector shadowDirection{0, 0, -1};
};
