// Scripts ask whether one point sees another: who may stand in the way, a ray, and what was found.

#include "client/qualities/motion/LOSParameters.h"
#include "client/script/NativeCall.h"

namespace {

// The mode is a template argument, so a script picks one by the name it calls and passes no
// number. The lambda captures nothing and only writes the mode field.
template <LOSParameters::Mode mode>
constexpr NativeFunction SightSetMode = Native<[](LOSParameters& sight) { sight.mode = mode; }>;

// SetPhysicsFlag stores the opposite of what it is given: true clears the fixed bit and false sets
// it. GetResult returns the end cell, while the outcome itself can only be asked about through
// IsResultZero and IsResultTwo.
constexpr NativeMethod SightMethods[] = {
    {1, "SetFilter",
     Native<[](LOSParameters& sight, const EtherealWeenieType& weenies, const EtherealPhysicsType& physics) {
         sight.CopyFilters(weenies, physics);
     }>},
    {2, "SetMode2", SightSetMode<LOSParameters::NoObjects>},
    {3, "SetMode0", SightSetMode<LOSParameters::Normal>},
    {4, "SetMode1", SightSetMode<LOSParameters::Triangles>},
    {5, "SetMode3", SightSetMode<LOSParameters::ToPortal>},
    {6, "SetMode4", SightSetMode<LOSParameters::ToOutside>},
    {7, "SetRay", Native<[](LOSParameters& sight, const Ray& ray, uint32_t cell) { sight.SetStartRay(ray, cell); }>},
    {8, "SetRayFromDelta", Native<[](LOSParameters& sight, const Position& from, const Vector& delta) {
         // Only the origin of the start frame enters the ray. The cell id has to go along with it
         // separately, because a ray holds no cell.
         Ray ray;
         ray.SetFromDelta(from.frame.origin, delta);
         sight.SetStartRay(ray, from.cellId);
     }>},
    {9, "SetRayBetween", Native<[](LOSParameters& sight, const Position& from, const Position& to) {
         sight.SetStartRay(from.RayTo(to, {}), from.cellId);
     }>},
    {10, "IsResultZero",
     Native<[](const LOSParameters& sight) { return sight.result == LOSParameters::Result::Clear; }>},
    {11, "IsResultTwo",
     Native<[](const LOSParameters& sight) { return sight.result == LOSParameters::Result::Unknown; }>},
    {12, "SetPhysicsFlag", Native<[](LOSParameters& sight, bool on) { sight.physicsFilter.SetFixedBit(!on); }>},
    {13, "GetHitPoint", Native<[](const LOSParameters& sight) { return sight.resultPoint; }>},
    {14, "GetRay", Native<[](const LOSParameters& sight) { return sight.resultRay; }>},
    {15, "GetResult", Native<[](const LOSParameters& sight) { return sight.endCell; }>},
    {16, "Ignore", Native<[](LOSParameters& sight, InstanceID object) {
         // A null id is skipped, so it never lands in the filter. The script isn't told whether
         // the object was added.
         if (object != InstanceID::Null) (void)sight.weenieFilter.AddToFirst(object);
     }>},
};

const NativesOf<LOSParameters> sights(SightMethods);

}  // namespace
