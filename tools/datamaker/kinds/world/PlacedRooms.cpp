/*
 * Puts sets of rooms into land blocks and works out how they are lit. Read loads a plan with the
 * mesh of each room and finds which rooms see each other and which corners each lamp and opening
 * reaches, all in the coordinates of the plan. Place can then be called for several spots: it
 * numbers the cells after those already in the block, fills them and adds the lights, moved to the
 * spot. Sunlight waits until then, since it depends on how the rooms are turned. Meshes, corners
 * and seen rooms are kept in the order of the plan's rooms, so one index serves for all.
 */
#include "tools/datamaker/kinds/world/PlacedRooms.h"

#include "client/data/FetchData.h"
#include "client/scene/sky/SunPlaces.h"
#include "core/ids/Properties.h"
#include "tools/datamaker/DataMaker.h"

namespace {

constexpr float Ahead = 0.06f;  // of a wall, so that it does not stand in its own way
constexpr float LampStrength = 1.1f, FireStrength = 1.5f, DaylightStrength = 3.6f;
constexpr float DaylightReach = 3.5f;  // of an opening of one square metre

// The indices come out in ascending order and have 16 bits, so `count` may be 65536 at most.
std::vector<uint16_t> Select(size_t count, const std::function<bool(size_t)>& isWanted) {
    std::vector<uint16_t> indices;
    for (size_t i = 0; i < count; i++) {
        if (isWanted(i)) indices.push_back(static_cast<uint16_t>(i));
    }
    return indices;
}

// The nearest place that is as far from all walls.
Vector Within(const Room& room, Vector place) {
    for (uint32_t i = 0; i < room.CornerCount(); i++) {
        // Up crossed with the way along the wall points to its left, which is inwards when the
        // corners run counterclockwise as seen from above. The last turn asks for the corner after
        // the last, which has to be the first again.
        const Vector from = room.Corner(i, 0), in = Vector{0, 0, 1}.Cross(room.Corner(i + 1, 0) - from).Normalized();
        // Only what is missing is added: a place 0.02 from the wall moves by 0.04, and one 0.06 or
        // more away stays.
        place += in * std::max(Ahead - (place - from).Dot(in), 0.0f);
    }
    if (room.HasSide(Room::Opening::Floor)) place.z = std::max(place.z, room.from + Ahead);
    if (room.HasSide(Room::Opening::Ceiling)) place.z = std::min(place.z, room.to - Ahead);
    return place;
}

}  // namespace

// The kind becomes Dynamic whatever it was, so callers set Static first and call this afterwards.
void SetMovement(EntityDesc& entity, DataID movement) {
    entity.kind = LandBlockInfo::Dynamic;
    BaseProperty property;
    if (property.InitFromName(property::Movement) && property.Value().Set(DataIDValue{movement}))
        entity.properties.Set(property);
}

// Meant for a fresh set: meshes and corners are appended, and a second call would break their
// match with the plan's rooms.
bool RoomSet::Read(DataMaker& maker, const std::string& source) {
    if (!plan.ReadFrom(maker, source)) return false;
    for (const Room& room : plan.rooms) {
        // The mesh is fetched as finished data, so the meshes of the source must have been made
        // before its rooms are read.
        const RefHandle<CellMesh>& mesh =
            meshes.emplace_back(FetchData<CellMesh>(maker.IdOf(source + "/" + room.name)));
        if (!mesh) return maker.Fail(source + " has a room without a mesh");
        std::vector<Corner>& of = corners.emplace_back();
        for (uint32_t i = 0; i < mesh->vertices->Count(); i++) {
            Vector normal;
            // Copied byte by byte, since the place of the normal within a vertex is known only at
            // run time.
            std::memcpy(&normal, mesh->vertices->Vertex(i) + mesh->vertices->Layout().normal, sizeof normal);
            const Vector place = mesh->vertices->Position(i);
            // Angles and distances are taken from the true place, rays start from the one moved
            // ahead. A ray from the place itself would hit the wall it belongs to.
            of.push_back({place, normal, Within(room, place + normal * Ahead)});
        }
    }
    // Only after the loop, because the rays are tested against the meshes of all rooms, not just
    // of the two at their ends.
    FindSeen();
    FindSources();
    return true;
}

// Nothing of any room stands between them.
bool RoomSet::IsClear(const Vector& from, const Vector& to) const {
    const Ray ray = Ray::Between(from, to);
    return std::ranges::none_of(meshes, [&ray](const RefHandle<CellMesh>& mesh) {
        float fraction;
        Vector normal;
        return mesh->roomTree.RayTest(ray, fraction, normal);
    });
}

// The sun is no point: a corner is lit from a little beside it, too.
bool RoomSet::SeesSun(const Corner& corner, const Vector& towards) const {
    // Five rays: one straight to the sun and four beside it, each about 9 degrees off. One that
    // gets out is enough. `towards` must have length 1 and must not be vertical, as the sideways
    // direction comes from its cross product with up.
    constexpr float Far = 40, Spread = 0.16f;
    const Vector beside = towards.Cross({0, 0, 1}).Normalized() * Spread, above = beside.Cross(towards);
    const Vector& start = corner.ahead;
    for (const Vector& stray : {Vector(), beside, beside * -1, above, above * -1}) {
        // The ray is about 40 m long, and fractions along it are turned into metres by that: an
        // opening at fraction 0.25 is 10 m away, and the test for walls ends 0.15 m before it.
        const Vector end = start + (towards + stray) * Far;
        const Ray ray = Ray::Between(start, end);
        for (size_t i = 0; i < plan.rooms.size(); i++) {
            for (size_t j = 0; j < plan.rooms[i].openings.size(); j++) {
                float fraction;
                // Portal j of the mesh has to be opening j of the plan. Openings into other rooms
                // are passed over, but the ray may well run through them on its way to one that
                // leads out.
                if (!plan.rooms[i].openings[j].LeadsOut() ||
                    !meshes[i]->portals[static_cast<uint32_t>(j)].RayHit(ray, fraction))
                    continue;
                // A pane stops bodies, and no light.
                if (IsClear(start, start + (end - start) * std::max(0.0f, fraction - 0.15f / Far))) return true;
            }
        }
    }
    return false;
}

// Neighbours, and all rooms of which some corner can be seen. Beams and rough walls reach out of their room, where
// nothing is in the way.
void RoomSet::FindSeen() {
    constexpr size_t Samples = 48;
    seen.resize(plan.rooms.size());
    std::vector<std::vector<Vector>> within(plan.rooms.size());
    for (size_t room = 0; room < within.size(); room++) {
        for (const Corner& corner : corners[room]) {
            if (meshes[room]->inside.ContainsPoint(corner.ahead)) within[room].push_back(corner.ahead);
        }
    }
    // Spreads the samples evenly over the list. Of 96 corners every second one is taken; with 12,
    // each is taken four times. The list must not be empty.
    const auto sample = [&](uint32_t room, size_t index) {
        return within[room][index * within[room].size() / Samples];
    };
    // Openings are asked first, as that costs no rays. The search for a clear line can take 48 *
    // 48 = 2304 of them for a pair of rooms that do not see each other.
    const auto isSeen = [&](uint32_t a, uint32_t b) {
        if (std::ranges::any_of(plan.rooms[a].openings, [b](const Room::Opening& each) { return each.room == b; }))
            return true;
        // A room with no corner inside it cannot be sampled, and so is seen from its neighbours
        // alone.
        for (size_t i = 0; i < Samples && !within[a].empty() && !within[b].empty(); i++) {
            for (size_t j = 0; j < Samples; j++) {
                if (IsClear(sample(a, i), sample(b, j))) return true;
            }
        }
        return false;
    };
    // Each pair is tested once and entered on both sides, so sight is mutual, and no room is
    // listed twice or as seen by itself.
    for (uint32_t a = 0; a < seen.size(); a++) {
        for (uint32_t b = a + 1; b < seen.size(); b++) {
            if (!isSeen(a, b)) continue;
            seen[a].push_back(b);
            seen[b].push_back(a);
        }
    }
}

void RoomSet::FindSources() {
    constexpr float Thick = 0.15f;  // a pane stops bodies, and no light
    for (uint32_t i = 0; i < plan.rooms.size(); i++) {
        const Room& room = plan.rooms[i];
        for (const Room::Lamp& lamp : room.lamps) {
            Light light;
            light.diffuse = light.specular = lamp.color;
            light.range.base = lamp.range;
            light.position = lamp.place;
            light.intensity = Waveform(LampStrength);
            if (lamp.flickers) {  // each in its own way
                // The number of sources so far sets one fire apart from the next: the first source
                // would get 0 here, the third 14.6.
                light.intensity = Waveform(Waveform::Kind::Fractal, FireStrength, 0.45f, 7.3f * sources.size(), 1);
                light.intensity.roughness = 0.6f;
            }
            AddSource(light, i, 0);
        }
        for (const Room::Opening& opening : room.openings) {
            if (!opening.LeadsOut()) continue;
            const std::vector<Vector> border = room.CornersOf(opening);
            Light light;
            light.kind = LightKind::SunOpening;
            for (const Vector& each : border)
                light.position += each * (1 / static_cast<float>(border.size()));
            // Twice the triangle of the first three corners, which is the whole area if the
            // opening is a rectangle. One of 2 by 1 gives 2.
            const float area = (border[1] - border[0]).Cross(border[2] - border[0]).Length();
            // With the root, the reach grows like the width and not like the area: 3.5 for one
            // square metre, 7 for four.
            light.range.base = DaylightReach * std::sqrt(area);
            light.intensity = Waveform(DaylightStrength);
            AddSource(light, i, Thick);
        }
    }
}

// As far as one can tell its light.
void RoomSet::AddSource(const Light& light, uint32_t room, float stopsBefore) {
    constexpr float Seen = 0.03f;
    Source& source = sources.emplace_back(Source{light, room, {}});
    for (const std::vector<Corner>& of : corners) {
        // A list is added for every room, even an empty one, because AddLights takes the position
        // of a list for the index of its room.
        source.corners.push_back(Select(of.size(), [&](size_t i) {
            const Vector way = light.position - of[i].place;
            const float distance = way.Length();
            // The cheap tests come first and the ray last. The first also shuts out a corner right
            // at the light, where the distance by which the last one divides would be 0. A light
            // with a base of 1.5 counts where its share is above 0.02.
            return way.Dot(of[i].normal) > 0 &&
                   light.intensity.base * Light::ShareAt(distance, light.range.base) > Seen &&
                   IsClear(light.position - way * (stopsBefore / distance), of[i].ahead);
        }));
    }
}

void RoomSet::AddCell(DataMaker& maker, const Position& place, uint32_t index, uint32_t firstCell,
                      Standing& there) const {
    const Room& room = plan.rooms[index];
    WorldCell& cell = *there.cells.emplace_back(std::make_unique<WorldCell>());
    cell.position = Position(firstCell + index, place.frame);
    cell.meshId = meshes[index]->GetID();
    const auto leadsOut = [](const Room& each) { return std::ranges::any_of(each.openings, &Room::Opening::LeadsOut); };
    // True also when a room that can be seen from here leads out, since one then looks outside
    // through it.
    cell.seesOutside = leadsOut(room);
    for (const uint32_t other : seen[index]) {
        cell.stabList.push_back(firstCell + other);
        cell.seesOutside |= leadsOut(plan.rooms[other]);
    }
    for (const Room::Opening& opening : room.openings) {
        CellPortal& portal = cell.portals.emplace_back();
        // The portal has the number of its opening. So one that leads out is added as well, though
        // it gets no other cell: without it the numbers after it would shift, and the twins of
        // other rooms would point to the wrong portal.
        portal.polygon = static_cast<uint16_t>(cell.portals.size() - 1);
        if (opening.LeadsOut()) continue;
        portal.otherCell = firstCell + opening.room;
        portal.otherPortal = static_cast<uint16_t>(opening.twin);
    }
    for (const Room::Thing& thing : room.things) {
        EntityDesc& entity = cell.entities.entities.emplace_back();
        entity.kind = LandBlockInfo::Static;
        entity.sourceId = maker.PlannedIdOf(thing.source.AsView());
        entity.name = thing.source;
        // Things are placed in the plan's coordinates and move and turn with the whole set: in a
        // set turned by 90, a thing with heading 30 gets 120.
        entity.frame.origin = place.frame.LocalToGlobal(thing.place);
        entity.frame.SetHeading(Heading(place.frame.GetHeading().GetDegrees() + thing.heading));
        if (!thing.plays.IsEmpty()) SetMovement(entity, maker.PlannedIdOf(thing.plays.AsView()));
    }
}

void RoomSet::AddLights(const Position& place, uint32_t firstCell, LightInfo& lights) const {
    std::vector<std::vector<uint32_t>> reaching(plan.rooms.size());
    const auto addLit = [&](std::vector<CellIndexList>& lists, size_t room, const Indices& lit) {
        if (!lit.empty()) lists.push_back({{firstCell + static_cast<uint32_t>(room)}, lit});
    };
    for (const Source& source : sources) {
        // Counted over the whole block, where other rooms and things may have added lights. After
        // three of them, the first new one has index 3 and id 4; the lists by cell use the index.
        const auto index = static_cast<uint32_t>(lights.lights.size());
        LightEntry& entry = lights.lights.emplace_back();
        entry.id = index + 1;
        *entry.light = source.light;
        entry.light->position = place.frame.LocalToGlobal(source.light.position);
        entry.light->cellId = firstCell + source.room;
        for (size_t room = 0; room < source.corners.size(); room++) {
            addLit(entry.lists, room, source.corners[room]);
            if (!source.corners[room].empty()) reaching[room].push_back(index);
        }
    }
    for (uint32_t room = 0; room < reaching.size(); room++) {
        // The same facts the other way round: above, the corners that each light reaches; here,
        // the lights that reach each cell. The cell ids are new in this block, so no earlier entry
        // can be in the way.
        if (!reaching[room].empty()) (void)lights.cellLights.Insert({firstCell + room}, std::move(reaching[room]));
    }
    for (uint32_t state = 0; state < LightInfo::StateCount; state++) {
        if (state == PlaceWithoutShadows) continue;
        // The sun's direction is turned into the plan's coordinates, so that corners and meshes
        // can stay as they were read. Its sign is changed because the tests want the way from the
        // corner to the sun.
        const Vector towards = place.frame.GlobalToLocalVec(SunPlaces[state].Normalized()) * -1;
        for (size_t room = 0; room < corners.size(); room++) {
            addLit(lights.states[state], room, Select(corners[room].size(), [&](size_t i) {
                       // Corners that face away from the sun are sorted out before any ray is
                       // cast.
                       return corners[room][i].normal.Dot(towards) > 0 && SeesSun(corners[room][i], towards);
                   }));
        }
    }
    lights.hasStates = 1;
}

void RoomSet::ForWaysOut(
    const Frame& frame,
    const std::function<void(const std::string& room, const Vector& threshold, const Vector& out)>& visit) const {
    for (const Room& room : plan.rooms) {
        for (const Room::Opening& opening : room.openings) {
            // Walls are numbered below the corner count, so this leaves out openings in floor or
            // ceiling, and panes, through which nobody walks.
            if (!opening.LeadsOut() || opening.isPane || opening.wall >= room.CornerCount()) continue;
            // Along the wall crossed with up points outwards, opposite to the direction used in
            // Within: (1, 0, 0) gives (0, -1, 0).
            const Vector along = (room.OnWall(opening.wall, 1, 0) - room.OnWall(opening.wall, 0, 0));
            visit(room.name,
                  frame.LocalToGlobal(room.OnWall(opening.wall, (opening.begin + opening.end) / 2, opening.low)),
                  frame.LocalToGlobalVec(along.Cross({0, 0, 1})));
        }
    }
}

bool RoomSet::Place(DataMaker& maker, const Position& place, StandingByBlock& standing) const {
    const uint32_t block = place.cellId & LandDefs::BlockMask;
    Standing& there = standing[block];
    // Fixed before the first cell is added, since the count of cells grows in the loop below,
    // while the portals and lights of this set all count from here.
    const uint32_t firstCell = block | (LandDefs::FirstIndoorCell + static_cast<uint32_t>(there.cells.size()));
    // The highest new index is one less than this sum, so it stays below LightInfoIndex, under
    // which the block's lights are stored. Tested before any cell is made.
    if ((firstCell & LandDefs::CellMask) + plan.rooms.size() > LandDefs::LightInfoIndex)
        return maker.Fail("a land block has too many rooms");
    for (uint32_t i = 0; i < plan.rooms.size(); i++) {
        AddCell(maker, place, i, firstCell, there);
        there.info.cellIds.push_back(firstCell + i);
        // Who comes to it from another block finds it there.
        for (const Room::Opening& opening : plan.rooms[i].openings) {
            if (!opening.LeadsOut()) continue;
            for (const Vector& corner : plan.rooms[i].CornersOf(opening)) {
                uint32_t outside = block | LandDefs::FirstOutdoorCell;
                Vector door = place.frame.LocalToGlobal(corner);
                // The call changes both arguments, hence the copies made for each corner. What
                // stays in this block needs no entry, as its cells are listed already.
                if (!Position::AdjustToOutside(outside, door) || LandDefs::SameBlock(outside, block)) continue;
                std::vector<DataID>& known = standing[outside & LandDefs::BlockMask].info.cellIds;
                // Several corners of a door may lie in the same neighbouring block, which should
                // list the cell once.
                if (std::ranges::find(known, firstCell + i) == known.end()) known.push_back(firstCell + i);
            }
        }
    }
    AddLights(place, firstCell, there.lights);
    return true;
}
