// Effects as time goes by, on uneven ground in the light that suits them.

#include <array>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>

#include "client/render/effects/DecalManager.h"
#include "client/render/effects/ParticleSystem.h"
#include "client/render/effects/StreakSet.h"
#include "client/render/frame/RenderFrame.h"
#include "client/render/meshes/Mesh.h"
#include "client/render/meshes/SetupData.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"

namespace {

constexpr uint32_t PictureWidth = 1020, PictureHeight = 760;  // which any display has
constexpr uint32_t Moments = 4;
constexpr uint32_t Cell = 1;  // of a world without a land

// The name is looked up in the data files. The place is relative to the ground, whose height
// OnGround adds.
struct Thing {
    const char* name;
    Vector place;
    float heading = 0;  // degrees
};
// The moments have to ascend, because Sheet::Draw runs one clock through them and never sets it
// back. If eyes is not empty, it replaces eye and needs an entry for each moment, since
// Stage::Draw indexes it by the moment's number.
struct Scene {
    const char* name;
    std::vector<Thing> things, particles;
    Vector eye, target;
    float fieldOfView;
    std::array<double, Moments> moments;  // seconds
    bool isAtNight = false;
    std::vector<Vector> eyes = {};  // one for each moment, where the viewer walks
};

const std::vector<Scene>& Scenes() {
    // Built at the first call and then kept, so the pointers that ShowEffects collects and the
    // reference in Stage stay valid.
    static const std::vector<Scene> scenes = {
        {"smoke",
         {{"cottage_bees.set", {}}},
         {{"chimney_smoke.psdesc", {2.6f, 0, 5.6f}}},
         {-9, 26, 4},
         {3, 0, 6},
         42,
         {0.1, 2, 6, 15}},
        {"forge",
         {{"smithy.set", {}}},
         {{"forge_sparks.psdesc", {4.1f, 0.6f, 0.76f}}},
         {8.6f, -1, 1.75f},
         {3.8f, 0.2f, 0.75f},
         34,
         {0.1, 0.25, 0.5, 3.2},
         true},
        {"wheel",
         {{"mill_wheel.set", {}}},
         {{"wheel_spray.psdesc", {1.2f, 0, 0.1f}}},
         {5.5f, 9, 2},
         {0.8f, 0, 1.2f},
         32,
         {0.1, 0.6, 1.2, 3}},
        {"fireflies",
         {{"heather_tuft.set", {1, 2, 0}}, {"heather_tuft.set", {-2, 0.5f, 0}}, {"thorn_bush.set", {-3, -3, 0}}},
         {{"fireflies.psdesc", {}}},
         {0, 8, 1.7f},
         {0, 0, 0.9f},
         40,
         {0.1, 1, 2, 4},
         true},
        {"dust", {}, {{"step_dust.psdesc", {}}}, {0.7f, 2.2f, 0.9f}, {0, 0, 0.2f}, 34, {0.07, 0.2, 0.5, 1}},
        {"torch",
         {{"mine_mouth.set", {0, -4, 0}}},
         {{"torch_fire.psdesc", {0, 0, 1.5f}}},
         {0.6f, 4, 1.8f},
         {0, 0, 1.6f},
         32,
         {0.1, 0.5, 1, 1.3},
         true},
        {"hearth",
         {},
         {{"hearth_fire.psdesc", {0, 0, 0.4f}}, {"lamp_glow.psdesc", {1, 0, 1.4f}}},
         {0.4f, 3.6f, 1.1f},
         {0.4f, 0, 0.9f},
         40,
         {0.5, 1, 1.6, 3},
         true},
        {"blade", {{"axe.set", {}}}, {}, {0.5f, 4.2f, 1.6f}, {0, 0, 1.25f}, 40, {0.17, 0.24, 0.32, 0.5}},
        {"steps", {}, {}, {16.7f, -2.1f, 1.6f}, {15.9f, -0.4f, 0.1f}, 40, {0.9, 2.7, 7, 9.4}},
        {"shadow",
         {{"well.set", {}}, {"pot.set", {2.1f, 1, 0}}, {"birch_slim.set", {-3, 1, 0}}},
         {},
         {},
         {0, 0, 1},
         40,
         {0.1, 0.2, 0.3, 0.4},
         false,
         {{9, 20, 6}, {5, 8, 3.5f}, {3.4f, 2.6f, 1}, {2.6f, -1.9f, 0.9f}}},
    };
    return scenes;
}

// Flat where things stand, and rolling around them.
class Ground final : public MarkedGround {
public:
    // Squares along one edge. The 121 * 121 = 14641 corners fit the 16-bit indices; a much larger
    // Side would not. With Step the land reaches from -24 to 24 both ways.
    static constexpr int32_t Side = 120;
    static constexpr float Step = 0.4f;

    static float HeightAt(float x, float y) {
        // 0 up to 7 from the middle, 1 from 14 on, and linear between: at a distance of 10.5 it is
        // 0.5, so the waves have half their height there.
        const float far = std::clamp(std::hypot(x, y) / 7 - 1, 0.0f, 1.0f);
        return far * (0.15f * std::sin(x * 1.9f) * std::sin(y * 1.6f + 1) +
                      0.6f * std::sin(x * 0.23f + 1) * std::cos(y * 0.31f));
    }
    // Column and row 60 lie at the middle. Numbers below 0 or above Side work too, because the
    // height is computed and not looked up; the normals at the edge and CollectTriangles make use
    // of that.
    static Vector Corner(int32_t column, int32_t row) {
        const float x = static_cast<float>(column - Side / 2) * Step, y = static_cast<float>(row - Side / 2) * Step;
        return {x, y, HeightAt(x, y)};
    }

    explicit Ground(const char* materialName) {
        material = FetchData<MaterialInstance>(FindDataIDByNameOfType(materialName, MaterialInstance::Type));
        if (!vertices.Init((Side + 1) * (Side + 1), ParticleVertex::Format)) return;
        indices.Init(Side * Side * 6);
        auto* vertex = reinterpret_cast<ParticleVertex*>(vertices.LockVertices(0, vertices.Count()));
        auto* index = indices.LockIndices<uint16_t>();
        for (int32_t row = 0; row <= Side; row++) {
            for (int32_t column = 0; column <= Side; column++) {
                const Vector place = Corner(column, row);
                // The slope between the neighbours on both sides, first along x, then along y; in
                // this order the cross product points up. At the edge the neighbours lie outside
                // the mesh, but Corner still knows them.
                const Vector normal = (Corner(column + 1, row) - Corner(column - 1, row))
                                          .Cross(Corner(column, row + 1) - Corner(column, row - 1));
                *vertex++ = {place, normal.Normalized(), 0xFFFFFFFF, place.x / 3, place.y / 3};
                // The last row and column have corners but begin no square, which is why there are
                // Side * Side * 6 indices for more corners than that many squares.
                if (row == Side || column == Side) continue;
                // Two triangles for each square, split from its corner to the one diagonally
                // opposite: the first square gives 0, 1, 122 and 0, 122, 121. CollectTriangles has
                // to split the squares the same way, or its triangles would leave the drawn
                // surface where the land is uneven.
                for (const int32_t step : {0, 1, Side + 2, 0, Side + 2, Side + 1})
                    *index++ = static_cast<uint16_t>(row * (Side + 1) + column + step);
            }
        }
        vertices.UnlockVertices(true);
        indices.UnlockIndices();
    }
    void Draw(RenderFrame& frame) {
        frame.SetWorldMatrix({});
        if (material && material->Rebuild()) (void)vertices.DrawIndexed(indices, {.material = *material->Drawn()});
    }
    // Gives the triangles of the squares that the range around the place touches in x and y. They
    // come from Corner and not from the vertex buffer, so nothing has to be locked. The cell of
    // the place is not looked at.
    void CollectTriangles(const Position& place, float radius, std::vector<GroundTriangle>& out) const override {
        const auto range = [radius](float middle) {
            // Rounds down to the square that holds each end of the range. Around 0 with a radius
            // of 0.5 the ends are -1.25 and 1.25 steps, which gives the squares -2 to 1, or 58 to
            // 61 counted from the edge.
            return std::pair(static_cast<int32_t>(std::floor((middle - radius) / Step)) + Side / 2,
                             static_cast<int32_t>(std::floor((middle + radius) / Step)) + Side / 2);
        };
        const auto [left, right] = range(place.frame.origin.x);
        const auto [near, far] = range(place.frame.origin.y);
        for (int32_t row = near; row <= far; row++) {
            for (int32_t column = left; column <= right; column++) {
                const Vector corners[] = {Corner(column, row), Corner(column + 1, row), Corner(column + 1, row + 1),
                                          Corner(column, row + 1)};
                out.push_back({{corners[0], corners[1], corners[2]}});
                out.push_back({{corners[0], corners[2], corners[3]}});
            }
        }
    }

private:
    RefHandle<MaterialInstance> material;
    VertexBuffer vertices;
    IndexBuffer indices;
};

// Plays one scene, a frame for each call of Draw. It keeps references to the frame, the ground and
// the scene, which have to outlive it. The times given to Draw must not go back, since footprints
// and particles build on the frames before.
class Stage {
public:
    Stage(RenderFrame& picture, Ground& land, const Scene& ofScene) : frame(picture), ground(land), scene(ofScene) {
        for (const Thing& each : scene.things) {
            const RefHandle<SetupData> setup = FetchData<SetupData>(FindDataIDByNameOfType(each.name, SetupData::Type));
            // A thing without a setup is left out, so things can be shorter than the scene's list.
            // Of a setup only the first part is shown.
            if (!setup || setup->parts.empty()) continue;
            Matrix4 place;
            place.SetRotationZ(-each.heading * RadiansPerDegree);
            // Row 3 of the matrix holds the translation, so it is set after the rotation.
            place.SetRow(3, OnGround(each.place));
            things.push_back({GetMeshData(setup->parts[0]), place});
        }
        for (const Thing& each : scene.particles) {
            const DataID id = FindDataIDByNameOfType(each.name, ParticleEmitterDesc::Type);
            if (RefHandle<ParticleSystem> system = ParticleSystem::Acquire(id, false)) {
                system->SetStopsWhenReleased(true);  // with its scene
                systems.push_back({system, Position(Cell, Frame(OnGround(each.place), {}))});
            } else {
                std::fprintf(stderr, "there is no %s\n", each.name);
            }
        }
        // Comes before the first Draw, in which Step may already make marks.
        marks.SetGround(&ground);
        // Needs the axe, because Swing moves things[0]. Draw asks only whether blade is set, so
        // blade must stay null when the axe is missing.
        if (IsNamed("blade") && !things.empty()) {
            const DataID ribbon = FindDataIDByNameOfType("ribbon.mi", MaterialInstance::Type);
            blade = &streaks.AddStreak({.left = {0, 0.92f, 0},
                                        .right = {0.1f, 1.28f, 0},
                                        .fadeTime = 0.28f,
                                        .segmentLength = 0.05f,
                                        .color = {0.75f, 0.85f, 1, 0.5f},
                                        .materialId = ribbon});
        }
    }

    // Draws the picture of one moment.
    void Draw(double time, uint32_t moment, const platform::PixelRect& cell) {
        D3DRenderDevice& device = *RenderDevice::Get()->AsD3DDevice();
        frame.BeginFrame(0);
        device.SetViewport(cell.left, cell.top, cell.right - cell.left, cell.bottom - cell.top);
        const RGBAColor sky = scene.isAtNight ? RGBAColor{0.09f, 0.11f, 0.17f, 1} : RGBAColor{0.72f, 0.75f, 0.77f, 1};
        // The colour is not cleared here. The sky drawn below replaces it with the factors One and
        // Zero, source times 1 plus old picture times 0, so nothing remains of the frame drawn
        // into the same cell a tick earlier.
        device.Clear(RenderDevice::ClearDepth | RenderDevice::ClearStencil, {}, 1);
        (void)frame.DrawScreenTexture({}, sky, platform::BlendFactor::One, platform::BlendFactor::Zero);
        SetCamera(device, scene.eyes.empty() ? scene.eye : scene.eyes[moment]);
        ground.Draw(frame);
        if (scene.isAtNight && !scene.particles.empty()) LightUp(device);
        // Before the loop over the things, which takes the matrix that Swing sets.
        if (blade) Swing(time);
        for (const auto& [mesh, place] : things) {
            // In the shadow scene this round only adds shadows. SelectLod for these meshes waits
            // until DrawStencilShadows is done, so that the shadows are laid on the ground before
            // the things come.
            if (IsNamed("shadow")) {
                if (mesh) (void)mesh->AddShadow(frame, place, {});
            } else if (mesh) {
                (void)mesh->SelectLod(frame, place, {});
            }
        }
        // Before the marks are drawn, so that a new footprint is in the picture of the same frame.
        if (IsNamed("steps")) Step(time);
        marks.ExpireAll();
        marks.Draw(frame);
        frame.shadows.DrawStencilShadows(frame);
        for (const auto& [mesh, place] : things) {
            if (IsNamed("shadow") && mesh) (void)mesh->SelectLod(frame, place, {});
        }
        // Each system gets its place again with the number of this frame before UpdateAll moves
        // the particles on.
        for (const auto& [system, place] : systems)
            system->Place(frame.FrameNumber(), place);
        ParticleSystem::UpdateAll(frame);
        streaks.Update();
        streaks.Draw(frame);
        (void)frame.EndFrame();
    }
    // Counts the systems of the scene's own list. The dust that Step starts with PlayAt is not
    // among them, so the steps scene reports 0.
    uint32_t LiveParticles() const {
        uint32_t count = 0;
        for (const auto& [system, place] : systems)
            count += system->LiveParticles();
        return count;
    }

private:
    // The behaviour of several scenes hangs on their names: renaming blade, steps, shadow or
    // fireflies in Scenes() alone would quietly drop what is special about them.
    bool IsNamed(const char* name) const { return std::strcmp(scene.name, name) == 0; }
    static Vector OnGround(const Vector& place) { return place + Vector{0, 0, Ground::HeightAt(place.x, place.y)}; }

    void SetCamera(D3DRenderDevice& device, const Vector& eye) {
        CameraView camera;
        camera.fieldOfView = scene.fieldOfView;
        camera.current = Position(Cell, Frame(eye, {}));
        camera.current.frame.SetFacing(scene.target - eye);
        frame.SetCamera(camera);
        frame.SetOriginCell(Cell);
        const bool isNight = scene.isAtNight;
        const RGBAColor ambient = isNight ? RGBAColor{0.13f, 0.16f, 0.25f, 1} : RGBAColor{0.42f, 0.47f, 0.59f, 1};
        const RGBAColor sun = isNight ? RGBAColor{0.16f, 0.19f, 0.28f, 1} : RGBAColor{1, 0.8f, 0.55f, 1};
        device.SetFog(false, ambient, 0, 1);
        // The frame is used again for each tick. Without this, the lamp that LightUp adds each
        // time would pile up.
        frame.lights.ClearLights();
        frame.lights.SetSunLight({0.62f, -0.45f, -0.64f}, sun, 1, sun, ambient);
        device.SetAmbientColor(ambient);
        frame.lights.SetupObjectLights(device, Cell, Position(Cell, Frame()), 1, {});
    }

    // Whatever glows at night lights what is near.
    void LightUp(D3DRenderDevice& device) {
        const RefHandle<Light> light = MakeRef<Light>();
        light->cellId = Cell;
        // Beside the first system only: with both systems of the hearth loaded, the light is at
        // the fire and not at the lamp.
        light->position = systems[0].second.frame.origin + Vector{0.2f, -0.3f, 0.5f};
        light->diffuse = IsNamed("fireflies") ? RGBAColor{0.2f, 0.24f, 0.08f, 1} : RGBAColor{1, 0.55f, 0.2f, 1};
        light->range = Waveform(7);
        light->intensity = Waveform(1);
        frame.lights.AddLight(light, true);
        // SetCamera set up the object lights before this light existed, so they are set up again
        // with it.
        frame.lights.SetupObjectLights(device, Cell, systems[0].second, 1, {});
    }

    // From the upper right to the lower left.
    void Swing(double time) {
        // Runs from 0 at 0.05 s to 1 at 0.35 s and is then eased, slow at both ends. At 0.2 s part
        // and eased are both 0.5, which makes the angle -1.9 + 1.7 = -0.2.
        const double part = std::clamp((time - 0.05) / 0.3, 0.0, 1.0), eased = part * part * (3 - 2 * part);
        const auto angle = static_cast<float>(-1.9 + eased * 3.4);
        Frame frameOfBlade(Vector{0, 0, 1.25f}, {});
        frameOfBlade.SetFacing(Vector{-std::sin(angle), 0.35f, std::cos(angle) - 0.2f});
        Matrix4 alongTheArm;
        alongTheArm.SetTranslation(0, 0.9f, 0);
        // The left matrix acts first: the axe is pushed 0.9 out along the arm and then turned with
        // it. The streak is attached to the unpushed frame, so its edges at 0.92 and 1.28 lie at
        // 0.02 and 0.38 of the axe's own length.
        things[0].second = alongTheArm * frameOfBlade.ToMatrix();
        blade->Attach(frame.FrameNumber(), Position(Cell, frameOfBlade));
    }
    // A foot after the other, three steps a second; the eighth is the last.
    void Step(double time) {
        constexpr double pace = 0.3;
        // Step n is due at n * 0.3 s, the first at once and number 8 at 2.4 s. As a loop it
        // catches up if a frame covers more than one step, and stepsTaken keeps a step from being
        // made twice.
        for (; stepsTaken < 9 && time >= stepsTaken * pace; stepsTaken++) {
            const float side = stepsTaken % 2 ? 0.14f : -0.14f;
            const Vector way = Vector{0.45f, 1, 0}.Normalized();
            // From 2.2 before the middle of the path to 2.76 behind it. The path lies more than 14
            // from the middle of the land, where the ground rolls at full height.
            const float far = static_cast<float>(stepsTaken) * 0.62f - 2.2f;
            // The vector {way.y, -way.x, 0} points to the right of the way, so the even steps with
            // their negative side fall on the left.
            const Vector place = OnGround(Vector{16, 0, 0} + way * far + Vector{way.y, -way.x, 0} * side);
            // The lifetime of 8 s is shorter than the scene: print 0 runs out at 8 s and print 4
            // at about 9.2 s, both before the last moment at 9.4 s.
            const DecalRequest print{.materialId = FindDataIDByNameOfType("footprint.mi", MaterialInstance::Type),
                                     .lifetime = 8,
                                     .size = {0.68f, 0.68f, 0.68f},
                                     .direction = way,
                                     .color = {1, 1, 1, 0.55f}};
            if (!marks.CreateDecal(Position(Cell, Frame(place, {})), print)) std::fprintf(stderr, "no mark\n");
            (void)ParticleSystem::PlayAt(FindDataIDByNameOfType("step_dust.psdesc", ParticleEmitterDesc::Type),
                                         Position(Cell, Frame(place, {})));
        }
    }

    RenderFrame& frame;
    Ground& ground;
    const Scene& scene;
    std::vector<std::pair<RefHandle<Mesh>, Matrix4>> things;
    std::vector<std::pair<RefHandle<ParticleSystem>, Position>> systems;
    StreakSet streaks;
    // Points into streaks and stays null in scenes without a blade.
    Streak* blade = nullptr;
    DecalManager marks;
    int stepsTaken = 0;
};

// Up to three scenes show all of their moments, more of them one each.
class Sheet {
public:
    // The rows are rounded up. One scene gives 2 columns and (4 + 1) / 2 = 2 rows, three give 4
    // columns and 3 rows, and ten give 3 columns and (10 + 2) / 3 = 4 rows.
    explicit Sheet(uint32_t scenes)
        : isWhole(scenes <= 3),
          columns(scenes == 1 ? 2
                  : isWhole   ? Moments
                              : 3),
          rows((scenes * (isWhole ? Moments : 1) + columns - 1) / columns) {}

    void Draw(RenderFrame& frame, Ground& ground, const Scene& scene) {
        constexpr double tick = 1 / 30.0;
        // Where a scene has a single cell, it shows the third of its moments.
        constexpr uint32_t best = 2;
        // The game clock runs on from scene to scene while the scene's own time begins at 0, so
        // the clock is never set back.
        const double start = GameClock::GameTime();
        // Gone at the end of this call. Its systems stop when released, or else UpdateAll would go
        // on with them in the next scene.
        Stage stage(frame, ground, scene);
        std::printf("%s:", scene.name);
        double time = 0;
        for (uint32_t i = isWhole ? 0 : best; i < (isWhole ? Moments : best + 1); i++, drawn++) {
            // Each tick is drawn into the same cell, and the last one before the moment stays: for
            // 0.25 s that is the tick at about 0.233 s. The time is not reset for the next moment,
            // so the particles go on from where they were.
            for (; time < scene.moments[i]; time += tick) {
                GameClock::AdvanceTo(start + time);
                stage.Draw(time, i, NextCell());
            }
            std::printf(" %u particles after %g s", stage.LiveParticles(), scene.moments[i]);
        }
        std::printf("\n");
    }

private:
    // Moves on only when drawn grows, once for each moment. With 4 columns and 3 rows a cell is
    // 255 by 253, and cell 5 begins at 255, 253. The division rounds down, so a few pixels at the
    // right or lower edge can stay unused.
    platform::PixelRect NextCell() const {
        const auto width = static_cast<int32_t>(PictureWidth / columns);
        const auto height = static_cast<int32_t>(PictureHeight / rows);
        const auto left = static_cast<int32_t>(drawn % columns) * width;
        const auto top = static_cast<int32_t>(drawn / columns) * height;
        return {left, top, left + width, top + height};
    }

    // The order matters: members are initialized as they are declared, columns reads isWhole, and
    // rows reads both.
    const bool isWhole;
    const uint32_t columns, rows;
    uint32_t drawn = 0;
};

int ShowEffects(Verb::Arguments arguments) {
    if (arguments.empty()) return Verb::Misused;
    std::vector<const Scene*> wanted;
    for (const char* const name : arguments.subspan(1)) {
        const auto found =
            std::ranges::find_if(Scenes(), [name](const Scene& each) { return std::strcmp(each.name, name) == 0; });
        // Unknown names end the run before a device is made. A name given twice is shown twice.
        if (found == Scenes().end()) return Verb::Misused;
        wanted.push_back(&*found);
    }
    if (wanted.empty()) {
        for (const Scene& each : Scenes())
            wanted.push_back(&each);
    }
    RenderStage stage;
    if (!stage.OpenData() || !stage.CreateDevice(PictureWidth, PictureHeight)) return 1;
    ChoiceOption(OptionNamed("DynamicObjectShadows")).Select(2);
    bool isSaved = false;
    {
        RenderFrame frame;
        if (!frame.Init() || !ParticleSystem::InitShared(frame)) return 1;
        Ground ground("thing-earth.mi");
        Sheet sheet(static_cast<uint32_t>(wanted.size()));
        for (const Scene* const each : wanted)
            sheet.Draw(frame, ground, *each);
        // Saved while the frame and the particles still exist.
        isSaved = stage.SavePicture(arguments[0]);
        // Before the block ends and takes with it the frame that InitShared was given.
        ParticleSystem::ShutdownAll();
    }
    return isSaved ? 0 : 1;
}

const Verb effects(
    "effects", "PICTURE [smoke|forge|wheel|fireflies|dust|torch|hearth|blade|steps|shadow...]: four moments of each",
    ShowEffects);

}  // namespace
