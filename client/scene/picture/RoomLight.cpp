#include "client/scene/picture/RoomLight.h"

#include "client/data/FetchData.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/sky/SunPlaces.h"
#include "client/scene/world/LoadedWorld.h"

namespace {

constexpr float Faint = 0.0002f;
constexpr float SkyStrength = 0.75f;  // of what the land gets from the sky
constexpr Vector UnknownRoom{0.4f, 0.4f, 0.4f};

Vector ToVector(const RGBAColor& color) {
    return {color.r, color.g, color.b};
}

Vector NormalOf(const VertexBuffer& vertices, uint32_t index) {
    Vector normal{0, 0, 1};
    if (vertices.Layout().format & platform::VertexNormal)
        std::memcpy(&normal, vertices.Vertex(index) + vertices.Layout().normal, sizeof normal);
    return normal;
}

// `way` leads from the corner to the light, in the room's axes.
template <class Add>
void ForEachCorner(std::span<const uint16_t> corners, const VertexBuffer& vertices, const Add& add) {
    for (const uint16_t corner : corners) {
        if (corner >= vertices.Count()) break;
        add(corner, vertices.Position(corner), NormalOf(vertices, corner));
    }
}

void AddLamp(const WorldCell& room, const Light& lamp, std::span<const uint16_t> corners, std::vector<Vector>& colors) {
    if (lamp.kind != LightKind::Point) return;
    const VertexBuffer& vertices = *room.mesh.GetItem()->vertices;
    const Vector place = room.position.frame.GlobalToLocal(lamp.position);
    const Vector color = ToVector(lamp.diffuse) * lamp.colorScale;
    ForEachCorner(corners, vertices, [&](uint16_t corner, const Vector& at, const Vector& normal) {
        const Vector way = place - at;
        const float distance = std::max(way.Length(), Faint), facing = way.Dot(normal) / distance;
        if (facing > Faint) colors[corner] += color * (std::min(facing, 1.0f) * lamp.GetIntensityAt(distance));
    });
}

// Both of them see it; the light of one that does not stand still has to be added again and again.
template <class Visit>
void ForEachLamp(const LightInfo& info, uint32_t cellId, bool isSteady, const Visit& visit) {
    for (uint32_t i = 0; i < info.LightCountOfCell(cellId); i++) {
        RefHandle<Light> lamp;
        const int32_t index = info.LightOfCell(cellId, i, lamp);
        const bool stands = lamp && lamp->intensity.kind == Waveform::Kind::None;
        if (index >= 0 && stands == isSteady) visit(*lamp, info.IndexListOfLight(cellId, static_cast<uint32_t>(index)));
    }
}

}  // namespace

RefHandle<LightInfo> RoomLight::InfoOf(const WorldCell& room) {
    return FetchData<LightInfo>((room.GetCellId() & LandDefs::BlockMask) | LandDefs::LightInfoIndex);
}

void RoomLight::SetDaylight(const Daylight& light) {
    daylight = light;
    stamp++;
}

void RoomLight::Update(const std::vector<RoomView::SeenRoom>& seen) {
    std::erase_if(rooms, [](const auto& entry) { return GetLoadedIndoorCell(entry.first) != entry.second.room; });
    for (const auto& [room, share] : seen) {
        Lit& lit = rooms[room->GetCellId()];
        const bool isNew = lit.room != room;
        if (isNew) {
            if (!room->mesh.SelectKind(PartArrayCopy::Data | PartArrayCopy::Materials)) continue;
            Bake(*room, lit);
        }
        if (isNew || lit.stamp != stamp) {
            AddDaylight(*room, lit);
            if (!lit.flickers) Write(*room, lit.daylight);
        }
        if (!lit.flickers) continue;
        Colors colors = lit.daylight;
        AddFlickering(*room, colors);
        Write(*room, colors);
    }
}

void RoomLight::Bake(WorldCell& room, Lit& lit) const {
    lit.room = &room;
    const VertexBuffer& vertices = *room.mesh.GetItem()->vertices;
    const RefHandle<LightInfo> lights = InfoOf(room);
    const auto info = FetchData<LandBlockInfo>((room.GetCellId() & LandDefs::BlockMask) | LandDefs::BlockInfoIndex);
    lit.lamps.assign(vertices.Count(), lights && info ? ToVector(info->ambientColor) : UnknownRoom);
    lit.flickers = false;
    if (!lights) return;
    ForEachLamp(*lights, room.GetCellId(), true,
                [&](const Light& lamp, std::span<const uint16_t> corners) { AddLamp(room, lamp, corners, lit.lamps); });
    ForEachLamp(*lights, room.GetCellId(), false,
                [&](const Light&, std::span<const uint16_t>) { lit.flickers = true; });
}

// What the sun reaches in both of its places, as much as it stands in each; and everywhere where the sky is seen its light.
void RoomLight::AddDaylight(const WorldCell& room, Lit& lit) const {
    lit.stamp = stamp;
    lit.daylight = lit.lamps;
    const RefHandle<LightInfo> lights = InfoOf(room);
    if (!lights) return;
    const VertexBuffer& vertices = *room.mesh.GetItem()->vertices;
    const Vector towards = room.position.frame.GlobalToLocalVec(daylight.rays).Normalized() * -1;
    const auto addSun = [&](uint32_t place, float share) {
        if (place == PlaceWithoutShadows) return;
        ForEachCorner(lights->IndexListOfState(room.GetCellId(), place), vertices,
                      [&](uint16_t corner, const Vector&, const Vector& normal) {
                          const float facing = towards.Dot(normal);
                          if (facing > Faint) lit.daylight[corner] += ToVector(daylight.sun) * (facing * share);
                      });
    };
    addSun(daylight.place, daylight.share);
    addSun(daylight.otherPlace, 1 - daylight.share);
    ForEachCorner(lights->IndexListOfState(room.GetCellId(), PlaceWithoutShadows), vertices,
                  [&](uint16_t corner, const Vector&, const Vector&) {
                      lit.daylight[corner] += ToVector(daylight.sky) * SkyStrength;
                  });
}

void RoomLight::AddFlickering(const WorldCell& room, Colors& colors) {
    const RefHandle<LightInfo> lights = InfoOf(room);
    if (!lights) return;
    ForEachLamp(*lights, room.GetCellId(), false,
                [&](const Light& lamp, std::span<const uint16_t> corners) { AddLamp(room, lamp, corners, colors); });
}

void RoomLight::Write(WorldCell& room, const Colors& colors) {
    VertexBuffer& vertices = *room.mesh.GetItem()->vertices;
    if (!(vertices.Layout().format & platform::VertexDiffuse)) return;
    uint8_t* vertex = vertices.LockVertices(0, vertices.Count());
    if (!vertex) return;
    for (const Vector& each : colors) {
        RGBAColor color{each.x, each.y, each.z, 1};
        color.ClampHigh();
        const uint32_t word = color.ToARGB();
        std::memcpy(vertex + vertices.Layout().diffuse, &word, sizeof word);
        vertex += vertices.Layout().stride;
    }
    vertices.UnlockVertices(false);
}

void RoomLight::AddLights(const std::vector<RoomView::SeenRoom>& seen, SceneLights& lights) {
    std::vector<const Light*> known;
    for (const auto& [room, share] : seen) {
        const RefHandle<LightInfo> info = InfoOf(*room);
        for (uint32_t i = 0; info && i < info->LightCountOfCell(room->GetCellId()); i++) {
            RefHandle<Light> lamp;
            if (info->LightOfCell(room->GetCellId(), i, lamp) < 0 ||
                std::ranges::find(known, lamp.Get()) != known.end())
                continue;
            known.push_back(lamp.Get());
            lamp->cellId = room->GetCellId();  // records do not tell it
            lights.AddLight(std::move(lamp), false);
        }
    }
}
