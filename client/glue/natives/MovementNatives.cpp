// Scripts say where an object shall go, and are told how that went and how things move.

#include "client/glue/containers/ScriptList.h"
#include "client/qualities/motion/MotionValues.h"
#include "client/qualities/motion/MovementParameters.h"

namespace {

using Movement = MovementParameters;

// Only the lowest bit of what is given counts.
template <Movement::Flag flag>
constexpr NativeFunction MovementSetFlag = Plain<[](Movement& way, uint32_t on) { way.SetFlag(flag, on & 1); }>;

// The flag entries look at one bit of their argument: 3 switches a flag on, 2 switches it off. The
// numbers in the names of the SetField entries follow neither the method numbers nor the order
// here, so go by the member named in each entry.
constexpr NativeMethod MovementMethods[] = {
    {1, "SetFlag8", MovementSetFlag<Movement::Repeats>},
    {2, "SetFlag10", MovementSetFlag<Movement::Switch10>},
    {3, "SetFlag400", MovementSetFlag<Movement::Switch400>},
    {4, "SetFlag1", MovementSetFlag<Movement::HasSlowDistance>},
    {5, "SetFlag4", MovementSetFlag<Movement::HasAlternateDistance>},
    {6, "SetFlag2", MovementSetFlag<Movement::TurnsToHeading>},
    {7, "SetFlag20", MovementSetFlag<Movement::TargetsObject>},
    {8, "SetFlag40", MovementSetFlag<Movement::MeasuresCylinders>},
    {9, "SetTargetID", Member<&Movement::SetTargetObject>},
    {10, "SetField4", Member<&Movement::SetSlowDistance>},
    {11, "SetField5", Member<&Movement::SetAlternateDistance>},
    {12, "SetField2", Member<&Movement::SetFailDistance>},
    {13, "SetField3", Member<&Movement::SetArrivalDistance>},
    {14, "SetPosition", Member<&Movement::SetTargetPosition>},
    {15, "SetHeading", Member<&Movement::SetHeading>},
    {16, "SetVector", Member<&Movement::SetOffset>},
    {17, "SetField1", Member<&Movement::SetStepLimit>},
    {18, "SetWord2", Setter<&Movement::userValue>},
    {19, "GetWord2", Getter<&Movement::userValue>},
    {20, "SetPath", Plain<[](Movement& way, const RList& places) {
         // A list of its own is built first, in the order in which the script's list is walked,
         // and then handed over in one piece. The script's list is only read.
         List<Position> waypoints;
         places.ForEachObject<Position>([&waypoints](const Position& place) { waypoints.Append(place); });
         // Moved because the local list isn't needed any more, which spares a second copy of the
         // places.
         way.SetWaypoints(std::move(waypoints));
     }>},
    {21, "PopPath", Plain<[](Movement& way, OrnReferred<Position> out) { return way.TakeFirstWaypoint(*out); }>},
};

// The place counts from 0 while the script names count from 1, so GetWord1 reads results[0].
// Nothing checks the place at run time; it has to lie within the results.
template <size_t place>
constexpr NativeFunction GetResult = Plain<[](const MovementReturn& outcome) { return outcome.results[place]; }>;

// GetParameters hands out the whole set of movement parameters, and GetTargetID is a shortcut to
// the one object id inside it. There are only readers here: scripts can't change an outcome
// through this table.
constexpr NativeMethod ReturnMethods[] = {
    {1, "GetParameters", Getter<&MovementReturn::parameters>},
    {2, "GetTargetID", Plain<[](const MovementReturn& outcome) { return outcome.parameters.TargetObject(); }>},
    {3, "GetStatus", Getter<&MovementReturn::status>},
    {4, "GetValue", Getter<&MovementReturn::detail>},
    {5, "GetPosition", Getter<&MovementReturn::position>},
    {6, "GetWord1", GetResult<0>},
    {7, "GetWord2", GetResult<1>},
    {8, "GetWord3", GetResult<2>},
};

// Unlike the places in GetResult, this number counts from 1 and is passed on to GetValue
// unchanged.
template <uint32_t number>
constexpr NativeFunction GetValue = Plain<[](const MotionValues& values) { return values.GetValue(number); }>;

// For the 21 values the method number, the number in the name and the template argument are the
// same, so an entry with a mismatch reads the wrong value without any error. GetSwitch stands
// apart and asks a member function.
constexpr NativeMethod ValueMethods[] = {
    {1, "GetValue1", GetValue<1>},    {2, "GetValue2", GetValue<2>},
    {3, "GetValue3", GetValue<3>},    {4, "GetValue4", GetValue<4>},
    {5, "GetValue5", GetValue<5>},    {6, "GetValue6", GetValue<6>},
    {7, "GetValue7", GetValue<7>},    {8, "GetValue8", GetValue<8>},
    {9, "GetValue9", GetValue<9>},    {10, "GetValue10", GetValue<10>},
    {11, "GetValue11", GetValue<11>}, {12, "GetValue12", GetValue<12>},
    {13, "GetValue13", GetValue<13>}, {14, "GetValue14", GetValue<14>},
    {15, "GetValue15", GetValue<15>}, {16, "GetValue16", GetValue<16>},
    {17, "GetValue17", GetValue<17>}, {18, "GetValue18", GetValue<18>},
    {19, "GetValue19", GetValue<19>}, {20, "GetValue20", GetValue<20>},
    {21, "GetValue21", GetValue<21>}, {22, "GetSwitch", Member<&MotionValues::IsPulled>},
};

const NativesOf<Movement> movements(MovementMethods);
const NativesOf<MovementReturn> outcomes(ReturnMethods);
const NativesOf<MotionValues> motionValues(ValueMethods);

}  // namespace
