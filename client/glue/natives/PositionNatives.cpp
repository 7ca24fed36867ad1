// What scripts do with places in the world, and what they ask of its grid and of the ids of things.

#include "client/data/text/StringInfo.h"
#include "client/qualities/motion/SetPositionStruct.h"
#include "client/script/NativeCall.h"
#include "core/InstanceID.h"

namespace {

// Has a name of its own because the table offers it twice, as 4 and as 14.
constexpr NativeFunction SetCellID = Setter<&Position::cellId>;

// Numbers 17 and 18 are left out, so an entry's number isn't its place in the array. SetCellID,
// SetOrigin, AddToOrigin and SetZ change just the part they name: after AddToOrigin the cell id is
// still the old one, even if the origin has moved past the edge of the cell. GetDefault,
// GridDistance, GridDistanceSquared and CylinderDistance need a position to be called on but don't
// read it.
constexpr NativeMethod PositionMethods[] = {
    {1, "GetOffset", Member<&Position::GetOffset>},
    {2, "GetOrigin", Plain<[](const Position& place) { return place.frame.origin; }>},
    {3, "GetCellID", Getter<&Position::cellId>},
    {4, "SetCellID", SetCellID},
    {5, "SameLandblock",
     Plain<[](const Position& a, const Position& b) { return LandDefs::SameBlock(a.cellId, b.cellId); }>},
    {6, "GetLandblockID", Plain<[](const Position& place) { return place.cellId | LandDefs::LandBlockIndex; }>},
    {7, "GetBlockOffset",
     Plain<[](const Position& place, uint32_t cellId) { return LandDefs::BlockOffset(place.cellId, cellId); }>},
    {8, "SetOrigin", Plain<[](Position& place, const Vector& origin) { place.frame.origin = origin; }>},
    {9, "IsCellZero", Plain<[](const Position& place) { return place.cellId == 0; }>},
    {10, "Distance", Member<&Position::Distance>},
    {11, "DistanceSquared", Member<&Position::DistanceSquared>},
    {12, "HeadingTo", Member<&Position::HeadingTo>},
    {13, "PitchTo", Member<&Position::PitchTo>},
    {14, "SetCellID", SetCellID},
    {15, "FromText", Member<&Position::FromString>},
    {16, "ToText", Member<&Position::ToString>},
    {19, "ToMapText", Member<&Position::ToMapText>},
    {20, "ToMapCoordinates", Plain<[](const Position& place) {
         // Starts out as a default StringInfo, which is what the script gets if nothing is filled
         // in. There is no separate sign of failure.
         StringInfo text;
         place.ToMapCoordinates(text);
         return text;
     }>},
    {21, "FromMapText", Member<&Position::FromMapText>},
    {22, "IsOutdoors", Plain<[](const Position& place) { return LandDefs::IsOutdoor(place.cellId); }>},
    {23, "Equals", Member<&Position::IsEqual>},
    {24, "GetDefault", Plain<[](const Position&) { return Position(); }>},
    {25, "TranslateLocal", Member<&Position::TranslateLocal>},
    {26, "AddToOrigin", Plain<[](Position& place, const Vector& way) { place.frame.origin += way; }>},
    {27, "RelativeHeadingTo", Member<&Position::RelativeHeading>},
    {28, "Assign", Plain<[](Position& place, const Position& other) { place = other; }>},
    {29, "SetZ", Plain<[](Position& place, float z) { place.frame.origin.z = z; }>},
    {30, "GetZ", Plain<[](const Position& place) { return place.frame.origin.z; }>},
    {31, "GetQuadrant", Plain<[](const Position& place, float height, const Position& other) {
         // The sector is an enumeration or number of the client's own, so it is cast to the plain
         // integer that scripts work with.
         return static_cast<int32_t>(place.RelativeSector(height, other));
     }>},
    {32, "AdjustToOutside", Plain<[](Position& place) { place.AdjustToOutside(); }>},
    {33, "IsValid", Member<&Position::IsValid>},
    {34, "HorizontalDistance", Member<&Position::HorizontalDistance>},
    {35, "HorizontalDistanceSquared", Member<&Position::HorizontalDistanceSquared>},
    {36, "GridDistance", Plain<[](const Position&, uint32_t a, uint32_t b) { return LandDefs::CellDistance(a, b); }>},
    {37, "GridDistanceSquared",
     Plain<[](const Position&, uint32_t a, uint32_t b) { return LandDefs::CellDistanceSquared(a, b); }>},
    {38, "CylinderDistance",
     Plain<[](const Position&, float radius1, float height1, const Position& position1, float radius2, float height2,
              const Position& position2) {
         // Both cylinders come from the arguments, in the order radius, height, position. The
         // position the function is called on plays no part.
         return Position::CylinderDistance(radius1, height1, position1, radius2, height2, position2);
     }>},
    {39, "ToGridText", Member<&Position::ToGlobalXYText>},
    {40, "FromGridText", Member<&Position::FromGlobalXYText>},
    {41, "GetGridX", Member<&Position::GetGlobalCellX>},
    {42, "GetGridY", Member<&Position::GetGlobalCellY>},
    {43, "SetFromGrid", Member<&Position::SetFromGlobalXY>},
};

// The two direction setters discard the result of the call beneath them, so a script can't learn
// from them whether the direction was taken. SetRange and SetWord set the scatter and the number
// of attempts. SetFlags, AddFlags and RemoveFlags work on the same flags that HasFlags and
// GetFlags read.
constexpr NativeMethod PlacementMethods[] = {
    {1, "HasFlags", Member<&SetPositionStruct::TestFlags>},
    {2, "SetFlags", Member<&SetPositionStruct::SetFlags>},
    {3, "AddFlags", Member<&SetPositionStruct::AddFlags>},
    {4, "RemoveFlags", Member<&SetPositionStruct::RemoveFlags>},
    {5, "GetFlags", Member<&SetPositionStruct::GetFlags>},
    {6, "SetPosition", Member<&SetPositionStruct::SetPosition>},
    {7, "SetDirection",
     Plain<[](SetPositionStruct& placement, const Vector& way) { (void)placement.SetDirection(way); }>},
    {8, "SetDirectionBetween", Plain<[](SetPositionStruct& placement, const Position& from, const Position& to) {
         (void)placement.SetDirectionBetween(from, to);
     }>},
    {9, "SetRange", Member<&SetPositionStruct::SetScatter>},
    {10, "SetWord", Member<&SetPositionStruct::SetAttempts>},
};

// Questions about the world as a whole, so they take a StaticReceiver and no object.
constexpr NativeMethod GridMethods[] = {
    {1, "GetWidth", Plain<[](StaticReceiver) { return LandDefs::GridWidth(); }>},
    {2, "GetHeight", Plain<[](StaticReceiver) { return LandDefs::GridHeight(); }>},
    {3, "GetLandblockInstanceID", Plain<[](StaticReceiver, InstanceID object, OrnVariable<InstanceID> out) {
         // The group id is made in a local first. The script's variable is set only when there is
         // a group; otherwise it keeps its value and the answer is false.
         InstanceID group;
         const bool hasGroup = ToGroupId(object, group);
         if (hasGroup) out.Set(group);
         return hasGroup;
     }>},
};

// Classifies the id anew on each call and compares the outcome with one kind. Only the id is
// looked at, so the object needn't be present.
template <InstanceKind kind>
constexpr NativeFunction IsKind =
    Plain<[](StaticReceiver, InstanceID object) { return ClassifyInstanceId(object) == kind; }>;

// The method number isn't the kind number: method 1 asks for kind 4, and method 2 for kind 1.
// IsKind0or5 can't be made from IsKind, which compares with a single kind, so it calls a function
// of its own.
constexpr NativeMethod KindMethods[] = {
    {1, "IsKind4", IsKind<InstanceKind::Player>},
    {2, "IsKind1", IsKind<InstanceKind::Render>},
    {3, "IsKind2", IsKind<InstanceKind::View>},
    {4, "IsKind3", IsKind<InstanceKind::Local>},
    {5, "IsKind0or5", Plain<[](StaticReceiver, InstanceID object) { return IsInstanceIdKind0or5(object); }>},
    {6, "IsKind6", IsKind<InstanceKind::Kind6>},
};

// Position and SetPositionStruct are named by type alone, while the two families below state a
// number and a name because no script object stands behind them.
const NativesOf<Position> positions(PositionMethods);
const NativesOf<SetPositionStruct> placements(PlacementMethods);
const NativeType WorldGrid(54, "WorldGrid", GridMethods);
const NativeType InstanceIDKind(99, "InstanceIDKind", KindMethods);

}  // namespace
