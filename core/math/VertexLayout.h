#pragma once

// Where the elements of a vertex lie, by the format word that names them: the graphics device's own bits and, in 16 to
// 24 and 28 to 30, our additions.

#include <cstdint>

struct VertexLayout {
    static constexpr uint32_t DeviceBits = 0x8E00FFFF;
    static constexpr uint32_t MostTextureSets = 8;

    uint32_t format = 0;
    uint32_t stride = 0;        // bytes from vertex to vertex
    bool isSimple = true;       // without extra elements and custom vectors
    uint32_t deviceFormat = 0;  // what the graphics device knows of the format
    uint32_t blendWeights = 0;
    uint32_t textureSets = 0;
    uint32_t extras = 0;

    // Offsets. An element that is not there has that of the next one.
    uint32_t weights = 0;
    uint32_t weightEnds[4] = {};
    uint32_t normal = 0;
    uint32_t pointSize = 0;
    uint32_t diffuse = 0;
    uint32_t specular = 0;
    uint32_t custom[3] = {};
    uint32_t textures[MostTextureSets] = {};
    uint32_t extraBytes = 0;   // one for each extra element
    uint32_t extraValues = 0;  // four bytes for each

    static VertexLayout Decode(uint32_t format);
};
