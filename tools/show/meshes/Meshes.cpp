// Things side by side, each on a patch of ground in the low sun, with its rougher levels behind it.

#include <cstdio>
#include <cstring>

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/render/frame/RenderFrame.h"
#include "client/render/meshes/Mesh.h"
#include "client/render/meshes/SetupData.h"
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

constexpr uint32_t PictureWidth = 1020, PictureHeight = 760;  // which any display has
constexpr const char* DataFile = "vantor.dat";

std::vector<DataID> SetupIds(const DatFileLocation& location, Verb::Arguments names) {
    DatFileOpenDesc desc;
    desc.name = DataFile;
    desc.directory = location.directory;
    desc.flags = DatReadOnly;
    DatFile file;
    std::vector<DataID> ids;
    for (const char* const name : names) {
        const DataID id = FindDataIDByNameOfType(name, SetupData::Type);
        if (!id) std::fprintf(stderr, "there is no %s\n", name);
        if (id) ids.push_back(id);
    }
    if (!names.empty() || !file.Open(desc)) return ids;
    for (const uint32_t id : file.GetFileIds()) {
        if (TypeOfDataID(id) == SetupData::Type) ids.push_back(id);
    }
    return ids;
}

void SetScene(D3DRenderDevice& device, RenderFrame& frame, const BBox& box, uint32_t side, uint32_t column,
              uint32_t row) {
    device.SetViewport(column * side, row * side, side, side);
    const Vector middle = box.GetCenter(), half = box.GetHalfSize();
    // From the right of its front, a little above the ground.
    const Vector way = Vector{-0.5f, -0.86f, -0.24f}.Normalized();
    CameraView camera;
    camera.fieldOfView = 34;
    camera.current.frame.origin = middle - way * (half.Length() * 3.1f + 0.2f);
    camera.current.frame.SetFacing(way);
    camera.nearDistance = half.Length() * 0.2f;
    camera.farDistance = half.Length() * 40 + 100;
    frame.SetCamera(camera);
    device.SetAmbientColor({0.42f, 0.47f, 0.59f, 1});
    device.ClearLights();
    device.AddLight({.type = platform::LightType::Directional,
                     .diffuse = {1, 0.8f, 0.55f, 1},
                     .specular = {1, 0.85f, 0.65f, 1},
                     .direction = {0.72f, -0.5f, -0.55f}});
}

void DrawGround(RenderFrame& frame, const BBox& box) {
    Material material;
    MaterialLayer& layer = material.layers.emplace_back();
    layer.features = shader_feature::Lit;
    layer.ambient = layer.diffuse = {0.42f, 0.45f, 0.27f, 1};
    VertexBuffer vertices;
    if (!vertices.Init(4, 0x12)) return;
    const float size = box.GetHalfSize().Length() * 12;
    auto* place = reinterpret_cast<Vector*>(vertices.LockVertices(0, 4));
    for (const auto& [x, y] : {std::pair{-1.0f, -1.0f}, {1.0f, -1.0f}, {-1.0f, 1.0f}, {1.0f, 1.0f}}) {
        *place++ = box.GetCenter().Horizontal() + Vector{x * size, y * size, 0};
        *place++ = {0, 0, 1};
    }
    vertices.UnlockVertices(true);
    frame.SetWorldMatrix({});
    (void)vertices.DrawRange(0, 2, {.material = material, .type = platform::Primitive::TriangleStrip});
}

void DrawThings(D3DRenderDevice& device, const std::vector<DataID>& ids, uint32_t side) {
    RenderFrame frame;
    if (!frame.Init()) return;
    frame.SetClearColor({0.74f, 0.72f, 0.68f, 1});
    frame.BeginFrame(RenderFrame::ClearAll);
    for (uint32_t i = 0; i < ids.size(); i++) {
        const RefHandle<SetupData> setup = FetchData<SetupData>(ids[i]);
        const RefHandle<Mesh> mesh = setup && !setup->parts.empty() ? GetMeshData(setup->parts[0]) : RefHandle<Mesh>();
        std::printf("%u %s", i + 1, GetDataIDName(ids[i]).Text());
        BBox box;
        if (mesh) mesh->GetSavedBounds(box);
        if (box.IsEmpty()) {
            std::printf(" cannot be had\n");
            continue;
        }
        const auto levels = static_cast<uint32_t>(mesh->data->levels->levels.size());
        box.min.z = std::max(box.min.z, -0.3f);
        SetScene(device, frame, box, side, i % (PictureWidth / side), i / (PictureWidth / side));
        DrawGround(frame, box);
        bool isDrawn = true;
        for (uint32_t level = 0; level < levels; level++) {
            uint32_t triangles = 0;
            for (const DynamicBuffer& batch : mesh->data->levels->levels[level].entries)
                triangles += batch.indices->Count() / 3;
            std::printf(" %u", triangles);
            // The rougher ones stand far behind, as they are meant to be seen.
            Matrix4 place;
            const float away = box.GetHalfSize().Length() * 4.5f * static_cast<float>(level);
            place.SetTranslation(-away * 0.72f, -away, 0);
            isDrawn &= mesh->SelectLod(
                frame, place,
                {.detail = levels > 1 ? 1 - static_cast<float>(level) / static_cast<float>(levels - 1) : 1});
        }
        std::printf(" triangles, %u polygons%s\n", mesh->data->polygons.Count(), isDrawn ? "" : ", not all drawn");
    }
    (void)frame.EndFrame();
}

bool SavePicture(const std::string& path) {
    const RefHandle<Surface> shown = RenderDevice::Get()->CaptureFrontBuffer();
    Surface opaque;
    if (!shown ||
        !opaque.Create(shown->Width(), shown->Height(), static_cast<uint32_t>(platform::PixelCode::R8G8B8), true) ||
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

int ShowMeshes(Verb::Arguments arguments) {
    if (arguments.empty()) return Verb::Misused;
    platform::SetBoxAnswerer([](std::u16string_view text, std::u16string_view, uint32_t) {
        std::fprintf(stderr, "%s\n", platform::ToUtf8(text).c_str());
        return platform::BoxAnswer::Ok;
    });
    GameClock::Init();
    Preferences::Create();
    ChoiceOption(OptionNamed("TextureDetail")).Select(4);
    DatFileLocation location;
    DIDNameService names;
    ClientDatabase database;
    if (!DatFile::Locate(location, DataFile, {}, true) ||
        !names.Read(PString::Concat(location.directory, DIDNameService::FileName)) ||
        !database.OpenDatFiles(DataFile, true)) {
        std::fprintf(stderr, "PROJECT_DAT names no folder with data files\n");
        return 1;
    }
    const std::vector<DataID> ids = SetupIds(location, arguments.subspan(1));
    uint32_t side = PictureHeight;
    while ((PictureWidth / side) * (PictureHeight / side) < ids.size())
        side--;
    const WindowSettings window{.width = PictureWidth, .height = PictureHeight};
    if (!RenderDriver::Create({}) || !RenderDevice::Create(window, {})) return 1;
    DrawThings(*RenderDevice::Get()->AsD3DDevice(), ids, side);
    const bool isSaved = SavePicture(arguments[0]);
    if (!isSaved) std::fprintf(stderr, "%s cannot be written\n", arguments[0]);
    database.FlushCaches();
    RenderDevice::ReleaseFrameResources();
    return isSaved ? 0 : 1;
}

const Verb meshes("meshes", "PICTURE [THING.set...]: things, or all of them, with their levels of detail", ShowMeshes);

}  // namespace
