/*
 * Packs entities sparsely and works out what they are made from. Serialize puts a word of flags
 * first and then the fields whose flags are set. Source goes one step to the entity that this one
 * is made from and notes its id in a path; LastSource and CollectProperties walk the chain with
 * one such path, so a ring of entities ends the walk. The Resolve methods then judge the source id
 * at the chain's end.
 */
#include "client/data/properties/EntityDesc.h"

#include <algorithm>

#include "client/data/DataNames.h"
#include "client/data/FetchData.h"
#include "core/PackFields.h"

static const DataClass entityDesc(EntityDesc::Type, NewDataObject<EntityDesc>);

namespace {

// These bits are part of the packed form, so their values must stay. Their order is not that of
// the fields: HasWord is the lower bit, yet the word is packed after the properties.
enum PackFlag : uint32_t {
    HasHeader = 0x1,
    HasKind = 0x2,
    HasInstance = 0x4,
    HasSource = 0x8,
    HasFrame = 0x10,
    HasScale = 0x20,
    HasWord = 0x40,
    HasProperties = 0x80,
    HasName = 0x100,
};

// The axes follow from the rotation, and are stored beside it.
bool PackWholeFrame(PackCursor& cursor, Frame& frame) {
    // When reading, the axes computed here are overwritten by the stored ones, which are then
    // dropped: the frame is rebuilt from origin and rotation.
    Quaternion rotation = frame.GetRotation();
    Axes axes = rotation.ToAxes();
    if (!PackFields(cursor, frame.origin) || !PackQuad(cursor, rotation) || !PackRaw(cursor, axes)) return false;
    if (cursor.IsUnPacking()) frame = Frame(frame.origin, rotation);
    return true;
}

}  // namespace

// Copying, assignment, Reset and CopyTo all rely on this list, so a new field must be added here
// too.
void EntityDesc::Assign(const EntityDesc& other) {
    kind = other.kind;
    instanceId = other.instanceId;
    sourceId = other.sourceId;
    frame = other.frame;
    scale = other.scale;
    properties = other.properties;
    word = other.word;
    secondInstanceId = other.secondInstanceId;
    name = other.name;
    secondText = other.secondText;
    thirdWord = other.thirdWord;
}

RefHandle<EntityDesc> EntityDesc::Source(std::vector<DataID>& path) const {
    // The path holds the ids already followed. If A is made from B and B from A, a walk from A
    // notes B, then A, and stops when B comes up again.
    if (TypeOfDataID(sourceId) != Type || std::ranges::count(path, sourceId) != 0) return {};
    path.push_back(sourceId);
    return FetchData<EntityDesc>(sourceId);
}

RefHandle<EntityDesc> EntityDesc::LastSource() const {
    std::vector<DataID> path;
    RefHandle<EntityDesc> last = Source(path);
    // Stops at the entity whose source is no entity. A ring, or an entity that cannot be fetched,
    // makes the result null instead.
    while (last && TypeOfDataID(last->sourceId) == Type)
        last = last->Source(path);
    return last;
}

int32_t EntityDesc::ResolveSmallID() const {
    const auto last = LastSource();
    // Its own source counts unless that is an entity; then the chain's end decides. Without an
    // end, UINT32_MAX exceeds the limit and gives -1.
    const uint32_t id = TypeOfDataID(sourceId) != Type ? sourceId : last ? last->sourceId : UINT32_MAX;
    return id <= LargestSmallID ? static_cast<int32_t>(id) : -1;
}

DataID EntityDesc::ResolveVisualDesc() const {
    const auto last = LastSource();
    const DataID id = TypeOfDataID(sourceId) != Type ? sourceId : last ? last->sourceId : 0;
    return TypeOfDataID(id) == data_type::VisualDesc ? id : 0;
}

void EntityDesc::CollectProperties(PropertyCollection& out) const {
    std::vector<DataID> path;
    std::vector<RefHandle<EntityDesc>> sources;
    // Gathered from near to far, then merged from far to near, because a later merge overwrites.
    // With A made from B and B from C, the order is C, B, A.
    for (auto source = Source(path); source; source = sources.back()->Source(path))
        sources.push_back(source);
    for (; !sources.empty(); sources.pop_back())
        out.Merge(sources.back()->properties);
    out.Merge(properties);
}

bool EntityDesc::GetSourceName(PString& out) const {
    if (!sourceId) return false;
    out = GetDataIDNameOfType(sourceId, TypeOfDataID(sourceId));
    return !out.IsEmpty();
}

bool EntityDesc::CopyFromEntity(DataID id, EntityDesc& out) {
    const auto entity = TypeOfDataID(id) == Type ? FetchData<EntityDesc>(id) : RefHandle<EntityDesc>();
    if (entity) out.Assign(*entity);
    return static_cast<bool>(entity);
}

DataID EntityDesc::FindByName(const PString& name) {
    return FindDataIDByNameOfType(name, Type);
}

uint32_t EntityDesc::ComputePackFlags() const {
    // Each test compares with the value of a new entity, and must change with the defaults in the
    // class. An entity with just a source and a scale of 2 gives 0x8 | 0x20 = 0x28.
    const auto when = [](bool isThere, PackFlag flag) { return isThere ? flag : 0u; };
    return when(GetID() != 0, HasHeader) | when(kind != 0, HasKind) | when(instanceId != InstanceID::Null, HasInstance) |
           when(sourceId != 0, HasSource) | when(!frame.IsEqual(Frame()), HasFrame) |
           when(!scale.IsEqual({1, 1, 1}), HasScale) | when(word != 0, HasWord) |
           when(!properties.Groups().empty(), HasProperties) | when(!name.IsEmpty(), HasName);
}

bool EntityDesc::Serialize(PackCursor& cursor) {
    // When reading, the flags come from the bytes. Fields without a flag keep what they held, so
    // the entity should be new or reset beforehand. The order of the fields is the packed format,
    // and the first failure ends the chain.
    uint32_t flags = cursor.IsUnPacking() ? 0 : ComputePackFlags();
    return PackField(cursor, flags) && (!(flags & HasHeader) || DataObject::Serialize(cursor)) &&
           (!(flags & HasKind) || PackField(cursor, kind)) &&
           (!(flags & HasInstance) || PackField(cursor, instanceId)) &&
           (!(flags & HasSource) || PackField(cursor, sourceId)) &&
           (!(flags & HasFrame) || PackWholeFrame(cursor, frame)) && (!(flags & HasScale) || PackField(cursor, scale)) &&
           (!(flags & HasProperties) || properties.Serialize(cursor)) &&
           (!(flags & HasWord) || PackField(cursor, word)) && (!(flags & HasName) || PackField(cursor, name));
}

void EntityDesc::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    // Up to the limit the source is a plain number and no data to load. Sources further along the
    // chain are not added here.
    if (sourceId > LargestSmallID) out.Add(sourceId);
    properties.CollectDataIDs(out);
}

bool EntityDesc::CopyTo(DataObject& target) const {
    // The cast is unchecked: the target must be an EntityDesc. It keeps its own id.
    static_cast<EntityDesc&>(target).Assign(*this);
    return true;
}
