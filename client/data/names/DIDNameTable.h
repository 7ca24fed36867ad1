#pragma once

// Which data object has which name, for all types. A name is the file name of the object's source, and its extension
// tells the type: "actions.emp". Names are kept in lower-case letters and found without regard to case; a folder in
// front of them is cut off.
//
// A name keeps its first id, and an id its first name.

#include <map>

#include "client/data/DataTypes.h"
#include "client/data/names/NameIndex.h"
#include "core/HashTable.h"

class DIDNameTable {
public:
    struct TypeRecord {
        PString typeName;
        DataID maxDataID = 0;
        HashTable<DataID, PString> names{2048};
    };

    // By the ending. A type that has none of its own takes names with endings that belong to no type.
    static bool IsNameOf(const PString& name, uint32_t type);
    // False for id 0, when the name belongs to another type, and when the id has another name.
    bool AddName(const PString& name, DataID id, uint32_t type);
    // 0 when there is none.
    DataID FindDataID(const PString& name) const;
    // Empty when there is none.
    const PString& GetName(DataID id, uint32_t type) const;

    // What the type is called. Only the first name counts.
    void RegisterType(uint32_t type, const PString& typeName);
    // By their numbers.
    const std::map<uint32_t, TypeRecord>& Types() const { return types; }
    DataID GetMaxDataID(uint32_t type) const;

    void Clear();
    // Reading begins with an empty table.
    bool Serialize(PackCursor& cursor);

private:
    bool UnPackType(PackCursor& cursor);

    NameIndex ids;
    std::map<uint32_t, TypeRecord> types;
};
