/*
 * Covers the ground around the viewer with small plants, drawn from one shared vertex buffer and
 * one index buffer. Draw is the way in: when the viewer's cell, the amount of loaded land or the
 * chosen reach changes, Gather lists the placed records nearest first and Build writes as many as
 * fit. Until the next such change the buffers stay as they are, apart from the colours that
 * FollowLamps renews. Gather must come before Build, because writing a plant looks up the rooms
 * that Gather stored for its cell. Plants name their kind by index, so whoever empties the list of
 * kinds must also force a new build.
 */
#include "client/scene/picture/LandscapeFrill.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/meshes/SetupData.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/terrain/LandVertices.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"
#include "core/config/Chosen.h"

namespace {

// The meshes have all but the last two.
struct FrillVertex {
    // Has to describe the fields below in their order, since finished vertices are copied into the
    // buffer byte for byte.
    static constexpr uint32_t Format = 0x352;
    // Numbers of the texture coordinate sets: u and v are set 0, shadow is 1 and cloud is 2.
    static constexpr uint32_t ShadowSet = 1, CloudSet = 2;

    Vector place, normal;
    uint32_t color;
    float u, v;
    GroundVertex::Coordinates shadow, cloud;
};
// 12 + 12 + 4 + 8 + 8 + 8 bytes, without padding. Write and Color step through the locked buffer
// by this size.
static_assert(sizeof(FrillVertex) == 52);

// How many cells around the viewer have some, and how much of that way one sees them.
struct Reach {
    int32_t cells;
    float share;
};
// A choice past the end of the table counts as the last one. Choice 1 gives one cell and a share
// of 0.65, so plants are wanted up to 0.65 of a cell's length; choice 0 turns them off.
Reach ChosenReach() {
    constexpr Reach Choices[] = {{0, 0}, {1, 0.65f}, {1, 1}, {2, 1}};
    return Choices[std::min<size_t>(ChoiceOf(OptionNamed("LandscapeFrillDistance")), std::size(Choices) - 1)];
}

// On ground that looks up so, of which the hills leave so much of the sun.
RGBAColor LightOf(const LightingEnvironment& environment, float sunlight, const Vector& up) {
    // The sun's vector points downwards, hence the minus: straight down on level ground gives 1,
    // and with a sunlight of 0.5 half the sun's colour is added to the ambient light. Slopes
    // turned away get ambient light alone.
    const LightRecord& light = environment.Light();
    const float sun = sunlight * std::max(0.0f, -environment.Sun().Dot(up));
    RGBAColor result = environment.GetAmbient();
    for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
        result.*channel = std::min(result.*channel + sun * light.sunColor.*channel, 1.0f);
    result.a = 1;
    return result;
}

// Two colours as words; the second has no transparency.
uint32_t Lit(uint32_t color, uint32_t light) {
    // The + 1 lets full light leave a colour unchanged: 200 * 256 >> 8 is 200 again, while light
    // 127 gives 200 * 128 >> 8 = 100. Transparency comes from the first colour.
    const auto channel = [=](uint32_t shift) {
        return ((color >> shift & 0xFF) * ((light >> shift & 0xFF) + 1) >> 8) << shift;
    };
    return (color & 0xFF000000) | channel(16) | channel(8) | channel(0);
}

constexpr float MostWidth = 3;  // metres from a plant's middle to its farthest blade

// How much higher the ground is at a point than the plane on which the plant stands.
float RiseAt(const LandscapeDrawObject& land, uint32_t cellId, const Plane& stand, const Vector& point) {
    // The point may lie across the border of the plant's cell, so the cell beneath it is looked up
    // first. Where no ground is found the answer is 0, and the blade stays on the plant's own
    // plane.
    Position there(cellId, Frame(point, {}));
    const LandCell* const cell = there.AdjustToOutside() ? land.FindCell(there.cellId) : nullptr;
    const Polygon* const ground = cell ? cell->FindTriangleAt(there.frame.origin) : nullptr;
    if (!ground) return 0;
    Vector high = there.frame.origin, low = point;
    ground->plane.SolveZ(high);
    stand.SolveZ(low);
    return high.z - low.z;
}

// Rooms into which plants of a cell may reach.
std::vector<const WorldCell*> RoomsIn(const LandscapeDrawObject& land, int32_t x, int32_t y) {
    // Compares boxes, and only horizontally: a room with a half width of 5 whose centre is 20
    // metres away counts if 20 is less than 5 + half a cell + 3, in both directions. IsIndoors
    // looks at the height later.
    std::vector<const WorldCell*> rooms;
    Position middle;
    if (!middle.SetFromGlobalXY(x, y)) return rooms;
    for (const LandscapeBlock* const block : land.Window()) {
        if (!block || !block->BlockInfo()) continue;
        for (const uint32_t id : block->BlockInfo()->cellIds) {
            const WorldCell* const room = GetLoadedIndoorCell(id);
            // A room that is not loaded yet is passed over. Draw counts the loaded rooms, so its
            // coming leads to a new build.
            if (!room) continue;
            const Vector away =
                room->bounds.GetCenter() + LandDefs::BlockOffset(middle.cellId, id) - middle.frame.origin;
            const Vector half = room->bounds.GetHalfSize();
            const float reach = LandDefs::HalfCellLength() + MostWidth;
            if (std::fabs(away.x) < half.x + reach && std::fabs(away.y) < half.y + reach) {
                rooms.push_back(room);
            }
        }
    }
    return rooms;
}

// Whether a place of the ground in that cell lies under a floor.
bool IsIndoors(const std::vector<const WorldCell*>& rooms, const Vector& ground, uint32_t cellId) {
    // Ground often lies a little below the floor built on it. Raised by 0.6 metres, the point gets
    // into the room, so that the plant is found to be indoors.
    constexpr Vector AboveFloor{0, 0, 0.6f};
    return std::ranges::any_of(rooms, [&](const WorldCell* room) {
        // The place is brought into the room's block before it is compared. The box is asked
        // first, to spare most places the exact test.
        const Vector place = ground + AboveFloor + LandDefs::BlockOffset(room->GetCellId(), cellId);
        return room->bounds.ContainsPoint(place) && room->ContainsPoint(place);
    });
}

}  // namespace

// --- what stands there ----------------------------------------------------------------------------------------------

// Of a setup, its first part counts, and of that the finest shape.
size_t LandscapeFrill::KindOf(const LandscapeDrawObject& land, DataID setupId) {
    // Hands out an index and not a pointer, because the vector may move its elements when another
    // kind is added.
    const auto known = std::ranges::find(kinds, setupId, &Kind::setup);
    if (known != kinds.end()) return static_cast<size_t>(known - kinds.begin());
    Kind kind;
    kind.setup = setupId;
    const auto setup = FetchData<SetupData>(setupId);
    if (setup && !setup->parts.empty()) kind.mesh = GetMeshData(setup->parts.front());
    // The stride must reach to the shadow field, 36 bytes, which is as much as place, normal,
    // colour and one pair of texture coordinates take. Meshes with less cannot supply what Write
    // reads.
    if (kind.mesh && kind.mesh->HasVertices() && kind.mesh->data->levels && !kind.mesh->data->levels->levels.empty() &&
        kind.mesh->vertices->Layout().stride >= offsetof(FrillVertex, shadow)) {
        for (const DynamicBuffer& batch : kind.mesh->data->levels->levels.front().entries) {
            if (!batch.indices || batch.id >= kind.mesh->materials->entries.size()) continue;
            // A copy, since shadow and cloud stages are added to its layers below, and other users
            // of that material must not get them.
            kind.material = CopyMaterial(kind.mesh->materials->entries[batch.id].materialId);
            if (!kind.material) continue;
            kind.shape = batch.indices.get();
            for (MaterialLayer& layer : kind.material->Drawn()->layers) {
                // Both additions need room: with a limit of 4 stages, a layer that has 2 still
                // gets them, and one that has 3 stays without.
                if (layer.stages.size() + 1 >= platform::TextureStages) continue;
                land.Shade().AddShadows(layer, FrillVertex::ShadowSet);
                land.Shade().AddClouds(layer, FrillVertex::CloudSet);
            }
        }
        // Those of rougher shapes lie behind.
        for (uint32_t i = 0; kind.shape && i < kind.shape->Count(); i++)
            kind.vertexCount = std::max(kind.vertexCount, kind.shape->Index(i) + 1);
    }
    // What cannot be drawn is kept too, with a null shape, so that its setup is not fetched again
    // for every further record. Gather leaves such kinds out.
    kinds.push_back(std::move(kind));
    return kinds.size() - 1;
}

// The order of the result matters: Build cuts the list off where the buffers are full, and Draw
// reads the distance of the first plant left out. The plants point into the records of the cells,
// so they are meant for use at once; Build copies into Standing what is needed later.
std::vector<LandscapeFrill::Plant> LandscapeFrill::Gather(const LandscapeDrawObject& land, uint32_t cellId,
                                                          float reach) {
    std::vector<Plant> plants;
    houses.clear();
    Position middle;
    const int32_t x = Position(cellId, {}).GetGlobalCellX(), y = Position(cellId, {}).GetGlobalCellY();
    // Rounded up, so that a cell reached only in part is searched as well: a reach of 1.3 cells
    // looks 2 cells each way, at 5 by 5 cells.
    const auto around = static_cast<int32_t>(std::ceil(reach / LandDefs::CellLength()));
    if (!middle.SetFromGlobalXY(x, y)) return plants;
    for (int32_t i = x - around; i <= x + around; i++) {
        for (int32_t j = y - around; j <= y + around; j++) {
            const uint32_t id = LandDefs::CellIdFromGlobalXY(i, j);
            const LandCell* const cell = id ? land.FindCell(id) : nullptr;
            if (!cell) continue;
            // Stored even when no room is near, because Write expects an entry for the cell of
            // every plant.
            const std::vector<const WorldCell*>& rooms = houses[id] = RoomsIn(land, i, j);
            const Vector offset = LandDefs::BlockOffset(middle.cellId, id) - middle.frame.origin;
            for (const LandCell::PlacedRecord& record : cell->placedRecords) {
                const float distance = (record.frame.origin + offset).HorizontalLengthSquared();
                // The distance is the cheap test and comes first; rooms are searched, and meshes
                // fetched, only for what is near enough.
                if (distance >= reach * reach || IsIndoors(rooms, record.frame.origin, id)) continue;
                const size_t kind = KindOf(land, record.objectId);
                if (kinds[kind].shape) plants.push_back({distance, id, &record, kind});
            }
        }
    }
    std::ranges::sort(plants, {}, &Plant::distanceSquared);
    return plants;
}

// --- how it is drawn ------------------------------------------------------------------------------------------------

// Grass has the light of the ground that it stands on, whatever way its blades lean, and lies in the same shadows.
void LandscapeFrill::Write(const LandscapeDrawObject& land, const Plant& plant, uint32_t light, uint8_t* out) const {
    const VertexBuffer& shape = *kinds[plant.kind].mesh->vertices;
    const VertexLayout& layout = shape.Layout();
    const Vector offset = LandDefs::BlockOffset(builtCell, plant.cellId);
    const Frame& frame = plant.record->frame;
    const Vector scale = plant.record->scale, up = frame.GetUp();
    constexpr float Sunk = 1.5f;  // blades that would come up through a floor
    // Throws if Gather has not entered this cell.
    const std::vector<const WorldCell*>& rooms = houses.at(plant.cellId);
    // Where the ground bends under it, each blade stands on its own.
    constexpr float Unnoticed = 0.03f;
    // The plane through the plant's foot is compared with the ground at four points, 3 metres off
    // in x and in y. If the ground keeps within 3 centimetres at all four, the search for the
    // ground under every single vertex is spared.
    Plane stand;
    stand.SetFromNormalAndPoint(up, frame.origin);
    const auto bendsAt = [&](float x, float y) {
        return std::fabs(RiseAt(land, plant.cellId, stand, frame.origin + Vector{x, y, 0} * MostWidth)) > Unnoticed;
    };
    const bool isBent = bendsAt(-1, -1) || bendsAt(1, -1) || bendsAt(-1, 1) || bendsAt(1, 1);
    for (uint32_t i = 0; i < kinds[plant.kind].vertexCount; i++, out += sizeof(FrillVertex)) {
        const uint8_t* const source = shape.Vertex(i);
        FrillVertex vertex;
        // The place stands at the start of a source vertex; colour and texture coordinates are
        // found through the layout, as meshes may differ in what lies between.
        std::memcpy(&vertex.place, source, sizeof(vertex.place));
        std::memcpy(&vertex.color, source + layout.diffuse, sizeof(vertex.color));
        std::memcpy(&vertex.u, source + layout.textures[0], 2 * sizeof(float));
        vertex.place = frame.LocalToGlobal(vertex.place.ScaledBy(scale));
        if (isBent) vertex.place.z += RiseAt(land, plant.cellId, stand, vertex.place);
        // Asked at the height of the plant's foot, not of the vertex, so that the tip and the root
        // of a blade get the same answer and sink together.
        if (IsIndoors(rooms, {vertex.place.x, vertex.place.y, frame.origin.z}, plant.cellId)) vertex.place.z -= Sunk;
        // Not earlier: the questions about ground and rooms above are put in the block of the
        // plant's own cell, whereas the buffer is measured from that of builtCell.
        vertex.place += offset;
        vertex.normal = up;
        vertex.color = Lit(vertex.color, light);
        // Each its own: what lies at one point as a whole is filtered wrongly by some devices.
        const Position there(builtCell, Frame(vertex.place, {}));
        vertex.shadow = land.GetShadowPlace(there);
        vertex.cloud = land.GetCloudPlace(there);
        std::memcpy(out, &vertex, sizeof(vertex));
    }
}

// Goes over the plants twice: first to see how many fit and how many indices each kind needs, then
// to write them.
void LandscapeFrill::Build(const LandscapeDrawObject& land, const std::vector<Plant>& plants) {
    uint32_t vertexCount = 0, indexCount = 0;
    // Draw goes by these counts, so a kind that no longer stands here must fall back to 0.
    for (Kind& each : kinds)
        each.indexCount = 0;
    count = 0;
    standing.clear();
    for (const Plant& each : plants) {
        Kind& kind = kinds[each.kind];
        // Stops at the first plant that does not fit, even if a smaller one behind it would, so
        // that nothing is missing nearer than that. The limit also keeps vertex numbers within the
        // 16 bits of an index.
        if (indexCount + kind.shape->Count() >= MostIndices || vertexCount + kind.vertexCount >= MostVertices) break;
        indexCount += kind.shape->Count();
        vertexCount += kind.vertexCount;
        kind.indexCount += kind.shape->Count();
        count++;
    }
    if (count == 0) return;
    if (vertices.Count() == 0) {
        if (!vertices.Init(MostVertices, FrillVertex::Format)) return;
        indices.Init(MostIndices, 2, true, false);
    }
    uint32_t first = 0;
    std::vector<uint32_t> next;  // where the indices of each kind go on
    // Gives each kind one unbroken run, though the plants come sorted by distance: kinds with 30,
    // 0 and 12 indices start at 0, 30 and 30. The entries of next then move on as plants are
    // written.
    for (Kind& each : kinds)
        next.push_back(each.firstIndex = std::exchange(first, first + each.indexCount));
    uint8_t* const out = vertices.LockVertices(0, vertexCount);
    auto* const places = indices.LockIndices<uint16_t>();
    if (!out || !places) return;
    uint32_t vertex = 0;
    for (const Plant& each : std::span(plants).first(count)) {
        const Kind& kind = kinds[each.kind];
        const Position place(each.cellId, each.record->frame);
        const RGBAColor light = LightOf(land.environment, land.GetLightAt(place, false), place.frame.GetUp());
        standing.push_back({each.cellId, place.frame.origin, each.kind, vertex, light, PackClamped(light)});
        Write(land, each, standing.back().light, out + size_t{vertex} * sizeof(FrillVertex));
        // The shape counts its vertices from 0, so index 5 of a plant that begins at vertex 200
        // becomes 205.
        for (uint32_t i = 0; i < kind.shape->Count(); i++)
            places[next[each.kind]++] = static_cast<uint16_t>(vertex + kind.shape->Index(i));
        vertex += kind.vertexCount;
    }
    vertices.UnlockVertices(false);
    indices.UnlockIndices();
    (void)indices.SetCount(indexCount);
}

// Starts from the stored daylight every time, so lamps that move or go out leave nothing behind.
void LandscapeFrill::FollowLamps(const SceneLights& lights, float share) {
    constexpr float OnBlades = 1.3f;  // which show it in their own colour alone
    std::vector<const Light*> lamps;
    for (uint32_t i = 0; const Light* const light = lights.GetLight(i); i++) {
        if (light->kind == LightKind::Point && LandDefs::IsOutdoor(light->cellId)) lamps.push_back(light);
    }
    for (Standing& each : standing) {
        RGBAColor light = each.daylight;
        for (const Light* const lamp : lamps) {
            const Vector way = each.place - lamp->position - LandDefs::BlockOffset(each.cellId, lamp->cellId);
            // Falls off evenly with the distance: a lamp with a range of 10 metres gives 0.6 at 4
            // metres and nothing from 10 on.
            const float near = 1 - way.Length() / lamp->GetRange();
            if (near <= 0) continue;
            const float strength = OnBlades * share * near * lamp->GetIntensityAt(0) * lamp->colorScale;
            for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
                light.*channel += strength * lamp->diffuse.*channel;
        }
        const uint32_t packed = PackClamped(light);
        // Compared as packed words, so a change too small to alter a colour step does not touch
        // the buffer.
        if (std::exchange(each.light, packed) != packed) Color(each);
    }
}

// Takes the colours from the mesh again and not from the buffer, where they are already lit;
// otherwise plants would darken with every change.
void LandscapeFrill::Color(const Standing& plant) {
    const Kind& kind = kinds[plant.kind];
    const VertexBuffer& shape = *kind.mesh->vertices;
    uint8_t* out = vertices.LockVertices(plant.firstVertex, kind.vertexCount);
    if (!out) return;
    for (uint32_t i = 0; i < kind.vertexCount; i++, out += sizeof(FrillVertex)) {
        uint32_t color;
        std::memcpy(&color, shape.Vertex(i) + shape.Layout().diffuse, sizeof(color));
        color = Lit(color, plant.light);
        std::memcpy(out + offsetof(FrillVertex, color), &color, sizeof(color));
    }
    vertices.UnlockVertices(false);
}

void LandscapeFrill::Draw(RenderFrame& frame, const LandscapeDrawObject& land, float lamplight) {
    constexpr float FadesWithin = 8;
    const Reach reach = ChosenReach();
    // A copy, which AdjustToOutside may move to another cell. The frame's own viewer is needed
    // unchanged at the end.
    Position viewer = frame.Viewer();
    if (reach.cells == 0 || !viewer.AdjustToOutside()) return;
    const float cell = LandDefs::CellLength(), wanted = static_cast<float>(reach.cells) * cell * reach.share;
    // The materials were given these textures when their kinds were made, so other textures need
    // new kinds. Standing plants hold indices into the old list, hence the build that Invalidate
    // brings about right below.
    if (shadows != land.Shade().shadows || clouds != land.Shade().clouds) {
        shadows = land.Shade().shadows;
        clouds = land.Shade().clouds;
        kinds.clear();
        Invalidate();
    }
    // As the land comes, more grows; and less, as rooms come.
    size_t records = LoadedWorld::Get()->loadedCells.Count();
    // A prepared block counts one more than its objects, so that the coming of an empty one is
    // noticed too.
    for (const LandscapeBlock* const block : land.Window())
        records += block && block->IsPrepared() ? block->ObjectCount() + 1 : 0;
    if (builtCell != viewer.cellId || builtRecords != records || builtReach != wanted) {
        builtCell = viewer.cellId;
        builtRecords = records;
        builtReach = wanted;
        // Distances are measured from the middle of the cell, but the viewer may stand elsewhere
        // in it, so more is gathered than is wanted: with one cell and a share of 0.65, up to 1.3
        // cells.
        const float farthest = wanted + cell * reach.share;
        const std::vector<Plant> plants = Gather(land, viewer.cellId, farthest);
        Build(land, plants);
        // Who stands at the edge of his cell is that much nearer to where they end.
        const float end = count < plants.size() ? std::sqrt(plants[count].distanceSquared) : farthest;
        // If the first plant left out stands at 30 metres and a cell were 24 long, the last would
        // fade at 18. The lower bound keeps the start of the fading from going below 0; wanted
        // must not be smaller than it, as clamp requires.
        seen = std::clamp(end - cell / 2, FadesWithin, wanted);
    }
    if (count == 0) return;
    // Before the drawing below, since it may rewrite colours in the vertex buffer.
    FollowLamps(frame.lights, lamplight);
    RenderDevice& device = *RenderDevice::Get();
    // The vertices already lie where they belong, measured from the block of builtCell, so the
    // world matrix adds nothing.
    frame.SetOriginCell(builtCell);
    frame.SetWorldMatrix({});
    device.SetFogRange2(seen - FadesWithin, seen);
    for (const Kind& each : kinds) {
        if (each.indexCount == 0 || !each.material->Rebuild()) continue;
        (void)vertices.DrawIndexedRange(indices, each.firstIndex, each.indexCount / 3,
                                        {.material = *each.material->Drawn()});
    }
    // What is drawn next counts from the viewer's own cell, which may differ from builtCell.
    frame.SetOriginCell(frame.Viewer().cellId);
}
