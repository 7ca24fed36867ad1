/*
 * Turns a live script object into a data object and keeps it in the database under an id made of
 * two numbers. Save encodes the object with what it refers to as one graph of bytes.
 * CollectDependencies goes the other way: it loads the graph again and lets the object itself name
 * the data that it needs.
 */
#include "client/glue/library/ScriptClassData.h"

#include "client/data/Database.h"
#include "client/script/OrnObjectGraph.h"
#include "client/script/ScriptCall.h"
#include "client/script/ScriptHost.h"

static const DataClass scriptClassData(ScriptClassData::Type, NewDataObject<ScriptClassData>);

namespace {

constexpr uint32_t FirstSaved = 0x03000000;  // among the ids of class data

constexpr const char* Preparing = "IPreproc";
constexpr ScriptCall<int32_t(uint32_t requestKind, QualifiedDataIDSet& ids)> CollectIds{0x00310001};

}  // namespace

// Four bits of a and twenty of b fit: a = 2 and b = 5 give 0x200005 above the first saved id.
// Higher bits are cut off, so a = 18 gives the same id as a = 2.
DataID ScriptClassData::IdOf(uint32_t a, uint32_t b) {
    return (GetDataTypeInfo(Type).first + FirstSaved) | (a << 20 & 0xFFFFFF) | (b & 0xFFFFF);
}

uint32_t ScriptClassData::Save(OrnInterpreter& machine, OrnHandle object, DataID id) {
    Database* const database = GetDatabase();
    const OrnObjectRecord* const record = machine.Objects().EntryObject(object);
    if (!database || !record || TypeOfDataID(id) != Type) return 0;
    const std::vector<uint8_t> bytes = ReencodeGraph(machine, GraphBytes(machine.Objects(), object, GraphRoot::Whole));

    auto saved = RefHandle<ScriptClassData>::Adopt(new ScriptClassData);
    saved->SetID(id);
    // Only an object with glue type 0 has its class noted; for others the index stays -1.
    if (record->glueType == 0) saved->classIndex = record->classIndex;
    // Leaving before Keep means that a failed save does not touch what had the id.
    if (bytes.empty() || !saved->graph.Append(bytes.data(), bytes.size())) return 0;
    database->Keep(std::move(saved));
    // Comes after Keep, so that a later lookup of the id does not meet the object known under it
    // before.
    machine.Objects().ForgetDataId(id);
    return static_cast<uint32_t>(bytes.size());
}

// Without a running machine and a loaded library nobody can be asked, and nothing is added to the
// set.
void ScriptClassData::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    OrnInterpreter* const machine = ScriptHost::Global() ? ScriptHost::Global()->Interpreter() : nullptr;
    if (!machine || !machine->Program().Library()) return;
    PackCursor cursor = PackCursor::ToUnPack(graph.Bytes());
    const OrnHandle object = machine->Objects().LoadGraph(cursor);
    // Asks by name first, since CollectIds may only be called on an object that has this
    // interface.
    if (!machine->Program().Library()->IsNamed(machine->Objects().GetObject(object), Preparing)) return;
    OrnProcess process(*machine, object);
    QualifiedDataIDSet ids;
    CollectIds(&process, requestKind, ids);
    out.Merge(ids);
}

void ScriptClassData::Reset() {
    graph.Free();
    classIndex = -1;
}
