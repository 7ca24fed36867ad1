#pragma once

// A light of the scene.

#include <array>

#include "client/data/properties/PropertyCollection.h"
#include "core/RefCounted.h"
#include "core/ids/PropertyGroups.h"
#include "core/math/LandDefs.h"
#include "core/math/RGBAColor.h"
#include "platform/graphics/GraphicsStates.h"

enum class LightKind : uint32_t {
    Point = 0x40000001,
    Directional = 0x40000002,  // the sun
    SunOpening = 0x40000003,   // through it comes the sun's light, and fades like that of a point
};

class Light : public RefCounted {
public:
    // No range is smaller.
    static constexpr float LeastRange = 0.0002f;

    static constexpr uint32_t PropertyGroupId = property_group::Lights;

    LightKind kind = LightKind::Point;
    EnumValue secondKind{0x40000003};
    Vector direction;  // none yet
    Vector position;   // in the block of its cell
    uint32_t cellId = 0;
    Waveform range{5};
    RGBAColor diffuse;
    Waveform intensity{0.5f};
    RGBAColor specular;
    RGBAColor ambient{0, 0, 0, 1};
    int32_t option = 0;
    std::array<float, 3> factors{1, 1, 1};
    float colorScale = 1;

    // What a block's light information knows it by.
    uint32_t lightId = 0;
    uint32_t lightIndex = 0;

    // Whoever alters a light that shines already tells it, so that the objects in its reach look again.
    void MarkChanged() { version = {}; }
    // No two lights ever have the same one, and none has it twice.
    uint64_t Version() const { return version.number; }

    bool IsSteadyPoint() const { return kind == LightKind::Point && range.kind == Waveform::Kind::None; }

    // All of these as they are at this moment.
    float GetRange() const;
    float GetIntensityAt(float distance) const;
    // How much is left at a distance of what reaches so far.
    static float ShareAt(float distance, float reach) { return 1 / (distance * distance / (reach * reach) * 10 + 1); }
    // An opening has nothing of its own but its range.
    const RGBAColor& GetColor(const Light& sun) const { return kind == LightKind::SunOpening ? sun.ambient : diffuse; }
    // From 0 to 1: how much an object at that distance would miss it.
    float GetPriority(float distance, const Light& sun) const;
    // For an eye in that cell, with the height as the second coordinate. `daylight` is what an opening lets in at
    // least.
    platform::GraphicsLight ToDeviceLight(uint32_t viewerCell, const Light& sun, const RGBAColor& daylight) const;

    // Position and cell are no properties. Both stop at the first that cannot be had.
    [[nodiscard]] bool Describe(PropertyCollection& out) const;
    [[nodiscard]] bool ReadFrom(const PropertyCollection& properties);

private:
    struct UniqueNumber {
        UniqueNumber() = default;
        UniqueNumber(const UniqueNumber&) {}
        UniqueNumber& operator=(const UniqueNumber&) {
            number = ++last;
            return *this;
        }
        static inline uint64_t last = 0;
        uint64_t number = ++last;
    };
    UniqueNumber version;
};
