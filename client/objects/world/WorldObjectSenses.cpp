// What an object notices: whom it touches on its way, and whom it looks out for; and how others notice it.

#include <algorithm>
#include <bit>

#include "client/objects/world/WorldObject.h"
#include "client/scene/world/LandscapeGrid.h"
#include "client/scene/world/LoadedWorld.h"

// --- whom it touches ------------------------------------------------------------------------------------------------

// Both sides note it. `met` is what a step has come to, and the velocity still that before.
void WorldObject::NoteContacts(const CollisionInfo& met) {
    // Everything noted about this step has to fall between BeginStep and EndStep.
    if (tracker) tracker->BeginStep();
    for (CollisionObject* const each : met.collidedObjects) {
        auto* const other = dynamic_cast<WorldObject*>(each);
        if (!other) continue;
        Touch(*other);
        other->Touch(*this);
    }
    // Without a tracker there is nothing more to note, but the others have been told of the touch
    // already.
    if (!tracker) return;
    if (met.isCollisionNormalValid && !IsStatic()) NoteImpact(met, met.collisionNormal);
    Plane surface;
    const Vector& feet = position.frame.origin;
    // It is in water when its feet are below the water plane of its cell, which is where the
    // distance turns negative.
    const bool isInWater = cell && cell->GetWaterPlane(surface) && surface.Distance(feet) < 0;
    const LandscapeGrid* const land = LoadedWorld::Get() ? LoadedWorld::Get()->landscape : nullptr;
    const LandscapeBlock* const block = isInWater && land ? land->FindBlock(position.cellId) : nullptr;
    // Without contact the ground is null and the surface 0; out of water, or with no block found,
    // the water type is 0 as well.
    tracker->SetGround(HasContact() ? &contact.plane : nullptr, HasContact() && cell ? cell->GetSurfaceAt(feet) : 0,
                       block ? block->WaterTypeValue() : 0);
    tracker->EndStep();

    // Nobody else would end it. Whom it passes through it has not hit.
    const bool hasHit = met.isCollisionNormalValid || std::ranges::any_of(met.collidedObjects, [this](auto* each) {
                            const auto* const other = dynamic_cast<const WorldObject*>(each);
                            bool isListed;
                            // Anything that is not a world object counts as a hit. isListed only
                            // takes the second answer of ArePairBlocked and is not used here.
                            return !other || !ArePairBlocked(*other, isListed);
                        });
    // An object with an owner is left alone here, even when its flight has met something.
    if (hasHit && !owner && flight && flight->IsFlying()) flight->Controller().Reset(InstanceID::Null);
}

void WorldObject::Touch(WorldObject& other) {
    // If contact updates cannot be switched on, the touch is not recorded, for nothing would work
    // it off later.
    if (!tracker || !SetUpdateContacts(true)) return;
    tracker->RecordContact(other);
    // A push has to wake the motion of an object that was at rest.
    if (tracker->IsPushed()) SetUpdateMotion(true);
}

// Whoever it has hit feels it as hard.
void WorldObject::NoteImpact(const CollisionInfo& met, const Vector& normal) {
    tracker->SetEnvironmentContact(normal, velocity);
    auto* const hit = dynamic_cast<WorldObject*>(met.lastCollidedObject);
    // The other gets the same normal and this object's velocity, not its own. Static objects and
    // those without a tracker feel nothing.
    if (hit && hit->tracker && !hit->IsStatic()) hit->tracker->SetEnvironmentContact(normal, velocity);
}

void WorldObject::UpdateContacts(float) {
    // Detection is refreshed first, because the owner may do away with the object in answer to the
    // contacts.
    if (detection) detection->Refresh();
    TellContacts(false);
}

// Its owner may do away with it.
void WorldObject::TellContacts(bool isLeaving) {
    CollisionProfile news;
    // The profile is produced before the owner is looked at, so the tracker goes on with its work
    // even when nobody listens.
    if (tracker && tracker->ProduceProfile(news, isLeaving, isLeaving) && owner) owner->OnContacts(news);
}

bool WorldObject::IsSettled() const {
    // What has no visual, or is out of the world without that flag, has nothing left to wait for,
    // whatever its tracker holds.
    if (HasNoVisual() || (!IsInWorld() && !HasFlag10000000())) return true;
    return (!tracker || tracker->IsSettled()) && (!detection || !detection->HasPendingWork());
}

// --- whom it looks out for ------------------------------------------------------------------------------------------

void WorldObject::OnCellMemberChange(InstanceID member, CellChange change) {
    if (!detection) return;
    detection->NoteScanEvent(member, change);
    // The event is only noted here; the next UpdateContacts works it off through Refresh, so that
    // update must be running.
    SetUpdateContacts(true);
}

// --- how others notice it -------------------------------------------------------------------------------------------

void WorldObject::VisitFromQuery(const DetectionParameters& wanted, DetectionProfiles& profiles,
                                 DetectionReportGroup* group) {
    // Profiles are kept by id, so an object with the null id cannot be reported. The test of the
    // shape comes last, after the simple ones.
    if (id == InstanceID::Null || IsHidden() || !wanted.Accepts(id) || !Touches(wanted.volume)) return;
    ReportDetection(wanted, profiles);
    // The shape is added only if the object is among the profiles, so a refusal by its owner keeps
    // it out of both.
    if (group && profiles.Contains(id)) ReportShape(wanted.volume.position, *group);
}

void WorldObject::ReportDetection(const DetectionParameters& wanted, DetectionProfiles& profiles) {
    // A query may come upon the same object more than once; only the first report counts.
    if (HasNoDetection() || profiles.Contains(id)) return;
    DetectionProfile profile;
    profile.object = id;
    profile.position = position;
    profile.distance = wanted.origin.Distance(position);
    // The profile is complete before the owner is asked, since the owner judges by it. Without an
    // owner nobody objects.
    if (!owner || owner->MayBeNoticed(wanted, profile)) profiles.Insert(id, profile);
}

bool WorldObject::Touches(const DetectionVolume& space) const {
    const Vector whole = GetEffectiveScale();
    for (const Sphere& sphere : GetSpheres()) {
        if (space.TestSphere(position, sphere, whole)) return true;
    }
    // Spheres, where there are any, have the last word; the box is only for objects without them.
    if (!GetSpheres().empty()) return false;
    const BBox box = GetScaledBox();
    if (box.IsEmpty()) return false;
    const Vector middle = box.GetCenter();
    // The cylinder stands on the bottom of the box: a box from 0.5 to 2.5 in height gives a base
    // at 0.5 and a height of 2. Its radius is that of the object, not the width of the box.
    return space.TestCylinder(position, {{middle.x, middle.y, box.min.z}, box.max.z - box.min.z, GetRadius()});
}

// The ways on which it may be seen: to the middle of each part of it, and to what looks out on all sides.
void WorldObject::ReportShape(const Position& from, DetectionReportGroup& group) const {
    IIDArrayRecord ways;
    ways.id = id;
    const auto add = [&](const Vector& to) {
        (void)ways.AddEntry(std::bit_cast<IIDArrayRecord::Entry>(Ray::Between(from.frame.origin, to)));
    };
    const auto addAround = [&](const Vector& middle, float radius) {
        constexpr float Most = 0.9f;
        const Vector way = (middle - from.frame.origin).Horizontal();
        const float length = way.Length();
        // This is the level direction across the line of sight: a way of (3, 4, 0) gives (-0.8,
        // 0.6, 0). Straight above or below there is no such direction, and the x axis is taken so
        // that nothing is divided by 0.
        const Vector aside = length < Tolerance ? Vector{1, 0, 0} : Vector{-way.y, way.x, 0} / length;
        add(middle);
        // With the middle this makes five ways for each sphere. They end at 0.9 of the radius, a
        // little inside the edge.
        for (const Vector& side : {aside, aside * -1.0f, Vector{0, 0, 1}, Vector{0, 0, -1}})
            add(middle + side * (radius * Most));
    };
    const float size = GetEffectiveScale().z;
    for (const Sphere& sphere : GetSpheres())
        addAround(from.LocalToGlobal(position, sphere.center * size), sphere.radius * size);
    if (GetSpheres().empty()) addAround(from.LocalToGlobal(position, GetScaledBox().GetCenter()), GetRadius());
    group.reports.Set(id, ways);
}

// --- a place beside it ----------------------------------------------------------------------------------------------

bool WorldObject::TestMove(float height, bool isScaled, const Vector& offset, Position& place) const {
    Vector way = isScaled ? offset.ScaledBy(GetEffectiveScale()) : offset;
    // height is a share of the object's own height and is added after scaling: 0.5 for an object 2
    // high adds 1.
    way.z += height * GetHeight();
    way = place.LocalToGlobalVec(way);
    if (way.IsNearZero()) return true;
    // Straight up, outdoors and within its own height, the place is simply raised without tracing
    // a line.
    const bool isAbove = offset.IsNearZero() && 0 <= height && height <= 1 && NearlyEqual(way.x, 0) &&
                         NearlyEqual(way.y, 0) && LandDefs::IsOutdoor(place.cellId);
    if (isAbove) {
        place.frame.origin.z += way.z;
        return true;
    }
    LOSParameters sight;
    // It must not stand in its own line of sight.
    if (id != InstanceID::Null) (void)sight.weenieFilter.AddToFirst(id);
    const Vector from = place.frame.origin;
    sight.SetStartRay(Ray::Between(from, from + way), place.cellId);
    if (!TraceLineOfSight(sight)) return false;
    // The place moves to where the line ended even if something was in the way; only the returned
    // value tells whether the whole way was clear.
    place.cellId = sight.endCell;
    place.frame.origin = sight.resultPoint;
    return sight.result == LOSParameters::Result::Clear;
}
