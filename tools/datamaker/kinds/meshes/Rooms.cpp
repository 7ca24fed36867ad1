// The rooms of things (RoomPlan.h): a mesh for each, named after the room, as "inn.rooms/cellar".

#include <cmath>

#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/meshes/MeshBuilder.h"
#include "tools/datamaker/kinds/meshes/RoomPlan.h"
#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

// Lamps light the corners of a surface, so there have to be enough of them.
constexpr float Piece = 0.7f;

// All walls of a room have the same rows, and floor and ceiling the walls' columns: nothing gapes where it is rough.
class RoomPainter {
public:
    RoomPainter(const Room& newRoom, MeshBuilder& to) : room(newRoom), builder(to) {
        // With a floor at 0.1, a ceiling at 2.4, a door up to 2.1 and a window from 0.95 to 1.75,
        // the rows become 0.1, 0.95, 1.75, 2.1 and 2.4.
        rows = {room.from, room.to};
        for (const Room::Opening& opening : room.openings) {
            // Shafts are left out: their wall number is Floor or Ceiling, and they have no
            // heights.
            if (opening.wall < room.CornerCount()) rows.insert(rows.end(), {opening.low, opening.high});
        }
        Order(rows, room.from, room.to);
    }

    void Draw() {
        // What is drawn here is not solid; the even pieces from Surfaces() are handed over for
        // that.
        builder.brush = {.tile = room.tile, .rough = room.rough, .isSolid = false};
        std::vector<Vector> rim;
        // Walls go first because they fill `rim`, from which floor and ceiling are made.
        for (uint32_t wall = 0; wall < room.CornerCount(); wall++)
            DrawWall(wall, rim);
        if (room.HasSide(Room::Opening::Floor)) DrawLevel(rim, room.from, 1, room.ground);
        if (room.HasSide(Room::Opening::Ceiling)) DrawLevel(rim, room.to, -1, room.ceiling);
        for (const Room::Opening& opening : room.openings) {
            if (opening.wall < room.CornerCount()) DrawFrame(opening);
        }
    }

    RoomSurfaces Surfaces() const {
        // `border` gets the sides of the room whole, `solid` what is really there of them, and
        // `portals` one entry for each opening, in the order of room.openings, so that one index
        // serves both.
        RoomSurfaces surfaces;
        const auto level = [&](Room::Opening::Side side, std::vector<Vector> corners) {
            // Copied here before the next line moves the corners away.
            if (room.HasSide(side)) surfaces.solid.push_back(corners);
            surfaces.border.push_back(std::move(corners));
        };
        level(Room::Opening::Floor, room.FloorCorners());
        level(Room::Opening::Ceiling, room.CeilingCorners());
        for (uint32_t wall = 0; wall < room.CornerCount(); wall++) {
            surfaces.border.push_back(room.WallCorners(wall, 0, room.WallLength(wall), room.from, room.to));
            ForPieces(wall, ColumnsOf(wall), [&](float begin, float end, float low, float high) {
                surfaces.solid.push_back(room.WallCorners(wall, begin, end, low, high));
            });
        }
        for (const Room::Opening& opening : room.openings) {
            // This reference into `portals` stays good, as the lines below add to `solid` alone.
            const std::vector<Vector>& corners = surfaces.portals.emplace_back(room.CornersOf(opening));
            if (!opening.isPane) continue;
            // A window is a portal and solid as well, from both sides: the second copy has its
            // corners in reverse.
            surfaces.solid.push_back(corners);
            surfaces.solid.emplace_back(corners.rbegin(), corners.rend());
        }
        return surfaces;
    }

private:
    // An opening may end a hair before the wall does, and is not what ends it.
    static void Order(std::vector<float>& cuts, float begin, float end) {
        std::ranges::sort(cuts);
        // Cuts less than 2 mm apart become one, and the smaller stays. With a wall of 5.4 and a
        // door that ends at 5.399 that would be 5.399; the last line puts 5.4 back, so there is
        // neither a sliver nor a gap at the corner.
        const auto [first, last] = std::ranges::unique(cuts, [](float a, float b) { return b - a < 0.002f; });
        cuts.erase(first, last);
        cuts.front() = begin;
        cuts.back() = end;
    }
    std::vector<float> ColumnsOf(uint32_t wall) const {
        // A wall of 8.4 with a door from 2.85 to 3.95 and a window from 6.38 to 7.22 is cut at 0,
        // 2.85, 3.95, 6.38, 7.22 and 8.4.
        std::vector<float> columns{0, room.WallLength(wall)};
        for (const Room::Opening& opening : room.openings) {
            if (opening.wall == wall) columns.insert(columns.end(), {opening.begin, opening.end});
        }
        Order(columns, 0, room.WallLength(wall));
        return columns;
    }
    template <class Visit>
    void ForPieces(uint32_t wall, const std::vector<float>& columns, const Visit& visit) const {
        for (size_t i = 0; i + 1 < columns.size(); i++) {
            for (size_t j = 0; j + 1 < rows.size(); j++) {
                // Openings have cuts at their edges, so the middle of a piece speaks for all of
                // it. Six columns and five rows make 20 pieces; a door that reaches through three
                // rows and a window in one leave 16 to visit.
                const float along = (columns[i] + columns[i + 1]) / 2, height = (rows[j] + rows[j + 1]) / 2;
                const bool isOpen = std::ranges::any_of(room.openings, [&](const Room::Opening& each) {
                    return each.wall == wall && each.begin < along && along < each.end && each.low < height &&
                           height < each.high;
                });
                if (!isOpen) visit(columns[i], columns[i + 1], rows[j], rows[j + 1]);
            }
        }
    }

    // What is behind an opening meets it, however rough it is.
    float RoughAt(const Vector& place) const {
        constexpr float Around = 0.8f;
        float nearest = Around;
        for (const Room::Opening& opening : room.openings) {
            if (opening.wall >= room.CornerCount()) continue;
            // `way` is one metre long, so the product below is a length along the wall. Clamping
            // it, and the height, gives the place of the opening that is nearest.
            const Vector from = room.OnWall(opening.wall, 0, 0), way = room.OnWall(opening.wall, 1, 0) - from;
            Vector met = from + way * std::clamp((place - from).Dot(way), opening.begin, opening.end);
            met.z = std::clamp(place.z, opening.low, opening.high);
            nearest = std::min(nearest, (place - met).Length());
        }
        // 0 at an opening, 0.25 at 0.2 m from it, and 1 from 0.8 m on or when there is none.
        return nearest / Around;
    }
    // Surfaces that meet have the very same corners there, however each has reckoned them: the smallest gap shows as a
    // row of bright dots.
    static Vector Settled(const Vector& place) {
        // A power of two, so that the steps of about a quarter of a millimetre are exact as
        // floats: 2.7 becomes 11059 / 4096, about 2.69995.
        constexpr float PerMetre = 4096;
        const auto settled = [](float value) { return std::round(value * PerMetre) / PerMetre; };
        return {settled(place.x), settled(place.y), settled(place.z)};
    }
    Corner CornerAt(const Vector& reckoned, float u, float v) const {
        // Roughness is reckoned from the settled place, so that corners which fall together there
        // also get the same roughness.
        const Vector place = Settled(reckoned);
        return {.place = place, .u = u / room.tile, .v = v / room.tile, .rough = RoughAt(place)};
    }

    void DrawWall(uint32_t wall, std::vector<Vector>& rim) {
        const std::vector<float> columns = ColumnsOf(wall);
        float before = 0;  // the picture goes on around the corners
        for (uint32_t i = 0; i < wall; i++)
            before += room.WallLength(i);
        builder.BeginShape();
        builder.brush.material = room.walls;
        ForPieces(wall, columns, [&](float begin, float end, float low, float high) {
            builder.Grid(builder.Steps(end - begin, Piece), builder.Steps(high - low, Piece), [&](float x, float y) {
                // From the end back to the beginning, which is left to right for somebody inside.
                // So the wall faces him, and `u`, being negative, grows with x and does not mirror
                // the picture.
                const float along = end + (begin - end) * x, height = low + (high - low) * y;
                return CornerAt(room.OnWall(wall, along, height), -before - along, -height);
            });
        });
        for (size_t i = 0; i + 1 < columns.size(); i++) {
            // The same cuts and steps as in the wall, so that the floor has a corner wherever the
            // wall has one. Columns with a door in them count too, or the rim would not be closed.
            const uint32_t steps = builder.Steps(columns[i + 1] - columns[i], Piece);
            // The last point is left out, since the next column or wall begins with it.
            for (uint32_t step = 0; step < steps; step++) {
                const float part = static_cast<float>(step) / static_cast<float>(steps);
                rim.push_back(room.OnWall(wall, std::lerp(columns[i], columns[i + 1], part), 0));
            }
        }
    }

    // In rings around its middle. `side` is 1 for a floor, and -1 for what is seen from below. Who walks there walks on
    // an even floor, and must not wade through it.
    void DrawLevel(const std::vector<Vector>& rim, float height, float side, DataID material) {
        constexpr float Trodden = 0.05f;
        Vector middle;
        // The floor is convex, so this mean of its rim lies inside, and straight lines from it to
        // the rim stay within the room.
        for (const Vector& point : rim)
            middle += point * (1 / static_cast<float>(rim.size()));
        float narrowest = 1000;
        for (const Vector& point : rim)
            narrowest = std::min(narrowest, (point - middle).Length());
        // Counted for the shortest way to the rim; where the way is longer the rings lie farther
        // apart.
        const uint32_t rings = builder.Steps(narrowest, Piece);
        builder.BeginShape();
        builder.brush.material = material;
        // Ring 0 is the middle and the last one the rim itself. The index wraps around, so that
        // the last point joins the first.
        const auto at = [&](size_t index, uint32_t ring) {
            Vector place =
                middle + (rim[index % rim.size()] - middle) * (static_cast<float>(ring) / static_cast<float>(rings));
            place.z = height;
            Corner corner = CornerAt(place, place.x, -place.y);
            // The rim keeps its roughness, or it would part from the walls. Further in, a room
            // with 0.2 gets a factor of 0.05 / 0.2, a quarter, and one with 0.05 or less a factor
            // of 1.
            if (side > 0 && ring < rings) corner.rough *= Trodden / std::max(room.rough, Trodden);
            return corner;
        };
        for (size_t i = 0; i < rim.size(); i++) {
            // Swapping the two turns the triangles over, so that a ceiling faces down.
            const size_t first = side > 0 ? i : i + 1, second = side > 0 ? i + 1 : i;
            for (uint32_t ring = 0; ring < rings; ring++) {
                builder.Triangle(at(first, ring), at(first, ring + 1), at(second, ring + 1));
                builder.Triangle(at(first, ring), at(second, ring + 1), at(second, ring));
            }
        }
    }

    // Posts and a lintel on the room's side; the cross in a window; and a door's leaf, which stands open.
    void DrawFrame(const Room::Opening& opening) {
        constexpr float Wide = 0.14f, Deep = 0.07f;
        // Frames and leaves are straight. The roughness is given back at the end, for the next
        // opening.
        const float rough = std::exchange(builder.brush.rough, 0.0f);
        // One metre back towards the beginning of the wall, which is to the right for somebody who
        // looks at it from inside.
        const Vector right = room.OnWall(opening.wall, 0, 0) - room.OnWall(opening.wall, 1, 0);
        const Vector out = right.Cross({0, 0, 1}), in = out * -1;  // into the room, and towards the wall
        const auto block = [&](float begin, float end, float low, float high, float ahead, float deep) {
            builder.BeginShape();
            // The block begins `ahead` metres in front of the wall and goes back by `deep`. With
            // 0.07 for both it ends flush with the wall; the cross, with -0.08 and 0.05, lies 8 to
            // 13 cm behind it.
            DrawBlock(builder, room.OnWall(opening.wall, end, low) + out * ahead, right * (end - begin),
                      {0, 0, high - low}, in * deep);
        };
        const auto [begin, end, low, high] = std::tuple(opening.begin, opening.end, opening.low, opening.high);
        if (room.frame) {
            builder.brush.material = room.frame;
            // A window has a board below it too, and its posts go down as far: for one from 0.95
            // to 1.75 they reach from 0.81 to 1.89.
            const float sill = opening.isPane ? low - Wide : low;
            block(begin - Wide, begin, sill, high + Wide, Deep, Deep);
            block(end, end + Wide, sill, high + Wide, Deep, Deep);
            block(begin, end, high, high + Wide, Deep, Deep);
            if (opening.isPane) {
                block(begin, end, sill, low, Deep * 2, Deep * 2);
                const float middle = (begin + end) / 2, half = 0.022f;
                block(middle - half, middle + half, low, high, -0.08f, 0.05f);
                block(begin, end, (low + high) / 2 - half, (low + high) / 2 + half, -0.08f, 0.05f);
            }
        }
        if (room.leaf && !opening.isPane && opening.LeadsOut()) {
            builder.brush.material = room.leaf;
            const Vector hinge = room.OnWall(opening.wall, begin, low), up{0, 0, high - low};
            // It swings into the room and a little away from the opening, about 104 degrees from
            // shut.
            const Vector way = (out + right * 0.25f).Normalized() * (end - begin), thick = right * 0.05f;
            builder.BeginShape();
            builder.Picture(hinge, way, up);
            builder.BeginShape();
            // The other face, 5 cm beside the first. It starts at the far edge and runs back to
            // the hinge, so it looks the other way.
            builder.Picture(hinge + way + thick, way * -1, up);
        }
        builder.brush.rough = rough;
    }

    const Room& room;
    MeshBuilder& builder;
    std::vector<float> rows;
};

bool MakeRoom(DataMaker& maker, const Room& room) {
    MeshBuilder builder;
    builder.BeginLevel();
    builder.Seed(1);
    RoomPainter painter(room, builder);
    painter.Draw();
    // A whole new brush, so that nothing the painter has set, such as its last material, reaches
    // the room's own shapes.
    builder.brush = {.material = room.walls, .tile = 1.3f, .piece = Piece};
    if (room.shapes) {
        DrawShapes(*room.shapes, builder, maker);
        // What goes wrong in the shapes is noted at their node; the caller tells it afterwards.
        if (room.shapes->Diagnostics() && room.shapes->Diagnostics()->errors) return false;
    }
    CellMesh mesh;
    PString problem;
    return (builder.FinishRoom(painter.Surfaces(), mesh, problem) || maker.Fail(room.name + ": " + problem.Text())) &&
           maker.StorePart(room.name, mesh);
}

const SourceKind rooms(
    {".rooms"},
    [](DataMaker& maker, const Source&) {
        PFileNode* const document = maker.Document();
        RoomPlan plan;
        if (!document) return false;
        // The plan needs a copy of its own, because its rooms keep pointers to the nodes.
        plan.document.CopyFrom(*document);
        const bool isRead = plan.Read(maker);
        if (!TellReports(plan.document) || !isRead) return false;
        // Stops at the first room that fails; the reports are told all the same.
        const bool isMade = std::ranges::all_of(plan.rooms, [&](const Room& room) { return MakeRoom(maker, room); });
        return TellReports(plan.document) && isMade;
    },
    SourceKind::Results::Kept);

}  // namespace
