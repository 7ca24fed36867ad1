// Scripts say how a missile flies, from where and to whom, and what it may hit.

#include "client/qualities/motion/MissileParameters.h"
#include "client/script/NativeCall.h"

namespace {

// All from the group's first value on.
template <uint32_t group, class... Values>
constexpr NativeFunction SetGroup =
    Plain<[](MissileParameters& flight, Values... values) { flight.SetGroup(group, {values...}); }>;
// The value before the switch.
template <uint32_t group, class Value>
constexpr NativeFunction SetSwitched = Plain<[](MissileParameters& flight, Value value) {
    // The value goes first and the switch second, so 7 for group 4 is stored as {7, 1}.
    // ClearSwitch with the same group number is the counterpart.
    flight.SetGroup(group, {value, 1u});
}>;
// Used for groups 3, 4 and 11, the ones whose setters write a 1 as their switch. A new group with
// a switch needs both a setter and an entry made from this.
template <uint32_t group>
constexpr NativeFunction ClearSwitch = Plain<[](MissileParameters& flight) { flight.ClearSwitch(group); }>;
// For the modes that take no value. Both places of group 14 are written, so a number left there by
// SetModeValue doesn't outlast a change of mode.
template <uint32_t mode>
constexpr NativeFunction MissileSetMode = Plain<[](MissileParameters& flight) {
    flight.SetGroup(14, {mode, 0u});
}>;

// Method numbers and group numbers differ, and the letters don't settle it either: method 11,
// SetGroupI, fills group 10. The template argument alone decides which group is written, and the
// order of the parameters decides which value goes where.
constexpr NativeMethod FlightMethods[] = {
    {1, "SetGroupA", SetGroup<1, float, float>},
    {2, "SetGroupBAll", Plain<[](MissileParameters& flight, float each) {
         // One number for the whole group: 2.5 gives the same six values as SetGroupB called with
         // 2.5 six times.
         flight.SetGroup(2, {each, each, each, each, each, each});
     }>},
    {3, "SetGroupB", SetGroup<2, float, float, float, float, float, float>},
    {4, "SetGroupC", Plain<[](MissileParameters& flight, uint32_t a, uint32_t b) {
         // The switch sits between the two values here, so 7 and 9 become {7, 1, 9}. SetSwitched
         // puts it last and therefore can't serve this group.
         flight.SetGroup(3, {a, 1u, b});
     }>},
    {5, "ClearGroupC", ClearSwitch<3>},
    {6, "SetGroupD", SetSwitched<4, uint32_t>},
    {7, "ClearGroupD", ClearSwitch<4>},
    {8, "SetE", SetGroup<5, uint32_t>},
    {9, "SetF", SetGroup<6, uint32_t>},
    {10, "SetGroupG", SetGroup<8, uint32_t, float>},
    {11, "SetGroupI", Plain<[](MissileParameters& flight, uint32_t a, float c, uint32_t b) {
         // Scripts give the float second, but the group keeps it last: the call (3, 0.5, 8) is
         // stored as {3, 8, 0.5}. Neither order can change without the other side noticing.
         flight.SetGroup(10, {a, b, c});
     }>},
    {12, "SetGroupJ", SetSwitched<11, float>},
    {13, "ClearGroupJ", ClearSwitch<11>},
    {14, "SetGroupK", SetGroup<12, float, float, uint32_t>},
    {15, "SetH", SetGroup<9, uint32_t>},
    {16, "SetL", SetGroup<13, uint32_t>},
    {17, "SetModeNone", MissileSetMode<0>},
    {18, "SetModeValue", Plain<[](MissileParameters& flight, uint32_t value) {
         // Mode 1 is the one that carries a number; MissileSetMode stores 0 in its place for modes
         // 0 and 2.
         flight.SetGroup(14, {1u, value});
     }>},
    {19, "SetModeTwo", MissileSetMode<2>},
    {20, "SetN", SetGroup<15, uint32_t>},
    {21, "SetO", SetGroup<16, uint32_t>},
    {22, "SetP", SetGroup<17, uint32_t>},
    {23, "SetGroupQ", SetGroup<18, uint32_t, uint32_t>},
};

using Targeting = MissileTargetingParameters;

// SetSource and SetTarget also have overloads that take a Position. The type of the template
// parameter picks the one for objects, and the four script arguments are packed into the
// ObjectPoint it expects.
template <void (Targeting::*set)(const Targeting::ObjectPoint&)>
constexpr NativeFunction MissileSetObject =
    Plain<[](Targeting& way, InstanceID object, float height, uint32_t isScaled, const Vector& offset) {
        (way.*set)({object, height, isScaled, offset});
    }>;
template <void (Targeting::*set)(const Position&)>
constexpr NativeFunction SetPlace = Plain<[](Targeting& way, const Position& place) { (way.*set)(place); }>;
// Scripts give the bits of a float.
template <void (Targeting::*set)(float)>
constexpr NativeFunction SetBits = Plain<[](Targeting& way, uint32_t bits) { (way.*set)(std::bit_cast<float>(bits)); }>;
// Switches a flag on; no entry in the table takes an argument to switch one off.
template <Targeting::Flag flag>
constexpr NativeFunction MissileSetFlag = Plain<[](Targeting& way) { way.SetSwitch(flag); }>;

// SetValue1 to SetValue3 take the bit pattern of a float, so a speed of 1.0 arrives as 1065353216
// and not as 1. SetValue4 goes straight to its member function without that conversion.
constexpr NativeMethod TargetingMethods[] = {
    {1, "SetTarget1", MissileSetObject<&Targeting::SetSource>},
    {2, "SetPosition1", SetPlace<&Targeting::SetSource>},
    {3, "SetValue1", SetBits<&Targeting::SetSpeed>},
    {4, "SetValue2", SetBits<&Targeting::SetPitch>},
    {5, "SetFlag40", MissileSetFlag<Targeting::AimsInCone>},
    {6, "SetFlag400", MissileSetFlag<Targeting::AimsAllAround>},
    {7, "SetFlag20", MissileSetFlag<Targeting::Switch20>},
    {8, "SetTarget2", MissileSetObject<&Targeting::SetTarget>},
    {9, "SetPosition2", SetPlace<&Targeting::SetTarget>},
    {10, "SetFlag100", MissileSetFlag<Targeting::Switch100>},
    {11, "SetValue3", SetBits<&Targeting::SetReach>},
    {12, "SetValue4", Member<&Targeting::SetWordD>},
};

// These write fields of MissileInfo directly, so the order of the calls makes no difference.
// Parameters and targeting are filled through their own tables and then set here as whole values.
constexpr NativeMethod MissileMethods[] = {
    {1, "SetValue1", Setter<&MissileInfo::entity>},         {2, "SetValue2", Setter<&MissileInfo::heldAt>},
    {3, "SetParameters", Setter<&MissileInfo::parameters>}, {4, "SetTargeting", Setter<&MissileInfo::targeting>},
    {5, "SetSwitch1", Setter<&MissileInfo::copiesSource>},  {6, "SetSwitch2", Setter<&MissileInfo::hidesSource>},
    {7, "SetCollision", Setter<&MissileInfo::collision>},
};

const NativesOf<MissileParameters> flights(FlightMethods);
const NativesOf<Targeting> targetings(TargetingMethods);
const NativesOf<MissileInfo> missiles(MissileMethods);

}  // namespace
