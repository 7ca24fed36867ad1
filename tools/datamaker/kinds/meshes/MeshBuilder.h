#pragma once

// Collects the triangles of a mesh, level by level, and makes its record of them. Shapes tell places and textures; what
// is round gets smooth normals by itself, and what meets at an edge keeps it.

#include <algorithm>
#include <functional>
#include <optional>
#include <random>
#include <set>
#include <span>

#include "client/physics/TreeMaker.h"
#include "client/render/meshes/CellMesh.h"
#include "tools/datamaker/kinds/meshes/Skeleton.h"

struct Corner {
    Vector place;
    float u = 0, v = 0;
    float shade = 1;     // of the brush's colour
    Vector normal = {};  // found when it is zero
    float rough = 1;     // of the brush's
};

// How shapes are painted, until another brush is taken.
struct Brush {
    DataID material = 0;
    Vector tint{1, 1, 1};
    float tile = 2;                    // metres that a texture covers
    float rough = 0;                   // metres by which nothing is straight
    float piece = 1000;                // metres: what is lit at its corners must have enough of them
    std::optional<BBox> passage = {};  // along y: what would stand in it moves aside
    bool isSolid = true;
    std::vector<uint32_t> bones = {};  // that it follows; none means all
};

// What a room has beside the things that are seen in it. All faces look into the room.
struct RoomSurfaces {
    using Faces = std::vector<std::vector<Vector>>;

    Faces solid;
    Faces border;  // closed all around
    Faces portals;
};

class MeshBuilder {
public:
    static constexpr uint32_t MostLevels = 3;

    // The finest first. Each has half as many steps along all that is round or rough.
    void BeginLevel() { levels.emplace_back(); }
    uint32_t Level() const { return static_cast<uint32_t>(levels.size()) - 1; }
    // Nobody sees it at the distance of this level.
    bool IsTooSmall(float size) const { return size < 0.22f * static_cast<float>(Level()); }
    // As many pieces of about that length.
    uint32_t Steps(float length, float piece) const;
    uint32_t Sides(uint32_t finest) const { return std::max(finest >> Level(), std::min(finest, 5u)); }

    // Corners of different shapes are never smoothed together.
    void BeginShape() { shape++; }
    // Counterclockwise, as seen from the front.
    void Triangle(const Corner& a, const Corner& b, const Corner& c);
    // A surface whose corners are asked by their parts of the way to the right and up, as seen from its front.
    using Surface = std::function<Corner(float right, float up)>;
    void Grid(uint32_t columns, uint32_t rows, const Surface& corner);
    // A flat one, in metres. The texture goes on from an offset.
    void Face(const Vector& origin, const Vector& right, const Vector& up, float u = 0, float v = 0);
    // A flat one with the whole texture.
    void Picture(const Vector& origin, const Vector& right, const Vector& up);

    std::set<DataID> Materials() const;
    // False, with the reason, when no record can be made. With slopes, light from the side can show the surface's
    // relief.
    [[nodiscard]] bool Finish(Mesh& mesh, bool hasSlopes, PString& problem);
    // Its vertices also have room for the way of the light, which comes when the room is seen.
    [[nodiscard]] bool FinishRoom(const RoomSurfaces& surfaces, CellMesh& mesh, PString& problem);

    // The same numbers in every run.
    void Seed(uint32_t seed) { random.seed(seed * 7919 + 17); }
    float Random(float least, float most) {
        return least + (most - least) * static_cast<float>(random() >> 8) / static_cast<float>(1 << 24);
    }

    Brush brush;
    Matrix4 place;
    const Skeleton* skeleton = nullptr;  // of a figure, whose vertices follow bones
    bool vanishes = false;               // farther away than it has shapes for, nothing of it is seen
    bool growsAfar = false;              // it has shapes that the finest level lacks
    bool isOtherSide = false;            // what is drawn stands mirrored, and follows the bones there

private:
    struct Piece {
        Corner corners[3];
        uint32_t colors[3];
        DataID material;
        uint32_t shape;
        bool isSolid;
        Skeleton::Shares shares[3] = {};
    };
    struct Vertex {
        Vector position, normal;
        uint32_t color;
        float u, v;
        Vector along, down;  // the ways of u and v
        Skeleton::Shares shares;
    };

    // With places that only polygons name, behind all others.
    bool FillMesh(Mesh& mesh, uint32_t format, std::span<const Vector> unseen, std::vector<PolygonOutline>& solids,
                  PString& problem);
    static void FindNormals(std::vector<Piece>& pieces);
    static Vertex VertexOf(const Piece& piece, int corner);

    std::vector<std::vector<Piece>> levels;
    uint32_t shape = 0;
    std::mt19937 random;
};

// A box from one of its corners: five of its sides, since it stands against something.
void DrawBlock(MeshBuilder& builder, const Vector& corner, const Vector& right, const Vector& up, const Vector& in);

struct TubePoint {
    Vector place;
    float radius = 0;
    float depth = 0;  // across the radius, for what is not round
};
// Round and closed at both ends.
void DrawTube(MeshBuilder& builder, std::span<const TubePoint> path, uint32_t sides);
