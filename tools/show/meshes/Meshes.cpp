// Things side by side, each on a patch of ground in the low sun, with its rougher levels behind it.

#include <cstdio>

#include "client/render/frame/RenderFrame.h"
#include "client/render/meshes/Mesh.h"
#include "client/render/meshes/SetupData.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"

namespace {

// Draws setups in square tiles of one picture, each with its detail levels in a row going back.
// ShowMeshes opens the data, collects the ids, picks the largest tile with which all of them fit,
// and only then creates the device and draws. A thing's index in the list decides both its tile
// and its printed number. SetScene, DrawGround and SelectLod work in that order for each tile, as
// the ground and the levels use the viewport, camera and light set before.
constexpr uint32_t PictureWidth = 1020, PictureHeight = 760;  // which any display has

std::vector<DataID> SetupIds(const DatFileLocation& location, Verb::Arguments names) {
    DatFileOpenDesc desc;
    desc.name = RenderStage::DataFile;
    desc.directory = location.directory;
    desc.flags = DatReadOnly;
    DatFile file;
    std::vector<DataID> ids;
    for (const char* const name : names) {
        const DataID id = FindDataIDByNameOfType(name, SetupData::Type);
        if (!id) std::fprintf(stderr, "there is no %s\n", name);
        if (id) ids.push_back(id);
    }
    // The data file is searched only when no names were given. If names were given and none was
    // found, the list stays empty and does not turn into everything. A file that cannot be opened
    // gives an empty list too.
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
    // The distance grows with half the diagonal, so small and big things fill their tiles about
    // alike: half a diagonal of 1 puts the eye 3.3 away. Near and far planes scale with it, and
    // the far one leaves room for the rougher levels.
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
    // Without a buffer the thing is still drawn, just with no ground.
    if (!vertices.Init(4, 0x12)) return;
    const float size = box.GetHalfSize().Length() * 12;
    auto* place = reinterpret_cast<Vector*>(vertices.LockVertices(0, 4));
    // Each corner is written as two Vectors, its place and a normal pointing up, which the format
    // given to Init has to match. The corners go in zigzag, as a strip of two triangles needs;
    // walking round the square would fold it.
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
    // Cleared once, before a tile sets its viewport, so the whole picture gets the colour and no
    // tile wipes another.
    frame.BeginFrame(RenderFrame::ClearAll);
    for (uint32_t i = 0; i < ids.size(); i++) {
        const RefHandle<SetupData> setup = FetchData<SetupData>(ids[i]);
        // Only the first part of a setup is shown. A missing setup or one without parts gives no
        // mesh, the box then stays empty, and the test below skips the thing before the mesh is
        // used.
        const RefHandle<Mesh> mesh = setup && !setup->parts.empty() ? GetMeshData(setup->parts[0]) : RefHandle<Mesh>();
        std::printf("%u %s", i + 1, GetDataIDName(ids[i]).Text());
        BBox box;
        if (mesh) mesh->GetSavedBounds(box);
        if (box.IsEmpty()) {
            std::printf(" cannot be had\n");
            continue;
        }
        const auto levels = static_cast<uint32_t>(mesh->data->levels->levels.size());
        // Parts that reach deep into the ground would otherwise widen the box and push the camera
        // away.
        box.min.z = std::max(box.min.z, -0.3f);
        // With a side of 380 there are 2 columns, so thing 3, counted from 0, goes to column 1 of
        // row 1.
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
            // Level 0 stands at the origin and each rougher one 4.5 half diagonals farther, a
            // little aside from the line of sight so that the nearer one does not cover it.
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

int ShowMeshes(Verb::Arguments arguments) {
    if (arguments.empty()) return Verb::Misused;
    RenderStage stage;
    if (!stage.OpenData()) return 1;
    const std::vector<DataID> ids = SetupIds(stage.location, arguments.subspan(1));
    uint32_t side = PictureHeight;
    // Columns and rows are whole numbers, so the side shrinks until enough whole tiles fit: three
    // things end at 380 with 2 by 2 tiles, one of them empty.
    while ((PictureWidth / side) * (PictureHeight / side) < ids.size())
        side--;
    if (!stage.CreateDevice(PictureWidth, PictureHeight)) return 1;
    DrawThings(*RenderDevice::Get()->AsD3DDevice(), ids, side);
    return stage.SavePicture(arguments[0]) ? 0 : 1;
}

const Verb meshes("meshes", "PICTURE [THING.set...]: things, or all of them, with their levels of detail", ShowMeshes);

}  // namespace
