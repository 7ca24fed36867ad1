/*
 * Opens the data files, makes the wanted region current, and copies its blocks into two flat
 * arrays, one of vertices and one of blocks. Open sets the order: the region gives the sizes, the
 * picture has to be there before the first block is painted, and one block that cannot be had ends
 * the reading. BlockOf finds a vertex's block by the same layout that ReadBlock fills.
 */
#include "tools/show/land/RegionReader.h"

#include <cstdio>

#include "client/data/DataErrorReporter.h"
#include "client/render/Texture.h"
#include "client/scene/land/SfdData.h"
#include "platform/Process.h"
#include "tools/show/RenderStage.h"

bool OpenData(ClientDatabase& database, const std::string& folder) {
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Print));
    platform::WriteEnvironment("PROJECT_DAT", folder.c_str());
    if (database.OpenDatFiles("vantor.dat", true)) return true;
    std::fprintf(stderr, "%s has no data files\n", folder.c_str());
    return false;
}

bool RegionReader::Open(const std::string& dataFolder, uint32_t region) {
    if (!OpenData(database, dataFolder)) return false;
    if (!RgnData::SetCurrentByNumber(region)) {
        std::fprintf(stderr, "%s has no region %u\n", dataFolder.c_str(), region);
        return false;
    }
    OpenPicture();
    // Neighbouring blocks share the vertices on their edge, so only the last one adds a vertex:
    // two blocks of 8 intervals have 17, not 18.
    rows = LandDefs::BlocksX() * LandDefs::BlockVertexIntervals() + 1;
    columns = LandDefs::BlocksY() * LandDefs::BlockVertexIntervals() + 1;
    vertices.resize(static_cast<size_t>(rows) * static_cast<size_t>(columns));
    blocks.resize(static_cast<size_t>(LandDefs::BlockCount()));
    for (int32_t x = 0; x < LandDefs::BlocksX(); x++) {
        for (int32_t y = 0; y < LandDefs::BlocksY(); y++) {
            if (!ReadBlock(x, y)) return std::fprintf(stderr, "there is no land in block %d, %d\n", x, y), false;
        }
    }
    return true;
}

// The far land's colours may stand in its picture. Textures need a device.
void RegionReader::OpenPicture() {
    const auto surfaces = FetchData<SfdData>(GetRegionSurfaceId());
    if (!surfaces || !RenderStage::CreateDevice(64, 64)) return;
    const RefHandle<Texture> texture = GetTextureObject(surfaces->baseTexture);
    const RefHandle<Surface> from = texture ? texture->GetLevelSurface(0) : RefHandle<Surface>();
    const auto code = static_cast<uint32_t>(platform::PixelCode::A8R8G8B8);
    // The scale is set last, once the copy is made. If anything before fails it stays 0, which
    // tells PaintAt that there is no picture; the region is still read.
    if (from && picture.Create(from->Width(), from->Height(), code, true) && picture.CopyFrom(*from))
        pictureScale = surfaces->baseScale;
}

// At a vertex. It is shown at twice its brightness.
RGBAColor RegionReader::PaintAt(int32_t x, int32_t y) {
    const auto pixel = [this](int32_t vertex, uint32_t side) {
        // The picture repeats over the land, so only the fraction counts: a place of 1.2 in a
        // picture 256 wide is pixel 51.
        const float place = static_cast<float>(vertex) * LandDefs::VertexSpacing() * pictureScale;
        return static_cast<int32_t>((place - std::floor(place)) * static_cast<float>(side));
    };
    // Doubled below, this grey becomes 1 and leaves the blocks' own colours as they are.
    RGBAColor paint{0.5f, 0.5f, 0.5f, 1};
    if (pictureScale > 0)
        (void)SurfaceRect(picture).GetPixel(pixel(x, picture.Width()), pixel(y, picture.Height()), paint);
    return {paint.r * 2, paint.g * 2, paint.b * 2, 1};
}

bool RegionReader::ReadBlock(int32_t blockX, int32_t blockY) {
    const int32_t intervals = LandDefs::BlockVertexIntervals();
    const auto id = LandDefs::LandBlockIdOfGlobalCell(blockX * LandDefs::CellsPerBlockSide(),
                                                      blockY * LandDefs::CellsPerBlockSide());
    const auto block = FetchData<LandBlock>(id);
    if (!block) return false;
    // Has to come before the loop below, which reads the block's scenes.
    block->PrepareScenes();
    blocks[static_cast<size_t>(blockX * LandDefs::BlocksY() + blockY)] = {
        block->hasWater, block->WaterLevel(), block->waterType, block->waterColor, block->mayBeEntered != 0};
    // Both ends are included, so vertices on a shared edge are written by each block that has
    // them, and the last one read stays: that with the greater x or y, which is also the one
    // BlockOf answers.
    for (int32_t x = 0; x <= intervals; x++) {
        for (int32_t y = 0; y <= intervals; y++) {
            const uint32_t index = block->VertexIndex(x, y);
            // The block holds half of the colour, so it is doubled before the paint is multiplied
            // in.
            const RGBAColor& half = block->terrainSurfaces[index].secondColor;
            const RGBAColor paint = PaintAt(blockX * intervals + x, blockY * intervals + y);
            vertices[static_cast<size_t>((blockX * intervals + x) * columns + blockY * intervals + y)] = {
                LandDefs::LandHeightTable()[block->HeightIndex(x, y)],
                block->normals[index],
                {half.r * 2 * paint.r, half.g * 2 * paint.g, half.b * 2 * paint.b, 1},
                static_cast<uint8_t>(block->GetTerrainType(x, y)),
                static_cast<uint8_t>(block->GetRoad(x, y)),
                static_cast<uint8_t>(block->GetLayerBits(x, y)),
                block->scenes[index]};
        }
    }
    return true;
}

const RegionReader::Block& RegionReader::BlockOf(int32_t x, int32_t y) const {
    const int32_t intervals = LandDefs::BlockVertexIntervals();
    // With 8 intervals, vertex 8 belongs to block 1. The outermost vertices would fall into a
    // block past the end, so they are given to the last one.
    return blocks[static_cast<size_t>(std::min(x / intervals, LandDefs::BlocksX() - 1) * LandDefs::BlocksY() +
                                      std::min(y / intervals, LandDefs::BlocksY() - 1))];
}
