/*
 * Turns a text of rooms and land into cells that transitions can collide with. Reading a room
 * gathers its outlines in two shapes, one with door openings and things to touch and one closed to
 * tell inside from outside, and makes a tree of each. Once all rooms are read, their doors are
 * linked by name. During a move, the rooms collect the cells that the spheres reach through doors,
 * with the ground when they reach outside, and each cell then tests the spheres itself.
 */
#include "tests/client/physics/Rooms.h"

#include "client/physics/Obstacle.h"
#include "client/physics/Transition.h"
#include "client/physics/TreeMaker.h"
#include "core/math/VertexArray.h"

namespace {

// All numbers of a node, up to the first child that is none.
std::vector<float> Numbers(const PFileNode& node) {
    std::vector<float> numbers;
    for (const RefHandle<PFileNode>& child : node.Children()) {
        float number;
        if (!child->GetFloat(number)) break;
        numbers.push_back(number);
    }
    return numbers;
}

// A list must also divide evenly: a floor of 7 numbers is refused because its last corner lacks a
// y.
bool Expect(const PFileNode& node, const std::vector<float>& numbers, size_t least, size_t multiple = 1) {
    if (numbers.size() >= least && numbers.size() % multiple == 0) return true;
    node.ReportError("this needs %u numbers or more", static_cast<uint32_t>(least));
    return false;
}

// Gathers corners and surfaces.
class Shape {
public:
    // Corners are not shared between surfaces, so a box of 6 faces adds 24 places. Their order
    // decides which side of the surface is its front.
    void Add(const std::vector<Vector>& corners) {
        PolygonOutline outline;
        for (const Vector& corner : corners) {
            outline.push_back(static_cast<uint16_t>(places.size()));
            places.push_back(corner);
        }
        outlines.push_back(outline);
    }
    // A solid one, seen from outside.
    void AddBox(const Vector& a, const Vector& b) {
        const Vector corners[] = {
            a, {b.x, a.y, a.z}, {b.x, b.y, a.z}, {a.x, b.y, a.z}, {a.x, a.y, b.z}, {b.x, a.y, b.z}, b, {a.x, b.y, b.z}};
        // Each face runs counterclockwise as seen from outside. This holds while `a` is the lower
        // corner on every axis; swapping one axis turns all faces inwards.
        constexpr int Faces[][4] = {{3, 2, 1, 0}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};
        for (const auto& face : Faces)
            Add({corners[face[0]], corners[face[1]], corners[face[2]], corners[face[3]]});
    }

    // By way of their packed form, as the game gets them.
    bool Make(PolygonArray& polygons, BSPTree& tree, BSPTree::Kind kind, size_t& bytes, PString& problem) const {
        const RefHandle<VertexArray> vertices = VertexArray::Create(true);
        if (!vertices->Init(static_cast<uint32_t>(places.size()), 2)) return false;
        std::memcpy(vertices->LockVertices(0, vertices->Count()), places.data(), places.size() * sizeof(Vector));
        vertices->UnlockVertices(true);
        PolygonArray made;
        BSPTree madeTree;
        if (!MakePolygons(outlines, *vertices, made, problem)) return false;
        if (!(kind == BSPTree::Kind::Cell ? MakeCellTree : MakeSurfaceTree)(made, madeTree)) return false;

        // Runs three times: without a buffer to learn the size, then to pack, then to unpack into
        // the results. The polygons come first because the tree is given their list.
        const auto serialize = [&](PackCursor cursor, PolygonArray& list, BSPTree& planes) {
            const bool isGood = list.Serialize(cursor, *vertices) && planes.Serialize(cursor, kind, list);
            bytes = static_cast<size_t>(cursor.Position());
            return isGood;
        };
        (void)serialize({}, made, madeTree);
        std::vector<uint8_t> packed(bytes);
        return serialize(PackCursor::ToPack(packed), made, madeTree) &&
               serialize(PackCursor::ToUnPack(packed), polygons, tree);
    }

private:
    std::vector<Vector> places;
    std::vector<PolygonOutline> outlines;
};

}  // namespace

bool Room::Read(PFileNode& node) {
    std::vector<float> corners;
    float height = 2.6f;
    // `surface` is what one bumps into, with holes for doors and with boxes. `border` has neither,
    // since only a closed shell can tell whether a point is inside.
    Shape surface, border;
    struct Opening {
        float from, width, height;
        std::string leadsTo;
    };
    // By number of the wall; openings of the same wall keep the order of the text.
    std::multimap<size_t, Opening> openings;
    for (const RefHandle<PFileNode>& child : node.Children()) {
        const std::vector<float> n = Numbers(*child);
        // Reads without a check, so each branch calls Expect before it.
        const auto at = [&](size_t i) { return Vector{n[i], n[i + 1], n[i + 2]}; };
        if (child->ValueIs("id")) {
            PFileNode* const id = child->GetSingleChild();
            if (!id || !id->GetUInt(position.cellId)) return child->ReportError("this needs a number"), false;
        } else if (child->ValueIs("at")) {
            if (!Expect(*child, n, 3)) return false;
            position.frame.origin = at(0);
            if (n.size() > 3) position.SetHeading(Heading(n[3]));
        } else if (child->ValueIs("floor")) {
            if (!Expect(*child, n, 6, 2)) return false;
            corners = n;
        } else if (child->ValueIs("height")) {
            if (!Expect(*child, n, 1)) return false;
            height = n[0];
        } else if (child->ValueIs("door")) {
            if (!Expect(*child, n, 4)) return false;
            // The fifth entry names the room behind. Without it the text is empty, and the door
            // leads outside.
            const PString other = child->GetChildString(4);
            openings.insert({static_cast<size_t>(n[0]), {n[1], n[2], n[3], other.Text()}});
        } else if (child->ValueIs("box")) {
            if (!Expect(*child, n, 6)) return false;
            surface.AddBox(at(0), at(3));
        } else if (child->ValueIs("surface")) {
            if (!Expect(*child, n, 9, 3)) return false;
            std::vector<Vector> places;
            for (size_t i = 0; i < n.size(); i += 3)
                places.push_back(at(i));
            surface.Add(places);
        } else if (child->ValueIs("post")) {
            if (!Expect(*child, n, 5)) return false;
            // The text gives the radius before the height, the post wants them the other way
            // round.
            posts.push_back({at(0), n[4], n[3]});
        } else if (child->ValueIs("ball")) {
            if (!Expect(*child, n, 4)) return false;
            balls.push_back({at(0), n[3]});
        } else {
            return child->ReportError("'%s' has no meaning here", child->GetString()), false;
        }
    }
    if (corners.empty()) return node.ReportError("a room needs a floor"), false;

    std::vector<Vector> low, high;
    for (size_t i = 0; i < corners.size(); i += 2) {
        low.push_back({corners[i], corners[i + 1], 0});
        // Put in front each time, which reverses the order and makes the ceiling face down. The
        // floor's corners must therefore be given counterclockwise from above, so that floor,
        // ceiling and walls all face into the room.
        high.insert(high.begin(), {corners[i], corners[i + 1], height});
    }
    for (Shape* shape : {&surface, &border}) {
        shape->Add(low);
        shape->Add(high);
    }
    // Wall i runs from corner i to the next, and the last one back to the first. In the hall, wall
    // 1 goes from (10, 0) to (10, 10), the east side.
    for (size_t wall = 0; wall < low.size(); wall++) {
        const Vector up{0, 0, height}, a = low[wall], b = low[(wall + 1) % low.size()];
        const Vector along = (b - a).Normalized();
        std::vector<Vector> outline{a, a + up, b + up, b};
        const auto [first, last] = openings.equal_range(wall);
        // The outline has reached the wall's far end and returns along the floor, so openings are
        // cut from last to first. For a door at 4, 0.9 wide, it goes 4.9, up, across, down at 4.0.
        // Several doors in one wall must be listed by rising distance, or the outline crosses
        // itself.
        for (auto each = last; each != first;) {
            const Opening& opening = (--each)->second;
            const Vector from = a + along * opening.from, to = from + along * opening.width, top{0, 0, opening.height};
            outline.insert(outline.end(), {to, to + top, from + top, from});
            doors.emplace_back().polygon.SetCorners(0, {to, from, from + top, to + top});
            doors.back().leadsTo = opening.leadsTo;
        }
        surface.Add(outline);
        border.Add({a, a + up, b + up, b});
    }
    // Stays as the message when a tree cannot be made, as only making the polygons can replace it.
    PString problem("the room has no inside");
    size_t borderBytes = 0;
    if (!surface.Make(surfaces, tree, BSPTree::Kind::Surface, packedBytes, problem) ||
        !border.Make(shell, inside, BSPTree::Kind::Cell, borderBytes, problem))
        return node.ReportError("%s", problem), false;
    packedBytes += borderBytes;
    return true;
}

// The point counts from the block of `fromCell`; it is brought to the room's block first and then
// into the room's own axes.
bool Room::Contains(const Vector& point, uint32_t fromCell) const {
    return inside.ContainsPoint(position.frame.GlobalToLocal(point + LandDefs::BlockOffset(position.cellId, fromCell)));
}

StepResult Room::FindObjectCollisions(Transition& transition) {
    const Vector scale{1, 1, 1};
    transition.path.UpdateGlobalSpheres(position, scale);
    StepResult result = tree.CollisionSphereTest(transition, {});
    // Set for the room's own surfaces and boxes only, not for the posts and balls tested below.
    if (result != StepResult::Ok) transition.info.hitsEnvironment = true;
    // While a body is being placed, posts and balls are left out.
    if (transition.path.placementMode == PlacementMode::Placing) return result;
    // The first result that is not Ok ends both loops and is returned.
    for (size_t i = 0; i < posts.size() && result == StepResult::Ok; i++)
        result = TestTransition(transition, posts[i], position, scale, false);
    for (size_t i = 0; i < balls.size() && result == StepResult::Ok; i++)
        result = TestTransition(transition, balls[i], position, scale, false);
    return result;
}

StepResult Ground::FindObjectCollisions(Transition& transition) {
    const uint32_t from = transition.path.check.cellId;
    Plane ground = plane;
    // The plane counts from its own block, the spheres from that of `from`. Moving d by the offset
    // along the normal gives the same distances in the other block's axes, on a copy, so that the
    // kept plane stays valid.
    ground.d -= ground.normal.Dot(LandDefs::BlockOffset(from, cellId));
    return transition.GroundPlaneTest(ground, 0, {});
}

bool Rooms::Read(PFileNode& document) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("land")) {
            const std::vector<float> n = Numbers(*node);
            if (!Expect(*node, n, 3)) return false;
            hasLand = true;
            // Height at the corner of the first room's block, then the rise per metre to the east
            // and to the north.
            height = n[0];
            east = n[1];
            north = n[2];
        } else if (node->ValueIs("rooms")) {
            for (const RefHandle<PFileNode>& named : node->Children()) {
                rooms.push_back(std::make_unique<Room>());
                rooms.back()->name = named->GetString().Text();
                if (!rooms.back()->Read(*named)) return false;
            }
        }
    }
    if (rooms.empty()) return document.ReportError("there is no room"), false;
    landFrom = rooms.front()->position.cellId;
    // Only now are all names known, so a door may lead to a room that comes later in the text. A
    // door without a name keeps no room behind it, which stands for outside.
    for (const auto& room : rooms) {
        for (Room::Door& door : room->doors) {
            door.other = Find(door.leadsTo);
            if (door.other || door.leadsTo.empty()) continue;
            return document.ReportError("there is no room '%s'", PString(door.leadsTo.c_str())), false;
        }
    }
    return true;
}

Room* Rooms::Find(const std::string& name) const {
    for (const auto& room : rooms) {
        if (room->name == name) return room.get();
    }
    return nullptr;
}

float Rooms::LandHeight(const Vector& place, uint32_t cellId) const {
    // With a rise of 0.1 to the east, a place 20 m east of the corner lies 2 m higher, whichever
    // block it is given in.
    const Vector offset = place + LandDefs::BlockOffset(landFrom, cellId);
    return height + offset.x * east + offset.y * north;
}

Ground* Rooms::GroundAt(uint32_t cellId) {
    if (!hasLand || cellId == 0) return nullptr;
    auto found = squares.find(cellId);
    if (found == squares.end()) {
        Plane plane;
        // A rise of `east` per metre tilts the normal by as much the other way. The point is the
        // corner of this cell's block, where the plane's own axes begin.
        plane.SetFromNormalAndPoint(Vector{-east, -north, 1}.Normalized(), {0, 0, LandHeight({}, cellId)});
        found = squares.emplace(cellId, Ground(cellId, plane)).first;
    }
    return &found->second;
}

CollisionCell* Rooms::CellAt(const Position& place) {
    for (const auto& room : rooms) {
        // Tested 0.1 higher, because a place on the floor lies right on the shell. Rooms go before
        // land, and the first that contains the place wins.
        if (room->Contains(place.frame.origin + Vector{0, 0, 0.1f}, place.cellId)) return room.get();
    }
    // A copy, since adjusting changes the position itself.
    Position outside = place;
    return outside.AdjustToOutside() ? GroundAt(outside.cellId) : nullptr;
}

// Follows doors from room to room as long as a sphere touches them. It only ever sets
// `reachesOutside`, so what an earlier room found is kept.
void Rooms::AddBehindDoors(CellArray& cells, Room& room, const SpherePath& path, bool& reachesOutside) {
    for (uint32_t i = 0; i < cells.pairs.Count(); i++) {
        // Hall and passage lead to each other; without this check, and without adding the room
        // before its doors are followed, the calls would never end.
        if (cells.pairs[i].data == &room) return;
    }
    cells.AddUnique(room.GetCellId(), &room);
    for (const Room::Door& door : room.doors) {
        bool isTouched = false;
        for (int i = 0; i < path.sphereCount; i++) {
            const Vector center = room.position.LocalToLocal(path.check, path.spheres[i].center);
            isTouched |= door.polygon.SphereTouches({center, path.spheres[i].radius});
        }
        if (!isTouched) continue;
        if (door.other) {
            AddBehindDoors(cells, *door.other, path, reachesOutside);
        } else {
            reachesOutside = true;
        }
    }
}

CollisionCell* Rooms::CollectCellsForPath(CellArray& cells, SpherePath& path) {
    bool reachesOutside = LandDefs::IsOutdoor(path.check.cellId);
    for (const auto& room : rooms) {
        // From outside, a room is reached through a door that leads out.
        bool isReached = room->GetCellId() == path.check.cellId;
        for (const Room::Door& door : room->doors) {
            const Vector center = room->position.LocalToLocal(path.check, path.spheres[0].center);
            // Only the lowest sphere counts for coming in from outside. As `reachesOutside` may
            // turn true on the way, a room later in the list can be reached through an earlier
            // one's outer door.
            isReached |= reachesOutside && !door.other && door.polygon.SphereTouches({center, path.spheres[0].radius});
        }
        if (isReached) AddBehindDoors(cells, *room, path, reachesOutside);
    }
    // Set before the ground is added, so that it speaks of rooms alone. The cast below relies on
    // the same order.
    path.hitsInterior = !cells.pairs.IsEmpty();
    CollisionCell* containing = nullptr;
    for (uint32_t i = 0; i < cells.pairs.Count() && !containing; i++) {
        Room* const room = static_cast<Room*>(cells.pairs[i].data);
        if (room->Contains(path.CheckPoint(), path.check.cellId)) containing = room;
    }
    uint32_t cellId = path.check.cellId;
    Vector place = path.CheckPoint();
    // Works on copies, so the path keeps its own cell. When outside is not reached, or the place
    // has no land cell, the answer is the containing room or none.
    if (!reachesOutside || !Position::AdjustToOutside(cellId, place)) return containing;
    Ground* const ground = GroundAt(cellId);
    cells.AddUnique(cellId, ground);
    // A room that contains the middle goes before the ground, even when a sphere already reaches
    // out of the door.
    return containing ? containing : ground;
}
