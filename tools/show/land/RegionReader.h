#pragma once

// Reads a whole region as the client does, block by block through its database, and lays it out flat.

#include <memory>
#include <vector>

#include "client/data/ClientDatabase.h"
#include "client/render/Surface.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/RgnData.h"

// Where the client's data files lie. False, after telling why, when they cannot be had.
[[nodiscard]] bool OpenData(ClientDatabase& database, const std::string& folder);

class RegionReader {
public:
    struct Vertex {
        float height;
        Vector normal;
        RGBAColor color;  // the far land's, in full
        uint8_t terrain;
        uint8_t road;
        uint8_t sunlight;
        DataID scene;
    };
    struct Block {
        bool hasWater;
        float waterLevel;
        uint8_t waterType;
        RGBAColor waterColor;
        bool mayEnter;
    };

    // False, after telling why, when the folder has no such region.
    [[nodiscard]] bool Open(const std::string& dataFolder, uint32_t region);

    // Vertices; rows go east.
    int32_t Rows() const { return rows; }
    int32_t Columns() const { return columns; }
    const Vertex& At(int32_t x, int32_t y) const { return vertices[static_cast<size_t>(x * columns + y)]; }
    const Block& BlockOf(int32_t x, int32_t y) const;
    bool IsUnderWater(int32_t x, int32_t y) const {
        const Block& block = BlockOf(x, y);
        return block.hasWater && At(x, y).height < block.waterLevel;
    }

private:
    void OpenPicture();
    RGBAColor PaintAt(int32_t x, int32_t y);
    bool ReadBlock(int32_t blockX, int32_t blockY);

    ClientDatabase database;
    int32_t rows = 0;
    int32_t columns = 0;
    std::vector<Vertex> vertices;
    std::vector<Block> blocks;
    Surface picture;  // what the far land is painted with
    float pictureScale = 0;
};
