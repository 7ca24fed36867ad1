// The engine's records that scripts know. A record whose native functions have a file of their own joins there.

#include "client/data/properties/PropertyCollection.h"
#include "client/data/text/StringInfo.h"
#include "client/glue/GlueRecords.h"
#include "client/glue/PlacesTable.h"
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
    GlueAbilities can = GlueAbilities::Of<T>();
    // Both pointers are the same object, so a change made through one copy shows in the other. The
    // const is cast away because counting an owner changes the object.
    can.copy = [](const void* source) {
        auto* const object = static_cast<T*>(const_cast<void*>(source));
        object->AddReference();
        return static_cast<void*>(object);
    };
    return can;
}

// Stores a node in its binary form, in both directions through one buffer. When writing, the node
// fills the buffer and Copy puts it out. When reading, the node is parsed straight from the
// cursor's remaining bytes, which doesn't move the cursor; Copy into the buffer then moves it past
// them, and the buffer is thrown away. If 100 bytes remain and the node read has a BinarySize of
// 40, the cursor goes on by 40.
constexpr GlueAbilities DocumentNode() {
    GlueAbilities can = SharedCopies<PFileNode>();
    can.serialize = [](void* object, PackCursor& cursor) {
        auto& node = *static_cast<PFileNode*>(object);
        const bool isRead = cursor.IsUnPacking();
        if (isRead && !node.BinaryRead({cursor.Next(), static_cast<size_t>(cursor.Remaining())})) return false;
        std::vector<uint8_t> bytes(node.BinarySize());
        if (!isRead) node.BinaryWrite(bytes);
        return cursor.Copy(bytes.data(), bytes.size());
    };
    return can;
}

// One that has no name yet can be stored, too.
constexpr GlueAbilities Property() {
    GlueAbilities can = GlueAbilities::Of<BaseProperty>();
    can.serialize = [](void* property, PackCursor& cursor) {
        uint32_t name = 0;
        // The name is read through a copy of the cursor, so that Serialize still finds it in front
        // when the name is not 0.
        PackCursor ahead = cursor;
        if (!cursor.IsUnPacking() || !PackUInt32(ahead, name) || name != 0) {
            return static_cast<BaseProperty*>(property)->Serialize(cursor);
        }
        // A name of 0 is the whole record: the cursor moves past that one number and the property
        // is left as it was.
        cursor = ahead;
        return true;
    };
    return can;
}

// Adds the counting that SharedCopies needs. Objects registered as PFileParser must therefore be
// made as SharedParser, because the copy casts to that type.
struct SharedParser : PFileParser, LocallyCounted<SharedParser> {};

constexpr GlueAbilities Color() {
    GlueAbilities can = GlueAbilities::Of<RGBAColor>();
    can.create = [](OrnObjectTable&) -> void* { return new RGBAColor{0, 0, 0, 0}; };
    can.serialize = [](void* color, PackCursor& cursor) {
        return static_cast<RGBAColor*>(color)->SerializeARGB(cursor);
    };
    return can;
}

// Hash and equality are given together, so that a StringInfo can be a key in the scripts' hash
// tables. Texts that compare equal have to give the same hash.
constexpr GlueAbilities Text() {
    GlueAbilities can = GlueAbilities::Of<StringInfo>();
    can.hash = [](const void* text, uint32_t bucketCount) {
        return static_cast<const StringInfo*>(text)->Hash(bucketCount);
    };
    can.equal = [](const void* a, const void* b) {
        return *static_cast<const StringInfo*>(a) == *static_cast<const StringInfo*>(b);
    };
    return can;
}

// A copy is a new table filled by CopyTo and owned by whoever asked for it, not another reference
// to the source.
constexpr GlueAbilities Places() {
    GlueAbilities can = GlueAbilities::Of<PlacesTable>();
    can.copy = [](const void* source) -> void* {
        auto* const copy = new PlacesTable;
        static_cast<const PlacesTable*>(source)->CopyTo(*copy);
        return copy;
    };
    return can;
}

// Scripts reach these tables through an object that holds nothing.
template <int>
struct TableAdaptor {
    // There is nothing to store, so this succeeds without moving the cursor. The template's number
    // only makes a separate C++ type for each table.
    bool Serialize(PackCursor&) { return true; }
};

// These objects are built at program start, before any host makes its glue module. Number and name
// have to match the row in EngineGlue's list, whose constructor compares them.
const GlueType<TableAdaptor<14>> appearanceTable(14, "AppearanceTableAdaptor");
const GlueType<BaseProperty> property(22, "BaseProperty", Property());
const GlueType<CDBForm> form(24, "CDBForm");
const GlueType<PFileNode> node(40, "PFileNode", DocumentNode());
const GlueType<PFileParser> parser(41, "PFileParser", SharedCopies<SharedParser>());
const GlueType<Frame> frame(42, "Frame");
const GlueType<Heading> heading(45, "Heading");
const GlueType<PlacesTable> places(88, "PlacesTable", Places());
const GlueType<Plane> plane(89, "Plane");
const GlueType<Position> position(90, "Position");
const GlueType<PropertyCollection> properties(91, "PropertyCollection");
const GlueType<PropertyGroup> propertyGroup(92, "PropertyGroup");
// The registered name is what counts and may differ from the C++ type: this set goes by the name
// of an array.
const GlueType<QualifiedDataIDSet> dataIds(94, "QualifiedDataIDArray");
const GlueType<RandomSelectionTable_Int> selection(96, "RandomSelectionTable_Int");
const GlueType<Ray> ray(98, "Ray");
const GlueType<RGBAColor> color(100, "RGBAColor", Color());
const GlueType<Sphere> sphere(104, "Sphere");
const GlueType<StringInfo> text(106, "StringInfo", Text());
const GlueType<TableAdaptor<107>> tabooTable(107, "TabooTableAdaptor");
const GlueType<Vector> vector(112, "Vector");

}  // namespace
