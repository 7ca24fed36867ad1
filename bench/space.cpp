// A million points through a frame, rays against boxes, spheres against planes, matrices and rotations, beside Eigen
// doing the same arithmetic.

#include <eigen3/Eigen/Geometry>
#include <vector>

#include "bench/Bench.h"
#include "core/Random.h"
#include "core/math/Frame.h"
#include "core/math/Matrix4.h"
#include "core/math/Sphere.h"

namespace {

constexpr int Count = 1'000'000;

Vector RandomPoint() {
    return {RandomFloat(-100, 100), RandomFloat(-100, 100), RandomFloat(-100, 100)};
}

// The elements are default-constructed first and then assigned in order, with one call of make for
// each.
template <class T, class Make>
std::vector<T> Many(int count, Make&& make) {
    std::vector<T> all(static_cast<size_t>(count));
    for (T& each : all)
        each = make();
    return all;
}

// The order is kept, so index i means the same item on both sides. Elements are appended, so T
// needs no default constructor.
template <class T, class From, class Convert>
std::vector<T> Converted(const std::vector<From>& from, Convert&& convert) {
    std::vector<T> all;
    all.reserve(from.size());
    for (const From& each : from)
        all.push_back(convert(each));
    return all;
}

Eigen::Vector3f ToEigen(const Vector& v) {
    return {v.x, v.y, v.z};
}

void Points() {
    Frame frame({1, 2, 3}, {});
    frame.Rotate({0.1f, 0.2f, 0.3f});
    Eigen::Affine3f affine;
    // The affine transform gets the same origin and axes as the frame. The comma form fills the
    // columns from left to right, so local x runs along right, y along forward and z along up.
    affine.translation() = ToEigen(frame.origin);
    affine.linear() << ToEigen(frame.GetRight()), ToEigen(frame.GetForward()), ToEigen(frame.GetUp());

    const auto ours = Many<Vector>(Count, RandomPoint);
    const auto theirs = Converted<Eigen::Vector3f>(ours, ToEigen);
    // The results have their full size before the timing starts, so no allocation is measured.
    std::vector<Vector> ourResults(ours.size());
    std::vector<Eigen::Vector3f> theirResults(theirs.size());
    bench::Compare(
        "points through a frame",
        [&] {
            frame.LocalToGlobal(ours, ourResults.data());
            bench::Keep(ourResults.data());
        },
        [&] {
            for (size_t i = 0; i < theirs.size(); i++)
                theirResults[i] = affine * theirs[i];
            bench::Keep(theirResults.data());
        },
        31);
}

// The ray is held as arrays because Eigen multiplies and compares arrays component by component.
struct EigenRay {
    Eigen::Array3f origin, direction;
    float length;

    // The box is taken as three pairs of planes. The ray is inside from the latest entry to the
    // earliest exit. With entry at 10, exit at 40 and a length of 50 the fraction is 10/50 = 0.2;
    // with a length of 5 the exit becomes 5, before the entry, and it misses.
    bool Meets(const Eigen::AlignedBox3f& box, float& fraction) const {
        // A direction component of 0 gives infinity. An origin between the two planes of that axis
        // then gets minus and plus infinity, which limit nothing; one outside gets the same
        // infinity twice, which makes a miss.
        const Eigen::Array3f perUnit = direction.inverse();
        const Eigen::Array3f toMin = (box.min().array() - origin) * perUnit;
        const Eigen::Array3f toMax = (box.max().array() - origin) * perUnit;
        // The entry is never before the start, so a ray that starts inside has fraction 0, and a
        // box wholly behind it has a negative exit and is missed.
        const float enters = std::max(toMin.min(toMax).maxCoeff(), 0.0f);
        const float leaves = std::min(toMin.max(toMax).minCoeff(), length);
        // The fraction is written on a miss too, as 1, because the caller adds it up either way.
        fraction = enters <= leaves ? enters / length : 1;
        return enters <= leaves;
    }
};

void Rays() {
    const auto rays = Many<Ray>(Count, [] { return Ray::Between(RandomPoint(), RandomPoint()); });
    // The sizes added to the corner are positive, so it is the lower corner, as both box types
    // expect.
    const auto boxes = Many<BBox>(64, [] {
        const Vector corner = RandomPoint();
        return BBox{corner, corner + Vector{30, 40, 20}};
    });
    const auto theirRays = Converted<EigenRay>(rays, [](const Ray& ray) {
        return EigenRay{ToEigen(ray.origin), ToEigen(ray.direction), ray.length};
    });
    const auto theirBoxes = Converted<Eigen::AlignedBox3f>(
        boxes, [](const BBox& box) { return Eigen::AlignedBox3f(ToEigen(box.min), ToEigen(box.max)); });

    // One loop serves both sides, so they differ only in the test itself. Hits and fractions are
    // both summed, so neither result of the test goes unused.
    const auto countHits = [](size_t count, auto&& meets) {
        int hits = 0;
        // The fraction has no value at the start, so meets has to write it on each call.
        float fraction, sum = 0;
        for (size_t i = 0; i < count; i++) {
            hits += meets(i, fraction);
            sum += fraction;
        }
        bench::Keep(hits);
        bench::Keep(sum);
    };
    bench::Compare(
        "rays against boxes",
        [&] {
            // The boxes are used in turn: ray 65 is tested against box 1. The 64 must match the
            // number of boxes made above.
            countHits(rays.size(),
                      [&](size_t i, float& fraction) { return boxes[i % 64].IntersectRay(rays[i], fraction); });
        },
        [&] {
            countHits(rays.size(),
                      [&](size_t i, float& fraction) { return theirRays[i].Meets(theirBoxes[i % 64], fraction); });
        },
        31);
}

void Spheres() {
    const auto spheres = Many<Sphere>(Count, [] { return Sphere{RandomPoint(), RandomFloat(1, 20)}; });
    const auto planes = Many<Plane>(6, [] {
        Plane plane;
        plane.SetFromNormalAndPoint(RandomPoint().Normalized(), RandomPoint());
        return plane;
    });
    const auto theirSpheres = Converted<std::pair<Eigen::Vector3f, float>>(
        spheres, [](const Sphere& sphere) { return std::pair(ToEigen(sphere.center), sphere.radius); });
    // Eigen takes the signed distance as normal · point + d. The d is handed over with its sign
    // unchanged, so the same sides come out only if Plane measures in that way too.
    const auto theirPlanes = Converted<Eigen::Hyperplane<float, 3>>(
        planes, [](const Plane& plane) { return Eigen::Hyperplane<float, 3>(ToEigen(plane.normal), plane.d); });

    bench::Compare(
        "spheres against six planes",
        [&] {
            int sides[3] = {};
            for (const Sphere& sphere : spheres) {
                // No plane ends the loop early, so each run makes six million tests. The side
                // serves as an index and must lie from 0 to 2.
                for (const Plane& plane : planes)
                    sides[static_cast<int>(plane.WhichSide(sphere.center, sphere.radius))]++;
            }
            bench::Keep(sides);
        },
        [&] {
            int sides[3] = {};
            for (const auto& [center, radius] : theirSpheres) {
                for (const auto& plane : theirPlanes) {
                    const float distance = plane.signedDistance(center);
                    // With a radius of 5, a distance of 7 counts under 0, -7 under 1 and 3 under
                    // 2. A sphere that just touches the plane also counts under 2.
                    sides[distance > radius ? 0 : distance < -radius ? 1 : 2]++;
                }
            }
            bench::Keep(sides);
        });
}

Quaternion RandomTurn() {
    Quaternion turn;
    turn.RotateByVector(RandomPoint());
    return turn;
}

void Matrices() {
    using EigenMatrix = Eigen::Matrix<float, 4, 4, Eigen::RowMajor>;
    // A quarter of the count, 250,000 matrices, each from a random place and turn.
    const auto ours = Many<Matrix4>(Count / 4, [] { return Frame(RandomPoint(), RandomTurn()).ToMatrix(); });
    // Eigen copies the 16 floats in the order of its own storage, hence the row-major type. With
    // its default order it would hold the transpose.
    const auto theirs = Converted<EigenMatrix>(ours, [](const Matrix4& matrix) { return EigenMatrix(matrix.m); });
    std::vector<Matrix4> ourResults(ours.size());
    std::vector<EigenMatrix> theirResults(theirs.size());
    bench::Compare(
        "matrices inverted",
        [&] {
            for (size_t i = 0; i < ours.size(); i++)
                ourResults[i].Invert(ours[i]);
            bench::Keep(ourResults.data());
        },
        [&] {
            for (size_t i = 0; i < theirs.size(); i++)
                theirResults[i] = theirs[i].inverse();
            bench::Keep(theirResults.data());
        });
}

void Rotations() {
    const auto ours = Many<Quaternion>(Count, RandomTurn);
    // Eigen's constructor takes w first, although it stores w last.
    const auto theirs = Converted<Eigen::Quaternionf>(
        ours, [](const Quaternion& turn) { return Eigen::Quaternionf(turn.w, turn.x, turn.y, turn.z); });
    std::vector<Axes> ourResults(ours.size());
    std::vector<Eigen::Matrix3f> theirResults(theirs.size());
    bench::Compare(
        "rotations multiplied and made axes",
        [&] {
            // Each turn is multiplied by the first one, so a run covers one product and one
            // conversion per element.
            for (size_t i = 0; i < ours.size(); i++)
                ourResults[i] = Quaternion::Multiply(ours[i], ours[0]).ToAxes();
            bench::Keep(ourResults.data());
        },
        [&] {
            for (size_t i = 0; i < theirs.size(); i++)
                theirResults[i] = (theirs[i] * theirs[0]).toRotationMatrix();
            bench::Keep(theirResults.data());
        });
}

void Bounds() {
    const auto ours = Many<Vector>(Count, RandomPoint);
    const auto theirs = Converted<Eigen::Vector3f>(ours, ToEigen);
    bench::Compare(
        "bounds of points",
        [&] {
            // The box is made inside the measured part, so each repetition starts afresh and not
            // with the bounds of the last.
            BBox box;
            for (const Vector& point : ours)
                box.AddPoint(point);
            bench::Keep(box);
        },
        [&] {
            // Eigen's default box is empty, with its lower corner above its upper one, so the
            // first point sets both.
            Eigen::AlignedBox3f box;
            for (const Eigen::Vector3f& point : theirs)
                box.extend(point);
            bench::Keep(box);
        });
}

}  // namespace

// Each function owns its data and frees them on return, so the large arrays of one are gone before
// the next begins.
int main() {
    Points();
    Rays();
    Spheres();
    Matrices();
    Rotations();
    Bounds();
}
