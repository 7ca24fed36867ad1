// The engine's records that scripts know. A record whose native functions have a file of their own joins there.

#include "client/data/UISaveLocations.h"
#include "client/data/properties/EntityDesc.h"
#include "client/data/properties/EntityLinkDesc.h"
#include "client/data/properties/PropertyCollection.h"
#include "client/data/text/StringInfo.h"
#include "client/glue/records/GlueRecords.h"
#include "client/glue/records/PlacesTable.h"
#include "client/physics/CollisionParameters.h"
#include "client/physics/EtherealTypes.h"
#include "client/qualities/appearance/AppliedAppearanceKey.h"
#include "client/qualities/appearance/IconDesc.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "client/qualities/motion/BehaviorParams.h"
#include "client/qualities/motion/CollisionProfile.h"
#include "client/qualities/motion/DetectionParameters.h"
#include "client/qualities/motion/LOSParameters.h"
#include "client/qualities/motion/MissileParameters.h"
#include "client/qualities/motion/MotionValues.h"
#include "client/qualities/motion/MovementParameters.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "client/qualities/motion/SetPositionStruct.h"
#include "client/scene/sky/GameTime.h"
#include "client/script/GlueTypes.h"
#include "core/document/PFileParser.h"
#include "core/math/Plane.h"
#include "core/math/Position.h"
#include "core/math/RGBAColor.h"
#include "core/math/Sphere.h"

namespace {

// A copy is the same object with one more owner.
template <class T>
constexpr GlueAbilities SharedCopies() {
    // Takes the common abilities and replaces only the copying. Source and copy are then one
    // address, so a change made through either shows in both.
    GlueAbilities can = GlueAbilities::Of<T>();
    can.copy = [](const void* source) {
        // The const has to go, because a new owner changes the count inside the object.
        auto* const object = static_cast<T*>(const_cast<void*>(source));
        object->AddReference();
        return static_cast<void*>(object);
    };
    return can;
}

constexpr GlueAbilities DocumentNode() {
    GlueAbilities can = SharedCopies<PFileNode>();
    can.serialize = [](void* object, PackCursor& cursor) {
        auto& node = *static_cast<PFileNode*>(object);
        const bool isRead = cursor.IsUnPacking();
        // Reading is offered all that is left, because the length of a node is known only once it
        // has been read.
        if (isRead && !node.BinaryRead({cursor.Next(), static_cast<size_t>(cursor.Remaining())})) return false;
        std::vector<uint8_t> bytes(node.BinarySize());
        if (!isRead) node.BinaryWrite(bytes);
        // When writing, this puts out the filled bytes. When reading, the copied bytes are dropped
        // and only the step forward counts: with 100 bytes left and a node of 40, the cursor ends
        // up 40 further on. This needs BinarySize to give, for a node just read, the length that
        // it was read from.
        return cursor.Copy(bytes.data(), bytes.size());
    };
    return can;
}

// One that has no name yet can be stored, too.
bool SerializeProperty(BaseProperty& property, PackCursor& cursor) {
    uint32_t name = 0;
    // A second cursor looks ahead at the name. If that is 0, the real cursor moves behind it,
    // nothing more is read, and `property` stays as it was. Any other name is read again by
    // Serialize, which starts from the untouched cursor. A failed look ahead goes the same way, so
    // that Serialize meets the short data itself.
    PackCursor ahead = cursor;
    if (!cursor.IsUnPacking() || !PackUInt32(ahead, name) || name != 0) return property.Serialize(cursor);
    cursor = ahead;
    return true;
}

constexpr GlueAbilities Property() {
    GlueAbilities can = GlueAbilities::Of<BaseProperty>();
    can.serialize = [](void* property, PackCursor& cursor) {
        return SerializeProperty(*static_cast<BaseProperty*>(property), cursor);
    };
    return can;
}

constexpr GlueAbilities WatchedProperty() {
    GlueAbilities can = GlueAbilities::Of<CollideProperty>();
    can.serialize = [](void* object, PackCursor& cursor) {
        auto& watched = *static_cast<CollideProperty*>(object);
        // Packed field by field here, so that the property inside may be one without a name, too.
        // Number and state come first, and reading depends on that order.
        return PackFields(cursor, watched.number, watched.state) && SerializeProperty(watched.property, cursor);
    };
    return can;
}

// Gives the parser the count of owners that AddReference in SharedCopies needs. In the list below
// the type is PFileParser while the abilities are those of SharedParser; objects pass as void*, so
// PFileParser has to stay the first base.
struct SharedParser : PFileParser, LocallyCounted<SharedParser> {};

constexpr GlueAbilities Color() {
    GlueAbilities can = GlueAbilities::Of<RGBAColor>();
    // A new colour starts with all four parts at 0, whatever the type's own default may be.
    can.create = [](OrnObjectTable&) -> void* { return new RGBAColor{0, 0, 0, 0}; };
    can.serialize = [](void* color, PackCursor& cursor) {
        return static_cast<RGBAColor*>(color)->SerializeARGB(cursor);
    };
    return can;
}

constexpr GlueAbilities Text() {
    GlueAbilities can = GlueAbilities::Of<StringInfo>();
    // Hash and equality belong together: texts that are equal must give the same hash for the same
    // bucket count, or a table with such keys would miss them.
    can.hash = [](const void* text, uint32_t bucketCount) {
        return static_cast<const StringInfo*>(text)->Hash(bucketCount);
    };
    can.equal = [](const void* a, const void* b) {
        return *static_cast<const StringInfo*>(a) == *static_cast<const StringInfo*>(b);
    };
    return can;
}

// What applies to one part of a thing.
constexpr GlueAbilities Applications() {
    GlueAbilities can = GlueAbilities::Of<AppearanceApplications>();
    can.create = [](OrnObjectTable&) -> void* { return new AppearanceApplications(32); };
    return can;
}

template <class T>
constexpr GlueAbilities Data() {
    GlueAbilities can = GlueAbilities::Of<T>();
    can.copy = [](const void* source) -> void* {
        auto* const copy = new T;
        if (static_cast<const T*>(source)->CopyTo(*copy)) return copy;
        // The object is a counted one, so after a failed copy it is given up through Release and
        // not by delete. The caller then gets null and has to expect it.
        copy->Release();
        return nullptr;
    };
    return can;
}

// Scripts reach these tables through an object that holds nothing.
template <int>
struct TableAdaptor {
    // Nothing to store, so the cursor stays where it is. The number in the template only keeps the
    // types apart, so that 14 and 107 each have a C++ type of their own.
    bool Serialize(PackCursor&) { return true; }
};

// Each constant describes one C++ type to scripts by number and name; a third argument gives
// abilities that differ from the common ones. Nothing here uses the constants later, so their
// construction is what counts. The list runs upwards by number, which makes a clash easy to see.
const GlueType<TableAdaptor<14>> appearanceTable(14, "AppearanceTableAdaptor");
const GlueType<AppearanceApplications> applications(15, "AppInfoHash", Applications());
const GlueType<AppliedAppearanceKey> appearanceKey(16, "AppliedAppearanceKey");
const GlueType<BaseProperty> property(22, "BaseProperty", Property());
const GlueType<BehaviorParams> behavior(23, "BehaviorParams");
const GlueType<CDBForm> form(24, "CDBForm");
const GlueType<CollideProperty> collideProperty(25, "CollideProperty", WatchedProperty());
const GlueType<CollisionParameters> collision(26, "CollisionParameters");
const GlueType<CollisionProfile> collisionProfile(27, "CollisionProfile");
const GlueType<DetectionParameters> detection(29, "DetectionParameters");
const GlueType<DetectionProfile> detectionProfile(30, "DetectionProfile");
const GlueType<DetectionReportType> detectionReport(31, "DetectionReportType");
const GlueType<EntityDesc> entity(34, "EntityDesc", Data<EntityDesc>());
const GlueType<EtherealPhysicsType> etherealPhysics(36, "EtherealPhysicsType");
const GlueType<EtherealWeenieType> etherealWeenie(37, "EtherealWeenieType");
const GlueType<PFileNode> node(40, "PFileNode", DocumentNode());
const GlueType<PFileParser> parser(41, "PFileParser", SharedCopies<SharedParser>());
const GlueType<Frame> frame(42, "Frame");
const GlueType<FXAndBehaviorInfo> effects(43, "FXAndBehaviorInfo");
const GlueType<GameTime> calendar(44, "GameTime", Data<GameTime>());
const GlueType<Heading> heading(45, "Heading");
const GlueType<IconDesc> icon(46, "IconDesc");
const GlueType<LinkRequirements> linkRequirements(56, "LinkRequirements");
const GlueType<LOSParameters> lineOfSight(63, "LOSParameters");
const GlueType<MissileInfo> missile(69, "MissileInfo");
const GlueType<MissileParameters> missileParameters(70, "MissileParameters");
const GlueType<MissileTargetingParameters> missileTargeting(71, "MissileTargetingParameters");
const GlueType<MotionValues> motionValues(72, "MotionValues");
const GlueType<MovementParameters> movement(73, "MovementParameters");
const GlueType<MovementReturn> movementReturn(74, "MovementReturn");
const GlueType<ObjCollisionProfile> objectCollision(79, "ObjCollisionProfile");
const GlueType<PhysicsStory> story(87, "PhysicsStory");
const GlueType<PlacesTable> places(88, "PlacesTable", Data<PlacesTable>());
const GlueType<Plane> plane(89, "Plane");
const GlueType<Position> position(90, "Position");
const GlueType<PropertyCollection> properties(91, "PropertyCollection");
const GlueType<PropertyGroup> propertyGroup(92, "PropertyGroup");
// The name for scripts differs from that of the C++ type here, so the text must not follow when
// the class is renamed.
const GlueType<QualifiedDataIDSet> dataIds(94, "QualifiedDataIDArray");
const GlueType<RandomSelectionTable_Int> selection(96, "RandomSelectionTable_Int");
const GlueType<Ray> ray(98, "Ray");
const GlueType<RGBAColor> color(100, "RGBAColor", Color());
const GlueType<SetPositionStruct> placement(103, "SetPositionStruct");
const GlueType<Sphere> sphere(104, "Sphere");
const GlueType<StoryHookData> storyHook(105, "StoryHookData");
const GlueType<StringInfo> text(106, "StringInfo", Text());
const GlueType<TableAdaptor<107>> tabooTable(107, "TabooTableAdaptor");
const GlueType<UISaveLocations> windows(111, "UISaveLocations");
const GlueType<Vector> vector(112, "Vector");
const GlueType<VisualDesc> visual(113, "VisualDesc", Data<VisualDesc>());
const GlueType<EntityLinkDesc> link(6855, "EntityLinkDesc");

}  // namespace
