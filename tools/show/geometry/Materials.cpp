// Every material of the data files on a ball, in the light of a low sun and of a lamp.

#include <cmath>
#include <cstdio>
#include <cstring>

#include "client/data/ClientDatabase.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"
#include "core/GameClock.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/ImageFile.h"
#include "platform/win/MessageBox.h"
#include "tools/show/Verb.h"

namespace {

constexpr uint32_t TileSide = 200, TilesInRow = 5;
constexpr const char* DataFile = "vantor.dat";

struct Vertex {
    Vector position, normal;
    uint32_t color;
    Vector tangentS, tangentT, unused;
    float u, v;
};
constexpr uint32_t Format = 0x70000152;

void FillBall(VertexBuffer& vertices, IndexBuffer& indices) {
    constexpr uint32_t rings = 48, row = rings + 1;
    platform::Require(vertices.Init(row * row, Format), "there is memory for a ball");
    indices.Init(rings * rings * 6);
    auto* const vertex = reinterpret_cast<Vertex*>(vertices.LockVertices(0, row * row));
    auto* index = indices.LockIndices<uint16_t>();
    for (uint32_t i = 0; i < row * row; i++) {
        const float u = static_cast<float>(i % row) / rings, v = static_cast<float>(i / row) / rings;
        const float around = u * 6.28318f, down = v * 3.14159f;
        const Vector place{std::sin(around) * std::sin(down), -std::cos(around) * std::sin(down), std::cos(down)};
        const Vector along{std::cos(around), std::sin(around), 0};
        vertex[i] = {place, place, 0xFFFFFFFF, along, place.Cross(along) * -1, {}, u * 2, v};
    }
    // The far side first, which may be seen through the near one.
    for (const bool isFar : {true, false}) {
        for (uint32_t i = 0; i < rings * rings; i++) {
            const uint32_t place = i % rings;
            if ((place >= rings / 4 && place < rings * 3 / 4) != isFar) continue;
            for (const uint32_t step : {0u, row, 1u, 1u, row, row + 1})
                *index++ = static_cast<uint16_t>(i / rings * row + place + step);
        }
    }
    vertices.UnlockVertices(true);
    indices.UnlockIndices();
}

void SetScene(D3DRenderDevice& device, uint32_t tile) {
    device.SetViewport(tile % TilesInRow * TileSide, tile / TilesInRow * TileSide, TileSide, TileSide);
    Matrix4 view, projection;
    view.SetTranslation(0, 0, 3.2f);
    projection.m[0] = projection.m[5] = 2.6f;
    projection.m[10] = projection.m[11] = 1;
    projection.m[14] = -1;
    projection.m[15] = 0;
    device.SetViewMatrix(view);
    device.SetProjectionMatrix(projection);
    device.SetWorldMatrix({});
    device.SetAmbientColor({0.42f, 0.47f, 0.59f, 1});
    device.ClearLights();
    device.AddLight({.type = platform::LightType::Directional,
                     .diffuse = {0.95f, 0.76f, 0.52f, 1},
                     .specular = {1, 0.85f, 0.65f, 1},
                     .direction = {0.75f, -0.45f, 0.5f}});
}

std::vector<DataID> MaterialIds(const char* fileName) {
    DatFileLocation location;
    DatFileOpenDesc desc;
    desc.name = fileName;
    desc.flags = DatReadOnly;
    DatFile file;
    std::vector<DataID> ids;
    if (!DatFile::Locate(location, desc.name, {}, true)) return ids;
    desc.directory = location.directory;
    if (!file.Open(desc)) return ids;
    for (const uint32_t id : file.GetFileIds()) {
        if (TypeOfDataID(id) == Material::Type || TypeOfDataID(id) == MaterialInstance::Type) ids.push_back(id);
    }
    return ids;
}

void DrawBalls(D3DRenderDevice& device, const std::vector<DataID>& ids) {
    VertexBuffer vertices;
    IndexBuffer indices;
    FillBall(vertices, indices);
    device.Clear(RenderDevice::ClearTarget | RenderDevice::ClearDepth, {0.55f, 0.56f, 0.56f, 1}, 1);
    device.BeginScene();
    for (uint32_t i = 0; i < ids.size(); i++) {
        const bool isInstance = TypeOfDataID(ids[i]) == MaterialInstance::Type;
        const auto instance = isInstance ? FetchData<MaterialInstance>(ids[i]) : RefHandle<MaterialInstance>();
        const auto material = isInstance ? RefHandle<Material>() : FetchData<Material>(ids[i]);
        if (instance) (void)instance->Rebuild();
        Material* const drawn = isInstance ? instance ? instance->Drawn() : nullptr : material.Get();
        SetScene(device, i);
        const bool isDrawn = drawn && vertices.DrawIndexed(indices, {.material = *drawn});
        std::printf("%u %08x%s\n", i + 1, ids[i], isDrawn ? "" : " cannot be drawn");
    }
    device.EndScene();
    device.Present();
}

bool SavePicture(const std::string& path) {
    const RefHandle<Surface> shown = RenderDevice::Get()->CaptureFrontBuffer();
    if (!shown) return false;
    Surface opaque;
    if (!opaque.Create(shown->Width(), shown->Height(), static_cast<uint32_t>(platform::PixelCode::R8G8B8), true) ||
        !opaque.CopyFrom(*shown)) {
        return false;
    }
    SurfaceRect whole(opaque);
    std::string file;
    return whole.Lock(true) &&
           platform::EncodePng(
               {whole.Width(), whole.Height(), 3, whole.Pitch(), reinterpret_cast<std::byte*>(whole.Row(0))}, file) &&
           platform::WriteWholeFile(path, file);
}

int ShowMaterials(Verb::Arguments arguments) {
    if (arguments.size() < 1 || arguments.size() > 2) return Verb::Misused;
    platform::SetBoxAnswerer([](std::u16string_view text, std::u16string_view, uint32_t) {
        std::fprintf(stderr, "%s\n", platform::ToUtf8(text).c_str());
        return platform::BoxAnswer::Ok;
    });
    GameClock::Init();
    if (arguments.size() > 1) GameClock::AdvanceTo(std::strtod(arguments[1], nullptr));
    Preferences::Create();
    ChoiceOption textureDetail(OptionNamed("TextureDetail"));
    textureDetail.Select(4);
    const std::vector<DataID> ids = MaterialIds(DataFile);
    ClientDatabase database;
    if (!database.OpenDatFiles(DataFile, true)) {
        std::fprintf(stderr, "PROJECT_DAT names no folder with data files\n");
        return 1;
    }
    const auto rows = static_cast<uint32_t>((ids.size() + TilesInRow - 1) / TilesInRow);
    const WindowSettings window{.width = TileSide * TilesInRow, .height = TileSide * std::max(rows, 1u)};
    if (!RenderDriver::Create({}) || !RenderDevice::Create(window, {})) return 1;
    DrawBalls(*RenderDevice::Get()->AsD3DDevice(), ids);
    const bool isSaved = SavePicture(arguments[0]);
    if (!isSaved) std::fprintf(stderr, "%s cannot be written\n", arguments[0]);
    database.FlushCaches();
    RenderDevice::ReleaseFrameResources();
    return isSaved ? 0 : 1;
}

const Verb materials("materials", "PICTURE [SECONDS]: all materials in PROJECT_DAT, so long after the start",
                     ShowMaterials);

}  // namespace
