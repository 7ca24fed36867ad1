// Every material of the data files on a ball, in the light of a low sun and of a lamp.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"

namespace {

constexpr uint32_t TileSide = 120;  // the largest; many are smaller, so that the picture stays a screen's

// The balls in rows, as wide as they are high.
struct Grid {
    // Finds the smallest square that holds the balls. 50 balls give 8 columns of 120 pixels, 100
    // give 10 of 96, both 960 wide. Without balls one column remains, so the division is valid.
    explicit Grid(size_t balls) {
        constexpr uint32_t Screen = 960;
        while (columns * columns < balls)
            columns++;
        side = std::min(TileSide, Screen / columns);
    }
    uint32_t Width() const { return columns * side; }

    uint32_t columns = 1, side;
};

// FillBall writes these straight into a buffer made with Format, so members and Format have to
// change together.
struct Vertex {
    Vector position, normal;
    uint32_t color;
    Vector tangentS, tangentT, unused;
    float u, v;
};
constexpr uint32_t Format = 0x70000152;

void FillBall(VertexBuffer& vertices, IndexBuffer& indices) {
    // One more corner than squares in each direction: the seam has its corners twice, with u at 0
    // and at 1, so that the texture does not run backwards in the last square.
    constexpr uint32_t rings = 48, row = rings + 1;
    platform::Require(vertices.Init(row * row, Format), "there is memory for a ball");
    indices.Init(rings * rings * 6);
    auto* const vertex = reinterpret_cast<Vertex*>(vertices.LockVertices(0, row * row));
    auto* index = indices.LockIndices<uint16_t>();
    for (uint32_t i = 0; i < row * row; i++) {
        const float u = static_cast<float>(i % row) / rings, v = static_cast<float>(i / row) / rings;
        const float around = u * 6.28318f, down = v * 3.14159f;
        const Vector place{std::sin(around) * std::sin(down), -std::cos(around) * std::sin(down), std::cos(down)};
        // The direction in which u grows. Crossed with the normal and turned round, it gives the
        // one in which v grows, down the ball.
        const Vector along{std::cos(around), std::sin(around), 0};
        // The ball has radius 1 around the origin, so the place is also the normal. The texture
        // goes round twice, as the way around is twice that from pole to pole.
        vertex[i] = {place, place, 0xFFFFFFFF, along, place.Cross(along) * -1, {}, u * 2, v};
    }
    // The far side first, which may be seen through the near one.
    for (const bool isFar : {true, false}) {
        for (uint32_t i = 0; i < rings * rings; i++) {
            const uint32_t place = i % rings;
            // Squares 12 to 35 of each ring come in the first round, the others in the second.
            // Each square passes exactly once, which fills the indices exactly.
            if ((place >= rings / 4 && place < rings * 3 / 4) != isFar) continue;
            for (const uint32_t step : {0u, row, 1u, 1u, row, row + 1})
                *index++ = static_cast<uint16_t>(i / rings * row + place + step);
        }
    }
    vertices.UnlockVertices(true);
    indices.UnlockIndices();
}

// Run for each ball. With 8 columns of 120, tile 11 begins at 360, 120.
void SetScene(D3DRenderDevice& device, const Grid& grid, uint32_t tile) {
    device.SetViewport(tile % grid.columns * grid.side, tile / grid.columns * grid.side, grid.side, grid.side);
    Matrix4 view, projection;
    view.SetTranslation(0, 0, 3.2f);
    projection.m[0] = projection.m[5] = 2.6f;
    // Makes the depth (z - 1) / z, which is 0 at distance 1 and nears 1 far away. The ball lies
    // between 2.2 and 4.2.
    projection.m[10] = projection.m[11] = 1;
    projection.m[14] = -1;
    projection.m[15] = 0;
    device.SetViewMatrix(view);
    device.SetProjectionMatrix(projection);
    device.SetWorldMatrix({});
    device.SetAmbientColor({0.42f, 0.47f, 0.59f, 1});
    // Otherwise each tile would add another sun.
    device.ClearLights();
    device.AddLight({.type = platform::LightType::Directional,
                     .diffuse = {0.95f, 0.76f, 0.52f, 1},
                     .specular = {1, 0.85f, 0.65f, 1},
                     .direction = {0.75f, -0.45f, 0.5f}});
}

std::vector<DataID> MaterialIds(const DatFileLocation& location) {
    DatFileOpenDesc desc;
    desc.name = RenderStage::DataFile;
    desc.directory = location.directory;
    desc.flags = DatReadOnly;
    DatFile file;
    std::vector<DataID> ids;
    // No file gives an empty list, and so a picture without balls.
    if (!file.Open(desc)) return ids;
    for (const uint32_t id : file.GetFileIds()) {
        if (TypeOfDataID(id) == Material::Type || TypeOfDataID(id) == MaterialInstance::Type) ids.push_back(id);
    }
    return ids;
}

void DrawBalls(D3DRenderDevice& device, const Grid& grid, const std::vector<DataID>& ids) {
    VertexBuffer vertices;
    IndexBuffer indices;
    FillBall(vertices, indices);
    // Once, before SetScene narrows the viewport to a tile, since Direct3D clears only inside the
    // viewport.
    device.Clear(RenderDevice::ClearTarget | RenderDevice::ClearDepth, {0.55f, 0.56f, 0.56f, 1}, 1);
    device.BeginScene();
    for (uint32_t i = 0; i < ids.size(); i++) {
        const bool isInstance = TypeOfDataID(ids[i]) == MaterialInstance::Type;
        const auto instance = isInstance ? FetchData<MaterialInstance>(ids[i]) : RefHandle<MaterialInstance>();
        const auto material = isInstance ? RefHandle<Material>() : FetchData<Material>(ids[i]);
        if (instance) (void)instance->Rebuild();
        // A bare pointer: instance and material above hold the object until it is drawn. If it is
        // null, the tile stays empty but keeps its number.
        Material* const drawn = isInstance ? instance ? instance->Drawn() : nullptr : material.Get();
        SetScene(device, grid, i);
        const bool isDrawn = drawn && vertices.DrawIndexed(indices, {.material = *drawn});
        std::printf("%u %08x%s\n", i + 1, ids[i], isDrawn ? "" : " cannot be drawn");
    }
    device.EndScene();
    device.Present();
}

int ShowMaterials(Verb::Arguments arguments) {
    if (arguments.size() < 1 || arguments.size() > 2) return Verb::Misused;
    RenderStage stage;
    if (!stage.OpenData()) return 1;
    if (arguments.size() > 1) GameClock::AdvanceTo(std::strtod(arguments[1], nullptr));
    // Needed before the device, whose size depends on how many balls there are.
    const std::vector<DataID> ids = MaterialIds(stage.location);
    const Grid grid(ids.size());
    if (!stage.CreateDevice(grid.Width(), grid.Width())) return 1;
    DrawBalls(*RenderDevice::Get()->AsD3DDevice(), grid, ids);
    return stage.SavePicture(arguments[0]) ? 0 : 1;
}

const Verb materials("materials", "PICTURE [SECONDS]: all materials in PROJECT_DAT, so long after the start",
                     ShowMaterials);

}  // namespace
