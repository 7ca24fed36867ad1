// Rays, and spheres that take a step, against a rock of 20,000 triangles. The peer is Bullet with its mesh shape, its
// ray test and its sweep test.

#include <btBulletCollisionCommon.h>

#include "bench/Allocations.h"
#include "bench/Bench.h"
#include "client/physics/TransitionPool.h"
#include "client/physics/TreeMaker.h"
#include "core/Random.h"
#include "core/math/LandDefs.h"
#include "core/math/VertexArray.h"

namespace {

// Two triangles for each of 101 * 100 squares make 20,200. At either end 100 of them shrink to a
// line and are left out, which gives 20,000.
constexpr int Rows = 101, Columns = 100;
constexpr float Pi = 3.1415927f;
constexpr float BodyRadius = 0.35f;
constexpr int Count = 20000;

btVector3 ToPeer(const Vector& v) {
    return {v.x, v.y, v.z};
}
btTransform ToPeerFrame(const btVector3& origin) {
    return btTransform(btQuaternion::getIdentity(), origin);
}

// Round, but for dents and ridges.
struct Rock : CollisionCell, CollisionCells {
    RefHandle<VertexArray> vertices = VertexArray::Create(true);
    std::vector<PolygonOutline> triangles;
    PolygonArray polygons;
    BSPTree tree;
    Position position{0x01010100, Frame()};

    Rock() {
        std::vector<Vector> places;
        for (int row = 0; row <= Rows; row++) {
            const bool isEnd = row == 0 || row == Rows;
            // All columns meet in one point at either end, so a single vertex is made there.
            for (int column = 0; column < (isEnd ? 1 : Columns); column++) {
                const float down = Pi * static_cast<float>(row) / Rows;
                const float around = 2 * Pi * static_cast<float>(column) / Columns;
                // Both waves are multiplied by sin(down), which fades them out towards the ends,
                // where all columns must agree. The radius stays between 18.7 and 21.3.
                const float radius = 20 + std::sin(down * 23) * std::sin(around * 17) * std::sin(down) * 0.3f +
                                     std::sin(down * 7 + around * 5) * std::sin(down);
                places.push_back(
                    Vector{std::sin(down) * std::cos(around), std::sin(down) * std::sin(around), std::cos(down)} *
                    radius);
            }
        }
        // One vertex at either end, and rows of them between.
        const auto vertex = [](int row, int column) {
            // Column 100 wraps round to column 0, which closes the seam. Row 1 starts at vertex 1,
            // and the far end is vertex 10,001, so 16 bits are enough.
            return static_cast<uint16_t>(row == 0      ? 0
                                         : row == Rows ? (Rows - 1) * Columns + 1
                                                       : 1 + (row - 1) * Columns + column % Columns);
        };
        for (int row = 0; row < Rows; row++) {
            for (int column = 0; column < Columns; column++) {
                const uint16_t a = vertex(row, column), b = vertex(row + 1, column), c = vertex(row + 1, column + 1),
                               d = vertex(row, column + 1);
                // In the first row a and d are the same vertex, and in the last row b and c are,
                // so one of the two triangles has no area and is left out.
                if (b != c) triangles.push_back({a, b, c});
                if (a != d) triangles.push_back({a, c, d});
            }
        }
        (void)vertices->Init(static_cast<uint32_t>(places.size()), 2);
        // All places are copied in one piece, so a vertex in this format must be exactly one
        // Vector in size.
        std::memcpy(vertices->LockVertices(0, vertices->Count()), places.data(), places.size() * sizeof(Vector));
        vertices->UnlockVertices(true);
        PString problem;
        const double seconds = bench::Seconds([&] {
            // The tree is made from the polygons, so it is tried only once those are there.
            if (!MakePolygons(triangles, *vertices, polygons, problem) || !MakeSurfaceTree(polygons, tree))
                std::printf("no tree: %s\n", problem.Text());
        });
        std::printf("%u triangles, a tree of %u nodes, made in %.0f ms\n", polygons.Count(), tree.NodeCount(),
                    seconds * 1e3);
    }

    uint32_t GetCellId() const override { return position.cellId; }
    StepResult FindObjectCollisions(Transition& transition) override {
        transition.path.UpdateGlobalSpheres(position, {1, 1, 1});
        return tree.CollisionSphereTest(transition, {});
    }
    // The rock is the only cell there is, wherever the path leads.
    CollisionCell* CollectCellsForPath(CellArray& cells, SpherePath&) override {
        cells.AddUnique(GetCellId(), this);
        return this;
    }
};

struct PeerRock {
    btTriangleIndexVertexArray mesh;
    std::vector<int> indices;
    std::vector<float> places;
    std::unique_ptr<btBvhTriangleMeshShape> shape;
    btCollisionObject object;

    // Takes over the rock's own triangles and places, so both sides meet the same shape.
    explicit PeerRock(const Rock& rock) {
        for (const PolygonOutline& triangle : rock.triangles)
            indices.insert(indices.end(), triangle.begin(), triangle.end());
        for (uint32_t i = 0; i < rock.vertices->Count(); i++) {
            const Vector place = rock.vertices->Position(i);
            places.insert(places.end(), {place.x, place.y, place.z});
        }
        // Bullet keeps these pointers and copies nothing. Both vectors are therefore filled before
        // this point and must not grow afterwards.
        btIndexedMesh part;
        part.m_numTriangles = static_cast<int>(rock.triangles.size());
        part.m_triangleIndexBase = reinterpret_cast<const unsigned char*>(indices.data());
        part.m_triangleIndexStride = 3 * sizeof(int);
        part.m_numVertices = static_cast<int>(rock.vertices->Count());
        part.m_vertexBase = reinterpret_cast<const unsigned char*>(places.data());
        part.m_vertexStride = 3 * sizeof(float);
        mesh.addIndexedMesh(part);
        shape = std::make_unique<btBvhTriangleMeshShape>(&mesh, true);
        object.setCollisionShape(shape.get());
    }
};

struct Body : CollisionObject {
    float GetStepUpHeight() const override { return 0.4f; }
    float GetStepDownHeight() const override { return 0.4f; }
    uint32_t GetStateWord() const override { return 0; }
    // A normal with z of 0.7 belongs to a slope of about 45.6 degrees, the steepest that still
    // counts as ground.
    bool IsWalkable(const Plane& ground) const override { return ground.normal.z >= GetWalkableZ(); }
    float GetWalkableZ() const override { return 0.7f; }
    bool CountsFruitlessSteps() const override { return false; }
    void SetVelocity(const Vector&) override {}
};

Vector RandomPoint(float reach) {
    return {RandomFloat(-reach, reach), RandomFloat(-reach, reach), RandomFloat(-reach, reach)};
}

void Rays(const Rock& rock, PeerRock& peer) {
    std::vector<Ray> rays;
    // Made once and used by both sides. The ends lie in a cube that reaches 30 each way around a
    // rock of radius 20 or so, so there are hits, misses and rays that start inside.
    for (int i = 0; i < Count; i++)
        rays.push_back(Ray::Between(RandomPoint(30), RandomPoint(30)));
    int ourHits = 0, peerHits = 0;
    bench::Compare(
        "rays",
        [&] {
            // Set back in each round, so that the number printed is that of one round.
            ourHits = 0;
            for (const Ray& ray : rays) {
                float fraction;
                Vector normal;
                ourHits += rock.tree.RayTest(ray, fraction, normal);
            }
        },
        [&] {
            peerHits = 0;
            for (const Ray& ray : rays) {
                const btVector3 from = ToPeer(ray.origin), to = ToPeer(ray.GetEnd());
                btCollisionWorld::ClosestRayResultCallback result(from, to);
                btCollisionWorld::rayTestSingle(ToPeerFrame(from), ToPeerFrame(to), &peer.object, peer.shape.get(),
                                                peer.object.getWorldTransform(), result);
                peerHits += result.hasHit();
            }
        });
    // The difference are rays that begin and end inside the rock.
    std::printf("    %d and %d hits\n", ourHits, peerHits);
}

// Bodies that stand on the rock take a step. Ours is the whole step, with all that a move does.
void Steps(Rock& rock, PeerRock& peer) {
    struct Step {
        Position from, to;
        ContactPlane ground;
    };
    // The centre lies one radius above the origin, so a body's position is the point where it
    // touches the ground.
    constexpr Sphere Shape{{0, 0, BodyRadius}, BodyRadius};
    TransitionPool pool(rock);
    Body body;
    // Prepares a move from the pool. Without `from` it only places a body at `to`.
    const auto begin = [&](uint32_t flags, const Position* from, const Position& to) {
        TransitionPool::Handle move = pool.MakeTransition();
        move->InitObject(body, flags);
        move->InitSpheres({&Shape, 1}, 1);
        move->InitPath(&rock, from, to);
        return move;
    };
    std::vector<Step> steps;
    while (steps.size() < Count) {
        // Up to 12 each way keeps the place within 17 of the axis, less than the smallest radius
        // of the rock, so the ray down from 25 starts above the surface and runs into it.
        Vector place = RandomPoint(12);
        place.z = 25;
        float fraction;
        Vector normal;
        if (!rock.tree.RayTest(Ray::Between(place, {place.x, place.y, 0}), fraction, normal)) continue;
        // The ray goes from 25 down to 0, so a fraction of 0.2 means a height of 20. The 0.1 on
        // top lets the body start clear of the surface.
        place.z = 25 * (1 - fraction) + 0.1f;
        const TransitionPool::Handle placed = begin(0, nullptr, Position(rock.GetCellId(), Frame(place, {})));
        // Only bodies that found ground to stand on are kept. Others are drawn anew until there
        // are 20,000, all before the clock starts.
        if (!placed->FindTransitionalPosition() || !placed->info.contact.isValid) continue;
        Step step{placed->path.current, placed->path.current, placed->info.contact};
        // Only the goal is shifted, without regard to the rock's shape, so the measured move has
        // to deal with rises and falls itself.
        step.to.frame.origin += VectorFromAngles(0.3f, RandomFloat(0, 360), 0);
        steps.push_back(step);
    }
    int moved = 0, touched = 0;
    size_t taken = 0;
    bench::Compare(
        "steps of a sphere",
        [&] {
            moved = 0;
            const size_t before = bench::allocations;
            for (const Step& step : steps) {
                // The handle ends with each turn of the loop, so no more than one move is held at
                // a time.
                const TransitionPool::Handle move =
                    begin(movement_flag::OnGround | movement_flag::OnWalkable, &step.from, step.to);
                // The flags say that the body stands on ground, so the plane found when it was
                // placed goes along with them.
                move->SetContactPlaneBoth(step.ground.cellId, step.ground.plane, {});
                moved += move->FindTransitionalPosition();
            }
            taken = bench::allocations - before;
        },
        [&] {
            touched = 0;
            btSphereShape sphere(BodyRadius);
            for (const Step& step : steps) {
                // Bullet sweeps the sphere by its centre, while a step is given by the body's
                // foot, so the centre is added at both ends.
                const btVector3 from = ToPeer(step.from.frame.origin + Shape.center);
                const btVector3 to = ToPeer(step.to.frame.origin + Shape.center);
                btCollisionWorld::ClosestConvexResultCallback result(from, to);
                btCollisionWorld::objectQuerySingle(&sphere, ToPeerFrame(from), ToPeerFrame(to), &peer.object,
                                                    peer.shape.get(), peer.object.getWorldTransform(), result, 0);
                touched += result.hasHit();
            }
        });
    // The first two numbers need not agree: ours counts moves that succeeded, the peer's counts
    // straight sweeps that touched the rock.
    std::printf("    %d moved, %d met something; ours took memory %zu times\n", moved, touched, taken);
}

}  // namespace

int main() {
    (void)LandDefs::SetMeasures({});
    (void)LandDefs::SetWorldSize(8, 8);
    Rock rock;
    PeerRock peer(rock);
    Rays(rock, peer);
    Steps(rock, peer);
}
