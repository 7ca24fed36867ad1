// How large a body is, and what of it stops others and their looks.

#include "client/physics/Obstacle.h"
#include "client/physics/Transition.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/scene/body/VisualObject.h"

const BBox& VisualObject::GetBoundingBox() const {
    // Worked out once and kept together with `reach`. Both are told without the scale, so callers
    // must apply it. A box that came out empty is tried again at the next call.
    if (!box.IsEmpty()) return box;
    root.ForEach([this](const VisualObjectHolder& each) { each.AccumulateBounds(box); });
    // The setup's own box widens that of the meshes if it says it has meshes, and stands in for it
    // when they gave nothing.
    if (Setup() && (Setup()->hasMeshes || box.IsEmpty())) Setup()->box.AddTo(box);
    reach = 0;
    // The farthest corner from the origin, not from the middle: a box from (-1, -1, 0) to (1, 1,
    // 2) has a reach of 2.45.
    for (int corner = 0; corner < 8 && !box.IsEmpty(); corner++)
        reach = std::max(reach, box.GetCorner(corner).Length());
    return box;
}

BBox VisualObject::GetPosedBox() const {
    BBox posed;
    root.ForEach([&posed](const VisualObjectHolder& each) { each.AccumulatePosedBounds(posed); });
    return posed.IsEmpty() ? GetBoundingBox() : posed;
}

float VisualObject::GetRadius() const {
    if (Setup() && !Setup()->cylinders.empty()) return Setup()->cylinders[0].radius * scale.z;
    const Vector half = GetBoundingBox().GetHalfSize();
    // Without cylinders the narrower side counts: a box of 4 by 2 gives 1, times the scale.
    return std::max(std::min(half.x, half.y), 0.0f) * scale.z;
}

float VisualObject::GetHeight() const {
    // Measured from the origin up, not from the bottom of the box: one from -1 to 2 is 2 high.
    return std::max(GetBoundingBox().max.z, 0.0f) * scale.z;
}

float VisualObject::StepHeight(float told) {
    constexpr float Least = 0.01f, Most = 100;
    // What is too large also becomes the least, not the most: 0.6 stays, while 0 and 100 both give
    // 0.01.
    return told > Least && told < Most ? told : Least;
}

// --- who comes by ---------------------------------------------------------------------------------------------------

// Somewhere in the world, and stretched there.
struct VisualObject::Standing {
    Position position;
    Vector scale;

    // A part of it.
    Standing Of(const AnimTransform& part) const {
        Standing result{position, part.scale.ScaledBy(scale)};
        // The offset is stretched before it is turned into the world: at a scale of 2, a part 1
        // away from the origin stands 2 away.
        result.position.frame.origin = position.frame.LocalToGlobal(part.origin.ScaledBy(scale));
        result.position.frame.SetRotation(Quaternion::Multiply(position.frame.GetRotation(), part.rotation));
        return result;
    }
    Ray ToLocal(const Ray& ray) const {
        const Vector perUnit{1 / scale.x, 1 / scale.y, 1 / scale.z};
        // Both ends are moved rather than origin and length, so a fraction of the local ray is the
        // same fraction of the given one.
        return Ray::Between(position.frame.GlobalToLocal(ray.origin).ScaledBy(perUnit),
                            position.frame.GlobalToLocal(ray.GetEnd()).ScaledBy(perUnit));
    }
};

// The box is asked for only because that fills `reach`. Times the largest scale, it is the radius
// of a ball around the origin that holds the box.
float VisualObject::ReachOf(const Vector& whole) const {
    (void)GetBoundingBox();
    return reach * std::max({whole.x, whole.y, whole.z});
}

// Of its meshes, the trees that are not empty, until one answers.
template <class Visit>
void VisualObject::VisitTrees(const Standing& at, const Visit& visit) const {
    // ForEach cannot be stopped, so this flag makes the rest of the walk do nothing once `visit`
    // answers false.
    bool goesOn = true;
    // Places are brought up to date before a part's Place is read.
    root.ForEach([&](const VisualObjectHolder& holder) {
        (void)holder.JointPlaces();
        for (const auto& part : holder.GetParts()) {
            if (goesOn && part && !part->Mesh().data->tree.IsEmpty())
                goesOn = visit(part->Mesh().data->tree, at.Of(part->Place()));
        }
    });
}

StepResult VisualObject::FindCollisions(Transition& transition, const BodyView& view) const {
    const Standing at{view.position, scale.ScaledBy(view.scale)};
    // Spheres stay spheres only under an even scale, so a body stretched unevenly stops nobody.
    if (!Setup() || !NearlyEqual(at.scale.x, at.scale.y) || !NearlyEqual(at.scale.x, at.scale.z)) return StepResult::Ok;
    SpherePath& path = transition.path;
    float bodyReach = 0;
    for (int i = 0; i < path.sphereCount; i++)
        bodyReach = std::max(bodyReach, path.spheres[i].center.Length() + path.spheres[i].radius);
    // With a reach of 2, a mover of 1 and a step of 0.5, whatever is more than 3.5 away cannot
    // touch, and the costly tests are spared.
    const float near = ReachOf(at.scale) + bodyReach + path.Movement(0).Length();
    if (at.position.GetOffset(path.check).LengthSquared() > near * near) return StepResult::Ok;

    StepResult result = StepResult::Ok;
    if (HasPolygons()) {
        const bool before = std::exchange(path.checksBuilding, true);  // there may be rooms in it
        VisitTrees(at, [&](const BSPTree& tree, const Standing& part) {
            // Each part has its own axes, so the spheres must be told anew before each tree is
            // tested.
            path.UpdateGlobalSpheres(part.position, part.scale);
            return (result = tree.CollisionSphereTest(transition, {})) == StepResult::Ok;
        });
        // Put back before leaving, or the setting would reach into the tests of other things.
        path.checksBuilding = before;
        return result;
    }
    const auto collide = [&](const auto& shapes) {
        for (size_t i = 0; i < shapes.size() && result == StepResult::Ok; i++)
            result = TestTransition(transition, shapes[i], at.position, at.scale, false);
        return result;
    };
    // Spheres count only when there are no cylinders; TestRay keeps the same rule.
    return Setup()->cylinders.empty() ? collide(Setup()->spheres) : collide(Setup()->cylinders);
}

bool VisualObject::TestRay(LOSParameters& query, const BodyView& view) const {
    const Standing at{view.position, scale.ScaledBy(view.scale)};
    if (!Setup()) return false;
    // Past the boxes first: most objects are missed.
    Ray ray = query.workingRay;
    ray.origin += LandDefs::BlockOffset(at.position.cellId, query.workingCell);
    // `query.scale` is the fraction of the ray up to the nearest hit so far; what lies beyond it
    // need not be looked at. The tests below still get the whole ray, so that their fractions
    // compare with it.
    const float length = ray.length * query.scale, whole = ReachOf(at.scale);
    const Vector toObject = at.position.frame.origin - ray.origin;
    // How far along the ray its nearest point to the object lies, kept between the two ends.
    const float along = std::clamp(toObject.Dot(ray.direction), 0.0f, length);
    if ((toObject - ray.direction * along).LengthSquared() > whole * whole) return false;

    bool isHit = false;
    float fraction;
    const auto meet = [&](const Vector& normal) {
        // Reads the `fraction` that a test has just written, so it may be called only after a hit.
        // An equal one does not replace the earlier.
        if (fraction >= query.scale) return;
        query.scale = fraction;
        query.hitNormal = normal;
        isHit = true;
    };
    if (HasPolygons()) {
        VisitTrees(at, [&](const BSPTree& tree, const Standing& part) {
            Vector normal;
            if (tree.RayTest(part.ToLocal(ray), fraction, normal)) meet(part.position.frame.LocalToGlobalVec(normal));
            // The walk goes on after a hit, as a later tree may be nearer.
            return true;
        });
        return isHit;
    }
    const Ray local = at.ToLocal(ray);
    for (const Cylinder& shape : Setup()->cylinders) {
        // Cylinders and spheres leave the normal empty; only trees tell one.
        if (shape.IntersectRay(local, fraction)) meet({});
    }
    for (const Sphere& shape : Setup()->spheres) {
        if (Setup()->cylinders.empty() && shape.IntersectRay(local, fraction)) meet({});
    }
    return isHit;
}
