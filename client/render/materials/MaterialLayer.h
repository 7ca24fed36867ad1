#pragma once

// One pass over a surface: its textures, how they move, how light meets it and how it blends with what is there
// already.
//
// Its vertex shaders are linked from fragments, one for each number of lights that it may be drawn with, or written by
// hand. A layer that is drawn once keeps to the vertex format of that draw.

#include <vector>

#include "client/render/ShaderLibrary.h"
#include "client/render/materials/TextureRef.h"
#include "client/render/materials/UVModifier.h"
#include "core/math/RGBAColor.h"

class D3DRenderDevice;

// When a layer is drawn, and on which devices it exists. `conditions` all have to hold, and of `exceptions` none.
namespace layer_condition {
constexpr uint32_t FirstPass = 1 << 16;  // the passes in which whoever draws goes over his surfaces
constexpr uint32_t SecondPass = 1 << 17;
constexpr uint32_t ThirdPass = 1 << 18;
constexpr uint32_t IntoTexture = 1 << 19;     // while a texture is drawn instead of the picture
constexpr uint32_t FixedFunctions = 1 << 20;  // the device's level is 1
constexpr uint32_t Shaders = 1 << 21;         // it is 2
constexpr uint32_t BetterShaders = 1 << 22;   // it is 3
constexpr uint32_t OfDraw = FirstPass | SecondPass | ThirdPass | IntoTexture;
constexpr uint32_t OfDevice = FixedFunctions | Shaders | BetterShaders;
}  // namespace layer_condition

class MaterialLayer {
public:
    uint32_t conditions = 0;  // layer_condition; the low half is the layer's own number
    uint32_t exceptions = 0;
    std::vector<TextureRef> stages;  // the device has four
    std::vector<UVModifier> modifiers;

    platform::BlendFactor sourceBlend = platform::BlendFactor::One;
    platform::BlendFactor destinationBlend = platform::BlendFactor::Zero;
    platform::Compare depthCompare = platform::Compare::LessEqual;
    uint32_t writesDepth = 1;
    platform::CullMode cullMode = platform::CullMode::Clockwise;
    uint32_t hasAlphaTest = 0;
    Waveform alphaWave{0.9f};  // what the alpha test asks for

    uint32_t extraOption = 0;
    uint32_t features = 0;  // shader_feature
    RGBAColor ambient, diffuse, specular;
    Waveform power{0};  // of highlights

    PString vertexShaderText;
    PString pixelShaderText;

    void SetBlend(platform::BlendFactor source, platform::BlendFactor destination) {
        sourceBlend = source;
        destinationBlend = destination;
    }
    void SetSecondColor(const RGBAColor& color) { diffuse = color; }
    bool InsertStage(uint32_t index, TextureRef stage);
    bool InsertModifier(uint32_t index, UVModifier modifier);

    bool IsOnDevice(uint32_t level) const;
    bool IsDrawn(uint32_t pass, bool isIntoTexture) const;
    // With the options that travel in a word of their own.
    uint32_t GetFeatureFlags() const { return features | (flags[0] & 1) << 13; }

    struct ShaderEntry {
        LightCounts lights;
        std::shared_ptr<VertexShader> vertexShader;
    };
    // The shaders for vertices of that format on the device; false when there is none, or the layer was drawn with
    // another format. `hasColor` tells whether the vertices bring a colour.
    [[nodiscard]] bool PrepareShaders(ShaderLibrary& library, uint32_t format, bool hasColor);
    // Also the format that it was drawn with.
    void ForgetShaders() {
        vertexFormat = 0;
        hasRefused = false;
        shaders.clear();
    }
    // The one that fits so many lights best.
    const ShaderEntry& FindShader(const LightCounts& lights) const;
    // For tests and those who draw ahead.
    const std::vector<ShaderEntry>& Shaders() const { return shaders; }

    bool Serialize(PackCursor& cursor);

private:
    static constexpr uint32_t MostStagesWithModifiers = 4;

    VertexShaderWish Wish(uint32_t format, bool hasColor) const;
    std::vector<LightCounts> WantedLights() const;
    bool SerializeOptions(PackCursor& cursor);

    uint32_t flags[2] = {};
    uint32_t unused[2] = {};
    uint32_t vertexFormat = 0;
    bool hadColor = false;
    bool hasRefused = false;  // other vertices, which the log knows
    std::vector<ShaderEntry> shaders;
};

// Tells the device all about a pass but the vertices. False when the layer cannot be drawn. `color` multiplies all
// that the surface has, and `light` what lamps and the sun make of it.
[[nodiscard]] bool SetupMaterialPass(D3DRenderDevice& device, MaterialLayer& layer, uint32_t vertexFormat,
                                     bool hasVertexColor, const RGBAColor& color, const RGBAColor& light, bool fades);
