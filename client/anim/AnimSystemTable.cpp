/*
 * Holds the table of motions and parameters, and answers questions about it through free
 * functions. Each of these fetches the table anew and has an answer ready for when there is none,
 * so callers need not check for it first.
 */
#include "client/anim/AnimSystemTable.h"

#include "client/data/FetchData.h"
#include "core/ids/Enumerations.h"
#include "core/ids/Maps.h"

static const DataClass animSystemTable(AnimSystemTable::Type, NewDataObject<AnimSystemTable>);

bool AnimSystemTable::Serialize(PackCursor& cursor) {
    // The order of the fields is the stored form; moving one makes existing data unreadable.
    return DataObject::Serialize(cursor) &&
           PackFields(cursor, motions, parameters, tableR, defaultElement, defaultMode, words);
}

void AnimSystemTable::CollectDependencies(uint32_t /*requestKind*/, QualifiedDataIDSet& out) const {
    // The table knows its entries by number only; their names stand in these enumerations, which
    // are listed for any kind of request.
    for (const uint32_t names :
         {enumeration::Motions, enumeration::MotionParameters, enumeration::MotionElements, enumeration::MotionModes}) {
        out.Add(MapDataID(names, id_map::Enumerations));
    }
}

bool AnimSystemTable::CopyTo(DataObject& target) const {
    auto& copy = static_cast<AnimSystemTable&>(target);
    copy.motions = motions;
    copy.parameters = parameters;
    copy.tableR = tableR;
    copy.words = words;
    copy.defaultElement = defaultElement;
    copy.defaultMode = defaultMode;
    return true;
}

void AnimSystemTable::Reset() {
    motions.Clear();
    parameters.Clear();
    tableR.Clear();
}

static RefHandle<AnimSystemTable> TheTable() {
    constexpr uint32_t Vocabulary = 0x40000001;
    return FetchData<AnimSystemTable>(MapDataID(Vocabulary, id_map::Motions));
}

std::optional<MotionKind> FindMotion(uint32_t motion) {
    const RefHandle<AnimSystemTable> table = TheTable();
    const MotionKind* const kind = table ? table->motions.Find(motion) : nullptr;
    // Returned as a copy, because the handle is let go on return and a pointer into the table
    // could outlive it.
    return kind ? std::optional(*kind) : std::nullopt;
}

std::optional<uint32_t> FindParameter(uint32_t id) {
    const RefHandle<AnimSystemTable> table = TheTable();
    const uint32_t* const kind = table ? table->parameters.Find(id) : nullptr;
    return kind ? std::optional(*kind) : std::nullopt;
}

bool IsClientParameter(uint32_t id) {
    // An unknown parameter gives an empty optional, which equals no value, not even OfClient,
    // which is 0. Unpacking it with a default of 0 would make every unknown parameter the
    // client's.
    return FindParameter(id) == AnimSystemTable::OfClient;
}

uint32_t GetSystemDefaultElement() {
    const RefHandle<AnimSystemTable> table = TheTable();
    return table ? table->defaultElement : 0;
}

uint32_t GetSystemDefaultMode() {
    const RefHandle<AnimSystemTable> table = TheTable();
    return table ? table->defaultMode : 0;
}
