#pragma once

// A script object among the data files, with everything that it refers to: what the one object of a class holds from
// the beginning, or what scripts saved.

#include "client/data/DataObject.h"
#include "client/script/ByteBlob.h"
#include "client/script/OrnValue.h"

class OrnInterpreter;

class ScriptClassData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ScriptClassData;

    ByteBlob graph;           // as OrnObjectTable::LoadGraph reads it
    int32_t classIndex = -1;  // of an object of scripts, where that was known

    // The id of what scripts save under two numbers.
    static DataID IdOf(uint32_t a, uint32_t b);
    // Saves an object in memory, in place of what had the id. Answers the size of its graph; 0 for no object, or an id
    // that is none of class data.
    static uint32_t Save(OrnInterpreter& machine, OrnHandle object, DataID id);

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override {
        return DataObject::Serialize(cursor) && graph.Serialize(cursor) && PackUInt32(cursor, classIndex);
    }
    // An object that prepares what it needs is asked for it.
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;
};
