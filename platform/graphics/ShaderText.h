#pragma once

// Writes the text of the programs that the hardware runs. Each of the two halves of a program comes from one of two
// worlds: an assembled shader, or the states of the fixed functions, gathered in a key.

#include <cstdint>
#include <string>

#include "platform/graphics/GraphicsStates.h"
#include "platform/graphics/ShaderWords.h"

namespace platform {

// A vertex's fields arrive at these places, whatever else a format has. Assembled shaders number theirs by register.
enum class VertexPlace : uint32_t { Position, Normal, PointSize, Diffuse, Specular, Coordinates };

struct FixedVertexKey {
    uint32_t format;  // VertexFormat
    uint8_t isLit;
    uint8_t normalizes;
    uint16_t fog;        // 0 none, 1 by depth, 2 by distance, 3 from the second colour's alpha
    uint8_t sources[4];  // MaterialSource of diffuse, ambient, specular, emissive
    struct Stage {
        uint8_t set;
        uint8_t source;  // CoordinateSource
        uint8_t count;   // coordinates that the matrix yields, 0: none
        uint8_t isProjected;
        bool operator==(const Stage&) const = default;
    } stages[TextureStages];

    bool operator==(const FixedVertexKey&) const = default;
};

enum class SamplerKind : uint8_t { Flat, Cube };

// What every pixel goes through, whoever computed it.
struct PixelTailKey {
    SamplerKind samplers[TextureStages];
    uint8_t isProjected[TextureStages];
    uint8_t alphaCompare;  // Compare; Always without the test
    uint8_t hasFog;
    uint8_t isFlat;
    uint8_t addsSpecular;

    bool operator==(const PixelTailKey&) const = default;
};

struct FixedPixelKey {
    struct Stage {
        uint8_t colorOperation, colorArguments[2];
        uint8_t alphaOperation, alphaArguments[2];
        bool operator==(const Stage&) const = default;
    } stages[TextureStages];  // none behind a disabled one counts
    PixelTailKey tail;

    bool operator==(const FixedPixelKey&) const = default;
};

std::string FixedVertexText(const FixedVertexKey& key);
std::string FixedPixelText(const FixedPixelKey& key);
std::string VertexShaderText(const ShaderProgram& program);
std::string PixelShaderText(const ShaderProgram& program, const PixelTailKey& tail);

}  // namespace platform
