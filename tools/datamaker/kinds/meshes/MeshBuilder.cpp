/*
 * Gathers the triangles of drawn shapes and turns them into mesh records: vertices, index batches
 * by material, and polygons to collide with. The drawing calls here end in Triangle, which uses
 * place, brush, skeleton and isOtherSide as they stand at that moment, so these must be set, and a
 * level begun, before anything is drawn. Finish and FinishRoom then let FillMesh drop needless
 * levels, find normals, merge equal corners and write the buffers. Collision polygons are made
 * after that, because they name vertices by their index in the finished buffer.
 */
#include "tools/datamaker/kinds/meshes/MeshBuilder.h"

#include <array>
#include <cmath>
#include <cstring>
#include <map>

namespace {

constexpr float SmoothCosine = 0.5f;  // faces that meet more sharply have an edge
constexpr uint32_t PlainFormat = 0x152;
constexpr uint32_t SlopedFormat = 0x30000152;
constexpr uint32_t RoomFormat = 0x70000152;
// The number of bone shares is joined to the format from this bit up, below the top bits that the
// formats above use.
constexpr uint32_t BonesShift = 16;

// Soft waves through space: neighbours move alike.
Vector Wobble(const Vector& p) {
    // Each wave stays between -1 and 1, so a corner moves by at most the roughness along each
    // axis.
    const auto wave = [](float a, float b, float c) { return std::sin(a) * 0.5f + std::sin(b + std::sin(c)) * 0.5f; };
    return {wave(p.y * 1.9f + p.z * 1.3f, p.z * 4.1f, p.y * 3.3f),
            wave(p.x * 1.7f + p.z * 1.1f, p.x * 3.7f, p.z * 3.1f),
            wave(p.x * 1.3f + p.y * 1.5f, p.y * 3.9f, p.x * 2.9f)};
}

uint32_t Packed(const Vector& color) {
    // Cut before it is scaled, so a tint or shade above 1 cannot spill into the next channel.
    // Adding 0.5 rounds: 0.5 becomes 128.
    const auto channel = [](float value) { return static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    return 0xFF000000 | channel(color.x) << 16 | channel(color.y) << 8 | channel(color.z);
}

// Makes places comparable as whole numbers. At 2000 per unit, 0.1001 and 0.1002 both give 200, but
// 0.1003 gives 201, so near values can still fall on two sides of a step.
std::array<int32_t, 3> Rounded(const Vector& p, float perUnit) {
    const auto round = [perUnit](float value) { return static_cast<int32_t>(std::lround(value * perUnit)); };
    return {round(p.x), round(p.y), round(p.z)};
}

bool MakeSurfaces(std::span<const PolygonOutline> outlines, const VertexArray& vertices, PolygonArray& polygons,
                  BSPTree& tree, PString& problem) {
    if (outlines.empty()) return true;
    if (!MakePolygons(outlines, vertices, polygons, problem)) return false;
    // Having no polygons is no failure; only a tree that cannot be made sets the problem and gives
    // false.
    return polygons.IsEmpty() || MakeSurfaceTree(polygons, tree) || (problem = "nothing can collide with it", false);
}

// By the nearest of its walls, its floor or its ceiling.
void LeavePassage(const BBox& passage, Vector& place) {
    if (!passage.ContainsPoint(place)) return;
    const float left = place.x - passage.min.x, right = passage.max.x - place.x;
    const float down = place.z - passage.min.z, up = passage.max.z - place.z;
    // With x from -1 to 1 and z from 0 to 2.5, a place at x 0.8, z 1 has distances 1.8, 0.2, 1 and
    // 1.5, so it moves to x = 1. On a tie the walls win over floor and ceiling; y never changes.
    const float least = std::min({left, right, down, up});
    if (least == left || least == right) {
        place.x = least == left ? passage.min.x : passage.max.x;
    } else {
        place.z = least == down ? passage.min.z : passage.max.z;
    }
}

// Not normalized: its length is twice the triangle's area, which FindNormals uses as a weight and
// Triangle as a test for emptiness.
Vector FaceOf(const Corner (&corners)[3]) {
    return (corners[1].place - corners[0].place).Cross(corners[2].place - corners[0].place);
}

}  // namespace

// A length of 3 in pieces of 0.7 gives 4 steps on the finest level, 2 on the next and 1 on the
// third. It is never 0, so Grid always has something to divide by. Level() has no meaning before
// the first BeginLevel.
uint32_t MeshBuilder::Steps(float length, float piece) const {
    return std::max(1u, static_cast<uint32_t>(std::lround(length / (piece * static_cast<float>(1u << Level())))));
}

void MeshBuilder::Triangle(const Corner& a, const Corner& b, const Corner& c) {
    Piece piece{{a, b, c}, {}, brush.material, shape, brush.isSolid};
    // A mirroring place turns the winding round, and this swap turns it back. It comes before the
    // loop, so colours and shares are stored in the new order too.
    if (isOtherSide) std::swap(piece.corners[1], piece.corners[2]);
    for (int i = 0; i < 3; i++) {
        Corner& corner = piece.corners[i];
        // Turns and scales without shifting, so it serves normals as well; only places get Row(3)
        // added.
        const auto moved = [this](const Vector& v) {
            return place.Row(0) * v.x + place.Row(1) * v.y + place.Row(2) * v.z;
        };
        corner.place = moved(corner.place) + place.Row(3);
        // The waves are taken at the placed corner, so triangles that meet there move together and
        // no gap opens, as long as their roughness is the same. A corner with rough 0 stays put.
        corner.place += Wobble(corner.place) * (brush.rough * corner.rough);
        // After the wobble, which could otherwise push a corner back into the passage.
        if (brush.passage) LeavePassage(*brush.passage, corner.place);
        // A normal of zero has to stay zero here, as FindNormals takes that as the sign to work
        // one out.
        corner.normal = moved(corner.normal).Normalized();
        piece.colors[i] = Packed(brush.tint * corner.shade);
        // Asked at the final place, so that the shares fit where the corner really ends up.
        if (skeleton) piece.shares[i] = skeleton->SharesAt(corner.place, brush.bones);
    }
    // Drops triangles that have shrunk to a line or point, as at the tip of a round shape or when
    // flattened against a passage. They have no direction to take a normal from.
    if (FaceOf(piece.corners).Length() > 1e-7f) levels.back().push_back(piece);
}

void MeshBuilder::Grid(uint32_t columns, uint32_t rows, const Surface& corner) {
    // Each inner corner is asked for several times, so the surface must give the same answer for
    // the same fractions, or the cells come apart.
    const auto at = [&](uint32_t column, uint32_t row) {
        return corner(static_cast<float>(column) / static_cast<float>(columns),
                      static_cast<float>(row) / static_cast<float>(rows));
    };
    for (uint32_t row = 0; row < rows; row++) {
        for (uint32_t column = 0; column < columns; column++) {
            const Corner low = at(column, row), lowRight = at(column + 1, row);
            const Corner high = at(column, row + 1), highRight = at(column + 1, row + 1);
            Triangle(low, lowRight, high);
            Triangle(high, lowRight, highRight);
        }
    }
}

void MeshBuilder::Face(const Vector& origin, const Vector& right, const Vector& up, float u, float v) {
    // A rough face needs corners to bend at, about every 0.7 metres on the finest level; a
    // straight one stays a single cell up to about 1500 metres.
    const float wide = right.Length(), high = up.Length(), piece = brush.rough > 0 ? 0.7f : 1000;
    Grid(Steps(wide, piece), Steps(high, piece), [&](float x, float y) {
        // v falls as the face rises, since textures run downward. With a tile of 2, a face 4 wide
        // and 2 high spans u from 0 to 2 and v from 0 to -1.
        return Corner{origin + right * x + up * y, u + x * wide / brush.tile, v - y * high / brush.tile};
    });
}

void MeshBuilder::Picture(const Vector& origin, const Vector& right, const Vector& up) {
    Grid(1, 1, [&](float x, float y) { return Corner{origin + right * x + up * y, x, 1 - y}; });
}

// A corner has the mean of the faces around it that lie nearly as its own does.
void MeshBuilder::FindNormals(std::vector<Piece>& pieces) {
    // Filled completely before any normal is worked out, since a corner needs all faces around it.
    // The shape is part of the key, which keeps touching shapes apart.
    std::map<std::pair<uint32_t, std::array<int32_t, 3>>, std::vector<Vector>> faces;
    const auto keyOf = [](const Piece& piece, const Corner& corner) {
        return std::pair(piece.shape, Rounded(corner.place, 2000));
    };
    for (const Piece& piece : pieces) {
        for (const Corner& corner : piece.corners)
            faces[keyOf(piece, corner)].push_back(FaceOf(piece.corners));
    }
    for (Piece& piece : pieces) {
        const Vector own = FaceOf(piece.corners).Normalized();
        for (Corner& corner : piece.corners) {
            // Normals that the shape gave stay as they are, though their faces still count for the
            // neighbours.
            if (corner.normal != Vector::Zero) continue;
            Vector sum;
            for (const Vector& face : faces[keyOf(piece, corner)]) {
                // Faces up to 60 degrees apart blend: a bend of 45 degrees has cosine 0.71 and
                // turns smooth, a box edge has 0 and stays sharp. Larger faces weigh more. The own
                // face always passes, so the sum is not empty.
                if (face.Normalized().Dot(own) > SmoothCosine) sum += face;
            }
            corner.normal = sum.Normalized();
        }
    }
}

// Solves both edges for the directions in which u and v grow. If u grows by 1 along the first edge
// and v falls by 1 along the second, the sign is -1, along is the first edge and down is the
// second reversed. Dividing by the determinant is needless, as only its sign outlasts the
// normalizing.
MeshBuilder::Vertex MeshBuilder::VertexOf(const Piece& piece, int index) {
    const Corner &corner = piece.corners[index], &a = piece.corners[0], &b = piece.corners[1], &c = piece.corners[2];
    const Vector side = b.place - a.place, otherSide = c.place - a.place;
    const float u1 = b.u - a.u, u2 = c.u - a.u, v1 = b.v - a.v, v2 = c.v - a.v;
    const float sign = u1 * v2 - u2 * v1 < 0 ? -1.0f : 1.0f;
    const Vector along = (side * v2 - otherSide * v1) * sign, down = (otherSide * u1 - side * u2) * sign;
    const auto onSurface = [&](const Vector& way) {
        // Takes out the part along the corner's normal, so both directions lie flat against the
        // smoothed surface rather than the triangle.
        return (way - corner.normal * way.Dot(corner.normal)).Normalized();
    };
    return {corner.place, corner.normal,    piece.colors[index], corner.u,
            corner.v,     onSurface(along), onSurface(down),     piece.shares[index]};
}

std::set<DataID> MeshBuilder::Materials() const {
    std::set<DataID> materials;
    for (const std::vector<Piece>& level : levels) {
        for (const Piece& piece : level)
            materials.insert(piece.material);
    }
    return materials;
}

// The caller must have set mesh.data and mesh.materials. After a level of 100 pieces, one of 80 is
// dropped (320 > 300) and one of 75 stays. Dropping repeats, but the first level always remains.
bool MeshBuilder::FillMesh(Mesh& mesh, uint32_t format, std::span<const Vector> unseen,
                           std::vector<PolygonOutline>& solids, PString& problem) {
    const bool hasSlopes = format != PlainFormat;
    // The last level is left out when it is hardly simpler, or nothing is so large that it would show there.
    while (levels.size() > 1 && ((levels.back().empty() && !vanishes) ||
                                 (levels.back().size() * 4 > levels[levels.size() - 2].size() * 3 && !growsAfar)))
        levels.pop_back();
    // One list serves all levels, while the known corners start afresh with each, so levels share
    // no vertices.
    std::vector<Vertex> vertices;
    std::vector<PartMaterial>& materials = mesh.materials->entries;
    mesh.data->levels = MakeRef<DegradeLevels>();
    mesh.data->levels->SetCount(static_cast<uint32_t>(levels.size()));
    for (size_t i = 0; i < levels.size(); i++) {
        FindNormals(levels[i]);
        // Corners that are alike in all become one vertex.
        std::map<std::array<int32_t, 13>, uint16_t> known;
        std::map<DataID, std::vector<uint16_t>> batches;
        for (const Piece& piece : levels[i]) {
            PolygonOutline outline;
            for (int corner = 0; corner < 3; corner++) {
                const Vertex vertex = VertexOf(piece, corner);
                const auto place = Rounded(vertex.position, 2000), normal = Rounded(vertex.normal, 60);
                // Left at zero without slopes, so that a direction nobody stores does not split
                // vertices.
                const auto along = Rounded(hasSlopes ? vertex.along : Vector(), 4);
                const auto texture = Rounded({vertex.u, vertex.v, 0}, 1000);
                const std::array<int32_t, 13> key{place[0],
                                                  place[1],
                                                  place[2],
                                                  normal[0],
                                                  normal[1],
                                                  normal[2],
                                                  along[0],
                                                  along[1],
                                                  along[2],
                                                  texture[0],
                                                  texture[1],
                                                  static_cast<int32_t>(vertex.color),
                                                  static_cast<int32_t>(vertex.shares[0].bone)};
                // The index may wrap when there are too many vertices; the count check further
                // down then refuses the mesh.
                const auto [found, isNew] = known.try_emplace(key, static_cast<uint16_t>(vertices.size()));
                if (isNew) vertices.push_back(vertex);
                outline.push_back(found->second);
            }
            std::ranges::copy(outline, std::back_inserter(batches[piece.material]));
            // Only the coarsest level left is collided with. The outline is moved away here, so
            // its indices had to be copied to the batch first.
            if (piece.isSolid && i + 1 == levels.size()) solids.push_back(std::move(outline));
        }
        DynamicBufferArray& level = mesh.data->levels->levels[i];
        if (i > 0 && batches.empty()) continue;
        if (!level.Resize(static_cast<uint32_t>(batches.size())))
            return problem = "there is nothing to see of it", false;
        auto batch = level.entries.begin();
        for (const auto& [material, indices] : batches) {
            // The material list is shared by all levels, and a batch's id is a position in it.
            // Inserting can move the list, so the entry is taken anew from insert.
            auto entry = std::ranges::find(materials, material, &PartMaterial::materialId);
            if (entry == materials.end()) entry = materials.insert(materials.end(), {material, {}});
            batch->id = static_cast<uint32_t>(entry - materials.begin());
            if (!batch->CreateIndexed(platform::Primitive::TriangleList, static_cast<uint32_t>(indices.size()), 2,
                                      true))
                return false;
            std::ranges::copy(indices, batch->indices->LockIndices<uint16_t>());
            batch->indices->UnlockIndices();
            batch++;
        }
    }
    // Appended unmerged and in order, because FinishRoom finds them by counting back from the end.
    for (const Vector& place : unseen)
        vertices.push_back({place, {0, 0, 1}, 0xFF000000, 0, 0, {1, 0, 0}, {0, 1, 0}, {}});
    if (vertices.size() > UINT16_MAX) return problem = "it has too many corners", false;

    mesh.vertices = CreateVertexBuffer();
    const auto count = static_cast<uint32_t>(vertices.size());
    const uint32_t bones = skeleton ? static_cast<uint32_t>(Skeleton::SharesPerVertex) : 0;
    if (!mesh.vertices->Init(count, format | bones << BonesShift)) return false;
    const VertexLayout& layout = mesh.vertices->Layout();
    uint8_t* to = mesh.vertices->LockVertices(0, count);
    for (const Vertex& vertex : vertices) {
        std::memcpy(to, &vertex.position, sizeof(Vector));
        std::memcpy(to + layout.normal, &vertex.normal, sizeof(Vector));
        std::memcpy(to + layout.diffuse, &vertex.color, sizeof vertex.color);
        if (hasSlopes) {
            std::memcpy(to + layout.custom[0], &vertex.along, sizeof(Vector));
            std::memcpy(to + layout.custom[1], &vertex.down, sizeof(Vector));
        }
        // Copies u and v at once, so v must directly follow u in Vertex.
        std::memcpy(to + layout.textures[0], &vertex.u, 2 * sizeof(float));
        for (uint32_t i = 0; i < bones; i++) {
            // A bone's number is stored in one byte, so it must stay below 256.
            to[layout.extraBytes + i] = static_cast<uint8_t>(vertex.shares[i].bone);
            std::memcpy(to + layout.extraValues + 4 * i, &vertex.shares[i].weight, sizeof(float));
        }
        to += layout.stride;
    }
    mesh.vertices->UnlockVertices(true);
    return true;
}

bool MeshBuilder::Finish(Mesh& mesh, bool hasSlopes, PString& problem) {
    std::vector<PolygonOutline> solids;
    PartData& data = *mesh.data;
    // The order matters: FillMesh creates the vertex buffer that the solid outlines point into.
    return FillMesh(mesh, hasSlopes ? SlopedFormat : PlainFormat, {}, solids, problem) &&
           MakeSurfaces(solids, *mesh.vertices, data.polygons, data.tree, problem);
}

bool MeshBuilder::FinishRoom(const RoomSurfaces& surfaces, CellMesh& mesh, PString& problem) {
    std::vector<Vector> places;
    std::vector<PolygonOutline> solids, walls, border, portals;
    const auto gather = [&](const RoomSurfaces::Faces& faces, std::vector<PolygonOutline>& outlines) {
        for (const std::vector<Vector>& face : faces) {
            PolygonOutline& outline = outlines.emplace_back();
            for (const Vector& corner : face) {
                // Counts from the first of these places for now, since the number of seen vertices
                // is known only after FillMesh.
                outline.push_back(static_cast<uint16_t>(places.size()));
                places.push_back(corner);
            }
        }
    };
    gather(surfaces.solid, walls);
    gather(surfaces.border, border);
    gather(surfaces.portals, portals);
    if (!FillMesh(mesh, RoomFormat, places, solids, problem)) return false;
    // With 500 seen vertices and 12 places the buffer holds 512, so first is 500 and an outline's
    // 3 becomes 503.
    const size_t first = mesh.vertices->Count() - places.size();
    for (std::vector<PolygonOutline>* outlines : {&walls, &border, &portals}) {
        for (PolygonOutline& outline : *outlines) {
            for (uint16_t& vertex : outline)
                vertex = static_cast<uint16_t>(vertex + first);
        }
    }
    std::ranges::move(walls, std::back_inserter(solids));

    PolygonArray shell;
    // The border only yields the tree that tells inside from outside; its polygons are not kept in
    // the mesh. A failure is returned at the end, after the portals.
    const bool isClosed = MakePolygons(border, *mesh.vertices, shell, problem) && MakeCellTree(shell, mesh.inside);
    for (size_t i = 0; i < portals.size(); i++) {  // numbered as they come
        Polygon portal;
        if (!portal.SetVertices(static_cast<int16_t>(i), portals[i], *mesh.vertices) || !mesh.portals.Add(portal))
            return problem = "it has an opening that is none", false;
    }
    return isClosed && MakeSurfaces(solids, *mesh.vertices, mesh.roomPolygons, mesh.roomTree, problem);
}

// The side at the far end of in is left out. Right crossed with up must point against in, or all
// five faces look inward. It begins no shape, which is left to the caller.
void DrawBlock(MeshBuilder& builder, const Vector& corner, const Vector& right, const Vector& up, const Vector& in) {
    builder.Face(corner, right, up);
    builder.Face(corner + up, right, in);
    builder.Face(corner + in, right, in * -1);
    builder.Face(corner + in, in * -1, up);
    builder.Face(corner + right, in, up);
}
