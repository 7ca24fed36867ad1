/*
 * Describes three uniform blocks twice each: as the GLSL text that shaders include and as the C++
 * struct with the same bytes. Both sides must change together, in order, size and binding. The
 * members are made of groups of four floats, so std140 adds no padding and the structs can use
 * plain arrays.
 */
#pragma once

// The data that all programs read, laid out here as the shaders' text declares them. Matrices are stored row by row.

#include <cstdint>

#include "platform/graphics/GraphicsStates.h"

namespace platform {

// 96 vectors of 16 bytes make 1536 bytes.
struct ConstantBlock {  // of assembled vertex shaders
    static constexpr uint32_t Binding = 0;
    static constexpr char Text[] = "layout(std140, binding = 0) uniform Constants { vec4 c[96]; };\n";

    float c[96][4];
};

// The text writes its array sizes as numbers, so TextureStages must be 4 and MaxLights 12 for the
// two layouts to agree. row_major makes the shader read the matrices as they are stored here.
struct FixedBlock {  // of vertices drawn by fixed functions; everything in view space
    static constexpr uint32_t Binding = 1;
    static constexpr char Text[] = R"(
struct Light {
    vec4 diffuse;
    vec4 specular;
    vec4 ambient;
    vec4 position;   // w: range
    vec4 direction;  // w: 0 directional, 1 point, 2 spot
    vec4 attenuation;  // w: the spot's falloff
    vec4 cone;       // cosines of half theta and half phi
};
layout(std140, row_major, binding = 1) uniform Fixed {
    mat4 worldView;
    mat4 worldViewProjection;
    mat4 normalMatrix;
    mat4 textureMatrix[4];
    vec4 materialDiffuse;
    vec4 materialAmbient;
    vec4 materialSpecular;  // w: its alpha
    vec4 materialEmissive;
    vec4 ambient;
    vec4 fog;        // start, end, 1 / (end - start)
    vec4 pointSize;  // size, least, most
    vec4 counts;     // lights, power
    Light lights[12];
};
)";

    // Seven vectors, 112 bytes. The cone uses two numbers but still takes four, as the shader's
    // array expects.
    struct Light {
        float diffuse[4];
        float specular[4];
        float ambient[4];
        float position[4];
        float direction[4];
        float attenuation[4];
        float cone[4];
    };
    float worldView[16];
    float worldViewProjection[16];
    float normalMatrix[16];
    float textureMatrix[TextureStages][16];
    float materialDiffuse[4];
    float materialAmbient[4];
    float materialSpecular[4];
    float materialEmissive[4];
    float ambient[4];
    // A start of 10 and an end of 60 are stored as 10, 60 and 0.02.
    float fog[4];
    float pointSize[4];
    float counts[4];
    Light lights[MaxLights];
};

struct PixelBlock {  // of all programs
    static constexpr uint32_t Binding = 2;
    static constexpr char Text[] = R"(
layout(std140, binding = 2) uniform Pixel {
    vec4 p[8];
    vec4 factor;
    vec4 fogColor;
    vec4 pixelShift;    // half a pixel to the right and down, in clip space; z: the alpha test's reference
    vec4 bump[4];       // 00, 01, 10, 11
    vec4 luminance[4];  // scale, offset
};
)";

    float p[8][4];
    float factor[4];
    float fogColor[4];
    // Clip space is 2 wide, so half a pixel in a target 640 wide is 1 / 640.
    float pixelShift[4];
    float bump[TextureStages][4];
    // Two numbers are used for each stage, but an array element in std140 takes 16 bytes.
    float luminance[TextureStages][4];
};

}  // namespace platform
