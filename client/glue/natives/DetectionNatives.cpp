// Scripts say what an object notices, and are told whom it noticed.

#include <bit>

#include "client/qualities/motion/DetectionParameters.h"
#include "client/script/NativeCall.h"

namespace {

// Lets scripts describe what an object should notice and read what it noticed. A script fills a
// DetectionParameters with a volume, filters, a target and the kinds to report, in separate calls
// that each write their own fields. The shape methods all write the one volume, so they are
// alternatives to each other. What was found comes back as a DetectionProfile, whose report kinds
// can be taken apart into a low and a high half.
void SetSphere(DetectionParameters& wanted, float radius, const Vector& center) {
    wanted.volume.SetShape(Sphere{center, radius});
}

// Go by the bodies, not the names: SetShape makes a box, SetRangeAt a cylinder, SetTarget and
// SetTargetAt a sphere, SetTargetObject a cone and SetCone an arc. SetTarget is SetTargetAt with a
// default center.
constexpr NativeMethod ParametersMethods[] = {
    {1, "SetShape",
     Plain<[](DetectionParameters& wanted, float north, float south, float east, float west, float up, float down) {
         wanted.volume.SetBox(north, south, east, west, up, down);
     }>},
    {2, "SetRangeAt", Plain<[](DetectionParameters& wanted, float radius, float above, float below) {
         wanted.volume.SetCylinder({}, radius, above, below);
     }>},
    {3, "SetTarget", Plain<[](DetectionParameters& wanted, float radius) { SetSphere(wanted, radius, {}); }>},
    {4, "SetTargetAt", Plain<SetSphere>},
    {5, "SetTargetObject",
     Plain<[](DetectionParameters& wanted, const Vector& apex, float range, const Vector& axis, float halfAngle) {
         // Scripts may give an axis of any length, since it is normalized here: (0, 0, 5) serves
         // as well as (0, 0, 1).
         wanted.volume.SetShape(Cone(apex, range, axis.Normalized(), halfAngle));
     }>},
    {6, "SetCone",
     Plain<[](DetectionParameters& wanted, const Vector& center, float radius1, float radius2, float heading1,
              float heading2, float pitch1,
              float pitch2) { wanted.volume.SetArc(center, radius1, radius2, heading1, heading2, pitch1, pitch2); }>},
    {7, "SetOrigin", Member<&DetectionParameters::SetOrigin>},
    {8, "SetReport", Plain<[](DetectionParameters& wanted, float height, uint32_t isOffsetScaled) {
         // The script gives no offset here, so a default one is passed. SetAll is the method that
         // takes one.
         wanted.SetLooker(height, isOffsetScaled, {});
     }>},
    {9, "SetAll",
     Plain<[](DetectionParameters& wanted, float aimDistanceLimit, const EtherealPhysicsType& physics,
              const EtherealWeenieType& weenies, InstanceID target, uint32_t heightBits, uint32_t isOffsetScaled,
              const Vector& offset, uint32_t acceptFailedLine) {
         // Writes the fields directly and leaves the volume, the report kinds and the second pair
         // of filters as they were, so those need their own calls.
         wanted.aimDistanceLimit = aimDistanceLimit;
         wanted.physicsFilter = physics;
         wanted.weenieFilter = weenies;
         wanted.target = target;
         // The height comes as the bits of a float in a whole number: 0x3F800000 is 1.0. An
         // ordinary conversion would make it 1065353216.0.
         wanted.targetHeight = std::bit_cast<float>(heightBits);
         wanted.isTargetOffsetScaled = isOffsetScaled;
         wanted.targetOffset = offset;
         wanted.acceptFailedLine = acceptFailedLine;
     }>},
    {10, "SetReportObject", Setter<&DetectionParameters::reportKinds>},
    {11, "SetFilter",
     Plain<[](DetectionParameters& wanted, const EtherealWeenieType& weenies, const EtherealPhysicsType& physics,
              uint32_t enabled) {
         // A second pair of filters, kept apart from the pair that SetAll writes; neither method
         // touches the other's.
         wanted.secondWeenieFilter = weenies;
         wanted.secondPhysicsFilter = physics;
         wanted.enabled = enabled;
         return true;
     }>},
    {12, "AddInclude", Member<&DetectionParameters::Include>},
    {13, "AddExclude", Member<&DetectionParameters::Exclude>},
};

// SetIntAt and SetFloatAt drop what SetInt and SetFloat answer, so a script learns of the outcome
// only by reading the place again. GetWord2 reads level and GetWord1 reads wordA, whatever their
// numbers suggest.
constexpr NativeMethod DetectionProfileMethods[] = {
    {1, "GetID", Getter<&DetectionProfile::object>},
    {2, "GetPosition", Getter<&DetectionProfile::position>},
    {3, "GetWord2", Getter<&DetectionProfile::level>},
    {4, "GetReportType", Getter<&DetectionProfile::reportKinds>},
    {5, "GetWord1", Getter<&DetectionProfile::wordA>},
    {6, "GetIntAt", Member<&DetectionProfile::GetInt>},
    {7, "SetIntAt",
     Plain<[](DetectionProfile& found, uint32_t place, uint32_t value) { (void)found.SetInt(place, value); }>},
    {8, "GetFloatAt", Member<&DetectionProfile::GetFloat>},
    {9, "SetFloatAt",
     Plain<[](DetectionProfile& found, uint32_t place, float value) { (void)found.SetFloat(place, value); }>},
};

constexpr NativeMethod ReportMethods[] = {
    {1, "GetLow", Member<&DetectionReportType::Low>},
    {2, "GetHigh", Member<&DetectionReportType::High>},
    {3, "SetLow", Member<&DetectionReportType::SetLow>},
    {4, "SetHigh", Member<&DetectionReportType::SetHigh>},
};

const NativesOf<DetectionParameters> parameters(ParametersMethods);
const NativesOf<DetectionProfile> detectionProfiles(DetectionProfileMethods);
const NativesOf<DetectionReportType> reportKinds(ReportMethods);

}  // namespace
