/*
 * Builds and draws the light that the sun throws through the outdoor openings of rooms. For each
 * seen room a vertex buffer is made once and kept until the sun changes or the rooms are cleared.
 * Making it takes each four-cornered opening as a beam, finds the room's triangles that face the
 * sun within it, clips them to small parts of the beam, cuts away the shadows they throw on each
 * other, and stores a brightness in every vertex. All of this happens in the axes of the room, and
 * the room's world matrix is applied when drawing.
 */
#include "client/scene/picture/SunSpots.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

namespace {

constexpr uint32_t Format = 0x142;  // place, colour and texture
constexpr float Weak = 0.05f;

// A little nearer to the eye, where each point is seen in the same place as before. What is lifted off its own triangle
// instead leaves gaps at the edges between two, or reaches over them.
void MoveNearer(RenderFrame& frame) {
    // Everything shrinks towards the eye by this much, so a spot 10 metres away comes 5
    // millimetres nearer. That keeps it in front of the surface it lies on, which has the same
    // depth otherwise.
    constexpr float Share = 0.9995f;
    const Vector& eye = frame.Viewer().frame.origin;
    Matrix4 nearer = frame.WorldMatrix();
    for (int axis = 0; axis < 3; axis++)
        nearer.SetRow(axis, nearer.Row(axis) * Share);
    // The last row is the place of the room. It must shrink about the eye and not about the
    // origin, or the spots would slide over the picture.
    nearer.SetRow(3, eye + (nearer.Row(3) - eye) * Share);
    frame.SetWorldMatrixAsIs(nearer);
}

// The walls of a beam through so much of its opening: they face inside.
template <class Beam>
std::array<Plane, 4> WallsOf(const Beam& beam, float left, float right, float low, float high) {
    std::array<Plane, 4> walls;
    // The limits are shares of the opening from 0 to 1. Each normal is square to the rays, so the
    // walls run along with the light: the first pair holds the sides, the second the bottom and
    // the top.
    const Vector across = beam.up.Cross(beam.rays).Normalized(), along = beam.right.Cross(beam.rays).Normalized();
    const auto set = [&beam](Plane& wall, const Vector& normal, float u, float v, const Vector& inside) {
        const Vector point = beam.corner + beam.right * u + beam.up * v;
        // The cross products may point either way. Turned towards the inside, a positive distance
        // from each wall means within the beam.
        wall.SetFromNormalAndPoint(normal.Dot(inside) < 0 ? normal * -1 : normal, point);
    };
    set(walls[0], across, left, low, beam.right);
    set(walls[1], across, right, low, beam.right * -1);
    set(walls[2], along, left, low, beam.up);
    set(walls[3], along, left, high, beam.up * -1);
    return walls;
}

// Clips the piece itself, wall by wall, and stops at the first wall that leaves nothing of it. A
// piece that failed is only partly clipped, so callers that still need the whole must pass a copy.
bool Cut(PolygonProjector& piece, std::span<const Plane> walls) {
    return std::ranges::all_of(walls, [&piece](const Plane& wall) {
        const PlaneCut cut = Polygon::ClipByPlane(piece, wall, false, Tolerance);
        return cut != PlaneCut::Nothing && cut != PlaneCut::Behind;
    });
}

PolygonProjector ProjectorOf(const Vector (&corners)[3]) {
    Polygon whole;
    whole.SetCorners(0, {corners[0], corners[1], corners[2]});
    PolygonProjector piece;
    piece.Set(whole);
    return piece;
}

// Takes away what lies behind that triangle, as the rays go.
void TakeShadow(const Vector (&corners)[3], const Vector& normal, const Vector& rays,
                std::vector<PolygonProjector>& pieces) {
    constexpr float Clear = 0.02f;  // what lies on a thing is not in its shadow
    std::array<Plane, 4> inside;
    // The first plane lies 0.02 behind the triangle and faces away from the sun. With the three
    // sides added below, the planes enclose the space that the triangle darkens.
    inside[0].SetFromNormalAndPoint(normal * -1, corners[0] - normal * Clear);
    const auto isBehind = [&inside](const Vector& point) { return inside[0].Distance(point) > Tolerance; };
    // Saves the cutting when no point of any piece lies behind the triangle.
    if (std::ranges::none_of(pieces, [&](const auto& piece) { return std::ranges::any_of(piece.Points(), isBehind); }))
        return;
    for (size_t i = 0; i < 3; i++) {
        const Vector &from = corners[i], &to = corners[(i + 1) % 3], &other = corners[(i + 2) % 3];
        const Vector side = (to - from).Cross(rays).Normalized();
        // Each side plane holds one edge and the direction of the rays, and is turned towards the
        // third corner.
        inside[i + 1].SetFromNormalAndPoint(side.Dot(other - from) < 0 ? side * -1 : side, from);
    }
    std::vector<PolygonProjector> left;
    for (PolygonProjector& piece : pieces) {
        // Tried on a copy, since a piece that is not in the shadow at all must stay as it was,
        // without needless cuts.
        PolygonProjector dark = piece;
        if (!Cut(dark, inside)) {
            left.push_back(std::move(piece));
            continue;
        }
        // Each plane splits off what lies outside it, which is kept, and the rest goes on to the
        // next. What remains after all four is the dark part and is dropped. The parts that are
        // kept therefore don't overlap, and nothing is brightened twice.
        for (const Plane& wall : inside) {
            PolygonProjector outside = piece;
            const Plane turned{wall.normal * -1, -wall.d};
            if (Cut(outside, {&turned, 1})) left.push_back(std::move(outside));
            (void)Cut(piece, {&wall, 1});
        }
    }
    pieces = std::move(left);
}

// The strongest of the three colours as a part of 1: 51 gives 0.2. Vertices without a colour count
// as dark.
float BrightnessOf(const VertexBuffer& vertices, uint32_t index) {
    const VertexLayout& layout = vertices.Layout();
    if (!(layout.format & platform::VertexDiffuse)) return 0;
    const uint8_t* const color = vertices.Vertex(index) + layout.diffuse;
    return static_cast<float>(std::max({color[0], color[1], color[2]})) / 255;
}

}  // namespace

// Weighs the light of the corners by areas. Halfway between the second and the third corner both
// shares are 0.5, so lights of 0.2, 0.4 and 0.8 give 0.2 + 0.1 + 0.3 = 0.6.
float SunSpots::Triangle::LitAt(const Vector& place) const {
    const Vector first = corners[1] - corners[0], second = corners[2] - corners[0], way = place - corners[0];
    const float area = first.Cross(second).Dot(normal);
    const float towardsFirst = way.Cross(second).Dot(normal) / area,
                towardsSecond = first.Cross(way).Dot(normal) / area;
    return lit[0] + (lit[1] - lit[0]) * towardsFirst + (lit[2] - lit[0]) * towardsSecond;
}

// The rays and the colour are worked into the finished buffers, so these have to go with every
// change.
void SunSpots::SetSun(const Vector& newRays, const RGBAColor& newColor) {
    rays = newRays.Normalized();
    color = newColor;
    rooms.clear();
}

void SunSpots::Draw(RenderFrame& frame, const std::vector<RoomView::SeenRoom>& seen) {
    if (!material) {
        const DataID id = MapDataID(single::SunSpot, id_map::Singles);
        material = id ? FetchData<MaterialInstance>(id) : RefHandle<MaterialInstance>();
        if (!material) return;
    }
    if (!material->Rebuild()) return;
    for (const auto& [room, share] : seen) {
        // An empty result is kept too, so a room without spots is not searched again in each
        // frame.
        const auto [known, isNew] = rooms.try_emplace(room->GetCellId());
        if (isNew) known->second = Make(*room);
        if (!known->second) continue;
        frame.SetOriginCell(room->GetCellId());
        frame.SetWorldMatrix(room->worldMatrix);
        // Works on the matrix just set for this room, so it has to come after it.
        MoveNearer(frame);
        (void)known->second->DrawRange(0, known->second->Count() / 3, {.material = *material->Drawn()});
    }
}

RefHandle<VertexBuffer> SunSpots::Make(const WorldCell& room) const {
    std::vector<Vertex> vertices;
    const LoadedWorld& world = *LoadedWorld::Get();
    const Position middle(room.GetCellId(), Frame(room.bounds.GetCenter(), {}));
    // Without a land the sun counts in full.
    const float shining = world.landscape ? world.landscape->GetLightAt(middle, false) : 1;
    const RGBAColor light{color.r * shining, color.g * shining, color.b * shining, 1};
    for (const CellPortal& portal : room.portals) {
        if (portal.otherCell != CellPortal::Outdoors || !portal.opening || portal.opening->Count() != 4) continue;
        const std::vector<Vector>& corners = portal.opening->Corners();
        const Beam beam{corners[0], corners[1] - corners[0], corners[3] - corners[0],
                        room.position.frame.GlobalToLocalVec(rays), portal.opening->plane.normal};
        // Light that only grazes the opening, or is nearly out, makes no spots. AddPieces divides
        // by this product and relies on its being above 0.05.
        if (beam.rays.Dot(beam.inwards) > Weak && std::max({light.r, light.g, light.b}) > Weak)
            AddPieces(room, beam, light, vertices);
    }
    if (vertices.empty()) return {};
    RefHandle<VertexBuffer> buffer = CreateVertexBuffer();
    const auto count = static_cast<uint32_t>(vertices.size());
    if (!buffer->Init(count, Format)) return {};
    // The vertices are copied as plain bytes, so they must be as large as the format has them: 12
    // for the place, 4 for the colour and 8 for the texture.
    static_assert(sizeof(Vertex) == 24);
    std::memcpy(buffer->LockVertices(0, count), vertices.data(), count * sizeof(Vertex));
    buffer->UnlockVertices(true);
    return buffer;
}

// What faces the sun and reaches into the beam.
std::vector<SunSpots::Triangle> SunSpots::FindLit(const WorldCell& room, const Beam& beam) {
    std::vector<Triangle> lit;
    const CellMesh& mesh = *room.Mesh();
    if (!mesh.data->levels || mesh.data->levels->levels.empty()) return lit;
    const std::array<Plane, 4> walls = WallsOf(beam, 0, 1, 0, 1);
    // The places come from the shared mesh and the light from the room's own vertices. Both are
    // read with the same index.
    const VertexBuffer& litVertices = *room.mesh.GetItem()->vertices;
    for (const DynamicBuffer& batch : mesh.data->levels->levels[0].entries) {
        for (uint32_t i = 0; batch.indices && i + 2 < batch.indices->Count(); i += 3) {
            Triangle triangle;
            for (uint32_t j = 0; j < 3; j++) {
                triangle.corners[j] = mesh.vertices->Position(batch.indices->Index(i + j));
                triangle.lit[j] = BrightnessOf(litVertices, batch.indices->Index(i + j));
            }
            const Vector &a = triangle.corners[0], &b = triangle.corners[1], &c = triangle.corners[2];
            triangle.normal = (b - a).Cross(c - a).Normalized();
            // Rough on purpose: only a triangle with all corners outside the same wall is left
            // out. Others may still miss the beam, and the clipping in AddPieces drops them.
            const bool isBeside = std::ranges::any_of(walls, [&](const Plane& wall) {
                return wall.Distance(a) < 0 && wall.Distance(b) < 0 && wall.Distance(c) < 0;
            });
            const bool isWithin = (a - beam.corner).Dot(beam.inwards) > Weak;
            if (!isBeside && isWithin && triangle.normal.Dot(beam.rays) < -Weak) lit.push_back(triangle);
        }
    }
    return lit;
}

// The opening is taken in parts, since it is not equally light all over a floor. What lies in the shadow of something
// else in the room is cut away, so its edge is as straight as that of what throws it.
void SunSpots::AddPieces(const WorldCell& room, const Beam& beam, const RGBAColor& light,
                         std::vector<Vertex>& out) const {
    constexpr float Size = 0.2f, Thick = 0.2f, Tall = 1.5f;
    constexpr float Dark = 0.1f, Brightest = 1.5f;  // in parts of full light
    const float wide = beam.right.Length(), high = beam.up.Length();
    const float half = high > Tall ? 0.5f : 0;  // of the picture: a window's cross, or an open door
    // An opening of 0.9 by 2.1 gets 5 columns and 11 rows. Part 7 is then column 2 of row 1, and
    // begins at 0.4 of the width and 1/11 of the height.
    const auto columns = static_cast<int>(std::ceil(wide / Size)), rows = static_cast<int>(std::ceil(high / Size));
    const std::vector<Triangle> lit = FindLit(room, beam);
    const float facing = beam.rays.Dot(beam.inwards);
    // How far the light has come from the opening, measured along the ray: a place 1 metre inside,
    // with facing at 0.5, is 2 metres away.
    const auto wayBack = [&](const Vector& place) { return (place - beam.corner).Dot(beam.inwards) / facing; };
    for (int part = 0; part < columns * rows; part++) {
        const float left = static_cast<float>(part % columns) / static_cast<float>(columns),
                    low = static_cast<float>(part / columns) / static_cast<float>(rows);
        const std::array<Plane, 4> walls =
            WallsOf(beam, left, left + 1 / static_cast<float>(columns), low, low + 1 / static_cast<float>(rows));
        // Holds only what this part of the beam meets. That is enough for the shadows, since
        // whatever darkens a place lies on the same ray. What begins within 0.2 of the opening is
        // left out, and so throws no shadow here either. The pointers lead into the list above,
        // which must not change meanwhile.
        std::vector<std::pair<const Triangle*, PolygonProjector>> met;
        for (const Triangle& triangle : lit) {
            PolygonProjector piece = ProjectorOf(triangle.corners);
            if (Cut(piece, walls) && wayBack(piece.Points()[0]) >= Thick) met.emplace_back(&triangle, std::move(piece));
        }
        for (const auto& [triangle, whole] : met) {
            std::vector<PolygonProjector> pieces{whole};
            for (const auto& [other, unused] : met)
                if (other != triangle) TakeShadow(other->corners, other->normal, beam.rays, pieces);
            // Brightened twice, a place may reach 1.5 of full light: where it has 1 already, 0.22
            // is the most, since 1.22 times 1.22 is about 1.5. In the dark the slant of the
            // surface to the sun sets the limit instead.
            const auto add = [&, &at = *triangle](const Vector& place) {
                // The material brightens twice by that.
                const float most =
                    std::min(std::sqrt(Brightest / std::max(at.LitAt(place), Dark)) - 1, -at.normal.Dot(beam.rays));
                const uint32_t shade = PackClamped({light.r * most, light.g * most, light.b * most, 1});
                // Goes back along the ray to the point of the opening that the light came through,
                // which gives the place in the picture.
                const Vector from = place - beam.rays * wayBack(place) - beam.corner;
                // A product divided by the squared length is a share of that side: 1 along a width
                // of 2 gives 2 / 4 = 0.5. Openings higher than 1.5 use the second half of the
                // picture, from 0.5 to 1, others the first.
                const float u = from.Dot(beam.right) / (wide * wide), v = from.Dot(beam.up) / (high * high);
                out.push_back({place, shade, half + u / 2, 1 - v});
            };
            for (const PolygonProjector& piece : pieces) {
                // A fan around the first point, which fits because clipping a triangle by planes
                // leaves it convex. Five points give three triangles.
                for (size_t i = 2; i < piece.Points().size(); i++) {
                    add(piece.Points()[0]);
                    add(piece.Points()[i - 1]);
                    add(piece.Points()[i]);
                }
            }
        }
    }
}
