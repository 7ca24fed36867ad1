#pragma once

// A light of the scene.

#include <array>

#include "client/data/properties/PropertyCollection.h"
#include "core/RefCounted.h"
#include "core/math/RGBAColor.h"

enum class LightKind : uint32_t {
    Point = 0x40000001,
    Directional = 0x40000002,  // the sun
    SunOpening = 0x40000003,   // through it comes the sun's light, and fades like that of a point
};

class Light : public RefCounted {
public:
    static constexpr uint32_t PropertyGroupId = 0x40000006;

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

    bool IsSteadyPoint() const { return kind == LightKind::Point && range.kind == Waveform::Kind::None; }

    // Position and cell are no properties. Both stop at the first that cannot be had.
    [[nodiscard]] bool Describe(PropertyCollection& out) const;
    [[nodiscard]] bool ReadFrom(const PropertyCollection& properties);
};
