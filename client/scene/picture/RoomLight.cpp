/*
 * Works out how bright each corner of a room is and from which way its light comes, and writes
 * both into the room's own vertex buffer. Update leads: a new buffer is baked once from the fixed
 * lamps, daylight is added when its stamp has moved on, and flames and carried lights go on top at
 * the pace of the flicker. The results stay in a record for each room, where LightAround reads
 * them for things that stand there. AddLights has to run before Update in a frame, since
 * FindCarried tells carried lights from fixed ones by the list it fills.
 */
#include "client/scene/picture/RoomLight.h"

#include <algorithm>
#include <ranges>

#include "client/data/FetchData.h"
#include "client/render/PixelFormat.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/sky/SunPlaces.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/GameClock.h"

namespace {

// Serves as the shortest distance that is divided by, as the least facing that counts as lit, and
// as a small addition that keeps a dark corner's way from having no length.
constexpr float Faint = 0.0002f;
constexpr float ThrownBack = 0.36f;  // of the light that falls on the walls
constexpr float Paling = 3;          // of lamps, by the daylight in the room
// Stands in for the ambient colour when either the light record or the block record cannot be had.
constexpr Vector UnknownRoom{0.4f, 0.4f, 0.4f};

Vector ToVector(const RGBAColor& color) {
    return {color.r, color.g, color.b};
}
float Strength(const Vector& color) {
    return (color.x + color.y + color.z) / 3;
}

// `place` is an offset in bytes within the vertex. The bytes are copied, so the vertex needs no
// alignment that suits a Vector.
Vector ReadVector(const VertexBuffer& vertices, uint32_t index, uint32_t place) {
    Vector vector;
    std::memcpy(&vector, vertices.Vertex(index) + place, sizeof vector);
    return vector;
}
// Vertices without normals count as facing straight up.
Vector NormalOf(const VertexBuffer& vertices, uint32_t index) {
    const VertexLayout& layout = vertices.Layout();
    return layout.format & platform::VertexNormal ? ReadVector(vertices, index, layout.normal) : Vector{0, 0, 1};
}

// Calls `add` with each corner that faces a light, the way towards it, and, if its strength were 1, how much of it
// there is at the corner and how much meets the wall.
template <class Corners, class Add>
void Shine(const Light& light, const WorldCell& room, const Corners& corners, const VertexBuffer& vertices,
           const Add& add) {
    // Everything below is reckoned in the room's own axes, because the vertices are kept in them.
    // A light may belong to another block, so its position is first moved by the offset between
    // the two blocks.
    const Frame& axes = room.position.frame;
    const bool isFarAway = light.kind == LightKind::Directional;  // the way is the same from everywhere
    const Vector from =
        isFarAway ? axes.GlobalToLocalVec(light.direction) * -1
                  : axes.GlobalToLocal(light.position + LandDefs::BlockOffset(room.GetCellId(), light.cellId));
    const float reach = light.GetRange();
    for (const auto corner : corners) {
        // The first index beyond the buffer ends this light; what follows in the list is not
        // looked at.
        if (corner >= vertices.Count()) break;
        const Vector way = isFarAway ? from : from - vertices.Position(corner);
        // Dividing by the distance makes `facing` the cosine between the way and the normal: 1 for
        // a light straight ahead, 0.5 at 60 degrees, below 0 behind the wall. A light that lies on
        // the corner itself gets the distance Faint instead of 0.
        const float distance = std::max(way.Length(), Faint), facing = way.Dot(NormalOf(vertices, corner)) / distance;
        const float strength = isFarAway ? 1 : Light::ShareAt(distance, reach);
        // Corners that are turned away are not reported at all, so they get neither colour nor way
        // from this light.
        if (facing > Faint) add(corner, way * (1 / distance), strength, strength * std::min(facing, 1.0f));
    }
}

// Visits the lights of one cell, each with the corners that were recorded for it. The index that
// LightOfCell returns, not the loop's counter, finds that list; a negative index or an empty
// handle is passed over.
template <class Visit>
void ForEachLight(const LightInfo& info, uint32_t cellId, const Visit& visit) {
    for (uint32_t i = 0; i < info.LightCountOfCell(cellId); i++) {
        RefHandle<Light> light;
        const int32_t index = info.LightOfCell(cellId, i, light);
        if (index >= 0 && light) visit(light, info.IndexListOfLight(cellId, static_cast<uint32_t>(index)));
    }
}

}  // namespace

// All rooms of a block share one record: the cell's own part of the id is replaced by the index of
// the light record.
RefHandle<LightInfo> RoomLight::InfoOf(const WorldCell& room) {
    return FetchData<LightInfo>((room.GetCellId() & LandDefs::BlockMask) | LandDefs::LightInfoIndex);
}

// Raising the stamp makes every room outdated, and each is reckoned anew when it is next seen.
// That happens even if the light is the same as before, so a call without a change costs work.
void RoomLight::SetDaylight(const Daylight& light) {
    daylight = light;
    stamp++;
}

void RoomLight::Update(const std::vector<RoomView::SeenRoom>& seen, const SceneLights& lights) {
    constexpr double Flicker = 0.05;  // seconds between two moments of a flame
    const double now = GameClock::GameTime();
    // Forgets rooms that are no longer loaded, and with them the handle on their vertices.
    std::erase_if(rooms, [](const auto& entry) { return !GetLoadedIndoorCell(entry.first); });
    for (const auto& [room, share] : seen) {
        // Without vertices of its own the room is skipped, since writing into a shared mesh would
        // light other rooms too.
        if (!room->TakeOwnVertices()) continue;
        Lit& lit = rooms[room->GetCellId()];
        const RefHandle<VertexBuffer>& vertices = room->mesh.GetItem()->vertices;
        // A different buffer means that nothing baked so far fits, neither the number of corners
        // nor what was written into them.
        const bool isNew = lit.vertices != vertices;
        if (isNew) {
            lit.vertices = vertices;
            Bake(*room, lit);
        }
        // A new record has the stamp 0 while the daylight starts at 1, so the first daylight is
        // never missed.
        const bool isOutdated = isNew || lit.stamp != stamp;
        if (isOutdated) AddDaylight(*room, lit);
        // These are bare pointers, found again in each call before they are used. What the record
        // of an unseen room still holds must not be followed.
        lit.carried = FindCarried(*room, lights);
        // `showsCarried` asks for one more writing after the last carried light has gone;
        // otherwise its glow would stay on the walls.
        const bool isSteady = lit.flames.empty() && lit.carried.empty() && !lit.showsCarried;
        // Flames and carried lights are written at most 20 times in a second of game time, but a
        // new buffer or new daylight does not wait.
        if (!isOutdated && (isSteady || now < lit.written + Flicker)) continue;
        WriteColors(*room, lit);
        lit.written = now;
    }
}

void RoomLight::Bake(const WorldCell& room, Lit& lit) {
    const VertexBuffer& vertices = *lit.vertices;
    const RefHandle<LightInfo> lights = InfoOf(room);
    const auto info = FetchData<LandBlockInfo>((room.GetCellId() & LandDefs::BlockMask) | LandDefs::BlockInfoIndex);
    lit.everywhere = lights && info ? ToVector(info->ambientColor) : UnknownRoom;
    // One entry for each vertex, so that corners can serve as indices here and in AddDaylight.
    lit.lamps.assign(vertices.Count(), {});
    lit.flames.clear();
    if (!lights) return;
    ForEachLight(*lights, room.GetCellId(), [&](const RefHandle<Light>& lamp, std::span<const uint16_t> corners) {
        // Openings depend on the daylight, so FromOutside deals with them.
        if (lamp->kind == LightKind::SunOpening) return;
        const bool isSteady = lamp->intensity.kind == Waveform::Kind::None;
        const Vector color = ToVector(lamp->diffuse) * lamp->colorScale;
        Flame flame{lamp, {}};
        Shine(*lamp, room, corners, vertices, [&](uint16_t corner, const Vector& way, float passing, float meeting) {
            // Flames give their way here too, at their base strength. The relief therefore stays
            // still while their colours flicker.
            lit.lamps[corner].way += way * (passing * lamp->intensity.base * Strength(color));
            if (isSteady) {
                lit.lamps[corner].color += color * (meeting * lamp->intensity.base);
            } else {
                // Kept for the strength 1, so that WriteColors has only to multiply by the
                // strength of the moment.
                flame.added.emplace_back(corner, color * meeting);
            }
        });
        if (!isSteady) lit.flames.push_back(std::move(flame));
    });
}

// What the sun reaches in both of its places, as much as it stands in each, and what doors and windows let in of the
// sky.
RoomLight::Corners RoomLight::FromOutside(const WorldCell& room, const VertexBuffer& vertices) const {
    Corners corners(vertices.Count());
    const RefHandle<LightInfo> lights = InfoOf(room);
    if (!lights) return corners;
    const Vector sun = ToVector(daylight.sun);
    // The rays run away from the sun; turned round and in the room's axes, they can be compared
    // with the normals.
    const Vector towards = room.position.frame.GlobalToLocalVec(daylight.rays).Normalized() * -1;
    const auto addSun = [&](uint32_t place, float share) {
        if (place == PlaceWithoutShadows) return;
        for (const uint16_t corner : lights->IndexListOfState(room.GetCellId(), place)) {
            if (corner >= vertices.Count()) break;
            const float facing = towards.Dot(NormalOf(vertices, corner));
            if (facing <= Faint) continue;
            corners[corner].color += sun * (facing * share);
            corners[corner].way += towards * (Strength(sun) * share);
        }
    };
    // The two shares add up to 1. With 0.7 at the first place, a corner that the sun reaches from
    // both gets all of it, one reached from the first alone gets 0.7, and the shadows' edges move
    // over gradually.
    addSun(daylight.place, daylight.share);
    addSun(daylight.otherPlace, 1 - daylight.share);

    // Nights are lighter in the picture than they are, and windows let in less of them.
    const Vector sky = ToVector(daylight.sky) * std::min(2 * Strength(ToVector(daylight.sky)), 1.0f);
    // Sums up how much of the sky each corner has been given. After 0.7 from a door, a window
    // worth 0.6 can add just 0.3.
    std::vector<float> open(corners.size());
    ForEachLight(*lights, room.GetCellId(), [&](const RefHandle<Light>& opening, std::span<const uint16_t> reached) {
        if (opening->kind != LightKind::SunOpening) return;
        const float strength = opening->GetIntensityAt(0);
        Shine(*opening, room, reached, vertices, [&](uint16_t corner, const Vector& way, float passing, float meeting) {
            // Nowhere is more of it than outside, however many openings there are.
            const float share = std::min(strength * meeting, 1 - open[corner]);
            open[corner] += share;
            corners[corner].color += sky * share;
            corners[corner].way += way * (std::min(strength * passing, 1.0f) * Strength(sky));
        });
    });
    return corners;
}

// Lamps pale by day. All walls together throw back some of what falls on them.
void RoomLight::AddDaylight(const WorldCell& room, Lit& lit) const {
    // Joins what comes from outside with the baked lamps into `colors`, the base to which
    // WriteColors adds the flames and carried lights. Bake must have filled `lamps` for the same
    // vertices.
    lit.stamp = stamp;
    Corners corners = FromOutside(room, *lit.vertices);
    Vector outside;
    for (const Corner& each : corners)
        outside += each.color;
    // The lower limit of 1 keeps a mesh without vertices from dividing by 0.
    const float perCorner = 1 / static_cast<float>(std::max<size_t>(corners.size(), 1));
    // Where the corners get a strength of 1 from outside on average, lamps keep 1 / (1 + 3) = 0.25
    // of theirs; without daylight they keep all.
    lit.lamplight = 1 / (1 + Paling * Strength(outside) * perCorner);
    Vector thrown = outside;
    for (size_t i = 0; i < corners.size(); i++) {
        corners[i].color += lit.lamps[i].color * lit.lamplight;
        corners[i].way += lit.lamps[i].way * lit.lamplight;
        thrown += lit.lamps[i].color * lit.lamplight;
    }
    // Flames count with their base strength, so the light thrown back does not flicker with them.
    for (const Flame& flame : lit.flames) {
        for (const auto& [corner, color] : flame.added)
            thrown += color * (flame.lamp->intensity.base * lit.lamplight);
    }
    // If four corners together receive 2, the walls throw back 2 * 0.36 / 4 = 0.18 onto each
    // corner, on top of the ambient colour.
    thrown = thrown * (ThrownBack * perCorner) + lit.everywhere;
    lit.colors.clear();
    for (const Corner& each : corners)
        lit.colors.push_back(each.color + thrown);
    WriteWays(corners, Strength(thrown), *lit.vertices);
}

// What comes from everywhere falls straight onto the wall.
void RoomLight::WriteWays(const Corners& corners, float everywhere, VertexBuffer& vertices) {
    const VertexLayout& layout = vertices.Layout();
    // The ways can be written only if the format has all of these vectors; otherwise the buffer is
    // left as it is.
    for (const uint32_t vector : platform::VertexVectors) {
        if (!(layout.format & vector)) return;
    }
    uint8_t* vertex = vertices.LockVertices(0, vertices.Count());
    if (!vertex) return;
    for (uint32_t i = 0; i < vertices.Count(); i++, vertex += layout.stride) {
        const Vector &way = corners[i].way, normal = NormalOf(vertices, i);
        const Vector along = ReadVector(vertices, i, layout.custom[0]),
                     down = ReadVector(vertices, i, layout.custom[1]);
        // Splits the way into its parts along the two surface vectors and the normal. A part from
        // behind the wall is cut to 0 before the even light is added.
        const Vector onSurface{way.Dot(along), way.Dot(down), std::max(way.Dot(normal), 0.0f) + everywhere + Faint};
        std::memcpy(vertex + layout.custom[2], &onSurface, sizeof onSurface);
    }
    vertices.UnlockVertices(false);
}

std::vector<const Light*> RoomLight::FindCarried(const WorldCell& room, const SceneLights& lights) const {
    std::vector<const Light*> carried;
    const auto isOpenTo = [&room](uint32_t cell) {
        return cell == room.GetCellId() ||
               std::ranges::any_of(room.portals, [cell](const CellPortal& each) { return each.otherCell == cell; });
    };
    // GetLight ends the loop by returning null after the last light.
    for (uint32_t i = 0; const Light* const light = lights.GetLight(i); i++) {
        const bool isIndoors = light->kind == LightKind::Point && !LandDefs::IsOutdoor(light->cellId);
        // Fixed lamps are in the baked corners already and would count twice here.
        if (isIndoors && isOpenTo(light->cellId) && std::ranges::find(fixed, light) == fixed.end())
            carried.push_back(light);
    }
    return carried;
}

void RoomLight::AddCarried(const WorldCell& room, Lit& lit) {
    const VertexBuffer& vertices = *lit.vertices;
    for (const Light* const light : lit.carried) {
        // A waveform may swing below 0; cut off there, a light never takes colour away.
        const Vector color =
            ToVector(light->diffuse) * (light->colorScale * std::max(light->GetIntensityAt(0), 0.0f) * lit.lamplight);
        // No list of corners was recorded for such a light, so all vertices are tried.
        Shine(*light, room, std::views::iota(0u, vertices.Count()), vertices,
              [&](uint32_t corner, const Vector&, float, float meeting) { lit.shown[corner] += color * meeting; });
    }
    lit.showsCarried = !lit.carried.empty();
}

void RoomLight::WriteColors(const WorldCell& room, Lit& lit) {
    VertexBuffer& vertices = *lit.vertices;
    if (!(vertices.Layout().format & platform::VertexDiffuse)) return;
    // `colors` is another name for `lit.shown`, freshly filled from the base. AddCarried adds to
    // the same vector, and each writing starts without the flames of the last one.
    std::vector<Vector>& colors = lit.shown = lit.colors;
    for (const Flame& flame : lit.flames) {
        const float strength = std::max(flame.lamp->GetIntensityAt(0), 0.0f) * lit.lamplight;
        for (const auto& [corner, color] : flame.added)
            colors[corner] += color * strength;
    }
    AddCarried(room, lit);
    // `shown` is complete by now, so LightAround has the new colours even if the lock fails.
    uint8_t* vertex = vertices.LockVertices(0, vertices.Count());
    if (!vertex) return;
    for (const Vector& each : colors) {
        const float brightest = std::max({each.x, each.y, each.z, 1.0f});  // too much light keeps its colour
        // A colour of (2, 1, 0.5) is divided by 2 and becomes (1, 0.5, 0.25); one without a part
        // above 1 is unchanged.
        const uint32_t word = PackClamped({each.x / brightest, each.y / brightest, each.z / brightest, 1});
        std::memcpy(vertex + vertices.Layout().diffuse, &word, sizeof word);
        vertex += vertices.Layout().stride;
    }
    vertices.UnlockVertices(false);
}

void RoomLight::SetUpLamps(RenderFrame& frame, const WorldCell& room) {
    constexpr float Around = 1.5f;
    const auto lit = rooms.find(room.GetCellId());
    if (lit == rooms.end()) return;
    const Position middle(room.GetCellId(), Frame(room.bounds.GetCenter(), {}));
    // Half the diagonal of the room and half as much again: 5 metres become 7.5.
    const float radius = Around * room.bounds.GetHalfSize().Length();
    frame.lights.GatherLights(middle, radius, lit->second.nearby);
    frame.lights.SetupObjectLights(*RenderDevice::Get(), frame.Viewer().cellId, middle, radius, lit->second.nearby);
}

// The nearer a wall is, the more it counts.
RGBAColor RoomLight::LightAround(const Position& place, const RGBAColor& otherwise) const {
    constexpr float FromAllSides = 0.95f;
    constexpr size_t Step = 5;  // some of the corners will do
    const auto lit = rooms.find(place.cellId);
    const WorldCell* const room = GetLoadedIndoorCell(place.cellId);
    // `shown` is empty until WriteColors has run for the room. Past this check there is at least
    // one corner, so `weights` is above 0.
    if (lit == rooms.end() || !room || lit->second.shown.empty()) return otherwise;
    // Measured from one metre above the place's origin, in the axes of the vertices.
    const Vector at = room->position.frame.GlobalToLocal(place.frame.origin) + Vector{0, 0, 1};
    Vector sum;
    float weights = 0;
    for (size_t i = 0; i < lit->second.shown.size(); i += Step) {
        // A corner at this point weighs 1, one a metre away 0.5, one three metres away 0.1.
        const float weight = 1 / (1 + (lit->second.vertices->Position(static_cast<uint32_t>(i)) - at).LengthSquared());
        sum += lit->second.shown[i] * weight;
        weights += weight;
    }
    sum = sum * (FromAllSides / weights);
    return {std::min(sum.x, 1.0f), std::min(sum.y, 1.0f), std::min(sum.z, 1.0f), 1};
}

void RoomLight::AddLights(const std::vector<RoomView::SeenRoom>& seen, SceneLights& lights) {
    fixed.clear();
    for (const auto& [room, share] : seen) {
        const RefHandle<LightInfo> info = InfoOf(*room);
        if (!info) continue;
        ForEachLight(*info, room->GetCellId(), [&](RefHandle<Light> light, std::span<const uint16_t>) {
            // A light that several seen rooms list is added once and gets the cell of the first of
            // them.
            if (std::ranges::find(fixed, light.Get()) != fixed.end()) return;
            // The pointer has to be taken before the handle is moved away below.
            fixed.push_back(light.Get());
            light->cellId = room->GetCellId();  // records do not tell it
            lights.AddLight(std::move(light), false);
        });
    }
}
