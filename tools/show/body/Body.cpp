// Somebody as he is seen: his body with all that hangs on it, as he moves, and from farther and farther away.
//
//     show body guard.png guard.vd walk.anm                # upper row: over a cycle; lower row: until he is out of sight
//     show body guard.png guard.vd stand.anm look.amod     # movements that bend others lie over the first one
//     show body table.png hermit_table.set
//
// In the upper row he looks at the red cross, which goes from his left to his right, if his movements let him. The
// yellow one is where a ray from the middle of the picture meets him; what it meets is told. Farther away the picture
// is enlarged, so that one sees how roughly he is drawn, and how he fades.

#include <cstdio>

#include "client/data/DataNames.h"
#include "client/data/FetchData.h"
#include "client/render/GraphicsOptions.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/body/LookAtController.h"
#include "client/scene/body/VisualObjectCache.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"

namespace {

constexpr uint32_t Across = 6, Wide = 170, High = 380;
constexpr float Distances[Across] = {0.02f, 0.05f, 0.1f, 0.5f, 0.96f, 0.995f};  // parts of the way out of sight
constexpr RGBAColor Grass{0.42f, 0.46f, 0.3f, 1}, Shade{0.5f, 0.54f, 0.62f, 1};

struct Owner final : IBodyOwner {
    const Position& GetPosition() const override { return place; }
    bool HasContact() const override { return true; }
    Plane GetContactPlane() const override { return {{0, 0, 1}, 0}; }

    const Position place{0, Frame()};
};

class BodyPicture {
public:
    BodyPicture(RenderFrame& inFrame, VisualObject& ofBody, std::vector<RefHandle<AnimData>> played)
        : frame(inFrame), body(ofBody), movements(std::move(played)) {
        body.MakeParameterTable();
        const BBox& box = body.GetBoundingBox();
        middle = box.GetCenter();
        size = box.GetHalfSize().Length();
    }

    void Draw(uint32_t column) {
        const float part = static_cast<float>(column) / Across;
        const Vector cross{(part - 0.4f) * 3, 1.5f, middle.z * 1.6f};
        Move(part, cross);
        const Vector eye = SetCamera(column, 0, 4 * size);
        DrawBody(4 * size);
        DrawCross(cross, {0.8f, 0.1f, 0.1f, 1});
        float distance;
        DataID mesh;
        const Ray ray = Ray::Between(eye, eye + (middle - eye) * 2);
        if (body.Root().PickNearest(ray, distance, mesh)) {
            DrawCross(ray.PointAt(distance), {0.95f, 0.85f, 0.1f, 1});
            std::printf("%3.0f %% of the cycle: the ray meets %08X after %.2f m\n", static_cast<double>(part * 100),
                        mesh, static_cast<double>(distance));
        }

        const float away = Distances[column] * body.GetDrawDistance({.isDynamic = true});
        SetCamera(column, 1, away);
        std::printf("%.1f m away: %s\n", static_cast<double>(away), DrawBody(away) ? "seen" : "not seen");
    }

private:
    void Move(float part, const Vector& cross) {
        constexpr float Soon = 1;
        LookAtController gaze;
        gaze.SetTarget(static_cast<InstanceID>(1), 0, body);
        (void)gaze.Update(
            Soon, body,
            {.position = owner.place, .height = body.GetHeight(), .target = {{Position(0, Frame(cross, {}))}}});
        std::vector<PlayedAnimation> playing;
        for (const auto& each : movements)
            playing.push_back({*each, 1, part, !playing.empty()});
        if (!playing.empty()) body.PlayPose(playing);
    }

    Vector SetCamera(uint32_t column, uint32_t row, float away) {
        RenderDevice::Get()->SetViewport(column * Wide, row * High, Wide, High);
        const Vector way = Vector{-0.55f, -0.8f, -0.22f}.Normalized();
        CameraView camera;
        camera.fieldOfView = 2 * std::atan(1.15f * size / away) / RadiansPerDegree;
        camera.current.frame.origin = middle - way * away;
        camera.current.frame.SetFacing(way);
        camera.nearDistance = away * 0.3f;
        camera.farDistance = away * 3 + 20;
        frame.SetCamera(camera);
        return camera.current.frame.origin;
    }

    bool DrawBody(float away) {
        const BodyView view{.position = owner.place, .distance = away, .isDynamic = true};
        RenderDevice& device = *RenderDevice::Get();
        frame.lights.SetSunLight(Vector{0.62f, -0.4f, -0.7f}.Normalized(), {1, 0.85f, 0.62f, 1}, 1, {1, 1, 1, 1},
                                 Shade);
        device.SetAmbientColor(Shade);
        frame.lights.SetupObjectLights(device, 0, owner.place, size, {});
        const float wide = 3 * size;
        frame.SetOriginCell(0);
        frame.SetWorldMatrix({});
        DrawGround(wide);
        body.AddShadow(frame, view);
        frame.shadows.DrawStencilShadows(frame, Shade);
        const bool isDrawn = body.Draw(frame, view);
        frame.SetWorldMatrix({});
        return isDrawn;
    }

    // Shadows fall on what has a depth.
    static void DrawGround(float wide) {
        Material material;
        MaterialLayer& layer = material.layers.emplace_back();
        layer.features = shader_feature::Lit;
        layer.ambient = layer.diffuse = Grass;
        VertexBuffer vertices;
        if (!vertices.Init(4, 0x12)) return;
        auto* place = reinterpret_cast<Vector*>(vertices.LockVertices(0, 4));
        for (const auto& [x, y] : {std::pair{-wide, -wide}, {wide, -wide}, {-wide, wide}, {wide, wide}}) {
            *place++ = {x, y, 0};
            *place++ = {0, 0, 1};
        }
        vertices.UnlockVertices(true);
        (void)vertices.DrawRange(0, 2, {.material = material, .type = platform::Primitive::TriangleStrip});
    }

    void DrawCross(const Vector& place, const RGBAColor& color) {
        for (const Vector& arm : {Vector{0.05f, 0, 0}, {0, 0.05f, 0}, {0, 0, 0.05f}})
            (void)frame.DrawLine(place - arm, place + arm, color, false);
    }

    RenderFrame& frame;
    VisualObject& body;
    const Owner owner;
    const std::vector<RefHandle<AnimData>> movements;
    Vector middle;
    float size;
};

int ShowBody(Verb::Arguments arguments) {
    if (arguments.size() < 2) return Verb::Misused;
    RenderStage stage;
    constexpr uint32_t Best = 5;
    if (!stage.OpenData()) return 1;
    graphics_options::Register();
    graphics_options::ApplyPreset(Best);
    if (!stage.CreateDevice(Across * Wide, 2 * High)) return 1;
    VisualObjectCache bodies;
    Owner owner;
    DataID id = FindDataIDByNameOfType(arguments[1], VisualDesc::Type);
    if (!id) id = FindDataIDByNameOfType(arguments[1], SetupData::Type);
    RefHandle<VisualObject> body = bodies.GetVisualObject(&owner, id, false);
    if (!body) return std::fprintf(stderr, "there is no body %s\n", arguments[1]), 1;
    std::vector<RefHandle<AnimData>> movements;
    for (const char* const name : arguments.subspan(2)) {
        movements.push_back(FetchData<AnimData>(FindDataIDByNameOfType(name, AnimData::Type)));
        if (!movements.back()) return std::fprintf(stderr, "there is no movement %s\n", name), 1;
    }
    {
        RenderFrame frame;
        if (!frame.Init()) return 1;
        frame.SetClearColor({0.74f, 0.78f, 0.8f, 0});
        frame.BeginFrame(RenderFrame::ClearAll);
        BodyPicture picture(frame, *body, std::move(movements));
        for (uint32_t column = 0; column < Across; column++)
            picture.Draw(column);
        (void)frame.EndFrame();
    }
    body.Release();
    return stage.SavePicture(arguments[0]) ? 0 : 1;
}

const Verb bodyVerb("body", "PICTURE BODY.vd [MOVEMENT...]: somebody with what he holds, as he moves, and far away",
                    ShowBody);

}  // namespace
