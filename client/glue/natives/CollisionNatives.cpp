// Scripts say what an object collides with, and are told what came of it.

#include <bit>

#include "client/physics/CollisionParameters.h"
#include "client/qualities/motion/CollisionProfile.h"
#include "client/script/NativeCall.h"
#include "core/math/Plane.h"
#include "core/math/RGBAColor.h"
#include "core/math/Sphere.h"

namespace {

// Kinds are named by properties. False for one that no property names.
template <class T, bool on>
constexpr NativeFunction CollisionSetKind =
    Plain<[](T& kinds, uint32_t property) { return kinds.SetBit(property, on); }>;

// AddBit and RemoveBit are SetBit with the last argument fixed, so they give the same answer:
// false for a property that names no kind. ClearAll and SetAll write the whole mask instead.
// SetAll turns on all 64 bits, also those that no property may name, so the mask afterwards can
// hold more than a script could add bit by bit.
constexpr NativeMethod PhysicsMethods[] = {
    {1, "ClearAll", Plain<[](EtherealPhysicsType& kinds) { kinds.mask = {}; }>},
    {2, "SetBit",
     Plain<[](EtherealPhysicsType& kinds, uint32_t property, bool on) { return kinds.SetBit(property, on); }>},
    {3, "AddBit", CollisionSetKind<EtherealPhysicsType, true>},
    {4, "RemoveBit", CollisionSetKind<EtherealPhysicsType, false>},
    {5, "SetAll", Plain<[](EtherealPhysicsType& kinds) { kinds.mask.bits = ~uint64_t{0}; }>},
    {6, "SetAllButDefault", Member<&EtherealPhysicsType::ResetAllExcept>},
    {7, "SetDefaultBit", Member<&EtherealPhysicsType::SetFixedBit>},
};

// SetAll runs Reset, so a change to what Reset leaves behind changes what scripts get from SetAll.
// The other names match their methods more closely.
constexpr NativeMethod WeenieMethods[] = {
    {1, "Clear", Member<&EtherealWeenieType::Clear>},
    {2, "SetAll", Member<&EtherealWeenieType::Reset>},
    {3, "AddFirst", Member<&EtherealWeenieType::AddToFirst>},
    {4, "AddSecond", Member<&EtherealWeenieType::AddToSecond>},
};

// The sign spills into the other half.
void SetLowHalf(uint64_t& mask, int32_t bits) {
    // Widening the signed number copies its sign into the upper 32 bits, and the OR then lays it
    // over the old upper half. With a mask of 0x200000005, bits of 0x10 give 0x200000010, but bits
    // of -1 give all 64 bits set.
    mask = static_cast<uint64_t>(int64_t{bits}) | (mask & ~uint64_t{UINT32_MAX});
}
// Replaces the upper half whole, along with any sign that SetLowHalf spilled there. To set both
// halves, write the low one first and the high one after it; the other way round, a negative low
// half wipes out the high one.
void SetHighHalf(uint64_t& mask, uint32_t bits) {
    // The number is widened before the shift, because shifting a 32-bit value by 32 is undefined.
    // The cast keeps just the old low half: a mask of 0x100000005 with bits of 2 becomes
    // 0x200000005.
    mask = uint64_t{bits} << 32 | static_cast<uint32_t>(mask);
}

using Part = CollisionParameters::Part;

// The parts of a record, each with the flag that tells that it is set.
template <auto part, Part flag>
struct PartOf {
    using Type = std::remove_reference_t<decltype(std::declval<CollisionParameters&>().*part)>;

    // Overwrites the mask of the part, where Merge joins the given one with it. Only the mask is
    // taken from what the script gives.
    static constexpr NativeFunction Set = Plain<[](CollisionParameters& all, const Type& given) {
        (all.*part).mask = given.mask;
        // The mask alone doesn't tell that the part was set, since an empty mask is a value too.
        // Without the flag the record would hold the new mask but not say so.
        all.AddFlags(flag);
    }>;
    // Reads the part without looking at its flag, so a script can't learn from it whether the part
    // was ever set.
    static constexpr NativeFunction Get = Getter<part>;
    // Hands on the flag instead of the member, and SetPhysicsBit picks the mask by it. So the two
    // arguments of PartOf must name the same part, or this would change one mask while Set and Get
    // work on another.
    template <bool on>
    static constexpr NativeFunction SetBit =
        Plain<[](CollisionParameters& all, uint32_t property) { return all.SetPhysicsBit(flag, property, on); }>;
    // Neither half sets the part.
    static constexpr NativeFunction SetLow =
        Plain<[](CollisionParameters& all, int32_t bits) { SetLowHalf((all.*part).mask.bits, bits); }>;
    static constexpr NativeFunction SetHigh =
        Plain<[](CollisionParameters& all, uint32_t bits) { SetHighHalf((all.*part).mask.bits, bits); }>;
    // What the record holds already joins it.
    static constexpr NativeFunction Merge = Plain<[](CollisionParameters& all, const Type& given) {
        (void)given.MergeInto(all.*part);
        // The answer of MergeInto is dropped and the flag is added in any case, so merging an
        // empty set still marks the part as set.
        all.AddFlags(flag);
    }>;
};
using PhysicsA = PartOf<&CollisionParameters::ownTypes, Part::OwnTypes>;
using PhysicsB = PartOf<&CollisionParameters::physicsTypesB, Part::PhysicsTypesB>;
using PhysicsC = PartOf<&CollisionParameters::passedTypes, Part::PassedTypes>;
using WeenieA = PartOf<&CollisionParameters::weenieTypesA, Part::WeenieTypesA>;
using WeenieB = PartOf<&CollisionParameters::passedNames, Part::PassedNames>;

// The names hide a difference. SetPhysicsA, B and C replace the mask, while SetWeenieA and
// SetWeenieB merge, so a second SetWeenieA doesn't simply undo the first. The bit and half
// operations are used for the physics parts alone.
constexpr NativeMethod CollisionMethods[] = {
    {1, "AddWeenie", Member<&CollisionParameters::AddObject>},
    {2, "SetWord1", Setter<&CollisionParameters::speedAhead>},
    {3, "SetWord2", Setter<&CollisionParameters::speedUp>},
    {4, "SetPhysicsA", PhysicsA::Set},
    {5, "GetPhysicsA", PhysicsA::Get},
    {6, "SetPhysicsB", PhysicsB::Set},
    {7, "AddPhysicsA", PhysicsA::SetBit<true>},
    {8, "RemovePhysicsA", PhysicsA::SetBit<false>},
    {9, "GetPhysicsB", PhysicsB::Get},
    {10, "SetPhysicsC", PhysicsC::Set},
    {11, "AddPhysicsC", PhysicsC::SetBit<true>},
    {12, "RemovePhysicsC", PhysicsC::SetBit<false>},
    {13, "GetPhysicsC", PhysicsC::Get},
    {14, "SetWeenieA", WeenieA::Merge},
    {15, "GetWeenieA", WeenieA::Get},
    {16, "AddPhysicsB", PhysicsB::SetBit<true>},
    {17, "RemovePhysicsB", PhysicsB::SetBit<false>},
    {18, "SetWeenieB", WeenieB::Merge},
    {19, "GetWeenieB", WeenieB::Get},
    {20, "SetPhysicsALow", PhysicsA::SetLow},
    {21, "SetPhysicsAHigh", PhysicsA::SetHigh},
    {22, "SetPhysicsCLow", PhysicsC::SetLow},
    {23, "SetPhysicsCHigh", PhysicsC::SetHigh},
    {24, "SetPhysicsBLow", PhysicsB::SetLow},
    {25, "SetPhysicsBHigh", PhysicsB::SetHigh},
};

// False, and nothing is written, past the end.
template <class T>
bool CopyAt(const std::vector<T>& entries, uint32_t index, T& out) {
    // The check has to come first, as operator[] of a vector doesn't check. The index is unsigned,
    // so a script's -1 arrives as 4294967295 and fails like any other that is too large. With
    // three entries, index 2 is copied and index 3 leaves out as it was.
    if (index < entries.size()) out = entries[index];
    return index < entries.size();
}

// The list is a template argument, so each list gets a function of its own and the script can't
// pass a wrong list number. A count and its GetListAt must be given the same list, for the count
// is the bound of the index.
template <size_t list>
constexpr NativeFunction CountList =
    Plain<[](const CollisionProfile& profile) { return static_cast<OrnCount>(profile.properties[list].size()); }>;
template <size_t list>
constexpr NativeFunction GetListAt =
    Plain<[](const CollisionProfile& profile, OrnCount index, OrnReferred<CollideProperty> out) {
        return CopyAt(profile.properties[list], index, *out);
    }>;

// Four numbers fit into whatever is made of four.
bool WriteBlock(const OrnObjectRecord& record, const std::array<float, 4>& block) {
    // The order counts: the first three numbers become the normal, the center or the red, green
    // and blue, and the fourth becomes the plane's last number, the radius or the alpha. So 1, 0,
    // 0, 5 makes a sphere of radius 5 around (1, 0, 0).
    const auto [a, b, c, d] = block;
    // From gives null for a record of another class, so the classes are tried in turn. The comma
    // assigns first and then returns true.
    if (auto* const plane = NativeClass<::Plane>::From(record)) return *plane = {{a, b, c}, d}, true;
    if (auto* const sphere = NativeClass<Sphere>::From(record)) return *sphere = {{a, b, c}, d}, true;
    if (auto* const color = NativeClass<RGBAColor>::From(record)) return *color = {a, b, c, d}, true;
    return false;
}

// Each method takes the profile as const, so scripts read a report of what happened and can't
// alter it here. What they ask for is copied out into their own objects.
constexpr NativeMethod ProfileMethods[] = {
    {1, "CountObjects",
     Plain<[](const CollisionProfile& profile) { return static_cast<OrnCount>(profile.reports.size()); }>},
    {2, "GetObjectAt", Plain<[](const CollisionProfile& profile, OrnCount index, OrnReferred<ObjCollisionProfile> out) {
         return CopyAt(profile.reports, index, *out);
     }>},
    {3, "FindObject",
     Plain<[](const CollisionProfile& profile, InstanceID object, OrnReferred<ObjCollisionProfile> out) {
         // This points into the profile, so the report is copied out before the call ends and the
         // pointer isn't kept.
         const ObjCollisionProfile* const report = profile.FindReport(object);
         if (report) *out = *report;
         return report != nullptr;
     }>},
    {4, "CountList1", CountList<CollisionProfile::Others>},
    {5, "GetList1At", GetListAt<CollisionProfile::Others>},
    {6, "CountList2", CountList<CollisionProfile::Water>},
    {7, "GetList2At", GetListAt<CollisionProfile::Water>},
    {8, "CountList3", CountList<CollisionProfile::Floor>},
    {9, "GetList3At", GetListAt<CollisionProfile::Floor>},
    {10, "CountList4", CountList<CollisionProfile::Self>},
    {11, "GetList4At", GetListAt<CollisionProfile::Self>},
    {12, "GetPoint",
     Plain<[](const CollisionProfile& profile, OrnReferred<Vector> normal, OrnVariable<uint32_t> speedBits) {
         // Left without a value on purpose of speed's use below: it is read only after GetImpact
         // has said true, and must not be read before.
         float speed;
         if (!profile.GetImpact(*normal, speed)) return false;
         // The script's variable takes a whole number, so it gets the bits of the float and not
         // its rounded value. A speed of 1.0 arrives as 0x3F800000, which is 1065353216.
         speedBits.Set(std::bit_cast<uint32_t>(speed));
         return true;
     }>},
    {13, "IsPointMode1", Plain<[](const CollisionProfile& profile) {
         return profile.impactState == CollisionProfile::Part::WithoutValue;
     }>},
    {14, "GetBlock",
     Plain<[](OrnContext& context, const CollisionProfile& profile, OrnVariable<OrnObject> out,
              OrnAnswer<bool> isRead) {
         // The variable already holds the object that the script wants filled. Its handle is
         // looked up and the object is written in place; the variable itself keeps its handle.
         const OrnObjectRecord* const record = context.Machine().Objects().EntryObject(out.Get().handle);
         std::array<float, 4> block;
         const bool hasBlock = profile.GetBody(block);
         // A missing object stops the script even when there is no block to write. An object of
         // the wrong class stops it only when there is one, because WriteBlock isn't reached
         // otherwise.
         if (!record || (hasBlock && !WriteBlock(*record, block))) return OrnResult::Stop;
         // The return value is taken by OrnResult, so the script's own answer goes out through
         // isRead. It is set only when the script goes on.
         isRead.Set(hasBlock);
         return OrnResult::Continue;
     }>},
    {15, "IsBlockMode1",
     Plain<[](const CollisionProfile& profile) { return profile.bodyState == CollisionProfile::Part::WithoutValue; }>},
};

constexpr NativeMethod ObjectMethods[] = {
    {1, "GetInstanceID", Getter<&ObjCollisionProfile::object>},
    {2, "GetFlags", Getter<&ObjCollisionProfile::state>},
    {3, "IsFlagsZero", Plain<[](const ObjCollisionProfile& report) { return report.state == 0; }>},
    {4, "GetValue", Getter<&ObjCollisionProfile::isLetThrough>},
};

// Nothing here calls these objects by name; building them at static initialization is their use.
// The tables they take are constexpr, so they are ready before any of these constructors runs.
const NativesOf<EtherealPhysicsType> physicsKinds(PhysicsMethods);
const NativesOf<EtherealWeenieType> weenieNames(WeenieMethods);
const NativesOf<CollisionParameters> collisions(CollisionMethods);
const NativesOf<CollisionProfile> collisionProfiles(ProfileMethods);
const NativesOf<ObjCollisionProfile> reports(ObjectMethods);

}  // namespace
